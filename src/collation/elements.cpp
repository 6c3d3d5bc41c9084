// How far the first collation element of a UTF-16 text reaches.
#include "collation/collator.h"
#include "collation/monolingual/stream.h"
#include "collation/multilingual/stream.h"
#include "collation/uca/walker.h"

namespace tessel::collation {
namespace {

using Units = std::span<const lxuchar>;

bool begins_with_contraction(const lxsortobj* sort, Units units) {
  ub1 major[2];
  ub1 minor[2];
  return monolingual::Weights(sort).has_contractions() && units.size() >= 2 &&
         lxphlc(major, minor, units[0], units[1], sort) != 0;
}

// The two halves of an unmapped or special character are one letter.
bool is_one_multilingual_letter(const lxsortobj* sort, Units units, lxglo& glo) {
  using namespace multilingual;
  size_t letters = 0;
  for (Stream stream(MultilingualView(sort), Source(units), false, glo); stream.head() != 0;
       stream.pop()) {
    if (is_letter(stream.head()) && ++letters > 1) break;
    if (primary_of(stream.head()) >= locale::kFirstSpecialPrimary) stream.pop();
    if (stream.head() == 0) break;
  }
  return letters == 1;
}

size_t multilingual_units(const lxsortobj* sort, Units units, lxglo& glo) {
  using namespace multilingual;
  const Stream stream(MultilingualView(sort), Source(units), false, glo);
  // A character without values has been passed over, but it is an element too.
  if (stream.offset() != 0) return Source(units).peek().width / sizeof(lxuchar);
  return stream.element_end() / sizeof(lxuchar);
}

// One step weighs all of it, but for the accents of its last character.
bool is_one_uca_element(const lxsortobj* sort, Units units, lxglo& glo) {
  uca::TextWalker walker(sort, 0, Source(units), glo);
  walker.step();
  return !units.empty() && walker.source().at_end();
}

// As many characters as decompose to what one step weighs.
size_t uca_units(const lxsortobj* sort, Units units, lxglo& glo) {
  Source text(units);
  uca::TextWalker walker(sort, 0, text, glo);
  const size_t weighed = walker.step().size();
  if (walker.exhausted()) return units.size();
  Canonical canonical(glo);
  size_t decomposed = 0;
  do {
    const Decoded character = text.peek();
    const size_t start = text.offset() / sizeof(lxuchar);
    lxuchar parts[2 * Canonical::kMostGrowth];
    decomposed +=
        canonical.decompose(units.subspan(start, character.width / sizeof(lxuchar)), parts, false);
    text.advance(character);
  } while (decomposed < weighed && !text.at_end());
  return text.offset() / sizeof(lxuchar);
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel::collation;

boolean lxpIsACollationElement(const lxhnd* handle, const lxsortobj* sort, const lxuchar* units,
                               ub2 count, lxglo* glo) {
  if (sort == nullptr || handle->sort_slot == 0) return count == 1;
  switch (kind_of(sort)) {
    case SortKind::kUca: return is_one_uca_element(sort, {units, count}, *glo);
    case SortKind::kMultilingual: return is_one_multilingual_letter(sort, {units, count}, *glo);
    default:
      if (count == 1) return monolingual::Weights(sort).major_of(units[0]) != 0;
      return count == 2 && begins_with_contraction(sort, {units, count});
  }
}

ub2 lxpNumOfUc4CollationElem(const lxhnd* /*handle*/, const lxsortobj* sort, const lxuchar* units,
                             size_t count, lxglo* glo) {
  const Units text(units, static_cast<ub2>(count));
  if (text.empty()) return 0;
  switch (kind_of(sort)) {
    case SortKind::kUca: return uca_units(sort, text, *glo);
    case SortKind::kMultilingual: return multilingual_units(sort, text, *glo);
    case SortKind::kMonolingual: return begins_with_contraction(sort, text) ? 2 : 1;
    default: return 1;
  }
}
