// The grammar of connect strings.
#include <tesselcore/connect_string.h>

#include <optional>

#include "util/connect/tokens.h"

namespace tessel::util {
namespace {

// Nothing for a step that went well; else an LMX_CONNECT_* code, or kUncoded.
using Fault = std::optional<ub4>;
constexpr ub4 kUncoded = 0;

struct Role {
  std::string_view word;
  ub4 code;
};

constexpr Role kRoles[] = {{"admfull", LMX_ROLE_FULL},   {"admrun", LMX_ROLE_RUN},
                           {"admdisk", LMX_ROLE_DISK},   {"admsave", LMX_ROLE_SAVE},
                           {"admspare", LMX_ROLE_SPARE}, {"admcipher", LMX_ROLE_CIPHER},
                           {"admnodes", LMX_ROLE_NODES}};

struct Outputs {
  MutableByteSpan user;
  MutableByteSpan password;
  MutableByteSpan service;
  MutableByteSpan edition;
  ub4& role;
};

// Copies the text with blanks around the brackets of its user, which makes them tokens.
Fault set_brackets_apart(Characters text, Character blank, CharacterList& copy) {
  blank.is_inserted = true;
  bool in_quotes = false;
  bool in_user = true;
  int brackets = 0;
  for (const Character& character : text) {
    const char c = character.ascii;
    if (c == '"') in_quotes = !in_quotes;
    if (!in_quotes && (c == '/' || c == '@')) in_user = false;
    const bool is_bracket = in_user && !in_quotes && (c == '[' || c == ']');
    if (is_bracket && ++brackets > 2) return LMX_CONNECT_STRAY_WORD;
    const Character spaced[] = {blank, character, blank};
    if (!copy.append(is_bracket ? Characters(spaced) : Characters(&character, 1))) {
      return LMX_CONNECT_NO_MEMORY;
    }
  }
  return std::nullopt;
}

class Parser {
 public:
  Parser(const CharacterSet& set, Characters text, const Outputs& outputs)
      : set_(set), tokens_(text, set.is_single_byte()), outputs_(outputs) {}

  Fault parse() {
    while (true) {
      const Token token = tokens_.next(surroundings());
      if (token.failure != 0) return token.failure;
      if (token.kind == TokenKind::kEnd) return finish();
      if (const Fault fault = take(token)) return fault;
    }
  }

 private:
  enum class Expected { kAnything, kPassword, kService, kRole, kOnlyEdition };

  // How much of "name [ proxy ]" is still to come.
  enum class User { kAbsent, kNeedsBracket, kNeedsProxy, kNeedsClosing, kComplete };

  Surroundings surroundings() const { return {expected_ == Expected::kService, slash_seen_}; }
  bool has_open_bracket() const { return user_ != User::kAbsent && user_ != User::kComplete; }

  Fault take(const Token& token) {
    switch (token.kind) {
      case TokenKind::kSlash: return take_slash(token);
      case TokenKind::kAt: return take_at();
      case TokenKind::kAs: return take_as();
      default: break;
    }
    const bool is_keyword = token.kind == TokenKind::kEdition && expected_ != Expected::kPassword &&
                            expected_ != Expected::kService && tokens_.next_begins_with('=');
    if (is_keyword) return take_edition();
    switch (expected_) {
      case Expected::kAnything: return take_user_word(token);
      case Expected::kPassword: return take_password(token);
      case Expected::kService: return take_service(token);
      case Expected::kRole: return take_role(token);
      default: return LMX_CONNECT_STRAY_WORD;
    }
  }

  Fault take_user_word(const Token& token) {
    if (user_ == User::kComplete) return LMX_CONNECT_STRAY_WORD;
    if (!user_text_.append(token.text)) return LMX_CONNECT_NO_MEMORY;
    set_.encode(user_text_, outputs_.user);
    if (user_ == User::kAbsent && token.is("[")) {
      is_proxy_only_ = true;
      user_ = User::kNeedsProxy;
    } else if (user_ == User::kAbsent) {
      const bool bracket_follows = Tokenizer(tokens_).next(surroundings()).is("[");
      user_ = bracket_follows ? User::kNeedsBracket : User::kComplete;
    } else if (user_ == User::kNeedsClosing && !token.is("]")) {
      return kUncoded;
    } else {
      user_ = static_cast<User>(static_cast<int>(user_) + 1);
    }
    return std::nullopt;
  }

  Fault take_slash(const Token& token) {
    if (slash_seen_ || expected_ != Expected::kAnything) return LMX_CONNECT_STRAY_SLASH;
    if (has_open_bracket()) return kUncoded;
    if (user_ == User::kAbsent) {
      set_.encode(token.text, outputs_.user);
      user_ = User::kComplete;
      user_is_slash_ = true;
    }
    slash_seen_ = true;
    expected_ = Expected::kPassword;
    return std::nullopt;
  }

  Fault take_password(const Token& token) {
    if (user_is_slash_) return LMX_CONNECT_STRAY_PASSWORD;
    set_.encode(token.text, outputs_.password);
    has_password_ = true;
    expected_ = Expected::kAnything;
    return std::nullopt;
  }

  Fault take_at() {
    const bool may_lack_password = user_is_slash_ || is_proxy_only_;
    const bool in_place =
        expected_ == Expected::kAnything || (expected_ == Expected::kPassword && may_lack_password);
    if (at_seen_ || user_ != User::kComplete || !in_place) return LMX_CONNECT_STRAY_AT;
    at_seen_ = true;
    expected_ = Expected::kService;
    return std::nullopt;
  }

  Fault take_service(const Token& token) {
    expected_ = Expected::kAnything;
    if (!token.is_quoted) {
      set_.encode(token.text, outputs_.service);
      return std::nullopt;
    }
    const char quote = token.text.front().ascii;
    const Characters inside = token.text.subspan(1, token.text.size() - 2);
    CharacterList unquoted;
    for (size_t at = 0; at < inside.size(); ++at) {
      const bool escapes_quote =
          inside[at].ascii == '\\' && at + 1 < inside.size() && inside[at + 1].ascii == quote;
      if (!escapes_quote && !unquoted.push_back(inside[at])) return LMX_CONNECT_NO_MEMORY;
    }
    set_.encode(unquoted, outputs_.service);
    return std::nullopt;
  }

  Fault take_as() {
    if (expected_ == Expected::kRole || expected_ == Expected::kOnlyEdition) {
      return LMX_CONNECT_STRAY_AS;
    }
    if (has_edition_) return LMX_CONNECT_STRAY_EDITION;
    expected_ = Expected::kRole;
    return std::nullopt;
  }

  Fault take_role(const Token& token) {
    for (const Role& role : kRoles) {
      if (!token.is_in_any_case(role.word)) continue;
      outputs_.role = role.code;
      expected_ = Expected::kOnlyEdition;
      return std::nullopt;
    }
    return LMX_CONNECT_STRAY_WORD;
  }

  Fault take_edition() {
    if (has_edition_) return LMX_CONNECT_SECOND_EDITION;
    if (user_ != User::kComplete || expected_ == Expected::kRole) return LMX_CONNECT_STRAY_EDITION;
    tokens_.next(surroundings());  // the "="
    const Token name = tokens_.next(surroundings());
    if (name.failure != 0) return name.failure;
    if (name.kind == TokenKind::kEnd) return kUncoded;
    set_.encode(name.text, outputs_.edition);
    has_edition_ = true;
    return std::nullopt;
  }

  Fault finish() {
    if (expected_ == Expected::kService) return LMX_CONNECT_NO_SERVICE;
    if (expected_ == Expected::kRole) return LMX_CONNECT_NO_ROLE;
    if (has_open_bracket() || (is_proxy_only_ && has_password_)) return kUncoded;
    if (is_proxy_only_) {
      const Character brackets[] = {set_.from_ascii('['), set_.from_ascii(']')};
      set_.encode(brackets, outputs_.password);
    }
    return std::nullopt;
  }

  const CharacterSet& set_;
  Tokenizer tokens_;
  const Outputs& outputs_;

  Expected expected_ = Expected::kAnything;
  User user_ = User::kAbsent;
  CharacterList user_text_;
  bool user_is_slash_ = false;
  bool is_proxy_only_ = false;
  bool slash_seen_ = false;
  bool at_seen_ = false;
  bool has_password_ = false;
  bool has_edition_ = false;
};

Fault parse(const void* text, const lxhnd& handle, lxglo& glo, const Outputs& outputs) {
  const CharacterSet set(handle, glo);
  const size_t length = set.length_of(text);
  if (length == 0) return LMX_CONNECT_EMPTY;
  CharacterList characters;
  if (!set.decode(byte_span(text, length), characters)) return LMX_CONNECT_NO_MEMORY;

  for (const auto output : {outputs.user, outputs.password, outputs.service, outputs.edition}) {
    set.encode({}, output);
  }
  outputs.role = LMX_ROLE_NONE;
  CharacterList spaced;
  if (const Fault fault = set_brackets_apart(characters, set.from_ascii(' '), spaced)) return fault;
  return Parser(set, spaced, outputs).parse();
}

MutableByteSpan optional_output(void* buffer, size_t size) {
  return mutable_byte_span(buffer, buffer == nullptr ? 0 : size);
}

}  // namespace
}  // namespace tessel::util

using namespace tessel::util;

boolean lmxconpar2(const void* text, const lxhnd* handle, lxglo* glo, void* user, size_t user_size,
                   void* password, size_t password_size, void* service, size_t service_size,
                   void* edition, size_t edition_size, ub4* role, ub4, ub4* error) {
  const Outputs outputs = {
      optional_output(user, user_size), optional_output(password, password_size),
      optional_output(service, service_size), optional_output(edition, edition_size), *role};
  const Fault fault = parse(text, *handle, *glo, outputs);
  if (fault && *fault != kUncoded) *error = *fault;
  return !fault;
}

boolean lmxconp2(const void* text, const lxhnd* handle, lxglo* glo, void* user, void* password,
                 void* service, void* edition, ub4* role, ub4 flags, ub4* error) {
  const CharacterSet set(*handle, *glo);
  const size_t size = set.length_of(text) + set.nul_width();
  return lmxconpar2(text, handle, glo, user, size, password, size, service, size, edition, size,
                    role, flags, error);
}

boolean lmxconpar(const void* text, const lxhnd* handle, lxglo* glo, void* user, void* password,
                  void* service, ub4* role, ub4 flags, ub4* error) {
  return lmxconp2(text, handle, glo, user, password, service, nullptr, role, flags, error);
}
