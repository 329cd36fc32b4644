// Small PDF files to import, made of the texts of their objects.
//
//   const std::string file = SmallPdf({"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
//                                      "<</MediaBox[0 0 99 99]/Contents 4 0 R>>", StreamOf("0 0 9 9 re f")});
#pragma once

#include <cstdio>
#include <string>
#include <vector>

inline std::string StreamOf(const std::string& data, const std::string& keys = {}) {
  return "<<" + keys + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
}

// The objects count from 1, and the first is the catalogue. An empty text leaves its number free.
inline std::string SmallPdf(const std::vector<std::string>& objects, const std::string& trailerKeys = {}) {
  const std::string size = std::to_string(objects.size() + 1);
  std::string file = "%PDF-1.4\n";
  std::string table = "xref\n0 " + size + "\n0000000000 65535 f \n";
  for (size_t i = 0; i < objects.size(); ++i) {
    char entry[40];
    std::snprintf(entry, sizeof entry, "%010zu 00000 %c \n", file.size(), objects[i].empty() ? 'f' : 'n');
    table += entry;
    if (!objects[i].empty()) file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  return file + table + "trailer\n<</Size " + size + "/Root 1 0 R" + trailerKeys + ">>\nstartxref\n" +
         std::to_string(file.size()) + "\n%%EOF\n";
}
