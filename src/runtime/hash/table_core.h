// What hash tables have in common whatever their keys: memory, error reports and sizes.
#pragma once

#include <tesselcore/errors.h>
#include <tesselcore/hash_table.h>

namespace tessel::runtime {

// Indexes of lhtqPrime.
inline constexpr uint32_t kSmallestSizeIndex = 3;
inline constexpr uint32_t kLargestSizeIndex = 25;

// The index for a table of at least `requested` slots, of which there must be one.
uint32_t size_index_for(uint32_t requested);

// The facility LHT on the runtime's main handle. Each report returns the status that it is given.
class TableErrors {
 public:
  // Starts the runtime if need be. False when that or the facility cannot be had.
  bool open();
  void close();

  sword report(sword status) const {
    if (handle_->active != 0) record(status, LSFEND);
    return status;
  }
  [[gnu::cold]] sword bad_argument(uint8_t number) const;
  [[gnu::cold]] sword callback_failed(int32_t result) const;
  [[gnu::cold]] sword duplicate(void* stored_value) const;
  [[gnu::cold]] sword internal(const char* routine) const;

  // The report of an operation that was given no table.
  [[gnu::cold]] static sword missing_table();

 private:
  [[gnu::cold]] void record(sword status, ...) const;

  lpmctx* handle_ = nullptr;
  lemfacility* facility_ = nullptr;
};

// Where a table's memory comes from, as Create is told.
struct TableMemory {
  lmmctx* heap_context;
  lmmhp* heap;
  LhtAllocate allocate_function;
  LhtRelease release_function;
  void* context;

  // Which of the first four is given without its partner, counted from 0; or -1 if they can serve.
  int unpaired_argument() const;

  // Null after reporting allocation_status().
  void* allocate(const TableErrors& errors, uint32_t size) const;
  sword allocation_status() const;

  // Returns LHT_OK or a failure, which is reported unless `errors` is null.
  sword release(const TableErrors* errors, void* block) const;

 private:
  bool uses_functions() const {
    return allocate_function != nullptr && release_function != nullptr;
  }
};

}  // namespace tessel::runtime
