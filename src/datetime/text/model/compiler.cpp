// From the text of a format model to its tokens, in one pass. A model for parsing is checked as it
// goes, so the first fault in the text is the one reported; only conflicts wait for the end.
#include "base/byte_writer.h"
#include "date/format/spelling.h"
#include "datetime/text/model/name_table.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"
#include "text/item_text.h"

namespace tessel::datetime {
namespace {

using date::TextInput;

// The length of a literal is added to its code, and the sum must fit in one byte.
constexpr size_t kLongestLiteral = 255 - LDI_ELEMENT_LITERAL;

// The elements of a model for parsing values of one type.
class InputCheck {
 public:
  explicit InputCheck(ub1 type) : type_(type) {}

  Status admit(int code) {
    // FX may be repeated and is accepted for every type.
    if (code == LDI_ELEMENT_FX) return 0;
    if (seen_.contains(code)) return LDX_ERROR_ELEMENT_REPEATED;
    // Noted for find_conflict as well, which looks at the whole set once the text has been read.
    seen_.add(code);
    if (kOutputOnly.contains(code)) return LDX_ERROR_NOT_FOR_INPUT;
    if (!is_date_time_type(type_)) return LDI_ERROR_TYPE;
    return elements_of(type_).contains(code) ? 0 : LDX_ERROR_UNKNOWN_ELEMENT;
  }

  Status find_conflict() const {
    // A null list ends the table, and LDI_ELEMENT_END ends each list. Two elements from the same
    // list make a conflict. With several conflicts, the order of the table decides which is
    // reported, not the order in the text.
    for (const LdiConflict* conflict = Ldipmxa; conflict->codes != nullptr; ++conflict) {
      int present = 0;
      for (const ub1* code = conflict->codes; *code != LDI_ELEMENT_END; ++code) {
        present += seen_.contains(*code) ? 1 : 0;
      }
      if (present > 1) return conflict->error;
    }
    return 0;
  }

 private:
  ub1 type_;
  ElementSet seen_;
};

bool at_quote(const TextInput& input) { return input.basic() == '"'; }
bool at_blank(const TextInput& input) { return input.has_class(LX_CLASS_SPACE); }
bool at_quoted_text(const TextInput& input) { return !at_quote(input); }
// Whatever is left once quotes, blanks and alphanumerics are taken out. That makes the three kinds
// of run in scan_literals cover every character it meets, so its loop moves on each time.
bool at_punctuation(const TextInput& input) {
  return !at_quote(input) && !at_blank(input) && !input.at_alphanumeric();
}

// Compiles one text. Each scan function moves the input past what it has read and appends tokens
// to `model_`, while `padding_` carries the effect of FM from one element to the next.
class Compiler {
 public:
  // `check` is null for a model that only prints.
  Compiler(const date::Alphabet& alphabet, MutableByteSpan model, InputCheck* check)
      : alphabet_(alphabet), model_(model), check_(check) {}

  Status compile(ByteSpan text, ub4& length) {
    if (date::has_unquoted_multibyte({alphabet_, text})) return LDX_ERROR_UNKNOWN_ELEMENT;
    if (const Status status = scan({alphabet_, text})) return status;
    // The end token closes the model, as readers of it walk until they meet one. It counts in the
    // length, which is set only on success.
    if (const Status status = store(LDI_ELEMENT_END, padding_)) return status;
    if (const Status status = check_ != nullptr ? check_->find_conflict() : 0) return status;
    length = static_cast<ub4>(model_.size());
    return 0;
  }

 private:
  Status scan(TextInput input);
  Status scan_element(TextInput& input);
  Status expand(ub4 item);
  Status scan_literals(TextInput& input);
  Status scan_quoted(TextInput& input);
  Status scan_run(TextInput& input, uint8_t kind, bool (*belongs)(const TextInput&));
  Status store(size_t code, uint8_t modifier, ByteSpan text = {});

  const date::Alphabet& alphabet_;
  ByteWriter model_;
  InputCheck* check_;
  // The modifier that the next elements get: LDI_MODIFIER_PADDED, or 0 after an FM.
  uint8_t padding_ = LDI_MODIFIER_PADDED;
  // Set while the text of a DL, DS or TS is being scanned.
  bool is_expanding_ = false;
};

Status Compiler::store(size_t code, uint8_t modifier, ByteSpan text) {
  return date::append_item(model_, code, modifier, text) ? 0 : LDX_ERROR_OUTPUT_TOO_SMALL;
}

// The input is taken by value, so the format scanned for expand has a position of its own, while
// its tokens go to the same model.
Status Compiler::scan(TextInput input) {
  while (true) {
    // A bar between items only separates them and leaves no token: "YYYY|MM" gives two elements.
    // Just one is passed, so a second bar in a row becomes punctuation, as does one inside a run
    // of literals.
    if (input.basic() == '|') input.step();
    if (input.at_end()) return 0;
    const Status status = input.at_alphanumeric() ? scan_element(input) : scan_literals(input);
    if (status != 0) return status;
  }
}

Status Compiler::scan_element(TextInput& input) {
  const LdiName* element = find_name(kElementNames, input);
  if (element == nullptr) return LDX_ERROR_UNKNOWN_ELEMENT;
  const auto code = static_cast<int>(element->value);
  // The case is taken from the spelling in the text, so this must come before the skip.
  uint8_t modifier = padding_ | date::case_of_element(input);
  input.skip(element->length);

  // Elements that give text take no suffix; what follows them is scanned as the next item.
  const bool takes_suffix = !has_attribute(Ldifcd[code], LDI_ATTRIBUTE_TEXT);
  if (const LdiName* suffix = takes_suffix ? find_name(kSuffixNames, input) : nullptr) {
    modifier |= suffix->value;
    input.skip(suffix->length);
  }

  // These four store no token and aren't shown to the check, so FM may be repeated. The elements
  // that an expansion brings in are checked one by one.
  switch (code) {
    // FM is a switch: in "FMMonth FMDD" the month is unpadded, and the second FM turns padding on
    // again for the day.
    case LDI_ELEMENT_FM: padding_ ^= LDI_MODIFIER_PADDED; return 0;
    case LDI_ELEMENT_DL: return expand(LX_ITEM_LONG_DATE_FORMAT);
    case LDI_ELEMENT_DS: return expand(LX_ITEM_SHORT_DATE_FORMAT);
    case LDI_ELEMENT_TS: return expand(LX_ITEM_SHORT_TIME_FORMAT);
    default: break;
  }
  if (const Status status = store(code, modifier)) return status;
  return check_ != nullptr ? check_->admit(code) : 0;
}

Status Compiler::expand(ub4 item) {
  // A stored format that itself holds DL, DS or TS is refused, which limits the expansion to one
  // level.
  if (is_expanding_) return LDX_ERROR_UNKNOWN_ELEMENT;
  // `format` may point into this buffer, so it has to outlive the scan.
  uint8_t buffer[100];
  const ByteSpan format = text::item_text(alphabet_.handle(), item, buffer, alphabet_.glo());
  if (format.empty()) return LDX_ERROR_CONVERSION;
  is_expanding_ = true;
  const Status status = scan({alphabet_, format});
  is_expanding_ = false;
  // Padding is back on after an expansion, whether FM came before it or inside it: in "FMDL DD"
  // the day is padded.
  padding_ = LDI_MODIFIER_PADDED;
  return status;
}

Status Compiler::scan_literals(TextInput& input) {
  Status status = 0;
  // Neighbouring literals of different kinds become separate tokens: between two elements, the
  // text `, "of" ` gives punctuation, blanks, quoted text and blanks.
  while (status == 0 && !input.at_end() && !input.at_alphanumeric()) {
    status = at_quote(input)   ? scan_quoted(input)
             : at_blank(input) ? scan_run(input, LDI_LITERAL_BLANKS, at_blank)
                               : scan_run(input, LDI_LITERAL_PUNCTUATION, at_punctuation);
  }
  return status;
}

// Leading blanks are a token of their own, because a lenient parser has passed them already.
Status Compiler::scan_quoted(TextInput& input) {
  input.step();
  if (const Status status = at_blank(input) ? scan_run(input, LDI_LITERAL_BLANKS, at_blank) : 0) {
    return status;
  }
  // Blanks further inside the quotes stay in this token. It is stored even when no text is left,
  // as for a pair of quotes with nothing between them.
  const Status status = scan_run(input, LDI_LITERAL_QUOTED, at_quoted_text);
  input.step();
  return status;
}

// The literal gets shift bytes of its own, so that it starts and ends in single-byte mode.
Status Compiler::scan_run(TextInput& input, uint8_t kind, bool (*belongs)(const TextInput&)) {
  uint8_t buffer[kLongestLiteral];
  text::TextWriter run(buffer, sizeof buffer, alphabet_.charset().shift_bytes());
  // Room for the closing shift bytes is kept back from the start, so that close() still finds it
  // when the text fills the buffer.
  run.keep_room_to_close();
  for (; !input.at_end() && belongs(input); input.step()) {
    if (input.peek().empty()) return LDX_ERROR_UNKNOWN_ELEMENT;
    if (!run.put(input.peek())) return LDX_ERROR_LITERAL_TOO_LONG;
  }
  run.close();
  // The code holds the length: three bytes are stored under LDI_ELEMENT_LITERAL + 3.
  return store(LDI_ELEMENT_LITERAL + run.size(), kind, run.written());
}

Status compile(const lxhnd& handle, lxglo& glo, ByteSpan text, MutableByteSpan model, ub4& length,
               InputCheck* check) {
  return with_byte_text(handle, glo, text, [&](const lxhnd& chosen, ByteSpan bytes) -> Status {
    // A model for parsing may be empty but may not start with a zero byte; one for printing isn't
    // tested for this.
    if (check != nullptr && !bytes.empty() && bytes[0] == 0) return LDX_ERROR_UNKNOWN_ELEMENT;
    const date::Alphabet alphabet(chosen, glo);
    return Compiler(alphabet, model, check).compile(bytes, length);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiParseForOutput(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiFmt* model,
                      ub4 size, ub4* model_length) {
  // The two directions report an overlong text differently: LDI_ERROR_TOO_SMALL here,
  // LDX_ERROR_UNKNOWN_ELEMENT for parsing.
  if (is_too_long(*handle, byte_span(text, length))) return LDI_ERROR_TOO_SMALL;
  return compile(*handle, *glo, byte_span(text, length), {model, size}, *model_length, nullptr);
}

ub4 LdiParseForInputType(const lxhnd* handle, lxglo* glo, const char* text, ub4 length,
                         LdiFmt* model, ub4 size, ub4* model_length, ub1 type) {
  if (length > kTextAreaSize) return LDX_ERROR_UNKNOWN_ELEMENT;
  // The check remembers the elements it has seen, so each text needs a new one.
  InputCheck check(type);
  return compile(*handle, *glo, byte_span(text, length), {model, size}, *model_length, &check);
}

ub4 LdiParseForInput(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiFmt* model,
                     ub4 size, ub4* model_length) {
  // Checking against a type with date, time and zone lets compile_defaults use this one function
  // for all five default formats.
  return LdiParseForInputType(handle, glo, text, length, model, size, model_length,
                              LDI_TIMESTAMP_TZ);
}

ub4 LdiParseForOutputU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model,
                       ub4 size, ub4* model_length) {
  return with_units(handle, [&](lxhnd& twin) {
    return read_units({text, length}, [&](const char* utf8, ub4 bytes) {
      return LdiParseForOutput(&twin, twin.glo, utf8, bytes, model, size, model_length);
    });
  });
}

ub4 LdiParseForInputTypeU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model,
                          ub4 size, ub4* model_length, ub1 type) {
  return with_units(handle, [&](lxhnd& twin) {
    return read_units({text, length}, [&](const char* utf8, ub4 bytes) {
      return LdiParseForInputType(&twin, twin.glo, utf8, bytes, model, size, model_length, type);
    });
  });
}

ub4 LdiParseForInputU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model, ub4 size,
                      ub4* model_length) {
  return LdiParseForInputTypeU(handle, text, length, model, size, model_length, LDI_TIMESTAMP_TZ);
}
