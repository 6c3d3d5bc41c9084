// Replaces matches: the subject is copied up to each, and the replacement written in its place.
#include "locale/collation_id.h"
#include "regex/match/matcher.h"
#include "regex/output.h"
#include "text/reader.h"

using namespace tessel;
using namespace tessel::regex;

namespace {

// A replacement text, cut once at its back-references and escaped backslashes.
class Replacement {
 public:
  // References to the groups from `group_limit` on are plain text. False when memory runs out.
  bool scan(ByteSpan text, size_t group_limit, const Charset& charset) {
    // Reads by character, not by byte, because in some multibyte charsets the second byte of a
    // character can have the value of a backslash. The pieces are views into text, which must
    // outlive them.
    text::AnyReader reader(charset.encoding(), text);
    Place start;
    for (ByteSpan character; !(character = reader.peek()).empty();) {
      const size_t backslash = reader.offset();
      reader.advance(character);
      if (ascii_of(charset, character) != '\\') continue;
      const char next = ascii_of(charset, reader.peek());
      const size_t group = ascii::is_digit(next) ? next - '0' : 0;
      // Anything else after a backslash is plain text, and so is \0. With a limit of 3, \2 is a
      // reference while \3 stays as written. start does not move, so the backslash remains in the
      // current piece.
      if (next != '\\' && (group == 0 || group >= group_limit)) continue;

      const size_t end = group != 0 ? backslash : reader.offset();
      const ByteSpan before = text.subspan(start.offset, end - start.offset);
      if (!pieces_.push_back({before, start.shifted, static_cast<uint8_t>(group)})) return false;
      reader.next();
      // The next piece may begin in the middle of shifted text, so its mode is kept along with its
      // offset.
      start = {reader.offset(), reader.shifted()};
    }
    return pieces_.push_back({text.subspan(start.offset), start.shifted, 0});
  }

  void write(const Matcher& matcher, Subject& subject, Output& output) const {
    for (const Piece& piece : pieces_) {
      output.write(piece.text, piece.shifted);
      if (piece.group == 0) continue;
      // A group without a capture adds nothing.
      if (const auto capture = matcher.group(piece.group)) output.copy(subject, *capture);
    }
  }

 private:
  struct Piece {
    ByteSpan text;
    bool shifted;
    uint8_t group;  // whose capture follows the text; 0: none
  };

  SmallVector<Piece, 16> pieces_;
};

// The arguments of one call. It holds references and views only, so what they refer to must
// outlive it.
struct Request {
  const lxregex& regex;
  ByteSpan replacement;
  ub8 start;
  ub8 occurrence;
  std::span<lxregsub> groups;
  const lxhnd& handle;
  lxcollid collation;
  lxglo& glo;

  // The first group number that is not a reference. An array of 3 groups allows \1 and \2, and no
  // array allows up to LXREG_MAX_CAPTURES. In an expression without groups each \1 is plain text.
  size_t group_limit() const {
    if (regex.group_count == 0) return 0;
    return groups.empty() ? LXREG_MAX_CAPTURES + 1 : groups.size();
  }
};

// Returns the length of the result, or nothing if there is none; either way with its status.
std::optional<size_t> replace(const Request& request, Subject& subject, Output& output) {
  using Result = std::optional<size_t>;
  Matcher matcher(request.regex, subject, request.handle, request.collation, request.glo);
  Replacement replacement;
  if (!replacement.scan(request.replacement, request.group_limit(), matcher.charset())) {
    return locale::fail<Result>(request.glo, LX_STATUS_OUT_OF_MEMORY);
  }
  // Cleared before the search, so the caller finds empty entries if nothing matches. They also
  // stay empty when all matches are replaced, as only a single occurrence is reported.
  std::fill(request.groups.begin(), request.groups.end(), lxregsub{});

  Place copied;
  const bool all = request.occurrence == 0;
  sb4 result = matcher.find_occurrence(request.start, all ? 1 : request.occurrence);
  // Only replacing all matches needs to go on from this one, so a single occurrence is still
  // replaced when the matcher is stuck.
  if (result == LXREG_MATCH && all && matcher.is_stuck()) result = LXREG_ERROR_UNUSABLE;
  for (; result == LXREG_MATCH; result = matcher.find_next()) {
    // Copies what lies between the last replaced match and this one. Replacing occurrence 2 of ab
    // in abcab copies abc, as the first match was never replaced; replacing all copies nothing,
    // then c.
    output.copy(subject, {copied, matcher.group(0)->start.offset});
    replacement.write(matcher, subject, output);
    copied = matcher.match_end();
    if (!all && matcher.knows_positions()) matcher.report(request.groups);
    // Once the output is cut or has failed, further matches could add nothing to it. Leaving here
    // keeps result at LXREG_MATCH, which the check below does not take for an error.
    if (!all || output.is_cut() || output.failed()) break;
  }
  if (result != LXREG_MATCH && result != LXREG_NO_MATCH) {
    return locale::fail<Result>(request.glo, LX_STATUS_MATCH_FAILED);
  }
  // If nothing matched, copied is still at the beginning and the whole subject is copied.
  output.copy_rest(subject, copied);
  const size_t length = output.finish(request.glo);
  // A cut result still has a length, and the status set by finish() tells that it is incomplete.
  return output.failed() ? Result() : length;
}

}  // namespace

// Picks the target, a large object or a buffer, and runs replace() on it once. A return of 0 can
// mean an empty result as well as a failure.
ub8 lxregreplace2(const lxregex* regex, ub1** out, size_t size, const void* subject, size_t length,
                  const lxreglob* lob, const void* replacement, size_t replacement_length,
                  ub8 start, ub8 occurrence, lxregsub* groups, ub2 group_count, lxregalloc allocate,
                  void* allocate_context, const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (lob == nullptr && (subject == nullptr || out == nullptr)) return 0;
  const SwitchedHandle switched(*handle, lob != nullptr ? regex->charset_id : 0, *glo);
  const lxcollid collation = locale::resolve_collation(*switched, collation_id, *glo);
  if (collation == LX_COLL_UNUSABLE || !switched.set_is_known()) return 0;

  const Request request{*regex,
                        byte_span(replacement, replacement_length),
                        start,
                        occurrence,
                        {groups, group_count},
                        *switched,
                        collation,
                        *glo};
  const Charset charset(*switched, *glo);
  Subject source = Subject::of(subject, length, lob);
  if (lob != nullptr) {
    // Its pieces are copied as they are read, so their shift bytes would no longer pair up.
    if (charset.is_shift_sensitive()) return locale::fail(*glo, LX_STATUS_MATCH_FAILED);
    Output output(*lob, charset);
    return replace(request, source, output).value_or(0);
  }

  ResultBuffer buffer(out, size);
  // Must come before is_callers(), which is also true when the working buffer could not be
  // allocated.
  if (buffer.bytes().empty()) return locale::fail(*glo, LX_STATUS_OUT_OF_MEMORY);
  Output output(buffer.bytes(), charset);
  const std::optional<size_t> written = replace(request, source, output);
  if (buffer.is_callers()) {
    // Zeroes the rest of the caller's buffer: after 4 bytes in a buffer of 10, the last 6. Without
    // a result the whole buffer is cleared, including what was already written.
    std::fill(buffer.bytes().begin() + written.value_or(0), buffer.bytes().end(), 0);
  }
  return written ? buffer.hand_over(*written, 0, allocate, allocate_context, *regex, *glo) : 0;
}

ub8 lxregreplace(const lxregex* regex, ub1** out, size_t size, const void* subject, size_t length,
                 const lxreglob* lob, const void* replacement, size_t replacement_length, ub8 start,
                 ub8 occurrence, lxregsub* groups, ub2 group_count, lxregalloc allocate,
                 void* allocate_context, const lxhnd* handle, lxglo* glo) {
  return lxregreplace2(regex, out, size, subject, length, lob, replacement, replacement_length,
                       start, occurrence, groups, group_count, allocate, allocate_context, handle,
                       LX_COLL_USING_NLS_COMP, glo);
}
