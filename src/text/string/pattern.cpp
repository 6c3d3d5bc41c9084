/*
 * Searches a text for a pattern and moves a cursor to the place found. Pattern::find() limits how
 * much text is looked at, by the room and by a NUL, and passes it on in one piece or in growing
 * stretches. Each piece is searched by bytes or by characters, and a byte search with too many
 * false starts goes over to characters. lxoSchPat() prepares the pattern, handles one that is just
 * a terminator without any search, and turns the match into a cursor position and a count of bytes
 * read.
 */
#include "text/string/pattern.h"

#include <tesselcore/text_string.h>

#include "text/case/tally.h"
#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "text/string/two_way.h"
#include "util/byte_search.h"

namespace tessel::text {
namespace {

// What a search may spend on false starts before it has passed any text.
constexpr size_t kFreeBytes = 256;

// Gives a text to the two-way search as a row of symbols. Pattern and text must be read with the
// same case and surrogate settings, or equal characters would get different symbols.
class CharacterSymbols {
 public:
  CharacterSymbols(const Charset& charset, ByteSpan text, bool shifted, bool ignore_case,
                   bool halves_stand_alone)
      : charset_(&charset),
        reader_(charset.encoding(shifted), text),
        ignore_case_(ignore_case),
        halves_stand_alone_(halves_stand_alone) {}

  [[gnu::flatten]] Symbol next() {
    const ByteSpan character = halves_stand_alone_ ? next_mappable() : reader_.next();
    if (character.empty()) return kNoSymbol;
    return ignore_case_ ? charset_->caseless_key(character) : exact_key(character);
  }
  size_t offset() const { return reader_.offset(); }

 private:
  [[gnu::noinline]] ByteSpan next_mappable() {
    const ByteSpan character = peek_mappable(*charset_, reader_);
    reader_.advance(character);
    return character;
  }

  const Charset* charset_;
  AnyReader reader_;
  bool ignore_case_;
  bool halves_stand_alone_;
};

bool parts_pair(const Charset& charset, ByteSpan text, size_t place) {
  return place >= 2 && text.size() - place >= 2 &&
         is_surrogate_pair(charset.to_unicode(text.subspan(place - 2, 4)));
}

}  // namespace

std::optional<Match> Pattern::find(ByteSpan text, bool shifted, Ending ending, size_t room) const {
  // A letter's other case may be longer. Shift bytes leave no bound but a count of characters.
  const bool needs_count = charset_.is_shift_sensitive() && text.size() > room;
  // A pattern of 3 bytes has at most 3 characters, so a match that starts within the room ends at
  // most 3 * LX_MAX_CHARACTER_BYTES bytes after it.
  if (!needs_count) text = prefix(text, room + pattern_.size() * LX_MAX_CHARACTER_BYTES);
  if (!needs_count && ending == Ending::kLength) return find_in_all(text, shifted);

  // Each stretch is searched from the start again. To look for a NUL further ahead costs little.
  const size_t growth = needs_count ? 2 : 8;
  // Growing by a factor keeps the repeated work linear. A pattern of 10 bytes gives stretches of
  // 276, 2208 and 17664 bytes, and all the earlier ones together come to less than a seventh of
  // the last.
  for (size_t reach = kFreeBytes + 2 * pattern_.size();; reach *= growth) {
    const ByteSpan searched = before_end(prefix(text, reach), charset_.nul_width(), ending);
    const std::optional<Match> match = find_in_all(searched, shifted);
    // More shift bytes may follow a match that ends with the stretch.
    if (searched.size() < reach || (match && match->end < reach)) return match;
    // Each character takes at least one byte. With a room of 100 and a pattern of 4 bytes, more
    // than 104 characters without a match mean that any later match starts beyond the room.
    if (!match && needs_count &&
        measure(charset_.encoding(shifted), searched).characters > room + pattern_.size()) {
      return std::nullopt;
    }
  }
}

bool Pattern::is_found_by_bytes() const {
  if (ignore_case_ || charset_.is_shift_sensitive()) return false;
  // The first half of a pair would match a lone surrogate at the end.
  return !halves_stand_alone_ || !is_high_surrogate(charset_.to_unicode(pattern_.last(2)));
}

// The first character boundary at or after `place`, given that `known` is an earlier one.
size_t Pattern::boundary_at(ByteSpan text, size_t known, size_t place) const {
  if (charset_.is_single_byte()) return place;
  if (!halves_stand_alone_) return boundary_from(charset_.encoding(), text, known, place);
  // Place 5 moves to 6, and on to 8 if 6 lies between the halves of a pair. The units on either
  // side settle this, so nothing has to be read from `known` on.
  place += place % 2;
  return parts_pair(charset_, text, place) ? place + 2 : place;
}

std::optional<Match> Pattern::find_in_all(ByteSpan text, bool shifted) const {
  return is_found_by_bytes() ? find_bytes(text) : find_characters(text, shifted);
}

std::optional<Match> Pattern::find_bytes(ByteSpan text) const {
  size_t compared = 0;
  for (size_t from = 0; from < text.size();) {
    const uint8_t* found = util::find_bytes(text.subspan(from), pattern_);
    if (found == nullptr) break;
    const size_t place = found - text.data();
    from = boundary_at(text, from, place);
    if (from == place) return Match{place, place + pattern_.size()};

    compared += pattern_.size();
    // False starts may cost kFreeBytes plus the text already passed, which keeps the total linear.
    // With a pattern of 100 bytes, a third false start at place 40 makes 300 > 296 and the search
    // goes on by characters.
    if (compared > kFreeBytes + place && from < text.size()) {
      const std::optional<Match> next = find_characters(text.subspan(from), false);
      if (!next) break;
      // The next round of the byte search hits at this very place, which is a boundary, and
      // returns the match.
      from += next->start;
    }
  }
  return std::nullopt;
}

std::optional<Match> Pattern::find_characters(ByteSpan text, bool shifted) const {
  const CharacterSymbols wanted(charset_, pattern_, shifted_, ignore_case_, halves_stand_alone_);
  std::optional<Match> match;
  TwoWaySearch(wanted).find({charset_, text, shifted, ignore_case_, halves_stand_alone_},
                            [&](const CharacterSymbols& start, const CharacterSymbols& end) {
                              match = Match{start.offset(), end.offset()};
                              return true;
                            });
  return match;
}

void advance_to(const Charset& charset, AnyReader& reader, size_t offset) {
  // Without shift bytes there is no mode to follow, so the reader can jump; `offset` must not lie
  // before it. Otherwise each character is read, so that the mode is right on arrival.
  if (!charset.is_shift_sensitive()) return reader.advance(offset - reader.offset());
  while (reader.offset() < offset && !reader.peek().empty()) reader.next();
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

namespace {

size_t whole_length(const Charset& charset, ByteSpan text, bool shifted) {
  if (charset.in_units() || shifted) return measure(charset.encoding(shifted), text).bytes;
  return whole_length(charset, text);
}

}  // namespace

size_t lxoSchPat(lxmcur* text, size_t length, const lxmcur* pattern, size_t pattern_length,
                 ub4 flags, lxglo* glo) {
  give_up(*glo, LX_STATUS_OK);
  if (length == 0 || text->position == nullptr || pattern->position == nullptr) return LX_NOT_FOUND;
  const Charset charset(*text->handle, *glo);
  const size_t nul_width = charset.nul_width();

  const ByteSpan given = rest_of(*pattern, pattern_length);
  const Ending pattern_ending = nul_unless_raw(flags, given);
  const Extent wanted = measure(charset.encoding(pattern->shifted != 0), given, pattern_ending);
  // A pattern that starts with its NUL has no characters but is not empty: it asks for the
  // terminator of the text.
  const bool wants_nul = pattern_ending == Ending::kNul && charset.encoding().at_nul(given);
  if (wanted.characters == 0 && !wants_nul) return LX_NOT_FOUND;

  const ByteSpan all = rest_of(*text, length);
  const Ending ending = nul_unless_raw(flags, all);
  const auto with_terminator = [&](size_t end) {
    const bool follows = ending == Ending::kNul && charset.encoding().at_nul(all.subspan(end));
    return end + (follows ? nul_width : 0);
  };
  const bool shifted = text->shifted != 0;
  std::optional<Match> match;
  if (!wants_nul) {
    const Pattern sought(charset, given.first(wanted.bytes), pattern->shifted != 0,
                         (flags & LX_MATCH_IGNORE_CASE) != 0);
    match = sought.find(all, shifted, ending);
  }
  if (!match) {
    const size_t end = whole_length(charset, before_end(all, nul_width, ending), shifted);
    const size_t read = note_bytes_read(*glo, with_terminator(end));
    // If no terminator was added to `end`, the text has none to be found. Otherwise the match is
    // empty and stands right on the terminator.
    if (!wants_nul || read == end) return LX_NOT_FOUND;
    match = Match{end, end};
  }
  note_bytes_read(*glo, with_terminator(match->end));
  // The text is read again from the cursor because the match holds only offsets, while the cursor
  // also needs the shift mode at the start of the match.
  AnyReader reader(charset.encoding(shifted), all, ending);
  advance_to(charset, reader, match->start);
  return catch_up(*text, reader);
}
