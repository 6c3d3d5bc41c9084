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
  // An error ends a search as a match does.
  bool ends_path() const { return action == Action::kAccept || action == Action::kBadProgram; }
};

// All bits of a key tell in the highest ones of its product with this odd number, which is the
// golden ratio's fraction.
inline constexpr uint64_t kSpreader = 0x9E3779B97F4A7C15;

// The latest verdicts of lists on the characters that a text begins with. They share a few places,
// and threads may share them all.
class RecentVerdicts {
 public:
  void clear() { std::memset(entries_, 0, sizeof entries_); }

  // `whole` says that nothing which follows these characters matters.
  struct Question {
    TableIndex list;  // its table
    ByteSpan characters;
    bool whole;

    bool has_key() const { return characters.size() <= sizeof(uint32_t); }
    // Never 0, as a list that is looked up here has a table.
    uint64_t key() const {
      const uint64_t size = whole ? characters.size() : 0;
      return size << 48 | uint64_t{list} << 32 | code_of(characters);
    }
  };

  Verdict find(const Question& question) {
    if (!question.has_key()) return Verdict::kDepends;
    const uint64_t entry = place_of(question.key()).load(std::memory_order_relaxed);
    return entry >> 8 == question.key() ? Verdict(entry & 0xFF) : Verdict::kNotYetKnown;
  }
  void note(const Question& question, Verdict verdict) {
    const uint64_t key = question.key();
    place_of(key).store(key << 8 | static_cast<uint8_t>(verdict), std::memory_order_relaxed);
  }

 private:
  static constexpr unsigned kIndexBits = 9;

  std::atomic_ref<uint64_t> place_of(uint64_t key) {
    return std::atomic_ref(entries_[key * kSpreader >> (64 - kIndexBits)]);
  }

  uint64_t entries_[size_t{1} << kIndexBits];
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
    const auto is_missing = [&](ByteSpan literal) { return !has_bytes(text, literal); };
    return std::any_of(required.begin(), required.begin() + required_count, is_missing);
  }
  // Whether a text has no match because of how it begins.
  bool begins_otherwise(ByteSpan text) const;
  // Whether the tables tell about the characters of a text.
  bool is_made_for(ByteSpan text) const { return (groups_in(encoding, text) & ~groups) == 0; }

  // What a list with a table says of a text without shift bytes, as far as the recent verdicts
  // tell.
  Verdict recall(TableIndex list, ByteSpan text) const;
  // The same, or its verdict now. kDepends if that is up to more than a character or two. In a set
  // with shift bytes, the text is a character.
  Verdict judge(Comparer& comparer, const Step& list, ByteSpan text) const;

  std::span<const Step> steps;
  std::span<const Verdicts> tables;
  TableIndex starts = kNoTable;     // kMiss for the bytes at which no match starts, except at the
                                    // start offset
  bool only_start_offset = false;   // a search that fails there need try no other
  bool has_short_elements = false;  // the sort's have at most two characters
  TableIndex seconds = kNoTable;    // kMiss for the characters that are no element's second
  ByteSpan prefix;                  // the bytes that every match begins with, if any
  // Other bytes without which there is no match.
  std::array<ByteSpan, 4> required{};
  uint8_t required_count = 0;
  // The tables of the units that a match begins with, if it must begin where the text does.
  uint8_t opening_count = 0;
  std::array<TableIndex, 8> opening{};
  text::AnyEncoding encoding = {text::EncodingKind::kSingleByte, nullptr};
  Groups groups = 0;  // those that were looked at for the tables
  RecentVerdicts* recent = nullptr;

 private:
  ByteSpan first_element(ByteSpan text) const;
};

}  // namespace tessel::regex
