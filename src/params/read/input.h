// The characters of a read's source, one at a time: of a text, of arguments joined by blanks, or of
// a file that is read in chunks. The position lives in the read, and this is only a view of it.
// After a failure, which is noted in the read, the input is at its end.
#pragma once

#include "params/read/read.h"
#include "params/texts.h"

namespace tessel::params {

struct Symbol {
  text::Character character;  // empty at the end
  char basic = 0;
  uint16_t classes = 0;

  bool is_end() const { return character.empty(); }
  bool is(uint16_t character_class) const { return (classes & character_class) != 0; }
};

class Input {
 public:
  explicit Input(lrmread& read);

  const Alphabet& alphabet() const { return alphabet_; }

  const Symbol& peek() {
    if (!is_known_) find_next();
    return next_;
  }

  Symbol take();

 private:
  ByteSpan rest() const { return byte_span(read_.text, read_.length).subspan(read_.position); }
  bool has_more_arguments() const {
    return read_.source == LRM_FROM_ARGUMENTS && read_.argument_index + 1 < read_.argument_count;
  }

  void start();
  void open_text(const char* text);
  void open_file();
  size_t chunk_size() const;
  size_t read_file(MutableByteSpan room);
  void read_chunk();
  void pass_shifts();
  void find_next();

  lrmread& read_;
  Alphabet alphabet_;
  Symbol next_;
  bool is_known_ = false;
};

}  // namespace tessel::params
