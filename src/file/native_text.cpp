/*
 * Turns a caller's text into the terminated bytes that the system takes, and finds separators in
 * such bytes. Everything starts with take(), which learns the language, cuts the text at its
 * terminator and then converts UTF-16 or copies the bytes. Later searches go by the character set
 * that it keeps, so they and view() need a take() that has succeeded.
 */
#include "file/native_text.h"

#include <tesselcore/convert.h>

#include <algorithm>

#include "locale/handle/texts.h"
#include "text/damage.h"

namespace tessel::file {
namespace {

bool is_ascii(const text::Charset& charset, ByteSpan text) {
  text::Reader reader(charset.encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if (charset.to_unicode(character) >= 0x80) return false;
  }
  // The loop also stops where the reader yields no character; short of the end, that refuses the
  // text.
  return reader.at_end();
}

}  // namespace

bool NativeText::take(const Step& step, const char* routine, const void* text, size_t length) {
  NameLanguage language;
  if (!language.bind(step)) return false;
  const text::Charset charset(*language.handle(), *language.area());
  const ByteSpan source = text::before_nul(text::input_span(text, length), charset.nul_width());
  if (charset.in_units() && !is_ascii(charset, source)) {
    // A replacement character would make one name of several.
    step.fail(kErrorLanguage, "a file name in UTF-16 must be made of ASCII characters");
    return false;
  }
  if (!charset.in_units()) {
    charset_ = charset;
    switched_runs_ = text::SwitchedRuns(charset);
    bytewise_ = locale::text_traits(*language.handle()).compares_bytes();
  }
  if ((charset.in_units() ? convert(source, language) : copy(source)) && bytes_.push_back('\0')) {
    return true;
  }
  step.fail(kErrorOutOfMemory, routine);
  return false;
}

bool NativeText::convert(ByteSpan units, const NameLanguage& language) {
  if (units.empty()) return true;
  // Room for two bytes a character, of which ASCII needs one: a.b comes as 6 bytes and is cut to
  // 3.
  if (!bytes_.resize(units.size())) return false;
  bytes_.truncate(
      locale::to_ascii({bytes_.data(), bytes_.size()}, units, *language.handle(), *language.area())
          .size());
  return true;
}

bool NativeText::copy(ByteSpan text) {
  if (!bytes_.append(as_text(text))) return false;
  if (!charset_.shift_bytes().used) return true;
  text::Reader reader(charset_.encoding(), text);
  reader.pass();
  // Left shifted, the text would draw a slash that is appended later into its last run.
  return !reader.shifted() || bytes_.push_back(static_cast<char>(charset_.shift_bytes().in));
}

// Goes from the front even for the last separator, because only so is it known where a character
// starts. In a/b/c the first is at 1 and the last at 3.
size_t NativeText::scan(std::string_view text, char separator, bool first) const {
  size_t found = std::string_view::npos;
  text::Reader reader(charset_.encoding(), byte_span(text));
  while (!reader.at_end() && !(first && found != std::string_view::npos)) {
    const size_t width = width_at(reader);
    if (width == 1 && text[reader.offset()] == separator) found = reader.offset();
    reader.advance(width);
  }
  return found;
}

// Of the character or the run that the reader stands on.
size_t NativeText::width_at(const text::AnyReader& reader) const {
  if (const ByteSpan run = switched_runs_.at(reader); !run.empty()) return run.size();
  const ByteSpan character = reader.peek();
  const bool is_sound =
      !character.empty() && charset_.to_unicode(character) != kReplacementCharacter;
  if (is_sound) return character.size();
  const ByteSpan rest = reader.rest();
  const size_t announced = charset_.encoding(reader.shifted()).announced_width(rest);
  // The limit matters for a character cut at the end, when more bytes are announced than are left.
  return std::min(rest.size(), text::damaged_width(charset_.object(), announced, rest));
}

}  // namespace tessel::file
