#include <tesselcore/property_table.h>

#include <cstring>

namespace {

using Value = decltype(VlmProp::value);

template <typename T>
sb4 get(const VlmProp* table, const char* name, ub4 type, T Value::*member, T* value) {
  if (table == nullptr || name == nullptr) return VLM_PROP_NULL_ARGUMENT;
  const VlmProp* entry = VlmPropGet(table, name);
  while (entry != nullptr && entry->type != type) entry = VlmPropGet(entry + 1, name);
  *value = entry == nullptr ? T{} : entry->value.*member;
  return entry == nullptr ? VLM_PROP_NOT_FOUND : VLM_PROP_OK;
}

template <typename T>
sb4 set(VlmProp* table, const char* name, T Value::*member, T value) {
  if (table == nullptr || name == nullptr) return VLM_PROP_NULL_ARGUMENT;
  VlmProp* entry = VlmPropGet(table, name);
  if (entry == nullptr) return VLM_PROP_NOT_FOUND;
  entry->value.*member = value;
  return VLM_PROP_OK;
}

}  // namespace

VlmProp* VlmPropGet(const VlmProp* table, const char* name) {
  if (table == nullptr || name == nullptr) return nullptr;
  for (const VlmProp* entry = table; entry->name != nullptr; ++entry) {
    if (std::strcmp(entry->name, name) == 0) return const_cast<VlmProp*>(entry);
  }
  return nullptr;
}

sb4 VlmPropGetPointer(const VlmProp* table, const char* name, void** value) {
  return get(table, name, VLM_PROP_POINTER, &Value::pointer, value);
}

sb4 VlmPropGetBoolean(const VlmProp* table, const char* name, ub4* value) {
  return get(table, name, VLM_PROP_BOOLEAN, &Value::number, value);
}

sb4 VlmPropGetUnsigned(const VlmProp* table, const char* name, ub4* value) {
  return get(table, name, VLM_PROP_UNSIGNED, &Value::number, value);
}

sb4 VlmPropSetPointer(VlmProp* table, const char* name, void* value) {
  return set(table, name, &Value::pointer, value);
}

sb4 VlmPropSetBoolean(VlmProp* table, const char* name, ub4 value) {
  return set(table, name, &Value::number, value);
}

sb4 VlmPropSetUnsigned(VlmProp* table, const char* name, ub4 value) {
  return set(table, name, &Value::number, value);
}
