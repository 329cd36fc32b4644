// The XMP packet of a document: its information once more, as XML, for programs that know no PDF. PDF/A and
// PDF/X require that both say the same.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

#include "objects/catalog/doc_info.h"

namespace Vidudi {

// `id` is the identifier of the document. Characters that XML cannot hold are replaced, in `info` as well.
// Throws CDrvException when the time cannot be converted.
std::string CreateXMPMetadata(CPDFDocInfo& info, std::string_view id, std::time_t time);

// The name-based UUID (version 3 of RFC 4122) as text: "6fa459ea-ee8a-3ca4-894e-db77e160355e".
std::string CreateUUID(std::string_view name);

}  // namespace Vidudi
