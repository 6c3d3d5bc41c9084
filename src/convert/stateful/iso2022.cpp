/*
 * Reads and writes text whose members are switched by escape sequences, using each member's
 * ordinary set as an intermediate form. On the way in, decode looks for a designation, then a
 * shift, then a character, whose bytes get their prefix and high bits back before the member set
 * decodes them. On the way out, encode has a member set spell the value, and spell finds the
 * member that claims those bytes, has invoke add the sequences and strips the bytes to seven bits.
 * The state goes in by value and comes back in the result, so each call needs the one that the
 * previous call returned.
 */
#include "convert/stateful/iso2022.h"

#include <tesselcore/locale_text.h>

#include "convert/stateful/seven_bit.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

using locale::EscapeCharset;
using locale::EscapeMember;

constexpr uint8_t kHighBit = 0x80;

// In HZ a tilde begins the sequences, so a tilde of the text is doubled (RFC 1843).
constexpr uint8_t kTilde = '~';

ByteSpan designation_of(const EscapeMember& member) {
  return text::prefix(member.designation, member.designation_length);
}

ByteSpan shift_of(const EscapeMember& member) {
  return text::prefix(member.shift, member.shift_length);
}

// What precedes the bytes of the text in the intermediate form.
ByteSpan prefix_of(const EscapeMember& member) {
  // Beyond a width of 2, everything but the last two bytes is prefix: one byte for width 3, two
  // for width 4.
  if (member.intermediate_width > 2)
    return text::prefix(member.prefix, member.intermediate_width - 2);
  // At width 2 or less, a first byte from 0x80 to 0x9F, such as 8E, is a prefix with a single text
  // byte behind it. Any other value there means no prefix, and both bytes are text.
  const bool one_byte_characters = member.prefix[0] >= 0x80 && member.prefix[0] <= 0x9F;
  return {member.prefix, one_byte_characters ? 1U : 0U};
}

size_t text_width(const EscapeMember& member) {
  return member.intermediate_width <= 2 && !prefix_of(member).empty() ? 1 : 2;
}

// The bounds 0xA1 to 0xFE are the seven-bit graphic codes 0x21 to 0x7E with the high bit set.
bool is_high_graphic(uint8_t byte) { return byte > 0xA0 && byte < 0xFF; }

}  // namespace

// A state comes from the caller's area, and may be that of another text.
const EscapeMember& Iso2022::member(Index index) const {
  return set_.members[index < EscapeCharset::kMembers ? index : 0];
}

// Plain members hold single bytes that stand for themselves: ASCII, and JIS Roman.
bool Iso2022::is_plain(Index index) const {
  return index == 0 || (index == 1 && set_.id == LX_CHARSET_ISO_2022_JP);
}

uint16_t Iso2022::set_id_of(Index index) const {
  // Where single_member is set, all the members take their characters from the set of member 0.
  return member(set_.single_member != 0 ? 0 : index).set_id;
}

bool Iso2022::is_double_byte(Index index) const {
  return !is_plain(index) && member(index).intermediate_width == 2 &&
         prefix_of(member(index)).empty();
}

Element Iso2022::decode(ShiftState state, ByteSpan text, lxglo& glo) const {
  const auto* object = reinterpret_cast<const lxdcs*>(&set_);
  Index index = 0;
  if (lx2seq(object, text.data(), &index, LX_FIND_DESIGNATION, text.size())) {
    return decode_sequence(state, text, index, false, glo);
  }
  if (is_shift_sensitive() && lx2seq(object, text.data(), &index, LX_FIND_SHIFT, text.size())) {
    return decode_sequence(state, text, index, true, glo);
  }
  // The pair is only special while a plain member is active. A start of 1 skips the first tilde,
  // so the element is two bytes long and holds one tilde.
  const bool doubled_tilde = set_.id == LX_CHARSET_HZ && is_plain(state.active) &&
                             text.size() > 1 && text[0] == kTilde && text[1] == kTilde;
  return decode_character(state, text, doubled_tilde ? 1 : 0, state.active, glo);
}

Element Iso2022::decode_sequence(ShiftState state, ByteSpan text, Index index, bool is_shift,
                                 lxglo& glo) const {
  const Member& named = member(index);
  const size_t length = (is_shift ? shift_of(named) : designation_of(named)).size();
  // A sequence can be recognised by its beginning alone, so it may be longer than what is left of
  // the text.
  if (length > text.size()) return {Element::kCut};

  if (is_shift) {
    // A single shift and its character form one element: a two-byte shift before a two-byte
    // character gives four bytes. The state passes through unchanged.
    if (named.single_shift != 0) return decode_character(state, text, length, index, glo);
    // Members share their locking shift: it invokes the one that was designated.
    state.active = index != 0 && state.designated != 0 ? state.designated : index;
  } else if (!is_shift_sensitive()) {
    // Without shifts, a designation takes effect at once.
    state.active = index;
  } else if (named.single_shift == 0) {
    // The member waits for the next locking shift, unless the text is already shifted out of
    // member 0, in which case it replaces the active one immediately. A designation for a
    // single-shift member changes nothing, because its shift names the member itself.
    state.designated = index;
    if (state.active != 0) state.active = index;
  }
  return {Element::kShift, static_cast<uint8_t>(length), state};
}

Element Iso2022::decode_character(ShiftState state, ByteSpan text, size_t start, Index index,
                                  lxglo& glo) const {
  const size_t width = is_plain(index) ? 1 : text_width(member(index));
  if (!is_plain(index)) {
    // This must come before the test for a cut character. A lone line feed where two bytes are
    // wanted is a complete control character, not half of a pair.
    if (const auto misfit = decode_misfit(state, text, start, width)) return *misfit;
  }
  if (start + width > text.size()) return {Element::kCut};
  const lxdcs* set = lxhci2h(set_id_of(index), &glo);
  if (set == nullptr) return {Element::kMissingSet};

  Encoded intermediate;
  if (is_plain(index)) {
    intermediate.put(text[start]);
  } else {
    intermediate.append(prefix_of(member(index)));
    // With the prefix 8E, the text byte 31 becomes 8E B1.
    for (const uint8_t byte : text.subspan(start, width)) intermediate.put(byte | kHighBit);
  }
  // The length includes `start`, so that a single shift or the first of two tildes is consumed
  // along with the character.
  return {Element::kCharacter, static_cast<uint8_t>(start + width), state,
          text::decode_character(set, intermediate.bytes())};
}

// A member with a prefix goes before one without. Members of different sets may look alike in the
// intermediate form, so those of `set_id` are asked first.
std::optional<Iso2022::Index> Iso2022::claimant(ByteSpan text, uint16_t set_id) const {
  bool set_is_member = false;
  for (Index index = 0; index < EscapeCharset::kMembers; ++index) {
    // If `set_id` belongs to a member, only members of that set may claim the text. Otherwise all
    // those that are not plain compete.
    set_is_member |= set_id_of(index) == set_id;
  }
  std::optional<Index> without_prefix;
  for (Index index = 0; index < EscapeCharset::kMembers; ++index) {
    if (is_plain(index) || member(index).intermediate_width < 2) continue;
    if (set_is_member && set_id_of(index) != set_id) continue;
    const ByteSpan prefix = prefix_of(member(index));
    if (prefix.empty()) {
      // The first such member is only remembered, since a later one may have a prefix that
      // matches.
      if (!without_prefix.has_value()) without_prefix = index;
    } else if (same_bytes(text::prefix(text, prefix.size()), prefix)) {
      return index;
    }
  }
  return without_prefix;
}

Iso2022::Index Iso2022::double_byte_member(uint16_t set_id) const {
  constexpr uint8_t kAnyCode[] = {0xB0, 0xA1};  // no prefix is a graphic byte
  const Index index = claimant(kAnyCode, set_id).value_or(0);
  // Index 0 can mean "none" because member 0 is plain and so never a double-byte member.
  return is_double_byte(index) && member(index).single_shift == 0 ? index : 0;
}

// In a shift-sensitive set, a member that is designated but not active needs its shift alone,
// unless the caller asks for the designation again. A single-shift member is not entered in the
// state, so its sequences are written anew for each character.
void Iso2022::invoke(Index index, bool redesignates, Encoded& out) const {
  if (index == out.state.active) return;
  const Member& wanted = member(index);
  if (!is_shift_sensitive() || redesignates || index != out.state.designated) {
    out.append(designation_of(wanted));
  }
  if (is_shift_sensitive()) out.append(shift_of(wanted));
  if (wanted.single_shift == 0) out.state = {index, index};
}

// Returns to member 0 but keeps the designation, so that a later shift can go back without
// repeating it. Nothing is written if a plain member is active.
Encoded Iso2022::closing(ShiftState state) const {
  Encoded out({0, state.designated});
  if (is_plain(state.active)) return out;
  out.append(is_shift_sensitive() ? shift_of(member(0)) : designation_of(member(0)));
  return out;
}

void Iso2022::spell_plain(uint8_t byte, Encoded& out) const {
  // This assignment discards any bytes already in `out`; only its state is used.
  out = closing(out.state);
  // An escape or shift character in the text would be read back as a switch, so it becomes '?'. HZ
  // switches by tildes and lets these characters through.
  out.replaced = set_.id != LX_CHARSET_HZ && is_switch(byte);
  if (out.replaced) byte = '?';
  if (set_.id == LX_CHARSET_HZ && byte == kTilde) out.put(kTilde);
  // A designation of ISO-2022-CN holds only to the end of its line (RFC 1922).
  if (set_.id == LX_CHARSET_ISO_2022_CN && (byte == '\n' || byte == '\r')) out.state = {};
  out.put(byte);
}

size_t Iso2022::spell(ByteSpan text, uint16_t set_id, bool redesignates, Encoded& out) const {
  if (text.empty()) return 0;
  if (text[0] < kHighBit) {
    spell_plain(text[0], out);
    return 1;
  }
  const std::optional<Index> index = claimant(text, set_id);
  if (!index.has_value()) return 0;
  const size_t start = prefix_of(member(*index)).size();
  const size_t length = start + text_width(member(*index));
  // All the checks are done before invoke, so a text that is refused leaves `out` as it was.
  if (length > text.size()) return 0;
  const ByteSpan bytes = text.subspan(start, length - start);
  if (!is_high_graphic(bytes.front()) || !is_high_graphic(bytes.back())) return 0;

  invoke(*index, redesignates, out);
  for (const uint8_t byte : bytes) out.put(byte & ~kHighBit);
  // The length counts the prefix, which is not written: 8F B0 A1 is spelled 30 21 and returns 3.
  return length;
}

Encoded Iso2022::encode(ShiftState state, lxu4char value, uint8_t source_width, bool redesignates,
                        lxglo& glo) const {
  // The order runs from strictest to loosest, and the comparisons in spell_from depend on it.
  enum Likeness { kExact, kSubstitute, kReplacement };
  // Whether the set has something that is at least so like `value`, in a form that we can spell.
  Encoded out(state);
  const auto spell_from = [&](uint16_t set_id, Likeness least) {
    const lxdcs* set = lxhci2h(set_id, &glo);
    out.missing_set = set == nullptr;
    // True ends the search here too, and the caller learns of the failure from missing_set.
    if (set == nullptr) return true;
    const text::Spelling spelling = text::encode_character(set, value, source_width);
    if ((spelling.replaced && least < kReplacement) ||
        (spelling.substituted && least < kSubstitute))
      return false;
    // A separate attempt keeps the sequences of a spelling that fails out of the result.
    Encoded attempt(state);
    const size_t length = spell(spelling.bytes, set_id, redesignates, attempt);
    // A spelling counts only if one call consumes it whole.
    if (length == 0 || length != spelling.bytes.size()) return false;
    out = attempt;
    return true;
  };

  // Staying in the set that was used last saves designations.
  const uint16_t current = set_id_of(state.active != 0 ? state.active : state.designated);
  // All the sets are tried for an exact match before any may substitute, so an exact match in
  // another set beats a substitute in the current one.
  for (const Likeness least : {kExact, kSubstitute}) {
    if (spell_from(current, least)) return out;
    for (Index index = 0; index < EscapeCharset::kMembers; ++index) {
      const uint16_t other = set_id_of(index);
      // A set id of 0 is skipped, and the current set has just been tried.
      if (other != 0 && other != current && spell_from(other, least)) return out;
    }
  }
  if (!spell_from(current, kReplacement)) spell_plain('?', out);
  // This has to come last, because both ways of spelling the replacement assign `out` as a whole.
  out.replaced = true;
  return out;
}

}  // namespace tessel::convert
