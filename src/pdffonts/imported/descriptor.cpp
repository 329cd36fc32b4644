/*
 * Keeps an embedded font program and the descriptor that refers to it, and writes both as PDF
 * objects. The program lives in a stream; readers get a shared copy of it that lasts as long as
 * one of them holds it. FontSubset pairs a copy of an imported descriptor with an empty program of
 * its own, to be filled before the two are written.
 */
#include "pdffonts/imported/descriptor.h"

#include <memory>
#include <string_view>
#include <vector>

#include "objects/core/key_writer.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

void writeIfSet(KeyWriter& keys, std::string_view key, std::optional<float> value) {
  if (value) keys.Real(key, static_cast<double>(*value));
}

}  // namespace

DRV_FONT::FontData CPDFFontFile::Data() const {
  // The weak pointer does not keep the copy alive: readers at the same time share one, and after
  // the last has let go the next call copies the stream again.
  DRV_FONT::FontData data = data_.lock();
  if (!data) {
    const auto bytes = Contents();
    data_ = data = std::make_shared<const DRV_FONT::FontBytes>(bytes.begin(), bytes.end());
  }
  return data;
}

void CPDFFontFile::SetData(std::span<const uint8_t> program) {
  // Otherwise Data would go on handing out the old bytes while a reader still holds them.
  // `lengths` is left alone, so it has to be set apart for a FontFile.
  data_.reset();
  Truncate(0);
  if (Write(program.data(), std::ssize(program)) < 0) throw DEDIRO::CDrvException(kOutOfMemory);
}

int32_t CPDFFontFile::WriteObject(ObjectWriter& writer) {
  ObjectDict file(writer, GetNumber());
  file.Name("/Subtype", kFontFileSubtypes, subtype);
  if (kind == FontFileKind::FontFile) {
    file.Int("/Length1", lengths[0]);
    file.Int("/Length2", lengths[1]);
    file.Int("/Length3", lengths[2]);
  } else if (kind == FontFileKind::FontFile2) {
    // Taken from the stream at the time of writing, so it fits after SetData too. A FontFile3 gets
    // no length of this kind.
    file.Int("/Length1", GetMemSize());
  }
  file.Ref("/Metadata", metadata);
  return file.EndWithStream(*this);
}

int32_t CPDFFontDescriptor::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  const auto writeMetric = [&](std::string_view key, float value) {
    if (!isOfType3 || value != 0) keys.Real(key, static_cast<double>(value));
  };
  keys.Name("/Type", "/FontDescriptor");
  keys.Name("/FontName", fontName);
  keys.Text("/FontFamily", fontFamily);
  keys.Name("/FontStretch", fontStretch);
  writeIfSet(keys, "/FontWeight", fontWeight);
  keys.Int("/Flags", flags);
  if (!isOfType3 || fontBBox[2] > fontBBox[0]) keys.Reals("/FontBBox", fontBBox);
  writeMetric("/Ascent", ascent);
  writeMetric("/CapHeight", capHeight);
  writeMetric("/Descent", descent);
  writeMetric("/StemV", stemV);
  keys.Real("/StemH", static_cast<double>(stemH.value_or(0)), 0);
  keys.Real("/ItalicAngle", static_cast<double>(italicAngle));
  writeIfSet(keys, "/AvgWidth", avgWidth);
  writeIfSet(keys, "/Leading", leading);
  writeIfSet(keys, "/MaxWidth", maxWidth);
  writeIfSet(keys, "/MissingWidth", missingWidth);
  writeIfSet(keys, "/XHeight", xHeight);
  keys.Ref("/CIDSet", cidSet);
  // The kind serves as the index, so FontFileKind and kFontFileKeys must keep the same order.
  if (fontFile) keys.Ref(kFontFileKeys[static_cast<size_t>(fontFile->kind)], fontFile);
  keys.Text("/CharSet", charSet);
  return keys.End();
}

void CPDFFontDescriptor::VisitParts(const PartVisitor& visit) {
  visit(cidSet);
  visit(fontFile);
}

FontSubset::FontSubset(const CPDFFontDescriptor& imported) {
  imported.CopyTo(descriptor);
  // This leads into the same object, which therefore has to stay at its place. The glyph lists,
  // cidSet and charSet, are dropped because they describe the imported program.
  descriptor.fontFile = &file;
  descriptor.cidSet = nullptr;
  descriptor.charSet.Clear();
  if (imported.fontFile) file.metadata = imported.fontFile->metadata;
}

}  // namespace Vidudi
