// The class, width and ligatures of one character, and filling with the pad character.
#include "text/charset.h"
#include "text/writer.h"

using namespace tessel;
using namespace tessel::text;

namespace {

const uint8_t* bytes_of(const void* character) { return static_cast<const uint8_t*>(character); }

// For the entry points that are not told how long their character is.
ByteSpan whole_character(const Charset& charset, const void* character) {
  // No length is known, so the span has no real end and the width must come from the bytes
  // themselves. The pointer has to lead to a whole character.
  const ByteSpan text = input_span(character, kUnbounded);
  if (charset.is_shift_sensitive()) return text.first(charset.tables().lead_length(text[0]));
  return text.first(charset.encoding().announced_width(text));
}

bool has_shaping_class(locale::CharsetView set, uint8_t byte, locale::ShapingClass wanted) {
  // The flag is tested before the classes are fetched, and a byte past the end of a short table
  // has no class.
  if (!set.has(locale::kCharsetLigatures)) return false;
  const auto classes = set.shaping_classes();
  return byte < classes.size() && (classes[byte] & wanted) != 0;
}

}  // namespace

const void* lxmbctype(const lxhnd* handle, lxglo* glo) {
  // The null for a set without a class trie can go straight to lxcsgmt() and lxmtblank(), which
  // take it as no class.
  const locale::CharsetView set = Charset(*handle, *glo).tables();
  return set.has_item(locale::kClassTrieItem) ? set.class_trie().root() : nullptr;
}

ub2 lxcsgmt(const void* character, const void* class_trie) {
  return class_trie == nullptr ? 0 : locale::ByteTrie(class_trie).find(bytes_of(character));
}

ub2 lxcsgmc(const lxdcs* set, const void* character) {
  const Charset charset(set);
  if (!charset.is_shift_sensitive()) return charset.class_of(whole_character(charset, character));
  // Takes the width that goes with the shift bytes, where whole_character() would go by the lead
  // byte.
  return charset.class_of(byte_span(character, charset.shift_bytes().width));
}

ub2 lxcgbgmt(const lxdcs* set, const void* character, ub2 length) {
  return Charset(set).class_of(byte_span(character, length));
}

boolean lxmtblank(const void* character, const void* class_trie) {
  return is_blank_class(lxcsgmt(character, class_trie));
}

ub4 lxcsgmw(const lxdcs* set, const void* character) {
  const Charset charset(set);
  return charset.stored_columns(whole_character(charset, character));
}

ub4 lxcgbgmw(const lxdcs* set, const void* character, size_t available) {
  const Charset charset(set);
  const ByteSpan text = input_span(character, available);
  // Here the end is known, so the encoding measures the character within the available bytes.
  return charset.stored_columns(text.first(charset.encoding().width(text)));
}

// The first entry that names the byte decides: 1 if the byte is its first part, 2 if it is its
// second. A byte that is in no ligature gives 0.
ub4 lxcsccm(const lxdcs* set, ub1 byte) {
  if (!has_shaping_class(set, byte, locale::kShapingLigatureComponent)) return 0;
  for (const locale::Ligature& each : locale::CharsetView(set).ligatures()) {
    if (each.first == byte) return 1;
    if (each.second == byte) return 2;
  }
  return 0;
}

// Undoes lxcsglg(). The second part is zeroed at the start, so both parts are 0 when nothing is
// found.
ub1 lxcsgcm(const lxdcs* set, ub1* second, ub1 ligature) {
  *second = 0;
  if (!has_shaping_class(set, ligature, locale::kShapingLigature)) return 0;
  for (const locale::Ligature& each : locale::CharsetView(set).ligatures()) {
    if (each.ligature != ligature) continue;
    *second = each.second;
    return each.first;
  }
  return 0;
}

ub1 lxcsglg(const lxdcs* set, ub1 first, ub1 second) {
  for (const locale::Ligature& each : locale::CharsetView(set).ligatures()) {
    if (each.first == first && each.second == second) return each.ligature;
  }
  return 0;
}

// Both counts are limits on entry and results on return. With a pad of 2 bytes, limits of 7 bytes
// and 10 characters become 6 bytes and 3 characters, and the seventh byte is left alone. An odd
// address in LX_CHARSET_UTF16 gets no padding, and both counts come back as 0.
size_t lxnpdpc(void* out, size_t* bytes, size_t* characters, const lxdcs* set) {
  const Charset charset(set);
  const Character pad = charset.pad_character();
  const bool misaligned =
      charset.id() == LX_CHARSET_UTF16 && reinterpret_cast<uintptr_t>(out) % 2 != 0;
  *characters = misaligned ? 0 : std::min(*characters, *bytes / pad.size());
  *bytes = *characters * pad.size();
  TextWriter(out, *bytes).repeat(pad, *characters);
  return *bytes;
}

size_t lxnpdp(void* out, size_t size, const lxdcs* set) {
  // Sets no limit on the characters, so the size alone decides.
  size_t characters = SIZE_MAX;
  return lxnpdpc(out, &size, &characters, set);
}

ub2 lxcss2m(const lxdcs* set, void* out, ub1 basic_code) {
  const Character form = Charset(set).multibyte_form(basic_code);
  copy_bytes(out, form);
  return form.size();
}

ub1 lxcsm2s(const lxdcs* set, const void* character, ub2 length) {
  // A length of 0 or above 4 is read as one byte, so at least one byte must be readable.
  const size_t width = length >= 2 && length <= 4 ? length : 1;
  return Charset(set).basic_code_of(byte_span(character, width));
}

boolean lxCharsetIsByteUnique(const lxdcs* set) {
  return locale::CharsetView(set).has(locale::kCharsetByteUnique);
}
