// The one loop behind every form of conversion.
//
//   Transcoder transcoder(request, {.pairs = Pairs::kJoin}, glo);
//   const Stop stop = transcoder.run();
//   transcoder.close();
//   transcoder.report(stop);
//   return transcoder.written();
//
// The entry points differ in what they do about surrogates, replacements, limits and the last bytes
// of either buffer. Those are the Rules, and the reason for which the loop stops; step() applies
// them one character at a time. About all other characters the entry points agree, and run() takes
// those in bulk (see bulk/runs.h).
#pragma once

#include "convert/loop/decoder.h"
#include "convert/loop/encoder.h"
#include "locale/area.h"
#include "text/encoding.h"

namespace tessel::convert {

// The arguments of a conversion.
struct Request {
  Side to;
  MutableByteSpan out;
  Side from;
  ByteSpan in;

  bool involves(Form form) const { return to.is(form) || from.is(form); }
};

inline Request request_of(void* destination, Side to, size_t capacity, const void* source,
                          Side from, size_t length) {
  return {to, text::output_span(destination, capacity), from, text::input_span(source, length)};
}

// A destination that stores nothing and never fills.
inline MutableByteSpan measuring() { return text::output_span(nullptr, text::kUnbounded); }

// When U+FFFD, or the destination's replacement character, sets the replacement flag.
enum class Flagging : uint8_t { kAlways, kUnlessInSource, kNever };

struct Rules {
  Pairs pairs = Pairs::kSplit;
  Flagging flagging = Flagging::kAlways;
  bool verbatim = false;            // both sides are one set: copy the bytes of each character
  bool keeps_room_to_close = true;  // a character fits only if close() would after it
  uint8_t least_room = 1;           // with fewer bytes the destination is full
  bool stops_at_broken_pair = false;
  EncoderRules encoder;
};

// In characters, of which a surrogate pair is two on a side that counts_halves().
struct Limits {
  size_t source = text::kUnbounded;
  size_t destination = text::kUnbounded;

  // A null count does not limit.
  template <typename Count>
  static Limits of(const Count* source, const Count* destination) {
    return {source != nullptr ? *source : text::kUnbounded,
            destination != nullptr ? *destination : text::kUnbounded};
  }
};

// Whatever the reason, the element at which the loop stops is not consumed.
enum class Stop : uint8_t {
  kNone,  // step() has consumed one element
  kEnd,
  kCut,
  kFull,         // the destination has no room or no characters left
  kNoFit,        // it has, but too little for the next character: see split() and drop()
  kSourceLimit,  // no source characters are left
  kHalfLimit,    // one is, and a surrogate pair comes next
  kBrokenPair,
  kBadEscape,
  kMissingSet,
};

// What a conversion has used.
struct Amounts {
  size_t read = 0;
  size_t written = 0;
  size_t source_characters = 0;  // counted as in Limits
  size_t characters = 0;
};

class Transcoder {
 public:
  Transcoder(const Request& request, const Rules& rules, lxglo& glo, Limits limits = {});

  // Converts until it must stop, and says why.
  Stop run();
  // The same for a text that is all there. Half a unit at its end does not want room, nor does any
  // cut character where the destination is UTF16.
  Stop run_to_end();
  // As run(), for one element. A surrogate pair uses `pair_cost` source characters.
  Stop step(size_t pair_cost = 2);

  // After Stop::kNoFit. Both consume the character. split() fills the room with its first bytes and
  // returns the others, which are valid until the next step.
  void drop();
  ByteSpan split();
  // After Stop::kNoFit. Converts the rest of the source too if it fits in the room that was kept
  // for close(), which then fails. Otherwise it changes nothing.
  Stop finish_unclosed();
  // The bytes in the destination of the character at which the loop stopped.
  size_t blocked_size() const { return encoded_.size(); }

  // Takes the destination back to its initial mode, if there is room for that.
  bool close();
  // The same in any room: returns the bytes that did not fit, which are valid until the next step.
  ByteSpan close_or_split();
  // Writes bytes that are converted already and fit.
  void append(ByteSpan bytes);
  void count_character() { ++amounts_.characters; }

  // Writes a value that is not the source's next character, if it fits.
  bool write_value(lxu4char value, uint8_t source_width);
  // Writes the high surrogate that `bytes` begin with as a character by itself. Gives Stop::kNone,
  // kFull or kNoFit as step() does, and kCut if not even that is whole.
  Stop write_lone_half(ByteSpan bytes);

  void skip(size_t bytes) { amounts_.read += bytes; }
  void skip_shifts();
  bool at_cut() const;

  // Goes on with other buffers. The byte count of that side starts again from 0.
  void feed(ByteSpan in);
  void aim(MutableByteSpan out);

  // Sets the status that a whole-buffer conversion gives for `stop`, and the replacement flag.
  void report(Stop stop) const;
  // The same for the conversions to which a cut last character is no failure.
  void report_quietly(Stop stop) const { report(stop == Stop::kCut ? Stop::kEnd : stop); }

  const Amounts& amounts() const { return amounts_; }
  size_t read() const { return amounts_.read; }
  size_t written() const { return amounts_.written; }
  size_t characters() const { return amounts_.characters; }
  // The characters that were counted twice; and those of them before the first replacement.
  size_t pairs() const { return pairs_; }
  size_t pairs_before_replacement() const { return pairs_before_replacement_; }
  bool replaced() const { return replaced_; }

  ByteSpan rest() const { return in_.subspan(amounts_.read); }
  size_t room() const { return out_.size() - amounts_.written; }
  size_t characters_left() const { return limits_.destination - amounts_.characters; }

  ShiftState source_state;
  ShiftState destination_state;

 private:
  size_t source_characters_left() const { return limits_.source - amounts_.source_characters; }
  size_t source_cost() const;
  bool writes_two() const;
  bool fits() const;

  Stop full_or_end();
  void translate();
  void note_replacement();
  void write_character();
  void convert_runs(bool after_exception);

  Side to_;
  Side from_;
  MutableByteSpan out_;
  ByteSpan in_;
  Rules rules_;
  Limits limits_;
  lxglo& glo_;

  Amounts amounts_;
  size_t pairs_ = 0;
  size_t pairs_before_replacement_ = 0;
  bool replaced_ = false;

  // The character of the latest step.
  Element element_{Element::kShift};
  Encoded encoded_;
  size_t pair_cost_ = 2;
};

inline Transcoder::Transcoder(const Request& request, const Rules& rules, lxglo& glo, Limits limits)
    : to_(request.to),
      from_(request.from),
      out_(request.out),
      in_(request.in),
      rules_(rules),
      limits_(limits),
      glo_(glo) {
  // The halves of UTFE are characters of their own, unless that would lose the one they spell.
  const bool needs_whole = to_.needs_whole_pairs() || rules.encoder.references != References::kNone;
  if (from_.is(Form::kUtfe) && !needs_whole) rules_.pairs = Pairs::kSplit;
}

// What every conversion starts with.
inline void clear_status(lxglo& glo) {
  locale::set_status(glo, LX_STATUS_OK);
  locale::clear_warning(glo);
}

// What a whole-buffer conversion ends with. Returns its result.
inline size_t report_amounts(const Amounts& amounts, lxglo& glo) {
  locale::results(glo).lxlocbrd = amounts.read;
  locale::results(glo).lxloccwr = amounts.characters;
  return amounts.written;
}

// Whether a buffer of the set can be read or written as 16-bit units, if it must be.
inline bool is_aligned(Side side, const void* buffer) {
  return !side.is_native() || reinterpret_cast<uintptr_t>(buffer) % 2 == 0;
}

// Sets the status if a buffer is not.
inline bool check_alignment(const Request& request, lxglo& glo) {
  return (is_aligned(request.to, request.out.data()) &&
          is_aligned(request.from, request.in.data())) ||
         locale::fail<bool>(glo, LX_STATUS_MISALIGNED);
}

inline uint8_t unit_size(Side side) { return side.is_in_units() ? 2 : 1; }

}  // namespace tessel::convert
