#include "regex/match/approach.h"

namespace tessel::regex {
namespace {

// Whether a plan was made for texts in other letters than this long one. To tell that need not take
// as long as the search; the beginning of a text may be a header that is in English anyway.
bool is_for_other_letters(const Plan& plan, Subject& subject) {
  constexpr size_t kGlance = 40;
  return subject.lob() == nullptr &&
         !plan.is_made_for(subject.at(kShortText - kGlance, 0).first(kGlance));
}

// Whether a sweep may be able to read such a set.
bool can_sweep(text::EncodingKind kind) {
  return kind == text::EncodingKind::kUtf8 || kind == text::EncodingKind::kSingleByte;
}

}  // namespace

Approach choose_approach(Wanted wanted, const lxregex& regex, Subject& subject, const lxhnd& handle,
                         lxcollid collation, const lxglo& glo) {
  constexpr size_t kShortValue = 128;
  if (wanted == Wanted::kWhether && subject.length() < kShortValue && collation == 0 &&
      can_sweep(text::encoding_kind(handle))) {
    return {Approach::kSweep};
  }
  const bool is_long = subject.length() > kShortText;
  const Approach::Kind without_entry = is_long ? Approach::kThoroughPlan : Approach::kQuickPlan;
  PlanKeeper* const keeper = PlanKeeper::of(regex);
  if (keeper == nullptr) return {without_entry};
  const Circumstances circumstances(regex, handle, collation, glo);
  const Plan* const plan = keeper->find(circumstances);
  const bool must_replace = plan != nullptr && is_long && is_for_other_letters(*plan, subject);
  if (plan != nullptr && !must_replace) return {Approach::kKeptPlan, plan};
  PlanKeeper::Entry* const entry = keeper->entry_for(circumstances);
  if (entry == nullptr || subject.lob() != nullptr) return {without_entry};
  // By then a thorough plan has paid for itself. It takes longer to make under a sort. For a long
  // text it is made anyway, and might as well be kept.
  const ub4 searches_before = collation == 0 ? 6 : 39;
  const bool is_due = must_replace || entry->is_due(searches_before, is_long ? 10 : 1);
  return {is_due ? Approach::kPlanToKeep : without_entry, nullptr, entry};
}

}  // namespace tessel::regex
