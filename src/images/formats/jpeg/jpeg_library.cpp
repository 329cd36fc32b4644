/*
 * Connects the JPEG library to CStream and turns its failures into CDrvException. JpegReader and
 * JpegWriter install callbacks that refill or drain a buffer, and library calls go through run,
 * which returns false when one fails. A reader is used in the order constructor, readHeader,
 * requireMemory, then decompression, so that implausible sizes are refused before large
 * allocations. Profile segments saved by readHeader are put together by joinProfile.
 */
#include "images/formats/jpeg/jpeg_library.h"

#include <jerror.h>

#include <array>
#include <cstring>
#include <string_view>

#include "images/decoder_input.h"
#include "images/formats/jpeg/jpeg_markers.h"

namespace DEDIRO {
namespace {

constexpr std::string_view kProfileMark("ICC_PROFILE\0", 12);
constexpr size_t kProfileHeader = 14;  // the mark, number and count
constexpr int kProfileMarker = JPEG_APP0 + 2;

// The least that a Huffman-coded picture takes is a bit for 64 pixels, and files cut early are still shown.
constexpr uint64_t kPixelsPerByte = 2048;
// Up to here the size of the file will do: photos have less than ten, and nobody needs to look for its
// comments.
constexpr uint64_t kUsualPixelsPerByte = 64;
// Scans times pixels. Pictures refined in more steps are made to keep a reader busy.
constexpr uint64_t kMostScanWork = uint64_t{1} << 34;
// Up to this many scans pass whatever the size of the picture.
constexpr int kUsualScans = 20;

}  // namespace

// ---- reading ---------------------------------------------------------------------------------------------

JpegReader::JpegReader(CStream& stream) : start_(stream.GetPos()) {
  source_.manager = {};
  source_.manager.init_source = init;
  source_.manager.fill_input_buffer = fill;
  source_.manager.skip_input_data = skip;
  source_.manager.resync_to_restart = jpeg_resync_to_restart;
  source_.manager.term_source = init;
  source_.stream = &stream;
  source_.isStart = true;
  progress_.progress_monitor = checkScans;
  if (!run([&] { jpeg_create_decompress(&info); })) throw CDrvException(kOutOfMemory);
  // Set only now because jpeg_create_decompress clears the structure.
  info.src = &source_.manager;
  info.progress = &progress_;
}

// At the end of the file the picture ends too: what is missing stays gray.
boolean JpegReader::fill(j_decompress_ptr info) {
  auto& source = *reinterpret_cast<Source*>(info->src);
  int64_t count = source.stream->Read(source.buffer, sizeof source.buffer);
  if (count <= 0) {
    // A stream without a single byte is an error; running dry later only gives a warning.
    if (source.isStart) ERREXIT(info, JERR_INPUT_EMPTY);
    WARNMS(info, JWRN_JPEG_EOF);
    // Supplies an end marker in place of the missing data. Further calls supply it again, so the
    // library always gets bytes and comes to an end.
    source.buffer[0] = 0xFF;
    source.buffer[1] = JPEG_EOI;
    count = 2;
  }
  source.isStart = false;
  source.manager.next_input_byte = source.buffer;
  source.manager.bytes_in_buffer = static_cast<size_t>(count);
  return TRUE;
}

// Skips across buffers: with 100 bytes left and a count of 250, it drops 100, refills and goes on
// with 150. Beyond the end of the stream the loop still finishes, as each fill brings at least the
// two bytes of an end marker.
void JpegReader::skip(j_decompress_ptr info, long count) {
  if (count <= 0) return;
  auto left = static_cast<size_t>(count);
  while (left > info->src->bytes_in_buffer) {
    left -= info->src->bytes_in_buffer;
    fill(info);
  }
  info->src->next_input_byte += left;
  info->src->bytes_in_buffer -= left;
}

// The library calls this as its progress monitor. A picture of 10 million pixels is stopped at
// scan 1718, where the product first passes 2^34; the error makes the run in progress return
// false.
void JpegReader::checkScans(j_common_ptr any) {
  const auto info = reinterpret_cast<j_decompress_ptr>(any);
  const uint64_t work =
      uint64_t{info->image_width} * info->image_height * static_cast<uint64_t>(info->input_scan_number);
  if (info->input_scan_number > kUsualScans && work > kMostScanWork) ERREXIT(info, JERR_NOT_COMPILED);
}

void JpegReader::readHeader(bool keepProfile) {
  const bool done = run([&] {
    // The library drops these segments unless told beforehand, so this must precede
    // jpeg_read_header. The limit of 0xFFFF keeps them whole.
    if (keepProfile) jpeg_save_markers(&info, kProfileMarker, 0xFFFF);
    jpeg_read_header(&info, TRUE);
  });
  if (!done) throw CDrvException(kReadFailed);
}

// Compares the size the header claims with the data there is. For 8000 x 8000 pixels, 1,000,000
// bytes from the start of the picture pass at once; with less, the bytes of the scans are counted
// and judged at 2048 pixels each.
void JpegReader::requireData() {
  const uint64_t pixels = uint64_t{info.image_width} * info.image_height;
  CStream& stream = *source_.stream;
  if (pixels / kUsualPixelsPerByte <= static_cast<uint64_t>(stream.GetSize() - start_)) return;
  const int64_t position = stream.GetPos();
  stream.SetPos(start_);
  const uint64_t available = scanBytes(RestOfStream(stream).bytes());
  // The library goes on reading from here after its buffer, so the position must be as before.
  stream.SetPos(position);
  // Arithmetic coding can go below one bit for a block, so such files are credited with extra
  // bytes worth kBlankSheet pixels.
  requirePlausible(pixels, available + (info.arith_code ? kBlankSheet / kPixelsPerByte : 0), kPixelsPerByte);
}

// What all coefficients take when held at once. A 16 x 16 picture with colour halved both ways has
// 4 + 1 + 1 blocks of 64 two-byte values, 768 bytes.
uint64_t JpegReader::coefficientBytes() const {
  uint64_t blocks = 0;
  for (const auto& component : std::span(info.comp_info, static_cast<size_t>(info.num_components)))
    blocks += uint64_t{component.width_in_blocks} * component.height_in_blocks;
  return blocks * sizeof(JBLOCK);
}

void JpegReader::requireMemory(uint64_t bytes) {
  requireData();
  if (bytes > kMaxPixelBytes) throw CDrvException(kImageTooLarge);
}

// The spans point into the library's memory and are valid only as long as the reader. Without
// readHeader(true) the list is empty.
std::vector<std::span<const uint8_t>> JpegReader::profileSegments() const {
  std::vector<std::span<const uint8_t>> segments;
  for (auto* marker = info.marker_list; marker; marker = marker->next) {
    if (marker->marker == kProfileMarker) segments.emplace_back(marker->data, marker->data_length);
  }
  return segments;
}

// Segments may come in any order; byte 12 holds the number, from 1, and byte 13 the count.
// Segments without the mark are passed over. Contradicting counts, repeated numbers or gaps leave
// the profile untouched, since part of one would be useless.
void joinProfile(std::span<const std::span<const uint8_t>> segments, CStream& profile) {
  std::array<std::span<const uint8_t>, 256> parts;
  size_t count = 0, found = 0, total = 0;
  for (const auto& segment : segments) {
    if (segment.size() < kProfileHeader ||
        std::memcmp(segment.data(), kProfileMark.data(), kProfileMark.size()) != 0) {
      continue;
    }
    const size_t number = segment[12];
    if (found == 0) count = segment[13];
    // A number comes from one byte and so fits the 256 slots. A slot whose data pointer is set has
    // been taken.
    if (segment[13] != count || number == 0 || number > count || parts[number].data()) return;
    parts[number] = segment.subspan(kProfileHeader);
    total += parts[number].size();
    ++found;
  }
  // Numbers are distinct and within the count, so equal totals prove that none is missing. Without
  // any segment both are 0 and nothing is written.
  if (found != count || total == 0) return;
  profile.SetGrowBy(static_cast<uint32_t>(total));
  // Going by slot restores the order: segments that arrive as 2, 1 are written as 1, 2.
  for (const auto& part : parts) {
    if (profile.WriteMem(part.data(), static_cast<int64_t>(part.size())) < 0)
      throw CDrvException(kOutOfMemory);
  }
}

// ---- writing ---------------------------------------------------------------------------------------------

JpegWriter::JpegWriter(CStream& stream) {
  destination_.manager = {};
  destination_.manager.init_destination = init;
  destination_.manager.empty_output_buffer = empty;
  destination_.manager.term_destination = finish;
  destination_.stream = &stream;
  if (!run([&] { jpeg_create_compress(&info); })) throw CDrvException(kOutOfMemory);
  // As with the reader, creating the structure clears it, so the destination is set afterwards.
  info.dest = &destination_.manager;
}

void JpegWriter::init(j_compress_ptr info) {
  auto& destination = *reinterpret_cast<Destination*>(info->dest);
  destination.manager.next_output_byte = destination.buffer;
  destination.manager.free_in_buffer = sizeof destination.buffer;
}

// The library calls this when the buffer is full, and the whole buffer counts, whatever
// free_in_buffer says. init then makes it empty again.
boolean JpegWriter::empty(j_compress_ptr info) {
  auto& destination = *reinterpret_cast<Destination*>(info->dest);
  const int64_t count = sizeof destination.buffer;
  if (destination.stream->Write(destination.buffer, count) != count) ERREXIT(info, JERR_FILE_WRITE);
  init(info);
  return TRUE;
}

// Called from jpeg_finish_compress to write the filled part of the last buffer; without it the end
// of the file would be lost.
void JpegWriter::finish(j_compress_ptr info) {
  auto& destination = *reinterpret_cast<Destination*>(info->dest);
  const auto count = static_cast<int64_t>(sizeof destination.buffer - destination.manager.free_in_buffer);
  if (destination.stream->Write(destination.buffer, count) != count) ERREXIT(info, JERR_FILE_WRITE);
}

}  // namespace DEDIRO
