#include "text/string/pattern.h"

#include <tesselcore/text_string.h>

#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "util/byte_search.h"

namespace tessel::text {

std::optional<Match> Pattern::find(ByteSpan text, bool shifted) const {
  if (ignore_case_ || charset_.is_shift_sensitive()) return find_characters(text, shifted);
  return find_bytes(text);
}

std::optional<Match> Pattern::find_bytes(ByteSpan text) const {
  for (size_t from = 0; from < text.size();) {
    const uint8_t* found = util::find_bytes(text.subspan(from), pattern_);
    if (found == nullptr) break;
    const size_t place = found - text.data();
    from =
        charset_.is_single_byte() ? place : boundary_from(charset_.encoding(), text, from, place);
    if (from == place) return Match{place, place + pattern_.size()};
  }
  return std::nullopt;
}

std::optional<Match> Pattern::find_characters(ByteSpan text, bool shifted) const {
  AnyReader pattern_tail(charset_.encoding(shifted_), pattern_);
  const ByteSpan first = pattern_tail.next();
  AnyReader reader(charset_.encoding(shifted), text);
  for (size_t start = reader.offset(); !reader.peek().empty(); start = reader.offset()) {
    if (!equal(reader.next(), first)) continue;
    AnyReader candidate = reader;
    AnyReader wanted = pattern_tail;
    while (!wanted.peek().empty() && equal(candidate.peek(), wanted.peek())) {
      candidate.next();
      wanted.next();
    }
    if (wanted.peek().empty()) return Match{start, candidate.offset()};
  }
  return std::nullopt;
}

void advance_to(const Charset& charset, AnyReader& reader, size_t offset) {
  if (!charset.is_shift_sensitive()) return reader.advance(offset - reader.offset());
  while (reader.offset() < offset && !reader.peek().empty()) reader.next();
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

namespace {

size_t whole_length(const Charset& charset, ByteSpan text, bool shifted) {
  if (charset.in_units() || shifted) return measure(charset.encoding(shifted), text).bytes;
  return whole_characters(charset, text).bytes;
}

}  // namespace

size_t lxoSchPat(lxmcur* text, size_t length, const lxmcur* pattern, size_t pattern_length,
                 ub4 flags, lxglo* glo) {
  give_up(*glo, LX_STATUS_OK);
  if (length == 0 || text->position == nullptr || pattern->position == nullptr) return LX_NOT_FOUND;
  const Charset charset(*text->handle, *glo);
  const Ending ending = nul_unless_raw(flags);
  const size_t nul_width = charset.nul_width();

  const ByteSpan given = rest_of(*pattern, pattern_length);
  const Extent wanted = measure(charset.encoding(pattern->shifted != 0), given, ending);
  const bool wants_nul = ending == Ending::kNul && charset.encoding().at_nul(given);
  if (wanted.characters == 0 && !wants_nul) return LX_NOT_FOUND;

  const ByteSpan all = rest_of(*text, length);
  const ByteSpan searched = ending == Ending::kNul ? before_nul(all, nul_width) : all;
  const auto with_terminator = [&](size_t end) {
    const bool follows = ending == Ending::kNul && charset.encoding().at_nul(all.subspan(end));
    return end + (follows ? nul_width : 0);
  };
  const bool shifted = text->shifted != 0;
  std::optional<Match> match;
  if (!wants_nul) {
    const bool ignore_case = (flags & LX_MATCH_IGNORE_CASE) != 0;
    match = Pattern(charset, given.first(wanted.bytes), pattern->shifted != 0, ignore_case)
                .find(searched, shifted);
  }
  if (!match) {
    const size_t end = whole_length(charset, searched, shifted);
    const size_t read = note_bytes_read(*glo, with_terminator(end));
    if (!wants_nul || read == end) return LX_NOT_FOUND;
    match = Match{end, end};
  }
  note_bytes_read(*glo, with_terminator(match->end));
  AnyReader reader(charset.encoding(shifted), searched);
  advance_to(charset, reader, match->start);
  return catch_up(*text, reader);
}
