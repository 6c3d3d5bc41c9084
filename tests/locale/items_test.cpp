// Reading and changing the items of a handle.
#include <gtest/gtest.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/normalization.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_string.h>

#include "sample_sort.h"
#include "shipped_sets.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// The value travels with its length, so it may hold zero bytes, as UTF-16 text does. With reset
// set, callers below expect the item's default back even if the value itself is unusable.
bool change(const Locale& locale, ub4 item, std::string_view value, bool reset = false) {
  const ExactBuffer bytes(value);
  return lxhlmod(locale.handle(), bytes.data(), bytes.size(), item, 0, reset, locale.glo());
}

// The size covers text and terminator together. The result is the whole buffer and not just the
// text, so callers can compare the terminator too, and they use substr where the bytes after it
// don't matter.
std::string cut_item(const Locale& locale, ub4 item, size_t size) {
  const ExactBuffer out(size);
  lxhlinfo(locale.handle(), item, out.data(), size, locale.glo());
  return out.text();
}

// Here limit bounds the text alone, and the buffer is one byte larger. The offset is read a second
// time after lxmwclose, so bytes that closing the cursor may add, such as a switch back to the
// first shift state, belong to the result.
std::string cursor_item(const Locale& locale, ub4 item, size_t limit) {
  const ExactBuffer out(limit + 1);
  lxmcur cursor;
  lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), 1);
  lxlinfo(&cursor, limit, item, locale.glo());
  // The reported byte count must agree with how far the cursor moved. An unknown item is exempt,
  // since the tests below ask for such items on purpose.
  EXPECT_TRUE(locale.status() == LX_STATUS_UNKNOWN_ITEM ||
              locale.results().lxlocbwr == LXMCUR_OFFSET(&cursor));
  lxmwclose(&cursor);
  return out.text(LXMCUR_OFFSET(&cursor));
}

TEST(Items, TextsAreTheSameInEveryKindOfSet) {
  // Expected texts stand here in plain characters and are encoded into each set before comparing,
  // so one table serves ASCII, EBCDIC, two-byte and shifting sets alike.
  const std::pair<ub4, const char*> texts[] = {
      {6, "saturday"},
      {8, "mon"},
      {25, "december"},
      {27, "feb"},
      {39, "no"},
      {41, "pm"},
      {42, "ad"},
      {44, "."},
      {45, ","},
      {46, "3"},
      {51, "-"},
      {52, "+"},
      {53, "USD"},
      {54, "$"},
      {56, "%m/%d/%y"},
      {59, "HH.MI.SS AM"},
      {60, "AMERICAN"},
      {61, "US"},
      {62, "US7ASCII"},
      {63, "AMERICA"},
      {65, "."},
      {68, ","},
      {69, "$"},
      {71, ".,"},
      {73, ","},
      {76, "DD-MON-YY"},
      {80, "BINARY"},
      {81, "GREGORIAN"},
      {82, ""},
      {83, "LTR"},
      {84, ""},
      {110, " "},
      {111, "_"},
      {112, "%"},
      {122, "HH:MI:SS.FF AM"},
      {129, "DD-MON-YY HH.MI.SSXFF AM TZR"},
  };
  for (const char* set : {".US7ASCII", ".IBM037", ".AL32UTF8", ".IBM930", ".AL16UTF16", ".UTFE",
                          ".X-JIS-FULLWIDTH-KANA", ".HZ-GB-2312", ".ISO-2022-JP"}) {
    const Locale locale(set);
    for (const auto& [item, text] : texts) {
      EXPECT_EQ(locale.item(item), locale.encode(text)) << set << item;
      EXPECT_EQ(cursor_item(locale, item, 99), locale.encode(text)) << set << item;
    }
    EXPECT_EQ(locale.item(LX_ITEM_NCHAR_IMP_CONV), locale.encode("TRUE"));
    // These numbers name no text: the cursor must stay at its start and the status must tell the
    // caller why nothing came.
    for (const ub4 item : {85, 108, 109, 119, 133, 152, 1000}) {
      EXPECT_EQ(cursor_item(locale, item, 99), "");
      EXPECT_EQ(locale.status(), LX_STATUS_UNKNOWN_ITEM);
    }
  }
}

TEST(Items, AreCutAtWholeCharactersAndAlwaysTerminated) {
  const Locale german("GERMAN.AL32UTF8");
  // The third month is "märz", whose ä takes two bytes in UTF-8. Of 3 bytes one goes to the
  // terminator; "mä" would need the other 2 and one more, so only "m" is left.
  EXPECT_EQ(cut_item(german, LX_ITEM_MONTH + 2, 3).substr(0, 2), "m\0"s);
  // No terminator is counted here, yet "mä" still needs 3 bytes against a limit of 2.
  EXPECT_EQ(cursor_item(german, LX_ITEM_MONTH + 2, 2), "m");
  EXPECT_EQ(german.status(), LX_STATUS_OUTPUT_TOO_SMALL);

  const Locale japanese("JAPANESE.IBM930");
  EXPECT_EQ(japanese.decode(cursor_item(japanese, LX_ITEM_DAY, 99)), "日曜日");
  EXPECT_EQ(japanese.status(), LX_STATUS_OK);
  // In IBM930 double-byte text stands between a shift-out and a shift-in byte. Two characters take
  // 1 + 4 + 1 = 6 bytes and just fit, while all three would take 8.
  EXPECT_EQ(japanese.decode(cursor_item(japanese, LX_ITEM_DAY, 6)), "日曜");

  const Locale wide(".AL16UTF16");
  // The terminator is two bytes wide here, so 5 bytes leave 3 for text: one whole character, then
  // two zero bytes, with the last byte left over.
  EXPECT_EQ(cut_item(wide, LX_ITEM_DATE_FORMAT, 5).substr(0, 4), "\0D\0\0"s);
  // Beside the two-byte terminator a single byte remains, too little for any character, so the
  // text is empty.
  EXPECT_EQ(cut_item(wide, LX_ITEM_DAY, 3), "\0\0\0"s);
  // Once the handle is switched to this set by number, lxhlinfo gives no text at all: it only
  // terminates the output and reports the reason in the status.
  lxhnmod(wide.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, wide.glo());
  EXPECT_EQ(cut_item(wide, LX_ITEM_DAY, 8).substr(0, 2), "\0\0"s);
  EXPECT_EQ(wide.status(), LX_STATUS_NOT_FOR_UTF16);

  Locale insensitive;
  insensitive.set(LX_ITEM_SORT, "BINARY_CI");
  EXPECT_EQ(cut_item(insensitive, LX_ITEM_SORT, 10), "BINARY_CI\0"s);
  // BINARY_CI needs 9 bytes and a terminator. With 8 bytes for text, "BINARY_C" would fit but is
  // no sort name, so the suffix is dropped as a whole.
  EXPECT_EQ(cut_item(insensitive, LX_ITEM_SORT, 9).substr(0, 7), "BINARY\0"s);
}

TEST(Items, AreNotLostInSilenceWithoutMemory) {
  CountingLoader loader;
  PrivateArea area(loader.table());
  const lxhnd* handle = area.build("GERMAN.AL32UTF8");
  // From here on each allocation through this loader fails. The handle was built before, so the
  // calls below fail at what they still need to load or allocate, not at the handle.
  loader.fail_after(0);
  char bytes[20];
  lxmcur out;
  lxmopen(bytes, sizeof bytes, &out, handle, area.glo(), 1);
  lxlinfo(&out, sizeof bytes, LX_ITEM_LANGUAGE_NAME, area.glo());
  EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
  lxmcur in;
  lxmcpen("É", 2, &in, handle, area.glo());
  // A result of 0 could also mean that there was nothing to convert, so the status has to tell the
  // two apart.
  EXPECT_EQ(lxilibl(&out, sizeof bytes, &in, 2, area.glo()), 0U);
  EXPECT_EQ(area.status(), LX_STATUS_OUT_OF_MEMORY);

  // A handle that was built for another copy of the data names a language that this one lacks.
  const Locale french("FRENCH.AL32UTF8");
  const tm time = {};
  EXPECT_EQ(lxhsftime(bytes, sizeof bytes, "%d %b", &time, french.handle(), area.glo()), 0U);
  EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
  // Cleared by hand so that the load failure checked after lxhlfind must come from that call and
  // can't be left over from lxhsftime.
  area.glo()->lxgloloc.lxlocerr = LX_STATUS_OK;
  EXPECT_EQ(lxhlfind(french.handle(), "mai", 3, 14, 25, area.glo()), ub4{LX_ITEM_NONE});
  EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
  // Creating the table fails because this area can't load French, but the table must still be left
  // in a state that the matching call below can use.
  const ExactBuffer table(LX_DATE_LOOKUP_TABLE_SIZE);
  EXPECT_FALSE(
      lxlCreateDateItemLookupTable(table.data(), table.size(), french.handle(), area.glo()));
  // With the area that does have French, the match must succeed in spite of the failed table.
  // Items 14 to 25 are the full month names, so "mai", the fifth, is 14 + 4 = 18.
  lxmcpen("mai", 3, &in, french.handle(), french.glo());
  EXPECT_EQ(lxlMatchWithLookupTable(&in, 3, 14, 25, 0, table.data(), french.glo()), 18U);
}

TEST(Items, Numbers) {
  // The number 0xFFFFFFFF stands for an item that has no numeric answer; the loop then expects
  // status 9 instead of 0.
  const struct {
    const char* locale;
    ub4 item;
    ub4 number;
  } cases[] = {
      {"", 86, 2},
      {"", 88, 1},
      {"", 93, 9},
      {"", 96, 3},
      {"", 97, 0},
      {"", 100, 5},
      {"", 104, 1},
      {"", 153, 12},
      {"FRENCH_GERMANY", 97, 1},
      {"FRENCH_GERMANY", 113, 3},
      {"FRENCH_SPAIN", 114, 6},
      {".IBM037", 103, 31},
      {"", 115, 9},
      {".SHIFT-JIS", 115, 13},
      {".SHIFT-JIS", 116, 6},
      {".IBM930", 117, 18},
      {".EUC-JP", 115, 13},
      {".AL32UTF8", 115, 36},
      {"JAPANESE.AL32UTF8", 117, 12},
      {"", 131, 4},
      {"", 109, 0xFFFFFFFF},
      {"", 0, 0xFFFFFFFF},
  };
  for (const auto& c : cases) {
    const Locale locale(c.locale);
    EXPECT_EQ(lxhninfo(locale.handle(), c.item, locale.glo()), c.number) << c.locale << c.item;
    EXPECT_EQ(locale.status(), c.number == 0xFFFFFFFF ? 9u : 0u);
  }
}

TEST(Settings, ValuesAreCheckedInEveryKindOfSet) {
  // The rules behind the rows: a currency can't begin with a digit or be a bare minus. Numeric
  // characters are the first two of the value, the rest being ignored; they must differ, can't be
  // digits, signs or an E in either case, and only the second may be a blank. A list separator is
  // exactly one character and can't be the decimal character.
  const struct {
    ub4 item;
    const char* value;
    const char* result;  // null: refused
  } cases[] = {
      {LX_ITEM_CURRENCY, "kr", "kr"},
      {LX_ITEM_CURRENCY, "5c", nullptr},
      {LX_ITEM_CURRENCY, "-", nullptr},
      {LX_ITEM_DEBIT, "-DB", "-DB"},
      {LX_ITEM_NUMERIC_CHARACTERS, ",. and more", ",."},
      {LX_ITEM_NUMERIC_CHARACTERS, ",,", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, ",", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, ", ", ", "},
      {LX_ITEM_NUMERIC_CHARACTERS, " ,", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, "5,", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, ".-", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, "E,", nullptr},
      {LX_ITEM_NUMERIC_CHARACTERS, ".e", nullptr},
      {LX_ITEM_MONETARY_CHARACTERS, ",1", nullptr},
      {LX_ITEM_MONETARY_CHARACTERS, "<,", nullptr},
      {LX_ITEM_LIST_SEPARATOR, ";", ";"},
      {LX_ITEM_LIST_SEPARATOR, ";;", nullptr},
      {LX_ITEM_LIST_SEPARATOR, ".", nullptr},
      {LX_ITEM_TIME_FORMAT, "HH24", "HH24"},
  };
  for (const char* set :
       {".US7ASCII", ".IBM037", ".AL32UTF8", ".IBM930", ".AL16UTF16", ".ISO-2022-JP"}) {
    for (const auto& c : cases) {
      // Both functions get the value in the handle's own set and must agree on these items. They
      // differ for keywords, as the test of keywords further down shows.
      for (const auto modify : {lxhlmod, lxhlcmod}) {
        SCOPED_TRACE(set + " "s + c.value);
        const Locale locale(set);
        const std::string before = locale.item(c.item);
        const ExactBuffer value(locale.encode(c.value));
        EXPECT_EQ(modify(locale.handle(), value.data(), value.size(), c.item, 0, 0, locale.glo()),
                  c.result != nullptr);
        // A refused value must leave the earlier text untouched, so a caller can go on using the
        // handle after a failed change.
        EXPECT_EQ(locale.item(c.item), c.result != nullptr ? locale.encode(c.result) : before);
        // An empty value is refused on its own but accepted with reset, which brings back the text
        // the locale started with.
        EXPECT_FALSE(change(locale, c.item, ""));
        EXPECT_TRUE(change(locale, c.item, "", true));
        EXPECT_EQ(locale.item(c.item), before);
      }
    }
  }
  EXPECT_FALSE(change(Locale(".AL32UTF8"), LX_ITEM_NUMERIC_CHARACTERS, "é,"));
  EXPECT_FALSE(change(Locale(), LX_ITEM_CURRENCY, "-"));
  // The check follows the handle's current settings: German has a comma as decimal character, so
  // the comma is refused here, as the point was in the table above.
  EXPECT_FALSE(change(Locale("GERMAN"), LX_ITEM_LIST_SEPARATOR, ",")) << "the decimal character";
}

TEST(Settings, LongTextsAreCutAtAWholeCharacter) {
  // The counts agree with 60 bytes for a date format and 10 for the shorter texts, terminator
  // included. With 59 bytes for text, 年 at 3 bytes fits 19 times (57). In UTF-16 58 bytes remain,
  // so 😀 at 4 bytes fits 14 times (56). In IBM930 three 年 take 6 bytes and two shifts, 8 of 9.
  const struct {
    const char* set;
    ub4 item;
    const char* character;
    size_t kept;
  } cases[] = {
      {".US7ASCII", LX_ITEM_DATE_FORMAT, "x", 59}, {".AL32UTF8", LX_ITEM_DATE_FORMAT, "年", 19},
      {".AL32UTF8", LX_ITEM_CURRENCY, "€", 3},     {".AL16UTF16", LX_ITEM_DATE_FORMAT, "😀", 14},
      {".AL16UTF16", LX_ITEM_CURRENCY, "x", 4},    {".IBM930", LX_ITEM_DEBIT, "年", 3}};
  for (const auto& c : cases) {
    const auto repeated = [&](size_t count) {
      std::string text;
      while (count-- > 0) text += c.character;
      return text;
    };
    const Locale locale(c.set);
    // The longest text that fits must go in without a warning; together with the cut below this
    // pins the limit from both sides.
    EXPECT_TRUE(change(locale, c.item, locale.encode(repeated(c.kept))));
    EXPECT_EQ(locale.status(), LX_STATUS_OK) << c.set;
    // Cutting is not a refusal: the call still returns true and stores the shortened text, and
    // only the status shows the loss.
    ASSERT_TRUE(change(locale, c.item, locale.encode(repeated(70))));
    EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL) << c.set;
    EXPECT_EQ(locale.item(c.item), locale.encode(repeated(c.kept))) << c.set;
  }
}

TEST(Settings, ANewCharacterSetConvertsTheTextsAndKeepsTheirTerminators) {
  Locale locale("GERMAN.AL32UTF8");
  locale.set(LX_ITEM_DATE_FORMAT, std::string(59, 'x'));
  // Cleared first, so the flag can tell whether a change of set touched the formats. Naming the
  // set already in use must not raise it; a real conversion must.
  locale.handle()->flags &= ~LX_HANDLE_FORMATS_CHANGED;
  locale.set(LX_ITEM_CHARSET, "AL32UTF8");
  EXPECT_EQ(locale.handle()->flags & LX_HANDLE_FORMATS_CHANGED, 0u);
  locale.set(LX_ITEM_CHARSET, "AL16UTF16");
  EXPECT_NE(locale.handle()->flags & LX_HANDLE_FORMATS_CHANGED, 0u);
  EXPECT_EQ(locale.item(LX_ITEM_CURRENCY), "\x20\xAC");
  EXPECT_EQ(locale.item(LX_ITEM_NUMERIC_CHARACTERS), "\0,\0."s);
  // The 59 letters would take 118 bytes in UTF-16. Kept are 29 of them, 58 bytes, which with the
  // two-byte terminator fill the same 60 bytes.
  EXPECT_EQ(locale.handle()->date_format_length, 58);
  ASSERT_TRUE(lxhnmod(locale.handle(), 178, LX_ITEM_CHARSET, 0, locale.glo()));
  EXPECT_EQ(locale.item(LX_ITEM_CURRENCY), "\x80");
  EXPECT_FALSE(lxhnmod(locale.handle(), 7777, LX_ITEM_CHARSET, 0, locale.glo()));
  // An unknown number is refused, but with reset it leads to the default set of the German locale,
  // not to the set in use just before.
  EXPECT_TRUE(lxhnmod(locale.handle(), 7777, LX_ITEM_CHARSET, 1, locale.glo()));
  EXPECT_EQ(locale.item(LX_ITEM_CHARSET), "ISO-8859-15");
}

TEST(Items, AreCutBetweenCharactersAndSwitchedBackInEverySet) {
  for (const std::string& set : shipped_sets()) {
    Locale locale("JAPANESE." + set);
    // The text mixes single-byte letters with ideographs, among them one beyond U+FFFF that takes
    // four bytes in UTF-8 and a surrogate pair in UTF-16, so cuts fall inside many kinds of
    // characters.
    locale.set(LX_ITEM_TIMESTAMP_FORMAT, locale.encode("a𠄌漢字b𠄌"));
    for (const ub4 item : {LX_ITEM_TIMESTAMP_FORMAT, LX_ITEM_DAY, LX_ITEM_BLANK}) {
      const std::string bytes = locale.item(item);
      const std::string whole = locale.decode(bytes);
      // A proper cut decodes to a beginning of the whole text and ends in the first shift state.
      // The added "!" proves the latter: after a missing switch back it would be read as part of a
      // double-byte character.
      const auto is_start = [&](const std::string& cut) {
        const std::string text = locale.decode(cut);
        return whole.starts_with(text) && locale.decode(cut + locale.encode("!")) == text + "!";
      };
      const size_t terminator = locale.encode("!").size();
      // Every room tried is at least one byte short of the item, so lxhlinfo has to report a cut
      // each time.
      for (size_t room = 1; room < bytes.size(); ++room) {
        const ExactBuffer out(room + terminator);
        lxhlinfo(locale.handle(), item, out.data(), out.size(), locale.glo());
        // In two-byte sets a zero byte is an ordinary half of a character, so the end is searched
        // in whole units there and as a single zero byte elsewhere.
        const size_t length =
            terminator == 2 ? lxsulen(out.data()) : out.text(out.size()).find('\0');
        EXPECT_TRUE(is_start(out.text(length))) << set << ' ' << item << ' ' << room;
        EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL) << set << ' ' << item << ' ' << room;

        lxmcur cursor;
        lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), true);
        lxlinfo(&cursor, room, item, locale.glo());
        // Status and count are read before lxmwclose, so that they are those of lxlinfo alone.
        const bool was_cut = locale.status() == LX_STATUS_OUTPUT_TOO_SMALL;
        EXPECT_EQ(locale.results().lxlocbwr, LXMCUR_OFFSET(&cursor)) << set << ' ' << item;
        lxmwclose(&cursor);
        const std::string written = out.text(LXMCUR_OFFSET(&cursor));
        EXPECT_TRUE(is_start(written)) << set << ' ' << item << ' ' << room;
        // The item may still come out whole when closing the cursor supplies its last bytes.
        // Otherwise a shortened text must have been reported.
        EXPECT_TRUE(was_cut || written == bytes) << set << ' ' << item << ' ' << room;
      }
    }
  }
}

TEST(Settings, LocksKeepValuesThroughANewLanguageTerritoryOrCalendar) {
  for (const bool locked : {false, true}) {
    Locale locale(".AL32UTF8");
    EXPECT_EQ(lxhlck(locale.handle(), LX_ITEM_ALL, locked), locked);
    // The currency gets the opposite lock of everything else, so each pass shows both a kept and a
    // replaced value: "$" stays when only the currency is locked, and "€" arrives when it alone is
    // free.
    lxhlck(locale.handle(), LX_ITEM_CURRENCY, !locked);
    for (const ub4 item : {LX_ITEM_LANGUAGE, LX_ITEM_TERRITORY}) {
      // The same full locale name is passed twice, and each call takes only its own part. The set
      // in the name is ignored, which is why AL32UTF8 stays.
      ASSERT_TRUE(lxhlmod(locale.handle(), "FRENCH_GERMANY.UTF8", 19, item, 1, 0, locale.glo()));
    }
    EXPECT_EQ(locale.item(LX_ITEM_CHARSET), "AL32UTF8");
    // The word for yes follows the language even when all items are locked, unlike the day names.
    EXPECT_EQ(locale.item(LX_ITEM_YES), "oui");
    EXPECT_EQ(locale.item(LX_ITEM_DAY), locked ? "sunday" : "dimanche");
    EXPECT_EQ(locale.item(LX_ITEM_ISO_CURRENCY_SYMBOL), locked ? "USD" : "EUR");
    EXPECT_EQ(locale.item(LX_ITEM_DECIMAL), locked ? "." : ",");
    EXPECT_EQ(locale.item(LX_ITEM_CURRENCY), locked ? "€" : "$");

    const std::string format = locale.item(LX_ITEM_DATE_FORMAT);
    locale.set(LX_ITEM_CALENDAR, "ethiopian");
    EXPECT_EQ(lxhninfo(locale.handle(), LX_ITEM_MONTHS_IN_YEAR, locale.glo()), 13u);
    // The calendar itself changes in both passes, giving 13 months; the lock only decides whether
    // it may bring its own date format.
    EXPECT_EQ(locale.item(LX_ITEM_DATE_FORMAT) == format, locked);
    EXPECT_FALSE(change(locale, LX_ITEM_CALENDAR, "Mayan"));
    EXPECT_TRUE(change(locale, LX_ITEM_CALENDAR, "Mayan", true));
    EXPECT_EQ(locale.item(LX_ITEM_DATE_FORMAT), format);
  }
}

TEST(Settings, KeywordsByTextAndByNumber) {
  // The options start at 12 (0xC), and each row shows the bits its keyword changes: "CHAR" adds 2
  // for 0xE, "Linguistic" adds 0x21 for 0x2D, while "false" clears a bit and leaves 8 or 4.
  const struct {
    ub4 item;
    const char* keyword;
    ub2 number;
    ub4 options;
    ub4 refusal;
  } cases[] = {{LX_ITEM_COMPARISON, "Linguistic", 32, 0x2D, 29},
               {LX_ITEM_COMPARISON, "ansi", 1, 0xD, 29},
               {LX_ITEM_LENGTH_SEMANTICS, "CHAR", 2, 0xE, 31},
               {LX_ITEM_NCHAR_CONV_EXCP, "false", 0, 8, 32},
               {LX_ITEM_NCHAR_IMP_CONV, "FALSE", 0, 4, 33},
               {LX_ITEM_STORAGE_ORDER, "visual", 16, 0x1C, 25}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.keyword);
    const Locale locale(".IBM037");
    lxhnd* handle = locale.handle();
    const std::string ebcdic = locale.encode(c.keyword);
    // The storage order alone accepts an unusable value: the call returns true, yet the status
    // still carries the refusal.
    const bool forgiving = c.item == LX_ITEM_STORAGE_ORDER;
    EXPECT_EQ(change(locale, c.item, ebcdic), forgiving);
    EXPECT_EQ(locale.status(), c.refusal);
    // The same EBCDIC bytes that lxhlmod could not read are understood here, since lxhlcmod takes
    // keywords in the handle's set.
    EXPECT_TRUE(lxhlcmod(handle, ebcdic.data(), ebcdic.size(), c.item, 0, 0, locale.glo()));
    EXPECT_EQ(handle->options, c.options);
    EXPECT_EQ(lxhninfo(handle, c.item, locale.glo()), c.number);

    EXPECT_TRUE(lxhnmod(handle, 77, c.item, 1, locale.glo()));
    EXPECT_EQ(handle->options, 12u);
    EXPECT_EQ(lxhnmod(handle, 77, c.item, 0, locale.glo()), forgiving);
    EXPECT_EQ(locale.status(), c.refusal);
    EXPECT_TRUE(lxhnmod(handle, c.number, c.item, 0, locale.glo()));
    EXPECT_EQ(handle->options, c.options);
  }
}

TEST(Settings, ASortBringsItsOptionsAndFlags) {
  const DataFolder folder;
  SampleSort special(9001, "SPECIAL");
  special.fixed.flags = locale::kSortExpansions | locale::kSortFunctions;
  special.fixed.first_function = 5;
  special.fixed.second_function = 6;
  special.fixed.info_106 = 3;
  folder.add(LX_OBJECT_SORT, 9001, "SPECIAL", special.image());

  // The mask keeps only the flags that depend on the sort, so others in the handle don't disturb
  // the comparison.
  constexpr ub4 kSortFlags =
      LX_HANDLE_SPECIAL_SORT | LX_HANDLE_BYTEWISE_COMPARE | LX_HANDLE_UCA_SORT;
  const struct {
    const char* name;
    const char* reads_as;
    ub4 options;
    ub4 flags;
  } cases[] = {
      {"special_ai", "SPECIAL_AI", 0x1070C, 0x100},
      {"UCA1400_CFRENCH", "UCA1400_CFRENCH_S4_VS_BY_NY_EN_FN_HN_DN_MN", 0x43000C, 0x40000200},
      {"uca1400_cfrench_ci_bn", "UCA1400_CFRENCH_S2_VS_BN_NY_EN_FN_HN_DN_MN", 0x2010C, 0x40000200},
      {"BINARY", "BINARY", 0xC, 0x200},
  };
  // One locale serves all rows, so each sort must also clear what the one before it set: BINARY
  // comes last and has to bring the options back to 0xC.
  const Locale locale;
  for (const auto& c : cases) {
    ASSERT_TRUE(change(locale, LX_ITEM_SORT, with_built_versions(c.name))) << c.name;
    // Short names read back in full: a missing strength becomes S4, "ci" becomes S2, and the
    // remaining parts are filled in with their defaults.
    EXPECT_EQ(locale.item(LX_ITEM_SORT), with_built_versions(c.reads_as));
    EXPECT_EQ(locale.handle()->options, c.options) << c.name;
    EXPECT_EQ(locale.handle()->flags & kSortFlags, c.flags) << c.name;
    EXPECT_EQ(lxhninfo(locale.handle(), LX_ITEM_KEY_EXPANSION, locale.glo()),
              c.flags == 0x100 ? 3u : 1u);
  }
  // The 5 is first_function of the special sort, still in the handle after the three sorts chosen
  // later.
  EXPECT_EQ(locale.handle()->sort_key_maker, 5);
  // Two suffixes that both set the strength contradict each other, so the name is refused.
  EXPECT_FALSE(change(locale, LX_ITEM_SORT, with_built_versions("UCA1400_CFRENCH_CI_AI")));
  EXPECT_TRUE(change(locale, LX_ITEM_SORT, "UCA0001_Y_CI_VN", true));
  EXPECT_EQ(locale.handle()->options, 12u);
}

}  // namespace
}  // namespace tessel::test
