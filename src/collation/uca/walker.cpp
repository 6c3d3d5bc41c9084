/*
 * Turns a text step by step into collation elements, which it queues in an lxucastate.
 * Walker::refill reads runs, a starter with its marks, from the source and appends them,
 * decomposed, to the state's look-ahead. Walker::step weighs what stands at the front of that, by
 * itself, as a contraction or by the kana before it, and publishes the elements. Look-ahead and
 * queue live in the state, so callers can stop between steps. The lxuca functions that take a
 * state build a ResumedWalker from it for one operation, and its destructor stores the input
 * position back.
 */
#include "collation/uca/walker.h"

#include "unicode/utf16_text.h"

namespace tessel::collation::uca {
namespace {

using namespace locale;

// Callers hold this struct themselves, so a change to its size or to the place of these fields
// must not compile.
static_assert(sizeof(lxucastate) == 5336 && offsetof(lxucastate, held) == 1048);
static_assert(offsetof(lxucastate, current) == 5080 && offsetof(lxucastate, elements) == 5184);
static_assert(offsetof(lxucastate, quaternaries) == 5256 && offsetof(lxucastate, sort) == 5296);

constexpr size_t kPrecedingUnits = 4;
constexpr size_t kMostComposedUnits = 20;
constexpr uint16_t kVoicedMark = 0x3099;
constexpr uint16_t kSemiVoicedMark = 0x309A;

// Widths are in units here.
Decoded first_of(std::span<const uint16_t> units) {
  const unicode::CodePoint first = unicode::first_code_point(units);
  return {pack_code_point(first.value), first.units};
}

// The units before the last starter; all of them if only the first character is one.
size_t before_last_starter(Canonical& canonical, std::span<const uint16_t> units) {
  // The first character is never tested, since nothing is left before it. For a, b, U+0301 the
  // result is 1, the place of the b; for a, U+0301 it is 2, the whole length.
  for (std::span rest = units; !rest.empty();) {
    const uint32_t last = pack_code_point(unicode::take_last(rest));
    if (!rest.empty() && canonical.combining_class(last) == 0) return rest.size();
  }
  return units.size();
}

// The first entry that `units` begin with.
const UcaContraction* find_entry(std::span<const UcaContraction> entries,
                                 std::span<const uint16_t> units) {
  // The first hit wins, so a list must have its longer entries before the shorter ones that they
  // begin with. The callers likewise take entries[0].length for the greatest length in the list.
  for (const UcaContraction& entry : entries) {
    if (entry.length <= units.size() &&
        std::equal(entry.units, entry.units + entry.length, units.begin())) {
      return &entry;
    }
  }
  return nullptr;
}

// The entries from `index` to the end of their list.
template <typename Entry>
std::span<const Entry> list_at(std::span<const Entry> item, size_t index) {
  // The last entry of each list must have `more` at 0, or the count runs on into the next list.
  size_t count = 1;
  while (item[index + count - 1].more != 0) ++count;
  return item.subspan(index, count);
}

template <typename Entry>
size_t copy_elements(const Entry* entry, ub4* out) {
  // The whole array of the entry is copied, whatever its count, so `out` needs room for all of it.
  // No entry means no elements.
  if (entry == nullptr) return 0;
  std::ranges::copy(entry->elements, out);
  return entry->element_count;
}

}  // namespace

Walker::Walker(lxucastate& state, const Source& source, bool starts_shifted)
    : state_(state),
      sort_(state.sort),
      source_(source),
      canonical_(*state.glo),
      variables_(sort_, state.parameters),
      starts_shifted_(starts_shifted) {
  // Only a state that has not been used yet has no position; any other goes on within its
  // look-ahead.
  if (state.current == nullptr) state.current = state.lookahead;
}

void Walker::restart() {
  source_.seek(0, starts_shifted_);
  state_.current = state_.lookahead;
  state_.available = 0;
  state_.after_variable = 0;
  state_.element_count = 0;
  state_.quaternary_count = 0;
}

bool Walker::continues_run(Decoded character) {
  return !opens(sort_, character) && !canonical_.decomposes_to_starter(character.value);
}

size_t Walker::refill(size_t least_units) {
  const size_t passed = state_.current - state_.lookahead;
  // Units already weighed are dropped here, except the last few for sorts whose weights depend on
  // the character before. weigh_in_context and is_composible can look back no further than this.
  const size_t kept = sort_.has(kUcaKeepsPrecedingUnits) ? std::min(passed, kPrecedingUnits) : 0;
  std::memmove(state_.lookahead, state_.current - kept,
               (kept + state_.available) * sizeof(lxuchar));
  state_.current = state_.lookahead + kept;

  // Only a run that alone is longer than the room is cut; its marks are then ordered piece by
  // piece.
  const size_t room =
      std::min(std::size(state_.staging),
               (std::size(state_.lookahead) - kept - state_.available) / Canonical::kMostGrowth);
  size_t count = 0;
  size_t whole_runs = 0;
  Source after_whole_runs = source_;
  for (Decoded next; (next = source_.peek()).width != 0; source_.advance(next)) {
    if (count != 0 && !continues_run(next)) {
      // With least_units at 1 this stops after one run; with the size of the staging buffer it
      // takes as many whole runs as fit.
      if (count >= least_units) break;
      whole_runs = count;
      after_whole_runs = source_;
    }
    if (count + units_in(next.value) > room) {
      // The run that did not fit is read again next time, from its start, so that its marks are
      // put in order together.
      if (whole_runs != 0) {
        count = whole_runs;
        source_ = after_whole_runs;
      }
      break;
    }
    count += store_units(next.value, state_.staging + count);
  }
  const size_t added = canonical_.decompose(
      {state_.staging, count}, state_.current + state_.available, sort_.has(kUcaKeepsHangul));
  state_.available += added;
  return added;
}

bool Walker::composes_from(const uint16_t* starter) {
  std::span<const uint16_t> units(starter, state_.current + state_.available);
  units = units.first(std::min(units.size(), kMostComposedUnits));
  // Further letters must not count, for they may compose with marks of their own.
  size_t length = first_of(units).width;
  while (length < units.size() &&
         canonical_.combining_class(first_of(units.subspan(length)).value) != 0) {
    length += first_of(units.subspan(length)).width;
  }
  // As long as the greatest stretch that is composed. For c, U+0302 two units become one, which is
  // fewer, so the answer is true; for c before h only the c is tried, and it is false.
  uint16_t composed[kMostComposedUnits];
  return canonical_.compose(units.first(length), composed) < length;
}

bool Walker::is_composible() {
  const std::span<const uint16_t> passed(state_.lookahead, state_.current);
  return !passed.empty() && composes_from(state_.current - unicode::last_code_point(passed).units);
}

// A contraction may also take a later mark of its run, unless one of the same class is in the way.
// That mark is moved up to join it.
const UcaContraction* Walker::extend(std::span<const UcaContraction> entries,
                                     const UcaContraction* match) {
  const Units units = lookahead();
  unsigned blocking_class = 0;
  for (size_t at = match->length; at < units.size() && match->length < entries[0].length;) {
    const Decoded mark = first_of(units.subspan(at));
    const unsigned combining_class = canonical_.combining_class(mark.value);
    if (combining_class == 0) break;
    // The two extra units are for a mark outside the basic plane, which takes a surrogate pair.
    uint16_t joined[std::size(UcaContraction{}.units) + 2];
    std::copy_n(match->units, match->length, joined);
    const size_t length = match->length + store_units(mark.value, joined + match->length);
    const UcaContraction* longer = find_entry(entries, {joined, length});
    // find_entry also accepts a shorter entry that `joined` begins with, hence the test of the
    // length. With an entry for a, U+0301 and the text a, U+0323, U+0301, the dot below (class
    // 220) is passed over, and the acute (class 230) is moved before it and joins. The dot is left
    // for the next step.
    if (combining_class != blocking_class && longer != nullptr && longer->length == length) {
      std::rotate(units.begin() + match->length, units.begin() + at,
                  units.begin() + at + mark.width);
      match = longer;
    } else {
      blocking_class = combining_class;
    }
    at += mark.width;
  }
  return match;
}

Walker::Found Walker::weigh_contraction(ub4 value) {
  const std::span entries =
      list_at(sort_.item<UcaContraction>(kUcaContractionsItem), index_of(value));
  struct Run {
    size_t offset;
    bool shifted;
    size_t units;
  } read_ahead[std::size(UcaContraction{}.units)];
  size_t runs = 0;
  // A contraction can reach over several runs. Each one read here is noted with its offset and
  // shift state, so that it can be given back.
  while (state_.available < entries[0].length && !source_.at_end()) {
    read_ahead[runs] = {source_.offset(), source_.shifted(), 0};
    read_ahead[runs++].units = refill(1);
  }

  const UcaContraction* match = find_entry(entries, lookahead());
  if (match != nullptr) match = extend(entries, match);
  // A last letter that composes with its marks is another letter: "ch" and a circumflex are "cĥ".
  if (match != nullptr && match->length > 1 && match->length < state_.available) {
    const unicode::CodePoint last = unicode::last_code_point(lookahead().first(match->length));
    const size_t before = match->length - last.units;
    if (before != 0 && canonical_.combining_class(pack_code_point(last.value)) == 0 &&
        composes_from(state_.current + before)) {
      match = find_entry(entries, lookahead().first(before));
    }
  }
  // If no entry matches, one character is passed without any elements.
  const size_t used = match != nullptr ? match->length : first_of(lookahead()).width;

  // Runs of which nothing was used go back, last one first, so that the source's offset stays
  // close to what has been weighed. If c, a, t are read for an entry of three units and only c is
  // used, t and then a are returned.
  for (; runs != 0 && read_ahead[runs - 1].units <= state_.available - used; --runs) {
    const Run& unused = read_ahead[runs - 1];
    source_.seek(unused.offset, unused.shifted);
    state_.available -= unused.units;
  }
  return {copy_elements(match, state_.element_room), used};
}

// The iteration marks and the prolonged-sound mark of Japanese weigh as the kana before them asks.
Walker::Found Walker::weigh_in_context(ub4 value) {
  const Units units = lookahead();
  uint16_t mark = units[0];
  size_t used = first_of(units).width;
  // Decomposition has split U+309E and U+30FE into an iteration mark and U+3099. The code point
  // after the plain mark is the voiced one, so the pair is weighed as that.
  if ((mark == 0x309D || mark == 0x30FD) && units.size() > 1 && units[1] == kVoicedMark &&
      tag_of(sort_.value_of(mark + 1)) == kTagContext) {
    value = sort_.value_of(++mark);
    used = 2;
  }
  const size_t passed = state_.current - state_.lookahead;
  uint16_t previous = passed != 0 ? state_.current[-1] : 0;
  uint16_t composed[2];
  // The kana before may be split as well: U+304B, U+3099 counts as U+304C. Its voicing mark then
  // replaces the last unit used and is left unread for the next step. There it equals `previous`,
  // and that test keeps it from being put back again.
  if ((previous == kVoicedMark || previous == kSemiVoicedMark) && mark != previous && passed >= 2 &&
      canonical_.compose({state_.current - 2, 2}, composed) == 1) {
    units[--used] = std::exchange(previous, composed[0]);  // the voicing is weighed again
  }

  const UcaContext* found = nullptr;
  for (const UcaContext& entry :
       list_at(sort_.item<UcaContext>(kUcaContextsItem), index_of(value))) {
    const bool alone = entry.kind == kContextMarkAlone && entry.units[0] == mark;
    const bool after = entry.kind == kContextAfterCharacter && passed != 0 &&
                       entry.units[0] == previous && entry.units[1] == mark;
    // An entry for the mark alone is only a fallback while an entry for the pair may still follow;
    // with nothing before the mark it is final.
    if (alone || after) found = &entry;
    if (after || (alone && passed == 0)) break;
  }
  return {copy_elements(found, state_.element_room), used};
}

std::span<const uint16_t> Walker::step() {
  if (state_.available == 0) refill(is_incremental() ? 1 : std::size(state_.staging));
  if (state_.available == 0) {
    publish(0, 0);
    return {};
  }
  const Decoded character = first_of(lookahead());
  ub4 value = 0;
  if (character.width == 2) {
    value = sort_.value_of_pair(state_.current[0], state_.current[1]);
  } else if (character.value != 0) {
    // A surrogate without its partner has no place in the tables.
    value = is_surrogate(character.value) ? kUcaUnmapped : sort_.value_of(character.value);
  }
  Found found;
  switch (tag_of(value)) {
    case kTagContraction: found = weigh_contraction(value); break;
    case kTagContext: found = weigh_in_context(value); break;
    default:
      found = {elements_of(sort_, value, character.value, state_.element_room), character.width};
  }
  // Taken before the position moves on. It points into the look-ahead, so the next refill
  // overwrites it.
  const std::span<const uint16_t> weighed = lookahead().first(found.units);
  state_.current += found.units;
  state_.available -= found.units;
  publish(found.elements, character.value);
  return weighed;
}

CallersInput::CallersInput(const lxucastate& state) {
  if (state.charset != nullptr) charset.emplace(state.charset);
}

Source CallersInput::source_of(const lxucastate& state) const {
  Source source = charset ? Source(*charset, byte_span(state.text, state.length))
                          : Source({static_cast<const lxuchar*>(state.text), state.length});
  // Lengths count bytes with a charset and units without one, but seek wants bytes: with 10 units
  // and 4 remaining, it goes 6 units on.
  const size_t read = state.length - state.remaining;
  // The input pointer saved by ~ResumedWalker marks a stop in shifted state. At the start of the
  // text the comparison does not count.
  source.seek(charset ? read : read * sizeof(lxuchar),
              read != 0 && state.saved_inputs[0] == state.input);
  return source;
}

ResumedWalker::~ResumedWalker() {
  lxucastate& kept = state();
  const UcaView sort(kept.sort);
  kept.common_secondary = sort.common_secondary();
  kept.lowest_variable = sort.lowest_variable();
  kept.decomposition = LX_DECOMPOSE_CANONICAL | (sort.has(kUcaKeepsHangul) ? LXU_KEEP_HANGUL : 0);
  // At the end the rest is cut to nothing but still points into the text, so remaining becomes 0.
  const ByteSpan rest = source().at_end() ? source().rest().last(0) : source().rest();
  kept.input = rest.data();
  kept.saved_inputs[0] = source().shifted() ? kept.input : nullptr;
  kept.wanted = 1;
  kept.remaining = charset ? rest.size() : rest.size() / sizeof(lxuchar);
}

}  // namespace tessel::collation::uca

using namespace tessel::collation;
using namespace tessel::collation::uca;

// The temporary lives to the end of the statement, so the state is written back before the
// function returns.
void lxucaGetKey(lxucastate* state) { ResumedWalker(*state).step(); }

void lxucaConvertAndDecompose(lxucastate* state) {
  const bool incremental = (state->mode & LXUCA_INCREMENTAL) != 0;
  ResumedWalker(*state).refill(incremental ? 1 : std::size(state->staging));
}

boolean lxucaIsComposible(lxucastate* state) { return ResumedWalker(*state).is_composible(); }

const lxuchar* lxucaFindLastNonCombiningChar(const lxuctx* context, const lxuchar* text,
                                             size_t length) {
  Canonical canonical(*context->glo);
  return text + before_last_starter(canonical, {text, length});
}
