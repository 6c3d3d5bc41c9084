// Names of Unicode Collation Algorithm sorts: "UCA", four digits of version, "_", the tailoring,
// and parameters of three characters each, as in UCA0700_DANISH_S2_FU. One table of spellings
// serves reading, checking and writing.
#include <tesselcore/collation_value.h>
#include <tesselcore/locale_area.h>

#include <string_view>

#include "base/ascii.h"
#include "base/bytes.h"

namespace tessel::collation {
namespace {

// Eight characters go before the tailoring, which needs at least one: "UCA0700_" and a letter.
constexpr size_t kShortestName = 9;
constexpr size_t kLongestName = 60;
constexpr size_t kVersionStart = 3;
constexpr size_t kTailoringStart = 8;
constexpr size_t kParameterLength = 3;

// The bits of a parameter's value, and the bit that says a name spelled it out. The second is
// needed because many spellings, such as _BN, have the value 0 and would otherwise look like an
// absent parameter.
struct Group {
  ub4 mask;
  ub4 given;
};

constexpr Group kStrength = {LX_COLL_STRENGTH_MASK, LX_COLL_GIVEN_STRENGTH};
constexpr Group kVariable = {LX_COLL_VARIABLE_MASK, LX_COLL_GIVEN_VARIABLE};
constexpr Group kBackwards = {LX_COLL_BACKWARDS_SECONDARY, LX_COLL_GIVEN_BACKWARDS};
constexpr Group kNormalization = {LX_COLL_NO_NORMALIZATION, LX_COLL_GIVEN_NORMALIZATION};
constexpr Group kReservedE = {LX_COLL_RESERVED_E, LX_COLL_GIVEN_E};
constexpr Group kCaseFirst = {LX_COLL_CASE_FIRST_MASK, LX_COLL_GIVEN_CASE_FIRST};
constexpr Group kHiragana = {LX_COLL_HIRAGANA_QUATERNARY, LX_COLL_GIVEN_HIRAGANA};
constexpr Group kReservedD = {LX_COLL_RESERVED_D, LX_COLL_GIVEN_D};
constexpr Group kReservedM = {LX_COLL_RESERVED_M, LX_COLL_GIVEN_M};

// In the order in which they are written.
constexpr Group kGroups[] = {kStrength,  kVariable, kBackwards, kNormalization, kReservedE,
                             kCaseFirst, kHiragana, kReservedD, kReservedM};

struct Spelling {
  std::string_view text;
  Group group;
  ub4 value;
};

// The first spelling of a value is the one that is written.
constexpr Spelling kSpellings[] = {
    {"_S1", kStrength, LX_COLL_ACCENT_INSENSITIVE},
    {"_S2", kStrength, LX_COLL_CASE_INSENSITIVE},
    {"_S3", kStrength, LX_COLL_TERTIARY},
    {"_S4", kStrength, LX_COLL_QUATERNARY},
    {"_AI", kStrength, LX_COLL_ACCENT_INSENSITIVE},
    {"_CI", kStrength, LX_COLL_CASE_INSENSITIVE},
    {"_VS", kVariable, LX_COLL_VARIABLE_SHIFTED},
    {"_VN", kVariable, LX_COLL_VARIABLE_NON_IGNORABLE},
    {"_VB", kVariable, LX_COLL_VARIABLE_BLANKED},
    {"_BY", kBackwards, LX_COLL_BACKWARDS_SECONDARY},
    {"_BN", kBackwards, 0},
    {"_NY", kNormalization, 0},
    {"_NN", kNormalization, LX_COLL_NO_NORMALIZATION},
    {"_EN", kReservedE, 0},
    {"_FN", kCaseFirst, 0},
    {"_FU", kCaseFirst, LX_COLL_UPPER_FIRST},
    {"_HY", kHiragana, LX_COLL_HIRAGANA_QUATERNARY},
    {"_HN", kHiragana, 0},
    {"_DN", kReservedD, 0},
    {"_MN", kReservedM, 0},
};

struct Tailoring {
  std::string_view name;
  std::string_view type;  // empty: the root
};

// Only tailorings whose type is not "standard" need an entry; type_of gives that to every other
// name.
constexpr Tailoring kTailorings[] = {
    {"ROOT", ""},
    {"VLMROOT", ""},
    {"DUCET", "ducet"},
    {"VLMDUCET", "ducet"},
    {"TSPANISH", "traditional"},
    {"SCHINESE", "pinyin"},
    {"TCHINESE", "stroke"},
    {"SCHINESE1", "radical"},
    {"SCHINESE2", "stroke"},
    {"TCHINESE1", "radical"},
};

std::string_view type_of(std::string_view tailoring) {
  for (const Tailoring& known : kTailorings) {
    if (ascii::equal_ignoring_case(tailoring, known.name)) return known.type;
  }
  return "standard";
}

const Spelling* spelling_of_text(std::string_view text) {
  for (const Spelling& spelling : kSpellings) {
    if (ascii::equal_ignoring_case(text, spelling.text)) return &spelling;
  }
  return nullptr;
}

// Null for a value that the group cannot have.
const Spelling* spelling_of_value(Group group, ub4 parameters) {
  // Only the mask identifies a group here, so no two groups may share one. The scan runs in table
  // order, which is why strength 1 comes out as _S1 and not as _AI.
  for (const Spelling& spelling : kSpellings) {
    if (spelling.group.mask == group.mask && spelling.value == (parameters & group.mask)) {
      return &spelling;
    }
  }
  return nullptr;
}

bool parse_parameters(std::string_view suffix, ub4& parameters) {
  for (size_t at = 0; at < suffix.size(); at += kParameterLength) {
    // A piece cut short at the end matches no spelling: "_S2_F" fails at "_F".
    const Spelling* spelling = spelling_of_text(suffix.substr(at, kParameterLength));
    // The order of parameters is free, but each group may appear once: "_S1_AI" fails although
    // both mean the same.
    if (spelling == nullptr || (parameters & spelling->group.given) != 0) return false;
    parameters |= spelling->value | spelling->group.given;
  }
  return true;
}

bool is_valid(ub4 parameters, bool check_case_first, std::string_view tailoring) {
  for (const Group group : kGroups) {
    // The reserved groups have a spelling for 0 alone, so any of their bits makes the parameters
    // invalid. Case order is left to the comparison at the end, which depends on the tailoring.
    if (group.mask != kCaseFirst.mask && !spelling_of_value(group, parameters)) return false;
  }
  // Only variable characters that are set aside give the fourth level something to compare.
  if ((parameters & kStrength.mask) == LX_COLL_QUATERNARY &&
      (parameters & kVariable.mask) == LX_COLL_VARIABLE_NON_IGNORABLE) {
    return false;
  }
  // A name may leave its case order out, even for Danish; once it is given, or when the caller
  // asks for the check, it must be the one that the tailoring requires. So _FU passes for DANISH
  // and fails for SPANISH, and _FN the other way round.
  if (!check_case_first && (parameters & kCaseFirst.given) == 0) return true;
  const ub4 required = ascii::equal_ignoring_case(tailoring, "DANISH") ? LX_COLL_UPPER_FIRST : 0;
  return (parameters & kCaseFirst.mask) == required;
}

// Whether a suffix that lists only the differences from `base` needs the group.
bool differs(Group group, ub4 parameters, ub4 base) {
  if (((parameters ^ base) & group.mask) == 0) return false;
  // Strength 4 with shifted weighting against a base of strength 3 with the same weighting yields
  // no suffix at all; lxucaMergeCollationParameters adds the fourth level again when it meets
  // shifted weighting without a given strength.
  if (group.mask != kStrength.mask || (parameters & group.mask) != LX_COLL_QUATERNARY) return true;
  // Shifted weighting and the hiragana level both imply the fourth level.
  return (parameters & kVariable.mask) != LX_COLL_VARIABLE_SHIFTED &&
         (parameters & kHiragana.mask) == 0;
}

ub4 write_suffix(std::span<char> out, ub4 parameters, ub4 base, bool all, size_t& length) {
  for (const Group group : kGroups) {
    // This lookup goes before the test for differences, so a value without a spelling is an error
    // even where it equals the base.
    const Spelling* spelling = spelling_of_value(group, parameters);
    if (spelling == nullptr) return LX_STATUS_UNKNOWN_COLLATION;
    if (!all && !differs(group, parameters, base)) continue;
    // One character after the text stays free: "_S2_FU" needs room for 7. Parameters written
    // before a failure remain in the buffer.
    if (length + kParameterLength >= out.size()) return LX_STATUS_OUTPUT_TOO_SMALL;
    length += spelling->text.copy(&out[length], kParameterLength);
  }
  return LX_STATUS_OK;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel::collation;

boolean lxucaParseCollationName(const char* name, size_t* length, const char** version,
                                const char** tailoring, size_t* tailoring_length, char* type,
                                size_t* type_length, ub4* parameters, boolean* is_root) {
  *parameters = 0;
  // The length is tested first, so that the separator at index 7 lies within the name. On every
  // failure *parameters is 0 and the other outputs are untouched.
  if (*length < kShortestName || *length > kLongestName || name[kTailoringStart - 1] != '_') {
    return false;
  }
  const std::string_view rest = std::string_view(name, *length).substr(kTailoringStart);
  // Without a further underscore, find gives npos and the tailoring is all that is left. For
  // UCA0700_DANISH_S2_FU it is DANISH, and *length goes from 20 to 14, the length without
  // parameters. The pointers handed out point into the caller's name and are not terminated.
  const std::string_view tailoring_name = rest.substr(0, rest.find('_'));
  ub4 found = 0;
  if (!parse_parameters(rest.substr(tailoring_name.size()), found)) return false;
  if (!is_valid(found, false, tailoring_name)) return false;

  *length = kTailoringStart + tailoring_name.size();
  *version = name + kVersionStart;
  *tailoring = tailoring_name.data();
  *tailoring_length = tailoring_name.size();
  *parameters = found;
  lxucaParseCollationType(*tailoring, *tailoring_length, type, type_length, is_root);
  return true;
}

void lxucaParseCollationType(const char* tailoring, size_t tailoring_length, char* type,
                             size_t* type_length, boolean* is_root) {
  // The type buffer must have room for LX_UCA_TYPE_SIZE characters, whatever the length of the
  // type.
  const std::string_view found = type_of({tailoring, tailoring_length});
  *type_length = tessel::copy_terminated({type, LX_UCA_TYPE_SIZE}, found);
  *is_root = found.empty();
}

ub4 lxucaMergeCollationParameters(ub4 named, ub4 defaults) {
  ub4 merged = 0;
  // The reserved groups and the "given" bits are not carried over, so the result no longer tells
  // which parameters the name spelled out.
  for (const Group group :
       {kStrength, kVariable, kBackwards, kNormalization, kCaseFirst, kHiragana}) {
    // The given bit decides, not the value: _BN in a name turns off a default of backwards
    // accents.
    merged |= ((named & group.given) != 0 ? named : defaults) & group.mask;
  }
  // A strength in the name wins: _S2_VS stays at the second level.
  if ((named & kStrength.given) == 0 && (merged & kVariable.mask) == LX_COLL_VARIABLE_SHIFTED) {
    merged |= LX_COLL_QUATERNARY;
  }
  return merged;
}

boolean lxucaValidateParameter(ub4 parameters, boolean check_case_first, const char* tailoring,
                               size_t tailoring_length) {
  return is_valid(parameters, check_case_first != 0, {tailoring, tailoring_length});
}

size_t lxucaToParameterString(char* out, size_t size, ub4 parameters, ub4 base, boolean all,
                              ub4* status) {
  size_t length = 0;
  *status = write_suffix({out, size}, parameters, base, all != 0, length);
  // An empty suffix also has length 0, so only the status tells success from failure.
  return *status == LX_STATUS_OK ? length : 0;
}
