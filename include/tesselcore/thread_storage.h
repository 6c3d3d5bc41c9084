/* Data that each thread has for itself: values under keys, and emulated thread-local variables.
 *
 *   static SltsTlsArea area;
 *   static SltsTlsVariable counter;
 *   static const SltsTlsLayout counter_layout = {sizeof(int), sizeof(int), NULL};
 *   ++*(int*)slts_tls_getaddr(&area, &counter_layout, &counter);
 */
#ifndef TESSELCORE_THREAD_STORAGE_H
#define TESSELCORE_THREAD_STORAGE_H

#include <tesselcore/locks.h>

typedef struct SltsKey* sltsky;
typedef struct SltsKeyNode SltsKeyNode; /* one thread's value under one key */
typedef void (*SltsKeyDestructor)(void* value);

enum { SLTS_TLS_BLOCKS = 10, SLTS_TLS_MOST_VARIABLES = 8192 };

/* Where the variables of one module are laid out. It starts all zero, and lives for ever. */
typedef struct SltsTlsArea {
  SltsFirstUseMutex mutex;
  sltsctx* context; /* not NULL once the area is set up */
  ub4 key;
  ub4 variable_count;
  struct {
    ub8 capacity; /* in bytes; 0 until the block is opened */
    ub8 used;
  } blocks[SLTS_TLS_BLOCKS];
} SltsTlsArea;

/* The place of one variable. It starts all zero. */
typedef struct SltsTlsVariable {
  ub8 block; /* counted from 1 */
  ub8 offset;
  ub4 number;
} SltsTlsVariable;

typedef struct SltsTlsLayout {
  ub8 size;          /* in bytes */
  ub8 alignment;     /* a power of two, up to 4096 */
  const void* image; /* the first value; NULL for zeros */
} SltsTlsLayout;

TESSEL_BEGIN_DECLS

/* Make a key, destroy it, and get and set the calling thread's value, which begins as NULL. When a
 * thread ends, `destructor`, unless NULL, is given its value, unless NULL. They return 0 or -1. */
int sltskyc(sltsctx* context, sltsky* key, SltsKeyDestructor destructor);
int sltskydestroy(sltsctx* context, sltsky* key);
int sltskyg(sltsctx* context, const sltsky* key, void** value);
int sltskys(sltsctx* context, const sltsky* key, void* value);

/* Clear all the calling thread's values now, newest first, and run their destructors, also for keys
 * that have been destroyed. Values that a destructor sets are cleared in turn, but one that is set
 * again each time stays after the fourth. They are one function. */
void sltskyCleanup(void);
void sltsqKeyCleanup(void);

/* The calling thread's list of values: add a node (NULL without memory), free one, and end one as
 * the end of the thread does. */
SltsKeyNode* sltsqKeyAdd(const sltsky* key, void* value);
void sltsqKeyDelete(SltsKeyNode* node);
void sltsqKeyDestructor(void* node);

/* The address of the calling thread's copy of a variable. It never fails: when the area is full or
 * memory runs out, it ends the process by slzabort(). */
void* slts_tls_getaddr(SltsTlsArea* area, const SltsTlsLayout* layout, SltsTlsVariable* variable);

/* What the end of a thread does to its copies: runs sltskyCleanup(), whose destructors can still
 * reach them, and frees them. */
void slts_tls_destructor(void* copies);

TESSEL_END_DECLS

#endif
