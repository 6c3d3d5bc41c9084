/*
 * Copies text whose source and destination share one set, keeping the source's bytes where it can.
 * copy_within_set() picks the way by form: sets with shift bytes go through ShiftedCopier, sets
 * with a fixed unit size are copied as one block, and the rest run through a verbatim Transcoder.
 * ShiftedCopier tracks the source's mode itself and leaves the destination's to its writer. Room
 * for closing has to be reserved before copy(), and close() comes after it.
 */
#include "convert/loop/copy.h"

#include "text/charset.h"

namespace tessel::convert {
namespace {

Copy copy_shifted(const Request& request, size_t limit) {
  ShiftedCopier copier(request);
  copier.keep_room_to_close();
  const bool fits = copier.copy(ShiftedCopier::kShiftsBeforeCharacters, limit);
  const bool shifted = copier.source_shifted();
  copier.close();
  Amounts amounts = copier.amounts();
  // The shift-in that closes the copy may stand for the source's own.
  const ByteSpan rest = request.in.subspan(amounts.read);
  // With a limit of 1, the source SO A1 A2 SI stops after 3 bytes. Counting the SI as read makes
  // it 4, so a caller that goes on from there does not meet it again.
  if (shifted && !rest.empty() && rest[0] == request.from.set().shift_in()) ++amounts.read;
  const bool cut = fits && amounts.characters < limit && copier.at_cut();
  return {.amounts = amounts, .out_of_room = !fits, .cut = cut, .shifted = shifted};
}

}  // namespace

ShiftedCopier::ShiftedCopier(const Request& request, bool source_shifted, bool destination_shifted)
    : set_(request.from),
      wide_bytes_(request.from.set().last_bytes()),
      in_(request.in),
      bytes_(text::shift_bytes_of(request.from.set())),
      writer_(request.out.data(), request.out.size(), bytes_, destination_shifted),
      source_shifted_(source_shifted) {}

void ShiftedCopier::keep_room_to_close() {
  writer_.keep_room_to_close();
  closing_room_ = 1;
}

bool ShiftedCopier::copy(Shifts shifts, size_t limit) {
  while (read_ < in_.size() && characters_ < limit) {
    const ByteSpan rest = in_.subspan(read_);
    const bool is_shift = bytes_.contains(rest[0]);
    const bool wide = is_shift ? rest[0] == bytes_.out : source_shifted_;
    if (is_shift) {
      const size_t width = wide ? bytes_.width : 1;
      const size_t following = shifts == kShiftsBeforeCharacters ? width : 0;
      // Under kShiftsBeforeCharacters, a shift byte without enough bytes behind it stays unread,
      // so a final SI is left to copy_shifted().
      if (1 + following > rest.size()) break;
      // The larger need counts, not the sum: with a width of 2, a shift-out before a character
      // asks for 3 bytes, and under kEveryShift with closing room it asks for 2.
      if (1 + std::max(following, wide ? closing_room_ : 0) > writer_.room()) return false;
      copy_shift(wide);
    } else {
      const size_t whole = wide ? bytes_.width : 1;
      // Checking the first and last byte spares most double-byte characters the full decoding in
      // character_width().
      const bool is_sound = !wide || (rest.size() >= whole && wide_bytes_.contains(rest[0]) &&
                                      wide_bytes_.contains(rest[whole - 1]));
      const size_t width =
          is_sound ? whole : character_width(set_, {.active = 1}, rest, Pairs::kSplit);
      if (width == 0) break;
      if (width == whole) {
        if (!writer_.put(rest.first(width))) return false;
      } else {  // damage stays in its mode
        if (!writer_.fits(whole)) return false;
        writer_.shift_to(true);
        writer_.append(rest.first(width));
      }
      read_ += width;
      ++characters_;
    }
  }
  return true;
}

bool ShiftedCopier::at_cut() const {
  return std::ranges::any_of(in_.subspan(read_),
                             [&](uint8_t byte) { return !bytes_.contains(byte); });
}

void ShiftedCopier::copy_shift(bool shifts_out) {
  // A redundant shift byte is kept by appending it as it is.
  const bool changes_nothing = shifts_out == source_shifted_ && shifts_out == writer_.shifted();
  if (changes_nothing) writer_.append(in_.subspan(read_, 1));
  writer_.shift_to(shifts_out);
  source_shifted_ = shifts_out;
  ++read_;
}

Amounts copy_units(MutableByteSpan out, ByteSpan in, size_t unit_size, size_t limit) {
  // Rounds down to whole units: 10 bytes into room for 7, in units of 2, give 3 units and 6 bytes.
  const size_t units = std::min(std::min(out.size(), in.size()) / unit_size, limit);
  const size_t size = units * unit_size;
  copy_bytes(out.data(), in.first(size));
  return {size, size, units, units};
}

Copy copy_within_set(const Request& request, lxglo& glo, size_t limit) {
  const Side set = request.from;
  Copy copy;
  if (set.is(Form::kShift)) {
    copy = copy_shifted(request, limit);
  } else if (set.is(Form::kSingleByte) || set.is_in_units()) {
    copy.amounts = copy_units(request.out, request.in, unit_size(set), limit);
    copy.cut = copy.amounts.read < request.in.size() && copy.amounts.characters < limit;
  } else {
    Transcoder transcoder(request, {.verbatim = true}, glo, {.source = limit});
    copy.cut = transcoder.run() == Stop::kCut;
    copy.amounts = transcoder.amounts();
  }
  // This compares buffer sizes, not what was copied: 5 bytes in 2-byte units with room for 4 look
  // cut at first, but are reported as out of room.
  copy.out_of_room |= request.out.size() < request.in.size();
  copy.cut &= !copy.out_of_room;
  return copy;
}

}  // namespace tessel::convert
