/*
 * Composes texts so that a letter with separate marks and the same letter as one code come out as
 * equal bytes. compose_into() serves both users: compose_alike() composes two whole texts and
 * compares them, while ComposedText works unit by unit and notes where each unit lies in both
 * spellings. of() and source_length() translate places by those notes, so compose() must have
 * succeeded first and the source must stay in memory.
 */
#include "sql/composition.h"

#include <tesselcore/normalization.h>
#include <tesselcore/sql_like.h>

#include "locale/shortfall.h"
#include "text/normalization/normalizer.h"

namespace tessel::sql {
namespace {

// Returns the bytes written; 0 without the Unicode data.
size_t compose_characters(uint8_t* out, const Charset& charset, ByteSpan source, lxglo& glo) {
  if (charset.kind() != EncodingKind::kLittleUtf16) {
    return lxcsCompose(charset.object().object(), out, source.data(),
                       static_cast<ub4>(source.size()), &glo);
  }
  const lxdcs* database = lxhci2h(LX_CHARSET_AL16UTF16, &glo);
  if (database == nullptr) return 0;
  text::TextWriter writer(out, source.size());
  text::Normalizer(locale::UnicodeDatabase(database), text::UnicodeForm::kMachineUtf16)
      .compose(source, writer, text::Normalizer::kMostHeldUnits);
  return writer.size();
}

// `out` has room for `source`, which composing never makes longer. Bytes that are no character
// could grow, and would all come out alike, so a text that has them stays as it is.
size_t compose_into(uint8_t* out, const Charset& charset, ByteSpan source, lxglo& glo) {
  text::AnyReader reader(charset.encoding(), source);
  size_t characters = 0;
  for (ByteSpan next; !(next = reader.peek()).empty(); reader.advance(next), ++characters) {
    if (charset.to_unicode(next) == kReplacementCharacter) break;
  }
  // A lone character has nothing to compose with, and a walk stopped by a replacement character is
  // not at the end; both go to the plain copy. The size limit is there because lxcsCompose() takes
  // a ub4.
  if (characters > 1 && reader.at_end() && source.size() <= UINT32_MAX) {
    const size_t length = compose_characters(out, charset, source, glo);
    if (length != 0) return length;
  }
  copy_bytes(out, source);
  return source.size();
}

}  // namespace

bool compose_alike(const Charset& charset, ByteSpan a, ByteSpan b, lxglo& glo) {
  SmallVector<uint8_t, 128> room;
  if (!room.resize(a.size() + b.size()))
    return locale::fall_short<bool>(glo, LX_STATUS_OUT_OF_MEMORY);
  uint8_t* second = room.data() + a.size();
  return same_bytes(byte_span(room.data(), compose_into(room.data(), charset, a, glo)),
                    byte_span(second, compose_into(second, charset, b, glo)));
}

bool ComposedText::compose(const Charset& charset, const Units& units, ByteSpan source,
                           lxglo& glo) {
  source_ = source;
  bool has_memory = bytes_.resize(source.size()) && boundaries_.push_back({0, 0});
  size_t length = 0;
  for (Slice rest{source}; has_memory && !rest.empty();) {
    length += compose_into(bytes_.data() + length, charset, units.take_even_if_cut(rest), glo);
    // In AL32UTF8, 65 CC 81 78 gives the boundaries {0, 0}, {3, 2} and {4, 3}. The last is the end
    // of both spellings, so boundary_from() finds an entry for any place in the source.
    has_memory = boundaries_.push_back({source.size() - rest.size(), length});
  }
  if (!has_memory) return locale::fall_short<bool>(glo, LX_STATUS_OUT_OF_MEMORY);
  bytes_.truncate(length);
  return true;
}

const ComposedText::Boundary& ComposedText::boundary_from(const uint8_t* place_in_source) const {
  const size_t offset = place_in_source - source_.data();
  // A place inside a character moves on to the next boundary: offset 1 of a character of 3 bytes
  // finds the entry for 3.
  return *std::partition_point(boundaries_.begin(), boundaries_.end(),
                               [&](const Boundary& boundary) { return boundary.source < offset; });
}

ByteSpan ComposedText::of(ByteSpan part) const {
  const size_t start = boundary_from(part.data()).composed;
  const size_t end = boundary_from(part.data() + part.size()).composed;
  return byte_span(bytes_.data() + start, end - start);
}

size_t ComposedText::source_length(ByteSpan part, size_t length) const {
  const Boundary* boundary = &boundary_from(part.data());
  // A length that ends inside a composed character counts it whole: 1 byte of C3 A9 reaches all of
  // 65 CC 81. The cap below applies when `part` ends within its last character, which of() still
  // gives whole.
  for (const size_t end = boundary->composed + length; boundary->composed < end;) ++boundary;
  return std::min<size_t>(source_.data() + boundary->source - part.data(), part.size());
}

}  // namespace tessel::sql

using namespace tessel;

ub8 lxkCompMatch(const void* first, ub4 first_length, const void* second, size_t second_length,
                 const lxhnd* handle, lxglo* glo) {
  return sql::compose_alike(text::Charset(*handle, *glo), byte_span(first, first_length),
                            byte_span(second, second_length), *glo);
}
