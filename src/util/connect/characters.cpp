#include "util/connect/characters.h"

#include <tesselcore/convert.h>
#include <tesselcore/locale.h>
#include <tesselcore/locale_loader.h>
#include <tesselcore/text.h>

#include <algorithm>

#include "base/byte_order.h"

namespace tessel::util {
namespace {

bool has_16bit_units(const lxhnd& handle, lxglo& glo) {
  const ub2 id = lxhcsn(&handle, &glo);
  return id == LX_CHARSET_AL16UTF16 || id == LX_CHARSET_UTF16 || id == LX_CHARSET_AL16UTF16LE;
}

// It needs no file, and so cannot fail to load.
const lxcsobj* built_in_ascii() {
  lxglo area;
  lxinitc(&area, lxdoblx(), nullptr, 0);
  return lxhci2h(LX_CHARSET_US7ASCII, &area);
}

}  // namespace

size_t CharacterSet::length_of(const void* text) const {
  if (text == nullptr) return 0;
  return nul_width_ == 2 ? lxsulen(text) : std::strlen(static_cast<const char*>(text));
}

CharacterSet::CharacterSet(const lxhnd& handle, lxglo& glo)
    : handle_(handle), glo_(glo), nul_width_(has_16bit_units(handle, glo) ? 2 : 1) {
  // Each of these is one byte, or one unit.
  alignas(lxuchar) ub1 encoded[2 * kAlphabet.size()] = {};
  lxgcnv(encoded, lxhdtchid(&handle, &glo), nul_width_ * kAlphabet.size(), kAlphabet.data(),
         built_in_ascii(), kAlphabet.size(), &glo);
  for (size_t index = 0; index < kAlphabet.size(); ++index) {
    codes_[index] = nul_width_ == 2 ? load_big<ub2>(encoded + 2 * index) : encoded[index];
  }
}

bool CharacterSet::is_single_byte() const {
  lxmcur cursor;
  lxmcpen(nullptr, 0, &cursor, &handle_, &glo_);
  return cursor.single_byte != 0;
}

Character CharacterSet::from_ascii(char ascii) const {
  return {codes_[kAlphabet.find(ascii)], ascii, ascii == ' '};
}

bool CharacterSet::decode(ByteSpan text, CharacterList& characters) const {
  lxmcur cursor;
  lxmcpen(text.data(), text.size(), &cursor, &handle_, &glo_);
  while (!LXMCUR_AT_END(&cursor)) {
    Character character = {lxmc2wx(&cursor, &glo_), '\0', lxmspax(&cursor, &glo_) != 0};
    if (lxmfwdx(&cursor, &glo_) == 0) break;
    const size_t index = std::find(codes_, std::end(codes_), character.code) - codes_;
    if (index < kAlphabet.size()) character.ascii = kAlphabet[index];
    if (!characters.push_back(character)) return false;
  }
  return true;
}

void CharacterSet::encode(Characters characters, MutableByteSpan output) const {
  const size_t terminator = std::min(nul_width_, output.size());
  if (terminator == 0) return;
  const size_t room = output.size() - terminator;
  lxmcur cursor;
  lxmopen(output.data(), room, &cursor, &handle_, &glo_, /*writing=*/1);
  for (const Character& character : characters) {
    if (character.is_inserted) continue;
    // A double-byte character must leave room for the shift-in byte after it.
    const bool needs_closing = cursor.shift_sensitive != 0 && character.code > UINT8_MAX;
    cursor.length = needs_closing && room != 0 ? room - 1 : room;
    if (lxoWriWChar(&cursor, character.code, 0, &glo_) == 0) break;
  }
  cursor.length = room;
  lxmwclose(&cursor);
  std::fill_n(cursor.position, terminator, 0);
}

}  // namespace tessel::util
