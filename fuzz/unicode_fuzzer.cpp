// UTF-16 utilities and normalisation, on any units and any bytes.
#include <tesselcore/locale_names.h>
#include <tesselcore/unicode_text.h>
#include <tesselcore/wide_character.h>

#include <vector>

#include "support/fuzz_input.h"
#include "support/locale.h"
#include "support/unicode_laws.h"

namespace tessel::test {
namespace {

using Units = std::vector<lxuchar>;

// Exactly that large, and not terminated.
Units units_of(std::string_view bytes) {
  // An odd last byte is dropped: 7 bytes give 3 units, and the copy takes 6 bytes.
  Units units(bytes.size() / 2);
  bytes.copy(reinterpret_cast<char*>(units.data()), units.size() * 2);
  return units;
}

std::u16string text_of(const Units& units) { return {units.begin(), units.end()}; }

Units terminated(Units units) {
  // push_back may leave spare capacity, where a read past the terminator would go unnoticed, so
  // shrink_to_fit asks for it back.
  units.push_back(0);
  units.shrink_to_fit();
  return units;
}

void search_and_measure(const lxuctx* context, FuzzInput& input) {
  const ub4 flags = input.value<ub4>();
  const ub4 count = input.byte();
  const Units other = units_of(input.counted());
  const Units text = units_of(input.rest());
  check_unit_bounds(context, text_of(text), text_of(other), flags, count);
  check_pattern_search(context, text_of(text), text_of(other), count % 4, flags);
  check_boundaries(context, text_of(text), flags & ~LXU_BACKWARDS);

  // Neither call below is told the size of its texts, so both get a terminator here; `text` itself
  // has none.
  const Units ended = terminated(text);
  lxuCmpBinStr(context, ended.data(), terminated(other).data(), count, flags & LXU_IGNORE_CASE);
  // The output has as many units as the source with its terminator, and lives until the call
  // returns.
  lxuCpChar(context, Units(ended.size()).data(), ended.data(), flags & LXU_CODE_POINTS);
}

void numbers(const lxuctx* context, FuzzInput& input) {
  const ub4 flags = input.byte();
  Units out(input.byte());
  const sb8 value = input.value<sb8>();
  const ub4 width = input.byte();
  const ub4 length = lxuCnvLongToNumStr(context, out.data(), out.size(), value, width, flags);
  sb8 back = 0;
  // Reading back needs the whole number in `out`; a `length` above its size would send the reader
  // past the end. The flags are compared as a whole, so one extra bit skips the check, and a
  // grouped decimal is read back only if it was written with width 0.
  if (length <= out.size() && value != INT64_MIN &&
      (flags == LXU_NUMBER_DECIMAL || flags == LXU_NUMBER_HEX || flags == LXU_NUMBER_ROMAN ||
       (flags == (LXU_NUMBER_DECIMAL | LXU_NUMBER_GROUPED) && width == 0))) {
    FUZZ_CHECK(lxuCnvNumStrToLong(context, &back, out.data(), length, flags) == LXU_NUMBER_OK);
    FUZZ_CHECK(back == value);
  }
  const Units text = units_of(input.rest());
  lxuCnvNumStrToLong(context, &back, text.data(), text.size(), flags);
}

void normalize_units(const lxuctx* context, FuzzInput& input) {
  const ub1 mode = input.byte();
  const ub4 capacity = input.byte();
  Units text = units_of(input.rest());
  check_decomposition_in_pieces(context, text_of(text), mode, capacity);
  lxuComposition(context, Units(text.size()).data(), text.data(), text.size());
  // lxcsco is handed `text` itself and no separate output, so it comes after the calls that need
  // the units as they were read.
  lxcsco(context, text.data(), text.size(), capacity);
}

void in_charset(FuzzInput& input) {
  static const Locale kLocales[] = {Locale(".AL32UTF8"),  Locale(".UTF8"),   Locale(".UTFE"),
                                    Locale(".AL16UTF16"), Locale(".IBM930"), Locale(".GB18030"),
                                    Locale(".ISO-8859-1")};
  const Locale& locale = input.pick(kLocales);
  const lxhnd* handle = locale.handle();
  // Modes 0 to 10. The parity also chooses between the two cursor calls further down.
  const ub1 mode = input.byte() % 11;
  const ExactBuffer out(input.byte());
  const auto wide = input.value<lxwchar>();
  const ExactBuffer text(input.rest());
  lxcsdec(handle, out.data(), out.size(), text.data(), text.size(), mode);
  lxcscom2(handle, out.data(), out.size(), text.data(), text.size());
  // lxcscan is not told the size of its output, which is therefore made as large as the input.
  lxcscan(handle, ExactBuffer(text.size()).data(), text.data(), text.size());

  // Decomposing twice changes nothing more, but drops a high surrogate that now comes last.
  const ExactBuffer once(text.size() * 18);
  const ExactBuffer twice(once.size());
  const ub4 length = lxcsdec(handle, once.data(), once.size(), text.data(), text.size(), 9);
  // The second pass gets `length` as its room, not the full size of `twice`, so it has no room to
  // grow the text.
  const ub4 again = lxcsdec(handle, twice.data(), length, once.data(), length, 9);
  // The subtraction is unsigned: 12 bytes and then 8 gives 4 and passes, while 8 and then 12 wraps
  // to a huge number and fails.
  FUZZ_CHECK(twice.text(again) == once.text(again) && length - again <= 4);

  lxmcur from, to;
  lxmcpen(text.data(), text.size(), &from, handle, locale.glo());
  lxmopen(out.data(), out.size(), &to, handle, locale.glo(), 1);
  if (mode % 2 == 0) {
    lxilibl(&to, out.size(), &from, LXMCUR_REMAINING(&from), locale.glo());
  } else {
    lxlibbletter(lxhti2h(LX_NAMED_BINARY_AI, locale.glo()), &to, out.size(), &from,
                 LXMCUR_REMAINING(&from), wide, locale.glo());
  }
  for (auto* ask : {lxwprix, lxwc2ux, lxwc2lx, lxwdspx}) ask(wide, handle, locale.glo());
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  static const Locale locale(".AL32UTF8");
  // The context is made from the handle of `locale`, so `locale` has to be built first. Both are
  // made once and serve later inputs too.
  static const lxuctx* context = lxuCvtToCtx(locale.handle(), locale.glo());
  FuzzInput input(data, size);
  switch (input.byte() % 4) {
    case 0: search_and_measure(context, input); break;
    case 1: numbers(context, input); break;
    case 2: normalize_units(context, input); break;
    default: in_charset(input);
  }
  return 0;
}
