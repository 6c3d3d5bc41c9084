// The next key: the open upper bound of a range of keys that begin alike. Its last primary weight
// is raised by one, and the lower levels are made as small as they can be. A key without a primary
// weight has none: the texts that begin with "-" are spread over the whole order.
#include <tesselcore/sort_key.h>

#include "collation/coded/keys.h"
#include "collation/collator.h"
#include "locale/collation_id.h"

namespace tessel::collation {
namespace {

// Raises the last byte that can be raised and returns the length up to it; 0 if all are FF.
size_t raise_bytes(MutableByteSpan bytes) {
  size_t length = bytes.size();
  while (length != 0 && bytes[length - 1] == 0xFF) --length;
  if (length != 0) ++bytes[length - 1];
  return length;
}

// As one number, high byte first. False if it is the greatest of its size.
bool raise_number(MutableByteSpan bytes) {
  const size_t raised = raise_bytes(bytes);
  if (raised != 0) std::ranges::fill(bytes.subspan(raised), 0);
  return raised != 0;
}

// From here on, each function writes a next key, which is no longer than `key`, and returns its
// length; 0 if there is none.

size_t next_of_primaries(MutableByteSpan out, ByteSpan primaries) {
  copy_bytes(out.data(), primaries);
  return raise_bytes(out.first(primaries.size()));
}

size_t next_binary(MutableByteSpan out, ByteSpan key, text::ShiftBytes shifts) {
  copy_bytes(out.data(), key);
  const size_t bytes = key.back() == 0 ? key.size() - 1 : key.size();
  // A longer text may go on where this one leaves its double-byte run.
  const bool closes_run = shifts.used && bytes > 1 && key[bytes - 1] == shifts.in;
  const size_t raised = raise_bytes(out.first(closes_run ? bytes - 1 : bytes));
  if (raised == 0) return 0;
  if (raised == bytes) return key.size();
  out[raised] = 0;
  return raised + 1;
}

size_t next_monolingual(MutableByteSpan out, ByteSpan key) {
  const ByteSpan majors = text::before_nul(key, 1);
  const ByteSpan rest = key.subspan(majors.size());
  const size_t raised = next_of_primaries(out, majors);
  if (raised == 0 || rest.empty()) return raised;
  copy_bytes(out.data() + raised, rest);
  const size_t length = raised + rest.size();
  // Of a key that was cut there is perhaps only the separator left, which stays.
  if (rest.size() > 1) out[out[length - 1] == 0 ? length - 2 : length - 1] = 1;
  return length;
}

// Weights of two bytes, the primary ones up to the first pair of zero bytes.
size_t next_of_units(MutableByteSpan out, ByteSpan key, bool primary_only) {
  size_t separator = find_terminator(key, 2);
  // A key that was cut may have half of it.
  if (separator == key.size() && key.size() % 2 != 0 && key.back() == 0) --separator;
  const MutableByteSpan next = out.first(key.size());
  copy_bytes(next.data(), key);
  if (!raise_number(next.first(separator))) return 0;
  // A key without a whole separator is all primaries, whatever the strength.
  if (separator + 2 > next.size()) return next.size();
  for (size_t at = separator + 2; at < next.size(); ++at) {
    if (next[at] == 0 && next[at - 1] != 0) next[at - 1] = 1;
  }
  if (primary_only) {
    raise_number(next.last(2));
  } else if (next.back() != 0) {
    next.back() = 1;
  }
  return next.size();
}

size_t next_key(MutableByteSpan out, ByteSpan key, const Collator& collator) {
  const SortKind kind = collator.kind();
  if (kind == SortKind::kBinary ||
      (kind == SortKind::kMonolingual && !collator.has_monolingual_weights())) {
    return next_binary(out, key, collator.charset.shift_bytes());
  }
  if (key.size() == 1) return 0;
  if (kind == SortKind::kMultilingual || kind == SortKind::kUca) {
    return next_of_units(out, key,
                         flags_of_strength(collator.collation) == LX_COMPARE_IGNORE_ACCENTS);
  }
  if (kind == SortKind::kCoded) {
    lxskeymaker* const key_maker = lxsftb[collator.sort->first_function].key_maker;
    if (key_maker == lxsmasc) return next_of_primaries(out, key);
    if (key_maker == lxsmdcf) return next_of_primaries(out, coded::canadian_letters(key));
  }
  // The Thai and the Japanese keys too have a zero byte after their primary weights.
  return next_monolingual(out, key);
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

size_t lxsNextCol2(void* out, size_t size, const void* key, size_t key_length, const lxhnd* handle,
                   lxcollid id, lxglo* glo) {
  const lxcollid collation = locale::resolve_collation(*handle, id, *glo);
  if (collation == LX_COLL_UNUSABLE) return locale::fail(*glo, LX_STATUS_UNKNOWN_COLLATION);
  locale::set_status(*glo, LX_STATUS_OK);
  if (key == nullptr || key_length == 0) return 0;
  if (out == nullptr || size < key_length) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  const size_t length = next_key(text::output_span(out, size), byte_span(key, key_length),
                                 {*handle, collation, *glo});
  return length != 0 ? length : locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
}

size_t lxsNextCol(void* out, size_t size, const void* key, size_t key_length, const lxhnd* handle,
                  lxglo* glo) {
  return lxsNextCol2(out, size, key, key_length, handle, LX_COLL_USING_NLS_COMP, glo);
}
