/*
 * Times the collation functions of tesselcore against ICU, strcoll_l and memcmp, over real text in
 * several languages. For each language a shuffled list of phrases is made, then the pairs that a
 * sort of it would compare; closures walk those pairs, build sort keys or sort views, and compare
 * takes ours and the peer's side by side. The closures hold pointers and references to phrases,
 * locales and collators, so these are allocated for good and not tied to the function that makes
 * them.
 */
#include <locale.h>
#include <tesselcore/collation.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sort_key.h>
#include <unicode/ucnv.h>
#include <unicode/ucol.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

#include "support/compare.h"
#include "support/growth.h"
#include "support/locale.h"
#include "support/prose.h"
#include "support/real_text.h"
#include "support/temporary_folder.h"

namespace tessel::bench {
namespace {

using Phrases = std::vector<std::string>;
using Pairs = std::vector<std::pair<const std::string*, const std::string*>>;

// The comparisons that sorting the phrases makes: near neighbours and strangers alike.
Pairs pairs_of(const Phrases& phrases) {
  // The pairs point into the caller's vector, which must neither go away nor be resized while they
  // are in use.
  std::vector<const std::string*> order;
  for (const std::string& phrase : phrases) order.push_back(&phrase);
  Pairs pairs;
  // The order is by bytes, whatever collation is timed later. std::sort may copy its comparator;
  // the capture by reference makes the copies append to one vector.
  std::sort(order.begin(), order.end(), [&](const std::string* a, const std::string* b) {
    pairs.emplace_back(a, b);
    return *a < *b;
  });
  return pairs;
}

// Each call builds a new list on the heap, so that pairs and closures can go on pointing into it.
// Sorting comes first because std::unique drops only neighbouring duplicates.
const Phrases& phrases_of(const std::string& language) {
  auto* phrases = new Phrases(test::real_phrases(language));
  std::sort(phrases->begin(), phrases->end());
  phrases->erase(std::unique(phrases->begin(), phrases->end()), phrases->end());
  // The default seed gives the same order on each run. Cutting to 1000 after the shuffle takes a
  // sample of the whole list; cutting before it would keep the phrases lowest in byte order.
  std::shuffle(phrases->begin(), phrases->end(), std::mt19937());
  phrases->resize(1000);
  return *phrases;
}

// The closure copies the vector of pairs but not the strings they point to. It returns the number
// of pairs in ascending order, so the results of the comparisons are used.
template <typename Compare>
auto over(const Pairs& pairs, Compare compare) {
  return [=] {
    int ascending = 0;
    for (const auto& [a, b] : pairs) ascending += compare(*a, *b) < 0;
    return ascending;
  };
}

// The locale is not deleted, so closures may keep its handles. The charset is written with its
// leading dot, as in ".SHIFT-JIS".
const test::Locale& locale_with(const char* sort, const char* charset = ".AL32UTF8") {
  return (new test::Locale(charset))->set(LX_ITEM_SORT, sort);
}

// Handles are fetched once, outside the timed calls. No collation id is passed here: the sort that
// locale_with set on the locale decides.
auto our_comparison(const test::Locale& locale) {
  return
      [handle = locale.handle(), glo = locale.glo()](const std::string& a, const std::string& b) {
        return lxsCmpStr(a.data(), a.size(), b.data(), b.size(), 0, handle, glo);
      };
}

void compare_uca(const std::string& language, const Phrases& phrases, const Pairs& pairs) {
  UErrorCode status = U_ZERO_ERROR;
  // No strength is set, so the root collator stays at ICU's default, tertiary.
  const UCollator* icu = ucol_open("root", &status);
  const test::Locale& locale = locale_with("UCA1400_ROOT_VN");
  compare("UCA comparison, " + language, "ucol_strcollUTF8", 1.5,
          over(pairs, our_comparison(locale)),
          over(pairs, [icu](const std::string& a, const std::string& b) {
            // Each call gets a fresh status, because ICU functions return at once when handed one
            // that already holds a failure.
            UErrorCode error = U_ZERO_ERROR;
            return ucol_strcollUTF8(icu, a.data(), a.size(), b.data(), b.size(), &error);
          }));

  // Static, so both closures write to it without capturing it and it outlives this function.
  static uint8_t key[4096];
  // ucol_getSortKey reads UTF-16, so the phrases are converted beforehand and the conversion is
  // not timed.
  std::vector<icu::UnicodeString> units;
  for (const std::string& phrase : phrases) units.push_back(icu::UnicodeString::fromUTF8(phrase));
  compare(
      "UCA keys, " + language, "ucol_getSortKey", 1,
      [&] {
        // The captured references lead to the objects that phrases_of and locale_with keep on the
        // heap, so they hold after this function returns.
        for (const std::string& text : phrases)
          lxsStrCol(key, sizeof key, text.data(), text.size(), 0, locale.handle(), locale.glo());
      },
      [=] {
        for (const auto& text : units)
          ucol_getSortKey(icu, text.getBuffer(), text.length(), key, sizeof key);
      });
}

// A section that runs out of room takes some from the others.
void compare_cut_keys() {
  const auto compare_keys = [](const char* operation, const char* sort, const char* language) {
    const test::Locale& locale = locale_with(sort);
    // The inner closure owns its text, which is fetched when the closure is made and not while it
    // is timed.
    compare_growth(operation, 32 << 10, [&](size_t size) {
      return [&locale, text = test::real_text(language, size)] {
        // Room for 131072 bytes, but the call is told of only text.size(), which is what cuts the
        // key.
        static char key[4 * (32 << 10)];
        return lxsStrCol(key, text.size(), text.data(), text.size(), 0, locale.handle(),
                         locale.glo());
      };
    });
  };
  compare_keys("UCA keys of Vietnamese text, cut to its length", "UCA1400_ROOT_VN", "vi");
  compare_keys("MULTILINGUAL keys of Japanese text, cut to its length", "MULTILINGUAL", "ja");
}

// The views are gathered anew on each run, since sorting an already sorted vector would be
// different work. The values are held by reference and must outlive the closure, and there must be
// at least one for front().
template <typename Less>
auto sorting(const Phrases& values, Less less) {
  return [&values, less] {
    std::vector<std::string_view> order(values.begin(), values.end());
    std::sort(order.begin(), order.end(), less);
    return order.front().size();
  };
}

// As an engine sorts a column: with the collation's id on every call.
void compare_sorting(const std::string& language) {
  // Name, the ICU strength set beside it, and the target for compare. Secondary strength ignores
  // case but not accents; primary ignores both.
  const std::tuple<std::string, UCollationStrength, double> collations[] = {
      {"BINARY_CI", UCOL_SECONDARY, 0.8},
      {"BINARY_AI", UCOL_PRIMARY, 1},
      {"MULTILINGUAL_CI", UCOL_SECONDARY, 1.3},
      {"UCA1400_ROOT_VN", UCOL_TERTIARY, 1.1},
      {"UCA1400_ROOT_S1_VN", UCOL_PRIMARY, 1.1}};
  const Phrases& values = *new Phrases(column_values(language));
  const test::Locale& locale = locale_with("BINARY");
  for (const auto& [name, strength, target] : collations) {
    // The name is resolved to an id once, so the sort is timed without that lookup.
    const lxcollid id = lxGetCollationID(name.data(), name.size(), locale.glo());
    UErrorCode status = U_ZERO_ERROR;
    // Each row opens its own collator: the closures keep the pointer, and a strength set for a
    // later row would change the earlier ones too.
    UCollator* icu = ucol_open("root", &status);
    ucol_setStrength(icu, strength);
    const auto ours = [id, handle = locale.handle(), glo = locale.glo()](std::string_view a,
                                                                         std::string_view b) {
      return lxsCmpStr2(a.data(), a.size(), b.data(), b.size(), 0, handle, id, glo) < 0;
    };
    const auto peer = [icu](std::string_view a, std::string_view b) {
      UErrorCode error = U_ZERO_ERROR;
      return ucol_strcollUTF8(icu, a.data(), a.size(), b.data(), b.size(), &error) < 0;
    };
    compare("sorting prose under " + name + ", " + language, "ucol_strcollUTF8", target,
            sorting(values, ours), sorting(values, peer));
  }
}

// Systems seldom have their locales compiled.
locale_t compiled_locale(const std::string& name) {
  // Static, so the compiled files stay until the program ends.
  static const test::TemporaryFolder folder;
  // The slash in the output path makes localedef write a directory there, such as en_US inside the
  // folder, and leave the system's archive alone.
  const std::string command = "localedef -f UTF-8 -i " + name + " " + folder.path() + "/" + name;
  // Has to be set before newlocale, which searches this path for the name.
  setenv("LOCPATH", folder.path().c_str(), 1);
  const locale_t locale = std::system(command.c_str()) == 0
                              ? newlocale(LC_COLLATE_MASK, name.c_str(), nullptr)
                              : nullptr;
  if (locale == nullptr) throw std::runtime_error("failed: " + command);
  return locale;
}

// The peer has to convert first.
void compare_in_shift_jis() {
  const test::Locale& binary = locale_with("BINARY", ".SHIFT-JIS");
  auto* phrases = new Phrases;
  // The phrases are encoded before they are paired, so the pairs follow the order of the Shift-JIS
  // bytes.
  for (const std::string& phrase : phrases_of("ja")) phrases->push_back(binary.encode(phrase));
  const Pairs pairs = pairs_of(*phrases);
  const std::tuple<const char*, UCollationStrength, double> sorts[] = {
      {"BINARY_CI", UCOL_SECONDARY, 0.5},
      {"MULTILINGUAL_CI", UCOL_SECONDARY, 1},
      {"UCA1400_ROOT_VN", UCOL_TERTIARY, 1}};
  for (const auto& [sort, strength, target] : sorts) {
    UErrorCode status = U_ZERO_ERROR;
    UCollator* icu = ucol_open("root", &status);
    ucol_setStrength(icu, strength);
    UConverter* converter = ucnv_open("Shift_JIS", &status);
    const auto peer = [=](const std::string& a, const std::string& b) {
      UErrorCode error = U_ZERO_ERROR;
      // Each phrase has to fit in 500 UTF-16 units.
      char16_t units[2][500];
      const auto convert = [&](const std::string& text, char16_t* out) {
        return ucnv_toUChars(converter, out, 500, text.data(), text.size(), &error);
      };
      const int32_t length = convert(a, units[0]);
      // The second text is converted while the arguments are evaluated, so its units are in place
      // before ucol_strcoll starts.
      return ucol_strcoll(icu, units[0], length, units[1], convert(b, units[1]));
    };
    compare(std::string("comparison in SHIFT-JIS under ") + sort, "ucnv and ucol_strcoll", target,
            over(pairs, our_comparison(locale_with(sort, ".SHIFT-JIS"))), over(pairs, peer));
  }
}

void compare_binary(const char* charset, double target) {
  const test::Locale& locale = locale_with("BINARY", charset);
  // All 256 strings hold the same 32 bytes, each in its own storage. Equal texts give no early
  // difference to stop at, so the comparison has to cover their whole length.
  const auto* texts = new Phrases(256, test::real_text("en", 64).substr(0, 32));
  Pairs pairs;
  for (const std::string& text : *texts) pairs.emplace_back(&text, &texts->front());
  // Adding 1 skips the dot: ".AL32UTF8" is shown as "AL32UTF8".
  compare(std::string("binary comparison of 32 bytes, ") + (charset + 1), "memcmp", target,
          over(pairs, our_comparison(locale)),
          over(pairs, [](const std::string& a, const std::string& b) {
            return std::memcmp(a.data(), b.data(), a.size());
          }));
}

}  // namespace

void add_comparisons() {
  const std::pair<std::string, std::string> languages[] = {
      {"en", "ENGLISH"}, {"fr", "FRENCH"}, {"ru", "RUSSIAN"}, {"ja", "ENGLISH"}};
  // One en_US locale serves as the peer for all four languages.
  const locale_t system_locale = compiled_locale("en_US");
  for (const auto& [language, sort] : languages) {
    const Phrases& phrases = phrases_of(language);
    const Pairs pairs = pairs_of(phrases);
    compare_sorting(language);
    compare_uca(language, phrases, pairs);
    // The suffix is joined to the sort, as in "FRENCH" + "_CI". The peer does the same full
    // comparison for all three.
    for (const auto& [strength, target] : {std::pair("", 1.0), {"_CI", 1.0}, {"_AI", 1.3}}) {
      const std::string name = sort + strength;
      compare("comparison under " + name + ", " + language, "strcoll", target,
              over(pairs, our_comparison(locale_with(name.c_str()))),
              over(pairs, [=](const std::string& a, const std::string& b) {
                return strcoll_l(a.c_str(), b.c_str(), system_locale);
              }));
    }
  }
  compare_binary(".AL32UTF8", 2);
  compare_binary(".ISO-8859-1", 2);
  compare_binary(".SHIFT-JIS", 5);
  compare_in_shift_jis();
  compare_cut_keys();
}

}  // namespace tessel::bench
