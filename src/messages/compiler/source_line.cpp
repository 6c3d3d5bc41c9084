#include "messages/compiler/source_line.h"

#include <tesselcore/convert.h>

#include <cstdio>

#include "base/decimal.h"
#include "locale/handle/texts.h"
#include "locale/objects.h"

namespace tessel::messages {
namespace {

constexpr char kQuote = '"';
constexpr size_t kKeptDigits = 9;

void skip_spaces(const char*& line) {
  while (ascii::is_space(*line)) ++line;
}

// These two pass spaces first.
bool take(const char*& line, char expected) {
  skip_spaces(line);
  if (*line != expected) return false;
  ++line;
  return true;
}

std::optional<uint32_t> take_number(const char*& line) {
  skip_spaces(line);
  const std::string_view digits(line, leading_digits(line).count);
  if (digits.empty()) return std::nullopt;
  line += digits.size();
  return static_cast<uint32_t>(leading_digits(digits.substr(0, kKeptDigits)).value);
}

}  // namespace

LineParser::LineParser(const lxhnd* language, lxglo* glo, uint8_t escape, bool wide)
    : language_(language), glo_(glo), escape_(escape), wide_(wide) {
  if (language != nullptr && text::encoding_kind(*language) != text::EncodingKind::kSingleByte) {
    charset_.emplace(*language, *glo);
    switched_runs_ = text::SwitchedRuns(*charset_);
  }
}

text::AnyReader LineParser::reader_of(const char* line) const {
  const text::AnyEncoding encoding =
      charset_ ? charset_->encoding() : text::AnyEncoding(text::EncodingKind::kSingleByte, nullptr);
  return {encoding, text::before_nul(text::input_span(line, SIZE_MAX), encoding.nul_width())};
}

bool LineParser::only_spaces(text::AnyReader reader) const {
  for (ByteSpan character; !(character = reader.next()).empty();) {
    const bool is_space = ascii::is_space(code_of(character)) ||
                          (charset_ && (charset_->class_of(character) & LX_CLASS_SPACE) != 0);
    if (!is_space) return false;
  }
  return reader.at_end();
}

LineKind LineParser::kind_of(const char* line) const {
  if (line[0] == '/') return line[1] == 'c' ? LineKind::kClass : LineKind::kSkipped;
  const char* rest = line;
  skip_spaces(rest);
  const bool is_blank = line[0] == '\0' || *rest == '\0' || only_spaces(reader_of(line));
  return line[0] == '#' || is_blank ? LineKind::kSkipped : LineKind::kMessage;
}

std::optional<ParsedMessage> LineParser::parse_message(const char* line, char* text) const {
  const std::optional<uint32_t> number = take_number(line);
  if (!number) return std::nullopt;
  if (*number > (wide_ ? uint32_t{LMS_MAX_NUMBER} : kHalfSize - 1)) {
    std::fputs("Maximum message number exceeded\n", stderr);
    return std::nullopt;
  }
  if (!take(line, ',')) return std::nullopt;
  const std::optional<uint32_t> auxiliary_number = take_number(line);
  if (!auxiliary_number || !take(line, ',') || !take(line, kQuote)) return std::nullopt;

  ParsedMessage message = {{*number, static_cast<uint16_t>(*auxiliary_number)}};
  if (!parse_text(line, text, message)) return std::nullopt;
  if (message.cut) warn_of_cut(*number);
  return message;
}

// What the escape character, just read, stands for together with the character after it.
uint32_t LineParser::unescape(text::AnyReader& reader) const {
  text::AnyReader after = reader;
  const uint32_t code = code_of(after.next());
  // A quote that only spaces follow closes the text, which so may end in the escape character.
  if (code != 'n' && code != 't' && (code != kQuote || only_spaces(after))) return escape_;
  reader = after;
  return code == 'n' ? '\n' : code == 't' ? '\t' : kQuote;
}

bool LineParser::parse_text(const char* start, char* text, ParsedMessage& message) const {
  if (!switched_runs_.occur()) {
    text::TextWriter writer(text, LMS_MAX_TEXT_SIZE,
                            charset_ ? charset_->shift_bytes() : text::ShiftBytes{});
    return unquote(start, writer, message);
  }
  // Only a whole text can be cut, since its end depends on the sequences before it.
  char whole[LMS_SOURCE_LINE_SIZE];
  text::TextWriter writer(whole, sizeof whole);
  if (!unquote(start, writer, message)) return false;
  message.cut = message.cut || writer.size() > LMS_MAX_TEXT_SIZE;
  message.record.length = locale::copy_characters(mutable_byte_span(text, LMS_MAX_TEXT_SIZE),
                                                  writer.written(), *language_, *glo_);
  return true;
}

bool LineParser::unquote(const char* start, text::TextWriter& writer,
                         ParsedMessage& message) const {
  text::AnyReader reader = reader_of(start);
  writer.keep_room_to_close();
  for (;;) {
    if (const ByteSpan run = switched_runs_.at(reader); !run.empty()) {
      reader.advance(run);
      message.cut = message.cut || !writer.append(run);
      continue;
    }
    text::Character character(reader.next());
    if (character.empty()) return false;
    const uint32_t code = code_of(character);
    if (code == kQuote) break;
    if (code == escape_) {
      character = text::Character::from_code(unescape(reader), charset_ && charset_->in_units());
    }
    message.cut = message.cut || !writer.put(character);
  }
  writer.close();
  message.record.length = writer.size();
  return only_spaces(reader);
}

void add_class_names(const char* names, Record& record, char* out, size_t room) {
  for (std::string_view rest = names;;) {
    const std::string_view field = rest.substr(0, rest.find(','));
    const auto* start = std::find_if_not(field.begin(), field.end(), ascii::is_space);
    const std::string_view name(start, std::find_if(start, field.end(), ascii::is_space));
    if (!name.empty() && record.length + name.size() < room) {
      out += copy_terminated({out, name.size() + 1}, name) + 1;
      record.length += name.size() + 1;
      ++record.value;
    }
    if (field.size() == rest.size()) return;
    rest.remove_prefix(field.size() + 1);
  }
}

void warn_of_cut(uint32_t number) {
  std::fprintf(stderr, "WARNING: Message %u has been truncated to the maximum length of %u bytes\n",
               number, LMS_MAX_TEXT_SIZE);
}

}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

int lmsgbsl(const lxhnd* language, lxglo* glo) {
  constexpr uint8_t kBackslash = '\\';
  alignas(lxuchar) uint8_t converted = 0;
  const size_t size = lxgcnv(&converted, lxhdtchid(language, glo), 1, &kBackslash,
                             locale::ascii_charset(*glo), 1, glo);
  return size == 1 && !locale::replaced(*glo) ? converted : kBackslash;
}

char* lmsgln(const char* line, void* record, char* text, const lxhnd* language, lxglo* glo,
             int escape, boolean wide) {
  const std::optional<ParsedMessage> message =
      LineParser(language, glo, escape, wide).parse_message(line, text);
  if (!message) return nullptr;
  message->record.write(record, wide);
  return text;
}

boolean lmsgskc(const char** line) {
  if (**line != '/' || *++*line != 'c') return false;
  ++*line;
  return true;
}

ub4 lmsgcln(const char* line, void* record, char* out, size_t room, boolean wide) {
  if (!lmsgskc(&line)) return 0;
  Record names = Record::read(record, wide);
  add_class_names(line, names, out, room);
  names.write(record, wide);
  return names.value;
}
