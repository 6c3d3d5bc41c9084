#include "regex/match/approach.h"

namespace tessel::regex {
namespace {

// Whether a sweep may be able to read such a set.
bool can_sweep(text::EncodingKind kind) {
  return kind == text::EncodingKind::kUtf8 || kind == text::EncodingKind::kSingleByte;
}

}  // namespace

Approach choose_approach(Wanted wanted, const lxregex& regex, const Subject& subject,
                         const lxhnd& handle, lxcollid collation, const lxglo& glo) {
  constexpr size_t kShortValue = 128;
  constexpr size_t kShortText = 2000;
  if (wanted == Wanted::kWhether && subject.length() < kShortValue && collation == 0 &&
      can_sweep(text::encoding_kind(handle))) {
    return {Approach::kSweep};
  }
  const bool is_long = subject.length() > kShortText;
  const Approach::Kind without_entry = is_long ? Approach::kThoroughPlan : Approach::kQuickPlan;
  PlanKeeper* const keeper = PlanKeeper::of(regex);
  if (keeper == nullptr) return {without_entry};
  const Circumstances circumstances(regex, handle, collation, glo);
  if (const Plan* plan = keeper->find(circumstances)) return {Approach::kKeptPlan, plan};
  PlanKeeper::Entry* const entry = keeper->entry_for(circumstances);
  if (entry == nullptr || subject.lob() != nullptr) return {without_entry};
  // By then a thorough plan has paid for itself. It takes longer to make under a sort.
  const bool is_due = entry->is_due(collation == 0 ? 7 : 40);
  return {is_due ? Approach::kPlanToKeep : without_entry, nullptr, entry};
}

}  // namespace tessel::regex
