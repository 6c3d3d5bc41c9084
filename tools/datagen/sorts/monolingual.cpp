// A monolingual sort: the Latin, Greek and Cyrillic letters and the digits, in one byte for the
// letter and one for its accent and case together.
#include <tesselcore/locale_tables.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>

#include "sorts/draft.h"

namespace tessel::datagen {
namespace {

using locale::kSortPageSize;

struct Range {
  char32_t first;
  char32_t last;
};

// The letters that get a major weight; and those that are weighed only if they can share one.
constexpr Range kAlphabets[] = {{0x30, 0x17F},  {0x1A0, 0x1A1}, {0x1AF, 0x1B0},
                                {0x386, 0x3CE}, {0x400, 0x45F}, {0x490, 0x491}};
constexpr Range kVariants[] = {{0x180, 0x24F}, {0x460, 0x4FF}, {0x1E00, 0x1FFF}};

// An element with a primary weight, and the accents after it.
struct Letter {
  Weight primary;
  std::pair<std::vector<Weight>, std::vector<std::pair<Case, Weight>>> lesser;
};

// Empty for what is no letter, or more than two.
std::vector<Letter> letters_of(const Table& table, const Elements& elements) {
  std::vector<Letter> letters;
  for (const Element& element : elements) {
    if (element.primary != 0) letters.push_back({element.primary});
    if (letters.empty() || letters.size() > 2 || letters.back().primary < table.root().variable_top)
      return {};
    letters.back().lesser.first.push_back(element.secondary);
    letters.back().lesser.second.push_back(table.tertiary_place_of(element));
  }
  return letters;
}

class MonolingualBuilder {
 public:
  explicit MonolingualBuilder(const Table& table) : table_(table) {
    for (const Range range : kAlphabets) add_range(range, true);
    for (const auto& [text, elements] : table.tailored()) add_contraction(composed(text), elements);
    for (const Range range : kVariants) add_range(range, false);
  }

  void write(SortDraft& draft) const {
    std::map<uint8_t, std::array<uint8_t, kSortPageSize>> majors;
    std::map<uint8_t, std::array<uint8_t, kSortPageSize>> minors;
    std::array<uint8_t, kSortPageSize> hints{};
    for (const auto& [text, letters] : weighed_) {
      const auto code = static_cast<uint16_t>(text[0]);
      const lxweights weights = weights_of(letters[0]);
      if (text.size() == 2) {
        const lxcontraction row{code, static_cast<uint16_t>(text[1]), weights};
        draft.items[locale::kSortContractionsItem].add_record(row, &lxcontraction::code,
                                                              &lxcontraction::next_code);
        ++draft.fixed.counts[locale::kSortContractionsItem];
        draft.fixed.flags |= locale::kSortContractions;
        hints[code & 0xFF] |= locale::kHintMayContract;
        continue;
      }
      // An expansion has its first letter here too, for the readers that know no rows.
      majors[code >> 8][code & 0xFF] = weights.major;
      minors[code >> 8][code & 0xFF] = weights.minor;
      if (letters.size() == 1) continue;
      draft.items[locale::kSortExpansionsItem].add_record(
          lxexpansion{code, 0, weights, weights_of(letters[1])}, &lxexpansion::code);
      ++draft.fixed.counts[locale::kSortExpansionsItem];
      draft.fixed.flags |= locale::kSortExpansions;
      draft.fixed.info_106 = 2;
      hints[code & 0xFF] |= locale::kHintMayExpand;
    }
    add_pages(majors, locale::kSortMajorPagesItem, draft);
    add_pages(minors, locale::kSortMinorPagesItem, draft);
    draft.items[locale::kSortHintsItem].add_all(hints);
  }

 private:
  void add_range(Range range, bool may_add_majors) {
    for (char32_t c = range.first; c <= range.last; ++c) {
      if (!u_isalnum(static_cast<UChar32>(c))) continue;
      const std::vector<Letter> letters = letters_of(table_, table_.elements_of({&c, 1}));
      const auto is_known = [&](const Letter& letter) {
        return forms_.contains(table_.place_of(letter.primary));
      };
      if (may_add_majors || std::ranges::all_of(letters, is_known)) add({c}, letters);
    }
  }

  // In every mixture of cases; where the rules lack one, the first letter's case decides.
  void add_contraction(const std::u32string& text, const Elements& elements) {
    const std::vector<Letter> letters = letters_of(table_, elements);
    if (text.size() != 2 || letters.size() != 1 || !u_isalpha(static_cast<UChar32>(text[1])))
      return;
    add(text, letters);
    for (const UChar32 second : {u_tolower(text[1]), u_toupper(text[1])}) {
      weighed_.emplace(std::u32string{text[0], static_cast<char32_t>(second)}, letters);
    }
  }

  void add(const std::u32string& text, const std::vector<Letter>& letters) {
    if (letters.empty()) return;
    weighed_[text] = letters;
    for (const Letter& letter : letters)
      forms_[table_.place_of(letter.primary)].insert(letter.lesser);
  }

  lxweights weights_of(const Letter& letter) const {
    const auto major = forms_.find(table_.place_of(letter.primary));
    const auto minor = major->second.find(letter.lesser);
    // The last major weight stays free, so that every key has a next one.
    return {static_cast<uint8_t>(
                fit<uint8_t>(std::distance(forms_.begin(), major) + 2, "a major weight") - 1),
            fit<uint8_t>(std::distance(major->second.begin(), minor) + 1, "a minor weight")};
  }

  const Table& table_;
  std::map<std::u32string, std::vector<Letter>> weighed_;
  std::map<std::pair<int, Weight>, std::set<decltype(Letter::lesser)>> forms_;
};

}  // namespace

void add_monolingual_weights(const Table& table, SortDraft& draft) {
  MonolingualBuilder(table).write(draft);
}

}  // namespace tessel::datagen
