// The ways in which a character set can spell its characters, as far as conversion cares.
#pragma once

#include "locale/format/builtin.h"
#include "locale/format/charset.h"
#include "locale/format/escape_charset.h"

namespace tessel::convert {

using locale::CharsetView;

enum class Form : uint8_t {
  kSingleByte,
  kTable,  // the lead byte tells the length, and tables the value
  kGb18030,
  kUtf8,        // AL32UTF8
  kUtf8Halves,  // UTF8: a supplementary character is two three-byte surrogates
  kUtfe,        // likewise, two of four bytes
  kBigUtf16,
  kLittleUtf16,  // AL16UTF16LE, and UTF16 in the machine's order
  kCommonCode,
  // The rest have a state.
  kShift,
  kIso2022,
  kJapaneseEscape,
};

inline Form form_of(CharsetView set) {
  switch (set.id()) {
    case LX_CHARSET_AL32UTF8: return Form::kUtf8;
    case LX_CHARSET_UTF8: return Form::kUtf8Halves;
    case LX_CHARSET_UTFE: return Form::kUtfe;
    case LX_CHARSET_AL16UTF16: return Form::kBigUtf16;
    case LX_CHARSET_AL16UTF16LE:
    case LX_CHARSET_UTF16: return Form::kLittleUtf16;
    case LX_CHARSET_GB18030: return Form::kGb18030;
    case LX_CHARSET_COMMON_CODES: return Form::kCommonCode;
    default: break;
  }
  if (locale::is_switched_by_escapes(set)) {
    return set.has(locale::kCharsetEscapeSwitched) ? Form::kIso2022 : Form::kJapaneseEscape;
  }
  if (set.has(locale::kCharsetShiftSensitive)) return Form::kShift;
  if (set.has(locale::kCharsetUnits)) return Form::kBigUtf16;
  return set.max_width() == 1 ? Form::kSingleByte : Form::kTable;
}

// A character set on one side of a conversion.
class Side {
 public:
  Side(const lxdcs* set) : set_(set), form_(form_of(set)) {}  // implicit, like CharsetView

  // UTF-16 in the machine's order.
  static Side native() { return locale::lxdlucs.object(); }

  CharsetView set() const { return set_; }
  Form form() const { return form_; }
  bool is(Form form) const { return form_ == form; }
  bool operator==(const Side& other) const { return set_.object() == other.set_.object(); }

  bool is_native() const { return set_.id() == LX_CHARSET_UTF16; }
  bool is_in_units() const { return is(Form::kBigUtf16) || is(Form::kLittleUtf16); }
  bool has_state() const { return form_ >= Form::kShift; }
  bool has_escapes() const { return form_ >= Form::kIso2022; }

  // Whether a supplementary character is a surrogate pair here, and counts as two.
  bool counts_halves() const { return is_in_units() || is(Form::kUtf8Halves); }
  // Whether it holds supplementary characters, but not surrogates one by one.
  bool needs_whole_pairs() const {
    return is(Form::kUtf8) || is(Form::kGb18030) || set_.has(locale::kCharsetWideTables);
  }

 private:
  CharsetView set_;
  Form form_;
};

// Whether there is a set, and any other can be converted to it and from it.
inline bool has_unicode_values(const lxdcs* set) {
  return set != nullptr && set->lxdcsid != LX_CHARSET_COMMON_CODES;
}

// Where a text with a state stands. All zero is where every text starts.
struct ShiftState {
  uint8_t active = 0;      // 1 after a shift-out; the member or sub-set of a set with escapes
  uint8_t designated = 0;  // the member that the next locking shift invokes

  bool operator==(const ShiftState&) const = default;
};

}  // namespace tessel::convert
