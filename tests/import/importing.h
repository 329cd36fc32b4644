// A document that a test imports small files into.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

class Importing : public testing::Test {
 protected:
  void SetUp() override { rbpdfCreateNewPDFWfile(pdf, path.c_str()); }

  int32_t open(const std::string& file) {
    return rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), Vidudi::ptOpen, "");
  }
  // All pages, as pages, behind those of the document.
  int32_t merge(const std::string& file) {
    rbpdfSetImportFlags(pdf, Vidudi::ifImportAll | Vidudi::ifImportAsPage);
    open(file);
    return rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 1, 1);
  }
  // One page on a page of its own, which is ended.
  int32_t takePage(uint32_t number, double scale = 1) {
    rbpdfAppend(pdf);
    const int32_t handle = rbpdfImportPageEx(pdf, number, scale, scale);
    rbpdfEndPage(pdf);
    return handle;
  }
  void close() {
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
  }
  // What a tool says of the finished file, without white space.
  std::string says(const std::string& command, const std::string& rest = {}) const {
    std::string text = OutputOf(command + " '" + path + "' " + rest);
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\f'; });
    return text;
  }
  // The value at a path such as "pages/1/MediaBox".
  std::string show(const std::string& place) const { return says("mutool show -g", place); }

  Engine pdf;
  std::string path = TestFile("imported.pdf");
};
