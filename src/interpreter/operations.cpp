// The public operations that read and rewrite the content of the open page.
#include <string_view>

#include "document/cpdf.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/parser/base_adaptor.h"
#include "interpreter/text/page_text.h"

namespace Vidudi {
namespace {

// Turns a null pointer into an exception. The operations call it within their lambdas, so that the
// throw happens under Guarded and not on the way to it.
template <class Record>
Record& required(Record* record) {
  if (!record) throw DEDIRO::CDrvException(kNullPointer);
  return *record;
}

template <class Char>
std::basic_string_view<Char> textOrEmpty(const Char* text) {
  // A view must not be built from a null pointer, since it would look there for the terminating
  // zero. Null therefore counts as an empty text.
  return text ? text : std::basic_string_view<Char>();
}

}  // namespace

int32_t CPDF::ParseContent(const void* data, const TPDFParseInterface* callbacks, uint32_t flags) {
  return Guarded("ParseContent",
                 [&](Context& context) { return parseContent(context, data, required(callbacks), flags); });
}

int32_t CPDF::InitStack(TPDFStack* stack) {
  return Guarded("InitStack", [&](Context& context) { return initStack(context, required(stack)); });
}

int32_t CPDF::GetPageText(TPDFStack* stack) {
  constexpr int32_t kNoMoreText = 1;
  // The outcome is kept outside the lambda, because Guarded is told 0 for all but
  // kStackNotInitialized. A parse that ended early with kAnswerKnown is a success here, although
  // its value of -1 looks like an error code.
  int32_t parsed = 0;
  const int32_t code = Guarded("GetPageText", [&](Context& context) {
    parsed = getPageText(context, required(stack));
    return parsed == kStackNotInitialized ? parsed : 0;
  });
  if (code < 0) return code;
  if (parsed == kAnswerKnown) return 0;
  // A parse that ran to the end gives 0 and becomes 1; other negative codes reach the caller
  // unchanged.
  return parsed < 0 ? parsed : kNoMoreText;
}

int32_t CPDF::ReplacePageText(const char* text, TPDFStack* stack) {
  return Guarded("ReplacePageText", [&](Context& context) {
    return replacePageText(context, textOrEmpty(text), required(stack));
  });
}

int32_t CPDF::ReplacePageTextExA(const char* text, TPDFStack* stack) {
  return Guarded("ReplacePageTextEx", [&](Context& context) {
    return replacePageTextEx(context, textOrEmpty(text), required(stack));
  });
}

int32_t CPDF::ReplacePageTextExW(const char16_t* text, TPDFStack* stack) {
  return Guarded("ReplacePageTextEx", [&](Context& context) {
    return replacePageTextEx(context, textOrEmpty(text), required(stack));
  });
}

int32_t CPDF::FlushPageContent(TPDFStack* stack) {
  return Guarded("FlushPageContent",
                 [&](Context& context) { return flushPageContent(context, required(stack)); });
}

int32_t CPDF::ComputeBBox(TPDFRect* box, uint32_t flags) {
  return Guarded("ComputeBBox", [&](Context& context) { return computeBBox(context, required(box), flags); });
}

// There is no pointer to check here, so the function itself goes to Guarded, with its argument
// behind it.
int32_t CPDF::IsColorPage(bool grayIsColor) { return Guarded("IsColorPage", isColorPage, grayIsColor); }
int32_t CPDF::IsEmptyPage() { return Guarded("IsEmptyPage", isEmptyPage); }
int32_t CPDF::ConvertColors(uint32_t flags) { return Guarded("ConvertColors", convertColors, flags); }

}  // namespace Vidudi
