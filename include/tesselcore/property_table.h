/* Property tables: arrays that map names to a code, a type and a value.
 *
 *   VlmProp options[] = {{"timeout", OPTION_TIMEOUT, VLM_PROP_UNSIGNED}, {NULL}};
 *   VlmPropSetUnsigned(options, "timeout", 30);
 *
 * Names match exactly, and the first match wins. Callers that share a table serialise the setters.
 */
#ifndef TESSELCORE_PROPERTY_TABLE_H
#define TESSELCORE_PROPERTY_TABLE_H

#include <tesselcore/types.h>

enum { VLM_PROP_BOOLEAN = 0, VLM_PROP_UNSIGNED = 2, VLM_PROP_POINTER = 3 };

enum { VLM_PROP_OK = 0, VLM_PROP_NULL_ARGUMENT = 1, VLM_PROP_NOT_FOUND = 2 };

typedef struct VlmProp {
  const char* name; /* NULL ends the table */
  ub4 id;           /* the owner's code for the property */
  ub4 type;
  union {
    void* pointer;
    ub4 number; /* boolean or unsigned */
  } value;
} VlmProp;
TESSEL_STATIC_ASSERT(sizeof(VlmProp) == 24);

TESSEL_BEGIN_DECLS

/* The first entry called `name`, or NULL. */
VlmProp* VlmPropGet(const VlmProp* table, const char* name);

/* Read the first entry that has both the name and the getter's type. VLM_PROP_NOT_FOUND clears
 * `value`; VLM_PROP_NULL_ARGUMENT (no table or no name) leaves it. */
sb4 VlmPropGetPointer(const VlmProp* table, const char* name, void** value);
sb4 VlmPropGetBoolean(const VlmProp* table, const char* name, ub4* value);
sb4 VlmPropGetUnsigned(const VlmProp* table, const char* name, ub4* value);

/* Store into the first entry that has the name, whatever its type. Results as for the getters. */
sb4 VlmPropSetPointer(VlmProp* table, const char* name, void* value);
sb4 VlmPropSetBoolean(VlmProp* table, const char* name, ub4 value);
sb4 VlmPropSetUnsigned(VlmProp* table, const char* name, ub4 value);

TESSEL_END_DECLS

#endif
