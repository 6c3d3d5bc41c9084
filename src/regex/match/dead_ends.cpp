#include "regex/match/dead_ends.h"

#include <utility>

namespace tessel::regex {
namespace {

constexpr size_t kFirstEntries = 256;
constexpr size_t kMostEntries = size_t{1} << 18;  // both tables then take 8 MB

// A key has the step and the shift state in these bits, and a place or a word's number above them.
constexpr unsigned kStepBits = 10;
static_assert(2 * (LXREG_MAX_PROGRAM_BYTES / sizeof(Arc) + 1) <= size_t{1} << kStepBits);

}  // namespace

DeadEnds::DeadEnds(const lxregmem& memory, std::span<const Step> steps, size_t subject_length,
                   const Path& path)
    : memory_(memory), path_(path), outlooks_(allocate<Outlook>(steps.size())) {
  if (outlooks_ == nullptr) return;
  for (const Step& step : steps) {
    if (step.action != Action::kCheck) continue;
    const uint32_t enough = std::max<uint32_t>(step.lower, 1);
    // Each pass that is not required consumes something, or is the last.
    const bool has_end = step.upper <= enough + subject_length;
    counters_[step.number] = {enough, has_end ? uint32_t(step.upper) : enough};
  }
  look_ahead(steps);
}

DeadEnds::~DeadEnds() {
  free(outlooks_);
  free(recent_.entries);
  free(older_.entries);
}

// Most steps lead to later ones, so going backwards takes few rounds.
void DeadEnds::look_ahead(std::span<const Step> steps) {
  std::fill_n(outlooks_, steps.size(), Outlook());
  for (bool has_changed = true; has_changed;) {
    has_changed = false;
    for (size_t index = steps.size(); index-- > 0;) {
      const Outlook ahead = outlook_from(steps, index);
      has_changed |= !(ahead == std::exchange(outlooks_[index], ahead));
    }
  }
  for (Outlook& ahead : std::span(outlooks_, steps.size())) {
    if (!can_count(ahead)) ahead.add(kUntold);
  }
}

DeadEnds::Outlook DeadEnds::outlook_from(std::span<const Step> steps, size_t index) const {
  const Step& step = steps[index];
  Outlook ahead;
  if (step.action != Action::kAccept && step.action != Action::kNever) {
    ahead = outlooks_[step.target];
  }
  if (step.action == Action::kReset) ahead.remove(step.number);
  if (step.action == Action::kCheck) ahead.add(step.number);
  if (step.action == Action::kBackReference) ahead.add(kUntold);
  if (step.has_alternative) ahead.merge(outlooks_[index + 1]);
  return ahead;
}

// Whether the counters fit into a value.
bool DeadEnds::can_count(const Outlook& ahead) const {
  if (ahead.has(kUntold)) return false;
  uint64_t room = UINT64_MAX;
  ahead.for_each([&](size_t counter) { room /= counters_[counter].highest + uint64_t{1}; });
  return room != 0;
}

uint64_t DeadEnds::count_passes(const Outlook& ahead) const {
  uint64_t passes = 0;
  uint64_t scale = 1;
  ahead.for_each([&](size_t counter) {
    const uint64_t highest = counters_[counter].highest;
    passes += scale * std::min(highest, path_[path_.cell(counter, CounterCell::kValue)]);
    scale *= highest + 1;
  });
  return passes;
}

// Whether a path with the passes `failed` could have done all that one with `passes` can.
bool DeadEnds::covers(const Outlook& ahead, uint64_t failed, uint64_t passes) const {
  bool covers = true;
  ahead.for_each([&](size_t counter) {
    const uint64_t count = counters_[counter].highest + uint64_t{1};
    const uint64_t before = failed % count;
    const uint64_t now = passes % count;
    covers &= before == now || (counters_[counter].enough <= before && before < now);
    failed /= count;
    passes /= count;
  });
  return covers;
}

// For a step with one counter ahead of it at most.
bool DeadEnds::is_known_bit(const Outlook& ahead, uint64_t step_key, size_t offset) {
  uint64_t bit = offset;
  uint64_t covering = 0;  // so many bits before this one
  ahead.for_each([&](size_t counter) {
    const auto [enough, highest] = counters_[counter];
    const uint64_t passes = count_passes(ahead);
    bit = offset * (highest + uint64_t{1}) + passes;
    covering = passes - std::min<uint64_t>(enough, passes);
  });
  const uint64_t key = bit / kWordBits << kStepBits | step_key;
  Entry* entry = entry_for(key, [](uint64_t) { return true; });
  if (entry == nullptr) return false;

  bit %= kWordBits;
  covering = std::min(covering, bit);  // those in another word are let go
  const uint64_t mask = ((uint64_t{2} << covering) - 1) << (bit - covering);
  const bool is_known = (entry->value & mask) != 0;
  entry->value |= uint64_t{1} << bit;
  return is_known;
}

bool DeadEnds::is_known(size_t step, Place place) {
  if (outlooks_ == nullptr || outlooks_[step].has(kUntold)) return false;
  const Outlook& ahead = outlooks_[step];
  const uint64_t step_key = (step + 1) << 1 | (place.shifted ? 1 : 0);
  if (!ahead.has_several()) return is_known_bit(ahead, step_key, place.offset);

  const uint64_t key = place.offset << kStepBits | step_key;
  const uint64_t passes = count_passes(ahead);
  const auto covers_this = [&](uint64_t failed) { return covers(ahead, failed, passes); };
  const auto is_covered = [&](uint64_t failed) { return covers(ahead, passes, failed); };
  if (recent_.find(key, covers_this) != nullptr) return true;
  const bool was_known = older_.find(key, covers_this) != nullptr;
  if (Entry* entry = entry_for(key, is_covered)) entry->value = passes;
  return was_known;
}

template <typename Accept>
DeadEnds::Entry* DeadEnds::Table::find(uint64_t key, Accept accept) const {
  if (size == 0) return nullptr;
  for (size_t index = key * kSpreader >> kWordBits / 2;; ++index) {
    Entry& entry = entries[index & (size - 1)];
    if (entry.key == 0) return nullptr;
    if (entry.key == key && accept(entry.value)) return &entry;
  }
}

DeadEnds::Entry* DeadEnds::Table::add(uint64_t key) {
  size_t index = key * kSpreader >> kWordBits / 2;
  while (entries[index & (size - 1)].key != 0) ++index;
  ++used;
  Entry& entry = entries[index & (size - 1)];
  entry = {key, 0};
  return &entry;
}

// The entry with this key that `accept` takes, in the recent table by now, or a new one. Null if
// there is no memory.
template <typename Accept>
DeadEnds::Entry* DeadEnds::entry_for(uint64_t key, Accept accept) {
  if (Entry* entry = recent_.find(key, accept)) return entry;
  if (4 * recent_.used >= 3 * recent_.size && !make_room()) return nullptr;
  const Entry* old = older_.find(key, accept);
  Entry* entry = recent_.add(key);
  if (old != nullptr) entry->value = old->value;
  return entry;
}

bool DeadEnds::make_room() {
  const size_t size = std::clamp(2 * recent_.size, kFirstEntries, kMostEntries);
  if (older_.size < size) {
    if (auto* entries = allocate<Entry>(size)) {
      free(older_.entries);
      older_ = {entries, size};
    }
  }
  if (older_.size == 0) return false;
  std::swap(recent_, older_);
  std::fill_n(recent_.entries, recent_.size, Entry{});
  recent_.used = 0;
  return true;
}

}  // namespace tessel::regex
