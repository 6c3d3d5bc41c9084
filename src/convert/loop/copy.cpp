#include "convert/loop/copy.h"

namespace tessel::convert {
namespace {

Copy copy_shifted(const Request& request, size_t limit) {
  const CharsetView set = request.from.set();
  const ByteSpan in = request.in;
  size_t at = 0;
  size_t characters = 0;
  bool shifted = false;
  bool out_of_room = false;
  while (at < in.size() && characters < limit) {
    const bool shifts_out = in[at] == set.shift_out();
    const bool is_shift = shifts_out || in[at] == set.shift_in();
    // A shift byte is taken only if a character could follow it.
    const size_t width = (is_shift ? shifts_out : shifted) ? set.max_width() : 1;
    const size_t end = at + width + (is_shift ? 1 : 0);
    if (end > in.size()) break;
    out_of_room = end + (!is_shift && shifted ? 1 : 0) > request.out.size();
    if (out_of_room) break;
    if (is_shift) {
      shifted = shifts_out;
      ++at;
    } else {
      at = end;
      ++characters;
    }
  }
  copy_bytes(request.out.data(), in.first(at));
  Amounts amounts{at, at, characters, characters};
  if (shifted) {
    request.out[amounts.written++] = set.shift_in();
    if (at < in.size() && in[at] == set.shift_in()) ++amounts.read;
  }
  return {.amounts = amounts, .out_of_room = out_of_room, .shifted = shifted};
}

}  // namespace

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
