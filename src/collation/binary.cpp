#include "collation/binary.h"

#include <tesselcore/byte_string.h>

#include "base/integers.h"
#include "collation/folder.h"
#include "text/cursor.h"

namespace tessel::collation {
namespace {

using text::Charset;
using text::LetterCase;

// Orders two characters as the flags ask.
class CharacterOrder {
 public:
  CharacterOrder(const Collator& collator, ub4 flags)
      : charset_(collator.charset),
        flags_(flags),
        folder_(collator, Folder::kind_for(flags & LX_COMPARE_IGNORE_ACCENTS)) {}

  bool folds() const { return (flags_ & kFoldingFlags) != 0; }

  sb4 operator()(ByteSpan a, ByteSpan b) const {
    if (same_bytes(a, b)) return 0;
    if (flags_ & LX_COMPARE_IGNORE_ACCENTS) return by_base_letters(a, b);
    if (!folds()) return compare_bytes(a, b);
    const uint32_t lower_a = code_of(charset_.change_case(LetterCase::kLower, a));
    const uint32_t lower_b = code_of(charset_.change_case(LetterCase::kLower, b));
    if (a.size() == 1 && b.size() == 1) return static_cast<sb4>(lower_a - lower_b);
    return order_of(lower_a, lower_b);
  }

 private:
  // Without the base-letter data the characters stand for themselves; the status tells.
  sb4 by_base_letters(ByteSpan a, ByteSpan b) const {
    Folder::Bytes folded_a;
    Folder::Bytes folded_b;
    const ByteSpan base_a = folder_.fold(a, folded_a);
    if (base_a.empty() && folder_.lacks_data()) return compare_bytes(a, b);
    const ByteSpan base_b = folder_.fold(b, folded_b);
    if (charset_.is_shift_sensitive() && base_a.size() != base_b.size()) {
      return base_a.size() < base_b.size() ? -1 : 2;
    }
    const size_t common = std::min(base_a.size(), base_b.size());
    if (const sb4 order = compare_bytes(base_a.first(common), base_b.first(common))) return order;
    if (base_a.size() == base_b.size()) return 0;
    return base_a.size() < base_b.size() ? -1 : 2;
  }

  const Charset& charset_;
  ub4 flags_;
  Folder folder_;
};

template <text::Encoding E>
sb4 walk(text::Reader<E> reader1, text::Reader<E> reader2, const CharacterOrder& order_of,
         size_t& consumed1, size_t& consumed2, bool shift_sensitive) {
  const auto stop = [&](sb4 result) {
    consumed1 = reader1.offset();
    consumed2 = reader2.offset();
    return result;
  };
  while (true) {
    const ByteSpan a = reader1.peek();
    const ByteSpan b = reader2.peek();
    if (b.empty()) return stop(a.empty() ? 0 : 1);
    if (a.empty()) return stop(-1);
    if (a.size() != b.size() && !order_of.folds()) {
      if (a.size() < b.size()) return -1;
      return shift_sensitive ? stop(1) : 1;
    }
    if (const sb4 order = order_of(a, b)) return shift_sensitive && order == 1 ? 2 : order;
    reader1.advance(a);
    reader2.advance(b);
  }
}

sb4 compare_single_byte(ByteSpan text1, ByteSpan text2, ub4 flags, const Collator& collator) {
  const CharacterOrder order_of(collator, flags);
  const size_t common = std::min(text1.size(), text2.size());
  for (size_t at = 0; at < common; ++at) {
    if (text1[at] == text2[at]) continue;
    if (const sb4 order = order_of(text1.subspan(at, 1), text2.subspan(at, 1))) return order;
  }
  return length_order(text1.size(), text2.size());
}

}  // namespace

sb4 compare_byte_strings(ByteSpan text1, ByteSpan text2, bool ignore_case, const lxhnd& handle,
                         lxglo& glo) {
  const uint8_t* lower = Charset(handle, glo).tables().case_table(LetterCase::kLower);
  for (size_t at = 0;; ++at) {
    const uint8_t a = at < text1.size() ? text1[at] : 0;
    const uint8_t b = at < text2.size() ? text2[at] : 0;
    if (a == 0 || b == 0) return (a != 0) - (b != 0);
    if (const sb4 order = ignore_case ? lower[a] - lower[b] : a - b) return order;
  }
}

sb4 compare_bytes(ByteSpan text1, ByteSpan text2) {
  const size_t common = std::min(text1.size(), text2.size());
  const int order = common != 0 ? std::memcmp(text1.data(), text2.data(), common) : 0;
  return order != 0 ? order : length_order(text1.size(), text2.size());
}

sb4 compare_binary(lxmcur& cursor1, size_t length1, lxmcur& cursor2, size_t length2, ub4 flags,
                   lxcollid collation, lxglo& glo) {
  if (!cursor1.single_byte) {
    size_t consumed1;
    size_t consumed2;
    return lxoBinCmpMutl(&cursor1, length1, &cursor2, length2, flags, &consumed1, &consumed2,
                         collation, &glo);
  }
  ByteSpan text1 = text::input_span(cursor1.position, length1);
  ByteSpan text2 = text::input_span(cursor2.position, length2);
  if (flags & LX_TEXT_NUL_ENDED) {
    if (!(flags & LX_COMPARE_IGNORE_ACCENTS)) {
      return lxpCmpStr(text1.data(), text2.data(), length1, length2, flags & ~LX_COMPARE_LINGUISTIC,
                       cursor1.handle, collation, &glo);
    }
    text1 = text::before_nul(text1, 1);
    text2 = text::before_nul(text2, 1);
  }
  if (flags & (LX_COMPARE_IGNORE_CASE | LX_COMPARE_IGNORE_ACCENTS)) {
    return compare_single_byte(text1, text2, flags, {*cursor1.handle, collation, glo});
  }
  return lmebucp(text1.data(), text1.size(), text2.data(), text2.size());
}

}  // namespace tessel::collation

sb4 lxoBinCmpMutl(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
                  size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo) {
  using namespace tessel;
  const lxhnd& handle = *cursor1->handle;
  const collation::Collator collator(handle, collation, *glo);
  const text::Charset& charset = collator.charset;
  const ByteSpan text1 = text::input_span(cursor1->position, length1);
  const ByteSpan text2 = text::input_span(cursor2->position, length2);
  const collation::CharacterOrder order_of(collator, flags);
  const text::Ending ending = text::nul_if_flagged(flags);
  const bool bytes_are_in_order = locale::has_flag(handle, LX_HANDLE_FIXED_WIDTH) ||
                                  charset.object().has(locale::kCharsetUtf8Bytes);
  if (bytes_are_in_order && !order_of.folds() && ending == text::Ending::kLength) {
    return collation::compare_bytes(text1, text2);
  }
  return collation::walk(text::AnyReader(charset.encoding(cursor1->shifted != 0), text1, ending),
                         text::AnyReader(charset.encoding(cursor2->shifted != 0), text2, ending),
                         order_of, *consumed1, *consumed2, charset.is_shift_sensitive());
}
