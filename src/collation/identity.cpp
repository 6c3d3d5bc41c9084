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
#include "text/reader.h"

namespace tessel::collation {
namespace {

using monolingual::Key;
using monolingual::same_key;
using monolingual::Weights;

// What a text's own characters weigh, which no other may share.
class OwnKeys {
 public:
  // False when there are too many.
  bool add(uint16_t unit, Key key) {
    const auto is_here = [&](const Entry& own) { return own.unit == unit; };
    if (std::ranges::any_of(entries(), is_here)) return true;
    if (count_ == kMost) return false;
    entries_[count_++] = {unit, key};
    if (key.major != 0) {
      has_letters_ = majors_[key.major] = letter_bytes_[key.minor] = true;
    } else {
      has_others_ = other_bytes_[unit >> 8] = true;
    }
    return true;
  }

  bool are_mixed() const { return has_letters_ && has_others_; }
  bool has_major(uint8_t major) const { return majors_[major]; }
  // Whether a letter could be taken for one of the others, or such a character for a letter, by the
  // first byte that it adds to the minor weights.
  bool mistake_letter(uint8_t minor) const { return are_mixed() && other_bytes_[minor]; }
  bool mistake_other(uint8_t high_byte) const { return are_mixed() && letter_bytes_[high_byte]; }
  // Whether one of these has this key, and is another character than `unit`.
  bool contain(Key key, uint32_t unit = UINT32_MAX) const {
    return std::ranges::any_of(
        entries(), [&](const Entry& own) { return own.unit != unit && same_key(own.key, key); });
  }

 private:
  struct Entry {
    uint16_t unit;
    Key key;
  };
  static constexpr size_t kMost = 48;

  std::span<const Entry> entries() const { return {entries_, count_}; }

  Entry entries_[kMost];
  size_t count_ = 0;
  bool majors_[256] = {};
  bool letter_bytes_[256] = {};
  bool other_bytes_[256] = {};
  bool has_letters_ = false;
  bool has_others_ = false;
};

bool begins_contraction(const lxsortobj* sort, uint32_t value) {
  return std::ranges::any_of(contractions_of(sort),
                             [&](const lxcontraction& row) { return row.code == value; });
}

// Whether a character could be taken for one of these, unless it is the same.
bool have_rival(const OwnKeys& own, uint16_t unit, Key key) {
  if (key.major == 0) return own.mistake_other(unit >> 8);
  return own.has_major(key.major) && (own.mistake_letter(key.minor) || own.contain(key, unit));
}

bool have_rival_rows(const OwnKeys& own, const lxsortobj* sort) {
  const auto clashes = [&](lxweights weights) {
    return weights.major != 0 ? own.mistake_letter(weights.minor) : own.mistake_other(0);
  };
  const auto is_own = [&](lxweights weights) {
    return own.contain({weights.major, weights.minor});
  };
  for (const lxexpansion& row : expansions_of(sort)) {
    if (row.code < 0x80 || clashes(row.first) || clashes(row.second)) return true;
    if (is_own(row.first) && is_own(row.second)) return true;
  }
  return std::ranges::any_of(contractions_of(sort), [&](const lxcontraction& row) {
    return clashes(row.weights) || is_own(row.weights);
  });
}

// Of a set of single bytes. Several of those may have one code.
bool have_rival_bytes(const OwnKeys& own, const Weights& weights, const text::Charset& charset,
                      ByteSpan text) {
  for (unsigned number = 0; number < 256; ++number) {
    const auto byte = static_cast<uint8_t>(number);
    const auto unit = static_cast<uint16_t>(charset.to_unicode({&byte, 1}));
    if (have_rival(own, unit, weights.key_of(unit))) return true;
    const bool has_twin = std::ranges::any_of(text, [&](uint8_t member) {
      return member != byte && charset.to_unicode({&member, 1}) == unit;
    });
    if (has_twin) return true;
  }
  return false;
}

// Of a Unicode set. There a character without a weight could be any.
bool have_rival_letters(const OwnKeys& own, const Weights& weights) {
  return weights.any_letter([&](uint16_t unit, uint8_t major) {
    return own.has_major(major) && have_rival(own, unit, weights.key_of(unit));
  });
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

bool equals_only_itself(const text::Charset& charset, const lxsortobj* sort, ByteSpan text) {
  const bool is_utf8 = charset.kind() == text::EncodingKind::kUtf8;
  const bool is_weighed = is_utf8 || charset.is_single_byte() || charset.in_units();
  if (kind_of(sort) != SortKind::kMonolingual || !is_weighed) return false;
  const Weights weights(sort);
  if (!weights.has_minor_level()) return false;

  OwnKeys own;
  text::AnyReader reader(charset.encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    const uint32_t value = charset.to_unicode(character);
    if (value >= kReplacementCharacter || begins_contraction(sort, value) ||
        lxligss(sort, value) != nullptr || !own.add(value, weights.key_of(value))) {
      return false;
    }
  }
  if (!reader.at_end() || have_rival_rows(own, sort)) return false;
  if (charset.is_single_byte()) return !have_rival_bytes(own, weights, charset, text);
  if (own.are_mixed()) {
    // Of a text with as many ASCII characters as weights and bytes, none can have a longer one in
    // its place, except a malformed byte.
    const bool is_ascii = std::ranges::all_of(text, [](uint8_t byte) { return byte < 0x80; });
    if (!is_utf8 || !is_ascii || own.mistake_other(kReplacementCharacter >> 8)) return false;
  }
  return !have_rival_letters(own, weights);
}

}  // namespace tessel::collation
