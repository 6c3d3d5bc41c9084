#include "regex/match/kept_plan.h"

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

KeptPlan* KeptPlan::create(const Planner& planner, const Circumstances& circumstances) {
  const Plan plan = planner.plan();
  const size_t size = sizeof(KeptPlan) + plan.steps.size_bytes() + plan.tables.size_bytes() +
                      planner.folded_literals().size();
  void* block = ssMemMalloc(size);
  return block == nullptr ? nullptr : new (block) KeptPlan(planner, circumstances);
}

KeptPlan::KeptPlan(const Planner& planner, const Circumstances& circumstances)
    : circumstances_(circumstances), plan_(planner.plan()) {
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

}  // namespace tessel::regex
