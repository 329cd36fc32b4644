// Placing a JPEG unchanged: the commonest kind of image must cost no more than reading and writing its bytes.
#include <cstring>
#include <new>
#include <optional>
#include <string_view>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/formats/jpeg/jpeg.h"
#include "images/formats/jpeg/jpeg_library.h"
#include "images/formats/jpeg/jpeg_markers.h"

namespace DEDIRO {
namespace {

using Part = std::span<const uint8_t>;

// A complete baseline file taken apart: what stays, in the order of the file, and what is known of its
// colours.
struct Baseline {
  std::vector<Part> kept;  // whole segments with their markers, and compressed data
  std::vector<Part> profile;
  Part jfif, adobe;
  Part frame;
  bool hasTables = false, hasScan = false;

  size_t components() const { return frame.size() > 9 ? frame[9] : 0; }
};

bool begins(Part segment, std::string_view with) {
  return segment.size() >= with.size() && std::memcmp(segment.data(), with.data(), with.size()) == 0;
}

// Sorts one segment in; `whole` includes the marker, `payload` begins behind the length. False when a file
// with it is not copied byte by byte.
bool takeSegment(uint8_t marker, Part whole, Part payload, Baseline& out) {
  if (marker == kApp0 && out.jfif.empty() && begins(payload, {"JFIF\0", 5}) && payload.size() >= 14) {
    out.jfif = payload.first(12);
  } else if (marker == kApp14 && begins(payload, "Adobe") && payload.size() >= 12) {
    out.adobe = whole;
  } else if (marker == kApp2) {
    out.profile.push_back(payload);
  }
  if ((marker >= kApp0 && marker <= kApp15) || marker == kComment) return true;
  switch (marker) {
    case kBaseline:
      if (!out.frame.empty()) return false;
      out.frame = whole;
      break;
    case kHuffmanTables:
      out.hasTables = true;
      break;
    case kScan:
      out.hasScan = true;
      break;
    case kQuantisationTables:
    case kRestartInterval:
      break;
    default:
      return false;
  }
  out.kept.push_back(whole);
  return true;
}

std::optional<Baseline> takeApart(Part file) {
  Baseline out;
  size_t at = 2;
  while (at + 1 < file.size()) {
    if (file[at] != 0xFF) return std::nullopt;
    const uint8_t marker = file[at + 1];
    if (marker == 0xFF) {  // filling
      ++at;
      continue;
    }
    if (marker == kEnd) {
      if (!out.hasTables || !out.hasScan || out.frame.empty()) return std::nullopt;
      out.kept.push_back(file.subspan(at, 2));
      return out;
    }
    if (at + 4 > file.size()) break;
    const size_t length = static_cast<size_t>(file[at + 2] << 8 | file[at + 3]);
    if (length < 2 || length > file.size() - at - 2) break;
    if (!takeSegment(marker, file.subspan(at, length + 2), file.subspan(at + 4, length - 2), out))
      return std::nullopt;
    at += length + 2;
    if (marker != kScan) continue;
    const size_t end = endOfScan(file, at);
    out.kept.push_back(file.subspan(at, end - at));
    at = end;
  }
  return std::nullopt;  // cut short
}

// Three components without a marker may be RGB by their names, which PDF readers do not look at.
bool namesItsColors(const Baseline& file) {
  return file.jfif.empty() && file.adobe.empty() && file.components() == 3 && file.frame.size() >= 19 &&
         file.frame[10] == 'R' && file.frame[13] == 'G' && file.frame[16] == 'B';
}

// What goes in front of the kept parts. Readers must see the same colours as in the source; of two
// contradicting markers the one stays that counts.
std::vector<uint8_t> headOf(const Baseline& file) {
  ByteWriter head;
  head.u16(0xFF00 | kStart);
  if (file.components() == 4 || file.jfif.empty()) {
    head.bytes(file.adobe);
    return head.take();
  }
  head.u16(0xFF00 | kApp0);
  head.u16(16);
  head.bytes(file.jfif);
  head.u16(0);  // no thumbnail
  return head.take();
}

// Closes the gaps in the file's own bytes, which spares touching as much memory again. False when the head
// does not fit in front of the first part; then nothing has changed.
bool closeGaps(const Baseline& file, Bytes& bytes) {
  const std::vector<uint8_t> head = headOf(file);
  if (bytes.data() + head.size() > file.kept.front().data()) return false;
  std::memcpy(bytes.data(), head.data(), head.size());
  uint8_t* to = bytes.data() + head.size();
  for (const Part& part : file.kept) {
    if (to != part.data()) std::memmove(to, part.data(), part.size());
    to += part.size();
  }
  bytes.resize(static_cast<size_t>(to - bytes.data()));
  return true;
}

void writeBytes(const Baseline& file, Bytes& loaded, CStream& out) {
  const bool takesBuffer = out.IsMemoryMode() && out.GetMemSize() == 0 && !loaded.empty();
  if (takesBuffer && closeGaps(file, loaded)) {
    out.AttachBuffer(std::move(loaded));
    out.SetMemPos(out.GetMemSize());
    return;
  }
  const std::vector<uint8_t> head = headOf(file);
  out.Write(head.data(), static_cast<int64_t>(head.size()));
  for (const Part& part : file.kept) out.Write(part.data(), static_cast<int64_t>(part.size()));
}

// Whether readers can begin with it. Tables that are damaged or missing show here, before any pixel is
// decoded.
bool canBeDecoded(Part file) {
  CStream stream(1);
  stream.SetBuffer(file.data(), std::ssize(file));
  JpegReader reader(stream);
  reader.readHeader(false);
  reader.requireMemory(reader.keptBytes());
  return reader.run([&] { jpeg_start_decompress(&reader.info); });
}

// Any other file: its coefficients, packed anew.
void writeCoefficients(CStream& source, CStream& profile, CStream& out) {
  JpegReader reader(source);
  reader.readHeader(true);
  reader.requireMemory(reader.coefficientBytes());
  joinProfile(reader.profileSegments(), profile);
  JpegWriter writer(out);
  jvirt_barray_ptr* coefficients = nullptr;
  const bool done =
      reader.run([&] { coefficients = jpeg_read_coefficients(&reader.info); }) && writer.run([&] {
        jpeg_copy_critical_parameters(&reader.info, &writer.info);
        // An Adobe marker would say that the inks are stored inverted.
        if (writer.info.jpeg_color_space == JCS_CMYK)
          writer.info.write_Adobe_marker = reader.info.saw_Adobe_marker;
        jpeg_write_coefficients(&writer.info, coefficients);
        jpeg_finish_compress(&writer.info);
      });
  if (!done) throw CDrvException(out.GetError() < 0 ? out.GetError() : kReadFailed);
}

}  // namespace

int32_t TransferJPEGCoefficients(IDecoder& decoder, CStream& source, CStream& destination) {
  try {
    const int64_t start = source.GetPos();
    RestOfStream rest(source);
    const auto baseline = begins(rest.bytes(), "\xFF\xD8") ? takeApart(rest.bytes()) : std::nullopt;
    if (baseline && !namesItsColors(*baseline) && canBeDecoded(rest.bytes())) {
      joinProfile(baseline->profile, decoder.GetStream());
      writeBytes(*baseline, rest.loaded(), destination);
    } else {
      source.SetPos(start);
      writeCoefficients(source, decoder.GetStream(), destination);
    }
    return destination.GetError();
  } catch (const CDrvException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
}

}  // namespace DEDIRO
