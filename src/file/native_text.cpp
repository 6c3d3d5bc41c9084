#include "file/native_text.h"

#include <tesselcore/convert.h>

#include "locale/handle/texts.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::file {
namespace {

bool is_ascii(const text::Charset& charset, ByteSpan text) {
  text::Reader reader(charset.encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if (charset.to_unicode(character) >= 0x80) return false;
  }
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
    encoding_ = charset.encoding();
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
  if (!bytes_.resize(units.size())) return false;
  bytes_.truncate(
      locale::to_ascii({bytes_.data(), bytes_.size()}, units, *language.handle(), *language.area())
          .size());
  return true;
}

bool NativeText::copy(ByteSpan text) {
  if (!bytes_.append(as_text(text))) return false;
  if (!encoding_.shift_bytes().used) return true;
  text::Reader reader(encoding_, text);
  reader.pass();
  return !reader.shifted() || bytes_.push_back(static_cast<char>(encoding_.shift_bytes().in));
}

size_t NativeText::scan(std::string_view text, char separator, bool first) const {
  size_t found = std::string_view::npos;
  text::Reader reader(encoding_, byte_span(text));
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    if (const ByteSpan run = switched_runs_.at(reader); !run.empty()) character = run;
    if (character.size() != 1 || character[0] != separator) continue;
    found = reader.offset();
    if (first) break;
  }
  return found;
}

}  // namespace tessel::file
