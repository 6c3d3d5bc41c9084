#include "file/service.h"

#include <algorithm>

#include "base/owned_memory.h"
#include "file/file_object.h"
#include "runtime/error/mark_rule.h"
#include "runtime/link_list.h"

namespace tessel::file {
namespace {

namespace link_list = runtime::link_list;

// What a handle's file slot points at.
struct ProgramFiles {
  lfislot slot;
  lfictx context;
};

struct FileService {
  ProgramFiles root;
  lfisvc shared;
  lfisvst state;
};

bool adopt_language(lfisvst& state, const lpmctx& process) {
  state.data.borrow(process.global_area);
  state.language = process.language;
  if (process.own_language == 0) return true;
  if (process.global_area == nullptr && !state.data.take_shared()) return false;
  if (state.language != nullptr) return true;
  state.language = &state.own_language;
  return runtime::build_language(nullptr, state.own_language, state.data.area());
}

// Ends each object of a list, which takes it off the list; false if one has failed.
template <typename Object, sword (&kEnd)(lfictx*, Object*)>
bool end_all(lfictx& context, ObjectList& list) {
  bool all_ended = true;
  for (Link* object = list.next(nullptr); object != nullptr;) {
    Link* following = list.next(object);
    if (kEnd(&context, reinterpret_cast<Object*>(object)) != 0) all_ended = false;
    object = following;
  }
  return all_ended;
}

// Also undoes a start that failed half-way. A file that cannot be closed does not keep the others
// from being saved.
sword stop_service(lpmctx& process) {
  auto* service = reinterpret_cast<FileService*>(process.files);
  lfictx& context = service->root.context;
  lfisvst& state = service->state;
  state.stopping = true;
  const bool files_ended = end_all<lfifile, lficls>(context, state.files);
  const bool names_ended = end_all<lfiname, lfifno>(context, state.names);
  const bool paths_ended = end_all<lfipath, lfifpo>(context, state.paths);
  lfisvc& shared = service->shared;
  for (lfifile* stream : {shared.standard_input, shared.standard_output, shared.standard_error}) {
    destroy(stream);  // they hold no unwritten bytes, and stay open for the process
  }
  lwemfaf(process.error_environment, state.facility);
  destroy(service);
  process.files = nullptr;
  return files_ended && names_ended && paths_ended ? 0 : -1;
}

sword start_service(lpmctx& process) {
  auto* service = create<FileService>();
  if (service == nullptr) return -1;
  service->root = {{&service->root.context}, {&process, &service->shared}};
  process.files = &service->root.slot;
  lfisvc& shared = service->shared;
  shared = {make_standard_file(StandardStream::kInput), make_standard_file(StandardStream::kOutput),
            make_standard_file(StandardStream::kError), &service->state};
  service->state.facility = lwemfaa(process.error_environment, nullptr, LEM_CORE_PRODUCT, "LFI",
                                    kErrorInternal, kErrorCallFailed);
  if (shared.standard_input != nullptr && shared.standard_output != nullptr &&
      shared.standard_error != nullptr && service->state.facility != nullptr &&
      adopt_language(service->state, process)) {
    return 0;
  }
  stop_service(process);
  return -1;
}

}  // namespace

ObjectList::ObjectList() {
  link_list::clear(ends_);
  add_buckets();
}

void ObjectList::add(Link& object) {
  const LockGuard lock(mutex_);
  if (++count_ > buckets_.size()) add_buckets();
  link_list::insert_before(*ends_.head.next, object);
  *place_of(object) = &object;
}

sword ObjectList::remove(const Step& step, Link& object) {
  const LockGuard lock(mutex_);
  Link** place = place_of(object);
  if (*place == nullptr) return step.fail_internal(kNotInList, "List element not found");
  *place = object.next_in_bucket;
  link_list::unlink(object);
  --count_;
  return 0;
}

bool ObjectList::contains(const Link& object) {
  const LockGuard lock(mutex_);
  return *place_of(object) != nullptr;
}

Link** ObjectList::place_of(const Link& object) {
  const auto address = reinterpret_cast<uintptr_t>(&object);
  Link** place = &buckets_[(address / 16 ^ address / 4096) % buckets_.size()];
  while (*place != nullptr && *place != &object) place = &(*place)->next_in_bucket;
  return place;
}

// Without memory for more, it makes do with those that it has.
void ObjectList::add_buckets() {
  if (!buckets_.resize(buckets_.empty() ? buckets_.capacity() : 2 * buckets_.size())) return;
  std::fill(buckets_.begin(), buckets_.end(), nullptr);
  for (Link* object = ends_.head.next; object != &ends_.tail; object = object->next) {
    object->next_in_bucket = nullptr;
    *place_of(*object) = object;
  }
}

Link* ObjectList::next(Link* current) {
  const LockGuard lock(mutex_);
  return link_list::next(ends_, current);
}

bool NameLanguage::bind(const Step& step) {
  lfisvst& state = step.state();
  handle_ = state.language != nullptr ? state.language : &own_handle_;
  const bool bound = bind_data(state) && (state.language != nullptr ||
                                          runtime::build_language(nullptr, own_handle_, area()));
  if (!bound) step.fail(kErrorLanguage, "lfilic()'s call to lxlinit failed");
  return bound;
}

bool NameLanguage::bind_data(lfisvst& state) {
  const LockGuard lock(state.mutex);
  if (state.data.area() == nullptr && !state.data.take_shared()) return false;
  data_.bind_like(*state.data.area());
  return true;
}

}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

sword lfirist(lpmctx* process, void*, ub4 mode) {
  if (process == nullptr) return -1;
  if (mode == LPM_SERVICE_START) return start_service(*process);
  return mode == LPM_SERVICE_STOP && process->files != nullptr ? stop_service(*process) : -1;
}

sword lficis(lpmctx* process, lfictx** context, lpmctx* handle) {
  auto* files = create<ProgramFiles>();
  if (files == nullptr) return -1;
  *files = {{&files->context}, {handle, process->files->context->service}};
  handle->files = &files->slot;
  *context = &files->context;
  return 0;
}

sword lficit(lpmctx*, lfictx*, lpmctx* handle) {
  destroy(reinterpret_cast<ProgramFiles*>(std::exchange(handle->files, nullptr)));
  return 0;
}

sword lfisni(lfictx* context, lxhnd* language, lxglo* global_area) {
  if (context == nullptr) return LFI_FAILED;
  context->service->state->language = language;
  context->service->state->data.borrow(global_area);
  return 0;
}

void lfirec(lfictx* context, ub1* marked, ub4 number, ub4 secondary_code, ...) {
  if (context == nullptr || context->owner->active == 0) return;
  va_list arguments;
  va_start(arguments, secondary_code);
  runtime::record_failure(context->owner->error_environment,
                          {context->service->state->facility, number, secondary_code}, marked,
                          arguments);
  va_end(arguments);
}
