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
  explicit Iso2022(CharsetView set) : set_(locale::as_escape_charset(set.object())) {}

  Element decode(ShiftState state, ByteSpan text, lxglo& glo) const;
  Encoded encode(ShiftState state, lxu4char value, uint8_t source_width, bool redesignates,
                 lxglo& glo) const;
  Encoded closing(ShiftState state) const;

  // Spells the character of the member set `set_id` that `text` begins with, and returns its length
  // there. 0, with nothing added to `out`, when it is cut or no member claims it.
  size_t spell(ByteSpan text, uint16_t set_id, bool redesignates, Encoded& out) const;

 private:
  using Member = locale::EscapeMember;
  using Index = uint8_t;

  const Member& member(Index index) const;
  bool is_shift_sensitive() const { return (set_.flags & locale::kCharsetShiftSensitive) != 0; }
  bool is_plain(Index index) const;
  uint16_t set_id_of(Index index) const;

  Element decode_sequence(ShiftState state, ByteSpan text, Index index, bool is_shift,
                          lxglo& glo) const;
  Element decode_character(ShiftState state, ByteSpan text, size_t start, Index index,
                           lxglo& glo) const;

  std::optional<Index> claimant(ByteSpan text, uint16_t set_id) const;
  void invoke(Index index, bool redesignates, Encoded& out) const;
  void spell_plain(uint8_t byte, Encoded& out) const;

  const locale::EscapeCharset& set_;
};

}  // namespace tessel::convert
