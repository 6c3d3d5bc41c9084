// Conversion from one callback to another. The transcoder works between two tiny buffers: the bytes
// of the character being read, and those of the character being written.
#include <tesselcore/convert.h>

#include "convert/loop/piece_state.h"
#include "convert/loop/transcoder.h"

namespace tessel::convert {
namespace {

constexpr sb4 kCallbackFailed = -1;

// The caller's output, what its last answer said about it, and the status of the call. The area
// gets that last: the callbacks may convert with the same one.
class Output {
 public:
  Output(lxgwritef write, void* context) : write_(write), context_(context) {}

  sb8 written() const { return written_; }
  bool is_open() const { return room_ > 0; }
  bool room_is_known() const { return written_ != 0; }
  size_t room() const { return room_; }

  // Writes while the output is open, and returns the bytes that it did not take.
  ByteSpan write(ByteSpan bytes) {
    for (; !bytes.empty() && is_open(); bytes = bytes.subspan(1)) {
      room_ = write_(context_, bytes.data());
      if (room_ <= kCallbackFailed) {
        status = LX_STATUS_STREAM_FAILED;
        break;
      }
      ++written_;
    }
    return bytes;
  }

  ub4 status = LX_STATUS_OK;

 private:
  lxgwritef write_;
  void* context_;
  sb4 room_ = 1;
  sb8 written_ = 0;
};

// What the output did not take waits for the next call.
void keep_unwritten(ByteSpan bytes, bool whole_characters, lxgst& state, Output& output) {
  keep_pending_output(state, bytes);
  if (!bytes.empty() && whole_characters && output.status == LX_STATUS_OK) {
    output.status = LX_STATUS_OUTPUT_TOO_SMALL;
  }
}

// Between these every character is one byte or two, and no replacement is reported.
bool is_simple(Side side) {
  return side.is_native() || side.is(Form::kSingleByte) || side.is(Form::kCommonCode);
}

Rules rules_for(Side to, Side from) {
  return {.pairs = to.needs_whole_pairs() ? Pairs::kAwait : pairs_by_lead_byte(from),
          .flagging = is_simple(to) && is_simple(from) ? Flagging::kNever : Flagging::kAlways,
          .verbatim = to == from};
}

class StreamConverter {
 public:
  StreamConverter(Side to, Side from, Output& output, bool whole_characters, lxglo& glo)
      : to_(to),
        from_(from),
        output_(output),
        whole_characters_(whole_characters),
        state_(locale::results(glo).lxlocnst),
        held_(cut_source(state_)),
        transcoder_({to, {}, from, {}}, rules_for(to, from), glo) {
    if (from.has_state()) transcoder_.source_state.active = state_.lxgstsss;
    if (to.has_state()) transcoder_.destination_state.active = state_.lxgstdss;
  }

  // Returns whether a character was replaced.
  bool convert(lxgreadf read, void* context) {
    sb4 answer = 1;
    while (answer > 0 && has_room()) {
      if (convert_held()) continue;
      ub1 byte = 0;
      answer = read(context, &byte);
      if (answer > 0) held_.append({&byte, 1});
    }
    if (answer < 0) output_.status = LX_STATUS_STREAM_FAILED;

    const bool text_is_complete =
        answer == 0 && held_.empty() && transcoder_.source_state.active == 0;
    if (state_.lxgstdlen == 0 && (whole_characters_ || text_is_complete)) close();
    keep_state();
    return transcoder_.replaced();
  }

 private:
  bool is_simple_pair() const { return is_simple(to_) && is_simple(from_); }

  bool has_room() const {
    if (!output_.is_open() || state_.lxgstdlen != 0) return false;
    const bool needs_two = whole_characters_ && is_simple_pair() && !to_.is(Form::kSingleByte);
    return !needs_two || transcoder_.characters() == 0 || output_.room() >= 2;
  }

  // Returns false when the bytes at hand are not yet a whole element.
  bool convert_held() {
    uint8_t bytes[Encoded::kCapacity];
    const ShiftState before = transcoder_.destination_state;
    transcoder_.feed(held_.bytes());
    transcoder_.aim(bytes);
    if (transcoder_.step() != Stop::kNone) return false;
    held_.remove_prefix(transcoder_.read());
    if (transcoder_.written() != 0) write_character({bytes, transcoder_.written()}, before);
    return true;
  }

  void write_character(ByteSpan bytes, ShiftState before) {
    if (whole_characters_ && !is_simple_pair()) {
      const size_t closing_size = closing(to_, transcoder_.destination_state).size();
      if (!output_.room_is_known()) {
        // Only writing tells the room.
        bytes = bytes.subspan(output_.write(bytes.first(1)).empty() ? 1 : 0);
        if (bytes.size() + closing_size > output_.room()) return keep_unwritten(bytes, true);
      } else if (bytes.size() + closing_size > output_.room()) {
        return postpone(bytes, before);
      }
    }
    keep_unwritten(output_.write(bytes), whole_characters_);
  }

  void keep_unwritten(ByteSpan bytes, bool whole_characters) {
    convert::keep_unwritten(bytes, whole_characters, state_, output_);
  }

  // Closes this call's output, and keeps the character as it is spelled after that.
  void postpone(ByteSpan bytes, ShiftState before) {
    const bool had_shift_byte = before.active != transcoder_.destination_state.active;
    const Encoded shift_in = closing(to_, before);
    const ShiftState start = output_.write(shift_in.bytes()).empty() ? shift_in.state : before;
    const Encoded postponed = encode_verbatim(to_, start, bytes.subspan(had_shift_byte ? 1 : 0));
    keep_unwritten(postponed.bytes(), true);
  }

  void close() {
    const Encoded shift_in = closing(to_, transcoder_.destination_state);
    if (output_.write(shift_in.bytes()).empty()) transcoder_.destination_state = shift_in.state;
  }

  void keep_state() {
    keep_cut_source(state_, held_.bytes());
    state_.lxgstsss = transcoder_.source_state.active;
    state_.lxgstdss = transcoder_.destination_state.active;
    if (!is_simple_pair()) return;
    // Here the states say that half of a two-byte character is kept.
    state_.lxgstsss = !held_.empty();
    state_.lxgstdss = state_.lxgstdlen != 0 && !to_.is(Form::kSingleByte);
  }

  Side to_;
  Side from_;
  Output& output_;
  bool whole_characters_;
  lxgst& state_;
  HeldBytes held_;
  Transcoder transcoder_;
};

bool converts(Side to, Side from) {
  if (to.has_escapes() || from.has_escapes()) return false;
  if (from.is(Form::kCommonCode)) return is_simple(to);
  return !to.is(Form::kCommonCode) || from.is(Form::kSingleByte);
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

sb8 lxgstm(lxgwritef write, sb2 destination_id, lxgreadf read, sb2 source_id, lxglo* glo,
           void* context, ub1 mode) {
  const bool whole_characters = mode == LXG_STREAM_CHARACTERS;
  lxgst& state = locale::results(*glo).lxlocnst;
  Output output(write, context);
  const HeldBytes pending = pending_output(state);
  keep_unwritten(output.write(pending.bytes()), whole_characters, state, output);

  bool replaced = false;
  if (output.is_open()) {
    const lxdcs* to = lxhci2h(destination_id, glo);
    const lxdcs* from = lxhci2h(source_id, glo);
    if (to != nullptr && from != nullptr && converts(to, from)) {
      replaced = StreamConverter(to, from, output, whole_characters, *glo).convert(read, context);
    } else {
      output.status = LX_STATUS_BAD_CHARSET;
    }
  }
  clear_status(*glo);
  locale::set_status(*glo, output.status);
  if (replaced) locale::note_replacement(*glo);
  return output.written();
}
