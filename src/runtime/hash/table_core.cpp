/*
 * Picks slot counts for hash tables, gets and returns their memory, and turns failures into status
 * codes that are also recorded on the runtime's handle. TableMemory chooses between callbacks, a
 * heap and the system anew on each call, and passes what goes wrong to a TableErrors. That object
 * needs a successful open() before its first report, because reporting reads the handle stored
 * there.
 */
#include "runtime/hash/table_core.h"

#include <tesselcore/system_memory.h>

#include "runtime/error/mark_rule.h"

const ub4 lhtqPrime[26] = {0,       2,       5,       11,       17,      37,     67,
                           131,     257,     521,     1031,     2053,    4099,   8209,
                           16411,   32771,   65537,   131101,   262147,  524309, 1048583,
                           2097169, 4194319, 8388617, 16777259, 33554467};

namespace tessel::runtime {
namespace {

constexpr uint32_t kDefaultSizeIndex = 9;
constexpr uint32_t kFatalMessage = 4;
constexpr uint32_t kDuplicateInResize = 1;  // the only internal-error code

}  // namespace

// Walks up from index 3, so a request for 1 slot gets 11, and 100 gets index 7 with 131 slots; 0
// means index 9, 521 slots. The loop has no bound of its own, so a request must not exceed the
// last entry, 33554467.
uint32_t size_index_for(uint32_t requested) {
  if (requested == 0) return kDefaultSizeIndex;
  uint32_t index = kSmallestSizeIndex;
  while (lhtqPrime[index] < requested) ++index;
  return index;
}

bool TableErrors::open() {
  handle_ = lpminit();
  if (handle_ == nullptr) return false;
  facility_ = lemfaa(handle_->errors->context, nullptr, LEM_CORE_PRODUCT, "LHT", -LHT_INTERNAL,
                     kFatalMessage);
  return facility_ != nullptr;
}

void TableErrors::close() { lemfaf(handle_->errors->context, facility_); }

sword TableErrors::bad_argument(uint8_t number) const {
  record(LHT_BAD_ARGUMENT, LSFUB1, &number, LSFEND);
  return LHT_BAD_ARGUMENT;
}

sword TableErrors::callback_failed(int32_t result) const {
  record(LHT_CALLBACK_FAILED, LSFSB4, &result, LSFEND);
  return LHT_CALLBACK_FAILED;
}

sword TableErrors::duplicate(void* stored_value) const {
  record(LHT_DUPLICATE, LSFDVOID, stored_value, LSFEND);
  return LHT_DUPLICATE;
}

sword TableErrors::internal(const char* routine) const {
  record(LHT_INTERNAL, LSFTXTP, routine, LSFEND);
  return LHT_INTERNAL;
}

sword TableErrors::missing_table() {
  TableErrors errors;
  if (errors.open()) {
    errors.bad_argument(1);
    errors.close();
  }
  return LHT_BAD_ARGUMENT;
}

void TableErrors::record(sword status, ...) const {
  // An inactive handle records nothing, but the callers still return their status.
  if (handle_->active == 0) return;
  const ErrorReport report{facility_, static_cast<uint32_t>(-status),
                           status == LHT_INTERNAL ? kDuplicateInResize : 0};
  bool marked = false;
  va_list arguments;
  va_start(arguments, status);
  record_failure(handle_->error_environment, report, &marked, arguments);
  va_end(arguments);
}

// A full pair of functions wins; failing that, a heap pair that is wholly set or wholly null will
// do. Otherwise a lone function is named first: a heap context with only an allocate function
// gives 2, a heap context alone gives 0.
int TableMemory::unpaired_argument() const {
  if (uses_functions() || (heap_context == nullptr) == (heap == nullptr)) return -1;
  if (allocate_function != nullptr) return 2;
  if (release_function != nullptr) return 3;
  return heap_context != nullptr ? 0 : 1;
}

sword TableMemory::allocation_status() const {
  return uses_functions() ? LHT_CALLBACK_FAILED : LHT_OUT_OF_MEMORY;
}

void* TableMemory::allocate(const TableErrors& errors, uint32_t size) const {
  if (uses_functions()) {
    void* block = allocate_function(context, size);
    if (block == nullptr) errors.callback_failed(0);
    return block;
  }
  void* block =
      heap != nullptr ? lmmmalloc(heap_context, heap, size, 0, nullptr, 0) : ssMemMalloc(size);
  if (block == nullptr) errors.report(LHT_OUT_OF_MEMORY);
  return block;
}

// Chooses by the same fields as allocate(), so they must not change while a block is out.
sword TableMemory::release(const TableErrors* errors, void* block) const {
  if (uses_functions()) {
    if (release_function(context, block) >= 0) return LHT_OK;
    return errors != nullptr ? errors->callback_failed(-1) : LHT_CALLBACK_FAILED;
  }
  if (heap == nullptr) {
    ssMemFree(block);
    return LHT_OK;
  }
  if (lmmfree(heap_context, heap, block, 0) == 0) return LHT_OK;
  return errors != nullptr ? errors->report(LHT_OUT_OF_MEMORY) : LHT_OUT_OF_MEMORY;
}

}  // namespace tessel::runtime
