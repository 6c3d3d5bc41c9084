// The store's table of keys: a fixed number of buckets, each a chain in the order of insertion.
#include <utility>

#include "params/store/store.h"

namespace tessel::params {
namespace {

// Finds keys by name through a hash that picks one of a fixed number of chains. Lookup, insertion
// and replacement share find_entry, so they agree on the bucket and on what makes two names equal.
// The table owns its copies of the names but merely points at the keys, which lrmphde therefore
// leaves alone. Calls that change a table go through owner_of, while lrmphse accepts what
// context_of does.
uint32_t hash(std::string_view name) {
  uint32_t value = 0;
  for (const uint8_t byte : name) {
    value = value * 4 + byte;
    // Folds bits 24 to 27 into the low ones, so value stays below 2^24 and the next step cannot
    // overflow. For "ab", 97 * 4 + 98 gives 486, with nothing to fold.
    if (const uint32_t high = value & 0x0F000000) value = (value ^ (high >> 24)) & 0x00FFFFFF;
  }
  return value;
}

// Returns the head by reference, so that chain_append can fill an empty bucket. The bucket count
// must not be zero.
lrmentry*& bucket_of(const lrmtable& table, const char* name) {
  return table.buckets[hash(name) % table.bucket_count];
}

// The hash stops at the first zero byte, while the comparison takes the name up to the context's
// own terminator. Equal names still share a bucket.
lrmentry* find_entry(const lrmctx& context, const lrmtable& table, const char* name) {
  const ByteSpan wanted = bytes_of(context, name);
  lrmentry* entry = bucket_of(table, name);
  while (entry != nullptr && !same_bytes(bytes_of(context, entry->name), wanted)) {
    entry = entry->next;
  }
  return entry;
}

sword check(const lrmctx* context, const lrmtable* table, const char* name) {
  if (name == nullptr) return LRM_TABLE_NO_KEY;
  return context == nullptr || table == nullptr ? LRM_TABLE_MISSING : 0;
}

}  // namespace

lrmkey* find_key(const lrmctx& context, const lrmtable& table, const char* name) {
  const lrmentry* entry = find_entry(context, table, name);
  return entry != nullptr ? entry->key : nullptr;
}

// On failure the key remains the caller's and the table is unchanged.
sword add_key(const lrmctx& context, lrmtable& table, const char* name, lrmkey* key) {
  if (find_entry(context, table, name) != nullptr) return LRM_TABLE_DUPLICATE;
  auto copier = heap_copier(context);
  char* copy = copier.copy_text(name);
  auto* entry = copier.zeroed<lrmentry>();
  if (entry == nullptr) {
    deallocate(context, copy);
    return LRM_TABLE_OUT_OF_MEMORY;
  }
  *entry = {copy, key};
  chain_append(bucket_of(table, name), *entry);
  return 0;
}

}  // namespace tessel::params

using namespace tessel::params;

// The table is returned without being attached to the context; lrmppcr does that for the store.
lrmtable* lrmphcr(lrmhandle* handle, ub4 bucket_count) {
  const lrmctx* context = owner_of(handle);
  auto* table = context != nullptr ? allocate_zeroed<lrmtable>(*context) : nullptr;
  if (table == nullptr) return nullptr;
  *table = {bucket_count, allocate_zeroed<lrmentry*>(*context, bucket_count)};
  if (table->buckets != nullptr) return table;
  deallocate(*context, table);
  return nullptr;
}

sword lrmphde(lrmhandle* handle) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr) return LRM_FAILED;
  // Detached first, so the context does not point at a table that is being freed. Having no table
  // counts as success.
  lrmtable* table = std::exchange(context->table, nullptr);
  if (table == nullptr) return 0;
  bool released = true;
  for (lrmentry* first : std::span(table->buckets, table->bucket_count)) {
    for_each_link(first, [&](lrmentry& entry) {
      // A failed release is noted, but the rest is freed all the same.
      released &= deallocate(*context, entry.name);
      released &= deallocate(*context, &entry);
    });
  }
  released &= deallocate(*context, table->buckets);
  released &= deallocate(*context, table);
  return released ? 0 : LRM_FAILED;
}

sword lrmphin(lrmhandle* handle, lrmtable* table, const char* name, lrmkey* key) {
  if (const sword status = check(owner_of(handle), table, name)) return status;
  return add_key(*handle->context, *table, name, key);
}

sword lrmphse(lrmhandle* handle, const lrmtable* table, const char* name, lrmkey** key) {
  if (const sword status = check(context_of(handle), table, name)) return status;
  const lrmentry* entry = find_entry(*handle->context, *table, name);
  // *key is left untouched when the name is absent.
  if (entry == nullptr) return LRM_TABLE_ABSENT;
  *key = entry->key;
  return 0;
}

// Swaps the pointer in the entry and no more: the former key is not released, and the context's
// key list still refers to it.
sword lrmphcv(lrmhandle* handle, lrmtable* table, const char* name, lrmkey* key) {
  if (const sword status = check(owner_of(handle), table, name)) return status;
  lrmentry* entry = find_entry(*handle->context, *table, name);
  if (entry == nullptr) return LRM_TABLE_ABSENT;
  entry->key = key;
  return 0;
}

// Gives the bucket a name falls into without needing a table: "ab" hashes to 486, so among 100
// buckets it is 86.
sword lrmphhv(const char* name, ub4 bucket_count, ub4* bucket) {
  if (name == nullptr) return LRM_TABLE_NO_KEY;
  if (bucket_count == 0) return LRM_TABLE_MISSING;
  *bucket = hash(name) % bucket_count;
  return 0;
}
