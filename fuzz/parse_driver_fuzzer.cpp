// Random tokens under every setting of the driver: it ends, and each token and block is freed once.
#include "support/fuzz_input.h"
#include "support/sum_grammar.h"

using namespace tessel::test;

namespace {

struct Result {
  int status;
  std::vector<long> sums;
  bool operator==(const Result&) const = default;
};

template <typename Context>
Result run(const std::string& text, uint8_t settings, bool tracing, long calls_left = -1) {
  SumParser<Context> parser(text);
  Context& context = parser.context();
  context.recovery = settings & 1;
  context.tracing = tracing;
  parser.calls_left = calls_left;
  context.substitute = '0';
  if ((settings & 2) != 0) {
    parser.callbacks.common.is_keyword = [](void*, sb2 code) -> ub1 { return code == 'k'; };
  }
  if constexpr (std::is_same_v<Context, pzctx7>) {
    if ((settings & 4) != 0) parser.callbacks.use_error_token = &parser;
    if ((settings & 8) != 0) context.core.version = 3;
    if ((settings & 16) != 0) parser.callbacks.patch = keyword_as_name;
    context.deep_patch = settings & 32;
  }
  const int status = parser.run();
  FUZZ_CHECK(status == (parser.errors.empty() ? PZ_RESULT_ACCEPTED : PZ_RESULT_SYNTAX_ERROR) ||
             tracing || calls_left >= 0);
  FUZZ_CHECK(parser.live_blocks == 0 && parser.live_tokens == 0);
  return {status, parser.sums};
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FuzzInput input(data, size);
  const uint8_t settings = input.byte();
  std::string text;
  while (!input.empty() && text.size() < 200) text += input.pick(std::string_view("a=1;+k!$a=2;"));

  const Result newer = run<pzctx7>(text, settings, false);
  FUZZ_CHECK(run<pzctx7>(text, settings, true) == newer);
  const Result older = run<pzctx>(text, settings, (settings & 64) != 0);
  FUZZ_CHECK(older == newer || (settings & 24) == 24);
  run<pzctx7>(text, settings, (settings & 64) != 0, static_cast<long>(size % 61));
  return 0;
}
