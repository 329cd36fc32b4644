/*
 * Checks the MD5 code against the md5sum program, and whole input against the same input in
 * pieces.
 */
#include "security/md5.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <string>

#include "support/pdf_check.h"

using namespace DEDIRO;

namespace {

std::span<const uint8_t> bytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string hex(const Md5Digest& digest) {
  std::string result;
  for (uint8_t byte : digest) {
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02x", byte);
    result += digits;
  }
  return result;
}

}  // namespace

TEST(Md5, EqualsMd5sum) {
  const std::string path = TestFile("data");
  // Padding takes one byte and a length of 8, so 55 bytes still fit into one block of 64 and 56
  // need a second. 119 and 120 are the same edge a block later.
  for (size_t length : {0, 1, 55, 56, 63, 64, 65, 119, 120, 128, 100'000}) {
    std::string data(length, '\0');
    for (size_t i = 0; i < length; ++i) data[i] = static_cast<char>(i * 7 + i / 256);
    std::ofstream(path, std::ios::binary) << data;
    // The stream above closes at the end of its statement, so md5sum finds the whole file.
    EXPECT_EQ(hex(Md5(bytesOf(data))), OutputOf("md5sum < " + path).substr(0, 32)) << length;
  }
}

TEST(Md5, PiecesMakeTheSameDigest) {
  const std::string data(200, 'x');
  for (size_t piece : {1, 63, 64, 65}) {
    CMd5 md5;
    for (size_t i = 0; i < data.size(); i += piece)
      md5.Update(bytesOf(data).subspan(i).first(std::min(piece, data.size() - i)));
    EXPECT_EQ(md5.Final(), Md5(bytesOf(data))) << piece;
  }
}
