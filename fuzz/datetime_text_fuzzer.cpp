// Compiles a format model from the input, then measures, unparses, prints and parses by it; or
// reads and writes a literal, an interval or a zone.
#include <tesselcore/datetime.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "support/datetime_texts.h"
#include "support/fuzz_input.h"

namespace tessel::test {
namespace {

// Indexed by the first input byte modulo the number of entries, 12: a byte of 14 gives the third
// entry. A new entry changes the setting of existing inputs.
constexpr std::pair<const char*, const char*> kSettings[] = {
    {"AMERICAN_AMERICA.AL32UTF8", ""},
    {"CZECH_GERMANY.ISO-8859-2", ""},
    {"GERMAN_GERMANY.IBM273", "Persian"},
    {"JAPANESE_JAPAN.IBM930", ""},
    {"JAPANESE_JAPAN.IBM930", "Japanese Imperial"},
    {"AMERICAN_AMERICA.GB18030", ""},
    {"AMERICAN_AMERICA.GB18030", "Ethiopian"},
    {"THAI_THAILAND.UTFE", "Thai Buddha"},
    {"FRENCH_FRANCE.AL16UTF16", ""},
    {"AMERICAN_AMERICA.AL16UTF16", "Arabic Hijrah"},
    {"TURKISH_TURKEY.AL32UTF8", "Persian"},
    {"RUSSIAN_RUSSIA.IBM930", ""}};

// Each setting is built on first use and then kept, so a Run may hold a reference. State inside
// it, such as route, carries over from one input to the next.
DateTimeTexts& texts_for(uint8_t choice) {
  static std::unique_ptr<DateTimeTexts> all[std::size(kSettings)];
  const size_t index = choice % std::size(kSettings);
  if (!all[index])
    all[index] = std::make_unique<DateTimeTexts>(kSettings[index].first, kSettings[index].second);
  return *all[index];
}

// Whatever was read is a value, apart from the hour 24 of HH25 and the minute marker.
void check_value(LdiDate value) {
  // A time has no date, so its date fields are set to 1 to let the check of the day below pass.
  // The value was passed by copy, so the caller's is untouched.
  if (value.type == LDI_TIME || value.type == LDI_TIME_TZ) value.year = value.month = value.day = 1;
  FUZZ_CHECK(value.hour <= 24 && value.minute < 120 && value.second < 60);
  FUZZ_CHECK(value.nanoseconds <= 999'999'999);
  // Only year, month and day are copied and the remaining fields are zero, so an hour of 24,
  // accepted above, cannot fail the check of the day.
  const ldxdate day = {value.year, static_cast<sb1>(value.month), static_cast<sb1>(value.day)};
  FUZZ_CHECK(ldxchk(nullptr, &day, LDX_FORM_INTERNAL) == 0);
}

// The fast parser takes a full stop before a fraction, or nothing, and a comma within a year.
bool has_punctuated_number(const LdiFmt* model) {
  // An item is a code and a second unit, followed by the text if it is a literal. The code of a
  // literal is LDI_ELEMENT_LITERAL plus the length of that text: one of 3 moves on by 2 + 3 = 5,
  // while another element moves on by 2.
  for (; *model != LDI_ELEMENT_END; model += 2 + std::max(*model - LDI_ELEMENT_LITERAL, 0)) {
    if (*model == LDI_ELEMENT_X || *model == LDI_ELEMENT_Y_YYY || *model == LDI_ELEMENT_SY_YYY) {
      return true;
    }
  }
  return false;
}

// Prints nothing but the year, so expect_full_year can compare years and ignore whatever else was
// read differently.
constexpr LdiFmt kWholeYear[] = {LDI_ELEMENT_YYYY, LDI_MODIFIER_PADDED, LDI_ELEMENT_END, 0};

// The place of a two-digit year in a model whose elements all have punctuation between them, or
// null.
LdiFmt* find_separated_short_year(LdiFmt* model) {
  LdiFmt* year = nullptr;
  bool is_after_element = false;
  for (; *model != LDI_ELEMENT_END; model += 2 + std::max(*model - LDI_ELEMENT_LITERAL, 0)) {
    const bool is_literal = *model >= LDI_ELEMENT_LITERAL;
    // Gives up on a quoted literal anywhere, or on an element that directly follows another. DD/YY
    // passes, while YY straight after DD does not.
    if (is_literal ? model[1] == LDI_LITERAL_QUOTED : is_after_element) return nullptr;
    // With several short years the last one wins. The result points into the caller's model, which
    // expect_full_year then changes in place.
    if (*model == LDI_ELEMENT_YY || *model == LDI_ELEMENT_RR) year = model;
    is_after_element = !is_literal;
  }
  return year;
}

class Run {
 public:
  // The input opens with setting, choices, type, precision and output room, one byte each. The
  // type ends up in 0 to 14, the precision in 0 to 10 and the room in 0 to 255.
  explicit Run(FuzzInput input)
      : input_(input),
        texts_(texts_for(input_.byte())),
        choices_(input_.byte()),
        type_(input_.byte() % 15),
        precision_(input_.byte() % 11),
        out_(input_.byte()),
        units_(2 * out_.size()) {}

  void go() { choices_ & 1 ? use_model() : use_fixed_text(); }

 private:
  // Random bytes seldom spell anything in EBCDIC or UTF-16, so they may be taken for UTF-8.
  ExactBuffer in_set(std::string_view bytes) const {
    // Used for model texts and for texts to parse alike, so one bit governs both.
    return ExactBuffer(choices_ & 2 ? texts_.encode(bytes) : std::string(bytes));
  }

  void use_model() {
    // Filled from raw bytes, so its fields need not form a date. The printers must cope with that;
    // the tests that need a real value filter it with LdiDateCheck first.
    const auto value = input_.value<LdiDate>();
    const ExactBuffer compiled(2 * input_.byte());
    const ExactBuffer text = in_set(input_.counted());
    ub4 size = 0;
    // Bit 4 chooses the compiler for input, which alone takes the type. Whichever was used, the
    // model goes on to both printing and parsing.
    const ub4 status = choices_ & 4
                           ? LdiParseForInputType(handle_, glo_, text.chars(), text.size(),
                                                  compiled.data(), compiled.size(), &size, type_)
                           : LdiParseForOutput(handle_, glo_, text.chars(), text.size(),
                                               compiled.data(), compiled.size(), &size);
    if (status != 0) return;
    // Copied to a buffer of the compiled size, so that no unused room follows the model.
    const ExactBuffer model(compiled.text(size));
    LdiUnparse(handle_, glo_, model.data(), out_.chars(), out_.size());
    LdiUnparseU(handle_, model.data(), units_.as<lxuchar>(), out_.size());
    print(value, model.data());
    expect_promised_size(value, model.data());
    expect_full_year(value, model.text());
    // Bit 8 makes the raw value the reference for fields the text leaves open, in place of the
    // setting's own reference.
    parse(in_set(input_.rest()), model.data(), choices_ & 8 ? value : *texts_.reference);
  }

  void print(const LdiDate& value, const LdiFmt* model) {
    // Starts at 0 so that a call that fails without setting it still passes the check of the
    // length.
    ub4 length = 0;
    LdiDateToString(handle_, glo_, &value, precision_, model, out_.chars(), out_.size(), &length,
                    &session_, nullptr, installed_zones());
    FUZZ_CHECK(length <= out_.size());
    LdiDateToStringU(handle_, &value, precision_, model, units_.as<lxuchar>(), out_.size(), &length,
                     &session_, nullptr, installed_zones());
    LdiDateToLiteral(handle_, glo_, &value, precision_, out_.chars(), out_.size(), &length,
                     &session_, installed_zones());
  }

  void expect_promised_size(const LdiDate& value, const LdiFmt* model) {
    sb4 longest;
    // Measuring must succeed for a model that compiled, whatever the value. The result is the
    // upper bound for each text printed by it.
    FUZZ_CHECK(LdiMaxSize(handle_, glo_, model, 0, nullptr, &longest) == 0);
    const ExactBuffer out(UINT16_MAX);
    ub4 length = 0;
    // LdiDateCheck does not limit the fraction, so that is tested separately. The promised size is
    // held only against proper values.
    if (LdiDateCheck(&value, LDI_FORM_DATE, 0) != 0 || value.nanoseconds > 999'999'999) return;
    LdiDateToString(handle_, glo_, &value, precision_, model, out.chars(), out.size(), &length,
                    &session_, nullptr, installed_zones());
    FUZZ_CHECK(length <= static_cast<ub4>(longest));
  }

  // A year that is typed in full reads as that year, or is refused, wherever the text ends.
  void expect_full_year(const LdiDate& value, const std::string& model) {
    // Two models are in play: this copy gets a four-digit year and prints the text, while the
    // original, with its short year, reads it.
    std::string typed = model;
    LdiFmt* item = find_separated_short_year(reinterpret_cast<LdiFmt*>(typed.data()));
    if (item == nullptr || LdiDateCheck(&value, LDI_FORM_DATE, 0) != 0) return;
    *item = LDI_ELEMENT_YYYY;
    for (;; item += 2 + std::max(*item - LDI_ELEMENT_LITERAL, 0)) {
      // Ends the copy early, so that the text stops before this item. For DD/YY/MM the texts end
      // before the year, after it, after the slash and after the month. The code must be put back
      // before the loop steps on, as the step is computed from it.
      const LdiFmt code = std::exchange(*item, LDI_ELEMENT_END);
      LdiDate read;
      const std::string text = printed(value, typed.data());
      // The value itself is the reference, so a text that stops before the year takes the year
      // from there and still has to agree.
      if (LdiDateFromString(handle_, glo_, 0, text.data(), text.size(),
                            reinterpret_cast<const LdiFmt*>(model.data()), LDI_TIMESTAMP_TZ,
                            &session_, &value, &read, nullptr, installed_zones()) == 0) {
        FUZZ_CHECK(printed(read, kWholeYear) == printed(value, kWholeYear));
      }
      if (code == LDI_ELEMENT_END) return;
      *item = code;
    }
  }

  std::string printed(const LdiDate& value, const void* model) {
    char text[255];
    ub4 length = 0;
    const ub4 status =
        LdiDateToString(handle_, glo_, &value, 0, static_cast<const LdiFmt*>(model), text,
                        sizeof text, &length, &session_, nullptr, installed_zones());
    // A failed print yields an empty text, not whatever is in the buffer.
    return {text, status == 0 ? length : 0};
  }

  void parse(const ExactBuffer& text, const LdiFmt* model, const LdiDate& given) {
    // Bits 32 and 64 leave out the reference and the session zone, so the parsers have to manage
    // without them.
    const LdiDate* reference = choices_ & 32 ? nullptr : &given;
    const LdiTZInter* session = choices_ & 64 ? nullptr : &session_;
    const bool refuse_ambiguous = choices_ & 128;
    LdiDate value;
    const ub4 status =
        LdiDateFromString(handle_, glo_, refuse_ambiguous, text.chars(), text.size(), model, type_,
                          session, reference, &value, nullptr, installed_zones());
    // A value that was read is a proper one, so it can be printed and measured by the model it was
    // read with, whatever the raw input value was like.
    if (status == 0) {
      check_value(value);
      print(value, model);
      expect_promised_size(value, model);
    }
    LdiDate again;
    if (LdiDateFromString1(handle_, glo_, texts_.context(), refuse_ambiguous, text.chars(),
                           text.size(), model, type_, session, reference, &again, nullptr,
                           installed_zones(), &texts_.route) == 0) {
      check_value(again);
      // The parsers have to agree only when both accept the text; one may refuse what the other
      // reads. Models with punctuated numbers are exempt even then.
      if (status == 0 && !has_punctuated_number(model)) {
        FUZZ_CHECK(text_of(again) == text_of(value));
      }
    }
    // Overwrites value, so it has to come after the comparison above.
    LdiDateFromStringU(handle_, 0, text.as<lxuchar>(), text.size() / 2, model, type_, session,
                       reference, &value, nullptr, installed_zones());

    lxmcur cursor;
    lxmcpen(text.data(), text.size(), &cursor, handle_, glo_);
    ub4 state = LDI_PARSE_LENIENT;
    // Each call moves model past an item; this is the function's own copy of the pointer. The
    // returned status is not looked at, so the walk continues after a mismatch, and the cursor
    // must stay within the text even then.
    for (ub4 code; *model != LDI_ELEMENT_END;) {
      LdiGetFormatItem(handle_, glo_, &cursor, text.chars() + text.size(), &model, &state, nullptr,
                       &code);
      FUZZ_CHECK(cursor.position <= text.data() + text.size());
    }
  }

  void use_fixed_text() {
    // The same bytes go to each reader below, first as text in the locale's set and then as
    // two-byte units.
    const ExactBuffer text = in_set(input_.rest());
    LdiDate value;
    if (LdiDateFromLiteral(handle_, glo_, 0, text.chars(), text.size(), type_, &value,
                           installed_zones()) == 0) {
      check_value(value);
    }
    // Shared by the readers of zones and of intervals, so each success is used before the next
    // call can overwrite it.
    LdiInter interval;
    if (LdiInterFromTZ(handle_, glo_, text.chars(), text.size(), &interval, installed_zones()) ==
        0) {
      LdiInterToTZ(handle_, glo_, &interval, out_.chars(), out_.size());
    }
    if (LdiInterFromString(handle_, glo_, text.chars(), text.size(), 0, type_, &interval) == 0) {
      expect_round_trip(interval, false);
      expect_round_trip(interval, true);
    }
    ub1 unit;
    LdiPrecisionCode(handle_, glo_, text.chars(), text.size(), &unit);

    const auto* units = text.as<lxuchar>();
    // Halving drops an odd last byte: 9 bytes are read as 4 units.
    const ub4 count = text.size() / 2;
    if (LdiDateFromLiteralU(handle_, 0, units, count, type_, &value, installed_zones()) == 0) {
      check_value(value);
    }
    LdiInterFromStringU(handle_, units, count, 0, type_, &interval);
    LdiInterFromTZU(handle_, units, count, &interval, installed_zones());
    LdiPrecisionCodeU(handle_, units, count, &unit);
  }

  void expect_round_trip(const LdiInter& interval, bool as_duration) {
    ub4 length;
    // Being refused is no failure, as the room may be too small or the precision too low for the
    // leading field. Both forms write nine digits of fraction, so that none is lost on the way
    // back.
    if (as_duration
            ? LdiInterToStringISO(handle_, glo_, &interval, 9, out_.chars(), out_.size(), &length)
            : LdiInterToString(handle_, glo_, &interval, precision_, 9, out_.chars(), out_.size(),
                               &length)) {
      return;
    }
    LdiInter again;
    // Only the length written is read back, under the type the interval was read with, and this
    // time the reader may not refuse.
    FUZZ_CHECK(LdiInterFromString(handle_, glo_, out_.chars(), length, 0, type_, &again) == 0);
    FUZZ_CHECK(text_of(again) == text_of(interval));
  }

  // Members are initialised in the order they stand here, and several take a byte from input_ as
  // they go, so moving one changes the meaning of existing inputs. handle_ and glo_ need texts_,
  // units_ needs out_, and session_ needs choices_.
  FuzzInput input_;
  DateTimeTexts& texts_;
  lxhnd* handle_ = texts_.handle();
  lxglo* glo_ = texts_.glo();
  // Bit 1 selects model or fixed text, 2 the encoding, 4 the compiler, 8 the reference, 16 the
  // session zone, 32 and 64 the null arguments and 128 the refusal of ambiguous times.
  uint8_t choices_;
  ub1 type_;
  ub1 precision_;
  ExactBuffer out_;
  ExactBuffer units_;
  LdiTZInter session_ = zone_of(choices_ & 16 ? "-05:00 America/New_York" : "+05:30");
};

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::Run({data, size}).go();
  return 0;
}
