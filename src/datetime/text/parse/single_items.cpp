// Reading one token or one element at a caller's cursor, for callers with a parser of their own.
#include <algorithm>

#include "datetime/text/parse/token_reader.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {
namespace {

// A caller's cursor as a TextInput. The cursor follows when the reading is over.
class CursorReader {
 public:
  // An `end` before the cursor counts as an empty text. `text_` and `alphabet_` are declared
  // before `input_`, which is built from them.
  CursorReader(const lxhnd& handle, lxglo& glo, lxmcur& cursor, const char* end, ub4& state)
      : cursor_(cursor),
        text_(cursor.position,
              std::max<ptrdiff_t>(reinterpret_cast<const ub1*>(end) - cursor.position, 0)),
        alphabet_(handle, glo),
        input_(alphabet_, text_, cursor.shifted != 0),
        state_(state),
        reader_(input_, state, nullptr) {
    reader_.take_minus_for_separator();
  }
  // A copy would move the caller's cursor a second time when it is destroyed.
  CursorReader(const CursorReader&) = delete;
  CursorReader& operator=(const CursorReader&) = delete;
  ~CursorReader() {
    // With 10 bytes at the start and 6 left, the cursor moves by 4. This happens after a failed
    // reading too, so the cursor then shows how far it got.
    cursor_.position += text_.size() - input_.rest().size();
    cursor_.shifted = input_.shifted();
  }

  // `value` is set only where something was read.
  Status read_token(Token token, int& code, sb4& value);
  Status read_element(int& code, const LdiAttributes& element, uint8_t modifier, sb4& value);

 private:
  // The bit lives in the caller's state and is not cleared here, so a substitution in one call
  // rules out another in later calls with the same state.
  bool may_substitute_month() const {
    return reader_.is_lenient() && !reader_.has(LDI_PARSE_MONTH_SUBSTITUTED);
  }
  Status read_name(int& code, sb4& value);
  Status read_number(int& code, const LdiAttributes& element, uint8_t modifier, sb4& value);

  lxmcur& cursor_;
  ByteSpan text_;
  date::Alphabet alphabet_;
  date::TextInput input_;
  ub4& state_;
  TokenReader reader_;
};

Status CursorReader::read_token(Token token, int& code, sb4& value) {
  // Literals and FX leave this code in place, which tells the caller that there is no value.
  code = LDI_ELEMENT_END;
  if (token.code() == LDI_ELEMENT_FX) {
    state_ ^= LDI_PARSE_LENIENT;
    return 0;
  }
  // begin() clears this bit only in a lenient reading. In a strict one, the minus of an earlier
  // number would otherwise affect the width expected of this one.
  state_ &= ~LDI_PARSE_NEGATIVE;
  reader_.begin();
  // One token is read at a time, so there is no moving ahead to the zone as in the general parser.
  if (reader_.at_offset(token)) return LDX_ERROR_LITERAL_MISMATCH;
  if (token.is_literal()) {
    const bool matches = reader_.read_literal(token, TokenReader::SignAfter::kAsManyBlanks);
    // The next token gets a new reader, which knows nothing of blanks passed earlier. They have to
    // go back into the text.
    reader_.give_back_spare_blanks();
    return matches ? 0 : LDX_ERROR_LITERAL_MISMATCH;
  }
  code = reader_.element_for(token);
  // The caller gets just the code. The zone itself is not read.
  if (kRegionElements.contains(code)) return 0;

  // With the bit set, read_element() returns at once for the fraction and leaves the text alone.
  if (kFractions.contains(code) && !input_.at_end() && reader_.lacks_fraction(token)) {
    state_ |= LDI_PARSE_NO_FRACTION;
  }
  Status status = read_element(code, Ldifcd[code], token.modifier(), value);
  if (kRadixOrFraction.contains(code) && reader_.has(LDI_PARSE_NO_FRACTION)) {
    reader_.give_back_blanks();
    // After X the bit stays set, because the fraction it concerns may come in a later call. The
    // fraction then clears it.
    if (code == LDI_ELEMENT_FF) state_ &= ~LDI_PARSE_NO_FRACTION;
  } else if (status == 0 && kFractions.contains(code) && reader_.runs_into_offset(token)) {
    status = LDI_ERROR_FRACTION;
  }
  state_ &= ~LDI_PARSE_UNSEPARATED;
  return status;
}

Status CursorReader::read_element(int& code, const LdiAttributes& element, uint8_t modifier,
                                  sb4& value) {
  if (code == LDI_ELEMENT_X) return reader_.read_radix();
  if (has_attribute(element, LDI_ATTRIBUTE_TEXT)) return read_name(code, value);
  if (kFractions.contains(code) && reader_.has(LDI_PARSE_NO_FRACTION)) return 0;
  if (code == LDI_ELEMENT_TZH && input_.basic() == 'Z' && input_.has_class(LX_CLASS_UPPER)) {
    // The value is the character itself and not an hour. In ASCII that is 90, by which a caller
    // can tell it from a number.
    value = input_.peek()[0];
    input_.step();
    return 0;
  }
  return read_number(code, element, modifier, value);
}

Status CursorReader::read_name(int& code, sb4& value) {
  if (const Status status = reader_.check_calendar(code)) return status;
  // A lenient MON is first tried as MONTH. For "Jan" that can fail, and the second attempt below
  // then reads it as MON. `code` ends up as the form that was tried last.
  if (code == LDI_ELEMENT_MON && may_substitute_month()) code = LDI_ELEMENT_MONTH;
  std::optional<int> name = reader_.read_name(code);
  if (!name && code == LDI_ELEMENT_MONTH && may_substitute_month()) {
    state_ |= LDI_PARSE_MONTH_SUBSTITUTED;
    code = LDI_ELEMENT_MON;
    name = reader_.read_name(code);
  }
  if (!name) return error_of_name(code);
  value = *name;
  return 0;
}

// The end of the text reads as a 0 of no digits.
Status CursorReader::read_number(int& code, const LdiAttributes& element, uint8_t modifier,
                                 sb4& value) {
  const NumberReading number = reader_.read_number(element);
  const bool is_missing = number.digits == 0 && !input_.at_end();
  // The width of a number that is not there is not checked, so its absence is what gets reported.
  if (!is_missing && reader_.has_wrong_width(code, element, modifier, number)) {
    return LDX_ERROR_NUMBER_WIDTH;
  }
  // This holds at the end of the text as well: a plain year is the exception to reading as 0
  // there.
  if (is_missing_year(code, number)) return LDX_ERROR_YEAR;
  if (is_missing) {
    if (code != LDI_ELEMENT_MM || !may_substitute_month()) return LDX_ERROR_NUMBER_EXPECTED;
    // A month name in place of MM uses the same single substitution, and `code` tells the caller
    // that a name was read.
    code = LDI_ELEMENT_MONTH;
    return read_name(code, value);
  }
  value = number.value;
  return reader_.is_in_range(code, element, value) ? 0 : element.error;
}

// Calls `read(handle, cursor, end)`. A UTF-16 handle's text is read as UTF-8, by the handle's twin.
template <typename Read>
Status at_bytes(const lxhnd& handle, lxglo& glo, lxmcur& cursor, const char* end, Read read) {
  const ub1* const start = cursor.position;
  const ptrdiff_t left = reinterpret_cast<const ub1*>(end) - start;
  const ByteSpan text(start, std::max<ptrdiff_t>(left, 0));
  return with_byte_text(handle, glo, text, [&](const lxhnd& chosen, ByteSpan bytes) -> Status {
    // Text in bytes is read at the caller's own cursor, which the reader moves itself. Just the
    // other case needs the conversion below.
    if (!locale::has_16bit_units(handle)) return read(handle, cursor, end);
    lxmcur in_bytes;
    lxmcpen(bytes.data(), bytes.size(), &in_bytes, &chosen, &glo);
    const Status status = read(chosen, in_bytes, as_text(bytes).data() + bytes.size());
    // The set UTF8 writes each unit by itself.
    const auto begins_unit = [](uint8_t byte) { return (byte & 0xC0) != 0x80; };
    const ByteSpan passed = bytes.first(in_bytes.position - bytes.data());
    cursor.position += sizeof(lxuchar) * std::ranges::count_if(passed, begins_unit);
    return status;
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiGetFormatItem(const lxhnd* handle, lxglo* glo, lxmcur* cursor, const char* end,
                     const LdiFmt** model, ub4* state, sb4* value, ub4* code) {
  const Token token(*model);
  int code_read = LDI_ELEMENT_END;
  sb4 value_read = 0;
  if (!token.is_end()) {
    *model = token.next().position();
    // The model has moved on by now, so it is past the token even if the reading fails.
    const auto read = [&](const lxhnd& chosen, lxmcur& at, const char* text_end) {
      return CursorReader(chosen, *glo, at, text_end, *state)
          .read_token(token, code_read, value_read);
    };
    // On failure `code` and `value` keep what the caller had in them.
    if (const Status status = at_bytes(*handle, *glo, *cursor, end, read)) return status;
  }
  *code = code_read;
  // A region element has a code but no value, so `value` is left untouched for it.
  const bool has_value = code_read != LDI_ELEMENT_END && !kRegionElements.contains(code_read);
  if (has_value && value != nullptr) *value = value_read;
  return 0;
}

ub4 LdiParseAlNum(const lxhnd* handle, lxglo* glo, ub4* code, const LdiAttributes* attributes,
                  lxmcur* cursor, const char* end, ub1 modifier, sb4* value, ub4* state) {
  // Codes from that of the literals on are no elements that could be read here.
  if (*code >= LDI_ELEMENT_LITERAL) return LDX_ERROR_UNKNOWN_ELEMENT;
  auto settled = static_cast<int>(*code);
  const auto read = [&](const lxhnd& chosen, lxmcur& at, const char* text_end) {
    return CursorReader(chosen, *glo, at, text_end, *state)
        .read_element(settled, *attributes, modifier, *value);
  };
  // `code` is written back on failure too, and may then name the month form that was tried last.
  // `value` must not be null here.
  const Status status = at_bytes(*handle, *glo, *cursor, end, read);
  *code = settled;
  return status;
}
