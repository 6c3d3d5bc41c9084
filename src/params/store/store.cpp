// Putting values into the store, by the rules for keys that come again.
#include "params/store/store.h"

#include "params/texts.h"

namespace tessel::params {
namespace {

// Puts values into the store, decides what a repeated key means, and sets the store up and takes
// it down. insert looks the name up: a new key gets its node, key and table entry from
// add_first_value, while a known one goes to add_further_value, which weighs the arrival against
// the stored values it competes with. The table and the key list refer to the same keys; the table
// finds them and the list is used to free them. A value's block passes to the store only on
// success. lrmppcr has to make the table before anything can be inserted.
auto heap_release(const lrmctx& context) {
  return [&context](void* block) { deallocate(context, block); };
}

bool is_same_source(const lrmvalue& stored, ub1 source, ByteSpan name) {
  if (stored.source != source) return false;
  // Two strings count as one source, and so do two sets of arguments; files have to agree in name
  // as well. Any other source does not even match itself, so its values replace each other.
  if (source != LRM_FROM_FILE) return source == LRM_FROM_STRING || source == LRM_FROM_ARGUMENTS;
  return same_bytes(byte_span(stored.source_name, stored.source_name_length), name);
}

sword decide_repeat(const lrmdescriptor& descriptor, const lrmvalue& stored, ub1 source,
                    ByteSpan source_name) {
  // Comes first, so it refuses a repeat even from another source.
  if (has_flag(descriptor, LRM_NO_REPEATS)) return LRM_REPEAT_REFUSED;
  // Without flags, a key from file a gives way to the same key from file b, but a second one
  // within file a is refused at the end.
  if (!is_same_source(stored, source, source_name)) return LRM_REPEAT_REPLACES;
  const bool is_lenient = source == LRM_FROM_STRING && !has_flag(descriptor, LRM_STRICT_STRINGS);
  // Tested before LRM_FIRST_WINS, so the last value wins if both flags are set.
  if (is_lenient || has_flag(descriptor, LRM_LAST_WINS)) return LRM_REPEAT_REPLACES;
  return has_flag(descriptor, LRM_FIRST_WINS) ? LRM_REPEAT_KEEPS : LRM_REPEAT_REFUSED;
}

// Calls visit(value, LRM_REPEAT_*) for the key's values that the new one competes with.
template <typename Visit>
void for_each_rival(const lrmctx& context, lrmkey& key, const Arrival& arrival, Visit visit) {
  const bool appends = has_flag(arrival.definition, LRM_LIST) &&
                       (arrival.append || has_flag(arrival.descriptor, LRM_ACCUMULATE));
  // A list that is being added to has no rivals: the new value joins the stored ones.
  if (appends) return;
  // The visitor may unlink and free the value it is given, so the next link has to be read before
  // the visit.
  for_each_link(key.values, [&](lrmvalue& stored) {
    if (!same_or_absent(context, stored.qualifier, arrival.qualifier)) return;
    visit(stored, decide_repeat(arrival.descriptor, stored, arrival.source, arrival.source_name));
  });
}

// Without its value as yet; null when memory runs out.
lrmvalue* make_record(const lrmctx& context, const Arrival& arrival) {
  auto copier = heap_copier(context);
  auto* record = copier.zeroed<lrmvalue>();
  if (record == nullptr) return nullptr;
  *record = {.qualifier = copier.copy_text(arrival.qualifier),
             .source_name = copier.copy_text(arrival.source_name),
             .comment = copier.copy_text(arrival.comment),
             .source_name_length = arrival.source_name.size(),
             .source = arrival.source,
             .kind = arrival.definition.kind};
  // One test covers the three texts. If one of them failed, those that succeeded are released with
  // the record.
  if (!copier.failed()) return record;
  release_value(*record, heap_release(context));
  return nullptr;
}

sword add_first_value(lrmctx& context, const char* name, const Arrival& arrival, void* block) {
  auto copier = heap_copier(context);
  auto* node = copier.zeroed<lrmkeynode>();
  auto* key = copier.zeroed<lrmkey>();
  lrmvalue* record = nullptr;
  if (key != nullptr) key->name = copier.copy_text(name);
  if (!copier.failed()) record = make_record(context, arrival);
  // Linked before the key enters the table, so that releasing the key on failure takes the record
  // along.
  if (record != nullptr) chain_append(key->values, *record);
  const sword added =
      record != nullptr ? add_key(context, *context.table, name, key) : LRM_TABLE_OUT_OF_MEMORY;
  if (added != 0) {
    if (key != nullptr) release_key(*key, heap_release(context));
    deallocate(context, node);
    return added == LRM_TABLE_OUT_OF_MEMORY ? sword{LRM_ERROR_OUT_OF_MEMORY} : LRM_FAILED;
  }
  // Set only once nothing can fail any more. Until then, releasing the record leaves the block
  // alone, and it stays the caller's.
  record->value = block;
  *node = {key, context.keys};
  // New keys go to the front, so the list, and with it the order within each pass of lrmdtf, runs
  // from newest to oldest.
  context.keys = node;
  return 0;
}

sword add_further_value(lrmctx& context, lrmkey& key, const Arrival& arrival, void* block) {
  bool refused = false;
  bool keeps = false;
  bool replaces = false;
  // The first pass just gathers the decisions. Nothing may change yet, because a later rival can
  // still refuse the arrival.
  for_each_rival(context, key, arrival, [&](lrmvalue&, sword decision) {
    refused |= decision == LRM_REPEAT_REFUSED;
    keeps |= decision == LRM_REPEAT_KEEPS;
    replaces |= decision == LRM_REPEAT_REPLACES;
  });
  if (refused) return LRM_ERROR_REPEATED_KEY;
  // The arrival gives way only if no rival is to be replaced. With LRM_FIRST_WINS, stored values
  // from files a and b, and an arrival from b, the value from a is removed, the one from b stays
  // and the new one joins it.
  if (keeps && !replaces) {
    if (arrival.gave_way != nullptr) *arrival.gave_way = 1;
    // Giving way counts as success, so the caller regards the block as handed over and it has to
    // be freed here.
    deallocate(context, block);
    return 0;
  }

  // Built before anything is removed, so running out of memory leaves the old values in place.
  lrmvalue* record = make_record(context, arrival);
  if (record == nullptr) return LRM_ERROR_OUT_OF_MEMORY;
  record->value = block;
  const auto remove_replaced = [&](lrmvalue& stored, sword decision) {
    if (decision != LRM_REPEAT_REPLACES) return;
    chain_remove(key.values, stored);
    release_value(stored, heap_release(context));
  };
  // The arrival's own texts may be stored ones that are now freed.
  const Arrival copied = {arrival.definition, arrival.descriptor, arrival.source,
                          byte_span(record->source_name, record->source_name_length),
                          record->qualifier};
  if (replaces) for_each_rival(context, key, copied, remove_replaced);
  // Linked after the removal; otherwise the new record would be visited as a rival of itself.
  chain_append(key.values, *record);
  return 0;
}

sword insert(lrmctx& context, const Arrival& arrival, void* block) {
  if (context.table == nullptr || arrival.definition.name == nullptr) return LRM_FAILED;
  const ByteText name(context, arrival.definition.name);
  if (name.failed()) return LRM_ERROR_OUT_OF_MEMORY;
  lrmkey* key = find_key(context, *context.table, name.chars());
  if (key == nullptr) return add_first_value(context, name.chars(), arrival, block);
  return add_further_value(context, *key, arrival, block);
}

}  // namespace

Shape shape_of(const lrmctx& context, ub1 kind, const void* value) {
  // Indexed by kind, so the kind must be a known one. Text kinds are dealt with before the lookup
  // and do not use their zeros.
  static constexpr size_t kSizes[] = {0, sizeof(ub1),       0,          sizeof(sb4),
                                      0, LNX_PREFIXED_SIZE, sizeof(ub8)};
  if (is_text(kind)) return text_shape(context, bytes_of(context, value));
  const size_t size = kSizes[kind];
  // A caller's NUMBER may have no more memory than it uses.
  const size_t used = kind == LRM_NUMBER ? 1 + *static_cast<const lnxnum*>(value) : size;
  // A NUMBER whose first byte is 3 has 4 bytes to read but still claims the full
  // LNX_PREFIXED_SIZE, so that its copy has room for any number.
  return {byte_span(value, std::min(used, size)), size};
}

// Takes the block over in any case: it ends up in the store or is freed. lrmppin differs in that a
// failure leaves the block with its caller.
sword store_block(lrmctx& context, const Arrival& arrival, void* block) {
  const sword status = insert(context, arrival, block);
  if (status != 0) deallocate(context, block);
  return status;
}

sword store_copy(lrmctx& context, const Arrival& arrival, const Shape& value) {
  void* block = heap_copier(context).copy(value);
  return block != nullptr ? store_block(context, arrival, block) : LRM_ERROR_OUT_OF_MEMORY;
}

// Reports just a repeated key, with its name; other results pass through unchanged.
sword report_if_repeated(lrmctx& context, const lrmdefinition& definition, sword status) {
  if (status != LRM_ERROR_REPEATED_KEY) return status;
  return report(context, status, ShownName(context, definition).chars());
}

}  // namespace tessel::params

using namespace tessel;
using namespace tessel::params;

sword lrmppcr(lrmhandle* handle) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr) return LRM_FAILED;
  if (context->table != nullptr) return LRM_STORE_EXISTS;
  context->table = lrmphcr(handle, LRM_BUCKET_COUNT);
  return context->table != nullptr ? 0 : LRM_FAILED;
}

// Empties the store but keeps the table, whose entries still point at the freed keys. lrmphde has
// to follow before anything is looked up again, as lrmppde sees to.
sword lrmppfr(lrmhandle* handle) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr) return LRM_FAILED;
  for_each_link(std::exchange(context->keys, nullptr), [&](lrmkeynode& node) {
    release_key(*node.key, heap_release(*context));
    deallocate(*context, &node);
  });
  return 0;
}

// The keys go first, since lrmphde frees none and the list is what leads to them.
sword lrmppde(lrmhandle* handle) { return lrmppfr(handle) != 0 ? LRM_FAILED : lrmphde(handle); }

sword lrmsps(lrmhandle* handle) {
  // The result can be ignored: a handle without an owner fails again in lrmppcr, and the table is
  // detached even if freeing it fails.
  lrmppde(handle);
  return lrmppcr(handle);
}

sword lrmppin(lrmhandle* handle, const char* qualifier, ub1 source, const char* source_name,
              size_t source_name_length, void* value, const lrmdefinition* definition,
              const lrmdescriptor* descriptor, boolean append, const char* comment) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || definition == nullptr || descriptor == nullptr) return LRM_FAILED;
  // A null name counts as empty, whatever length was passed with it.
  const ByteSpan name = byte_span(source_name, source_name != nullptr ? source_name_length : 0);
  const Arrival arrival = {*definition, *descriptor, source, name, qualifier, comment, append != 0};
  return report_if_repeated(*context, *definition, insert(*context, arrival, value));
}

// Asks for the decision without storing anything, and does not use the handle.
sword lrmppcis(lrmhandle*, const lrmdescriptor* descriptor, const lrmvalue* stored, ub1 source,
               const char* source_name) {
  return decide_repeat(*descriptor, *stored, source, bytes_of_name(source_name));
}
