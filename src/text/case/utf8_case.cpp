// Case of UTF-8 text that must not get longer.
#include <tesselcore/text_case.h>

#include "text/case/runs.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "text/unicode_codecs.h"
#include "text/writer.h"

namespace tessel::text {
namespace {

// The rules of lxsCnvCaseUTF8: the tables are those of AL32UTF8, also for the pairs of UTF8, and
// no character grows.
class NonGrowingCase {
 public:
  NonGrowingCase(const Charset& charset, lxglo& glo)
      : charset_(charset), tables_(tables_for(charset, glo)) {}

  const Charset& tables() const { return tables_; }

  // Empty at the end and for a cut character.
  ByteSpan next_character(ByteSpan text) const {
    // UTF8 writes a character beyond U+FFFF as two surrogates of three bytes each. The six are
    // taken together, since neither half has a case of its own.
    const ByteSpan pair =
        charset_.id() == LX_CHARSET_UTF8 ? Cesu8Codec::leading_pair(text) : ByteSpan();
    return pair.empty() ? text.first(charset_.encoding().width(text)) : pair;
  }

  uint16_t class_of(ByteSpan character) const { return tables_.class_of(standard(character)); }
  uint32_t unicode_of(ByteSpan character) const { return tables_.to_unicode(standard(character)); }

  Character change(LetterCase to, ByteSpan character) const {
    Character changed = tables_.change_case(to, standard(character));
    // Back to six bytes before the lengths are compared: the tables give a changed pair as four,
    // which would pass the test below and put the wrong encoding into the output.
    if (character.size() == 6) changed = charset_.from_unicode(tables_.to_unicode(changed));
    // Where the tables pair U+023A, of 2 bytes, with U+2C65, of 3, the character stays as it is.
    const bool usable = !changed.empty() && changed.size() <= character.size();
    return usable ? changed : Character(character);
  }

 private:
  static Charset tables_for(const Charset& charset, lxglo& glo) {
    if (charset.id() != LX_CHARSET_UTF8) return charset;
    const lxdcs* standard = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
    return standard != nullptr ? Charset(standard) : charset;
  }

  // Six bytes are a surrogate pair from next_character(). U+10400 comes in as ED A0 81 ED B0 80
  // and goes to the tables as F0 90 90 80.
  Character standard(ByteSpan character) const {
    if (character.size() != 6) return Character(character);
    return Character::written_by(
        [&](uint8_t* out) { return Utf8Codec::encode(Cesu8Codec::decode(character), out); });
  }

  const Charset& charset_;
  Charset tables_;
};

// Alternates between `runs`, which converts as far as it can, and one character by `rules`. Both
// take from the front of `text` and add at the end of `writer`, so each step must move both on by
// what it used.
size_t convert_without_growing(const Charset& charset, ub4 operation, ByteSpan text,
                               MutableByteSpan out, lxglo& glo) {
  text = before_end(text, 1, ending_of(text));
  const NonGrowingCase rules(charset, glo);
  const bool by_words = operation == LX_CASE_INITIAL_CAPITALS;
  CaseRuns runs(charset, operation, rules.tables().tables(), CaseRuns::Growth::kAvoided);
  WordCase& words = runs.words();
  TextWriter writer(out.data(), out.size());
  while (true) {
    const CaseProgress run = runs.convert(text, out.subspan(writer.size()), /*shifted=*/false);
    text = text.subspan(run.bytes_read);
    writer.advance(run.bytes_written);
    const ByteSpan character = rules.next_character(text);
    if (character.empty()) {
      // A cut character ends the conversion and is left out; the status tells of it only when the
      // output is full as well.
      if (!text.empty() && writer.room() == 0) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
      return writer.size();
    }
    // Must be read before pass(), which takes in this character: in "ab" the "a" gets upper case,
    // and only then does the state turn to lower.
    const LetterCase to = by_words ? words.current() : letter_case(operation);
    const auto unicode = [&] { return rules.unicode_of(character); };
    const bool changes = !by_words || words.pass(rules.class_of(character), unicode);
    if (!writer.put(changes ? rules.change(to, character) : Character(character))) {
      set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
      return writer.size();
    }
    text = text.subspan(character.size());
  }
}

}  // namespace
}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

size_t lxsCnvCaseUTF8(void* out, size_t size, const void* text, size_t length, ub4 operation,
                      const lxhnd* handle, lxglo* glo) {
  note_bytes_written(*glo, 0);
  // Tested before `size`, so an empty text succeeds even without room for output.
  if (length == 0) return locale::fail(*glo, LX_STATUS_OK);
  if (size == 0) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (operation != LX_CASE_LOWER && operation != LX_CASE_UPPER &&
      operation != LX_CASE_INITIAL_CAPITALS) {
    return locale::fail(*glo, LX_STATUS_NOT_FOUND);
  }
  const Charset charset(*handle, *glo);
  if (charset.kind() != EncodingKind::kUtf8) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  clear_status(*glo);
  return note_bytes_written(*glo,
                            convert_without_growing(charset, operation, input_span(text, length),
                                                    output_span(out, size), *glo));
}

// Returns the position after the last byte written. Neither set nor operation is checked here, so
// the caller has to pass a UTF-8 set and exactly one of the three operations.
ub1* LXSCNV_UTF8(size_t size, void* out, size_t length, const void* text, ub4 operation,
                 const lxdcs* set, const lxhnd*, lxglo* glo) {
  return static_cast<ub1*>(out) + convert_without_growing(Charset(set), operation,
                                                          input_span(text, length),
                                                          output_span(out, size), *glo);
}
