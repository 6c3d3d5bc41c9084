// Texts of NUMBERs and doubles in each kind of character set: the readers on any bytes, the writers
// into any field, and any model, compiled or filled by hand, in both directions.
#include <tesselcore/binary_float_text.h>

#include "support/fuzz_numbers.h"
#include "support/locale.h"

using namespace tessel::test;

namespace {

void read_plain(FuzzInput& input, const Locale& locale) {
  const uint8_t has_precision = input.flag();
  const uint8_t has_scale = input.flag();
  const auto precision = input.value<int32_t>();
  const auto scale = input.value<int32_t>();
  const ExactBuffer text(input.rest());
  if (text.size() == 0) return;
  size_t consumed = 0;
  valid_result([&](lnxnum* out, size_t* length) {
    lnxcpn(text.data(), text.size(), out, length, has_precision, precision, has_scale, scale,
           &consumed, locale.handle());
  });
  const size_t measured = lnxscn(text.data(), text.size(), locale.handle());
  FUZZ_CHECK(consumed <= measured && measured <= text.size());

  int status = 0;
  int type = 0;
  uint8_t canonical[LFP_DOUBLE_SIZE];
  lfps2cde(nullptr, &status, canonical, &consumed, text.data(), text.size(), locale.handle(),
           locale.glo());
  FUZZ_CHECK(consumed <= text.size());
  valid_result([&](lnxnum* out, size_t* length) {
    lfps2cfdlnxe(nullptr, text.data(), text.size(), &status, &type, out, length, canonical,
                 has_precision, precision, has_scale, scale, &consumed, locale.handle(),
                 locale.glo());
  });
  FUZZ_CHECK(consumed <= text.size());
  if (text.size() >= 2) lnxscnu(text.as<lxuchar>(), text.size() / 2, locale.handle());
}

// Cents after the group separator are not taken for more of the amount.
void check_typed_amount(FuzzInput& input, const Locale& locale) {
  lnxfmt format;
  lnxpfl("999999999D99", 12, &format, nullptr);
  const std::string symbols = locale.item(LX_ITEM_NUMERIC_CHARACTERS);
  const ExactBuffer text(locale.encode(std::to_string(input.value<uint16_t>())) +
                         symbols.substr(symbols.size() / 2) +
                         locale.encode(std::to_string(input.byte() % 100)));
  lnxnum value[LNX_PREFIXED_SIZE];
  FUZZ_CHECK(lnxfcn(text.data(), text.size(), &format, value, nullptr, locale.handle()) == 0);
}

void write_plain(FuzzInput& input, const Locale& locale) {
  const ExactBuffer value(input.flag() ? take_number(input)
                                       : "\x80" + std::string(input.counted()));
  const int size = input.value<int16_t>() % 400;
  const int pad = input.flag();
  const ExactBuffer field(std::abs(size));
  uint32_t written = 0;
  const int needed =
      lnxn2copt(value.data(), value.size(), field.data(), size, locale.handle(), &written, pad);
  FUZZ_CHECK(written <= field.size());
  if (needed == 0 && lnxint(value.data(), value.size()) < LNX_POSITIVE_INFINITY) {
    FUZZ_CHECK(lnxscn(field.data(), written, locale.handle()) == written);
  }
  const ExactBuffer units(2 * field.size());
  lnxnucu(value.data(), value.size(), units.as<lxuchar>(), size, locale.handle());

  const auto digits = input.value<uint16_t>();
  const int length = slfpd2sl(nullptr, field.data(), size, pad, digits, locale.handle(),
                              locale.glo(), input.value<double>());
  FUZZ_CHECK(length >= 0 && length <= std::abs(size));
  check_typed_amount(input, locale);
}

void read_by_model(std::string_view bytes, const lnxfmt& format, const Locale& locale) {
  const ExactBuffer text(bytes);
  valid_result([&](lnxnum* out, size_t* length) {
    const size_t consumed = lnxfcn(text.data(), text.size(), &format, out, length, locale.handle());
    FUZZ_CHECK(consumed == (*length == 0 ? 0 : text.size()));
  });
  float value = 0;
  int status = 0;
  slfpfs2fe(nullptr, &status, &value, text.data(), text.size(), &format, locale.handle(),
            locale.glo());
}

// What a readable model has printed reads back, and is printed alike again. A zero may have been
// printed without any digit, and a "5" position may print a zero that it sheds the next time.
// An X model prints nothing but digits, whatever else it asks of a text.
void check_reprinting(std::string_view bytes, const lnxfmt& format, const Locale& locale) {
  constexpr uint32_t kUnreadable = LNX_FORMAT_IMPLIED_DECIMAL | LNX_FORMAT_MINIMUM |
                                   LNX_FORMAT_ROMAN | LNX_FORMAT_DATE | LNX_FORMAT_FIVES;
  constexpr uint32_t kPlainHex = LNX_FORMAT_HEX | LNX_FORMAT_LOWER_CASE | LNX_FORMAT_VALID |
                                 LNX_FORMAT_FILL | LNX_FORMAT_NO_DECIMAL;
  const bool is_plain = (format.flags & ~kPlainHex) == 0 && format.groups[0] == 0;
  if ((format.flags & LNX_FORMAT_HEX) != 0 && !is_plain) return;
  const std::string decoded = locale.decode(bytes);
  const bool has_digits = decoded.find_first_of("123456789") != std::string::npos;
  if ((format.flags & kUnreadable) != 0 || !has_digits) return;
  const size_t unit = locale.encode("0").size();
  const bool has_brackets =
      (format.flags & (LNX_FORMAT_ANGLE_BRACKETS | LNX_FORMAT_PARENTHESES)) != 0;
  const bool is_filled = (format.flags & LNX_FORMAT_FILL) != 0;
  const size_t trimmed = has_brackets && is_filled && decoded.ends_with(' ') ? unit : 0;
  const ExactBuffer text(bytes.substr(0, bytes.size() - trimmed));
  lnxnum value[LNX_PREFIXED_SIZE];
  FUZZ_CHECK(lnxfcn(text.data(), text.size(), &format, value, nullptr, locale.handle()) ==
             text.size());
  const ExactBuffer field(format.width * unit);
  FUZZ_CHECK(field.text(lnxnft(value, 0, &format, field.data(), locale.handle())) == bytes);
}

void use_model(FuzzInput& input, const Locale& locale, bool by_hand) {
  lnxfmt format{};
  if (by_hand) {
    format = input.value<lnxfmt>();
  } else {
    const ExactBuffer model(input.counted());
    lnxpfl(model.data(), model.size(), &format, input.flag() ? locale.handle() : nullptr);
    FUZZ_CHECK(format.width <= LNX_FORMAT_MAX_WIDTH);
  }
  const ExactBuffer value(take_number(input));
  const ExactBuffer field(format.width * locale.encode("0").size());
  const size_t written =
      lnxnftg(value.data(), value.size(), &format, field.data(), locale.handle(), locale.glo());
  FUZZ_CHECK(written <= field.size());
  read_by_model(field.text(written), format, locale);
  if (!by_hand) check_reprinting(field.text(written), format, locale);

  const ExactBuffer small(input.byte());
  const size_t length = slfpd2fs(nullptr, small.data(), static_cast<int>(small.size()), &format,
                                 locale.handle(), locale.glo(), input.value<double>());
  FUZZ_CHECK(length <= small.size());
  read_by_model(input.rest(), format, locale);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locales[] = {
      Locale("AMERICAN_AMERICA.US7ASCII"), Locale("GERMAN_GERMANY.AL32UTF8"),
      Locale("AMERICAN_AMERICA.IBM037"), Locale("JAPANESE_JAPAN.IBM930"),
      Locale("FRENCH_FRANCE.AL16UTF16")};
  FuzzInput input(data, size);
  const int family = input.byte() % 4;
  const Locale& locale = input.pick(locales);
  if (family == 0) {
    read_plain(input, locale);
  } else if (family == 1) {
    write_plain(input, locale);
  } else {
    use_model(input, locale, family == 3);
  }
  return 0;
}
