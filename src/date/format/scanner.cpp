/*
 * Reads the text of a format model from left to right and writes it as the two-byte heads and
 * literal bytes that ModelItem walks. Each successful call of next() stores an element, a literal
 * (as one or two items) or the end; FM and the territory's formats store nothing themselves, so
 * the loop goes on past them. FM flips a fill state kept in the context, which every later element
 * takes into its modifier. DL, DS and TS swap the input for a format of the territory and note in
 * the expansion where to resume. Since both states live outside the scanner, ldxsnfcom() can build
 * a new one for each item, provided that the caller passes the same context and expansion until
 * the end.
 */
#include "date/format/scanner.h"

#include "date/context.h"
#include "date/format/spelling.h"
#include "text/item_text.h"
#include "text/utf16_adapter.h"

namespace tessel::date {
namespace {

// Codes for the elements that stand for a format of the territory; they are never stored.
enum { kLongDate = LDX_ELEMENT_LITERAL + 1, kShortDate, kShortTime };

// Serves both tables: `value` is an element code for an element and a set of modifier bits for a
// suffix.
struct Spelling {
  std::string_view name;
  uint8_t value;
  uint8_t left_unread = 0;  // of the name's last letters

  // For "DSP" this is 3 - 2 = 1: only the D is passed, and SP is still there for the suffix
  // search.
  size_t consumed() const { return name.size() - left_unread; }
};

// Beside the names in kElements. "DSP" is there so that D with the suffix SP is not read as DS.
constexpr Spelling kOtherSpellings[] = {{"HH12", LDX_ELEMENT_HH12},
                                        {"PM", LDX_ELEMENT_AM},
                                        {"P.M.", LDX_ELEMENT_AM_DOTTED},
                                        {"BC", LDX_ELEMENT_AD},
                                        {"B.C.", LDX_ELEMENT_AD_DOTTED},
                                        {"DSP", LDX_ELEMENT_D, 2},
                                        {"DL", kLongDate},
                                        {"DS", kShortDate},
                                        {"TS", kShortTime}};

// Code 0 is left out because it marks the end and has an empty name, while find_longest() looks at
// the first letter of every name.
constexpr auto kElementSpellings = [] {
  std::array<Spelling, std::size(kElements) - 1 + std::size(kOtherSpellings)> all{};
  size_t count = 0;
  for (size_t code = 1; code < std::size(kElements); ++code) {
    all[count++] = {kElements[code].name, static_cast<uint8_t>(code)};
  }
  for (const Spelling& spelling : kOtherSpellings) all[count++] = spelling;
  return all;
}();

constexpr Spelling kSuffixSpellings[] = {{"SP", LDX_MODIFIER_SPELLED},
                                         {"TH", LDX_MODIFIER_ORDINAL},
                                         {"SPTH", LDX_MODIFIER_SPELLED | LDX_MODIFIER_ORDINAL},
                                         {"THSP", LDX_MODIFIER_SPELLED | LDX_MODIFIER_ORDINAL}};

// The longest of `spellings` that the input begins with, in either case.
const Spelling* find_longest(std::span<const Spelling> spellings, TextInput input) {
  // Six is the length of the longest spelling, "SY,YYY"; a longer one added to either table would
  // never match unless this grows too. The input is a copy, so the caller's position does not
  // move.
  char buffer[6];
  size_t length = 0;
  for (; length < sizeof buffer && input.basic() != 0; input.step())
    buffer[length++] = input.basic();
  if (length == 0) return nullptr;
  const std::string_view word(buffer, length);
  const Spelling* longest = nullptr;
  // All spellings are tried, so their order does not matter: "HH24MI" begins with both HH and
  // HH24, and HH24 is taken.
  for (const Spelling& spelling : spellings) {
    if (spelling.name[0] != word[0] || !word.starts_with(spelling.name)) continue;
    if (longest == nullptr || spelling.name.size() > longest->name.size()) longest = &spelling;
  }
  return longest;
}

}  // namespace

// `input_` is built from `alphabet_`, so the class must go on declaring `alphabet_` first.
ModelScanner::ModelScanner(ldxctx& context, ByteSpan text, MutableByteSpan model,
                           ldxexpansion& expansion)
    : context_(context),
      expansion_(expansion),
      alphabet_(*context.handle, *context.global),
      input_(alphabet_, text),
      model_(model) {}

// A scanner that starts on this text knows nothing of the shift state, so the shift-out is handed
// over with the rest. At the end of the text there is nothing left to shift.
ByteSpan ModelScanner::unread() const {
  // An item never ends inside double-byte text, so the byte before is the shift-out.
  const size_t shift = input_.shifted() && !input_.at_end() ? 1 : 0;
  return {input_.rest().data() - shift, input_.rest().size() + shift};
}

// Looks from the present position to the end, on a copy of the input, so scanning can go on from
// the same place.
Error ModelScanner::refuse_unquoted_multibyte() const {
  if (alphabet_.charset().is_single_byte() || is_utf16()) return kOk;
  return has_unquoted_multibyte(input_) ? Error{LDX_ERROR_UNKNOWN_ELEMENT} : kOk;
}

Error ModelScanner::store(size_t first, uint8_t second, ByteSpan text) {
  return append_item(model_, first, second, text) ? kOk : Error{LDX_ERROR_OUTPUT_TOO_SMALL};
}

// An item is tried as a literal first, and as an element only if no literal text was found.
Error ModelScanner::next(ub4& code) {
  if (!serves_models(alphabet_.handle())) return LDX_ERROR_CONVERSION;
  while (true) {
    // One bar parts two elements without becoming text: "YYYY|MM" gives no literal. Of two bars
    // the second is kept as punctuation.
    if (input_.basic() == '|') input_.step();
    bool is_literal = false;
    code = LDX_ELEMENT_LITERAL;
    if (const Error error = scan_literal(is_literal); error != kOk || is_literal) return error;
    if (!input_.at_end()) {
      if (const Error error = scan_element(code)) return error;
      if (code != LDX_ELEMENT_FM && code < LDX_ELEMENT_LITERAL) return kOk;
    } else if (expansion_.active) {
      // The territory's format is used up, so reading goes back to the text behind DL, DS or TS.
      // Clearing `active` lets a later one of these expand again. Fill is switched on whatever it
      // was before, so an FM ahead of DL does not reach the elements after it.
      expansion_.active = 0;
      input_ = TextInput(alphabet_, byte_span(expansion_.resume_text, expansion_.resume_length));
      context_.fill_state = LDX_MODIFIER_FILL;
    } else {
      code = LDX_ELEMENT_END;
      // The end has a second byte like any other item, and it holds the fill state in force after
      // the last element.
      return store(LDX_ELEMENT_END, context_.fill_state);
    }
  }
}

// Gathers everything up to the next unquoted letter or digit, quoted or not, as one literal. In
// `DD "de" MM` the text after DD gives the blank " " and then "de ", and the quotes make the kind
// of the second piece LDX_LITERAL_QUOTED. A quote left open runs to the end of the text. An empty
// pair of quotes is passed over and finds nothing.
Error ModelScanner::scan_literal(bool& found) {
  uint8_t buffers[2][256];
  text::TextWriter blanks(buffers[0], sizeof buffers[0], alphabet_.charset().shift_bytes());
  text::TextWriter rest(buffers[1], sizeof buffers[1], alphabet_.charset().shift_bytes());
  uint8_t kind = LDX_LITERAL_PUNCTUATION;
  for (bool quoted = false; !input_.at_end(); input_.step()) {
    const ByteSpan character = input_.peek();
    if (input_.basic() == '"') {
      quoted = !quoted;
      kind = LDX_LITERAL_QUOTED;
      continue;
    }
    const bool is_wide_unit = is_utf16() && !quoted && code_of(character) >= 0x80;
    if (character.empty() || is_wide_unit) return LDX_ERROR_UNKNOWN_ELEMENT;
    if (!quoted && input_.at_alphanumeric()) {
      // A letter or digit in shifted text cannot begin an element, so it is refused here rather
      // than left to scan_element().
      if (input_.shifted()) return LDX_ERROR_UNKNOWN_ELEMENT;
      break;
    }
    const bool is_leading_blank = rest.size() == 0 && input_.has_class(LX_CLASS_SPACE);
    const bool fitted = (is_leading_blank ? blanks : rest).put(character);
    if (!fitted || blanks.size() + rest.size() > sizeof buffers[0])
      return LDX_ERROR_LITERAL_TOO_LONG;
  }
  // Closing may have to add a shift byte, so it can run out of room even though every character
  // fitted.
  if (!blanks.close() || !rest.close()) return LDX_ERROR_LITERAL_TOO_LONG;
  found = blanks.size() + rest.size() != 0;
  return found ? store_literals(blanks.written(), rest.written(), kind) : kOk;
}

// Text in UTF-16 is converted before it is stored; other text keeps its bytes. The limit is
// checked after conversion and on both pieces together, although each becomes an item of its own.
Error ModelScanner::store_literals(ByteSpan blanks, ByteSpan rest, uint8_t kind) {
  uint8_t converted[2][kLongestLiteral];
  ByteSpan pieces[] = {blanks, rest};
  for (size_t i = 0; is_utf16() && i < std::size(pieces); ++i) {
    // Looked up only when a UTF-16 literal turns up and store_literals_in() gave no set, then kept
    // for the next one.
    if (literal_set_ == nullptr) literal_set_ = lxhci2h(LX_CHARSET_UTF8, context_.global);
    const auto result = text::convert_text(alphabet_.charset().object().object(), pieces[i],
                                           literal_set_, converted[i], *context_.global);
    if (!result) return LDX_ERROR_CONVERSION;
    if (!result->complete) return LDX_ERROR_LITERAL_TOO_LONG;
    pieces[i] = {converted[i], result->length};
  }
  if (pieces[0].size() + pieces[1].size() > kLongestLiteral) return LDX_ERROR_LITERAL_TOO_LONG;
  const uint8_t kinds[] = {LDX_LITERAL_BLANKS, kind};
  for (size_t i = 0; i < std::size(pieces); ++i) {
    if (pieces[i].empty()) continue;
    // The head byte carries the length: 3 bytes of text give LDX_ELEMENT_LITERAL + 3, from which
    // ModelItem::text() gets the 3 back. That is why kLongestLiteral stops where the head would
    // pass 255.
    if (const Error error = store(LDX_ELEMENT_LITERAL + pieces[i].size(), kinds[i], pieces[i]))
      return error;
  }
  return kOk;
}

Error ModelScanner::scan_element(ub4& code) {
  const Spelling* element = find_longest(kElementSpellings, input_);
  if (element == nullptr) return LDX_ERROR_UNKNOWN_ELEMENT;
  // Must come before the skip, since the case is read from the letters of the element itself.
  uint8_t modifier = context_.fill_state | case_of_element(input_);
  input_.skip(element->consumed());
  code = element->value;
  // These three codes lie beyond the end of kElements, so they have to leave before the table is
  // indexed below.
  if (code == kLongDate) return start_expansion(LX_ITEM_LONG_DATE_FORMAT);
  if (code == kShortDate) return start_expansion(LX_ITEM_SHORT_DATE_FORMAT);
  if (code == kShortTime) return start_expansion(LX_ITEM_SHORT_TIME_FORMAT);

  // After a name no suffix is looked for, so its next letters are read as a new element. After DD,
  // "SPTH" wins over "SP" and sets both bits.
  const Spelling* suffix =
      kElements[code].has(kText) ? nullptr : find_longest(kSuffixSpellings, input_);
  if (suffix != nullptr) {
    modifier |= suffix->value;
    input_.skip(suffix->consumed());
  }
  if (code != LDX_ELEMENT_FM) return store(code, modifier);
  // A toggle: the second FM in a model turns filling on again.
  context_.fill_state ^= LDX_MODIFIER_FILL;
  return kOk;
}

Error ModelScanner::start_expansion(ub4 item) {
  // There is room for one place to resume, so a territory format that itself contains DL, DS or TS
  // is refused.
  if (expansion_.active) return LDX_ERROR_UNKNOWN_ELEMENT;
  const ByteSpan format =
      text::item_text(*context_.handle, item,
                      mutable_byte_span(expansion_.text, sizeof expansion_.text), *context_.global);
  if (format.empty()) return LDX_ERROR_CONVERSION;
  expansion_.active = 1;
  // Has to be noted before `input_` is replaced, as unread() then describes the new format. That
  // format is fetched into the caller's expansion, not a local buffer, so that a later scanner can
  // continue in it.
  expansion_.resume_text = as_text(unread()).data();
  expansion_.resume_length = unread().size();
  input_ = TextInput(alphabet_, format);
  return kOk;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

// Handles one item per call. The text and model cursors move only after success, so a failed call
// leaves them where they were. During an expansion `*text` may point into `expansion->text`, so
// the expansion must stay in place between calls.
ub4 ldxsnfcom(ldxctx* context, const char** text, size_t* length, ldxfmt** model, size_t* room,
              lxhnd* utf8, lxhnd*, const void*, boolean native, boolean, ldxexpansion* expansion) {
  ub4 code = LDX_ELEMENT_END;
  run_with_handle(*context, [&] {
    ModelScanner scanner(*context, byte_span(*text, *length), {*model, *room}, *expansion);
    if (!native && utf8 != nullptr)
      scanner.store_literals_in(locale::charset_of(*utf8, *context->global));
    if (const Error error = scanner.next(code)) return error;
    *text = as_text(scanner.unread()).data();
    *length = scanner.unread().size();
    *model += scanner.written();
    *room -= scanner.written();
    return kOk;
  });
  return code;
}

// With no set given, the literals of a UTF-16 text are stored in UTF8.
ub4 ldxsnf(ldxctx* context, const char** text, size_t* length, ldxfmt** model, size_t* room,
           ldxexpansion* expansion) {
  return ldxsnfcom(context, text, length, model, room, nullptr, nullptr, nullptr, 1, 0, expansion);
}
