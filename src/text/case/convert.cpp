// Case conversion of whole texts, by the character set's maps and a linguistic sort's special rows.
#include <tesselcore/locale_names.h>
#include <tesselcore/locale_tables.h>
#include <tesselcore/normalization.h>
#include <tesselcore/text_case.h>

#include "locale/collation_id.h"
#include "locale/format/named_object.h"
#include "locale/format/sort.h"
#include "text/case/fold.h"
#include "text/case/letters.h"
#include "text/case/runs.h"
#include "text/case/tally.h"
#include "text/string/copy.h"

using namespace tessel;
using namespace tessel::text;

namespace {

constexpr ub4 kCaseOperations = LX_CASE_LOWER | LX_CASE_UPPER | LX_CASE_INITIAL_CAPITALS;

// Reduces the flags to one operation, in the order of the lists. With LOWER and INITIAL_CAPITALS
// both set, a single-byte set converts to lower case, while other sets, whose list does not name
// LOWER, capitalize.
ub4 operation_of(ub4 flags, const Charset& charset) {
  if ((flags & LX_CASE_BASE_LETTERS) != 0) return LX_CASE_BASE_LETTERS;
  if (charset.is_single_byte()) {
    return first_set(flags, {LX_CASE_UPPER, LX_CASE_LOWER, LX_CASE_INITIAL_CAPITALS});
  }
  return first_set(flags, {LX_CASE_UPPER, LX_CASE_INITIAL_CAPITALS});
}

bool has_special_rows(const lxsortobj* sort, ub4 operation) {
  if (sort == nullptr) return false;
  switch (operation) {
    case LX_CASE_UPPER: return (sort->flags & locale::kSortSpecialUpperCase) != 0;
    case LX_CASE_LOWER: return (sort->flags & locale::kSortSpecialLowerCase) != 0;
    case LX_CASE_BASE_LETTERS: return (sort->flags & locale::kSortSpecialBaseLetters) != 0;
    // Initial capitals switch between both cases within a word, so the rows of either one matter.
    default:
      return (sort->flags & (locale::kSortSpecialUpperCase | locale::kSortSpecialLowerCase)) != 0;
  }
}

// Whether that is all there is to a conversion.
bool is_mapped_by_bytes(const Charset& charset, ub4 operation, const lxsortobj* sort) {
  // Initial capitals are left out because a byte's result depends on its place in the word, and
  // special rows because they may give several letters for one.
  return charset.is_single_byte() && (operation == LX_CASE_UPPER || operation == LX_CASE_LOWER) &&
         !has_special_rows(sort, operation);
}

// `out` must have room for the whole text. It may be the text itself, or begin before it, since
// each byte is read before its place is written.
void map_bytes(const uint8_t* case_table, ByteSpan text, uint8_t* out) {
  for (size_t at = 0; at < text.size(); ++at) out[at] = case_table[text[at]];
}

// Converts with two workers that take turns: CaseRuns does as much as it can at once, and
// convert_one() handles the character at which it stopped. Both move the same reader and writer
// and share one word state, so a word may begin in one and go on in the other. The character
// counts are the sums of both.
class CaseConverter {
 public:
  CaseConverter(const Charset& charset, ub4 operation, const lxsortobj* sort, AnyReader& reader,
                TextWriter& writer)
      : charset_(charset),
        operation_(operation),
        sort_(sort),
        uses_rows_(has_special_rows(sort, operation)),
        reader_(reader),
        writer_(writer),
        runs_(charset, operation, uses_rows_ ? sort : nullptr),
        words_(runs_.words()),
        tally_(charset) {}

  // Returns false when the output was too small.
  bool convert(Ending ending) {
    // Base letters, and sets in which switched runs may occur, go through convert_one() for every
    // character, as CaseRuns handles neither.
    const bool in_runs = operation_ != LX_CASE_BASE_LETTERS && !switched_runs_.occur();
    while (true) {
      if (in_runs) convert_run(ending);
      if (reader_.at_end()) return true;
      const ByteSpan character = peek_mappable(charset_, reader_);
      if (character.empty()) break;
      const Step step = convert_one(character);
      // Running out of room is reported as false, but a character with an empty base letter ends
      // the conversion as a success.
      if (step != Step::kDone) return step == Step::kEndOfText;
    }
    if (reader_.at_terminator()) {
      if (!copy_terminator(reader_, writer_, charset_.nul_width())) return false;
      tally_.copied_nul();
      return true;
    }
    // What is left here is neither a mappable character nor a terminator. That counts as too small
    // an output only if the writer is full.
    return writer_.room() != 0;
  }

  size_t characters_read() const { return runs_.characters_read() + tally_.characters_read(); }
  size_t characters_written() const {
    return runs_.characters_written() + tally_.characters_written();
  }

 private:
  enum class Step { kDone, kNoRoom, kEndOfText };

  void convert_run(Ending ending) {
    // CaseRuns takes one shift state for both sides and stops at shift bytes. Where the two sides
    // differ, the next character has to go through the writer in convert_one() first.
    if (writer_.shifted() != reader_.shifted()) return;
    ByteSpan text = reader_.rest();
    if (ending == Ending::kNul) {
      // Looked for in steps, since the output may take only the beginning of a long text.
      constexpr size_t kStep = 1024;
      // Remembers how far the text was searched. In a text of 3000 bytes without a NUL the first
      // search covers 1024 bytes, and the next waits until the reader gets there. As convert_one()
      // may step past the end found, this compares with >=, which also keeps the subtraction below
      // from wrapping.
      if (reader_.offset() >= end_of_run_) {
        end_of_run_ =
            reader_.offset() + before_nul(prefix(text, kStep), charset_.nul_width()).size();
      }
      text = text.first(end_of_run_ - reader_.offset());
    }
    const CaseProgress done =
        runs_.convert(text, {writer_.position(), writer_.room()}, reader_.shifted());
    // Both amounts may be 0. convert() then still gets on, because convert_one() takes the next
    // character.
    reader_.advance(done.bytes_read);
    writer_.advance(done.bytes_written);
  }

  Step convert_one(ByteSpan character) {
    if (const ByteSpan run = switched_runs_.at(reader_); !run.empty()) {
      // The run is copied unchanged, and the word state hears only of its first character.
      pass_word(character);
      return tally_.copy(run, reader_, writer_) ? Step::kDone : Step::kNoRoom;
    }
    const bool by_words = operation_ == LX_CASE_INITIAL_CAPITALS;
    // Has to be read before pass_word(), which moves the word state on to what the following
    // character will get.
    const LetterCase to = by_words ? words_.current() : letter_case(operation_);
    const bool changes = !by_words || pass_word(character);
    Character result = changes ? mapped(to, character) : Character(character);
    if (by_words && changes && to == LetterCase::kUpper) {
      // Some letters have a title form apart from their capital, as the digraph U+01C6 has U+01C5
      // beside U+01C4. At the start of a word that form wins over the mapped capital.
      const Character initial = title_case_unless_upper(charset_, character);
      if (!initial.empty()) result = initial;
    }

    // A special row goes before both the plain mapping and the sort's table of base letters.
    if (const lxspecial* row = uses_rows_ ? find_row(to, result, character) : nullptr) {
      return apply(*row, character);
    }
    // The sort is not null here: base letters arrive only from lxpoCnvCase(), after
    // has_base_letters() has accepted it.
    if (operation_ == LX_CASE_BASE_LETTERS) result = base_letter(*sort_, charset_, character);
    if (result.empty()) return Step::kEndOfText;
    // The character is taken only once its result is written, so one that does not fit remains
    // unread for the caller's next call.
    if (!tally_.put(writer_, result)) return Step::kNoRoom;
    take(character);
    return Step::kDone;
  }

  bool pass_word(ByteSpan character) {
    return words_.pass(charset_.class_of(character),
                       [&] { return charset_.to_unicode(character); });
  }

  Character mapped(LetterCase to, ByteSpan character) const {
    // Base letter rows are keyed by the characters as they stand, so nothing is mapped for them.
    if (operation_ == LX_CASE_BASE_LETTERS) return Character(character);
    return charset_.change_case(to, character);
  }

  // Rows are keyed by a character and the next, both as the set's own maps leave them. But once it
  // is mapped a Turkish "i" cannot be told from an "I", so a row for the character itself comes
  // first.
  const lxspecial* find_row(LetterCase to, ByteSpan plain, ByteSpan character) const {
    // The following character is decoded and mapped only if some row may depend on it; otherwise
    // the context is 0.
    const bool by_context = operation_ == LX_CASE_BASE_LETTERS || runs_.rows(to).need_context();
    const uint32_t context = by_context ? context_after(to, character) : 0;
    auto* find = to == LetterCase::kUpper ? lxligsu : lxligsl;
    if (operation_ == LX_CASE_BASE_LETTERS) find = lxligsbl;
    for (const ByteSpan form : {character, plain}) {
      const uint32_t value = charset_.to_unicode(form);
      const lxspecial* row = is_packed_pair(value) ? nullptr : find(sort_, value, context);
      // In a set without the Turkish dotted capital, "i" becomes a plain "I".
      if (row != nullptr && has_letters(charset_, locale::result_of(*row))) return row;
    }
    return nullptr;
  }

  uint32_t context_after(LetterCase to, ByteSpan character) const {
    // Looks ahead with a copy, so that the real reader stays at the character being converted.
    AnyReader ahead = reader_;
    ahead.advance(character);
    const ByteSpan next = ahead.peek();
    const uint32_t context = next.empty() ? 0 : charset_.to_unicode(mapped(to, next));
    // Context 0 stands for the end of the text as well as for a following surrogate pair.
    return is_packed_pair(context) ? 0 : context;
  }

  Step apply(const lxspecial& row, ByteSpan character) {
    if (!tally_.put_letters(charset_, writer_, locale::result_of(row))) return Step::kNoRoom;
    take(character);
    // Such a row stands for two characters, so the one after it is consumed too and counted as
    // read, without being converted itself.
    if (row.kind == LX_SPECIAL_TAKES_CONTEXT && !reader_.peek().empty()) take(reader_.peek());
    return Step::kDone;
  }

  void take(ByteSpan character) {
    tally_.read(character);
    reader_.advance(character);
  }

  const Charset& charset_;
  ub4 operation_;
  const lxsortobj* sort_;
  bool uses_rows_;
  AnyReader& reader_;
  TextWriter& writer_;
  // Members are initialized in the order of declaration: `runs_` needs `uses_rows_` from above,
  // and `words_` refers into `runs_`, so neither may be moved past the other.
  CaseRuns runs_;
  WordCase& words_;
  Tally tally_;
  size_t end_of_run_ = 0;  // of a text that may end at its NUL: so far there is none
  SwitchedRuns switched_runs_ = runs_without_case(charset_);
};

const lxsortobj* sort_for(ub4 flags, ub4 collation, lxglo& glo) {
  return locale::sort_in_slot((flags & LX_CASE_PLAIN) != 0 ? 0 : collation & LX_COLL_SORT_MASK,
                              glo);
}

// Converts by the maps of the set and the special rows of a sort.
void convert_letters(const Charset& charset, ub4 flags, const lxsortobj* sort, Ending ending,
                     AnyReader& reader, TextWriter& writer, lxglo& glo) {
  const ub4 operation = operation_of(flags, charset);
  const size_t size = reader.rest().size();
  // The shortcut has no way to stop midway, so it needs a text that ends by its length and an
  // output that takes all of it.
  if (is_mapped_by_bytes(charset, operation, sort) && ending == Ending::kLength &&
      size <= writer.room()) {
    map_bytes(charset.tables().case_table(letter_case(operation)), reader.rest(),
              writer.position());
    reader.advance(size);
    writer.advance(size);
    // In a single-byte set the bytes are also the count of characters, on both sides.
    note_characters(glo, size, size);
    return;
  }
  CaseConverter converter(charset, operation, sort, reader, writer);
  if (!converter.convert(ending)) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  note_characters(glo, converter.characters_read(), converter.characters_written());
}

// Without shift bytes and terminators there is nothing that a buffer needs cursors for.
bool needs_no_cursors(ByteSpan text, MutableByteSpan out, ub4 flags, const lxhnd& handle) {
  constexpr ub4 kOtherOperations = LX_CASE_BASE_LETTERS | LX_CASE_FOLD;
  return (flags & kOtherOperations) == 0 && nul_unless_raw(flags, text) == Ending::kLength &&
         encoding_kind(handle) != EncodingKind::kShift && !text.empty() && !out.empty();
}

// For buffers that needs_no_cursors() has accepted: the reader and writer work on them directly,
// and the text ends by its length.
size_t convert_raw(MutableByteSpan out, ByteSpan text, ub4 flags, const lxhnd& handle,
                   ub4 collation, lxglo& glo) {
  give_up(glo, LX_STATUS_OK);
  const Charset charset(handle, glo);
  AnyReader reader(charset.encoding(), text);
  TextWriter writer(out.data(), out.size());
  convert_letters(charset, flags, sort_for(flags, collation, glo), Ending::kLength, reader, writer,
                  glo);
  note_bytes_read(glo, reader.offset());
  return note_bytes_written(glo, writer.size());
}

// Returns the bytes converted.
size_t convert_bytes(void* out, size_t size, ByteSpan text, ub4 flags, const lxhnd& handle,
                     lxglo& glo) {
  const Ending ending = nul_unless_raw(flags, text);
  // Cut to the output's size before the NUL is sought, so no byte that could not be written is
  // looked at. The NUL itself stays in the text and is converted with it.
  text = prefix(text, size);
  if (ending == Ending::kNul) text = through_nul(text, 1);
  auto* target = static_cast<uint8_t*>(out);
  // An output that begins inside the text would overwrite bytes not yet read. With ten bytes of
  // text at 1000 and the output at 1004 the distance is 4, so the text is first moved to 1004 and
  // converted in place. An output before the text makes the unsigned distance wrap to a huge
  // value, and the forward pass needs no copy.
  const uintptr_t distance =
      reinterpret_cast<uintptr_t>(out) - reinterpret_cast<uintptr_t>(text.data());
  if (distance != 0 && distance < text.size()) {
    copy_bytes(target, text);
    text = {target, text.size()};
  }
  const locale::CharsetView set = Charset(handle, glo).tables();
  // INITIAL_CAPITALS goes before UPPER here, the reverse of operation_of() for single-byte sets.
  const ub4 operation = first_set(flags, {LX_CASE_INITIAL_CAPITALS, LX_CASE_UPPER});
  if (operation != LX_CASE_INITIAL_CAPITALS) {
    map_bytes(set.case_table(letter_case(operation)), text, target);
    return text.size();
  }
  WordCase words(kCasedClasses);
  for (const uint8_t byte : text) {
    // The table is chosen before pass() moves the word state on; a byte for which pass() returns
    // false is kept.
    const uint8_t* table = set.case_table(words.current());
    const auto unicode = [&] { return set.unicode_of_byte(byte); };
    *target++ = words.pass(set.class_of_byte(byte), unicode) ? table[byte] : byte;
  }
  return text.size();
}

}  // namespace

size_t lxpoCnvCase(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, ub4 collation,
                   lxglo* glo) {
  // Zeroed ahead of every early return, so that no counts of an earlier call remain in glo.
  note_characters(*glo, 0, 0);
  note_bytes_written(*glo, 0);
  give_up(*glo, length != 0 && room == 0 ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  if (length == 0 || room == 0) return 0;

  const lxsortobj* const sort = sort_for(flags, collation, *glo);
  if ((flags & LX_CASE_BASE_LETTERS) != 0) {
    // A sort with base letters of its own goes on to convert_letters(). Otherwise the general
    // folding object does the work, and if that is missing the result is 0 with the status that
    // folding_object() set.
    if (!locale::has_base_letters(sort)) {
      const void* letters = folding_object(locale::kBaseLettersId, *glo);
      return letters == nullptr ? 0 : lxlibbletter(letters, out, room, in, length, flags, glo);
    }
  } else if ((flags & LX_CASE_FOLD) != 0) {
    const void* folding = folding_object(locale::kCaseFoldingId, *glo);
    return folding == nullptr ? 0 : lxpCaseFold(folding, out, room, in, length, flags, glo);
  }

  const Charset charset(*in->handle, *glo);
  const Ending ending = nul_unless_raw(flags, rest_of(*in, length));
  AnyReader reader = reader_at(*in, charset, length, ending);
  TextWriter writer = writer_at(*out, room);
  convert_letters(charset, flags, sort, ending, reader, writer, *glo);
  // The readers and writers worked on their own positions; catch_up() carries these back to the
  // caller's cursors.
  note_bytes_read(*glo, catch_up(*in, reader));
  return note_bytes_written(*glo, catch_up(*out, writer));
}

size_t lxoCnvCase(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, lxglo* glo) {
  return lxpoCnvCase(out, room, in, length, flags, locale::own_collation(*in->handle), glo);
}

size_t lxoCnvCase2(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, ub4 collation_id,
                   lxglo* glo) {
  const lxcollid collation = locale::resolve_collation(*in->handle, collation_id, *glo);
  // Nothing is converted or written under a collation that cannot be used.
  if (collation == LX_COLL_UNUSABLE) return 0;
  return lxpoCnvCase(out, room, in, length, flags, collation, glo);
}

size_t lxpsCnvCase0(void* out, size_t size, const void* text, size_t length, ub4 flags,
                    const lxhnd* handle, ub4 collation, lxglo* glo) {
  const ByteSpan whole = input_span(text, length);
  const MutableByteSpan target = output_span(out, size);
  if (needs_no_cursors(whole, target, flags, *handle)) {
    return convert_raw(target, whole, flags, *handle, collation, *glo);
  }
  lxmcur output;
  // Opens both cursors anew, so that it can run a second time from the start. Bytes that lxmcpen()
  // skips are taken off the length but still reported as read.
  const auto convert = [&](size_t room) {
    lxmcur input;
    const size_t skipped = lxmcpen(text, length, &input, handle, glo);
    lxmopen(out, size, &output, handle, glo, 1);
    lxpoCnvCase(&output, room, &input, length - skipped, flags, collation, glo);
    results(*glo).lxlocbrd += skipped;
  };
  convert(size);
  // The shift-in byte must fit too. Converting again is the one way that suits every worker.
  if (output.shifted != 0 && LXMCUR_AT_END(&output)) convert(size - 1);
  // Without a terminator to add or a shift state to close, the converted bytes are the whole
  // result.
  const Ending ending = nul_if_flagged(flags, input_span(text, length));
  if (ending == Ending::kLength && output.shifted == 0) return LXMCUR_OFFSET(&output);

  const AnyEncoding encoding = encoding_at(output, nullptr);
  const size_t nul_width = encoding.nul_width();
  const ByteSpan converted = byte_span(out, LXMCUR_OFFSET(&output));
  // The converter may have copied the text's own NUL already. In a set with NULs of two bytes, the
  // last two bytes are compared.
  const bool terminated =
      converted.size() >= nul_width && encoding.at_nul(converted.last(nul_width));
  TextWriter writer = writer_at(output);
  // Closed before terminate(), so that the return to the unshifted state precedes an added NUL.
  writer.close();
  const bool failed = locale::status(*glo) == LX_STATUS_NOT_FOUND;
  // No NUL is added after a failed lookup. One that is added counts as a character written.
  if (ending == Ending::kNul && !terminated && !failed && writer.terminate(nul_width)) {
    ++results(*glo).lxloccwr;
  }
  return converted.size() + writer.size();
}

// Takes shortcuts only for plain conversions, where no linguistic sort has a say: tables for
// single bytes, and a worker of its own for UTF-8 that ends by its length. The rest goes to
// lxpsCnvCase0().
size_t lxpsCnvCase(void* out, size_t size, const void* text, size_t length, ub4 flags,
                   const lxhnd* handle, ub4 collation, lxglo* glo) {
  if ((flags & kCaseOperations) != 0 && (flags & LX_CASE_PLAIN) != 0) {
    const EncodingKind kind = encoding_kind(*handle);
    const ByteSpan input = input_span(text, length);
    if (kind == EncodingKind::kSingleByte) {
      return convert_bytes(out, size, input, flags, *handle, *glo);
    }
    if (kind == EncodingKind::kUtf8 && nul_unless_raw(flags, input) == Ending::kLength) {
      return lxsCnvCaseUTF8(out, size, text, length, flags & kCaseOperations, handle, glo);
    }
  }
  return lxpsCnvCase0(out, size, text, length, flags, handle, collation, glo);
}

size_t lxsCnvCase(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const lxhnd* handle, lxglo* glo) {
  return lxpsCnvCase(out, size, text, length, flags, handle, locale::own_collation(*handle), glo);
}

size_t lxsCnvCase2(void* out, size_t size, const void* text, size_t length, ub4 flags,
                   const lxhnd* handle, ub4 collation_id, lxglo* glo) {
  const lxcollid collation = locale::resolve_collation(*handle, collation_id, *glo);
  if (collation == LX_COLL_UNUSABLE) return 0;
  return lxpsCnvCase(out, size, text, length, flags, handle, collation, glo);
}

// No output size is passed or checked, so `out` must hold `length` bytes. Returns `out` rather
// than a count.
ub1* lxsCnvSimple(void* out, const void* text, size_t length, ub4 flags, const lxhnd* handle,
                  lxglo* glo) {
  convert_bytes(out, kUnbounded, input_span(text, length), flags, *handle, *glo);
  return static_cast<ub1*>(out);
}
