// The array forms, the UTF-16 forms and their twin handles.
#include "sets.h"
#include "support/shared_operands.h"

namespace tessel::test {
namespace {

using Statuses = std::array<ub4, 3>;
// Differs from the statuses that the tests expect, so an element that was passed over can be told
// from one that succeeded.
constexpr ub4 kUntouched = 7;

// `call(statuses, size, failed, flags)` works on three elements, of which the second fails.
template <typename Call>
void expect_array_form(ub4 error, Call call) {
  Statuses statuses = {kUntouched, kUntouched, kUntouched};
  ub4 failed = kUntouched;
  // Three statuses of four bytes take 12 bytes. At 11 the call is refused as a whole, and `failed`
  // is set to 0.
  EXPECT_EQ(call(statuses.data(), 11, &failed, 0), 1877U);
  EXPECT_EQ(failed, 0U);
  EXPECT_EQ(call(statuses.data(), 12, &failed, 0), 0U);
  // The call itself succeeds though an element failed. Without the flag the work stops there:
  // `failed` is 2, the second element counted from one, and the third status keeps its old value.
  // That is why this call has to come before the one with LDI_ARRAY_CONTINUE, which overwrites it.
  EXPECT_EQ(std::pair(statuses, failed), std::pair(Statuses{0, error, kUntouched}, 2U));
  EXPECT_EQ(call(statuses.data(), 12, &failed, LDI_ARRAY_CONTINUE), 0U);
  // Now the third element is worked on too, and `failed` is 1 with one element failing. Callers
  // read their third result after this helper because this last call has filled it.
  EXPECT_EQ(std::pair(statuses, failed), std::pair(Statuses{0, error, 0}, 1U));
}

// Three results, and the pointers to them that an array form takes.
template <typename T, size_t kEach = 1>
struct Results {
  T at[3][kEach] = {};
  // These point into `at` of this same object, so it has to be used in place: the pointers of a
  // copy would still lead to the original.
  T* const pointers[3] = {at[0], at[1], at[2]};
};

// The same three texts as bytes and as units.
struct Inputs {
  // `bytes` keeps the callers' pointers, so the texts must outlive this object, which string
  // literals do. `units` leads into `wide`, so a copy would point at the strings of the original.
  explicit Inputs(std::array<std::string_view, 3> texts) {
    for (size_t i = 0; i < texts.size(); ++i) {
      // One char becomes one unit, which is right for ASCII only. It also lets `lengths` serve
      // both the byte forms and the unit forms.
      wide[i].assign(texts[i].begin(), texts[i].end());
      bytes[i] = texts[i].data();
      // The pointer is taken after the assignment, since assigning may move the characters of the
      // string.
      units[i] = units_of(wide[i]);
      lengths[i] = texts[i].size();
    }
  }
  std::u16string wide[3];
  const char* bytes[3];
  const lxuchar* units[3];
  ub4 lengths[3];
};

// Deriving from DateTimeTexts lets the tests use its handle, defaults, precision, reference and
// session zone by name. The base is built before the members, so `session` exists when `session_`
// takes its address.
class Forms : public testing::Test, public DateTimeTexts {
 protected:
  Results<char, 20> texts_;
  Results<lxuchar, 20> units_;
  // Two places are too few for the second text in the printing tests, which is where their failing
  // element comes from. The sizes count bytes for `texts_` and units for `units_`.
  const ub4 sizes_[3] = {20, 2, 20};
  ub4 lengths_[3] = {};
  const LdiTZInter* const session_ = &session;
};

TEST_F(Forms, PrintArraysOfDateTimes) {
  const LdiDate first = stored(LDI_TIME, "01:02:03.45");
  const LdiDate last = stored(LDI_TIMESTAMP_LTZ, "2024-01-01 10:00:00.987 +01:00");
  const LdiDate* const values[] = {&first, &first, &last};
  const Model tokens = for_printing("HH24XFF");
  const LdiFmt* const model = tokens.data();
  // With these flags the precision, the model and the session zone are single values for the three
  // elements, so the address of one variable can stand where an array is expected.
  const ub4 shared = LDI_TEXT_ONE_PRECISION | LDI_TEXT_ONE_MODEL | LDI_TEXT_ONE_SESSION_ZONE;
  expect_array_form(1877, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiDateToStringarr(handle(), glo(), 3, values, &precision, &model, texts_.pointers,
                              sizes_, lengths_, &session_, &defaults, statuses, size, failed,
                              flags | shared, nullptr);
  });
  // The value was stored with 10:00 at +01:00 and prints hour 09: an LDI_TIMESTAMP_LTZ value is
  // shown in the session's zone, not in its own.
  EXPECT_STREQ(texts_.at[2], "09.987");
  // The unit form reports a text that does not fit as 1891, where the byte form above says 1877.
  expect_array_form(1891, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiDateToStringUarr(handle(), 3, values, &precision, &model, units_.pointers, sizes_,
                               lengths_, &session_, &defaults, statuses, size, failed,
                               flags | shared, nullptr);
  });
  // Though refused, the second element holds the two units that fitted, and its length says so.
  EXPECT_EQ(wide_text(units_.at[1], lengths_[1]), u"01");
  EXPECT_EQ(wide_text(units_.at[2], lengths_[2]), u"09.987");
}

TEST_F(Forms, ParseArraysOfDateTimes) {
  // There is no day 32, so the second text fails with 1847 for any month.
  const Inputs inputs({"1", "32", "3"});
  const Model tokens = for_printing("DD");
  const LdiFmt* const model = tokens.data();
  const LdiDate* const today = &*reference;
  const ub1 check = 0;
  const ub1 types[] = {LDI_DATE, LDI_DATE, LDI_TIMESTAMP};
  const ub4 shared =
      LDI_TEXT_ONE_CHECK | LDI_TEXT_ONE_MODEL | LDI_TEXT_ONE_SESSION_ZONE | LDI_TEXT_ONE_REFERENCE;
  Results<LdiDate> values;
  expect_array_form(1847, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiDateFromStringarr(handle(), glo(), &check, inputs.bytes, inputs.lengths, 3, &model,
                                types, &session_, &today, values.pointers, statuses, &defaults,
                                size, failed, flags | shared, nullptr);
  });
  // The text gives only the day; the year and the month come from the reference date. The third
  // type is LDI_TIMESTAMP, hence the time of midnight.
  EXPECT_EQ(stored_fields(*values.at[2]), "2031-06-03 00:00:00");
  expect_array_form(1847, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiDateFromStringUarr(handle(), &check, inputs.units, inputs.lengths, 3, &model, types,
                                 &session_, &today, values.pointers, statuses, &defaults, size,
                                 failed, flags | shared | LDI_TEXT_ONE_TYPE, nullptr);
  });
  // LDI_TEXT_ONE_TYPE makes the first type, LDI_DATE, hold for the third element as well, so the
  // same input now has no time part.
  EXPECT_EQ(stored_fields(*values.at[2]), "2031-06-03");
}

TEST_F(Forms, EachFlagOfADateTimeArrayAlone) {
  // In New York, 01:30 on this day occurs twice.
  const LdiDate value = stored(LDI_TIMESTAMP_LTZ, "2024-11-03 01:30:00.25 -05:00");
  const LdiTZInter new_york = zone_of("America/New_York");
  // The leading numbers of the Shared values in this test are distinct single bits, none used
  // twice within a call. Each comes with two values that differ, so that the choice between them
  // can show in the result.
  const Shared<const LdiTZInter*> sessions{4, session_, &new_york};
  // The two models swap hours and minutes. In the text "03 01:30" the 30 is a minute to the second
  // model and falls on the hour for the first.
  const Model tokens[] = {for_printing("DD MI:HH24XFF"), for_printing("DD HH24:MIXFF")};
  const Shared<const LdiFmt*> models{64, tokens[0].data(), tokens[1].data()};
  ub4 statuses[2];
  ub4 failed;
  expect_each_flag_alone(
      [&](ub4 flags, auto precisions, auto zones, auto model) {
        // Both elements are alike and the second one is returned. The first element uses the first
        // setting either way; only the second shows whether a setting was shared or taken from its
        // own place.
        const LdiDate* const values[] = {&value, &value};
        const ub4 sizes[] = {20, 20};
        LdiDateToStringarr(handle(), glo(), 2, values, precisions, model, texts_.pointers, sizes,
                           lengths_, zones, &defaults, statuses, 8, &failed, flags,
                           installed_zones());
        // Copied into a string, because the next call writes over the same buffer.
        return std::string(texts_.at[1]);
      },
      Shared<ub1>{2, 1, 2}, sessions, models);
  expect_each_flag_alone(
      [&](ub4 flags, auto checks, auto zones, auto references, auto types, auto model) {
        // The texts lack a year and a month. With `value` as reference they become 2024-11-03, the
        // day on which New York has 01:30 twice.
        const char* const texts[] = {"03 01:30", "03 01:30"};
        const ub4 lengths[] = {8, 8};
        Results<LdiDate> values;
        LdiDateFromStringarr(handle(), glo(), checks, texts, lengths, 2, model, types, zones,
                             references, values.pointers, statuses, &defaults, 8, &failed, flags,
                             installed_zones());
        return outcome(statuses[1], *values.at[1]);
      },
      Shared<ub1>{2, 1, 0}, sessions, Shared<const LdiDate*>{8, &*reference, &value},
      Shared<ub1>{32, LDI_TIMESTAMP, LDI_TIMESTAMP_TZ}, models);
}

TEST_F(Forms, ReadAndWriteArraysOfIntervals) {
  // The "x" fails with 1867, so its place in `intervals` is not filled from a text. The first and
  // third are, by the last call of the helper.
  const Inputs inputs({"1.5", "x", "-2.25"});
  const ub1 type = LDI_SECOND;
  Results<LdiInter> intervals;
  expect_array_form(1867, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterFromStringarr(handle(), glo(), 3, inputs.bytes, inputs.lengths, nullptr, &type,
                                 statuses, size, failed, flags | LDI_TEXT_ONE_TYPE,
                                 intervals.pointers);
  });
  // One array serves as both precisions, and the flag decides which of the two is shared. Here the
  // leading one is 1 for the three elements, while the fraction of the third takes its own 3,
  // which gives "-2.250".
  const ub1 precisions[] = {1, 2, 3};
  expect_array_form(1877, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterToStringarr(handle(), glo(), 3, intervals.pointers, precisions, precisions,
                               texts_.pointers, sizes_, statuses, lengths_, size, failed,
                               flags | LDI_TEXT_ONE_PRECISION);
  });
  EXPECT_STREQ(texts_.at[2], "-2.250");

  // A fresh set of results, so that the unit form cannot pass on what the byte form has read.
  Results<LdiInter> again;
  expect_array_form(1867, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterFromStringUarr(handle(), inputs.units, inputs.lengths, 3, nullptr, &type,
                                  statuses, size, failed, flags | LDI_TEXT_ONE_TYPE,
                                  again.pointers);
  });
  expect_array_form(1891, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterToStringUarr(handle(), 3, again.pointers, precisions, precisions,
                                units_.pointers, sizes_, statuses, lengths_, size, failed,
                                flags | LDI_TEXT_ONE_FRACTION_PRECISION);
  });
  // Now the fraction precision is the shared one. The third element has its own leading precision
  // of 3 and a fraction of 1, and 2.25 is cut to 2.2.
  EXPECT_EQ(wide_text(units_.at[2], lengths_[2]), u"-002.2");
}

TEST_F(Forms, ReadAndWriteArraysOfZonesAndUnits) {
  // "Q" is no known region and fails with 1882. In the next part it is a valid element, and there
  // "TZH" fails instead, since a zone hour is no unit of rounding.
  const Inputs inputs({"1:00", "Q", "Asia/Tokyo"});
  Results<LdiTZInter> zones;
  expect_array_form(1882, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterFromTZarr(handle(), glo(), inputs.bytes, inputs.lengths, 3, zones.pointers,
                             statuses, size, failed, flags, installed_zones());
  });
  // The second size is too small here as well, but the status is 1891 and not 1877: its zone was
  // not read, and that is found before the size matters.
  expect_array_form(1891, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiInterToTZarr(handle(), glo(), zones.pointers, 3, texts_.pointers, sizes_, statuses,
                           size, failed, flags);
  });
  EXPECT_STREQ(texts_.at[2], "+09:00");

  const Inputs names({"MM", "TZH", "Q"});
  ub1 codes[3];
  expect_array_form(1899, [&](ub4* statuses, ub4 size, ub4* failed, ub4 flags) {
    return LdiPrecisionCodearr(handle(), glo(), names.bytes, names.lengths, 3, codes, statuses,
                               size, failed, flags);
  });
  EXPECT_EQ(codes[2], LDI_ELEMENT_Q);
}

TEST(Units, ServeAHandleOfAnySet) {
  // One set has a single byte for a character and the other is UTF-16 itself; the unit forms must
  // give the same texts through both.
  for (const char* set : {".IBM273", ".AL16UTF16"}) {
    SCOPED_TRACE(set);
    DateTimeTexts german(std::string("GERMAN_GERMANY") + set);
    const lxhnd* handle = german.handle();
    // A second handle with the same format prints through the byte form, to compare with what the
    // unit forms do through `german`.
    DateTimeTexts in_bytes(std::string("GERMAN_GERMANY") + set);
    for (DateTimeTexts* texts : {&german, &in_bytes})
      texts->set(LX_ITEM_TIMESTAMP_FORMAT, texts->encode("fmMonth YYYY\"§\"SSXFF"));
    ASSERT_EQ(LdiInitDefU(handle, &german.defaults), 0U);

    // No model is passed, so the timestamp format set above applies. fm drops the zero of 07, and
    // the comma is the German decimal sign. The text lacks a day, which becomes the 1st.
    const std::u16string text = u"März 2024§7,500";
    LdiDate value;
    EXPECT_EQ(LdiDateFromStringU(handle, 0, units_of(text), text.size(), nullptr, LDI_TIMESTAMP,
                                 nullptr, nullptr, &value, &german.defaults, nullptr),
              0U);
    lxuchar units[30];
    ub4 length = 0;
    // The buffer has exactly the 15 units of the text. The unit form needs no room for a
    // terminating zero.
    EXPECT_EQ(LdiDateToStringU(handle, &value, 3, nullptr, units, text.size(), &length, nullptr,
                               &german.defaults, nullptr),
              0U);
    EXPECT_EQ(wide_text(units, length), text);
    EXPECT_EQ(in_bytes.print(value, ""), "März 2024§7,500");

    // A literal keeps the point and the padded 07 though the handle is German: its form does not
    // follow the handle's settings.
    EXPECT_EQ(LdiDateToLiteralU(handle, &value, 1, units, 30, &length, nullptr, nullptr), 0U);
    EXPECT_EQ(wide_text(units, length), u" 2024-03-01 00:00:07.5");
    // Reads the first 11 units of the literal just written, the blank and the ten characters of
    // the date, so the two calls must stay in this order.
    EXPECT_EQ(LdiDateFromLiteralU(handle, 0, units, 11, LDI_DATE, &value, nullptr), 0U);
    EXPECT_EQ(stored_fields(value), "2024-03-01");

    LdiInter interval;
    EXPECT_EQ(LdiInterFromStringU(handle, units_of(u"P1Y"), 3, 0, LDI_YEAR_TO_MONTH, &interval),
              0U);
    EXPECT_EQ(LdiInterToStringU(handle, &interval, 2, 0, units, 6, &length), 0U);
    EXPECT_EQ(wide_text(units, length), u"+01-00");

    EXPECT_EQ(LdiInterFromTZU(handle, units_of(u"-3:30"), 5, &interval, nullptr), 0U);
    // Zone texts differ from the other unit forms here: "-03:30" has six units but needs seven,
    // because the terminating zero is part of the text.
    EXPECT_EQ(LdiInterToTZU(handle, &interval, units, 6), 1891U);
    EXPECT_EQ(LdiInterToTZU(handle, &interval, units, 7), 0U);
    EXPECT_EQ(wide_text(units, 7), std::u16string(u"-03:30\0", 7));

    ub1 unit = 0;
    EXPECT_EQ(LdiPrecisionCodeU(handle, units_of(u"ddd"), 3, &unit), 0U);
    EXPECT_EQ(unit, LDI_ELEMENT_DDD);
  }
}

// Each of these formats fits its field in the handle's own set, and not in UTF-8.
TEST(Twins, UseTheWholeOfAFormatThatGrows) {
  const LdiDate value = stored(LDI_TIME, "14:05:06");
  DateTimeTexts russian("RUSSIAN_RUSSIA.WINDOWS-1251");
  // The format is 37 bytes in WINDOWS-1251. Its 16 Cyrillic letters take two bytes each in UTF-8,
  // which makes 53.
  russian.set(LX_ITEM_TIME_FORMAT, russian.encode(R"("часов "HH24", минут "MI", секунд "SS)"));
  LdiDefFmts defaults;
  ASSERT_EQ(LdiInitDefU(russian.handle(), &defaults), 0U);
  lxuchar units[64];
  ub4 length = 0;
  EXPECT_EQ(LdiDateToStringU(russian.handle(), &value, 0, nullptr, units, 64, &length, nullptr,
                             &defaults, nullptr),
            0U);
  EXPECT_EQ(wide_text(units, length), u"часов 14, минут 05, секунд 06");
  LdiDate back;
  // Reads back the units just printed, so parsing must use the whole of the grown format too, not
  // only printing.
  EXPECT_EQ(outcome(LdiDateFromStringU(russian.handle(), 0, units, length, nullptr, LDI_TIME,
                                       nullptr, nullptr, &back, &defaults, nullptr),
                    back),
            text_of(value));

  DateTimeTexts wide(".AL16UTF16");
  // The format has 21 characters, 42 bytes in UTF-16. The fifteen kanji take three bytes each in
  // UTF-8, so there it has 51. Printing in the handle's own set works, while carrying the format
  // over to the twin gives 1877.
  const std::string marks = repeated("時", 15);
  wide.set(LX_ITEM_TIME_FORMAT, wide.encode('"' + marks + "\"HH24"));
  EXPECT_EQ(wide.print(value, ""), marks + "14");
  lxhnd twin;
  EXPECT_EQ(LdiDefFmtConv(LDI_TIME, wide.handle(), LdiLidConv(wide.handle(), &twin, wide.glo()),
                          wide.glo()),
            1877U);

  DateContext dates("RUSSIAN_RUSSIA.WINDOWS-1251");
  // The run of fm switches is even in number, so padding ends up on again and the day prints as
  // 01. The switches add length to the format without changing the result.
  dates.set(LX_ITEM_DATE_FORMAT,
            dates.encode(R"(fmfmfmfmfmfmfmfmfmfm"сегодня число"DD"года"YYYY)"));
  const ldxdate date = date_of("2024-03-01");
  dates.error_of([&] { length = ldxdtsu(dates.context(), units, 64, &date, nullptr); });
  EXPECT_EQ(wide_text(units, length), u"сегодня число01года2024");
}

TEST(Utf16Forms, LeaveTheDefaultsToTheHandlesOwnSet) {
  const LdiDate value = stored(LDI_DATE, "2024-11-10");
  for (const char* set : {".IBM037", ".SHIFT-JIS", ".AL32UTF8"}) {
    SCOPED_TRACE(set);
    DateTimeTexts texts(std::string("AMERICAN_AMERICA") + set);
    // Encoding and decoding the character shows whether the set has it. IBM037 does not, and gets
    // a slash as its separator.
    const bool has_kanji = texts.decode(texts.encode("年")) == "年";
    const std::string format = has_kanji ? R"(YYYY"年"MM-DD)" : "YYYY/MM-DD";
    const std::string expected = has_kanji ? "2024年11-10" : "2024/11-10";
    texts.set(LX_ITEM_DATE_FORMAT, texts.encode(format));
    // The byte form runs again after the unit form, with the same defaults. If the unit form left
    // them in another set, the second round would print something else.
    for (int round = 0; round < 2; ++round) {
      EXPECT_EQ(texts.print(value, ""), expected);
      lxuchar units[64];
      ub4 length = 0;
      EXPECT_EQ(LdiDateToStringU(texts.handle(), &value, 0, nullptr, units, 64, &length, nullptr,
                                 &texts.defaults, nullptr),
                0U);
      // Both formats print ten units, four for the year, one separator and five for the rest, so
      // the separator is unit 4.
      EXPECT_EQ(length, 10U);
      EXPECT_EQ(units[4], has_kanji ? u'年' : u'/');
    }
  }
}

TEST(Twins, KeepDateLanguageTerritoryAndCalendar) {
  for (const auto& [set, other] :
       {std::pair(".IBM037", "AL16UTF16"), std::pair(".AL16UTF16", "UTF8")}) {
    DateTimeTexts source(std::string("FRENCH_SWITZERLAND") + set, "Persian");
    // The date language must end up as the language of the twin: GERMAN replaces FRENCH there,
    // while the territory and the calendar stay.
    source.set(LX_ITEM_DATE_LANGUAGE, "GERMAN").set(LX_ITEM_TIME_FORMAT, source.encode("SSSSS"));
    Locale twin;
    ASSERT_EQ(LdiLidConv(source.handle(), twin.handle(), twin.glo()), twin.handle());
    const auto item = [&](ub4 number) { return twin.decode(twin.item(number)); };
    EXPECT_EQ(item(LX_ITEM_LANGUAGE) + " " + item(LX_ITEM_TERRITORY) + " " + item(LX_ITEM_CHARSET),
              std::string("GERMAN SWITZERLAND ") + other);
    EXPECT_EQ(twin.handle()->calendar, source.handle()->calendar);
    EXPECT_EQ(twin.handle()->flags & LX_HANDLE_FORMATS_CHANGED, 0U);
    // With type 0 the changed time format does not reach the twin. This has to be tried first,
    // since the call with LDI_DATE puts it there for good.
    LdiDefFmtConv(0, source.handle(), twin.handle(), twin.glo());
    EXPECT_NE(item(LX_ITEM_TIME_FORMAT), "SSSSS");
    // The type names a date, yet the time format is carried over as well.
    LdiDefFmtConv(LDI_DATE, source.handle(), twin.handle(), twin.glo());
    EXPECT_EQ(item(LX_ITEM_TIME_FORMAT), "SSSSS");
  }
}

TEST(Twins, ConvertATextWholeOrNotAtAll) {
  const Locale utf16(".AL16UTF16");
  const Locale utf8(".AL32UTF8");
  const std::string source = utf16.encode("a年");
  // The result has 4 bytes, 1 for the letter and 3 for the kanji, but sizes 4 and 5 are still
  // refused. The call wants 6, which is three bytes for each of the two units. A refusal leaves
  // the length at 0.
  for (size_t size = 0; size <= 6; ++size) {
    const ExactBuffer target(size);
    ub4 length = 0;
    EXPECT_EQ(LdiUtfConv(utf16.handle(), source.data(), source.size(), utf8.handle(), target.data(),
                         size, &length, utf8.glo()),
              size == 6 ? 0U : 1877U);
    EXPECT_EQ(length, size == 6 ? 4U : 0U);
  }
}

TEST(Utf16Handle, KeepsItsNumericCharactersAndTheFormatsForItsLanguage) {
  const LdiDate value = stored(LDI_TIMESTAMP, "2024-11-10 08:15:30.5");
  for (const char* set : {".AL32UTF8", ".AL16UTF16"}) {
    DateTimeTexts texts(std::string("CANADIAN FRENCH_CANADA") + set);
    texts.set(LX_ITEM_DATE_LANGUAGE, "POLISH");
    // The slash stands for the decimal sign and appears in "30/5". DS still gives Canada's short
    // date, although the month name is Polish.
    texts.set(LX_ITEM_NUMERIC_CHARACTERS, texts.encode("/:"));
    EXPECT_EQ(texts.print(value, "fmMonth DS SSXFF1"), "Listopada 2024-11-10 30/5") << set;
  }
}

}  // namespace
}  // namespace tessel::test
