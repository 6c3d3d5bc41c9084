#include <tesselcore/meta_stash.h>
#include <tesselcore/system_memory.h>
#include <tesselcore/threads.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "base/byte_order.h"

const SlpmExeDescriptor slpmgexedesccore = {"core"};

namespace {

// What follows the caller's record in its allocation.
struct Trailer {
  SlslMetaBlock block;
  SlslMetaBlock* handle;
};

constinit void* process_stash = nullptr;
constinit thread_local void* thread_stash = nullptr;
constinit const SlpmExeDescriptor* exe_descriptor = &slpmgexedesccore;

}  // namespace

int slslameta(size_t size, void** record, SlslMetaBlock*** handle) {
  if (size > PTRDIFF_MAX) return -1;
  const size_t words = std::max<size_t>((size + sizeof(ub8) - 1) / sizeof(ub8), 1);
  const size_t record_room = words * sizeof(ub8);
  auto* memory = static_cast<char*>(ssMemMalloc(record_room + sizeof(Trailer)));
  if (memory == nullptr) return -1;
  std::memset(memory, 0, record_room);
  tessel::store<ub8>(memory, size);
  auto* trailer = reinterpret_cast<Trailer*>(memory + record_room);
  sslslini(&trailer->handle, &trailer->block);
  *record = memory;
  *handle = &trailer->handle;
  return 0;
}

void slslfmeta(void* record, SlslMetaBlock**) {
  if (record != nullptr) ssMemFree(record);
}

void sslslini(SlslMetaBlock** handle, SlslMetaBlock* block) {
  *handle = block;
  *block = {
      .version = SLSL_META_BLOCK_VERSION, .exe_descriptor = sslslged, .stash_address = sslslgmp};
}

int slslini(SlslMetaBlock** handle, void* record) {
  static_cast<SlslRecordHead*>(record)->meta_block = *handle;
  (*handle)->handle = handle;
  return 0;
}

void* slslgetmeta() { return std::atomic_ref(*sslslgmp()).load(); }

void** sslslgmp() { return slts_runmode == SLTS_RUN_PER_THREAD ? &thread_stash : &process_stash; }

const SlpmExeDescriptor* sslslged() { return *slpmgged(); }

const SlpmExeDescriptor** slpmgged() { return &exe_descriptor; }
