// ASCII, kana and ideographs go 16 bytes at a time. Any other character costs a walk of the class
// trie, and one that has the other case also a search of the case pairs, which a small cache spares
// most of: a text uses few distinct letters.
#include "text/case/utf8_case.h"

#include <emmintrin.h>
#include <tesselcore/text_case.h>

#include "text/case/word_case.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "text/unicode_codecs.h"
#include "text/writer.h"

namespace tessel::text {
namespace {

constexpr size_t kBlock = sizeof(__m128i);

// An output that is known to suffice ends where the result does. This much text gives a whole
// block of it, even if every character shrinks from four bytes to one and the last is cut.
constexpr size_t kTextForBlock = 4 * (kBlock + 1);

// The three-byte characters with these lead bytes, U+3000 to U+9FFF, have no case.
constexpr uint8_t kFirstCaselessLead = 0xE3;
constexpr uint8_t kLastCaselessLead = 0xE9;

constexpr bool is_caseless_lead(uint8_t byte) {
  return byte >= kFirstCaselessLead && byte <= kLastCaselessLead;
}

// A lone blank between words of another script is not worth a block.
constexpr bool begins_block(const uint8_t* text) {
  if (text[0] >= 0x80) return is_caseless_lead(text[0]);
  return text[1] < 0x80 || is_caseless_lead(text[1]);
}

__m128i between(__m128i block, uint8_t lowest, uint8_t highest) {
  return _mm_and_si128(_mm_cmpgt_epi8(block, _mm_set1_epi8(static_cast<char>(lowest - 1))),
                       _mm_cmplt_epi8(block, _mm_set1_epi8(static_cast<char>(highest + 1))));
}

// Stores a whole block with its ASCII letters converted, and returns how much of its start is ASCII
// and whole caseless characters. The caller writes over the rest.
Extent convert_block(LetterCase to, const uint8_t* in, uint8_t* out) {
  const auto block = _mm_loadu_si128(reinterpret_cast<const __m128i*>(in));
  const __m128i letters =
      to == LetterCase::kUpper ? between(block, 'a', 'z') : between(block, 'A', 'Z');
  _mm_storeu_si128(reinterpret_cast<__m128i*>(out),
                   _mm_xor_si128(block, _mm_and_si128(letters, _mm_set1_epi8('a' ^ 'A'))));

  // One bit a byte.
  const unsigned beyond_ascii = _mm_movemask_epi8(block);
  if (beyond_ascii == 0) return {kBlock, kBlock};
  const unsigned leads = _mm_movemask_epi8(between(block, kFirstCaselessLead, kLastCaselessLead));
  const unsigned trails = leads << 1 | leads << 2;
  const unsigned stops = (beyond_ascii ^ (leads | trails)) | (leads & trails) | 1U << kBlock;
  const unsigned starts_up_to_stop = ~trails & (stops ^ (stops - 1));
  const size_t bytes = std::bit_width(starts_up_to_stop) - 1;
  return {bytes, leads == 0 ? bytes : std::popcount(starts_up_to_stop) - 1U};
}

// The same without a store beyond what it converts.
Extent convert_block_exactly(LetterCase to, const uint8_t* in, uint8_t* out) {
  uint8_t block[kBlock];
  const Extent done = convert_block(to, in, block);
  std::memcpy(out, block, done.bytes);
  return done;
}

bool overlap(ByteSpan a, ByteSpan b) {
  const auto first = reinterpret_cast<uintptr_t>(a.data());
  const auto second = reinterpret_cast<uintptr_t>(b.data());
  return first < second + b.size() && second < first + a.size();
}

// The case partners of multibyte characters.
class PartnerFinder {
 public:
  PartnerFinder(locale::CharsetView set, LetterCase to)
      : set_(set), to_(to), wanted_(to == LetterCase::kUpper ? LX_CLASS_LOWER : LX_CLASS_UPPER) {}

  // The partner's code; 0 for a character that stays as it is.
  uint32_t find(ByteSpan character) {
    const uint16_t found = set_.class_of(character.data(), character.size());
    if ((found & wanted_) == 0) return 0;
    const uint32_t code = code_of(character);
    locale::CodePair& cached = cache_[code % std::size(cache_)];
    if (cached.key != code) cached = {code, set_.change_case(to_, code, found)};
    return cached.value;
  }

 private:
  locale::CharsetView set_;
  LetterCase to_;
  uint16_t wanted_;
  locale::CodePair cache_[64] = {};
};

// The rules of lxsCnvCaseUTF8: the tables are those of AL32UTF8, also for the pairs of UTF8, and
// no character grows.
class NonGrowingCase {
 public:
  NonGrowingCase(const Charset& charset, lxglo& glo)
      : charset_(charset), tables_(tables_for(charset, glo)) {}

  const Charset& tables() const { return tables_; }

  // Empty at the end and for a cut character.
  ByteSpan next_character(ByteSpan text) const {
    const ByteSpan pair =
        charset_.id() == LX_CHARSET_UTF8 ? Cesu8Codec::leading_pair(text) : ByteSpan();
    return pair.empty() ? text.first(charset_.encoding().width(text)) : pair;
  }

  uint16_t class_of(ByteSpan character) const { return tables_.class_of(standard(character)); }
  uint32_t unicode_of(ByteSpan character) const { return tables_.to_unicode(standard(character)); }

  Character change(LetterCase to, ByteSpan character) const {
    Character changed = tables_.change_case(to, standard(character));
    if (character.size() == 6) changed = charset_.from_unicode(tables_.to_unicode(changed));
    const bool usable = !changed.empty() && changed.size() <= character.size();
    return usable ? changed : Character(character);
  }

 private:
  static Charset tables_for(const Charset& charset, lxglo& glo) {
    if (charset.id() != LX_CHARSET_UTF8) return charset;
    const lxdcs* standard = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
    return standard != nullptr ? Charset(standard) : charset;
  }

  Character standard(ByteSpan character) const {
    if (character.size() != 6) return Character(character);
    return Character::written_by(
        [&](uint8_t* out) { return Utf8Codec::encode(Cesu8Codec::decode(character), out); });
  }

  const Charset& charset_;
  Charset tables_;
};

// With kGrows false, a longer partner is not taken, and the loop stops at any surrogate.
template <bool kGrows>
CaseProgress convert_run(const Charset& charset, locale::CharsetView tables, LetterCase to,
                         ByteSpan text, MutableByteSpan out) {
  const TableEncoding encoding(charset.tables().class_table());
  const uint8_t* const byte_cases = tables.case_table(to);
  // A block store reaches past what it converts, which in place would be text not yet read.
  const bool by_blocks = !overlap(text, out);
  PartnerFinder partners(tables, to);
  size_t read = 0;
  size_t written = 0;
  size_t trail_bytes = 0;
  while (read < text.size() && written < out.size()) {
    const ByteSpan rest = text.subspan(read);
    const size_t room = out.size() - written;
    if (by_blocks && rest.size() >= kBlock && room >= kBlock && begins_block(rest.data())) {
      const Extent done = rest.size() >= kTextForBlock
                              ? convert_block(to, rest.data(), &out[written])
                              : convert_block_exactly(to, rest.data(), &out[written]);
      read += done.bytes;
      written += done.bytes;
      trail_bytes += done.bytes - done.characters;
      if (done.bytes != 0) continue;
    }
    const size_t width = encoding.announced_width(rest);
    if (width == 1) {
      out[written++] = byte_cases[text[read++]];
      continue;
    }
    if (width > rest.size() || (!kGrows && rest[0] == 0xED && rest[1] >= 0xA0)) break;
    const uint32_t partner = partners.find(rest.first(width));
    const size_t partner_width = code_width(partner);
    if (partner != 0 && (kGrows || partner_width <= width)) {
      if (partner_width > room) break;
      written += store_code(&out[written], partner, partner_width);
    } else {
      if (width > room) break;
      written += copy_character(&out[written], rest.first(width));
    }
    read += width;
    trail_bytes += width - 1;
  }
  return {read, written, read - trail_bytes};
}

size_t convert_without_growing(const Charset& charset, ub4 operation, ByteSpan text,
                               MutableByteSpan out, lxglo& glo) {
  text = before_end(text, 1, ending_of(text));
  const NonGrowingCase rules(charset, glo);
  const bool by_words = operation == LX_CASE_INITIAL_CAPITALS;
  WordCase words(kCasedClasses);
  TextWriter writer(out.data(), out.size());
  while (true) {
    if (!by_words) {
      const CaseProgress run =
          convert_run<false>(charset, rules.tables().tables(), letter_case(operation), text,
                             out.subspan(writer.size()));
      text = text.subspan(run.bytes_read);
      writer.advance(run.bytes_written);
    }
    const ByteSpan character = rules.next_character(text);
    if (character.empty()) {
      if (!text.empty() && writer.room() == 0) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
      return writer.size();
    }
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

CaseProgress change_utf8_case(const Charset& charset, LetterCase to, ByteSpan text,
                              MutableByteSpan out) {
  return convert_run<true>(charset, charset.tables(), to, text, out);
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

size_t lxsCnvCaseUTF8(void* out, size_t size, const void* text, size_t length, ub4 operation,
                      const lxhnd* handle, lxglo* glo) {
  note_bytes_written(*glo, 0);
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

ub1* LXSCNV_UTF8(size_t size, void* out, size_t length, const void* text, ub4 operation,
                 const lxdcs* set, const lxhnd*, lxglo* glo) {
  return static_cast<ub1*>(out) + convert_without_growing(Charset(set), operation,
                                                          input_span(text, length),
                                                          output_span(out, size), *glo);
}
