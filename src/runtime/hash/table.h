// An open-addressing table with double hashing over a prime number of slots. A removed entry leaves
// a tombstone until the next resize. The table grows only when it is completely full.
#pragma once

#include <memory>
#include <span>

#include "platform/threads/guards.h"
#include "runtime/hash/keys.h"
#include "runtime/hash/table_core.h"

struct LhtIter {
  uint32_t position;  // the next slot to look at
};

namespace tessel::runtime {

template <typename Keys>
class Table {
 public:
  using Key = typename Keys::Key;

  Table(const Keys& keys, const TableMemory& memory, const TableErrors& errors)
      : keys_(keys), memory_(memory), errors_(errors) {}

  // `Handle` is the public type, which derives from this one.
  template <typename Handle>
  static Handle* create(const Keys& keys, uint32_t size, const TableMemory& memory) {
    TableErrors errors;
    if (!errors.open()) return nullptr;
    if (const uint8_t argument = bad_argument(keys, size, memory); argument != 0) {
      errors.bad_argument(argument);
    } else if (void* block = memory.allocate(errors, sizeof(Handle))) {
      auto* table = new (block) Handle{{keys, memory, errors}};
      if (table->resize(size_index_for(size)) == LHT_OK) return table;
      memory.release(nullptr, block);
    }
    errors.close();
    return nullptr;
  }

  template <typename Visit>
  sword destroy(Visit visit) {
    if (const sword result = clear(visit); result != LHT_OK) return result;
    errors_.close();
    TableMemory(memory_).release(nullptr, this);
    return LHT_OK;
  }

  sword insert(Key key, void* value) {
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    if (count_ == slots_.size()) return errors_.report(LHT_OUT_OF_MEMORY);
    const ProbeStart start = keys_.start(key, slots_.size());
    Slot& slot = *probe(slots_, key, start);
    if (slot.state == kUsed) return errors_.duplicate(slot.value);
    const State before = slot.state;
    slot = {key, kUsed, start.tag, value};
    ++count_;
    if (count_ < slots_.size() || size_index_ == kLargestSizeIndex) return LHT_OK;
    return resize_or_undo(size_index_ + 1, slot, before, count_ - 1);
  }

  sword remove(Key key, void** value) {
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    Slot* slot = count_ == 0 ? nullptr : probe(slots_, key);
    if (slot == nullptr || slot->state != kUsed) return errors_.report(LHT_NOT_FOUND);
    slot->state = kDeleted;
    if (value != nullptr) *value = slot->value;
    --count_;
    if (count_ >= slots_.size() / 4 || size_index_ == kSmallestSizeIndex) return LHT_OK;
    return resize_or_undo(size_index_ - 1, *slot, kUsed, count_ + 1);
  }

  sword search(Key key, void** value) {
    if (value == nullptr) return errors_.bad_argument(3);
    const platform::LockGuard lock(mutex_);
    const Slot* slot = probe(slots_, key);
    if (slot == nullptr || slot->state != kUsed) return errors_.report(LHT_NOT_FOUND);
    *value = slot->value;
    return LHT_OK;
  }

  LhtIter* begin_iteration() {
    void* block = memory_.allocate(errors_, sizeof(LhtIter));
    if (block == nullptr) return nullptr;
    const platform::LockGuard lock(mutex_);
    ++iterations_;
    return new (block) LhtIter{0};
  }

  // Takes no lock: the iteration keeps every change out.
  sword yield(Key* key, void** value, LhtIter* iterator) const {
    if (iterator == nullptr) return errors_.bad_argument(4);
    if (key == nullptr) return errors_.bad_argument(2);
    if (value == nullptr) return errors_.bad_argument(3);
    while (iterator->position < slots_.size()) {
      const Slot& slot = slots_[iterator->position++];
      if (slot.state != kUsed) continue;
      *key = slot.key;
      *value = slot.value;
      return LHT_OK;
    }
    return errors_.report(LHT_NO_MORE);
  }

  sword end_iteration(LhtIter* iterator) {
    if (iterator == nullptr) return errors_.bad_argument(2);
    // Released first: once the count is down, another thread may destroy the table.
    const sword result = memory_.release(&errors_, iterator);
    const platform::LockGuard lock(mutex_);
    --iterations_;
    return result;
  }

 private:
  enum State : uint8_t { kEmpty, kDeleted, kUsed };
  struct Slot {
    Key key;
    State state;
    uint16_t tag;
    void* value;
  };

  static uint8_t bad_argument(const Keys& keys, uint32_t size, const TableMemory& memory) {
    const int unpaired = memory.unpaired_argument();
    if (unpaired >= 0) return Keys::kFirstMemoryArgument + unpaired;
    if (keys.missing_argument() != 0) return keys.missing_argument();
    return size > lhtqPrime[kLargestSizeIndex] ? 2 : 0;
  }

  // The slot that holds the key, or else the one that it would go into: null if all are used.
  Slot* probe(std::span<Slot> slots, Key key) const {
    return probe(slots, key, keys_.start(key, slots.size()));
  }
  Slot* probe(std::span<Slot> slots, Key key, ProbeStart start) const {
    const uint32_t size = slots.size();
    uint32_t position = start.position;
    uint32_t step = 0;  // computed only when the first slot does not decide
    Slot* vacant = nullptr;
    for (uint32_t visited = 0; visited < size; ++visited) {
      Slot& slot = slots[position];
      if (slot.state == kUsed) {
        if (slot.tag == start.tag && keys_.equal(slot.key, key)) return &slot;
      } else {
        if (vacant == nullptr) vacant = &slot;
        if (slot.state == kEmpty) break;
      }
      if (step == 0) step = keys_.step(key, size);
      position += step;
      if (position >= size) position -= size;
    }
    return vacant;
  }

  // The new slots are in use unless size_index_ is unchanged, also when this reports a failure.
  sword resize(uint32_t size_index) {
    const uint32_t size = lhtqPrime[size_index];
    auto* block = static_cast<Slot*>(memory_.allocate(errors_, size * sizeof(Slot)));
    if (block == nullptr) return memory_.allocation_status();
    std::uninitialized_value_construct_n(block, size);
    const std::span<Slot> slots(block, size);
    for (const Slot& old : slots_) {
      if (old.state != kUsed) continue;
      Slot& slot = *probe(slots, old.key);
      if (slot.state == kUsed) {
        memory_.release(nullptr, block);
        return errors_.internal(Keys::kResizeName);
      }
      slot = old;
    }
    Slot* old_block = slots_.data();
    slots_ = slots;
    size_index_ = size_index;
    return old_block == nullptr ? LHT_OK : memory_.release(&errors_, old_block);
  }

  sword resize_or_undo(uint32_t size_index, Slot& changed, State old_state, uint32_t old_count) {
    const sword result = resize(size_index);
    if (size_index_ != size_index) {
      changed.state = old_state;
      count_ = old_count;
    }
    return result;
  }

  template <typename Visit>
  sword clear(Visit visit) {
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    for (const Slot& slot : slots_) {
      const sword result = slot.state == kUsed ? visit(slot.key, slot.value) : 0;
      if (result >= 0) continue;
      errors_.callback_failed(result);
      return result;
    }
    return memory_.release(&errors_, slots_.data());
  }

  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  std::span<Slot> slots_;
  Keys keys_;
  uint32_t size_index_ = 0;
  uint32_t count_ = 0;
  uint32_t iterations_ = 0;
  TableMemory memory_;
  TableErrors errors_;
};

}  // namespace tessel::runtime
