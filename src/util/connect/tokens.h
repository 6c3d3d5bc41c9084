// Cuts a connect string into tokens.
#pragma once

#include "util/connect/characters.h"

namespace tessel::util {

enum class TokenKind { kEnd, kWord, kAs, kEdition, kSlash, kAt };

struct Token {
  TokenKind kind = TokenKind::kEnd;
  Characters text;
  bool is_quoted = false;  // the text has both its quotes
  ub4 failure = 0;         // an LMX_CONNECT_* code; the token is then of no use

  // `word` is in lower case.
  bool is(std::string_view word) const;
  bool is_in_any_case(std::string_view word) const;
};

// What the parser has seen that changes the meaning of a character.
struct Surroundings {
  bool in_service = false;
  bool slash_seen = false;
};

// A copy reads ahead without disturbing the original.
class Tokenizer {
 public:
  Tokenizer(Characters text, bool single_byte) : rest_(text), single_byte_(single_byte) {}

  Token next(Surroundings where);
  bool next_begins_with(char ascii);

 private:
  void skip_spaces();
  bool ends_word(const Character& character, Surroundings where) const;
  size_t word_length(Surroundings where) const;
  // These two give 0 when the closing character is missing.
  size_t quoted_length(Surroundings where) const;
  size_t parenthesised_length() const;
  TokenKind kind_of(const Token& token, Surroundings where) const;

  Characters rest_;
  bool single_byte_;
  TokenKind previous_ = TokenKind::kWord;
};

}  // namespace tessel::util
