#include <tesselcore/formatter.h>
#include <tesselcore/system_memory.h>

#include <cstdio>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/numbers.h"
#include "support/private_data.h"
#include "support/running.h"

namespace tessel::test {
namespace {

class Formatter : public Running {
 protected:
  ~Formatter() override {
    lsfcln(formatter);
    lpmdelete(program, "lsf");
  }

  void use(const Locale& locale, ub4 options = LSF_RECORD_ERRORS) {
    lsfcln(formatter);
    formatter = lsfiniu(package, locale.handle(), nullptr, options);
  }

  // The text, or the failure as "!-11".
  template <typename... Arguments>
  std::string print_into(size_t size, const std::string& format, Arguments... arguments) {
    const ExactBuffer out(size);
    const std::string terminated = format + '\0';
    const sb8 result = lsfp(formatter, out.data(), size, terminated.c_str(), arguments..., LSFEND);
    return result < 0 ? "!" + std::to_string(result) : out.text(result);
  }
  template <typename... Arguments>
  std::string print(const std::string& format, Arguments... arguments) {
    return print_into(600, format, arguments...);
  }

  lpmfunctions* package = lpmloadpkg(program, "lsf");
  lsfctx* formatter = lsfxtsi(package, nullptr, 1, 1);
};

template <typename Value>
std::string c_library(const std::string& format, Value value) {
  char text[600];
  return {text, static_cast<size_t>(std::snprintf(text, sizeof text, format.c_str(), value))};
}

TEST_F(Formatter, IntegersAndTextsAgreeWithTheCLibrary) {
  for (const std::string field : {"", "7", "-7", "07", ".4", "9.4", "-9.4", "25", "254"}) {
    for (const sb8 value : {sb8{1}, sb8{-42}, sb8{1234567}, INT64_MAX, INT64_MIN}) {
      for (const auto& [flags, letter] : {std::pair{"", 'd'},
                                          {"+", 'i'},
                                          {" ", 'd'},
                                          {"+ ", 'd'},
                                          {"", 'u'},
                                          {"", 'o'},
                                          {"#", 'x'},
                                          {"#", 'X'}}) {
        const std::string format = "[%" + (flags + field) + "l" + letter + "]%%";
        EXPECT_EQ(print(format, LSFIVALUE, value), c_library(format, value)) << format;
      }
    }
    if (field == "07") continue;
    for (const char* text : {"", "ab", "abcdefghijkl"}) {
      EXPECT_EQ(print("%" + field + "s|", LSFTXTP, text), c_library("%" + field + "s|", text))
          << field;
    }
  }
}

// There the first byte of each katakana is that of '%'.
TEST_F(Formatter, LeavesWholeWhatEscapeSequencesSwitch) {
  for (const char* set : {"X-JIS-FULLWIDTH-KANA", "X-JIS-HALFWIDTH-KANA", "HZ-GB-2312",
                          "ISO-2022-KR", "ISO-2022-CN", "ISO-2022-JP"}) {
    SCOPED_TRACE(set);
    const Locale locale(std::string(".") + set);
    use(locale);
    const std::string text = locale.encode("ン字");
    const std::string format = locale.encode("タd%s, %d%%");
    const ub4 number = 7;
    const std::string whole = print(format, LSFTXTP, text.c_str(), LSFUB4, &number);
    EXPECT_EQ(locale.decode(whole), "タdン字, 7%");
    EXPECT_EQ(print("%.3s|", LSFTXTP, text.c_str()), "|");
    for (size_t size = 1; size < whole.size(); ++size) {
      const ExactBuffer out(size);
      std::fill_n(out.chars(), size, 'x');
      lsfp(formatter, out.data(), size, format.c_str(), LSFTXTP, text.c_str(), LSFUB4, &number,
           LSFEND);
      const std::string read = locale.decode(out.text());
      EXPECT_TRUE(std::string("タdン字, 7%").starts_with(read.substr(0, read.find('x')))) << size;
    }
  }
}

TEST_F(Formatter, TakesCharactersWholeOnceTheirSetCanBeLoaded) {
  const lxhnd language = *PrivateArea().build(".AL32UTF8");
  CountingLoader loader;
  PrivateArea area(loader.table());
  ASSERT_NE(area.build(".US7ASCII"), nullptr);
  loader.fail_after(0);
  lsfctx* context = lsfiniu(package, &language, area.glo(), 0);
  loader.fail_after(SIZE_MAX);
  const ExactBuffer out(8);
  EXPECT_EQ(lsfp(context, out.data(), 8, "%.4s|", LSFTXTP, "ああ", LSFEND), 7);
  EXPECT_EQ(out.text(7), "ああ|");
  lsfcln(context);
}

TEST_F(Formatter, KeepsTheStartOfACharacterThatATextsEndCuts) {
  for (const std::string set : {"AL32UTF8", "UTF8", "SHIFT-JIS", "EUC-JP", "GB18030", "IBM930"}) {
    SCOPED_TRACE(set);
    const Locale locale("." + set);
    use(locale);
    const bool shifts = set == "IBM930";
    const std::string text = shifts ? "\x0E\x45\x66\x45" : "caf\xE9";
    const std::string closed = text + (shifts ? "\x0F" : "");
    const std::string bar = locale.encode("|");
    const std::string format = locale.encode("%s|%.*s|%s") + '\0';
    const size_t precision = text.size();
    const std::string whole = closed + bar + closed + bar + closed;
    for (const size_t size : {whole.size() - 1, whole.size()}) {
      EXPECT_EQ(print_into(size, format, LSFTXTP, text.c_str(), LSFSIZET, &precision, LSFTXTP,
                           text.c_str(), LSFTXTP, text.c_str()),
                size < whole.size() ? "!-11" : whole);
    }
  }
}

TEST_F(Formatter, RealsAgreeWithTheCLibrary) {
  for (const char* format : {"%f", "%.0f", "%.2f", "%12.3f", "%-12.1f|", "%+012.3f", "% f", "%e",
                             "%.0e", "%.2E", "%014.3e"}) {
    for (const double value :
         {0.0, 1.0, -1.26, 0.0625001, 9.9999999, -999.996, 123456.789, 1e15, 0.000031}) {
      EXPECT_EQ(print(format, LSFFVALUE, value), c_library(format, value)) << format;
    }
  }
}

TEST_F(Formatter, NumbersKeepAllTheirDigits) {
  const struct {
    const char* format;
    const char* value;
    std::string text;
  } cases[] = {
      {"%.1f", "12345678901234567890123456789.25", "12345678901234567890123456789.3"},
      {"%.254f", "-1E125", "-1" + std::string(125, '0') + "." + std::string(254, '0')},
      {"%.130f", "1E-130", "0." + std::string(129, '0') + "1"},
      {"%.254e", "1.5E-120", "1.5" + std::string(253, '0') + "e-120"},
      {"%g", "1E20", "100000000000000000000"},
      {"%#g", "3", "3.0"},
      {"%s", "0.5", "0.500000"},
      {"%g", "0.00001", "0.000010"},
      {"%G", "0.0000001", "1.000000E-07"},
      {"%05f", "inf", "    ~"},
      {"%-4e|", "-inf", "-~  |"},
  };
  for (const auto& item : cases) {
    const std::string bytes = number(item.value);
    EXPECT_EQ(print(item.format, LSFVLMNUM, bytes.data(), bytes.size()), item.text) << item.value;
  }
  EXPECT_EQ(print("%f", LSFVLMNUM, "\xC1\xFF", size_t{2}), "!-12");
  EXPECT_EQ(take_errors(), "LSF-500/302*");
  const Locale german("GERMAN_GERMANY.IBM037");
  use(german);
  const float single = 2.5;
  EXPECT_EQ(german.decode(print(german.encode("%6.2f"), LSFFLTP, &single)), "  2,50");
  lxhnmod(german.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, german.glo());
  lsfsli(formatter, german.handle());
  EXPECT_EQ(german.decode(print(german.encode("%6.2f") + '\0', LSFFLTP, &single)), "  2,50");
}

TEST_F(Formatter, HasRulesOfItsOwn) {
  const sb1 minus_one = -1;
  const ub8 two = 2;
  const ub8 nine = 9;
  const ExactBuffer unterminated("abcdefghi");
  EXPECT_EQ(print("%-05d %255d %257d", LSFIVALUE, sb8{5}, LSFIVALUE, sb8{6}, LSFIVALUE, sb8{7}),
            "00005 6 7");
  EXPECT_EQ(print("%#o %.0d", LSFIVALUE, sb8{0}, LSFIVALUE, sb8{0}), "00 0");
  EXPECT_EQ(print("%d %d %x", LSFSB1, &minus_one, LSFEB1, &minus_one, LSFSB1, &minus_one),
            "-1 255 ffffffffffffffff");
  EXPECT_EQ(print("%(2)s%(1)s%s", LSFTXTP, "a", LSFTXTP, "b"), "baa");
  EXPECT_EQ(print("%*d|%(3)*.*s", LSFIVALUE, sb8{-4}, LSFIVALUE, sb8{7}, LSFUB8, &nine, LSFSB8,
                  &two, LSFTXTP, "xyz"),
            "7   |       xy");
  EXPECT_EQ(print("%5c%C%s", LSFIVALUE, sb8{321}, LSFTXT, "b", LSFTXT, "c"), "ABc");
  EXPECT_EQ(print("%.2m %S", LSFBUFLN, "\x0A\xFF", &two, LSFBUFLN, "\x0A\xFF", &two), "0a ff A FF");
  EXPECT_EQ(print("%p %s", LSFDVOID, 0x1000L, LSFFUNCP, 0xABL), "0x1000 0xab");
  EXPECT_EQ(print("%s %s %s", LSFTXTLN, unterminated.data(), &nine, LSFTXTLN, "a\0b", &nine,
                  LSFTXTDP, "xyz", &two),
            "abcdefghi a xy");
}

TEST_F(Formatter, ANegativeWidthPadsOnTheRightButNeverWithZeros) {
  EXPECT_EQ(print("[%0*s]", LSFIVALUE, sb8{-5}, LSFTXTP, "ab"), "[ab   ]");
  EXPECT_EQ(print("[%0*d]", LSFIVALUE, sb8{-5}, LSFIVALUE, sb8{42}), "[00042]");
  EXPECT_EQ(print("[%-05s]", LSFTXTP, "ab"), "[   ab]");
}

TEST_F(Formatter, ATextThatFillsItsColumnsNeedsNoTerminator) {
  for (const char* set : {".AL32UTF8", ".SHIFT-JIS", ".GB18030", ".IBM930", ".AL16UTF16"}) {
    const Locale locale(set);
    use(locale);
    for (const auto& [text, columns] : {std::pair<std::string, ub8>{"AB", 2}, {"A日本", 5}}) {
      const std::string whole = locale.encode(text);
      const ExactBuffer field(whole.substr(0, whole.find('\x0F')));  // up to the closing shift
      EXPECT_EQ(print(locale.encode("%s") + '\0', LSFTXTDP, field.data(), &columns), whole) << set;

      lsfdlist* list = lsfdl(formatter, LSFTXTDP, field.data(), &columns, LSFEND);
      const auto* copy = static_cast<const char*>(list->list->entries[0].value.pointer);
      EXPECT_EQ(std::string(copy, whole.size() + 1), whole + '\0') << set;
      lsfdrm(formatter, list);
    }
  }
}

TEST_F(Formatter, SaysWhatIsWrong) {
  const struct {
    const char* format;
    const char* result;
    const char* error;
  } cases[] = {
      {"%d", "!-10", "LSF-5*"},
      {"%q", "!-2", "LSF-10*"},
      {"%", "!-2", "LSF-10*"},
      {"%--s", "!-4", "LSF-9*"},
      {"%(0)s", "!-5", "LSF-11*"},
      {"%(x)s", "!-5", "LSF-17*"},
      {"%(1s", "!-7", "LSF-14*"},
      {"%(257)s", "!-6", "LSF-4*"},
      {"%.s", "!-8", "LSF-20*"},
      {"%99999999999s", "!-9", "LSF-18*"},
      {"%(2)s", "!-13", "LSF-500/301*"},
      {"%(3)s", "!-1", "LSF-5*"},
      {"%(99999999999)s", "!-5", "LSF-17*"},
      {"%.99999999999s", "!-8", "LSF-20*"},
  };
  const sb8 one = 1;
  for (const auto& item : cases) {
    EXPECT_EQ(print(item.format, LSFTXTP, "a", LSFTXTP, nullptr, LSFBIGBUFLN, "b", &one),
              item.result)
        << item.format;
    EXPECT_EQ(take_errors(), item.error) << item.format;
  }
  char text[8];
  EXPECT_EQ(lsfpd(formatter, text, sizeof text, "ab%d", nullptr), LSF_NO_LIST);
  EXPECT_STREQ(text, "ab");
  EXPECT_EQ(print("%d", 18), "!-17");
  EXPECT_EQ(take_errors(), "LSF-22* LSF-12*");

  record(7);
  use(Locale(), 0);
  EXPECT_EQ(print("%d"), "!-6");
  EXPECT_EQ(take_errors(), "T-7");
}

TEST_F(Formatter, WritesEveryCharacterSetAndStopsAtTheEndOfTheBuffer) {
  for (const char* name :
       {".AL32UTF8", ".SHIFT-JIS", ".GB18030", ".IBM930", ".UTFE", ".AL16UTF16"}) {
    SCOPED_TRACE(name);
    const Locale locale(std::string("JAPANESE_JAPAN") + name);
    use(locale, 0);
    const std::string word = locale.encode("日本A語") + std::string(2, '\0');
    const std::string format = locale.encode("表%4D %-9S|%.3S|%C%S");
    const std::string whole = locale.encode("表 -12 日本A語  |日|Q日本A語");
    const char letter = locale.encode("Q").back();
    for (size_t size = 0; size <= whole.size() + 2; ++size) {
      const std::string text =
          print_into(size, format, LSFIVALUE, sb8{-12}, LSFTXTP, word.data(), LSFTXTP, word.data(),
                     LSFTXT, &letter, LSFTXTP, word.data());
      EXPECT_EQ(text, size < whole.size() ? "!-11" : whole) << size;
    }
  }
}

TEST_F(Formatter, TerminatesWhereThereIsRoomAndMayReadItsOwnBuffer) {
  char text[12] = "xxxxxxx";
  EXPECT_EQ(lsfp(formatter, text, 3, "abcd", LSFEND), LSF_OUTPUT_FULL);
  EXPECT_STREQ(text, "abcxxxx");
  EXPECT_EQ(lsfp(formatter, text, 4, "abcd", LSFEND), 4);
  EXPECT_STREQ(text, "abcdxxx");
  EXPECT_EQ(lsf3olp(formatter, text, -1, "abc", LSFEND), 3);
  EXPECT_EQ(lsfp(formatter, text, sizeof text, "<%s>", LSFTXTP, text, LSFEND), 5);
  EXPECT_EQ(lsfp(formatter, text + 5, 7, "+%s", LSFTXTP, text, LSFEND), 6);
  EXPECT_STREQ(text, "<abc>+<abc>");
}

TEST_F(Formatter, TakesThirtyArgumentsAndNoMore) {
  // A 1 serves both as the type code LSFIVALUE and as its value.
  const auto print_ones = [&]<size_t... kIndex>(std::index_sequence<kIndex...>) {
    return print("%(30)d", sb8{kIndex * 0 + 1}...);
  };
  EXPECT_EQ(print_ones(std::make_index_sequence<2 * 30>()), "1");
  EXPECT_EQ(print_ones(std::make_index_sequence<2 * 31>()), "!-17");
  EXPECT_EQ(take_errors(), "LSF-8*");
}

TEST_F(Formatter, CountsUnitsInUtf16Mode) {
  use(Locale(), LSF_UTF16);
  lsfsli(formatter, Locale(".ISO-8859-1").handle());
  const std::u16string word = std::u16string(400, u'語') + u"\U0001F600";
  const std::u16string whole = u"€7 " + word;
  for (const sb8 size : {sb8{0}, sb8(whole.size() - 1), sb8(whole.size()), sb8{-1}}) {
    const ExactBuffer out(2 * (size < 0 ? whole.size() : size));
    const sb8 result = lsfp(formatter, out.data(), size, u"€%d %s", LSFIVALUE, sb8{7}, LSFTXTP,
                            word.c_str(), LSFEND);
    const bool fits = out.size() == 2 * whole.size();
    ASSERT_EQ(result, fits ? sb8(whole.size()) : sb8{LSF_OUTPUT_FULL});
    EXPECT_TRUE(!fits || std::u16string_view(out.as<char16_t>(), whole.size()) == whole);
  }
  EXPECT_EQ(lsfp(formatter, nullptr, 0, u"%s", LSFTXTP, u"", LSFEND), 0);

  void* block = nullptr;
  lxuchar* units = nullptr;
  size_t length = 0;
  ASSERT_EQ(lsfu8to16(formatter, "a€", &block, &units, &length), 0);
  EXPECT_EQ(std::u16string(reinterpret_cast<char16_t*>(units), length + 1),
            std::u16string(u"a€", 3));
  ssMemFree(block);
}

TEST_F(Formatter, ListsHoldThirtyArgumentsInTheOrderOfInsertion) {
  lsfcal(formatter);  // must not block this thread's own calls
  const sb8 large = -(sb8{1} << 40);
  lsfdlist* list = lsfdl(formatter, LSFTXTP, "a", LSFSB8, &large, LSFEND);
  EXPECT_EQ(lsfdval(formatter, list->list->entries, 2), large);
  for (const auto& [position, text] :
       {std::pair{1, "1"}, {-1, "z"}, {3, "3"}, {0, "0"}, {99, "y"}}) {
    EXPECT_EQ(lsfdi(formatter, list, position, LSFTXTP, text, LSFEND), list);
  }
  char text[32];
  lsfpd(formatter, text, sizeof text, "%s%s%s%s%(6)s%(7)s", list);
  EXPECT_STREQ(text, "01a3zy");

  const sb8 negative = -1;
  EXPECT_EQ(lsfdi(formatter, list, -2, LSFTXTP, "x", LSFEND), nullptr);
  EXPECT_EQ(lsfdi(formatter, list, 1, LSFEND), nullptr);
  EXPECT_EQ(lsfdi(formatter, list, 1, LSFBIGTXTLN, "x", &negative, LSFEND), nullptr);
  while (lsfdi(formatter, list, 1, LSFTXTP, "x", LSFEND) != nullptr) {
  }
  EXPECT_EQ(lsfdcnt(formatter, list), 30);
  EXPECT_EQ(lsfdrm(formatter, list), 0);
  EXPECT_EQ(lsfdrm(formatter, nullptr), LSF_NO_LIST);
  EXPECT_EQ(take_errors(), "LSF-16* LSF-8* LSF-15* LSF-3* LSF-19/4294967294*");
  lsfcrl(formatter);
}

TEST_F(Formatter, ListsGiveEveryIntegerItsOwnSizeAndSign) {
  const sb8 ones = -1;
  for (const auto& [types, value] : {std::pair<std::vector<ub4>, sb8>{{LSFUB1, LSFTXT}, 0xFF},
                                     {{LSFUB2}, 0xFFFF},
                                     {{LSFUB4, LSFUWORD}, 0xFFFFFFFF},
                                     {{LSFSB1, LSFSB2, LSFSB4, LSFSWORD, LSFSB8, LSFUB8}, -1},
                                     {{LSFEB1, LSFEB2, LSFEB4, LSFEWORD, LSFSIZET}, -1},
                                     {{LSFDVOID, LSFDBLP, LSFFLTP}, 0}}) {
    for (const ub4 type : types) {
      lsfdlist* list = lsfdl(formatter, type, &ones, LSFEND);
      EXPECT_EQ(lsfdval(formatter, list->list->entries, 1), value) << lsfotptext(type);
      lsfdrm(formatter, list);
    }
  }
}

TEST_F(Formatter, SingleConversionsWriteWhatTheirLettersDo) {
  const Locale locale;
  const auto write = [&](auto conversion, auto... arguments) {
    const ExactBuffer out(40);
    lxmcur cursor;
    lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), 1);
    size_t written = 0;
    EXPECT_EQ(conversion(formatter, &cursor, out.size(), arguments..., locale.glo(), &written), 0);
    return out.text(written);
  };
  const lsfdirective field{.flags = LSF_FLAG_LEFT, .width_plus_one = 13, .precision_plus_one = 3};
  const ExactBuffer bytes("\x0A\xFF");
  const ub8 count = bytes.size();
  EXPECT_EQ(write(lsfpcme, bytes.data(), bytes.size(), &field),
            print("%-12.2m", LSFBUFLN, bytes.data(), &count));
  const ExactBuffer value(number("-12.5"));
  EXPECT_EQ(write(lsfpcon, value.data(), value.size(), &field, 'e'),
            print("%-12.2e", LSFVLMNUM, value.data(), value.size()));
  auto* address = reinterpret_cast<void*>(0x1A);
  EXPECT_EQ(write(slsfpdvoidp, address, &field), print("%-12.2p", LSFDVOID, address));
  EXPECT_EQ(write(slsfpfuncp, reinterpret_cast<lpmfunction>(address), &field),
            print("%-12.2p", LSFFUNCP, address));
}

TEST_F(Formatter, SingleConversionsContinueAtACursor) {
  const Locale locale;
  const ExactBuffer out(12);
  lxmcur cursor;
  lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), 1);
  const lsfdirective octal{.flags = LSF_FLAG_ALTERNATE, .base = 8};
  size_t written = 0;
  EXPECT_EQ(lsfpcbg(formatter, &cursor, 12, 0, -8, 0, 1, &octal, locale.glo(), &written), 0);
  EXPECT_EQ(lsfpcpad(formatter, &cursor, 3, '.', 9, locale.glo(), &written), 0);
  EXPECT_EQ(lsfpcst(formatter, &cursor, 5, "abcdef", LX_UNBOUNDED, LX_UNBOUNDED, &octal,
                    locale.glo(), &written),
            LSF_OUTPUT_FULL);
  EXPECT_EQ(written, 5u);
  EXPECT_EQ(out.text(), "-010...abcde");
  EXPECT_EQ(take_errors(), "LSF-6*");
}

}  // namespace
}  // namespace tessel::test
