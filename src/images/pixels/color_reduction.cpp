#include "images/pixels/color_reduction.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace DEDIRO {

namespace {

constexpr int kNeurons = kReducedColors;
constexpr int kCycles = 100;          // how often learning slows down
constexpr int kColorShift = 4;        // colours are learnt in sixteenths
constexpr int kFullRate = 1024;       // the learning rate alpha at the start
constexpr int kRadiusShift = 6;       // the radius is kept in 64ths
constexpr int kFirstRadius = 32;      // neurons
constexpr int kNeighbourScale = 256;  // of the neighbours' weights
constexpr int kFrequencyOne = 65536;  // a neuron that always wins
constexpr int kFirstFrequency = kFrequencyOne / kNeurons;
constexpr int kFrequencyGain = kFrequencyOne >> 10;

// The steps through the pixels: primes near 500, so that the samples are spread over the picture.
constexpr std::array<size_t, 4> kPrimes = {499, 491, 487, 503};

class Network {
 public:
  Network() {
    for (int i = 0; i < kNeurons; ++i) {
      for (auto& component : components_) component[at(i)] = static_cast<int16_t>(i << kColorShift);
    }
    rarity_.fill(kFrequencyOne - kFirstFrequency);
  }

  void learn(std::span<const uint8_t> pixels);
  void writePalette(uint8_t* to) const;

 private:
  using Color = std::array<int16_t, 3>;
  static size_t at(int i) { return static_cast<size_t>(i); }

  int contest(const Color& color);
  void moveNeighbours(int winner, int radius, const Color& color);
  void setRadius(int radius, int rate);

  // The arrays stand apart and hold 16-bit numbers, so that the search over all neurons is done many at a
  // time.
  std::array<std::array<int16_t, kNeurons>, 3> components_;
  // kFrequencyOne less how often a neuron won of late. The bias that helps rare winners follows from it:
  // it is (256 - frequency) / 4 at any time.
  std::array<uint16_t, kNeurons> rarity_;
  std::array<int, kFirstRadius> neighbourWeights_{};
};

// The first place of a value that is there; whole blocks are compared at once.
int firstOf(const std::array<int16_t, kNeurons>& values, int16_t value) {
  constexpr size_t kBlock = 32;
  const int16_t* block = values.data();
  for (;; block += kBlock) {
    int16_t found = 0;
    for (size_t i = 0; i < kBlock; ++i) found = static_cast<int16_t>(found | (block[i] == value ? -1 : 0));
    if (found) return static_cast<int>(std::find(block, block + kBlock, value) - values.data());
  }
}

// Finds the neuron to move, the nearest one after a bonus for those that seldom win, and counts the win of
// the truly nearest.
int Network::contest(const Color& color) {
  std::array<int16_t, kNeurons> distances, biased;
  int16_t nearest = INT16_MAX, best = INT16_MAX;
  for (size_t i = 0; i < kNeurons; ++i) {
    int16_t distance = 0;
    for (size_t c = 0; c < 3; ++c) {
      const auto difference = static_cast<int16_t>(components_[c][i] - color[c]);
      distance = static_cast<int16_t>(distance + (difference < 0 ? -difference : difference));
    }
    distances[i] = distance;
    biased[i] = static_cast<int16_t>(distance - (rarity_[i] >> 2));
    nearest = std::min(nearest, distances[i]);
    best = std::min(best, biased[i]);
  }
  for (uint16_t& rarity : rarity_) {
    // What is lost is the 1024th part of the frequency, rounded down.
    const auto part = static_cast<uint16_t>((rarity >> 10) + ((rarity & 1023) != 0 ? 1 : 0));
    rarity = static_cast<uint16_t>(rarity + (kFrequencyGain - part));
  }
  rarity_[at(firstOf(distances, nearest))] -= kFrequencyGain;
  return firstOf(biased, best);
}

void Network::moveNeighbours(int winner, int radius, const Color& color) {
  const auto move = [&](int neuron, int weight) {
    for (size_t c = 0; c < 3; ++c) {
      int16_t& component = components_[c][at(neuron)];
      component =
          static_cast<int16_t>(component - weight * (component - color[c]) / (kFullRate * kNeighbourScale));
    }
  };
  for (int d = 1; d < radius; ++d) {
    if (winner + d < kNeurons) move(winner + d, neighbourWeights_[at(d)]);
    if (winner - d >= 0) move(winner - d, neighbourWeights_[at(d)]);
  }
}

void Network::setRadius(int radius, int rate) {
  const int square = radius * radius;
  for (int d = 0; d < radius; ++d) {
    neighbourWeights_[at(d)] = rate * ((square - d * d) * kNeighbourScale / square);
  }
}

void Network::learn(std::span<const uint8_t> pixels) {
  const size_t size = pixels.size(), samples = size / 3;
  if (samples == 0) return;
  const auto prime =
      std::find_if(kPrimes.begin(), kPrimes.end() - 1, [size](size_t p) { return size % p != 0; });
  const size_t step = *prime * 3 % size;
  const size_t samplesPerCycle = std::max<size_t>(samples / kCycles, 1);

  int rate = kFullRate, wideRadius = kFirstRadius << kRadiusShift, radius = kFirstRadius;
  setRadius(radius, rate);
  size_t offset = 0;
  for (size_t sample = 1; sample <= samples; ++sample) {
    Color color;
    for (size_t c = 0; c < 3; ++c) color[c] = static_cast<int16_t>(pixels[offset + c] << kColorShift);
    const int winner = contest(color);
    for (size_t c = 0; c < 3; ++c) {
      int16_t& component = components_[c][at(winner)];
      component = static_cast<int16_t>(component - rate * (component - color[c]) / kFullRate);
    }
    moveNeighbours(winner, radius, color);

    offset += step;
    if (offset >= size) offset -= size;
    if (sample % samplesPerCycle == 0) {
      rate -= rate / 30;
      wideRadius -= wideRadius / 30;
      radius = wideRadius >> kRadiusShift;
      if (radius <= 1) radius = 0;
      setRadius(radius, rate);
    }
  }
}

void Network::writePalette(uint8_t* to) const {
  for (size_t i = 0; i < kNeurons; ++i) {
    for (const auto& component : components_) {
      *to++ = static_cast<uint8_t>(std::min((component[i] + (1 << (kColorShift - 1))) >> kColorShift, 255));
    }
  }
}

// Finds the palette entry nearest to a colour: the entries are sorted by green, the search goes up and down
// from the colour's own green until green alone is too far away.
class NearestColor {
 public:
  explicit NearestColor(const uint8_t* palette) {
    for (int i = 0; i < kNeurons; ++i) {
      const uint8_t* color = palette + i * 3;
      int first = 0;  // of equal entries: a transparent colour is written as one index
      while (!std::equal(color, color + 3, palette + first * 3)) ++first;
      sorted_[static_cast<size_t>(i)] = {color[0], color[1], color[2], first};
    }
    sortByGreen();
    cache_.fill(static_cast<uint32_t>(search(0, 0, 0)));
  }

  // Pictures repeat their colours: each slot remembers one with its answer in the low byte.
  uint8_t find(const uint8_t* pixel) {
    const uint32_t color = pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    uint32_t& slot = cache_[color * 0x9E3779B1u >> (32 - kCacheBits)];
    if (slot >> 8 != color) slot = color << 8 | static_cast<uint32_t>(search(pixel[0], pixel[1], pixel[2]));
    return static_cast<uint8_t>(slot);
  }

 private:
  struct Entry {
    int r, g, b, number;
  };
  static constexpr int kCacheBits = 14;

  // Equal greens keep the order that selection gives them, it decides between equally near entries.
  void sortByGreen() {
    size_t green = 0, groupStart = 0;
    for (size_t i = 0; i < kNeurons; ++i) {
      const auto smallest = std::min_element(sorted_.begin() + static_cast<ptrdiff_t>(i), sorted_.end(),
                                             [](const Entry& a, const Entry& b) { return a.g < b.g; });
      std::swap(sorted_[i], *smallest);
      const auto next = static_cast<size_t>(sorted_[i].g);
      if (next == green) continue;
      start_[green] = (groupStart + i) / 2;
      std::fill(start_.begin() + static_cast<ptrdiff_t>(green) + 1,
                start_.begin() + static_cast<ptrdiff_t>(next), i);
      green = next;
      groupStart = i;
    }
    start_[green] = (groupStart + kNeurons - 1) / 2;
    std::fill(start_.begin() + static_cast<ptrdiff_t>(green) + 1, start_.end(), kNeurons - 1);
  }

  int search(int r, int g, int b) const {
    int best = 0, bestDistance = 1000;
    // False when this entry, and with it all that follow in its direction, is too far away.
    const auto consider = [&](const Entry& entry) {
      const int green = std::abs(entry.g - g);
      if (green >= bestDistance) return false;
      const int distance = green + std::abs(entry.r - r) + std::abs(entry.b - b);
      if (distance < bestDistance) {
        bestDistance = distance;
        best = entry.number;
      }
      return true;
    };
    int up = static_cast<int>(start_[static_cast<size_t>(g)]), down = up - 1;
    while (up < kNeurons || down >= 0) {
      if (up < kNeurons) up = consider(sorted_[static_cast<size_t>(up)]) ? up + 1 : kNeurons;
      if (down >= 0) down = consider(sorted_[static_cast<size_t>(down)]) ? down - 1 : -1;
    }
    return best;
  }

  std::array<Entry, kNeurons> sorted_;
  std::array<size_t, 256> start_{};  // for each green value
  std::array<uint32_t, 1 << kCacheBits> cache_;
};

}  // namespace

void NeuQuantize(std::span<const uint8_t> pixels, std::span<uint8_t> indexes, std::span<uint8_t> palette) {
  Network network;
  network.learn(pixels);
  network.writePalette(palette.data());
  NearestColor nearest(palette.data());
  for (size_t i = 0; i < indexes.size(); ++i) indexes[i] = nearest.find(&pixels[i * 3]);
}

void ReduceColors(TImageBuffer& image) {
  const auto packed = static_cast<int64_t>(rowBytes(image.width, 24));
  if (image.bitsPerPixel != 24 || image.bgr || std::abs(image.stride) != packed) {
    throw CDrvException(kInvalidColorSpace);
  }
  const size_t pixels = size_t{image.width} * image.height;
  Bytes indexes(pixels);
  std::vector<uint8_t> palette(kReducedColors * 3);
  NeuQuantize(image.data().first(pixels * 3), {indexes.data(), pixels}, palette);

  // The indexes lie as the pixels did: those of a bottom-up image are turned over.
  const size_t width = image.width;
  for (size_t top = 0, bottom = image.height - 1; image.stride < 0 && top < bottom; ++top, --bottom) {
    std::swap_ranges(&indexes[top * width], &indexes[top * width] + width, &indexes[bottom * width]);
  }
  image.Assign(std::move(indexes), image.width, image.height, image.width, 8);
  image.palette = std::move(palette);
  image.paletteEntrySize = 3;
  image.cmyk = false;
}

}  // namespace DEDIRO
