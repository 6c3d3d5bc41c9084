/*
 * Finds a run that begins with an escape and ends with ESC ( B or ESC ( J, both included, or else
 * with the text.
 */
#include "text/case/letters.h"

namespace tessel::text {

ByteSpan SwitchedRuns::find(const AnyReader& reader) {
  const auto passed = [&](const AnyReader& ahead) {
    return reader.rest().first(ahead.offset() - reader.offset());
  };
  AnyReader ahead = reader;
  if (as_text(ahead.next()) != "\x1B") return {};
  while (!ahead.next().empty()) {
    const std::string_view run = as_text(passed(ahead));
    if (run.ends_with("\x1B(B") || run.ends_with("\x1B(J")) break;
  }
  return passed(ahead);
}

}  // namespace tessel::text
