#include "text/switched_runs.h"

namespace tessel::text {
namespace {

// Whether `run`, which has begun, is all there is of it.
bool is_complete(uint16_t set_id, std::string_view run) {
  switch (set_id) {
    case LX_CHARSET_HZ: return run.size() >= 2 && (run[1] != '{' || run.ends_with("~}"));
    case LX_CHARSET_ISO_2022_KR:
    case LX_CHARSET_ISO_2022_CN:
      // A designation, like a character after a single shift, has four bytes.
      return run[0] == '\x0E' ? run.ends_with('\x0F') : run.size() == 4;
    default: return run.ends_with("\x1B(B") || run.ends_with("\x1B(J");
  }
}

bool begins_run(uint16_t set_id, std::string_view text) {
  if (set_id == LX_CHARSET_HZ) {
    // A tilde before any other character is just that.
    const char second = text.size() == 1 ? '~' : text[1];
    return text[0] == '~' && (second == '~' || second == '{' || second == '}');
  }
  return text[0] == '\x1B' || (text[0] == '\x0E' && (set_id == LX_CHARSET_ISO_2022_KR ||
                                                     set_id == LX_CHARSET_ISO_2022_CN));
}

}  // namespace

ByteSpan SwitchedRuns::find(const AnyReader& reader) const {
  AnyReader ahead = reader;
  if (ahead.next().empty() || !begins_run(id_, as_text(reader.rest()))) return {};
  const auto passed = [&] { return reader.rest().first(ahead.offset() - reader.offset()); };
  while (!is_complete(id_, as_text(passed())) && !ahead.next().empty()) {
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
    if (piece.size() > room - end) break;
    if (piece.size() != 1 && !is_complete(id_, as_text(piece))) break;
    end += piece.size();
  }
  return end;
}

}  // namespace tessel::text
