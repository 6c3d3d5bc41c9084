// Counting, validating, upper-casing, searching and replacing real UTF-8 text.
#include <tesselcore/text.h>
#include <unicode/ucasemap.h>
#include <unicode/utf8.h>

#include <cstring>

#include "support/growth.h"
#include "support/locale.h"
#include "support/real_text.h"
#include "support/texts.h"

namespace tessel::bench {
namespace {

constexpr size_t kTextBytes = 32 * 1024;

// The output has two bytes for each byte of text, as upper-casing may lengthen a text.
struct Sample {
  Sample(const char* language, const char* common_word)
      : text(test::real_text(language, kTextBytes)),
        word(common_word),
        absent(word + " " + word + "?"),
        out(2 * kTextBytes, '\0') {}

  std::string text;
  std::string word;
  std::string absent;  // begins like much of the text, but occurs nowhere
  std::string out;
};

// The characters before the first fault.
size_t walk_with_icu(const std::string& text) {
  const auto length = static_cast<int32_t>(text.size());
  size_t count = 0;
  // A fault leaves the loop before the count goes up, so the faulty sequence is not counted: two
  // good characters and then a bad byte give 2.
  for (int32_t at = 0; at < length; ++count) {
    UChar32 code_point = 0;
    U8_NEXT(text.data(), at, length, code_point);
    if (code_point < 0) break;
  }
  return count;
}

// Copies the text up to each match, then the replacement, and goes on after the match, so matches
// never overlap. Nothing checks the room in `out`: the caller's replacement must not make the text
// outgrow it. With "<>" the result cannot grow, as the shortest word searched, "de", has two bytes
// as well.
size_t replace_with_memmem(Sample& sample, std::string_view replacement) {
  const char* from = sample.text.data();
  const char* const end = from + sample.text.size();
  char* out = sample.out.data();
  while (const void* found = memmem(from, end - from, sample.word.data(), sample.word.size())) {
    out = std::copy(from, static_cast<const char*>(found), out);
    out = std::copy(replacement.begin(), replacement.end(), out);
    from = static_cast<const char*>(found) + sample.word.size();
  }
  return std::copy(from, end, out) - sample.out.data();
}

void compare_on(const std::string& language, const char* common_word) {
  // These are static because the steps hold pointers to them and run after this function has
  // returned.
  static const test::Locale locale("AMERICAN_AMERICA.AL32UTF8");
  static UErrorCode error = U_ZERO_ERROR;
  static UCaseMap* const case_map = ucasemap_open("", 0, &error);
  lxhnd* const handle = locale.handle();
  lxglo* const glo = locale.glo();
  // Some steps capture only raw pointers into the sample. It stays alive through the steps that
  // capture `sample` itself, such as icu_walk, so at least one of those must remain registered.
  const auto sample = std::make_shared<Sample>(language.c_str(), common_word);
  const char* const text = sample->text.data();
  const size_t length = sample->text.size();
  char* const out = sample->out.data();
  const size_t size = sample->out.size();

  // One walk is the peer for both rows, since decoding each character counts and validates at
  // once.
  const auto icu_walk = [=] { return walk_with_icu(sample->text); };
  compare(
      "count characters, " + language, "U8_NEXT", 0.5,
      [=] { return lxsCntChar(text, length, LX_TEXT_RAW, handle, glo); }, icu_walk);
  compare(
      "validate, " + language, "U8_NEXT", 0.5,
      [=] { return lxsVldStr(text, length, LX_TEXT_RAW, handle, glo); }, icu_walk);

  // Gives two rows for each language, with and without the plain flag, against the same ICU call.
  for (const ub4 plain : {0U, LX_CASE_PLAIN}) {
    const ub4 flags = LX_CASE_UPPER | LX_TEXT_RAW | plain;
    compare((plain != 0 ? "plain upper case, " : "upper case, ") + language, "ucasemap", 1,
            [=] { return lxsCnvCase(out, size, text, length, flags, handle, glo); },
            [=] { return ucasemap_utf8ToUpper(case_map, out, size, text, length, &error); });
  }

  // The pattern is the common word twice and a question mark, as in "de de?". It occurs nowhere,
  // so a search has to go through the whole text after many false starts. Opening the two cursors
  // is part of the time measured.
  const auto search = [=] {
    lxmcur haystack;
    lxmcur needle;
    lxmcpen(text, length, &haystack, handle, glo);
    lxmcpen(sample->absent.data(), sample->absent.size(), &needle, handle, glo);
    return lxoSchPat(&haystack, length, &needle, needle.length, LX_TEXT_RAW, glo);
  };
  compare("search, " + language, "memmem", 1.5, search,
          [=] { return memmem(text, length, sample->absent.data(), sample->absent.size()); });

  const auto replace = [=] {
    return lxsRepStr(out, size, text, length, sample->word.data(), sample->word.size(), "<>", 2,
                     LX_TEXT_RAW, handle, glo);
  };
  compare("replace, " + language, "memmem", 1.5, replace,
          [=] { return replace_with_memmem(*sample, "<>"); });
}

// Searches that stay linear only by design. `pieces` is the text's length in its repeated pieces.
struct HardSearch {
  const char* name;
  // The character set with a leading dot, which is passed as the locale's name.
  const char* set;
  std::string_view piece;
  // Repeated half as often as `piece`, so that the pattern grows along with the text.
  std::string_view pattern_piece;
  std::string_view pattern_end;
  ub4 flags;
};

// The outer lambda chooses searching or replacing, the next builds the text and pattern for a
// size, and the innermost is the timed step. With 32,768 pieces of text the pattern has 16,384
// pieces, and the peer has a quarter of both. Comparing afresh at each position would then take
// about 16 times as long as the peer and linear work 4 times, so the target of 5 tells them apart.
void compare_growth_of(const HardSearch& hard) {
  const auto locale = std::make_shared<test::Locale>(hard.set);
  const auto step_for = [=](bool replaces) {
    return [=](size_t pieces) {
      const std::string text = test::repeated(hard.piece, pieces);
      const std::string pattern =
          test::repeated(hard.pattern_piece, pieces / 2).append(hard.pattern_end);
      // The copy of the text serves as the output buffer. It is large enough because matches are
      // replaced by nothing, and `mutable` lets the step write to it.
      return [=, out = text]() mutable {
        if (replaces) {
          return lxsRepStr(out.data(), out.size(), text.data(), text.size(), pattern.data(),
                           pattern.size(), "", 0, hard.flags, locale->handle(), locale->glo());
        }
        lxmcur haystack;
        lxmcur needle;
        lxmcpen(text.data(), text.size(), &haystack, locale->handle(), locale->glo());
        lxmcpen(pattern.data(), pattern.size(), &needle, locale->handle(), locale->glo());
        return lxoSchPat(&haystack, text.size(), &needle, pattern.size(), hard.flags,
                         locale->glo());
      };
    };
  };
  compare_growth(std::string("search, ") + hard.name, kTextBytes / 4, step_for(false));
  compare_growth(std::string("replace, ") + hard.name, kTextBytes / 4, step_for(true));
}

// A caller with a small buffer passes the rest of its text again and again.
void compare_growth_of_resuming(const char* locale, ub4 flags) {
  // The quarter here is all of kTextBytes, so the larger text has 131,072 bytes.
  compare_growth(std::string("resume replacing in ") + locale, kTextBytes, [=](size_t bytes) {
    return [=, set = std::make_shared<test::Locale>(locale), text = std::string(bytes, 'a')] {
      char out[64];
      // Each call is given the whole rest of the text but room for only 64 bytes, and the offset
      // it leaves in the globals says how far to move on. If a call took 64 bytes, the large text
      // would need 2,048 calls, and reading to the end each time would make the work quadratic.
      // The offset must be read before the next call.
      for (size_t at = 0; at < bytes; at += set->glo()->lxgloloc.lxlocbrd) {
        lxsRepStr(out, sizeof out, &text[at], bytes - at, "b", 1, "c", 1, flags, set->handle(),
                  set->glo());
      }
    };
  });
}

void compare_growth_of_walk() {
  static const test::Locale locale(".AL32UTF8");
  compare_growth("find each blank of a NUL-ended text", kTextBytes, [](size_t bytes) {
    // Each "word " has five bytes, hence the division.
    return [text = test::repeated("word ", bytes / 5)] {
      lxmcur rest;
      lxmcur blank;
      // The length is given as unbounded, so the search relies on the NUL that c_str() guarantees.
      lxmcpen(text.c_str(), LX_UNBOUNDED, &rest, locale.handle(), locale.glo());
      lxmcpen(" ", 1, &blank, locale.handle(), locale.glo());
      while (lxoSchPat(&rest, LX_UNBOUNDED, &blank, 1, LX_TEXT_NUL_ENDED, locale.glo()) !=
             LX_NOT_FOUND) {
        // Steps over the blank just found, or the next search would start on it again.
        lxmfwdx(&rest, locale.glo());
      }
      return rest.position;
    };
  });
}

// A value of a fixed-width column.
void compare_trailing_blanks() {
  static const test::Locale locale(".ISO-8859-1");
  // 40 bytes of text and 60 blanks make a value of 100 bytes, so the peer's loop takes at least 60
  // steps.
  static const std::string value = test::real_text("en", 60).substr(0, 40) + std::string(60, ' ');
  compare(
      "length without trailing blanks", "a loop from the end", 5,
      [] { return lxsCntExc(value.data(), value.size(), 0, locale.handle(), locale.glo()); },
      [] {
        size_t length = value.size();
        while (length != 0 && value[length - 1] == ' ') --length;
        return length;
      });
}

}  // namespace

// The order of the calls is the order of the rows in the table.
void add_comparisons() {
  compare_trailing_blanks();
  compare_on("en", "face");
  compare_on("fr", "de");
  compare_on("ru", "лицо");
  compare_on("ja", "顔");
  // The text's bytes run A B A B and the pattern's B A B A, so the bytes agree at every odd offset
  // but never at the start of a two-byte character. A search by bytes alone would have to reject
  // each of these matches.
  compare_growth_of({"out of step in AL16UTF16", ".AL16UTF16", "AB", "BA", "", LX_TEXT_RAW});
  compare_growth_of({"out of step in EUC-KR", ".EUC-KR", "\xB0\xB1", "\xB1\xB0", "", LX_TEXT_RAW});
  // The pattern is a long run of "A" with a "B" at its end, so every attempt agrees until the last
  // character.
  compare_growth_of(
      {"near misses in any case", ".AL32UTF8", "a", "A", "B", LX_TEXT_RAW | LX_MATCH_IGNORE_CASE});
  compare_growth_of({"near misses in IBM930", ".IBM930", "\xC1", "\xC1", "\xC2", LX_TEXT_RAW});
  compare_growth_of_walk();
  compare_growth_of_resuming(".AL32UTF8", LX_TEXT_NUL_ENDED);
  compare_growth_of_resuming(".IBM930", LX_TEXT_RAW);
}

}  // namespace tessel::bench
