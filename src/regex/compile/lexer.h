// Cuts a pattern into tokens. A run of ordinary characters is one token, but for a last character
// that a quantifier applies to; a bracket expression is three: its brackets and the text between.
//
//   abc*[^x]\d   gives   "ab"  "c"  *  [  "^x"  ]  class "[:digit:]"
#pragma once

#include <optional>

#include "regex/characters.h"

namespace tessel::regex {

// A character of a pattern.
struct Symbol {
  lxwchar code;
  char ascii;  // or kNotAscii

  bool operator==(const Symbol&) const = default;
};

using Symbols = std::span<const Symbol>;

// In the order of the columns of the parser's table.
enum class TokenKind : uint8_t {
  kEnd,
  kText,
  kStar,
  kPlus,
  kQuestion,
  kOpenBracket,
  kCloseBracket,
  kOpenGroup,
  kCloseGroup,
  kBar,
  kPeriod,
  kStartAnchor,
  kEndAnchor,
  kBackReference,
  kInterval,
  kClass
};

// A text that the lexer keeps. Equal texts have equal references.
struct TextReference {
  uint16_t start = 0;
  uint16_t length = 0;
};

struct Token {
  TokenKind kind = TokenKind::kEnd;
  uint8_t flags = 0;  // as those of the arc that it becomes; any quantifier may be lazy
  TextReference text;
  uint32_t lower = 0;  // the bounds of an interval
  uint32_t upper = 0;
};

class Lexer {
 public:
  // `pattern` is in the set of `source`, and its texts are wanted in that of `handle`.
  Lexer(ByteSpan pattern, const lxhnd& source, const lxhnd& handle, bool ignores_blanks,
        lxglo& glo);

  Token next();

  // The texts of all tokens must fit one area, of which a class escape takes some ten characters.
  bool overflowed() const { return overflowed_; }

  Symbols text(TextReference reference) const {
    return {texts_ + reference.start, reference.length};
  }

  // Writes a text in the pattern's set, and returns the part of the buffer that it took.
  using Bytes = uint8_t[LXREG_MAX_PATTERN_BYTES * sizeof(lxwchar)];
  ByteSpan narrow(Symbols text, Bytes& buffer) const;
  Character character_of(Symbol symbol) const {
    return Character::from_code(symbol.code, charset_.in_units());
  }

  const Charset& charset() const { return charset_; }
  const lxhnd& handle() const { return handle_; }
  lxglo& glo() const { return glo_; }

 private:
  static constexpr size_t kCapacity = LXREG_MAX_PATTERN_BYTES;

  enum class Bracket { kOutside, kOpened, kCollected };

  // An operator, or one ordinary character (kText), which is then the last before `end`.
  struct Item {
    Token token;
    size_t end;
  };

  void read_converted(ByteSpan pattern, const lxhnd& source);

  char ascii_at(size_t at) const { return at < length_ ? pattern_[at].ascii : '\0'; }
  Item item_at(size_t at) const;
  Item escape_at(size_t at) const;
  Item interval_at(size_t at) const;
  Item quantifier(Token token, size_t end) const;
  size_t end_of_digits(size_t at) const;
  std::optional<uint32_t> number(size_t start, size_t end) const;

  void collect_run();
  void collect_class(char letter);
  void collect_bracket();
  size_t end_of_inner_bracket(size_t at) const;
  void append(Symbol symbol);
  TextReference intern(size_t start) const;

  const Charset charset_;
  const lxhnd& handle_;
  lxglo& glo_;
  const bool ignores_blanks_;

  Symbol pattern_[kCapacity];
  size_t length_ = 0;
  size_t position_ = 0;
  Bracket bracket_ = Bracket::kOutside;

  Symbol texts_[kCapacity];
  size_t texts_length_ = 0;
  bool overflowed_ = false;
};

}  // namespace tessel::regex
