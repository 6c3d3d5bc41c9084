// REGEXP_REPLACE.
#include <tesselcore/sql_regexp.h>

#include "regex/output.h"
#include "sql/regexp/call.h"

using namespace tessel;
using sql::RegexpCall;

namespace {

// A subject that fits is copied byte for byte without setting up a character set. Only one that is
// too long goes through Output, which is given the set for the place where the copy is cut.
size_t copy_unchanged(ByteSpan subject, MutableByteSpan buffer, const lxhnd& handle, lxglo& glo) {
  if (subject.size() <= buffer.size()) {
    copy_bytes(buffer.data(), subject);
    return subject.size();
  }
  const text::Charset charset(handle, glo);
  regex::Output output(buffer, charset);
  output.write(subject);
  return output.finish(glo);
}

}  // namespace

size_t lxkRegexpReplace2(const lxregex* regex, ub1** out, size_t size, const void* subject,
                         size_t length, const void* replacement, size_t replacement_length,
                         ub4 position, ub4 occurrence, lxregalloc allocate, void* allocate_context,
                         const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  // The call serves only to turn `position` into an offset. No matcher is made from it, since
  // lxregreplace2 gets the regex and does its own searching.
  RegexpCall call(*regex, subject, length, nullptr, *handle, collation_id, *glo);
  if (subject == nullptr || out == nullptr) return 0;
  regex::ResultBuffer buffer(out, size);
  // The work below needs a buffer with room, so an empty one ends here as out of memory.
  if (buffer.bytes().empty()) return locale::fail(*glo, LX_STATUS_OUT_OF_MEMORY);

  size_t written = 0;
  if (const std::optional<size_t> start = call.offset_of(position)) {
    // lxregreplace2 takes the address of a pointer, so it gets a local one and the buffer's own
    // pointer cannot be changed by the call.
    ub1* bytes = buffer.bytes().data();
    written = lxregreplace2(regex, &bytes, buffer.bytes().size(), subject, length, nullptr,
                            replacement, replacement_length, *start, occurrence, nullptr, 0,
                            nullptr, nullptr, handle, collation_id, glo);
  } else {
    // Where no search can start at the position, the result is the subject itself and not an empty
    // text.
    written = copy_unchanged(byte_span(subject, length), buffer.bytes(), *handle, *glo);
  }
  // Both ways of filling the buffer end here, so the result reaches the caller's `out` by one path
  // only.
  return buffer.hand_over(written, 1, allocate, allocate_context, *regex, *glo);
}

ub8 lxkRegexpReplaceLob2(const lxregex* regex, const lxreglob* lob, const void* replacement,
                         size_t replacement_length, ub8 position, ub8 occurrence,
                         const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  RegexpCall call(*regex, nullptr, 0, lob, *handle, collation_id, *glo);
  // This test has to come before offset_of, which also gives nothing for such a position. A large
  // object known to end earlier is copied whole, from its beginning, as in the form for memory.
  if (call.is_past_large_object(position)) {
    const text::Charset charset(call.handle(), *glo);
    regex::Output output(*lob, charset);
    output.copy_rest(call.subject(), {});
    return output.finish(*glo);
  }
  const std::optional<size_t> start = call.offset_of(position);
  // The position is not known to lie past the end, yet no search can start there, so 0 is returned
  // and nothing is copied.
  if (!start) return 0;
  return lxregreplace2(regex, nullptr, 0, nullptr, 0, lob, replacement, replacement_length, *start,
                       occurrence, nullptr, 0, nullptr, nullptr, handle, collation_id, glo);
}

size_t lxkRegexpReplace(const lxregex* regex, ub1** out, size_t size, const void* subject,
                        size_t length, const void* replacement, size_t replacement_length,
                        ub4 position, ub4 occurrence, lxregalloc allocate, void* allocate_context,
                        const lxhnd* handle, lxglo* glo) {
  return lxkRegexpReplace2(regex, out, size, subject, length, replacement, replacement_length,
                           position, occurrence, allocate, allocate_context, handle,
                           LX_COLL_USING_NLS_COMP, glo);
}

ub8 lxkRegexpReplaceLob(const lxregex* regex, const lxreglob* lob, const void* replacement,
                        size_t replacement_length, ub8 position, ub8 occurrence,
                        const lxhnd* handle, lxglo* glo) {
  return lxkRegexpReplaceLob2(regex, lob, replacement, replacement_length, position, occurrence,
                              handle, LX_COLL_USING_NLS_COMP, glo);
}
