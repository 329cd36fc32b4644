// Bytes for the tests of this folder, and files that carry them to the programs that judge them.
#pragma once

#include <string>
#include <string_view>

#include "security/octets.h"

// White space between the digits is allowed.
DEDIRO::Octets FromHex(std::string_view digits);
DEDIRO::Octets Pattern(size_t size);

// The files of the test, by name. Store returns the whole path.
std::string Store(const std::string& name, DEDIRO::OctetView bytes);
DEDIRO::Octets Load(const std::string& name);

// Runs a shell command among the files of the test, and returns what it prints.
std::string Shell(const std::string& command);
