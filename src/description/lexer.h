// Cuts a description into items, in one pass and without memory of its own: a token that is spread
// over continuation lines is squeezed together where it stands.
#pragma once

#include <tesselcore/description.h>

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::description {

// A text that is absent has no data.
struct Item {
  ub4 number = 0;
  std::string_view keyword;
  std::string_view value;
};

class Lexer {
 public:
  Lexer(MutableByteSpan text, const lxhnd& language, lxglo& glo);

  // 0, LCD_END_OF_TEXT or an error. After an error `item` is the last one, or as much of the next
  // as is known.
  sword next(Item& item);

 private:
  // What the next character is: one of these, or the special character itself.
  enum Kind : char { kEnd, kBlank, kPrintable, kUnprintable };

  ByteSpan character() const;
  char kind() const;
  void advance() { reader_.advance(character()); }
  bool is_at(char ascii) const { return ascii_of(charset_, reader_.peek()) == ascii; }

  void skip_line();
  // These skip blanks and comments, the second after one character, and return kind().
  char skip();
  char step_and_skip();

  bool pass_continuation();
  sword read_token(std::string_view& token);
  sword read_value(std::string_view& token);
  sword read_first_token(std::string_view& token);
  sword read_assignment(std::string_view keyword, Item& item);

  MutableByteSpan text_;
  text::Charset charset_;
  text::AnyReader reader_;
  bool bytewise_;
  bool has_read_token_ = false;
  bool in_list_ = false;
  ub4 counter_ = 1;
  std::string_view keyword_;
};

}  // namespace tessel::description
