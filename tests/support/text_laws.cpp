/*
 * Runs tables of text operations and measurements on one text and throws std::logic_error as soon
 * as two ways to the same result disagree. Writers are run through Operation, whose adapters give
 * library entries of different signatures one shape, and their outputs are mostly compared as
 * Content, so that differently placed shift bytes do not count. The number of bytes read comes
 * back through the library's global context, which the next call overwrites, so each check fetches
 * it before it runs anything else. Pieces are checked against one call with ample room, and
 * terminated inputs against the plainest way of passing them.
 */
#include "support/text_laws.h"

#include <tesselcore/charset.h>
#include <tesselcore/text.h>

#include <stdexcept>
#include <vector>

#include "support/conversion.h"
#include "support/exact_buffer.h"

namespace tessel::test {
namespace {

constexpr ub4 kGermanSort = 2;
constexpr size_t kRoomForAnyCharacter = 24;  // and for whatever it becomes

void require(bool holds, std::string_view operation, std::string_view breach) {
  if (!holds) throw std::logic_error(std::string(operation) + ": " + std::string(breach));
}

size_t bytes_read(const SetLocale& set) { return set.results().lxlocbrd; }
// The constant part serves short texts: an empty one still gets 24 bytes, and one of 3 bytes gets
// 48.
size_t ample_room(std::string_view text) { return 8 * text.size() + kRoomForAnyCharacter; }

// Steps by whole NUL widths, so that with two-byte units the zeros in 01 00 00 41 are not taken
// for a terminator, as they belong to different units. Without a NUL the text comes back whole,
// except that an odd last byte is dropped when units are two bytes wide.
std::string_view before_nul(const SetLocale& set, std::string_view text) {
  const std::string nul(set.nul_width(), '\0');
  size_t length = 0;
  while (length + nul.size() <= text.size() && text.substr(length, nul.size()) != nul) {
    length += nul.size();
  }
  return text.substr(0, length);
}

// A text's bytes, each with its mode in place of the shift bytes.
struct Content {
  // The mode goes into the high byte: shift-out, 45, 66, shift-in, 81 becomes 0145, 0166, 0081.
  // Texts that differ only in redundant shifts thus compare equal, while the same byte in another
  // mode does not. In a set without shifts the mode stays 0 and the values are the plain bytes.
  Content(const SetLocale& set, std::string_view text) {
    const bool has_shifts = set.shift_sensitive() && set.handle()->shift_out != 0;
    for (const uint8_t byte : text) {
      const bool shifts = byte == set.handle()->shift_in || byte == set.handle()->shift_out;
      // A shift value counts as a shift only between characters. As the second byte of a
      // double-byte character it is data and is kept.
      if (has_shifts && shifts && bytes_into_character == 0) {
        open = byte == set.handle()->shift_out;
        continue;
      }
      bytes += static_cast<char16_t>(open << 8 | byte);
      if (open) bytes_into_character ^= 1;
    }
  }

  std::u16string bytes;
  bool open = false;
  int bytes_into_character = 0;
};

// Owns nothing: the set and the text must outlive it and the cursors opened from it.
struct Input {
  const SetLocale& set;
  const void* text;
  size_t length;
  ub4 flags;

  lxmcur cursor() const {
    lxmcur opened;
    lxmcpen(text, length, &opened, set.handle(), set.glo());
    return opened;
  }
};

using BufferForm = size_t (*)(void* out, size_t size, const Input& in);
using CursorForm = size_t (*)(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags,
                              lxglo* glo);

enum Traits : unsigned {
  kCopies = 1,        // changes nothing
  kReportsRoom = 2,   // has a status for an output that is too small
  kEndsAtNul = 4,     // always, and adds one
  kCannotResume = 8,  // tells no bytes read, or depends on where it starts
  kFindsLetters = 16,
};

// Has one of the two forms. run() takes to_buffer when there is one and otherwise opens cursors
// for to_cursor, so a caller need not know which it is.
struct Operation {
  const char* name;
  ub4 flags;
  unsigned traits;
  BufferForm to_buffer;
  CursorForm to_cursor = nullptr;

  bool is(Traits trait) const { return (traits & trait) != 0; }

  size_t run(void* out, size_t size, Input in) const {
    in.flags |= flags;
    // Without this, an entry that does not report its bytes read would seem to have read what an
    // earlier call did.
    in.set.glo()->lxgloloc.lxlocbrd = 0;
    if (to_buffer != nullptr) return to_buffer(out, size, in);
    lxmcur to;
    lxmopen(out, size, &to, in.set.handle(), in.set.glo(), 1);
    lxmcur from = in.cursor();
    // Opening the cursor may already have passed bytes at the start. The entry counts from the
    // cursor, so they are added afterwards to make bytes_read() count from the start of the text.
    const size_t skipped = LXMCUR_OFFSET(&from);
    const size_t written = to_cursor(&to, size, &from, in.length, in.flags, in.set.glo());
    in.set.glo()->lxgloloc.lxlocbrd += skipped;
    return written;
  }

  // Runs on buffers of exactly the given sizes. The forms that end at a NUL add one to their
  // output, which is cut off here so that pieces can be joined.
  std::string of_raw(const SetLocale& set, std::string_view text, size_t room) const {
    const ExactBuffer in(text);
    const ExactBuffer out(room);
    const std::string result =
        out.text(run(out.data(), room, {set, in.data(), in.size(), LX_TEXT_RAW}));
    return is(kEndsAtNul) ? std::string(before_nul(set, result)) : result;
  }
};

// The entry is a template argument, so each instance is an ordinary function that fits BufferForm
// and can stand in the table.
template <auto kEntry>
size_t plain_form(void* out, size_t size, const Input& in) {
  return kEntry(out, size, in.text, in.length, in.flags, in.set.handle(), in.set.glo());
}

size_t in_german(void* out, size_t size, const Input& in) {
  return lxsCnvCase2(out, size, in.text, in.length, in.flags, in.set.handle(), kGermanSort,
                     in.set.glo());
}

size_t in_german_at_cursor(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags,
                           lxglo* glo) {
  return lxoCnvCase2(out, room, in, length, flags, kGermanSort, glo);
}

// The replacement may be longer than what it replaces: in UTF-8 the two bytes of "ab" become five.
// The factor in ample_room() leaves space for that growth.
size_t replace_letters(void* out, size_t size, const Input& in) {
  const ExactBuffer search(in.set.encode("ab"));
  const ExactBuffer replacement(in.set.encode("x漢y"));
  return lxsRepStr(out, size, in.text, in.length, search.data(), search.size(), replacement.data(),
                   replacement.size(), in.flags, in.set.handle(), in.set.glo());
}

size_t copy_to_cursor(void* out, size_t size, const Input& in) {
  lxmcur to;
  lxmopen(out, size, &to, in.set.handle(), in.set.glo(), 1);
  const size_t written = lxoCpToOp(&to, size, in.text, in.length, in.flags, in.set.glo());
  // Closed where there is room, as the buffer forms are.
  return written + (written < size ? lxmwclose(&to) : 0);
}

size_t copy_columns(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, lxglo* glo) {
  return lxoCpDisp(out, room, in, length, SIZE_MAX, flags, glo);
}

// Each entry sets just one form. One with a cursor form is also resumed at its cursors by
// check_pieces(), and all of them go through check_bounds(). The traits decide which laws are
// asked of an entry, so a wrong one either drops a check or reports a false breach.
const Operation kWriters[] = {
    {"lxsCpStr", 0, kCopies, plain_form<lxsCpStr>},
    {"lxoCpStr", 0, kCopies, nullptr, lxoCpStr},
    {"lxoCpToOp", 0, kCopies, copy_to_cursor},
    {"lxoCpDisp", 0, kCopies, nullptr, copy_columns},
    {"to multibyte forms", LX_FORM_MULTIBYTE, kEndsAtNul, plain_form<lxsCnvEqui>},
    {"to single bytes", LX_FORM_SINGLE_BYTE, kEndsAtNul, plain_form<lxsCnvEqui>},
    {"replacing", 0, kFindsLetters, replace_letters},
    {"replacing in any case", LX_MATCH_IGNORE_CASE, kFindsLetters, replace_letters},
    {"upper case", LX_CASE_UPPER, kReportsRoom, plain_form<lxsCnvCase>},
    {"German upper case", LX_CASE_UPPER, kReportsRoom, in_german},
    {"German upper case at a cursor", LX_CASE_UPPER, kReportsRoom, nullptr, in_german_at_cursor},
    {"lower case at a cursor", LX_CASE_LOWER, kReportsRoom, nullptr, lxoCnvCase},
    {"folding", LX_CASE_FOLD, kReportsRoom, plain_form<lxsCnvCase>},
    {"folding at a cursor", LX_CASE_FOLD, kReportsRoom, nullptr, lxoCnvCase},
    {"base letters", LX_CASE_BASE_LETTERS, kReportsRoom, plain_form<lxsCnvCase>},
    {"plain upper case", LX_CASE_UPPER | LX_CASE_PLAIN, kCannotResume, plain_form<lxsCnvCase>},
    {"initial capitals", LX_CASE_INITIAL_CAPITALS, kCannotResume, plain_form<lxsCnvCase>},
};

// Converts what fits, drops the bytes reported as read and goes on with the rest, until nothing
// but shift bytes is left. Each round either shortens the rest or is followed by one with room for
// any character, which must shorten it or throw, so the loop ends.
void check_buffer_pieces(const Operation& operation, const SetLocale& set, std::string rest,
                         size_t room, const std::u16string& expected) {
  std::u16string joined;
  for (size_t offered = room; !Content(set, rest).bytes.empty();) {
    const Content piece(set, operation.of_raw(set, rest, offered));
    const std::string taken = rest.substr(0, bytes_read(set));
    if (operation.is(kReportsRoom)) {
      // An OK status has to mean that the whole rest was read, and any other that some of it was
      // not. It is looked at before the next call, which sets it anew.
      require((set.status() == LX_STATUS_OK) == (taken == rest), operation.name, "wrong status");
    }
    // Converts just the bytes reported as read once more, with ample room. A count that is too
    // high or too low shows up as a different content.
    require(piece.bytes == Content(set, operation.of_raw(set, taken, ample_room(taken))).bytes,
            operation.name, "wrote something else than it read");
    // The cursor forms and copy_to_cursor() may stop without closing the run, so only the other
    // buffer forms are held to this.
    const bool closes = operation.to_buffer != nullptr && operation.to_buffer != copy_to_cursor;
    require(!(closes && piece.open), operation.name, "left a double-byte run open");
    joined += piece.bytes;

    const Content passed(set, taken);
    // When the run is open, one byte of those taken may be the shift-out put in front below, so
    // one byte alone is no progress. With shift-out, A, B and too little room, only the shift-out
    // is taken; the rest stays as it was and the next round offers 24 bytes.
    const bool moves = taken.size() > (passed.open ? 1 : 0);  // shift bytes alone may be passed
    require(moves || offered < kRoomForAnyCharacter, operation.name, "stands still");
    offered = passed.bytes.empty() ? kRoomForAnyCharacter : room;
    // Every call starts in single-byte mode, so a rest cut from within a double-byte run needs a
    // shift-out in front to be read as it was meant.
    rest.replace(0, taken.size(), passed.open ? 1 : 0, static_cast<char>(set.handle()->shift_out));
  }
  require(joined == expected, operation.name, "resuming changed the text");
}

// Here the two cursors live on from call to call and carry the mode themselves, so no shift byte
// is put in. The output buffer is ample, and only the room named in each call is small.
void check_cursor_pieces(const Operation& operation, const SetLocale& set, std::string_view text,
                         size_t room, const std::u16string& expected) {
  const ExactBuffer in(text);
  const ExactBuffer out(ample_room(text));
  lxmcur from = Input{set, in.data(), in.size(), 0}.cursor();
  lxmcur to;
  lxmopen(out.data(), out.size(), &to, set.handle(), set.glo(), 1);
  for (size_t offered = room; !LXMCUR_AT_END(&from);) {
    ub1* const before = from.position;
    const size_t written = operation.to_cursor(&to, offered, &from, LXMCUR_REMAINING(&from),
                                               operation.flags | LX_TEXT_RAW, set.glo());
    require(written <= offered, operation.name, "wrote beyond its room");
    from.position = before + bytes_read(set);  // folding leaves that to the caller
    require(from.position != before || offered < kRoomForAnyCharacter, operation.name,
            "stands still");
    offered = from.position == before ? kRoomForAnyCharacter : room;
  }
  require(Content(set, out.text(LXMCUR_OFFSET(&to))).bytes == expected, operation.name,
          "resuming at the cursors changed the text");
}

// The ways of passing a terminated text of `size` bytes. The first is the plainest.
struct Way {
  size_t length;
  ub4 flags;
};

// The size includes the terminator. For five letters in a single-byte set it is 6, and the lengths
// passed are 6, unbounded and 46. The last reaches past the buffer, so an operation has to stop at
// the NUL to stay within it.
std::vector<Way> ways_to_end(size_t size) {
  return {{size, LX_TEXT_NUL_ENDED},
          {LX_UNBOUNDED, LX_TEXT_NUL_ENDED},
          {LX_UNBOUNDED, 0},
          {LX_UNBOUNDED, LX_TEXT_RAW},
          {size + 40, LX_TEXT_NUL_ENDED},
          {size + 40, LX_TEXT_NUL_ENDED | LX_TEXT_RAW}};
}

// The first run finds the size of the result, the second writes to a buffer of just that size
// without being told its limit. Afterwards bytes_read() is that of the second run, which
// check_bounds() relies on.
std::string written_exactly(const Operation& operation, const Input& in, size_t ample) {
  const ExactBuffer roomy(ample);
  const std::string result = roomy.text(operation.run(roomy.data(), ample, in));
  const ExactBuffer exact(result.size());
  require(exact.text(operation.run(exact.data(), LX_UNBOUNDED, in)) == result, operation.name,
          "wrote something else to an output without a size");
  return result;
}

// The count matters only to the entries that take a limit; the others ignore it.
struct Measure {
  const char* name;
  size_t (*of)(const Input& in, size_t count);
};

template <auto kEntry>
size_t of_buffer(const Input& in, size_t) {
  return kEntry(in.text, in.length, in.flags, in.set.handle(), in.set.glo());
}

template <auto kEntry>
size_t of_cursor(const Input& in, size_t) {
  const lxmcur cursor = in.cursor();
  return kEntry(&cursor, in.length, in.flags, in.set.glo());
}

const Measure kMeasures[] = {
    {"lxsCntChar", of_buffer<lxsCntChar>},
    {"lxsCntDisp", of_buffer<lxsCntDisp>},
    {"lxsVldStr", of_buffer<lxsVldStr>},
    {"lxsVldStr2", of_buffer<lxsVldStr2>},
    {"lxoCntChar", of_cursor<lxoCntChar>},
    {"lxoVldStr", of_cursor<lxoVldStr>},
    {"lxsCntExc",
     [](const Input& in, size_t) {
       // UTF16 knows no NUL within a length.
       const bool blind =
           in.set.handle()->charset_slot == LX_CHARSET_UTF16 && (in.flags & LX_TEXT_NUL_ENDED) != 0;
       // Both bounded and unbounded ways therefore reach this entry as unbounded when UTF16 text
       // is announced as ended by a NUL.
       return of_buffer<lxsCntExc>({in.set, in.text, blind ? LX_UNBOUNDED : in.length, in.flags},
                                   0);
     }},
    {"lxsCntByte",
     [](const Input& in, size_t count) {
       return lxsCntByte(in.text, in.length, count, in.flags, in.set.handle(), in.set.glo());
     }},
    {"lxoCntByte",
     [](const Input& in, size_t count) {
       const lxmcur cursor = in.cursor();
       return lxoCntByte(&cursor, in.length, count, in.flags, in.set.glo());
     }},
    {"lxoSkip",
     [](const Input& in, size_t count) {
       lxmcur cursor = in.cursor();
       return lxoSkip(&cursor, count, in.flags, in.set.glo());
     }},
    {"lxoSchPat",
     [](const Input& in, size_t) {
       const ExactBuffer letters(in.set.encode("b漢"));
       const lxmcur pattern = Input{in.set, letters.data(), letters.size(), 0}.cursor();
       lxmcur cursor = in.cursor();
       return lxoSchPat(&cursor, in.length, &pattern, letters.size(), in.flags, in.set.glo());
     }},
};

// The cursors are copies, so the caller's stay where they are. The probe runs one character ahead
// of the pattern, and its failure to move means that the whole pattern has matched. A text that
// ends first gives false.
bool begins_with(lxmcur text, lxmcur pattern, bool ignore_case, lxglo* glo) {
  for (lxmcur probe = pattern; lxmfwdx(&probe, glo) != 0; pattern = probe) {
    // Without folding, the mode has to agree as well, since the same code may stand for different
    // characters in the two modes.
    const bool equal = ignore_case ? lxmbeqn(&text, &pattern, glo) != 0
                                   : lxmc2wx(&text, glo) == lxmc2wx(&pattern, glo) &&
                                         text.shifted == pattern.shifted;
    if (!equal || lxmfwdx(&text, glo) == 0) return false;
  }
  return true;
}

}  // namespace

void check_pieces(const SetLocale& set, std::string_view text, size_t room) {
  const bool is_switched = has_escapes(lxhcsn(set.handle(), set.glo()));
  for (const Operation& operation : kWriters) {
    if (operation.is(kCannotResume)) continue;
    // These forms stop at a NUL, so a text that holds one would not be converted to its end.
    if (operation.is(kEndsAtNul) && before_nul(set, text) != text) continue;
    // A run that escape sequences switch is cut if it is longer than the output, and the rest of it
    // is then taken for letters.
    if (operation.is(kFindsLetters) && is_switched && room < text.size()) continue;
    // One call with ample room gives the reference that both ways of resuming have to reach.
    const Content whole(set, operation.of_raw(set, text, ample_room(text)));
    require(!operation.is(kCopies) || whole.bytes == Content(set, text).bytes, operation.name,
            "changed the text");
    check_buffer_pieces(operation, set, std::string(text), room, whole.bytes);
    if (operation.to_cursor != nullptr)
      check_cursor_pieces(operation, set, text, room, whole.bytes);
  }
}

// Uses the text twice: whole, with its length, and cut at its first NUL with a new terminator. In
// a single-byte set "ab", NUL, "cd" is passed as five raw bytes and as the three bytes of "ab" and
// NUL. The first way sets both the result and the bytes read that the other ways must give.
void check_bounds(const SetLocale& set, std::string_view text, ub4 other_flags, size_t count) {
  const ExactBuffer raw(text);
  const ExactBuffer ended(std::string(before_nul(set, text)).append(set.nul_width(), '\0'));
  const std::vector<Way> ways = ways_to_end(ended.size());
  const auto input = [&](Way way, ub4 more = 0) {
    return Input{set, ended.data(), way.length, way.flags | more};
  };

  for (const Operation& operation : kWriters) {
    written_exactly(operation, {set, raw.data(), raw.size(), LX_TEXT_RAW}, ample_room(text));
    const std::string expected = written_exactly(operation, input(ways[0]), ample_room(text));
    const size_t read = bytes_read(set);
    for (const Way way : ways) {
      require(written_exactly(operation, input(way), ample_room(text)) == expected &&
                  bytes_read(set) == read,
              operation.name, "depends on how the terminator is announced");
    }
  }

  // Each way sets these two itself. Left in, they would blur the differences between the ways.
  other_flags &= ~(LX_TEXT_RAW | LX_TEXT_NUL_ENDED);
  for (const Measure& measure : kMeasures) {
    measure.of({set, raw.data(), raw.size(), LX_TEXT_RAW | other_flags}, count);
    require(bytes_read(set) <= raw.size(), measure.name, "read beyond the length");
    const size_t expected = measure.of(input(ways[0], other_flags), count);
    const size_t read = bytes_read(set);
    for (const Way way : ways) {
      require(measure.of(input(way, other_flags), count) == expected && bytes_read(set) == read,
              measure.name, "depends on how the terminator is announced");
    }
  }
}

// Counts the characters first, then passes that count as the length of the copy. For "я漢" in UTF-8
// the length is 2, and all five bytes have to come out.
void check_counted_copy(const SetLocale& set, std::string_view text) {
  const ExactBuffer in(before_nul(set, text));
  const Content content(set, in.text());
  const size_t count =
      lxsCntChar(in.data(), in.size(), LX_TEXT_RAW | LX_UNIT_CHARACTER, set.handle(), set.glo());
  if (content.open || bytes_read(set) != in.size()) return;  // a zero byte stood in a character
  const ub4 flags = set.shift_sensitive() ? LX_TEXT_RAW | LX_TEXT_LENGTH_IN_CHARACTERS : 0;
  // As large as the input, although the copy is told no limit: it may not write more bytes than
  // the text had.
  const ExactBuffer out(in.size());
  const size_t written = copy_to_cursor(out.data(), LX_UNBOUNDED, {set, in.data(), count, flags});
  require(Content(set, out.text(written)).bytes == content.bytes, "lxoCpToOp",
          "did not copy the characters counted");
}

void check_search(const SetLocale& set, std::string_view text, std::string_view pattern,
                  bool ignore_case) {
  const ExactBuffer haystack(text);
  const ExactBuffer needle(pattern);
  const lxmcur wanted = Input{set, needle.data(), needle.size(), 0}.cursor();
  // A pattern without any character would match at once wherever it is tried, so there is nothing
  // to compare.
  if (lxmcur first = wanted; lxmfwdx(&first, set.glo()) == 0) return;

  lxmcur stepped = Input{set, haystack.data(), haystack.size(), 0}.cursor();
  lxmcur searched = stepped;
  bool occurs = true;
  // Leaves the cursor at the first match, or clears the flag when no further step is possible. For
  // "ab" in "cab" it stops after one step, and the search has to leave its own cursor at that same
  // position.
  while (occurs && !begins_with(stepped, wanted, ignore_case, set.glo())) {
    occurs = lxmfwdx(&stepped, set.glo()) != 0;
  }
  const ub4 flags = LX_TEXT_RAW | (ignore_case ? LX_MATCH_IGNORE_CASE : 0);
  const size_t found = lxoSchPat(&searched, text.size(), &wanted, pattern.size(), flags, set.glo());
  require(occurs ? found != LX_NOT_FOUND && searched.position == stepped.position
                 : found == LX_NOT_FOUND,
          "lxoSchPat", "disagrees with stepping");
}

}  // namespace tessel::test
