// INITCAP, UPPER and LOWER: the choice between a set's byte tables and the full case conversion.
#include <tesselcore/sql_string.h>
#include <tesselcore/text_case.h>

#include "sql/damage.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

bool is_single_byte(const lxhnd& handle) {
  return text::encoding_kind(handle) == text::EncodingKind::kSingleByte;
}

// The output is as long as the input, so its size is settled before the conversion. A text of 10
// bytes with room for 8 is reported as cut, and its first 8 bytes are converted.
size_t convert_bytes(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
                     const lxhnd& handle, lxglo& glo) {
  if (length > capacity) report_cut(glo);
  length = std::min(length, capacity);
  lxsCnvSimple(out, text, length, flags | LX_TEXT_RAW, &handle, &glo);
  return length;
}

// Here the length may change, so the size comes from what the conversion says it wrote for each
// part. That total still goes through without_cut_run(), whose result is what the caller gets.
size_t convert_characters(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
                          const lxhnd& handle, lxcollid collation, lxglo& glo) {
  const size_t written = rewrite_sound_parts(
      Charset(handle, glo), text::output_span(out, capacity), byte_span(text, length), glo,
      [&](MutableByteSpan target, ByteSpan part) {
        return lxpsCnvCase(target.data(), target.size(), part.data(), part.size(),
                           flags | LX_TEXT_RAW, &handle, collation, &glo);
      });
  return without_cut_run(out, written, handle, glo);
}

}  // namespace

size_t lxkInitcap(void* out, size_t capacity, const void* text, size_t length, lxkstatus* status,
                  const lxhnd* handle, lxglo* glo) {
  return lxkInitcap2(out, capacity, text, length, status, handle, LX_COLL_USING_NLS_SORT, glo);
}

size_t lxkInitcap2(void* out, size_t capacity, const void* text, size_t length, lxkstatus* status,
                   const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  // This comes before the collation is resolved, so a call without room reports a cut whatever its
  // collation.
  if (out == nullptr || capacity == 0) {
    report_cut(*glo, status);
    return 0;
  }
  const std::optional<lxcollid> collation = collation_for_case(*handle, collation_id, status, *glo);
  if (!collation) return 0;
  // The byte tables know nothing of a collation, so they serve only the binary case of a
  // single-byte set.
  if (is_single_byte(*handle) && *collation == 0) {
    return convert_bytes(out, capacity, text, length, LX_CASE_INITIAL_CAPITALS, *handle, *glo);
  }
  return convert_characters(out, capacity, text, length, LX_CASE_INITIAL_CAPITALS, *handle,
                            *collation, *glo);
}

size_t lxkToUL(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
               lxkstatus* status, const lxhnd* handle, lxglo* glo) {
  return lxkToUL2(out, capacity, text, length, flags, status, handle, LX_COLL_USING_NLS_SORT, glo);
}

size_t lxkToUL2(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
                lxkstatus* status, const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  // Whatever the area holds afterwards then belongs to this call and not to an earlier one.
  locale::set_status(*glo, LX_STATUS_OK);
  const std::optional<lxcollid> collation = collation_for_case(*handle, collation_id, status, *glo);
  if (!collation) return 0;
  const bool linguistic = (flags & LXK_CASE_LINGUISTIC) != 0;
  const ub4 operation = flags & ~LXK_CASE_LINGUISTIC;
  // Unlike in lxkInitcap2(), a collation alone does not rule out the byte tables: it counts only
  // if the caller also asked for linguistic case.
  if (is_single_byte(*handle) && (*collation == 0 || !linguistic)) {
    return convert_bytes(out, capacity, text, length, operation, *handle, *glo);
  }
  // The collation is passed on in either case, so this flag is what tells the conversion that
  // linguistic case was not asked for.
  const ub4 rules = linguistic ? 0 : LX_CASE_PLAIN;
  return convert_characters(out, capacity, text, length, operation | rules, *handle, *collation,
                            *glo);
}
