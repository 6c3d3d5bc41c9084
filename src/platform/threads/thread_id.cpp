// Thread ids and thread handles, which are the same thing on this system.
#include <tesselcore/threads.h>

#include <cstdio>

#include "base/bytes.h"
#include "base/owned_memory.h"
#include "platform/threads/native_thread.h"

using namespace tessel;
using namespace tessel::platform;

int sltstidinit(sltsctx*, sltstid* id) {
  *id = create<SltsThread>();
  return *id == nullptr ? SLTS_FAILED : 0;
}

int sltstiddestroy(sltsctx*, sltstid* id) {
  destroy(std::exchange(*id, nullptr));
  return 0;
}

// Copies the record and not the pointer, so the two ids stay independent and each is destroyed on
// its own. Both must have been initialised.
void sltstai(sltsctx*, sltstid* target, const sltstid* source) { **target = **source; }

void sltstan(sltsctx*, sltstid* id) {
  if (id != nullptr && *id != nullptr) **id = {};
}

void sltstgi(sltsctx*, sltstid* id) { **id = {current_thread(), true}; }

boolean sltsThrIsNull(const sltstid* id) { return *id == nullptr || !(*id)->valid; }

boolean sltsThrIsSame(const sltstid* a, const sltstid* b) {
  // Also true of two ids without a record, which leaves at most one null pointer for the next
  // test.
  if (*a == *b) return true;
  if (*a == nullptr || *b == nullptr) return false;
  return (*a)->number == (*b)->number && (*a)->valid == (*b)->valid;
}

// Owner-checked locks ask this without holding the lock, so another thread may be writing the id.
// Whatever mixture is read, it names the caller only if the caller wrote it.
[[gnu::no_sanitize_thread]] boolean sltstcu(const sltstid* id) {
  // The pointer is read once, so that the test for null and the reads through it concern the same
  // record.
  const SltsThread* thread = *id;
  return thread != nullptr && thread->valid && thread->number == current_thread();
}

int sltstprint(sltsctx*, const sltstid* id, char* buffer, ub4 size) {
  // The least that is accepted is 4 bytes: three digits and the terminator.
  if (size < sizeof "999") return SLTS_BUFFER_TOO_SMALL;
  if (id == nullptr || sltsThrIsNull(id)) {
    copy_terminated({buffer, size}, id == nullptr ? "" : "NULL-thread");
    return 0;
  }
  // Numbers up to 999 fit the 4 bytes already required. A longer one asks for 12, the size of the
  // null thread's text, which also holds the largest 32-bit number with its 10 digits and
  // terminator.
  if ((*id)->number > 999 && size < sizeof "NULL-thread") return SLTS_BUFFER_TOO_SMALL;
  std::snprintf(buffer, size, "%u", (*id)->number);
  return 0;
}

// A handle goes straight to the functions for ids, so all their rules about null and initialised
// records hold for it too.
int sltsthndinit(sltsctx* context, sltsthnd* handle) { return sltstidinit(context, handle); }
int sltsthnddestroy(sltsctx* context, sltsthnd* handle) { return sltstiddestroy(context, handle); }
void sltstah(sltsctx* context, sltsthnd* target, const sltsthnd* source) {
  sltstai(context, target, source);
}
void sltsthan(sltsctx* context, sltsthnd* handle) { sltstan(context, handle); }
void sltstgh(sltsctx* context, sltsthnd* handle) { sltstgi(context, handle); }
boolean sltsThndIsNull(const sltsthnd* handle) { return sltsThrIsNull(handle); }
boolean sltsThndIsSame(const sltsthnd* a, const sltsthnd* b) { return sltsThrIsSame(a, b); }
