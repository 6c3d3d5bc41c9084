#include "convert/loop/piece.h"

#include <tesselcore/convert.h>

#include "convert/entry/utf16.h"
#include "convert/loop/piece_state.h"

namespace tessel::convert {
namespace {

Rules loop_rules(const PieceRules& rules) {
  Rules loop = rules.loop;
  loop.keeps_room_to_close = rules.closes_every_piece || rules.mode == LXG_PIECE_LAST_FIXED;
  return loop;
}

// Without input, all that can be written is what was consumed before.
Limits limits_of_piece(const Request& request, Limits limits) {
  if (request.in.empty()) limits.source = text::kUnbounded;
  return limits;
}

class PieceConverter {
 public:
  PieceConverter(const Request& request, const PieceRules& rules, lxglo& glo, Limits limits)
      : request_(request),
        rules_(rules),
        glo_(glo),
        state_(locale::results(glo).lxlocnst),
        transcoder_(request, loop_rules(rules), glo, limits_of_piece(request, limits)) {
    if (request.from.has_state()) transcoder_.source_state = {state_.lxgstsss, state_.lxgstsrst};
    if (request.to.has_state()) transcoder_.destination_state = {state_.lxgstdss, state_.lxgstdrst};
  }

  Piece convert() {
    if (!pending_output_fits()) return end_early(LX_STATUS_OUTPUT_TOO_SMALL, true);
    const bool flushed = write_pending_output();
    const bool full = transcoder_.room() == 0 || transcoder_.characters_left() == 0;
    if (!flushed || (full && !request_.in.empty())) {
      return end_early(LX_STATUS_OUTPUT_TOO_SMALL, false);
    }
    Stop stop = complete_cut_character();
    if (stop == Stop::kNone) {
      const ByteSpan rest = request_.in.subspan(read_);
      if (rules_.aligned_source && !rest.empty() && !is_aligned(request_.from, rest.data())) {
        return end_early(LX_STATUS_MISALIGNED, true);
      }
      stop = convert_rest(rest);
    }
    return finish(stop);
  }

 private:
  bool is_fixed() const { return rules_.mode == LXG_PIECE_LAST_FIXED; }
  bool is_last() const { return rules_.mode == LXG_PIECE_LAST || is_fixed(); }

  Piece result(bool failed) const {
    Amounts amounts = transcoder_.amounts();
    amounts.read = read_;
    return {amounts, failed};
  }

  Piece end_early(ub4 status, bool failed) {
    transcoder_.report(Stop::kEnd);
    locale::set_status(glo_, status);
    return result(failed);
  }

  // A fixed buffer must take all of it, and still be closed.
  bool pending_output_fits() const {
    if (!is_fixed() || state_.lxgstdlen == 0) return true;
    const size_t closing_size = request_.to.is(Form::kShift)
                                    ? 1
                                    : closing(request_.to, transcoder_.destination_state).size();
    return state_.lxgstdlen + closing_size <= transcoder_.room();
  }

  // Returns whether none is left.
  bool write_pending_output() {
    if (state_.lxgstdlen == 0) return true;
    if (transcoder_.characters_left() == 0) return false;
    const HeldBytes pending = pending_output(state_);
    const ByteSpan part = text::prefix(pending.bytes(), transcoder_.room());
    transcoder_.append(part);
    keep_pending_output(state_, pending.bytes().subspan(part.size()));
    if (state_.lxgstdlen != 0) return false;
    transcoder_.count_character();
    return true;
  }

  // Converts the kept bytes, followed by enough of the piece to complete any character. Gives
  // Stop::kNone when they are done with and the piece itself can be converted.
  Stop complete_cut_character() {
    if (state_.lxgstslen == 0) return Stop::kNone;
    HeldBytes joined = cut_source(state_);
    const size_t kept = joined.size();
    joined.append(request_.in);
    transcoder_.feed(joined.bytes());
    state_.lxgstslen = 0;

    Stop stop = Stop::kNone;
    while (stop == Stop::kNone && transcoder_.read() < kept) stop = transcoder_.step(1);
    // What the last piece could not complete, this one does not drop.
    stop = settle(stop, !is_fixed());
    if (transcoder_.read() >= kept) {
      read_ = transcoder_.read() - kept;
    } else if (!is_fixed() && stop != Stop::kBadEscape) {
      keep_cut_source(state_, joined.bytes().first(kept).subspan(transcoder_.read()));
    }
    return stop;
  }

  Stop convert_rest(ByteSpan rest) {
    transcoder_.feed(rest);
    Stop stop = transcoder_.run();
    if (stop == Stop::kFull || stop == Stop::kSourceLimit) transcoder_.skip_shifts();
    stop = settle(stop, !is_last() || (rules_.last_keeps_cut && !is_fixed()));
    read_ += transcoder_.read();
    return stop;
  }

  // Consumes the element at which the loop stopped, if it is one that straddles an end.
  Stop settle(Stop stop, bool keeps_cut) {
    // Keeping bytes takes no room.
    const bool needs_no_room = request_.from.is_native() || request_.in.empty();
    if (stop == Stop::kFull && needs_no_room && transcoder_.at_cut()) stop = Stop::kCut;

    if (stop == Stop::kCut) stop = take_cut(keeps_cut);
    if (stop != Stop::kNoFit || !rules_.splits) return stop;
    if (is_fixed()) {
      transcoder_.drop();
    } else if (transcoder_.blocked_size() <= transcoder_.room() + kMostPendingBytes) {
      keep_pending_output(state_, transcoder_.split());
      has_split_ = true;
    }
    return stop;
  }

  // Gives Stop::kEnd for a piece after which more follow. At the end of the text a high surrogate
  // is written if it can be, and what is then left gives Stop::kCut.
  Stop take_cut(bool keeps) {
    if (is_last() && rules_.writes_lone_half) {
      const Stop stop = transcoder_.write_lone_half(transcoder_.rest());
      if (stop == Stop::kFull || (stop == Stop::kNoFit && !rules_.splits)) return stop;
      if (stop != Stop::kCut) transcoder_.skip(request_.from.is_in_units() ? 2 : 3);
      if (stop == Stop::kNoFit) return stop;
    }
    const ByteSpan bytes = transcoder_.rest();
    // A call that closes the output later could not tell any more that the text was cut.
    if (is_last() && !bytes.empty() && !close()) return Stop::kFull;
    transcoder_.skip(bytes.size());
    if (keeps && !bytes.empty()) keep_cut_source(state_, bytes);
    return is_last() && !bytes.empty() ? Stop::kCut : Stop::kEnd;
  }

  // Returns whether all of the closing sequence was written. It is split like a character.
  bool close() {
    if (transcoder_.close()) return true;
    if (rules_.splits && !is_fixed() && transcoder_.room() != 0) {
      keep_pending_output(state_, transcoder_.close_or_split());
    }
    return false;
  }

  Piece finish(Stop stop) {
    if (stop == Stop::kBadEscape) read_ = request_.in.size();
    const bool ends_text = is_fixed() || (is_last() && read_ == request_.in.size() && !has_split_);
    if (ends_text && state_.lxgstslen == 0) transcoder_.source_state = {};
    if (ends_text || (rules_.closes_every_piece && !has_split_)) {
      // The closing sequence waits for the next call. That text was dropped is said only now.
      if (!close() && stop != Stop::kBadEscape) stop = Stop::kFull;
      ShiftState& state = transcoder_.destination_state;
      if (ends_text && state.active == 0) state.designated = 0;
    }
    state_.lxgstsss = transcoder_.source_state.active;
    state_.lxgstsrst = transcoder_.source_state.designated;
    state_.lxgstdss = transcoder_.destination_state.active;
    state_.lxgstdrst = transcoder_.destination_state.designated;
    transcoder_.report(stop);
    return result(false);
  }

  const Request& request_;
  const PieceRules& rules_;
  lxglo& glo_;
  lxgst& state_;
  Transcoder transcoder_;
  size_t read_ = 0;  // of the piece, without the bytes that were kept
  bool has_split_ = false;
};

bool takes_lone_half(Side to) {
  return to.is_in_units() || to.set().has(locale::kCharsetUtf8Family);
}

}  // namespace

Piece convert_piece(const Request& request, const PieceRules& rules, lxglo& glo, Limits limits) {
  if (rules.aligned_destination && !is_aligned(request.to, request.out.data())) {
    locale::set_status(glo, LX_STATUS_MISALIGNED);
    return {.failed = true};
  }
  return PieceConverter(request, rules, glo, limits).convert();
}

PieceRules piece_rules(Side to, Side from, ub4 mode, bool counted) {
  PieceRules rules{.loop = {.pairs = Pairs::kAwait}, .mode = mode};
  rules.writes_lone_half = from.counts_halves() && takes_lone_half(to);
  rules.aligned_destination = to != from;
  rules.aligned_source = to != from && !counted;
  if (to == from) {
    rules.loop.verbatim = true;
    if (!counted && !from.is(Form::kBigUtf16)) rules.loop.pairs = Pairs::kSplit;
  }
  if (to.is_native()) {
    rules.loop.flagging = Flagging::kUnlessInSource;
    rules.loop.least_room = 2;
  }
  if (from.is_native()) {
    // As lxgu2t and lxgu2tc convert them.
    rules.loop.pairs = pairs_of_units(to, true);
    rules.loop.least_room = unit_size(to);
    const bool never_flags = counted ? to.is_in_units() : to.is(Form::kLittleUtf16);
    if (never_flags) rules.loop.flagging = Flagging::kNever;
    rules.closes_every_piece = true;
    rules.splits = !counted;
  }
  if (to.is(Form::kCommonCode) || from.is(Form::kCommonCode)) {
    rules.loop.flagging = Flagging::kNever;
    rules.last_keeps_cut = true;
    rules.splits = mode != LXG_PIECE_LAST_FIXED;
  }
  return rules;
}

}  // namespace tessel::convert
