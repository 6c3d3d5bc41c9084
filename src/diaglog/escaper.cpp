/*
 * Copies plain stretches of text as they stand and puts substitutes for the characters that need
 * one, judged in the text's own character set. Escaper::write() finds the first plain stretch by a
 * byte table and SSE2 blocks; from there write_with_care() decodes one character at a time and
 * tries the fast scan again after each. For a set switched by escape sequences, write_escaped()
 * converts the text to UTF-8, escapes that and converts the pieces back on their way out.
 * prepare_escaper() has to succeed first, and sets the escaper up for whichever path will be used.
 */
#include "diaglog/escaper.h"

#include <emmintrin.h>
#include <tesselcore/convert.h>

#include "base/utf8.h"
#include "diaglog/context.h"
#include "locale/format/builtin.h"

namespace tessel::diaglog {
namespace {

// `value` is a unit or a packed pair.
constexpr bool xml_can_carry(uint32_t value) {
  if (is_packed_pair(value)) return is_surrogate_pair(value);
  if (value < ' ') return value == '\t' || value == '\n' || value == '\r';
  // The upper limit, U+FFFD, shuts out U+FFFE and U+FFFF, which XML 1.0 forbids like lone
  // surrogates.
  return !is_surrogate(value) && value <= kReplacementCharacter;
}

// U+FFFD is not plain, since it may be the decoder's sign for an undefined character, and "]" is
// not, since it may begin "]]>".
constexpr bool is_plain(uint32_t value) {
  return xml_can_carry(value) && value != kReplacementCharacter && value != '&' && value != '<' &&
         value != '>' && value != ']';
}

// Reads 16 bytes at any alignment. It also refuses blocks with a tab or newline, which the byte
// table in plain_prefix() then accepts one by one.
bool is_plain_ascii_block(const uint8_t* bytes) {
  const __m128i block = _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes));
  const auto equal = [block](char byte) { return _mm_cmpeq_epi8(block, _mm_set1_epi8(byte)); };
  // The comparison is signed, so it also finds the bytes beyond ASCII.
  const __m128i unusual = _mm_cmplt_epi8(block, _mm_set1_epi8(' '));
  return _mm_movemask_epi8(unusual | equal('&') | equal('<') | equal('>') | equal(']')) == 0;
}

// Takes UTF-8 and passes it on in another set. Its buffer has no room, so it sees every piece.
class ConvertingOutput final : public Output {
 public:
  ConvertingOutput(const lxdcs* utf8, const lxdcs* charset, lxglo* glo, Output& target)
      : Output(no_room_), utf8_(utf8), charset_(charset), glo_(glo), target_(target) {}

 private:
  void overflow(ByteSpan piece) override {
    constexpr size_t kStep = 128;
    uint8_t converted[16 * kStep];  // each character may bring escape sequences with it
    while (!piece.empty()) {
      // A step that would split a character moves back to its lead byte: if byte 128 is a
      // continuation of the character begun at 127, 127 bytes go now and the rest later. The end
      // of the piece itself is not checked, so it has to be a character's end.
      size_t step = std::min(piece.size(), kStep);
      while (step < piece.size() && utf8::is_continuation(piece[step])) --step;
      const size_t length =
          lxgcnv(converted, charset_, sizeof converted, piece.data(), utf8_, step, glo_);
      target_.put({converted, length});
      piece = piece.subspan(step);
    }
  }

  Buffer no_room_;
  const lxdcs* utf8_;
  const lxdcs* charset_;
  lxglo* glo_;
  Output& target_;
};

// Only the converter can read a set that is switched by escape sequences, so its texts are escaped
// as UTF-8. Each converted piece ends in the set's initial state, as the tags around it need.
void write_through_utf8(ldmctx& context, ByteSpan text, Place place, Output& output) {
  const lxdcs* utf8 = locale::lxdFixedCSHandleAL32UTF8.object();
  const lxdcs* charset = locale::charset_of(*context.handle, *context.glo);
  // A character has at least one byte here and at most four in UTF-8.
  const size_t room = 4 * text.size();
  void* pivot = context.pool->allocate(room);
  if (pivot == nullptr) {
    context.record(ZIR_OUT_OF_MEMORY);
    return;
  }
  const size_t length = lxgcnv(pivot, utf8, room, text.data(), charset, text.size(), context.glo);
  // Read before the escaper runs, since its output is converted through the same glo.
  const bool is_faulty = context.glo->lxgloloc.lxlocerr != LX_STATUS_OK;
  ConvertingOutput converting(utf8, charset, context.glo, output);
  context.escaper->write(byte_span(pivot, length), place, converting);
  if (is_faulty) output.put(context.vocabulary.substitutes.question_mark.bytes());
  context.pool->free(pivot);
}

}  // namespace

Escaper::Escaper(const text::Charset& charset, const Substitutes& substitutes,
                 const text::Character& replacement)
    : charset_(charset), substitutes_(substitutes), replacement_(replacement) {
  const text::AnyEncoding encoding = charset.encoding();
  for (unsigned code = 0; code < std::size(is_plain_); ++code) {
    const uint8_t byte[] = {static_cast<uint8_t>(code)};
    // The table holds for unshifted text only, as the encoding here is fresh from the set.
    is_plain_[code] = encoding.width(byte) == 1 && !charset.shift_bytes().contains(code) &&
                      is_plain(charset.to_unicode(byte));
    // The block test knows only ASCII. One byte that is plain there but not in this set, such as
    // 0x4C, "L" in ASCII and "<" in EBCDIC, rules it out.
    if (code >= ' ' && code < 0x80 && is_plain(code)) extends_ascii_ &= is_plain_[code];
  }
}

void Escaper::write(ByteSpan text, Place place, Output& output) const {
  const size_t plain = plain_prefix(text);
  output.put(text.first(plain));
  // The prefix consists of whole one-byte characters without shift bytes, so the rest can be
  // decoded from a fresh state.
  if (plain < text.size()) write_with_care(text.subspan(plain), place, output);
}

// How many bytes can be copied without a closer look. The text does not begin in shifted mode.
size_t Escaper::plain_prefix(ByteSpan text) const {
  constexpr size_t kBlock = sizeof(__m128i);
  size_t end = 0;
  if (extends_ascii_) {
    while (text.size() - end >= kBlock && is_plain_ascii_block(&text[end])) end += kBlock;
  }
  while (end < text.size() && is_plain_[text[end]]) ++end;
  return end;
}

text::Decoded Escaper::decode(const text::AnyEncoding& encoding, ByteSpan text) const {
  const auto first_of = [&](ByteSpan rest) {
    return charset_.decode(rest.first(encoding.width(rest)));
  };
  text::Decoded character = first_of(text);
  if (is_high_surrogate(character.value)) {
    // Some sets write the halves of a pair as two characters.
    character =
        join_halves(character, first_of(text.subspan(character.width)), text::LastHalf::kLone);
  }
  // U+FFFD is genuine only if the text spells it with the same bytes as `replacement_`. Outside
  // Unicode sets that is a question mark, so U+FFFD counts as undefined there.
  const bool is_undefined = character.value == kReplacementCharacter &&
                            !same_bytes(text.first(character.width), replacement_);
  if (xml_can_carry(character.value) && !is_undefined) return character;

  // What follows a stray lead byte may be sound, and may be markup: read it anew.
  const size_t unit = encoding.shifted() ? charset_.shift_bytes().width : charset_.nul_width();
  // If E4 3C cannot be decoded in UTF-8, only E4 is given up, and 3C is then read as "<" and
  // escaped.
  return {0, static_cast<uint32_t>(std::min(unit, text.size()))};
}

void Escaper::write_with_care(ByteSpan text, Place place, Output& output) const {
  text::AnyEncoding encoding = charset_.encoding();
  size_t written = 0;
  size_t brackets = 0;  // directly before this character
  size_t at = encoding.pass_shifts(text);
  // Copies the input not yet written, up to `at`, and leaves out the next `width` bytes. With 0
  // the current character stays in line for the next copy.
  const auto catch_up_and_skip = [&](size_t width) {
    output.put(text.subspan(written, at - written));
    written = at + width;
  };

  while (at < text.size()) {
    const text::Decoded character = decode(encoding, text.subspan(at));
    if (character.value == 0) {
      catch_up_and_skip(character.width);
      write_replacement(encoding.shifted(), output);
    } else if (place == Place::kCdataSection) {
      // In a CDATA section only "]]>" matters, so "&" and "<" pass unchanged. The break goes
      // between the brackets and the ">", which follows with the next copy.
      if (character.value == '>' && brackets >= 2) {
        catch_up_and_skip(0);
        output.put(substitutes_.section_break.bytes());
      }
    } else if (const ByteSpan entity = entity_of(character.value); !entity.empty()) {
      catch_up_and_skip(character.width);
      output.put(entity);
    }
    at += character.width;

    const size_t plain = encoding.shifted() ? 0 : plain_prefix(text.subspan(at));
    // Plain bytes after a bracket end the run: "]]>" reaches ">" with 2, but "]a]>" with 1,
    // because the "a" has reset the count.
    brackets = character.value == ']' && plain == 0 ? brackets + 1 : 0;
    at += plain;
    // Shift bytes are passed over but not marked as written, so the next copy takes them along.
    at += encoding.pass_shifts(text.subspan(at));
  }
  catch_up_and_skip(0);
  // Whatever follows the text is read in unshifted mode.
  if (encoding.shifted()) output.put(text::Character(charset_.shift_bytes().in));
}

void Escaper::write_replacement(bool shifted, Output& output) const {
  // The replacement is written in unshifted mode, and the text after it still expects the shifted
  // one.
  if (shifted) output.put(text::Character(charset_.shift_bytes().in));
  output.put(replacement_);
  if (shifted) output.put(text::Character(charset_.shift_bytes().out));
}

ByteSpan Escaper::entity_of(uint32_t value) const {
  switch (value) {
    case '&': return substitutes_.ampersand.bytes();
    case '<': return substitutes_.less_than.bytes();
    case '>': return substitutes_.greater_than.bytes();
    default: return {};
  }
}

bool prepare_escaper(ldmctx& context) {
  text::Charset charset(*context.handle, *context.glo);
  Substitutes substitutes = context.vocabulary.substitutes;
  text::Character replacement(substitutes.question_mark.bytes());
  if (context.is_escape_switched) {
    // write_through_utf8() hands this escaper UTF-8, whatever the context's own set is.
    charset = text::Charset(locale::lxdFixedCSHandleAL32UTF8.object());
    substitutes = ascii_substitutes();
  } else if (charset.is_unicode()) {
    replacement = charset.from_unicode(kReplacementCharacter, LX_REPLACE_BY_VALUE, *context.glo);
  }
  context.escaper = context.pool->make<Escaper>(charset, substitutes, replacement);
  return context.escaper != nullptr;
}

void write_escaped(ldmctx& context, ByteSpan text, Place place, Output& output) {
  if (context.is_escape_switched) [[unlikely]]
    return write_through_utf8(context, text, place, output);
  context.escaper->write(text, place, output);
}

}  // namespace tessel::diaglog
