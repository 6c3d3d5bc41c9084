// An open-addressing table with double hashing over a prime number of slots. A removed entry leaves
// a tombstone, which probes pass over; once few slots are empty for tombstones, the entries are put
// anew into the same slots. The table grows only when it is completely full.
#pragma once

#include <algorithm>
#include <new>
#include <utility>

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
    const Digest digest = keys_.digest(key);
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    if (count_ == slots_.size) return errors_.report(LHT_OUT_OF_MEMORY);
    const uint32_t at = probe(slots_, key, digest);
    if (slots_.is_used(at)) return errors_.duplicate(slots_.entries[at].value);
    const Mark before = set_mark(at, used_mark(digest));
    slots_.entries[at] = {key, value};
    ++count_;
    if (count_ == slots_.size && size_index_ != kLargestSizeIndex) {
      return resize_or_undo(size_index_ + 1, at, before, count_ - 1);
    }
    limit_tombstones();
    return LHT_OK;
  }

  sword remove(Key key, void** value) {
    const Digest digest = keys_.digest(key);
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    const uint32_t at = count_ == 0 ? kNowhere : probe(slots_, key, digest);
    if (at == kNowhere || !slots_.is_used(at)) return report_miss();
    const Mark before = set_mark(at, kDeleted);
    if (value != nullptr) *value = slots_.entries[at].value;
    --count_;
    if (count_ >= slots_.size / 4 || size_index_ == kSmallestSizeIndex) return LHT_OK;
    return resize_or_undo(size_index_ - 1, at, before, count_ + 1);
  }

  sword search(Key key, void** value) {
    if (value == nullptr) return errors_.bad_argument(3);
    const Digest digest = keys_.digest(key);
    const platform::LockGuard lock(mutex_);
    const uint32_t at = probe(slots_, key, digest);
    if (at == kNowhere || !slots_.is_used(at)) return report_miss();
    *value = slots_.entries[at].value;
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
    while (iterator->position < slots_.size) {
      const uint32_t at = iterator->position++;
      if (!slots_.is_used(at)) continue;
      *key = slots_.entries[at].key;
      *value = slots_.entries[at].value;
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
  // A slot's state and, when it is used, some of its key's tag.
  enum Mark : uint8_t { kEmpty, kDeleted, kMisplaced, kUsed = 0x80 };
  static Mark used_mark(Digest digest) { return static_cast<Mark>(kUsed | digest.tag); }

  struct Entry {
    Key key;
    void* value;
  };

  // One block. The marks lie together behind the entries, so that they stay in the cache and a
  // probe seldom looks at any entry but the one that it seeks.
  struct Slots {
    Entry* entries = nullptr;
    Mark* marks = nullptr;
    uint32_t size = 0;

    bool is_used(uint32_t at) const { return marks[at] >= kUsed; }
  };
  static constexpr uint32_t kNowhere = UINT32_MAX;

  static uint8_t bad_argument(const Keys& keys, uint32_t size, const TableMemory& memory) {
    const int unpaired = memory.unpaired_argument();
    if (unpaired >= 0) return Keys::kFirstMemoryArgument + unpaired;
    if (keys.missing_argument() != 0) return keys.missing_argument();
    return size > lhtqPrime[kLargestSizeIndex] ? 2 : 0;
  }

  uint32_t first_slot(Key key, Digest digest, uint32_t size) const {
    return keys_.hash != nullptr ? keys_.hash(keys_.hash_context, key, size) % size
                                 : digest.position(size);
  }

  // The slot that holds the key, or else the one that it would go into: kNowhere if all are used.
  [[gnu::always_inline]] uint32_t probe(const Slots& slots, Key key, Digest digest) const {
    const uint32_t size = slots.size;
    uint32_t at = first_slot(key, digest, size);
    uint32_t step = 0;  // computed only when the first slot does not decide
    uint32_t vacant = kNowhere;
    for (uint32_t visited = 0; visited < size; ++visited) {
      const Mark mark = slots.marks[at];
      if (mark == used_mark(digest) && keys_.equal(slots.entries[at].key, key)) return at;
      if (mark < kUsed && vacant == kNowhere) vacant = at;
      if (mark == kEmpty) break;
      if (step == 0) step = keys_.step(key, size);
      at += step;
      if (at >= size) at -= size;
    }
    return vacant;
  }

  // Returns the former mark.
  Mark set_mark(uint32_t at, Mark mark) {
    const Mark before = std::exchange(slots_.marks[at], mark);
    tombstones_ += (mark == kDeleted ? 1 : 0) - (before == kDeleted ? 1 : 0);
    return before;
  }

  sword report_miss() {
    if (iterations_ == 0) limit_tombstones();
    return errors_.report(LHT_NOT_FOUND);
  }

  // Drops them once they are most of the slots without an entry, so that the removals since the
  // last time pay for the work. In a table that is nearly full it would cost more than long misses.
  void limit_tombstones() {
    const uint32_t vacant = slots_.size - count_;
    const uint32_t few = std::clamp(64U, slots_.size / 64, slots_.size / 16);
    if (4 * tombstones_ > 3 * vacant && vacant > few) [[unlikely]] {
      place_anew();
    }
  }

  // Each entry goes to the first slot on its way that none has been put into so far. One that waits
  // there is taken up next.
  [[gnu::noinline]] void place_anew() {
    const auto [entries, marks, size] = slots_;
    for (uint32_t at = 0; at < size; ++at) marks[at] = slots_.is_used(at) ? kMisplaced : kEmpty;
    for (uint32_t at = 0; at < size;) {
      if (marks[at] != kMisplaced) {
        ++at;
        continue;
      }
      const Key key = entries[at].key;
      const Digest digest = keys_.digest(key);
      uint32_t place = first_slot(key, digest, size);
      if (slots_.is_used(place)) {
        const uint32_t step = keys_.step(key, size);
        while (slots_.is_used(place)) place = (place + step) % size;
      }
      std::swap(entries[at], entries[place]);
      marks[at] = marks[place];
      marks[place] = used_mark(digest);
    }
    tombstones_ = 0;
  }

  // The new slots are in use unless size_index_ is unchanged, also when this reports a failure.
  sword resize(uint32_t size_index) {
    const uint32_t size = lhtqPrime[size_index];
    auto* block =
        static_cast<Entry*>(memory_.allocate(errors_, size * (sizeof(Entry) + sizeof(Mark))));
    if (block == nullptr) return memory_.allocation_status();
    const Slots slots{block, reinterpret_cast<Mark*>(block + size), size};
    std::fill_n(slots.marks, size, kEmpty);
    for (uint32_t old = 0; old < slots_.size; ++old) {
      if (!slots_.is_used(old)) continue;
      const Entry& entry = slots_.entries[old];
      const uint32_t at = probe(slots, entry.key, keys_.digest(entry.key));
      if (slots.is_used(at)) {
        memory_.release(nullptr, block);
        return errors_.internal(Keys::kResizeName);
      }
      slots.entries[at] = entry;
      slots.marks[at] = slots_.marks[old];
    }
    Entry* old_block = std::exchange(slots_, slots).entries;
    size_index_ = size_index;
    tombstones_ = 0;
    return old_block == nullptr ? LHT_OK : memory_.release(&errors_, old_block);
  }

  sword resize_or_undo(uint32_t size_index, uint32_t changed, Mark old_mark, uint32_t old_count) {
    const sword result = resize(size_index);
    if (size_index_ != size_index) {
      set_mark(changed, old_mark);
      count_ = old_count;
    }
    return result;
  }

  template <typename Visit>
  sword clear(Visit visit) {
    const platform::LockGuard lock(mutex_);
    if (iterations_ != 0) return errors_.report(LHT_ITERATING);
    for (uint32_t at = 0; at < slots_.size; ++at) {
      const Entry& entry = slots_.entries[at];
      const sword result = slots_.is_used(at) ? visit(entry.key, entry.value) : 0;
      if (result >= 0) continue;
      errors_.callback_failed(result);
      return result;
    }
    return memory_.release(&errors_, slots_.entries);
  }

  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  Slots slots_;
  Keys keys_;
  uint32_t size_index_ = 0;
  uint32_t count_ = 0;
  uint32_t tombstones_ = 0;
  uint32_t iterations_ = 0;
  TableMemory memory_;
  TableErrors errors_;
};

}  // namespace tessel::runtime
