// Padding, trimming, time formatting and diagnostics.
#include <gmock/gmock.h>
#include <tesselcore/locale_diagnostics.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/temporary_folder.h"

// The C library forgets to free the folders that LOCPATH names.
extern "C" const char* __lsan_default_suppressions() { return "leak:argz_add_sep"; }

namespace tessel::test {
namespace {

using namespace std::string_literals;
using testing::HasSubstr;

// Adds two zero bytes, because a text passed without a length ends at a zero unit: one byte in the
// byte sets, but two in UTF-16.
std::string terminated(const Locale& locale, std::string_view utf8) {
  return locale.encode(utf8) + "\0\0"s;
}

TEST(Padding, FillsAWidthInColumns) {
  // Widths are columns, not bytes or characters. 日 takes two, so 日本 in a width of 9 leaves 5,
  // which 語- fills as 2 + 1 + 2. A width of 7 leaves 3: one 語 and a blank for the odd column. When
  // a cut text leaves one column, as 日本 does in 3, UTF-8 gets a blank, but UTF-16 leaves it open
  // and reports that in the status.
  const struct {
    const char* set;
    const char* text;
    size_t width;
    const char* pad;
    ub4 side;
    const char* padded;
    // A text that had to be cut counts as having no padding, even where a blank fills its last
    // column. The shift byte of IBM930 is counted, so the padding after 日 starts at 3.
    int padding_at;  // in bytes; -1: none
    ub4 status = LX_STATUS_OK;
  } cases[] = {
      {".US7ASCII", "abc", 6, "", LX_PAD_ON_RIGHT, "abc   ", 3},
      {".IBM037", "abc", 6, "", LX_PAD_ON_LEFT, "   abc", 0},
      {".US7ASCII", "abc", 8, "xy", LX_PAD_ON_LEFT, "xyxyxabc", 0},
      {".US7ASCII", "abc", 2, "", LX_PAD_ON_RIGHT, "ab", -1},
      {".AL32UTF8", "日本", 9, "語-", LX_PAD_ON_RIGHT, "日本語-語", 6},
      {".AL32UTF8", "日本", 7, "語", LX_PAD_ON_LEFT, "語 日本", 0},
      {".AL32UTF8", "日本", 3, "", LX_PAD_ON_RIGHT, "日 ", -1},
      {".IBM930", "日", 6, "本", LX_PAD_ON_RIGHT, "日本本", 3},
      {".AL16UTF16", "日", 4, "", LX_PAD_ON_RIGHT, "日  ", 2},
      {".AL16UTF16", "日本", 3, "", LX_PAD_ON_RIGHT, "日", -1, LX_STATUS_PADDING_INCOMPLETE},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.set + " "s + c.padded);
    const Locale locale(c.set);
    const ExactBuffer text(locale.encode(c.text));
    const ExactBuffer out(locale.encode(c.padded).size());
    const ub1* padding =
        lxdprl(text.data(), text.size(), out.data(), c.width, terminated(locale, c.pad).data(),
               c.side, locale.handle(), locale.glo());
    EXPECT_EQ(locale.results().lxlocbwr, out.size());
    EXPECT_EQ(locale.status(), c.status);
    EXPECT_EQ(locale.decode(out.text()), c.padded);
    EXPECT_EQ(padding == nullptr ? -1 : padding - out.data(), c.padding_at);
  }
}

TEST(Padding, APadWithoutWidthEnds) {
  const Locale locale(".AL16UTF16");
  for (const char* pad : {"\u0301", "\u200B", "\U0010FFFF"}) {
    // After the 2 bytes of the letter, three columns are open. A pad that advances no column could
    // be repeated forever, so the output is held to 4 bytes, one surrogate pair, for each open
    // column.
    const ExactBuffer out(2 + 3 * 4);
    lxdprl("\0a", 2, out.data(), 4, terminated(locale, pad).data(), LX_PAD_ON_RIGHT,
           locale.handle(), locale.glo());
    EXPECT_LE(locale.results().lxlocbwr, out.size());
  }
}

// It keeps the flags and the texts of the set that it had before.
TEST(HandleInUtf16, ServesTextsWhateverItsEarlierSet) {
  for (const char* set : {".AL32UTF8", ".US7ASCII", ".IBM930", ".AL16UTF16"}) {
    SCOPED_TRACE(set);
    const Locale locale(set);
    ASSERT_TRUE(lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, locale.glo()));
    // The units are low byte first here, unlike those of AL16UTF16 in the other tests. Three
    // characters padded to a width of 5 make the 10 bytes of out, with blanks because the pad is
    // null.
    const ExactBuffer text("a\0b\0 \0"s);
    const ExactBuffer out(10);
    lxdprl(text.data(), text.size(), out.data(), 5, nullptr, LX_PAD_ON_RIGHT, locale.handle(),
           locale.glo());
    EXPECT_EQ(out.text(), "a\0b\0 \0 \0 \0"s);
    // Trimming from the end gives the start of the last character that stays, here the b at byte
    // 2, and not the end of the text.
    EXPECT_EQ(lxdchn(text.data(), text.size(), nullptr, LX_TRIM_FROM_END, nullptr, locale.handle(),
                     locale.glo()),
              text.data() + 2);
    EXPECT_FALSE(lxcdone(text.data(), locale.handle(), 1, locale.glo()));
    EXPECT_TRUE(lxcdone(text.data(), locale.handle(), 2, locale.glo()));

    lxmcur cursor;
    lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), 1);
    lxlinfo(&cursor, out.size(), LX_ITEM_NUMERIC_CHARACTERS, locale.glo());
    EXPECT_EQ(locale.status(), LX_STATUS_NOT_FOR_UTF16);
    EXPECT_FALSE(
        lxhlmod(locale.handle(), text.data(), 4, LX_ITEM_CURRENCY, false, false, locale.glo()));
  }
}

TEST(Padding, IsIgnoredByTheComparison) {
  const struct {
    ub2 set;
    std::string a, b;
    // The result is the place of the first difference, counted in bytes from 1 and negative when a
    // sorts first. The shorter text counts as filled with the blank of its set: AB against AB C
    // differs at 4, and a tab is below the blank at 3. In set 2000 the second unit differs in its
    // first byte, which is byte 3.
    sb8 result;
  } cases[] = {{1, "AB", "AB  ", 0},
               {1, "AB", "AB C", -4},
               {1, "AB\t", "AB", -3},
               {1, "AC", "AB", 2},
               {1, "", "", 0},
               {5, "A\x40", "A", 0},
               {2000, "\0A\0 "s, "\0A"s, 0},
               {2000, "\0A\1 "s, "\0A"s, 3},
               {2002, "A\0"s, "A\0 \0"s, 0}};
  const Locale area;
  for (const auto& c : cases) {
    const ExactBuffer a(c.a), b(c.b);
    EXPECT_EQ(lxdnscmp(a.data(), a.size(), b.data(), b.size(), area.charset(c.set)), c.result)
        << c.a;
    EXPECT_EQ(lxdnscmp(b.data(), b.size(), a.data(), a.size(), area.charset(c.set)), -c.result)
        << c.a;
  }
}

TEST(Trimming, FindsTheFirstOrLastCharacterOutsideASet) {
  const struct {
    const char* set;
    const char* text;
    const char* members;
    ub4 flags;
    // A byte offset, or -1 if every character is in the set. Null members trim white space, tabs
    // and the wide blank U+3000 included. In IBM930, 1日本1 is one byte, a shift byte, then 日 at 2
    // and 本 at 4; the search stops at 本 inside the shifted part, so shifted is 1.
    int position;
    ub4 shifted = 0;
  } cases[] = {{".US7ASCII", " \tab  ", nullptr, 0, 2},
               {".US7ASCII", "  ab  ", nullptr, LX_TRIM_FROM_END, 3},
               {".US7ASCII", "abba", "ab", 0, -1},
               {".AL32UTF8", "Éé-é", "é", 0, 0},
               {".AL32UTF8", "Éé-é", "é", LX_TRIM_IGNORE_CASE, 4},
               {".AL16UTF16", "ab\u3000", nullptr, LX_TRIM_FROM_END, 2},
               {".IBM930", "1日本1", "日1", 0, 4, 1},
               {".ISO-2022-JP", "B日B", "B", 0, 1},
               {".ISO-2022-JP", "B日B", "B", LX_TRIM_FROM_END, 8}};
  for (const auto& c : cases) {
    const Locale locale(c.set);
    const ExactBuffer text(locale.encode(c.text));
    const std::string members = terminated(locale, c.members == nullptr ? "" : c.members);
    lxmcur stop = {};
    const ub1* found =
        lxdchn(text.data(), text.size(), c.members == nullptr ? nullptr : members.data(), c.flags,
               &stop, locale.handle(), locale.glo());
    EXPECT_EQ(found == nullptr ? -1 : found - text.data(), c.position) << c.text;
    EXPECT_EQ(stop.position, found != nullptr ? found : text.data() + text.size()) << c.text;
    EXPECT_EQ(stop.shifted, c.shifted) << c.text;
  }
}

std::string formatted(const Locale& locale, const char* pattern, const tm& time,
                      size_t size = 200) {
  const ExactBuffer out(size);
  return out.text(lxhsftime(out.data(), size, terminated(locale, pattern).data(), &time,
                            locale.handle(), locale.glo()));
}

TEST(TimeFormat, NumbersAreThoseOfTheCLibrary) {
  const Locale locale;
  // Steps of a day, an hour, a minute and a second from 31 December 2023 into February 2025 change
  // every field of the time and pass two turns of the year, where the week numbers start again.
  for (time_t moment = 1703980800; moment < 1740000000; moment += 86400 + 3661) {
    tm time;
    gmtime_r(&moment, &time);
    char expected[200];
    // Three conversions are spelled differently for the C library: %D is its %e, the day filled
    // with a blank, and %x and %X are %m/%d/%y and %T.
    strftime(expected, sizeof expected, "%d %e %H %I %j %m %M %S %U %w %W %y %Y %% %m/%d/%y %T",
             &time);
    ASSERT_EQ(formatted(locale, "%d %D %H %I %j %m %M %S %U %w %W %y %Y %% %x %X", time), expected);
  }
}

TEST(TimeFormat, WordsMistakesAndRoom) {
  const tm time = {.tm_sec = 5,
                   .tm_min = 4,
                   .tm_hour = 12,
                   .tm_mday = 7,
                   .tm_mon = 2,
                   .tm_year = 124,
                   .tm_wday = 4};
  const struct {
    const char* locale;
    const char* pattern;
    const char* text;
    ub4 status = LX_STATUS_OK;
  } cases[] = {{"", "%c %p", "thu mar 07 12:04:05 2024 pm"},
               {"GERMAN.AL32UTF8", "%A, %d. %B", "donnerstag, 07. märz"},
               {".IBM037", "%a %Y%%", "thu 2024%"},
               {"JAPANESE.IBM930", "%Y年%A%d日", "2024年木曜日07日"},
               {".ISO-2022-JP", "ト%Yアイ%m", "ト2024アイ03"},  // their bytes begin with "%"
               {".HZ-GB-2312", "ト%Yアイ%m", "ト2024アイ03"},
               {".AL16UTF16", "%Y", "%Y"},
               {".AL32UTF8", "%q%é%", "???", LX_STATUS_INVALID_ARGUMENT}};
  for (const auto& c : cases) {
    const Locale locale(c.locale);
    const std::string expected = locale.encode(c.text);
    // The terminating zero takes one unit, so UTF-16 needs two bytes more than the text. With
    // exactly this room the call succeeds, and with any less it gives nothing.
    const size_t needed = expected.size() + (c.locale == ".AL16UTF16"s ? 2 : 1);
    EXPECT_EQ(formatted(locale, c.pattern, time, needed), expected) << c.text;
    EXPECT_EQ(locale.status(), c.status) << c.text;
    for (size_t size = 0; size < needed; ++size) {
      EXPECT_EQ(formatted(locale, c.pattern, time, size), "") << c.text;
      EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL) << c.text;
    }
  }
  // Fields out of range still give short text: the year 12000 keeps its last four digits, the hour
  // keeps its sign, and month 12, one past December, becomes a question mark.
  EXPECT_EQ(formatted(Locale(), "%Y %H %B", {.tm_hour = -3, .tm_mon = 12, .tm_year = 10100}),
            "2000 -03 ?");
}

TEST(Diagnostics, AnObjectOfTheWrongTypeIsDumped) {
  const Locale locale;
  lxhnd handle = *locale.handle();
  ub2 type = 0;
  EXPECT_EQ(lxhdvld(&type, nullptr, &handle, locale.glo()), LX_CHECK_OK);
  const lxhdcheckf refuse = [](const lxlobl*, size_t, const lxhnd*) { return 1; };
  EXPECT_EQ(lxhdvld(&type, refuse, &handle, locale.glo()), LX_CHECK_CALLBACK_FAILED);
  EXPECT_EQ(lxhddump(ExactBuffer(91).data(), 91, LX_OBJECT_LANGUAGE, &handle, locale.glo()),
            LX_CHECK_OUTPUT_TOO_SMALL);

  handle.charset_slot = handle.language_slot;
  EXPECT_EQ(lxhdvld(&type, nullptr, &handle, locale.glo()), LX_CHECK_NOT_A_CHARSET);
  // The first call fails but leaves the size it needs here, and the second runs with exactly that.
  // The size includes the terminating zero, which is the only zero in the dump.
  size_t size = 10;
  EXPECT_EQ(lxhdVldDump(ExactBuffer(size).chars(), &size, nullptr, &handle, locale.glo()),
            LX_CHECK_OUTPUT_TOO_SMALL);
  const ExactBuffer text(size);
  ASSERT_EQ(lxhdVldDump(text.chars(), &size, nullptr, &handle, locale.glo()), LX_CHECK_OK);
  EXPECT_THAT(
      text.text(),
      testing::StartsWith("\nInput buffer size=92, Header size=92, Object type=0\n\n00000000:  "));
  EXPECT_THAT(text.text(), HasSubstr("\n  lxhdohsea           : 0x5a\n"));
  EXPECT_EQ(text.text().find('\0'), size - 1);

  char short_dump[1000];
  ub2 room = sizeof short_dump;
  // The row holds 3 bytes: 35 blanks part its hex from its text, and the byte 1, which cannot be
  // printed, shows as a dot.
  lxhdDumpHeaderFields(short_dump, &room, 2, "ab\1", 3);
  EXPECT_THAT(short_dump, HasSubstr("00000000:  6162 01" + std::string(35, ' ') + "|ab.|\n"));
}

TEST(Diagnostics, BannerAndSystemErrors) {
  char banner[200] = "";
  const size_t length = lxpBanner(banner, sizeof banner, "tool", "1999");
  EXPECT_THAT(banner, testing::ContainsRegex("^tool.* 19\\..*1999"));
  // The length leaves out the terminating zero, so a buffer of just that many bytes is one too
  // small: the call returns 0 and leaves the first byte untouched.
  const ExactBuffer tight(length);
  EXPECT_EQ(lxpBanner(tight.chars(), length, "tool", "1999"), 0u);
  EXPECT_EQ(tight.data()[0], ExactBuffer::kUnwritten);

  const Locale locale("GERMAN.IBM037");
  lxhnd* handle = locale.handle();
  const ExactBuffer out(8);
  ASSERT_TRUE(slxgmsg(ENOENT, out.data(), out.size(), &handle, locale.glo()));
  EXPECT_EQ(out.text(), locale.encode("No such") + '\0');
  EXPECT_FALSE(slxgmsg(ENOENT, out.data(), 0, &handle, locale.glo()));
  EXPECT_FALSE(slxgmsg(9999, out.data(), out.size(), &handle, locale.glo()));
}

TEST(Diagnostics, SystemErrorsAreReadInTheSetOfTheirLocale) {
  const TemporaryFolder locales;
  // A German UTF-8 locale is built in the folder and named to the C library, so the system's
  // message has a two-byte ü that must reach the caller in IBM273. The variables have to be set
  // before the message is asked for, and are removed at the end because they would otherwise last
  // for the whole process.
  ASSERT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + locales.path("de")).c_str()), 0);
  setenv("LOCPATH", locales.path().c_str(), 1);
  setenv("LC_ALL", "de", 1);
  const Locale locale("GERMAN.IBM273");
  lxhnd* handle = locale.handle();
  const ExactBuffer out(100);
  EXPECT_TRUE(slxgmsg(EAGAIN, out.data(), out.size(), &handle, locale.glo()));
  EXPECT_THAT(locale.decode(out.chars()), HasSubstr("verfügbar"));
  unsetenv("LOCPATH");
  unsetenv("LC_ALL");
}

}  // namespace
}  // namespace tessel::test
