// The package descriptors of a runtime.
#include <tesselcore/formatter.h>
#include <tesselcore/meta_stash.h>
#include <tesselcore/os_calls.h>

#include "base/ascii.h"
#include "platform/system/process_image.h"
#include "runtime/package/libraries.h"
#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

const lpmdescriptor slpmgprodstabcore[2] = {
    {"lsf", 3, "", 0, "", 0, lsfmai, LPM_DESCRIPTOR_LINKED},
    {.flags = LPM_DESCRIPTOR_END},
};

namespace {

using Descriptor = lpmregistry::Descriptor;

constinit const lpmdescriptor* table_in_force = slpmgprodstabcore;

const Descriptor* find_descriptor(const lpmregistry& registry, std::string_view name) {
  if (name.empty()) return nullptr;
  for (const Descriptor& descriptor : std::span(registry.descriptors, registry.count)) {
    if (ascii::equal_ignoring_case(descriptor.name.view(), name)) return &descriptor;
  }
  return nullptr;
}

void keep_first(lpmregistry& registry, uint32_t count) {
  while (registry.count > count) registry.descriptors[--registry.count] = {};
}

sword add_descriptor(lpmregistry& registry, const lpmdescriptor& row, bool check_duplicates) {
  const std::string_view name(row.name, row.name_length);
  if (check_duplicates && find_descriptor(registry, name) != nullptr)
    return LPM_DESCRIPTOR_DUPLICATE;
  if (registry.count == LPM_MAX_DESCRIPTORS) return LPM_DESCRIPTORS_FULL;
  Descriptor copy{.entry = row.entry, .flags = row.flags};
  if (!copy.name.assign(name) || !copy.path.assign({row.path, row.path_length}) ||
      !copy.symbol.assign({row.symbol, row.symbol_length})) {
    return -1;
  }
  registry.descriptors[registry.count++] = std::move(copy);
  return 0;
}

sword open_entry(const Descriptor& descriptor, lpmlibrary& library, lpmentry& entry) {
  void* opened = (descriptor.flags & LPM_DESCRIPTOR_BESIDE_CORE) != 0
                     ? open_beside_core(descriptor.path.view())
                     : open_under_install_root(descriptor.path.view());
  if (opened == nullptr) return -1;
  void* symbol = platform::find_symbol(opened, descriptor.symbol.c_str());
  if (symbol == nullptr) {
    ssOswDlclose(opened);
    return -1;
  }
  library.library = opened;
  entry = reinterpret_cast<lpmentry>(symbol);
  return 0;
}

}  // namespace

const lpmdescriptor* slpmgpt() { return table_in_force; }
const lpmdescriptor** slpmggpt() { return &table_in_force; }

void sslpminit(void* executable_descriptor, const lpmdescriptor* table) {
  if (executable_descriptor != nullptr) {
    *slpmgged() = static_cast<const SlpmExeDescriptor*>(executable_descriptor);
  }
  if (table != nullptr) table_in_force = table;
}

sword slpmini(lpmctx* process, lpmregistry* registry, lpmslot*, ub4 mode) {
  if (mode == LPM_SERVICE_START) {
    registry->process = process;
    if (lpmllil(process, &registry->programs, nullptr) != 0) return -1;
    if (slpmadp(process, registry, slpmgpt(), 0, nullptr, nullptr, 0, 1) == 0) return 0;
  } else if (mode != LPM_SERVICE_STOP) {
    return -1;
  }
  keep_first(*registry, 0);
  sltsmxd(nullptr, &registry->programs.mutex);
  return mode == LPM_SERVICE_STOP ? 0 : -1;
}

sword slpmadp(lpmctx*, lpmregistry* registry, const lpmdescriptor* table, ub4 count, ub4* duplicate,
              void*, sb1 check_duplicates, sb1 add) {
  if (table == nullptr) return -1;
  const platform::LockGuard lock(registry->programs.mutex);
  if (add == 0) {
    keep_first(*registry, 0);
    return 0;
  }
  const uint32_t count_before = registry->count;
  for (uint32_t row = 0; count != 0 ? row < count : (table[row].flags & LPM_DESCRIPTOR_END) == 0;
       ++row) {
    const sword result = add_descriptor(*registry, table[row], check_duplicates != 0);
    if (result == 0) continue;
    if (result == LPM_DESCRIPTOR_DUPLICATE && duplicate != nullptr) *duplicate = row;
    keep_first(*registry, count_before);
    return result;
  }
  return 0;
}

sword lpmapd(lpmctx* handle, const lpmdescriptor* table, ub4 count, ub4* duplicate, void* unused) {
  if (handle == nullptr) return -1;
  return slpmadp(handle, &manager_of(handle).registry, table, count, duplicate, unused, 1, 1);
}

sword slpmloc(lpmctx*, lpmlibrary* library, const char* name, size_t name_length, lpmentry* entry) {
  const Descriptor* descriptor = nullptr;
  {
    // Not held while a library is opened: its initialisers may add descriptors.
    const platform::LockGuard lock(library->registry->programs.mutex);
    descriptor = find_descriptor(*library->registry, {name, name_length});
  }
  if (descriptor == nullptr) return -1;
  if ((descriptor->flags & LPM_DESCRIPTOR_LINKED) != 0) {
    *entry = descriptor->entry;
    return *entry != nullptr ? 0 : -1;
  }
  return (descriptor->flags & LPM_DESCRIPTOR_SHARED) != 0
             ? open_entry(*descriptor, *library, *entry)
             : -1;
}

sword slpmali(lpmctx* handle, lpmnode* node, lpmprogram* program, ub1* marked) {
  if (node == nullptr || program == nullptr) {
    return Step{handle, marked}.fail(LPM_ERROR_BAD_ARGUMENT, "slpmali()");
  }
  node->registry = &manager_of(handle).registry;
  node->program = program;
  const platform::LockGuard lock(node->registry->programs.mutex);
  return lpmllae(handle, &node->registry->programs, &node->link, marked);
}

sword slpmfin(lpmctx* handle, lpmnode* node, ub1* marked) {
  const Step step{handle, marked};
  if (node == nullptr) return step.fail(LPM_ERROR_BAD_ARGUMENT, "slpmfin()");
  const platform::LockGuard lock(node->registry->programs.mutex);
  if (lpmllre(handle, &node->registry->programs, &node->link, marked) == 0) return 0;
  return step.fail(LPM_ERROR_STEP_FAILED, "slpmfin()");
}

sword slpmapb(lpmctx* handle, lpmlibrary* library, ub1*) {
  *library = {&manager_of(handle).registry, "", nullptr};
  return 0;
}

sword slpmfpb(lpmctx* handle, lpmlibrary* library, ub1* marked) {
  const Step step{handle, marked};
  if (library == nullptr) return step.fail(LPM_ERROR_BAD_ARGUMENT, "slpmfpb()");
  if (library->library != nullptr && ssOswDlclose(library->library) != 0) {
    return step.fail(LPM_ERROR_LIBRARY_NOT_CLOSED, library->name);
  }
  library->library = nullptr;
  return 0;
}

void slpmstor(lpmregistry* registry, lpmctx* process) {
  const auto* block = static_cast<const SlslMetaBlock*>(registry->process->meta_block);
  // A private runtime that ends in another thread looks at it.
  std::atomic_ref(*block->stash_address()).store(process);
}
