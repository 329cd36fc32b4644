// CPDF: the document engine. It has the public operations and their guards, nothing else. The operations of
// an area are defined in that area's folder, each thin; the work is in free functions over a Context.
//
//   int32_t CPDF::LineTo(double x, double y) { return Guarded("LineTo", lineTo, x, y); }
//   int32_t CPDF::SetLineWidth(double value) {
//     return Guarded("SetLineWidth", [&](Context& context) { ... });
//   }
//   double CPDF::GetLineWidth() {
//     return Answer("GetLineWidth", [](Context& context) { return context.doc.gState.lineWidth; });
//   }
//
// Only the guards report errors, each once and under the name of the operation, and they let no exception
// out.
#pragma once

#include <cstdint>
#include <type_traits>

#include "document/context.h"
#include "public/ipdf.h"

namespace Vidudi {

class CPDF final : public IPDF {
 public:
  ~CPDF() override;

#define DIRECT(Result, name, ...) Result name(VIDUDI_EACH(VIDUDI_PARAMETER, __VA_ARGS__)) override;
#define OPERATION(Result, FlatResult, flat, name, ...) DIRECT(Result, name, __VA_ARGS__)
#include "public/operations/all.inc"

  // Deletes the instance, at once or when the running operations have returned. Until then no callback is
  // called any more: what their user data points to may be gone.
  void DeleteWhenIdle();

 private:
  // Calls work(context, arguments...), which gives nothing, a handle or count, or a negative code, or throws.
  template <typename Work, typename... Arguments>
  int32_t Guarded(const char* operation, Work&& work, Arguments&&... arguments) {
    auto bound = [&](Context& context) { return work(context, std::forward<Arguments>(arguments)...); };
    return run(operation, &bound, [](void* closure, Context& context) -> int32_t {
      auto& call = *static_cast<decltype(bound)*>(closure);
      if constexpr (std::is_void_v<decltype(call(context))>) {
        call(context);
        return 0;
      } else {
        return static_cast<int32_t>(call(context));
      }
    });
  }
  // For work whose result is no code, and which fails by throwing. The answer is then 0 or null.
  template <typename Work, typename... Arguments>
  auto Answer(const char* operation, Work&& work, Arguments&&... arguments) {
    using Result = std::decay_t<std::invoke_result_t<Work, Context&, Arguments...>>;
    Result result{};
    const int32_t code = Guarded(operation, [&](Context& context) { result = work(context, arguments...); });
    return code < 0 ? Result{} : result;
  }
  // The same for a measure whose failure is answered with the code.
  template <typename Work, typename... Arguments>
  double AnswerOrCode(const char* operation, Work&& work, Arguments&&... arguments) {
    double result = 0;
    const int32_t code = Guarded(operation, [&](Context& context) { result = work(context, arguments...); });
    return code < 0 ? code : result;
  }

  // The same for a whole number, which may be negative without being an error.
  template <typename Work>
  int32_t AnswerNumber(const char* operation, Work&& work) {
    return static_cast<int32_t>(AnswerOrCode(operation, work));
  }

  // Keeps the instance alive. The guards have one; so does an operation that is made of other public ones.
  class Entry {
   public:
    explicit Entry(CPDF& pdf) : pdf_(pdf) { ++pdf_.entries_; }
    Entry(const Entry&) = delete;
    Entry& operator=(const Entry&) = delete;
    ~Entry();

   private:
    CPDF& pdf_;
  };

  int32_t run(const char* operation, void* closure, int32_t (*work)(void*, Context&)) noexcept;

  Instance instance_;
  int32_t entries_ = 0;
  bool deletePending_ = false;
};

}  // namespace Vidudi
