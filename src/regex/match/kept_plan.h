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

// Has room for the plans of a few users: settings that sessions search with, each in its process.
class PlanKeeper {
 public:
  // The searches of one user, and its plan once that is kept.
  class Entry {
   public:
    // Counts a search. True once, for the search that has this number: a plan should then be kept.
    bool is_due(ub4 number) {
      return searches_.fetch_add(1, std::memory_order_relaxed) + 1 == number;
    }
    // Whether one is kept, for this process or another.
    bool has_plan() const { return plan_.load(std::memory_order_relaxed) != nullptr; }
    // Notes which groups of characters a text has. Returns those of all texts so far.
    Groups add(Groups groups) {
      return groups | groups_.fetch_or(groups, std::memory_order_relaxed);
    }
    // To be called once, after is_due(). Without memory it keeps nothing.
    void keep(const Planner& planner, const Circumstances& circumstances) {
      process_ = platform::process_mark();
      plan_.store(KeptPlan::create(planner, circumstances), std::memory_order_release);
    }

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
