#include "platform/packed/layer.h"

#include <tesselcore/environment.h>
#include <tesselcore/system_memory.h>

#include "base/ascii.h"
#include "base/bytes.h"
#include "base/owned_memory.h"
#include "platform/environment/setting.h"
#include "platform/environment/settings_file.h"

namespace tessel::platform {
namespace {

constinit PackedLayer process_layer;
constinit thread_local PackedLayer thread_layer;

LfvRecord* next_record(LfvRecord& record) { return std::atomic_ref(record.next); }

void free_records(std::atomic<LfvRecord*>& list) {
  for (LfvRecord* record = list.exchange(nullptr); record != nullptr;) {
    destroy(std::exchange(record, record->next));
  }
}

void release_thread_layer(void*) {
  thread_layer.default_component = nullptr;
  thread_layer.has_default = false;
  thread_layer.has_caller_default = false;
  free_records(thread_layer.components);
  free_records(thread_layer.packages);
  sltster(std::exchange(thread_layer.thread_context, nullptr));
}

constinit pthread_once_t key_made = PTHREAD_ONCE_INIT;
constinit pthread_key_t end_of_thread_key = {};
constinit bool has_key = false;

}  // namespace

void release_with_its_thread(PackedLayer& layer) {
  if (&layer == &process_layer) return;
  pthread_once(&key_made,
               [] { has_key = pthread_key_create(&end_of_thread_key, release_thread_layer) == 0; });
  if (has_key) pthread_setspecific(end_of_thread_key, &layer);
}

PackedLayer& packed_layer() {
  return slts_runmode == SLTS_RUN_PER_THREAD ? thread_layer : process_layer;
}

}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int lfvSetOHome(const char* home) {
  char setting[LFV_NAME_SIZE] = {};
  const int length = read_setting(kHomeVariable, {setting, sizeof setting - 1});
  if (length == SLZ_FAILED) return LFV_ERROR_REFUSED;
  if (length == SLZ_NOT_FOUND) {
    if (home == nullptr || std::strlen(home) >= sizeof setting) return LFV_ERROR_REFUSED;
    const size_t home_length = copy_terminated(setting, home);
    ub4 error;
    slzsetevar(&error, kHomeVariable.data(), kHomeVariable.size(), home, home_length);
  }
  PackedLayer& layer = packed_layer();
  copy_terminated(layer.home, setting);
  layer.home_is_set = true;
  return 0;
}

boolean lfvIsOHSet() { return packed_layer().home_is_set; }
boolean lfvIsDefault() { return packed_layer().switched_off; }

int lfvtlinsert(LfvRecord* list, LfvRecord* record) {
  LfvRecord* last = nullptr;
  for (LfvRecord* member = list; member != nullptr; member = member->next) {
    if (ascii::equal_ignoring_case(member->name, record->name)) return LFV_LIST_DUPLICATE;
    last = member;
  }
  if (last == nullptr) return LFV_LIST_NOT_FOUND;
  record->next = nullptr;
  std::atomic_ref(last->next).store(record);
  return 0;
}

int lfvtlsearch(LfvRecord* list, const char* name, LfvRecord** record) {
  for (LfvRecord* member = list; member != nullptr; member = next_record(*member)) {
    if (std::strcmp(member->name, name) != 0) continue;
    *record = member;
    return 0;
  }
  return LFV_LIST_NOT_FOUND;
}

int lfvtlremove(LfvRecord** list, const char* name, LfvRecord** record) {
  if (lfvtlsearch(*list, name, record) != 0) return LFV_LIST_NOT_FOUND;
  LfvRecord** link = list;
  while (*link != *record) link = &(*link)->next;
  *link = (*record)->next;
  (*record)->next = nullptr;
  return 0;
}

void* slfvMalloc(size_t size) { return ssMemMalloc(size); }
void* slfvCalloc(size_t count, size_t size) { return ssMemCalloc(count, size); }
void* slfvRealloc(void* block, size_t size) { return ssMemRealloc(block, size); }
void slfvFree(void* block) { ssMemFree(block); }
