// Forms of operations that leave out an argument.
#include "document/cpdf.h"

namespace Vidudi {

int32_t CPDF::WriteTextA(double x, double y, const char* text) {
  return WriteTextA(x, y, text, StrLengthA(text));
}
int32_t CPDF::WriteTextW(double x, double y, const char16_t* text) {
  return WriteTextW(x, y, text, StrLengthW(text));
}

int32_t CPDF::WriteTextMatrixA(const TPDFMatrix* matrix, const char* text) {
  return WriteTextMatrixA(matrix, text, StrLengthA(text));
}
int32_t CPDF::WriteTextMatrixW(const TPDFMatrix* matrix, const char16_t* text) {
  return WriteTextMatrixW(matrix, text, StrLengthW(text));
}

double CPDF::GetTextWidthA(const char* text) { return GetTextWidthA(text, StrLengthA(text)); }
double CPDF::GetTextWidthW(const char16_t* text) { return GetTextWidthW(text, StrLengthW(text)); }

int32_t CPDF::ClosePath() { return ClosePath(0); }

}  // namespace Vidudi
