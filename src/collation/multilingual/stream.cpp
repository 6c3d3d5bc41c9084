/*
 * Turns the characters of a source into collation values, one element at a time. The constructor
 * fetches at once, so the first value is ready before any call. fetch() fills the window through
 * read_cluster() and lets resolve() take an element from its front, and drop_units() then closes
 * the gap. ends_ runs beside window_: the last unit of a cluster has the source offset behind it,
 * and the others have kInside.
 */
#include "collation/multilingual/stream.h"

namespace tessel::collation::multilingual {

Stream::Stream(MultilingualView sort, const Source& source, bool composes, lxglo& glo)
    : sort_(sort),
      source_(source),
      canonical_(glo),
      composes_(composes),
      element_end_(source.offset()) {
  state_.units = 0;
  state_.record_bytes = 0;
  state_.exhausted = 0;
  fetch();
}

// Appends a character, with its accents if it is to be composed with them.
bool Stream::read_cluster() {
  Decoded character = source_.peek();
  if (character.width == 0) return false;
  uint16_t cluster[kLongestCluster];
  size_t count = store_units(character.value, cluster);
  const size_t letter_units = count;
  source_.advance(character);
  while (composes_ && count < kLongestCluster && (character = source_.peek()).value > 0xFF &&
         is_accent(first_value(sort_, character.value))) {
    cluster[count++] = character.value;
    source_.advance(character);
  }
  uint16_t* place = window_ + state_.units;
  if (count > letter_units) {
    count = canonical_.compose({cluster, count}, place);
  } else {
    std::copy_n(cluster, count, place);
  }
  std::fill_n(ends_ + state_.units, count, kInside);
  state_.units += count;
  ends_[state_.units - 1] = source_.offset();
  return true;
}

void Stream::drop_units(size_t count) {
  state_.units -= count;
  for (size_t at = 0; at < state_.units; ++at) {
    window_[at] = window_[at + count];
    ends_[at] = ends_[at + count];
  }
}

// An element that ends inside a cluster has no offset of its own, so the last known one stands
// until the cluster is used up.
void Stream::pass_element() {
  inside_ = element_end_ == kInside;
  if (!inside_) offset_ = element_end_;
}

void Stream::fetch() {
  pass_element();
  value_ = 0;
  values_[0] = 0;
  while (state_.units != 0 || read_cluster()) {
    const Element element = resolve(sort_, {window_, state_.units}, state_,
                                    sort_.has(locale::kMultilingualContexts), values_);
    if (element.units_needed != 0) {
      // With the source spent, resolve() runs again on the same window and can tell from
      // `exhausted` that no more will come.
      state_.exhausted = !read_cluster();
      continue;
    }
    element_end_ = ends_[element.units - 1];
    drop_units(element.units);
    if (element.values != 0) return;
    if (element.kind != LXUC_CLASS_JAMO) pass_element();  // jamo live on in their syllable
  }
}

}  // namespace tessel::collation::multilingual
