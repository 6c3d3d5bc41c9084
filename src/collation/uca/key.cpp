// A key is written in one pass, each level into its own section of the output. The sections are
// sized for the usual share of each level, and one that runs out borrows from the others.
#include <array>

#include "collation/uca/uca.h"
#include "collation/uca/walker.h"
#include "text/outcome.h"

namespace tessel::collation::uca {
namespace {

// By level, from 0.
constexpr size_t kWeightBytes[] = {2, 2, 1, 2};
constexpr size_t kSeparatorBytes[] = {0, 2, 2, 1};
constexpr size_t kLenders[][3] = {{1, 2, 3}, {2, 0, 3}, {1, 0, 3}, {2, 1, 0}};

using LevelBytes = std::array<size_t, std::size(kWeightBytes)>;

class KeyWriter {
 public:
  explicit KeyWriter(lxucakbuf& key) : key_(key) {}

  // The usual share of each level.
  bool open(MutableByteSpan out, Level levels) {
    size_t separators = 0;
    size_t element_bytes = 0;
    for (size_t level = 0; level < levels; ++level) {
      separators += kSeparatorBytes[level];
      element_bytes += kWeightBytes[level];
    }
    if (out.size() < separators) return false;
    const size_t elements = (out.size() - separators) / element_bytes;
    LevelBytes bytes;
    std::ranges::transform(kWeightBytes, bytes.begin(),
                           [&](size_t weight) { return elements * weight; });
    place(out, levels, bytes);
    return true;
  }

  // What is left of the output falls to the last level.
  void place(MutableByteSpan out, Level levels, const LevelBytes& bytes) {
    key_.end = out.data() + out.size();
    uint8_t* place = out.data();
    for (size_t level = 0; level < levels; ++level) {
      key_.levels[level] = {place, std::fill_n(place, kSeparatorBytes[level], 0)};
      place = key_.levels[level].next + bytes[level];
    }
    std::fill(key_.levels + levels, std::end(key_.levels), lxucasection{key_.end, key_.end});
  }

  bool put_element(ub4 element, Level levels) {
    return put<0>(primary_of(element)) && (levels < kSecondary || put<1>(secondary_of(element))) &&
           (levels < kTertiary || put<2>(tertiary_of(element)));
  }

  bool put_step(const lxucastate& state, Level levels) {
    for (const ub4 element : std::span(state.elements, state.element_count)) {
      if (!put_element(element, levels)) return false;
    }
    for (const uint16_t weight : std::span(state.quaternaries, state.quaternary_count)) {
      if (!put<3>(weight)) return false;
    }
    return true;
  }

  void close(Level levels) {
    lxucasection& primaries = key_.levels[0];
    if (levels == kPrimary && primaries.next == primaries.start && primaries.next != key_.end) {
      *primaries.next++ = 0;
    }
    for (size_t level = 1; level < levels; ++level) {
      move(level, key_.levels[level - 1].next - key_.levels[level].start);
    }
    key_.end = key_.levels[levels - 1].next;
  }

 private:
  size_t room(size_t level) const {
    return (level < 3 ? key_.levels[level + 1].start : key_.end) - key_.levels[level].next;
  }

  template <size_t kLevel>
  bool put(uint16_t weight) {
    if (weight == 0) return true;
    if (room(kLevel) < kWeightBytes[kLevel] && !borrow(kLevel)) return false;
    uint8_t*& next = key_.levels[kLevel].next;
    if constexpr (kWeightBytes[kLevel] == 2) {
      store_big<uint16_t>(next, weight);
    } else {
      *next = weight;
    }
    next += kWeightBytes[kLevel];
    return true;
  }

  // Half of a lender's room at a time, or a long key would be moved for each of its weights. It is
  // always an even number of bytes, so that in the end no more and no less fits.
  [[gnu::noinline]] bool borrow(size_t level) {
    for (const size_t lender : kLenders[level]) {
      const size_t spare = room(lender);
      if (spare >= 2)
        return lend(lender, level, static_cast<ptrdiff_t>(std::max(spare / 4, size_t{1}) * 2));
    }
    // The last two levels also take each other's odd byte.
    const size_t neighbour = level == 2 ? 3 : 2;
    return level >= 2 && room(neighbour) == 1 && lend(neighbour, level, 1);
  }

  // Returns whether the borrower then has room.
  bool lend(size_t lender, size_t borrower, ptrdiff_t bytes) {
    for (size_t level = lender; level > borrower; --level) move(level, bytes);
    for (size_t level = lender + 1; level <= borrower; ++level) move(level, -bytes);
    return room(borrower) >= kWeightBytes[borrower];
  }

  void move(size_t level, ptrdiff_t distance) {
    lxucasection& section = key_.levels[level];
    copy_bytes(section.start + distance, {section.start, section.next});
    section.start += distance;
    section.next += distance;
  }

  lxucakbuf& key_;
};

// For an output without a size, of which no more than the key may be written.
[[gnu::noinline]] void open_unbounded(KeyWriter& writer, uint8_t* out, Level levels,
                                      const Rules& rules, const Source& text) {
  LevelBytes bytes{};
  TextWalker walker(rules.sort, rules.parameters, text, rules.glo);
  for (; walker.fetch(); walker.state().element_count = 0) {
    const lxucastate& state = walker.state();
    for (const ub4 element : std::span(state.elements, state.element_count)) {
      bytes[0] += primary_of(element) != 0 ? kWeightBytes[0] : 0;
      bytes[1] += secondary_of(element) != 0 ? kWeightBytes[1] : 0;
      bytes[2] += tertiary_of(element) != 0 ? kWeightBytes[2] : 0;
    }
    for (const uint16_t weight : std::span(state.quaternaries, state.quaternary_count)) {
      bytes[3] += weight != 0 ? kWeightBytes[3] : 0;
    }
  }
  size_t size = 0;
  for (size_t level = 0; level < levels; ++level) size += kSeparatorBytes[level] + bytes[level];
  writer.place({out, std::max(size, size_t{1})}, levels, bytes);
}

}  // namespace

[[gnu::flatten]] WrittenKey write_key(MutableByteSpan out, const Rules& rules, const Source& text) {
  if (text.size() == 0) return {0, 0, true};
  const Level levels = level_of(rules.parameters);
  lxucakbuf key;
  KeyWriter writer(key);
  if (text::is_unbounded(out.size())) {
    open_unbounded(writer, out.data(), levels, rules, text);
  } else if (!writer.open(out, levels)) {
    return {0, 0, false};
  }

  TextWalker walker(rules.sort, rules.parameters, text, rules.glo);
  bool fits = true;
  while (fits && walker.fetch()) {
    fits = writer.put_step(walker.state(), levels);
    walker.state().element_count = 0;
  }
  if ((rules.parameters & LX_COLL_BACKWARDS_SECONDARY) != 0) {
    lxucaReversSecondary(key.levels[1].start, key.levels[1].next);
  }
  writer.close(levels);
  return {static_cast<size_t>(key.end - out.data()), fits ? text.size() : walker.source().offset(),
          fits};
}

}  // namespace tessel::collation::uca

using namespace tessel;
using namespace tessel::collation::uca;

boolean lxucaInitKeyBufferPosition(lxucakbuf* key, void* out, size_t size, ub4 parameters,
                                   lxglo* glo) {
  if (KeyWriter(*key).open(mutable_byte_span(out, size), level_of(parameters))) return true;
  text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return false;
}

ub4 lxucaPushKeyToBuffer(lxucakbuf* key, const lxucastate* state) {
  const bool fits = KeyWriter(*key).put_step(*state, level_of(state->parameters));
  return fits ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL;
}

ub4 lxucaPushWeightToBuffer(lxucakbuf* key, ub4 element, ub4 parameters) {
  const bool fits = KeyWriter(*key).put_element(element, level_of(parameters));
  return fits ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL;
}

void lxucaReversSecondary(ub1* start, ub1* next) {
  constexpr ptrdiff_t kBytes = 2;
  // The first pair is the separator.
  for (; next - start > 2 * kBytes; start += kBytes, next -= kBytes) {
    std::swap_ranges(start + kBytes, start + 2 * kBytes, next - kBytes);
  }
}

void lxucaCompactKeyBuffer(lxucakbuf* key, ub4 parameters) {
  KeyWriter(*key).close(level_of(parameters));
}
