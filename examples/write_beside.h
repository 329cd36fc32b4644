// Replacing a file safely. It may also be an input: it stays as it is until the new one is complete.
#pragma once

#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

// `write`(path) writes the new file under a name of its own, and tells whether it is complete.
inline bool writeBeside(const char* output, auto write) {
  namespace fs = std::filesystem;
  std::error_code error;
  const fs::file_status present = fs::status(output, error);
  const bool replaces = fs::is_regular_file(present);
  // A device, a pipe, or a link to a file that is still to come.
  if (!replaces && fs::exists(fs::symlink_status(output, error))) return write(output);
  if (replaces && access(output, W_OK) != 0) {  // which renaming would not mind
    std::perror(output);
    return false;
  }

  const fs::path target = fs::weakly_canonical(output, error);  // of a link, the file that it names
  const fs::path beside = target.string() + "." + std::to_string(getpid()) + ".part";
  // From the first byte on, nobody can read the new file who could not read the old one.
  if (replaces && std::ofstream(beside) && fs::status(beside).permissions() != present.permissions()) {
    fs::permissions(beside, present.permissions(), error);
  }
  const bool isComplete = !error && write(beside.c_str());
  if (isComplete) fs::rename(beside, target, error);
  if (error) std::fprintf(stderr, "%s: %s\n", output, error.message().c_str());
  if (isComplete && !error) return true;
  fs::remove(beside, error);
  return false;
}
