// Decryption: the encryption dictionary of an input, and the key that a password has opened.
#pragma once

#include <cstdint>
#include <string>

#include "import/file/value.h"

namespace Vidudi {

class Decryption {
 public:
  void DecryptString(TObjRef object, std::string& bytes) const;
};

}  // namespace Vidudi
