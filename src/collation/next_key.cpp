// The next key: the open upper bound of a range of keys that begin alike. Its last primary weight
// is raised by one, and the lower levels are made as small as they can be.
#include <tesselcore/sort_key.h>

#include "collation/collator.h"
#include "locale/collation_id.h"

namespace tessel::collation {
namespace {

struct NextKey {
  size_t length = 0;  // 0: there is none
  bool cut = false;
};

// Raises the last byte that can be raised and returns the length up to it; 0 if all are FF.
size_t raise_bytes(MutableByteSpan bytes) {
  size_t length = bytes.size();
  while (length != 0 && bytes[length - 1] == 0xFF) --length;
  if (length != 0) ++bytes[length - 1];
  return length;
}

void raise_unit(uint8_t* unit) { store_big<uint16_t>(unit, load_big<uint16_t>(unit) + 1); }

// Puts as much of `rest` after the first `length` bytes as fits.
NextKey append(MutableByteSpan out, size_t length, ByteSpan rest) {
  const ByteSpan kept = text::prefix(rest, out.size() - length);
  copy_bytes(out.data() + length, kept);
  return {length + kept.size(), kept.size() < rest.size()};
}

NextKey next_binary(MutableByteSpan out, ByteSpan key) {
  copy_bytes(out.data(), key);
  const size_t bytes = key.back() == 0 && key.size() > 1 ? key.size() - 1 : key.size();
  const size_t raised = raise_bytes(out.first(bytes));
  if (raised == 0) return {};
  if (raised == bytes) return {key.size()};
  out[raised] = 0;
  return {raised + 1};
}

NextKey next_monolingual(MutableByteSpan out, ByteSpan key) {
  const size_t majors = text::before_nul(key, 1).size();
  NextKey next;
  if (majors == 0) {
    next = append(out, 1, key);
    out[0] = 1;
  } else {
    copy_bytes(out.data(), key.first(majors));
    const size_t raised = raise_bytes(out.first(majors));
    if (raised == 0 || majors == key.size()) return {raised};
    next = append(out, raised, key.subspan(majors));
  }
  out[out[next.length - 1] == 0 ? next.length - 2 : next.length - 1] = 1;
  return next;
}

// The first pair of zero bytes at an even place from `from` on; the key's size if there is none.
size_t find_separator(ByteSpan key, size_t from) {
  return from + find_terminator(key.subspan(from), 2);
}

// In a long key the primaries take 1 / `share` of it at least, and that part is not searched.
NextKey next_of_units(MutableByteSpan out, ByteSpan key, size_t share, bool primary_only) {
  constexpr size_t kLongKey = 31;
  size_t separator =
      key.size() >= kLongKey ? find_separator(key, key.size() / share & ~size_t{1}) : 0;
  if (separator <= 2 || separator == key.size()) separator = find_separator(key, 0);

  const size_t shift = separator == 0 ? 2 : 0;
  const bool ends_in_zero = key.back() == 0;
  const NextKey next = append(out, shift, key);
  if (separator == 0) {
    store_big<uint16_t>(out.data(), 1);
  } else if (separator < key.size()) {
    raise_unit(&out[separator - 2]);
  }
  for (size_t at = shift + separator + 2; at < next.length; ++at) {
    if (out[at] == 0 && out[at - 1] != 0) out[at - 1] = 1;
  }
  // A key without a separator is all primaries, whatever the strength.
  if (primary_only || separator == key.size()) {
    raise_unit(&out[next.length - 2]);
  } else if (!ends_in_zero) {
    out[next.length - 1] = 1;
  }
  return next;
}

NextKey next_key(MutableByteSpan out, ByteSpan key, const Collator& collator) {
  const SortKind kind = collator.kind();
  if (kind == SortKind::kBinary ||
      (kind == SortKind::kMonolingual && !collator.has_monolingual_weights())) {
    return next_binary(out, key);
  }
  if (key.size() == 1) return {};
  if (kind != SortKind::kMultilingual && kind != SortKind::kUca) return next_monolingual(out, key);
  return next_of_units(out, key, kind == SortKind::kUca ? 8 : 3,
                       flags_of_strength(collator.collation) == LX_COMPARE_IGNORE_ACCENTS);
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
  const NextKey next = next_key(text::output_span(out, size), byte_span(key, key_length),
                                {*handle, collation, *glo});
  if (next.length == 0 || next.cut) locale::set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return next.length;
}

size_t lxsNextCol(void* out, size_t size, const void* key, size_t key_length, const lxhnd* handle,
                  lxglo* glo) {
  return lxsNextCol2(out, size, key, key_length, handle, LX_COLL_USING_NLS_COMP, glo);
}
