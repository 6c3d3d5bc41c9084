// What a character-set object knows about one character: its length and its properties.
#include <tesselcore/charset.h>

#include "base/byte_order.h"
#include "base/character_code.h"
#include "base/utf8.h"
#include "locale/format/charset.h"
#include "locale/format/gb18030_ranges.h"
#include "locale/objects.h"

namespace tessel::locale {
namespace {

// The set of common codes has its one table where the others have the directory of theirs.
bool has_table(CharsetView charset, CharsetItem item) {
  return charset.id() != LX_CHARSET_COMMON_CODES && charset.has_item(item);
}

template <typename Record>
const Record* find_record(CharsetView charset, CharsetItem item, ByteSpan character) {
  if (!has_table(charset, item)) return nullptr;
  const bool counted = item == kTitleCaseItem;
  return find_by_key(counted ? charset.counted_item<Record>(item) : charset.item<Record>(item),
                     code_of(character));
}

ub2 find_in_trie(CharsetView charset, CharsetItem item, const void* character) {
  if (!has_table(charset, item)) return 0;
  return ByteTrie(charset.item_start(item)).find(static_cast<const uint8_t*>(character));
}

// At least two bytes are available, and the first announces `length`.
size_t length_with_surrogates(CharsetView charset, ByteSpan text, size_t length, bool by_lead) {
  if (charset.id() == LX_CHARSET_UTF8) {
    const bool pair = utf8::begins_high_surrogate(text.data()) &&
                      (by_lead || (text.size() >= 5 && utf8::begins_low_surrogate(&text[3])));
    return pair ? 6 : length;
  }
  if (charset.id() == LX_CHARSET_AL16UTF16LE) {
    const bool pair = begins_high_surrogate(text[1]) &&
                      (by_lead || (text.size() >= 4 && begins_low_surrogate(text[3])));
    return pair ? 4 : 2;
  }
  if (by_lead || !charset.has(kCharsetUnits)) return length;
  return begins_high_surrogate(text[0]) && text.size() >= 3 && begins_low_surrogate(text[2]) ? 4
                                                                                             : 2;
}

struct ByteOrderMark {
  std::string_view bytes;
  ub2 charset_id;
};

constexpr ByteOrderMark kMarks[] = {
    {"\xFE\xFF", LX_CHARSET_AL16UTF16},
    {"\xFF\xFE", LX_CHARSET_AL16UTF16LE},
    {"\xEF\xBB\xBF", LX_CHARSET_AL32UTF8},
    {"\xDD\x73\x66\x73", LX_CHARSET_UTFE},
};

bool is_ordered_utf16(ub2 id) { return id == LX_CHARSET_AL16UTF16 || id == LX_CHARSET_AL16UTF16LE; }

// Whether the mark belongs to the declared set, which it may settle or correct.
bool accept_mark(ub2 marked, ub2& declared, lxglo& glo) {
  if (declared == marked) return true;
  if (declared == LX_CHARSET_UTF8) return marked == LX_CHARSET_AL32UTF8;
  const bool other_order = is_ordered_utf16(declared) && is_ordered_utf16(marked);
  const bool open = declared == 0 || (declared == LX_CHARSET_UTF16 && is_ordered_utf16(marked));
  if (other_order) results(glo).lxlocwarn = LX_WARNING_BYTE_ORDER;
  if (other_order || open) declared = marked;
  return other_order || open;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

ub2 lxcsugcm(const lxdcs* charset, const void* character, size_t length) {
  const auto* found =
      find_record<CodePair>(charset, kCombiningClassItem, byte_span(character, length));
  return found == nullptr ? 0 : static_cast<ub2>(found->value);
}

ub1 lxcsugdd(const lxdcs* charset, const void* character, size_t length) {
  const auto* found =
      find_record<CodePair>(charset, kDigitValuesItem, byte_span(character, length));
  return found == nullptr ? ub1{LX_NO_DIGIT} : static_cast<ub1>(found->value);
}

sb8 lxcsugnv(const lxdcs* charset, const void* character, size_t length) {
  const auto* found =
      find_record<NumericValue>(charset, kNumericValuesItem, byte_span(character, length));
  return found == nullptr ? LX_NO_NUMERIC_VALUE : found->value;
}

ub2 lxcsugpv(const lxdcs* charset, const void* character) {
  const auto* bytes = static_cast<const uint8_t*>(character);
  return bytes[0] == 0 ? charset->lxdcsupr[bytes[1]]
                       : find_in_trie(charset, kPropertyTrieItem, bytes);
}

ub2 lxcsuglbdt(const lxdcs* charset, const void* character) {
  return find_in_trie(charset, kBreakTrieItem, character);
}

size_t lxcsuti(const lxdcs* charset, void* out, const void* character, size_t length) {
  if (length == 0) return 0;
  const ByteSpan bytes = byte_span(character, length);
  if (const auto* found = find_record<CodePair>(charset, kTitleCaseItem, bytes)) {
    return store_code(static_cast<uint8_t*>(out), found->value, code_width(found->value, true));
  }
  copy_bytes(out, bytes);
  return length;
}

size_t lxcgbgwt3(const ub2* classes, const void* text, size_t available) {
  // The first byte is read even when none is said to be there.
  return gb18030_length(classes, byte_span(text, available > 1 ? 2 : 1));
}

size_t lxcgbgwt2(const lxdcs* charset, const void* text, size_t available) {
  return lxcgbgwt3(charset->lxdcssc, text, available);
}

size_t lxcgbgwt(const lxdcs* charset, const void* text, size_t available, ub4 flags) {
  if (charset->lxdcsid == LX_CHARSET_GB18030) return lxcgbgwt2(charset, text, available);
  const size_t length = CharsetView(charset).lead_length(*static_cast<const uint8_t*>(text));
  if (length == 1 || available <= 1) return length;
  const ByteSpan start = byte_span(text, std::min<size_t>(available, LX_MAX_CHARACTER_BYTES));
  return length_with_surrogates(charset, start, length, (flags & LX_WIDTH_BY_LEAD) != 0);
}

boolean lxcdone(const void* text, const lxhnd* handle, size_t available, lxglo* glo) {
  if (available == 0) return false;
  if (has_built_in_charset(*handle)) return available >= 2;
  if (text_traits(*handle).is_single_byte() || available >= 4 || handle->class_table == 0)
    return true;
  const lxdcs* charset = charset_of(*handle, *glo);
  return charset != nullptr &&
         available >= CharsetView(charset).lead_length(*static_cast<const uint8_t*>(text));
}

boolean lxcdone2(const void* text, size_t length, size_t available, const lxhnd* handle,
                 lxglo* glo) {
  const lxdcs* charset = charset_of(*handle, *glo);
  return available != 0 && charset != nullptr && available >= lxcgbgwt2(charset, text, length);
}

void lxcgbunLinear(ub4 linear, void* out) {
  store_big<uint32_t>(out, gb18030_code_of_index(linear - kGb18030LinearBase));
}

size_t lxBomDetect(const void* text, size_t length, ub2* id, lxglo* glo) {
  clear_warning(*glo);
  const std::string_view start = as_text(byte_span(text, std::min<size_t>(length, 4)));
  for (const ByteOrderMark& mark : kMarks) {
    if (start.starts_with(mark.bytes) && accept_mark(mark.charset_id, *id, *glo))
      return mark.bytes.size();
  }
  return 0;
}
