// 1,000 photos of 12 megapixels, one on each page, against reading and writing their bytes: from disk to
// disk, and between files that the system has in memory. There the engine can hardly come below 2, since it
// holds all data until the document is closed. And a tenth as many as PNG files, against inflating their rows
// and writing their bytes: what has to be checked of a file from outside is checked so. Argument: another
// number of photos.
#include <fcntl.h>
#include <unistd.h>

#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "api/rbpdf.h"
#include "foundation/filters/filters.h"
#include "images/encoder.h"
#include "timing.h"

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kWidth = 4000, kHeight = 3000;
constexpr int kRounds = 3;

// A sky with some grain, about as large as a photo of that size is.
DEDIRO::TImageBuffer makePhoto() {
  DEDIRO::TImageBuffer photo;
  photo.Allocate(kWidth, kHeight, 24);
  uint32_t seed = 1;
  for (uint32_t y = 0; y < kHeight; ++y) {
    for (uint8_t& value : photo.writableRow(y)) {
      seed = seed * 1664525 + 1013904223;
      value = static_cast<uint8_t>(100 + 60 * std::sin(y / 300.0) + (seed >> 28));
    }
  }
  return photo;
}

template <class Encoder>
void writePhoto(const fs::path& path) {
  DEDIRO::CStream file;
  file.Open(path.c_str(), "wb");
  Encoder(file).Encode(makePhoto(), Vidudi::cfJPEG, 1, 90);
}

void placePhotos(const std::vector<std::string>& photos, const std::string& output) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, output.c_str());
  rbpdfSetResolution(pdf, 600);
  rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
  for (const std::string& photo : photos) {
    rbpdfAppend(pdf);
    rbpdfInsertImage(pdf, 50, 50, 500, 0, photo.c_str());
    rbpdfEndPage(pdf);
  }
  if (!rbpdfCloseFile(pdf)) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
}

void copyPhotos(const std::vector<std::string>& photos, const std::string& output) {
  FILE* to = std::fopen(output.c_str(), "wb");
  std::vector<char> bytes;
  for (const std::string& photo : photos) {
    FILE* from = std::fopen(photo.c_str(), "rb");
    bytes.resize(fs::file_size(photo));
    const size_t count = std::fread(bytes.data(), 1, bytes.size(), from);
    std::fwrite(bytes.data(), 1, count, to);
    std::fclose(from);
  }
  std::fclose(to);
}

// Nobody can tell sooner whether the rows of a PNG are whole.
void copyAndInflate(const std::vector<std::string>& photos, const std::string& output) {
  static const DEDIRO::Bytes rows = [] {
    DEDIRO::CStream stream(1);
    stream.AttachBuffer(makePhoto().DetachData());
    stream.Compress(1, true);
    return DEDIRO::Bytes(stream.Contents());
  }();
  for (size_t i = 0; i < photos.size(); ++i) {
    DEDIRO::Bytes pixels;
    DEDIRO::FlateDecode(rows, pixels, nullptr, uint64_t{3} * kWidth * kHeight);
  }
  copyPhotos(photos, output);
}

// Waits until the file is on the disk, and makes the system forget it.
void flushFile(const std::string& path) {
  const int file = open(path.c_str(), O_RDWR);
  fdatasync(file);
  posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
  close(file);
}

// The engine's time, in terms of that for the least that has to be done.
double compare(const char* name, const std::vector<std::string>& photos, const std::string& output,
               bool usesDisk, decltype(copyPhotos) least = copyPhotos) {
  double engine = 1e9, copy = 1e9;
  const auto time = [&](auto work, double& best) {
    if (usesDisk) std::for_each(photos.begin(), photos.end(), flushFile);
    best = std::min(best, seconds([&] {
                      work(photos, output);
                      if (usesDisk) flushFile(output);
                    }));
    fs::remove(output);
  };
  for (int round = 0; round < kRounds; ++round) {
    time(least, copy);
    time(placePhotos, engine);
  }
  std::printf("%s: %.3f s; the least that has to be done: %.3f s; ratio %.2f\n", name, engine, copy,
              engine / copy);
  return engine / copy;
}

// The names of so many files that hold the same photo; other names are other photos.
template <class Encoder>
std::vector<std::string> makeFiles(const fs::path& folder, int count, const char* extension) {
  std::vector<std::string> photos;
  for (int i = 0; i < count; ++i) {
    photos.push_back(folder / (std::to_string(i) + extension));
    if (i == 0) {
      writePhoto<Encoder>(photos[0]);
    } else {
      fs::copy_file(photos[0], photos.back(), fs::copy_options::overwrite_existing);
    }
  }
  std::printf("%d photos of %.1f MB\n", count, static_cast<double>(fs::file_size(photos[0])) / 1e6);
  return photos;
}

}  // namespace

int main(int argc, char** argv) {
  const int count = argc > 1 ? std::atoi(argv[1]) : 1000;
  const fs::path folder = std::string(argv[0]) + ".files";
  fs::create_directories(folder);
  const auto photos = makeFiles<DEDIRO::CJPGEncoder>(folder, count, ".jpg");
  const std::string output = folder / "output";
  const double ratio = compare("disk", photos, output, true);
  compare("memory", photos, output, false);
  const auto pngs = makeFiles<DEDIRO::CPNGEncoder>(folder, std::max(count / 10, 1), ".png");
  const double pngRatio = compare("PNG", pngs, output, false, copyAndInflate);
  fs::remove_all(folder);
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  std::printf("most memory in use: %ld MB\n", usage.ru_maxrss / 1024);
  return ratio > 2 || pngRatio > 2;
}
