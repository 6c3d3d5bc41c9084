/*
 * Measures runs by stepping a copy of the reader until the locale rules call the bytes passed
 * whole or the text ends; whole_within() adds up the pieces that fit.
 */
#include "text/switched_runs.h"

#include "locale/format/switched_run.h"

namespace tessel::text {

ByteSpan SwitchedRuns::find(const AnyReader& reader) const {
  AnyReader ahead = reader;
  if (ahead.next().empty() || !locale::begins_switched_run(id_, as_text(reader.rest()))) return {};
  const auto passed = [&] { return reader.rest().first(ahead.offset() - reader.offset()); };
  while (!locale::is_whole_switched_run(id_, as_text(passed())) && !ahead.next().empty()) {
  }
  return passed();
}

ByteSpan SwitchedRuns::first_piece(ByteSpan text) const {
  const ByteSpan run = at({{EncodingKind::kSingleByte, nullptr}, text, Ending::kNul});
  return run.empty() ? text.first(1) : run;
}

size_t SwitchedRuns::whole_within(ByteSpan text, size_t room) const {
  size_t end = 0;
  while (end < text.size()) {
    const ByteSpan piece = first_piece(text.subspan(end));
    // `end` never exceeds `room`, so the subtraction cannot wrap.
    if (piece.size() > room - end) break;
    const bool is_tilde = piece.size() == 1 && piece[0] == '~';
    // find() also returns a run that the text's end leaves unfinished; it is not counted, though a
    // lone tilde is.
    if (!is_tilde && locale::begins_switched_run(id_, as_text(piece)) &&
        !locale::is_whole_switched_run(id_, as_text(piece))) {
      break;
    }
    end += piece.size();
  }
  return end;
}

}  // namespace tessel::text
