/*
 * Replaces the characters of a text that occur in one set by those at the same places in another,
 * and removes those that have no counterpart. Single-byte text without a collation is mapped byte
 * by byte. Other text is split into sound and damaged stretches; the sound ones are looked up in a
 * shared Members table, either exactly or through a CharacterFinder when there is a collation. All
 * ways write through one TextWriter, and a step that returns false ends the work and is reported
 * as a cut.
 */
#include <tesselcore/sql_string.h>

#include <array>

#include "sql/damage.h"
#include "sql/equality.h"

using namespace tessel;
using namespace tessel::sql;
using text::TextWriter;

namespace {

// The two are paired by place. A place in `from` beyond the end of `to` has no counterpart, which
// means removal.
struct Sets {
  ByteSpan from;
  ByteSpan to;
};

// These return whether the whole text was handled.

// `translated` gives a byte's counterpart, or kRemoved.
constexpr int kRemoved = -1;

// The bytes go straight into the writer's memory, so the writer has to be advanced afterwards or
// it would not know of them.
template <typename Translated>
bool map_bytes(TextWriter& writer, ByteSpan text, Translated translated) {
  uint8_t* const out = writer.position();
  const size_t room = writer.room();
  size_t read = 0;
  size_t written = 0;
  // The loop stops as soon as the output is full, even if the bytes left would all be removed.
  // With "abc", room for 2 and `c` to be removed, it stops after "ab" and returns false.
  for (; read < text.size() && written < room; ++read) {
    const int byte = translated(text[read]);
    if (byte != kRemoved) out[written++] = static_cast<uint8_t>(byte);
  }
  writer.advance(written);
  return read == text.size();
}

bool translate_bytes(TextWriter& writer, ByteSpan text, Sets sets) {
  constexpr size_t kWorthATable = 300;  // comparisons
  const auto counterpart = [&](size_t index) {
    return index < sets.to.size() ? sets.to[index] : kRemoved;
  };
  // A text of 100 bytes with 2 sought ones makes 200 comparisons and is searched directly; with 3
  // it makes 300 and gets the table. Both ways must give the same result.
  if (text.size() * sets.from.size() < kWorthATable) {
    return map_bytes(writer, text, [&](uint8_t byte) {
      // The search stops at the first place of a repeated byte, the rule that the table below also
      // keeps.
      const size_t index = std::find(sets.from.begin(), sets.from.end(), byte) - sets.from.begin();
      return index < sets.from.size() ? counterpart(index) : byte;
    });
  }
  // The entries are wider than a byte because they must hold kRemoved as well as 0 to 255.
  std::array<int16_t, 256> table;
  for (size_t byte = 0; byte < table.size(); ++byte) table[byte] = static_cast<int16_t>(byte);
  // Backwards, so that the first place of a repeated byte wins.
  for (size_t index = sets.from.size(); index-- > 0;) {
    // With "aba" to "xyz", `a` is first set to `z` and at last to `x`.
    table[sets.from[index]] = static_cast<int16_t>(counterpart(index));
  }
  return map_bytes(writer, text, [&](uint8_t byte) { return table[byte]; });
}

// Writes whole characters as they are, if they fit in one piece.
bool put_kept(TextWriter& writer, const Units& units, Slice text) {
  // If the run does not fit as a whole, the loop below writes it character by character as far as
  // the room goes. Sets with shifts take the loop from the start.
  if (!units.has_shifts() && writer.append(text.bytes())) return true;
  for (ByteSpan character; !(character = units.take(text)).empty();) {
    if (!put_unit(writer, units, character)) return false;
  }
  return true;
}

// Most characters can be told to be no member by their last byte.
struct LastBytes {
  // The filter may let through a character that is no member, which find() then sorts out, but it
  // does not hold back a real one. The members' characters must not be empty, since back() is
  // taken of each.
  explicit LastBytes(const Members& members) {
    for (const Member& member : members) ends_a_member[member.character.bytes().back()] = true;
  }

  std::array<bool, 256> ends_a_member{};
};

// Unchanged characters are gathered into a run and written together. In "abcd" with `c` as the
// only member, "ab" is written when `c` is met, then its counterpart, and the new run starts at
// "d". `before` marks the start of the current character, because take() has already moved `text`
// past it.
bool translate_characters(TextWriter& writer, const Units& units, Slice text,
                          const Members& members, const LastBytes& last_bytes) {
  Slice kept = text;  // from here on, nothing has been written or replaced yet
  Slice before = text;
  for (ByteSpan character; !(character = units.take(text)).empty(); before = text) {
    if (!last_bytes.ends_a_member[character.back()]) continue;
    const Member* member = members.find(character);
    if (member == nullptr) continue;
    if (!put_kept(writer, units, kept.first(kept.distance_to(before)))) return false;
    const ByteSpan other = member->counterpart;
    // An empty counterpart means removal: nothing is written, and the run restarts after the
    // character.
    if (!other.empty() && !put_unit(writer, units, other)) return false;
    kept = text;
  }
  // The last run has no member after it to trigger its writing.
  return put_kept(writer, units, kept.first(kept.distance_to(before)));
}

bool translate_linguistic(TextWriter& writer, const Units& units, const CharacterFinder& finder,
                          Slice text) {
  for (size_t width; (width = units.width(text)) != 0;) {
    // By bytes, a full output ends the work even if what follows would only be removed, as in
    // map_bytes.
    if (units.unit() == Unit::kByte && writer.room() == 0) return false;
    const auto found = finder.prefix(text);
    const ByteSpan result = found ? found->member.counterpart : text.bytes().first(width);
    if (!result.empty() && !writer.put(result)) return false;
    // The step is at least one whole unit, which keeps the loop moving. A match that ends at 3 in
    // front of a unit of width 1 skips 3 bytes; one that ends at 1 within a unit of width 2 skips
    // 2.
    text = units.after(text, found ? std::max(found->match.end, width) : width);
  }
  return true;
}

}  // namespace

size_t lxkTranslate(void* out, size_t capacity, const void* text, size_t length, const void* from,
                    size_t from_length, const void* to, size_t to_length, const lxhnd* handle,
                    lxglo* glo) {
  return lxkTranslate2(out, capacity, text, length, from, from_length, to, to_length, handle,
                       LX_COLL_USING_NLS_COMP, glo);
}

size_t lxkTranslate2(void* out, size_t capacity, const void* text, size_t length, const void* from,
                     size_t from_length, const void* to, size_t to_length, const lxhnd* handle,
                     lxcollid collation_id, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (text == nullptr || length == 0) return 0;
  std::optional<lxcollid> collation = collation_for_comparing(*handle, collation_id, nullptr, *glo);
  if (!collation) return 0;

  const Charset charset(*handle, *glo);
  if (has_switched_runs(charset)) collation = 0;
  // A null `to` counts as empty whatever its length says, so all members of `from` are removed.
  const Sets sets{byte_span(from, from_length), byte_span(to, to == nullptr ? 0 : to_length)};
  TextWriter writer(out, out == nullptr ? 0 : capacity, charset.shift_bytes());
  if (*collation == 0 && charset.is_single_byte()) {
    if (!translate_bytes(writer, byte_span(text, length), sets)) report_cut(*glo);
    return writer.size();
  }
  // The room for closing must be set aside before anything is written, or a full output could
  // leave none for close().
  writer.keep_room_to_close();
  const Unit unit = *collation != 0 ? weighed_unit(charset) : unsplit_unit(charset);
  const Units units(charset, unit, *glo);
  // The watch is set up before the members and the finder, so that a shortfall while building them
  // also makes the result 0.
  const locale::ShortfallWatch watch(*glo);
  Members members(units, units.open(sets.from), units.open(sets.to), *glo);
  const LastBytes last_bytes(members);
  // The finder exists only with a collation, and its presence decides below which of the two ways
  // is taken.
  std::optional<CharacterFinder> finder;
  if (*collation != 0) finder.emplace(units, *handle, *collation, *glo, members);
  const auto translate = [&](ByteSpan part) {
    const Slice input = units.open(part);
    return finder ? translate_linguistic(writer, units, *finder, input)
                  : translate_characters(writer, units, input, members, last_bytes);
  };
  ByteSpan rest = byte_span(text, length);
  bool complete = true;
  while (complete && !rest.empty()) {
    // The order matters: the damaged bytes are taken from where the sound part ended, and only if
    // that part was written completely.
    complete = translate(take_sound(charset, rest)) &&
               put_cut_bytes(writer, {take_damaged(charset, rest), units.has_shifts()});
    // What follows must not complete a damaged character.
    writer.close();
  }
  if (watch.report()) return 0;
  if (!complete) report_cut(*glo);
  writer.close();
  // The length is taken before the terminator is added, so the terminator is not counted.
  const size_t written = writer.size();
  if (*collation != 0 && charset.is_shift_sensitive()) writer.terminate(1);
  return written;
}
