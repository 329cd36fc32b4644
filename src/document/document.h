// Document: everything that one PDF file is made of. FreePDF discards it as a whole; what a caller has set
// for all documents stands in Settings.
//
// Objects refer to each other by plain pointers and live as long as the document, also when a caller has
// deleted them. Members are destroyed from the last to the first: the records of the higher floors go first,
// the swap file, in which others may have data, last.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "document/area_state.h"
#include "document/graphics_state.h"
#include "document/image_data.h"
#include "document/returned_texts.h"
#include "foundation/stream.h"
#include "objects/catalog/doc_info.h"
#include "objects/core/object.h"
#include "objects/page/page.h"
#include "pdffonts/manager.h"
#include "public/records/common.h"

namespace Vidudi {

class CContentWriter;

// Where several areas meet: document/state.
struct ResourceState;
struct LayerState;
struct StructureState;
struct FormState;
struct AnnotationState;
struct NavigationState;
struct CatalogState;
struct Findings;
struct ImportedFontState;
// Defined by the one area that uses them.
struct ContentState;
struct FormattedTextState;
struct MetafileState;
struct InterpreterState;
struct ImportState;
struct ConformanceState;
struct ProtectionState;
struct FormSettings;
struct MetafileSettings;
struct ImportSettings;

// What SaveGraphicState keeps.
struct SavedState {
  TGraphicState state;
  size_t level;  // of the content writer
};

// A page, template or pattern that is open, and what was in effect before it: content/canvas.h.
struct OpenCanvas {
  CPDFPage* page;
  CContentWriter* writer;  // the page owns it
  TGraphicState outer;
};

struct Document {
  // An object without a handle.
  template <typename Object, typename... Arguments>
  Object& Create(Arguments&&... arguments) {
    auto object = std::make_shared<Object>(std::forward<Arguments>(arguments)...);
    objects.push_back(object);
    return *object;
  }

  std::unique_ptr<DEDIRO::CStream> outStream;  // a document is open when it has an output
  bool writing = false;                        // CloseFile is at work; callbacks can add no pages any more
  bool closed = false;                         // written to memory; the output holds the finished file
  bool discarded = false;                      // it is released when the operations on it have returned
  std::string id;                              // 32 hexadecimal digits
  int32_t pdfVersion = pvPDF_1_4;

  std::unique_ptr<TSwapFile> swapFile;
  ColorSpaceList colorSpaces;
  ImageData images;
  CPDFDocInfo info;
  std::vector<std::unique_ptr<TCMapEntry>> cmaps;  // that scripts have loaded; fonts refer to them
  FontList fonts;
  std::vector<std::shared_ptr<void>> objects;
  std::vector<std::unique_ptr<CPDFPage>> pages;
  std::vector<std::unique_ptr<CPDFPage>> deletedPages;
  std::vector<std::unique_ptr<CPDFPage>> templates;

  std::vector<OpenCanvas> canvases;         // drawing goes to the last
  CPDFPage* canvas = nullptr;               // the page, template or pattern that is drawn on: of the last canvas
  CContentWriter* contentWriter = nullptr;  // likewise
  TGraphicState gState;
  std::vector<SavedState> savedStates;  // the newest is the last
  bool useVisibleCoords = false;        // as the settings say, until a page is turned
  DEDIRO::Point continuePosition;       // of the next line of continued text

  Box pageFormat = {0, 0, 595, 842};  // of new pages
  Box cropBox{};
  int32_t orientation = 0;  // degrees

  ReturnedTexts returnedTexts;

  AreaState<ResourceState> resources;
  AreaState<LayerState> layers;
  AreaState<StructureState> structure;
  AreaState<FormState> forms;
  AreaState<AnnotationState> annotations;
  AreaState<NavigationState> navigation;
  AreaState<CatalogState> catalog;
  AreaState<Findings> findings;
  AreaState<ImportedFontState> importedFonts;
  AreaState<ContentState> content;
  AreaState<FormattedTextState> formattedText;
  AreaState<MetafileState> metafile;
  AreaState<InterpreterState> interpreter;
  AreaState<ImportState> import;
  AreaState<ConformanceState> conformance;
  AreaState<ProtectionState> protection;
};

// Survives FreePDF.
struct Settings {
  uint32_t allocBy = 16192;  // growth of page contents in bytes
  int32_t compressLevel = clDefault;
  ImagePreferences images;
  bool swapContents = false;  // those of pages too
  int64_t swapLimit = 0;      // bytes that stay in memory; 0: no swap file
  std::string swapFolder;
  bool useVisibleCoords = false;  // the caller's coordinates begin at the corner of the crop box
  int32_t bidiMode = bmNone;
  int32_t tabLength = PDF_TABLEN;  // in spaces
  Box textRect{};                  // left, bottom, right and top of formatted text, counted upwards
  double italicAngle = 14;         // kept for scripts

  const void* errorData = nullptr;
  TErrorProc onError = nullptr;
  const void* pageBreakData = nullptr;
  TOnPageBreakProc onPageBreak = nullptr;
  const void* progressData = nullptr;
  TInitProgressProc onProgressStart = nullptr;
  TProgressProc onPage = nullptr;

  AreaState<FormSettings> forms;
  AreaState<MetafileSettings> metafile;
  AreaState<ImportSettings> import;
};

}  // namespace Vidudi
