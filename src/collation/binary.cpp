/*
 * Compares two texts in the order of their character codes, optionally without case or accents,
 * and gives a negative, zero or positive result. compare_binary() handles single-byte text with
 * byte loops unless accents are ignored, and passes the rest to lxoBinCmpMutl(). That compares
 * plain texts directly if their set sorts by its bytes or units, and otherwise starts a Walk. A
 * Walk advances through both texts character by character, and changes to folded letters when the
 * two can get out of step. How far each text was read is reported through Walk::stop(), and not
 * when a difference between two characters decides.
 */
#include "collation/binary.h"

#include <tesselcore/byte_string.h>

#include "base/integers.h"
#include "collation/folder.h"
#include "collation/tabled.h"
#include "locale/shortfall.h"
#include "text/case/letters.h"
#include "text/case/tally.h"
#include "text/cursor.h"

namespace tessel::collation {
namespace {

using text::Charset;
using text::LetterCase;

// Whether a character precedes every longer one, whatever their bytes.
bool puts_shorter_first(const Charset& charset, ub4 flags) {
  if ((flags & LX_COMPARE_IGNORE_ACCENTS) != 0) return charset.is_shift_sensitive();
  return !charset.in_units() && charset.kind() != text::EncodingKind::kUtf8;
}

// The character that a text stands on, or the whole run there that has no case. Of the sets that
// have such runs, none has characters of several bytes.
ByteSpan or_run(ByteSpan character, const text::SwitchedRuns& runs, const text::AnyReader& text) {
  const ByteSpan run = runs.at(text);
  return run.empty() ? character : run;
}

// Texts of little-endian units, in the order of their big-endian bytes.
sb4 compare_units(ByteSpan text1, ByteSpan text2) {
  // Rounded down to a whole unit, since texts can part at the second byte of one. The bytes 01 02
  // are the unit 0x0201 and 02 01 are 0x0102: reversed, they compare as 02 01 against 01 02, so
  // the first text is greater although its first byte is smaller. A text that ends here yields an
  // empty unit and sorts first.
  const size_t common = common_prefix(text1, text2) & ~size_t{1};
  const auto first_unit = [&](ByteSpan text, uint8_t* out) {
    const ByteSpan unit = text::prefix(text.subspan(common), 2);
    std::ranges::reverse_copy(unit, out);
    return ByteSpan(out, unit.size());
  };
  uint8_t room1[2];
  uint8_t room2[2];
  return compare_bytes(first_unit(text1, room1), first_unit(text2, room2));
}

// The folded characters of a text, where one may become several or none; in 16-bit text, its units.
class FoldedLetters {
 public:
  // `letters_` starts out empty, which counts as a boundary, so the first peek() loads a
  // character.
  FoldedLetters(const Folder& folder, const Charset& charset, const text::AnyReader& text)
      : folder_(folder), charset_(charset), text_(text), letters_(charset.encoding(), {}) {}
  // `letters_` may point into `room_`, and a copy would go on reading the room of the object it
  // came from.
  FoldedLetters(const FoldedLetters&) = delete;

  // Empty at the end of the text.
  ByteSpan peek() {
    // Repeats while the loaded character folds to nothing, so ignored characters are skipped. The
    // offset is taken before the reader moves on: it is the start of the character that gives the
    // letter, or the end of the text once nothing is left.
    while (at_boundary()) {
      offset_ = text_.offset();
      const ByteSpan character = or_run(text::peek_mappable(charset_, text_), runs_, text_);
      if (character.empty()) break;
      // A run without case is taken from the text as it stands. Everything else is folded into
      // `room_`, which the next character reuses, so a letter must be compared before peek() loads
      // another.
      const bool is_run = runs_.occur() && character.size() > 1;
      letters_ = {charset_.encoding(), is_run ? character : folder_.fold(character, room_)};
      inside_ = false;
      text_.advance(character);
    }
    return letter();
  }
  void advance(ByteSpan letter) {
    // `letter` must be what peek() returned. If the same character has more letters to give, the
    // next peek() returns those without touching the text.
    letters_.advance(letter);
    inside_ = !at_boundary();
  }

  // After peek(): where the character starts that the letter is from, and whether it has given
  // others before.
  size_t offset() const { return offset_; }
  bool is_inside_character() const { return inside_; }

 private:
  ByteSpan letter() const {
    // In 16-bit text a surrogate pair is given as two letters of 2 bytes each, which lets a pair
    // be compared with a lone unit.
    return charset_.in_units() ? text::prefix(letters_.rest(), 2) : letters_.peek();
  }
  bool at_boundary() const { return letter().empty(); }

  const Folder& folder_;
  const Charset& charset_;
  text::SwitchedRuns runs_{text::runs_without_case(charset_)};
  text::AnyReader text_;
  Folder::Bytes room_;
  text::AnyReader letters_;  // over the room, or a run
  size_t offset_ = 0;
  bool inside_ = false;
};

// Two texts in binary order. The counts are stored only where lxoBinCmpMutl says so.
class Walk {
 public:
  Walk(const Collator& collator, ub4 flags, size_t& consumed1, size_t& consumed2)
      : collator_(collator),
        charset_(collator.charset),
        flags_(flags),
        shorter_first_(puts_shorter_first(charset_, flags)),
        consumed1_(consumed1),
        consumed2_(consumed2) {}

  sb4 run(const text::AnyReader& text1, const text::AnyReader& text2) const {
    if ((flags_ & LX_COMPARE_IGNORE_ACCENTS) != 0) {
      // Folding to base letters can change the number of characters, so this path cannot go in
      // step. Without the data for it the shortfall is noted and the texts are compared character
      // by character.
      const Folder folder(collator_, Folder::Kind::kBaseLetters);
      if (!folder.lacks_data()) return by_letters(folder, text1, text2);
      // The characters stand for themselves.
      locale::fall_short(collator_.glo, LX_STATUS_NOT_FOUND);
    }
    return by_characters(text1, text2);
  }

 private:
  sb4 by_characters(text::AnyReader text1, text::AnyReader text2) const {
    // True when ignoring case is the sole folding asked for. With any other combination the
    // characters are compared here as they are.
    const bool lowers = (flags_ & kFoldingFlags) == LX_COMPARE_IGNORE_CASE;
    const auto runs = lowers ? text::runs_without_case(charset_) : text::SwitchedRuns();
    while (true) {
      const ByteSpan a = or_run(text::peek_mappable(charset_, text1), runs, text1);
      const ByteSpan b = or_run(text::peek_mappable(charset_, text2), runs, text2);
      // The text that ends first is the smaller: -1 if it is the first, 1 if it is the second, 0
      // if both end together.
      if (a.empty() || b.empty())
        return stop(b.empty() - a.empty(), text1.offset(), text2.offset());
      // One may be half of a pair, and then the unit after it decides.
      if (a.size() != b.size() && charset_.in_units()) {
        const auto kind = lowers ? Folder::Kind::kLowerCaseTable : Folder::Kind::kNone;
        return by_letters(Folder(collator_, kind), text1, text2);
      }
      // Gives 1 and stores the counts, where compare() would give 2 and store none. The opposite
      // case, with the longer character in the second text, goes on to compare().
      if (a.size() > b.size() && !lowers && charset_.is_shift_sensitive()) {
        return stop(1, text1.offset(), text2.offset());
      }
      // Runs have no case to change, so their bytes decide, and a run that begins the other is the
      // smaller.
      if (runs.occur() && std::max(a.size(), b.size()) > 1) {
        if (const sb4 order = order_of(compare_bytes(a, b), 0)) return order;
      } else if (!same_bytes(a, b)) {
        // Case is changed only for characters whose bytes differ. If they agree in lower case, as
        // "A" and "a" do, the walk continues.
        const sb4 order = lowers ? compare(charset_.change_case(LetterCase::kLower, a),
                                           charset_.change_case(LetterCase::kLower, b))
                                 : compare(a, b);
        if (order != 0) return order;
      }
      text1.advance(a);
      text2.advance(b);
    }
  }

  // "ß" is "ss", so the texts do not stay in step; only what they begin with need not be folded.
  sb4 by_letters(const Folder& folder, text::AnyReader text1, text::AnyReader text2) const {
    const text::SwitchedRuns runs = text::runs_without_case(charset_);
    const auto peek = [&](const text::AnyReader& text) {
      return or_run(text::peek_mappable(charset_, text), runs, text);
    };
    // Skips what is identical in both texts without folding it. The loop also ends with either
    // text, because an empty character is not the same as one with bytes.
    for (ByteSpan a; !(a = peek(text1)).empty() && same_bytes(a, peek(text2));) {
      text1.advance(a);
      text2.advance(a);
    }
    FoldedLetters first(folder, charset_, text1);
    FoldedLetters second(folder, charset_, text2);
    while (true) {
      const ByteSpan a = first.peek();
      const ByteSpan b = second.peek();
      // The second text ended within the letters of one character of the first: "ß" against "s"
      // folds to "ss" against "s" and gives 2, with no counts stored. The reverse gives -1 through
      // stop(), with the second count at the start of "ß".
      if (b.empty() && first.is_inside_character()) return 2;
      if (a.empty() || b.empty())
        return stop(b.empty() - a.empty(), first.offset(), second.offset());
      if (const sb4 order = compare(a, b)) return order;
      first.advance(a);
      second.advance(b);
    }
  }

  // In a shift-sensitive set a difference of 1, such as "B" against "A", is raised to 2. This sets
  // it apart from the 1 that stop() returns when the second text ends first.
  sb4 compare(ByteSpan a, ByteSpan b) const {
    const sb4 order = compare_characters(a, b);
    return order == 1 && charset_.is_shift_sensitive() ? 2 : order;
  }
  sb4 compare_characters(ByteSpan a, ByteSpan b) const {
    if (a.size() == 1 && b.size() == 1) return a[0] - b[0];
    if (shorter_first_ && a.size() != b.size()) {
      // Only a damaged double-byte character, which begins with a zero byte, sets the two apart.
      const bool by_codes = (flags_ & kFoldingFlags) == LX_COMPARE_IGNORE_CASE;
      return by_codes ? order_of(code_of(a), code_of(b)) : order_of(a.size(), b.size());
    }
    const bool by_units = charset_.kind() == text::EncodingKind::kLittleUtf16;
    return order_of(by_units ? compare_units(a, b) : compare_bytes(a, b), 0);
  }

  // The counts are references to the caller's variables, so this const method can store them.
  // Returns that bypass it leave those variables as they were.
  sb4 stop(sb4 result, size_t offset1, size_t offset2) const {
    consumed1_ = offset1;
    consumed2_ = offset2;
    return result;
  }

  const Collator& collator_;
  const Charset& charset_;
  ub4 flags_;
  bool shorter_first_;
  size_t& consumed1_;
  size_t& consumed2_;
};

// Valid for single-byte sets, where each byte is a character and has its own entry in the table.
// When the common part agrees, the result is the difference of the lengths: "abc" against "AB"
// gives 1.
sb4 compare_in_lower_case(ByteSpan text1, ByteSpan text2, const Charset& charset) {
  const uint8_t* lower = charset.tables().case_table(LetterCase::kLower);
  const size_t common = std::min(text1.size(), text2.size());
  for (size_t at = 0; at < common; ++at) {
    if (const sb4 order = lower[text1[at]] - lower[text2[at]]) return order;
  }
  return length_order(text1.size(), text2.size());
}

}  // namespace

// The characters decide in which the texts part.
sb4 compare_tabled(ByteSpan text1, ByteSpan text2, size_t common, locale::CharsetView set) {
  const TabledCharset tabled(set);
  // The first differing byte may be the second of a double-byte character, so the comparison backs
  // up to where that character starts. One boundary serves both texts, because they are equal
  // before `common`.
  const size_t start = tabled.boundary_at(text1, common);
  const ByteSpan a = tabled.first_character(text1.subspan(start));
  const ByteSpan b = tabled.first_character(text2.subspan(start));
  if (a.empty() || b.empty()) return b.empty() - a.empty();
  if (a.size() == 1 && b.size() == 1) return a[0] - b[0];
  return a.size() != b.size() ? order_of(a.size(), b.size())
                              : order_of(text1[common], text2[common]);
}

sb4 compare_byte_strings(ByteSpan text1, ByteSpan text2, bool ignore_case, const lxhnd& handle,
                         lxglo& glo) {
  const uint8_t* lower = Charset(handle, glo).tables().case_table(LetterCase::kLower);
  for (size_t at = 0;; ++at) {
    // The end of a span reads as a zero byte, so a text without a terminator stops at its length.
    // This also ends the loop. Unlike length_order(), the result for a text that is a prefix of
    // the other is just -1 or 1.
    const uint8_t a = at < text1.size() ? text1[at] : 0;
    const uint8_t b = at < text2.size() ? text2[at] : 0;
    if (a == 0 || b == 0) return (a != 0) - (b != 0);
    if (const sb4 order = ignore_case ? lower[a] - lower[b] : a - b) return order;
  }
}

sb4 compare_bytes(ByteSpan text1, ByteSpan text2) {
  const size_t common = std::min(text1.size(), text2.size());
  // memcmp() is skipped when nothing is in common, as the pointer of an empty text may be null.
  const int order = common != 0 ? std::memcmp(text1.data(), text2.data(), common) : 0;
  return order != 0 ? order : length_order(text1.size(), text2.size());
}

bool has_bytes_in_order(const Collator& collator) {
  return locale::text_traits(collator.handle).is_fixed_width() ||
         collator.charset.object().has(locale::kCharsetUtf8Bytes);
}

sb4 compare_binary(lxmcur& cursor1, size_t length1, lxmcur& cursor2, size_t length2, ub4 flags,
                   lxcollid collation, lxglo& glo) {
  // These cases need the charset's reader or a Folder, which the byte loops below do without. The
  // counts are required by the call and are not read afterwards.
  if (!cursor1.single_byte || (flags & LX_COMPARE_IGNORE_ACCENTS) != 0) {
    size_t consumed1;
    size_t consumed2;
    return lxoBinCmpMutl(&cursor1, length1, &cursor2, length2, flags, &consumed1, &consumed2,
                         collation, &glo);
  }
  const ByteSpan text1 = text::input_span(cursor1.position, length1);
  const ByteSpan text2 = text::input_span(cursor2.position, length2);
  const bool ignore_case = (flags & LX_COMPARE_IGNORE_CASE) != 0;
  if ((flags & LX_TEXT_NUL_ENDED) != 0) {
    return compare_byte_strings(text1, text2, ignore_case, *cursor1.handle, glo);
  }
  if (ignore_case) return compare_in_lower_case(text1, text2, {*cursor1.handle, glo});
  return lmebucp(text1.data(), text1.size(), text2.data(), text2.size());
}

}  // namespace tessel::collation

sb4 lxoBinCmpMutl(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
                  size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo) {
  using namespace tessel;
  const lxhnd& handle = *cursor1->handle;
  const collation::Collator collator(handle, collation, *glo);
  const text::Charset& charset = collator.charset;
  const ByteSpan text1 = text::input_span(cursor1->position, length1);
  const ByteSpan text2 = text::input_span(cursor2->position, length2);
  const text::Ending ending1 = text::nul_if_flagged(flags, text1);
  const text::Ending ending2 = text::nul_if_flagged(flags, text2);
  // The direct comparison takes all bytes up to the given lengths, so a text that ends at a zero
  // byte must go through Walk instead. The counts are not stored on this path.
  if ((flags & collation::kFoldingFlags) == 0 && ending1 == text::Ending::kLength &&
      ending2 == text::Ending::kLength && collation::has_bytes_in_order(collator)) {
    return charset.kind() == text::EncodingKind::kLittleUtf16
               ? collation::compare_units(text1, text2)
               : collation::compare_bytes(text1, text2);
  }
  // Each reader starts in its own cursor's shift state, since the same bytes can mean different
  // characters in the two states. Both count pointers must be valid here.
  return collation::Walk(collator, flags, *consumed1, *consumed2)
      .run({charset.encoding(cursor1->shifted != 0), text1, ending1},
           {charset.encoding(cursor2->shifted != 0), text2, ending2});
}
