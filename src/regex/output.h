// Where a result goes: piece by piece into a buffer or a large object.
//
//   ResultBuffer buffer(out, size);
//   Output output(buffer.bytes(), charset);
//   output.copy(subject, stretch);
//   output.write(text);
//   return buffer.hand_over(output.finish(glo), ...);
#pragma once

#include "regex/characters.h"
#include "regex/match/subject.h"
#include "text/writer.h"

namespace tessel::regex {

// A buffer takes the whole characters that fit, and nothing after the first that does not.
class Output {
 public:
  Output(MutableByteSpan buffer, const Charset& charset);
  Output(const lxreglob& lob, const Charset& charset);

  // `text` begins in the mode `shifted`. In a buffer, shift bytes are written where they are due.
  void write(ByteSpan text, bool shifted = false);
  void copy(Subject& subject, Stretch stretch);
  // Also of a large object that does not tell its length.
  void copy_rest(Subject& subject, Place from);

  // A read or a write of a large object has failed.
  bool failed() const { return failed_; }
  bool is_cut() const { return cut_; }

  // Returns the bytes written, and sets the status to tell whether they are all.
  size_t finish(lxglo& glo);

 private:
  void write_characters(ByteSpan text, bool shifted);
  void write_to_lob(ByteSpan text);
  void keep_cut_character(Subject& subject, Place from);

  const Charset& charset_;
  text::TextWriter writer_;  // for a large object it only counts
  const lxreglob* lob_ = nullptr;
  bool cut_ = false;
  bool ends_in_cut_character_ = false;
  bool failed_ = false;
};

// The caller's buffer or, if there is none, one to work in until the result's size is known.
class ResultBuffer {
 public:
  ResultBuffer(ub1** out, size_t size);

  bool is_callers() const { return !own_; }
  // Empty when memory has run out.
  MutableByteSpan bytes() const { return bytes_; }

  // Gives a caller without a buffer a block of `length` bytes, but at least `least`, from
  // `allocate` or else the expression's allocator. Returns the length, or 0 with a status.
  size_t hand_over(size_t length, size_t least, lxregalloc allocate, void* context,
                   const lxregex& regex, lxglo& glo);

 private:
  ub1** out_;
  Owned<uint8_t> own_;
  MutableByteSpan bytes_;
};

}  // namespace tessel::regex
