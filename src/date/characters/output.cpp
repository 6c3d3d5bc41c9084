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

bool TextOutput::append_characters(ByteSpan text) {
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
