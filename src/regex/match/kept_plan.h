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
  // Never 0.
  uint64_t digest() const;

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
  // Null when memory runs out. An older plan stays with the one that replaces it, as others may be
  // reading it.
  static KeptPlan* create(const Planner& planner, const Circumstances& circumstances,
                          KeptPlan* older);

  const Circumstances& circumstances() const { return circumstances_; }
  const Plan& plan() const { return plan_; }
  KeptPlan* older() const { return older_; }

 private:
  KeptPlan(const Planner& planner, const Circumstances& circumstances, KeptPlan* older);

  const Circumstances circumstances_;
  KeptPlan* const older_;
  Plan plan_;
  RecentVerdicts recent_;
};

// Has room for the plans of a few users: settings that sessions search with, each in its process.
class PlanKeeper {
 public:
  // The searches of one user, and its plan once that is kept.
  class Entry {
   public:
    // Counts a search, or one that weighs as much as several. True once, for the first search that
    // has so many before it: a plan should then be kept.
    bool is_due(ub4 searches_before, ub4 weight) {
      const ub4 before = searches_.fetch_add(weight, std::memory_order_relaxed);
      return before >= searches_before && !was_due_.exchange(true, std::memory_order_relaxed);
    }
    // Whether one is kept, for this process or another.
    bool has_plan() const { return plan_.load(std::memory_order_relaxed) != nullptr; }
    // Notes which groups of characters a text has. Returns those of all texts so far.
    Groups add(Groups groups) {
      return groups | groups_.fetch_or(groups, std::memory_order_relaxed);
    }
    // To be called after is_due(), or to replace a plan. Without memory nothing changes.
    void keep(const Planner& planner, const Circumstances& circumstances);

   private:
    friend PlanKeeper;

    // Of this process: in another one the same address may hold anything.
    KeptPlan* own_plan() const {
      KeptPlan* plan = plan_.load(std::memory_order_acquire);
      return plan != nullptr && process_ == platform::process_mark() ? plan : nullptr;
    }

    std::atomic<uint64_t> user_ = 0;  // 0: nobody
    std::atomic<KeptPlan*> plan_ = nullptr;
    uint64_t process_ = 0;  // the one that has kept the plan
    std::atomic<ub4> searches_ = 0;
    std::atomic<Groups> groups_ = 0;
    std::atomic<bool> was_due_ = false;
  };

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
  const Plan* find(const Circumstances& circumstances) const;
  // The entry of who searches in these circumstances; null if all are others'.
  Entry* entry_for(const Circumstances& circumstances);
  std::span<Entry> entries() { return entries_; }
  // Frees what is kept, when the program is about to be.
  void clear();

 private:
  static constexpr size_t kEntries = 4;

  // The first aligned address after the program.
  static void* place_in(const lxregex& regex) {
    ub1* end = regex.program + regex.program_length;
    return end + -reinterpret_cast<uintptr_t>(end) % alignof(PlanKeeper);
  }

  const PlanKeeper* self_ = this;
  Entry entries_[kEntries];
};

}  // namespace tessel::regex
