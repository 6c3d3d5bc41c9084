// Listing what an image holds: names, abbreviations and the history of a zone.
#include <tesselcore/date.h>
#include <tesselcore/heap.h>
#include <tesselcore/runtime.h>

#include <algorithm>
#include <cstring>

#include "date/value.h"
#include "timezone/rules.h"

namespace tessel::timezone {
namespace {

constexpr ub2 kFirstCapacity = 20;

// The memory context of the main program; null when the runtime cannot start.
lmmctx* main_memory() {
  const lpmctx* program = lpminit();
  return program != nullptr ? program->memory->context : nullptr;
}

// The two listings differ only in how they keep a zone's abbreviations. For each state there is:
//   begin()     prepares the first call
//   remember()  adds an abbreviation unless it is there, and returns whether that was possible
//   kept()      gives one back
//   end()       follows the last name

bool begin(ltzStepAState& state) {
  lmmctx* memory = main_memory();
  if (memory == nullptr) return false;
  state.memory_context = memory;
  state.heap = lmmtophp(memory);
  state.capacity = kFirstCapacity;
  // The list takes room for 20 pointers only; the texts they point to stay in the image.
  state.list = static_cast<const char**>(lmmmalloc(
      memory, lmmtophp(memory), kFirstCapacity * sizeof(char*), 0, __FILE_NAME__, __LINE__));
  return state.list != nullptr;
}

// Clearing `started` lets the next call with this state begin a new listing, whereas a finished
// ltzStepBState goes on returning null.
void end(ltzStepAState& state) {
  lmmfree(static_cast<lmmctx*>(state.memory_context), static_cast<lmmhp*>(state.heap), state.list,
          0);
  state.list = nullptr;
  state.started = 0;
}

bool double_capacity(ltzStepAState& state) {
  // The capacity grows from 20 to 40, 80 and so on up to 40960. Doubling that would not fit in 16
  // bits and is refused.
  if (state.capacity > UINT16_MAX / 2) return false;
  const size_t size = state.capacity * sizeof(char*);
  void* list = lmmrealloc(static_cast<lmmctx*>(state.memory_context),
                          static_cast<lmmhp*>(state.heap), state.list, 2 * size, size, 0);
  // The state still holds the old list here, and remember() then releases it through end().
  if (list == nullptr) return false;
  state.list = static_cast<const char**>(list);
  state.capacity *= 2;
  return true;
}

bool remember(ltzStepAState& state, const char* abbreviation) {
  // This compares addresses, not characters. The list borrows pointers into the image, so the
  // image must outlive the listing, and equal texts stored in two places would count as two
  // abbreviations.
  if (std::count(state.list, state.list + state.abbreviation_count, abbreviation) != 0) return true;
  if (state.abbreviation_count == state.capacity && !double_capacity(state)) {
    end(state);
    return false;
  }
  state.list[state.abbreviation_count++] = abbreviation;
  return true;
}

const char* kept(const ltzStepAState& state, ub2 index) { return state.list[index]; }

bool begin(ltzStepBState&) { return true; }
void end(ltzStepBState&) {}

bool remember(ltzStepBState& state, const char* abbreviation) {
  // The slots hold copies, whose addresses say nothing about the source, so the characters are
  // compared.
  for (ub2 slot = 0; slot < state.abbreviation_count; ++slot) {
    if (std::strcmp(state.slots[slot], abbreviation) == 0) return true;
  }
  const size_t size = std::strlen(abbreviation) + 1;
  // The size includes the terminator, so the longest text that fits has LTZ_STEP_SLOT_SIZE - 1
  // characters. A refusal here makes next_pair() end the whole listing.
  if (state.abbreviation_count == LTZ_STEP_SLOTS || size > LTZ_STEP_SLOT_SIZE) return false;
  std::memcpy(state.slots[state.abbreviation_count++], abbreviation, size);
  return true;
}

// The result points into the state and lasts only until the slots are refilled for the next name.
const char* kept(const ltzStepBState& state, ub2 index) { return state.slots[index]; }

template <typename State>
bool collect_abbreviations(Image image, State& state) {
  const ZoneEntry zone = image.zone(image.name(state.name_position).id);
  for (ub4 index = 0; index < zone.count; ++index) {
    if (!remember(state, image.abbreviation_of(zone.first + index))) return false;
  }
  return true;
}

// Each successful call returns a name and leaves one of its abbreviations in the state. A name
// with three different ones is returned three times: the first call collects them and gives number
// 0, the next two step to 1 and 2, and the fourth moves on to the next name.
template <typename State>
const char* next_pair(const ltzfile* zones, State& state) {
  constexpr ub2 kPastAllNames = UINT16_MAX;
  if (state.started == 0) {
    if (!begin(state)) return nullptr;
    state.started = 1;
    state.name_position = 0;
  } else if (state.name_position == kPastAllNames) {
    return nullptr;
  } else if (++state.abbreviation_position < state.abbreviation_count) {
    state.abbreviation = kept(state, state.abbreviation_position);
    return state.name;
  } else {
    ++state.name_position;
  }
  state.abbreviation_position = 0;
  state.abbreviation_count = 0;
  const char* name = ltzStep(zones, state.name_position);
  // Only a missing name calls end() here. When collect_abbreviations() fails, remember() has
  // already released the list.
  if (name == nullptr) end(state);
  if (name == nullptr || !collect_abbreviations(Image(zones), state)) {
    state.name_position = kPastAllNames;
    return nullptr;
  }
  // A zone without transitions is still listed once, with an empty abbreviation.
  state.abbreviation = state.abbreviation_count != 0 ? kept(state, 0) : "";
  state.name = name;
  return name;
}

struct TransitionRow {
  ldxedate instant;
  ub1 offset_hours;    // plus 20
  ub1 offset_minutes;  // plus 60
  ub1 flag;
};
// The rows lie back to back behind the count, so padding would shift the later ones.
static_assert(sizeof(TransitionRow) == 10);

// Division truncates towards zero, so hours and minutes both carry the sign, and the added
// constants make them positive. An offset of -12600 seconds gives -3 and -30, stored as 17 and 30;
// 19800 gives 5 and 30, stored as 25 and 90. Odd seconds are dropped.
TransitionRow row_of(const Transition& transition) {
  const ldxdate instant = to_ldxdate(transition.time);
  TransitionRow row{{},
                    static_cast<ub1>(transition.offset / 3600 + 20),
                    static_cast<ub1>(transition.offset / 60 % 60 + 60),
                    transition.flag};
  ldxite(nullptr, &instant, &row.instant);
  return row;
}

template <typename Count>
ub4 make_transition_array(const ltzfile* zones, ub2 id, ub1*& array, ub4& size) {
  array = nullptr;
  size = 0;
  ZoneEntry zone;
  // Unlike find_rules(), this looks up the id as given, without primary_id().
  if (const ub4 status = find_zone(zones, id, zone)) return status;
  size = sizeof(Count) + zone.count * sizeof(TransitionRow);
  if (lmmctx* memory = main_memory()) {
    array =
        static_cast<ub1*>(lmmmalloc(memory, lmmtophp(memory), size, 0, __FILE_NAME__, __LINE__));
  }
  if (array == nullptr) return LTZ_TOO_SMALL;
  // A count too large for its type is stored as the type's maximum, though all rows follow. With
  // 300 transitions a ub1 count says 255, while `size` is 1 + 300 * 10 = 3001.
  store_big<Count>(array, static_cast<Count>(std::min<ub4>(zone.count, Count(~Count{0}))));
  for (ub4 index = 0; index < zone.count; ++index) {
    store<TransitionRow>(array + sizeof(Count) + index * sizeof(TransitionRow),
                         row_of(Image(zones).transition(zone.first + index)));
  }
  return LTZ_OK;
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel::timezone;

const char* ltzStep(const ltzfile* zones, ub2 index) {
  const Image image(zones);
  // The header is read only once is_usable() has accepted the image.
  if (!is_usable(zones) || index >= image.header().name_count) return nullptr;
  return image.text(image.name(index).name);
}

const char* ltzStepA(const ltzfile* zones, ltzStepAState* state) {
  return next_pair(zones, *state);
}

const char* ltzStepB(const ltzfile* zones, ltzStepBState* state) {
  return next_pair(zones, *state);
}

ub4 ltzGetTransArray(const ltzfile* zones, ub2 id, ub1** array, ub4* size) {
  return make_transition_array<ub1>(zones, id, *array, *size);
}

ub4 ltzGetTransArrayLarge(const ltzfile* zones, ub2 id, ub1** array, ub4* size) {
  return make_transition_array<ub4>(zones, id, *array, *size);
}

ub4 ltzFreeTransArray(ub1** array) {
  if (array == nullptr || *array == nullptr) return LTZ_OK;
  // The array must go back to the heap that make_transition_array() took it from, which is reached
  // in the same way.
  lmmctx* memory = main_memory();
  const bool freed = memory != nullptr && lmmfree(memory, lmmtophp(memory), *array, 0) == 0;
  return freed ? LTZ_OK : LTZ_TOO_SMALL;
}
