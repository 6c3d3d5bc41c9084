// The state machine of the second-generation sets, which mix members in the manner of ISO 2022.
//
// A designation sequence selects a member: at once or, in a shift-sensitive set, for the next
// locking shift to invoke. A member with a single shift is invoked for one character and changes no
// state. The characters of a member are those of an ordinary set, its member set, in which they
// have an intermediate form laid out as in EUC:
//
//   text 30 21 of JIS X 0212   <->   8F B0 A1 in EUC-JP
#pragma once

#include <optional>

#include "convert/loop/element.h"
#include "locale/format/escape_charset.h"

namespace tessel::convert {

class Iso2022 {
 public:
  using Index = uint8_t;

  explicit Iso2022(CharsetView set) : set_(locale::as_escape_charset(set.object())) {}

  Element decode(ShiftState state, ByteSpan text, lxglo& glo) const;
  Encoded encode(ShiftState state, lxu4char value, uint8_t source_width, bool redesignates,
                 lxglo& glo) const;
  Encoded closing(ShiftState state) const;

  // Spells the character of the member set `set_id` that `text` begins with, and returns its length
  // there. 0, with nothing added to `out`, when it is cut or no member claims it.
  size_t spell(ByteSpan text, uint16_t set_id, bool redesignates, Encoded& out) const;

  // What a loop over many characters need not ask for each of them.

  // The set that holds the member's characters.
  uint16_t set_id_of(Index index) const;
  // Whether they are single bytes that stand for themselves.
  bool is_plain(Index index) const;
  // Whether they are two bytes, and those with their high bits set are the intermediate form.
  bool is_double_byte(Index index) const;
  // The member that spells such characters of a member set; 0 if there is none.
  Index double_byte_member(uint16_t set_id) const;
  // Adds the sequences that select a member, and notes them in the state.
  void invoke(Index index, bool redesignates, Encoded& out) const;

 private:
  using Member = locale::EscapeMember;

  const Member& member(Index index) const;
  bool is_shift_sensitive() const { return (set_.flags & locale::kCharsetShiftSensitive) != 0; }

  Element decode_sequence(ShiftState state, ByteSpan text, Index index, bool is_shift,
                          lxglo& glo) const;
  Element decode_character(ShiftState state, ByteSpan text, size_t start, Index index,
                           lxglo& glo) const;

  std::optional<Index> claimant(ByteSpan text, uint16_t set_id) const;
  void spell_plain(uint8_t byte, Encoded& out) const;

  const locale::EscapeCharset& set_;
};

}  // namespace tessel::convert
