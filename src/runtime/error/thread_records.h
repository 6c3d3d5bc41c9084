// The error records of all threads in one list, oldest first. A walk sees one thread's, newest
// first, and may delete the record that it stands on:
//
//   for (Record& record : list.of(thread)) ...
//
// A record has the members `links`, `thread` and `is_left_behind`. The list owns them; its user
// holds a lock. Records of threads that have ended, which nobody can reach, are freed in time.
#pragma once

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/intrusive_list.h"
#include "base/owned_memory.h"
#include "base/owned_text.h"
#include "platform/threads/native_thread.h"

namespace tessel::runtime {

template <typename Record>
class ThreadRecords {
  using List = IntrusiveList<Record, &Record::links>;

 public:
  class Walk {
   public:
    Walk(Record* from, platform::ThreadNumber thread) : thread_(thread) { stand_on(seek(from)); }
    Walk begin() const { return *this; }
    std::nullptr_t end() const { return nullptr; }
    bool operator==(std::nullptr_t) const { return record_ == nullptr; }
    Record& operator*() const { return *record_; }
    void operator++() { stand_on(older_); }

    Record* newest() const { return record_; }
    // The n-th newest, counted from 1, or null.
    Record* nth(uint32_t n) const {
      for (Record& record : *this) {
        if (--n == 0) return &record;
      }
      return nullptr;
    }

   private:
    Record* seek(Record* from) const {
      while (from != nullptr && from->thread != thread_) from = List::previous(*from);
      return from;
    }
    void stand_on(Record* record) {
      record_ = record;
      older_ = record == nullptr ? nullptr : seek(List::previous(*record));
    }

    platform::ThreadNumber thread_;
    Record* record_;
    Record* older_;
  };

  ~ThreadRecords() {
    for (Record& record : list_) destroy(&record);
  }

  Walk of(platform::ThreadNumber thread) const { return {list_.last(), thread}; }
  static Walk older_than(const Record& record) { return {List::previous(record), record.thread}; }

  // Needs no lock: a thread that has records always sees them counted.
  bool surely_none() const { return count_.load(std::memory_order_relaxed) == 0; }

  void add(Owned<Record> record) {
    if (count_ >= sweep_at_) sweep();
    list_.push_back(*record.release());
    ++count_;
  }
  void erase(Record& record) {
    list_.remove(record);
    destroy(&record);
    --count_;
  }

 private:
  static constexpr uint32_t kSweepInterval = 64;

  // A thread that is just ending may still read its records, so they outlive one more sweep. Most
  // records follow another of their thread, about which the system is asked once.
  void sweep() {
    platform::ThreadNumber thread = platform::kNoThread;
    bool has_ended = false;
    for (Record& record : list_) {
      if (record.thread != thread) has_ended = platform::has_ended(record.thread);
      thread = record.thread;
      if (has_ended && std::exchange(record.is_left_behind, true)) erase(record);
    }
    sweep_at_ = count_ + std::max(count_ / 2, kSweepInterval);
  }

  List list_;
  std::atomic<uint32_t> count_ = 0;
  uint32_t sweep_at_ = kSweepInterval;
};

// The names under which an error is recorded. Each record has its own copy.
struct FacilityNames {
  OwnedText product;
  OwnedText facility;

  [[nodiscard]] bool assign(const char* product_name, const char* facility_name) {
    return product.assign(product_name) && facility.assign(facility_name);
  }
  [[nodiscard]] bool assign(const FacilityNames& other) {
    return product.assign(other.product.view()) && facility.assign(other.facility.view());
  }
  bool are(std::string_view product_name, std::string_view facility_name) const {
    return product.view() == product_name && facility.view() == facility_name;
  }
};

// Copies one of a record's names for a caller: the bytes copied, or -1.
template <typename Record>
int32_t copy_name(const Record* record, OwnedText FacilityNames::*name, char* buffer,
                  int32_t size) {
  if (record == nullptr || buffer == nullptr || size <= 0) return -1;
  return static_cast<int32_t>((record->names.*name).copy_to(buffer, size));
}

}  // namespace tessel::runtime
