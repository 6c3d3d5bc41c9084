// Copies of text within one character set that need no decoding.
#pragma once

#include "convert/loop/transcoder.h"
#include "text/writer.h"

namespace tessel::convert {

// Copies as many whole units of `unit_size` bytes as there are and fit, up to `limit`.
Amounts copy_units(MutableByteSpan out, ByteSpan in, size_t unit_size,
                   size_t limit = text::kUnbounded);

// Copies shift-sensitive text with its own shift bytes. The two sides start in different modes when
// an earlier piece was closed in the middle of a double-byte run; the run is then opened again.
class ShiftedCopier {
 public:
  enum Shifts : bool {
    kEveryShift,
    kShiftsBeforeCharacters,  // only those after which both sides have the bytes of a character
  };

  explicit ShiftedCopier(const Request& request, bool source_shifted = false,
                         bool destination_shifted = false);

  void keep_room_to_close();
  // Copies at most `limit` characters, up to one that is cut. False if it stops for lack of room.
  bool copy(Shifts shifts, size_t limit = text::kUnbounded);
  bool close() { return writer_.close(); }
  // Whether characters are left that copy() has stopped before though there was room.
  bool at_cut() const;

  Amounts amounts() const { return {read_, writer_.size(), characters_, characters_}; }
  bool source_shifted() const { return source_shifted_; }
  bool destination_shifted() const { return writer_.shifted(); }

 private:
  void copy_shift(bool shifts_out);

  Side set_;
  locale::ByteRange wide_bytes_;
  ByteSpan in_;
  text::ShiftBytes bytes_;
  text::TextWriter writer_;
  bool source_shifted_;
  size_t closing_room_ = 0;
  size_t read_ = 0;
  size_t characters_ = 0;
};

struct Copy {
  Amounts amounts;
  bool out_of_room = false;
  bool cut = false;      // there was room, but the end of the source cuts the next character
  bool shifted = false;  // the copied part of the source ends in double-byte mode
};

// Copies at most `limit` whole characters of a set without escapes. A shift-sensitive text keeps
// its own shift bytes, and its copy is closed if need be.
Copy copy_within_set(const Request& request, lxglo& glo, size_t limit = text::kUnbounded);

}  // namespace tessel::convert
