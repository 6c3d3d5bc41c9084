// Case of wide characters and wide strings.
#include <tesselcore/locale_tables.h>
#include <tesselcore/wide_character.h>

#include "base/integers.h"
#include "locale/collation_id.h"
#include "locale/format/sort.h"
#include "text/case/letters.h"
#include "text/case/runs.h"
#include "text/outcome.h"
#include "unicode/wide_character.h"

namespace tessel::unicode {
namespace {

using text::LetterCase;

lxwchar change_case(const text::Charset& charset, LetterCase to, lxwchar character) {
  const text::Character bytes = bytes_of(charset, character);
  return bytes.empty() ? character : code_of(charset.change_case(to, bytes));
}

// Changes the case of many characters. The codes of AL16UTF16 are what its tables are keyed by.
class CaseOfMany {
 public:
  CaseOfMany(const text::Charset& charset, LetterCase to)
      : charset_(charset),
        to_(to),
        by_code_(charset.object().has(locale::kCharsetUnits)),
        partners_(charset.tables(), to) {}

  lxwchar change(lxwchar character) {
    if (!by_code_) return change_case(charset_, to_, character);
    const locale::CharsetView tables = charset_.tables();
    if (character < locale::kByteValues) return tables.unit_case_table(to_)[character];
    return partners_.of(character, tables.class_trie().find_unicode(character));
  }

 private:
  const text::Charset& charset_;
  LetterCase to_;
  bool by_code_;
  text::CasePartners partners_;
};

// The sort whose special cases apply, or null.
const lxsortobj* sort_with_rules(const text::Charset& charset, LetterCase to, lxcollid collation,
                                 lxglo& glo) {
  if (!charset.is_single_byte() && !charset.is_unicode()) return nullptr;
  const lxsortobj* sort = locale::sort_in_slot(collation & LX_COLL_SORT_MASK, glo);
  const auto rules =
      to == LetterCase::kUpper ? locale::kSortSpecialUpperCase : locale::kSortSpecialLowerCase;
  return sort != nullptr && (sort->flags & rules) != 0 ? sort : nullptr;
}

// The row for the character at `in`. Rows are keyed by the character as it stands.
const lxspecial* special_case(const text::CaseRows& rows, const text::Charset& charset,
                              LetterCase to, const lxwchar* in) {
  const uint32_t value = unicode_of(charset, in[0]);
  if (!rows.may_have(value, value)) return nullptr;
  const uint32_t following = in[1] == 0 ? 0 : unicode_of(charset, change_case(charset, to, in[1]));
  if (is_packed_pair(following)) return nullptr;
  const lxspecial* row = rows.find(value, following);
  return row != nullptr && text::has_letters(charset, locale::result_of(*row)) ? row : nullptr;
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

lxwchar lxwc2lx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return change_case(text::Charset(*handle, *glo), LetterCase::kLower, character);
}

lxwchar lxwc2ux(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return change_case(text::Charset(*handle, *glo), LetterCase::kUpper, character);
}

sb4 lxwcicx(lxwchar first, lxwchar second, const lxhnd* handle, lxglo* glo) {
  const lxwchar a = lxwc2ux(first, handle, glo);
  const lxwchar b = lxwc2ux(second, handle, glo);
  return order_of(a, b);
}

size_t lxwCnvCase2(lxwchar* out, const lxwchar* in, ub4 flags, const lxhnd* handle,
                   lxcollid collation, lxglo* glo) {
  text::clear_status(*glo);
  const lxcollid resolved = *in == 0 ? 0 : locale::resolve_collation(*handle, collation, *glo);
  if (resolved == LX_COLL_UNUSABLE) return 0;
  const text::Charset charset(*handle, *glo);
  const LetterCase to = (flags & LX_CASE_UPPER) != 0 ? LetterCase::kUpper : LetterCase::kLower;
  const bool linguistic = (flags & LX_WIDE_CASE_LINGUISTIC) != 0;
  const lxsortobj* sort = linguistic ? sort_with_rules(charset, to, resolved, *glo) : nullptr;

  const text::CaseRows rows = sort == nullptr ? text::CaseRows() : text::CaseRows(*sort, to);
  CaseOfMany cases(charset, to);
  size_t read = 0;
  size_t written = 0;
  for (; in[read] != 0; ++read) {
    const lxspecial* row = sort == nullptr ? nullptr : special_case(rows, charset, to, in + read);
    if (row == nullptr) {
      out[written++] = cases.change(in[read]);
      continue;
    }
    for (const ub2 unit : locale::result_of(*row)) {
      out[written++] = code_of(charset.from_unicode(unit));
    }
    if (row->kind == LX_SPECIAL_TAKES_CONTEXT && in[read + 1] != 0) ++read;
  }
  out[written++] = 0;
  text::note_bytes_read(*glo, read);
  return written;
}

size_t lxwCnvCase(lxwchar* out, const lxwchar* in, ub4 flags, const lxhnd* handle, lxglo* glo) {
  return lxwCnvCase2(out, in, flags, handle, LX_COLL_USING_NLS_COMP, glo);
}
