#include <tesselcore/sql_string.h>

#include "sql/conventions.h"
#include "sql/equality.h"
#include "sql/excerpt.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

// Removes the characters that are in the set byte for byte.
class BinaryTrimmer {
 public:
  // `also` is one more member, or empty.
  BinaryTrimmer(const Units& units, const Members& members, ByteSpan also)
      : units_(units), members_(members), also_(also) {}

  Slice without_leading(Slice text) const {
    for (Slice rest = text; contains(units_.take(rest));) text = rest;
    return text;
  }

  Slice without_trailing(Slice text) const {
    if (ends_can_be_trusted(text.bytes())) {
      for (size_t last; contains(text.bytes().last(last = units_.last_width(text.bytes())));) {
        text = text.first(text.size() - last);
      }
      return text;
    }
    // A trail byte may look like a member, so the final run has to be found from a character before
    // it. That is sought ever further from the end, or among shift bytes at once from the start.
    constexpr size_t kShortReach = 8;
    for (size_t reach = units_.has_shifts() ? text.size() : kShortReach;; reach *= 4) {
      const Slice start =
          reach < text.size() ? units_.at_or_after(text, text.size() - reach) : text;
      Slice rest = start;
      std::optional<size_t> kept;
      bool in_run = false;
      for (ByteSpan character; !(character = units_.take(rest)).empty();) {
        in_run = contains(character);
        if (!in_run) kept = text.distance_to(rest);
      }
      if (kept || start.size() == text.size()) return in_run ? text.first(kept.value_or(0)) : text;
    }
  }

 private:
  bool ends_can_be_trusted(ByteSpan text) const {
    return units_.steps_back() && units_.whole_within(text, SIZE_MAX) == text.size();
  }

  bool contains(ByteSpan character) const {
    return !character.empty() &&
           (members_.find(character) != nullptr || same_unit(character, also_));
  }

  const Units& units_;
  const Members& members_;
  ByteSpan also_;
};

// Removes whatever equals a character of the set under a collation.
class LinguisticTrimmer {
 public:
  LinguisticTrimmer(const Units& units, const CharacterFinder& finder)
      : units_(units), finder_(finder) {}

  Slice without_leading(Slice text) const {
    while (const auto found = finder_.prefix(text)) text = units_.after(text, found->match.end);
    return text;
  }

  Slice without_trailing(Slice text) const { return without_trailing(text, 0); }

 private:
  // More bytes than the end of a text needs to be matched with one character.
  static constexpr size_t kMargin = 64;

  // Stops once no more than `margin` bytes are left. In most multibyte sets each match has to walk
  // the text from its start, so the latter half of a long one is trimmed by itself.
  Slice without_trailing(Slice text, size_t margin) const {
    while (text.size() > margin) {
      const Slice half =
          text.size() > 4 * kMargin ? units_.at_or_after(text, text.size() / 2) : Slice();
      if (half.size() > kMargin) {
        const size_t kept = without_trailing(half, kMargin).size();
        text = text.first(text.distance_to(half) + kept);
        if (kept > kMargin) break;
      } else if (const auto found = finder_.suffix(text)) {
        text = text.first(found->match.start);
      } else {
        break;
      }
    }
    return text;
  }

  const Units& units_;
  const CharacterFinder& finder_;
};

template <typename Trimmer>
Slice trimmed(const Trimmer& trimmer, Slice text, ub4 flags) {
  const bool both = (flags & ~LXK_TRIM_WIDE_BLANKS) == LXK_TRIM_ONE_CHARACTER;
  if (both || (flags & LXK_TRIM_LEADING) != 0) text = trimmer.without_leading(text);
  if (both || (flags & LXK_TRIM_TRAILING) != 0) text = trimmer.without_trailing(text);
  return text;
}

// The double-byte blank, where the flags make it a member of the set.
text::Character wide_blank(const Charset& charset, ByteSpan set, ub4 flags) {
  const bool wanted =
      (flags & LXK_TRIM_WIDE_BLANKS) != 0 && (flags & (LXK_TRIM_LEADING | LXK_TRIM_TRAILING)) != 0;
  if (!wanted || !charset.is_shift_sensitive() || !same_unit(set, charset.pad_character()))
    return {};
  return charset.multibyte_form(set[0]);
}

}  // namespace

ub1* lxkTrim(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
             const void* set, size_t set_length, ub4 flags, lxkstatus* status, const lxhnd* handle,
             lxglo* glo) {
  return lxkTrim2(result_length, out, capacity, text, length, set, set_length, flags, status,
                  handle, LX_COLL_USING_NLS_COMP, glo);
}

ub1* lxkTrim2(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
              const void* set, size_t set_length, ub4 flags, lxkstatus* status, const lxhnd* handle,
              lxcollid collation_id, lxglo* glo) {
  report(status, LXK_STATUS_OK);
  locale::set_status(*glo, LX_STATUS_OK);
  *result_length = 0;
  if (text == nullptr || length == 0) return nullptr;

  const Charset charset(*handle, *glo);
  const Units units(charset, whole_unit(charset), *glo);
  const text::Character blank = charset.pad_character();
  const ByteSpan given = set == nullptr || set_length == 0 ? blank : byte_span(set, set_length);
  const Slice members = units.open(given);
  if ((flags & LXK_TRIM_ONE_CHARACTER) != 0 && units.count(members) > 1) {
    report(status, LXK_STATUS_BAD_TRIM_SET);
    return nullptr;
  }
  std::optional<lxcollid> collation = collation_for_comparing(*handle, collation_id, status, *glo);
  if (!collation) return nullptr;
  if (has_switched_runs(charset)) collation = 0;

  const ByteSpan whole = byte_span(text, length);
  const MutableByteSpan buffer = text::output_span(out, capacity);
  Excerpt result;
  if (*collation == 0) {
    const text::Character also = wide_blank(charset, given, flags);
    const Members known(units, members, {}, *glo);
    const BinaryTrimmer trimmer(units, known, also);
    result = excerpt_of(whole, trimmed(trimmer, units.open(whole), flags), units, buffer);
  } else {
    const locale::ShortfallWatch watch(*glo);
    const Units weighed(charset, weighed_unit(charset), *glo);
    Members known(weighed, members, {}, *glo);
    const CharacterFinder finder(weighed, *handle, *collation, *glo, known);
    const LinguisticTrimmer trimmer(weighed, finder);
    const Slice kept = trimmed(trimmer, units.open(whole), flags);
    if (watch.report()) {
      report(status, LXK_STATUS_BAD_COLLATION);
      return nullptr;
    }
    result = excerpt_of(whole, kept, weighed, buffer);
  }
  if (result.cut) report_cut(*glo, status, LXK_STATUS_TRIM_CUT);
  *result_length = result.length;
  return const_cast<ub1*>(result.start);
}
