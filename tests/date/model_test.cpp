/*
 * Compiles date models to the bytes that the library works with, and checks the way there and
 * back. One helper runs either compiler, ldxsto for printing or ldxsti for parsing, and turns its
 * bytes or its error into one string, so that a table can hold both outcomes. Another does the
 * same for the routines that write text from compiled bytes. Models are first encoded in the set
 * of the context, which lets one table serve several sets.
 */
#include <gtest/gtest.h>

#include "support/dates.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// The compiled bytes in hexadecimal, or the error.
std::string compiled(DateContext& dates, decltype(ldxsti) compiler, std::string_view model,
                     ub1 room = 255) {
  const ExactBuffer text(dates.encode(model));
  const ExactBuffer out(room);
  ub4 size = 0;
  const int error = dates.error_of([&] {
    // The length is passed as a ub1, so a model may take at most 255 bytes once encoded; in
    // AL16UTF16 each letter takes two.
    size = compiler(dates.context(), text.chars(), static_cast<ub1>(text.size()), out.data(), room);
  });
  return error != 0 ? error_text(error) : to_hex(out.text(size));
}

TEST(Compiler, WritesTheStoredForm) {
  const std::pair<std::string, const char*> cases[] = {
      {"", "00 10"},
      {"DD-MON-RR", "16 18 2F 04 2D 1F 18 2F 04 2D 28 18 00 10"},
      {"fmDDFMmm", "16 08 11 10 00 10"},
      {"Month|A.m.|a.d.|P.M.", "1E 14 23 14 25 10 23 18 00 10"},
      {"DSP|DDthsp|Y", "15 1A 16 1B 04 10 00 10"},
      {"DD \"of", "16 18 2F 02 20 30 01 6F 66 00 10"},
      {"\"\"J||\"é\"", "1D 18 31 01 7C C3 A9 00 10"},
      {"MONTHSP", "error 1821"},
      {"YYYY5", "error 1821"},
      {"DD·MM", "error 1821"}};
  for (const char* locale : {".AL32UTF8", ".AL16UTF16"}) {
    DateContext dates(locale);
    for (const auto& [model, expected] : cases) {
      EXPECT_EQ(compiled(dates, ldxsto, model), expected) << locale << " " << model;
    }
  }
  DateContext dates;
  // As the table above shows, an element, the head of a literal and the end take two bytes each,
  // so 209 hyphens need 2 + 209 + 2 = 213. One character more is error 1800 although there is room
  // for 255. By the same count "DD-" needs 2 + 3 + 2 = 7, one more than the 6 given below.
  EXPECT_EQ(dates.for_printing(std::string(209, '-')).size(), 213U);
  EXPECT_EQ(compiled(dates, ldxsto, " " + std::string(209, '-')), "error 1800");
  EXPECT_EQ(compiled(dates, ldxsto, "DD-", 6), "error 1801");
  DateContext shifting(".IBM930");
  EXPECT_EQ(compiled(shifting, ldxsto, "DD\"日\""), "16 18 32 01 0E 45 62 0F 00 10");
}

TEST(Compiler, RefusesWhatCannotBeParsed) {
  const std::pair<std::string, int> cases[] = {
      {"DD DD", 1810},   {"DDD J", 1811},    {"YY SYYYY", 1812}, {"HH24 HH", 1813},
      {"AM P.M.", 1814}, {"BC A.D.", 1815},  {"MM RM", 1816},    {"DY D", 1817},
      {"HH24 PM", 1818}, {"NYYYY BC", 1819}, {"IW", 1820},       {std::string(1, '\0'), 1820}};
  DateContext dates;
  for (const auto& [model, error] : cases) {
    EXPECT_EQ(compiled(dates, ldxsti, model), error_text(error)) << model;
    EXPECT_NO_THROW(dates.for_printing(model));
  }
  EXPECT_NO_THROW(dates.for_parsing("FXDDFX FMMMFM"));
}

TEST(Compiler, ExpandsTerritoryFormatsItemByItem) {
  DateContext dates("JAPANESE_JAPAN.IBM930");
  const std::string text = dates.encode("FMDL\"年\"YYYY");
  const Model whole = dates.for_printing("FMDL\"年\"YYYY");
  EXPECT_EQ(to_hex({reinterpret_cast<const char*>(&whole.back() - 3), 4}), "0A 18 00 10");

  Model model(whole.size());
  const char* next = text.data();
  size_t length = text.size();
  ldxfmt* out = model.data();
  size_t room = model.size();
  // It starts zeroed and keeps the place within a territory format from call to call, while the
  // pointers move on and length and room count down. The room is exactly that of the whole model,
  // so both must end at zero.
  ldxexpansion expansion{};
  while (ldxsnf(dates.context(), &next, &length, &out, &room, &expansion) != LDX_ELEMENT_END) {
  }
  EXPECT_EQ(model, whole);
  EXPECT_EQ(length + room, 0U);

  // A format that names another one.
  expansion.active = 1;
  // The room is already used up here, yet the error is 1821 and not 1801, so the nested name is
  // refused before room is looked at.
  const std::string nested = dates.encode("TS");
  next = nested.data();
  length = nested.size();
  EXPECT_EQ(
      dates.error_of([&] { ldxsnf(dates.context(), &next, &length, &out, &room, &expansion); }),
      1821);
}

TEST(Compiler, FindsTheLongestNameOfATable) {
  DateContext dates;
  const ldxname rows[] = {{"D", 1, 1}, {"DD", 2, 2}, {"DDD", 3, 3}, {}};
  EXPECT_EQ(ldxmfn(dates.context(), "dDd-", 4, rows), &rows[2]);
  EXPECT_EQ(ldxmfn(dates.context(), "DDD", 2, rows), &rows[1]);
  EXPECT_EQ(ldxmfn(dates.context(), "|D", 2, rows), nullptr);
  // The four bytes are the UTF-16 characters 0064 and 0144. The second ends in the byte of "D"
  // without being that letter, so the match has to stop after one character.
  EXPECT_EQ(ldxmfnu(dates.context(), "\0d\1D", 4, rows, dates.handle()), &rows[0]);
}

template <typename Write>
std::string written(DateContext& dates, size_t size, Write write) {
  const ExactBuffer text(size);
  size_t length = 0;
  const int error = dates.error_of([&] { length = write(text.chars()); });
  return error != 0 ? error_text(error) : dates.decode(text.text(length));
}

std::string text_of(DateContext& dates, const Model& model, size_t size = 200) {
  return written(dates, size,
                 [&](char* text) { return ldxifs(dates.context(), model.data(), text, size); });
}

std::string picture_of(DateContext& dates, const Model& model, size_t size = 200) {
  return written(dates, size,
                 [&](char* text) { return ldxinv(dates.context(), text, size, model.data()); });
}

TEST(ModelText, ComesBackInNormalFormInEverySet) {
  const std::pair<const char*, const char*> cases[] = {
      {"fmDD-Month", "fmDD-Month"},
      {"hh12:mi p.m.", "hh:mi a.m."},
      {"FMDdTHSP FMB.c. Y,yyy", "fmDdspth fmA.D. Y,Yyy"},
      {"DD\" of \"MM", "DD \"of \"MM"},
      {"", ""}};
  for (const char* locale : {".US7ASCII", ".IBM037", ".IBM930", ".UTFE", ".AL16UTF16"}) {
    DateContext dates(locale);
    for (const auto& [model, expected] : cases) {
      EXPECT_EQ(text_of(dates, dates.for_printing(model)), expected) << locale;
    }
    EXPECT_EQ(picture_of(dates, dates.for_printing("DD-MON-YYYYth A.M.")), "00-000-000000 0000")
        << locale;
  }
  DateContext dates;
  // The text has five bytes, but ldxifs succeeds with room for seven and fails with six, so
  // callers must leave it some to spare.
  EXPECT_EQ(text_of(dates, dates.for_printing("DD-MM"), 7), "DD-MM");
  EXPECT_EQ(text_of(dates, dates.for_printing("DD-MM"), 6), "error 1801");
  // After "00-" three bytes are left. The four digits of the year do not fit and are passed over,
  // while "/" and "00" still do.
  EXPECT_EQ(picture_of(dates, dates.for_printing("DD-YYYY/MM"), 6), "00-/00");
}

TEST(ModelSize, CountsTheWidestValueOfEachElement) {
  // The widest values add up: "Day FXRM" is 9 for Wednesday, 1 for the blank and 4 for "viii",
  // which makes 14.
  const std::pair<const char*, ub4> cases[] = {{"DD-MON-RR", 9}, {"SYYYY", 5},  {"YYYYSP", 42},
                                               {"Day FXRM", 14}, {"DDth", 4},   {"SYEAR", 43},
                                               {"E|EE", 44},     {"AM B.C.", 7}};
  DateContext dates;
  DateContext wide(".AL16UTF16");
  for (const auto& [model, size] : cases) {
    EXPECT_EQ(ldxmxsz(dates.context(), dates.for_printing(model).data()), size) << model;
    EXPECT_EQ(ldxmdsz(wide.context(), wide.for_printing(model).data()), 2 * size) << model;
  }
}

TEST(Model, AByteThatLooksLikeAQuoteIsRefusedInAnEscapeSwitchedSet) {
  DateContext dates(".X-JIS-FULLWIDTH-KANA");
  // In JIS this letter is the bytes 24 22, and 22 is also the quote, so the literal seems to end
  // inside it. The character in the last check has no such byte.
  const std::string text = dates.encode("\"ああ\"MM");
  ldxfmt model[100];
  EXPECT_EQ(dates.error_of([&] {
    ldxsto(dates.context(), text.data(), static_cast<ub1>(text.size()), model, sizeof model);
  }),
            LDX_ERROR_UNKNOWN_ELEMENT);
  EXPECT_EQ(dates.print(date_of("2024-03-11"), "\"年\"MM"), "年03");
}

}  // namespace
}  // namespace tessel::test
