// Compiling format models, and what can be asked about them.
#include <tesselcore/text_cursor.h>

#include "sets.h"

namespace tessel::test {
namespace {

// Not the number of a type in these tests; it sends `compile` to the output compiler, which takes
// no type.
constexpr ub1 kForOutput = 0xFF;

// Returns the status alone; the tokens and the length are thrown away. `size` counts the bytes for
// the tokens, and its default is large enough for the cases that are not about size.
ub4 compile(const Locale& locale, std::string_view text, ub1 type, size_t size = 600) {
  const ExactBuffer input(locale.encode(text));
  const ExactBuffer model(size);
  ub4 length;
  return type == kForOutput ? LdiParseForOutput(locale.handle(), locale.glo(), input.chars(),
                                                input.size(), model.data(), size, &length)
                            : LdiParseForInputType(locale.handle(), locale.glo(), input.chars(),
                                                   input.size(), model.data(), size, &length, type);
}

std::string unparsed(const DateTimeTexts& texts, std::string_view model, size_t size = 200) {
  const ExactBuffer text(size);
  const ub4 status =
      LdiUnparse(texts.handle(), texts.glo(), texts.for_printing(model).data(), text.chars(), size);
  // The whole buffer is decoded, and c_str() then cuts the string at its first zero, which drops
  // what lies behind the text.
  return status != 0 ? error_text(status) : texts.decode(text.text()).c_str();
}

TEST(Model, CompilesToItsStoredForm) {
  // The last byte records whether padding is on at the end: 0 after "fmMonth", 0x10 after
  // "FMddFMmm", where the second FM switches it back. A single bar between elements leaves no
  // token, a double one gives a literal bar. A quote that is not closed runs to the end of the
  // text, as in the row ending in x.
  const std::pair<const char*, Model> cases[] = {
      {"", {0, 0x10}},
      {"DD-MON-YYYY", {22, 0x18, 63, 4, '-', 31, 0x18, 63, 4, '-', 10, 0x18, 0, 0x10}},
      {"fmMonth", {30, 0x04, 0, 0}},
      {"FMddFMmm", {22, 0, 17, 0x10, 0, 0x10}},
      {"YYYY|Q", {10, 0x18, 16, 0x10, 0, 0x10}},
      {"j||j", {29, 0x10, 63, 4, '|', 29, 0x10, 0, 0x10}},
      {"dd, mm", {22, 0x10, 63, 4, ',', 63, 2, ' ', 17, 0x10, 0, 0x10}},
      {"\" o'\"\"\"\"x", {63, 2, ' ', 64, 1, 'o', '\'', 62, 1, 63, 1, 'x', 0, 0x10}},
      {"ddthsp fx", {22, 0x13, 63, 2, ' ', 42, 0x10, 0, 0x10}},
      {"hh25ff3tzhxNyyyy", {45, 0x10, 54, 0x10, 47, 0x10, 51, 0x10, 61, 0x14, 0, 0x10}}};
  // Both sets must give the same bytes, which is what lets PromisesASize pass a model compiled
  // with one handle to another.
  for (const char* set : {".US7ASCII", ".AL16UTF16"}) {
    const DateTimeTexts texts(set);
    for (const auto& [text, tokens] : cases) EXPECT_EQ(texts.for_printing(text), tokens) << text;
  }
}

TEST(Model, RefusesWhatCannotBeCompiledOrParsed) {
  // Output may repeat elements, as the first row does. Input may not, nor may it name one thing
  // twice in different ways: HH and HH12 count as the same element and give 1810. A repeated FX is
  // allowed. Type 6 is refused only once the model has an element to check against it; "- -" has
  // none.
  const std::tuple<const char*, ub1, ub4> cases[] = {{"YYYY YYYY CC IW", kForOutput, 0},
                                                     {"MONTHTH", kForOutput, 1821},
                                                     {"FF10", kForOutput, 1821},
                                                     {"TSTH", kForOutput, 1821},
                                                     {"FXDD FXMM", LDI_DATE, 0},
                                                     {"- -", 6, 0},
                                                     {"HH:MI HH12", LDI_TIME, 1810},
                                                     {"YY YYYY", LDI_DATE, 1812},
                                                     {"DDD J", LDI_DATE, 1811},
                                                     {"HH HH24", LDI_TIME, 1813},
                                                     {"AM P.M.", LDI_TIME, 1814},
                                                     {"AD B.C.", LDI_DATE, 1815},
                                                     {"RM MM", LDI_DATE, 1816},
                                                     {"DY D", LDI_DATE, 1817},
                                                     {"AM HH24", LDI_TIME, 1818},
                                                     {"NYYYY BC", LDI_DATE, 1819},
                                                     {"TZR TZH", LDI_TIME_TZ, 1857},
                                                     {"TZM TZD", LDI_TIMESTAMP_TZ, 1857},
                                                     {"CC", LDI_DATE, 1820},
                                                     {"HH24", LDI_DATE, 1821},
                                                     {"TZH", LDI_TIMESTAMP_LTZ, 1821},
                                                     {"YYYY", LDI_TIME_TZ, 1821},
                                                     {"YYYY", 6, 1866}};
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    for (const auto& [text, type, status] : cases)
      EXPECT_EQ(compile(texts, text, type), status) << text;
  });
}

TEST(Model, KeepsItsLimits) {
  const Locale ascii;
  EXPECT_EQ(compile(ascii, std::string(193, ' '), kForOutput), 0U);
  EXPECT_EQ(compile(ascii, '"' + std::string(194, 'x'), kForOutput), 1800U);
  // The same text of 256 characters gives 1877 for output and 1821 for input, so callers of the
  // two compilers must expect different statuses.
  EXPECT_EQ(compile(ascii, std::string(256, 'J'), kForOutput), 1877U);
  EXPECT_EQ(compile(ascii, std::string(256, 'J'), LDI_DATE), 1821U);
  // The length is given because a string_view made from the literal alone would end at the zero
  // and be empty.
  EXPECT_EQ(compile(ascii, {"\0DD", 3}, LDI_DATE), 1821U);
  // Nine bytes are exactly enough: two for DD, three for the dash, two for MM and two for the end.
  // With eight the status is 1801.
  EXPECT_EQ(compile(ascii, "DD-MM", kForOutput, 9), 0U);
  EXPECT_EQ(compile(ascii, "DD-MM", kForOutput, 8), 1801U);
  EXPECT_EQ(compile(Locale(".AL16UTF16"), std::string(254, 'J'), kForOutput), 1877U);
  // A character outside ASCII is accepted inside quotes. The ideographic comma is not taken as
  // punctuation when it stands alone, so it gives 1821.
  for (const char* set : {".AL32UTF8", ".IBM930", ".SHIFT-JIS", ".AL16UTF16"}) {
    EXPECT_EQ(compile(Locale(set), "YYYY\"年\"", kForOutput), 0U) << set;
    EXPECT_EQ(compile(Locale(set), "YYYY、", kForOutput), 1821U) << set;
  }
}

TEST(Model, ExpandsTheCallersOwnTerritoryFormats) {
  const DateTimeTexts bytes("GERMAN_GERMANY.AL32UTF8");
  // The expectation comes from the territory's own short date format, read from the handle, so the
  // test does not spell that format out.
  const Model expected = bytes.for_printing("fm" + bytes.item(LX_ITEM_SHORT_DATE_FORMAT));
  Model tokens = DateTimeTexts("GERMAN_GERMANY.AL16UTF16").for_printing("fmDS");
  // fmDS turns padding off for the expansion alone; at the end it is on again. That last byte is
  // therefore left out of the comparison with `expected`, whose fm stays in force.
  EXPECT_EQ(tokens.back(), LDI_MODIFIER_PADDED);
  EXPECT_TRUE(std::equal(tokens.begin(), tokens.end() - 1, expected.begin(), expected.end() - 1));

  // Sized to the known result, so the unit form must manage without spare room.
  Model from_units(tokens.size());
  ub4 length = 0;
  EXPECT_EQ(LdiParseForInputU(bytes.handle(), units_of(u"fmDS"), 4, from_units.data(),
                              from_units.size(), &length),
            0U);
  EXPECT_EQ(from_units, tokens);
  EXPECT_EQ(LdiParseForOutputU(nullptr, units_of(u"J"), 1, tokens.data(), 4, &length), 1890U);
  // 86 units look short, but each takes three bytes in UTF-8, 258 in total. `tokens` is merely a
  // buffer by now, its contents having been compared above.
  EXPECT_EQ(LdiParseForOutputU(bytes.handle(), units_of(std::u16string(86, u'年')), 86,
                               tokens.data(), 4, &length),
            1891U);
}

TEST(Model, UnparsesToANormalForm) {
  // Spellings with the same meaning come back as one: HH12 as HH, and PM as AM, since the marks
  // only say where the half of the day goes. Neighbouring literals are joined, and quotes appear
  // where the text needs them, so a plain blank loses its own.
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {"HH12:MI PM", "HH:MI AM"},
      {"DDTHSP Sy,yyy B.c.", "DDspth Sy,Yyy A.D."},
      {"FMDD\"of\", MONTHfm tzr", "fmDD\"of, \"MONTH fmtzr"},
      {"DD\" \"MM\"\"", "DD MM\"\""}};
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    for (const auto& [model, text] : cases) EXPECT_EQ(unparsed(texts, model), text);
    // "DD-MM" has five characters, but the call wants room for seven, one more than the text and
    // its zero. The limit scales with the width of a character.
    const size_t unit = texts.encode("x").size();
    EXPECT_EQ(unparsed(texts, "DD-MM", 7 * unit), "DD-MM");
    EXPECT_EQ(unparsed(texts, "DD-MM", 7 * unit - 1), "error 1801");
  });
  // This set changes between single and double bytes by shift codes, so the quoted part has to
  // come back correctly shifted.
  const DateTimeTexts shifted(".IBM930");
  EXPECT_EQ(unparsed(shifted, "YYYY\"年a月\"MM"), "YYYY\"年a月\"MM");

  const DateTimeTexts utf8(".AL32UTF8");
  const Model model = utf8.for_printing("J\"日\"");
  // The unit form needs no spare place: four units of text and the zero make five, and four are
  // refused.
  lxuchar units[5];
  EXPECT_EQ(LdiUnparseU(utf8.handle(), model.data(), units, 4), 1891U);
  EXPECT_EQ(LdiUnparseU(utf8.handle(), model.data(), units, 5), 0U);
  EXPECT_EQ(wide_text(units, 5), std::u16string(u"J\"日\"\0", 5));
}

TEST(Model, PromisesASize) {
  // Each size is that of the longest text the model can give. DD-RM-YYYY allows four for the Roman
  // month VIII, so 2+1+4+1+4 = 12, and DDSPTH allows 14 for "twenty-seventh". FF without a digit
  // counts nine.
  const std::pair<const char*, sb4> cases[] = {
      {"DD-RM-YYYY", 12}, {"TZH\"at\"", 5},    {"YYYYSP", 42}, {"DDSPTH", 14}, {"SYEAR", 43},
      {"SSXFF FF3", 16},  {"TZR TZD TZH", 43}, {"E", 30},      {"FFSP", 100},  {"AM B.C.", 7}};
  DateTimeTexts bytes;
  DateTimeTexts utf16(".AL16UTF16");
  for (const auto& [text, expected] : cases) {
    const Model model = bytes.for_printing(text);
    sb4 sizes[3] = {};
    LdiMaxSize(bytes.handle(), bytes.glo(), model.data(), 0, nullptr, &sizes[0]);
    // The byte form counts bytes, so a UTF-16 handle reports twice the number. The unit form on
    // the same handle counts units and agrees with the single-byte handle.
    LdiMaxSize(utf16.handle(), utf16.glo(), model.data(), 0, nullptr, &sizes[1]);
    LdiMaxSizeU(utf16.handle(), model.data(), 0, nullptr, &sizes[2]);
    EXPECT_EQ(std::vector(sizes, sizes + 3), std::vector({expected, 2 * expected, expected}))
        << text;
  }
  DateTimeTexts russian("RUSSIAN.AL32UTF8");
  sb4 size = 0;
  // The model comes from another handle, but the names are those of the handle passed here. The
  // width counts characters: eleven, though the word takes 22 bytes in UTF-8.
  EXPECT_EQ(LdiMaxDispWidthU(russian.handle(), bytes.for_printing("DAY").data(), 0, nullptr, &size),
            0U);
  EXPECT_EQ(size, 11);  // воскресенье
  EXPECT_EQ(LdiMaxSize(bytes.handle(), bytes.glo(), bytes.for_printing("Day Month DY MON").data(),
                       0, nullptr, &size),
            0U);
  // "Wednesday" and "September" have nine letters each, the short names three, and three blanks
  // separate them: 9+1+9+1+3+1+3.
  EXPECT_EQ(size, 27);
  // Without a model the default for the type is looked up, and type 6 has none.
  EXPECT_EQ(LdiMaxSize(bytes.handle(), bytes.glo(), nullptr, 6, &bytes.defaults, &size), 1866U);
}

TEST(Model, NamesUnitsOfRounding) {
  const std::pair<const char*, ub4> cases[] = {
      {"yyyy", 10},      {"HH12", 25},        {"Mon", 31},     {"F", 151},    {"FF", 46},
      {"FFFFFFFF", 157}, {"FFFFFFFFF", 1898}, {"YYYYY", 1898}, {"FF3", 1899}, {"Y,YYY", 1899},
      {"SSSSS", 1899},   {"DL", 1899},        {"TZH", 1899},   {"9", 1899},   {"", 1899}};
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    for (const auto& [name, expected] : cases) {
      const ExactBuffer text(texts.encode(name));
      // Reset for each name, because the status and the unit are compared as one sum: a success
      // adds 0 to the unit, and a failure must leave the unit at 0.
      ub1 unit = 0;
      const ub4 status =
          LdiPrecisionCode(texts.handle(), texts.glo(), text.chars(), text.size(), &unit);
      EXPECT_EQ(status + unit, expected) << name;
    }
  });
}

TEST(Defaults, FollowAChangedSetting) {
  const LdiDate value = stored(LDI_TIMESTAMP_TZ, "2024-02-29 13:45:07");
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    const bool is_utf16 = texts.handle()->flags & LX_HANDLE_AL16UTF16;
    // The filler is shorter in UTF-16, where a character takes two bytes: 36 characters are 72
    // bytes there, against 91 bytes for the longer format elsewhere.
    const std::string filler(is_utf16 ? 30 : 85, '-');
    texts.set(LX_ITEM_TIMESTAMP_TZ_FORMAT, texts.encode("YYYY" + filler + "MI"));
    // A print with its own model does not consult the defaults, so the mark of a changed format is
    // still there afterwards.
    texts.print(value, "J");
    EXPECT_NE(texts.handle()->flags & LX_HANDLE_FORMATS_CHANGED, 0U);
    EXPECT_EQ(texts.print(value, ""), "2024" + filler + "45");
    // Using the defaults takes in the new format and clears the mark, except on a UTF-16 handle,
    // where it stays set.
    EXPECT_EQ((texts.handle()->flags & LX_HANDLE_FORMATS_CHANGED) != 0, is_utf16);

    // One bad format spoils the defaults as a whole: the time format is wrong, yet printing a
    // timestamp and reading a date fail too. The status is the one for repeated elements, which
    // only input refuses, so a default must be fit for reading even when it is used to print.
    texts.set(LX_ITEM_TIME_FORMAT, texts.encode("MI MI"));
    EXPECT_EQ(texts.print(value, ""), "error 1810");
    EXPECT_EQ(texts.parse("", "", LDI_DATE), "error 1810");
  });
}

TEST(Defaults, TellWhetherAModelNeedsTheReferenceOrTheSession) {
  // 1 means that the reference or the session has to supply something, such as the century for RR
  // or the month for "DD YYYY". A flag for what the caller already knows turns this into 0.
  const std::tuple<const char*, ub4, ub4, ub4> cases[] = {
      {"DD-MON-RR", LDI_DATE, 0, 1},
      {"DD-MON-RR", LDI_DATE, LDI_KNOWN_YEAR, 0},
      {"RRRR YYYY MM", LDI_DATE, 0, 1},
      {"YYYY RR DDD", LDI_TIMESTAMP_LTZ, 0, 0},
      {"DD YYYY", LDI_DATE, 0, 1},
      {"DD YYYY", LDI_DATE, LDI_KNOWN_MONTH, 0},
      {"J TZH TZD", LDI_TIMESTAMP_TZ, 0, 1},
      {"J TZH", LDI_TIMESTAMP_TZ, LDI_KNOWN_ZONE, 0},
      {"TZR", LDI_TIME_TZ, 0, 0},
      {"Q", LDI_TIME, 0, 1821},
      {"MI", 6, 0, 1866}};
  DateTimeTexts texts;
  for (const auto& [model, type, known, expected] : cases) {
    // Set to 0 so that the sum below is the bare status when the call fails.
    ub4 depends = 0;
    const ub4 status =
        LdiDefaultCheck(texts.handle(), texts.glo(), texts.for_printing(model).data(), type, known,
                        nullptr, &depends);
    EXPECT_EQ(status + depends, expected) << model;
  }
}

TEST(Pieces, MatchTheLongestName) {
  // The number is a row of the name table. The text may go on after the name, and case does not
  // matter: "MONDAY" begins with MON but not with MONTH, while "months" holds the whole of MONTH
  // and takes the longer name. Without a match the result is -1.
  const std::pair<const char*, sb4> cases[] = {{"MONDAY", 40}, {"months", 41}, {"HH2", 28},
                                               {"Y,YY", 63},   {"sy,yyy", 52}, {"K", -1},
                                               {"9", -1},      {"", -1}};
  for (const bool is_ascii : {true, false}) {
    const Locale locale(is_ascii ? ".AL32UTF8" : ".IBM037");
    for (const auto& [word, row] : cases) {
      const ExactBuffer text(locale.encode(word));
      // The index is optional, and the row must be the same with and without it. The plus turns
      // the array into a pointer, so that both entries of the list have one type.
      for (const sb4* index : {+Ldifdi, static_cast<const sb4*>(nullptr)}) {
        EXPECT_EQ(LdiMatchString(locale.handle(), locale.glo(), text.chars(), text.size(), index,
                                 is_ascii ? Ldifda : Ldifde, is_ascii),
                  row)
            << word;
      }
    }
  }
}

// "code=value" for each element, then the error or what is left of the text.
std::string items_of(const DateTimeTexts& texts, std::string_view text, std::string_view model) {
  // The model is compiled for output, so the checks made for input do not apply and each element
  // is tried on the text itself.
  const Model tokens = texts.for_printing(model);
  const ExactBuffer input(texts.encode(text));
  const char* end = input.chars() + input.size();
  lxmcur cursor;
  lxmcpen(input.data(), input.size(), &cursor, texts.handle(), texts.glo());
  std::string items;
  // The state is carried from one token to the next and has to outlive the loop. Each call gets
  // the same variable.
  ub4 state = LDI_PARSE_LENIENT;
  // The loop has no step of its own: the call moves both `token` and the cursor forward.
  for (const LdiFmt* token = tokens.data(); *token != LDI_ELEMENT_END;) {
    sb4 value = 0;
    ub4 code = 0;
    const ub4 status =
        LdiGetFormatItem(texts.handle(), texts.glo(), &cursor, end, &token, &state, &value, &code);
    if (status != 0) return items + error_text(status);
    // Code 0 marks a step without a value, such as a literal, which leaves nothing to list.
    if (code != 0) items += std::to_string(code) + "=" + std::to_string(value) + " ";
  }
  // The model may end before the text does. What remains is handed back and is no error here, such
  // as the "." of "SEP.".
  return items + texts.decode({reinterpret_cast<const char*>(cursor.position), end});
}

TEST(Pieces, ReadATextTokenByToken) {
  // A dash goes to the model's own dash first, so "1-2024" has the year 2024. Where the model has
  // a blank instead, the dash is a sign and the year is -2024. A month name is accepted for MM,
  // and the code then tells which kind was read. In "011" DD takes two digits, and the single one
  // left is refused for MM with 1862.
  const char* const cases[][3] = {{"1-2024", "D-SYYYY", "21=1 12=2024 "},
                                  {"1 -2024", "D SYYYY", "21=1 12=-2024 "},
                                  {"1  -2024", "D fm SYYYY", "21=1 12=-2024 "},
                                  {"September", "MON", "30=9 "},
                                  {"SEP.", "MONTH", "31=9 ."},
                                  {"mar", "MM", "31=3 "},
                                  {"sat p.m.", "DY A.M.", "33=7 35=1 "},
                                  {"5 +01", "SS.FF", "27=5 46=0  +01"},
                                  {"5. +01", "SS.FF TZH", "27=5 46=0 47=1 "},
                                  {"5.25", "SS.FF1TZH", "27=5 error 1880"},
                                  {"5.25 UTC", "SSXFF TZR", "27=5 51=0 46=25 50=0 UTC"},
                                  {"824", "FXYYYY", "error 1862"},
                                  {"824", "FXFMYYYY", "10=824 "},
                                  {"011", "DD-MM", "22=1 error 1862"},
                                  {"1 %", "DD MM", "22=1 error 1861"},
                                  {"1o", "DD\"of\"", "22=1 error 1861"},
                                  {"XX", "RM", "error 1843"},
                                  {"?", "YY", "error 1841"},
                                  {"?", "MI", "error 1858"},
                                  {"60", "MI", "error 1851"},
                                  {"H", "E", "error 1822"}};
  for (const char* set : {".US7ASCII", ".IBM930", ".AL16UTF16"}) {
    const DateTimeTexts texts(set);
    for (const auto& [text, model, items] : cases)
      EXPECT_EQ(items_of(texts, text, model), items) << set;
  }
  // The letter is returned as its code in the handle's set: Z is 90 in ASCII and 233 in EBCDIC.
  EXPECT_EQ(items_of(DateTimeTexts(), "Z", "TZH"), "47=90 ");
  EXPECT_EQ(items_of(DateTimeTexts(".IBM037"), "Z", "TZH"), "47=233 ");
}

TEST(Pieces, RewriteOneYearOnce) {
  const DateTimeTexts texts;
  const ExactBuffer copy(LDI_MODEL_SIZE);
  // Shared by the calls below, which therefore depend on their order. The two refused ones leave
  // it as it was, and the first success uses it up.
  ub4 state = 0;
  const auto rewrite = [&](const std::string& model) {
    return Ldistdyfr(texts.for_printing(model).data(), copy.data(), &state, LDI_ELEMENT_YY,
                     LDI_ELEMENT_YYYY);
  };
  EXPECT_EQ(rewrite("RR"), 1891U);
  EXPECT_EQ(rewrite("YY" + std::string(130, 'J')), 1891U);
  // Only the first YY is replaced, and the second stays as it is. The copy has 14 bytes, the same
  // count as the model it is compared with.
  EXPECT_EQ(rewrite("DD-YY-YY"), 0U);
  EXPECT_EQ(Model(copy.data(), copy.data() + 14), texts.for_printing("DD-YYYY-YY"));
  // The model does have a YY, but the state already records a rewrite, so this one is refused.
  EXPECT_EQ(rewrite("YY"), 1891U);
}

}  // namespace
}  // namespace tessel::test
