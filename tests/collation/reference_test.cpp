// The shipped sorts against CLDR's conformance files and against ICU.
#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/uscript.h>

#include <array>
#include <fstream>
#include <map>

#include "sorting.h"
#include "support/real_text.h"
#include "support/sort_versions.h"
#include "support/unicode_files.h"

namespace tessel::test {
namespace {

// These scripts have implicit weights of their own, which the frozen formula does not know.
bool is_siniform(char32_t c) {
  UErrorCode status = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(c, &status);
  return script == USCRIPT_TANGUT || script == USCRIPT_NUSHU ||
         script == USCRIPT_KHITAN_SMALL_SCRIPT;
}

// The lines of the file stand in ascending order, so each is compared with the one before it. The
// result counts the lines that sort below their predecessor, under the line's own text or under
// "siniform".
std::map<std::string, int> descents(const std::string& file, std::string_view sort) {
  const Sorting sorting(sort, "AL16UTF16");
  std::ifstream lines("/usr/share/unicode/cldr/common/uca/CollationTest_CLDR_" + file +
                      "_SHORT.txt");
  std::map<std::string, int> counts;
  // Before the first line the predecessor is the empty text, which sorts above nothing, so that
  // line cannot count as a descent.
  std::u32string last;
  std::string last_bytes;
  std::string last_key;
  size_t pairs = 0;
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || line[0] == '#') continue;
    const std::u32string text = code_points(line);
    const std::string bytes = to_big_endian(to_utf16(text));
    const std::string key = sorting.key_of_bytes(bytes, 256);
    const int order = sign(sorting.compare_bytes(last_bytes, bytes));
    // std::string compares its characters as unsigned bytes, which is the order that keys are made
    // for. Comparison and key must agree even on lines that descend.
    EXPECT_EQ(order, sign(last_key.compare(key))) << line;
    // Either neighbour may be the one with the odd weight, so both texts are searched.
    if (order > 0) ++counts[std::ranges::any_of(last + text, is_siniform) ? "siniform" : line];
    std::tie(last, last_bytes, last_key) = std::tie(text, bytes, key);
    ++pairs;
  }
  // A file that cannot be opened yields no lines and no descents, and would otherwise look like a
  // success.
  EXPECT_GT(pairs, 100000U);
  return counts;
}

TEST(Conformance, NoLineDescendsButForTheFrozenImplicitWeights) {
  // Exact counts are expected, so a descent that goes away fails the test just as a new one does.
  std::map<std::string, int> expected = {{"siniform", 2}};
  if (with_built_versions("UCA1400") != "UCA1400") {
    // No entry of a sort holds a contraction of three supplementary characters.
    expected.insert({{"1611E 1611E 1611F 0021", 1},
                     {"1611E 1611E 16120 0021", 1},
                     {"16D63 16D67 16D67 0021", 1}});
  }
  // The NON_IGNORABLE file gives blanks and punctuation weights of their own, which is what _VN
  // asks for. The SHIFTED file goes with the sort's default.
  EXPECT_EQ(descents("NON_IGNORABLE", "UCA1400_ROOT_VN"), expected);
  EXPECT_EQ(descents("SHIFTED", "UCA1400_ROOT"), expected);
}

// The strength must fit the levels of the sort. Otherwise ICU would call two texts equal that the
// sort tells apart, or the other way round.
struct Peer {
  const char* sort;
  const char* icu_locale;
  const char* language;
  UCollationStrength strength = UCOL_TERTIARY;
};

// One character that is not a letter rules out the phrase. U8_NEXT yields a negative value for
// malformed bytes, and that is no letter either.
bool is_word(const std::string& phrase, bool alphabetic) {
  int32_t at = 0;
  for (UChar32 c; at < static_cast<int32_t>(phrase.size());) {
    U8_NEXT(phrase.data(), at, static_cast<int32_t>(phrase.size()), c);
    // Modifier letters, U+02B0 to U+02FF, are refused even where Unicode calls them alphabetic.
    // The limit at U+2000 shuts out kana, ideographs and Hangul syllables but keeps the Vietnamese
    // letters around U+1E00.
    if (!u_isalpha(c) || (c >= 0x2B0 && c <= 0x2FF) || (alphabetic && c >= 0x2000)) return false;
  }
  return true;
}

// The pairs of neighbours in ICU's order on which the sort disagrees, by comparison or by key.
std::vector<std::string> disagreements(const Peer& peer, bool words_only, bool alphabetic = false) {
  UErrorCode status = U_ZERO_ERROR;
  UCollator* icu = ucol_open(peer.icu_locale, &status);
  ucol_setStrength(icu, peer.strength);
  const auto icu_order = [&](const std::string& a, const std::string& b) {
    return ucol_strcollUTF8(icu, a.data(), a.size(), b.data(), b.size(), &status);
  };
  std::vector<std::string> texts = real_phrases(peer.language);
  std::erase_if(texts,
                [&](const std::string& text) { return words_only && !is_word(text, alphabetic); });
  // Without enough phrases an empty result would prove nothing.
  EXPECT_GT(texts.size(), 1000U);
  std::sort(texts.begin(), texts.end(),
            [&](const auto& a, const auto& b) { return icu_order(a, b) < 0; });

  const Sorting sorting(peer.sort);
  std::vector<std::string> found;
  for (size_t at = 1; at < texts.size(); ++at) {
    const std::string &a = texts[at - 1], &b = texts[at];
    // After sorting this is -1 or 0. ICU's results are -1, 0 and 1, so they can be set against the
    // sign of the sort's own.
    const int expected = icu_order(a, b);
    if (sorting.order(a, b) != expected ||
        sign(sorting.key(a).compare(sorting.key(b))) != expected) {
      // Both texts go into one string, parted by a blank. The exceptions further down are written
      // in this form.
      found.push_back(a + " " + b);
    }
  }
  ucol_close(icu);
  return found;
}

const std::vector<std::string> kNone;

TEST(AgainstIcu, UcaSortsOrderRealPhrases) {
  // Where a sort departs from three levels with weighted punctuation, its row says so to ICU too:
  // _S1 goes with UCOL_PRIMARY, and the shifted root with ka-shifted and four levels.
  const Peer peers[] = {{"UCA1400_ROOT_VN", "root", "en"},
                        {"UCA1400_ROOT_VN", "root", "vi"},
                        {"UCA1400_ROOT_VN", "root", "ru"},
                        {"UCA1400_ROOT_VN", "root", "ko"},
                        {"UCA1400_ROOT_VN", "root", "th"},
                        {"UCA1400_ROOT", "und-u-ka-shifted", "fr", UCOL_QUATERNARY},
                        {"UCA1400_SPANISH_VN", "es", "es"},
                        {"UCA1400_TSPANISH_VN", "es-u-co-trad", "es"},
                        {"UCA1400_CFRENCH_VN", "fr-CA", "fr"},
                        {"UCA1400_DANISH_VN", "da", "da"},
                        {"UCA1400_JAPANESE_S1_VN", "ja", "ja", UCOL_PRIMARY},
                        {"UCA1400_SCHINESE_VN", "zh-u-co-pinyin", "zh"},
                        {"UCA1400_SCHINESE1_VN", "zh-u-co-unihan", "zh"},
                        {"UCA1400_TCHINESE_VN", "zh-u-co-stroke", "zh_Hant"}};
  for (const Peer& peer : peers)
    EXPECT_EQ(disagreements(peer, false), kNone) << peer.sort << " " << peer.language;
  // DUCET and CLDR's root place punctuation and symbols differently, so only words can be compared
  // here.
  EXPECT_EQ(disagreements({"UCA1500_DUCET_VN", "root", "el"}, true), kNone);
  EXPECT_EQ(disagreements({"UCA1400_JAPANESE_VN", "ja", "ja"}, true), kNone);
}

TEST(AgainstIcu, MultilingualSortsOrderRealWords) {
  const Peer peers[] = {{"MULTILINGUAL", "root", "de"},
                        {"MULTILINGUAL", "root", "ru"},
                        {"MULTILINGUAL", "root", "vi"},
                        {"GENERIC_BASELETTER", "root", "fr", UCOL_PRIMARY},
                        {"MULTILINGUAL_FRENCH", "fr-CA", "fr"},
                        {"MULTILINGUAL_SPANISH", "es-u-co-trad", "es"},
                        {"MULTILINGUAL_THAI", "th", "th"},
                        {"MULTILINGUAL_KOREAN", "ko", "ko"},
                        {"MULTILINGUAL_JAPANESE", "ja", "ja"},
                        {"MULTILINGUAL_PINYIN", "zh-u-co-pinyin", "zh"},
                        {"MULTILINGUAL_STROKE", "zh-u-co-stroke", "zh_Hant"}};
  for (const Peer& peer : peers) {
    std::vector found = disagreements(peer, true);
    // The Korean phrases of CLDR 46 have an ideograph that no Korean rule orders. It comes last.
    if (peer.language == std::string_view("ko")) std::erase(found, "満 A");
    EXPECT_EQ(found, kNone) << peer.sort;
  }
}

// A monolingual sort has accents and case on one level, so case is left out of it.
TEST(AgainstIcu, MonolingualSortsOrderRealWords) {
  const std::pair<std::string, const char*> sorts[] = {
      {"GERMAN", "de"},     {"FRENCH", "fr"},    {"SPANISH", "es"},   {"SWEDISH", "sv"},
      {"NORWEGIAN", "no"},  {"DANISH", "da"},    {"FINNISH", "fi"},   {"ICELANDIC", "is"},
      {"GREEK", "el"},      {"RUSSIAN", "ru"},   {"POLISH", "pl"},    {"CZECH", "cs"},
      {"LITHUANIAN", "lt"}, {"SLOVAK", "sk"},    {"BULGARIAN", "bg"}, {"ROMANIAN", "ro"},
      {"SLOVENIAN", "sl"},  {"CROATIAN", "hr"},  {"UKRAINIAN", "uk"}, {"ESTONIAN", "et"},
      {"LATVIAN", "lv"},    {"VIETNAMESE", "vi"}};
  for (const auto& [sort, language] : sorts) {
    // The Peer holds just a pointer to the joined name. The temporary string lives until the end
    // of the full expression, and so through the whole call.
    EXPECT_EQ(
        disagreements({(sort + "_CI").c_str(), language, language, UCOL_SECONDARY}, true, true),
        kNone)
        << sort;
  }
  const Peer variants[] = {{"GERMAN_DIN_CI", "de-u-co-phonebk", "de", UCOL_SECONDARY},
                           {"SPANISH_TRADITIONAL_CI", "es-u-co-trad", "es", UCOL_SECONDARY}};
  for (const Peer& peer : variants) EXPECT_EQ(disagreements(peer, true, true), kNone) << peer.sort;
  // A row has two letters, which is too few for "dzs" and for a doubled digraph.
  std::vector hungarian = disagreements({"HUNGARIAN_CI", "hu", "hu", UCOL_SECONDARY}, true, true);
  // A pair is dropped if either of its phrases has one of these groups. Most of them are a digraph
  // doubled in its short form, as ssz is for sz and sz.
  std::erase_if(hungarian, [](const std::string& pair) {
    return std::ranges::any_of(
        std::array{"dzs", "ccs", "ddz", "ggy", "lly", "nny", "ssz", "tty", "zzs"},
        [&](const char* letters) { return pair.find(letters) != std::string::npos; });
  });
  EXPECT_EQ(hungarian, kNone);
  // Unicode's case folding is not the Turkish one, but the sort's base letters are.
  EXPECT_EQ(disagreements({"TURKISH_AI", "tr", "tr", UCOL_PRIMARY}, true, true), kNone);
}

}  // namespace
}  // namespace tessel::test
