/*
 * Checks CStream on its own memory, on borrowed buffers and on files. A typical test writes or
 * lends some bytes, changes the stream, and compares contents, position and return value.
 * Compression is checked by decoding the result again. The tests of failures ask for impossible
 * sizes or write to a device that is full. The file tests rely on Linux, because they use
 * /dev/full and /proc.
 */
#include "foundation/stream.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>

#include "foundation/errors.h"
#include "foundation/filters/filters.h"
#include "support/pdf_check.h"

using namespace DEDIRO;

// Some tests ask for more memory than there is; the address sanitizer would end the program there.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
  return "allocator_may_return_null=1";
}

namespace {

// 2^60 bytes can't be allocated, but the number is small enough that adding a size to it does not
// overflow.
constexpr int64_t kTooFar = int64_t{1} << 60;

std::string textOf(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }
std::string textOf(const CStream& stream) { return textOf(stream.Contents()); }

// The stream gets the address of the text, so callers keep the text alive while the stream uses
// it.
void lend(CStream& stream, std::string_view text) {
  stream.SetBuffer(reinterpret_cast<const uint8_t*>(text.data()), std::ssize(text));
}

std::string fileWith(std::string_view text) {
  const std::string path = TestFile("file");
  // The temporary stream is destroyed at the end of this statement, so the bytes are in the file
  // before its path is returned.
  std::ofstream(path, std::ios::binary) << text;
  return path;
}

}  // namespace

TEST(Stream, GrowsByStepsFirst) {
  struct Case {
    uint32_t growBy;
    size_t count;
    int64_t capacity;
  };
  // A step of 0 is replaced by 128. Exactly 65536 bytes fit into one step, and one more byte takes
  // a second.
  for (const Case& c : {Case{0, 1, 128}, {65536, 1, 65536}, {65536, 65536, 65536}, {65536, 65537, 131072}}) {
    CStream stream(c.growBy);
    stream.Write(std::string(c.count, 'x'));
    EXPECT_EQ(stream.GetCapacity(), c.capacity) << c.growBy << " " << c.count;
  }
}

TEST(Stream, LongContentsAreSeldomCopied) {
  CStream stream(1);
  int moves = 0;
  for (int64_t i = 0, capacity = 0; i < 1'000'000; ++i) {
    stream.Write("x");
    // The exchange stores the new capacity and returns the old one, so a difference means that the
    // buffer has grown.
    if (std::exchange(capacity, stream.GetCapacity()) != stream.GetCapacity()) ++moves;
  }
  // Steps of one byte would give a million moves; fewer than 50 need a growth in proportion to the
  // size.
  EXPECT_LT(moves, 50);
}

TEST(Stream, GapsAreFilledWithZeros) {
  // Each way of writing has to fill the gap itself, so all of them run through the same cases.
  constexpr void (*kWriters[])(CStream&) = {
      [](CStream& stream) { stream.Write("yz"); },
      [](CStream& stream) { stream.Printf("y%s", "z"); },
      [](CStream& stream) {
        CStream source(16);
        lend(source, "yz");
        stream.ReadFrom(source, 2);
      },
  };
  for (const auto write : kWriters) {
    // Place 4 lies in memory that still holds the old letters, while place 1000 forces the buffer
    // to grow.
    for (size_t place : {4, 1000}) {
      CStream stream(64);
      stream.Write("abcdefgh");
      stream.Truncate(1);  // what stood behind it must not come back
      stream.Seek(static_cast<int64_t>(place));
      write(stream);
      EXPECT_EQ(textOf(stream), "a" + std::string(place - 1, '\0') + "yz");
    }
  }
}

TEST(Stream, WritesInTheMiddleLeaveTheRest) {
  CStream stream(16);
  stream.Write("0123456789");
  // The -7 covers places 2 and 3, and ab covers 4 and 5. The position ends at 6 while the size
  // stays 10.
  stream.SetPos(2);
  EXPECT_EQ(stream.Printf("%d", -7), 2);
  EXPECT_EQ(stream.Write("ab"), 2);
  EXPECT_EQ(textOf(stream), "01-7ab6789");
  EXPECT_EQ(stream.GetPos(), 6);
}

TEST(Stream, ReadsFromThePosition) {
  CStream stream(16);
  stream.Write("0123456789");
  char text[11] = {};
  Bytes copy;
  // SetPos stops at the end of the contents, whereas Seek further down goes beyond it.
  EXPECT_EQ(stream.SetPos(99), 10);
  EXPECT_EQ(stream.SetPos(7), 7);
  EXPECT_EQ(stream.ReadAlloc(copy, 99), 3);
  EXPECT_EQ(textOf(copy), "789");
  // This reads from 7 again, because ReadAlloc does not move the position.
  EXPECT_EQ(stream.Read(text, 2), 2);
  EXPECT_STREQ(text, "78");
  EXPECT_EQ(stream.Seek(50), 50);
  EXPECT_EQ(stream.ReadAlloc(copy, 1), 0);
  EXPECT_EQ(stream.Read(text, 2), 0);
  // Reading behind the end has brought the position back from 50 to the size.
  EXPECT_EQ(stream.GetPos(), 10);
  EXPECT_EQ(stream.GetBuffer(99), stream.GetBuffer() + 10);

  CStream target(16);
  target.Write("abc");
  target.SetPos(1);
  stream.SetPos(8);
  // Only two of the three bytes are left in the source. The read fails as a whole, and the target
  // keeps its contents and its position.
  EXPECT_EQ(target.ReadFrom(stream, 3), kReadFailed);
  EXPECT_EQ(textOf(target), "abc");
  EXPECT_EQ(target.GetPos(), 1);
}

TEST(Stream, OneCallOfPrintfGivesAtMost512Characters) {
  const std::string text(600, 'x');
  CStream stream(16);
  EXPECT_EQ(stream.Printf(text.c_str()), 512);
  EXPECT_EQ(stream.Printf("%s", text.c_str()), 512);
  EXPECT_EQ(stream.GetSize(), 1024);
}

TEST(Stream, BorrowedBuffersAreNeverChanged) {
  const std::string path = fileWith("12");
  const std::string lent(300, 'a');
  struct Case {
    const char* name;
    std::string contents;
    void (*change)(CStream&);
  };
  const Case cases[] = {
      {"Write", "b" + std::string(299, 'a'), [](CStream& stream) { stream.Write("b"); }},
      {"Printf", "b" + std::string(299, 'a'), [](CStream& stream) { stream.Printf("b"); }},
      {"Reserve", lent + "b",
       [](CStream& stream) {
         stream.Reserve(1000);
         stream.SetPos(300);
         stream.Write("b");
       }},
      {"Detach", lent,
       [](CStream& stream) {
         // The lent bytes are not the stream's to give away, so the caller must get a copy.
         // Attaching it again lets the common check below compare the contents.
         Bytes own = stream.DetachBuffer();
         EXPECT_EQ(stream.GetSize(), 0);
         stream.AttachBuffer(std::move(own));
       }},
      {"Compress", lent,
       [](CStream& stream) {
         EXPECT_LT(stream.Compress(1, true), 300);
         Bytes plain;
         // Decoding restores the 300 letters, so the common check can be used for this case too.
         FlateDecode(stream.Contents(), plain);
         stream.AttachBuffer(std::move(plain));
       }},
      {"Shrink", "a",
       [](CStream& stream) {
         stream.Truncate(1);
         stream.Shrink();
       }},
      {"Move", lent,
       [](CStream& stream) {
         CStream other;
         stream.MoveTo(other);
         EXPECT_EQ(stream.GetBuffer(), nullptr);
         other.MoveTo(stream);
       }},
  };
  for (const Case& c : cases) {
    // Each case lends a fresh copy. It is declared before the stream and so outlives it, and lent
    // stays as the text to compare with.
    const std::string bytes = lent;
    CStream stream(16);
    lend(stream, bytes);
    c.change(stream);
    EXPECT_EQ(textOf(stream), c.contents) << c.name;
    EXPECT_EQ(bytes, lent) << c.name;
  }
  CStream stream(16);
  lend(stream, lent);
  ASSERT_TRUE(stream.Open(path.c_str(), "rb"));
  EXPECT_EQ(stream.LoadFile(), 2);  // less than what was lent
  EXPECT_EQ(textOf(stream), "12");
}

TEST(Stream, Compress) {
  std::string text;
  // The numbers repeat after 1000 lines, which gives the compressor something to find.
  for (int i = 0; i < 20'000; ++i) text += std::to_string(i * 7919 % 1000) + " m\n";
  int64_t sizes[5];
  for (int32_t mode = 0; mode < 5; ++mode) {
    CStream stream(128);
    // Without compression this room would remain; the capacity check below shows that Compress
    // gives back the unused part.
    stream.Reserve(std::ssize(text));
    stream.Write(text);
    sizes[mode] = stream.Compress(mode, true);
    EXPECT_EQ(sizes[mode], stream.GetSize());
    EXPECT_EQ(stream.GetPos(), stream.GetSize());
    EXPECT_LT(stream.GetCapacity(), stream.GetSize() + 50);
    Bytes plain(stream.Contents());
    // Mode 0 leaves the contents as they are, so there is nothing to decode.
    if (mode != 0) FlateDecode(stream.Contents(), plain);
    EXPECT_TRUE(textOf(plain) == text) << mode;
  }
  EXPECT_LT(sizes[3], sizes[1]);
  EXPECT_LT(std::max(sizes[1], sizes[2]), sizes[0]);
  EXPECT_EQ(sizes[4], sizes[1]);
  EXPECT_EQ(CStream(128).Compress(1, true), 0);
}

TEST(Stream, AFailedAllocationSticks) {
  // At INT64_MAX even one more byte overflows the size, and this has to be reported like a failed
  // allocation.
  for (int64_t place : {kTooFar, INT64_MAX}) {
    CStream stream(128);
    stream.Write("abc");
    EXPECT_EQ(stream.Reserve(kTooFar), kOutOfMemory);
    // A failed Reserve is told only by its return value, while a failed write sets the error of
    // the stream.
    EXPECT_EQ(stream.GetError(), 0);
    stream.Seek(place);
    EXPECT_EQ(stream.Write("d"), kOutOfMemory);
    stream.SetPos(3);
    // This byte would fit, but the earlier failure still refuses it. Otherwise the contents would
    // continue behind a missing part.
    EXPECT_EQ(stream.Write("d"), kOutOfMemory);
    EXPECT_EQ(stream.Printf("d"), kOutOfMemory);
    EXPECT_EQ(stream.Compress(1, true), kOutOfMemory);
    // Writes without data return 0 even now, and they do not clear the error.
    EXPECT_EQ(stream.Write(nullptr, 5), 0);
    EXPECT_EQ(stream.Write(""), 0);
    EXPECT_EQ(stream.GetError(), kOutOfMemory);
    EXPECT_EQ(textOf(stream), "abc");
  }
}

// The C library holds small writes back; the disk refuses them only at the end.
TEST(Stream, AFullDiskIsNoticed) {
  // Each step returns the result of the call that has to notice the failure. The first writes more
  // than the C library usually holds back. The others write one byte, which reaches the device
  // only on closing, flushing or moving the position.
  constexpr int64_t (*kSteps[])(CStream&) = {
      [](CStream& stream) { return stream.Write(std::string(100'000, 'x')); },
      [](CStream& stream) { return stream.Write("x"), int64_t{stream.CloseFile()}; },
      [](CStream& stream) { return stream.Printf("x"), int64_t{stream.CloseFile()}; },
      [](CStream& stream) { return stream.Write("x"), stream.Close(), int64_t{stream.GetError()}; },
      [](CStream& stream) { return stream.WriteMem("x", 1), stream.Flush(), int64_t{stream.CloseFile()}; },
      [](CStream& stream) { return stream.Write("x"), stream.SetPos(0); },
  };
  for (const auto step : kSteps) {
    CStream own;
    ASSERT_TRUE(own.Open("/dev/full", "w+b"));
    EXPECT_EQ(step(own), kCannotWriteFile) << &step - kSteps;
    EXPECT_EQ(own.GetError(), kCannotWriteFile) << &step - kSteps;
  }
  // The file is opened and closed by the test. It is declared before the stream, so it is still
  // open when the stream is destroyed.
  const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen("/dev/full", "w+b"), std::fclose);
  CStream borrowed;
  borrowed.SetFile(file.get());
  borrowed.Write("x");
  // For a borrowed file this writes out what is held back and reports the error, but leaves the
  // file open for its owner.
  EXPECT_EQ(borrowed.CloseFile(), kCannotWriteFile);
  EXPECT_FALSE(borrowed.IsFileClosed());
}

TEST(Stream, Files) {
  const std::string path = fileWith("0123456789");
  CStream stream;
  EXPECT_FALSE(stream.Open((path + "none").c_str(), "rb"));
  EXPECT_FALSE(stream.Open("/tmp", "rb"));  // the C library opens folders
  // Without a file there is nothing to load, and setting a position fails with -1.
  EXPECT_EQ(stream.LoadFile(), 0);
  EXPECT_EQ(stream.GetSize(), 0);
  EXPECT_EQ(stream.SetPos(1), -1);
  ASSERT_TRUE(stream.OpenW(std::u16string(path.begin(), path.end()), "rb"));
  // On a file success is 0, not the new position as in memory.
  EXPECT_EQ(stream.SetPos(3), 0);
  EXPECT_EQ(stream.GetSize(), 10);
  EXPECT_EQ(stream.GetPos(), 3);
  Bytes part;
  // The request has to be limited to the seven bytes left before memory is allocated for it.
  EXPECT_EQ(stream.ReadAlloc(part, kTooFar), 7);
  EXPECT_EQ(textOf(part), "3456789");
  EXPECT_EQ(stream.LoadFileMax(4), 4);
  EXPECT_EQ(stream.GetMemPos(), 4);
  // Loading starts at the beginning of the file again, wherever the earlier calls have stopped.
  EXPECT_EQ(stream.LoadFile(), 10);
  EXPECT_EQ(textOf(stream), "0123456789");
}

TEST(Stream, TemporaryFiles) {
  const std::string folder = TestFile("folder");
  std::filesystem::create_directory(folder);
  const auto files = [&] {
    const std::filesystem::directory_iterator first(folder);
    return std::distance(begin(first), end(first));
  };
  {
    CStream stream;
    // The second round calls a stream that already has a temporary file, which has to be replaced.
    for (int round = 0; round < 2; ++round) {
      ASSERT_EQ(stream.CreateTempFile((folder + "/").c_str()), 0);
      ASSERT_EQ(files(), 0);  // it has no name
    }
    // The file has no name in the folder, but the link of its descriptor still tells where it was
    // created.
    const std::string open = "/proc/self/fd/" + std::to_string(fileno(stream.GetFile()));
    EXPECT_EQ(std::filesystem::read_symlink(open).parent_path(), std::filesystem::canonical(folder));
    EXPECT_EQ(std::filesystem::status(open).permissions(), std::filesystem::perms(0600));
    stream.Write("page text");
    stream.SetPos(5);
    char text[5] = {};
    EXPECT_EQ(stream.Read(text, 4), 4);
    EXPECT_STREQ(text, "text");
  }
  EXPECT_EQ(files(), 0);

  struct Case {
    std::string folder;
    int32_t code;
  };
  // A path that is no folder and a folder that takes no files give different codes. Slashes fill
  // the last two paths to an exact length without changing the folder they mean: 496 characters
  // are accepted and 497 are not.
  for (const Case& c : {Case{"", 0},
                        {folder + "/none", kCannotOpenFile},
                        {"/dev/null", kCannotOpenFile},
                        {"/proc", kNoTempFile},
                        {folder + std::string(497 - folder.size(), '/'), kCannotOpenFile},
                        {folder + std::string(496 - folder.size(), '/'), 0}}) {
    EXPECT_EQ(CStream().CreateTempFile(c.folder.c_str()), c.code) << c.folder;
  }
}
