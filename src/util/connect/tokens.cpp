#include "util/connect/tokens.h"

#include <tesselcore/connect_string.h>

#include <algorithm>

#include "base/ascii.h"

namespace tessel::util {

bool Token::is(std::string_view word) const {
  return std::equal(text.begin(), text.end(), word.begin(), word.end(),
                    [](const Character& ours, char theirs) { return ours.ascii == theirs; });
}

bool Token::is_in_any_case(std::string_view word) const {
  return std::equal(
      text.begin(), text.end(), word.begin(), word.end(),
      [](const Character& ours, char theirs) { return ascii::to_lower(ours.ascii) == theirs; });
}

Token Tokenizer::next(Surroundings where) {
  skip_spaces();
  if (rest_.empty()) return {};
  Token token;
  size_t length = 1;
  const char first = rest_[0].ascii;
  if (first == ')') return {.failure = LMX_CONNECT_STRAY_PARENTHESIS};
  if (first == '(') {
    length = parenthesised_length();
    if (length == 0) return {.failure = LMX_CONNECT_OPEN_PARENTHESIS};
  } else if (first == '"' || (first == '\'' && where.in_service)) {
    length = std::max<size_t>(quoted_length(where), 1);
    token.is_quoted = length > 1;
  } else if (!ends_word(rest_[0], where)) {
    length = word_length(where);
  }
  token.text = rest_.first(length);
  rest_ = rest_.subspan(length);
  token.kind = kind_of(token, where);
  previous_ = token.kind;
  return token;
}

bool Tokenizer::next_begins_with(char ascii) {
  skip_spaces();
  return !rest_.empty() && rest_[0].ascii == ascii;
}

void Tokenizer::skip_spaces() {
  while (!rest_.empty() && (rest_[0].is_space || rest_[0].ascii == ' ' || rest_[0].ascii == '\t')) {
    rest_ = rest_.subspan(1);
  }
}

bool Tokenizer::ends_word(const Character& character, Surroundings where) const {
  switch (character.ascii) {
    case ' ':
    case '\t': return true;
    case '/': return !(where.in_service && where.slash_seen);
    case '@': return !where.in_service;
    case '=': return previous_ != TokenKind::kSlash && previous_ != TokenKind::kAt;
    default: return character.is_space && !single_byte_;
  }
}

size_t Tokenizer::word_length(Surroundings where) const {
  size_t end = 0;
  while (end < rest_.size() && !ends_word(rest_[end], where)) {
    end += where.in_service && rest_[end].ascii == '\\' ? 2 : 1;
  }
  return std::min(end, rest_.size());
}

size_t Tokenizer::quoted_length(Surroundings where) const {
  for (size_t at = 1; at < rest_.size(); ++at) {
    if (rest_[at].ascii == rest_[0].ascii) return at + 1;
    if (where.in_service && rest_[at].ascii == '\\') ++at;
  }
  return 0;
}

size_t Tokenizer::parenthesised_length() const {
  size_t depth = 0;
  for (size_t at = 0; at < rest_.size(); ++at) {
    if (rest_[at].ascii == '(') ++depth;
    if (rest_[at].ascii == ')' && --depth == 0) return at + 1;
  }
  return 0;
}

TokenKind Tokenizer::kind_of(const Token& token, Surroundings where) const {
  if (token.is("/")) return TokenKind::kSlash;
  if (token.is("@") && !where.in_service) return TokenKind::kAt;
  if (token.is_in_any_case("as") && !where.in_service) return TokenKind::kAs;
  const bool is_edition = single_byte_ ? token.is_in_any_case("edition") : token.is("edition");
  return is_edition ? TokenKind::kEdition : TokenKind::kWord;
}

}  // namespace tessel::util
