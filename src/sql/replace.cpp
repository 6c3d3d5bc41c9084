/*
 * Replaces the occurrences of one string in a text, writes the result into the caller's buffer and
 * returns its length in bytes. The character set and collation are settled first, and a collation
 * of 0 from then on means comparing bytes. The work then goes one of three ways: lstcpyr for
 * single-byte sets, a plain copy when the sought bytes do not occur, or lxpsRepStr on the sound
 * parts of the text. Output that is cut is reported through `glo`, while a bad character set or
 * collation goes to `status`.
 */
#include <tesselcore/byte_string.h>
#include <tesselcore/collation_match.h>
#include <tesselcore/locale_names.h>
#include <tesselcore/sql_string.h>
#include <tesselcore/text_string.h>

#include "collation/match/lone_letters.h"
#include "sql/byte_search.h"
#include "sql/damage.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

bool switch_charset(lxhnd& handle, ub2 charset_id, lxglo& glo) {
  ub4 not_found = 0;
  const ub2 slot = lxpe2i(charset_id, locale::object_list(glo), LX_OBJECT_CHARSET, &not_found, 0);
  // `slot` means something only if the set was found, so `not_found` must be tested before the
  // handle is changed.
  return not_found == 0 && lxpcset(slot, &handle, &glo) != 0;
}

}  // namespace

size_t lxkReplace(void* out, size_t capacity, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub2 charset_id, lxkstatus* status, const lxhnd* handle, lxglo* glo) {
  return lxkReplace2(out, capacity, text, length, search, search_length, replacement,
                     replacement_length, charset_id, status, handle, LX_COLL_USING_NLS_COMP, glo);
}

size_t lxkReplace2(void* out, size_t capacity, const void* text, size_t length, const void* search,
                   size_t search_length, const void* replacement, size_t replacement_length,
                   ub2 charset_id, lxkstatus* status, const lxhnd* handle, lxcollid collation_id,
                   lxglo* glo) {
  // A copy is switched: a handle that went there and back could lose symbols that the set lacks.
  lxhnd switched;
  if (charset_id != 0) {
    switched = *handle;
    handle = &switched;
    locale::set_status(*glo, LX_STATUS_OK);
    if (!switch_charset(switched, charset_id, *glo)) {
      report(status, LXK_STATUS_BAD_CHARSET);
      return 0;
    }
  }
  // The status is reset again here so that nothing left by switching the set is taken for a result
  // of the replacement.
  locale::set_status(*glo, LX_STATUS_OK);
  std::optional<lxcollid> collation = collation_for_comparing(*handle, collation_id, status, *glo);
  if (!collation) return 0;
  if (*collation != 0 && has_switched_runs(text::Charset(*handle, *glo))) collation = 0;
  // This has to be noted before the collation may be dropped below: a linguistic replacement that
  // is done by bytes must still report cuts as a linguistic one.
  const bool is_linguistic = *collation != 0;
  // In 16-bit text only a linguistic replacement keeps pairs whole where the output ends.
  if (!locale::has_16bit_units(*handle) &&
      collation::is_sought_by_bytes(byte_span(search, search_length), *handle, *collation, *glo)) {
    collation = 0;
  }

  if (*collation == 0 && text::encoding_kind(*handle) == text::EncodingKind::kSingleByte) {
    size_t left = 0;
    const size_t written = lstcpyr(out, capacity, text, length, search, search_length, replacement,
                                   replacement_length, &left);
    // Only a linguistic replacement goes on, when the output is full, to remove what ends the text.
    const bool is_removed = is_linguistic && replacement_length == 0 && written != 0 &&
                            left == search_length &&
                            same_bytes(byte_span(text, length).last(left), byte_span(search, left));
    if (left != 0 && !is_removed) report_cut(*glo);
    return written;
  }
  const Charset charset(*handle, *glo);
  const ByteSpan whole = byte_span(text, length);
  // The length is rounded down to whole units: with a width of 2, a search of 5 bytes becomes 4.
  // The mask works only for widths that are powers of two.
  const ByteSpan wanted = byte_span(search, search_length & -charset.nul_width());
  const bool needs_bytes = *collation == 0 && !charset.is_shift_sensitive();
  // Bytes that do not occur at all cannot occur as characters, so a miss allows the plain copy. A
  // hit proves less, since it may straddle two characters, and is left to lxpsRepStr.
  if (needs_bytes && length <= capacity &&
      (wanted.empty() || find_bytes(whole, wanted) == nullptr)) {
    copy_bytes(static_cast<uint8_t*>(out), whole);
    return length;
  }
  const ub4 mode = *collation == 0 ? 0 : LX_MATCH_LINGUISTIC | LX_MATCH_PIECE;
  const auto replace_in = [&](MutableByteSpan target, ByteSpan part) {
    const size_t size =
        lxpsRepStr(target.data(), target.size(), part.data(), part.size(), search, search_length,
                   replacement, replacement_length, mode | LX_TEXT_RAW, handle, *collation, glo);
    // `lxlocbrd` is compared with the size of the part: a smaller value means that some of the
    // part was not read because the output ended.
    if (locale::results(*glo).lxlocbrd < part.size()) report_cut(*glo);
    return size;
  };
  // The watch must exist before the rewriting starts so that a shortfall during it is noticed.
  // With a collation, such a shortfall discards what was written.
  const locale::ShortfallWatch watch(*glo);
  const size_t written =
      rewrite_sound_parts(charset, text::output_span(out, capacity), whole, *glo, replace_in);
  if (*collation != 0 && watch.report()) {
    report(status, LXK_STATUS_BAD_COLLATION);
    return 0;
  }
  return without_cut_run(out, written, *handle, *glo);
}
