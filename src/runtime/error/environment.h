// The records behind <tesselcore/error_environment.h>.
#pragma once

#include <tesselcore/error_environment.h>

#include "runtime/error/thread_records.h"
#include "runtime/language_data.h"
#include "runtime/owner_lock.h"

// Never changed once it is made, so it needs no lock.
struct lemfacility {
  void* owner;
  uint32_t internal_number;
  uint32_t fatal_number;
  tessel::runtime::FacilityNames names;
};

// Only its own thread changes or deletes a record, so that thread may read it without the lock.
struct lwemrecord {
  tessel::ListLinks<lwemrecord> links;
  tessel::platform::ThreadNumber thread = 0;
  bool is_left_behind = false;
  tessel::runtime::FacilityNames names;
  uint32_t kind = LEM_KIND_MESSAGE;
  uint32_t severity = 0;
  uint32_t number = 0;  // of an exception: its code
  lwsfdlist* arguments = nullptr;
  bool has_own_texts = false;  // its text arguments are the library's, and so in ASCII
  SlosPayload payload{};
  bool marked = false;

  // There is no list of barriers. Setting one raises the barrier level of the open records to the
  // depth of the newest; a new record starts with both levels at its predecessor's barrier level.
  uint32_t depth = 1;  // from the thread's oldest
  uint32_t base_level = 0;
  uint32_t barrier_level = 0;
  uint32_t further_barriers = 0;  // set while this covered record was the newest

  bool is_open() const { return base_level == barrier_level; }
  ~lwemrecord();
};

struct lwemenv {
  using Records = tessel::runtime::ThreadRecords<lwemrecord>;

  sltsctx* threads = nullptr;
  tessel::OwnedText locale;

  tessel::runtime::OwnerMutex mutex;  // guards all that follows
  Records records;
  lxlobl* objects = nullptr;
  tessel::runtime::LanguageData data;
  std::atomic<bool> has_language = false;  // may be read without it
  lxhnd language;
  tessel::runtime::LanguageCode language_code{};

  Records::Walk own_records() const { return records.of(tessel::platform::current_thread()); }
};

namespace tessel::runtime {

// Runs `action` on the calling thread's records, with the mutex held, unless there are none.
template <typename Action>
void with_own_records(lwemenv* environment, Action action) {
  if (environment == nullptr || environment->records.surely_none()) return;
  const OwnerLock lock(environment->mutex);
  const lwemenv::Records::Walk records = environment->own_records();
  if (records.newest() != nullptr) action(records);
}

}  // namespace tessel::runtime
