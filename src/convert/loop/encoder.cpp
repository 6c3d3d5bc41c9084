/*
 * Spells one character for the destination, together with the mode changes it needs. encode()
 * first takes the set's own spelling or replacement, and builds an XML reference instead if that
 * is inexact and the rules ask for one. Results carry their bytes and the mode after them, and the
 * caller's state is not touched, so a result that does not fit can be dropped or split.
 */
#include "convert/loop/encoder.h"

#include "convert/reference.h"
#include "convert/stateful/iso2022.h"
#include "convert/stateful/japanese_escape.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

void shift_to(Side to, bool wide, Encoded& out) {
  if (!to.is(Form::kShift) || wide == (out.state.active != 0)) return;
  out.put(wide ? to.set().shift_out() : to.set().shift_in());
  out.state.active = wide;
}

Encoded encode_or_replace(Side to, ShiftState state, lxu4char value, uint8_t source_width,
                          bool redesignates, lxglo& glo) {
  if (to.is(Form::kIso2022)) {
    return Iso2022(to.set()).encode(state, value, source_width, redesignates, glo);
  }
  if (to.is(Form::kJapaneseEscape)) return japanese_escape::encode(to.set(), state, value);
  const text::Spelling spelling = text::encode_character(to.set().object(), value, source_width);
  // The replacement's byte count picks the mode here, as for any other character.
  Encoded out = encode_verbatim(to, state, spelling.bytes);
  out.replaced = spelling.replaced;
  out.substituted = spelling.substituted;
  if (!spelling.replaced || !to.is(Form::kSingleByte)) return out;
  const text::Character letter = text::substitute_for(to.set(), value, source_width);
  if (letter.empty()) return out;
  // Assigning a fresh result clears `replaced`, so a lookalike is marked only as substituted.
  // encode() still treats that as inexact and may prefer a reference.
  out = encode_verbatim(to, state, letter);
  out.substituted = true;
  return out;
}

}  // namespace

Encoded encode(Side to, ShiftState state, lxu4char value, uint8_t source_width, EncoderRules rules,
               lxglo& glo) {
  const Encoded plain = encode_or_replace(to, state, value, source_width, rules.redesignates, glo);
  // Only a reference comes back as the same character.
  const bool is_exact = !plain.replaced && !plain.substituted;
  if (is_exact || rules.references == References::kNone) return plain;

  const bool within_shift = rules.references == References::kWithinShift && to.is(Form::kShift) &&
                            (plain.state.active != 0 || is_packed_pair(value));
  // Starts again from the original state, which discards the bytes and mode of the replacement.
  Encoded out(state);
  // From single-byte mode the result is SO, SI, the reference, SO; from double-byte mode it is SI,
  // the reference, SO. Either way the text ends in double-byte mode, as after a double-byte
  // replacement.
  if (within_shift) shift_to(to, true, out);
  const Encoded closer = closing(to, out.state);
  out.append(closer.bytes());
  // The mode has to follow the appended bytes, or the shift after the reference would be left out.
  out.state = closer.state;
  uint8_t reference[kLongestReference];
  out.append({reference, write_reference(to.set(), value, reference)});
  if (within_shift) shift_to(to, true, out);
  out.replaced = true;
  return out;
}

Encoded encode_verbatim(Side to, ShiftState state, ByteSpan character) {
  Encoded out(state);
  // Length stands for mode: one byte is taken as single-byte text, so a lone half of a double-byte
  // character must not come this way.
  shift_to(to, character.size() > 1, out);
  out.append(character);
  return out;
}

Encoded closing(Side to, ShiftState state) {
  if (to.is(Form::kIso2022)) return Iso2022(to.set()).closing(state);
  if (to.is(Form::kJapaneseEscape)) return japanese_escape::closing(state);
  Encoded out(state);
  shift_to(to, false, out);
  return out;
}

}  // namespace tessel::convert
