// The cursor and the string operations. The first bytes pick the family, the set, the flags and the
// output's size; the rest is the text. Buffers are exact, so the sanitizers judge the bounds.
#include <tesselcore/text.h>

#include <memory>
#include <vector>

#include "support/fuzz_input.h"
#include "support/text_laws.h"

namespace tessel::test {
namespace {

// Runs one family of text operations on a Call, which holds the arguments cut from the input, a
// reading cursor over the text and a writing cursor over the output. A family may make several
// calls on the same cursors, so a later one can start where an earlier one stopped. Its checks
// hold lengths and offsets against the buffers, compare whole-text operations with steps of one
// character, or hand the text to shared laws. The count of bytes read lies in the set's glo, so it
// has to be checked before another call replaces it.
constexpr size_t kLongestTextForLaws = 100;  // each piece of which is converted several times

// The vector is not deleted, and each SetLocale has its own allocation, so the reference in a Call
// and the charset pointer in validate() stay good.
const std::vector<std::unique_ptr<SetLocale>>& all_sets() {
  static const auto& sets = *[] {
    auto* made = new std::vector<std::unique_ptr<SetLocale>>;
    for (const SetKind& kind : kSetKinds) made->push_back(std::make_unique<SetLocale>(kind.name));
    for (const char* name : {"UTF16", "EUC-TW", "WINDOWS-1252", "ISO-2022-JP"}) {
      made->push_back(std::make_unique<SetLocale>(name));
    }
    return made;
  }();
  return sets;
}

// One call's arguments. An unbounded text is given a terminator.
struct Call {
  // One byte value in four makes the text unbounded. number and the output's size run from 0 to
  // 255, and other has at most 11 bytes. The cursors are opened in the body, once the buffers they
  // point into exist.
  explicit Call(FuzzInput& input)
      : set(*input.pick(all_sets())),
        flags(input.value<ub4>()),
        unbounded(input.byte() % 4 == 0),
        number(input.byte()),
        out(input.byte()),
        other(input.bytes(input.byte() % 12)),
        text(terminated(input.rest())),
        length(unbounded ? LX_UNBOUNDED : text.size()) {
    lxmcpen(text.data(), length, &reading, handle, glo);
    lxmopen(out.data(), out.size(), &writing, handle, glo, 1);
  }

  std::string terminated(std::string_view bytes) const {
    if (!unbounded) return std::string(bytes);
    // With a terminator of two bytes, a text of 5 bytes gets 2 + 1 zeros, 8 bytes in all. Even
    // after half a unit, a whole terminator then starts at an even offset.
    return std::string(bytes).append(set.nul_width() + bytes.size() % set.nul_width(), '\0');
  }

  // The size includes the terminator of an unbounded text, so reading that is allowed.
  void check_read() const { FUZZ_CHECK(set.results().lxlocbrd <= text.size()); }
  void check(size_t written) const {
    FUZZ_CHECK(written <= out.size());
    // Holds for operations on the cursor, whose own position could pass the end even if the
    // returned length does not.
    FUZZ_CHECK(LXMCUR_OFFSET(&writing) <= out.size());
    check_read();
  }

  // The order of the members matters: they take their bytes from the input in turn, terminated()
  // needs set and unbounded before text is made, and length needs text.
  const SetLocale& set;
  const lxhnd* handle = set.handle();
  lxglo* glo = set.glo();
  ub4 flags;
  bool unbounded;
  size_t number;
  ExactBuffer out;
  ExactBuffer other;
  ExactBuffer text;
  size_t length;
  lxmcur reading;
  lxmcur writing;
};

void walk(Call& call) {
  lxmcur& cursor = call.reading;
  // A copy of the starting position, against which lxmbeqn compares each later one.
  const lxmcur first = cursor;
  // A step over a character takes at least one byte, so the two extra rounds also try each
  // operation at the end of a bounded text.
  for (size_t steps = 0; steps < call.text.size() + 2; ++steps) {
    lxmalpx(&cursor, call.glo);
    lxmdssln(&cursor, call.glo);
    lxm2wux(&cursor, call.glo);
    lxmtos(&cursor, call.glo);
    lxmctex(&cursor, call.number, call.glo);
    lxmbeqn(&cursor, &first, call.glo);
    lxmnceq(&cursor, 2, 'a', call.glo);
    // The copy is read from in place of the cursor, so that only the step at the end of the round
    // moves the walk on.
    lxmcur copied = cursor;
    // The output may be smaller than a character or already full, so the flag that drops the check
    // for room is masked out.
    lxoCpChar(&call.writing, call.number, &copied, call.number, call.flags & ~LX_TEXT_NO_ROOM_CHECK,
              call.glo);
    // Stops at the terminator, as an unbounded cursor has no other end. The first and last byte of
    // its width are tested, which for a width of 1 are the same byte. A bounded cursor may be at
    // its end, where there is no byte to look at, so unbounded is tested first.
    if (call.unbounded && cursor.position[0] == 0 && cursor.position[call.set.nul_width() - 1] == 0)
      break;
    (call.flags & 1 ? lxmvfwdx : lxmfwdx)(&cursor, call.glo);
  }
}

void count(Call& call) {
  const void* text = call.text.data();
  lxsCntChar(text, call.length, call.flags, call.handle, call.glo);
  // Checked here because the next call through the same glo can replace the count.
  call.check_read();
  // A limit that passes the terminator is a length like any other, and needs the flag.
  const ub4 ended = call.unbounded ? LX_TEXT_NUL_ENDED : 0;
  lxoCntChar(&call.reading, call.number, call.flags | ended, call.glo);
  lxsCntDisp(text, call.length, call.flags, call.handle, call.glo);
  call.check_read();
  FUZZ_CHECK(lxsCntByte(text, call.length, call.number, call.flags, call.handle, call.glo) <=
             call.text.size());
  FUZZ_CHECK(lxoCntByte(&call.reading, call.length, call.number, call.flags, call.glo) <=
             call.text.size());
  FUZZ_CHECK(lxsCntExc(text, call.length, call.flags, call.handle, call.glo) <= call.text.size());
  FUZZ_CHECK(lxoSkip(&call.reading, call.number, call.flags, call.glo) <= call.text.size());
}

// The block loops against plain steps.
void count_by_steps(Call& call) {
  lxmcur cursor;
  // Uses the text's real size even for an unbounded Call, so the zeros of the terminator are
  // counted as characters by both sides.
  lxmcpen(call.text.data(), call.text.size(), &cursor, call.handle, call.glo);
  size_t characters = 0;
  while (lxmfwdx(&cursor, call.glo) != 0) ++characters;
  FUZZ_CHECK(lxsCntChar(call.text.data(), call.text.size(), LX_TEXT_RAW, call.handle, call.glo) ==
             characters);
  // The second comparison needs lxcsVldAL32UTF8, which judges characters of this one set.
  if (lxhcsn(call.handle, call.glo) != LX_CHARSET_AL32UTF8) return;
  size_t valid = 0;
  // The loop above has used the cursor up, so it is opened again.
  lxmcpen(call.text.data(), call.text.size(), &cursor, call.handle, call.glo);
  // The cursor is already past the character, while valid is still the offset where it starts.
  // Sound characters of 1 and 3 bytes before a bad one leave valid at 4, which lxsVldStr must
  // return too.
  for (size_t width; (width = lxmfwdx(&cursor, call.glo)) != 0; valid += width) {
    if (!lxcsVldAL32UTF8(call.text.data() + valid, width)) break;
  }
  FUZZ_CHECK(lxsVldStr(call.text.data(), call.text.size(), LX_TEXT_RAW, call.handle, call.glo) ==
             valid);
}

void case_by_steps(Call& call) {
  const size_t length = call.text.size();
  // Twice the text and two bytes more, 12 for a text of 5, so that a result which grows is not cut
  // in one buffer and whole in the other.
  const ExactBuffer whole(2 * length + 2);
  const ExactBuffer stepped(whole.size());
  if (call.set.nul_width() == 2 || call.set.shift_sensitive()) return;
  const size_t written = lxsCnvCase(whole.data(), whole.size(), call.text.data(), length,
                                    LX_CASE_UPPER | LX_TEXT_RAW, call.handle, call.glo);
  // Taken now, since the steps below use the same glo.
  const size_t counted = call.set.results().lxloccrd;
  // Both cursors are reopened: reading over the real size rather than an unbounded length, and
  // writing over stepped instead of the Call's own output.
  lxmcpen(call.text.data(), length, &call.reading, call.handle, call.glo);
  lxmopen(stepped.data(), stepped.size(), &call.writing, call.handle, call.glo, 1);
  size_t characters = 0;
  while (lxoCvChar(&call.writing, 8, &call.reading, 8, LX_CASE_UPPER, call.glo) != 0) ++characters;
  // Both ways must write the same bytes and count the same number of characters.
  FUZZ_CHECK(whole.text(written) == stepped.text(LXMCUR_OFFSET(&call.writing)));
  FUZZ_CHECK(counted == characters);
}

// Fits any function with this list of parameters, so such an operation needs only an entry in
// kFamilies.
template <auto kOperation>
void to_buffer(Call& call) {
  call.check(kOperation(call.out.data(), call.out.size(), call.text.data(), call.length, call.flags,
                        call.handle, call.glo));
}

// The same for functions that work on two cursors. number limits the output, and may be more than
// it has room for.
template <auto kOperation>
void between_cursors(Call& call) {
  call.check(
      kOperation(&call.writing, call.number, &call.reading, call.length, call.flags, call.glo));
}

void copy_to_cursor(Call& call) {
  // A count of characters has to be true of the text, which is for laws() to see to.
  const ub4 in_bytes = (call.flags & ~LX_TEXT_LENGTH_IN_CHARACTERS) | LX_TEXT_RAW;
  const ub4 flags = call.unbounded ? call.flags : in_bytes;
  call.check(lxoCpToOp(&call.writing, call.number, call.text.data(), call.length, flags, call.glo));
  // Writes on from where the first copy left the cursor, so the offset that check() looks at
  // covers both.
  call.check(lxoCpDisp(&call.writing, LX_UNBOUNDED, &call.reading, call.length, call.number,
                       call.flags, call.glo));
}

void append(Call& call) {
  // Puts a string in the output for lxsCatStr to append to. The copy is capped by the output: of
  // 11 bytes, 4 go into an output of 4, which then holds no terminator of its own.
  call.other.text().copy(call.out.chars(), call.out.size());
  call.check(lxsCatStr(call.out.data(), call.out.size(), call.text.data(), call.length, 0,
                       call.handle, call.glo));
}

void truncate(Call& call) {
  FUZZ_CHECK(lxsTrnStr(call.text.data(), call.length, call.flags, call.handle, call.glo) <=
             call.text.size());
}

void pad(Call& call) {
  call.other.text().copy(call.out.chars(), call.out.size());
  call.check(lxoPadStr(&call.writing, &call.reading, call.length, ' ', call.number / 2, call.flags,
                       call.glo));
  // Pads with no source at all, under a length of 0 or 1, from where the first call stopped.
  lxoPadStr(&call.writing, nullptr, call.flags & 1, ' ', call.number, call.flags, call.glo);
  // Back to the start of the output, which the next call both reads and writes.
  lxmopen(call.out.data(), call.out.size(), &call.writing, call.handle, call.glo, 1);
  // The source is the writing cursor itself, so the padding is done in place. The length comes
  // from other and can exceed the output.
  lxoPadStr(&call.writing, &call.writing, call.other.size(), ' ', call.number, call.flags,
            call.glo);
  FUZZ_CHECK(LXMCUR_OFFSET(&call.writing) <= call.out.size());
}

void widen(Call& call) {
  const size_t size = lxsCpToWide(call.out.as<lxwchar>(), call.out.size(), call.text.data(),
                                  call.length, 0, call.handle, call.glo);
  // With no output the call is still made, but its result is not judged.
  if (call.out.size() == 0) return;
  call.check(size);
  // The other way round, the text's raw bytes are taken as lxwchar values, so many of them need
  // not be characters.
  call.check(lxsCpFrWide(call.out.data(), call.out.size(), call.text.as<lxwchar>(),
                         call.text.size(), 0, call.handle, call.glo));
}

void search(Call& call) {
  // Up to 6 bytes from the start of the text. One number serves twice: 9 gives 9 % 7 = 2 bytes
  // here and 9 % 4 = 1, the second collation, below.
  const ExactBuffer replacement(call.text.text(call.number % 7));
  // A monolingual, a multilingual and a UCA sort, for LX_MATCH_LINGUISTIC.
  constexpr ub4 kCollations[] = {LX_COLL_BINARY, 2 | LX_COLL_CASE_INSENSITIVE,
                                 70 | LX_COLL_ACCENT_INSENSITIVE, 100};
  call.check(lxsRepStr2(call.out.data(), call.out.size(), call.text.data(), call.length,
                        call.other.data(), call.other.size(), replacement.data(),
                        replacement.size(), call.flags, call.handle,
                        kCollations[call.number % std::size(kCollations)], call.glo));
  lxmcur pattern;
  lxmcpen(call.other.data(), call.other.size(), &pattern, call.handle, call.glo);
  const size_t offset =
      lxoSchPat(&call.reading, call.length, &pattern, call.other.size(), call.flags, call.glo);
  // A match has to start before the end of the text, so an offset equal to its size is refused.
  FUZZ_CHECK(offset == LX_NOT_FOUND || offset < call.text.size());
  call.check_read();
}

void numerals(Call& call) {
  // Whatever number is read from the text, or is left after a failure, becomes the value that the
  // calls below write out.
  const sb8 value =
      lxsCnvNumStrToLong(call.text.data(), call.length, call.flags, call.handle, call.glo);
  call.check(lxsCnvLongToNumStr(call.out.data(), call.out.size(), value, call.number, call.flags,
                                call.handle, call.glo));
  lxoCnvNumStrToInt(&call.reading, call.length, call.flags, call.glo);
  // In a shift-sensitive set the numeral is written from the shifted state, not just from the
  // state of a newly opened cursor.
  call.writing.shifted = call.writing.shift_sensitive;
  call.check(
      lxoCnvLongToNumStr(&call.writing, LX_UNBOUNDED, value, call.number, call.flags, call.glo));
  lxspln(call.handle, value, call.out.data(), call.out.size(), call.flags, call.glo);
  lxsply(call.handle, value, call.out.data(), call.out.size(), call.glo);
}

void validate(Call& call) {
  const ub1* text = call.text.data();
  FUZZ_CHECK(lxsVldStr(text, call.length, call.flags, call.handle, call.glo) <= call.text.size());
  FUZZ_CHECK(lxsVldStr2(text, call.length, call.flags, call.handle, call.glo) <= call.text.size());
  FUZZ_CHECK(lxoVldStr(&call.reading, call.length, call.flags, call.glo) <= call.text.size());
  lxsBytePos(text, call.text.size(), call.number, call.handle, call.glo);
  lxptmult(text, call.length, call.handle, call.glo);
  // lxovid is given no length, so it may only see a text that has a terminator.
  if (call.unbounded) lxovid(text, call.handle, call.glo);

  lxsfinding findings[3];
  // Starts out zeroed and is handed to both scans. They also get the addresses of text and length,
  // so the second goes on from whatever the first left there.
  lxsscan scan = {};
  ub4 length = call.text.size();
  lxsUnclassifiedChar(findings, 3, &text, &length, 0, call.handle, &scan);
  // The target is picked by number, apart from the text's own set, and may turn out to be the same
  // one.
  const lxdcs* target = all_sets()[call.number % all_sets().size()]->charset();
  lxsUnconvertibleChar(findings, 3, target, &text, call.set.charset(), &length, 0, &scan);
}

void prepare(Call& call) {
  const size_t written = lxsStrPrep(call.out.data(), call.out.size(), call.text.data(),
                                    call.text.size(), 0, call.number % 4, call.glo);
  FUZZ_CHECK(written <= call.out.size());
}

void laws(Call& call) {
  const std::string text = call.text.text(kLongestTextForLaws);
  check_bounds(call.set, text, call.flags, call.number);
  check_search(call.set, text, call.other.text(), (call.flags & LX_MATCH_IGNORE_CASE) != 0);
  // The laws on pieces and counted copies get only the valid start of the text: if the first bad
  // character is at offset 6, they see 6 bytes. The two checks above take the bytes as they are.
  const std::string sound =
      text.substr(0, lxsVldStr(text.data(), text.size(), LX_TEXT_RAW, call.handle, call.glo));
  // The last argument runs from 0 to 15.
  check_pieces(call.set, sound, call.out.size() % 16);
  check_counted_copy(call.set, sound);
}

// A byte modulo the 19 entries picks one, so 20 reaches count. A new entry changes the family that
// stored inputs reach, wherever it is put.
constexpr void (*kFamilies[])(Call&) = {walk,
                                        count,
                                        count_by_steps,
                                        to_buffer<lxsCpStr>,
                                        to_buffer<lxsCnvEqui>,
                                        to_buffer<lxsCnvCase>,
                                        between_cursors<lxoCpStr>,
                                        between_cursors<lxoCnvCase>,
                                        copy_to_cursor,
                                        append,
                                        truncate,
                                        pad,
                                        widen,
                                        search,
                                        numerals,
                                        validate,
                                        prepare,
                                        case_by_steps,
                                        laws};

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::FuzzInput input(data, size);
  const auto family = input.pick(tessel::test::kFamilies);
  tessel::test::Call call(input);
  // The glo outlives the input, as the sets are shared by all runs. Without this, an operation
  // that leaves the count alone would be judged by the count of an earlier, perhaps longer text.
  call.glo->lxgloloc.lxlocbrd = 0;
  family(call);
  return 0;
}
