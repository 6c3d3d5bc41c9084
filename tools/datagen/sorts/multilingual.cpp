// A multilingual sort (see locale/format/multilingual_sort.h). It does not decompose its text, so
// every character is in its tables, but for the ideographs that keep their order by code.
#include <tesselcore/collation_multilingual.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/hangul.h"
#include "base/utf16.h"
#include "charset/code_page.h"
#include "locale/format/multilingual_sort.h"
#include "sorts/draft.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using namespace locale;
using Values = std::vector<uint32_t>;

// A value holds the primary weight in its upper 16 bits, the secondary in the next 8 and the
// tertiary in the last 8. Letters have the secondary 2 and accents begin at 3, so that an accent
// weighs more than a letter's own secondary.
constexpr uint32_t kLetterSecondary = 2;
constexpr uint32_t kFirstAccent = 3;
// Divides the tertiary byte: letters take 1 to 31, and punctuation with no other weight takes 32
// to 255, which is room for 224 marks.
constexpr uint32_t kLastLetterTertiary = 31;
constexpr uint32_t kLastByte = 255;
// A high surrogate stands for 1024 characters, one for each low surrogate.
constexpr size_t kPairBlock = 1024;

// Where the punctuation comes from that gets a tertiary weight alone, until those run out.
constexpr std::pair<char32_t, char32_t> kPunctuation[] = {
    {0x0000, 0x00FF}, {0x2000, 0x2044}, {0x3000, 0x303F}, {0x30A0, 0x30FB},
    {0xFF00, 0xFF65}, {0x0E00, 0x0E7F}, {0x0100, 0x0DFF}};

// Counts from the start of the set: 0 for the least member, and the size of the set for one that
// is missing. A later insertion shifts the ranks, so the set must be complete before the first
// rank is used.
template <typename Set>
uint32_t rank_in(const Set& set, const typename Set::value_type& member) {
  return std::distance(set.begin(), set.find(member));
}

// Collects the characters, contractions and contexts, numbers their weights densely, and writes
// them to the items of the draft. The writers share units_, with a value for each UTF-16 unit, and
// expansions_.
class MultilingualBuilder {
 public:
  MultilingualBuilder(const Table& table, MultilingualOptions options, SortDraft& draft)
      : table_(table),
        options_(options),
        draft_(draft),
        census_(table),
        expansions_(draft.items[kMultilingualExpansionsItem]) {}

  // The order matters. Numbers are ranks within what gather() has counted, so nothing may be
  // written before the numbering is done. Contractions and contexts replace the values that
  // write_characters() gave to their units, so they come after it, and the mapping is written
  // last, when units_ no longer changes.
  void build() {
    gather();
    number_punctuation();
    number_letters_and_accents();
    draft_.fixed.kind = kSortKindMultilingual | kMultilingualExpansions | kMultilingualPrevowels |
                        kMultilingualDirect;
    if (table_.backwards) draft_.fixed.kind |= kMultilingualReverseSecondary;
    if (options_.composes_jamo) draft_.fixed.kind |= kMultilingualJamo;
    draft_.fixed.composing_mode = 1;
    write_characters();
    write_contractions();
    write_contexts();
    write_direct_values();
    units_.write_mapping(draft_.items[kMultilingualMappingItem], 1);
  }

 private:
  void gather() {
    for (const char32_t c : assigned_code_points()) {
      // The library composes only the jamo that it does not find.
      const bool leads_syllable =
          options_.composes_jamo && c - hangul::kFirstLeading < hangul::kLeadingCount;
      Elements elements = table_.elements_of({&c, 1});
      // What is left out keeps the value 0 in units_. An implicit element follows from the code
      // itself and needs no entry.
      if (c == 0 || leads_syllable || elements == Elements{implicit_element(c)}) continue;
      census_.add(elements);
      characters_.emplace_hint(characters_.end(), c, std::move(elements));
    }
    for (const auto& [text, elements] : table_.tailored()) {
      if (text.size() == 1) continue;
      const std::u32string whole = composed(text);
      // A text that composes to one character is no contraction. One that begins beyond the basic
      // plane has no single unit whose value could lead to its run.
      if (whole.size() == 1 || whole[0] >= kFirstSupplementary) continue;
      census_.add(elements);
      contractions_[whole[0]].emplace_back(whole, elements);
    }
    for (const auto& [mark, contexts] : table_.contexts()) {
      // These elements are in no character's entry, but values_of() looks up their weights too and
      // would throw for one that was not counted.
      for (const auto& [before, elements] : contexts) census_.add(elements);
    }
  }

  void number_punctuation() {
    for (const auto& [first, last] : kPunctuation) {
      for (auto at = characters_.lower_bound(first); at->first <= last; ++at) {
        const Elements& elements = at->second;
        const bool variable = elements.size() == 1 && elements[0].primary != 0 &&
                              elements[0].primary < table_.root().variable_top;
        // Marks with the same primary and tertiary share a place. Those that come too late for the
        // 224 places are weighed like letters.
        if (variable && punctuation_.size() < kLastByte - kLastLetterTertiary) {
          punctuation_.insert({elements[0].primary, elements[0].tertiary});
        }
      }
    }
  }

  void number_letters_and_accents() {
    // Numbers begin at 1, in the order of the census, and step over the codes of marks with
    // contexts: if 0x3099 were the one such mark, the weight after 0x3098 would be 0x309A.
    uint32_t number = 0;
    for (const auto& [group, primary] : census_.primaries) {
      // A mark that follows nothing it knows has its own code for a weight.
      while (table_.contexts().contains(++number)) {
      }
      primaries_[primary] = number;
    }
    if (number >= kTagIgnored) fail("there are too many primary weights");
    // The last ones, which are those of rare scripts, may have to share a weight.
    number = kFirstAccent;
    // The first 252 accents get 3 to 254; the next one and those after it share 255.
    for (const Weight accent : census_.secondaries[0])
      accents_[accent] = std::min(number++, kLastByte);
  }

  // Letter number 5 with the second of its tertiary places gives 0x00050202. Tertiary ranks count
  // within one primary and secondary, which keeps them small; from the 31st on they share 31. With
  // base letters only, the tertiary is 1 and no accent follows.
  void append_letter(const Element& element, Values& values) const {
    const uint32_t primary = primaries_.at(element.primary) << 16 | kLetterSecondary << 8;
    if (options_.base_letters_only) return values.push_back(primary | 1);
    const auto& tertiaries = census_.tertiaries.at({element.primary, element.secondary});
    values.push_back(primary | std::min(1 + rank_in(tertiaries, table_.tertiary_place_of(element)),
                                        kLastLetterTertiary));
    // All letters have one secondary weight, so a letter that is to differ there gets an accent.
    if (element.secondary == kCommonSecondary) return;
    const uint32_t accent =
        kFirstAccent + rank_in(census_.secondaries.at(element.primary), element.secondary);
    values.push_back(uint32_t{fit<uint8_t>(accent, "a secondary weight")} << 8);
  }

  // Gives the values in the order of the elements. An ideograph in code order gives two values for
  // each UTF-16 unit, so four beyond the basic plane. A lone accent gives one value, or none with
  // base letters only.
  Values values_of(const Elements& elements) const {
    Values values;
    for (const Element& element : elements) {
      const std::pair weights(element.primary, element.tertiary);
      if (element.is_implicit()) {
        for (const uint32_t unit : to_utf16(element.implicit_code_point()))
          values.insert(values.end(), {LXUC_UNMAPPED, unit << 16});
      } else if (element.primary == 0) {
        if (!options_.base_letters_only) values.push_back(accents_.at(element.secondary) << 8);
      } else if (punctuation_.contains(weights)) {
        // The first mark gets 32, just above the letters' range, with a primary and secondary of
        // 0.
        values.push_back(kLastLetterTertiary + 1 + rank_in(punctuation_, weights));
      } else {
        append_letter(element, values);
      }
    }
    return values;
  }

  // A single value stands in the table itself; several go to the expansions item, with a tagged
  // index in their place. No values means that the character is ignored, which must be marked, as
  // a plain 0 is an empty entry.
  uint32_t entry_of(const Elements& elements) {
    const Values values = values_of(elements);
    if (values.size() > kLongestMultilingualExpansion) fail("an expansion is too long");
    if (values.empty()) return tagged(kTagIgnored, 0);
    return values.size() == 1 ? values[0] : expansions_.tagged_value_of(values);
  }

  void write_characters() {
    // The item begins with one cell per plane for the place where its blocks start; 0 there means
    // that the plane has none yet, as no block can start at 0. Blocks are added only for high
    // surrogates in use.
    Values pairs(kSupplementaryPlanes);
    for (const auto& [c, elements] : characters_) {
      if (c < kFirstSupplementary) {
        units_.values[c] = entry_of(elements);
        continue;
      }
      const size_t plane = (c >> 16) - 1;
      uint32_t& high = units_.values[high_surrogate(c)];
      if (pairs[plane] == 0) pairs[plane] = pairs.size();
      if (high == 0) {
        // The place is relative to the plane's start, so it fits 16 bits: 64 high surrogates with
        // 1024 cells each put the last block at 64512.
        high = tagged(kTagSupplementary,
                      fit<uint16_t>(pairs.size() - pairs[plane], "a place in a block"));
        pairs.resize(pairs.size() + kPairBlock);
      }
      pairs[pairs[plane] + index_of(high) + c % kPairBlock] = entry_of(elements);
    }
    draft_.items[kMultilingualSupplementaryItem].add_all(pairs);
  }

  void write_contractions() {
    Image& item = draft_.items[kMultilingualContractionsItem];
    for (auto& [first, list] : contractions_) {
      draft_.fixed.kind |= kMultilingualContractions;
      // The character alone ends its run. Sorted by falling length, "c" with "ch" gives "ch", then
      // "c", so a reader that goes from the top meets the longest match first. The last entry is
      // the one with `more` unset.
      list.emplace_back(std::u32string{first}, table_.elements_of({&first, 1}));
      std::ranges::stable_sort(list, std::greater(),
                               [](const auto& entry) { return entry.first.size(); });
      // The index is taken before the run's records are added, so it points to the first of them.
      units_.values[first] =
          tagged(kTagContraction,
                 fit<uint16_t>(item.size() / sizeof(MultilingualContraction), "an index"));
      for (const auto& [text, elements] : list) {
        MultilingualContraction entry{.value = entry_of(elements), .more = text.size() > 1};
        for (const char32_t c : text) {
          if (entry.length == sizeof entry.units) fail("a contraction is too long");
          store_big<uint16_t>(&entry.units[entry.length], fit<uint16_t>(uint32_t{c}, "a unit"));
          // The length is in bytes, two for each unit, as is the limit checked above.
          entry.length += sizeof(uint16_t);
        }
        item.add_record(entry, &MultilingualContraction::value);
      }
    }
  }

  // The mark's unit leads to a run with one record for each character before it. Each record
  // repeats the length of the run and has both units in big-endian order.
  void write_contexts() {
    Image& item = draft_.items[kMultilingualContextsItem];
    for (const auto& [mark, contexts] : table_.contexts()) {
      draft_.fixed.kind |= kMultilingualContexts;
      units_.values.at(mark) =
          tagged(kTagContext, fit<uint16_t>(item.size() / sizeof(MultilingualContext), "an index"));
      for (const auto& [before, elements] : contexts) {
        MultilingualContext entry{
            .value = entry_of(elements),
            .run_length = fit<uint8_t>(contexts.size(), "the length of a run")};
        store_big<uint16_t>(entry.key, fit<uint16_t>(uint32_t{before}, "a unit"));
        store_big<uint16_t>(entry.unit, static_cast<uint16_t>(mark));
        item.add_record(entry, &MultilingualContext::value);
      }
    }
  }

  // Each character of the first page has exactly two values here, padded with 0. One that begins a
  // contraction or needs more than two gets two zeros, as its weights cannot be given in this
  // form.
  void write_direct_values() {
    for (char32_t c = 0; c < kSortPageSize; ++c) {
      Values values;
      if (characters_.contains(c) && !contractions_.contains(c))
        values = values_of(characters_.at(c));
      if (values.size() > 2) values.clear();
      values.resize(2);
      draft_.items[kMultilingualDirectItem].add_all(values);
    }
  }

  const Table& table_;
  MultilingualOptions options_;
  SortDraft& draft_;
  Census census_;
  Expansions expansions_;
  UnitValues units_;
  std::map<char32_t, Elements> characters_;
  // By first character, without that character alone until write_contractions() adds it.
  std::map<char32_t, std::vector<std::pair<std::u32string, Elements>>> contractions_;
  std::set<std::pair<Weight, Weight>> punctuation_;  // primary and tertiary
  std::map<Weight, uint32_t> primaries_;
  // For accents that stand as elements of their own; a letter's own accent is ranked in
  // append_letter().
  std::map<Weight, uint32_t> accents_;
};

}  // namespace

void add_multilingual_weights(const Table& table, MultilingualOptions options, SortDraft& draft) {
  MultilingualBuilder(table, options, draft).build();
}

}  // namespace tessel::datagen
