// A program made ready for searching: its arcs decoded into steps, its literals folded, and tables
// that tell from one byte of the subject whether a list matches and whether a state is worth
// trying. It depends on the handle and the collation. A Planner makes it for one call, and an
// expression that is used again and again keeps one: see kept_plan.h.
#pragma once

#include <algorithm>
#include <atomic>

#include "regex/match/comparer.h"

namespace tessel::regex {

enum class Action : uint8_t {
  kAccept,
  kOpenGroup,
  kCloseGroup,
  kBadProgram,
  // Those from here on cannot follow a multi-line $.
  kBytes,    // a literal that only its own bytes match
  kLiteral,  // any other
  kAny,
  kList,
  kStartAnchor,
  kEndAnchor,
  kBackReference,
  kReset,
  kCheck,
  kNever
};

using TableIndex = uint16_t;

inline constexpr TableIndex kNoTable = 0;  // says kDepends of everything

// The flag of a folded literal that the sort takes for no other text.
inline constexpr uint8_t kEqualsOnlyItself = 1;

// An arc. Its alternative, if it has one, is the next step.
struct Step {
  Action action;
  uint8_t flags;
  bool has_alternative;
  bool is_run;  // a greedy loop over one list or period: that step itself, or the check before it
  bool enters_run;     // a reset of an interval that is one run, of at least one unit
  bool is_optional;    // a back-reference that is as good as left out when its capture is empty
  uint16_t target;     // the first step of the target state
  uint16_t number;     // of the group or the counter
  TableIndex members;  // of a list, a period or a literal: what its first character tells
  TableIndex exits;    // of a run: kMiss for the bytes where leaving it early is no use
  uint32_t lower;      // the bounds of an interval
  size_t upper;
  ByteSpan text;  // a literal, or the entries of a list

  bool takes_one_unit() const { return action == Action::kAny || action == Action::kList; }
};

// The latest verdicts of lists on characters that a table does not tell. They share a few places,
// and threads may share them all.
class RecentVerdicts {
 public:
  void clear() { std::memset(entries_, 0, sizeof entries_); }

  // What a list with a table says of the character that `text` begins with. kDepends if that is up
  // to what follows.
  Verdict recall(Comparer& comparer, const Step& list, ByteSpan text);

  // The same, or kNotYetKnown, where the plan weighs_singly.
  Verdict on(const Step& list, ByteSpan character) {
    const uint64_t key = key_of(list, character);
    const uint64_t entry = place_of(key).load(std::memory_order_relaxed);
    return entry >> 8 == key ? Verdict(entry & 0xFF) : Verdict::kNotYetKnown;
  }

 private:
  static constexpr size_t kCount = 256;

  void note(const Step& list, ByteSpan character, Verdict verdict) {
    const uint64_t key = key_of(list, character);
    place_of(key).store(key << 8 | static_cast<uint8_t>(verdict), std::memory_order_relaxed);
  }

  // Never 0, as a list that is looked up here has a table.
  static uint64_t key_of(const Step& list, ByteSpan character) {
    return uint64_t{code_of(character)} << 16 | list.members;
  }
  std::atomic_ref<uint64_t> place_of(uint64_t key) {
    return std::atomic_ref(entries_[((key >> 16) + (key >> 24) * 64 + key * 101) % kCount]);
  }

  uint64_t entries_[kCount];
};

// Whether a text has these bytes in a row. They are sought by one that is not 0 in UTF-16.
inline bool has_bytes(ByteSpan text, ByteSpan bytes) {
  const size_t telling = bytes[0] != 0 ? 0 : bytes.size() - 1;
  while (text.size() >= bytes.size()) {
    const uint8_t* first = text.data() + telling;
    const void* found = std::memchr(first, bytes[telling], text.size() - bytes.size() + 1);
    if (found == nullptr) return false;
    text = text.subspan(static_cast<const uint8_t*>(found) - first);
    if (bytes.size() == 1 || same_bytes(text.first(bytes.size()), bytes)) return true;
    text = text.subspan(1);
  }
  return false;
}

struct Plan {
  bool rules_out(ByteSpan text) const { return misses_literal(text) || begins_otherwise(text); }
  // Whether a text has no match for want of a literal.
  bool misses_literal(ByteSpan text) const {
    const auto is_missing = [&](uint16_t step) {
      const ByteSpan literal = steps[step].text;
      return !has_bytes(text, shifts.used ? literal.first(1) : literal);  // shifts may divide it
    };
    return std::any_of(required.begin(), required.begin() + required_count, is_missing);
  }
  // Whether a text has no match because of how it begins.
  bool begins_otherwise(ByteSpan text) const {
    return with_places(encoding, shifts, [&](auto places) {
      for (size_t unit = 0; unit < opening_count; ++unit, text = text.subspan(places.kUnit)) {
        if (text.size() < places.kUnit) return true;
        const Verdict verdict = tables[opening[unit]][places.of(text)];
        if (verdict != Verdict::kOneUnit) return verdict == Verdict::kMiss;
      }
      return false;
    });
  }

  std::span<const Step> steps;
  std::span<const Verdicts> tables;
  TableIndex starts = kNoTable;     // kMiss for the bytes at which no match starts, except at the
                                    // start offset
  bool only_start_offset = false;   // a search that fails there need try no other
  bool has_plain_literals = false;  // no literal is known to equal another text
  bool weighs_singly = false;       // no list is tested against more than one character
  ByteSpan prefix;                  // the bytes that every match begins with, if any
  // Other literals without which there is no match, as steps.
  std::array<uint16_t, 4> required{};
  uint8_t required_count = 0;
  // The tables of the units that a match begins with, if it must begin where the text does.
  uint8_t opening_count = 0;
  std::array<TableIndex, 8> opening{};
  text::EncodingKind encoding;
  text::ShiftBytes shifts;
  RecentVerdicts* recent = nullptr;
};

}  // namespace tessel::regex
