// What one call collates with, gathered once, and what a comparison finds.
#pragma once

#include <tesselcore/collation_match.h>

#include "collation/source.h"
#include "locale/format/sort.h"

namespace tessel::collation {

inline constexpr ub4 kFoldingFlags = LX_COMPARE_IGNORE_CASE | LX_COMPARE_IGNORE_ACCENTS;

// The flags that a collation's strength stands for.
constexpr ub4 flags_of_strength(lxcollid collation) {
  switch (collation & LX_COLL_STRENGTH_MASK) {
    case LX_COLL_ACCENT_INSENSITIVE: return LX_COMPARE_IGNORE_ACCENTS;
    case LX_COLL_CASE_INSENSITIVE: return LX_COMPARE_IGNORE_CASE;
    default: return 0;
  }
}

enum class SortKind : uint8_t { kBinary, kCoded, kMonolingual, kMultilingual, kUca };

inline SortKind kind_of(const lxsortobj* sort) {
  if (sort == nullptr) return SortKind::kBinary;
  if ((sort->flags & locale::kSortFunctions) != 0) return SortKind::kCoded;
  if ((sort->kind & locale::kSortKindMultilingual) != 0) return SortKind::kMultilingual;
  return (sort->kind & locale::kSortKindUca) != 0 ? SortKind::kUca : SortKind::kMonolingual;
}

inline const lxsortobj* sort_of(lxcollid collation, lxglo& glo) {
  return locale::sort_in_slot(collation & LX_COLL_SORT_MASK, glo);
}

struct Collator {
  Collator(const lxhnd& its_handle, lxcollid its_collation, lxglo& its_glo)
      : handle(its_handle),
        glo(its_glo),
        collation(its_collation),
        sort(sort_of(collation, glo)),
        charset(handle, glo) {}
  Collator(const Collator&) = delete;  // sources point at its character set

  SortKind kind() const { return kind_of(sort); }
  // A monolingual sort has no weights for the other multibyte sets.
  bool has_monolingual_weights() const { return charset.is_single_byte() || charset.is_unicode(); }

  // A caller's text, up to its NUL if `flags` say so.
  Source source(const void* text, size_t length, ub4 flags = 0, bool shifted = false) const {
    ByteSpan bytes = text::input_span(text, length);
    if ((flags & LX_TEXT_NUL_ENDED) != 0) bytes = text::before_nul(bytes, charset.nul_width());
    return {charset, bytes, shifted};
  }
  Source source(const lxmcur& cursor, size_t length, ub4 flags) const {
    return source(cursor.position, length, flags, cursor.shifted != 0);
  }

  const lxhnd& handle;
  lxglo& glo;
  const lxcollid collation;
  const lxsortobj* const sort;
  const text::Charset charset;
};

// The entry points code the same findings in different ways, so the engines say what they found.
struct Comparison {
  enum Cause : uint8_t {
    kEqual,
    kLeading,   // all of the second text matches the first `consumed1` bytes of the first
    kOutlasts,  // at one UCA level, the first text has the weights of the second, and more
    kLength,    // one text has more primary weights
    kPrimary,
    kLesser,  // a lower level decided
  };

  sb4 order = 0;
  Cause cause = kEqual;
  size_t consumed1 = 0;
  size_t consumed2 = 0;

  bool is_match() const { return cause == kEqual || cause == kLeading; }
  // For the comparers on cursors, which keep 1 for a first text that only goes on.
  sb4 cursor_result() const {
    return order == 1 && cause != kLeading && cause != kOutlasts ? 2 : order;
  }
  sb4 report(size_t* first, size_t* second) const {
    *first = consumed1;
    *second = consumed2;
    return cursor_result();
  }
};

struct WrittenKey {
  size_t length;
  size_t covered;  // bytes of the text
  bool complete;
};

// For two texts of which at least one is empty.
constexpr sb4 order_of_empty(size_t length1, size_t length2) {
  if (length1 != 0) return 2;
  return length2 != 0 ? -1 : 0;
}

}  // namespace tessel::collation
