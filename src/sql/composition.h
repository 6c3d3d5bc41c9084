// Canonical composition, for comparing complete characters however they are spelt.
#pragma once

#include <optional>

#include "base/owned_memory.h"
#include "sql/units.h"

namespace tessel::sql {

// Whether two texts compose to the same bytes. False when memory runs out, which sets the status.
bool compose_alike(const Charset& charset, ByteSpan a, ByteSpan b, lxglo& glo);

// A text composed once, a complete character at a time, with the way between the two spellings.
class ComposedText {
 public:
  // `units` are complete characters. False, with a status, when memory runs out.
  bool compose(const Charset& charset, const Units& units, ByteSpan source, lxglo& glo);

  bool changed() const { return !same_bytes(source_, byte_span(bytes_.data(), bytes_.size())); }

  // The composed form of the complete characters that start within `part` of the source.
  ByteSpan of(ByteSpan part) const;

  // The bytes of `part` that the first `length` bytes of(part) reach into.
  size_t source_length(ByteSpan part, size_t length) const;

 private:
  // Where a complete character starts, or the text ends.
  struct Boundary {
    size_t source;
    size_t composed;
  };

  const Boundary& boundary_from(const uint8_t* place_in_source) const;

  ByteSpan source_;
  SmallVector<uint8_t, 1024> bytes_;
  SmallVector<Boundary, 256> boundaries_;
};

}  // namespace tessel::sql
