// The C faces of the codecs.
#include "locale/area.h"
#include "text/codec.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// The decoders are for characters of two bytes and more.
template <typename Codec>
lxu4char decode(const Codec& codec, const void* character, ub2 length) {
  // A single byte gives the replacement character, even if it is an ASCII letter, so callers have
  // to map single bytes by other means.
  return length < 2 ? kReplacementCharacter : codec.decode(byte_span(character, length));
}

// A width of 0 from the codec means that it cannot write the value. Only then is the area told and
// the replacement stored, so glo stays untouched when the value fits.
template <typename Codec>
ub2 encode(const Codec& codec, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  auto* bytes = static_cast<uint8_t*>(out);
  if (const size_t width = codec.encode(value, bytes); width != 0) return width;
  locale::note_replacement(*glo);
  return codec.replace(value, replacement, bytes);
}

}  // namespace

// The unnamed set is not read, so it makes no difference which one is passed.
lxu4char lxcsm2uAL32UTF8(const lxdcs*, const void* character, ub2 length) {
  return decode(Utf8Codec(), character, length);
}

lxu4char lxcsm2uUTF8(const lxdcs*, const void* character, ub2 length) {
  return decode(Cesu8Codec(), character, length);
}

lxu4char lxcsm2uUTFE(const lxdcs*, const void* character, ub2 length) {
  return decode(UtfeCodec(), character, length);
}

lxu4char lxcsm2uAL16UTF16(const lxdcs*, const void* character, ub2 length) {
  return decode(BigUtf16Codec(), character, length);
}

lxu4char lxcsm2uAL16UTF16LE(const lxdcs*, const void* character, ub2 length) {
  return decode(LittleUtf16Codec(), character, length);
}

// Unlike the Unicode faces above, this one hands its set on to the codec.
lxu4char lxcsm2uGB18030(const lxdcs* set, const void* character, ub2 length) {
  return decode(Gb18030Codec(set), character, length);
}

lxu4char lxcsm2uUTF32(const lxdcs* set, const void* character, ub2 length) {
  return lxcsm2uxLight(set, character, length);
}

// Asks for a codec and for the decode item before a TableCodec is built on the set; if either is
// lacking, the answer is the replacement character. lxcsm2uxLight() does not ask, so its caller
// must know that the set can decode.
lxu4char lxcsm2ux(const lxdcs* set, const void* character, ub2 length) {
  const locale::CharsetView view(set);
  const bool tabled = has_codec(view) && view.has_item(locale::kDecodeItem);
  return tabled ? decode(TableCodec(view), character, length) : kReplacementCharacter;
}

lxu4char lxcsm2uxLight(const lxdcs* set, const void* character, ub2 length) {
  // This path does not go through decode() above, so the short lengths have to be turned away here
  // too.
  if (length < 2) return kReplacementCharacter;
  return locale::CharsetView(set).decode(static_cast<const uint8_t*>(character), length);
}

ub2 lxcsu2mAL32UTF8(const lxdcs*, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(Utf8Codec(), out, value, replacement, glo);
}

ub2 lxcsu2mUTF8(const lxdcs*, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(Cesu8Codec(), out, value, replacement, glo);
}

ub2 lxcsu2mUTFE(const lxdcs*, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(UtfeCodec(), out, value, replacement, glo);
}

ub2 lxcsu2mAL16UTF16(const lxdcs*, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(BigUtf16Codec(), out, value, replacement, glo);
}

ub2 lxcsu2mAL16UTF16LE(const lxdcs*, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(LittleUtf16Codec(), out, value, replacement, glo);
}

ub2 lxcsu2mGB18030(const lxdcs* set, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  return encode(Gb18030Codec(set), out, value, replacement, glo);
}

ub2 lxcsu2mUTF32(const lxdcs* set, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  // A packed value whose halves are not a high and a low surrogate. In a set flagged
  // kCharsetTabledUtf8 it goes to Cesu8Codec, while a proper pair still goes to the table codec.
  const bool malformed = is_packed_pair(value) && !is_surrogate_pair(value);
  if (malformed && locale::CharsetView(set).has(locale::kCharsetTabledUtf8)) {
    return encode(Cesu8Codec(), out, value, replacement, glo);
  }
  return encode(TableCodec(set), out, value, replacement, glo);
}

// Of a value that is no surrogate pair only the low 16 bits count: 0x10041 is encoded as 0x0041.
ub2 lxcsu2mx(const lxdcs* set, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  const locale::CharsetView view(set);
  if (!has_codec(view) || !view.has_item(locale::kEncodeItem)) {
    // Leaves before anything is stored at out.
    return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  }
  // A pair keeps both halves, so that it is replaced: its low half alone is no character either.
  if (!is_surrogate_pair(value)) value &= 0xFFFF;
  if (view.is_single_byte()) return encode(SingleByteCodec(view), out, value, replacement, glo);
  return encode(TableCodec(view), out, value, replacement, glo);
}

// Works on a bare block table, with no replacement and no note in an area, so the caller has to
// look at the returned width.
ub2 lxcsu22m(const void* block_table, lxuchar value, void* out) {
  return locale::EncodeTable(block_table).encode(value, static_cast<uint8_t*>(out));
}

// Stores the replacement without trying to encode the value first, and notes it in the area on
// each call.
ub2 lxcsureplace(const lxdcs* set, void* out, lxu4char value, ub1 replacement, lxglo* glo) {
  locale::note_replacement(*glo);
  return store_replacement(set, value, replacement, static_cast<uint8_t*>(out));
}
