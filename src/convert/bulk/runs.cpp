// A run goes through UTF-16 a batch at a time, so each form needs one decoding and one encoding
// loop and not one for every pair. When the encoder stops early, the decoder is asked again for
// just so many characters. Once that has happened batches start small and double, which bounds the
// waste by the useful work.
#include "convert/bulk/runs.h"

#include <algorithm>

#include "convert/bulk/batch.h"
#include "convert/bulk/modal_batch.h"
#include "convert/bulk/table_lane.h"

namespace tessel::convert {
namespace {

constexpr size_t kSmallestBatch = 64;
constexpr size_t kLargestBatch = 2048;

using BatchBuffer = uint8_t[(kLargestBatch + kBatchSlack) * kUnitSize];

bool overlap(ByteSpan in, const uint8_t* out, size_t room) {
  const auto source = reinterpret_cast<uintptr_t>(in.data());
  const auto target = reinterpret_cast<uintptr_t>(out);
  return target - source < in.size() || source - target < room;
}

size_t first_size(bool after_exception) { return after_exception ? kSmallestBatch : kLargestBatch; }
size_t next_size(size_t size) { return std::min(2 * size, kLargestBatch); }

Batch decode(Side from, ShiftState& state, ByteSpan in, uint8_t* buffer, size_t limit, lxglo& glo) {
  if (!from.has_state()) return decode_batch(from, in, buffer, limit);
  return decode_modal_batch(from, state, in, buffer, limit, glo);
}

}  // namespace

bool has_modal_runs(Side from, Side to) {
  const auto has_batches = [](Side side) { return !side.has_state() || has_modal_batches(side); };
  return has_batches(from) && has_batches(to);
}

Run convert_run(Side from, ByteSpan in, Side to, const RunBounds& bounds, const Modes& modes) {
  const auto [out, room, limit, after_exception, exact] = bounds;
  Run run;
  if (to.is(Form::kCommonCode)) return run;
  alignas(16) BatchBuffer buffer;
  // Takes what is only measured, and what would overwrite a source that may be read again.
  uint8_t held_back[kLargestBatch * kWidestOrdinaryCharacter];
  const bool writes_directly = out != nullptr && !overlap(in, out, room);
  TableLane table_lane;
  for (size_t size = first_size(after_exception);; size = next_size(size)) {
    const ByteSpan rest = in.subspan(run.read);
    const size_t wanted = std::min({size, limit - run.characters, room - run.written});
    const ShiftState start = modes.source;
    const Batch batch = decode(from, modes.source, rest, buffer, wanted, modes.glo);
    if (batch.units.empty()) return run;

    const size_t room_left = room - run.written;
    const MutableByteSpan target =
        writes_directly ? MutableByteSpan(out + run.written, room_left)
                        : MutableByteSpan(held_back, std::min(sizeof held_back, room_left));
    const Progress encoded = to.has_state()
                                 ? encode_modal_batch(to, modes.destination, batch.units, target,
                                                      modes.redesignates, modes.glo)
                                 : encode_batch(to, batch.units, target, exact, table_lane);
    if (encoded.units == batch.units.size()) {
      run.read += batch.read;
    } else {
      modes.source = start;
      run.read += decode(from, modes.source, rest, buffer, encoded.units, modes.glo).read;
    }
    if (out != nullptr && !writes_directly) {
      copy_bytes(out + run.written, {held_back, encoded.bytes});
    }
    run.written += encoded.bytes;
    run.characters += encoded.units;
    if (encoded.units < size) return run;
  }
}

Run copy_run(Side set, ByteSpan in, const RunBounds& bounds) {
  const auto [out, room, limit, after_exception, _] = bounds;
  in = in.first(std::min(in.size(), room));
  Run run;
  if (set.is(Form::kSingleByte)) {
    run.read = run.characters = std::min(in.size(), limit);
  } else {
    alignas(16) BatchBuffer buffer;
    for (size_t size = first_size(after_exception);; size = next_size(size)) {
      const size_t wanted = std::min(size, limit - run.characters);
      const Batch batch = decode_batch(set, in.subspan(run.read), buffer, wanted);
      run.read += batch.read;
      run.characters += batch.units.size();
      if (batch.units.size() < size) break;
    }
  }
  if (out != nullptr) copy_bytes(out, in.first(run.read));
  run.written = run.read;
  return run;
}

}  // namespace tessel::convert
