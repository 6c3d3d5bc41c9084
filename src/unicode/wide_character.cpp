// Classes, case and width of wide characters; reading them from a stream; breaking lines of them.
#include <tesselcore/wide_character.h>

#include <algorithm>

#include "locale/format/language.h"
#include "text/charset.h"
#include "text/outcome.h"
#include "unicode/break_machine.h"
#include "unicode/wide_character.h"

namespace tessel::unicode {
namespace {

ub4 class_of(lxwchar character, const lxhnd* handle, lxglo* glo) {
  const text::Charset charset(*handle, *glo);
  if (character < locale::kByteValues) return charset.tables().class_of_byte(character);
  const text::Character bytes = bytes_of(charset, character);
  return bytes.empty() ? 0 : charset.class_of(bytes);
}

// Reads the bytes of one character. The callback may use the area, which gets the counts last.
class StreamReader {
 public:
  StreamReader(lxmgetf source, void* context, ub1& shifted)
      : source_(source), context_(context), shifted_(shifted) {}

  lxwchar value() const { return value_; }
  size_t bytes_read() const { return bytes_read_; }
  size_t width() const { return width_; }  // of the character, as far as it was read

  // False at the end of the stream.
  bool take(size_t count) {
    for (; count > 0; --count) {
      const ub2 byte = source_(context_);
      if (byte == LX_END_OF_STREAM) return false;
      value_ = value_ << 8 | (byte & 0xFF);
      ++bytes_read_;
      ++width_;
    }
    return true;
  }

  // The character whose first byte has been taken, or that follows this shift byte.
  bool take_rest(const text::Charset& charset) {
    if (charset.is_shift_sensitive()) {
      const text::ShiftBytes shifts = charset.shift_bytes();
      while (shifts.contains(static_cast<uint8_t>(value_))) {
        shifted_ = value_ == shifts.out;
        width_ = value_ = 0;
        if (!take(1)) return false;
      }
      return take(shifted_ != 0 ? shifts.width - 1 : 0);
    }
    const auto first = static_cast<uint8_t>(value_);
    const size_t width = charset.encoding().announced_width({&first, 1});
    if (!take(width - 1)) return false;
    // The second byte can make it a four-byte character of GB18030, or a surrogate pair.
    const uint8_t two[] = {first, static_cast<uint8_t>(value_)};
    return width != 2 || take(charset.encoding().announced_width(two) - width);
  }

 private:
  lxmgetf source_;
  void* context_;
  ub1& shifted_;
  size_t bytes_read_ = 0;
  size_t width_ = 0;
  lxwchar value_ = 0;
};

// The first unit of a wide character's Unicode value.
lxuchar first_unit(const text::Charset& charset, lxwchar character) {
  const uint32_t value = unicode_of(charset, character);
  return static_cast<lxuchar>(is_packed_pair(value) ? value >> 16 : value);
}

// A terminated wide string, as code points.
class WideText {
 public:
  WideText(const text::Charset& charset, const lxwchar* text) : charset_(charset), text_(text) {}

  bool ends_at(size_t place) const { return text_[place] == 0; }
  // In the set UTF8 the halves of a surrogate pair are characters of their own.
  CodePoint at(size_t place) const {
    const uint32_t value = unicode_of(charset_, text_[place]);
    const uint32_t next = is_high_surrogate(value) ? unicode_of(charset_, text_[place + 1]) : 0;
    if (is_low_surrogate(next)) return {pack_surrogates(value, next), 2};
    return {value, 1};
  }

 private:
  const text::Charset& charset_;
  const lxwchar* text_;
};

bool is_listed(locale::LanguageView language, locale::LanguageItem list, lxuchar unit) {
  const locale::UnitSpan units = language.text(list);
  return std::binary_search(units.begin(), units.end(), unit, [](lxuchar a, lxuchar b) {
    return static_cast<int16_t>(a) < static_cast<int16_t>(b);
  });
}

// Whether a line ends there whatever follows.
bool must_break_after(const CharacterData& data, lxuchar unit) {
  using enum locale::LineBreakClass;
  const locale::LineBreakClass kind = data.line_break_class(unit);
  return kind == kBK || kind == kCR || kind == kLF || kind == kNL;
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

ub4 lxwalnx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_ALPHANUMERIC;
}
ub4 lxwalpx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_LETTER;
}
ub4 lxwdigx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_DIGIT;
}
ub4 lxwlowx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_LOWER;
}
ub4 lxwuppx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_UPPER;
}
ub4 lxwpunx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_PUNCTUATION;
}
ub4 lxwspax(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_SPACE;
}
ub4 lxwxdix(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_HEX_DIGIT;
}
ub4 lxwgrax(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_GRAPHIC;
}
ub4 lxwprix(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return class_of(character, handle, glo) & LX_CLASS_PRINTABLE;
}
ub4 lxwcntx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return character < locale::kByteValues ? class_of(character, handle, glo) & LX_CLASS_CONTROL : 0;
}

boolean lxwblax(lxwchar character, const lxhnd* handle, lxglo* glo) {
  return text::is_blank_class(class_of(character, handle, glo));
}

boolean lxwctex(lxwchar character, ub4 basic_code, const lxhnd* handle, lxglo* glo) {
  const auto code = static_cast<uint8_t>(basic_code);
  if (character == code) return 1;
  return character != 0 && code_of(text::Charset(*handle, *glo).multibyte_form(code)) == character;
}

ub4 lxwdspx(lxwchar character, const lxhnd* handle, lxglo* glo) {
  const text::Charset charset(*handle, *glo);
  const text::Character bytes = bytes_of(charset, character);
  return bytes.empty() ? 1 : charset.columns(bytes);
}

lxwchar lxwCvCplrChar(ub4 literal, const lxhnd* handle, lxglo* glo) {
  const ub4 code_point = literal & 0xFF;
  if (handle->charset_slot == LX_CHARSET_AL16UTF16LE) return code_point << 24;
  const text::Charset charset(*handle, *glo);
  if (charset.in_units()) return code_point;
  return code_of(charset.from_unicode(code_point, LX_REPLACE_BY_VALUE, *glo));
}

lxwchar lxwwsg(lxmgetf source, void* context, const lxhnd* handle, lxglo* glo, ub4* end) {
  const text::Charset charset(*handle, *glo);
  ub1& shifted = glo->lxgloloc.lxlocwss;
  StreamReader reader(source, context, shifted);
  const bool whole = reader.take(1) && reader.take_rest(charset);
  const bool only_shift_in = charset.is_shift_sensitive() && shifted == 0;
  const bool cut = !whole && reader.bytes_read() != 0 && !only_shift_in;
  text::note_bytes_read(*glo, reader.bytes_read());
  text::note_bytes_written(*glo, reader.width());
  locale::set_status(*glo, cut ? LX_STATUS_ENDS_SHIFTED : LX_STATUS_OK);
  *end = whole ? 0 : 1;
  return whole ? reader.value() : 0;
}

lxwchar* lxwwrap(const lxhnd* handle, const lxwchar* text, sb4 reserved, ub4* mark, lxglo* glo) {
  if (text == nullptr || reserved != 0) return nullptr;
  *mark = 0;
  if (*text == 0 || locale::charset_of(*handle, *glo) == nullptr) return nullptr;
  const void* object = locale::object_in_slot(handle->language_slot, LX_OBJECT_LANGUAGE, *glo);
  if (object == nullptr) return nullptr;

  const locale::LanguageView language(object);
  const text::Charset charset(*handle, *glo);
  const CharacterData data(lxhci2h(LX_CHARSET_AL16UTF16, glo));
  const BreakMachine<LineRules> lines(data);
  while (const size_t length = lines.read(WideText(charset, text), 1).last) {
    text += length;
    const lxuchar before = first_unit(charset, text[-1]);
    // The lists are for the lines that we break.
    if (must_break_after(data, before) ||
        (!is_listed(language, locale::kNoLineEndItem, before) &&
         !is_listed(language, locale::kNoLineStartItem, first_unit(charset, text[0])))) {
      *mark = is_listed(language, locale::kMarkedBreakItem, before);
      return const_cast<lxwchar*>(text);
    }
  }
  return nullptr;
}
