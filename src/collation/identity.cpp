// Two texts compare equal under a monolingual sort if their major weights are the same, and their
// minor ones, to which a character without a weight adds the two bytes of its code. So they differ
// if they do at the first character that is not the same in both: two letters by their weights, or
// two other characters by their codes. Only where a letter of one text meets another character of
// the other might its minor weight be taken for the first of those bytes.
#include "collation/identity.h"

#include <algorithm>

#include "base/utf16.h"
#include "collation/monolingual/stream.h"
#include "collation/multilingual/values.h"
#include "locale/format/uca_sort.h"

namespace tessel::collation {
namespace {

using monolingual::Key;
using monolingual::same_key;
using monolingual::Weights;

bool begins_contraction(const lxsortobj* sort, uint32_t value) {
  return std::ranges::any_of(contractions_of(sort),
                             [&](const lxcontraction& row) { return row.code == value; });
}

}  // namespace

std::span<const lxcontraction> contractions_of(const lxsortobj* sort) {
  if (kind_of(sort) != SortKind::kMonolingual) return {};
  return locale::rows_of<lxcontraction>(sort, locale::kSortContractionsItem);
}

std::span<const lxexpansion> expansions_of(const lxsortobj* sort) {
  if (kind_of(sort) != SortKind::kMonolingual) return {};
  return locale::rows_of<lxexpansion>(sort, locale::kSortExpansionsItem);
}

bool may_go_on(const text::Charset& charset, const lxsortobj* sort, ByteSpan character) {
  switch (kind_of(sort)) {
    case SortKind::kBinary:
    case SortKind::kCoded: return false;
    case SortKind::kMonolingual: {
      const uint32_t value = charset.to_unicode(character);
      return value > UINT16_MAX || begins_contraction(sort, value);
    }
    case SortKind::kMultilingual: {
      ub4 values[LXUC_MOST_VALUES];
      const uint32_t value = charset.to_unicode(character);
      const locale::MultilingualView view(sort);
      // In CESU-8 half a character is a character, whether or not the sort has a value for it.
      return value > UINT16_MAX || is_high_surrogate(value) ||
             multilingual::classify(view, value, values).kind != LXUC_CLASS_VALUES;
    }
    default: {
      const locale::UcaView view(sort);
      return (view.hints_of(charset.to_unicode(character)) & locale::kHintAlone) == 0;
    }
  }
}

bool may_follow(const text::Charset& charset, const lxsortobj* sort, ByteSpan character) {
  const uint32_t value = charset.to_unicode(character);
  switch (kind_of(sort)) {
    case SortKind::kBinary:
    case SortKind::kCoded: return false;
    case SortKind::kMonolingual:
      return std::ranges::any_of(contractions_of(sort),
                                 [&](const lxcontraction& row) { return row.next_code == value; });
    case SortKind::kMultilingual: return true;
    default: return (locale::UcaView(sort).hints_of(value) & locale::kHintOpens) == 0;
  }
}

bool may_begin_equals(const text::Charset& charset, const lxsortobj* sort, ByteSpan character1,
                      ByteSpan character2) {
  const bool is_weighed = charset.is_single_byte() || charset.is_unicode();
  if (kind_of(sort) != SortKind::kMonolingual || !is_weighed) return true;
  const Weights weights(sort);
  const uint32_t a = charset.to_unicode(character1);
  const uint32_t b = charset.to_unicode(character2);
  const auto is_simple = [&](uint32_t value) {
    return value <= UINT16_MAX && !begins_contraction(sort, value) &&
           lxligss(sort, value) == nullptr;
  };
  if (a == b || !weights.has_minor_level() || !is_simple(a) || !is_simple(b)) return true;
  const Key key1 = weights.key_of(a);
  const Key key2 = weights.key_of(b);
  if (key1.major != 0 && key2.major != 0) return same_key(key1, key2);
  const auto first_byte = [](uint32_t unit, Key key) {
    return key.major != 0 ? key.minor : unit >> 8;
  };
  return (key1.major | key2.major) != 0 && first_byte(a, key1) == first_byte(b, key2);
}

}  // namespace tessel::collation
