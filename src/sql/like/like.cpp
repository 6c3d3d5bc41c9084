// The entry points of LIKE. Each kind of set has its own rules for the escape and for broken text;
// after those, all go to the one matcher.
#include <tesselcore/sql_like.h>

#include "collation/match/lone_letters.h"
#include "sql/conventions.h"
#include "sql/like/matcher.h"
#include "text/string/boundary.h"
#include "text/unicode_codecs.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

// A null pointer gives an empty span whatever length comes with it. A null text or pattern thus
// counts as empty, and a null escape as none.
ByteSpan optional_span(const void* data, size_t length) {
  return byte_span(data, data == nullptr ? 0 : length);
}

// The arguments of one call, as views of the caller's memory, which must outlive it. The entry
// points build it in braces, so the order of the constructor's parameters is part of its use.
struct Request {
  Request(const void* text_data, size_t length, const void* pattern_data, size_t pattern_length,
          const void* escape_data, size_t escape_length, ub4 flags, lxkstatus* status_word)
      : text(optional_span(text_data, length)),
        pattern(optional_span(pattern_data, pattern_length)),
        escape(optional_span(escape_data, escape_length)),
        checks_escape(!escape.empty() && (flags & LXK_LIKE_CHECKED) == 0),
        status(status_word) {}

  bool is_empty() const { return text.empty() || pattern.empty(); }
  // Returns false so that it can stand as the last operand of a condition or be returned at once:
  // a refused request is also one that does not match. The reason goes to the caller's status
  // word, not to the area.
  bool refuse(lxkstatus reason) const {
    report(status, reason);
    return false;
  }

  ByteSpan text;
  ByteSpan pattern;
  ByteSpan escape;
  // False without an escape, and also when the caller passes LXK_LIKE_CHECKED to say that the
  // check is not wanted. It is settled from the escape as given, before any matcher shortens or
  // drops it.
  bool checks_escape;
  lxkstatus* status;
};

// What a match needs to know of the set and its collation. Members are initialized in the order of
// their declaration, and that order matters: the watch and the charset use `glo`, the watch is set
// up before the charset is opened, and the collation is chosen by looking at the charset. Sets
// with switched runs are compared in binary, whatever collation was resolved.
struct Language {
  Language(const lxhnd* language_handle, lxcollid resolved, lxglo* area)
      : handle(*language_handle),
        glo(*area),
        shortfalls(glo),
        charset(handle, glo),
        collation(has_switched_runs(charset) ? 0 : resolved) {}

  const lxhnd& handle;
  lxglo& glo;
  locale::ShortfallWatch shortfalls;
  Charset charset;
  lxcollid collation;  // 0: binary
};

// Walks the whole pattern before any matching, so that a bad escape is refused even if the text
// would have failed to match before reaching it.
bool passes_escape_check(const Request& request, const PatternSyntax& syntax) {
  if (!request.checks_escape) return true;
  return syntax.has_valid_escapes(syntax.units().open(request.pattern)) ||
         request.refuse(LXK_STATUS_BAD_PATTERN);
}

template <typename Equality>
bool match_by(const Equality& equality, const Request& request, const PatternSyntax& syntax,
              MatcherOptions options) {
  const Units& units = syntax.units();
  return Matcher(syntax, equality, options)
      .matches(units.open(request.text), units.open(request.pattern));
}

// For code points and runs, a literal part must also end on a boundary of the text. A pattern that
// ends in a lone high surrogate thus does not match the first half of a pair. For other units,
// equal bytes are enough.
bool match_bytes(const Request& request, const PatternSyntax& syntax, MatcherOptions options = {}) {
  const Unit unit = syntax.units().unit();
  const SameBytes equality(syntax.units(), unit == Unit::kCodePoint || unit == Unit::kRun);
  return passes_escape_check(request, syntax) && match_by(equality, request, syntax, options);
}

// Not inlined: its buffers would weigh on the stack frame of every other match.
[[gnu::noinline]] bool match_composing(const Request& request, const PatternSyntax& syntax,
                                       const Language& language, MatcherOptions options) {
  // The equality keeps a reference to this collator, which must therefore live as long as the
  // match. It is also given the whole text and pattern, not the opened ones, since it composes
  // each of them once and then compares parts. The escapes were checked by match_units().
  const Collator collator(syntax.units(), language.handle, language.collation, language.glo);
  const ComposingCollator equality(language.charset, syntax.units(), collator, request.text,
                                   request.pattern, language.glo);
  return match_by(equality, request, syntax, options);
}

bool match_units(const Request& request, const PatternSyntax& syntax, const Language& language,
                 MatcherOptions options) {
  const Units& units = syntax.units();
  if (!passes_escape_check(request, syntax)) return false;
  // Binary matches get here only if their units have shift bytes or are complete characters, as
  // match() sends the others to match_bytes(). The options are left out, for they concern matching
  // under a collation.
  if (language.collation == 0) {
    return match_by(SameUnits(language.charset, units, language.glo), request, syntax, {});
  }
  if (units.unit() == Unit::kComplete) return match_composing(request, syntax, language, options);
  const Collator collator(units, language.handle, language.collation, language.glo);
  return match_by(collator, request, syntax, options);
}

// Picks the cheapest equality that is still right: plain bytes for a binary match whose units
// allow it, else whole units or the collation. The watch can be asked only after the match has
// run. If it reports a shortfall, the outcome is dropped and the area's status goes to the caller
// instead.
bool match(const Request& request, const PatternSyntax& syntax, const Language& language,
           MatcherOptions options = {}) {
  const bool by_bytes = language.collation == 0 && !SameUnits::is_needed_for(syntax.units());
  const bool matched =
      by_bytes ? match_bytes(request, syntax) : match_units(request, syntax, language, options);
  return language.shortfalls.report() ? request.refuse(locale::status(language.glo)) : matched;
}

// The escape of the matchers that know only one byte as such.
ByteSpan one_byte_escape(const Request& request) {
  // A longer escape is dropped rather than refused, and the syntax is then built as if none had
  // been given.
  return request.escape.size() == 1 ? request.escape : ByteSpan();
}

// Needs neither a handle nor an area, which is why lxkLikeSB() can call it directly. Without a set
// to ask, the wildcards are the ASCII ones; like() passes those of the set. The skip table goes on
// to the matcher and may be null.
bool like_bytes(const Request& request, const sb4* skip_table,
                Wildcards wildcards = kAsciiWildcards) {
  const Units units = Units::bytes();
  const PatternSyntax syntax(units, wildcards, one_byte_escape(request));
  return !request.is_empty() && match_bytes(request, syntax, {.skip_table = skip_table});
}

// Bytes under a collation, or the characters of a shift-sensitive set.
bool like_with_byte_escape(const Request& request, const Language& language, Unit unit) {
  const Units units(language.charset, unit, language.glo);
  const PatternSyntax syntax(units, wildcards_of(language.charset), one_byte_escape(request));
  return !request.is_empty() && match(request, syntax, language);
}

bool like_multibyte(const Request& request, const Language& language) {
  if (request.is_empty()) return false;
  const Units units(language.charset, whole_unit(language.charset), language.glo);
  // An escape that starts with a one-byte character is reduced to that byte, so "!?" acts as "!".
  // One that starts with a wider character is kept as given.
  const bool one_byte = units.width({request.escape}) == 1;
  const PatternSyntax syntax(units, wildcards_of(language.charset),
                             one_byte ? request.escape.first(1) : request.escape);
  // With no limit on the size, whole_within() falls short of the end only if the text has a broken
  // or cut character. Five bytes that end in the first half of a two-byte character give 4.
  const auto is_whole = [&](ByteSpan text) {
    return units.whole_within(text, SIZE_MAX) == text.size();
  };
  if (!is_whole(request.pattern)) return request.refuse(LXK_STATUS_BAD_PATTERN);
  // A broken pattern is an error, but a broken text just does not match. The escapes are checked
  // all the same, only for the status this may set: a bad pattern is then reported whichever row
  // it meets.
  if (!is_whole(request.text)) {
    passes_escape_check(request, syntax);
    return false;
  }
  return match(request, syntax, language);
}

// Whether the text and the pattern are made of complete characters, where those are the units.
bool can_be_stepped(const Request& request, const Units& units, lxglo& glo) {
  if (units.unit() != Unit::kComplete) return true;
  const auto is_whole = [&](ByteSpan text) {
    return units.whole_within(text, SIZE_MAX) == text.size() ||
           locale::fail<bool>(glo, LX_STATUS_EXHAUSTED);
  };
  return is_whole(request.text) &&
         (is_whole(request.pattern) || request.refuse(LXK_STATUS_BAD_PATTERN));
}

bool begins_with_lone_utf8_surrogate(ByteSpan escape) {
  // One surrogate takes three bytes in this form and a pair takes six. An escape of up to three
  // bytes is not examined, which also keeps the test off an empty one.
  return escape.size() > 3 && utf8::begins_surrogate(escape.data()) &&
         text::Cesu8Codec::leading_pair(escape).empty();
}

bool like_utf8(const Request& request, const Language& language, Unit unit) {
  if (request.is_empty()) return false;
  // A collation weighs whole characters, so a match by characters is stepped by code points under
  // one. The binary match keeps the unit it was asked for.
  const bool by_code_points = unit == Unit::kCharacter && language.collation != 0;
  const Units units(language.charset, by_code_points ? Unit::kCodePoint : unit, language.glo);
  if (!can_be_stepped(request, units, language.glo)) return false;
  // Reached only in binary, as a collation has changed the unit by now. Only the first character
  // of each is looked at: a text that does not start with one cannot match, and such a pattern is
  // refused if escapes are to be checked.
  if (units.unit() == Unit::kCharacter) {
    if (units.width({request.text}) == 0) return false;
    if (request.checks_escape && units.width({request.pattern}) == 0) {
      return request.refuse(LXK_STATUS_BAD_PATTERN);
    }
  } else if (request.checks_escape && begins_with_lone_utf8_surrogate(request.escape)) {
    return request.refuse(LXK_STATUS_BAD_ESCAPE);
  }
  const PatternSyntax syntax(units, wildcards_of(language.charset), request.escape);
  // This goes by the unit asked for, not the one stepped by. A match by characters under a
  // collation also steps by code points, but does not get this option.
  return match(request, syntax, language, {.escaped_by_bytes = unit == Unit::kCodePoint});
}

// Refuses an escape that begins with a lone surrogate.
bool passes_surrogate_check(const Request& request, const Units& units) {
  const ByteSpan escape = request.escape;
  if (!request.checks_escape || escape.size() < 2) return true;
  const uint16_t first = units.utf16_unit(escape.data());
  // The size is tested before the second unit is read. D83D DE00 is a pair and passes, as does
  // 0041; D83D alone is refused, and so is anything that starts with the low surrogate DE00.
  const bool is_pair = is_high_surrogate(first) && escape.size() >= 4 &&
                       is_low_surrogate(units.utf16_unit(&escape[2]));
  return !is_surrogate(first) || is_pair || request.refuse(LXK_STATUS_BAD_ESCAPE);
}

// Stands in for is_empty() here: a single byte holds no 16-bit unit and counts as nothing.
bool lacks_utf16_unit(const Request& request) {
  return request.text.size() < 2 || request.pattern.size() < 2;
}

// Each unit has its own rule for the escape. By characters it is one 16-bit unit: under a
// collation another size is refused if escapes are checked, and otherwise all past the first unit
// is ignored. By code points it is kept whole, once it is known not to start with a lone
// surrogate. By complete characters, one of more than four bytes is dropped.
bool like_utf16(const Request& request, const Language& language, Unit unit) {
  if (lacks_utf16_unit(request)) return false;
  const Units units(language.charset, unit, language.glo);
  ByteSpan escape = request.escape;
  if (unit == Unit::kCharacter) {
    if (language.collation != 0 && request.checks_escape && escape.size() != 2) {
      return request.refuse(LXK_STATUS_BAD_ESCAPE);
    }
    escape = text::prefix(escape, 2);
  } else if (unit == Unit::kCodePoint) {
    if (!passes_surrogate_check(request, units)) return false;
  } else {
    if (!can_be_stepped(request, units, language.glo)) return false;
    if (escape.size() > 4) escape = {};
  }
  return match(request, PatternSyntax(units, kAsciiWildcards, escape), language);
}

// Complete characters win if both flags are set. Flags that name neither unit give plain
// characters.
Unit unit_of_like(ub4 flags) {
  if ((flags & LX_UNIT_COMPLETE) != 0) return Unit::kComplete;
  return (flags & LX_UNIT_CODE_POINT) != 0 ? Unit::kCodePoint : Unit::kCharacter;
}

// The word of a pattern "%word%" in ASCII or 16-bit units, if it has no other special character;
// else nothing.
ByteSpan enclosed_word(const Request& request, EncodingKind kind) {
  const Wildcards wildcards = kAsciiWildcards;
  const ByteSpan pattern = request.pattern;
  const ByteSpan escape = request.escape;
  const size_t width = text::is_in_units(kind) ? 2 : 1;
  // The word must have at least one unit, hence three with its two signs. The sizes are joined by
  // OR so that one test finds either of them odd: 6 | 7 is 7, which 2 does not divide.
  if (pattern.size() < 3 * width || (pattern.size() | request.text.size()) % width != 0) return {};
  const auto is_percent = [&](ByteSpan unit) {
    // Finds the byte that holds 25 in the unit 0025: the second in big-endian order, else the
    // first. The index `low ^ 1` is then the other byte, which must be zero.
    const size_t low = kind == EncodingKind::kBigUtf16 ? 1 : 0;
    return unit[low] == wildcards.percent && (width == 1 || unit[low ^ 1] == 0);
  };
  if (!is_percent(pattern.first(width)) || !is_percent(pattern.last(width))) return {};
  if (!escape.empty()) {
    const bool is_byte = width == 1 && escape.size() == 1;
    // An escape that does not occur in the pattern changes nothing, so the word is still plain.
    // This is judged only for a one-byte escape in one-byte units; any other leaves the pattern to
    // the matcher.
    if (!is_byte || has_either_byte(pattern, escape[0], escape[0])) return {};
  }
  const ByteSpan word = pattern.subspan(width, pattern.size() - 2 * width);
  // The search is by single bytes, so in 16-bit units a character such as U+2500 also looks like a
  // percent sign. That costs only the shortcut, as the matcher then decides.
  return has_either_byte(word, wildcards.percent, wildcards.underscore) ? ByteSpan() : word;
}

// Whether a multibyte text has the word of "%word%", whose bytes were found there or, if `found` is
// null, were not. Nothing if either has a broken character, or the bytes are no whole characters.
[[gnu::noinline]] std::optional<bool> holds_characters(const Request& request, ByteSpan word,
                                                       const uint8_t* found, ub4 flags,
                                                       const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  if (has_switched_runs(charset)) return std::nullopt;
  const bool utf8 = charset.kind() == EncodingKind::kUtf8;
  const Units units(charset, utf8 ? unit_of_like(flags) : Unit::kCharacter, glo);
  const auto is_boundary = [&](ByteSpan text, size_t offset) {
    return units.boundary_from(text, 0, offset) == offset;
  };
  // The closing sign must start a character of its own. In some multibyte sets its byte can also
  // be the second half of a character, and then the pattern has no such wildcard. For "%ab%" the
  // offset is 3. This comes before the answer for a missing word, which holds only if the pattern
  // was read correctly.
  if (!is_boundary(request.pattern, 1 + word.size())) return std::nullopt;
  if (found == nullptr) return false;
  const size_t place = found - request.text.data();
  // By UTF-8 characters the end of the word is not tested; by larger units it must be a boundary.
  // In other multibyte sets the whole text must be sound, because like_multibyte() lets no broken
  // text match.
  const bool ends_whole =
      utf8 ? units.unit() == Unit::kCharacter || is_boundary(request.text, place + word.size())
           : units.whole_within(request.text, SIZE_MAX) == request.text.size();
  if (ends_whole && is_boundary(request.text, place)) return true;
  // The bytes were found across characters. A proper match may still follow further on, so this is
  // no proof that there is none.
  return std::nullopt;
}

// The match of "%word%" by its bytes, which has nothing to report, without taking the pattern
// apart. Nothing where the matcher must decide: other patterns, sets and words, and broken
// characters.
std::optional<bool> holds_word(const Request& request, const lxhnd& handle, lxcollid collation,
                               ub4 flags, const sb4* skip_table, lxglo& glo) {
  const EncodingKind kind = text::encoding_kind(handle);
  const bool in_units = text::is_in_units(kind);
  // Text in 16-bit units is decided here only for a plain binary match, with no flags at all.
  if (kind == EncodingKind::kShift || (in_units && (flags | collation) != 0)) return std::nullopt;
  // enclosed_word() looks for the ASCII signs, which mean something else in a set built on another
  // code.
  if (!in_units && !locale::text_traits(handle).is_ascii_based()) return std::nullopt;
  const ByteSpan word = enclosed_word(request, kind);
  // Raw bytes under a collation have rules of their own in like(), as have complete characters.
  const ub4 undecided = LX_UNIT_COMPLETE | (collation != 0 ? LXK_RAW_BYTES : 0);
  if (word.empty() || (flags & undecided) != 0) return std::nullopt;
  if (!collation::is_sought_by_bytes(word, handle, collation, glo)) return std::nullopt;
  const uint8_t* found = find_bytes(request.text, word);
  if (in_units) {
    // A match at an odd offset, such as 3, joins the halves of two units. A proper one may come
    // later, so the matcher has to look.
    const bool parts_unit = found != nullptr && (found - request.text.data()) % 2 != 0;
    return parts_unit ? std::nullopt : std::optional(found != nullptr);
  }
  if (kind == EncodingKind::kSingleByte || (flags & LXK_RAW_BYTES) != 0) {
    // The quick search rules out most rows. If the caller brought a skip table, a hit must also be
    // found by means of it, so that the table has the same say here as in the matcher.
    return found != nullptr &&
           (skip_table == nullptr || occurs_by_skipping(request.text, word, skip_table));
  }
  // In UTF-8 the byte of a percent sign is never part of a longer character, so missing bytes
  // settle the matter. Other sets must first make sure of the closing sign.
  if (found == nullptr && kind == EncodingKind::kUtf8) return false;
  return holds_characters(request, word, found, flags, handle, glo);
}

// The order of the tests matters: raw bytes are asked for by flag and go before whatever the set
// is. The skip table serves only the binary match by bytes. For 16-bit units, a text of odd size
// simply does not match, and is looked at before an odd pattern or escape is refused.
[[gnu::noinline]] bool like(const Request& request, const Language& language, ub4 flags,
                            const sb4* skip_table) {
  const Charset& charset = language.charset;
  if (charset.is_single_byte() || (flags & LXK_RAW_BYTES) != 0) {
    if (language.collation == 0) return like_bytes(request, skip_table, wildcards_of(charset));
    return like_with_byte_escape(request, language, Unit::kByte);
  }
  if (charset.kind() == EncodingKind::kUtf8)
    return like_utf8(request, language, unit_of_like(flags));
  if (charset.is_shift_sensitive())
    return like_with_byte_escape(request, language, Unit::kCharacter);
  if (!charset.in_units()) return like_multibyte(request, language);
  if (request.text.size() % 2 != 0) return false;
  if (request.pattern.size() % 2 != 0) return request.refuse(LXK_STATUS_BAD_PATTERN);
  if (request.escape.size() % 2 != 0) return request.refuse(LXK_STATUS_BAD_ESCAPE);
  return like_utf16(request, language, unit_of_like(flags));
}

}  // namespace

ub8 lxkLike(const void* text, size_t length, const void* pattern, size_t pattern_length,
            const void* escape, size_t escape_length, ub8, ub8, ub8, ub8, const sb4* skip_table,
            ub4 flags, lxkstatus* status, const lxhnd* handle, lxglo* glo) {
  // The four unnamed numbers are not used by either entry point, so zeros stand for them.
  return lxkLike2(text, length, pattern, pattern_length, escape, escape_length, 0, 0, 0, 0,
                  skip_table, flags, status, handle, LX_COLL_USING_NLS_COMP, glo);
}

ub8 lxkLike2(const void* text, size_t length, const void* pattern, size_t pattern_length,
             const void* escape, size_t escape_length, ub8, ub8, ub8, ub8, const sb4* skip_table,
             ub4 flags, lxkstatus* status, const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  const Request request(text, length, pattern, pattern_length, escape, escape_length, flags,
                        status);
  // Returns before the status is touched: after an empty text or pattern the status word still
  // holds what the caller left there.
  if (request.is_empty()) return 0;
  report(status, LXK_STATUS_OK);
  locale::set_status(*glo, LX_STATUS_OK);
  const std::optional<lxcollid> collation =
      collation_for_comparing(*handle, collation_id, status, *glo);
  if (!collation) return 0;
  const std::optional<bool> holds =
      holds_word(request, *handle, *collation, flags, skip_table, *glo);
  // An answer found by the shortcut leaves both statuses at OK.
  if (holds) return *holds;
  const bool matched = like(request, {handle, *collation, glo}, flags, skip_table);
  // A reason given by refuse() is kept. Only if there was none does the caller learn what the area
  // has to say, such as that a text could not be stepped through.
  if (status != nullptr && *status == LXK_STATUS_OK) *status = locale::status(*glo);
  return matched;
}

// This and the entry points below skip what lxkLike2() does around a match: they do not clear the
// statuses, and they write to the status word only to refuse.
ub8 lxkLikeSB(const void* text, size_t length, const void* pattern, size_t pattern_length,
              const void* escape, size_t escape_length, const sb4* skip_table, ub4 flags,
              lxkstatus* status) {
  return like_bytes({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    skip_table);
}

// Here and in the other entry points that take a collation directly, it is used as given and not
// resolved first; 0 means binary.
ub8 lxkLikeSB_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                  const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_with_byte_escape(
      {text, length, pattern, pattern_length, escape, escape_length, flags, status},
      {handle, collation, glo}, Unit::kByte);
}

ub8 lxkLikeMBNS(const void* text, size_t length, const void* pattern, size_t pattern_length,
                const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                const lxhnd* handle, lxglo* glo) {
  return like_multibyte(
      {text, length, pattern, pattern_length, escape, escape_length, flags, status},
      {handle, 0, glo});
}

ub8 lxkLikeMBNS_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                    const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_multibyte(
      {text, length, pattern, pattern_length, escape, escape_length, flags, status},
      {handle, collation, glo});
}

// Unlike lxkLikeMBNS(), this takes only an escape of one byte, and does not first test the text
// and pattern for broken characters.
ub8 lxkLikeMBS(const void* text, size_t length, const void* pattern, size_t pattern_length,
               const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
               const lxhnd* handle, lxglo* glo) {
  return like_with_byte_escape(
      {text, length, pattern, pattern_length, escape, escape_length, flags, status},
      {handle, 0, glo}, Unit::kCharacter);
}

ub8 lxkLikeMBS_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                   const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                   const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_with_byte_escape(
      {text, length, pattern, pattern_length, escape, escape_length, flags, status},
      {handle, collation, glo}, Unit::kCharacter);
}

ub8 lxkLikeUTF8(const void* text, size_t length, const void* pattern, size_t pattern_length,
                const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                const lxhnd* handle, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, 0, glo}, Unit::kCharacter);
}

ub8 lxkLikeUTF8_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                    const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, collation, glo}, Unit::kCharacter);
}

ub8 lxkLikeUTF8A(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, 0, glo}, Unit::kCodePoint);
}

ub8 lxkLikeUTF8A_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, collation, glo}, Unit::kCodePoint);
}

ub8 lxkLikeUTF8C(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, 0, glo}, Unit::kComplete);
}

ub8 lxkLikeUTF8C_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf8({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                   {handle, collation, glo}, Unit::kComplete);
}

ub8 lxkLikeUTF16(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo) {
  return like_utf16({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    {handle, 0, glo}, Unit::kCharacter);
}

ub8 lxkLikeUTF16_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf16({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    {handle, collation, glo}, Unit::kCharacter);
}

// Has no handle or area, so the set is fixed as big-endian UTF-16 and the match is always by
// bytes. It therefore makes the checks of like_utf16() for code points itself.
ub8 lxkLikeUTF16A(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status) {
  const Request request(text, length, pattern, pattern_length, escape, escape_length, flags,
                        status);
  const Units units = Units::big_utf16_code_points();
  return !lacks_utf16_unit(request) && passes_surrogate_check(request, units) &&
         match_bytes(request, PatternSyntax(units, kAsciiWildcards, request.escape));
}

ub8 lxkLikeUTF16A_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                      const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                      const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf16({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    {handle, collation, glo}, Unit::kCodePoint);
}

ub8 lxkLikeUTF16C(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                  const lxhnd* handle, lxglo* glo) {
  return like_utf16({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    {handle, 0, glo}, Unit::kComplete);
}

ub8 lxkLikeUTF16C_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                      const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                      const lxhnd* handle, lxcollid collation, lxglo* glo) {
  return like_utf16({text, length, pattern, pattern_length, escape, escape_length, flags, status},
                    {handle, collation, glo}, Unit::kComplete);
}
