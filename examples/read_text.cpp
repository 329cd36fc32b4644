// Writes the text of all pages of a PDF file as UTF-8, in the order in which it is drawn.
//
//   read_text IN OUT
//
// Chinese, Japanese and Korean fonts often name a CMap that the file does not hold; those of poppler-data are
// used.
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <span>
#include <string>
#include <vector>

#include "api/rbpdf.h"
#include "foundation/text/encoding.h"

using namespace Vidudi;

namespace {

constexpr const char* kCMapFolder = "/usr/share/poppler/cMap";

// Follows the coordinates and the font size, to tell where a word or a line ends.
class PageText {
 public:
  // Of the open page.
  static std::u16string Of(IPDF* pdf) {
    TPDFParseInterface on;
    on.SaveGraphicState = [](const void* data) { return self(data).save(); };
    on.RestoreGraphicState = [](const void* data) { return self(data).restore(); };
    on.MulMatrix = [](const void* data, const void*, const TPDFMatrix* matrix) {
      self(data).transform(matrix);
    };
    on.BeginTemplate = [](const void* data, const void*, int32_t, const double*, const TPDFMatrix* matrix) {
      self(data).save();
      self(data).transform(matrix);
      return 0;
    };
    on.EndTemplate = [](const void* data) { self(data).restore(); };
    on.SetFont = [](const void* data, const void*, int32_t, bool, const char*, uint32_t, double size,
                    const void*) { self(data).state_.fontSize = std::abs(size); };
    on.ShowTextArrayW = [](const void* data, const TTextRecordA*, const TPDFMatrix* matrix,
                           const TTextRecordW* strings, uint32_t count, double width, bool) {
      self(data).add(*matrix, {strings, count}, width);
      return 0;
    };
    PageText page;
    rbpdfParseContent(pdf, &page, &on, pfNone);
    return page.text_;
  }

 private:
  static constexpr double kWordGap = 0.15;  // of the font size
  static constexpr double kLineGap = 0.5;

  struct State {
    TPDFMatrix ctm;
    double fontSize = 1;
  };

  static PageText& self(const void* data) { return *static_cast<PageText*>(const_cast<void*>(data)); }

  int32_t save() {
    saved_.push_back(state_);
    return 0;
  }
  int32_t restore() {
    if (saved_.empty()) return 0;
    state_ = saved_.back();
    saved_.pop_back();
    return 0;
  }
  void transform(const TPDFMatrix* matrix) {
    if (matrix) state_.ctm = *matrix * state_.ctm;
  }

  void add(const TPDFMatrix& textMatrix, std::span<const TTextRecordW> strings, double width) {
    const TPDFMatrix m = textMatrix * state_.ctm;
    // How far this text begins from the end of the last one, along its line and across it.
    const double dx = m.e - end_.x, dy = m.f - end_.y, em = state_.fontSize * (m.a * m.a + m.b * m.b);
    if (std::abs(dy * m.a - dx * m.b) > kLineGap * em) {
      separate(u'\n');
    } else if (std::abs(dx * m.a + dy * m.b) > kWordGap * em) {
      separate(u' ');
    }
    for (const TTextRecordW& string : strings) {
      if (-string.Advance > kWordGap * state_.fontSize) separate(u' ');
      text_.append(string.Text, string.Length);
    }
    end_ = m.apply(width, 0);
  }

  void separate(char16_t gap) {
    if (!text_.empty() && text_.back() != gap && text_.back() != u'\n') text_ += gap;
  }

  State state_;
  std::vector<State> saved_;
  DEDIRO::Point end_;
  std::u16string text_;
};

// After a warning nothing is missing. Any other error means that something is.
int32_t onError(const void* failed, int32_t, const char* message, int32_t type) {
  std::fprintf(stderr, "%s\n", message);
  if (type != E_WARNING) *static_cast<bool*>(const_cast<void*>(failed)) = true;
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: read_text IN OUT\n");
    return 2;
  }
  bool failed = false;
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetOnErrorProc(pdf, &failed, &onError);
  if (std::filesystem::exists(kCMapFolder)) rbpdfSetCMapDir(pdf, kCMapFolder, true);
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  if (rbpdfOpenImportFileWfile(pdf, arguments[1], ptOpen, "") < 0 || rbpdfImportPDFFile(pdf, 1, 1, 1) < 0) {
    failed = true;
  }
  // What fields and annotations show is text of the page too.
  if (!failed) rbpdfFlattenAnnots(pdf, affUseViewState);
  if (!failed) rbpdfFlattenForm(pdf);

  std::ofstream out(arguments[2], std::ios::binary);
  for (int32_t page = 1; !failed && page <= rbpdfGetPageCount(pdf); ++page) {
    rbpdfEditPage(pdf, page);
    std::u16string text = PageText::Of(pdf);
    rbpdfEndPage(pdf);
    std::erase(text, u'\0');  // codes without a character
    out << DEDIRO::UnicodeToUTF8(text) << "\n\f";
  }
  rbpdfDeleteInstance(pdf);
  if (out.flush()) return failed ? EXIT_FAILURE : EXIT_SUCCESS;
  std::fprintf(stderr, "%s cannot be written\n", arguments[2]);
  return EXIT_FAILURE;
}
