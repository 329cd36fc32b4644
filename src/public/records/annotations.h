// Annotations: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// The numbers of the matrix that places the camera of a 3D view.
constexpr uint32_t kCameraMatrixSize = 12;

// Of each pair of texts the one is set that the annotation holds. They are valid until the text changes.
struct TPDFAnnotation {
  int32_t Type;
  int32_t Deleted;
  TPDFRect BBox;
  double BorderWidth;
  uint32_t BorderColor;  // of a free text the background
  int32_t BorderStyle;
  uint32_t BackColor;  // of a free text the border
  int32_t Handle;
  const char* AuthorA;
  const char16_t* AuthorW;
  const char* ContentA;
  const char16_t* ContentW;
  const char* NameA;
  const char16_t* NameW;
  const char* SubjectA;
  const char16_t* SubjectW;
  int32_t PageNum;  // 0 without a page
  int32_t HighlightMode;
};

// A link whose action opens a file or a web address has the Type of such a link here.
struct TPDFAnnotationEx : TPDFAnnotation {
  int32_t DestPage;  // of a link, as the next three
  TPDFRect DestPos;
  int32_t DestType;
  const char* DestFile;
  int32_t Icon;  // of a note, a stamp or an attachment; otherwise -1
  const char* StampName;
  uint32_t AnnotFlags;
  const char* CreateDate;
  const char* ModDate;
  int32_t Grouped;
  int32_t Open;    // of a pop-up
  int32_t Parent;  // whose pop-up it is, or what a note replies to; -1 for none, as in PopUp
  int32_t PopUp;
  const char* State;
  const char* StateModel;
  int32_t EmbeddedFileHandle;  // for GetEmbeddedFile, or -1
  const char* Subtype;         // of atUnknown
};

}  // namespace Vidudi
