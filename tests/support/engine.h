// An engine for a test: an instance with its errors collected, deleted at the end.
#pragma once

#include <string>
#include <utility>

#include "api/rbpdf.h"

class Engine {
 public:
  // A test names the folders of its fonts.
  Engine() : pdf_(rbpdfCreateInstance()) {
    rbpdfSetOnErrorProc(pdf_, this, &Engine::onError);
    rbpdfSetUseSystemFonts(pdf_, false);
  }
  Engine(const Engine&) = delete;
  Engine& operator=(const Engine&) = delete;
  ~Engine() { rbpdfDeleteInstance(pdf_); }
  operator IPDF*() const { return pdf_; }

  // Messages since the last call, one a line.
  std::string TakeErrors() { return std::exchange(errors_, {}); }

 private:
  static int32_t onError(const void* data, int32_t, const char* message, int32_t) {
    static_cast<Engine*>(const_cast<void*>(data))->errors_ += std::string(message) + "\n";
    return 0;
  }

  IPDF* pdf_;
  std::string errors_;
};
