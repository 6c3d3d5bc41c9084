/*
 * Expands the table value of one character into its collation elements. The tag of the value says
 * where they are: computed from the code point, held in a table at the index of the value, or the
 * value itself. The exported function at the end shares the computed case.
 */
#include "collation/uca/elements.h"

#include <algorithm>

#include "base/utf16.h"

namespace tessel::collation::uca {
namespace {

using namespace locale;

size_t implicit_elements(uint32_t code_point, uint16_t common_secondary, ub4* out) {
  constexpr ub4 kCommonTertiary = 2;
  // The primary weight takes the upper 16 bits, the secondary starts at bit 6 and the tertiary is
  // below it: a lead of 0xFB40 with a secondary of 0x20 gives 0xFB400802. The second element has a
  // primary weight alone.
  out[0] = ub4{implicit_lead(code_point)} << 16 | common_secondary << 6 | kCommonTertiary;
  out[1] = ub4{implicit_trail(code_point)} << 16;
  return 2;
}

size_t copy_elements(std::span<const uint32_t> elements, ub4* out) {
  for (const uint32_t element : elements) *out++ = element;
  return elements.size();
}

}  // namespace

size_t elements_of(UcaView sort, ub4 value, uint32_t character, ub4* out) {
  const size_t index = index_of(value);
  switch (tag_of(value)) {
    case kTagImplicit:
      return implicit_elements(unpack_code_point(character), sort.common_secondary(), out);
    case kTagLongPrimary: {
      // The index counts records of three words, so index 2 starts at word 6; for pairs it counts
      // single words.
      const uint16_t* words = &sort.item<uint16_t>(kUcaLongPrimariesItem)[3 * index];
      out[0] = tagged(words[0], 0);
      out[1] = tagged(words[1], words[2]);
      return 2;
    }
    case kTagPair: {
      const uint16_t* words = &sort.item<uint16_t>(kUcaPairsItem)[index];
      out[0] = tagged(words[0], words[1]);
      out[1] = tagged(words[2], 0);
      return 2;
    }
    case kTagExpansion:
    case kTagContraction: return copy_elements(listed_elements(sort, value), out);
    // The value is stored even when it is no element; the count of 0 tells the caller to ignore
    // it.
    default: out[0] = value; return is_uca_element(value) ? 1 : 0;
  }
}

}  // namespace tessel::collation::uca

using namespace tessel;

void lxucaCalcImplicitKey(ub4 elements[2], const lxuchar* units, size_t available,
                          ub2 common_secondary) {
  // The first unit is read whatever `available` says, so there must be one; the second only if
  // there are two.
  const bool pair = available >= 2 && is_high_surrogate(units[0]) && is_low_surrogate(units[1]);
  collation::uca::implicit_elements(pair ? combine_surrogates(units[0], units[1]) : units[0],
                                    common_secondary, elements);
}

ub2 lxucaGetImplicitWeightBase(ub4 code_point) { return locale::implicit_base(code_point); }
