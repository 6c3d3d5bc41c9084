// The connect-string parser, in each kind of character set.
#include <tesselcore/connect_string.h>

#include <array>

#include "support/fuzz_input.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// Returns the result, the error and the role; and checks that each output is terminated.
std::array<ub4, 3> parse(const Locale& locale, const ExactBuffer& text, size_t unit, size_t size) {
  const ExactBuffer user(size), password(size), service(size), edition(size);
  ub4 role = 0;
  ub4 error = 0;
  const ub4 parsed =
      lmxconpar2(text.data(), locale.handle(), locale.glo(), user.data(), size, password.data(),
                 size, service.data(), size, edition.data(), size, &role, 0, &error);
  if (size >= unit && error != LMX_CONNECT_EMPTY) {
    for (const ExactBuffer* output : {&user, &password, &service, &edition}) {
      FUZZ_CHECK(output->text().find(std::string(unit, '\0')) != std::string::npos);
    }
  }
  return {parsed, error, role};
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  static const Locale kLocales[] = {Locale(".US7ASCII"), Locale(".AL32UTF8"), Locale(".SHIFT-JIS"),
                                    Locale(".GB18030"),  Locale(".IBM930"),   Locale(".UTFE"),
                                    Locale(".AL16UTF16")};
  FuzzInput input(data, size);
  const Locale& locale = input.pick(kLocales);
  const size_t small = input.byte() % 16;
  const size_t unit = locale.encode("a").size();
  const std::string_view bytes = input.rest();
  const ExactBuffer text(std::string(bytes.substr(0, bytes.size() / unit * unit)) +
                         std::string(unit, '\0'));
  // How much room there is changes only what is stored.
  FUZZ_CHECK(parse(locale, text, unit, small) == parse(locale, text, unit, text.size()));
  return 0;
}
