// Destinations between the caller and the document. Callers count pages from 1 and give positions in their
// own mode and origin; their transformation does not apply.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "objects/navigation/destination.h"
#include "public/records/common.h"

namespace Vidudi {

struct Document;

// What they mean depends on the type.
using DestValues = std::array<double, 4>;

DestValues toPageValues(const Document& doc, int32_t type, const DestValues& values);
// Throws kNoSuchPage for a number below 1. The page may be added later.
int32_t pageIndexOf(int32_t pageNumber);
CPDFDestination makeDestination(const Document& doc, int32_t pageNumber, int32_t type,
                                const DestValues& values);

// 0 when its page has been deleted or has not been imported.
int32_t pageNumberOf(const Document& doc, const CPDFDestination& dest);
inline TPDFRect rectRecord(const std::array<double, 4>& box) { return {box[0], box[1], box[2], box[3]}; }

// Viewers look a destination up by the bytes of its name, also from other files: one name has to be written
// in one form everywhere. 8-bit names are those bytes.
DEDIRO::TDualString destName(const char* name);
DEDIRO::TDualString destName(const char16_t* name);

// The handle. Throws, also when the name is taken.
int32_t createNamedDest(Document& doc, DEDIRO::TDualString name, int32_t pageNumber, int32_t type,
                        const DestValues& values);
// Throws kInvalidHandle.
const CPDFNamedDest& namedDestAt(const Document& doc, int32_t handle);

}  // namespace Vidudi
