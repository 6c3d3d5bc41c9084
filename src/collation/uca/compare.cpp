// Each level reads both texts afresh and stops at its first difference, so no weight is stored.
// What the texts have in common at their start is not weighed at all.
#include "base/integers.h"
#include "collation/uca/uca.h"
#include "collation/uca/walker.h"

namespace tessel::collation::uca {
namespace {

// A place in the common start after which both texts weigh as if they began there.
size_t safe_start(UcaView sort, const Source& text1, const Source& text2) {
  size_t offset = common_characters(text1, text2);
  while (offset != 0 &&
         !(opens(sort, text1.at(offset).peek()) && opens(sort, text2.at(offset).peek()))) {
    offset = text1.boundary_at(offset - 1);
  }
  return offset;
}

bool has_weight(const Rules& rules, const Source& text, Level levels) {
  for (TextWalker walker(rules.sort, rules.parameters, text, rules.glo); walker.fetch();) {
    if (!is_ignorable(walker.state(), levels)) return true;
    drop_element(walker.state());
  }
  return false;
}

Comparison outcome(uint16_t a, uint16_t b, Level level, const Walker& first, const Walker& second) {
  Comparison result{order_of(a, b), Comparison::kEqual, first.source().offset(),
                    second.source().offset()};
  if (a != b) result.cause = level == kPrimary ? Comparison::kPrimary : Comparison::kLesser;
  if (a != b && b == 0) result.cause = Comparison::kOutlasts;
  return result;
}

Comparison compare_forwards(const Rules& rules, const Source& text1, const Source& text2,
                            Level level) {
  TextWalker first(rules.sort, rules.parameters, text1, rules.glo);
  TextWalker second(rules.sort, rules.parameters, text2, rules.glo);
  while (true) {
    const uint16_t a = first.next_weight(level);
    const uint16_t b = second.next_weight(level);
    if (a != b || a == 0) return outcome(a, b, level, first, second);
  }
}

// The secondary weights of two texts, side by side from where their walkers are.
struct Accents {
  sb4 last_difference;
  size_t only_in_first;  // the weights that one text still has where the other ends
  size_t only_in_second;
};

Accents read_accents(Walker& first, Walker& second) {
  Accents accents{};
  while (true) {
    const uint16_t a = first.next_weight(kSecondary);
    const uint16_t b = second.next_weight(kSecondary);
    if (a == 0 && b == 0) return accents;
    if (a != 0 && b != 0) {
      if (a != b) accents.last_difference = order_of(a, b);
    } else {
      ++(a != 0 ? accents.only_in_first : accents.only_in_second);
    }
  }
}

void pass_accents(Walker& walker, size_t count) {
  for (; count != 0; --count) walker.next_weight(kSecondary);
}

// The last difference counts, seen from the ends. Where one text has more weights than the other,
// both are read again without as many at its start.
Comparison compare_backwards(const Rules& rules, const Source& text1, const Source& text2) {
  TextWalker first(rules.sort, rules.parameters, text1, rules.glo);
  TextWalker second(rules.sort, rules.parameters, text2, rules.glo);
  const Accents accents = read_accents(first, second);
  const sb4 longer = order_of(accents.only_in_first, accents.only_in_second);
  sb4 order = accents.last_difference;
  if (longer != 0) {
    first.restart();
    second.restart();
    pass_accents(first, accents.only_in_first);
    pass_accents(second, accents.only_in_second);
    order = read_accents(first, second).last_difference;
  }
  if (order != 0) return {order, Comparison::kLesser, text1.size(), text2.size()};
  constexpr Comparison::Cause kCauses[] = {Comparison::kLesser, Comparison::kEqual,
                                           Comparison::kOutlasts};
  return {longer, kCauses[longer + 1], text1.size(), text2.size()};
}

}  // namespace

Comparison compare(const Rules& rules, const Source& text1, const Source& text2) {
  if (are_identical(text1, text2)) return {0, Comparison::kEqual, text1.size(), text2.size()};
  const size_t start = safe_start(UcaView(rules.sort), text1, text2);
  const Source rest1 = start != 0 ? text1.at(start) : text1;
  const Source rest2 = start != 0 ? text2.at(start) : text2;
  const bool backwards = (rules.parameters & LX_COLL_BACKWARDS_SECONDARY) != 0;
  Comparison result;
  for (unsigned number = kPrimary; number <= level_of(rules.parameters) && result.order == 0;
       ++number) {
    const auto level = static_cast<Level>(number);
    if (level == kSecondary && backwards) {
      result = compare_backwards(rules, text1, text2);
      continue;
    }
    result = compare_forwards(rules, rest1, rest2, level);
    if (result.cause == Comparison::kOutlasts && !has_weight(rules, text2, level)) {
      result.cause = Comparison::kLength;
    }
  }
  return result;
}

}  // namespace tessel::collation::uca

using namespace tessel::collation;

sb4 lxoCmpStrUCA(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
                 size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo) {
  const Collator collator(*cursor1->handle, collation, *glo);
  const Source text1 = collator.source(*cursor1, length1, flags);
  const Source text2 = collator.source(*cursor2, length2, flags);
  if ((flags & LX_TEXT_NUL_ENDED) != 0 && (text1.size() == 0 || text2.size() == 0)) {
    return order_of_empty(text1.size(), text2.size());
  }
  const auto compare = (flags & LXUCA_INCREMENTAL) != 0 ? uca::match_start : uca::compare;
  return compare({collator, flags}, text1, text2).report(consumed1, consumed2);
}
