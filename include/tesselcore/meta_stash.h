/* The stash: where the core runtime publishes its process record, so that any module can find it.
 * There is one stash a process, or one a thread in run mode SLTS_RUN_PER_THREAD. It takes no lock:
 * the start-up that fills it must not run beside itself. */
#ifndef TESSELCORE_META_STASH_H
#define TESSELCORE_META_STASH_H

#include <tesselcore/types.h>

/* Names the program that the runtime serves. */
typedef struct SlpmExeDescriptor {
  const char* name;
} SlpmExeDescriptor;

enum { SLSL_META_BLOCK_VERSION = 4 };

/* What ties a process record to the copy of the library that made it. Its handle is the address of
 * a word that points at it. */
typedef struct SlslMetaBlock {
  struct SlslMetaBlock** handle; /* NULL until slslini() */
  ub4 version;
  const SlpmExeDescriptor* (*exe_descriptor)(void); /* sslslged */
  void** (*stash_address)(void);                    /* sslslgmp */
  void* reserved[2];
} SlslMetaBlock;
TESSEL_STATIC_ASSERT(sizeof(SlslMetaBlock) == 48);

/* How a process record begins. The words in between are its owner's. */
typedef struct SlslRecordHead {
  ub8 size; /* of the whole record, in bytes */
  void* owner_words[6];
  SlslMetaBlock* meta_block;
} SlslRecordHead;

TESSEL_BEGIN_DECLS

/* Allocates, in one block, a cleared record of `size` bytes whose first word is `size`, a meta
 * block and its handle. Returns 0, or -1 with the outputs untouched when memory runs out. */
int slslameta(size_t size, void** record, SlslMetaBlock*** handle);

/* Frees what slslameta() made. A NULL record is ignored. */
void slslfmeta(void* record, SlslMetaBlock** handle);

/* Fills `block` and points `handle` at it. */
void sslslini(SlslMetaBlock** handle, SlslMetaBlock* block);

/* Links a record, which begins as SlslRecordHead, and the handle's block to each other. Returns
 * 0. */
int slslini(SlslMetaBlock** handle, void* record);

/* The published record, or NULL. */
void* slslgetmeta(void);

/* The address of the stash: storing a record there publishes it, storing NULL withdraws it. */
void** sslslgmp(void);

/* The descriptor in force, and the address of the variable that holds it. */
const SlpmExeDescriptor* sslslged(void);
const SlpmExeDescriptor** slpmgged(void);

/* The descriptor in force until it is replaced: the name "core". */
extern const SlpmExeDescriptor slpmgexedesccore;

TESSEL_END_DECLS

#endif
