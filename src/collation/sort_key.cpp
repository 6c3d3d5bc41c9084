// The sort-key entry points: they choose the key maker, and make the binary keys.
#include <tesselcore/collation_coded.h>
#include <tesselcore/collation_multilingual.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/text_case.h>
#include <tesselcore/text_string.h>

#include "collation/binary.h"
#include "collation/monolingual/monolingual.h"
#include "collation/uca/uca.h"
#include "locale/collation_id.h"
#include "locale/shortfall.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "text/string/copy.h"

namespace tessel::collation {
namespace {

// The two differ when folding or shift bytes change the length: binary_key takes the key's length
// from the first and judges completeness by the second.
struct Copied {
  size_t written;
  size_t read;
};

Copied copy_folded(MutableByteSpan out, ByteSpan text, ub4 operation, const Collator& collator) {
  const bool single_byte = collator.charset.is_single_byte();
  const size_t limit = std::min(text.size(), out.size());
  // Outside single-byte sets, the output gets three bytes for each byte of text, but keeps one
  // free for the closing zero of binary_key. 4 bytes of text and 100 of output give min(12, 99) =
  // 12; 50 and 20 give min(60, 19) = 19.
  const size_t room = single_byte ? out.size() : std::min(3 * limit, out.size() - 1);
  const size_t written =
      lxpsCnvCase(out.data(), room, text.data(), single_byte ? limit : text.size(),
                  operation | LX_TEXT_RAW, &collator.handle, collator.collation, &collator.glo);
  return {written, text.empty() ? 0 : locale::results(collator.glo).lxlocbrd};
}

// The characters before the next shift byte.
ByteSpan first_row(const text::Reader<text::ShiftEncoding>& reader, text::ShiftBytes shifts) {
  const ByteSpan rest = reader.rest();
  // Stepping by whole characters tests only their first bytes and leaves out a cut one: 5 bytes at
  // a width of 2 give a row of 4.
  const size_t width = reader.shifted() ? shifts.width : 1;
  size_t end = 0;
  while (rest.size() - end >= width && !shifts.contains(rest[end])) end += width;
  return rest.first(end);
}

// With as few shift bytes as can be.
Copied copy_shifted(MutableByteSpan out, ByteSpan text, text::ShiftBytes shifts) {
  text::Reader reader(text::ShiftEncoding(shifts), text);
  text::TextWriter writer(out.data(), out.size(), shifts);
  // The copy has one byte more at most, which closes it.
  if (text.size() < out.size()) {
    for (ByteSpan row; !(row = first_row(reader, shifts)).empty(); reader.advance(row)) {
      writer.shift_to(reader.shifted());
      writer.append(row);
    }
  } else {
    // Here the output may run out, so room for the closing shift byte is set aside before any
    // character is copied.
    writer.keep_room_to_close();
    text::copy_characters(reader, writer);
  }
  writer.close();
  return {writer.size(), reader.offset()};
}

Copied copy_characters(MutableByteSpan out, ByteSpan text, const text::Charset& charset) {
  if (charset.is_shift_sensitive()) return copy_shifted(out, text, charset.shift_bytes());
  // The text is cut to the output first, then to whole characters: 5 bytes of output take 4 bytes
  // of a text in two-byte characters.
  const size_t whole = text::whole_length(charset, text::prefix(text, out.size()));
  copy_bytes(out.data(), text.first(whole));
  return {whole, whole};
}

WrittenKey binary_key(MutableByteSpan out, ByteSpan text, ub4 level, const Collator& collator) {
  // This holds as it stands for the plain copy, which takes the entire text; the other branches
  // replace it.
  Copied copied{text.size(), text.size()};
  if (level == LX_KEY_PRIMARY || level == LX_KEY_SECONDARY) {
    const ub4 operation = level == LX_KEY_PRIMARY ? LX_CASE_BASE_LETTERS : LX_CASE_LOWER;
    copied = copy_folded(out, text, operation, collator);
  } else if (text.size() <= out.size() && has_bytes_in_order(collator)) {
    copy_bytes(out.data(), text);
  } else {
    copied = copy_characters(out, text, collator.charset);
  }
  // Keys are compared byte by byte, so the high byte of each unit must come first: 0x0141 lies as
  // 41 01 and becomes 01 41.
  if (collator.charset.kind() == text::EncodingKind::kLittleUtf16) {
    for (size_t at = 1; at < copied.written; at += 2) std::swap(out[at - 1], out[at]);
  }
  WrittenKey key{copied.written, copied.read, copied.read == text.size()};
  // The zero adds to the length but not to what was read, so a key that exactly fills the output
  // goes without it and can still be complete.
  if (key.length < out.size()) out[key.length++] = 0;
  return key;
}

WrittenKey monolingual_key(MutableByteSpan out, ByteSpan text, ub4 level,
                           const Collator& collator) {
  const monolingual::Weights weights(collator.sort);
  const Source source = collator.source(text.data(), text.size(), LX_TEXT_NUL_ENDED);
  // With no first character to weigh, the key is a single zero byte. It is complete for an empty
  // text, but not for one whose first character is cut.
  if (source.at_end() && weights.has_rows() && !collator.charset.is_single_byte()) {
    out[0] = 0;
    return {1, 0, text.empty()};
  }
  Folder::Kind folding = Folder::Kind::kNone;
  if (level == LX_KEY_PRIMARY) folding = Folder::Kind::kBaseLetters;
  if (level == LX_KEY_SECONDARY) folding = Folder::Kind::kCase;
  const Folder folder(collator, folding);
  const WrittenKey key = monolingual::write_key(out, {weights, folder, source});
  return {key.length, key.covered, key.covered == text.size()};
}

WrittenKey write_key(MutableByteSpan out, ByteSpan text, ub4 level, const Collator& collator) {
  // The key makers below rely on two bytes or more: copy_folded takes one from the size, and
  // monolingual_key may write out[0] without a test.
  if (out.size() < 2) {
    std::ranges::fill(out, 0);
    return {out.size(), 0, text.empty()};
  }
  if (collator.kind() == SortKind::kUca) {
    const bool ignores_case = (level & 0x3) == LX_KEY_SECONDARY;
    return uca::write_key(out, {collator, ignores_case ? LX_COMPARE_IGNORE_CASE : 0},
                          {collator.charset, text});
  }
  if (collator.kind() == SortKind::kBinary) return binary_key(out, text, level, collator);
  // A sort without monolingual weights falls back to the bytes of the text, at the full level
  // whatever level was asked for.
  return collator.has_monolingual_weights() ? monolingual_key(out, text, level, collator)
                                            : binary_key(out, text, LX_KEY_FULL, collator);
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

size_t lxpsStrCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                  const lxhnd* handle, lxcollid collation, lxglo* glo) {
  level &= 0xFF;
  const ub4 strength = flags_of_strength(collation);
  // The strength of the collation outranks the level asked for. Ignoring accents forces the
  // primary level; ignoring case turns a full level into a secondary one, but leaves a primary one
  // alone.
  if (strength == LX_COMPARE_IGNORE_ACCENTS) level = LX_KEY_PRIMARY;
  if (strength == LX_COMPARE_IGNORE_CASE && level != LX_KEY_PRIMARY) level = LX_KEY_SECONDARY;
  const locale::ShortfallWatch watch(*glo);
  const Collator collator(*handle, collation, *glo);
  // The key maker's result goes straight back, so the status steps below do not run for it, nor
  // for lxucStCol.
  if (collator.kind() == SortKind::kCoded) {
    return lxsftb[collator.sort->first_function].key_maker(out, size, text, length, handle, glo);
  }
  // Sizes 0 and 1 go on to write_key, which fills them with zeros.
  if (collator.kind() == SortKind::kMultilingual && size >= 2) {
    return lxucStCol(out, size, text, length, level, handle, collation, glo);
  }
  text::clear_status(*glo);
  const WrittenKey key =
      write_key(text::output_span(out, size), text::input_span(text, length), level, collator);
  locale::set_status(*glo, key.complete ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL);
  watch.report();  // missing data is the graver news
  text::note_bytes_read(*glo, key.covered);
  return key.length;
}

size_t lxsStrCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                 const lxhnd* handle, lxglo* glo) {
  return lxpsStrCol(out, size, text, length, level, handle, locale::own_collation(*handle), glo);
}

size_t lxsStrCol2(void* out, size_t size, const void* text, size_t length, ub4 level,
                  const lxhnd* handle, lxcollid id, lxglo* glo) {
  // An unusable collation gives a length of 0 and leaves the output untouched.
  const lxcollid collation = locale::resolve_collation(*handle, id, *glo);
  return collation == LX_COLL_UNUSABLE
             ? 0
             : lxpsStrCol(out, size, text, length, level, handle, collation, glo);
}
