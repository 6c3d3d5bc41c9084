// The searches for a pattern anywhere in a text: each place is tested in turn, and a test stops at
// its first difference. A short pattern is weighed only once.
#include "collation/match/search.h"

#include "collation/monolingual/monolingual.h"
#include "collation/multilingual/multilingual.h"
#include "collation/uca/uca.h"

namespace tessel::collation {
namespace {

constexpr size_t kShortPattern = 20;  // bytes, exclusive

using Search = std::optional<Match> (*)(const Collator&, const Source& text, const Source& pattern,
                                        ub4 flags);

std::optional<Match> find_monolingual(const Collator& collator, const Source& text,
                                      const Source& pattern, ub4 flags) {
  const monolingual::Weights weights(collator.sort);
  const Folder folder(collator, Folder::kind_for(flags));
  const auto scan_for = [&](const auto& keys) {
    return scan(text, flags, [&](const Source& rest) {
      return monolingual::match_start({weights, folder, rest}, keys);
    });
  };
  const monolingual::Stream whole(weights, folder, pattern);
  monolingual::Stream unlisted = whole;
  monolingual::Key room[4 * kShortPattern];
  const std::span keys = monolingual::list_keys(unlisted, room);
  return keys.size() < std::size(room) ? scan_for(monolingual::KeyList(keys)) : scan_for(whole);
}

std::optional<Match> scan_multilingual(const Collator& collator, const Source& text,
                                       const Source& pattern, ub4 flags) {
  const multilingual::Rules rules(collator, flags);
  const auto scan_for = [&](const auto& values) {
    return scan(text, flags,
                [&](const Source& rest) { return multilingual::match_start(rules, rest, values); });
  };
  ub4 room[256];
  size_t count = 0;
  multilingual::Stream stream(rules.sort, pattern, rules.composes, collator.glo);
  for (; stream.head() != 0 && count < std::size(room); stream.pop()) room[count++] = stream.head();
  return stream.head() == 0 ? scan_for(multilingual::ValueList({room, count})) : scan_for(pattern);
}

// In a plain sort, a short pattern is always sought as a piece.
std::optional<Match> find_multilingual(const Collator& collator, const Source& text,
                                       const Source& pattern, ub4 flags) {
  const bool plain =
      (collator.sort->kind & (locale::kMultilingualContractions | locale::kMultilingualJamo)) == 0;
  if (plain && pattern.size() < kShortPattern && !collator.charset.is_shift_sensitive())
    flags |= LX_MATCH_PIECE;
  return scan_multilingual(collator, text, pattern, flags);
}

std::optional<Match> find_uca(const Collator& collator, const Source& text, const Source& pattern,
                              ub4 flags) {
  const uca::Rules rules(collator, flags);
  return scan(text, flags, [&](const Source& rest) -> std::optional<size_t> {
    const Comparison result = uca::match_start(rules, rest, pattern);
    return result.is_match() ? result.consumed1 : 0;
  });
}

std::optional<Match> find(const Collator& collator, const Source& text, const Source& pattern,
                          ub4 flags) {
  flags |= flags_of_strength(collator.collation);
  switch ((flags & LX_COMPARE_BINARY) != 0 ? SortKind::kBinary : collator.kind()) {
    case SortKind::kMultilingual: return find_multilingual(collator, text, pattern, flags);
    case SortKind::kUca: return find_uca(collator, text, pattern, flags);
    case SortKind::kMonolingual:
      if (matches_by_monolingual_weights(collator.charset))
        return find_monolingual(collator, text, pattern, flags);
      [[fallthrough]];
    default: return find_binary(collator, text, pattern, flags);
  }
}

// The arguments that all the entry points take.
struct Request {
  const lxmcur* text;
  size_t length;
  const lxmcur* pattern;
  size_t pattern_length;
  ub4 flags;

  std::optional<Match> run(Search search, const Collator& collator) const {
    const Source wanted = collator.source(*pattern, pattern_length, flags);
    if (wanted.size() == 0) return std::nullopt;
    return search(collator, collator.source(*text, length, flags), wanted, flags);
  }
};

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

boolean lxpoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                     ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                     lxcollid collation, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (length == 0 || pattern_length == 0) *match_offset = 0;
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run(find, {*handle, collation, *glo}), match_offset, match_length);
}

boolean lxpLinMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo) {
  lxmcur text_cursor;
  lxmcur pattern_cursor;
  length -= lxmcpen(text, length, &text_cursor, handle, glo);
  pattern_length -= lxmcpen(pattern, pattern_length, &pattern_cursor, handle, glo);
  return lxpoLinMatch(&text_cursor, length, &pattern_cursor, pattern_length, match_offset,
                      match_length, flags, handle, collation, glo);
}

boolean lxpBinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run(find_binary, {*handle, collation, *glo}), match_offset, match_length);
}

boolean lxpMonoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run(find_monolingual, {*handle, collation, *glo}), match_offset,
                match_length);
}

boolean lxpMulLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run(scan_multilingual, {*handle, collation, *glo}), match_offset,
                match_length);
}

boolean lxpUCALinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run(find_uca, {*handle, collation, *glo}), match_offset, match_length);
}
