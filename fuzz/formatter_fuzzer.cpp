// Any format with any arguments, in every kind of character set and in UTF-16 mode. A buffer of
// exactly the text's size must be enough, and a smaller one must be refused.
#include <tesselcore/error_environment.h>
#include <tesselcore/formatter.h>

#include <vector>

#include "support/fuzz_input.h"
#include "support/locale.h"

namespace {

using tessel::test::ExactBuffer;
using tessel::test::FuzzInput;

struct Setting {
  lsfctx* formatter;
  size_t unit_size;  // of the output
  bool has_ascii;    // where a printable byte is one column
};

std::vector<Setting> make_settings() {
  lpmfunctions* package = lpmloadpkg(lpminit(), "lsf");
  std::vector<Setting> settings;
  for (const char* name : {".US7ASCII", ".AL32UTF8", ".SHIFT-JIS", ".GB18030", ".IBM037", ".IBM930",
                           ".UTFE", ".AL16UTF16"}) {
    const tessel::test::Locale locale(name);
    settings.push_back({lsfiniu(package, locale.handle(), nullptr, LSF_RECORD_ERRORS), 1,
                        locale.encode("A") == "A"});
  }
  settings.push_back({lsfiniu(package, nullptr, nullptr, LSF_UTF16), 2, true});
  return settings;
}

// Ended by a zero unit, at an even or an odd length.
ExactBuffer terminated(std::string_view text) {
  return ExactBuffer(std::string(text) + std::string(2 + text.size() % 2, '\0'));
}

bool is_printable(char byte) { return byte >= ' ' && byte <= '~'; }

void add_argument(const Setting& setting, lsfdlist* list, FuzzInput& input,
                  std::vector<ExactBuffer>& kept) {
  lsfctx* formatter = setting.formatter;
  const uint32_t type = input.byte() % (LSFVLMNUM + 2);
  if (type == LSFFVALUE) {
    lsfdi(formatter, list, -1, type, input.value<double>(), LSFEND);
    return;
  }
  const std::string_view bytes = input.counted();
  const uint64_t length = bytes.size();
  if (type == LSFVLMNUM) {
    if (length != 0)
      lsfdi(formatter, list, -1, type, kept.emplace_back(bytes).data(), length, LSFEND);
  } else if (type < LSFTXTP || type > LSFBIGDPTXT) {
    const auto bits =
        FuzzInput(reinterpret_cast<const uint8_t*>(bytes.data()), length).value<uint64_t>();
    const bool by_value = type == LSFIVALUE || type == LSFDVOID || type == LSFFUNCP;
    lsfdi(formatter, list, -1, type, by_value ? bits : reinterpret_cast<uintptr_t>(&bits), LSFEND);
  } else {
    const bool fills_columns = setting.has_ascii && std::ranges::all_of(bytes, is_printable);
    const bool needs_end = type == LSFTXTP || (type == LSFTXTDP && !fills_columns);
    const ExactBuffer text = needs_end ? terminated(bytes) : ExactBuffer(bytes);
    lsfdi(formatter, list, -1, type, text.data(), &length, LSFEND);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::vector<Setting> settings = make_settings();
  FuzzInput input(data, size);
  const Setting& setting = input.pick(settings);
  const size_t small_size = input.byte();
  const ExactBuffer format = terminated(input.counted());
  lsfdlist* list = lsfdl(setting.formatter, LSFEND);
  std::vector<ExactBuffer> numbers;
  while (!input.empty()) add_argument(setting, list, input, numbers);

  const auto print = [&](const ExactBuffer& out) {
    return lsfpd(setting.formatter, out.data(), out.size() / setting.unit_size, format.data(),
                 list);
  };
  const ExactBuffer large(1 << 16);
  const sb8 length = print(large);
  const sb8 small_length = print(ExactBuffer(small_size * setting.unit_size));
  // A text of nothing but continuation bytes takes room in UTF-8, and then converts to no units.
  const bool may_have_vanished = setting.unit_size == 2 && length == 0;
  if (length >= 0 && !may_have_vanished) {
    FUZZ_CHECK(small_length ==
               (static_cast<size_t>(length) <= small_size ? length : sb8{LSF_OUTPUT_FULL}));
    const ExactBuffer exact(length * setting.unit_size);
    FUZZ_CHECK(print(exact) == length && exact.text() == large.text(exact.size()));
  }
  lsfdrm(setting.formatter, list);
  lwemces(lpminit()->error_environment);
  return 0;
}
