// Compiling with SQL's match parameter, and the messages for what goes wrong.
#include <tesselcore/sql_regexp.h>

#include <optional>

#include "text/charset.h"

using namespace tessel;

namespace {

// This is the fallback of lxkRegexpErr for a code that has no case of its own there.
constexpr ub4 kGeneralMessage = 12722;

// The letters are ASCII, or in EBCDIC the set's own.
std::optional<ub4> options_of(const void* letters, size_t count, const lxhnd& handle, lxglo& glo) {
  // The case choice is kept apart from the other options so that the last of `i` and `c` wins:
  // "ic" ends as LXREG_HEED_CASE. Adding them to `options` would set both. With neither letter it
  // stays 0 and adds nothing.
  ub4 case_option = 0;
  ub4 options = LXREG_FROM_SQL;
  const text::Charset charset(handle, glo);
  for (const uint8_t& byte : byte_span(letters, count)) {
    // A byte that is already one of the five ASCII letters is taken as it stands, and only other
    // bytes are translated through the character set.
    const bool is_ascii = std::string_view("icnmx").find(byte) != std::string_view::npos;
    switch (is_ascii ? byte : text::ascii_of(charset, {&byte, 1})) {
      case 'i': case_option = LXREG_IGNORE_CASE; break;
      case 'c': case_option = LXREG_HEED_CASE; break;
      case 'n': options |= LXREG_PERIOD_MATCHES_LINE_FEED; break;
      case 'm': options |= LXREG_MULTI_LINE; break;
      case 'x': options |= LXREG_IGNORE_BLANKS; break;
      // One unknown letter rejects the whole parameter, even after valid ones. An empty parameter
      // is valid and gives LXREG_FROM_SQL alone.
      default: return std::nullopt;
    }
  }
  return options | case_option;
}

}  // namespace

sb4 lxkRegexpComp2(lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                   const void* letters, size_t letter_count, ub4 flags, const lxregmem* memory,
                   const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  const std::optional<ub4> options = options_of(letters, letter_count, *handle, *glo);
  if (!options) {
    // lxregcomp2 is not reached on this path, so the structure is cleared here. Otherwise the
    // caller would be left with whatever it held before.
    std::memset(regex, 0, sizeof *regex);
    return LXREG_ERROR_MATCH_PARAMETER;
  }
  // The letters can only add to the caller's `flags`; they do not clear a bit that is set there.
  return lxregcomp2(regex, pattern, length, charset_id, flags | *options, memory, handle,
                    collation_id, glo);
}

sb4 lxkRegexpComp(lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                  const void* letters, size_t letter_count, ub4 flags, const lxregmem* memory,
                  const lxhnd* handle, lxglo* glo) {
  return lxkRegexpComp2(regex, pattern, length, charset_id, letters, letter_count, flags, memory,
                        handle, LX_COLL_USING_NLS_COMP, glo);
}

boolean lxkRegexpReusable2(const lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                           const void* letters, size_t letter_count, ub4 flags,
                           const lxregmem* memory, const lxhnd* handle, lxcollid collation_id,
                           lxglo* glo) {
  const std::optional<ub4> options = options_of(letters, letter_count, *handle, *glo);
  // A bad parameter answers "not reusable", which leaves it to lxkRegexpComp2 to return the error
  // code. The blanks test looks at the letters alone, not at `flags`, and answers before
  // lxregreusable2 is asked.
  if (!options || (*options & LXREG_IGNORE_BLANKS)) return 0;
  return lxregreusable2(regex, pattern, length, charset_id, flags | *options, memory, handle,
                        collation_id, glo);
}

boolean lxkRegexpReusable(const lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                          const void* letters, size_t letter_count, ub4 flags,
                          const lxregmem* memory, const lxhnd* handle, lxglo* glo) {
  return lxkRegexpReusable2(regex, pattern, length, charset_id, letters, letter_count, flags,
                            memory, handle, LX_COLL_USING_NLS_COMP, glo);
}

void lxkRegexpFree(lxregex* regex) { lxregfree(regex); }

// Both outcomes of a search that ran, match and no match, give 0, so a nonzero result is a message
// number to raise. The opening and closing variants of a group or bracket error share one number.
ub4 lxkRegexpErr(sb4 code) {
  switch (code) {
    case LXREG_MATCH:
    case LXREG_NO_MATCH: return 0;
    case LXREG_ERROR_TOO_COMPLEX: return 12723;
    case LXREG_ERROR_RESERVED: return 12724;
    case LXREG_ERROR_UNOPENED_GROUP:
    case LXREG_ERROR_UNCLOSED_GROUP: return 12725;
    case LXREG_ERROR_UNOPENED_BRACKET:
    case LXREG_ERROR_UNCLOSED_BRACKET: return 12726;
    case LXREG_ERROR_BACK_REFERENCE: return 12727;
    case LXREG_ERROR_RANGE: return 12728;
    case LXREG_ERROR_CLASS_NAME: return 12729;
    case LXREG_ERROR_EQUIVALENCE_CLASS: return 12730;
    case LXREG_ERROR_COLLATING_ELEMENT: return 12731;
    case LXREG_ERROR_INTERVAL: return 12732;
    case LXREG_ERROR_MATCH_PARAMETER: return 1760;
    case LXREG_ERROR_PATTERN_TOO_LONG: return 12733;
    default: return kGeneralMessage;
  }
}
