// ObjectFrame: makes a whole PDF file of single objects, so that other programs can read what they wrote.
//
//   ObjectFrame frame;  // an ObjectWriter
//   frame.Add(space);   // numbers and writes the object with all its parts
//   frame.Save(path, {.resources = "/ColorSpace<</CS0 " + frame.Ref(space) + ">>",
//                     .content = "/CS0 cs 1 scn 0 0 99 99 re f"});
//   EXPECT_TRUE(IsValidPdf(path));
//
// The frame adds the catalogue, one page of 200 x 200 points and its content. What is written without a page
// is found in Text().
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "objects/core/object_writer.h"

class ObjectFrame : public Vidudi::ObjectWriter {
 public:
  // Dictionary entries and page content, each as it stands in the file.
  struct Parts {
    std::string catalog = {};
    std::string page = {};
    std::string resources = {};
    std::string content = {};
    std::string pages = {};  // further pages: references, each with a leading space
    int pageCount = 1;
  };

  ObjectFrame();

  uint32_t next = kFirstFree;                    // the next free object number
  uint32_t Number(DEDIRO::CBaseObject& object);  // numbers this object alone
  int32_t Add(DEDIRO::CBaseObject& root);
  static std::string Ref(uint32_t number) { return std::to_string(number) + " 0 R"; }
  static std::string Ref(const DEDIRO::CBaseObject& object) { return Ref(object.GetNumber()); }

  // What was written since the frame was made, or since the last call.
  std::string Text();
  // Ends the file and stores it; false when that fails. Also usable without a path, for Text().
  void Finish(const Parts& parts);
  bool Save(const std::string& path, const Parts& parts);

  static constexpr uint32_t kCatalog = 1, kPages = 2, kPage = 3, kContent = 4, kFirstFree = 5;
  int32_t compressLevel = 0;
  int32_t GetCompressLevel() const override { return compressLevel; }

 protected:
  void recordObject(uint32_t number, int64_t position) override { positions_.emplace_back(number, position); }

 private:
  DEDIRO::CStream file_{4096};
  int64_t seen_ = 0;
  std::vector<std::pair<uint32_t, int64_t>> positions_;
};

// An object or resource without content, to be numbered and referred to.
template <class Base>
struct EmptyObject : Base {
  using Base::Base;
  int32_t WriteObject(Vidudi::ObjectWriter& writer) override {
    writer.BeginObj(Base::GetNumber());
    return writer.EndObj();
  }
};
