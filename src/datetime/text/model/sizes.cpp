// How long the text of a model can become.
#include "date/characters/names.h"
#include "datetime/text/model/defaults.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::datetime {
namespace {

// Ldispl has the length of seven digits in words for every fraction; this holds nine.
constexpr size_t kLongFractionInWords = 100;

size_t longer_of_pair(const lxhnd& handle, lxglo& glo, ub4 first_item) {
  size_t longest = 0;
  for (const ub4 item : {first_item, first_item + 1}) {
    uint8_t buffer[100];
    longest = std::max(longest, text::item_text(handle, item, buffer, glo).size());
  }
  return longest;
}

size_t width_of_element(const lxhnd& handle, lxglo& glo, Token token, bool in_columns) {
  const size_t digits = token.element().digits;
  const bool is_spelled = token.has(LDI_MODIFIER_SPELLED);
  switch (token.code()) {
    case LDI_ELEMENT_YEAR: return Ldispl[LDI_ELEMENT_YYYY];
    case LDI_ELEMENT_SYEAR: return Ldispl[LDI_ELEMENT_SYYYY];
    case LDI_ELEMENT_MONTH:
    case LDI_ELEMENT_MON:
    case LDI_ELEMENT_DAY:
    case LDI_ELEMENT_DY: {
      const ub4 shift = in_columns ? 0 : LX_ITEM_LONGEST_MONTH_BYTES - LX_ITEM_LONGEST_MONTH;
      return lxhninfo(&handle, token.element().digits + shift, &glo);
    }
    case LDI_ELEMENT_AM:
    case LDI_ELEMENT_AM_DOTTED:
      return date::has_dotted_names(handle) ? digits : longer_of_pair(handle, glo, LX_ITEM_AM);
    case LDI_ELEMENT_AD:
    case LDI_ELEMENT_AD_DOTTED:
      return date::has_dotted_names(handle) ? digits : longer_of_pair(handle, glo, LX_ITEM_AD);
    case LDI_ELEMENT_E:
    case LDI_ELEMENT_EE: return date::kLongestEraName;
    default: break;
  }
  if (!is_spelled) return digits;
  return kFractions.contains(token.code()) && digits > 7 ? kLongFractionInWords
                                                         : Ldispl[token.code()];
}

size_t longest_text(const lxhnd& handle, lxglo& glo, const LdiFmt* model, bool in_columns) {
  size_t total = 0;
  for (Token token(model); !token.is_end(); token = token.next()) {
    if (token.is_literal()) {
      total += token.text().size();
    } else {
      total += width_of_element(handle, glo, token, in_columns);
      if (token.has(LDI_MODIFIER_ORDINAL)) total += date::kOrdinalSuffixWidth;
    }
  }
  return total;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiPMaxSize(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub1 type, LdiDefFmts* defaults,
                sb4* size, ub4 in_columns) {
  return with_byte_handle(*handle, *glo, formats_for(model), [&](lxhnd& chosen) -> Status {
    if (const Status status = choose_model(chosen, *glo, type, defaults, model)) return status;
    const size_t length = longest_text(chosen, *glo, model, in_columns != 0);
    *size = static_cast<sb4>(is_utf16(*handle) ? 2 * length : length);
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

ub4 LdiMaxSizeU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                sb4* size) {
  return with_units(handle, [&](lxhnd& twin) {
    return LdiMaxSize(&twin, twin.glo, model, type, defaults, size);
  });
}

ub4 LdiMaxDispWidthU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                     sb4* size) {
  return with_units(handle, [&](lxhnd& twin) {
    return LdiMaxDispWidth(&twin, twin.glo, model, type, defaults, size);
  });
}
