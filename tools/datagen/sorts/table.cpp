/*
 * Turns text into collation elements and makes room for new weights between those of a root order.
 * A rule works on a position, a list of elements that step_before() and step_after() change in
 * place and that map() or map_in_context() then stores. Each new weight is remembered in added_,
 * so that later steps land between it and its neighbours. weigh_syllables_whole() has to run
 * before syllables are mapped, since it changes the spelling under which they are stored and
 * looked up.
 */
#include "sorts/table.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <iterator>

#include "base/hangul.h"
#include "locale/format/uca_sort.h"
#include "support/icu.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

// Half of the room after a root weight is for what follows it, half for what precedes the next.
constexpr Weight kHalf = root_weight(1) / 2;
// Leaves room for a chain of 131,072 weights, and for more between any two of them.
constexpr Weight kStep = kHalf >> 17;

constexpr char32_t kVoicedMark = 0x3099;

std::u32string normalized(const UNormalizer2* form, std::u32string_view text) {
  std::u16string units;
  for (const char32_t code_point : text) units += to_utf16(code_point);
  return code_points(
      icu_text(unorm2_normalize, form, units.data(), static_cast<int32_t>(units.size())));
}

// Text without an upper-case letter counts as lower, even if it has no letters at all: "1" is
// kLower, "A1" is kUpper and "Ab" is kMixed.
Case case_of(std::u32string_view text) {
  const bool upper =
      std::ranges::any_of(text, [](char32_t c) { return u_isupper(static_cast<UChar32>(c)); });
  const bool lower =
      std::ranges::any_of(text, [](char32_t c) { return u_islower(static_cast<UChar32>(c)); });
  if (!upper) return Case::kLower;
  return lower ? Case::kMixed : Case::kUpper;
}

}  // namespace

std::u32string decomposed(std::u32string_view text) {
  return normalized(icu_call(unorm2_getNFDInstance), text);
}
std::u32string composed(std::u32string_view text) {
  return normalized(icu_call(unorm2_getNFCInstance), text);
}

// The trail fills the 16 bits just below the whole part, which is where implicit_trail() reads it.
Element implicit_element(char32_t code_point) {
  return {root_weight(locale::implicit_lead(code_point)) |
              root_weight(locale::implicit_trail(code_point)) >> 16,
          kCommonSecondary, kCommonTertiary};
}

// The form that keys have. With whole syllables each character is decomposed by itself, since
// decomposing the text at once would break the syllables into jamo.
std::u32string Table::spelling_of(std::u32string_view text) const {
  if (!whole_syllables_ || std::ranges::none_of(text, hangul::is_syllable)) return decomposed(text);
  std::u32string spelling;
  for (const char32_t c : text)
    spelling += hangul::is_syllable(c) ? std::u32string{c} : decomposed({&c, 1});
  return spelling;
}

const Elements* Table::find(const std::u32string& text) const {
  for (const Mappings* mappings : {&tailored_, &root_.mappings}) {
    if (const auto found = mappings->find(text); found != mappings->end()) return &found->second;
  }
  return nullptr;
}

// insert() leaves existing keys alone, so a tailored mapping hides the root's.
Mappings Table::all_mappings() const {
  Mappings all = tailored_;
  all.insert(root_.mappings.begin(), root_.mappings.end());
  return all;
}

Elements Table::elements_of(std::u32string_view text) const {
  Elements all;
  for (std::u32string rest = spelling_of(text); !rest.empty();) {
    // The longest match wins, and a single character is kept even if it has no mapping, so each
    // round consumes something and the loop ends.
    std::u32string match = rest.substr(0, longest_);
    while (match.size() > 1 && find(match) == nullptr) match.pop_back();
    rest.erase(0, match.size());
    uint8_t blocking_class = 0;
    for (size_t at = 0;
         at < rest.size() && u_getCombiningClass(static_cast<UChar32>(rest[at])) != 0;) {
      const uint8_t combining_class = u_getCombiningClass(static_cast<UChar32>(rest[at]));
      // A mark may join the match across others that were skipped, unless the last one skipped has
      // its class. With classes 220 and 230 after a letter, the second can join and the first
      // stays in `rest` for a later round. After erase() the next mark is already at `at`.
      if (combining_class != blocking_class && find(match + rest[at]) != nullptr) {
        match += rest[at];
        rest.erase(at, 1);
      } else {
        blocking_class = combining_class;
        ++at;
      }
    }
    if (const Elements* elements = find(match)) {
      all.insert(all.end(), elements->begin(), elements->end());
    } else {
      all.push_back(implicit_element(match[0]));
    }
  }
  return all;
}

// Scripts missing from script_order get the index script_order.size(), as do the primaries past
// the last regular one, and so follow the listed scripts in root order.
std::pair<int, Weight> Table::place_of(Weight primary) const {
  const auto next_run = root_.scripts.upper_bound(primary);
  if (script_order.empty() || next_run == root_.scripts.begin()) return {-1, primary};
  if (primary >= root_.last_regular + root_weight(1)) return {script_order.size(), primary};
  return {std::ranges::find(script_order, std::prev(next_run)->second) - script_order.begin(),
          primary};
}

void Table::weigh_syllables_whole() {
  whole_syllables_ = true;
  Elements position;
  uint16_t leading = 0;
  for (char32_t syllable = hangul::kFirstSyllable; hangul::is_syllable(syllable); ++syllable) {
    uint16_t jamo[3];
    hangul::decompose(syllable, jamo);
    // Each leading consonant starts again from its own element, and its syllables then follow one
    // another by single steps. The root must map all of these jamo, as the result of find() is not
    // checked.
    if (std::exchange(leading, jamo[0]) != jamo[0]) position = *find({jamo[0]});
    step_after(position, kPrimaryStrength);
    tailored_[{syllable}] = position;
  }
}

// Drops the trailing elements that do not count at `strength`, then returns a reference into
// `position` itself, so writing to it changes the caller's element.
std::pair<Weight&, std::set<Weight>&> Table::weight_at(Elements& position, Strength strength) {
  const auto is_weaker = [&](const Element& element) {
    return element.primary == 0 && (strength == kPrimaryStrength ||
                                    (strength == kSecondaryStrength && element.secondary == 0));
  };
  while (!position.empty() && is_weaker(position.back())) position.pop_back();
  if (position.empty()) fail("a rule goes on from a position without weight");
  Element& last = position.back();
  if (strength == kSecondaryStrength) return {last.secondary, added_[{strength, last.primary, 0}]};
  if (strength == kTertiaryStrength)
    return {last.tertiary, added_[{strength, last.primary, last.secondary}]};
  // The fraction of an implicit weight holds its trail, so there is no room in it for added
  // weights.
  if (last.is_implicit()) fail("a rule goes on from an implicit weight");
  return {last.primary, added_[{strength, 0, 0}]};
}

void Table::step_before(Elements& position, Strength strength) {
  const auto [weight, added] = weight_at(position, strength);
  const auto at = added.lower_bound(weight);
  // The nearest lower multiple of kHalf or added weight, whichever is higher. From root weight 5
  // that is 4.5, or the last weight added between 4.5 and 5. Nothing is recorded until
  // step_after() goes on from here.
  weight = std::max((weight - 1) / kHalf * kHalf, at == added.begin() ? 0 : *std::prev(at));
}

void Table::step_after(Elements& position, Strength strength) {
  if (strength == kIdentical) return;
  const auto [weight, added] = weight_at(position, strength);
  const auto next = added.upper_bound(weight);
  // A step stays within its half. The first one from root weight 5 adds kStep; a second one from 5
  // has that new weight as its limit and takes 15/16 of the gap.
  const Weight limit =
      std::min((weight / kHalf + 1) * kHalf, next == added.end() ? UINT64_MAX : *next);
  const Weight gap = limit - weight;
  if (gap < 16) fail("there is no room between two weights");
  // Rules return to a root weight again and again, so most of the room is left on that side.
  weight += std::min(kStep, weight % kHalf == 0 ? gap - gap / 16 : gap / 2);
  added.insert(weight);
  if (strength == kPrimaryStrength) position.back().secondary = kCommonSecondary;
  if (strength != kTertiaryStrength) position.back().tertiary = kCommonTertiary;
}

void Table::map(std::u32string_view text, Elements elements) {
  const std::u32string spelling = spelling_of(text);
  for (Element& element : elements)
    element.letter_case = element.primary != 0 ? case_of(spelling) : Case::kLower;
  // elements_of() tries no contiguous match longer than this, so it has to grow with the
  // tailoring.
  longest_ = std::max(longest_, spelling.size());
  tailored_[spelling] = std::move(elements);
}

void Table::map_in_context(char32_t before, char32_t mark, Elements elements) {
  contexts_[mark][before] = elements;
  // The library looks a voiced mark up as one character, so it needs the same contexts.
  const std::u32string voiced = composed(std::u32string{mark, kVoicedMark});
  // Only a mark that composes with the voiced mark goes on, as U+309D does to U+309E. emplace()
  // keeps a context that the voiced character already has.
  if (voiced.size() != 1 || elements.size() != 1) return;
  std::ranges::copy(elements_of({&kVoicedMark, 1}), std::back_inserter(elements));
  contexts_[voiced[0]].emplace(before, elements);
}

void Census::add(const Elements& elements) {
  for (const Element& element : elements) {
    if (element.primary != 0 && !element.is_implicit())
      primaries.insert(table.place_of(element.primary));
    secondaries[element.primary].insert(element.secondary);
    tertiaries[{element.primary, element.secondary}].insert(table.tertiary_place_of(element));
  }
}

}  // namespace tessel::datagen
