// Weighing a short pattern once, to test many places against it.
#include "collation/monolingual/monolingual.h"

namespace tessel::collation::monolingual {

// The stream is the caller's own, left right after the last key listed, so the caller can still
// ask it where it stopped.
std::span<const Key> list_keys(Stream& text, std::span<Key> room) {
  size_t count = 0;
  while (count < room.size() && text.next(room[count])) ++count;
  return room.first(count);
}

}  // namespace tessel::collation::monolingual

using namespace tessel;
using namespace tessel::collation;
using namespace tessel::collation::monolingual;

size_t lxpCnvMonoKeys(const void* pattern, size_t length, lxmonokey* keys, size_t room, ub4 flags,
                      const lxhnd* handle, lxcollid collation, lxglo* glo) {
  const Collator collator(*handle, collation, *glo);
  // Tested before Weights is built, since that reads the sort at once.
  const bool weighs = collator.sort != nullptr && collator.kind() != SortKind::kMultilingual;
  if (!weighs || !collator.has_monolingual_weights()) return 0;
  const Weights weights(collator.sort);
  const Folder folder(collator, Folder::kind_for(flags));
  Stream stream(weights, folder, collator.source(pattern, length, flags));
  const size_t count = list_keys(stream, {keys, room}).size();
  // The room ended between the two keys of an expansion: with room for 1, a character that expands
  // leaves its second key behind. A cut elsewhere returns the keys that fitted.
  if (stream.inside_expansion()) return locale::fail(*glo, LX_STATUS_NO_ROOM_TO_RETURN);
  keys[count] = {};
  return count;
}

// The keys are compared as they stand, so they must come from the same collation and the same
// folding flags as the text is read with here.
boolean lxpMonoRightEqlMatch(const void* text, size_t length, const lxmonokey* keys, size_t count,
                             ub4* match_length, ub4 flags, const lxhnd* handle, lxcollid collation,
                             lxglo* glo) {
  const Collator collator(*handle, collation, *glo);
  const Source source = collator.source(text, length, flags);
  *match_length = 0;
  // An empty key list would match at offset 0, but not in a text that its NUL ends at once.
  if ((flags & LX_TEXT_NUL_ENDED) != 0 && length != 0 && source.size() == 0) return false;
  const Weights weights(collator.sort);
  const Folder folder(collator, Folder::kind_for(flags));
  const std::optional end = match_start({weights, folder, source}, KeyList({keys, count}));
  *match_length = end.value_or(0);
  return end.has_value();
}
