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
  if (shifted && !rest.empty() && rest[0] == request.from.set().shift_in()) ++amounts.read;
  return {.amounts = amounts, .out_of_room = !fits, .shifted = shifted};
}

}  // namespace

ShiftedCopier::ShiftedCopier(const Request& request, bool source_shifted, bool destination_shifted)
    : in_(request.in),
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
    const size_t width = wide ? bytes_.width : 1;
    if (is_shift) {
      const size_t following = shifts == kShiftsBeforeCharacters ? width : 0;
      if (1 + following > rest.size()) break;
      if (1 + std::max(following, wide ? closing_room_ : 0) > writer_.room()) return false;
      copy_shift(wide);
    } else {
      if (width > rest.size()) break;
      if (!writer_.put(rest.first(width))) return false;
      read_ += width;
      ++characters_;
    }
  }
  return true;
}

void ShiftedCopier::copy_shift(bool shifts_out) {
  const bool changes_nothing = shifts_out == source_shifted_ && shifts_out == writer_.shifted();
  if (changes_nothing) writer_.append(in_.subspan(read_, 1));
  writer_.shift_to(shifts_out);
  source_shifted_ = shifts_out;
  ++read_;
}

Amounts copy_units(MutableByteSpan out, ByteSpan in, size_t unit_size, size_t limit) {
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
  } else {
    Transcoder transcoder(request, {.verbatim = true}, glo, {.source = limit});
    copy.cut = transcoder.run() == Stop::kCut;
    copy.amounts = transcoder.amounts();
  }
  copy.out_of_room |= request.out.size() < request.in.size();
  return copy;
}

}  // namespace tessel::convert
