// INSTR. One scan serves every unit and every equality: it is given a way to find the next match,
// and turns offsets into positions only at the end.
#include <tesselcore/sql_string.h>

#include "collation/match/lone_letters.h"
#include "sql/conventions.h"
#include "sql/equality.h"
#include "text/string/units.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

// Most rows lack what is sought, and searching one this short a second time costs little.
constexpr size_t kShortRow = 256;

constexpr ub4 kRawBytes = LXK_RAW_BYTES | LXK_INSTR_RAW_BYTES;

// The unit that matches start on.
Unit unit_of_instr(const Charset& charset, ub4 flags) {
  if ((flags & kRawBytes) != 0) return Unit::kByte;
  if (has_switched_runs(charset)) return Unit::kRun;
  const bool utf8 = charset.kind() == EncodingKind::kUtf8;
  if (utf8 && (flags & LXK_BYTES) != 0) return Unit::kCharacter;
  if (charset.in_units() || (utf8 && (flags & LX_UNIT_UTF16) == 0)) {
    return unit_of_flags(charset, flags);
  }
  return unit_of_flags(charset, flags & LX_UNIT_UTF16);
}

// A place in the text, with its position in the caller's unit.
struct Place {
  Slice rest;
  size_t position;
};

class Scan {
 public:
  // With LXK_BYTES, and among switched runs, characters are stepped over but bytes are counted.
  Scan(const Units& units, ub4 flags, ByteSpan text)
      : units_(units),
        whole_{text},
        text_(units.open(text)),
        counts_bytes_(units.unit() == Unit::kByte || units.unit() == Unit::kRun ||
                      (units.unit() == Unit::kCharacter && (flags & LXK_BYTES) != 0)) {}

  Place start() const { return {text_, 1}; }

  // The first unit that starts at or after a position.
  Place place_from(size_t position) const {
    if (counts_bytes_) return {units_.at_or_after(whole_, position - 1), position};
    Slice rest = text_;
    if (units_.pass(rest, position - 1) == position - 1) return {rest, position};
    units_.take_even_if_cut(rest);  // the position is the second half of this character
    return {rest, position + 1};
  }

  // The offset, in start(), that lies so far from the end; nothing if the text is shorter.
  std::optional<size_t> offset_from_end(size_t distance) const {
    if (counts_bytes_) {
      return distance <= text_.size() ? std::optional(text_.size() - distance) : std::nullopt;
    }
    const size_t total = units_.count(text_);
    if (distance > total) return std::nullopt;
    Slice rest = text_;
    units_.pass(rest, total - distance);
    return text_.distance_to(rest);
  }

  // The position of a match that lies at or after `from`; 0 for none.
  sb8 position_of(const std::optional<Slice>& match, Place from) const {
    if (!match) return 0;
    if (counts_bytes_) return static_cast<sb8>(whole_.distance_to(*match) + 1);
    const Slice passed = from.rest.first(from.rest.distance_to(*match));
    return static_cast<sb8>(from.position + units_.count(passed));
  }

  // In these, `find` gives the leftmost match in the rest of the text.

  template <typename Find>
  std::optional<Slice> nth_match(Slice rest, ub8 occurrence, Find find) const {
    while (const std::optional<Match> match = find(rest)) {
      rest = units_.after(rest, match->start);
      if (--occurrence == 0) return rest;
      if (units_.take_even_if_cut(rest).empty()) break;
    }
    return std::nullopt;
  }

  // Counting back from the last match that starts no later than the offset `last`.
  template <typename Find>
  std::optional<Slice> nth_last_match(size_t last, ub8 occurrence, Find find) const {
    std::optional<Slice> latest;
    ub8 matches = 0;
    for (Slice rest = text_; !rest.empty(); units_.take_even_if_cut(rest)) {
      const std::optional<Slice> match = nth_match(rest, 1, find);
      if (!match || text_.distance_to(*match) > last) break;
      latest = rest = *match;
      ++matches;
    }
    if (matches < occurrence) return std::nullopt;
    return occurrence == 1 ? latest : nth_match(text_, matches - occurrence + 1, find);
  }

 private:
  const Units& units_;
  Slice whole_;  // with any leading shift bytes
  Slice text_;
  bool counts_bytes_;
};

struct Query {
  Slice search;
  bool backwards;
  size_t distance;  // the position, from the start or from the end
  ub8 occurrence;
};

// Equal under a collation, from the first character of a unit. Complete characters that are equal
// in binary are so here too, however they are composed.
class SameWeights {
 public:
  SameWeights(const Charset& charset, const Units& units, const Collator& collator, lxglo& glo)
      : units_(units), collator_(collator), same_units_(charset, units, glo) {}

  std::optional<size_t> match_start(Slice text, Slice run) const {
    if (const std::optional<Match> match = collator_.search(text, run, LX_MATCH_ANCHORED)) {
      return match->end;
    }
    return is_complete() ? same_units_.match_start(text, run) : std::nullopt;
  }
  std::optional<Match> find(Slice text, Slice run) const {
    if (!is_complete()) return collator_.find(text, run);
    return find_by_trying(units_, text, [&](Slice rest) { return match_start(rest, run); });
  }

 private:
  bool is_complete() const { return units_.unit() == Unit::kComplete; }

  const Units& units_;
  const Collator& collator_;
  SameUnits same_units_;
};

template <typename Equality>
sb8 instr_by(const Scan& scan, const Equality& equality, const Query& query) {
  const auto find = [&](Slice rest) { return equality.find(rest, query.search); };
  if (!query.backwards) {
    const Place from = scan.place_from(query.distance);
    return scan.position_of(scan.nth_match(from.rest, query.occurrence, find), from);
  }
  // Every match starts at or before the last unit, so the usual case need not look for that.
  const std::optional<size_t> last =
      query.distance == 1 ? SIZE_MAX : scan.offset_from_end(query.distance);
  if (!last) return 0;
  return scan.position_of(scan.nth_last_match(*last, query.occurrence, find), scan.start());
}

ByteSpan without_ignorable_ends(ByteSpan search, const lxhnd& handle, lxcollid collation,
                                lxglo& glo) {
  ub4 first = 0;
  ub4 last = 0;
  lxpLinTrimPunc(search.data(), search.size(), 0, &first, &last, &handle, collation, &glo);
  const ub4 length = last - first + 1;
  return text::prefix(search.subspan(std::min<size_t>(first, search.size())), length);
}

// Only where UTF-8 is counted in code points or complete characters.
bool is_cut(const Charset& charset, Unit unit, Slice search, lxglo& glo) {
  const bool checks = charset.kind() == EncodingKind::kUtf8 &&
                      (unit == Unit::kCodePoint || unit == Unit::kComplete);
  return checks && Units(charset, Unit::kCodePoint, glo).whole_within(search.bytes(), SIZE_MAX) !=
                       search.size();
}

[[gnu::noinline]] sb8 instr(ByteSpan text, Query query, ub4 flags, const lxhnd& handle,
                            lxcollid collation, lxglo& glo) {
  const Charset charset(handle, glo);
  if (has_switched_runs(charset)) collation = 0;
  // A collation weighs whole characters.
  if (collation != 0 && (flags & kRawBytes) != 0) flags = LXK_BYTES;
  const Units units(charset, unit_of_instr(charset, flags), glo);
  const ByteSpan given = query.search.bytes();
  // All that a collation ignores is equal to it, so what weighs nothing is sought by its bytes.
  if (collation != 0 && Collator(units, handle, collation, glo).is_weightless(units.open(given))) {
    collation = 0;
  }
  query.search =
      units.open(collation == 0 ? given : without_ignorable_ends(given, handle, collation, glo));
  if (query.search.empty()) return 0;

  const Scan scan(units, flags, text);
  if (collation != 0) {
    if (is_cut(charset, units.unit(), query.search, glo)) {
      return locale::fail<sb8>(glo, LX_STATUS_CUT_CHARACTER);
    }
    const Collator collator(units, handle, collation, glo);
    return instr_by(scan, SameWeights(charset, units, collator, glo), query);
  }
  if (SameUnits::is_needed_for(units)) {
    return instr_by(scan, SameUnits(charset, units, glo), query);
  }
  return instr_by(scan, SameBytes(units, units.unit() == Unit::kRun), query);
}

// Whether positions count the characters of a set that has no 16-bit units.
bool counts_characters(const lxhnd& handle, ub4 flags) {
  const EncodingKind kind = text::encoding_kind(handle);
  return kind == EncodingKind::kSingleByte || (flags == 0 && text::is_in_plain_bytes(kind));
}

// The position after some text, counted in the characters of its set; 0 if that ends inside one.
sb8 position_after(ByteSpan before, const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  if (charset.is_single_byte()) return static_cast<sb8>(before.size() + 1);
  if (has_switched_runs(charset)) return 0;
  const Extent whole = text::measure_characters(charset, before);
  return whole.bytes == before.size() ? static_cast<sb8>(whole.characters + 1) : 0;
}

}  // namespace

sb8 lxkInstr(const void* text, size_t length, const void* search, size_t search_length,
             sb4 position, ub8 occurrence, ub4 flags, const lxhnd* handle, lxglo* glo) {
  return lxkInstr2(text, length, search, search_length, position, occurrence, flags, handle,
                   LX_COLL_USING_NLS_COMP, glo);
}

sb8 lxkInstr2(const void* text, size_t length, const void* search, size_t search_length,
              sb4 position, ub8 occurrence, ub4 flags, const lxhnd* handle, lxcollid collation_id,
              lxglo* glo) {
  const size_t distance = position < 0 ? -sb8{position} : position;
  if (distance == 0 || distance > length || occurrence == 0 || search_length == 0) return 0;
  const std::optional<lxcollid> collation =
      collation_for_comparing(*handle, collation_id, nullptr, *glo);
  if (!collation) return 0;

  const ByteSpan row = byte_span(text, length);
  const ByteSpan wanted = byte_span(search, search_length);
  const bool needs_same_bytes = (flags & LX_UNIT_COMPLETE) == 0 &&
                                !locale::text_traits(*handle).is_shift_sensitive() &&
                                collation::is_sought_by_bytes(wanted, *handle, *collation, *glo);
  // The first place that has those bytes settles most calls, sooner than a scan could get ready.
  const auto wants_first = [&] {
    return position == 1 && occurrence == 1 && counts_characters(*handle, flags);
  };
  if (needs_same_bytes && (length < kShortRow || wants_first())) {
    const uint8_t* found = find_bytes(row, wanted);
    if (found == nullptr) return 0;
    const sb8 first = wants_first() ? position_after({row.data(), found}, *handle, *glo) : 0;
    if (first != 0) return first;
  }
  const locale::ShortfallWatch watch(*glo);
  const sb8 found =
      instr(row, {{wanted}, position < 0, distance, occurrence}, flags, *handle, *collation, *glo);
  return watch.report() ? 0 : found;
}
