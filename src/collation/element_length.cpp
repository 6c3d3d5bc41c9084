#include "collation/element_length.h"

#include <algorithm>

#include "collation/collator.h"
#include "text/reader.h"

namespace tessel::collation {

size_t length_of_element(const text::Charset& charset, const lxhnd& handle, const lxsortobj* sort,
                         ByteSpan text, lxglo& glo) {
  // No sort has a contraction of this many characters, and a monolingual one none of more than two.
  constexpr size_t kLookahead = 12;
  if (sort == nullptr) return charset.encoding().width(text);

  lxuchar units[2 * kLookahead];
  size_t ends[2 * kLookahead];  // of the character that each unit belongs to
  size_t count = 0;
  text::AnyReader reader(charset.encoding(), text);
  const size_t lookahead = kind_of(sort) == SortKind::kMonolingual ? 2 : kLookahead;
  for (size_t left = lookahead; left != 0 && !reader.peek().empty(); --left) {
    const size_t added = store_units(charset.to_unicode(reader.next()), units + count);
    std::fill_n(ends + count, added, reader.offset());
    count += added;
  }
  if (count == 0) return 0;
  const size_t spanned = lxpNumOfUc4CollationElem(&handle, sort, units, count, &glo);
  return ends[std::clamp<size_t>(spanned, 1, count) - 1];
}

}  // namespace tessel::collation
