// What the searches share.
#pragma once

#include <optional>

#include "collation/collator.h"

namespace tessel::collation {

struct Match {
  size_t offset;
  size_t length;
};

inline boolean report(std::optional<Match> match, ub4* offset, ub4* length) {
  if (match) *offset = static_cast<ub4>(match->offset);
  *length = match ? static_cast<ub4>(match->length) : 0;
  return match.has_value();
}

// The first place at which `length_at(the rest of the text)` finds a stretch that is not empty.
template <typename Test>
std::optional<Match> scan(Source text, ub4 flags, Test length_at) {
  for (Decoded next; (next = text.peek()).width != 0; text.advance(next)) {
    const size_t length = length_at(text.remainder()).value_or(0);
    if (length != 0) return Match{text.offset(), length};
    if ((flags & LX_MATCH_ANCHORED) != 0) break;
  }
  return std::nullopt;
}

// A monolingual sort has weights for UTFE too, but is not used to match it.
inline bool matches_by_monolingual_weights(const text::Charset& charset) {
  return charset.is_single_byte() || charset.in_units() ||
         charset.kind() == text::EncodingKind::kUtf8;
}

// Byte for byte, after folding as the flags ask.
std::optional<Match> find_binary(const Collator& collator, const Source& text,
                                 const Source& pattern, ub4 flags);

}  // namespace tessel::collation
