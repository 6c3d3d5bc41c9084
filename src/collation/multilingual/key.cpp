// A key is written in three sections of the output at once, and they are joined at the end. A
// section that is full pushes the later ones up. Where that would take too long they are only
// measured, and filled from a second reading of the text.
#include <tesselcore/sort_key.h>

#include "collation/multilingual/multilingual.h"
#include "locale/shortfall.h"
#include "text/outcome.h"

namespace tessel::collation::multilingual {
namespace {

// Fills the later sections of a key from a reading of their own.
void fill_lesser_levels(Stream& text, bool accents_have_no_primary, MutableByteSpan secondaries,
                        MutableByteSpan tertiaries) {
  auto secondary = secondaries.begin();
  auto tertiary = tertiaries.begin();
  for (; text.head() != 0; text.pop()) {
    // Each section stops at its own end, for close() may have cut them by different amounts. The
    // reading ends early only when both are full.
    if (secondary == secondaries.end() && tertiary == tertiaries.end()) break;
    const ub4 value = text.head();
    if (is_primary_only(value)) continue;
    if (!is_punctuation(value) && secondary != secondaries.end())
      *secondary++ = secondary_of(value);
    if (!(is_accent(value) && accents_have_no_primary) && tertiary != tertiaries.end())
      *tertiary++ = tertiary_of(value);
  }
}

// The last letter comes first, but each letter still comes before its own accents.
void reverse_letters(MutableByteSpan secondaries) {
  // With L for a letter's weight, L a L b c is first turned into c b L a L. Each run up to and
  // including an L is then turned back, which gives L b c L a.
  std::ranges::reverse(secondaries);
  auto group = secondaries.begin();
  for (auto weight = group; weight != secondaries.end(); ++weight) {
    if (*weight != kLetterSecondary) continue;
    std::reverse(group, weight + 1);
    group = weight + 1;
  }
}

// Where the sections stand is kept in `key`, not here, so a key can be built value by value
// through a new writer each time. What a writer does keep is how much it has moved and, after
// close(), the two spans in which the lesser weights came to lie.
class KeyWriter {
 public:
  KeyWriter(MutableByteSpan out, Levels levels, lxuckeybuf& key)
      : end_(out.data() + out.size()),
        levels_(levels),
        key_(key),
        most_moved_(128 * out.size()) {}  // about what a second reading costs

  bool put(ub4 value, bool accents_have_no_primary) {
    if (is_accent(value) && accents_have_no_primary) {
      return levels_ == Levels::kPrimary || put_secondary(value);
    }
    if (key_.tertiary == end_ && !is_accent(value)) return false;
    if (is_punctuation(value)) return levels_ != Levels::kAll || put_tertiary(value);
    if (!put_primary(value)) return false;
    if (is_primary_only(value) || levels_ == Levels::kPrimary) return true;
    return put_secondary(value) && (levels_ != Levels::kAll || put_tertiary(value));
  }

  // Returns the length, and clears `fits` if weights had to give way.
  size_t close(bool& fits) {
    uint8_t* const out = key_.primary_start;
    size_t primaries = key_.primary - out;
    if (levels_ == Levels::kPrimary) {
      std::fill(key_.primary, end_, 0);
      // An empty text still has a key of one byte, the 0 just written.
      return std::max<size_t>(primaries, 1);
    }
    const size_t separators = levels_ == Levels::kAll ? 3 : 2;
    size_t secondaries = key_.secondary - key_.secondary_start;
    size_t tertiaries = levels_ == Levels::kAll ? key_.tertiary - key_.tertiary_start : 0;
    if (static_cast<size_t>(end_ - out) < separators) {
      fits = false;
      // Both spans stay empty, so a later refill() or reversal touches nothing.
      return 0;
    }
    const size_t room = end_ - out - separators;
    fits = fits && primaries + secondaries + tertiaries <= room;
    // Primaries have the first claim, in whole pairs of bytes, then secondaries, then tertiaries.
    // Five plain letters at kAll fill 20 bytes exactly, with 10, 5 and 5, but the 3 separators
    // leave room for only 17: the tertiaries are cut to 2 and `fits` is cleared.
    primaries = std::min(primaries, room & ~size_t{1});
    secondaries = std::min(secondaries, room - primaries);
    tertiaries = std::min(tertiaries, room - primaries - secondaries);

    // Packed first and spread after, so that no move runs over a section that has yet to move.
    uint8_t* const packed = out + primaries;
    std::memmove(packed, key_.secondary_start, secondaries);
    std::memmove(packed + secondaries, key_.tertiary_start, tertiaries);
    std::memmove(packed + secondaries + separators, packed + secondaries, tertiaries);
    std::memmove(packed + 2, packed, secondaries);
    // Two zero bytes read as a primary of 0, which is how KeyReader knows that the primaries are
    // over. A single 0 ends the secondaries.
    std::fill_n(packed, 2, 0);
    if (levels_ == Levels::kAll) packed[2 + secondaries] = 0;
    secondaries_ = {packed + 2, secondaries};
    tertiaries_ = {packed + separators + secondaries, tertiaries};
    return primaries + secondaries + tertiaries + separators;
  }

  // After close(): fills the later sections anew, if they have only been measured.
  bool has_only_measured() const { return moved_ > most_moved_; }
  void refill(Stream& text, bool accents_have_no_primary) {
    fill_lesser_levels(text, accents_have_no_primary, secondaries_, tertiaries_);
  }

  void reverse_secondaries() { reverse_letters(secondaries_); }

 private:
  void move_up(uint8_t*& start, uint8_t*& next, size_t distance) {
    // Counted before the test, so the move that passes the limit is already left out. From then on
    // the pointers still give the right lengths, but the weights behind them are stale until
    // refill() writes them again from the text. For 100 bytes of output that happens once the
    // count goes above 12,800.
    moved_ += next - start;
    if (!has_only_measured()) std::memmove(start + distance, start, next - start);
    start += distance;
    next += distance;
  }

  bool widen_secondary(ptrdiff_t bytes) {
    // The gap before the tertiaries is used up first. After that they move as a block, and if the
    // output has no room behind them nothing is changed.
    if (key_.tertiary_start - key_.secondary >= bytes) return true;
    if (end_ - key_.tertiary < bytes) return false;
    move_up(key_.tertiary_start, key_.tertiary, bytes);
    return true;
  }

  bool put_primary(ub4 value) {
    if (key_.secondary_start - key_.primary < 2) {
      // The secondaries are about to shift by two, so the space behind them must be made first. In
      // the other order they would run into the tertiaries.
      if (!widen_secondary(2)) return false;
      move_up(key_.secondary_start, key_.secondary, 2);
    }
    store_big<uint16_t>(key_.primary, primary_of(value));
    key_.primary += 2;
    return true;
  }
  bool put_secondary(ub4 value) {
    if (!widen_secondary(1)) return false;
    *key_.secondary++ = secondary_of(value);
    return true;
  }
  bool put_tertiary(ub4 value) {
    if (key_.tertiary == end_) return false;
    *key_.tertiary++ = tertiary_of(value);
    return true;
  }

  uint8_t* end_;
  Levels levels_;
  lxuckeybuf& key_;
  MutableByteSpan secondaries_;
  MutableByteSpan tertiaries_;
  size_t moved_ = 0;  // bytes
  size_t most_moved_;
};

}  // namespace

// A plain letter takes two bytes of primary and one of each lesser weight, so at kAll the sections
// share the output 2 to 1 to 1: in 20 bytes they start at 0, 10 and 15. Sections that a level does
// not use get a byte or two at the end.
Sections usual_sections(size_t size, Levels levels) {
  switch (levels) {
    case Levels::kPrimary: return {size - 3, size - 1};
    case Levels::kSecondary: return {size / 3 * 2, size - 1};
    default: return {size / 4 * 2, size / 4 * 3};
  }
}

WrittenKey write_key(MutableByteSpan out, Sections sections, Levels levels,
                     const Collator& collator, const Source& text) {
  if (sections.secondary == 0 || sections.secondary > sections.tertiary ||
      sections.tertiary >= out.size()) {
    return {0, 0, false};
  }
  uint8_t* const secondary = &out[sections.secondary];
  uint8_t* const tertiary = &out[sections.tertiary];
  lxuckeybuf key{out.data(), out.data(), secondary, secondary, tertiary, tertiary};
  KeyWriter writer(out, levels, key);
  const MultilingualView sort(collator.sort);
  Stream stream(sort, text, sort.composes(), collator.glo);
  while (stream.head() != 0 && writer.put(stream.head(), sort.composes())) stream.pop();
  // A refused value is not popped, so a value still at the head means that the text was not
  // finished. close() can clear this too, when the separators need room that weights have taken.
  bool complete = stream.head() == 0;
  const size_t length = writer.close(complete);
  if (writer.has_only_measured()) {
    Stream again(sort, text, sort.composes(), collator.glo);
    writer.refill(again, sort.composes());
  }
  // Reversal must come after the refill, which writes the secondaries in the order of the text.
  if (sort.has(locale::kMultilingualReverseSecondary)) writer.reverse_secondaries();
  return {length, stream.offset(), complete};
}

WrittenKey write_unbounded_key(uint8_t* out, Levels levels, const Collator& collator,
                               const Source& text) {
  const MultilingualView sort(collator.sort);
  const bool composes = sort.composes();
  uint8_t* next = out;
  size_t secondaries = 0;
  size_t tertiaries = 0;
  Stream stream(sort, text, composes, collator.glo);
  for (; stream.head() != 0; stream.pop()) {
    const ub4 value = stream.head();
    // The tests from here on must agree with those in fill_lesser_levels(): the counts set the
    // length of each section, and the second reading has to fill it exactly.
    const bool has_tertiary = !(is_accent(value) && composes);
    if (has_tertiary && !is_punctuation(value)) {
      store_big<uint16_t>(next, primary_of(value));
      next += 2;
    }
    if (is_primary_only(value)) continue;
    secondaries += is_punctuation(value) ? 0 : 1;
    tertiaries += has_tertiary ? 1 : 0;
  }
  if (levels == Levels::kPrimary) {
    if (next == out) *next++ = 0;
  } else {
    const MutableByteSpan accents(std::fill_n(next, 2, 0), secondaries);
    next = accents.data() + secondaries;
    MutableByteSpan forms;
    if (levels == Levels::kAll) {
      *next++ = 0;
      forms = {next, tertiaries};
      next += tertiaries;
    }
    Stream again(sort, text, composes, collator.glo);
    fill_lesser_levels(again, composes, accents, forms);
    if (sort.has(locale::kMultilingualReverseSecondary)) reverse_letters(accents);
  }
  return {static_cast<size_t>(next - out), stream.offset(), true};
}

}  // namespace tessel::collation::multilingual

using namespace tessel;
using namespace tessel::collation;
using namespace tessel::collation::multilingual;

size_t lxucStCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                 const lxhnd* handle, lxcollid collation, lxglo* glo) {
  const locale::ShortfallWatch watch(*glo);
  const Collator collator(*handle, collation, *glo);
  const Source source = collator.source(text, length);
  const Levels levels = levels_of(level);
  const Sections sections = usual_sections(size, levels);
  // At kAll an output of fewer than four bytes puts both starts at 0, as 3 / 4 is 0 in whole
  // numbers, and no key is begun.
  if (sections.secondary == sections.tertiary)
    return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  const WrittenKey key =
      text::is_unbounded(size)
          ? write_unbounded_key(static_cast<uint8_t*>(out), levels, collator, source)
          : write_key(mutable_byte_span(out, size), sections, levels, collator, source);
  locale::set_status(*glo, key.complete ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL);
  watch.report();
  text::note_bytes_read(*glo, key.covered);
  return key.length;
}

ub4 lxsucPushKeysToBuf(void* out, size_t size, ub4 level, ub4 value, ub4 /*unused*/,
                       lxuckeybuf* key, const lxsortobj* sort) {
  // This writer lives for one value, which moves at most about three times the output size. That
  // is far below the limit of 128 times, so the weights are really moved and not just measured.
  KeyWriter writer(mutable_byte_span(out, size), levels_of(level), *key);
  return writer.put(value, MultilingualView(sort).composes()) ? LX_STATUS_OK
                                                              : LX_STATUS_OUTPUT_TOO_SMALL;
}

size_t lxsucShiftBuf(void* out, size_t size, ub4 level, lxuckeybuf* key, boolean reverse_secondary,
                     lxglo* glo) {
  // A value refused while pushing leaves no mark in `key`, so the status set here speaks only of
  // the room that closing needs.
  bool fits = true;
  KeyWriter writer(mutable_byte_span(out, size), levels_of(level), *key);
  const size_t length = writer.close(fits);
  if (reverse_secondary != 0) writer.reverse_secondaries();
  if (!fits) locale::set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return length;
}

ub4 LXUCOLKEYSZ(const lxhnd* handle, lxglo* glo) {
  return kind_of(locale::sort_of(*handle, *glo)) == SortKind::kMultilingual ? 4 : 2;
}

ub4 LXUHCDECOMP(const lxhnd* handle, lxglo* glo) {
  const lxsortobj* sort = locale::sort_of(*handle, *glo);
  return kind_of(sort) == SortKind::kMultilingual ? sort->composing_mode : 0;
}
