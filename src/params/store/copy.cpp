// Copies of a store in the caller's memory. Each block is linked in before it is filled, so that
// half a copy can be freed like a whole one.
#include "params/store/store.h"

namespace tessel::params {
namespace {

// Duplicates a store into blocks taken from a caller's callback, and releases such a copy through
// another callback. A StoreCopier walks the source table bucket by bucket, so bucket positions
// come out as in the source, and then rebuilds the key list by looking up the names in the table
// just copied. A failure is not passed back step by step: it is remembered, stops further links
// from being added, and is read from status() at the end. What was built until then is still
// handed out, so that lrmfrc can release it after an error too.
struct CallersMemory {
  lrmallocate allocate;
  void* argument;

  void* operator()(size_t size) const { return allocate(argument, static_cast<ub4>(size)); }
};

class StoreCopier {
 public:
  StoreCopier(const lrmctx& source, CallersMemory memory)
      : source_(source), copier_(source, memory) {}

  sword status() const {
    if (copier_.failed()) return LRM_ERROR_OUT_OF_MEMORY;
    return met_unknown_kind_ ? LRM_ERROR_WRONG_KIND : 0;
  }

  lrmhandle* copy_handle() {
    auto* handle = copier_.zeroed<lrmhandle>();
    auto* context = copier_.zeroed<lrmctx>();
    // Testing the context alone counts on a copier that gives null after its first failure, since
    // the handle is dereferenced next.
    if (context == nullptr) return handle;
    handle->context = context;
    // What is not set here stays zero, is_owner among it, so lrmcpc on such a copy does not end
    // its source.
    context->loading = source_.loading;
    context->answered_request = source_.answered_request;
    context->terminator_width = source_.terminator_width;
    if (source_.table != nullptr) context->table = copier_.zeroed<lrmtable>();
    if (context->table != nullptr) copy_table(*source_.table, *context->table);
    // Must follow the table, because the nodes take their keys from the copied entries.
    copy_key_list(*context);
    return handle;
  }

  void copy_table(const lrmtable& table, lrmtable& copy) {
    copy.buckets = copier_.zeroed<lrmentry*>(table.bucket_count);
    // Without the array the count stays zero, so neither this loop nor release_table touches a
    // null array.
    copy.bucket_count = copy.buckets != nullptr ? table.bucket_count : 0;
    for (ub4 bucket = 0; bucket < copy.bucket_count; ++bucket) {
      for_each_link(table.buckets[bucket],
                    [&](const lrmentry& entry) { copy_entry(entry, copy.buckets[bucket]); });
    }
  }

 private:
  // Null after any failure.
  template <typename Link>
  Link* append_to(Link*& chain) {
    // Asks status() and not just the copier, so an unknown kind stops the copying as well.
    Link* link = status() == 0 ? copier_.zeroed<Link>() : nullptr;
    if (link != nullptr) chain_append(chain, *link);
    return link;
  }

  void copy_entry(const lrmentry& entry, lrmentry*& chain) {
    lrmentry* copy = append_to(chain);
    if (copy == nullptr) return;
    copy->name = copier_.copy_text(entry.name);
    copy->key = copier_.zeroed<lrmkey>();
    // The entry is linked already and stays without a key, which release_table allows for.
    if (copy->key == nullptr) return;
    copy->key->name = copier_.copy_text(entry.key->name);
    for_each_link(entry.key->values,
                  [&](const lrmvalue& value) { copy_value(value, copy->key->values); });
  }

  void copy_value(const lrmvalue& value, lrmvalue*& chain) {
    lrmvalue* copy = append_to(chain);
    if (copy == nullptr) return;
    copy->source = value.source;
    copy->kind = value.kind;
    copy->source_name_length = value.source_name_length;
    copy->qualifier = copier_.copy_text(value.qualifier);
    copy->source_name = copier_.copy_text(byte_span(value.source_name, value.source_name_length));
    copy->comment = copier_.copy_text(value.comment);
    // A plain assignment cannot clear an earlier true: append_to then gives null, and no later
    // value gets this far.
    met_unknown_kind_ = !is_known_kind(value.kind);
    if (!met_unknown_kind_) copy->value = copier_.copy(shape_of(source_, value.kind, value.value));
  }

  void copy_key_list(lrmctx& copy) {
    // Points at the link to fill next, first the list head and then the last node's next, which
    // keeps the source's order without walking the list again.
    lrmkeynode** end = &copy.keys;
    for (const lrmkeynode* node = source_.keys; node != nullptr; node = node->next) {
      *end = status() == 0 ? copier_.zeroed<lrmkeynode>() : nullptr;
      // A failure while copying the table also ends the list here, before copy.table is
      // dereferenced or searched for a key it lacks.
      if (*end == nullptr) return;
      (*end)->key = find_key(copy, *copy.table, node->key->name);
      end = &(*end)->next;
    }
  }

  const lrmctx& source_;
  Copier<CallersMemory> copier_;
  bool met_unknown_kind_ = false;
};

// Frees what hangs on an entry before the entry itself. Entries are freed during the visit, so
// for_each_link has to read the next link beforehand.
template <typename Release>
void release_table(lrmtable& table, Release release) {
  for (lrmentry* first : std::span(table.buckets, table.bucket_count)) {
    for_each_link(first, [&](lrmentry& entry) {
      release(entry.name);
      if (entry.key != nullptr) release_key(*entry.key, release);
      release(&entry);
    });
  }
  release(table.buckets);
  release(&table);
}

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmcpc(lrmhandle* handle, lrmhandle** copy, lrmallocate allocate, void* argument,
             ub4 end_source) {
  const lrmctx* source = context_of(handle);
  if (source == nullptr || copy == nullptr || allocate == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  StoreCopier copier(*source, {allocate, argument});
  *copy = copier.copy_handle();
  // The source is ended only after a complete copy; after a failure it remains as it was.
  if (copier.status() != 0 || end_source == 0 || source->is_owner == 0) return copier.status();
  return end_context(*handle, /*keep_language_data=*/true);
}

// Fills a table header that the caller provides and leaves the key list out. The context, table
// and copy must not be null, as they are dereferenced untested.
sword lrmcpch(const lrmctx* context, const lrmtable* table, lrmtable* copy, lrmallocate allocate,
              void* argument) {
  StoreCopier copier(*context, {allocate, argument});
  copier.copy_table(*table, *copy);
  return copier.status();
}

sword lrmfrc(lrmhandle* copy, void (*release_block)(void* argument, void* block), void* argument) {
  if (copy == nullptr || release_block == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  const auto release = [&](void* block) {
    if (block != nullptr) release_block(argument, block);
  };
  if (lrmctx* context = copy->context) {
    if (context->table != nullptr) release_table(*context->table, release);
    // Just the nodes: their keys went with the table's entries.
    for_each_link(context->keys, [&](lrmkeynode& node) { release(&node); });
    release(context);
  }
  release(copy);
  return 0;
}
