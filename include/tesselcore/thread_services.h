/* Mutexes and thread ids that a context keeps track of, so that ending the context destroys those
 * that its users left behind; and a mutex that tells its holder so instead of blocking it.
 *
 * The objects are in the caller's memory and must not move. Lock a mutex, and use an id, with the
 * operations of the thread layer on its first field. */
#ifndef TESSELCORE_THREAD_SERVICES_H
#define TESSELCORE_THREAD_SERVICES_H

#include <tesselcore/locks.h>

TESSEL_BEGIN_DECLS

typedef struct ltsctx ltsctx;

typedef struct ltsmx {
  sltsmx mutex;
  ub4 slot;
} ltsmx;

typedef struct ltstid {
  sltstid id;
  ub4 slot;
} ltstid;

typedef struct ltstm {
  sltsmx mutex;
  sltstid owner;
} ltstm;

enum { LTS_FAILED = -1, LTS_NO_MUTEX = -2, LTS_NO_THREAD_ID = -3, LTS_ALREADY_HELD = 1 };

/* Makes a context, or returns NULL. */
ltsctx* ltsini(void);

/* Ends it, with the mutexes and ids still registered. Returns 0, or LTS_FAILED when one of them
 * could not be destroyed. */
sword ltster(ltsctx* context);

/* Make and register a mutex, plain or with the callback of sltsmdi(). Return 0 or LTS_NO_MUTEX. */
sword ltsmxi(ltsctx* context, ltsmx* mutex);
sword ltsmdi(ltsctx* context, ltsmx* mutex, SltsMutexCallback callback, void* argument);

/* Makes and registers a thread id. Returns 0 or LTS_NO_THREAD_ID. */
sword ltstidi(ltsctx* context, ltstid* id);

/* Destroy one. Return 0, or LTS_FAILED when it is held or not registered here. */
sword ltsmxd(ltsctx* context, ltsmx* mutex);
sword ltstidd(ltsctx* context, ltstid* id);

/* Make an owner-tracked mutex, which is not registered: 0, LTS_NO_MUTEX or LTS_NO_THREAD_ID; and
 * destroy it: 0 or LTS_FAILED. */
sword ltstmi(ltsctx* context, ltstm* mutex);
sword ltstmd(ltsctx* context, ltstm* mutex);

/* Acquires it and returns 0, or returns LTS_ALREADY_HELD; only the former is to be released. */
sword ltstma(ltsctx* context, ltstm* mutex);
sword ltstmr(ltsctx* context, ltstm* mutex);

TESSEL_END_DECLS

#endif
