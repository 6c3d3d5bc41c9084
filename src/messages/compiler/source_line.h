// One line of a message source: its kind, and the message or the class names that it holds.
#pragma once

#include "messages/format.h"
#include "text/charset.h"
#include "text/reader.h"
#include "text/switched_runs.h"
#include "text/writer.h"

namespace tessel::messages {

enum class LineKind { kSkipped, kClass, kMessage };

struct ParsedMessage {
  Record record;  // its key is the whole number
  bool cut;       // the text was too long
};

class LineParser {
 public:
  // For a null language, texts are taken byte by byte.
  LineParser(const lxhnd* language, lxglo* glo, uint8_t escape, bool wide);

  LineKind kind_of(const char* line) const;

  // Stores the text in LMS_MAX_TEXT_SIZE bytes. Prints its own warnings, but not a syntax error.
  std::optional<ParsedMessage> parse_message(const char* line, char* text) const;

 private:
  text::AnyReader reader_of(const char* line) const;
  bool only_spaces(text::AnyReader reader) const;
  uint32_t unescape(text::AnyReader& reader) const;
  bool parse_text(const char* start, char* text, ParsedMessage& message) const;
  // The text up to its closing quote, as far as it fits.
  bool unquote(const char* start, text::TextWriter& writer, ParsedMessage& message) const;

  const lxhnd* language_;
  lxglo* glo_;
  std::optional<text::Charset> charset_;  // none: byte by byte
  text::SwitchedRuns switched_runs_;
  uint8_t escape_;
  bool wide_;
};

// Appends the names of a class line, after its "/c", at `out` and counts them in the record.
void add_class_names(const char* names, Record& record, char* out, size_t room);

void warn_of_cut(uint32_t number);

}  // namespace tessel::messages
