// Document: everything that one PDF file is made of. FreePDF discards it as a whole; what a caller has set
// for all documents stands in Settings.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "document/graphics_state.h"
#include "document/image_data.h"
#include "foundation/object.h"
#include "foundation/stream.h"
#include "objects/catalog/doc_info.h"
#include "objects/page/page.h"
#include "pdffonts/manager.h"
#include "public/records.h"

namespace Vidudi {

class CContentWriter;

// What SaveGraphicState keeps.
struct SavedState {
  TGraphicState state;
  size_t level;  // of the content writer
};

struct Document {
  std::unique_ptr<DEDIRO::CStream> outStream;  // a document is open when it has an output
  bool writing = false;                        // CloseFile is at work; callbacks can add no pages any more
  bool closed = false;                         // written to memory; the output holds the finished file
  std::string id;                              // 32 hexadecimal digits
  int32_t pdfVersion = 4;
  std::unique_ptr<TSwapFile> swapFile;  // outlives everything that may have data in it
  ImageData images;
  CPDFDocInfo info;

  std::vector<std::unique_ptr<TCMapEntry>> cmaps;  // that scripts have loaded; fonts refer to them
  FontList fonts;
  std::vector<std::unique_ptr<CPDFPage>> pages;
  CPDFPage* currPage = nullptr;             // the open page
  CContentWriter* contentWriter = nullptr;  // of the open page, which owns it

  TGraphicState gState;
  std::vector<SavedState> savedStates;  // the newest is the last

  Box pageFormat = {0, 0, 595, 842};  // of new pages
  Box cropBox{};
};

// Survives FreePDF.
struct Settings {
  uint32_t allocBy = 16192;  // growth of page contents in bytes
  int32_t compressLevel = 1;
  ImagePreferences images;
  bool swapContents = false;  // those of pages too
  int64_t swapLimit = 0;      // bytes that stay in memory; 0: no swap file
  std::string swapFolder;
  int32_t bidiMode = bmNone;
  int32_t tabLength = 3;    // in spaces
  Box textRect{};           // left, bottom, right and top of formatted text, counted upwards
  double italicAngle = 14;  // kept for scripts

  const void* errorData = nullptr;
  TErrorProc onError = nullptr;
  const void* pageBreakData = nullptr;
  TOnPageBreakProc onPageBreak = nullptr;
  const void* progressData = nullptr;
  TInitProgressProc onProgressStart = nullptr;
  TProgressProc onPage = nullptr;
};

}  // namespace Vidudi
