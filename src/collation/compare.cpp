// The comparison entry points: they form the collation value and choose the comparer.
#include <tesselcore/collation.h>

#include "collation/binary.h"
#include "locale/area.h"
#include "locale/collation_id.h"
#include "text/reader.h"

namespace tessel::collation {
namespace {

// The flags that a collation's strength stands for.
ub4 flags_of_strength(lxcollid collation) {
  switch (collation & LX_COLL_STRENGTH_MASK) {
    case LX_COLL_ACCENT_INSENSITIVE: return LX_COMPARE_IGNORE_ACCENTS;
    case LX_COLL_CASE_INSENSITIVE: return LX_COMPARE_IGNORE_CASE;
    default: return 0;
  }
}

// For two texts of which at least one is empty.
sb4 order_of_empty(size_t length1, size_t length2) {
  if (length1 != 0) return 2;
  return length2 != 0 ? -1 : 0;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

sb4 lxpoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               lxcollid collation, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (length1 == 0 || length2 == 0) return order_of_empty(length1, length2);
  if (!(flags & LX_COMPARE_BINARY)) flags |= flags_of_strength(collation);
  return compare_binary(*cursor1, length1, *cursor2, length2, flags, collation, *glo);
}

sb4 lxoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
              lxglo* glo) {
  return lxpoCmpStr(cursor1, length1, cursor2, length2, flags,
                    locale::own_collation(*cursor1->handle), glo);
}

sb4 lxoCmpNStr(lxmcur* cursor, size_t cursor_length, const void* text, size_t length, ub4 flags,
               lxglo* glo) {
  if (cursor_length == 0 && length == 0) return 0;
  lxmcur other;
  length -= lxmcpen(text, length, &other, cursor->handle, glo);
  return lxoCmpStr(cursor, cursor_length, &other, length, flags, glo);
}

sb4 lxpsCmpStr(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
               const lxhnd* handle, lxcollid collation, lxglo* glo) {
  if (length1 == 0 || length2 == 0) return order_of_empty(length1, length2);
  lxmcur cursor1;
  lxmcur cursor2;
  length1 -= lxmcpen(text1, length1, &cursor1, handle, glo);
  length2 -= lxmcpen(text2, length2, &cursor2, handle, glo);
  return lxpoCmpStr(&cursor1, length1, &cursor2, length2, flags, collation, glo);
}

sb4 lxsCmpStr(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
              const lxhnd* handle, lxglo* glo) {
  return lxpsCmpStr(text1, length1, text2, length2, flags, handle, locale::own_collation(*handle),
                    glo);
}

sb4 lxpCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
              const lxhnd* handle, lxcollid collation, lxglo* glo) {
  const ByteSpan string1 = text::input_span(text1, length1);
  const ByteSpan string2 = text::input_span(text2, length2);
  const ub4 strength_flags = flags_of_strength(collation);
  if ((flags & LX_COMPARE_LINGUISTIC) && strength_flags == LX_COMPARE_IGNORE_ACCENTS) {
    return lxpsCmpStr(text1, text::before_nul(string1, 1).size(), text2,
                      text::before_nul(string2, 1).size(), flags, handle, collation, glo);
  }
  const bool ignore_case = (flags & LX_COMPARE_IGNORE_CASE) || strength_flags != 0;
  return compare_byte_strings(string1, string2, ignore_case, *handle, *glo);
}

sb4 lxCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
             const lxhnd* handle, lxglo* glo) {
  return lxpCmpStr(text1, text2, length1, length2, flags, handle, locale::own_collation(*handle),
                   glo);
}
