// The parts of a text that escape sequences switch away from ASCII.
//
// A byte that looks like a letter may there belong to a sequence or to a double-byte character. So
// an operation that changes letters or looks for them takes what lies between a sequence and the
// next return to ASCII as one piece. It also copies it in one piece: a call that resumed within it
// could not tell.
#pragma once

#include "locale/format/escape_charset.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

class SwitchedRuns {
 public:
  SwitchedRuns() = default;  // finds none
  explicit SwitchedRuns(const Charset& charset)
      : id_(charset.id()), occur_(locale::is_switched_by_escapes(charset.object())) {}

  // Whether the set has any.
  bool occur() const { return occur_; }

  // The run that the reader stands on; empty if there is none.
  ByteSpan at(const AnyReader& reader) const { return occur_ ? find(reader) : ByteSpan(); }

  // The same of a text, up to its NUL; or else its first byte. Of a set that has such runs.
  ByteSpan first_piece(ByteSpan text) const;
  // How much of `text` fits in `room` bytes without a run that is cut.
  size_t whole_within(ByteSpan text, size_t room) const;

 private:
  ByteSpan find(const AnyReader& reader) const;

  uint16_t id_ = 0;
  bool occur_ = false;
};

}  // namespace tessel::text
