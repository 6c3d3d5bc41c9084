/*
 * Checks that dates pass through UTF-16 with the same results as through the handle's own
 * character set. The first group runs the functions that take UTF-16 units under handles of
 * different sets, with one model compiled in the fixture's constructor. The next test compares
 * those functions with the byte forms while a handle setting changes the result. The last group
 * uses handles whose own set is UTF-16, and checks buffer limits, refusals, and the UTF-8 twin
 * that stands in for such a handle.
 */
#include <gtest/gtest.h>
#include <tesselcore/calendar.h>
#include <tesselcore/text_cursor.h>

#include <cstring>

#include "support/dates.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

// The ...u forms do not depend on the handle's set.
class UnitForms : public testing::TestWithParam<const char*> {
 protected:
  // Compiles the model from UTF-16, whatever set the handle has. The tests of the default format
  // pass a null model instead and do not touch model_.
  UnitForms() {
    ldxstiu(dates_.context(), units_of(kModel), static_cast<ub1>(kModel.size()), model_,
            sizeof model_);
  }

  // What `write(text)` leaves in a buffer of `size` units, and its error.
  template <typename Write>
  std::pair<std::u16string, int> written(size_t size, Write write) {
    // Sizes are in units of two bytes, and the buffer has none to spare.
    const ExactBuffer text(2 * size);
    // When the call raises, the assignment to length is not reached and it keeps the full size.
    // The returned string then shows how much was written before the error.
    size_t length = size;
    const int error = dates_.error_of([&] { length = write(text.as<lxuchar>()); });
    return {std::u16string(text.as<char16_t>(), length), error};
  }

  // The emoji takes two units, which makes the model 19 units long. The blank inside the quotes
  // matters too: the model text read back later has it outside them, at the same length.
  static constexpr std::u16string_view kModel = u"fmDD Month\" 😀\"YYYY";
  DateContext dates_{std::string("FRENCH_FRANCE.") + GetParam()};
  ldxfmt model_[64];
};

TEST_P(UnitForms, WriteIntoBuffersOfExactlyTheirSize) {
  const ldxdate date = date_of("2024-08-01");
  const auto print = [&](ub2 size) {
    return written(
        size, [&](lxuchar* text) { return ldxdtsu(dates_.context(), text, size, &date, model_); });
  };
  // The text is 1 + 1 + 4 + 1 + 2 + 4 = 13 units. With 12 the call raises 1890, but the units that
  // fit are already in the buffer.
  EXPECT_EQ(print(13), std::pair(std::u16string(u"1 Août 😀2024"), 0));
  EXPECT_EQ(print(12), std::pair(std::u16string(u"1 Août 😀202"), 1890));

  const auto model_text = [&](size_t size) {
    return written(size,
                   [&](lxuchar* text) { return ldxifsu(dates_.context(), model_, text, size); });
  };
  EXPECT_EQ(model_text(128).first, u"fmDD Month \"😀\"YYYY");
  EXPECT_EQ(model_text(19).second, 0);
  EXPECT_EQ(model_text(18).second, 1890);

  const auto picture = [&](size_t size) {
    return written(size,
                   [&](lxuchar* text) { return ldxinvu(dates_.context(), text, size, model_); });
  };
  // Month is shown as nine places, whatever the length of a given month name, so the picture needs
  // 2 + 1 + 9 + 1 + 2 + 4 = 19 units.
  EXPECT_EQ(picture(19).first, u"00 000000000 😀0000");
  EXPECT_EQ(picture(18).second, 1890);
  EXPECT_EQ(ldxmcszu(dates_.context(), model_, LDX_SIZE_COLUMNS), 23U);
}

TEST_P(UnitForms, ParseTextsUpToTheirLimit) {
  const auto parse = [&](auto parser, size_t utf8_bytes) {
    std::u16string text = u"1 AOÛT 😀2024";
    // Each step of the argument adds one blank, which is one byte in UTF-8 as well. Neighbouring
    // values therefore sit on either side of a parser's limit, and trailing blanks are accepted up
    // to it.
    text.append(utf8_bytes - 18, u' ');
    return dates_.date_from([&](ldxdate* date) {
      parser(dates_.context(), date, &dates_.reference, units_of(text), text.size(), model_);
    });
  };
  EXPECT_EQ(parse(ldxstdu, 510), "2024-08-01");
  EXPECT_EQ(parse(ldxstdu, 511), "error 1890");
  EXPECT_EQ(parse(ldxsdcu, 255), "2024-08-01");
  EXPECT_EQ(parse(ldxsdcu, 256), "error 1890");
  // An empty text gives 0 without an error, but a text that ends before the model's literal and
  // year raises 1840.
  EXPECT_EQ(ldxsddu(dates_.context(), nullptr, 0, model_), 0U);
  EXPECT_EQ(dates_.error_of([&] { ldxsddu(dates_.context(), units_of(u"1 août"), 6, model_); }),
            1840);
}

// A null model makes the print functions use the format compiled when the context was opened. Each
// way of opening must therefore read the handle's format in the handle's own set, or the é would
// come out wrong.
TEST_P(UnitForms, OpenersCompileTheDefaultFormatForTheByteForms) {
  dates_.set(LX_ITEM_DATE_FORMAT, dates_.encode("DD-\"é\""));
  const std::string expected = dates_.encode("17-é");
  const auto printed = [&](ldxctx& context) {
    // Eight bytes are just enough for the four characters of "17-é" in UTF-16.
    char text[8];
    return std::string(text, ldxdts(&context, text, sizeof text, &dates_.reference, nullptr));
  };
  ldxctx context;
  ldxbeginu(&context, dates_.handle(), lxecerr, dates_.recovery());
  EXPECT_EQ(printed(context), expected);
  EXPECT_EQ(
      written(4,
              [&](lxuchar* text) { return ldxdtsu(&context, text, 4, &dates_.reference, nullptr); })
          .first,
      u"17-é");
  ldxend(&context);

  lxlobl* const language_data = dates_.context()->language_data;
  ldxnbegu(&context, dates_.handle(), lxecerr, dates_.recovery(), language_data, dates_.glo());
  EXPECT_EQ(printed(context), expected);

  // Setting the format again makes compiled copies out of date. The opener is handed such a copy
  // and must compile the handle's format instead, which the printed text proves, and leave the
  // changed flag clear.
  dates_.set(LX_ITEM_DATE_FORMAT, dates_.encode("DD-\"é\""));
  const ldxfmt stale[LDX_DEFAULT_FORMAT_SIZE] = {};
  ldxcbegu(&context, dates_.handle(), lxecerr, dates_.recovery(), stale, language_data,
           dates_.glo());
  EXPECT_FALSE(dates_.handle()->flags & LX_HANDLE_FORMATS_CHANGED);
  EXPECT_EQ(printed(context), expected);
  EXPECT_EQ(dates_.error_of([&] { ldxbeginu(&context, nullptr, lxecerr, dates_.recovery()); }),
            600);
}

// All three sets contain é, which the default format needs. Only UTF-16 has the emoji, so the unit
// functions cannot be passing their text through the handle's set.
INSTANTIATE_TEST_SUITE_P(Sets, UnitForms, testing::Values("ISO-8859-1", "IBM297", "AL16UTF16"));

// Every road to UTF-16 gives the text of the byte form, whatever setting of the handle it needs.
TEST(Utf16, KeepsTheSettingsOfTheHandle) {
  // The rows are chosen so that a lost setting changes the result. Listopada is November in Polish
  // but October in Croatian, and year 2567 is 2024 + 543 in the Thai calendar. An empty model
  // stands for the default format.
  const struct {
    const char* locale;
    ub4 item;
    const char* value;
    const char* model;
    const char* text;
  } cases[] = {
      {"CROATIAN", LX_ITEM_DATE_LANGUAGE, "POLISH", "fmDD Month YYYY", "10 Listopada 2024"},
      {"CANADIAN FRENCH_CANADA", LX_ITEM_DATE_LANGUAGE, "ENGLISH", "DS", "2024-11-10"},
      {"GERMAN", LX_ITEM_NUMERIC_CHARACTERS, ".'", "Y,YYY-MM-DD", "2'024-11-10"},
      {"AMERICAN", LX_ITEM_CALENDAR, "Thai Buddha", "YYYY-MM-DD", "2567-11-10"},
      {"AMERICAN", LX_ITEM_DATE_FORMAT, "YYYY/MM/DD", "", "2024/11/10"},
  };
  for (const auto& c : cases) {
    for (const char* set : {".AL32UTF8", ".AL16UTF16"}) {
      SCOPED_TRACE(std::string(c.model) + set);
      DateContext dates(std::string(c.locale) + set);
      // Names of languages and calendars are given as plain text, while formats and numeric
      // characters must be in the handle's set.
      const bool is_name = c.item == LX_ITEM_DATE_LANGUAGE || c.item == LX_ITEM_CALENDAR;
      dates.set(c.item, is_name ? c.value : dates.encode(c.value));
      const ldxdate date = date_of("2024-11-10");
      EXPECT_EQ(dates.print(date, c.model), c.text);
      EXPECT_EQ(dates.parse(c.text, c.model), "2024-11-10");

      // Widening byte by byte works because the table holds only ASCII.
      const std::u16string expected(c.text, c.text + std::strlen(c.text));
      const std::u16string model_text(c.model, c.model + std::strlen(c.model));
      ldxfmt model[64];
      ldxstiu(dates.context(), units_of(model_text), static_cast<ub1>(model_text.size()), model,
              sizeof model);
      const ldxfmt* const chosen = model_text.empty() ? nullptr : model;
      lxuchar text[64];
      const ub4 length = ldxdtsu(dates.context(), text, 64, &date, chosen);
      EXPECT_EQ(std::u16string(text, text + length), expected);
      ldxdate parsed{};
      ldxstdu(dates.context(), &parsed, &dates.reference, units_of(expected), expected.size(),
              chosen);
      EXPECT_EQ(date_text(parsed), "2024-11-10");
    }
  }
}

TEST(Utf16Handle, PrintsLongTextsWholeAndRefusesInputThatWouldBeCut) {
  DateContext dates(".AL16UTF16");
  std::string model;
  std::string expected;
  for (int i = 0; i < 20; ++i) {
    model += "Day ";
    expected += "Wednesday ";
  }
  // Twenty times "Wednesday " is 200 characters, or exactly 400 bytes in UTF-16.
  EXPECT_EQ(dates.print(date_of("2024-05-15"), model, 400), expected);
  EXPECT_EQ(dates.parse("2024" + std::string(506, ' '), "YYYY"), "2024-06-01");
  // The last character lies just past the limit of 510. Cutting it off would leave a valid text,
  // so the error shows that the input was not shortened.
  EXPECT_EQ(dates.parse("2024" + std::string(506, ' ') + "x", "YYYY"), "error 1890");
  // The context must have its own handle back, even after the parse that failed.
  EXPECT_EQ(dates.context()->handle, dates.handle());
}

TEST(Utf16Handle, IsRefusedWithAModelOnceItsSetIsBuiltIn) {
  for (const char* former : {".US7ASCII", ".IBM930", ".AL16UTF16"}) {
    SCOPED_TRACE(former);
    DateContext dates(former);
    const Model model = dates.for_parsing("DD");
    // The set changes after the context was opened and the model compiled. The calls below must
    // then refuse the pair, even where the former set was already AL16UTF16.
    lxhnmod(dates.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, dates.glo());
    char text[] = {'1', 0, '2', 0};
    ldxdate date = date_of("2024-05-15");
    const auto print = [&] { ldxdts(dates.context(), text, 4, &date, model.data()); };
    const auto parse = [&] {
      ldxstd(dates.context(), &date, &dates.reference, text, 4, model.data());
    };
    // Reads a single model item through a cursor, without going through ldxstd, so this entry
    // needs a refusal of its own.
    const auto read_item = [&] {
      lxmcur cursor;
      lxmcpen(text, 4, &cursor, dates.handle(), dates.glo());
      const ldxfmt* item = model.data();
      ub4 mode = LDX_PARSE_LENIENT, value, code;
      ldxpv(dates.context(), &cursor, text + 4, &item, &value, &mode, &code);
    };
    EXPECT_EQ(dates.error_of(print), 1890);
    EXPECT_EQ(dates.error_of(parse), 1890);
    EXPECT_EQ(dates.error_of(read_item), 1890);
  }
}

// The twin must print in UTF-8 with the German names, the Persian calendar and the default format
// of the original, since the null model takes all three from the handle.
TEST(Utf16Handle, TwinCarriesDateLanguageCalendarAndFormat) {
  DateContext dates("AMERICAN_FRANCE.AL16UTF16", "Persian");
  dates.set(LX_ITEM_DATE_LANGUAGE, "GERMAN").set(LX_ITEM_DATE_FORMAT, dates.encode("fmDay Month"));
  lxhnd storage;
  ASSERT_EQ(ldxlid16to8(dates.context(), &storage, nullptr), dates.context()->handle);
  const ldxdate date = date_of("2024-03-20");
  char utf8[40];
  const ub4 length = ldxdts(dates.context(), utf8, sizeof utf8, &date, nullptr);
  EXPECT_STREQ(utf8, "Mittwoch Farvardin");

  // "Mittwoch Farvardin" has 18 characters, so 36 bytes and a terminator of two. The comparison
  // below covers all 38 bytes.
  const ExactBuffer printed(38);
  const ExactBuffer converted(38);
  EXPECT_EQ(
      ldxdtsint(dates.context(), printed.chars(), 38, &date, nullptr, dates.handle(), 1, nullptr),
      36U);
  EXPECT_EQ(dates.context()->handle, dates.handle());
  EXPECT_EQ(ldxutf8to16(dates.context(), utf8, length, converted.data(), 38, nullptr), 36);
  EXPECT_EQ(converted.text(), printed.text());
  const ldxhandles pair = {&storage, dates.handle()};
  EXPECT_EQ(ldxutf16to8(dates.context(), printed.data(), 16, utf8, sizeof utf8, &pair), 8);
  EXPECT_STREQ(utf8, "Mittwoch");
  size_t written = 0;
  // A target of three bytes is filled and reported as three written, with no error for the rest.
  EXPECT_EQ(
      ldxbufconv(dates.handle(), printed.data(), 36, &storage, utf8, 3, &written, dates.glo()), 0U);
  EXPECT_EQ(written, 3U);
}

}  // namespace
}  // namespace tessel::test
