/*
 * Turns a window of UTF-16 units into collation values by looking the first unit up in the sort's
 * table and, where its entry says so, weighing it with its neighbours. The unit is first put into
 * a class; the class decides how many units must be at hand and which resolver weighs them. Values
 * go to the caller's array and end with a 0, so no value inside a list may be 0. Between calls the
 * caller's lookahead state carries the unread units and a record of the last letter and its
 * accents, which context entries are looked up by.
 */
#include "collation/multilingual/values.h"

#include <algorithm>

#include "base/hangul.h"
#include "collation/collator.h"

namespace tessel::collation::multilingual {
namespace {

using namespace locale;
using Window = std::span<const uint16_t>;

// Such an element weighs two units, and each may be an expansion of the longest kind. The
// comparison is strict because the final 0 needs a place too.
static_assert(2 * kLongestMultilingualExpansion < LXUC_MOST_VALUES);  // a prevowel's element

constexpr ub4 as_primary(uint16_t unit) { return ub4{unit} << 16; }

// The marker comes first and the unit's own number after it, so unmapped units are ordered among
// themselves by number: 0x1234 gives LXUC_UNMAPPED and 0x12340000.
size_t put_unmapped(uint16_t unit, ub4* values) {
  values[0] = LXUC_UNMAPPED;
  values[1] = as_primary(unit);
  return 2;
}

// The values that a table's entry stands for, if it depends on nothing more.
size_t put_values(MultilingualView sort, ub4 entry, ub4* values) {
  // Secondary and tertiary weight 1. They keep a value from being 0, which would end the list,
  // even when its primary is 0.
  constexpr ub4 kLeastWeights = 0x101;
  if (tag_of(entry) < kTagIgnored) {
    values[0] = entry;
    return entry != 0 ? 1 : 0;
  }
  // Here the entry is no single value but two primaries, one in each half, and each becomes a
  // value of its own.
  if (tag_of(entry) >= kFirstSpecialPrimary) {
    values[0] = as_primary(tag_of(entry)) | kLeastWeights;
    values[1] = as_primary(index_of(entry)) | kLeastWeights;
    return 2;
  }
  // The other tags need the units around this one, so they give no values here; the resolvers find
  // the final entry first and then call this.
  if (tag_of(entry) != kTagExpansion || !sort.has(kMultilingualExpansions)) return 0;
  const std::span expansion = sort.expansion(entry);
  // Zeros in an expansion are dropped, since a reader would take one for the end: a, 0, b is
  // written as a, b and counts 2.
  return std::remove_copy(expansion.begin(), expansion.end(), values, 0U) - values;
}

size_t put_unit(MultilingualView sort, uint16_t unit, ub4* values) {
  const ub4 entry = sort.value_of(unit);
  if (entry != 0) return put_values(sort, entry, values);
  // Stands only for unit 0, which thus gets a value even when the table has none for it; for other
  // units put_unmapped writes over it.
  values[0] = 1;
  return unit == 0 ? 1 : put_unmapped(unit, values);
}

ub4 class_of(MultilingualView sort, uint16_t unit) {
  if (sort.has(kMultilingualPrevowels) && is_prevowel(unit)) return LXUC_CLASS_PREVOWEL;
  const ub4 entry = sort.value_of(unit);
  if (entry == 0 && sort.has(kMultilingualJamo) && (unit & 0x1100) != 0) return LXUC_CLASS_JAMO;
  // A tag whose table the sort lacks makes the unit empty, so that no resolver goes on to search a
  // table that is not there.
  const auto provided = [&](uint32_t kind, ub4 result) {
    return sort.has(kind) ? result : ub4{LXUC_CLASS_EMPTY};
  };
  switch (tag_of(entry)) {
    case kTagContraction: return provided(kMultilingualContractions, LXUC_CLASS_CONTRACTION);
    case kTagExpansion: return provided(kMultilingualExpansions, LXUC_CLASS_VALUES);
    case kTagContext: return provided(kMultilingualContexts, LXUC_CLASS_CONTEXT);
    case kTagSupplementary:
      // The high half leads to the pair's entry. A low half that gets here was not taken by a
      // pair, and it weighs nothing.
      return is_high_surrogate(unit) ? LXUC_CLASS_SUPPLEMENTARY : LXUC_CLASS_EMPTY;
    default: break;
  }
  const bool weighs = tag_of(entry) < kTagIgnored || tag_of(entry) >= kFirstSpecialPrimary;
  return weighs ? LXUC_CLASS_VALUES : LXUC_CLASS_RESERVED;
}

// The entry's length is in bytes and its units are stored high byte first: a length of 4 is two
// units. The size test comes first so that the loop stays inside the window.
bool begins_with(Window window, const MultilingualContraction& entry) {
  if (entry.length / 2U > window.size()) return false;
  for (size_t at = 0; at < entry.length; at += 2) {
    if (load_big<uint16_t>(&entry.units[at]) != window[at / 2]) return false;
  }
  return true;
}

// The entry's value and its units.
std::pair<ub4, size_t> find_contraction(MultilingualView sort, Window window) {
  const ub4 mapped = sort.value_of(window[0]);
  if (tag_of(mapped) == kTagContraction) {
    // The first entry that fits wins, so a longer contraction must stand before its own prefix.
    // The run starts at the index in the unit's entry and ends after the one whose `more` is 0.
    for (const MultilingualContraction& entry : sort.contractions().subspan(index_of(mapped))) {
      if (begins_with(window, entry)) return {entry.value, entry.length / 2U};
      if (entry.more == 0) break;
    }
  }
  // One unit is consumed even if nothing fits, so that the caller moves on.
  return {as_primary(window[0]), 1};
}

// Empty if the unit has no run of its own.
std::span<const MultilingualContext> contexts_of(MultilingualView sort, uint16_t unit) {
  const ub4 mapped = sort.value_of(unit);
  if (tag_of(mapped) != kTagContext) return {};
  const std::span run = sort.contexts().subspan(index_of(mapped));
  // The run's length is read from its first entry, and only if that entry belongs to this unit.
  return run.first(load_big<uint16_t>(run[0].unit) == unit ? run[0].run_length : 0);
}

// `key` is the letter before the unit, and below it that letter's first accent.
ub4 find_in_context(MultilingualView sort, uint16_t unit, uint32_t key) {
  const auto key_of = [](const MultilingualContext& entry) {
    return load_big<uint32_t>(entry.key);
  };
  const std::span run = contexts_of(sort, unit);
  // A binary search, so a run must be sorted by key as a big-endian number.
  const auto found = std::ranges::lower_bound(run, key, {}, key_of);
  if (found != run.end() && key_of(*found) == key) return found->value;
  // Without an exact match the accent is disregarded: for key 0x30AB0301 the run's first entry
  // serves if its key is 0x30AB0000. Failing that, the unit's own number is used.
  return !run.empty() && key_of(run[0]) == (key & 0xFFFF0000) ? run[0].value : as_primary(unit);
}

// The record holds units high byte first. With a letter alone the lower half is 0; with an empty
// record the key is 0.
uint32_t context_key(const lxuclookahead& state) {
  if (state.record_bytes >= 4) return load_big<uint32_t>(state.record);
  return state.record_bytes >= 2 ? as_primary(load_big<uint16_t>(state.record)) : 0;
}

// A single accent is added to the record while there is room; any other single unit starts it
// anew. An element of several units leaves it empty, so what follows has no letter before it.
void keep_record(lxuclookahead& state, uint16_t unit, const Element& element, ub4 first_value) {
  const bool joins = element.units == 1 && is_accent(first_value);
  if (!joins || state.record_bytes > sizeof state.record - 2) state.record_bytes = 0;
  if (element.units != 1) return;
  store_big<uint16_t>(&state.record[state.record_bytes], unit);
  state.record_bytes += 2;
}

// The first entry of a contraction run speaks for the whole run and so must be its longest. Three
// jamo are a leading consonant, a vowel and a trailing consonant.
size_t units_needed(MultilingualView sort, ub4 kind, uint16_t unit) {
  switch (kind) {
    case LXUC_CLASS_CONTRACTION:
      return sort.contractions()[index_of(sort.value_of(unit))].length / 2U;
    case LXUC_CLASS_PREVOWEL:
    case LXUC_CLASS_SUPPLEMENTARY: return 2;
    case LXUC_CLASS_JAMO: return 3;
    default: return 1;
  }
}

// A unit that begins an element of several is left for the next one.
Element resolve_prevowel(MultilingualView sort, Window window, ub4* values) {
  if (window.size() < 2 ||
      !(is_thai_or_lao(window[1]) || class_of(sort, window[1]) == LXUC_CLASS_VALUES)) {
    return {LXUC_CLASS_PREVOWEL, put_unit(sort, window[0], values), 1};
  }
  // Before a Thai or Lao unit the two change places: 0x0E40 0x0E01 is weighed as 0x0E01, then
  // 0x0E40. Before another unit they keep their order, but both are still consumed.
  const size_t first = is_thai_or_lao(window[1]) ? 1 : 0;
  const size_t count = put_unit(sort, window[first], values);
  return {LXUC_CLASS_PREVOWEL, count + put_unit(sort, window[1 - first], values + count), 2};
}

Element resolve_pair(MultilingualView sort, Window window, ub4* values) {
  if (window.size() < 2 || !is_low_surrogate(window[1])) {
    return {LXUC_CLASS_SUPPLEMENTARY, put_unmapped(window[0], values), 1};
  }
  const ub4 entry = sort.value_of_pair(window[0], window[1]);
  if (entry != 0) return {LXUC_CLASS_SUPPLEMENTARY, put_values(sort, entry, values), 2};
  // A pair without an entry is weighed as two unmapped halves, which makes four values.
  const size_t count = put_unmapped(window[0], values);
  return {LXUC_CLASS_SUPPLEMENTARY, count + put_unmapped(window[1], values + count), 2};
}

// The syllable takes the place of its last jamo.
Element resolve_jamo(std::span<uint16_t> window, ub4* values) {
  size_t joined = 0;
  for (; joined + 1 < window.size(); ++joined) {
    const uint32_t syllable = hangul::compose(window[joined], window[joined + 1]);
    if (syllable == 0) break;
    // The syllable is written into the window, joined with the next unit in turn: 0x1100 0x1161
    // 0x11A8 becomes 0xAC00, then 0xAC01 in the third place.
    window[joined + 1] = syllable;
  }
  // No values yet: just the units before the syllable are consumed, two in that example, and the
  // next call weighs the syllable as an ordinary unit. A count of 0 is therefore not the end of
  // the text.
  if (joined != 0) return {LXUC_CLASS_JAMO, 0, joined};
  return {LXUC_CLASS_JAMO, put_unmapped(window[0], values), 1};
}

}  // namespace

Element classify(MultilingualView sort, uint16_t unit, ub4* values) {
  if (unit < kSortPageSize && sort.has(kMultilingualDirect)) {
    const ub4* direct = sort.direct_values(unit);
    if (direct[0] != 0 && tag_of(direct[0]) < kTagIgnored) {
      // Both places are copied whatever the count, so `values` needs room for two even for a unit
      // with one value.
      std::copy_n(direct, 2, values);
      return {LXUC_CLASS_VALUES, direct[1] != 0 ? 2U : 1U, 1};
    }
  }
  const ub4 kind = class_of(sort, unit);
  return {kind, kind == LXUC_CLASS_VALUES ? put_unit(sort, unit, values) : 0, 1};
}

ub4 first_value(MultilingualView sort, uint32_t unit) {
  ub4 values[LXUC_MOST_VALUES];
  return !is_packed_pair(unit) && classify(sort, unit, values).values != 0 ? values[0] : 0;
}

Element resolve(MultilingualView sort, std::span<uint16_t> window, lxuclookahead& state,
                bool records, ub4* values) {
  const uint16_t unit = window[0];
  Element element = classify(sort, unit, values);
  const size_t needed = units_needed(sort, element.kind, unit);
  // While more text may come, a short window is left untouched and the caller is told how many
  // units to supply. Once the text is exhausted, the resolvers must manage with what there is.
  if (window.size() < needed && state.exhausted == 0) {
    element = {element.kind, 0, 0, needed};
  } else if (element.kind == LXUC_CLASS_CONTRACTION) {
    const auto [entry, units] = find_contraction(sort, window);
    element = {element.kind, put_values(sort, entry, values), units};
  } else if (element.kind == LXUC_CLASS_CONTEXT) {
    element.values = put_values(sort, find_in_context(sort, unit, context_key(state)), values);
  } else if (element.kind == LXUC_CLASS_PREVOWEL) {
    element = resolve_prevowel(sort, window, values);
  } else if (element.kind == LXUC_CLASS_SUPPLEMENTARY) {
    element = resolve_pair(sort, window, values);
  } else if (element.kind == LXUC_CLASS_JAMO) {
    element = resolve_jamo(window, values);
  }
  values[element.values] = 0;
  // An element without values leaves the record as it is, so the letter before it still counts as
  // context for the next unit.
  if (records && element.values != 0) keep_record(state, unit, element, values[0]);
  return element;
}

}  // namespace tessel::collation::multilingual

using namespace tessel;
using namespace tessel::collation::multilingual;

// For a unit without its neighbours. If the kind returned is not LXUC_CLASS_VALUES, the list is
// empty and the unit has to go through a window.
ub4 lxucUC2key(const lxsortobj* sort, const lxuchar* units, ub4* values, size_t* count) {
  const Element element = classify(MultilingualView(sort), units[0], values);
  values[element.values] = 0;
  *count = element.values;
  return element.kind;
}

ub4 lxucGetKeys(const lxsortobj* sort, lxuclookahead* state, lxuchar* window, ub4* values,
                const lxhnd* handle, lxglo* glo) {
  const MultilingualView view(sort);
  const bool records = view.has(locale::kMultilingualContexts) ||
                       (view.composes() && text::Charset(*handle, *glo).is_unicode());
  Element element;
  values[0] = 0;
  if (state->units != 0) element = resolve(view, {window, state->units}, *state, records, values);
  state->values = element.values;
  state->units -= element.units;
  // The unread units move to the front, where the next call expects them; the caller adds new ones
  // after them.
  std::copy_n(window + element.units, element.units != 0 ? state->units : 0, window);
  state->kept = state->units;
  const size_t needed = std::max<size_t>(element.units_needed, 1);
  // What the caller should add before the next call: 2 if three units are needed and one is there,
  // 1 if the window is now empty, 0 if a unit is left and no more were asked for.
  state->wanted = needed - std::min(needed, state->units);
  return element.kind;
}

void lxucConKey(const lxsortobj* sort, const lxuclookahead* state, ub4* values,
                const lxuchar* window, size_t* used) {
  const MultilingualView view(sort);
  // The first unit is read even if the state counts none, so the window must hold at least one.
  const auto [entry, units] = find_contraction(view, {window, std::max<size_t>(state->units, 1)});
  values[put_values(view, entry, values)] = 0;
  *used = units;
}

// Returns 1, with an empty list, if the unit has no context entries, and 0 otherwise. The record
// is the letter and its first accent, high bytes first, as keep_record stores them.
ub4 lxucCsKey(const lxsortobj* sort, const ub1 record[4], const ub1 character[2], ub4* values) {
  const MultilingualView view(sort);
  const auto unit = load_big<uint16_t>(character);
  values[0] = 0;
  if (contexts_of(view, unit).empty()) return 1;
  values[put_values(view, find_in_context(view, unit, load_big<uint32_t>(record)), values)] = 0;
  return 0;
}
