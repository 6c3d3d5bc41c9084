/*
 * Writes text, digits and repeated signs to the caller's buffer, as bytes of the alphabet's set or
 * as UTF-16 units made from UTF-8. Where form and room allow, they are stored directly at the
 * writer's position, which is then advanced. The rest goes character by character through put().
 * Only append_characters() sets `overflowed_`, so the direct paths must check the room first and
 * leave what does not fit to it.
 */
#include "date/characters/output.h"

#include "base/utf8.h"
#include "text/reader.h"
#include "text/utf16_adapter.h"

namespace tessel::date {

bool TextOutput::put(ByteSpan character) {
  if (form_ == OutputForm::kBytes) return writer_.put(character);
  lxuchar unit = kReplacementCharacter;
  text::utf8_to_units(character, {&unit, 1});
  if (form_ == OutputForm::kUtf16) unit = byte_swapped(unit);
  return writer_.append(byte_span(&unit, sizeof unit));
}

// Writes what `text` begins with of characters of one to three bytes, as far as it fits, as units.
// Returns its length.
size_t TextOutput::append_units(ByteSpan text) {
  uint8_t* const place = writer_.position();
  const size_t most = writer_.room() / sizeof(lxuchar);
  const bool big_endian = form_ == OutputForm::kUtf16;
  size_t units = 0;
  size_t end = 0;
  for (; units < most && end < text.size(); ++units) {
    lxuchar unit = text[end];
    size_t width = 1;
    if (unit >= 0x80) {
      width = unit < 0xE0 ? 2 : 3;
      // Bytes from 0x80 to 0xC1 begin no character, and those from 0xF0 on begin one that needs
      // two units. The loop stops there and leaves the rest to the caller.
      if (unit < 0xC2 || unit >= 0xF0 || width > text.size() - end) break;
      unit = width == 2 ? utf8::bits_of_two(&text[end]) : utf8::bits_of_three(&text[end]);
    }
    store<lxuchar>(place + units * sizeof unit, big_endian ? byte_swapped(unit) : unit);
    end += width;
  }
  writer_.advance(units * sizeof(lxuchar));
  return end;
}

bool TextOutput::append_characters(ByteSpan text) {
  if (stores_units_) {
    text = text.subspan(append_units(text));
    if (text.empty()) return true;
  }
  text::Reader reader(alphabet_.charset().encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if (put(character)) continue;
    // The characters already written stay, so the text is cut between characters.
    overflowed_ = true;
    return false;
  }
  return true;
}

bool TextOutput::append_digit_characters(uint32_t value, size_t count) {
  if (stores_units_ && count <= room_for_basic()) {
    // On a little-endian machine '5' shifted to 0x3500 is stored as the bytes 00 35, which is
    // big-endian order.
    const unsigned shift = form_ == OutputForm::kUtf16 ? 8 : 0;
    uint8_t* const place = writer_.position();
    // Filling from the right pads with zeros and drops higher digits: with a count of 2, 7 gives
    // 07 and 1582 gives 82.
    for (size_t at = count; at-- > 0; value /= 10) {
      store<lxuchar>(place + at * sizeof(lxuchar), ('0' + value % 10) << shift);
    }
    writer_.advance(count * sizeof(lxuchar));
    return true;
  }
  uint8_t digits[10];
  store_decimal(digits, value, count, alphabet_.native('0'));
  return append_characters({digits, count});
}

bool TextOutput::append_basic(std::string_view characters) {
  for (const char character : characters) {
    const uint8_t byte = alphabet_.native(character);
    if (!append({&byte, 1})) return false;
  }
  return true;
}

bool TextOutput::repeat_basic(char character, size_t count) {
  const uint8_t byte = alphabet_.native(character);
  if (is_plain_ && count <= writer_.room()) {
    std::fill_n(writer_.position(), count, byte);
    writer_.advance(count);
    return true;
  }
  if (form_ != OutputForm::kBytes && count <= room_for_basic()) {
    const lxuchar unit = form_ == OutputForm::kUtf16 ? byte_swapped<lxuchar>(byte) : byte;
    return writer_.repeat(byte_span(&unit, sizeof unit), count);
  }
  // One at a time, as many as fit are still written before the first failure.
  for (; count > 0; --count) {
    if (!append_basic({&character, 1})) return false;
  }
  return true;
}

size_t TextOutput::room_for_basic() const {
  if (form_ != OutputForm::kBytes) return writer_.room() / sizeof(lxuchar);
  // In double-byte mode a shift byte must come before the first basic character.
  return writer_.room() - (writer_.shifted() ? 1 : 0);
}

void TextOutput::terminate() const {
  // A copy is terminated, so the size and shift state of `writer_` stay as they are.
  text::TextWriter after = writer_;
  after.terminate(form_ == OutputForm::kBytes ? alphabet_.charset().nul_width() : sizeof(lxuchar));
}

}  // namespace tessel::date
