/*
 * Turns the type-and-value pairs of a variable argument list into lsfarg entries and then detaches
 * those entries from the caller. ArgumentReader takes a type first and lets it decide how the
 * value is fetched: directly, through a pointer, or as data with a length. take_copy() runs
 * second, on an entry that has been read, and replaces its pointer with memory that the entry
 * owns. How much is copied depends on the type: a whole buffer, a text up to its terminator, or as
 * many characters as fit in a width.
 */
#include "runtime/arguments/entries.h"

#include <tesselcore/formatter.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/owned_memory.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::runtime {
namespace {

constexpr size_t kTerminatorSize = 2;

uint32_t store_copy(lsfarg& entry, size_t size, std::optional<uint8_t> closing_byte = {}) {
  // Keeps the additions below from wrapping: with a size of SIZE_MAX - 1 and no closing byte,
  // adding 2 would ask for 0 bytes, and memcpy() would write past them.
  if (size > PTRDIFF_MAX) return LWSFD_OUT_OF_MEMORY;
  // A size of 3 with a closing byte gives a whole_size of 4 and an allocation of 6: the text, the
  // shift byte, then two zeros.
  const size_t whole_size = size + (closing_byte ? 1 : 0);
  Owned<uint8_t> copy = allocate_array<uint8_t>(whole_size + kTerminatorSize);
  if (!copy) return LWSFD_OUT_OF_MEMORY;
  std::memcpy(copy.get(), entry.value.pointer, size);
  if (closing_byte) copy.get()[size] = *closing_byte;
  std::memset(copy.get() + whole_size, 0, kTerminatorSize);
  entry.value.pointer = copy.release();
  return LWSFD_OK;
}

uint32_t copy_as_utf8(lsfarg& entry, lsfctx* formatter) {
  char* converted = nullptr;
  size_t length = 0;
  const auto* units = static_cast<const lxuchar*>(entry.value.pointer);
  if (lsfu16to8(formatter, units, &converted, &length) != 0) return LWSFD_OUT_OF_MEMORY;
  entry.value.pointer = converted;
  entry.length = length + 1;
  return LWSFD_OK;
}

// An LSFTXTDP carries a width in columns as its length, which serves as a limit in bytes when no
// language is bound. Neither path changes entry.length, so it is still the width afterwards.
uint32_t copy_displayed(lsfarg& entry, const lwsfdbinding* binding) {
  if (binding == nullptr || binding->language == nullptr) {
    return store_copy(entry, text_length(entry.value.pointer, entry.length, /*wide=*/false));
  }
  const Displayed part =
      fit_in_columns(entry.value.pointer, entry.length, *binding->language, binding->global_area);
  return store_copy(entry, part.length, part.closing_byte);
}

}  // namespace

uint32_t ArgumentReader::read(lsfarg& entry) {
  entry = {.type = va_arg(arguments_, uint32_t)};
  switch (entry.type) {
    case LSFEND: break;
    case LSFIVALUE: entry.value.bits = va_arg(arguments_, uint64_t); break;
    case LSFFVALUE: entry.value.real = va_arg(arguments_, double); break;
    // Signed values are stored zero-extended, and the type alone tells their sign: an LSFSB1 of -1
    // becomes 255 here, and lwsfdval() casts it back.
    case LSFUB1:
    case LSFSB1:
    case LSFEB1:
    case LSFTXT: entry.value.bits = pointee<uint8_t>(); break;
    case LSFUB2:
    case LSFSB2:
    case LSFEB2: entry.value.bits = pointee<uint16_t>(); break;
    case LSFUB4:
    case LSFSB4:
    case LSFEB4:
    case LSFUWORD:
    case LSFSWORD:
    case LSFEWORD: entry.value.bits = pointee<uint32_t>(); break;
    case LSFSIZET:
    case LSFSBIG_VLM:
    case LSFUBIG_VLM:
    case LSFSB8:
    case LSFUB8: entry.value.bits = pointee<uint64_t>(); break;
    case LSFFLTP: entry = {LSFFLT, {.bits = pointee<uint32_t>()}}; break;
    case LSFDBLP: entry = {LSFDBL, {.real = pointee<double>()}}; break;
    case LSFDVOID:
    case LSFFUNCP:
    case LSFTXTP: entry.value.pointer = va_arg(arguments_, const void*); break;
    case LSFVLMNUM:
      entry.value.pointer = va_arg(arguments_, const void*);
      entry.length = va_arg(arguments_, size_t);
      break;
    case LSFBUFLN:
    case LSFTXTLN:
    case LSFTXTDP:
    case LSFBIGBUFLN:
    case LSFBIGTXTLN:
    case LSFBIGDPTXT: return read_counted(entry);
    // Reading cannot go on after an unknown type, because the size of its value, and so the start
    // of the next pair, is not known.
    default: return LWSFD_UNKNOWN_TYPE;
  }
  return LWSFD_OK;
}

uint32_t ArgumentReader::read_counted(lsfarg& entry) {
  const void* data = va_arg(arguments_, const void*);
  entry.length = pointee<uint64_t>();
  // A null pointer makes holds_data() false, so empty data is neither copied nor freed.
  entry.value.pointer = entry.length != 0 ? data : nullptr;
  const bool is_signed =
      entry.type == LSFBIGBUFLN || entry.type == LSFBIGTXTLN || entry.type == LSFBIGDPTXT;
  // A signed length of -1 arrives as 2^64 - 1, above INT64_MAX, and is refused. The other counted
  // types take their length as unsigned.
  return is_signed && entry.length > INT64_MAX ? LWSFD_NEGATIVE_LENGTH : LWSFD_OK;
}

[[gnu::flatten]] uint32_t ArgumentReader::read_all(lsfarg* entries, uint32_t& count) {
  for (count = 0; count <= LSF_MAX_ARGUMENTS; ++count) {
    const uint32_t status = read(entries[count]);
    if (status != LWSFD_OK || entries[count].type == LSFEND) return status;
  }
  return LWSFD_TOO_MANY;
}

uint32_t take_copy(lsfarg& entry, const lwsfdbinding* binding) {
  if (!holds_data(entry)) return LWSFD_OK;
  const bool wide = binding != nullptr && has_wide_units(binding->language);
  switch (entry.type) {
    case LSFTXTP:
      if (binding != nullptr && binding->utf16 != 0) return copy_as_utf8(entry, binding->formatter);
      // The length of an LSFTXTP counts one more than the bytes before its terminator: "abc" gives
      // 4, of which store_copy() takes 3. copy_as_utf8() keeps the same rule.
      entry.length = text_length(entry.value.pointer, SIZE_MAX, wide) + 1;
      return store_copy(entry, entry.length - 1);
    case LSFTXTDP: return copy_displayed(entry, binding);
    case LSFBUFLN:
    case LSFBIGBUFLN: return store_copy(entry, entry.length);
    default:
      entry.length = text_length(entry.value.pointer, entry.length, wide);
      return store_copy(entry, entry.length);
  }
}

bool is_stored_type(uint32_t type) {
  constexpr uint32_t kMeaningless[] = {18, 21, 24, 26, 29, 34, LSF_NO_TYPE};
  return type <= LSFVLMNUM &&
         std::count(std::begin(kMeaningless), std::end(kMeaningless), type) == 0;
}

text::SwitchedRuns switched_runs_of(const lxhnd& language, lxglo& area) {
  const lxdcs* charset = locale::charset_of(language, area);
  return charset == nullptr ? text::SwitchedRuns() : text::SwitchedRuns(text::Charset(charset));
}

Displayed fit_in_columns(const void* text, size_t columns, const lxhnd& language, lxglo* area) {
  Displayed part = {};
  if (columns == 0) return part;
  if (const text::SwitchedRuns runs = switched_runs_of(language, *area); runs.occur()) {
    const ByteSpan filled = text::before_nul(text::input_span(text, columns), 1);
    return {runs.whole_within(filled, filled.size())};
  }
  const text::Charset charset(language, *area);
  text::AnyReader reader(charset.encoding(), text::input_span(text, LX_UNBOUNDED),
                         text::Ending::kNul);
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    const size_t needed = charset.columns(character);
    // A character is taken whole or not at all. With 3 columns and characters of width 2, the
    // first leaves 1 column, the second needs 2, and the loop ends with one character.
    if (needed > columns) break;
    // The result is built anew for each character, so a closing byte set inside a shifted run
    // disappears once a later character is read unshifted.
    part = {reader.offset() + character.size()};
    if (reader.shifted()) part.closing_byte = charset.shift_bytes().in;
    columns -= needed;
    if (columns == 0) break;
  }
  return part;
}

size_t text_length(const void* text, size_t limit, bool wide) {
  return text::before_nul(text::input_span(text, limit), wide ? 2 : 1).size();
}

}  // namespace tessel::runtime
