// Help for the tests of image files: a folder of their own, the tools that make and read the files, and
// pictures in a form that can be compared.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "images/decoder.h"

namespace DEDIRO {

// A picture as 8-bit RGB, whatever the file held.
struct Picture {
  uint32_t width = 0, height = 0;
  std::vector<uint8_t> rgb;

  // The greatest difference of a sample; 256 for another size.
  int differenceTo(const Picture& other) const;
};

// A temporary folder with a colourful picture of odd size in "src.ppm". Goes with its contents.
class Workshop {
 public:
  Workshop();
  ~Workshop();

  std::string path(const std::string& name) const { return folder_ + "/" + name; }
  // Runs a shell command in the folder; a test fails when it fails.
  void run(const std::string& command) const;
  std::vector<uint8_t> read(const std::string& name) const;
  void write(const std::string& name, std::span<const uint8_t> bytes) const;
  // What a command prints: a raw PNM picture of any kind.
  Picture pictureFrom(const std::string& command) const;

 private:
  std::string folder_;
};

struct Decoded {
  int32_t code = 0;
  std::unique_ptr<IDecoder> decoder;
  const TImageBuffer& image() const { return decoder->Image(); }
};

// Detects and decodes, from a file or from memory. The decoder is null when no format is recognised.
Decoded decodeFile(const std::string& path, int32_t page = 1);
Decoded decodeBytes(std::span<const uint8_t> bytes, int32_t page = 1);

Picture toPicture(const TImageBuffer& image);

}  // namespace DEDIRO
