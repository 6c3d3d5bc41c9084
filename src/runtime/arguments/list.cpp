// Argument lists. They live in system memory, never in a heap: an error may be recorded while a
// heap's mutex is held, and records may outlive the memory manager.
#include <algorithm>

#include "base/owned_memory.h"
#include "runtime/arguments/entries.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

// Stores a failure; returns whether there was none.
bool succeeded(uint32_t result, ub4* status) {
  // Success leaves *status as it was, so a caller that looks at it afterwards must have set it
  // beforehand.
  if (result != LWSFD_OK && status != nullptr) *status = result;
  return result == LWSFD_OK;
}

void free_copies(lsfarg* entries, uint32_t count) {
  for (lsfarg& entry : std::span(entries, count)) lwsfder(nullptr, nullptr, &entry, nullptr);
}

lwsfdlist* make_list(const lsfarg* entries, uint32_t count) {
  Owned<lwsfdlist> list = make_owned<lwsfdlist>();
  Owned<lsfarg> stored = allocate_array<lsfarg>(count + 1);
  // The mutex is made last, so no failure has to undo it. On a null return the copies behind the
  // entries still belong to the caller; on success the list has taken them over.
  if (!list || !stored || sltsmxi(nullptr, &list->mutex) != 0) return nullptr;
  std::copy_n(entries, count + 1, stored.get());
  list->entries = stored.release();
  return list.release();
}

uint32_t insert(lwsfdlist& list, int32_t position, lsfarg entry, const lwsfdbinding* binding) {
  if (entry.type == LSFEND) return LWSFD_NOTHING_TO_INSERT;
  const uint32_t count = lwsfdcnt(&list, nullptr);
  if (count >= LSF_MAX_ARGUMENTS) return LWSFD_TOO_MANY;
  // Room for the old entries, the new one and LSFEND. The array is allocated before take_copy()
  // because nothing after the copy can fail; in the other order a failed allocation would leak the
  // copy.
  Owned<lsfarg> entries = allocate_array<lsfarg>(count + 2);
  if (!entries) return LWSFD_OUT_OF_MEMORY;
  if (const uint32_t status = take_copy(entry, binding); status != LWSFD_OK) return status;

  // Positions count from 1, and -1 appends. In a list of 3, position 2 gives index 1, position 0
  // gives index 0, and position 10 is cut to index 3, the place of LSFEND.
  const uint32_t index =
      position == -1 ? count : std::min<uint32_t>(std::max(position, 1) - 1, count);
  lsfarg* place = std::copy_n(list.entries, index, entries.get());
  *place = entry;
  std::copy(list.entries + index, list.entries + count + 1, place + 1);
  // The copies move to the new array with their entries, so the old array alone is freed. Pointers
  // into it, such as an earlier result of lwsfdi(), are invalid from here on.
  ssMemFree(std::exchange(list.entries, entries.release()));
  return LWSFD_OK;
}

}  // namespace

// The result is the type read last: LSFEND if the arguments ended, LSF_NO_TYPE after a failure,
// anything else if `maximum` entries were filled first. *count leaves out LSFEND and a failed
// entry. The entries before a failure keep their copies, which the caller has to free.
ub4 lwsfdsev(lpmctx*, const lwsfdbinding* binding, lsfarg* entries, ub4* status, ub4 maximum,
             ub4* count, va_list arguments) {
  ArgumentReader reader(arguments);
  ub4 type = LSFEND;
  for (*count = 0; *count < maximum; ++*count) {
    lsfarg& entry = entries[*count];
    if (!succeeded(reader.read(entry), status) || !succeeded(take_copy(entry, binding), status)) {
      // The failed entry may still point at the caller's data, so its pointer is dropped before
      // anything could free it as a copy.
      entry = {.type = LSF_NO_TYPE};
      return LSF_NO_TYPE;
    }
    type = entry.type;
    if (type == LSFEND) break;
  }
  return type;
}

lwsfdlist* lwsfdlv(lpmctx* process, const lwsfdbinding* binding, ub4* status, va_list arguments) {
  lsfarg entries[LSF_MAX_ARGUMENTS + 1];
  ub4 count = 0;
  const ub4 last =
      lwsfdsev(process, binding, entries, status, std::size(entries), &count, arguments);
  if (last == LSFEND) {
    if (lwsfdlist* list = make_list(entries, count)) return list;
  }
  // After LSF_NO_TYPE the status is already stored. LSFEND here means that make_list() failed, and
  // any other type means that the array filled up before the arguments ended.
  if (last != LSF_NO_TYPE) succeeded(last == LSFEND ? LWSFD_OUT_OF_MEMORY : LWSFD_TOO_MANY, status);
  free_copies(entries, count);
  return nullptr;
}

lsfarg* lwsfdiv(lpmctx*, const lwsfdbinding* binding, lwsfdlist* list, sb4 position, ub4* status,
                va_list arguments) {
  lsfarg entry;
  uint32_t result = list == nullptr ? LWSFD_NULL_LIST : LWSFD_BAD_POSITION;
  // The reader works on its own copy of the va_list and takes a single pair, so no LSFEND has to
  // follow it. The list is left alone unless reading succeeds.
  if (list != nullptr && position >= -1) result = ArgumentReader(arguments).read(entry);
  if (result == LWSFD_OK) result = insert(*list, position, entry, binding);
  return succeeded(result, status) ? list->entries : nullptr;
}

lsfarg* lwsfdi(lpmctx* process, const lwsfdbinding* binding, lwsfdlist* list, sb4 position,
               ub4* status, ...) {
  va_list arguments;
  va_start(arguments, status);
  lsfarg* entries = lwsfdiv(process, binding, list, position, status, arguments);
  va_end(arguments);
  return entries;
}

ub4 lwsfder(lpmctx*, void*, lsfarg* entry, ub4* status) {
  if (!is_stored_type(entry->type)) {
    succeeded(LWSFD_UNKNOWN_TYPE, status);
    return LSF_NO_TYPE;
  }
  // Pointers outside holds_data(), such as those of LSFFUNCP and LSFVLMNUM, were never copied and
  // still belong to the caller, so they are not freed.
  if (holds_data(*entry)) ssMemFree(const_cast<void*>(entry->value.pointer));
  *entry = {.type = entry->type};
  return entry->type;
}

sword lwsfdrm(lpmctx* process, const lwsfdbinding*, lwsfdlist* list, ub4* status) {
  if (list == nullptr) {
    succeeded(LWSFD_NULL_LIST, status);
    return LSF_NO_LIST;
  }
  sword result = 0;
  // lwsfder() keeps the type of what it erases, so the walk still finds LSFEND. An entry of
  // unknown type changes the result but does not stop the rest from being freed.
  for (lsfarg* entry = list->entries; entry->type != LSFEND; ++entry) {
    if (lwsfder(process, nullptr, entry, status) == LSF_NO_TYPE) result = LSF_NO_LIST;
  }
  sltsmxd(nullptr, &list->mutex);
  ssMemFree(list->entries);
  destroy(list);
  return result;
}

ub4 lwsfdcnt(const lwsfdlist* list, ub4*) {
  ub4 count = 0;
  while (list != nullptr && list->entries[count].type != LSFEND) ++count;
  return count;
}

ub4 lwsfdg(const lwsfdlist* list, ub4 index, void** value, ub8** length, ub4* status) {
  // The index counts from 0, unlike the number in lwsfdval(). The pointers handed out lead into
  // the list's array, so they last until the next insertion or lwsfdrm().
  lsfarg* entry = index < lwsfdcnt(list, nullptr) ? &list->entries[index] : nullptr;
  const bool shown = entry != nullptr && entry->type != LSFFUNCP;
  if (value != nullptr) *value = shown ? &entry->value : nullptr;
  if (length != nullptr) *length = shown ? &entry->length : nullptr;
  if (entry != nullptr) return entry->type;
  succeeded(LWSFD_BEYOND_END, status);
  return LSF_NO_TYPE;
}

sb8 lwsfdval(const lsfarg* entries, ub4 number, ub4* status) {
  if (number == 0 || entries == nullptr) {
    succeeded(number == 0 ? LWSFD_ARGUMENT_ZERO : LWSFD_NULL_LIST, status);
    return 0;
  }
  // The walk stops at LSFEND however large the number is: number 3 in a list of two advances
  // twice, lands on LSFEND and is reported as beyond the end.
  const lsfarg* entry = entries;
  while (--number != 0 && entry->type != LSFEND) ++entry;
  const uint64_t bits = entry->value.bits;
  switch (entry->type) {
    case LSFEND: succeeded(LWSFD_BEYOND_END, status); return 0;
    // The casts to narrower signed types restore the sign that ArgumentReader::read() left out: an
    // LSFSB2 stored as 65535 comes back as -1.
    case LSFSB1:
    case LSFEB1: return static_cast<int8_t>(bits);
    case LSFSB2:
    case LSFEB2: return static_cast<int16_t>(bits);
    case LSFSB4:
    case LSFEB4:
    case LSFSWORD:
    case LSFEWORD: return static_cast<int32_t>(bits);
    case LSFUB1:
    case LSFTXT:
    case LSFUB2:
    case LSFUB4:
    case LSFUWORD:
    case LSFIVALUE:
    case LSFSIZET:
    case LSFSBIG_VLM:
    case LSFUBIG_VLM:
    case LSFSB8:
    case LSFUB8: return static_cast<int64_t>(bits);
    case LSFVLMNUM: return bits == 0 ? 0 : *static_cast<const uint8_t*>(entry->value.pointer);
    default: return 0;
  }
}

void lwsfdal(sltsctx* threads, lwsfdlist* list, ub4*) {
  if (list != nullptr) sltsmna(threads, &list->mutex);
}

void lwsfdrl(sltsctx* threads, lwsfdlist* list, ub4*) {
  if (list != nullptr) sltsmnr(threads, &list->mutex);
}
