// Whether a conversion depends on the reference date, told from the model and the shape of the
// text.
#include "date/parse/dependence.h"

#include <algorithm>

#include "date/parse/item_reader.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

// Both passes share this: examine_model and examine_text only ever clear bits of `from_reference`,
// so what is left at the end is what the reference date must supply.
struct ModelNeeds {
  ub4 from_reference = LDX_DEFAULTED_YEAR | LDX_DEFAULTED_MONTH;
  bool has_partial_year = false;
  bool has_fx = false;
};

// One walk over the model, without the text. 'DD.MM.YYYY' clears both bits, 'DD.MM' leaves the
// year. An element that can only be printed ends the walk with an error.
Error examine_model(const ldxfmt* model, ModelNeeds& needs) {
  for (Item item(model); !item.is_end(); item = item.next()) {
    switch (item.code()) {
      case LDX_ELEMENT_YYYY:
      case LDX_ELEMENT_Y_YYY:
      case LDX_ELEMENT_SYYYY:
      case LDX_ELEMENT_SY_YYY:
      case LDX_ELEMENT_NYYYY: needs.from_reference &= ~LDX_DEFAULTED_YEAR; break;
      case LDX_ELEMENT_MM:
      case LDX_ELEMENT_DDD:
      case LDX_ELEMENT_MONTH:
      case LDX_ELEMENT_MON:
      case LDX_ELEMENT_RM: needs.from_reference &= ~LDX_DEFAULTED_MONTH; break;
      // A Julian day number fixes the whole date, so neither year nor month is left to default.
      case LDX_ELEMENT_J: needs.from_reference = 0; break;
      // The year bit stays set here, since the missing digits come from the reference date. Only
      // examine_text can still clear it, when the text turns out to hold a full year.
      case LDX_ELEMENT_Y:
      case LDX_ELEMENT_YY:
      case LDX_ELEMENT_YYY:
      case LDX_ELEMENT_RR:
      case LDX_ELEMENT_RRRR: needs.has_partial_year = true; break;
      case LDX_ELEMENT_FX: needs.has_fx = true; break;
      case LDX_ELEMENT_LITERAL: break;
      default:
        if (item.element().has(kOutputOnly)) return LDX_ERROR_INTERNAL;
    }
  }
  return kOk;
}

// `read.code` is 0 after a literal or FX.
Error read_item(ItemReader& reader, Item item, ItemValue& read) {
  read = {};
  // An item that the reader declines to begin counts as success with nothing read, and `read`
  // stays blank.
  if (!reader.begin(item)) return kOk;
  return item.is_literal() ? reader.read_literal(item) : reader.read_element(item, read);
}

// Whether the rest of the text is a year in full, and nothing else.
bool is_four_digits(TextInput rest) {
  // `rest` is a copy, so counting does not move the caller's input. "2024" passes; "20245" and
  // "2024 " do not.
  size_t digits = 0;
  for (; rest.has_class(LX_CLASS_DIGIT); rest.step()) ++digits;
  return digits == 4 && rest.at_end();
}

Error examine_text(ldxctx& context, TextInput input, const ldxfmt* model, ModelNeeds& needs) {
  ub4 mode = 0;
  ItemReader reader(input, nullptr, mode, context.format_exact);
  ItemValue last;
  bool ends_in_four_digits = false;
  for (Item item(model); !item.is_end(); item = item.next()) {
    if (input.at_end()) return LDX_ERROR_TEXT_TOO_SHORT;
    // Only a separator shows where such a year begins.
    const bool is_separated = item.position() != model && last.code == LDX_ELEMENT_END;
    // Must be worked out before read_item moves the input. Each round overwrites it, so after the
    // loop it speaks of the model's last item.
    ends_in_four_digits = is_separated && is_four_digits(input);
    if (const Error error = read_item(reader, item, last)) return error;
  }
  // With 'DD.MM.YY', "5.3.2024" reaches YY at "2024" after a separator, so the year bit is
  // cleared; "5.3.24" has two digits there and keeps it.
  if ((needs.from_reference & LDX_DEFAULTED_YEAR) && needs.has_partial_year && !needs.has_fx) {
    // The lenient pass reads four digits for a closing YY or RR, so what is left over is no fault.
    const bool ends_in_year =
        last.code == LDX_ELEMENT_YY || last.code == LDX_ELEMENT_RR || last.code == LDX_ELEMENT_RRRR;
    if (ends_in_year && ends_in_four_digits) needs.from_reference &= ~LDX_DEFAULTED_YEAR;
    return kOk;
  }
  if (!context.format_exact) input.skip_blanks();
  return input.at_end() ? kOk : Error{LDX_ERROR_TEXT_LEFT_OVER};
}

// The set UTF8 writes each 16-bit unit by itself.
size_t units_of(ByteSpan utf8) {
  // Counts each byte that does not continue a character. A surrogate pair takes two sequences of
  // three bytes in that set, and so counts as two units.
  return std::ranges::count_if(utf8, [](uint8_t byte) { return (byte & 0xC0) != 0x80; });
}

}  // namespace

Error find_dependence(ldxctx& context, std::optional<ByteSpan> text, const ldxfmt* model,
                      ub4 ignored, bool& depends) {
  if (const Error error = choose_model(context, model)) return error;
  context.format_exact = 0;
  ModelNeeds needs;
  // Cleared before either pass, so that a default the caller does not care about can never count
  // as a dependence.
  needs.from_reference &= ~ignored;
  Error error = examine_model(model, needs);
  if (error == kOk && text) {
    error = with_input(context, *text, [&](const Alphabet& alphabet, ByteSpan input) {
      return examine_text(context, TextInput(alphabet, input), model, needs);
    });
  }
  // Set even when a pass has failed, from the bits left by then. Only a failure of choose_model
  // leaves the caller's value alone.
  depends = needs.from_reference != 0;
  return error;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

ub4 ldxcdc(ldxctx* context, const char* text, sb4 length, const ldxfmt* model, ub4 ignored) {
  std::optional<ByteSpan> input;
  // A null text means that the model alone decides, whereas an empty one is examined and is too
  // short for any model with items. A negative length counts as zero.
  if (text != nullptr) input = byte_span(text, static_cast<size_t>(std::max(length, 0)));
  // Stays true if the call fails before find_dependence sets it, so the caller then assumes a
  // dependence.
  bool depends = true;
  run_with_handle(*context,
                  [&] { return find_dependence(*context, input, model, ignored, depends); });
  return depends;
}

ub4 ldxsdd(ldxctx* context, const char* text, sb4 length, const ldxfmt* model) {
  return ldxcdc(context, text, length, model, 0);
}

sb4 ldxpv(ldxctx* context, lxmcur* cursor, const char* end, const ldxfmt** model, ub4* value,
          ub4* mode, ub4* code) {
  const Item item(*model);
  // Moves on before anything is read, so the caller's model advances even if the item fails;
  // `item` still refers to the old place. At the end of the model it stays put.
  if (!item.is_end()) *model = item.next().position();
  sb4 result = kOk;
  const auto read_from = [&](TextInput& input) {
    const TextInput start = input;
    ItemReader reader(input, nullptr, *mode, context->format_exact);
    reader.take_minus_for_separator();
    ItemValue read;
    const Error error = read_item(reader, item, read);
    reader.give_back_spare_blanks(start);
    if (error == kOk) *code = read.code;
    // After a literal or FX there is no value, so the caller's variable keeps what it had.
    if (error == kOk && read.code != LDX_ELEMENT_END && value != nullptr) *value = read.value;
    // A year error with no characters read bypasses report_by_mode: it goes to run() as it is, and
    // `result` stays kOk.
    const bool lacks_year = error == LDX_ERROR_YEAR && read.characters == 0;
    return lacks_year ? error : report_by_mode(error, *mode, input.alphabet().glo(), result);
  };
  const auto length = std::max<ptrdiff_t>(reinterpret_cast<const ub1*>(end) - cursor->position, 0);
  const ByteSpan text(cursor->position, length);
  run(*context, [&]() -> Error {
    if (locale::has_al16utf16_texts(context->handle)) {
      return with_input(*context, text, [&](const Alphabet& alphabet, ByteSpan utf8) {
        TextInput input(alphabet, utf8);
        const Error error = read_from(input);
        // The text was read as UTF8, but the cursor points into 16-bit text, so the bytes consumed
        // are turned back into units. This happens on errors too.
        cursor->position +=
            sizeof(lxuchar) * units_of(utf8.first(utf8.size() - input.rest().size()));
        return error;
      });
    }
    if (!serves_models(*cursor->handle)) return LDX_ERROR_CONVERSION;
    const Alphabet alphabet(*cursor->handle, *context->global);
    TextInput input(alphabet, text, cursor->shifted != 0);
    const Error error = read_from(input);
    cursor->position += length - input.rest().size();
    // Handed back with the position, so that the next call resumes in the shift state in which
    // this one stopped.
    cursor->shifted = input.shifted();
    return error;
  });
  return result;
}
