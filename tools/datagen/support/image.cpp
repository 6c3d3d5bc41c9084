/*
 * Collects a file's bytes as little-endian numbers and ASCII names beside a parallel array of
 * marks, one for each byte, and leaves conversion to the end. Every append grows both arrays to
 * the same size, and the marking methods then overwrite the plain marks. Rendering walks the two
 * together over a copy, so one image can serve several dialects.
 */
#include "support/image.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/ebcdic.h"
#include "locale/format/object.h"
#include "support/failure.h"

namespace tessel::datagen {
namespace {

// Names keep to the characters that have the same byte in all EBCDIC code pages.
char to_ebcdic(char c) {
  constexpr std::string_view kSigns = " .<(+*);-/,%_>?:";
  // NUL is let through because a name's marks also cover the zeros that pad its field.
  if (c == '\0' || ascii::is_letter_or_digit(c) || kSigns.find(c) != std::string_view::npos) {
    return static_cast<char>(ebcdic::from_ascii(c));
  }
  fail(std::string("a name holds '") + c + "', which EBCDIC code pages do not agree on");
}

}  // namespace

std::string Dialect::spell(std::string_view name) const {
  std::string spelled(name);
  if (ebcdic) std::transform(name.begin(), name.end(), spelled.begin(), to_ebcdic);
  return spelled;
}

size_t Image::add_bytes(const void* bytes, size_t size) {
  const size_t offset = bytes_.size();
  if (size != 0) bytes_.append(static_cast<const char*>(bytes), size);
  marks_.resize(bytes_.size(), kPlain);
  return offset;
}

void Image::add_name(std::string_view name, size_t field_size) {
  const size_t offset = size();
  add_zeros(field_size);
  set_text(&bytes_[offset], field_size, name);
  mark_name(offset, field_size);
}

void Image::add_image(const Image& other) {
  bytes_ += other.bytes_;
  marks_.insert(marks_.end(), other.marks_.begin(), other.marks_.end());
}

void Image::add_zeros(size_t count) {
  bytes_.append(count, '\0');
  marks_.resize(bytes_.size(), kPlain);
}

// The outer remainder leaves an aligned size alone: with unit 4, size 10 gains 2 zeros and size 12
// gains none.
void Image::align(size_t unit) { add_zeros((unit - size() % unit) % unit); }

void Image::mark_platform(size_t offset) { marks_[offset] = kPlatform; }

void Image::mark_numbers(size_t offset, size_t bytes, size_t width) {
  // Only the first byte of a number carries its width. The others stay kPlain, so that render
  // reverses each number once.
  for (size_t at = offset; at < offset + bytes; at += width) marks_[at] = width;
}

void Image::mark_name(size_t offset, size_t size) {
  std::fill_n(&marks_[offset], size, kNameCharacter);
}

void Image::mark_field(size_t offset, const lxdoh& /*header*/) {
  // This relies on the order of the fields in lxdoh: 32-bit ones before lxdohotp, 16-bit ones from
  // there up to lxdohnum.
  constexpr size_t kHalfWords = offsetof(lxdoh, lxdohotp);
  mark_numbers(offset, kHalfWords, sizeof(uint32_t));
  mark_numbers(offset + kHalfWords, offsetof(lxdoh, lxdohnum) - kHalfWords, sizeof(uint16_t));
  mark_platform(offset + offsetof(lxdoh, lxdohplt));
}

std::string Image::render(const Dialect& dialect) const {
  std::string file = bytes_;
  for (size_t at = 0; at < file.size(); ++at) {
    const uint8_t mark = marks_[at];
    if (mark == kPlatform) {
      file[at] = static_cast<char>((dialect.big_endian ? locale::kPlatformBigEndian : 0) |
                                   (dialect.ebcdic ? 0 : locale::kPlatformAscii));
    } else if (mark == kNameCharacter) {
      if (dialect.ebcdic) file[at] = to_ebcdic(file[at]);
    } else if (dialect.big_endian) {
      // A plain byte has mark 0, an empty range, and stays put; a mark of 4 turns 01 02 03 04 into
      // 04 03 02 01.
      std::reverse(&file[at], &file[at] + mark);
    }
  }
  return file;
}

void set_text(char* field, size_t field_size, std::string_view text) {
  // A text exactly as long as the field fails too, because its NUL would have no room.
  if (text.size() >= field_size) {
    fail('"' + std::string(text) + "\" is longer than " + std::to_string(field_size - 1) +
         " bytes");
  }
  std::fill(std::copy(text.begin(), text.end(), field), field + field_size, '\0');
}

}  // namespace tessel::datagen
