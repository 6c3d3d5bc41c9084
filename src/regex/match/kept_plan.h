// The plan that a compiled expression keeps once it has been searched with a few times.
//
// It lies behind the program, in the same block of memory. So a search allocates nothing for it, it
// goes when the program does, and copies of the expression's record share it. Threads may share it
// too: it is written once, and only what is complete is ever read.
#pragma once

#include <optional>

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

class KeptPlan {
 public:
  // The bytes to allocate for a program with room for a plan.
  static size_t size_with_program(size_t program_length);
  // Makes use of that room.
  static void prepare(lxregex& regex);
  // What prepare() has made; null if the program lies elsewhere by now.
  static KeptPlan* of(const lxregex& regex) {
    const bool is_here = regex.reserved != nullptr && regex.reserved == place_in(regex);
    return is_here ? static_cast<KeptPlan*>(regex.reserved) : nullptr;
  }

  // The plan, if there is one for these circumstances.
  const Plan* find(const Circumstances& circumstances) const {
    const bool usable = is_kept_.load(std::memory_order_acquire);
    return usable && *circumstances_ == circumstances ? &plan_ : nullptr;
  }
  // The same for the binary collation, if only the literals matter: they are compared byte by byte
  // under any handle that has no shift bytes.
  const Plan* find_binary() const {
    const bool usable = is_kept_.load(std::memory_order_acquire);
    return usable && circumstances_->collation == 0 ? &plan_ : nullptr;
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
  // Copies a thorough plan, if it fits. To be called once, after is_due().
  void keep(const Planner& planner, const Circumstances& circumstances);

 private:
  explicit KeptPlan(size_t room) : room_(room) {}

  // The first aligned address after the program.
  static void* place_in(const lxregex& regex) {
    ub1* end = regex.program + regex.program_length;
    return end + -reinterpret_cast<uintptr_t>(end) % kAlignment;
  }

  static constexpr size_t kAlignment = 16;
  static constexpr ub4 kSearchesBefore = 12;

  // Apart from the flag, since a thread may count its search when another has kept a plan already.
  std::atomic<ub4> searches_ = 0;
  std::atomic<bool> is_kept_ = false;
  std::atomic<Groups> groups_ = 0;
  const size_t room_;  // bytes behind this object
  std::optional<Circumstances> circumstances_;
  Plan plan_;
  RecentVerdicts recent_;
};

}  // namespace tessel::regex
