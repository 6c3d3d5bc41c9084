// An operator-precedence parser, without recursion. It reads an operand, and then does what a table
// says for the innermost unfinished construct and the next token, until that calls for an operand.
#include <tesselcore/regex_program.h>

#include "regex/compile/passes.h"

namespace tessel::regex {
namespace {

enum Construct : uint8_t { kPattern, kGroup, kBracket, kAlternation, kConcatenation };

// A row for each Construct, a column for each TokenKind.
//   Z  finish                     & . ^ $ R P  begin a concatenation     |  begin an alternation
//   V  complete an alternation    X  complete a concatenation            * + ? I  quantify
//   )  close a group              ]  close a bracket expression          B to G   errors
constexpr std::string_view kActions[] = {"Z&*+?&C&B|.^$RIP", "D&*+?&F&)|.^$RIP", "E&*+?&]&G|.^$RIP",
                                         "V&*+?&V&V|.^$RIP", "X&*+?&X&XX.^$RIP"};

class Parser {
 public:
  Parser(Lexer& lexer, ExpressionStore& store, lxregex& regex)
      : lexer_(lexer), store_(store), regex_(regex) {}

  sb4 parse(Expression& whole) {
    push(kPattern);
    advance();
    read_operand();
    while (error_ == 0 && action() != 'Z') act();
    whole = operand_;
    return store_.full() || lexer_.overflowed() ? LXREG_ERROR_TOO_COMPLEX : error_;
  }

 private:
  static constexpr size_t kMaxDepth = 256;

  struct Pending {
    Construct construct;
    uint16_t value;  // the left operand, or a group's number
  };

  void advance() { token_ = lexer_.next(); }
  Construct innermost() const { return stack_[depth_ - 1].construct; }
  char action() const { return kActions[innermost()][static_cast<size_t>(token_.kind)]; }
  uint16_t pop() { return stack_[--depth_].value; }

  void push(Construct construct, uint16_t value = 0) {
    if (depth_ == kMaxDepth) {
      error_ = LXREG_ERROR_TOO_COMPLEX;
      return;
    }
    stack_[depth_++] = {construct, value};
  }

  // Makes a term of the current token.
  void take(Kind kind, uint16_t first = 0, uint16_t second = 0) {
    operand_ = store_.make({kind, token_.flags, {first, second}});
    advance();
  }

  void read_operand() {
    for (; token_.kind == TokenKind::kOpenGroup; advance()) push(kGroup, ++regex_.group_count);
    if (token_.kind == TokenKind::kOpenBracket) {
      push(kBracket);
      advance();
    }
    const TextReference text = token_.text;
    switch (token_.kind) {
      case TokenKind::kText:
        return take(innermost() == kBracket ? Kind::kList : Kind::kLiteral, text.start,
                    text.length);
      case TokenKind::kClass: return take(Kind::kList, text.start, text.length);
      case TokenKind::kPeriod: return take(Kind::kAny);
      case TokenKind::kStartAnchor: return take(Kind::kStartAnchor);
      case TokenKind::kEndAnchor: return take(Kind::kEndAnchor);
      case TokenKind::kBackReference:
        if (token_.flags > regex_.group_count) error_ = LXREG_ERROR_BACK_REFERENCE;
        return take(Kind::kBackReference);
      case TokenKind::kEnd:  // a final bar offers no empty alternative
        operand_ = innermost() == kAlternation ? pop() : kEmpty;
        return;
      default: operand_ = kEmpty;
    }
  }

  void act() {
    switch (action()) {
      case '*': return take(Kind::kStar, operand_);
      case '+': return take(Kind::kPlus, operand_);
      case '?': return take(Kind::kQuestion, operand_);
      case 'I': return apply_interval();
      case ')': return close_group();
      case ']': pop(); return advance();
      case 'V': operand_ = store_.either(pop(), operand_); return;
      case 'X': operand_ = store_.then(pop(), operand_); return;
      case 'B': error_ = LXREG_ERROR_UNOPENED_GROUP; return;
      case 'C': error_ = LXREG_ERROR_UNOPENED_BRACKET; return;
      case 'D': error_ = LXREG_ERROR_UNCLOSED_GROUP; return;
      case 'E': error_ = LXREG_ERROR_UNCLOSED_BRACKET; return;
      case 'F':
      case 'G': error_ = LXREG_ERROR_UNUSABLE; return;
      case '|':
        push(kAlternation, operand_);
        advance();
        return read_operand();
      default: push(kConcatenation, operand_); return read_operand();
    }
  }

  void close_group() {
    const uint16_t number = pop();
    if (number <= LXREG_MAX_CAPTURES) {
      const Expression opens = store_.make({Kind::kGroup, LXREG_GROUP_OPENS, {number}});
      const Expression closes = store_.make({Kind::kGroup, LXREG_GROUP_CLOSES, {number}});
      operand_ = store_.then(store_.then(opens, operand_), closes);
    }
    advance();
  }

  // x{m,n} is the reset of a counter, and then a loop over its check and x.
  void apply_interval() {
    if ((token_.flags & LXREG_INTERVAL_BETWEEN) && token_.lower > token_.upper) {
      error_ = LXREG_ERROR_INTERVAL;
    } else if (std::max(token_.lower, token_.upper) > LXREG_MAX_BOUND) {
      error_ = LXREG_ERROR_TOO_COMPLEX;
    }
    const uint16_t counter = regex_.counter_count++;
    const auto lower = static_cast<uint16_t>(token_.lower);
    const auto upper = static_cast<uint16_t>(token_.upper);
    const Expression check = store_.make({Kind::kInterval, token_.flags, {counter, lower, upper}});
    const Expression loop = store_.make(
        {lower > 0 ? Kind::kCountedPlus : Kind::kCountedStar, 0, {store_.then(check, operand_)}});
    operand_ = store_.then(store_.make({Kind::kInterval, LXREG_INTERVAL_RESET, {counter}}), loop);
    advance();
  }

  Lexer& lexer_;
  ExpressionStore& store_;
  lxregex& regex_;
  Token token_;
  Expression operand_ = kEmpty;
  Pending stack_[kMaxDepth];
  size_t depth_ = 0;
  sb4 error_ = 0;
};

}  // namespace

sb4 parse(Lexer& lexer, ExpressionStore& store, lxregex& regex, Expression& whole) {
  return Parser(lexer, store, regex).parse(whole);
}

}  // namespace tessel::regex
