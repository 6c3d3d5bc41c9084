// A view of either kind of context: its memory, tokens, tables and stack.
//
// Any callback, and any allocation, may leave by a long jump. So nothing in this module has a
// destructor, and the context is fit to be released at each such point.
#pragma once

#include <tesselcore/heap.h>
#include <tesselcore/parse_driver.h>
#include <tesselcore/process.h>

#include <algorithm>
#include <optional>
#include <type_traits>
#include <utility>

#include "base/integers.h"

namespace tessel::parse_driver {

template <typename Context>
inline constexpr bool kIsNewer = std::is_same_v<Context, pzctx7>;

// What a trial changes, besides the entries in the save area.
struct Checkpoint {
  int16_t top;
  int16_t save_count;
  uint16_t trial_base;
  uint8_t mode;
  uint8_t in_trial;
};

// The tokens that the driver holds outside the stack and the context's own fields, where the
// release finds them after a jump. The contexts have no room for this, so it follows the pushed
// value.
struct HeldTokens {
  static constexpr int kLookahead = 2;

  pztoken* offending;
  pztoken* candidate;
  pztoken* lookahead[kLookahead];
};

template <typename Context>
std::optional<int> packed_entry(const Context& context, int base, int owner) {
  const int index = base + owner;
  const bool found =
      index >= 0 && index <= context.last_packed && context.tables.check[index] == owner;
  return found ? std::optional<int>(context.tables.packed[index]) : std::nullopt;
}

template <typename Context>
int16_t goto_state(const Context& context, int state, int nonterminal) {
  return packed_entry(context, context.tables.goto_bases[nonterminal], state)
      .value_or(context.tables.default_gotos[nonterminal]);
}

template <typename Context>
class Parse {
 public:
  explicit Parse(Context& viewed) : context(viewed), core(viewed.core), tables(viewed.tables) {}

  Context& context;
  pzcore& core;
  const pztables& tables;

  [[noreturn]] void fail() const {
    context.status = -1;
    lemsec(core.errors, core.facility, PZ_ERROR_FATAL, LEM_SEVERITY_INTERNAL, LSFEND);
    lempop(core.errors, nullptr, PZ_ERROR_FATAL);  // the error could not be recorded
    slzabort();                                    // there is no frame
  }

  // Memory.

  void* allocate(size_t size) const {
    return or_fail(context.allocate != nullptr
                       ? context.allocate(core.user, size)
                       : lmmmalloc(memory(), lmmtophp(memory()), size, 0, nullptr, 0));
  }

  // A context whose callbacks were refused may have an allocator but no way to give back.
  void deallocate(void* block) const {
    if (block == nullptr) return;
    if (context.allocate == nullptr) {
      lmmfree(memory(), lmmtophp(memory()), block, 0);
    } else if (context.release != nullptr) {
      context.release(core.user, block);
    }
  }

  void allocate_values() const {
    context.pushed_value = allocate(held_offset() + sizeof(HeldTokens));
    held() = {};
    context.result_value = allocate(core.value_size);
  }

  // Tokens.

  HeldTokens& held() const {
    return *reinterpret_cast<HeldTokens*>(static_cast<char*>(context.pushed_value) + held_offset());
  }

  void drop_held() const {
    if (context.pushed_value == nullptr) return;
    drop(std::exchange(held().offending, nullptr));
    drop(std::exchange(held().candidate, nullptr));
    for (pztoken*& token : held().lookahead) drop(std::exchange(token, nullptr));
  }

  int number_of(const pztoken& token) const { return tables.token_map[token.code]; }
  pztoken own_token(int number) const { return {.code = tables.token_codes[number], .text = ""}; }

  pztoken* read_token() const { return request(PZ_REQUEST_NEXT, nullptr); }
  pztoken* copy_token(pztoken* token) const { return request(PZ_REQUEST_COPY, token); }

  void push_back(pztoken* token) const {
    --token->references;
    context.source(core.user, PZ_REQUEST_PUSH_BACK, token);
  }

  void drop(pztoken* token) const {
    if (token == nullptr || --token->references != 0) return;
    context.source(core.user, PZ_REQUEST_RELEASE, token);
  }

  void drop_history() const {
    if constexpr (kIsNewer<Context>) {
      drop(std::exchange(context.earlier_token, nullptr));
      drop(std::exchange(context.previous_token, nullptr));
    }
  }

  void drop_stack_tokens(int first = 0) const {
    for (int index = first; index <= core.top; ++index) {
      drop(std::exchange(entry(index).token, nullptr));
    }
  }

  // Takes the current token with a reference of the taker's own, whether or not it has passed its
  // first to the stack. Null if a rule has released it.
  pztoken* take_current_token() const {
    pztoken* token = std::exchange(context.current_token, nullptr);
    if (token != nullptr && is_on_stack(*token)) ++token->references;
    return token;
  }

  // Tables.

  std::optional<int> packed_action(int state, int token) const {
    return packed_entry(context, tables.action_bases[state], token);
  }

  pzaction action_for(int token) const {
    const std::optional<int> packed = packed_action(top_state(), token);
    if (packed > 0) return {PZ_ACTION_SHIFT, static_cast<ub2>(*packed)};
    const int rule = packed ? -*packed : tables.default_actions[top_state()];
    if (rule > 0) return {PZ_ACTION_REDUCE, static_cast<ub2>(rule)};
    return {PZ_ACTION_ERROR, 0};
  }

  // Negative if there is none, or if the rule would pop the bottom entry.
  int state_after(int rule) const {
    const int uncovered = core.top - tables.right_lengths[rule];
    if (uncovered < 0) return -1;
    return goto_state(context, entry(uncovered).state, tables.left_sides[rule]);
  }

  // The stack.

  pzentry& entry(int index) const { return *PZ_ENTRY(&core, index); }
  int top_state() const { return entry(core.top).state; }

  void push(int state, int symbol, const void* value = nullptr, pztoken* token = nullptr) const {
    const int index = core.top + 1;
    reserve(index);
    const bool saves = context.in_trial != 0 && index <= core.trial_base;
    if (saves) save_entry(index);
    core.top = static_cast<sb2>(index);
    pzentry& pushed = entry(index);
    pushed = {static_cast<ub2>(state), static_cast<ub2>(symbol),
              context.had_error != 0 ? nullptr : token, saves};
    if constexpr (kIsNewer<Context>) {
      if (context.quiet_pushes > 0) --context.quiet_pushes;
    }
    if (value != nullptr) context.copy_value(PZ_VALUE(&pushed), value);
  }

  // The same for a rule, whose reference of `token` is not lost if the stack cannot grow.
  void push_result(int state, int symbol, const void* value, pztoken* token) const {
    if (core.top + 1 >= core.capacity && context.pushed_value != nullptr) {
      held().candidate = token;
      grow();
      held().candidate = nullptr;
    }
    push(state, symbol, value, token);
  }

  // Does to the states what the rule would, without running it.
  bool simulate_reduction(int rule) const {
    const int state = state_after(rule);
    if (state < 0) return false;
    core.top -= tables.right_lengths[rule];
    push(state, tables.left_sides[rule]);
    return true;
  }

  void record(pzaction action) const {
    reserve(core.action_count + 1);
    core.actions[core.action_count++] = action;
  }

  // From here to end_trial(), pushes save what they overwrite. Trials nest, and an inner one also
  // guards the entries that the outer one has popped.
  Checkpoint begin_trial() const {
    const Checkpoint checkpoint{core.top, core.save_count, core.trial_base, context.mode,
                                context.in_trial};
    core.trial_base = std::max<int>(core.top, context.in_trial != 0 ? core.trial_base : 0);
    context.in_trial = 1;
    return checkpoint;
  }

  void end_trial(const Checkpoint& checkpoint) const {
    while (core.save_count > checkpoint.save_count) {
      const pzentry& copy = saved_entry(--core.save_count);
      pzentry& original = entry(copy.origin);
      context.copy_entry(&original, &copy);
      original.origin = 0;
    }
    core.top = checkpoint.top;
    core.trial_base = checkpoint.trial_base;
    context.mode = checkpoint.mode;
    context.in_trial = checkpoint.in_trial;
  }

 private:
  static constexpr int kFirstCapacity = 150;
  static constexpr int kLargestCapacity = INT16_MAX + 1;

  lmmctx* memory() const { return core.program->memory->context; }

  size_t held_offset() const { return round_up(core.value_size, alignof(HeldTokens)); }

  void* or_fail(void* block) const {
    if (block == nullptr) fail();
    return block;
  }

  void* reallocate(void* block, size_t size) const {
    if (block == nullptr) return allocate(size);
    return or_fail(context.allocate != nullptr
                       ? context.reallocate(core.user, block, size)
                       : lmmrealloc(memory(), lmmtophp(memory()), block, size, 0, LMM_KEEP_WHOLE));
  }

  pztoken* request(ub4 what, pztoken* given) const {
    pztoken* token = context.source(core.user, what, given);
    if (token != nullptr) token->references = 1;
    if (token == nullptr && what == PZ_REQUEST_NEXT) fail();
    return token;
  }

  bool is_on_stack(const pztoken& token) const {
    for (int index = core.top; index >= 0; --index) {
      if (entry(index).token == &token) return true;
    }
    return false;
  }

  // The three arrays have one capacity. This also keeps their indexes and counts within 16 bits.
  void reserve(int index) const {
    if (index >= core.capacity) grow();
  }

  [[gnu::noinline]] void grow() const {
    if (core.capacity == kLargestCapacity) fail();
    const size_t capacity = std::clamp(2 * core.capacity, kFirstCapacity, kLargestCapacity);
    core.stack = reallocate(core.stack, capacity * core.entry_size);
    core.save_area = reallocate(core.save_area, capacity * core.entry_size);
    core.actions = static_cast<pzaction*>(reallocate(core.actions, capacity * sizeof(pzaction)));
    core.capacity = capacity;
  }

  pzentry& saved_entry(size_t index) const {
    return *reinterpret_cast<pzentry*>(static_cast<char*>(core.save_area) +
                                       index * core.entry_size);
  }

  // An entry is saved each time it is overwritten, since its earlier copy may belong to an outer
  // trial. Restoring goes from the newest copy to the oldest.
  void save_entry(int index) const {
    reserve(core.save_count + 1);
    pzentry& copy = saved_entry(core.save_count++);
    context.copy_entry(&copy, &entry(index));
    copy.origin = index;
  }
};

}  // namespace tessel::parse_driver
