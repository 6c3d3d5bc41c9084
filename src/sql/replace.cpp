#include <tesselcore/byte_string.h>
#include <tesselcore/collation_match.h>
#include <tesselcore/locale_names.h>
#include <tesselcore/sql_string.h>
#include <tesselcore/text_string.h>

#include "sql/conventions.h"
#include "sql/units.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

bool switch_charset(lxhnd& handle, ub2 charset_id, lxglo& glo) {
  ub4 not_found = 0;
  const ub2 slot = lxpe2i(charset_id, locale::object_list(glo), LX_OBJECT_CHARSET, &not_found, 0);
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
  locale::set_status(*glo, LX_STATUS_OK);
  std::optional<lxcollid> collation = collation_for_comparing(*handle, collation_id, status, *glo);
  if (!collation) return 0;
  if (*collation != 0 && has_switched_runs(text::Charset(*handle, *glo))) collation = 0;

  size_t written = 0;
  size_t left = 0;
  if (*collation == 0 && text::encoding_kind(*handle) == text::EncodingKind::kSingleByte) {
    written = lstcpyr(out, capacity, text, length, search, search_length, replacement,
                      replacement_length, &left);
  } else {
    const ub4 mode = *collation == 0 ? 0 : LX_MATCH_LINGUISTIC | LX_MATCH_PIECE;
    const locale::ShortfallWatch watch(*glo);
    written = lxpsRepStr(out, capacity, text, length, search, search_length, replacement,
                         replacement_length, mode | LX_TEXT_RAW, handle, *collation, glo);
    if (*collation != 0 && watch.report()) {
      report(status, LXK_STATUS_BAD_COLLATION);
      return 0;
    }
    left = length - locale::results(*glo).lxlocbrd;
  }
  if (left == 0) return written;
  report_cut(*glo);
  return without_cut_run(out, written, *handle, *glo);
}
