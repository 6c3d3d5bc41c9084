#include "regex/match/kept_plan.h"

#include "locale/list/object_list.h"

namespace tessel::regex {
namespace {

// Most programs need fewer tables than two for each arc. One that needs more than this keeps none.
constexpr size_t kMostTables = 64;

size_t room_for(size_t program_length) {
  const size_t steps = program_length / sizeof(Arc);
  const size_t folded_literals = 2 * program_length;
  return steps * sizeof(Step) + std::min(2 * steps + 2, kMostTables) * sizeof(Verdicts) +
         folded_literals;
}

// Hands out a block piece by piece.
class Room {
 public:
  Room(void* start, size_t size) : next_(static_cast<uint8_t*>(start)), left_(size) {}

  // A copy of the values, which are plain ones; null if there is no room for it.
  template <typename T>
  T* copy(std::span<const T> values) {
    if (values.size_bytes() > left_) return nullptr;
    uint8_t* place = next_;
    copy_bytes(place, byte_span(values.data(), values.size_bytes()));
    next_ += values.size_bytes();
    left_ -= values.size_bytes();
    return reinterpret_cast<T*>(place);
  }

 private:
  uint8_t* next_;
  size_t left_;
};

}  // namespace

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

size_t KeptPlan::size_with_program(size_t program_length) {
  return program_length + kAlignment + sizeof(KeptPlan) + room_for(program_length);
}

void KeptPlan::prepare(lxregex& regex) {
  static_assert(alignof(KeptPlan) <= kAlignment);
  regex.reserved = new (place_in(regex)) KeptPlan(room_for(regex.program_length));
}

void KeptPlan::keep(const Planner& planner, const Circumstances& circumstances) {
  plan_ = planner.plan();
  Room room(this + 1, room_);
  Step* steps = room.copy(plan_.steps);
  const Verdicts* tables = room.copy(plan_.tables);
  const ByteSpan folded = planner.folded_literals();
  const uint8_t* literals = room.copy(folded);
  if (steps == nullptr || tables == nullptr || literals == nullptr) return;

  if (!folded.empty()) {
    for (Step& step : std::span(steps, plan_.steps.size())) {
      if (step.action != Action::kLiteral) continue;
      step.text = {literals + (step.text.data() - folded.data()), step.text.size()};
    }
  }
  plan_.steps = {steps, plan_.steps.size()};
  plan_.tables = {tables, plan_.tables.size()};
  recent_.clear();
  plan_.recent = &recent_;
  circumstances_ = circumstances;
  is_kept_.store(true, std::memory_order_release);
}

}  // namespace tessel::regex
