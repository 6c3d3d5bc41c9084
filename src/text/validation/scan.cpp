// Resumable scans for the characters that a set does not define, or that another lacks.
#include <tesselcore/convert.h>
#include <tesselcore/text_validation.h>

#include "locale/format/escape_charset.h"
#include "locale/format/unicode_database.h"
#include "text/charset.h"
#include "text/unicode_codecs.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// A character with none of these bits in its class counts as unclassified.
constexpr uint16_t kAnyClass = LX_CLASS_PRINTABLE | LX_CLASS_UPPER | LX_CLASS_LOWER |
                               LX_CLASS_SPACE | LX_CLASS_CONTROL | LX_CLASS_HEX_DIGIT;

// The caller's text and length are left as they were, so a refused call consumes nothing.
ub4 refuse(lxsscan& scan, ub4 status) {
  scan.status = status;
  return LX_SCAN_FAILED;
}

// The first two UTF-16 sets are accepted before the fixed-width test can exclude them. That test
// concerns multibyte sets alone, so single-byte ones pass it.
bool is_served(const Charset& charset) {
  const uint16_t id = charset.id();
  if (id == LX_CHARSET_AL16UTF16 || id == LX_CHARSET_UTF16) return true;
  const bool fixed_width =
      !charset.is_single_byte() && charset.object().has(locale::kCharsetFixedWidth);
  return id != LX_CHARSET_COMMON_CODES && !locale::is_switched_by_escapes(charset.object()) &&
         !fixed_width && !charset.is_shift_sensitive() && id != LX_CHARSET_UTFE &&
         id != LX_CHARSET_AL16UTF16LE;
}

// A surrogate pair is one character, in UTF8 too, and a lone surrogate another. Empty when cut,
// also between the halves of a pair.
ByteSpan next_character(const Charset& charset, ByteSpan text) {
  const AnyEncoding encoding = charset.encoding();
  const ByteSpan character = text.first(encoding.width(text));
  if (charset.id() == LX_CHARSET_UTF8) {
    if (!is_high_surrogate(charset.decode(character).value)) return character;
    // The text ends before the next unit is whole, so it is not yet known whether this high
    // surrogate is lone. The empty result leaves it for a call with more text.
    if (encoding.width(text.subspan(character.size())) == 0) return {};
    const ByteSpan pair = Cesu8Codec::leading_pair(text);
    return pair.empty() ? character : pair;
  }
  // The encoding takes four bytes after a high surrogate whatever follows. For D800 0041 only D800
  // is returned, so that 0041 is looked at as a character of its own.
  const bool lone = charset.in_units() && character.size() == 4 &&
                    !is_surrogate_pair(charset.to_unicode(character));
  return lone ? character.first(2) : character;
}

// The caller's pointer and length move in step with scan.offset. The offset is added to and never
// reset here, so findings in a later piece are still counted from where the scan began.
void pass(size_t bytes, const ub1*& text, ub4& length, lxsscan& scan) {
  text += bytes;
  length -= bytes;
  scan.offset = static_cast<ub4>(scan.offset + bytes);
}

template <typename Predicate>
ub4 find_all(const Charset& charset, Predicate is_finding, std::span<lxsfinding> findings,
             const ub1*& text, ub4& length, lxsscan& scan) {
  ub4 count = 0;
  while (length != 0) {
    const ByteSpan character = next_character(charset, {text, length});
    // The cut bytes stay in `length`, for the caller to supply again with the rest of the
    // character.
    if (character.empty()) {
      scan.end = LX_SCAN_CUT;
      break;
    }
    if (is_finding(character)) {
      // The character is not passed when there is no room for it, so the next call finds it again.
      // With room for two, the scan still runs on after the second finding and stops just before a
      // third.
      if (count == findings.size()) break;
      findings[count++] = {static_cast<ub4>(scan.offset), static_cast<ub4>(character.size())};
    }
    pass(character.size(), text, length, scan);
  }
  return count;
}

}  // namespace

ub4 lxsUnclassifiedChar(lxsfinding* findings, ub4 capacity, const ub1** text, ub4* length, ub4,
                        const lxhnd* handle, lxsscan* scan) {
  if (*length == 0 || capacity == 0) return refuse(*scan, LX_STATUS_NOT_FOUND);
  lxglo record;
  lxglo& glo = *lxGetGloPtr(handle, &record);
  const Charset charset(*handle, glo);
  if (!is_served(charset)) return refuse(*scan, LX_STATUS_NOT_FOUND);

  // UTF16 has no classes of its own, and UTF8 none for its pairs.
  const bool needs_database = charset.id() == LX_CHARSET_UTF16 || charset.id() == LX_CHARSET_UTF8;
  // The database is fetched before the scan starts, so its absence is reported before any text is
  // consumed.
  const lxdcs* unicode = needs_database ? lxhci2h(LX_CHARSET_AL16UTF16, &glo) : nullptr;
  if (needs_database && unicode == nullptr) return refuse(*scan, LX_STATUS_NOT_FOUND);
  const auto is_unclassified = [&](ByteSpan character) {
    // A pair in UTF8 takes six bytes, so the width alone sends it on to the database.
    if (charset.id() != LX_CHARSET_UTF16 && character.size() <= 4) {
      return (charset.class_of(character) & kAnyClass) == 0;
    }
    const uint16_t property =
        locale::UnicodeDatabase(unicode).property(charset.to_unicode(character));
    // A character without a general category is one that the database does not define.
    return (property & locale::kCategoryMask) == 0;
  };
  return find_all(charset, is_unclassified, {findings, capacity}, *text, *length, *scan);
}

ub4 lxsUnconvertibleChar(lxsfinding* findings, ub4 capacity, const lxdcs* target, const ub1** text,
                         const lxdcs* source, ub4* length, ub4, lxsscan* scan) {
  if (*length == 0 || capacity == 0) return refuse(*scan, LX_STATUS_NOT_FOUND);
  if (target == nullptr || source == nullptr) return refuse(*scan, LX_STATUS_BAD_CHARSET);
  const Charset from(source);
  const Charset to(target);
  if (!is_served(from) || !is_served(to)) return refuse(*scan, LX_SCAN_STATUS_UNSUPPORTED_PAIR);
  // Between equal sets, or two forms of UTF-16, there is nothing to find, so the whole text is
  // passed unread. The first argument is a copy and keeps its value while the length drops to 0.
  if (source == target || (from.in_units() && to.in_units())) {
    pass(*length, *text, *length, *scan);
    return 0;
  }
  // Conversion goes through Unicode, and an empty result means that the target has no character
  // for the value.
  const auto is_unconvertible = [&](ByteSpan character) {
    return to.from_unicode(from.to_unicode(character)).empty();
  };
  return find_all(from, is_unconvertible, {findings, capacity}, *text, *length, *scan);
}
