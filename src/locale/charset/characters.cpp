// Small conversions that need no converter: single characters, single-byte texts, Hangul, and names
// as comparable codes.
#include <tesselcore/locale.h>
#include <tesselcore/text_character.h>

#include <array>

#include "base/character_code.h"
#include "base/hangul.h"
#include "locale/format/charset.h"
#include "locale/objects.h"

namespace tessel::locale {
namespace {

using Decoder = lxu4char (*)(const lxdcs*, const void*, ub2);

struct Codec {
  Decoder decode;
  lxcsu2mf encode;
};

Codec codec_of(CharsetView charset) {
  switch (charset.id()) {
    case LX_CHARSET_AL32UTF8: return {lxcsm2uAL32UTF8, lxcsu2mAL32UTF8};
    case LX_CHARSET_UTF8: return {lxcsm2uUTF8, lxcsu2mUTF8};
    case LX_CHARSET_UTFE: return {lxcsm2uUTFE, lxcsu2mUTFE};
    case LX_CHARSET_AL16UTF16: return {lxcsm2uAL16UTF16, lxcsu2mAL16UTF16};
    case LX_CHARSET_AL16UTF16LE: return {lxcsm2uAL16UTF16LE, lxcsu2mAL16UTF16LE};
    case LX_CHARSET_GB18030: return {lxcsm2uGB18030, lxcsu2mGB18030};
    default:
      if (charset.has(kCharsetWideTables)) return {lxcsm2uUTF32, lxcsu2mUTF32};
      return {lxcsm2ux, lxcsu2mx};
  }
}

lxu4char decode(CharsetView charset, ByteSpan character) {
  if (character.size() == 1) return charset.unicode_of_byte(character[0]);
  return codec_of(charset).decode(charset.object(), character.data(),
                                  static_cast<ub2>(character.size()));
}

bool has_jamo(CharsetView charset) {
  return charset.id() == LX_CHARSET_AL16UTF16 || charset.id() == LX_CHARSET_UTFE ||
         charset.has(kCharsetUtf8Family | kCharsetTabledUtf8);
}

// Appends to `out` at `position`; false, changing nothing, if there is no room.
bool append(MutableByteSpan out, size_t& position, ByteSpan bytes) {
  if (position > out.size() || bytes.size() > out.size() - position) return false;
  copy_bytes(out.data() + position, bytes);
  position += bytes.size();
  return true;
}

bool decompose_syllables(MutableByteSpan out, size_t& out_position, ByteSpan in,
                         size_t& in_position, CharsetView charset, lxglo& glo) {
  const bool units = charset.id() == LX_CHARSET_AL16UTF16;
  while (in_position < in.size()) {
    const ByteSpan rest = in.subspan(in_position);
    const size_t length = units ? 2 : charset.lead_length(rest[0]);
    if (length > rest.size()) {
      if (units) return true;
      if (!append(out, out_position, rest)) return false;
      in_position = in.size();
      return true;
    }
    const lxu4char value = units ? code_of(rest.first(2)) : decode(charset, rest.first(length));
    if (!hangul::is_syllable(value)) return true;

    uint16_t jamo[3];
    uint8_t encoded[3 * LX_MAX_CHARACTER_BYTES];
    size_t size = 0;
    for (const uint16_t letter : std::span(jamo, hangul::decompose(value, jamo))) {
      size += lxcgbu2t(charset.object(), encoded + size, letter, LX_REPLACE_BY_VALUE, &glo);
    }
    if (!append(out, out_position, {encoded, size})) return false;
    in_position += length;
  }
  return true;
}

// Whether a unit that did not compose with the one before it still belongs to the run.
bool continues_run(uint32_t unit, CharsetView charset) {
  const uint32_t block = unit >> 8;
  return (block >= 0xAC && block <= 0xD7) ||
         (block == 0x11 && charset.id() == LX_CHARSET_AL16UTF16);
}

// One 16-bit code for the upper-case form of a character.
ub2 name_code(CharsetView charset, ByteSpan character) {
  if (character.size() == 1) return charset.upper_of_byte(character[0]);
  uint8_t upper[LX_MAX_CHARACTER_BYTES];
  const size_t length =
      lxcsmup(charset.object(), upper, character.data(), static_cast<ub2>(character.size()));
  const uint32_t code = code_of({upper, length});
  return static_cast<ub2>(code ^ (code >> 16));
}

// The bytes that basic EBCDIC leaves unused.
constexpr std::pair<uint8_t, uint8_t> kUnusedEbcdic[] = {
    {0x08, 0x09}, {0x23, 0x23}, {0x28, 0x29}, {0x2C, 0x2C}, {0x30, 0x31},
    {0x33, 0x33}, {0x38, 0x3A}, {0x3E, 0x3E}, {0x41, 0x49}, {0x51, 0x59},
    {0x62, 0x69}, {0x70, 0x78}, {0x80, 0x80}, {0x8A, 0x8A}, {0x8C, 0x90},
    {0x9A, 0x9A}, {0x9C, 0xA0}, {0xAA, 0xAC}, {0xAE, 0xBC}, {0xBE, 0xBF},
    {0xCA, 0xCF}, {0xDA, 0xDF}, {0xE1, 0xE1}, {0xEA, 0xEF}, {0xFB, 0xFF},
};

constexpr auto lxpebct = [] {
  std::array<ub4, kByteValues> table{};
  table.fill(1);
  for (const auto& range : kUnusedEbcdic) {
    for (unsigned byte = range.first; byte <= range.second; ++byte) table[byte] = 0;
  }
  return table;
}();

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

lxu4char lxcgbt2u(const lxdcs* charset, const void* character, size_t length) {
  if (length == 1) return charset->lxdcsusw[*static_cast<const uint8_t*>(character)];
  return lxcsm2uGB18030(charset, character, static_cast<ub2>(length));
}

ub2 lxcgbu2t(const lxdcs* charset, void* out, lxuchar character, ub1 flag, lxglo* glo) {
  return codec_of(charset).encode(charset, out, character, flag, glo);
}

size_t lxhschar(const lxdcs* charset, void* out, lxuchar character) {
  if (CharsetView(charset).has(kCharsetEscapeSwitched)) return 0;
  if (CharsetView(charset).is_single_byte()) {
    *static_cast<uint8_t*>(out) = CharsetView(charset).byte_of_unicode(character);
    return 1;
  }
  lxglo own = {};
  const size_t length = lxcgbu2t(charset, out, character, LX_REPLACE_BY_VALUE, &own);
  return replaced(own) && character != kReplacementCharacter ? 0 : length;
}

ub1* lxhmcnv(void* out, const void* in, size_t count, const lxdcs* to, const lxdcs* from,
             lxglo* glo) {
  clear_warning(*glo);
  const MutableByteSpan bytes = mutable_byte_span(out, count);
  copy_bytes(out, byte_span(in, count));
  if (to == from) return bytes.data();
  const CharsetView target(to);
  const uint8_t replacement = target.replacement_byte();
  for (uint8_t& byte : bytes) {
    const uint16_t unit = from->lxdcsusw[byte];
    byte = target.byte_of_unicode(unit);
    if (byte == replacement && unit != target.unicode_of_byte(replacement)) note_replacement(*glo);
  }
  return bytes.data();
}

size_t lxhmnorm(ub2* out, size_t size, const void* in, size_t length, const lxdcs* charset,
                lxglo* glo) {
  if (charset == nullptr)
    charset = charset_in_slot(boot_of(*glo).first_slot(LX_OBJECT_CHARSET), *glo);
  if (charset == nullptr) return 0;
  const CharsetView source(charset);
  if (!source.is_single_byte()) return lxpmno(out, size, in, length, charset);

  const lxdcs* related = lxhci2h(charset->lxdcsis, glo);
  const CharsetView target =
      related != nullptr && CharsetView(related).is_single_byte() ? related : charset;
  const ByteSpan name = byte_span(in, std::min(length, size / sizeof *out));
  for (const uint8_t byte : name) {
    *out++ = target.byte_of_unicode(source.unicode_of_byte(source.upper_of_byte(byte)));
  }
  return name.size() * sizeof *out;
}

size_t lxpmno(ub2* out, size_t size, const void* in, size_t length, const lxdcs* charset) {
  const CharsetView set(charset);
  if (set.has(kCharsetEscapeSwitched)) return 0;
  const bool shifts = set.has(kCharsetShiftSensitive);
  ByteSpan rest = byte_span(in, length);
  bool shifted = false;
  size_t count = 0;
  while (!rest.empty() && count < size / sizeof *out) {
    size_t width = 1;
    if (shifts && (rest[0] == set.shift_in() || rest[0] == set.shift_out())) {
      shifted = rest[0] == set.shift_out();
    } else {
      if (shifts) {
        width = shifted ? set.max_width() : 1;
      } else {
        const bool gb18030 = set.id() == LX_CHARSET_GB18030;
        width = gb18030 ? lxcgbgwt2(charset, rest.data(), rest.size()) : set.lead_length(rest[0]);
      }
      if (width > rest.size()) break;
      out[count++] = name_code(set, rest.first(width));
    }
    rest = rest.subspan(width);
  }
  return count * sizeof *out;
}

ub4 lxcsjmd(void* out, size_t* out_position, size_t out_size, const void* in, size_t* in_position,
            size_t in_length, const lxdcs* charset, lxglo* glo) {
  const bool done = has_jamo(charset) &&
                    decompose_syllables(mutable_byte_span(out, out_size), *out_position,
                                        byte_span(in, in_length), *in_position, charset, *glo);
  return done ? 0 : LX_HANGUL_FAILED;
}

size_t lxcsjmc(void* out, size_t* out_position, const void* in, size_t* resume, size_t* in_position,
               size_t in_length, boolean final, const lxdcs* charset, lxglo* glo) {
  const auto has_unit = [&](size_t at) { return at + sizeof(lxuchar) <= in_length; };
  const auto unit_at = [&](size_t at) { return load_big<lxuchar>(record_at<uint8_t>(in, at)); };
  if (!has_jamo(charset) || !has_unit(*in_position)) return 0;
  const bool holds_back = !final && charset->lxdcsid != LX_CHARSET_AL16UTF16;

  size_t next = *in_position;
  do {
    uint32_t character = unit_at(next);
    for (next += sizeof(lxuchar); has_unit(next); next += sizeof(lxuchar)) {
      const uint32_t syllable = hangul::compose(character, unit_at(next));
      if (syllable == 0) break;
      character = syllable;
    }
    if (holds_back && !has_unit(next)) break;
    *out_position += lxcgbu2t(charset, static_cast<uint8_t*>(out) + *out_position,
                              static_cast<lxuchar>(character), LX_REPLACE_BY_VALUE, glo);
    *in_position = next;
  } while (has_unit(next) && continues_run(unit_at(next), charset));
  *resume = next;
  return *out_position;
}

const ub4* lxpebcx() { return lxpebct.data(); }
