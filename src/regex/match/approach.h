// How a search is gone about. This is decided here and nowhere else.
#pragma once

#include "regex/match/kept_plan.h"
#include "regex/match/subject.h"

namespace tessel::regex {

// Any longer one is worth a thorough plan, for which so many bytes are looked at.
inline constexpr size_t kShortText = 2000;

struct Approach {
  enum Kind : uint8_t { kSweep, kKeptPlan, kPlanToKeep, kThoroughPlan, kQuickPlan };

  Kind kind;
  const Plan* plan = nullptr;          // the one that is kept
  PlanKeeper::Entry* entry = nullptr;  // where searches are counted

  // Whether the kept plan rules a match out. For many values of a column that is seen sooner than a
  // matcher is made.
  bool lacks_match(Subject& subject) const {
    constexpr size_t kShortValue = 500;
    return plan != nullptr && subject.lob() == nullptr && subject.length() < kShortValue &&
           plan->rules_out(subject.at(0, 0));
  }
};

enum class Wanted : bool { kWhether, kWhere };

// The first line that holds:
//
//   | Wanted  | Subject                        | Expression             | Approach      |
//   |---------|--------------------------------|------------------------|---------------|
//   | whether | under 128 bytes, binary order, |                        |               |
//   |         | a single-byte set or UTF-8     | any                    | kSweep        |
//   | either  | over 2,000 bytes, in memory    | keeps a plan made for  | kPlanToKeep   |
//   |         |                                | other letters          |               |
//   | either  | any                            | keeps a plan           | kKeptPlan     |
//   | either  | in memory                      | has now paid for one   | kPlanToKeep   |
//   | either  | over 2,000 bytes               | seldom searched so far | kThoroughPlan |
//   | either  | any                            | seldom searched so far | kQuickPlan    |
//
// What a sweep cannot tell is asked again as a search for where the match is. Plans are kept, and
// searches counted, for each process and its settings.
Approach choose_approach(Wanted wanted, const lxregex& regex, Subject& subject, const lxhnd& handle,
                         lxcollid collation, const lxglo& glo);

}  // namespace tessel::regex
