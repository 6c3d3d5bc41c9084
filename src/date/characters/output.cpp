#include "date/characters/output.h"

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

// Writes the ASCII that begins `text`, as far as it fits, as units. Returns its length.
size_t TextOutput::append_ascii_units(ByteSpan text) {
  uint8_t* const place = writer_.position();
  const size_t most = std::min(text.size(), writer_.room() / sizeof(lxuchar));
  const size_t ascii_byte = form_ == OutputForm::kUtf16 ? 1 : 0;
  size_t length = 0;
  for (; length < most && text[length] < 0x80; ++length) {
    place[2 * length + ascii_byte] = text[length];
    place[2 * length + 1 - ascii_byte] = 0;
  }
  writer_.advance(length * sizeof(lxuchar));
  return length;
}

bool TextOutput::append_characters(ByteSpan text) {
  if (form_ != OutputForm::kBytes && writer_.written().data() != nullptr) {
    text = text.subspan(append_ascii_units(text));
  }
  text::Reader reader(alphabet_.charset().encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if (put(character)) continue;
    overflowed_ = true;
    return false;
  }
  return true;
}

bool TextOutput::append_digit_characters(uint32_t value, size_t count) {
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
  if (is_plain_ && count <= writer_.room()) {
    std::fill_n(writer_.position(), count, alphabet_.native(character));
    writer_.advance(count);
    return true;
  }
  for (; count > 0; --count) {
    if (!append_basic({&character, 1})) return false;
  }
  return true;
}

size_t TextOutput::room_for_basic() const {
  if (form_ != OutputForm::kBytes) return writer_.room() / sizeof(lxuchar);
  return writer_.room() - (writer_.shifted() ? 1 : 0);
}

void TextOutput::terminate() const {
  text::TextWriter after = writer_;
  after.terminate(form_ == OutputForm::kBytes ? alphabet_.charset().nul_width() : sizeof(lxuchar));
}

}  // namespace tessel::date
