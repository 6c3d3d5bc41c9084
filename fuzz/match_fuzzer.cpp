// The laws of matching under a collation, in every kind of set.
#include <tesselcore/collation_match.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sql_like.h>

#include <deque>
#include <optional>

#include "support/fuzz_input.h"
#include "support/sort_versions.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

struct Sort {
  std::string_view name;
  bool is_monolingual = false;
};
constexpr Sort kSorts[] = {{"BINARY_CI"},
                           {"BINARY_AI"},
                           {"GERMAN_CI", true},
                           {"CZECH_AI", true},
                           {"VIETNAMESE", true},
                           {"MULTILINGUAL"},
                           {"MULTILINGUAL_CI"},
                           {"MULTILINGUAL_AI"},
                           {"MULTILINGUAL_THAI_CI"},
                           {"MULTILINGUAL_SPANISH_AI"},
                           {"MULTILINGUAL_KOREAN_CI"},
                           {"UCA1400_ROOT"},
                           {"UCA1400_ROOT_CI"},
                           {"UCA1400_ROOT_AI"},
                           {"UCA1400_ROOT_S1_VN"},
                           {"UCA1400_TSPANISH"},
                           {"UCA1400_JAPANESE_CI"},
                           {"UCA1400_SCHINESE_CI"}};

// Characters that expand, contract, combine or are ignored, which random bytes would seldom spell.
constexpr const char* kSymbols[] = {
    "a",  "A",      "c",  "h",  "e",      "s", "S",      "1",      " ",
    "-",  "\x01",   "ß",  "é",  "É",      "ấ", "\u0301", "\u0323", "и",
    "Й",  "\u0306", "국", "구", "\u11A8", "ก", "เ",      "\u0E38", "\u0E48",
    "カ", "ガ",     "漢", "⑴",  "ﬃ",      "𐐀", "𐐨",      "\u0338", "\u0F71"};

const std::deque<SetLocale>& locales() {
  static const auto* const all = [] {
    auto* made = new std::deque<SetLocale>;
    for (const SetKind& kind : kSetKinds) made->emplace_back(kind.name);
    return made;
  }();
  return *all;
}

struct Stretch {
  size_t start;
  size_t end;

  bool operator==(const Stretch&) const = default;
};

// Two texts of a set, and a collation.
class Matching {
 public:
  Matching(const SetLocale& locale, const Sort& sort, const std::string& text,
           const std::string& pattern)
      : locale_(locale), text_(text), pattern_(pattern) {
    const std::string name = with_built_versions(sort.name);
    id_ = lxGetCollationID(name.data(), name.size(), glo_);
    FUZZ_CHECK(id_ != 0);
  }

  std::optional<Stretch> find(decltype(lxpoLinMatch) matcher, ub4 flags) const {
    return find_from(open(text_), matcher, flags);
  }

  // A search rules most places out without weighing them; a test of one place does not.
  std::optional<Stretch> find_place_by_place() const {
    lxmcur place = open(text_);
    while (LXMCUR_REMAINING(&place) != 0) {
      if (const auto found = find_from(place, lxpoLinMatch, LX_MATCH_ANCHORED)) return found;
      if (lxoSkip(&place, 1, LX_TEXT_RAW | LX_UNIT_CODE_POINT, glo_) == 0) break;
    }
    return std::nullopt;
  }

  bool equals_pattern(const std::string& utf8) const {
    const ExactBuffer bytes(locale_.encode(utf8));
    return lxsCmpStr2(bytes.data(), bytes.size(), pattern_.data(), pattern_.size(), 0,
                      locale_.handle(), id_, glo_) == 0;
  }

  bool is_like() const {
    return lxkLike2(text_.data(), text_.size(), pattern_.data(), pattern_.size(), nullptr, 0, 0, 0,
                    0, 0, nullptr, 0, nullptr, locale_.handle(), id_, glo_) != 0;
  }

  // The same stretch of the text's UTF-8.
  std::optional<Stretch> in_utf8(std::optional<Stretch> found, const std::string& utf8) const {
    if (!found) return found;
    const std::string before = locale_.decode(text_.text(found->start));
    const std::string through = locale_.decode(text_.text(found->end));
    FUZZ_CHECK(utf8.starts_with(before) && utf8.starts_with(through) && before != through);
    return Stretch{before.size(), through.size()};
  }

 private:
  lxmcur open(const ExactBuffer& text) const {
    lxmcur cursor;
    lxmcpen(text.data(), text.size(), &cursor, locale_.handle(), glo_);
    return cursor;
  }

  std::optional<Stretch> find_from(lxmcur place, decltype(lxpoLinMatch) matcher, ub4 flags) const {
    lxmcur wanted = open(pattern_);
    ub4 offset = 0;
    ub4 length = 0;
    if (!matcher(&place, LXMCUR_REMAINING(&place), &wanted, LXMCUR_REMAINING(&wanted), &offset,
                 &length, flags, locale_.handle(),
                 lxpGetInternalCollationID(locale_.handle(), id_, glo_), glo_)) {
      return std::nullopt;
    }
    const size_t start = text_.size() - LXMCUR_REMAINING(&place) + offset;
    FUZZ_CHECK(length != 0 && start + length <= text_.size());
    return Stretch{start, start + length};
  }

  const SetLocale& locale_;
  lxglo* glo_ = locale_.glo();
  lxcollid id_;
  ExactBuffer text_;
  ExactBuffer pattern_;
};

// In UTF-8: those of the chosen symbols that the set has.
std::string spell(const SetLocale& locale, std::string_view choices) {
  std::string text;
  for (const uint8_t choice : choices) {
    const std::string symbol = kSymbols[choice % std::size(kSymbols)];
    if (locale.decode(locale.encode(symbol)) == symbol) text += symbol;
  }
  return text;
}

// A text of the set, made of what its bytes come to in Unicode: in UTF-16, for UTF-8 is decoded by
// copying it.
std::string well_formed(const SetLocale& locale, std::string_view bytes) {
  static const SetLocale& utf16 = *new SetLocale("AL16UTF16");
  return locale.encode(utf16.decode(utf16.encode(locale.decode(bytes))));
}

void check_laws(const SetLocale& locale, const Sort& sort, const std::string& text,
                const std::string& pattern) {
  const auto matching = [&](const std::string& in) {
    return Matching(locale, sort, locale.encode(in), locale.encode(pattern));
  };
  const Matching here = matching(text);
  const std::optional<Stretch> first = here.find(lxpoLinMatch, 0);
  FUZZ_CHECK(first == here.find_place_by_place());
  // BINARY_CI matches by case folding, which its comparison lacks.
  const auto has = [&](const char* letter) {
    return (text + pattern).find(letter) != std::string::npos;
  };
  const bool compares_alike = sort.name != "BINARY_CI" || !(has("ß") || has("ﬃ"));
  for (const std::optional<Stretch>& found :
       {first, here.find(lxpoLinMatch, LX_MATCH_MAY_START_IGNORABLE),
        here.find(lxpoLinDirMatch, LX_MATCH_PREFIX), here.find(lxpoLinDirMatch, LX_MATCH_SUFFIX)}) {
    if (const std::optional<Stretch> stretch = here.in_utf8(found, text)) {
      FUZZ_CHECK(!compares_alike ||
                 here.equals_pattern(text.substr(stretch->start, stretch->end - stretch->start)));
    }
  }
  // A multilingual key does not place punctuation and accents among unmapped characters.
  const bool equals = here.equals_pattern(text);
  const bool has_unmapped =
      sort.name.starts_with("MULTILINGUAL") &&
      (has("漢") || has("국") || has("구") || has("\u11A8") || has("𐐀") || has("𐐨"));
  // An accent next to punctuation: a UCA match may part the two, and a multilingual key does not
  // tell which comes first.
  const bool has_accent = (sort.name.starts_with("UCA") || sort.name == "MULTILINGUAL") &&
                          (has(" ") || has("-") || has("⑴")) &&
                          (has("\u0301") || has("\u0323") || has("\u0306") || has("\u0338") ||
                           has("\u0E48") || has("\u0F71"));
  FUZZ_CHECK(!compares_alike || here.is_like() == equals ||
             (equals && (has_unmapped || has_accent)));
  // Only a Thai leading vowel is joined to a digit.
  const std::string after = pattern.ends_with("เ") ? "" : "1";
  FUZZ_CHECK(matching(text + "1" + pattern + after).find(lxpoLinMatch, 0).has_value());

  static const SetLocale& utf8 = *new SetLocale("AL32UTF8");
  // UTF8 and UTFE spell these as two halves, which have no case.
  if (locale.encode("𐐀").size() > 4 && (has("𐐀") || has("𐐨"))) return;
  FUZZ_CHECK(here.in_utf8(first, text) ==
             Matching(utf8, sort, text, pattern).find(lxpoLinMatch, 0));
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  FuzzInput input(data, size);
  const size_t set = input.byte() % std::size(kSetKinds);
  const SetLocale& locale = locales()[set];
  const Sort& sort = input.pick(kSorts);
  const std::string pattern = spell(locale, input.bytes(1 + input.byte() % 4));
  const std::string text = spell(locale, input.bytes(24));
  const bool is_unicode = std::string_view(kSetKinds[set].name).find("UTF") != std::string::npos;
  const bool weighs = !sort.is_monolingual || is_unicode || locale.single_byte();
  if (weighs && !pattern.empty() && !text.empty()) check_laws(locale, sort, text, pattern);

  // Any characters at all.
  const std::string wanted = well_formed(locale, input.bytes(input.byte() % 12));
  const Matching any(locale, sort, well_formed(locale, input.bytes(100)), wanted);
  FUZZ_CHECK(any.find(lxpoLinMatch, 0) == any.find_place_by_place());
  return 0;
}
