// The units of rounding and truncation, which are named like format elements.
#include "datetime/text/model/name_table.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {
namespace {

// Element codes that find_unit() lets through as units. Codes from LDI_UNIT_F upward need no
// entry, because the set is asked only about smaller ones.
constexpr ElementSet kUnits =
    kOutputOnly | kShortYears | kMonths |
    ElementSet{LDI_ELEMENT_YYYY, LDI_ELEMENT_SYYYY, LDI_ELEMENT_NYYYY, LDI_ELEMENT_RRRR,
               LDI_ELEMENT_D,    LDI_ELEMENT_DD,    LDI_ELEMENT_DDD,   LDI_ELEMENT_DAY,
               LDI_ELEMENT_DY,   LDI_ELEMENT_J,     LDI_ELEMENT_HH12,  LDI_ELEMENT_HH24,
               LDI_ELEMENT_HH25, LDI_ELEMENT_MI,    LDI_ELEMENT_SS,    LDI_ELEMENT_FF};

Status find_unit(const lxhnd& handle, lxglo& glo, ByteSpan text, ub1& unit) {
  const date::Alphabet alphabet(handle, glo);
  const date::TextInput input(alphabet, text);
  const LdiName* name = find_name(kElementNames, input);
  // A plain FF is looked up again among the fraction names, and that result replaces the first. If
  // neither table knows the text, `name` stays null and the text is no unit.
  if (name == nullptr || name->value == LDI_ELEMENT_FF) name = find_name(kFractionNames, input);
  if (name == nullptr) return LDX_ERROR_UNIT;
  // The name found may cover only the start of the text. A remainder is reported before the name
  // itself is tested, so an element that is no unit gets this error too when something follows it.
  if (text.size() > name->length) return LDX_ERROR_SEVERAL_UNITS;
  if (name->value < LDI_UNIT_F && !kUnits.contains(name->value)) return LDX_ERROR_UNIT;
  // Written only on success: after an error the caller's byte keeps its old value.
  unit = static_cast<ub1>(name->value);
  return 0;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiPrecisionCode(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub1* unit) {
  return with_byte_text(
      *handle, *glo, byte_span(text, length),
      [&](const lxhnd& chosen, ByteSpan bytes) { return find_unit(chosen, *glo, bytes, *unit); });
}

ub4 LdiPrecisionCodeU(const lxhnd* handle, const lxuchar* text, ub4 length, ub1* unit) {
  return with_units(handle, [&](lxhnd& twin) {
    // The byte form reads the text as UTF-8 here, so the twin and its own glo must go with it.
    return read_units({text, length}, [&](const char* utf8, ub4 bytes) {
      return LdiPrecisionCode(&twin, twin.glo, utf8, bytes, unit);
    });
  });
}

ub4 LdiPrecisionCodearr(const lxhnd* handle, lxglo* glo, const char* const* texts,
                        const ub4* lengths, ub4 count, ub1* units, LdiArrStatus* statuses,
                        ub4 statuses_size, ub4* failed, ub4 flags) {
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiPrecisionCode(handle, glo, texts[i], lengths[i], &units[i]);
  });
}
