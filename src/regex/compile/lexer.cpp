/*
 * Decodes the whole pattern into symbols first, and cuts tokens from these on demand. A symbol
 * pairs a code in the program's set with the ASCII character that was written, by which operators
 * are recognised. next() looks ahead through item_at(), which moves nothing, and collects texts in
 * one area, so references hold as long as the lexer does. The bracket state carries a bracket
 * expression over three calls. Running out of room only sets a flag, which the caller must check
 * after the last token.
 */
#include "regex/compile/lexer.h"

#include <tesselcore/regex_program.h>
#include <tesselcore/text_numeral.h>

#include "locale/handle/texts.h"
#include "text/reader.h"
#include "text/writer.h"

namespace tessel::regex {
namespace {

bool is_quantifier(TokenKind kind) {
  return kind == TokenKind::kStar || kind == TokenKind::kPlus || kind == TokenKind::kQuestion ||
         kind == TokenKind::kInterval;
}

// An empty result means that the letter names no class, which escape_at() relies on. The others
// read like the inside of a bracket expression, so that \d can become the same kind of list as
// [[:digit:]].
std::string_view members_of_class(char letter) {
  switch (letter) {
    case 'd': return "[:digit:]";
    case 'D': return "^[:digit:]";
    case 's': return "[:space:]";
    case 'S': return "^[:space:]";
    case 'w': return "[:alnum:]_";
    case 'W': return "^[:alnum:]_";
    default: return {};
  }
}

}  // namespace

Lexer::Lexer(ByteSpan pattern, const lxhnd& source, const lxhnd& handle, bool ignores_blanks,
             lxglo& glo)
    : charset_(handle, glo), handle_(handle), glo_(glo), ignores_blanks_(ignores_blanks) {
  // One and the same handle means one set, and nothing to convert.
  if (&source != &handle) {
    read_converted(pattern, source);
    return;
  }
  text::AnyReader reader(charset_.encoding(), pattern, text::Ending::kNul);
  // A character takes at least one byte and lxregcomp2() admits no more than kCapacity bytes, so
  // the bound cuts nothing off.
  for (ByteSpan character; length_ < kCapacity && !(character = reader.next()).empty();) {
    pattern_[length_++] = {code_of(character), ascii_of(charset_, character)};
  }
}

// The syntax is that of the pattern as it was written: what stands in for a character that the
// program's set lacks, such as a question mark, is no operator.
void Lexer::read_converted(ByteSpan pattern, const lxhnd& source) {
  const Charset from(source, glo_);
  text::AnyReader reader(from.encoding(), pattern, text::Ending::kNul);
  while (!reader.peek().empty()) {
    // One ASCII character, or a run of others, which keeps the halves of a pair together.
    const char ascii = ascii_of(from, reader.peek());
    Bytes piece;
    text::TextWriter writer(piece, sizeof piece, from.shift_bytes());
    do {
      writer.put(reader.next());
    } while (ascii == kNotAscii && !reader.peek().empty() &&
             ascii_of(from, reader.peek()) == kNotAscii);
    writer.close();

    Bytes converted;
    const size_t length =
        locale::convert_bytes(converted, locale::charset_of(handle_, glo_), writer.written(),
                              locale::charset_of(source, glo_), glo_);
    text::AnyReader result(charset_.encoding(), byte_span(converted, length));
    for (ByteSpan character; !(character = result.next()).empty();) {
      overflowed_ |= length_ == kCapacity;
      // All symbols of a piece get the ASCII value of its source. A question mark that replaces a
      // lacking character is thus stored as kNotAscii.
      if (!overflowed_) pattern_[length_++] = {code_of(character), ascii};
    }
  }
}

Token Lexer::next() {
  const size_t text_start = texts_length_;
  // The call before gave the opening bracket. Its text is a token even when empty.
  if (bracket_ == Bracket::kOpened) {
    collect_bracket();
    return {.kind = TokenKind::kText, .text = intern(text_start)};
  }
  if (bracket_ == Bracket::kCollected) {
    bracket_ = Bracket::kOutside;
    ++position_;
    return {TokenKind::kCloseBracket};
  }

  Item item = item_at(position_);
  position_ = item.end;
  switch (item.token.kind) {
    case TokenKind::kOpenBracket: bracket_ = Bracket::kOpened; return item.token;
    case TokenKind::kText: collect_run(); break;
    // An item ends right after its last character, so position_ - 1 is the letter itself, not the
    // backslash.
    case TokenKind::kClass: collect_class(ascii_at(position_ - 1)); break;
    default: return item.token;
  }
  item.token.text = intern(text_start);
  return item.token;
}

// The result points into `buffer`, which must outlive it.
ByteSpan Lexer::narrow(Symbols text, Bytes& buffer) const {
  text::TextWriter writer(buffer, sizeof buffer, charset_.shift_bytes());
  for (const Symbol symbol : text) writer.put(character_of(symbol));
  writer.close();
  return writer.written();
}

Lexer::Item Lexer::item_at(size_t at) const {
  while (ignores_blanks_ && (ascii_at(at) == ' ' || ascii_at(at) == '\n')) ++at;
  // The position stays at the end, so further calls give kEnd again.
  if (at >= length_) return {{TokenKind::kEnd}, at};
  const size_t end = at + 1;
  switch (ascii_at(at)) {
    case '*': return quantifier({TokenKind::kStar}, end);
    case '+': return quantifier({TokenKind::kPlus}, end);
    case '?': return quantifier({TokenKind::kQuestion}, end);
    case '{': return interval_at(end);
    case '[': return {{TokenKind::kOpenBracket}, end};
    case '(': return {{TokenKind::kOpenGroup}, end};
    case ')': return {{TokenKind::kCloseGroup}, end};
    case '|': return {{TokenKind::kBar}, end};
    case '.': return {{TokenKind::kPeriod}, end};
    case '^': return {{TokenKind::kStartAnchor}, end};
    case '$': return {{TokenKind::kEndAnchor}, end};
    case '\\': return escape_at(end);
    default: return {{TokenKind::kText}, end};
  }
}

// `at` is after the backslash, which stands for itself at the end of the pattern.
Lexer::Item Lexer::escape_at(size_t at) const {
  if (at == length_) return {{TokenKind::kText}, at};
  const size_t end = at + 1;
  // Only one digit is read: \12 is back reference 1 and then the text 2. A value of 0 falls
  // through, which makes \0 the ordinary character 0.
  if (end_of_digits(at) > at) {
    const uint32_t group = number(at, end).value_or(0);
    if (group != 0) return {{TokenKind::kBackReference, static_cast<uint8_t>(group)}, end};
  }
  switch (ascii_at(at)) {
    case 'A': return {{TokenKind::kStartAnchor, LXREG_ANCHOR_SUBJECT_START}, end};
    case 'Z': return {{TokenKind::kEndAnchor, LXREG_ANCHOR_LAST_LINE_END}, end};
    case 'z': return {{TokenKind::kEndAnchor, LXREG_ANCHOR_SUBJECT_END}, end};
    default:
      return {{members_of_class(ascii_at(at)).empty() ? TokenKind::kText : TokenKind::kClass}, end};
  }
}

// `at` is after the brace, which is ordinary unless an interval follows.
Lexer::Item Lexer::interval_at(size_t at) const {
  // In a{2,5}? `at` is 2: the lower bound ends at 3, the upper one at 5, where the closing brace
  // is, and quantifier() finds the ? at 6 and returns 7 as the end.
  Token token{TokenKind::kInterval, LXREG_INTERVAL_EXACTLY};
  size_t end = end_of_digits(at);
  const std::optional<uint32_t> lower = number(at, end);
  if (ascii_at(end) == ',') {
    const size_t upper_start = end + 1;
    end = end_of_digits(upper_start);
    const std::optional<uint32_t> upper = number(upper_start, end);
    token.flags = upper ? LXREG_INTERVAL_BETWEEN : LXREG_INTERVAL_AT_LEAST;
    token.upper = upper.value_or(0);
  }
  // Only the brace becomes text here, and reading goes on right behind it, so {,5} is five
  // ordinary characters.
  if (!lower || ascii_at(end) != '}') return {{TokenKind::kText}, at};
  token.lower = *lower;
  return quantifier(token, end + 1);
}

Lexer::Item Lexer::quantifier(Token token, size_t end) const {
  // The ? must follow directly, even when blanks are ignored: in "a* ?" it is a quantifier of its
  // own.
  if (ascii_at(end) != '?') return {token, end};
  token.flags |= LXREG_INTERVAL_LAZY;
  return {token, end + 1};
}

size_t Lexer::end_of_digits(size_t at) const {
  // Some sets have no classes.
  const auto is_digit = [&](size_t place) {
    return ascii::is_digit(ascii_at(place)) ||
           (charset_.class_of(character_of(pattern_[place])) & LX_CLASS_DIGIT) != 0;
  };
  while (at < length_ && is_digit(at)) ++at;
  return at;
}

// Nothing for no digits, for too many, and for those of a script that has no value in this set.
std::optional<uint32_t> Lexer::number(size_t start, size_t end) const {
  if (start == end) return std::nullopt;
  Bytes buffer;
  const ByteSpan digits = narrow({pattern_ + start, end - start}, buffer);
  const sb4 value = lxsCnvNumStrToInt(digits.data(), digits.size(),
                                      LX_NUMERAL_DECIMAL | LX_NUMERAL_RANGE_UB4, &handle_, &glo_);
  // The value counts only if the conversion used up all the bytes.
  const bool whole =
      locale::status(glo_) == LX_STATUS_OK && locale::results(glo_).lxlocbrd == digits.size();
  // A failed conversion merely means that there is no number, so its status must not stay behind
  // for the caller.
  locale::set_status(glo_, LX_STATUS_OK);
  return whole ? std::optional<uint32_t>(value) : std::nullopt;
}

void Lexer::collect_run() {
  append(pattern_[position_ - 1]);
  for (Item item = item_at(position_); item.token.kind == TokenKind::kText;) {
    const Item following = item_at(item.end);
    // Leaves the last character for the next token, as a quantifier applies to it alone. In abc*
    // the run takes a and b; at c the following item is the star, so the next call gives c by
    // itself.
    if (is_quantifier(following.token.kind)) break;
    position_ = item.end;
    append(pattern_[position_ - 1]);
    item = following;
  }
}

void Lexer::collect_class(char letter) {
  for (const char member : members_of_class(letter)) {
    append({code_of(charset_.from_unicode(member)), member});
  }
}

void Lexer::collect_bracket() {
  size_t end = position_;
  if (ascii_at(end) == '^') ++end;
  // A ] in first place, or right after the ^, is a member: []a] has the text ]a. Since the symbols
  // are read directly here, blanks are kept and a backslash escapes nothing.
  if (ascii_at(end) == ']') ++end;
  while (end < length_ && ascii_at(end) != ']') end = end_of_inner_bracket(end);
  // Without a closing bracket the text runs to the end of the pattern, and the next token is kEnd,
  // from which the parser reports the error.
  bracket_ = end < length_ ? Bracket::kCollected : Bracket::kOutside;
  while (position_ < end) append(pattern_[position_++]);
}

// The end of the [:name:], [=x=] or [.x.] at `at`; else that of the one character there.
size_t Lexer::end_of_inner_bracket(size_t at) const {
  const char delimiter = ascii_at(at + 1);
  const bool opens =
      ascii_at(at) == '[' && (delimiter == ':' || delimiter == '=' || delimiter == '.');
  const size_t content = at + 2;
  for (size_t end = content; opens && end < length_; ++end) {
    if (ascii_at(end) != delimiter) continue;
    if (ascii_at(end + 1) == ']') return end + 2;
    // A delimiter in first place may be the content itself: in [===] the one at `content` is
    // passed over, and the next, before the ], closes it.
    if (end > content) return end + 1;
  }
  return at + 1;
}

void Lexer::append(Symbol symbol) {
  // Further symbols are dropped and the flag stays set; parse() then returns
  // LXREG_ERROR_TOO_COMPLEX.
  overflowed_ |= texts_length_ == kCapacity;
  if (!overflowed_) texts_[texts_length_++] = symbol;
}

// The first place in the area that reads like the text just collected.
TextReference Lexer::intern(size_t start) const {
  const Symbol* end = texts_ + texts_length_;
  // The search succeeds at `start` at the latest, and an empty text gives start 0. Equal
  // references make equal terms, which the expression store then shares.
  const Symbol* first = std::search(texts_, end, texts_ + start, end);
  return {static_cast<uint16_t>(first - texts_), static_cast<uint16_t>(texts_length_ - start)};
}

}  // namespace tessel::regex
