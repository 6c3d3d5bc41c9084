#include "sql/damage.h"

#include "base/utf8.h"
#include "text/string/boundary.h"
#include "text/utf8_runs.h"
#include "text/utfe_tables.h"

namespace tessel::sql {
namespace {

using locale::ByteRange;

// Whether the byte at `place` may belong to the character that a text begins with. Only its kind
// counts here: three bytes that spell a surrogate stay one character.
bool may_belong(const Charset& charset, ByteSpan text, size_t place) {
  const uint8_t byte = text[place];
  if (charset.id() == LX_CHARSET_UTFE) return (text::lxcse2i[byte] & 0xE0) == 0xA0;
  if (charset.is_unicode_in_bytes()) return utf8::is_continuation(byte);
  const bool has_digits = charset.kind() == EncodingKind::kGb18030 && ascii::is_digit(text[1]);
  if (has_digits && place != 2) return ascii::is_digit(byte);
  return charset.object().last_bytes().contains(byte);
}

// The bytes of the first character that are there and fit together.
size_t fitting_width(const Charset& charset, ByteSpan text, size_t announced) {
  size_t width = 1;
  while (width < std::min(announced, text.size()) && may_belong(charset, text, width)) ++width;
  return width;
}

// The bytes of plain ASCII that a text begins with: all of them, or a few less.
size_t ascii_length(ByteSpan text) {
  const auto has_others = [&](size_t at) {
    return (load<uint64_t>(&text[at]) & 0x8080808080808080) != 0;
  };
  size_t end = 0;
  while (text.size() - end >= 8) {
    if (has_others(end)) return end;
    end += 8;
  }
  return end != 0 && !has_others(text.size() - 8) ? text.size() : end;
}

// The single bytes and pairs that a text begins with. A digit may go on with a longer code.
size_t length_of_pairs(const uint16_t* classes, ByteRange last_bytes, ByteSpan text) {
  size_t end = 0;
  while (end < text.size()) {
    // Steps of a known size let the processor run ahead.
    const size_t width = locale::lead_length(classes, text[end]);
    if (width == 1) {
      ++end;
      continue;
    }
    if (width != 2 || text.size() - end < 2 || text[end + 1] <= '9') break;
    if (!last_bytes.contains(text[end + 1])) break;
    end += 2;
  }
  return end;
}

size_t sound_length(const Charset& charset, ByteSpan text) {
  const uint16_t* const classes = charset.tables().class_table();
  const ByteRange last_bytes = charset.object().last_bytes();
  const bool is_gb18030 = charset.kind() == EncodingKind::kGb18030;
  const bool is_utf8 = charset.kind() == EncodingKind::kUtf8;
  const bool has_ascii = charset.object().has(locale::kCharsetAsciiBased);
  size_t end = 0;
  while (end < text.size()) {
    if (is_utf8) {
      end += text::well_shaped_run(charset, text.subspan(end)).bytes;
    } else if (!charset.is_unicode_in_bytes()) {
      if (has_ascii) end += ascii_length(text.subspan(end));
      end += length_of_pairs(classes, last_bytes, text.subspan(end));
    }
    for (const size_t retry = end + text::kUtf8RunStride; end < std::min(retry, text.size());) {
      const ByteSpan rest = text.subspan(end);
      const size_t announced = is_gb18030 ? locale::gb18030_length(classes, rest)
                                          : locale::lead_length(classes, rest[0]);
      if (announced > 1 && fitting_width(charset, rest, announced) < announced) return end;
      end += announced;
    }
  }
  return end;
}

ByteSpan take(ByteSpan& text, size_t length) {
  const ByteSpan taken = text.first(length);
  text = text.subspan(length);
  return taken;
}

// Among shift bytes, up to a double-byte character that lacks a byte. What stands in its place is a
// shift byte, as a rule, and is obeyed.
size_t length_in_step(const Charset& charset, ByteSpan text) {
  const ByteRange halves = charset.object().last_bytes();
  const auto is_whole = [&](ByteSpan character) {
    return character.size() == 1 || (character.size() == 2 && halves.contains(character[0]) &&
                                     halves.contains(character[1]));
  };
  text::Reader reader(text::ShiftEncoding(charset.shift_bytes()), text);
  while (is_whole(reader.peek())) reader.next();
  return reader.offset();
}

// 16-bit units and escape sequences tell where characters begin, so that only the end of such a
// text can be out of step.
bool has_damage_only_at_end(const Charset& charset) {
  return charset.in_units() || has_switched_runs(charset);
}

// The damaged bytes that a text begins with.
size_t damaged_length(const Charset& charset, ByteSpan text) {
  if (charset.is_shift_sensitive()) {
    // Nobody can tell where the characters begin in what is left of the run.
    const text::ShiftBytes shifts = charset.shift_bytes();
    const auto is_shift = [&](uint8_t byte) { return shifts.contains(byte); };
    return std::find_if(text.begin(), text.end(), is_shift) - text.begin();
  }
  const text::AnyEncoding encoding = charset.encoding();
  const auto leads_nothing = [&](ByteSpan rest) {
    return charset.kind() == EncodingKind::kUtf8 && rest[0] >= 0xC0 &&
           encoding.announced_width(rest) == 1;
  };
  // A row of such bytes goes at once, and so do all those that take_sound() left for their looks.
  const bool is_end_of_part = leads_nothing(text);
  const auto goes_along = [&](ByteSpan rest) {
    return leads_nothing(rest) || (is_end_of_part && utf8::is_continuation(rest[0]));
  };
  size_t length = fitting_width(charset, text, encoding.announced_width(text));
  while (length < text.size() && goes_along(text.subspan(length))) ++length;
  return length;
}

}  // namespace

ByteSpan take_sound(const Charset& charset, ByteSpan& text) {
  if (charset.is_single_byte()) return take(text, text.size());
  if (charset.is_shift_sensitive()) return take(text, length_in_step(charset, text));
  const bool is_utf8 = charset.kind() == EncodingKind::kUtf8;
  if (is_utf8) {
    const ByteSpan rest = text.subspan(ascii_length(text));
    if (rest.empty() || text::well_shaped_run(charset, rest).bytes == rest.size()) {
      return take(text, text.size());
    }
  }
  const bool walks = !has_damage_only_at_end(charset);
  size_t length = walks ? sound_length(charset, text) : text.size();
  if (walks && !is_utf8) return take(text, length);
  // The string functions also take a last byte such as FF in UTF-8 for a cut character.
  const auto whole = [&] { return text::whole_characters(charset, text.first(length)).bytes; };
  while (whole() < length) length = whole();
  return take(text, length);
}

ByteSpan take_damaged(const Charset& charset, ByteSpan& text) {
  const bool takes_all = text.empty() || has_damage_only_at_end(charset);
  return take(text, takes_all ? text.size() : damaged_length(charset, text));
}

}  // namespace tessel::sql
