// The tokens of the parameter syntax, and the report of a syntax error, which quotes the last two.
#include "base/byte_writer.h"
#include "params/read/input.h"

namespace tessel::params {
namespace {

constexpr size_t kShownOfUnclosedText = 10;  // bytes

ByteSpan excerpt_bytes(const lrmexcerpt& token) { return byte_span(token.text, token.length); }

// A terminated copy of the whole characters in a short text.
class Excerpt {
 public:
  Excerpt(const lrmctx& context, ByteSpan text) {
    const size_t length = text::measure(Alphabet(context).charset().encoding(), text).bytes;
    copy_bytes(chars_, text.first(length));
  }
  Excerpt(const lrmctx& context, const lrmexcerpt& token)
      : Excerpt(context, excerpt_bytes(token)) {}

  const char* chars() const { return chars_; }

 private:
  alignas(lxuchar) char chars_[LRM_EXCERPT_SIZE + sizeof(lxuchar)] = {};
};

// Reads one token.
class Lexer {
 public:
  explicit Lexer(lrmread& read)
      : read_(read), context_(context_of(read)), input_(read), text_(input_.alphabet()) {}

  // Null when the read is to end.
  pztoken* next_token() {
    const std::optional<sb2> code = scan();
    if (!code || read_.error != 0) return nullptr;
    auto* token = static_cast<pztoken*>(read_copier(read_).copy({{}, kTokenSize}));
    if (token == nullptr) {
      note_lack_of_memory(read_);
      return nullptr;
    }
    token->code = *code;
    token->long_word = read_.line;
    *static_cast<const char**>(PZ_VALUE(token)) = value_;
    return token;
  }

 private:
  static constexpr size_t kTokenSize = sizeof(pztoken) + sizeof(char*);

  bool has_rule(ub4 flag) const { return has_flag(*read_.descriptor, flag); }
  bool is_comma(const Symbol& c) const { return c.basic == ',' && !has_rule(LRM_PLAIN_COMMAS); }
  bool is_separator(const Symbol& c) const { return c.is(LX_CLASS_SPACE) || is_comma(c); }
  bool starts_comment(const Symbol& c) const {
    return c.basic == '#' && (read_.source == LRM_FROM_FILE || has_rule(LRM_KEEP_COMMENTS));
  }
  bool next_is(char basic) { return input_.peek().basic == basic; }

  std::optional<sb2> scan() {
    for (;;) {
      const Symbol c = input_.take();
      if (c.is_end()) return finish(LRM_TOKEN_END);
      if (is_comma(c) && read_.current_token.length == 0) return refuse_comma(c);
      if (is_separator(c)) continue;
      if (c.basic == '\\' && input_.peek().is(LX_CLASS_SPACE)) {
        while (is_separator(input_.peek())) input_.take();
      } else if (!starts_comment(c)) {
        return scan_from(c);
      } else if (std::exchange(read_.comment_pending, 0) != 0) {
        read_line([this](const Symbol& inside) { keep(inside); });
        return finish(LRM_TOKEN_COMMENT);
      } else {
        read_line([](const Symbol&) {});
      }
    }
  }

  std::optional<sb2> scan_from(const Symbol& first) {
    note_line();
    switch (first.basic) {
      case '"':
      case '\'': return scan_quoted(first.basic);
      case '=': return before_value(punctuation(first));
      case '(': ++read_.depth; return before_value(punctuation(first));
      case ')':
        if (--read_.depth == 0) ++read_.closed_lists;
        look_for_comment(false);
        return punctuation(first);
      case '-':
        if (!starts_flag()) break;
        read_.after_hyphen = 1;
        return punctuation(first);
      default: break;
    }
    return scan_word(first);
  }

  void note_line() { read_.line = read_.ended_lines + 1; }

  bool starts_flag() {
    return read_.source != LRM_FROM_FILE && context_.callbacks == nullptr &&
           !input_.peek().is(LX_CLASS_DIGIT);
  }

  template <typename Visit>
  void read_line(Visit visit) {
    for (Symbol c = input_.take(); !c.is_end() && c.basic != '\n'; c = input_.take()) {
      if (c.basic != '\r' || !next_is('\n')) visit(c);
    }
  }

  // Returns whether a line ended.
  bool skip_white_space() {
    bool line_ended = false;
    while (input_.peek().is(LX_CLASS_SPACE)) line_ended |= input_.take().basic == '\n';
    return line_ended;
  }

  // A comment belongs to a value only if it starts on the same line.
  void look_for_comment(bool line_ended) {
    line_ended |= skip_white_space();
    read_.comment_pending = !line_ended && next_is('#') && has_rule(LRM_KEEP_COMMENTS);
  }

  std::optional<sb2> scan_quoted(char quote) {
    for (;;) {
      const Symbol c = input_.take();
      if (c.is_end()) return refuse_unclosed();
      if (c.basic == quote && !next_is(quote)) break;
      if (c.basic == '\\') {
        scan_quoted_backslash(c);
      } else {
        if (c.basic == quote) input_.take();
        keep(c);
      }
    }
    look_for_comment(false);
    return finish(LRM_TOKEN_QUOTED);
  }

  // In quotes it only joins lines.
  void scan_quoted_backslash(const Symbol& backslash) {
    const Symbol carriage_return = next_is('\r') ? input_.take() : Symbol();
    if (next_is('\n')) {
      input_.take();
    } else {
      keep(backslash);
      keep(carriage_return);
    }
  }

  std::optional<sb2> scan_word(Symbol c) {
    bool in_quotes = false;
    size_t depth = 0;
    for (;; c = input_.take()) {
      if (c.basic == '\\') {
        scan_escape(c);
      } else {
        keep(c);
        if (c.basic == '"') in_quotes = !in_quotes;
        if (c.basic == '(' && !in_quotes) ++depth;
        if (c.basic == ')' && !in_quotes) --depth;
      }
      const Symbol& next = input_.peek();
      if (next.is_end() || (!in_quotes && ends_word(next, depth))) break;
    }
    if (in_quotes) return refuse_unclosed();
    const bool line_ended = is_separator(input_.peek()) && input_.take().basic == '\n';
    if (std::exchange(read_.after_hyphen, 0) != 0) return finish_name();
    look_for_comment(line_ended);
    return finish(next_is('=') ? LRM_TOKEN_KEY : LRM_TOKEN_WORD);
  }

  bool ends_word(const Symbol& c, size_t depth) const {
    return c.basic == '=' || is_separator(c) || (c.basic == ')' && depth == 0) || starts_comment(c);
  }

  // Backslashes stay where they may be part of a path: "C:\ " and "\\host\folder".
  void scan_escape(const Symbol& backslash) {
    const Symbol next = input_.peek();
    if (next.is(LX_CLASS_SPACE) && !ends_in_drive_) {
      skip_white_space();
    } else if (is_special(next.basic)) {
      keep(input_.take());
    } else if (next.basic == '\\') {
      keep(input_.take());
      if (!is_special(input_.peek().basic) && !next_is('\\')) keep(backslash);
    } else {
      keep(backslash);
    }
  }

  void keep(const Symbol& c) {
    text_->put(c.character);
    ends_in_drive_ = ends_in_letter_ && c.basic == ':';
    ends_in_letter_ = c.is(LX_CLASS_LETTER);
  }

  // Makes what has been kept the token's value.
  std::optional<ByteSpan> take_value() {
    const std::optional<ByteSpan> text = text_->finish();
    if (text) value_ = read_copier(read_).copy_text(*text);
    if (value_ != nullptr) return text;
    note_lack_of_memory(read_);
    return std::nullopt;
  }

  std::optional<sb2> finish(sb2 code) {
    const std::optional<ByteSpan> text = take_value();
    if (!text) return std::nullopt;
    // Also a supposed key: the "secret" of "password=secret=" is none.
    const bool may_be_value = code != LRM_TOKEN_END && code != LRM_TOKEN_COMMENT;
    if (!may_be_value || !remember_hidden()) lrmpstv(&read_, value_, text->size());
    return code;
  }

  sb2 punctuation(const Symbol& c) {
    remember(c.character);
    return c.basic;
  }

  void remember(ByteSpan text) { lrmpstv(&read_, chars_of(text), text.size()); }

  // Messages end in logs, and a value may be a secret: they show "password=..." in its place. Not
  // so for a value without a name, which may be a misspelt one; then it returns false.
  bool remember_hidden() {
    const Alphabet& alphabet = input_.alphabet();
    Alphabet::Room room;
    const bool follows_key = alphabet.to_basic(excerpt_bytes(read_.current_token), room) == "=";
    if (!follows_key && read_.depth == 0) return false;

    char area[2 * LRM_EXCERPT_SIZE];
    ByteWriter shown(area);
    if (follows_key) shown.append(excerpt_bytes(read_.previous_token));
    for (const char c : std::string_view(follows_key ? "=..." : "...")) {
      shown.append(alphabet.native(c));
    }
    remember(shown.written());
    return true;
  }

  // A comma where a value is to begin may be part of that: ",5".
  std::optional<sb2> before_value(sb2 code) {
    skip_white_space();
    const Symbol next = input_.peek();
    return is_comma(next) ? refuse_comma(next) : std::optional(code);
  }

  // The name after a hyphen.
  std::optional<sb2> finish_name() {
    if (!take_value()) return std::nullopt;
    text_.reset();
    const lrmdefinition* definition = nullptr;
    note_failure(read_, find_definition(read_, value_, definition));
    if (definition != nullptr) {
      if (definition->kind == LRM_BOOLEAN) return LRM_TOKEN_FLAG;
      remember(byte_span(value_, std::strlen(value_)));
      remember(input_.alphabet().native('='));
      return before_value(LRM_TOKEN_HYPHEN_KEY);
    }
    if (context_.answered_request != 0) {
      read_.stopped = 1;
      return std::nullopt;
    }
    skip_white_space();
    return next_is('=') ? LRM_TOKEN_HYPHEN_KEY : LRM_TOKEN_FLAG;
  }

  std::nullopt_t refuse_comma(const Symbol& comma) {
    note_line();
    const Excerpt refused(context_, comma.character);
    const Excerpt previous(context_, read_.current_token);
    if (read_.current_token.length == 0) {
      report(context_, LRM_ERROR_SYNTAX_AT_START, refused.chars());
    } else {
      report(context_, LRM_ERROR_SYNTAX_AFTER, refused.chars(), previous.chars());
    }
    note_failure(read_, LRM_ERROR_SYNTAX);
    return std::nullopt;
  }

  std::nullopt_t refuse_unclosed() {
    if (read_.error != 0) return std::nullopt;  // a failure has ended the input
    const ByteSpan text = text_->finish().value_or(ByteSpan());
    const Excerpt start = remember_hidden()
                              ? Excerpt(context_, read_.current_token)
                              : Excerpt(context_, text::prefix(text, kShownOfUnclosedText));
    text_.reset();
    note_failure(read_, report(context_, LRM_ERROR_UNCLOSED_QUOTE, start.chars()));
    return std::nullopt;
  }

  lrmread& read_;
  lrmctx& context_;
  Input input_;
  std::optional<TextBuilder> text_;  // ended before any callback, which may jump
  const char* value_ = nullptr;
  bool ends_in_letter_ = false;
  bool ends_in_drive_ = false;
};

pztoken* next_token(lrmread& read) {
  if (pztoken* token = read.pushed_back) {
    read.pushed_back = static_cast<pztoken*>(token->words[1]);
    return token;
  }
  pztoken* token = Lexer(read).next_token();
  if (token == nullptr) end_read(read);
  return token;
}

void report_syntax_error(const lrmread& read) {
  lrmctx& context = context_of(read);
  const Excerpt current(context, read.current_token);
  const Excerpt previous(context, read.previous_token);
  if (read.current_token.length == 0) {
    report(context, LRM_ERROR_SYNTAX_AT_END, previous.chars());
  } else if (read.previous_token.length == 0) {
    report(context, LRM_ERROR_SYNTAX_AT_START, current.chars());
  } else {
    report(context, LRM_ERROR_SYNTAX_AFTER, current.chars(), previous.chars());
  }
}

}  // namespace
}  // namespace tessel::params

using namespace tessel;
using namespace tessel::params;

pztoken* lrmplex(void* user, ub4 request, pztoken* token) {
  lrmread& read = *static_cast<lrmread*>(user);
  switch (request) {
    case PZ_REQUEST_NEXT: return next_token(read);
    case PZ_REQUEST_PUSH_BACK: token->words[1] = std::exchange(read.pushed_back, token); break;
    case PZ_REQUEST_RELEASE: break;  // it goes with the read's heap
    default: note_failure(read, LRM_ERROR_INTERNAL);
  }
  return nullptr;
}

ub1 lrmpkey(void*, sb2) { return 0; }

void lrmpstv(lrmread* read, const char* text, ub4 length) {
  read->previous_token = read->current_token;
  read->current_token.length = std::min<ub4>(length, LRM_EXCERPT_SIZE);
  copy_bytes(read->current_token.text, byte_span(text, read->current_token.length));
}

void lrmppeh(void* user, ub2, ub4, pztoken*, pzmessage* message) {
  lrmread& read = *static_cast<lrmread*>(user);
  pz7arlfr(message);  // first, for the report may not return
  if (std::exchange(read.reported_syntax, 1) == 0) report_syntax_error(read);
}
