// The three families of entry points over the one table.
#include "runtime/hash/keys.h"
#include "runtime/hash/table.h"

using namespace tessel::runtime;

struct LhtStr : Table<StringKeys> {};
struct LhtInt : Table<IntegerKeys> {};
struct LhtArb : Table<ArbitraryKeys> {};

namespace {

template <typename Handle, typename Visit>
sword destroy_table(Handle* table, Visit visit, void* context) {
  if (table == nullptr) return TableErrors::missing_table();
  return table->destroy([=](auto key, void* value) {
    if (visit == nullptr) return 0;
    if constexpr (std::is_same_v<Handle, LhtStr>) {
      return visit(context, const_cast<char*>(key), value);  // so that it may free the key
    } else {
      return visit(context, key, value);
    }
  });
}

template <typename Handle>
LhtIter* begin_iteration(Handle* table) {
  if (table != nullptr) return table->begin_iteration();
  TableErrors::missing_table();
  return nullptr;
}

}  // namespace

LhtStr* LhtStrCreate(LhtStrHash hash, void* hash_context, ub4 size, LhtStrCompare compare,
                     void* compare_context, lmmctx* heap_context, lmmhp* heap, LhtAllocate allocate,
                     LhtRelease release, void* memory_context) {
  return LhtStr::create<LhtStr>({hash, hash_context, compare, compare_context}, size,
                                {heap_context, heap, allocate, release, memory_context});
}

LhtInt* LhtIntCreate(LhtIntHash hash, void* hash_context, ub4 size, lmmctx* heap_context,
                     lmmhp* heap, LhtAllocate allocate, LhtRelease release, void* memory_context) {
  return LhtInt::create<LhtInt>({hash, hash_context}, size,
                                {heap_context, heap, allocate, release, memory_context});
}

LhtArb* LhtArbCreate(LhtArbHash hash, void* hash_context, ub4 size, LhtArbCompare compare,
                     void* compare_context, lmmctx* heap_context, lmmhp* heap, LhtAllocate allocate,
                     LhtRelease release, void* memory_context) {
  return LhtArb::create<LhtArb>({hash, hash_context, compare, compare_context}, size,
                                {heap_context, heap, allocate, release, memory_context});
}

sword LhtStrDestroy(LhtStr* table, LhtStrVisit visit, void* context) {
  return destroy_table(table, visit, context);
}

sword LhtIntDestroy(LhtInt* table, LhtIntVisit visit, void* context) {
  return destroy_table(table, visit, context);
}

sword LhtArbDestroy(LhtArb* table, LhtArbVisit visit, void* context) {
  return destroy_table(table, visit, context);
}

sword LhtStrInsert(LhtStr* table, const char* key, void* value) {
  return table != nullptr ? table->insert(key, value) : TableErrors::missing_table();
}

sword LhtIntInsert(LhtInt* table, ub4 key, void* value) {
  return table != nullptr ? table->insert(key, value) : TableErrors::missing_table();
}

sword LhtArbInsert(LhtArb* table, void* key, void* value) {
  return table != nullptr ? table->insert(key, value) : TableErrors::missing_table();
}

sword LhtStrRemove(LhtStr* table, const char* key, void** value) {
  return table != nullptr ? table->remove(key, value) : TableErrors::missing_table();
}

sword LhtIntRemove(LhtInt* table, ub4 key, void** value) {
  return table != nullptr ? table->remove(key, value) : TableErrors::missing_table();
}

sword LhtArbRemove(LhtArb* table, void* key, void** value) {
  return table != nullptr ? table->remove(key, value) : TableErrors::missing_table();
}

sword LhtStrSearch(LhtStr* table, const char* key, void** value) {
  return table != nullptr ? table->search(key, value) : TableErrors::missing_table();
}

sword LhtIntSearch(LhtInt* table, ub4 key, void** value) {
  return table != nullptr ? table->search(key, value) : TableErrors::missing_table();
}

sword LhtArbSearch(LhtArb* table, void* key, void** value) {
  return table != nullptr ? table->search(key, value) : TableErrors::missing_table();
}

LhtIter* LhtStrBeginIter(LhtStr* table) { return begin_iteration(table); }
LhtIter* LhtIntBeginIter(LhtInt* table) { return begin_iteration(table); }
LhtIter* LhtArbBeginIter(LhtArb* table) { return begin_iteration(table); }

sword LhtStrYield(LhtStr* table, const char** key, void** value, LhtIter* iterator) {
  return table != nullptr ? table->yield(key, value, iterator) : TableErrors::missing_table();
}

sword LhtIntYield(LhtInt* table, ub4* key, void** value, LhtIter* iterator) {
  return table != nullptr ? table->yield(key, value, iterator) : TableErrors::missing_table();
}

sword LhtArbYield(LhtArb* table, void** key, void** value, LhtIter* iterator) {
  return table != nullptr ? table->yield(key, value, iterator) : TableErrors::missing_table();
}

sword LhtStrEndIter(LhtStr* table, LhtIter* iterator) {
  return table != nullptr ? table->end_iteration(iterator) : TableErrors::missing_table();
}

sword LhtIntEndIter(LhtInt* table, LhtIter* iterator) {
  return table != nullptr ? table->end_iteration(iterator) : TableErrors::missing_table();
}

sword LhtArbEndIter(LhtArb* table, LhtIter* iterator) {
  return table != nullptr ? table->end_iteration(iterator) : TableErrors::missing_table();
}
