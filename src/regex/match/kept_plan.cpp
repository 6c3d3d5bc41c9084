/*
 * Stores finished plans behind a compiled expression and finds them again for searches in equal
 * circumstances. A searcher claims an entry by a digest; keep() copies the planner's result into
 * one block and publishes it with an atomic exchange. Readers compare the full circumstances and
 * pass over plans of another process. Replaced plans stay linked through `older_` until clear()
 * frees the chain, so no search may still be using them then.
 */
#include "regex/match/kept_plan.h"

#include <bit>

#include "locale/list/object_list.h"

namespace tessel::regex {

Circumstances::Circumstances(const lxregex& regex, const lxhnd& handle, lxcollid its_collation,
                             const lxglo& glo)
    : data(locale::object_list(glo)),
      data_changes(locale::changes_at(data).load(std::memory_order_relaxed)),
      options(regex.flags),
      handle_flags(handle.flags & ~LX_HANDLE_FORMATS_CHANGED),
      handle_options(handle.options),
      collation(its_collation),
      charset_slot(handle.charset_slot),
      language_slot(handle.language_slot),
      sort_slot(handle.sort_slot),
      max_width(handle.max_width),
      shift_in(handle.shift_in),
      shift_out(handle.shift_out) {}

// The width and the shift bytes are left out, so circumstances that differ only there share an
// entry. They don't share a plan, because find() compares all members.
uint64_t Circumstances::digest() const {
  uint64_t digest = 0;
  for (const uint64_t value :
       {uint64_t(reinterpret_cast<uintptr_t>(data)), uint64_t{data_changes}, uint64_t{options},
        uint64_t{handle_flags}, uint64_t{handle_options}, uint64_t{collation},
        uint64_t{charset_slot}, uint64_t{language_slot}, uint64_t{sort_slot}}) {
    digest = std::rotl((digest ^ value) * kSpreader, 32);
  }
  return digest | 1;
}

KeptPlan* KeptPlan::create(const Planner& planner, const Circumstances& circumstances,
                           KeptPlan* older) {
  const Plan plan = planner.plan();
  const size_t size = sizeof(KeptPlan) + plan.steps.size_bytes() + plan.tables.size_bytes() +
                      planner.folded_literals().size();
  void* block = ssMemMalloc(size);
  return block == nullptr ? nullptr : new (block) KeptPlan(planner, circumstances, older);
}

KeptPlan::KeptPlan(const Planner& planner, const Circumstances& circumstances, KeptPlan* older)
    : circumstances_(circumstances), older_(older), plan_(planner.plan()) {
  auto* next = reinterpret_cast<uint8_t*>(this + 1);
  const auto copy = [&]<typename T>(std::span<const T> values) {
    const std::span copied(reinterpret_cast<T*>(next), values.size());
    copy_bytes(next, byte_span(values.data(), values.size_bytes()));
    next += values.size_bytes();
    return copied;
  };
  const std::span<Step> steps = copy(plan_.steps);
  plan_.steps = steps;
  plan_.tables = copy(plan_.tables);
  const ByteSpan folded = planner.folded_literals();
  const ByteSpan literals = copy(folded);
  // A text inside the planner's folded literals is moved to the same offset in the copy: 3 bytes
  // at offset 4 become bytes 4 to 6 of `literals`. Any other text keeps its address, so what it
  // points at must outlive the kept plan.
  const auto move_if_folded = [&](ByteSpan& text) {
    const size_t offset = text.data() - folded.data();  // wraps around if it lies before them
    if (offset < folded.size()) text = literals.subspan(offset, text.size());
  };
  for (Step& step : steps) move_if_folded(step.text);
  for (ByteSpan& literal : plan_.required) move_if_folded(literal);
  move_if_folded(plan_.prefix);
  recent_.clear();
  plan_.recent = &recent_;
}

void PlanKeeper::Entry::keep(const Planner& planner, const Circumstances& circumstances) {
  KeptPlan* latest = plan_.load(std::memory_order_acquire);
  // Written before the exchange publishes the plan, so that own_plan(), which loads the pointer
  // with acquire, sees the mark that belongs to it.
  if (latest == nullptr) process_ = platform::process_mark();
  KeptPlan* plan = KeptPlan::create(planner, circumstances, latest);
  // Another thread may have been faster.
  if (plan != nullptr && !plan_.compare_exchange_strong(latest, plan)) destroy(plan);
}

const Plan* PlanKeeper::find(const Circumstances& circumstances) const {
  for (const Entry& entry : entries_) {
    const KeptPlan* kept = entry.own_plan();
    if (kept != nullptr && kept->circumstances() == circumstances) return &kept->plan();
  }
  return nullptr;
}

PlanKeeper::Entry* PlanKeeper::entry_for(const Circumstances& circumstances) {
  // The shift leaves the lowest bit of the digest alone. As that bit is set, `user` can't be 0,
  // which marks a free entry.
  const uint64_t user = circumstances.digest() ^ platform::process_mark() << 1;
  for (Entry& entry : entries_) {
    uint64_t known = entry.user_.load(std::memory_order_relaxed);
    // If another thread claims the entry first, the failed exchange puts its value into `known`,
    // and the next line still recognises the same user.
    if (known == 0 && entry.user_.compare_exchange_strong(known, user)) return &entry;
    if (known == user) return &entry;
  }
  return nullptr;
}

void PlanKeeper::clear() {
  for (Entry& entry : entries_) {
    for (KeptPlan* plan = entry.own_plan(); plan != nullptr;) {
      destroy(std::exchange(plan, plan->older()));
    }
    entry.plan_ = nullptr;
  }
  self_ = nullptr;
}

}  // namespace tessel::regex
