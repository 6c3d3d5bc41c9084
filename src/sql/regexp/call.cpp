/*
 * Prepares one regular expression call: it turns a character position into a byte offset and
 * builds the matcher. The subject is either text in memory, which is walked to the position, or a
 * large object, whose offset is calculated.
 */
#include "sql/regexp/call.h"

#include <tesselcore/text_string.h>

#include "locale/collation_id.h"
#include "text/reader.h"

namespace tessel::sql {

RegexpCall::RegexpCall(const lxregex& regex, const void* text, size_t length, const lxreglob* lob,
                       const lxhnd& handle, lxcollid collation_id, lxglo& glo)
    : regex_(regex),
      has_subject_(text != nullptr || lob != nullptr),
      subject_(regex::Subject::of(text, length, lob)),
      handle_(handle, lob != nullptr ? regex.charset_id : 0, glo),
      collation_id_(collation_id),
      glo_(glo) {
  locale::set_status(glo, LX_STATUS_OK);
}

// False while the length of the large object is not given, since there is nothing to compare with.
bool RegexpCall::is_past_large_object(ub8 position) const {
  const lxreglob* lob = subject_.lob();
  return lob != nullptr && lob->length != nullptr && position > subject_.characters();
}

std::optional<size_t> RegexpCall::offset_of(ub8 position) {
  if (!has_subject_) return std::nullopt;
  if (subject_.lob() == nullptr) return offset_in_memory(position);
  const size_t width = regex::fixed_width(handle());
  // Only a fixed width lets an offset be calculated without reading. Position 5 at width 2 gives
  // (5 - 1) * 2 = 8. Position 0 counts as 1 here, but gives nothing in memory.
  if (width == 0 || !handle_.set_is_known() || is_past_large_object(position)) return std::nullopt;
  return (std::clamp<ub8>(position, 1, text::kUnbounded / width) - 1) * width;
}

// Walks no further than the position. A surrogate pair is one character, as it is in the results.
std::optional<size_t> RegexpCall::offset_in_memory(ub8 position) {
  if (position == 0) return std::nullopt;
  const ByteSpan all = subject_.at(0, 0);
  const bool starts_ascii = !all.empty() && all[0] < 0x80;
  // A shortcut for the usual start, which saves setting up the charset.
  if (position == 1 && starts_ascii && is_in_plain_bytes(text::encoding_kind(handle()))) return 0;
  const text::Charset charset(handle(), glo_);
  if (charset.in_units() || charset.is_shift_sensitive()) {
    text::AnyReader reader(charset.encoding(), all);
    reader.pass(position - 1);
    // No whole character at the position means that it lies past the end or on a cut one.
    if (reader.peek().empty()) return std::nullopt;
    return position == 1 ? 0 : reader.offset();
  }
  const size_t offset = position == 1 ? 0
                                      : lxsCntByte(all.data(), all.size(), position - 1,
                                                   LX_TEXT_RAW, &handle(), &glo_);
  if (charset.encoding().width(all.subspan(offset)) == 0) return std::nullopt;
  return offset;
}

regex::Matcher* RegexpCall::make_matcher() {
  const lxcollid collation = locale::resolve_collation(handle(), collation_id_, glo_);
  if (collation == LX_COLL_UNUSABLE) return nullptr;
  const regex::Approach approach =
      regex::choose_approach(regex::Wanted::kWhere, regex_, subject_, handle(), collation, glo_);
  // Null also stands for an unusable collation. Here it means that no match is possible, which is
  // no error, so the status is reset.
  if (has_subject_ && approach.lacks_match(subject_)) {
    locale::set_status(glo_, LX_STATUS_OK);
    return nullptr;
  }
  // The matcher lives in this object, and another call replaces it, so the pointer must not be
  // kept beyond either.
  return &matcher_.emplace(regex_, subject_, handle(), collation, glo_, approach);
}

}  // namespace tessel::sql
