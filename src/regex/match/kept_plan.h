// The plan that a compiled expression keeps once it has been searched with a few times.
//
// Its keeper lies behind the program, in the same block of memory, so copies of the expression's
// record share it. Threads share it too: a plan is complete when it is kept, and stays until the
// expression is freed. Processes may share the expression, but not the plan of one of them.
#pragma once

#include "platform/system/host.h"
#include "regex/match/planner.h"

namespace tessel::regex {

// What a plan depends on, besides the program.
struct Circumstances {
  Circumstances(const lxregex& regex, const lxhnd& handle, lxcollid its_collation,
                const lxglo& glo);
  bool operator==(const Circumstances&) const = default;

  const lxlobl* data;
  ub4 data_changes;
  ub4 options;
  ub4 handle_flags;
  ub4 handle_options;
  lxcollid collation;
  ub2 charset_slot;
  ub2 language_slot;
  ub2 sort_slot;
  ub1 max_width;
  ub1 shift_in;
  ub1 shift_out;
};

// A copy of a thorough plan, with what it points at behind it.
class KeptPlan {
 public:
  // Null when memory runs out.
  static KeptPlan* create(const Planner& planner, const Circumstances& circumstances);

  const Circumstances& circumstances() const { return circumstances_; }
  const Plan& plan() const { return plan_; }

 private:
  KeptPlan(const Planner& planner, const Circumstances& circumstances);

  const Circumstances circumstances_;
  Plan plan_;
  RecentVerdicts recent_;
};

class PlanKeeper {
 public:
  // The bytes to allocate for a program and its keeper.
  static size_t size_with_program(size_t program_length) {
    return program_length + alignof(PlanKeeper) + sizeof(PlanKeeper);
  }
  // Makes one there.
  static void prepare(lxregex& regex) { regex.reserved = new (place_in(regex)) PlanKeeper(); }
  // What prepare() has made; null if the program lies elsewhere by now, or was freed and put back.
  static PlanKeeper* of(const lxregex& regex) {
    auto* keeper = static_cast<PlanKeeper*>(regex.reserved);
    const bool is_here = keeper != nullptr && keeper == place_in(regex) && keeper->self_ == keeper;
    return is_here ? keeper : nullptr;
  }

  // The plan, if there is one for these circumstances.
  const Plan* find(const Circumstances& circumstances) const {
    const KeptPlan* kept = kept_.load(std::memory_order_acquire);
    const bool is_own = kept != nullptr && process_ == platform::process_mark();
    return is_own && kept->circumstances() == circumstances ? &kept->plan() : nullptr;
  }
  // Whether searches that do without are still being counted.
  bool is_counting() const { return searches_.load(std::memory_order_relaxed) < kSearchesBefore; }
  // Counts one, in a text that has these groups of characters. True once, when it is time to keep a
  // plan.
  bool is_due(Groups groups) {
    groups_.fetch_or(groups, std::memory_order_relaxed);
    return searches_.fetch_add(1, std::memory_order_relaxed) == kSearchesBefore - 1;
  }
  // Of all texts that have been counted.
  Groups groups() const { return groups_.load(std::memory_order_relaxed); }
  // To be called once, after is_due(). Without memory it keeps nothing.
  void keep(const Planner& planner, const Circumstances& circumstances) {
    process_ = platform::process_mark();
    kept_.store(KeptPlan::create(planner, circumstances), std::memory_order_release);
  }
  // Frees what is kept, when the program is about to be.
  void clear() {
    KeptPlan* kept = kept_.exchange(nullptr);
    if (kept != nullptr && process_ == platform::process_mark()) destroy(kept);
    self_ = nullptr;
  }

 private:
  // The first aligned address after the program.
  static void* place_in(const lxregex& regex) {
    ub1* end = regex.program + regex.program_length;
    return end + -reinterpret_cast<uintptr_t>(end) % alignof(PlanKeeper);
  }

  static constexpr ub4 kSearchesBefore = 12;

  const PlanKeeper* self_ = this;
  std::atomic<KeptPlan*> kept_ = nullptr;
  uint64_t process_ = 0;  // the one that has kept it
  std::atomic<ub4> searches_ = 0;
  std::atomic<Groups> groups_ = 0;
};

}  // namespace tessel::regex
