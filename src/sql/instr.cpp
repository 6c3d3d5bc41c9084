// INSTR. One scan serves every unit and every equality: it is given a way to find the next match,
// and turns offsets into positions only at the end.
#include <tesselcore/sql_string.h>

#include "sql/conventions.h"
#include "sql/equality.h"
#include "text/string/units.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

// Most rows lack what is sought, and searching one this short a second time costs little.
constexpr size_t kShortRow = 256;

// The unit that matches start on.
Unit unit_of_instr(const Charset& charset, ub4 flags) {
  if ((flags & (LXK_RAW_BYTES | LXK_INSTR_RAW_BYTES)) != 0) return Unit::kByte;
  const bool utf8 = charset.kind() == EncodingKind::kUtf8;
  if (utf8 && (flags & LXK_BYTES) != 0) return Unit::kCharacter;
  if (charset.in_units() || (utf8 && (flags & LX_UNIT_UTF16) == 0)) {
    return unit_of_flags(charset, flags);
  }
  return unit_of_flags(charset, flags & LX_UNIT_UTF16);
}

// A place in the text, with its position in the caller's unit.
struct Place {
  Stretch rest;
  size_t position;
};

class Scan {
 public:
  // With LXK_BYTES, characters are stepped over but bytes are counted.
  Scan(const Units& units, ub4 flags, ByteSpan text)
      : units_(units),
        whole_{text},
        text_(units.open(text)),
        counts_bytes_(units.unit() == Unit::kByte ||
                      (units.unit() == Unit::kCharacter && (flags & LXK_BYTES) != 0)) {}

  // The same scan, but stepping and counting by other units.
  Scan by(const Units& units) const { return {units, *this}; }

  const Units& units() const { return units_; }
  Place start() const { return {text_, 1}; }

  // The first unit that starts at or after a position.
  Place place_from(size_t position) const {
    if (counts_bytes_) return {units_.at_or_after(whole_, position - 1), position};
    Stretch rest = text_;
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
    Stretch rest = text_;
    units_.pass(rest, total - distance);
    return text_.distance_to(rest);
  }

  size_t length_of(Stretch text) const { return counts_bytes_ ? text.size() : units_.count(text); }

  // The position of a match that lies at or after `from`; 0 for none.
  sb8 position_of(const std::optional<Stretch>& match, Place from) const {
    if (!match) return 0;
    if (counts_bytes_) return static_cast<sb8>(whole_.distance_to(*match) + 1);
    const Stretch passed = from.rest.first(from.rest.distance_to(*match));
    return static_cast<sb8>(from.position + units_.count(passed));
  }

  // In these, `find` gives the leftmost match in the rest of the text.

  template <typename Find>
  std::optional<Stretch> nth_match(Stretch rest, ub8 occurrence, Find find) const {
    while (const std::optional<Match> match = find(rest)) {
      rest = units_.after(rest, match->start);
      if (--occurrence == 0) return rest;
      if (units_.take_even_if_cut(rest).empty()) break;
    }
    return std::nullopt;
  }

  // Counting back from the last match that starts no later than the offset `last`.
  template <typename Find>
  std::optional<Stretch> nth_last_match(size_t last, ub8 occurrence, Find find) const {
    std::optional<Stretch> latest;
    ub8 matches = 0;
    for (Stretch rest = text_; !rest.empty(); units_.take_even_if_cut(rest)) {
      const std::optional<Stretch> match = nth_match(rest, 1, find);
      if (!match || text_.distance_to(*match) > last) break;
      latest = rest = *match;
      ++matches;
    }
    if (matches < occurrence) return std::nullopt;
    return occurrence == 1 ? latest : nth_match(text_, matches - occurrence + 1, find);
  }

  // The same where each place has to be tried by itself, from the end if the units allow.
  template <typename MatchStart>
  std::optional<Stretch> nth_last_place(size_t last, ub8 occurrence, MatchStart match_start) const {
    if (!units_.steps_back()) {
      return nth_last_match(last, occurrence, [&](Stretch rest) {
        return find_by_trying(units_, rest, match_start);
      });
    }
    for (size_t at = text_.distance_to(units_.at_or_after(text_, last + 1)); at > 0;) {
      at -= units_.last_width(text_.bytes.first(at));
      const Stretch rest = units_.after(text_, at);
      if (match_start(rest) && --occurrence == 0) return rest;
    }
    return std::nullopt;
  }

 private:
  Scan(const Units& units, const Scan& other)
      : units_(units),
        whole_(other.whole_),
        text_(other.text_),
        counts_bytes_(other.counts_bytes_) {}

  const Units& units_;
  Stretch whole_;  // with any leading shift bytes
  Stretch text_;
  bool counts_bytes_;
};

struct Query {
  Stretch search;
  bool backwards;
  size_t distance;  // the position, from the start or from the end
  ub8 occurrence;
};

template <typename Equality>
sb8 instr_binary(const Scan& scan, const Equality& equality, const Query& query) {
  const auto find = [&](Stretch rest) { return equality.find(rest, query.search); };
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

// Tells whether the search string matches exactly at the start of a text.
auto anchored_test(const Units& units, const Collator& collator, Stretch search) {
  return [&units, &collator, search](Stretch text) -> std::optional<size_t> {
    std::optional<Match> match;
    if (!units.has_shifts()) {
      match = collator.search(text, search, LX_MATCH_PIECE | LX_MATCH_ANCHORED);
    } else if (text.shifted == search.shifted) {
      match = collator.at_edge(text, search, LX_MATCH_PIECE | LX_MATCH_PREFIX);
    }
    return match && match->start == 0 ? std::optional(match->end) : std::nullopt;
  };
}

sb8 instr_linguistic_forwards(const Scan& scan, const Collator& collator, Place from,
                              const Query& query) {
  const Units& units = scan.units();
  const Stretch text = scan.start().rest;
  const auto find = [&](Stretch rest) -> std::optional<Match> {
    if (units.has_shifts()) {
      return find_by_trying(units, rest, anchored_test(units, collator, query.search));
    }
    // A shorter text may match, so a search is always made from the very start.
    const bool too_short = rest.size() < query.search.size() && rest.size() != text.size();
    if (too_short && units.unit() != Unit::kByte) return std::nullopt;
    return collator.search(rest, query.search, units.unit() == Unit::kUtf16 ? 0 : LX_MATCH_PIECE);
  };
  return scan.position_of(scan.nth_match(from.rest, query.occurrence, find), from);
}

sb8 instr_linguistic_backwards(const Scan& scan, const Charset& charset, const Collator& collator,
                               ub4 flags, const Query& query) {
  const Units& units = scan.units();
  const Stretch text = scan.start().rest;
  // The search string's own shift bytes say nothing of the room that it needs in the text.
  const size_t needed =
      units.has_shifts() ? units.count(query.search) : scan.length_of(query.search);
  const size_t distance = std::max(query.distance, needed);
  const std::optional<size_t> last = scan.offset_from_end(distance);
  if (!last) return 0;

  // Outside UTF-8, UTF-16 and raw bytes, a match must also end where the position allows.
  const bool raw = (flags & (LXK_RAW_BYTES | LXK_INSTR_RAW_BYTES)) != 0;
  const bool bounded =
      units.unit() == Unit::kUtf16 ||
      (!raw && charset.kind() <= EncodingKind::kGb18030 && charset.kind() != EncodingKind::kUtf8);
  const size_t end = bounded ? scan.offset_from_end(distance - needed).value_or(0) : text.size();
  const auto test = anchored_test(units, collator, query.search);
  const auto match_start = [&](Stretch rest) {
    return test(rest.first(end - std::min(end, text.distance_to(rest))));
  };
  return scan.position_of(scan.nth_last_place(*last, query.occurrence, match_start), scan.start());
}

ByteSpan without_ignorable_ends(ByteSpan search, const lxhnd& handle, lxcollid collation,
                                lxglo& glo) {
  ub4 first = 0;
  ub4 last = 0;
  lxpLinTrimPunc(search.data(), search.size(), 0, &first, &last, &handle, collation, &glo);
  const ub4 length = last - first + 1;
  return text::prefix(search.subspan(std::min<size_t>(first, search.size())), length);
}

sb8 instr_linguistic(const Scan& given, const Charset& charset, const Collator& collator, ub4 flags,
                     const Query& query, lxglo& glo) {
  // Whatever unit the caller's position is in, UTF-8 goes on from there by code points.
  const Unit unit = given.units().unit();
  const bool by_code_points = given.units().kind() == EncodingKind::kUtf8 && unit != Unit::kUtf16;
  const Units units = by_code_points ? Units(charset, Unit::kCodePoint, glo) : given.units();
  if (by_code_points && unit != Unit::kCharacter &&
      units.whole_within(query.search.bytes, SIZE_MAX) != query.search.size()) {
    return locale::fail<sb8>(glo, LX_STATUS_CUT_CHARACTER);
  }
  const Scan scan = given.by(units);
  if (query.backwards) return instr_linguistic_backwards(scan, charset, collator, flags, query);
  return instr_linguistic_forwards(scan, collator, given.place_from(query.distance), query);
}

[[gnu::noinline]] sb8 instr(ByteSpan text, Query query, ub4 flags, const lxhnd& handle,
                            lxcollid collation, lxglo& glo) {
  const Charset charset(handle, glo);
  const Units units(charset, unit_of_instr(charset, flags), glo);
  const ByteSpan given = query.search.bytes;
  query.search =
      units.open(collation == 0 ? given : without_ignorable_ends(given, handle, collation, glo));
  if (query.search.empty()) return 0;

  const Scan scan(units, flags, text);
  if (collation != 0) {
    return instr_linguistic(scan, charset, {units, handle, collation, glo}, flags, query, glo);
  }
  if (SameUnits::is_needed_for(units)) {
    return instr_binary(scan, SameUnits(charset, units, glo), query);
  }
  return instr_binary(scan, SameBytes(units), query);
}

// Whether an offset is enough to tell a position.
bool counts_plainly(const lxhnd& handle, ub4 flags) {
  const EncodingKind kind = text::encoding_kind(handle);
  return kind == EncodingKind::kSingleByte || (kind == EncodingKind::kUtf8 && flags == 0);
}

// The position after some text that counts plainly; 0 if that ends inside a character.
sb8 position_after(ByteSpan before, const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  if (charset.is_single_byte()) return static_cast<sb8>(before.size() + 1);
  const Extent whole =
      text::measure_utf8(charset, before, text::Ending::kLength, /*utf16_units=*/false, SIZE_MAX);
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
  const bool needs_same_bytes = *collation == 0 && (flags & LX_UNIT_COMPLETE) == 0 &&
                                !locale::has_flag(*handle, LX_HANDLE_SHIFT_SENSITIVE);
  // The first place that has those bytes settles most calls, sooner than a scan could get ready.
  const auto wants_first = [&] {
    return position == 1 && occurrence == 1 && counts_plainly(*handle, flags);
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
