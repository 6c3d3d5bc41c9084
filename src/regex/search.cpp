// The entry points that find a match.
#include "locale/collation_id.h"
#include "regex/match/matcher.h"

using namespace tessel;
using namespace tessel::regex;

namespace {

std::span<lxregsub> cleared(lxregsub* groups, size_t count) {
  // groups may be null when count is 0, and memset() must not be given a null pointer even for
  // zero bytes.
  if (count != 0) std::memset(groups, 0, count * sizeof *groups);
  return {groups, count};
}

void store_if_wanted(ub8* out, ub8 value) {
  if (out != nullptr) *out = value;
}

}  // namespace

sb4 lxregmatch(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
               ub8 start, ub2 line_start, ub8* match_start, ub8* match_end, lxregsub* groups,
               ub2 group_count, const lxhnd* handle, lxcollid collation, lxglo* glo) {
  // Clearing comes before every return, so the caller's entries hold zeros instead of old data
  // when there is no match or an error.
  const std::span<lxregsub> entries = cleared(groups, group_count);
  if (subject == nullptr && lob == nullptr) return LXREG_NO_MATCH;

  // The search may change the status in the caller's global area, so the value found here is put
  // back before the result is returned.
  const ub4 status = locale::status(*glo);
  Subject source = Subject::of(subject, length, lob);
  Matcher matcher(*regex, source, *handle, collation, *glo);
  // Group entries need a matcher that knows positions. A caller that passes group_count 0 can do
  // without one and still gets match_start and match_end.
  const bool usable = entries.empty() || matcher.knows_positions();
  const sb4 result = usable ? matcher.find(start, line_start == 1) : LXREG_ERROR_UNUSABLE;
  if (result == LXREG_MATCH) {
    matcher.report(entries);
    store_if_wanted(match_start, matcher.group(0)->start.offset);
    store_if_wanted(match_end, matcher.group(0)->end);
  }
  locale::set_status(*glo, status);
  return result;
}

sb4 lxregexec2(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
               ub8 start, ub8 occurrence, ub8* match_start, ub8* match_end, ub2 mode,
               lxregsub* groups, ub2 group_count, const lxhnd* handle, lxcollid collation_id,
               lxglo* glo) {
  const lxcollid collation = locale::resolve_collation(*handle, collation_id, *glo);
  // This return comes before cleared(), so after a collation error the group entries still hold
  // what the caller had in them.
  if (collation == LX_COLL_UNUSABLE) return LXREG_ERROR_COLLATION;
  locale::set_status(*glo, LX_STATUS_OK);
  const std::span<lxregsub> entries = cleared(groups, group_count);
  // With a lob, the handle is switched to the character set of the regex; a plain subject passes
  // 0. The object must live as long as the matcher, which works on *switched.
  const SwitchedHandle switched(*handle, lob != nullptr ? regex->charset_id : 0, *glo);
  if ((subject == nullptr && lob == nullptr) || !switched.set_is_known()) {
    return LXREG_ERROR_UNUSABLE;
  }

  Subject source = Subject::of(subject, length, lob);
  Matcher matcher(*regex, source, *switched, collation, *glo);
  const bool by_positions = mode == LXREG_POSITIONS;
  if ((by_positions || !entries.empty()) && !matcher.knows_positions()) return LXREG_ERROR_UNUSABLE;

  Stretch match;
  // Occurrence 0 skips the search: the groups stay zeroed, both outputs come from a default
  // Stretch, and the result is LXREG_MATCH.
  if (occurrence != 0) {
    const sb4 result = matcher.find_occurrence(start, occurrence);
    if (result != LXREG_MATCH) return conclude(*glo, result);
    matcher.report(entries);
    match = *matcher.group(0);
  }
  const auto store = [&](ub8* out, size_t offset) {
    if (out != nullptr) *out = by_positions ? matcher.position_of(offset) : offset;
  };
  store(match_start, match.start.offset);
  store(match_end, match.end);
  return conclude(*glo, LXREG_MATCH);
}

sb4 lxregexec(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
              ub8 start, ub8 occurrence, ub8* match_start, ub8* match_end, ub2 mode,
              lxregsub* groups, ub2 group_count, const lxhnd* handle, lxglo* glo) {
  return lxregexec2(regex, subject, length, lob, start, occurrence, match_start, match_end, mode,
                    groups, group_count, handle, LX_COLL_USING_NLS_COMP, glo);
}
