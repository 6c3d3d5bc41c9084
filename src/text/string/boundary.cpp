#include "text/string/boundary.h"

#include <tesselcore/text_validation.h>

#include <optional>

#include "base/utf8.h"
#include "text/double_byte_runs.h"
#include "text/outcome.h"
#include "text/string/units.h"

namespace tessel::text {
namespace {

constexpr size_t kLongestCharacter = 4;
constexpr size_t kEndCheckBytes = kLongestCharacter - 1;

// A trail byte may look like a lead byte, but a byte that announces no more than itself ends a
// character unless one of those before it announces more. That often settles the end of a text.
std::optional<size_t> length_by_last_bytes(const Charset& charset, ByteSpan text) {
  if (!is_told_by_lead(charset.kind()) || text.size() < kEndCheckBytes) return std::nullopt;
  const locale::CharsetView set = charset.tables();
  const size_t last = set.lead_length(text[text.size() - 1]);
  const size_t second_last = set.lead_length(text[text.size() - 2]);
  const size_t third_last = set.lead_length(text[text.size() - 3]);
  if (last == 1 && second_last < 3 && third_last < 4) return text.size();
  if (set.max_width() < 4 && second_last == 1 && third_last < 3) return text.size() - 1;
  return std::nullopt;
}

// The length of UTF-8 text without a cut last character, whose lead byte is among the last `reach`.
// Nothing if those are all continuation bytes.
std::optional<size_t> whole_utf8_length(ByteSpan text, size_t reach) {
  for (size_t back = 1; back <= reach; ++back) {
    const uint8_t byte = text[text.size() - back];
    if (utf8::is_continuation(byte)) continue;
    const size_t announced = std::min(std::countl_one(byte), 4);
    return announced <= back ? text.size() : text.size() - back;
  }
  return std::nullopt;
}

}  // namespace

size_t last_boundary(const AnyEncoding& encoding, ByteSpan text, size_t known, size_t place) {
  // Well within a row of bytes that could all lead a character of two, what holds for one place
  // holds two bytes further on.
  const bool has_rows =
      encoding.kind() == EncodingKind::kTable || encoding.kind() == EncodingKind::kGb18030;
  const size_t row = has_rows ? row_of_leads(encoding, text.subspan(known, place - known)) : 0;
  return row + with_encoding(encoding, [&](auto policy) {
           return last_boundary(policy, text, known, place - row, kLongestCharacter);
         });
}

size_t whole_length(const Charset& charset, ByteSpan text) {
  if (charset.kind() != EncodingKind::kTable && charset.kind() != EncodingKind::kGb18030) {
    return whole_characters(charset, text).bytes;
  }
  return last_boundary(charset.encoding(), text, 0, text.size());
}

Extent whole_characters(const Charset& charset, ByteSpan text) {
  if (charset.is_single_byte()) return {text.size(), text.size()};
  if (charset.in_units()) return {text.size() & ~size_t{1}, text.size() / 2};
  if (charset.kind() == EncodingKind::kUtf8) {
    const size_t reach = std::min(text.size(), kEndCheckBytes);
    const size_t whole = whole_utf8_length(text, reach).value_or(text.size());
    return {whole, reach == kEndCheckBytes
                       ? 0
                       : measure_characters(charset, text.first(whole)).characters};
  }
  const std::optional<size_t> length = length_by_last_bytes(charset, text);
  return length ? Extent{*length, 0} : measure_characters(charset, text);
}

Extent whole_characters(const Charset& charset, ByteSpan text, Ending ending) {
  if (ending == Ending::kLength) return whole_characters(charset, text);
  text = before_nul(text, charset.nul_width());
  const bool fixed_width = charset.is_single_byte() || charset.in_units();
  return fixed_width ? whole_characters(charset, text) : measure_characters(charset, text);
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

ub1* lxptmutf8(const void* start, const void* end) {
  const auto* first = static_cast<const ub1*>(start);
  const ByteSpan text(first, static_cast<const ub1*>(end));
  return const_cast<ub1*>(first) + whole_utf8_length(text, text.size()).value_or(0);
}

ub1* lxptmult(const void* text, size_t length, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  ByteSpan bytes = input_span(text, length);
  bytes = before_end(bytes, charset.nul_width(), ending_of(bytes));
  const size_t widest = charset.tables().max_width();
  const bool may_settle = widest > 1 && bytes.size() > kEndCheckBytes;
  const std::optional<size_t> settled =
      may_settle ? length_by_last_bytes(charset, bytes) : std::nullopt;
  const Extent whole = settled ? Extent{*settled, 0} : measure_characters(charset, bytes);
  note_bytes_read(*glo, bytes.size());
  const bool leaves_counts = bytes.empty() || (settled == bytes.size() && widest < 4);
  if (!leaves_counts) note_characters(*glo, whole.characters, whole.characters);
  return const_cast<ub1*>(bytes.data()) + whole.bytes;
}
