#include "description/lexer.h"

#include <cctype>

namespace tessel::description {

Lexer::Lexer(MutableByteSpan text, const lxhnd& language, lxglo& glo)
    : text_(text),
      charset_(language, glo),
      reader_(charset_.encoding(), text),
      bytewise_(locale::text_traits(language).compares_bytes() &&
                locale::text_traits(language).is_ascii_based()) {}

// A character that the end cuts off is one all the same.
ByteSpan Lexer::character() const {
  const ByteSpan whole = reader_.peek();
  return whole.empty() ? reader_.rest() : whole;
}

char Lexer::kind() const {
  const ByteSpan bytes = reader_.peek();
  if (bytes.empty()) return reader_.at_end() ? kEnd : kUnprintable;
  const char ascii = ascii_of(charset_, bytes);
  if (ascii == ' ' || ascii == '\t' || ascii == '\n' || ascii == '\0') return kBlank;
  if (std::string_view("\"#(),=").find(ascii) != std::string_view::npos) return ascii;
  if (bytewise_) return std::isprint(bytes[0]) != 0 ? kPrintable : kUnprintable;
  const uint16_t classes = charset_.class_of(bytes);
  if ((classes & LX_CLASS_PRINTING_BLANK) != 0) return kBlank;
  return (classes & LX_CLASS_PRINTABLE) != 0 ? kPrintable : kUnprintable;
}

void Lexer::skip_line() {
  while (!reader_.at_end() && !is_at('\n')) advance();
  advance();
}

char Lexer::skip() {
  for (;;) {
    const char next = kind();
    if (next == kBlank) {
      advance();
    } else if (next == '#') {
      skip_line();
    } else {
      return next;
    }
  }
}

char Lexer::step_and_skip() {
  advance();
  return skip();
}

bool Lexer::pass_continuation() {
  if (!is_at('\\')) return false;
  const text::AnyReader at_backslash = reader_;
  advance();
  const bool is_printing_blank = kind() == kBlank && !is_at('\t') && !is_at('\n') && !is_at('\0');
  if (kind() == kPrintable || is_printing_blank) {
    reader_ = at_backslash;
    return false;
  }
  skip_line();
  return true;
}

// The token is written behind the reader, which never looks back.
sword Lexer::read_token(std::string_view& token) {
  // The reader has passed the shift byte that a double-byte character needs before it.
  const auto unkept_from = [this] {
    const size_t at = reader_.offset();
    return at - (reader_.shifted() && text_[at - 1] == charset_.shift_bytes().out ? 1 : 0);
  };
  size_t from = unkept_from();
  const size_t start = from;
  size_t end = start;
  const auto keep = [&] {
    advance();
    copy_bytes(&text_[end], text_.subspan(from, reader_.offset() - from));
    end += reader_.offset() - from;
    from = reader_.offset();
  };

  has_read_token_ = true;
  const bool is_quoted = kind() == '"';
  if (is_quoted) keep();
  for (;;) {
    if (pass_continuation()) {
      from = unkept_from();
    } else if (is_quoted ? kind() != '"' && kind() != kEnd : kind() == kPrintable) {
      keep();
    } else {
      break;
    }
  }
  if (is_quoted && kind() == kEnd) return LCD_UNCLOSED_QUOTE;
  if (is_quoted) keep();
  token = as_text(text_.subspan(start, end - start));
  return 0;
}

// A token, which may be the first of a list.
sword Lexer::read_value(std::string_view& token) {
  if (kind() == '(') {
    if (in_list_) return LCD_NESTED_LIST;
    if (step_and_skip() == kEnd) return LCD_VALUE_EXPECTED;
    in_list_ = true;
  }
  return read_token(token);
}

// Leaves the token absent where the item has none.
sword Lexer::read_first_token(std::string_view& token) {
  char next = skip();
  if (next == kEnd) return LCD_END_OF_TEXT;
  const bool after_comma = next == ',';
  if (after_comma && has_read_token_) next = step_and_skip();
  if (next == '(' || next == '"' || next == kPrintable) return read_value(token);
  return after_comma ? LCD_VALUE_EXPECTED : 0;
}

sword Lexer::read_assignment(std::string_view keyword, Item& item) {
  if (keyword.data() == nullptr) return LCD_NO_KEYWORD;
  if (in_list_) return LCD_KEYWORD_IN_LIST;
  advance();
  if (reader_.at_end()) return LCD_ENDS_IN_EQUALS;
  if (skip() == kEnd) return LCD_VALUE_EXPECTED;
  item.number = 0;
  item.keyword = keyword_ = keyword;
  return read_value(item.value);
}

sword Lexer::next(Item& item) {
  std::string_view first;
  if (const sword status = read_first_token(first)) return status;
  const char following = skip();
  if (following == '=') {
    if (const sword status = read_assignment(first, item)) return status;
  } else {
    item = {in_list_ && keyword_.data() != nullptr ? 0 : counter_, keyword_, first};
    if (following == '"' || following == '(' || following == kUnprintable) return LCD_BAD_CHARACTER;
  }
  if (skip() == ')') {
    if (!in_list_) return LCD_UNOPENED_LIST;
    advance();
    in_list_ = false;
  }
  if (!in_list_) ++counter_;
  return 0;
}

}  // namespace tessel::description
