// Keyword lines and byte forms.
#include <gtest/gtest.h>
#include <tesselcore/locale_settings.h>

#include <cstring>
#include <optional>

#include "sample_sort.h"
#include "shipped_sets.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

// The order and the quotes are those that lxhi2s writes, because tests compare its output with
// this line as well as reading it.
constexpr std::string_view kFullLine =
    "nls_date_language='FRENCH' nls_iso_currency=GERMANY nls_sort='BINARY_CI' "
    "nls_language='GERMAN' "
    "nls_territory='SPAIN' nls_numeric_characters=', ' nls_monetary_characters='.,' "
    "nls_list_separator=; nls_currency=kr nls_debit=DB nls_credit=CR nls_calendar='Persian' "
    "nls_comp=linguistic nls_union_currency=E";

// A refused line must also leave an error status and a record with nothing valid, which is checked
// here for all callers. Those that need a record take value(), so a refusal throws and fails their
// test.
std::optional<lxitm> parse(const Locale& locale, std::string_view line,
                           ub4 keywords = LX_KEYWORD_ALL) {
  const ExactBuffer text(line);
  lxitm settings;
  if (lxhcnv(locale.handle(), text.data(), text.size(), keywords, &settings, locale.glo()))
    return settings;
  EXPECT_EQ(locale.status(), LX_STATUS_INVALID_ARGUMENT);
  EXPECT_EQ(settings.valid, 0u);
  return std::nullopt;
}

std::string line_of(const Locale& locale, const lxitm& settings) {
  const ExactBuffer out(600);
  EXPECT_TRUE(lxhi2s(out.data(), out.size(), &settings, locale.handle(), locale.glo()));
  EXPECT_EQ(out.data()[locale.results().lxlocbrd - 1], 0);
  return out.text(locale.results().lxlocbrd - 1);
}

TEST(KeywordLine, EmptySymbolsReadBack) {
  for (const char* set : {".US7ASCII", ".AL32UTF8", ".SHIFT-JIS", ".GB18030"}) {
    const Locale locale(set);
    lxitm settings = parse(locale, "nls_currency=A nls_debit=B nls_credit=C").value();
    // With a length of 0 the symbol is still set, so it is written as a pair of quotes. Only that
    // form reads back as empty: a keyword with nothing after the equals sign is refused.
    settings.currency_length = settings.debit_length = 0;
    const std::string line = line_of(locale, settings);
    EXPECT_EQ(line, "nls_currency='' nls_debit='' nls_credit=C");
    EXPECT_EQ(line_of(locale, parse(locale, line).value()), line);
    EXPECT_FALSE(parse(locale, "nls_debit="));
  }
}

TEST(KeywordLine, ASymbolIsCutBetweenCharactersInEverySet) {
  for (const std::string& set : shipped_sets()) {
    const Locale locale("." + set);
    for (const std::string text : {"a𠄌𠄌", "abc𠄌𠄌", "ab𠄌𠄌𠄌", "a漢漢漢漢漢", "漢漢漢漢漢漢"}) {
      const std::string symbol = locale.decode(locale.encode(text));
      const std::string line =
          locale.encode("nls_currency=" + text) + locale.encode(" nls_debit=" + text);
      const lxitm settings = parse(locale, line).value();
      // The symbol may be cut while the line is read or when the record goes into the handle, so
      // the status is taken after both. It must report a cut exactly when the handle's symbol
      // differs from the whole one.
      bool is_cut = locale.status() == LX_STATUS_OUTPUT_TOO_SMALL;
      ASSERT_TRUE(lxhlod(locale.handle(), &settings, locale.glo()));
      is_cut |= locale.status() == LX_STATUS_OUTPUT_TOO_SMALL;
      EXPECT_EQ(is_cut, locale.decode(locale.item(LX_ITEM_DEBIT)) != symbol) << set << ' ' << text;
      for (const ub4 item : {LX_ITEM_CURRENCY, LX_ITEM_DEBIT}) {
        const std::string kept = locale.decode(locale.item(item));
        EXPECT_TRUE(symbol.starts_with(kept)) << set << ' ' << kept;
        // The kept bytes must be what a fresh encoding gives. Half a character, or a shift that is
        // not closed, would fail here.
        EXPECT_EQ(locale.encode(kept), locale.item(item)) << set << ' ' << kept;
      }
    }
  }
}

TEST(NumericCharacters, AreOneUnitEachInEverySetOrElseTheTerritorys) {
  const struct {
    const char* latin1;
    const char* utf8;
    // The pair expected where one of the two does not fit. Germany's own pair is a comma and a
    // full stop, and a character that fits is kept unless both would then be alike. From a full
    // stop and a no-break space the full stop stays, so the group takes the comma. From a middle
    // dot and a comma the decimal becomes the comma, so the group turns to the full stop.
    const char* otherwise;
  } cases[] = {{",\xA0", ",\u00A0", ",."},
               {".\xA0", ".\u00A0", ".,"},
               {"\xB7:", "·:", ",:"},
               {"\xB7,", "·,", ",."},
               {":;", ":;", ":;"}};
  const Locale latin1("GERMAN.ISO-8859-1");
  for (const std::string& set : shipped_sets()) {
    const Locale target("GERMAN." + set);
    for (const auto& one : cases) {
      const std::string bytes = target.encode(one.utf8);
      // Two units are 2 bytes in the byte sets and 4 in UTF-16, which the length of ab gives for
      // each. A no-break space takes 2 bytes in UTF-8, so its pair has 3 and does not fit.
      const bool fits =
          bytes.size() == target.encode("ab").size() && target.decode(bytes) == one.utf8;
      const std::string expected = fits ? bytes : target.encode(one.otherwise);
      Locale changed("GERMAN.ISO-8859-1");
      changed.set(LX_ITEM_NUMERIC_CHARACTERS, one.latin1).set(LX_ITEM_CHARSET, set);
      EXPECT_EQ(changed.item(LX_ITEM_NUMERIC_CHARACTERS), expected) << set << ' ' << one.utf8;

      const std::string keyword = "nls_numeric_characters='";
      const lxitm settings = parse(latin1, keyword + one.latin1 + "'").value();
      EXPECT_EQ(line_of(target, settings), keyword + expected + "'") << set << ' ' << one.utf8;
    }
  }
  EXPECT_FALSE(parse(Locale(".AL32UTF8"), "nls_numeric_characters=',\u00A0'"));
  EXPECT_FALSE(parse(latin1, "nls_numeric_characters='5,'"));

  lxitm settings = parse(latin1, "nls_numeric_characters=':;'").value();
  // A digit is refused in a line, so it is put into the record by hand. Applying the record
  // replaces it with the territory's comma and keeps the semicolon.
  settings.numeric_characters[0] = '5';
  ASSERT_TRUE(lxhlod(latin1.handle(), &settings, latin1.glo()));
  EXPECT_EQ(latin1.item(LX_ITEM_NUMERIC_CHARACTERS), ",;");
}

TEST(KeywordLine, IsReadInTheHandlesSetAndApplied) {
  for (const char* set : {".US7ASCII", ".AL32UTF8", ".IBM037", ".IBM930", ".AL16UTF16"}) {
    SCOPED_TRACE(set);
    const Locale locale(set);
    const std::optional<lxitm> settings = parse(locale, locale.encode(kFullLine));
    ASSERT_TRUE(settings);
    EXPECT_EQ(line_of(Locale(), *settings), kFullLine);

    ASSERT_TRUE(lxhlod(locale.handle(), &*settings, locale.glo()));
    const std::pair<ub4, const char*> expected[] = {{LX_ITEM_DAY, "dimanche"},
                                                    {LX_ITEM_LANGUAGE, "GERMAN"},
                                                    {LX_ITEM_ISO_CURRENCY, "GERMANY"},
                                                    {LX_ITEM_TERRITORY, "SPAIN"},
                                                    {LX_ITEM_SORT, "BINARY_CI"},
                                                    {LX_ITEM_GROUP, " "},
                                                    {LX_ITEM_MONETARY_DECIMAL, "."},
                                                    {LX_ITEM_LIST_SEPARATOR, ";"},
                                                    {LX_ITEM_CURRENCY, "kr"},
                                                    {LX_ITEM_DEBIT, "DB"},
                                                    {LX_ITEM_CREDIT, "CR"},
                                                    {LX_ITEM_DUAL_CURRENCY, "E"},
                                                    {LX_ITEM_CALENDAR, "Persian"}};
    for (const auto& [item, text] : expected) EXPECT_EQ(locale.decode(locale.item(item)), text);
    EXPECT_EQ(lxhninfo(locale.handle(), LX_ITEM_COMPARISON, locale.glo()),
              LX_OPTION_COMP_LINGUISTIC);
  }
}

TEST(Calendars, ChangeTheTimestampFormatsOfTheTerritoryButNoOthers) {
  Locale locale("GERMAN_GERMANY.AL16UTF16");
  const auto formats = [&] {
    return locale.decode(locale.item(LX_ITEM_TIMESTAMP_FORMAT)) + "; " +
           locale.decode(locale.item(LX_ITEM_TIMESTAMP_TZ_FORMAT)) + "; " +
           locale.decode(locale.item(LX_ITEM_SHORT_DATE_FORMAT));
  };
  const std::string gregorian = formats();
  locale.set(LX_ITEM_CALENDAR, "Thai Buddha");
  EXPECT_EQ(formats(), "DD.MM.RRRR HH24:MI:SSXFF; DD.MM.RRRR HH24:MI:SSXFF TZR; DD.MM.RRRR");
  locale.set(LX_ITEM_CALENDAR, "Japanese Imperial");
  EXPECT_EQ(formats(), "DD.MM.EYY HH24:MI:SSXFF; DD.MM.EYY HH24:MI:SSXFF TZR; DD.MM.EYY");
  // A format set by hand is no longer the territory's, so the next calendar leaves it alone while
  // the other two follow.
  locale.set(LX_ITEM_TIMESTAMP_FORMAT, locale.encode("RR-MM"));
  locale.set(LX_ITEM_CALENDAR, "ROC Official");
  EXPECT_EQ(formats(), "RR-MM; DD.MM.fmYYYYfm HH24:MI:SSXFF TZR; DD.MM.fmYYYYfm");
  // The lock on the date format also holds the timestamp format with a zone: it keeps the year
  // form of ROC Official, while the short date still changes for Persian.
  lxhlck(locale.handle(), LX_ITEM_DATE_FORMAT, true);
  locale.set(LX_ITEM_CALENDAR, "Persian");
  EXPECT_EQ(formats(), "RR-MM; DD.MM.fmYYYYfm HH24:MI:SSXFF TZR; DD.MM.RRRR");
  lxhlck(locale.handle(), LX_ITEM_DATE_FORMAT, false);
  // A null text with the last flag set gives each format back to the territory, so that the
  // Gregorian calendar then restores all three.
  lxhlmod(locale.handle(), nullptr, 0, LX_ITEM_TIMESTAMP_FORMAT, 0, 1, locale.glo());
  lxhlmod(locale.handle(), nullptr, 0, LX_ITEM_TIMESTAMP_TZ_FORMAT, 0, 1, locale.glo());
  locale.set(LX_ITEM_CALENDAR, "Gregorian");
  EXPECT_EQ(formats(), gregorian);
}

TEST(KeywordLine, WhatIsWrittenReadsBack) {
  // Each line is paired with the form in which it is written back. Keywords lose their case and
  // spare blanks and take a fixed order, an unclosed quote is closed, and nls_storage_order is
  // read but not kept. A doubled quote stands for one, so '.''x' gives a full stop and a quote,
  // and the x is dropped. Four euro signs are 12 bytes in UTF-8 and are cut to three whole ones.
  const std::pair<const char*, const char*> cases[] = {
      {"  NLS_Comp = ANSI  nls_storage_order=x", "nls_comp=ansi"},
      {"nls_currency='O''B' nls_debit='a b", "nls_currency='O''B' nls_debit='a b'"},
      {"nls_numeric_characters='.''x'", "nls_numeric_characters='.'''"},
      {"nls_list_separator=' 'nls_iso_currency='united kingdom'",
       "nls_iso_currency='UNITED KINGDOM' nls_list_separator=' '"},
      {"nls_dual_currency=€€€€", "nls_union_currency=€€€"},
      {"nls_sort=UCA1400_CFRENCH_CI", "nls_sort='UCA1400_CFRENCH_S2_VS_BY_NY_EN_FN_HN_DN_MN'"},
  };
  const Locale locale(".AL32UTF8");
  for (const auto& [given, written] : cases) {
    const std::string line = with_built_versions(written);
    EXPECT_EQ(line_of(locale, parse(locale, with_built_versions(given)).value()), line);
    EXPECT_EQ(line_of(locale, parse(locale, line).value()), line);
  }
  const Locale shifting(".IBM930");
  const std::string line = line_of(
      shifting, parse(shifting, shifting.encode("nls_credit='円 x' nls_sort=binary")).value());
  const lxitm settings = parse(shifting, line).value();
  EXPECT_EQ(
      shifting.decode({reinterpret_cast<const char*>(settings.credit), settings.credit_length}),
      "円 x");
}

TEST(KeywordLine, GivesATerritoryTheFormatsOfTheLanguageThatItNames) {
  for (const char* before : {"AMERICAN", "CANADIAN FRENCH"}) {
    for (const std::string language : {"AMERICAN", "CANADIAN FRENCH"}) {
      const Locale expected(language + "_CANADA");
      const Locale changed(before);
      // The territory stands before the language in the line, yet its formats must be those for
      // the new language and not for the one the handle had before. A handle opened with both
      // names at once gives the measure.
      const lxitm settings =
          parse(changed, "nls_territory=CANADA nls_language='" + language + "'").value();
      ASSERT_TRUE(lxhlod(changed.handle(), &settings, changed.glo()));
      for (const ub4 item : {LX_ITEM_NUMERIC_CHARACTERS, LX_ITEM_DATE_FORMAT})
        EXPECT_EQ(changed.item(item), expected.item(item)) << before << ' ' << language;
    }
  }
}

TEST(KeywordLine, RefusesWhatIsMalformed) {
  const Locale locale;
  // Blanks alone are refused, though an empty line is accepted below. The dual and the union
  // currency are two names of one setting, so giving both is a repeat, like two debits.
  for (const char* line :
       {"   ", "nls_sort", "nls_sort=", "nls_sort=''", "nls_sorts=BINARY", "nls_sort BINARY",
        "nls_comp=linguistics", "nls_language=KLINGON", "nls_calendar=Mayan", "nls_debit=a'b",
        "nls_debit=a nls_debit=b", "nls_dual_currency=a nls_union_currency=b",
        "nls_numeric_characters=,,", "nls_list_separator=;;", "nls_debit=a b"}) {
    EXPECT_FALSE(parse(locale, line)) << line;
  }
  EXPECT_TRUE(parse(locale, ""));
  EXPECT_TRUE(parse(locale, "nls_credit=" + std::string(1000, 'x')));
  // The mask limits which keywords may appear, and one outside it makes the whole line fail.
  EXPECT_TRUE(parse(locale, "nls_language=FRENCH", LX_KEYWORD_LANGUAGE));
  EXPECT_FALSE(parse(locale, "nls_territory=FRANCE", LX_KEYWORD_LANGUAGE));
}

TEST(KeywordLine, NamesTheSortThatTheRecordAppliesInEveryCase) {
  const Locale locale;
  ub4 cursor = 0;
  while (const char* name = lxhdata(LX_ITEM_SORT, &cursor, locale.glo())) {
    for (const std::string suffix : {"", "_S1", "_CI"}) {
      lxitm settings = {.valid = 1, .has_sort = 1};
      const std::string text = name + suffix;
      ub4 unknown = 0;
      settings.sort_slot = lxpsget(text.data(), text.size(), *locale.glo()->lxgloshr.lxshrobl, 0,
                                   &settings.sort_options, &unknown);
      if (unknown != 0) continue;
      const Locale direct;
      ASSERT_TRUE(lxhlod(direct.handle(), &settings, direct.glo()));
      const Locale by_line;
      const std::optional<lxitm> read = parse(by_line, line_of(locale, settings));
      ASSERT_TRUE(read) << text;
      ASSERT_TRUE(lxhlod(by_line.handle(), &*read, by_line.glo()));
      EXPECT_EQ(by_line.item(LX_ITEM_SORT), direct.item(LX_ITEM_SORT)) << text;
    }
  }
}

TEST(KeywordLine, NeverOverrunsAShortBuffer) {
  const Locale locale;
  const lxitm settings = parse(locale, kFullLine).value();
  // Even the line's own length is too short, as the terminating zero needs one byte more. What was
  // written before the room ran out must be a true beginning of the line.
  for (size_t size = 0; size <= kFullLine.size(); ++size) {
    const ExactBuffer out(size);
    EXPECT_FALSE(lxhi2s(out.data(), size, &settings, locale.handle(), locale.glo()));
    EXPECT_TRUE(kFullLine.starts_with(out.text(locale.results().lxlocbrd)));
  }
  // The line nls_sort='BINARY_CI' has 20 characters, and the zero makes 21.
  const ExactBuffer exact(21);
  const lxitm sort = parse(locale, "nls_sort=BINARY_CI").value();
  EXPECT_TRUE(lxhi2s(exact.data(), 21, &sort, locale.handle(), locale.glo()));
}

std::string form_of(const lxhnd* handle) {
  // Called with null pointers the function only returns the size of the form, which the second
  // call fills.
  const ExactBuffer form(lxSerLxhnd(nullptr, nullptr));
  lxSerLxhnd(form.data(), handle);
  return form.text();
}

ub4 read_handle(std::string_view form, lxhnd& handle, lxglo* glo) {
  ub4 status = 99;
  const size_t size = lxDesLxhnd(&handle, ExactBuffer(form).data(), glo, &status);
  // The size is the number of bytes read, or 0 on any failure, so it can be checked together with
  // the status.
  EXPECT_EQ(size, status == LX_SERIAL_OK ? form.size() : 0);
  return status;
}

TEST(HandleForm, RebuildsTheSameHandleInEitherByteOrder) {
  for (const char* text : {"", "JAPANESE.IBM930", "GERMAN_SWITZERLAND.AL16UTF16", ".ISO-2022-KR"}) {
    Locale locale(text);
    locale.set(LX_ITEM_CALENDAR, "Thai Buddha").set(LX_ITEM_SORT, "BINARY_AI");
    lxhdisp("ARABIC_RTL.IBM420", 17, locale.handle(), locale.glo());
    std::string form = form_of(locale.handle());
    for (int order = 0; order < 2; ++order) {
      lxhnd copy;
      ASSERT_EQ(read_handle(form, copy, locale.glo()), LX_SERIAL_OK) << text;
      EXPECT_EQ(std::memcmp(&copy, locale.handle(), sizeof copy), 0) << text;
      // Turns the form into that of the other byte order for the second round. Byte 0 names the
      // order; then come five values of 4 bytes from 1 to 20 and twenty of 2 bytes from 21 to 60,
      // and each has to be swapped.
      form[0] = 0x10;
      lxpswap(&form[1], 5, 1, 4);
      lxpswap(&form[21], 20, 1, 2);
    }
  }
}

TEST(HandleForm, RebuildsAHandleThatWasChangedToUtf16) {
  for (const char* text : {"", "GERMAN_GERMANY.AL32UTF8", ".IBM930", "JAPANESE.AL16UTF16"}) {
    for (const ub2 id : {LX_CHARSET_UTF16, LX_CHARSET_AL16UTF16LE}) {
      const Locale locale(text);
      ASSERT_TRUE(lxhnmod(locale.handle(), id, LX_ITEM_CHARSET, 0, locale.glo()));
      const std::string form = form_of(locale.handle());
      lxhnd copy;
      ASSERT_EQ(read_handle(form, copy, locale.glo()), LX_SERIAL_OK) << text << ' ' << id;
      EXPECT_EQ(std::memcmp(&copy, locale.handle(), sizeof copy), 0) << text << ' ' << id;
      EXPECT_EQ(read_handle(std::string(form).replace(61, 1, 1, '\0'), copy, locale.glo()),
                LX_SERIAL_UNUSABLE);
    }
  }
}

TEST(HandleForm, HoldsIdsSoThatOtherDataCanReadIt) {
  const Locale locale("FRENCH_CANADA.AL32UTF8");
  std::string form = form_of(locale.handle());
  EXPECT_EQ(form.substr(0, 13), std::string("\0\1\0\1\0\1\0\0\0\0\0\0\0", 13));
  form[47] = 5;  // names in an EBCDIC set
  // These are the letters AB in EBCDIC, written over the start of the display language.
  form.replace(83, 2, "\xC1\xC2");

  const DataFolder folder;
  // The definition is added before the other area is set up. It moves the character sets one slot
  // on, so a form that held slots instead of ids would find the wrong set.
  folder.add(LX_OBJECT_TERRITORY, 900, "SHIFTS ALL SETS", "");
  PrivateArea other;
  lxhnd copy;
  ASSERT_EQ(read_handle(form, copy, other.glo()), LX_SERIAL_OK);
  EXPECT_EQ(copy.charset_slot, locale.handle()->charset_slot + 1);
  EXPECT_STREQ(copy.display_language, "AB");
}

TEST(HandleForm, ADamagedOneIsRefused) {
  // From byte 59 the form repeats the handle from references on, so a member's place is 59 plus
  // its distance from there.
  constexpr size_t kDecimal =
      59 + offsetof(lxhnd, numeric_characters) - offsetof(lxhnd, references);
  const Locale locale(".AL32UTF8");
  const struct {
    const char* what;
    size_t offset;
    char byte;
    // A version that cannot be read gives 1 and a value that cannot be used gives 2, while another
    // revision is still accepted and gives 0.
    ub4 status;
  } cases[] = {{"version", 1, 2, 1},
               {"revision", 5, 9, 0},
               {"set flags", 16, 0, 2},
               {"set", 22, 77, 2},
               {"language", 31, 0, 2},
               {"calendar", 37, 8, 2},
               {"sort value", 39, 11, 2},
               {"width", 61, 1, 2},
               {"currency length", 64, 12, 2},
               {"format length", 68, 61, 2},
               {"decimal character", kDecimal, '5', 2}};
  for (const auto& c : cases) {
    std::string form = form_of(locale.handle());
    form[c.offset] = c.byte;
    lxhnd copy;
    EXPECT_EQ(read_handle(form, copy, locale.glo()), c.status) << c.what;
  }
  lxhnd copy;
  // Overwrites 438 bytes of text with x and leaves no terminating zero there, so the reader has to
  // set its own: after 39 characters in the display language, and at the stated length in the date
  // format.
  ASSERT_EQ(read_handle(form_of(locale.handle()).replace(83, 438, 438, 'x'), copy, locale.glo()),
            0u);
  EXPECT_EQ(std::strlen(copy.display_language), 39u);
  EXPECT_EQ(copy.date_format[copy.date_format_length], 0);
}

TEST(SettingsForm, RebuildsTheRecordAndChecksIt) {
  const Locale locale;
  const ExactBuffer form(lxSerLxitm(nullptr, nullptr, nullptr));
  const lxitm settings = parse(locale, kFullLine).value();
  lxSerLxitm(form.data(), &settings, locale.handle());
  EXPECT_EQ(form.text().substr(13, 4), std::string("\xFF\x8F\3\0", 4));
  lxitm copy;
  ub4 status = 99;
  ASSERT_EQ(lxDesLxitm(&copy, form.data(), locale.handle(), &status), form.size());
  EXPECT_EQ(line_of(locale, copy), kFullLine);
  // Each of these bytes alone must be enough for a refusal. Byte 16 is the last of the four
  // compared above, where a good form has 0.
  for (const size_t offset : {16, 31, 41, 47}) {
    const ExactBuffer damaged(form.text());
    damaged.data()[offset] = 12;
    EXPECT_EQ(lxDesLxitm(&copy, damaged.data(), locale.handle(), &status), 0u) << offset;
    EXPECT_EQ(status, LX_SERIAL_UNUSABLE);
  }
}

TEST(AreaForm, TakesTheSharedListUnlessTheDataIsOfTheOldFormat) {
  const ExactBuffer form(LX_SERIAL_AREA_SIZE);
  lxSerLxglo(form.data(), Locale().glo());
  for (const bool old_format : {false, true}) {
    if (old_format) std::memcpy(form.data() + 9, "\0\0\x90\2", 4);
    CountingLoader loader;
    lxglo glo;
    ub4 status = 99;
    ASSERT_EQ(lxDesLxglo(&glo, form.data(), loader.table(), &status), form.size());
    EXPECT_EQ(lxlsaved(), !old_format);
    EXPECT_NE(lxhci2h(LX_CHARSET_UTF8, &glo), nullptr);
    // Cleaning must give back every block that the area took from the loader, whichever list it
    // used.
    lxClnLxglo(&glo);
    EXPECT_EQ(loader.live_blocks(), 0u);
  }
}

}  // namespace
}  // namespace tessel::test
