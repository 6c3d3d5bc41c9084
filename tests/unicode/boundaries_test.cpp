// Boundaries in the Unicode standard's own cases and, against ICU, in real text.
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <sstream>

#include "support/real_text.h"
#include "support/temporary_folder.h"
#include "support/unicode_files.h"
#include "unicode/context.h"

namespace tessel::test {
namespace {

using Places = std::vector<size_t>;

// The edition of the rules. Later ones treat quotation marks and some scripts differently.
constexpr std::string_view kEdition = "15.0";

// Returns the boundaries as offsets in UTF-16 units, in ascending order. Each search gets only the
// text from the last boundary on, and the loop ends when one returns null. The expected lists
// leave out the start and the end of the text, so the search must not report either.
Places boundaries(const lxuctx* context, const std::u16string& text, ub4 kind) {
  Places places;
  const lxuchar* const start = units_of(text);
  for (size_t at = 0;
       const lxuchar* found = lxuSchBoundary(context, start + at, text.size() - at, 1, kind);) {
    at = found - start;
    places.push_back(at);
  }
  return places;
}

int line_break_class(char32_t c) { return u_getIntPropertyValue(c, UCHAR_LINE_BREAK); }

// Whether a later edition keeps together what is divided here: a point and a digit, or the hyphen
// that begins a word and the word.
bool was_joined_later(const std::u16string& text, const Places& breaks, size_t place) {
  // `place` must not be 0, or this would wrap. The caller has skipped both ends of the text by
  // then. Combining marks are passed over to reach the character that carries them.
  size_t before = place - 1;
  while (before > 0 && line_break_class(text[before]) == U_LB_COMBINING_MARK) --before;
  char32_t next = 0;
  // Reads the whole character at `place`, so one outside the BMP is classed by its code point and
  // not by a surrogate.
  U16_GET(text.data(), 0, place, text.size(), next);
  const int after = line_break_class(next);
  if (line_break_class(text[before]) == U_LB_INFIX_NUMERIC) return after == U_LB_NUMERIC;
  constexpr int kLetters[] = {U_LB_ALPHABETIC, U_LB_AMBIGUOUS, U_LB_UNKNOWN, U_LB_COMPLEX_CONTEXT};
  // The hyphen begins a word if a break lies right before it or it starts the text, which `breaks`
  // need not list. In "a -b" with breaks at 2 and 3, the place 3 follows the hyphen at 2, so it
  // counts as joined.
  return text[before] == '-' && std::ranges::count(kLetters, after) != 0 &&
         (before == 0 || std::ranges::count(breaks, before) != 0);
}

TEST(Boundaries, AreThoseOfTheStandard) {
  const Context context;
  const std::pair<std::string, ub4> kFiles[] = {{"GraphemeBreakTest", LXU_CHARACTERS},
                                                {"WordBreakTest", LXU_WORDS},
                                                {"SentenceBreakTest", LXU_SENTENCES},
                                                {"LineBreakTest", LXU_LINE_BREAKS}};
  for (const auto& [name, kind] : kFiles) {
    std::istringstream file(read_file("/usr/share/unicode/auxiliary/" + name + ".txt"));
    std::string line;
    std::getline(file, line);
    // The first line names the edition, and the prefix accepts any 15.0 release. A skip leaves the
    // whole test, so the files after this one are not read either.
    if (!line.starts_with("# " + name + "-" + std::string(kEdition))) GTEST_SKIP() << line;
    while (std::getline(file, line)) {
      // What follows '#' is commentary. A line with nothing else becomes an empty text, for which
      // no boundaries are expected.
      std::istringstream words(line.substr(0, line.find('#')));
      std::u16string text;
      Places all;
      for (std::string word; words >> word;) {
        if (word == "÷") {
          // The place is the length of the text read so far, in units: "÷ 0061 ÷ 1F600 ÷" gives 0,
          // 1 and 3, as the second character takes two.
          all.push_back(text.size());
        } else if (word != "×") {
          text += to_utf16(code_points(word));
        }
      }
      Places expected;
      for (const size_t place : all) {
        if (place == 0 || place == text.size()) continue;
        // Gets `all` and not `expected`, because a break that was itself left out still shows
        // where a word begins.
        if (kind == LXU_LINE_BREAKS && was_joined_later(text, all, place)) continue;
        expected.push_back(place);
      }
      EXPECT_EQ(boundaries(context, text, kind), expected) << line;
    }
  }
}

// Words and phrases of a language, with numbers and punctuation between them.
std::u16string typed_text(const std::string& language) {
  constexpr std::string_view kBetween[] = {
      " ",    ", ",    ". ", " (",  ") ",     "! ",           "? ",      "-",      ": ",
      " - ",  "/",     "\n", " 5 ", " 3.14 ", " 7%",          " $12 ",   "\r\n  ", "… ",
      " -5€", " (.5 ", " „", "“ ",  " 5 °C ", " 2024-12-31 ", " 10:30. "};
  constexpr size_t kSize = 50000;
  std::string bytes;
  size_t turn = 0;
  for (const std::string& phrase : real_phrases(language)) {
    if (bytes.size() > kSize) break;
    bytes += phrase;
    // 7 has no common factor with the 25 entries, so the steps 0, 7, 14, 21, 3 and so on reach
    // each of them before any repeats. With a number of entries divisible by 7, most would never
    // be used.
    bytes += kBetween[turn++ * 7 % std::size(kBetween)];
  }
  std::erase(bytes, '@');  // ICU takes it for a letter
  // UTF-16 never needs more units than UTF-8 needs bytes, so this is room enough, and the text is
  // cut to its real length afterwards.
  std::u16string text(bytes.size(), 0);
  int32_t length = 0;
  UErrorCode error = U_ZERO_ERROR;
  u_strFromUTF8(text.data(), text.size(), &length, bytes.data(), bytes.size(), &error);
  text.resize(length);
  return text;
}

Places boundaries_of_icu(const std::u16string& text, UBreakIteratorType kind) {
  UErrorCode error = U_ZERO_ERROR;
  UBreakIterator* iterator = ubrk_open(kind, "en", text.data(), text.size(), &error);
  Places places;
  ubrk_first(iterator);
  // The end of the text stops the loop and is not recorded. UBRK_DONE is -1, which becomes the
  // largest size_t and stops it too, as with an empty text.
  for (size_t at; (at = ubrk_next(iterator)) < text.size();) places.push_back(at);
  ubrk_close(iterator);
  return places;
}

TEST(Boundaries, OfRealTextAreThoseOfIcu) {
  if (kEdition != U_UNICODE_VERSION) GTEST_SKIP() << U_UNICODE_VERSION;
  const std::tuple<const char*, ub4, UBreakIteratorType> kKinds[] = {
      {"characters", LXU_CHARACTERS, UBRK_CHARACTER},
      {"words", LXU_WORDS, UBRK_WORD},
      {"sentences", LXU_SENTENCES, UBRK_SENTENCE},
      {"lines", LXU_LINE_BREAKS, UBRK_LINE}};
  const Context context;
  for (const std::string language :
       {"am",  "ar", "bg", "bn", "cs", "cy", "da", "de", "el", "en", "es", "et", "fa", "fi",
        "fil", "fr", "gu", "he", "hi", "hr", "hu", "hy", "id", "is", "it", "ja", "ka", "km",
        "kn",  "ko", "lo", "lt", "lv", "ml", "mr", "my", "ne", "nl", "or", "pa", "pl", "pt",
        "ro",  "ru", "si", "sk", "sv", "sw", "ta", "te", "th", "tr", "uk", "ur", "vi", "zh"}) {
    const std::u16string text = typed_text(language);
    for (const auto& [name, kind, peer_kind] : kKinds) {
      // Left out altogether, while the languages below are still compared in part.
      if (language == "ja" && kind == LXU_WORDS) continue;  // ICU has a dictionary
      const Places ours = boundaries(context, text, kind);
      Places theirs = boundaries_of_icu(text, peer_kind);
      // With its other dictionaries ICU finds more.
      const bool has_dictionary =
          std::string_view("km ko lo my th zh").find(language) != std::string_view::npos;
      if (has_dictionary && (kind == LXU_WORDS || kind == LXU_LINE_BREAKS)) {
        Places common;
        // Both lists ascend, as this needs. Afterwards each of our boundaries must still be one of
        // ICU's, but ICU may have more: {2, 5} against {2, 3, 5} passes, and {2, 4} fails at 4.
        std::ranges::set_intersection(ours, theirs, std::back_inserter(common));
        theirs = common;
      }
      const auto [at, other] = std::ranges::mismatch(ours, theirs);
      if (at == ours.end() && other == theirs.end()) continue;
      // A list that has ended counts as the end of the text, so the smaller value is the first
      // place where only one side divides: {3, 7} against {3, 5} reports 5.
      const size_t place = std::min(at == ours.end() ? text.size() : *at,
                                    other == theirs.end() ? text.size() : *other);
      ADD_FAILURE() << language << " " << name << " at " << place << " in "
                    << testing::PrintToString(text.substr(place - std::min<size_t>(place, 12), 24));
    }
  }
}

}  // namespace
}  // namespace tessel::test
