// Attachments and collections: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// Bytes and texts are the document's, and valid until it changes. The names in a foreign file may be
// anything, such as "../../x": never join them to a path unchecked.
struct TPDFFileSpec {
  const uint8_t* Buffer;
  uint32_t BufferSize;
  uint32_t Compressed;
  uint32_t ColItem;  // not 0 when the file has values for a collection
  const void* Name;
  uint32_t NameUnicode;
  const char* FileName;
  uint32_t IsURL;
  const void* UnicodeFileName;
  uint32_t UFileNameUnicode;
  const void* Description;
  uint32_t DescUnicode;
  uint32_t FileSize;  // uncompressed
  const char* MIMEType;
  const char* CreateDate;
  const char* ModDate;
  const uint8_t* Checksum;  // the 16 bytes of MD5, or null
};

}  // namespace Vidudi
