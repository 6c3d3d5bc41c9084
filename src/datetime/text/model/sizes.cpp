// How long the text of a model can become.
#include "date/characters/names.h"
#include "date/print/printer.h"
#include "datetime/text/model/defaults.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::datetime {
namespace {

// Ldispl has the length of seven digits in words for every fraction; this holds nine.
constexpr size_t kLongFractionInWords = 100;

// Takes the longer of two neighbouring items, such as the two names from LX_ITEM_AM on. It
// measures the text as stored, so the answer is the same whether or not columns are asked for.
size_t longer_of_pair(const lxhnd& handle, lxglo& glo, ub4 first_item) {
  size_t longest = 0;
  for (const ub4 item : {first_item, first_item + 1}) {
    uint8_t buffer[100];
    longest = std::max(longest, text::item_text(handle, item, buffer, glo).size());
  }
  return longest;
}

// The width of one element without its ordinal suffix. What `digits` means depends on the element:
// a width for most, but the number of a locale item for names of months and days.
size_t width_of_element(const lxhnd& handle, lxglo& glo, Token token, bool in_columns) {
  const size_t digits = token.element().digits;
  const bool is_spelled = token.has(LDI_MODIFIER_SPELLED);
  switch (token.code()) {
    // YEAR and SYEAR are words even without a modifier. Their own entries in Ldispl are 0, so
    // those of YYYY and SYYYY stand in: 42, and 43 with the sign.
    case LDI_ELEMENT_YEAR: return Ldispl[LDI_ELEMENT_YYYY];
    case LDI_ELEMENT_SYEAR: return Ldispl[LDI_ELEMENT_SYYYY];
    case LDI_ELEMENT_MONTH:
    case LDI_ELEMENT_MON:
    case LDI_ELEMENT_DAY:
    case LDI_ELEMENT_DY: {
      // `digits` names the item with the longest width in columns. One shift leads to the byte
      // item for all four elements, so both groups of items must keep the same order.
      const ub4 shift = in_columns ? 0 : LX_ITEM_LONGEST_MONTH_BYTES - LX_ITEM_LONGEST_MONTH;
      return lxhninfo(&handle, token.element().digits + shift, &glo);
    }
    case LDI_ELEMENT_AM:
    case LDI_ELEMENT_AM_DOTTED:
      // The fixed widths are 2 for AM and 4 for A.M.; otherwise the names come from the locale and
      // have to be measured.
      return date::has_dotted_names(handle) ? digits : longer_of_pair(handle, glo, LX_ITEM_AM);
    case LDI_ELEMENT_AD:
    case LDI_ELEMENT_AD_DOTTED:
      return date::has_dotted_names(handle) ? digits : longer_of_pair(handle, glo, LX_ITEM_AD);
    case LDI_ELEMENT_E:
    case LDI_ELEMENT_EE: return date::kLongestEraName;
    default: break;
  }
  // Unspelled, `digits` is the whole width, sign and comma included: 6 for SY,YYY.
  if (!is_spelled) return digits;
  // FF, FF8 and FF9 have more than seven digits and take 100; FF1 to FF7 take 78 from the table.
  return kFractions.contains(token.code()) && digits > 7 ? kLongFractionInWords
                                                         : Ldispl[token.code()];
}

// The customary width is an estimate, which some of the elements that DATE has too can exceed.
size_t longest_element(const date::Alphabet& alphabet, Token token, bool in_columns) {
  const size_t customary = width_of_element(alphabet.handle(), alphabet.glo(), token, in_columns) +
                           (token.has(LDI_MODIFIER_ORDINAL) ? date::kOrdinalSuffixWidth : 0);
  // Only the codes up to EE are shared with DATE, so a later one must not be made into a
  // date::Item.
  if (token.code() > LDI_ELEMENT_EE) return customary;
  return std::max(customary,
                  date::longest_printed(alphabet, date::Item(token.position()), in_columns));
}

// Adds up the longest form of each element and the stored size of each literal. Literals count in
// bytes even when columns are asked for, and a model without tokens gives 0.
size_t longest_text(const lxhnd& handle, lxglo& glo, const LdiFmt* model, bool in_columns) {
  const date::Alphabet alphabet(handle, glo);
  size_t total = 0;
  for (Token token(model); !token.is_end(); token = token.next()) {
    total +=
        token.is_literal() ? token.text().size() : longest_element(alphabet, token, in_columns);
  }
  return total;
}

// Shared by the two ...U forms. The defaults live in the callback because LdiPMaxSize may point
// its model into them; they must last until it returns.
Status measure_units(const lxhnd* handle, const LdiFmt* model, ub4 type, sb4* size,
                     bool in_columns) {
  return with_units(handle, [&](lxhnd& twin) {
    LdiDefFmts defaults;
    if (const Status status = prepare_defaults(*handle, twin, model, defaults)) return status;
    return LdiPMaxSize(&twin, twin.glo, model, static_cast<ub1>(type), &defaults, size, in_columns);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

// `type` and `defaults` matter only if `model` is null; with a model, `defaults` is not followed
// and may be null. On failure to find a default model, `size` is left as it was.
ub4 LdiPMaxSize(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub1 type, LdiDefFmts* defaults,
                sb4* size, ub4 in_columns) {
  return with_byte_handle(*handle, *glo, [&](lxhnd& chosen) -> Status {
    if (const Status status = choose_model(*handle, chosen, *glo, type, defaults, model))
      return status;
    // Measured in the byte set of `chosen`. For a handle with 16-bit units the length is doubled,
    // since a UTF-8 text never has more UTF-16 units than bytes: 10 becomes 20.
    const size_t length = longest_text(chosen, *glo, model, in_columns != 0);
    *size = static_cast<sb4>(locale::has_16bit_units(*handle) ? 2 * length : length);
    return 0;
  });
}

ub4 LdiMaxSize(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
               sb4* size) {
  return LdiPMaxSize(handle, glo, model, static_cast<ub1>(type), defaults, size, 0);
}

ub4 LdiMaxDispWidth(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                    sb4* size) {
  return LdiPMaxSize(handle, glo, model, static_cast<ub1>(type), defaults, size, 1);
}

// The caller's defaults are not read, here or in LdiMaxDispWidthU.
ub4 LdiMaxSizeU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* /*defaults*/,
                sb4* size) {
  return measure_units(handle, model, type, size, false);
}

ub4 LdiMaxDispWidthU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* /*defaults*/,
                     sb4* size) {
  return measure_units(handle, model, type, size, true);
}
