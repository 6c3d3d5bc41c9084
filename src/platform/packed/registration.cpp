// Registers components and binds them to data libraries.
#include <tesselcore/error_environment.h>
#include <tesselcore/meta_stash.h>
#include <tesselcore/packages.h>

#include <algorithm>
#include <cstdio>

#include "base/ascii.h"
#include "base/bytes.h"
#include "base/owned_memory.h"
#include "platform/packed/layer.h"
#include "platform/system/process_image.h"
#include "platform/threads/start_up_lock.h"

namespace tessel::platform {
namespace {

constexpr const char* kFullPackage = "kxtfull";
constexpr const char* kOtherPackages[] = {"kxtlang"};
constexpr const char* kStandardComponents[] = {"nls", "zazevuv", "ldap", "srcgen", "tagwork"};
constexpr size_t kLongestPackageName = 31;

struct Request {
  ub1 mode;
  const char* component;
  const char* package;
  LfvLookup lookup;
  std::span<const char* const> other_packages;
  ub4 flags;
};

void set_name(LfvRecord& record, const char* name) {
  const size_t length = copy_terminated(record.name, name);
  std::transform(record.name, record.name + length, record.name, ascii::to_lower<char>);
}

// Hands the record to the list, unless its name is taken.
bool append(std::atomic<LfvRecord*>& list, Owned<LfvRecord>& record) {
  if (list == nullptr) {
    list = record.get();
  } else if (lfvtlinsert(list, record.get()) != 0) {
    return false;
  }
  record.release();
  return true;
}

bool describe_package(lpmctx* program, const char* name) {
  char path[LFV_NAME_SIZE + sizeof "lib.so"];
  char symbol[LFV_NAME_SIZE + sizeof "Init"];
  const lpmdescriptor row = {
      .name = name,
      .name_length = static_cast<ub4>(std::strlen(name)),
      .path = path,
      .path_length = static_cast<ub4>(std::snprintf(path, sizeof path, "lib%s.so", name)),
      .symbol = symbol,
      .symbol_length = static_cast<ub4>(std::snprintf(symbol, sizeof symbol, "%sInit", name)),
      .flags = LPM_DESCRIPTOR_SHARED | LPM_DESCRIPTOR_BESIDE_CORE};
  const sword result = lpmapd(program, &row, 1, nullptr, nullptr);
  return result == 0 || result == LPM_DESCRIPTOR_DUPLICATE;  // from a try that a shortage ended
}

// Most installations have no data libraries, so a missing one is not the caller's error.
lpmfunctions* load_quietly(lpmctx* program, const char* name) {
  lwemenv* errors = program->error_environment;
  const ub4 depth = lwemged(errors);
  lpmfunctions* functions = lpmloadpkg(program, name);
  // A library that refuses has its use counted. No other can be: its name has only just been added.
  if (functions == nullptr) lpmdelete(program, name);
  for (ub4 now = lwemged(errors); now > depth; --now) lwemdec(errors, 1);
  return functions;
}

// Finds a data library's record, or tries to load the library and makes one. A library that is not
// there gets a record too, so that it is not sought again.
int load_package(PackedLayer& layer, const char* name, const LfvRecord*& package) {
  Owned<LfvRecord> record = make_owned<LfvRecord>();
  if (!record) return LFV_ERROR_NO_MEMORY;
  set_name(*record, name);
  package = find_record(layer.packages, record->name);
  if (package != nullptr) return 0;

  // Asked for each time: the host may have ended the runtime since the last package.
  lpmctx* program = lpminit();
  if (program == nullptr) return LFV_ERROR_REFUSED;
  if (!describe_package(program, name)) return LFV_ERROR_REFUSED;
  const uint32_t shortages = count_library_shortages();
  record->package = load_quietly(program, name);
  if (record->package == nullptr && shortages != count_library_shortages()) {
    return LFV_ERROR_NO_MEMORY;
  }
  if (record->package != nullptr && record->package->count != 0) {
    record->mode = LFV_MODE_LIBRARY;
    // Copied, since the library stays loaded when the runtime ends, but its table may not.
    record->lookup = reinterpret_cast<LfvLookup>(record->package->functions[0]);
  }
  copy_terminated(record->package_name, name);
  package = record.get();
  return append(layer.packages, record) ? 0 : LFV_ERROR_REFUSED;
}

// Binds the component to a data library, if that can be loaded.
int try_package(PackedLayer& layer, const char* name, LfvRecord& component) {
  const LfvRecord* package;
  const int failure = load_package(layer, name, package);
  if (failure == 0 && package->mode == LFV_MODE_LIBRARY) {
    component.mode = LFV_MODE_LIBRARY;
    component.package = package->package;
    component.lookup = package->lookup;
    copy_terminated(component.package_name, package->package_name);
  }
  return failure;
}

int bind_to_first_available(PackedLayer& layer, const Request& request, LfvRecord& component) {
  component.mode = LFV_MODE_FILE_SYSTEM;
  int failure = try_package(layer, request.package, component);
  if (component.mode == LFV_MODE_FILE_SYSTEM && request.lookup != nullptr) {
    component.mode = LFV_MODE_CALLER;
    component.lookup = request.lookup;
  }
  for (const char* name : request.other_packages) {
    if (failure != 0 || component.mode != LFV_MODE_FILE_SYSTEM) break;
    failure = try_package(layer, name, component);
  }
  return failure;
}

bool is_valid(const Request& request) {
  const auto fits = [](const char* name) { return std::strlen(name) < LFV_NAME_SIZE; };
  return fits(request.component) && std::strlen(request.package) <= kLongestPackageName &&
         std::all_of(request.other_packages.begin(), request.other_packages.end(), fits) &&
         (request.mode != LFV_MODE_CALLER || request.lookup != nullptr);
}

void make_default_on_request(PackedLayer& layer, const LfvRecord* component, ub4 flags) {
  if ((flags & LFV_MAKE_DEFAULT) != 0 && !layer.has_default) {
    layer.default_component = component;
    layer.has_default = true;
  } else if ((flags & LFV_MAKE_CALLER_DEFAULT) != 0 && !layer.has_caller_default) {
    layer.default_component = component;
    layer.has_caller_default = true;
  }
}

// The layer must be locked.
int add_component(PackedLayer& layer, const Request& request) {
  if (layer.thread_context == nullptr) layer.thread_context = sltsini();
  if (layer.thread_context == nullptr) return LFV_ERROR_NO_THREAD_CONTEXT;
  release_with_its_thread(layer);
  if (!is_valid(request)) return LFV_ERROR_REFUSED;
  Owned<LfvRecord> record = make_owned<LfvRecord>();
  if (!record) return LFV_ERROR_NO_MEMORY;

  set_name(*record, request.component);
  record->mode = request.mode;
  if (request.mode == LFV_MODE_CALLER) {
    record->lookup = request.lookup;
    copy_terminated(record->package_name, request.package);
  } else if (request.mode == LFV_MODE_LIBRARY) {
    if (const int failure = bind_to_first_available(layer, request, *record)) return failure;
  }
  const LfvRecord* component = record.get();
  if (!append(layer.components, record)) return LFV_ERROR_REFUSED;
  make_default_on_request(layer, component, request.flags);
  return 0;
}

// True as well when the layer is switched off.
bool is_settled(const Request& request) {
  return lfvtyp(request.component, LFV_BY_COMPONENT, request.flags) != LFV_MODE_UNKNOWN;
}

bool has_loaded_package(const PackedLayer& layer) {
  const LfvRecord* record = layer.packages;
  while (record != nullptr && record->package == nullptr) record = record->next;
  return record != nullptr;
}

int register_component(const Request& request) {
  if (is_settled(request)) return 0;
  PackedLayer& layer = packed_layer();
  const StartUpLock lock;
  // Loading a package starts services that register their components in turn.
  if (layer.is_registering || is_settled(request)) return 0;
  layer.is_registering = true;
  const bool had_runtime = slslgetmeta() != nullptr;
  const int result = add_component(layer, request);
  // A thread's own runtime that served only to look for libraries would be lost with the thread.
  if (slts_runmode == SLTS_RUN_PER_THREAD && !had_runtime && !has_loaded_package(layer)) lpmshut();
  layer.is_registering = false;
  return result;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

int lfvini1(ub1 mode, const char* component, const char* package, LfvLookup lookup,
            const char* const* other_packages, ub4 other_count, ub4 flags) {
  if (component == nullptr) return LFV_ERROR_REFUSED;
  if (package == nullptr) package = "";
  if (other_packages == nullptr) other_count = 0;
  return register_component(
      {mode, component, package, lookup, {other_packages, other_count}, flags});
}

int lfvini(ub1 mode, const char* component, const char* package, LfvLookup lookup, ub4 flags) {
  return lfvini1(mode, component, package, lookup, kOtherPackages, std::size(kOtherPackages),
                 flags);
}

int lfvini2(ub1 mode, const char* component, const char* package, LfvLookup lookup, const char*,
            ub4 flags) {
  return lfvini(mode, component, package, lookup, flags);
}

int lfvinit(ub1 mode) {
  if (mode == LFV_MODE_FILE_SYSTEM) {
    packed_layer().switched_off = true;
    return 0;
  }
  int failure = lfvini(mode, "dbkern", kFullPackage, nullptr, LFV_MAKE_DEFAULT);
  for (const char* component : kStandardComponents) {
    if (failure == 0) failure = lfvini(mode, component, kFullPackage, nullptr, 0);
  }
  return failure;
}
