/*
 * Drives a conversion from source to destination, within limits on room and characters. run()
 * alternates bulk runs with step(), which decodes one element, translates it and moves both sides
 * on only if the result fits. When it does not, element_ and encoded_ still describe the blocked
 * character, for drop() or split() to deal with. Modes and character counts carry over when feed()
 * or aim() changes a buffer, and report() turns the last stop into a status.
 */
#include "convert/loop/transcoder.h"

#include <tesselcore/convert.h>

#include "convert/bulk/runs.h"

namespace tessel::convert {

Stop Transcoder::run() {
  for (bool stepped = false;; stepped = true) {
    // One exceptional character is often followed by another, and a run costs more to try. It has
    // also looked beyond any number of shift bytes and sequences, and found nothing for it there.
    const bool after_shift = stepped && element_.kind == Element::kShift;
    if (!encoded_.replaced && !is_packed_pair(element_.value) && !after_shift) {
      convert_runs(stepped);
    }
    if (read() == in_.size()) return Stop::kEnd;
    const Stop stop = step();
    if (stop != Stop::kNone) return stop;
  }
}

Stop Transcoder::run_to_end() {
  const Stop stop = run();
  if (stop != Stop::kFull) return stop;
  // With no room left, a source that holds only part of a character is reported as cut, since more
  // room would not help. One byte left of a 2-byte unit is such a case.
  const bool in_units = from_.is_in_units() || from_.is(Form::kCommonCode);
  const bool wants_no_room = in_units ? rest().size() == 1 : to_.is_native() && at_cut();
  return wants_no_room ? Stop::kCut : stop;
}

void Transcoder::convert_runs(bool after_exception) {
  const bool has_modes = from_.has_state() || to_.has_state();
  // Sets with modes get bulk runs only for pairs that has_modal_runs() accepts, and not for
  // verbatim copies; step() does the rest.
  if (has_modes && (rules_.verbatim || !has_modal_runs(from_, to_))) return;
  // A null output means that bytes are only counted; no offset may be added to it.
  const RunBounds bounds{.out = out_.data() != nullptr ? out_.data() + written() : nullptr,
                         .room = room(),
                         .characters = std::min(source_characters_left(), characters_left()),
                         .after_exception = after_exception,
                         .exact = rules_.encoder.references != References::kNone};
  const Modes modes{source_state, destination_state, rules_.encoder.redesignates, glo_};
  const Run run = rules_.verbatim ? copy_run(from_, rest(), bounds)
                                  : convert_run(from_, rest(), to_, bounds, modes);
  amounts_.read += run.read;
  amounts_.written += run.written;
  amounts_.source_characters += run.characters;
  amounts_.characters += run.characters;
}

Stop Transcoder::step(size_t pair_cost) {
  // The end is tested before room and limits, so a full destination at the end of the source is a
  // success.
  if (read() == in_.size()) return Stop::kEnd;
  if (source_characters_left() == 0) return Stop::kSourceLimit;
  if (room() < rules_.least_room || characters_left() == 0) return full_or_end();

  element_ = decode(from_, source_state, rest(), rules_.pairs, glo_);
  switch (element_.kind) {
    case Element::kCharacter: break;
    case Element::kShift:
      // Source shifts produce no output. The destination's own are added by the encoder when a
      // character needs them.
      source_state = element_.state;
      skip(element_.width);
      return Stop::kNone;
    case Element::kCut: return Stop::kCut;
    case Element::kBadEscape: return Stop::kBadEscape;
    case Element::kMissingSet: return Stop::kMissingSet;
  }
  if (rules_.stops_at_broken_pair && is_high_surrogate(element_.value)) return Stop::kBrokenPair;
  pair_cost_ = pair_cost;
  // With one source character left, a pair that costs 2 stops here, before anything is consumed.
  if (source_cost() > source_characters_left()) return Stop::kHalfLimit;

  translate();
  if (encoded_.missing_set) return Stop::kMissingSet;
  if (!fits()) return Stop::kNoFit;
  // Writing comes before dropping, because note_replacement() looks at the source bytes that
  // drop() moves past.
  write_character();
  drop();
  return Stop::kNone;
}

// A destination that is exactly large enough is not too small for the source's closing shift.
Stop Transcoder::full_or_end() {
  const size_t position = read();
  const ShiftState state = source_state;
  skip_shifts();
  if (rest().empty()) return Stop::kEnd;
  // Something follows the shifts, so they are put back and the source stays where it was, in its
  // old mode.
  amounts_.read = position;
  source_state = state;
  return Stop::kFull;
}

void Transcoder::translate() {
  const ByteSpan bytes = rest().first(element_.width);
  const bool is_half = element_.state.active != 0 && bytes.size() == 1;
  if (rules_.verbatim && is_half) {
    // By itself, half of a double-byte character would take what follows for the other half.
    constexpr uint8_t kWide = 2;
    encoded_ = encode(to_, destination_state, element_.value, kWide, rules_.encoder, glo_);
  } else if (rules_.verbatim) {
    encoded_ = encode_verbatim(to_, destination_state, bytes);
  } else if (to_.is(Form::kCommonCode)) {
    // Sets know their common codes by byte, not by Unicode value.
    const auto code = text::Character::from_code(from_.set().common_code_of_byte(bytes[0]), true);
    encoded_ = encode_verbatim(to_, destination_state, code);
  } else {
    // Units say nothing about the width of a character; there its value picks the replacement.
    const uint8_t width = from_.is_native() ? 0 : element_.width;
    encoded_ = encode(to_, destination_state, element_.value, width, rules_.encoder, glo_);
  }
}

size_t Transcoder::source_cost() const {
  // step() is told what a pair costs; it matters only where the source counts halves.
  return is_packed_pair(element_.value) && from_.counts_halves() ? pair_cost_ : 1;
}

// Whether the destination counts the character as two: a surrogate pair, or a letter and its mark.
bool Transcoder::writes_two() const {
  if (to_.is(Form::kSingleByte)) return encoded_.substituted;
  return is_packed_pair(element_.value) && to_.counts_halves() && !encoded_.replaced;
}

bool Transcoder::fits() const {
  size_t needed = encoded_.size();
  // Closing is measured from the mode after the character. In single-byte mode, a two-byte
  // character of a shift set needs SO, 2 bytes and SI: 4 in all.
  if (rules_.keeps_room_to_close && to_.has_state()) needed += closing(to_, encoded_.state).size();
  return needed <= room() && (!writes_two() || characters_left() >= 2);
}

void Transcoder::note_replacement() {
  if (!encoded_.replaced || rules_.flagging == Flagging::kNever) return;
  replaced_ |= rules_.flagging == Flagging::kAlways ||
               !spells_replacement_character(from_, rest().first(element_.width));
}

void Transcoder::write_character() {
  // This comes first so that a replacement made now already stops the count of pairs before the
  // first one noted.
  note_replacement();
  append(encoded_.bytes());
  destination_state = encoded_.state;
  count_character();
  if (!writes_two()) return;
  count_character();
  ++pairs_;
  if (!replaced_) ++pairs_before_replacement_;
}

// Consumes the source character whether or not it was written; a caller may use it to discard one
// that does not fit.
void Transcoder::drop() {
  amounts_.source_characters += source_cost();
  source_state = element_.state;
  skip(element_.width);
}

// Writes what fits and returns the rest as a view into encoded_, which must be saved before the
// next character is translated. The source character is consumed whole, and the destination's mode
// is set as if every byte were out.
ByteSpan Transcoder::split() {
  const ByteSpan bytes = encoded_.bytes();
  const size_t half = bytes.size() / 2;
  const size_t taken =
      std::min(room(), writes_two() && characters_left() < 2 ? half : bytes.size());
  note_replacement();
  append(bytes.first(taken));
  destination_state = encoded_.state;
  // A character is counted when its last byte is written. Where the halves of a pair are limited or
  // are units or bytes, so is each half.
  const bool counts_half =
      limits_.destination != text::kUnbounded || to_.is_native() || to_.is(Form::kSingleByte);
  // For a 4-byte pair in UTF-16 units, 3 bytes written count as one character; the other is
  // counted when the rest is written.
  if (taken == bytes.size() || (writes_two() && counts_half && taken >= half)) count_character();
  drop();
  return bytes.subspan(taken);
}

Stop Transcoder::finish_unclosed() {
  // The trial copy runs without output to learn whether the text ends within the room once none is
  // reserved for closing. If not, kNoFit is returned with this object's position, modes and rules
  // unchanged.
  Transcoder trial = *this;
  trial.out_ = text::output_span(nullptr, out_.size());
  trial.rules_.keeps_room_to_close = false;
  const Stop stop = trial.run();
  if (stop != Stop::kEnd) return Stop::kNoFit;
  rules_.keeps_room_to_close = false;
  return run();
}

bool Transcoder::close() {
  if (!to_.has_state()) return true;
  const Encoded sequence = closing(to_, destination_state);
  // All or nothing: on failure neither bytes nor mode change, so close_or_split() can still
  // follow.
  if (sequence.size() > room()) return false;
  append(sequence.bytes());
  destination_state = sequence.state;
  return true;
}

ByteSpan Transcoder::close_or_split() {
  // The sequence is stored in encoded_ because the returned view must outlive this call.
  encoded_ = closing(to_, destination_state);
  const ByteSpan part = text::prefix(encoded_.bytes(), room());
  append(part);
  destination_state = encoded_.state;
  return encoded_.bytes().subspan(part.size());
}

void Transcoder::append(ByteSpan bytes) {
  if (out_.data() != nullptr) copy_bytes(out_.data() + written(), bytes);
  amounts_.written += bytes.size();
}

bool Transcoder::write_value(lxu4char value, uint8_t source_width) {
  // The width of 0 marks a value that consumes no source. After a failure, encoded_ holds the
  // spelling for split().
  element_ = {Element::kCharacter, 0, source_state, value};
  encoded_ = encode(to_, destination_state, value, source_width, rules_.encoder, glo_);
  if (characters_left() == 0 || !fits()) return false;
  write_character();
  return true;
}

Stop Transcoder::write_lone_half(ByteSpan bytes) {
  // kSplit gives a high surrogate as a character instead of waiting for its other half. The source
  // does not move, so the caller has to skip the bytes.
  const Element half = decode(from_, source_state, bytes, Pairs::kSplit, glo_);
  if (half.kind != Element::kCharacter) return Stop::kCut;
  if (room() < rules_.least_room || characters_left() == 0) return Stop::kFull;
  return write_value(half.value, half.width) ? Stop::kNone : Stop::kNoFit;
}

void Transcoder::skip_shifts() {
  // The test for an empty rest must come before decode(), which needs at least one byte.
  while (from_.has_state() && !rest().empty()) {
    const Element next = decode(from_, source_state, rest(), rules_.pairs, glo_);
    if (next.kind != Element::kShift) return;
    source_state = next.state;
    skip(next.width);
  }
}

bool Transcoder::at_cut() const {
  return decode(from_, source_state, rest(), rules_.pairs, glo_).kind == Element::kCut;
}

void Transcoder::feed(ByteSpan in) {
  in_ = in;
  // Only the position starts again; modes and character counts continue, so a character can be
  // completed across buffers.
  amounts_.read = 0;
}

void Transcoder::aim(MutableByteSpan out) {
  out_ = out;
  amounts_.written = 0;
}

void Transcoder::report(Stop stop) const {
  // A replacement is noted whatever the stop was, since it concerns text already written.
  if (replaced_) locale::note_replacement(glo_);
  switch (stop) {
    case Stop::kNone:
    case Stop::kEnd:
    case Stop::kSourceLimit: return;
    case Stop::kCut: return locale::set_status(glo_, LX_STATUS_CUT_CHARACTER);
    case Stop::kFull:
    case Stop::kNoFit:
    case Stop::kHalfLimit: return locale::set_status(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
    case Stop::kBrokenPair: return locale::set_status(glo_, LXG_STATUS_BROKEN_PAIR);
    case Stop::kBadEscape: return locale::set_status(glo_, LXG_STATUS_BAD_ESCAPE);
    case Stop::kMissingSet:
      // A failed load is the more precise cause, so it is not overwritten.
      if (locale::status(glo_) == LX_STATUS_LOAD_FAILED) return;
      return locale::set_status(glo_, LX_STATUS_BAD_CHARSET);
  }
}

}  // namespace tessel::convert
