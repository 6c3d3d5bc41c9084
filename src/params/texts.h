// The one policy for the texts of a parameter context: how they compare, what their characters mean
// to the syntax, and how they are built and brought from UTF-16. The code names characters in
// ASCII, whatever the language's character set is.
#pragma once

#include <array>
#include <optional>

#include "base/owned_memory.h"
#include "base/utf16.h"
#include "params/context.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::params {

enum class Case : bool { kIgnored, kMatters };

inline Case case_of_keys(const lrmdescriptor& descriptor) {
  return has_flag(descriptor, LRM_WITH_CASE) ? Case::kMatters : Case::kIgnored;
}

// Whether two texts have the same characters, but for the case of letters if that is ignored. The
// collation has no say: many a sort passes over punctuation, and would take log_dir for logdir.
bool same(const lrmctx& context, ByteSpan a, ByteSpan b, Case letter_case);

// For terminated texts, either of which may be absent.
bool same_or_absent(const lrmctx& context, const char* a, const char* b,
                    Case letter_case = Case::kMatters);

class Alphabet {
 public:
  static constexpr char kOther = '\x7F';  // stands for every character outside ASCII
  using Room = std::array<char, 128>;

  explicit Alphabet(const lrmctx& context)
      : charset_(*context.language, *context.glo),
        is_ascii_(locale::text_traits(*context.language).is_ascii_based()) {}

  const text::Charset& charset() const { return charset_; }
  bool is_ascii() const { return is_ascii_; }

  char basic(ByteSpan character) const {
    const uint32_t code = is_ascii_ ? character[0] : charset_.to_unicode(character);
    return code < 0x80 ? static_cast<char>(code) : kOther;
  }

  text::Character native(char c) const {
    return is_ascii_ ? text::Character(static_cast<uint8_t>(c)) : charset_.from_unicode(c);
  }

  // For texts that can only be ASCII, such as numerals. One too long for the room becomes kOther.
  std::string_view to_basic(ByteSpan text, Room& room) const;

  // Whether a parameter file may hold a character of these classes.
  bool is_writable(ByteSpan character, uint16_t classes) const {
    return (classes & (LX_CLASS_PRINTABLE | LX_CLASS_SPACE)) != 0 || is_surrogate(character) ||
           ((classes & LX_CLASS_CONTROL) != 0 && is_format_character(character));
  }

  // The texts before and after the first `separator`, if there is one.
  struct Halves {
    ByteSpan before;
    ByteSpan after;
  };
  std::optional<Halves> split(ByteSpan text, char separator) const;

  // Returns whether the text was whole characters to its end.
  template <typename Visit>
  bool for_each_character(ByteSpan text, Visit visit) const {
    text::Reader reader(charset_.encoding(), text);
    for (ByteSpan character; !(character = reader.next()).empty();) visit(character);
    return reader.at_end();
  }

 private:
  // The joiners, the marks of direction, the soft hyphen and their like are part of ordinary words.
  // They have the class of the true controls, which all lie below U+00A0.
  bool is_format_character(ByteSpan character) const {
    const uint32_t code = charset_.to_unicode(character);
    return code >= 0xA0 && code != kReplacementCharacter;
  }

  // UTF8 and UTFE write a supplementary character as two of these, which have no class.
  bool is_surrogate(ByteSpan character) const {
    return charset_.is_unicode_in_bytes() && tessel::is_surrogate(charset_.to_unicode(character));
  }

  text::Charset charset_;
  bool is_ascii_;
};

// A text that grows, with shift bytes where they belong.
class TextBuilder {
 public:
  explicit TextBuilder(const Alphabet& alphabet) : alphabet_(alphabet) {}

  void put(ByteSpan character);
  void put_ascii(std::string_view text);
  void put_text(ByteSpan text);

  // The text, with a terminator behind it; nothing if memory ran out.
  std::optional<ByteSpan> finish();

 private:
  bool make_room(size_t bytes);

  const Alphabet& alphabet_;
  SmallVector<uint8_t, 256> bytes_;
  bool shifted_ = false;
  bool failed_ = false;
};

// A text of the caller's that is UTF-16 in UTF-16 mode, as terminated bytes. Null stays null.
class ByteText {
 public:
  ByteText(const lrmctx& context, const void* text);

  bool failed() const { return failed_; }
  const char* chars() const { return chars_; }

 private:
  SmallVector<uint8_t, 128> converted_;
  const char* chars_;
  bool failed_ = false;
};

// The same for a definition's name, cut to what a report shows of it. It owns no memory, so a
// callback may jump over it.
class ShownName {
 public:
  ShownName(const lrmctx& context, const lrmdefinition& definition);

  const char* chars() const { return chars_; }

 private:
  uint8_t converted_[kLongestArgument + 3];
  const char* chars_;
};

// The other way: a text that is bytes, as terminated UTF-16.
class UnitText {
 public:
  [[nodiscard]] bool assign(const lrmctx& context, ByteSpan text);
  const lxuchar* units() const { return units_.data(); }
  size_t length() const { return units_.size() - 1; }
  ByteSpan bytes() const { return byte_span(units(), length() * sizeof(lxuchar)); }

 private:
  SmallVector<lxuchar, 64> units_;
};

// Holds a text that the user wrote against those of definitions.
class Matcher {
 public:
  Matcher(const lrmctx& context, ByteSpan text, Case letter_case)
      : context_(context),
        text_(text),
        case_(letter_case),
        failed_(context.utf16 != 0 && !units_.assign(context, text)) {}

  bool failed() const { return failed_; }
  bool equals(const void* defined) const { return matches(defined, false); }
  bool begins(const void* defined) const { return matches(defined, true); }

 private:
  bool matches(const void* defined, bool start_only) const;

  const lrmctx& context_;
  ByteSpan text_;
  Case case_;
  UnitText units_;
  bool failed_;
};

// Orders two texts of definitions, under the language's collation except in UTF-16 mode.
int order_defined(const lrmctx& context, const void* a, const void* b, Case letter_case);

}  // namespace tessel::params
