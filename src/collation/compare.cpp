// The comparison entry points: they form the collation value and choose the comparer.
#include <tesselcore/byte_string.h>
#include <tesselcore/collation_coded.h>

#include "base/common_prefix.h"
#include "collation/ascii_letters.h"
#include "collation/binary.h"
#include "collation/first_letters.h"
#include "collation/monolingual/monolingual.h"
#include "collation/multilingual/multilingual.h"
#include "collation/slots.h"
#include "collation/tabled.h"
#include "collation/uca/uca.h"

namespace tessel::collation {
namespace {

// Whether the sort has weights for the collator's texts.
bool has_weights(const Collator& collator) {
  // A binary or coded sort has none. A multilingual or UCA sort has them whatever the character
  // set, and a monolingual one only for single-byte and Unicode sets.
  const SortKind kind = collator.kind();
  return kind == SortKind::kMonolingual ? collator.has_monolingual_weights()
                                        : kind == SortKind::kMultilingual || kind == SortKind::kUca;
}

sb4 compare_by_weights(const Collator& collator, const Source& text1, const Source& text2,
                       ub4 flags) {
  // An empty text is settled by the lengths alone: 2 if the first has bytes, -1 if only the second
  // has, and 0 if neither.
  if (text1.size() == 0 || text2.size() == 0) return order_of_empty(text1.size(), text2.size());
  // The collation's strength adds to what the caller asks to ignore and takes nothing away.
  flags |= flags_of_strength(collator.collation);
  if (collator.kind() == SortKind::kUca) {
    return uca::compare({collator, flags}, text1, text2).cursor_result();
  }
  if (collator.kind() == SortKind::kMultilingual) {
    return multilingual::compare({collator, flags}, text1, text2).cursor_result();
  }
  const Comparison result = monolingual::compare(
      monolingual::Weights(collator.sort), Folder(collator, Folder::kind_for(flags)), text1, text2);
  // A primary difference keeps the engine's own 1, which cursor_result() would turn into 2. For
  // the other causes, 1 is left for a first text that only goes on.
  return result.cause == Comparison::kPrimary ? result.order : result.cursor_result();
}

sb4 compare_in_code(const Collator& collator, lxmcur& cursor1, size_t length1, lxmcur& cursor2,
                    size_t length2, ub4 flags) {
  // Only a coded sort may come here, as its second_function is the index of a comparer in lxsftb.
  // Of the flags, just these two reach the comparer, as numbers.
  return lxsftb[collator.sort->second_function].comparer(
      &cursor1, length1, &cursor2, length2, (flags & LX_COMPARE_IGNORE_CASE) != 0,
      (flags & LX_TEXT_NUL_ENDED) != 0, &collator.glo);
}

// Each byte is weighed by itself.
sb4 weigh_byte_strings(const Collator& collator, ByteSpan text1, ByteSpan text2, bool ignore_case) {
  const monolingual::Weights weights(collator.sort, monolingual::Weights::Rows::kIgnored);
  const Folder folder(collator, ignore_case ? Folder::Kind::kLowerCaseTable : Folder::Kind::kNone);
  // The plain order is returned, without the 2 that the comparers on cursors use.
  return monolingual::compare(weights, folder, {collator.charset, text1}, {collator.charset, text2})
      .order;
}

[[gnu::noinline]] sb4 compare_at_new_cursors(const void* text1, size_t length1, const void* text2,
                                             size_t length2, ub4 flags, const lxhnd& handle,
                                             lxcollid collation, lxglo& glo) {
  lxmcur cursor1;
  lxmcur cursor2;
  // The lengths shrink by what lxmcpen() returns, so that they count from where the new cursors
  // stand.
  length1 -= lxmcpen(text1, length1, &cursor1, &handle, &glo);
  length2 -= lxmcpen(text2, length2, &cursor2, &handle, &glo);
  // The dispatcher builds its own collator from the handle and takes the way that fits: weights, a
  // comparer in code or the binary comparison.
  return lxpoCmpStr(&cursor1, length1, &cursor2, length2, flags, collation, &glo);
}

// Weights need no cursors, unless there are shift bytes to pass.
[[gnu::noinline]] sb4 compare_texts(const void* text1, size_t length1, const void* text2,
                                    size_t length2, ub4 flags, const lxhnd& handle,
                                    lxcollid collation, lxglo& glo) {
  const bool is_ordinary = (flags & kFlagsForEngines) == 0;
  // Identical bytes are equal under any sort, unless a flag in kFlagsForEngines is set. The status
  // is already clear here, as compare_by_letters() sets it before it calls.
  if (is_ordinary && same_bytes(byte_span(text1, length1), byte_span(text2, length2))) return 0;
  const Collator collator(handle, collation, glo);
  // Three cases need cursors: a binary comparison that the caller demands, a sort without weights
  // for these texts, and a character set whose bytes depend on a shift state.
  if ((flags & LX_COMPARE_BINARY) != 0 || !has_weights(collator) ||
      collator.charset.is_shift_sensitive()) {
    return compare_at_new_cursors(text1, length1, text2, length2, flags, handle, collation, glo);
  }
  // The flags go on without the strength, which compare_by_weights() adds by itself.
  return compare_by_weights(collator, collator.source(text1, length1, flags),
                            collator.source(text2, length2, flags), flags);
}

// Apart, as a status that is set before the lengths are looked at slows every comparison.
sb4 compare_with_empty(size_t length1, size_t length2, lxglo& glo) {
  locale::set_status(glo, LX_STATUS_OK);
  return order_of_empty(length1, length2);
}

[[gnu::noinline]] sb4 compare_by_letters(const void* text1, size_t length1, const void* text2,
                                         size_t length2, ub4 flags, const lxhnd& handle,
                                         lxcollid collation, lxglo& glo) {
  if (length1 == 0 || length2 == 0) return compare_with_empty(length1, length2, glo);
  locale::set_status(glo, LX_STATUS_OK);
  // The first letters often settle the order without a collator. This shortcut has to be told the
  // strength, since it gets no other chance to apply it; the full comparison gets the flags as
  // they came.
  const sb4 order =
      order_of_first_letters(byte_span(text1, length1), byte_span(text2, length2),
                             flags | flags_of_strength(collation), handle, collation, glo);
  return order != kUndecided
             ? order
             : compare_texts(text1, length1, text2, length2, flags, handle, collation, glo);
}

// The commonest comparison of all: of texts as they are.
bool is_plain(ub4 flags, lxcollid collation) {
  // Any sort, strength, folding or search for a NUL rules a text out. Other flags, such as
  // LX_COMPARE_BINARY, do not, since they change nothing in a comparison that is already binary.
  return (collation & (LX_COLL_SORT_MASK | LX_COLL_STRENGTH_MASK)) == 0 &&
         (flags & (kFoldingFlags | LX_TEXT_NUL_ENDED)) == 0;
}

// Whether the bytes of plain texts are in order.
bool orders_by_bytes(const lxhnd& handle) {
  // For these sets no character needs decoding. Plain texts in the others go to
  // compare_by_characters().
  const locale::CharsetTraits set = locale::text_traits(handle);
  return set.is_single_byte() || set.is_in_utf8_family() || set.is_al16utf16();
}

[[gnu::always_inline]] inline sb4 compare_by_bytes(ByteSpan text1, ByteSpan text2,
                                                   const lxhnd& handle, lxglo& glo) {
  if (text1.empty() || text2.empty()) [[unlikely]]
    return compare_with_empty(text1.size(), text2.size(), glo);
  locale::set_status(glo, LX_STATUS_OK);
  if (locale::text_traits(handle).is_single_byte()) return signed_parting(text1, text2);
  // At equal lengths one memcmp() settles it. At different lengths it would leave a shared
  // beginning undecided, so compare_bytes() takes the lengths into account. Callers may rely on
  // the sign of the result only, not on its size.
  return text1.size() == text2.size() ? std::memcmp(text1.data(), text2.data(), text1.size())
                                      : compare_bytes(text1, text2);
}

// Plain texts of the other sets.
[[gnu::noinline]] sb4 compare_by_characters(const void* text1, size_t length1, const void* text2,
                                            size_t length2, ub4 flags, const lxhnd& handle,
                                            lxglo& glo) {
  if (length1 == 0 || length2 == 0) return compare_with_empty(length1, length2, glo);
  const ByteSpan first = byte_span(text1, length1);
  const ByteSpan second = byte_span(text2, length2);
  // The shared beginning is measured once: it shows here whether the texts are equal, before the
  // character set is looked up, and tells compare_tabled() below where they part.
  const size_t common = common_prefix(first, second);
  if (common == length1 && common == length2) {
    locale::set_status(glo, LX_STATUS_OK);
    return 0;
  }
  const lxdcs* set = locale::charset_of(handle, glo);
  // A set without tables is compared character by character at cursors. The collation 0 stands for
  // no sort and no strength, which is what made the texts plain.
  if (set == nullptr || !is_tabled(set))
    return compare_at_new_cursors(text1, length1, text2, length2, flags, handle, 0, glo);
  locale::set_status(glo, LX_STATUS_OK);
  return compare_tabled(first, second, common, set);
}

// Of texts in UTF-8 that have the same letters up to `offset`, and are ASCII from there to where
// they soon differ or end; otherwise kUndecided.
[[gnu::noinline]] sb4 order_of_ascii_in_lower_case(ByteSpan text1, ByteSpan text2, size_t offset) {
  // Both texts ended without a difference. Past this line at least one goes on, so the longer one
  // has a byte at `offset`.
  if (offset == text1.size() && offset == text2.size()) return 0;
  const ByteSpan longer = text1.size() > text2.size() ? text1 : text2;
  const size_t shorter_length = std::min(text1.size(), text2.size());
  if (shorter_length == 0 || !starts_ascii(longer, offset)) return kUndecided;
  constexpr size_t kSoon = 32;
  // At most 32 bytes are looked at here, so a long stretch that differs only in case goes on to
  // the general comparison instead of being walked byte by byte.
  for (const size_t end = std::min(shorter_length, offset + kSoon); offset < end; ++offset) {
    // The high bit survives the OR if either byte has it, so one test covers both texts.
    if ((text1[offset] | text2[offset]) >= 0x80) return kUndecided;
    const sb4 order = ascii::to_lower(text1[offset]) - ascii::to_lower(text2[offset]);
    if (order != 0) return order;
  }
  // The longer text is used up, so the lengths are the same and every letter matched.
  if (offset == longer.size()) return 0;
  // If the shorter text still has bytes, the 32 ran out first. If it ended, the next byte of the
  // longer one must be ASCII, because a character beyond ASCII may be a combining accent that the
  // comparison has to ignore.
  if (offset < shorter_length || longer[offset] >= 0x80) return kUndecided;
  // The shorter text is the beginning of the longer one, so it comes first: "ab" before "ABC".
  return text1.size() < text2.size() ? -1 : 1;
}

// The same from the texts' start, when all that a binary comparison ignores is case or accents.
sb4 order_in_lower_case(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                        lxcollid collation, const lxglo& glo) {
  flags |= flags_of_strength(collation);
  // The shortcut is for UTF-8 with case or accents to ignore and no flag that an engine has to
  // handle. Everything else is left undecided, which costs the caller nothing but this test.
  if ((flags & kFlagsForEngines) != 0 || (flags & kFoldingFlags) == 0 ||
      text::encoding_kind(handle) != text::EncodingKind::kUtf8)
    return kUndecided;
  // Without their data, characters stand for themselves.
  if ((flags & LX_COMPARE_IGNORE_ACCENTS) != 0 &&
      known_slot<LX_OBJECT_NAMED>(LX_NAMED_BINARY_AI, glo) == 0)
    return kUndecided;
  const size_t common = parting_of(text1, text2);
  // Both texts go on after the part they share. If one has ended, there is no pair of bytes to
  // compare and the function below looks at the lengths.
  if (common < text1.size() && common < text2.size()) {
    if (text2[common] >= 0x80 || !starts_ascii(text1, common)) return kUndecided;
    // For "Abc" and "abd" the texts part at 0, where both letters are a in lower case, so the walk
    // below goes on from there and finds c before d. For "abc" and "aBd" it likewise passes b.
    const sb4 order = ascii::to_lower(text1[common]) - ascii::to_lower(text2[common]);
    if (order != 0) return order;
  }
  return order_of_ascii_in_lower_case(text1, text2, common);
}

// Apart, so that it is no burden to comparisons under a sort.
[[gnu::noinline]] sb4 compare_folded_texts(const void* text1, size_t length1, const void* text2,
                                           size_t length2, ub4 flags, const lxhnd& handle,
                                           lxcollid collation, lxglo& glo) {
  const sb4 order = order_in_lower_case(byte_span(text1, length1), byte_span(text2, length2), flags,
                                        handle, collation, glo);
  // kUndecided is no order and must not reach the caller. The slower way sets the status by
  // itself, so it is set here only for an order that was found.
  if (order == kUndecided)
    return compare_by_letters(text1, length1, text2, length2, flags, handle, collation, glo);
  locale::set_status(glo, LX_STATUS_OK);
  return order;
}

// From the cheapest way to the most general one.
[[gnu::always_inline]] inline sb4 compare_plain_texts(const void* text1, size_t length1,
                                                      const void* text2, size_t length2, ub4 flags,
                                                      const lxhnd& handle, lxcollid collation,
                                                      lxglo& glo) {
  const ByteSpan first = byte_span(text1, length1);
  const ByteSpan second = byte_span(text2, length2);
  // Plain texts come first, then a binary comparison that folds letters, and last a real sort.
  // Each way handles its own empty texts and sets its own status.
  if (is_plain(flags, collation)) {
    return orders_by_bytes(handle)
               ? compare_by_bytes(first, second, handle, glo)
               : compare_by_characters(text1, length1, text2, length2, flags, handle, glo);
  }
  // Without a sort there is still something to fold or a NUL to find, as the texts were not plain.
  if ((collation & LX_COLL_SORT_MASK) == 0)
    return compare_folded_texts(text1, length1, text2, length2, flags, handle, collation, glo);
  // Under a sort, ASCII letters are tried first, then the first letters of any kind, and only then
  // the full weights.
  const sb4 order = order_of_ascii_letters(first, second, flags, handle, collation, glo);
  if (order == kUndecided) {
    return compare_by_letters(text1, length1, text2, length2, flags, handle, collation, glo);
  }
  locale::set_status(glo, LX_STATUS_OK);
  return order;
}

// With no more arguments than lxsCmpStr() has, which can then jump here and needs no frame.
[[gnu::noinline]] sb4 compare_by_own_letters(const void* text1, size_t length1, const void* text2,
                                             size_t length2, ub4 flags, const lxhnd& handle,
                                             lxglo& glo) {
  // The handle's own collation is looked up here once more instead of being passed on, which keeps
  // the argument count down.
  return compare_plain_texts(text1, length1, text2, length2, flags, handle,
                             locale::own_collation(handle), glo);
}

// Calls `compare` with the value of an id.
template <typename Compare>
sb4 under_id(const lxhnd& handle, lxcollid id, lxglo& glo, Compare compare) {
  const lxcollid collation = locale::resolve_collation(handle, id, glo);
  // An id without a usable value never reaches `compare`; the caller gets LX_COMPARE_UNUSABLE
  // instead of an order.
  return collation == LX_COLL_UNUSABLE ? LX_COMPARE_UNUSABLE : compare(collation);
}

[[gnu::noinline]] sb4 compare_after_search(const void* text1, size_t length1, const void* text2,
                                           size_t length2, ub4 flags, const lxhnd& handle,
                                           lxcollid id, lxglo& glo) {
  // Resolving the id can take a search, so it is kept out of the way of ids whose value is already
  // known.
  return under_id(handle, id, glo, [&](lxcollid collation) {
    return lxpsCmpStr(text1, length1, text2, length2, flags, &handle, collation, &glo);
  });
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

sb4 lxpoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               lxcollid collation, lxglo* glo) {
  // The status is cleared before anything else, so that even a comparison with an empty text does
  // not leave an old one behind.
  locale::set_status(*glo, LX_STATUS_OK);
  if (length1 == 0 || length2 == 0) return order_of_empty(length1, length2);
  // A demanded binary comparison skips the collator, so neither the sort's weights nor its code
  // are used.
  if ((flags & LX_COMPARE_BINARY) == 0) {
    // The first cursor's handle serves for both texts, which therefore have to be in the same
    // character set.
    const Collator collator(*cursor1->handle, collation, *glo);
    if (has_weights(collator)) {
      return compare_by_weights(collator, collator.source(*cursor1, length1, flags),
                                collator.source(*cursor2, length2, flags), flags);
    }
    // A monolingual sort that cannot weigh the set drops the strength too, as its keys do.
    if (collator.kind() != SortKind::kMonolingual) flags |= flags_of_strength(collation);
    // This comes after the strength has been added, because the comparer in code learns only from
    // the flags that it should ignore case.
    if (collator.kind() == SortKind::kCoded) {
      return compare_in_code(collator, *cursor1, length1, *cursor2, length2, flags);
    }
  }
  // What is left is compared in binary: texts without a sort, those of a monolingual sort that has
  // no weights for their set, and those for which the caller asked it.
  return compare_binary(*cursor1, length1, *cursor2, length2, flags, collation, *glo);
}

sb4 lxoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
              lxglo* glo) {
  return lxpoCmpStr(cursor1, length1, cursor2, length2, flags,
                    locale::own_collation(*cursor1->handle), glo);
}

sb4 lxoCmpStr2(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               lxcollid id, lxglo* glo) {
  return under_id(*cursor1->handle, id, *glo, [&](lxcollid collation) {
    return lxpoCmpStr(cursor1, length1, cursor2, length2, flags, collation, glo);
  });
}

sb4 lxoCmpNStr2(lxmcur* cursor, size_t cursor_length, const void* text, size_t length, ub4 flags,
                lxcollid id, lxglo* glo) {
  return under_id(*cursor->handle, id, *glo, [&](lxcollid collation) {
    locale::set_status(*glo, LX_STATUS_OK);
    // Only two empty texts are settled here. With one empty, the cursor is still opened, as the
    // other may hold nothing but bytes that lxmcpen() passes over. Its length then falls to 0 and
    // the two are equal.
    if (cursor_length == 0 && length == 0) return 0;
    lxmcur other;
    length -= lxmcpen(text, length, &other, cursor->handle, glo);
    return lxpoCmpStr(cursor, cursor_length, &other, length, flags, collation, glo);
  });
}

sb4 lxoCmpNStr(lxmcur* cursor, size_t cursor_length, const void* text, size_t length, ub4 flags,
               lxglo* glo) {
  // The id is resolved like any other, so this call too can return LX_COMPARE_UNUSABLE.
  return lxoCmpNStr2(cursor, cursor_length, text, length, flags, LX_COLL_USING_NLS_SORT, glo);
}

sb4 lxpsCmpStr(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
               const lxhnd* handle, lxcollid collation, lxglo* glo) {
  // The collation must be a value that has already been resolved, as nothing here checks it for
  // LX_COLL_UNUSABLE.
  return compare_plain_texts(text1, length1, text2, length2, flags, *handle, collation, *glo);
}

// The commonest comparison of all takes a tenth longer where its loop lies across two cache lines.
[[gnu::aligned(64)]] sb4 lxsCmpStr(const void* text1, size_t length1, const void* text2,
                                   size_t length2, ub4 flags, const lxhnd* handle, lxglo* glo) {
  // The same choices as in compare_plain_texts(), with the rarer ways as calls of their own, so
  // that just the comparison by bytes is built into this function.
  if (!is_plain(flags, locale::own_collation(*handle)))
    return compare_by_own_letters(text1, length1, text2, length2, flags, *handle, *glo);
  if (!orders_by_bytes(*handle))
    return compare_by_characters(text1, length1, text2, length2, flags, *handle, *glo);
  return compare_by_bytes(byte_span(text1, length1), byte_span(text2, length2), *handle, *glo);
}

[[gnu::flatten]] sb4 lxsCmpStr2(const void* text1, size_t length1, const void* text2,
                                size_t length2, ub4 flags, const lxhnd* handle, lxcollid id,
                                lxglo* glo) {
  const lxcollid collation = known_collation(id, *glo);
  // This can mean that the id's value is not known yet, or that it has none. The slower way
  // resolves the id and tells the two apart.
  if (collation == LX_COLL_UNUSABLE) {
    return compare_after_search(text1, length1, text2, length2, flags, *handle, id, *glo);
  }
  return compare_plain_texts(text1, length1, text2, length2, flags, *handle, collation, *glo);
}

sb4 lxpCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
              const lxhnd* handle, lxcollid collation, lxglo* glo) {
  ByteSpan string1 = text::input_span(text1, length1);
  ByteSpan string2 = text::input_span(text2, length2);
  const ub4 strength_flags = flags_of_strength(collation);
  // A strength that ignores accents ignores case as well, so either strength counts here.
  const bool ignore_case = (flags & LX_COMPARE_IGNORE_CASE) != 0 || strength_flags != 0;
  const bool has_sort = (collation & LX_COLL_SORT_MASK) != 0;
  // The linguistic way needs the caller's flag, and a sort or a strength that ignores accents. A
  // collation without a sort that ignores only case stays here, as lowering the letters is enough
  // for it.
  if ((flags & LX_COMPARE_LINGUISTIC) == 0 ||
      !(has_sort || strength_flags == LX_COMPARE_IGNORE_ACCENTS)) {
    return compare_byte_strings(string1, string2, ignore_case, *handle, *glo);
  }

  // One zero byte ends the text in any character set, unlike elsewhere, where a NUL is as wide as
  // the set makes it.
  string1 = text::before_nul(string1, 1);
  string2 = text::before_nul(string2, 1);
  const Collator collator(*handle, collation, *glo);
  // Without a strength, a monolingual sort weighs the texts byte by byte, even in a multibyte set.
  // With one, it goes on to the general comparison, which reads whole characters.
  if (strength_flags == 0 && collator.kind() == SortKind::kMonolingual) {
    return weigh_byte_strings(collator, string1, string2, ignore_case);
  }
  // This family knows LX_COMPARE_BINARY only where it leaves the choice to the dispatcher.
  if (strength_flags == 0 && collator.kind() != SortKind::kMultilingual)
    flags &= ~LX_COMPARE_BINARY;
  // The shortened lengths go with the pointers as given, so what follows a NUL takes no part.
  return lxpsCmpStr(text1, string1.size(), text2, string2.size(), flags, handle, collation, glo);
}

sb4 lxCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
             const lxhnd* handle, lxglo* glo) {
  // The lengths follow both texts in this family, while in lxsCmpStr() each length follows its own
  // text.
  return lxpCmpStr(text1, text2, length1, length2, flags, handle, locale::own_collation(*handle),
                   glo);
}

sb4 lxCmpStr2(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
              const lxhnd* handle, lxcollid id, lxglo* glo) {
  // The value of the id is found before the texts are looked at, so an unusable id is reported
  // even for empty ones.
  return under_id(*handle, id, *glo, [&](lxcollid collation) {
    return lxpCmpStr(text1, text2, length1, length2, flags, handle, collation, glo);
  });
}
