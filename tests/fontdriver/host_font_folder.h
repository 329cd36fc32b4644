// A folder of small fonts, for tests: they have the glyphs of sfnt_latin.ttf and names and styles of their
// own.
#pragma once

#include <filesystem>
#include <string>

#include "fontdriver/sfnt_font_file.h"
#include "support/pdf_check.h"

struct FontNames {
  std::string family;
  std::string postScript;
  uint16_t weight = 400;
  uint16_t fsSelection = 0x40;  // 1 italic, 0x20 bold, 0x40 regular
  uint16_t fsType = 0;          // 2: no embedding
  std::string macFamily = {};   // the family as the Macintosh names have it; empty: there are none
};

inline sfnt_test::Bytes makeFont(const FontNames& font) {
  using DRV_FONT::sfntTag;
  const std::filesystem::path data = TEST_DATA;  // of any folder of tests
  const std::string file = ReadFile((data / "../../fontdriver/data/sfnt_latin.ttf").lexically_normal());
  sfnt_test::Tables tables({file.begin(), file.end()});

  DEDIRO::ByteWriter names, text;
  const uint32_t count = font.macFamily.empty() ? 2 : 3;
  for (uint32_t field : {0u, count, 6 + count * 12}) names.u16(field);
  if (!font.macFamily.empty()) {
    for (size_t field : {size_t{1}, size_t{0}, size_t{0}, size_t{1}, font.macFamily.size(), size_t{0}}) {
      names.u16(static_cast<uint32_t>(field));
    }
    for (char c : font.macFamily) text.u8(static_cast<uint8_t>(c));
  }
  for (const auto& [id, value] : {std::pair(1u, font.family), std::pair(6u, font.postScript)}) {
    for (size_t field : {size_t{3}, size_t{1}, size_t{0x409}, size_t{id}, 2 * value.size(), text.size()}) {
      names.u16(static_cast<uint32_t>(field));
    }
    for (char c : value) text.u16(static_cast<uint8_t>(c));
  }
  names.bytes(text.data());
  tables[sfntTag("name")] = names.take();

  auto& os2 = tables[sfntTag("OS/2")];
  const auto set = [&](size_t at, uint16_t value) {
    os2.at(at) = static_cast<uint8_t>(value >> 8);
    os2.at(at + 1) = static_cast<uint8_t>(value);
  };
  set(4, font.weight);
  set(8, font.fsType);
  set(62, font.fsSelection);
  return *tables.font();
}

// Deleted at the end.
class FontFolder {
 public:
  explicit FontFolder(const std::string& name = "fonts") : path_(TestFile(name)) {
    std::filesystem::remove_all(path_);
    std::filesystem::create_directories(path_);
  }
  FontFolder(const FontFolder&) = delete;
  ~FontFolder() { std::filesystem::remove_all(path_); }

  const std::string& path() const { return path_; }
  void addFile(const std::string& name, const sfnt_test::Bytes& contents) const {
    std::filesystem::create_directories(std::filesystem::path(path_ + "/" + name).parent_path());
    std::ofstream(path_ + "/" + name, std::ios::binary)
        .write(reinterpret_cast<const char*>(contents.data()), std::ssize(contents));
  }
  void add(const std::string& name, const FontNames& font) const { addFile(name, makeFont(font)); }

 private:
  std::string path_;
};
