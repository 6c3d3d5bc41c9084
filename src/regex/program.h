// The records of a program, laid over its bytes. They have no alignment.
//
//   for (const Arc* arc = first_arc(regex, state); arc != nullptr; arc = arc->alternative()) {
//     if (arc->opcode == LXREG_OP_LIST) {
//       for (const ListEntry& entry : ListEntries(arc->argument())) ...
//     }
//   }
#pragma once

#include <tesselcore/regex_program.h>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "text/encoding.h"

namespace tessel::regex {

template <typename Record>
const Record& record_in(const uint8_t* bytes) {
  return *reinterpret_cast<const Record*>(bytes);
}
template <typename Record>
Record& record_in(uint8_t* bytes) {
  return *reinterpret_cast<Record*>(bytes);
}

struct [[gnu::packed]] Arc {
  uint8_t opcode;
  uint8_t flags;
  uint16_t target;
  uint16_t marker;
  uint16_t length;

  bool takes_one_unit() const { return opcode == LXREG_OP_ANY || opcode == LXREG_OP_LIST; }
  bool is_counter_check() const {
    return opcode == LXREG_OP_INTERVAL && !(flags & LXREG_INTERVAL_RESET);
  }
  ByteSpan argument() const { return byte_span(this + 1, length); }
  const uint8_t* end() const { return argument().data() + length; }
  const Arc* alternative() const {
    return marker == LXREG_ARC_MORE ? &record_in<Arc>(end()) : nullptr;
  }
  bool leads_like(const Arc& other) const {
    return opcode == other.opcode && flags == other.flags && target == other.target &&
           same_bytes(argument(), other.argument());
  }
};
static_assert(sizeof(Arc) == 8);

inline const Arc* first_arc(const lxregex& regex, size_t state) {
  return &record_in<Arc>(regex.program + regex.state_table[state]);
}

// The arc that is the whole body of a check's interval, if one is. It leads to a state whose first
// arc checks the counter again, and whose others are the ways out.
inline const Arc* sole_body(const lxregex& regex, const Arc& check) {
  const Arc* body = first_arc(regex, check.target);
  const Arc* again = first_arc(regex, body->target);
  if (body->alternative() != nullptr || !again->is_counter_check()) return nullptr;
  if (again->target != check.target) return nullptr;
  // The lazy end of a longer body stands among the ways out too. That is the same arc again, as in
  // a+?{2}, unless the body is a group that leaves no arcs of its own.
  if (regex.group_count > LXREG_MAX_CAPTURES) return nullptr;
  for (const Arc* out = again->alternative(); out != nullptr; out = out->alternative()) {
    if (out->opcode == body->opcode && same_bytes(out->argument(), body->argument()))
      return nullptr;
  }
  return body;
}

// Only the first length_for(flags) bytes are there.
struct [[gnu::packed]] IntervalArgument {
  uint16_t counter;
  uint16_t lower;
  uint16_t upper;

  static constexpr size_t length_for(unsigned flags) {
    if (flags & LXREG_INTERVAL_RESET) return offsetof(IntervalArgument, lower);
    return flags & LXREG_INTERVAL_BETWEEN ? sizeof(IntervalArgument)
                                          : offsetof(IntervalArgument, upper);
  }
};

struct [[gnu::packed]] GroupArgument {
  uint16_t number;
};

struct [[gnu::packed]] ListEntry {
  uint8_t kind;
  uint8_t unused;
  uint16_t first_length;
  uint16_t second_length;  // only a range has this field

  bool is_range() const { return kind == LXREG_ENTRY_RANGE; }
  bool is_class() const { return kind >= LXREG_ENTRY_ALNUM && kind <= LXREG_ENTRY_XDIGIT; }
  size_t head_size() const {
    return is_range() ? sizeof(ListEntry) : offsetof(ListEntry, second_length);
  }
  ByteSpan first() const { return {&kind + head_size(), first_length}; }
  ByteSpan second() const { return {&kind + sizeof(ListEntry) + first_length, second_length}; }
  size_t size() const { return head_size() + first_length + (is_range() ? second_length : 0); }

  // Whether its members are the characters from first() to last(), which may be the same.
  bool is_simple_range(const text::AnyEncoding& encoding) const {
    const auto is_one_character = [&](ByteSpan text) {
      return !text.empty() && encoding.width(text) == text.size();
    };
    return (is_range() || kind == LXREG_ENTRY_CHARACTER) && is_one_character(first()) &&
           is_one_character(last());
  }
  ByteSpan last() const { return is_range() ? second() : first(); }
};

// The entries of a list's argument, as a range that is its own iterator.
class ListEntries {
 public:
  explicit ListEntries(ByteSpan argument)
      : at_(argument.data()), end_(argument.data() + argument.size()) {}

  ListEntries begin() const { return *this; }
  const uint8_t* end() const { return end_; }

  const ListEntry& operator*() const { return record_in<ListEntry>(at_); }
  void operator++() { at_ += (**this).size(); }
  bool operator!=(const uint8_t* end) const { return at_ < end; }

 private:
  const uint8_t* at_;
  const uint8_t* end_;
};

}  // namespace tessel::regex
