// Padding: after a text that is copied, after one that is in place, or by itself.
#include <tesselcore/text_string.h>

#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// Serves one call, since the methods change target_. What the target means depends on the method:
// the bytes of text and padding together in pad_after_text(), an offset from the start of the
// output in pad_to_total(), and the pad bytes alone in pad_by_count(). Each checks the room before
// it writes, closes a shifted stretch, and leaves the padding to fill().
class Padder {
 public:
  Padder(lxmcur& out, ub4 pad, size_t target, ub4 flags, lxglo& glo)
      : charset_(*out.handle, glo),
        out_(out),
        pad_(pad),
        target_(std::min(target, kUnbounded)),
        glo_(glo) {
    // A target of 10 characters becomes 20 bytes.
    if (charset_.in_units() && (flags & LX_TEXT_LENGTH_IN_CHARACTERS) != 0) target_ *= 2;
    give_up(glo, LX_STATUS_OK);
  }

  size_t pad_after_text(lxmcur& in, size_t length) {
    target_ = rest_of(out_, target_).size();
    const size_t text_length = length_of_text(in, length);
    const bool needs_shift = out_.shift_sensitive != 0 && out_.shifted != in.shifted;
    if (target_ == 0 || text_length + (needs_shift ? 1 : 0) > target_) return refuse();
    round_target();

    const bool in_place = &in == &out_;
    size_t used = in_place ? pass_text(text_length) : copy_text(in, text_length, length);
    if (out_.shifted != 0) {
      // The shift-in byte is not worth writing unless a pad byte fits after it.
      if (used != 0 && used + 1 >= target_) return in_place ? 0 : used;
      used += close();
    }
    // The result covers the text too: with a target of 10 and 6 bytes used, 4 bytes are filled and
    // 10 returned.
    return used >= target_ ? used : fill(target_ - used, target_);
  }

  size_t pad_to_total() {
    if (LXMCUR_OFFSET(&out_) > target_ || target_ > out_.length) return refuse();
    round_target();
    turn_to_writing();
    note_bytes_written(glo_, 0);
    // A shifted output needs a byte for the shift-in and one more for padding. With a target of
    // 10, offset 9 gives 0 and writes nothing; offset 8 gives the shift-in, one pad byte and a
    // result of 2.
    if (LXMCUR_OFFSET(&out_) + (out_.shifted != 0 ? 1 : 0) >= target_) return 0;
    const size_t closing = close();
    const size_t count = target_ - LXMCUR_OFFSET(&out_);
    return fill(count, count + closing);
  }

  size_t pad_by_count() {
    if (target_ > rest_of(out_).size()) return refuse();
    round_target();
    turn_to_writing();
    // The shift-in comes on top of the count, so 4 pad bytes need 5 bytes of room. The mode is
    // tested only now because turn_to_writing() may have changed it.
    if (out_.shifted != 0 && target_ + 1 > rest_of(out_).size()) return refuse();
    const size_t closing = close();
    return target_ == 0 ? 0 : fill(target_, target_ + closing);
  }

 private:
  size_t refuse() {
    note_bytes_written(glo_, 0);
    return give_up(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
  }

  void round_target() { target_ -= target_ % charset_.nul_width(); }

  size_t length_of_text(const lxmcur& in, size_t length) const {
    if (ending_of(input_span(in.position, length)) == Ending::kLength) {
      // The negated width is a mask that drops an incomplete unit: 7 & -2 is 6.
      return length & -charset_.nul_width();
    }
    const ByteSpan text = before_nul(rest_of(in), charset_.nul_width());
    const ShiftBytes shifts = charset_.shift_bytes();
    return text.size() - (shifts.used && !text.empty() && text.back() == shifts.in ? 1 : 0);
  }

  // Returns the bytes taken back: a shift byte just before the position serves nothing now.
  size_t turn_to_writing() {
    if (out_.shift_sensitive == 0) return 0;
    out_.writing = 1;
    return take_back_shift(out_) ? 1 : 0;
  }

  // Both of these return the bytes that the text takes in the output.
  size_t pass_text(size_t length) {
    if (out_.shift_sensitive == 0) {
      const size_t whole = whole_length(charset_, rest_of(out_, length));
      out_.position += whole;
      return note_bytes_read(glo_, whole);
    }
    AnyReader reader = reader_at(out_, charset_, length, Ending::kNul);
    reader.pass();
    const size_t passed = catch_up(out_, reader);
    // The shift byte can be taken back only once the cursor has moved past the text. It may also
    // have stood before an empty text; then 0 bytes were passed and 1 taken back, and the minimum
    // keeps the result at 0 instead of wrapping.
    return note_bytes_read(glo_, passed - std::min(passed, turn_to_writing()));
  }

  size_t copy_text(lxmcur& in, size_t text_length, size_t given_length) {
    const ub1* const start = in.position;
    const size_t copied = lxoCpStr(&out_, target_, &in, text_length, LX_TEXT_RAW, &glo_);
    const auto read = static_cast<size_t>(in.position - start);
    const bool multibyte = !charset_.is_single_byte() && !charset_.in_units();
    const bool copied_nul =
        multibyte && !charset_.is_shift_sensitive() && read != 0 && start[read - 1] == 0;
    // The input is moved past its NUL as well, if that lies within the given length. Where the
    // copy has already read a NUL as its last byte, a second one must not be skipped.
    if (!copied_nul && charset_.encoding().at_nul(rest_of(in, given_length - read))) {
      in.position += charset_.nul_width();
    }
    note_bytes_read(glo_, in.position - start);
    return copied;
  }

  size_t close() {
    TextWriter writer = writer_at(out_);
    writer.close();
    return catch_up(out_, writer);
  }

  size_t fill(size_t bytes, size_t result) {
    Character pad(static_cast<uint8_t>(pad_));
    if (charset_.in_units()) {
      const auto unit = static_cast<uint16_t>(pad_);
      const bool big_endian = charset_.kind() == EncodingKind::kBigUtf16;
      // Unless the set is big-endian, the two bytes of the pad are swapped to get its code, so
      // 0x2000 becomes 0x0020.
      pad = Character::from_code(big_endian ? unit : byte_swapped(unit), /*in_units=*/true);
    }
    TextWriter writer = writer_at(out_);
    writer.repeat(pad, bytes / pad.size());
    catch_up(out_, writer);
    return note_bytes_written(glo_, result);
  }

  const Charset charset_;
  lxmcur& out_;
  ub4 pad_;
  size_t target_;
  lxglo& glo_;
};

}  // namespace

size_t lxoPadStr(lxmcur* out, lxmcur* in, size_t length, ub4 pad, size_t target, ub4 flags,
                 lxglo* glo) {
  Padder padder(*out, pad, target, flags, *glo);
  if (in != nullptr) return padder.pad_after_text(*in, length);
  return length == LX_PAD_TO_TOTAL ? padder.pad_to_total() : padder.pad_by_count();
}
