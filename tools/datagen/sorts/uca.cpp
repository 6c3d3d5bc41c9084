// A UCA sort (see locale/format/uca_sort.h). An untailored one keeps the weights of its root. The
// library reorders neither scripts nor cases, so both are built into the numbers here.
#include <tesselcore/collation_value.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "base/hangul.h"
#include "base/utf16.h"
#include "locale/format/uca_sort.h"
#include "sorts/draft.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using namespace locale;
using Values = std::vector<uint32_t>;

// The widest values that fit the 10 and 6 bits that values_of() gives to these weights.
constexpr uint32_t kLastSecondary = 0x3FF;
constexpr uint32_t kLastTertiary = 0x3F;

// Turns the fixed-point weights of a census into the small integers that are stored, keeping their
// order. It refers to the census, which must outlive it.
class Numbering {
 public:
  explicit Numbering(const Census& census) : census_(census) {
    uint32_t number = 0;
    for (const auto& [group, primary] : census.primaries) {
      const bool fixed = whole_part(primary) > kFirstImplicitPrimary;
      // A primary that has not moved keeps its whole part unless earlier ones have run past it. If
      // 0x1C47 is followed by a tailored weight in its fraction, that one gets 0x1C48, and a root
      // weight 0x1C48 moves to 0x1C49. Later gaps in the root absorb the shift. Reordered scripts
      // are simply counted on from the number before.
      number = std::max<uint32_t>(number + 1, group < 0 || fixed ? whole_part(primary) : 0);
      if (!fixed && number >= kFirstImplicitPrimary) fail("there are too many primary weights");
      primaries_[primary] = number;
      // Ends up one past the number of the last variable primary, so weights tailored in among the
      // variable ones are covered too.
      if (primary < census.table.root().variable_top) variable_top_ = number + 1;
    }
    // The accents make room for the secondary weights that letters have been given.
    size_t room = 0;
    for (const auto& [primary, used] : census.secondaries) {
      if (primary != 0)
        room =
            std::max<size_t>(room, std::distance(used.upper_bound(kCommonSecondary), used.end()));
    }
    number = 0;
    for (const Weight accent : census.secondaries.at(0)) {
      // secondary_of() numbers letters upwards from the common weight, so accents start above the
      // longest such run. If some letter has two secondaries above 0x20, they become 0x21 and
      // 0x22, and an accent of 0x21 becomes 0x23 or more.
      accents_[accent] = number = std::max<uint32_t>(number + 1, whole_part(accent) + room);
    }
    if (number > kLastSecondary) fail("there are too many secondary weights");
  }

  uint16_t variable_top() const { return variable_top_; }

  Values values_of(const Elements& elements) const {
    Values values;
    for (const Element& element : elements) {
      uint32_t primary = whole_part(element.primary);
      if (element.primary != 0 && !element.is_implicit()) primary = primaries_.at(element.primary);
      // Primary 0x1C47, secondary 0x20 and tertiary 2 pack to 0x1C470802. An implicit element adds
      // a second value that has only its trail, with no lower weights.
      values.push_back(primary << 16 | secondary_of(element) << 6 | tertiary_of(element));
      if (element.is_implicit()) values.push_back(uint32_t{element.implicit_trail()} << 16);
    }
    return values;
  }

 private:
  uint32_t secondary_of(const Element& element) const {
    if (element.primary == 0) return accents_.at(element.secondary);
    const uint32_t common = whole_part(kCommonSecondary);
    // Has to come before the lookup: elements that elements_of() makes for unmapped characters are
    // not in the census, and at() would throw for them.
    if (element.secondary == kCommonSecondary) return common;
    const std::set<Weight>& used = census_.secondaries.at(element.primary);
    const auto own = used.find(element.secondary);
    // Counts outwards from the common weight: the nearest one below 0x20 becomes 0x1F, and the
    // nearest one above becomes 0x21.
    return element.secondary < kCommonSecondary
               ? common - std::distance(own, used.lower_bound(kCommonSecondary))
               : common + 1 + std::distance(used.upper_bound(kCommonSecondary), own);
  }

  // Tertiary weights are only ever compared under the same higher ones, so each such pair has its
  // own.
  uint32_t tertiary_of(const Element& element) const {
    const auto used = census_.tertiaries.find({element.primary, element.secondary});
    const auto own = census_.table.tertiary_place_of(element);
    // Implicit elements made for unmapped characters were never counted, and keep their own
    // weight.
    if (used == census_.tertiaries.end() || !used->second.contains(own))
      return whole_part(element.tertiary);
    // With upper case first, the root's numbers no longer rise in the wanted order, so places are
    // counted from the common weight. An upper-case tertiary 8 and a lower-case 2 become 2 and 3;
    // without the option they would remain 8 and 2.
    const bool renumbers = census_.table.upper_first && !element.is_implicit();
    uint32_t number = 0;
    for (auto place = used->second.begin(); place != used->second.upper_bound(own); ++place) {
      number =
          std::max<uint32_t>(number + 1, whole_part(renumbers ? kCommonTertiary : place->second));
    }
    if (number > kLastTertiary) fail("there are too many tertiary weights");
    return number;
  }

  const Census& census_;
  std::map<Weight, uint32_t> primaries_;
  std::map<Weight, uint32_t> accents_;
  uint16_t variable_top_ = 0;
};

// Contexts must be counted along with the mappings, because the numbering looks their weights up
// and throws for one it has not seen.
Census census_of(const Table& table, const Mappings& mappings) {
  Census census(table);
  for (const auto& [text, elements] : mappings) census.add(elements);
  for (const auto& [mark, contexts] : table.contexts()) {
    for (const auto& [before, elements] : contexts) census.add(elements);
  }
  return census;
}

std::u16string units_of(std::u32string_view text) {
  std::u16string units;
  for (const char32_t c : text) units += to_utf16(c);
  return units;
}

// An entry has four units. The few such vowel signs weigh as a pair and a third character.
bool is_supplementary_triple(std::u32string_view text) {
  return text.size() == 3 &&
         std::ranges::all_of(text, [](char32_t c) { return c >= kFirstSupplementary; });
}

// Writes the items of one sort into its draft. Each character gets a 32-bit entry, which is either
// its only element or a tag with an index into the item that holds the rest.
class UcaBuilder {
 public:
  UcaBuilder(const Table& table, SortDraft& draft)
      : table_(table),
        draft_(draft),
        mappings_(table.all_mappings()),
        census_(census_of(table, mappings_)),
        numbering_(census_),
        expansions_(draft.items[kUcaExpansionsItem]) {}

  void build() {
    draft_.fixed.kind = kSortKindUca | kUcaCommonSecondary32;
    draft_.fixed.further_values[kVariableTopField] = numbering_.variable_top();
    if (table_.backwards) draft_.fixed.uca_parameters |= LX_COLL_BACKWARDS_SECONDARY;
    if (table_.upper_first) draft_.fixed.uca_parameters |= LX_COLL_UPPER_FIRST;
    for (const auto& [text, elements] : mappings_) {
      if (text.size() == 1) entries_[text[0]] = entry_of(elements);
    }
    // Contractions and contexts replace the plain entries made above, and fill leaders_ and
    // followers_, which the hints depend on. The two planes are therefore written last.
    write_contractions();
    write_contexts();
    write_basic_plane();
    write_supplementary();
  }

 private:
  uint32_t entry_of(const Elements& elements) {
    const Values values = numbering_.values_of(elements);
    if (values.empty()) return 0;
    if (values.size() == 1 && is_uca_element(values[0])) return values[0];
    if (values.size() > kLongestUcaExpansion) fail("an expansion is too long");
    // A pair is stored without the low half of its second value, so that half must be zero, as it
    // is in the trail of an implicit element. Other sequences become expansions.
    if (values.size() != 2 || index_of(values[1]) != 0) return expansions_.tagged_value_of(values);
    Image& pairs = draft_.items[kUcaPairsItem];
    // Taken before the pair is added, so that it points at its first unit. It counts 16-bit units,
    // not pairs.
    const uint32_t entry =
        tagged(kTagPair, fit<uint16_t>(pairs.size() / sizeof(uint16_t), "the index of a pair"));
    pairs.add_all(std::vector{tag_of(values[0]), index_of(values[0]), tag_of(values[1])});
    return entry;
  }

  // `more` says that another entry of the same list follows. Text or elements beyond the fixed
  // arrays stop the build instead of being cut short.
  template <typename Entry>
  Entry filled_entry(std::u32string_view text, const Elements& elements, bool more) const {
    const std::u16string units = units_of(text);
    const Values values = numbering_.values_of(elements);
    Entry entry{.more = more, .element_count = static_cast<uint8_t>(values.size())};
    if (units.size() > std::size(entry.units) || values.size() > std::size(entry.elements)) {
      fail("an entry cannot hold " + to_utf8(units));
    }
    std::ranges::copy(units, entry.units);
    std::ranges::copy(values, entry.elements);
    return entry;
  }

  void write_contractions() {
    std::map<char32_t, std::vector<std::u32string>> lists;
    for (const auto& [text, elements] : mappings_) {
      if (text.size() == 1 || is_supplementary_triple(text)) continue;
      lists[text[0]].push_back(text);
      leaders_.insert(text[0]);
      followers_.insert(text.begin() + 1, text.end());
    }
    Image& item = draft_.items[kUcaContractionsItem];
    for (auto& [first, texts] : lists) {
      // The character alone joins its list as the fallback. It has the fewest units, so it sorts
      // last, and its `more` is false, which ends the list.
      texts.push_back({first});
      std::ranges::stable_sort(texts, std::greater(),
                               [](const auto& text) { return units_of(text).size(); });
      entries_[first] =
          tagged(kTagContraction, fit<uint16_t>(item.size() / sizeof(UcaContraction), "an index"));
      for (const std::u32string& text : texts) {
        auto entry = filled_entry<UcaContraction>(text, table_.elements_of(text), text.size() > 1);
        entry.length = units_of(text).size();
        item.add_record(entry, &UcaContraction::elements, &UcaContraction::units);
      }
    }
  }

  void write_contexts() {
    Image& item = draft_.items[kUcaContextsItem];
    const auto add = [&](const std::u32string& text, const Elements& elements) {
      auto entry = filled_entry<UcaContext>(text, elements, text.size() > 1);
      entry.kind = text.size() > 1 ? kContextAfterCharacter : kContextMarkAlone;
      item.add_record(entry, &UcaContext::elements, &UcaContext::units);
    };
    for (const auto& [mark, contexts] : table_.contexts()) {
      draft_.fixed.kind |= kUcaKeepsPrecedingUnits;
      // The entry of the mark now leads to its list, whose last record, added below, gives the
      // mark's weights when no listed character precedes it.
      entries_[mark] =
          tagged(kTagContext, fit<uint16_t>(item.size() / sizeof(UcaContext), "an index"));
      followers_.insert(mark);
      for (const auto& [before, elements] : contexts) {
        add({before, mark}, elements);
        // The basic plane is looked at by decomposed text, so the leader is the first character of
        // the decomposition.
        leaders_.insert(decomposed({&before, 1})[0]);
      }
      add({mark}, table_.elements_of({&mark, 1}));
    }
  }

  // For a precomposed letter such as U+00E9, `parts` is the base and its accent: it can be tabled
  // and can open, but is not alone, as it differs from its decomposition.
  uint8_t hints_of(char32_t c, const std::u32string& parts, const Elements& elements) const {
    const bool starter = u_getCombiningClass(static_cast<UChar32>(parts[0])) == 0;
    // Syllables are too many to be tabled, and the library never looks them up.
    const bool tabled = !hangul::is_syllable(c) && !table_.contexts().contains(parts[0]);
    const bool alone = tabled && starter && parts == std::u32string{c} && !leaders_.contains(c);
    const bool opens =
        starter && !followers_.contains(parts[0]) && !elements.empty() && elements[0].primary != 0;
    return (tabled ? kHintTabled : 0) | (alone ? kHintAlone : 0) | (opens ? kHintOpens : 0);
  }

  void write_basic_plane() {
    UnitValues units;
    std::ranges::fill(units.values, kUcaUnmapped);
    for (char32_t c = 0; c < kFirstSupplementary; ++c) {
      if (is_surrogate(c)) continue;
      const std::u32string parts = decomposed({&c, 1});
      const Elements elements = table_.elements_of(parts);
      units.hints[c] = hints_of(c, parts, elements);
      // Entries go first because a voiced mark with contexts has one even though it decomposes.
      // Other decomposable characters get the weights of their parts, and the rest stay unmapped.
      if (entries_.contains(c)) {
        units.values[c] = entries_.at(c);
      } else if (parts != std::u32string{c} && !hangul::is_syllable(c)) {
        units.values[c] = entry_of(elements);
      }
    }
    draft_.items[kSortHintsItem].add_all(
        units.write_mapping(draft_.items[kUcaMappingItem], sizeof(uint32_t)));
  }

  void write_supplementary() {
    Values starts;
    Values values;
    for (auto entry = entries_.lower_bound(kFirstSupplementary); entry != entries_.end(); ++entry) {
      // One start for each high surrogate, counted from the first value. U+1D165 has high index
      // 0x34 and low index 0x165: as the first entry it makes 0x35 starts of 0 and follows 0x165
      // unmapped values. The map is in ascending order, so neither resize() drops anything.
      starts.resize(high_surrogate(entry->first) % 0x400 + 1, values.size());
      values.resize(starts.back() + entry->first % 0x400, kUcaUnmapped);
      values.push_back(entry->second);
    }
    // High surrogates after the last one used start at the end of the values, so their blocks are
    // empty.
    starts.resize(kUcaSupplementaryStarts, values.size());
    draft_.items[kUcaSupplementaryItem].add_all(starts);
    draft_.items[kUcaSupplementaryItem].add_all(values);
  }

  // Members are initialized in this order, and it matters: the census is taken from mappings_, and
  // the numbering from the census.
  const Table& table_;
  SortDraft& draft_;
  Mappings mappings_;
  Census census_;
  Numbering numbering_;
  Expansions expansions_;
  std::map<char32_t, uint32_t> entries_;
  // The characters whose weights what follows may change, and those that may do so.
  std::set<char32_t> leaders_;
  std::set<char32_t> followers_;
};

}  // namespace

void add_uca_weights(const Table& table, SortDraft& draft) { UcaBuilder(table, draft).build(); }

}  // namespace tessel::datagen
