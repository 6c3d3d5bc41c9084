// What of a pattern is worth looking for.
#include "collation/multilingual/values.h"
#include "collation/uca/elements.h"
#include "collation/uca/uca.h"
#include "locale/collation_id.h"

namespace tessel::collation {
namespace {

using uca::Stretch;

// A cut last character is no punctuation.
Stretch without_punctuation(const Collator& collator, Source text) {
  const multilingual::MultilingualView sort(collator.sort);
  Stretch kept{text.size(), text.size()};
  bool found = false;
  for (Decoded next; (next = text.peek()).width != 0; text.advance(next)) {
    if (multilingual::is_punctuation(multilingual::first_value(sort, next.value))) continue;
    if (!std::exchange(found, true)) kept.start = text.offset();
    kept.end = text.offset() + next.width;
  }
  if (!text.rest().empty()) return {found ? kept.start : text.offset(), text.size()};
  if (!found && collator.charset.in_units()) kept.start -= std::min<size_t>(kept.start, 2);
  return kept;
}

// The marks after the last character that is kept belong to it, as in a keycap or an emoji.
Stretch without_ignorables(const uca::Rules& rules, Source text) {
  Stretch kept = uca::weighty_part(rules, text, true);
  if (kept.end == text.size()) return kept;
  // Where punctuation counts, only marks are left.
  if (uca::level_of(rules.parameters) == uca::kQuaternary) return {kept.start, text.size()};
  while (text.offset() < kept.end) text.advance(text.peek());
  kept.end += uca::ignorable_runs(rules.with_punctuation(), text.remainder(), SIZE_MAX);
  return kept;
}

// The stretch will be read from single-byte mode, so it begins at the shift-out byte of its run;
// and it keeps the shift-in byte that closes the text.
Stretch in_whole_runs(Stretch kept, ByteSpan text, text::ShiftBytes shifts) {
  if (kept.start == kept.end) return kept;
  Stretch whole = kept;
  text::Reader reader(text::ShiftEncoding(shifts), text);
  size_t run_start = 0;
  while (reader.offset() < kept.start && !reader.peek().empty()) {
    if (!reader.shifted()) run_start = reader.offset() + 1;
    reader.next();
  }
  if (reader.shifted()) whole.start = run_start;
  if (whole.end + 1 == text.size() && text.back() == shifts.in) ++whole.end;
  return whole;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

void lxpLinTrimPunc(const void* pattern, size_t length, ub4 flags, ub4* first, ub4* last,
                    const lxhnd* handle, lxcollid collation, lxglo* glo) {
  const Collator collator(*handle, collation, *glo);
  const Source source = collator.source(pattern, length);
  // The handle's own sort need not be this one.
  const bool insensitive =
      (flags & kFoldingFlags) != 0 ||
      (locale::is_insensitive(collation) &&
       (handle->options & (LX_OPTION_CASE_INSENSITIVE | LX_OPTION_ACCENT_INSENSITIVE)) != 0);
  Stretch kept{0, length};
  if (collator.kind() == SortKind::kMultilingual && insensitive) {
    kept = without_punctuation(collator, source);
  } else if (collator.kind() == SortKind::kUca) {
    kept = without_ignorables({collator, 0}, source);
  }
  if (collator.charset.is_shift_sensitive()) {
    kept = in_whole_runs(kept, source.bytes(), collator.charset.shift_bytes());
  }
  *first = static_cast<ub4>(kept.start);
  *last = static_cast<ub4>(kept.end - 1);
}
