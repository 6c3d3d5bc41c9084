// REGEXP_LIKE, REGEXP_INSTR, REGEXP_SUBSTR and REGEXP_COUNT.
#include <tesselcore/sql_regexp.h>

#include "locale/collation_id.h"
#include "regex/match/sweep.h"
#include "regex/output.h"
#include "sql/regexp/call.h"

using namespace tessel;
using regex::Matcher;
using regex::Stretch;
using sql::RegexpCall;

namespace {

// Groups above this cannot be asked for, even if the pattern has more: with 12 groups, 9 is still
// the highest that find_group accepts.
constexpr ub2 kLastNamedGroup = 9;

// Only LXREG_MATCH counts as true, so a failed search returns the same false as one without a
// match; the difference has to be read from `glo`.
boolean like(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
             const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  return lxregexec2(regex, subject, length, lob, 0, 1, nullptr, nullptr, LXREG_OFFSETS, nullptr, 0,
                    handle, collation_id, glo) == LXREG_MATCH;
}

// Which group of which match.
struct Wanted {
  ub8 position;
  ub8 occurrence;
  ub2 group;
};

// There are three outcomes: all empty when an argument was out of range, `searched` alone when
// there was no matcher to run, and a matcher with or without a stretch after a search. The matcher
// is the one that the RegexpCall holds, so a Found must not outlive its call.
struct Found {
  bool searched = false;  // the arguments were in range
  Matcher* matcher = nullptr;
  std::optional<Stretch> stretch;
};

// The arguments are checked before a matcher is made, so that `searched` tells a bad argument from
// a search that found nothing. lxkRegexpSubstrLobNSub2 depends on that difference.
Found find_group(RegexpCall& call, Wanted wanted) {
  if (wanted.occurrence == 0) return {};
  // Group 0 is the whole match and passes for any pattern. With three groups in the pattern, 0 to
  // 3 pass and 4 returns an empty Found.
  if (wanted.group > std::min(kLastNamedGroup, call.regex().group_count)) return {};
  const std::optional<size_t> start = call.offset_of(wanted.position);
  if (!start) return {};
  Matcher* matcher = call.make_matcher();
  // The arguments were good, but there is nothing to run: the collation cannot be used, or a match
  // is ruled out beforehand.
  if (matcher == nullptr) return {true};
  const sb4 result =
      regex::conclude(call.glo(), matcher->find_occurrence(*start, wanted.occurrence));
  // The stretch can be missing even after a match, because group() itself may have nothing to
  // give.
  return {true, matcher, result == LXREG_MATCH ? matcher->group(wanted.group) : std::nullopt};
}

// The call is taken as an rvalue so that the callers can build it in place; it lives until instr
// returns, which covers the use of `found.matcher`. For a match of "bc" in "abcd" the offset
// turned into a position is 1, or 3 if `after` is nonzero. No find gives 0.
ub8 instr(RegexpCall&& call, Wanted wanted, ub2 after) {
  const Found found = find_group(call, wanted);
  if (!found.stretch) return 0;
  return found.matcher->position_of(after != 0 ? found.stretch->end : found.stretch->start.offset);
}

ub8 count(RegexpCall&& call, ub8 position) {
  Matcher* matcher = call.make_matcher();
  // Without a matcher the offset is not even looked up, and `start` stays empty. The one test
  // below therefore covers both cases and guards the use of `matcher`.
  const std::optional<size_t> start = matcher != nullptr ? call.offset_of(position) : std::nullopt;
  if (!start) return 0;
  ub8 matches = 0;
  sb4 result = matcher->find(*start);
  // The loop leaves the first result that is not a match in `result`, which tells the end of the
  // matches from a failure. After a failure the matches counted so far are dropped and 0 is
  // returned.
  for (; result == LXREG_MATCH; result = matcher->find_next()) ++matches;
  return regex::conclude(call.glo(), result) == LXREG_FAILED ? 0 : matches;
}

// A position or count as the forms for a text in memory return it.
ub4 in_32_bits(ub8 value, lxglo& glo) {
  // 4294967295 is still returned as it is. From 4294967296 on, the result is 0 and a failure is
  // recorded, rather than the low 32 bits being passed off as the answer.
  if (value <= UINT32_MAX) return static_cast<ub4>(value);
  regex::conclude(glo, LXREG_FAILED);
  return 0;
}

}  // namespace

boolean lxkRegexpLike2(const lxregex* regex, const void* subject, size_t length,
                       const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  // With a subject in memory and a usable collation, regex::matches answers directly. The other
  // cases go through lxregexec2, which gets the caller's original `collation_id` and not the
  // resolved one.
  const lxcollid collation = locale::resolve_collation(*handle, collation_id, *glo);
  if (subject == nullptr || collation == LX_COLL_UNUSABLE) {
    return like(regex, subject, length, nullptr, handle, collation_id, glo);
  }
  return regex::matches(*regex, byte_span(subject, length), *handle, collation, *glo);
}

boolean lxkRegexpLikeLob2(const lxregex* regex, const lxreglob* lob, const lxhnd* handle,
                          lxcollid collation_id, lxglo* glo) {
  return like(regex, nullptr, 0, lob, handle, collation_id, glo);
}

ub4 lxkRegexpInstrNSub2(const lxregex* regex, const void* subject, size_t length, ub4 position,
                        ub4 occurrence, ub4 group, ub2 after, const lxhnd* handle,
                        lxcollid collation_id, lxglo* glo) {
  const ub8 found = instr({*regex, subject, length, nullptr, *handle, collation_id, *glo},
                          {position, occurrence, static_cast<ub2>(group)}, after);
  return in_32_bits(found, *glo);
}

ub8 lxkRegexpInstrLobNSub2(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                           ub2 group, ub4 after, const lxhnd* handle, lxcollid collation_id,
                           lxglo* glo) {
  return instr({*regex, nullptr, 0, lob, *handle, collation_id, *glo},
               {position, occurrence, group}, static_cast<ub2>(after));
}

size_t lxkRegexpSubstrNSub2(const lxregex* regex, ub1** out, size_t size, const void* subject,
                            size_t length, ub4 position, ub4 occurrence, ub2 group,
                            const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  // The call is a named local because both its subject and its matcher are still needed when the
  // stretch is copied out.
  RegexpCall call(*regex, subject, length, nullptr, *handle, collation_id, *glo);
  const Found found = find_group(call, {position, occurrence, group});
  // `*out` is left as it was when nothing is found, so the caller must go by the returned length.
  if (!found.stretch || out == nullptr) return 0;
  // Without a buffer nothing is copied: `*out` is pointed into the subject. The caller must not
  // free that pointer on its own, and it is valid only as long as the subject is.
  if (size == 0 || *out == nullptr) {
    *out = static_cast<ub1*>(const_cast<void*>(subject)) + found.stretch->start.offset;
    return found.stretch->length();
  }

  const text::Charset& charset = found.matcher->charset();
  regex::Output output(text::output_span(*out, size), charset);
  output.copy(call.subject(), *found.stretch);
  const size_t written = output.finish(*glo);
  // Up to two zero bytes follow the result as far as there is room, and they are not part of the
  // returned length. With a size of 10, a result of 9 bytes gets one zero and a result of 10 gets
  // none.
  if (!charset.is_shift_sensitive())
    std::fill_n(*out + written, std::min<size_t>(size - written, 2), 0);
  return written;
}

ub8 lxkRegexpSubstrLobNSub2(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                            ub2 group, const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  RegexpCall call(*regex, nullptr, 0, lob, *handle, collation_id, *glo);
  const Found found = find_group(call, {position, occurrence, group});
  // For arguments out of range the write callback is not called at all.
  if (!found.searched) return 0;
  if (!found.stretch || found.stretch->length() == 0) {
    const ub4 status = locale::status(*glo);  // the callback may use the same area
    ub8 amount = 0;
    // The callback gets a valid address even though the amount is 0, so it does not have to cope
    // with a null buffer.
    ub1 nothing = 0;
    // An empty result still calls the callback once, with an amount of 0, so that the receiving
    // side hears of it. A nonzero return counts as a failed write and replaces the saved status.
    const bool written = lob->write(0, &amount, &nothing, 0, lob->write_context, 0) == 0;
    locale::set_status(*glo, written ? status : ub4{LX_STATUS_MATCH_FAILED});
    return 0;
  }

  regex::Output output(*lob, found.matcher->charset());
  output.copy(call.subject(), *found.stretch);
  const size_t written = output.finish(*glo);
  // After a failure the length is 0, although the callback may already have received part of the
  // result.
  return output.failed() ? 0 : written;
}

ub4 lxkRegexpCount2(const lxregex* regex, const void* subject, size_t length, ub4 position,
                    const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  return in_32_bits(
      count({*regex, subject, length, nullptr, *handle, collation_id, *glo}, position), *glo);
}

ub8 lxkRegexpCountLob2(const lxregex* regex, const lxreglob* lob, ub8 position, const lxhnd* handle,
                       lxcollid collation_id, lxglo* glo) {
  return count({*regex, nullptr, 0, lob, *handle, collation_id, *glo}, position);
}

// The forms that use the handle's collation.

boolean lxkRegexpLike(const lxregex* regex, const void* subject, size_t length, const lxhnd* handle,
                      lxglo* glo) {
  return lxkRegexpLike2(regex, subject, length, handle, LX_COLL_USING_NLS_COMP, glo);
}

boolean lxkRegexpLikeLob(const lxregex* regex, const lxreglob* lob, const lxhnd* handle,
                         lxglo* glo) {
  return lxkRegexpLikeLob2(regex, lob, handle, LX_COLL_USING_NLS_COMP, glo);
}

ub4 lxkRegexpInstrNSub(const lxregex* regex, const void* subject, size_t length, ub4 position,
                       ub4 occurrence, ub2 group, ub2 after, const lxhnd* handle, lxglo* glo) {
  return lxkRegexpInstrNSub2(regex, subject, length, position, occurrence, group, after, handle,
                             LX_COLL_USING_NLS_COMP, glo);
}

ub8 lxkRegexpInstrLobNSub(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                          ub2 group, ub4 after, const lxhnd* handle, lxglo* glo) {
  return lxkRegexpInstrLobNSub2(regex, lob, position, occurrence, group, after, handle,
                                LX_COLL_USING_NLS_COMP, glo);
}

size_t lxkRegexpSubstrNSub(const lxregex* regex, ub1** out, size_t size, const void* subject,
                           size_t length, ub4 position, ub4 occurrence, ub2 group,
                           const lxhnd* handle, lxglo* glo) {
  return lxkRegexpSubstrNSub2(regex, out, size, subject, length, position, occurrence, group,
                              handle, LX_COLL_USING_NLS_COMP, glo);
}

ub8 lxkRegexpSubstrLobNSub(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                           ub2 group, const lxhnd* handle, lxglo* glo) {
  return lxkRegexpSubstrLobNSub2(regex, lob, position, occurrence, group, handle,
                                 LX_COLL_USING_NLS_COMP, glo);
}

ub4 lxkRegexpCount(const lxregex* regex, const void* subject, size_t length, ub4 position,
                   const lxhnd* handle, lxglo* glo) {
  return lxkRegexpCount2(regex, subject, length, position, handle, LX_COLL_USING_NLS_COMP, glo);
}

ub8 lxkRegexpCountLob(const lxregex* regex, const lxreglob* lob, ub8 position, const lxhnd* handle,
                      lxglo* glo) {
  return lxkRegexpCountLob2(regex, lob, position, handle, LX_COLL_USING_NLS_COMP, glo);
}
