// What components leave with the runtime: named pointers, and handlers for its end.
#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

bool accepts_name(const Step& step, const char* name, uint32_t too_long) {
  if (std::strlen(name) <= LPM_MAX_COMPONENT_NAME) return true;
  lpmprec(step.handle, manager_of(step.handle).facility, step.marked, too_long, 0, LSFTXTP, name,
          LSFIVALUE, sb8{LPM_MAX_COMPONENT_NAME}, LSFEND);
  return false;
}

Component* find_component(const lpmmanager& manager, std::string_view name) {
  for (Component& component : manager.components) {
    if (component.name == name) return &component;
  }
  return nullptr;
}

sword save(const Step& step, const char* name, void* value, bool replace) {
  if (!accepts_name(step, name, LPM_ERROR_SAVE_NAME_TOO_LONG)) return -1;
  lpmmanager& manager = manager_of(step.handle);
  const platform::LockGuard lock(manager.component_mutex);
  Component* component = find_component(manager, name);
  if (value == nullptr) {
    if (component != nullptr) manager.components.remove(*component);
    destroy(component);
    return 0;
  }
  if (component != nullptr && !replace) return step.fail(LPM_ERROR_COMPONENT_EXISTS, name);
  if (component == nullptr) {
    component = create<Component>();
    if (component == nullptr) return step.out_of_memory("lpmsavecompctx(): Out of Memory.");
    copy_terminated(component->name, name);
    manager.components.push_back(*component);
  }
  component->value = value;
  return 0;
}

void* look_up(const Step& step, const char* name) {
  if (!accepts_name(step, name, LPM_ERROR_LOOKUP_NAME_TOO_LONG)) return nullptr;
  lpmmanager& manager = manager_of(step.handle);
  const platform::LockGuard lock(manager.component_mutex);
  if (const Component* component = find_component(manager, name)) return component->value;
  step.fail(LPM_ERROR_COMPONENT_NOT_FOUND, name);
  return nullptr;
}

}  // namespace

sword lpmsavecompctx(lpmctx* handle, const char* name, void* value, boolean replace) {
  if (handle == nullptr || name == nullptr) return -1;
  return run_operation(handle,
                       [&](const Step& step) { return save(step, name, value, replace != 0); });
}

void* lpmgetcompctx(lpmctx* handle, const char* name) {
  if (handle == nullptr || name == nullptr) return nullptr;
  return run_operation(handle, [&](const Step& step) { return look_up(step, name); });
}

sword lpmatterm(lpmctx* handle, void (*handler)(void*), void* argument) {
  if (handle == nullptr || handler == nullptr) return -1;
  lpmmanager& manager = manager_of(handle);
  if (manager.handler_count == LPM_MAX_TERMINATION_HANDLERS) return -1;
  manager.handlers[manager.handler_count++] = {handler, argument};
  return 0;
}
