/* The steps of a message lookup, for callers that take them one by one.
 *
 * A file is made of 512-byte blocks, numbered from 1. Its numbers fall in two halves: up to 65535,
 * and above, where a number's key is the number less 65536. In each half a master index leads to an
 * index block, and that to the data block with the entry. The steps that read work on the fallback
 * file while the handle's `in_fallback` is 1, and set LMS_STATUS_BAD_FILE when a read fails. A
 * caller that shares the handle holds its `lookup_lock` for reading. */
#ifndef TESSELCORE_MESSAGE_STEPS_H
#define TESSELCORE_MESSAGE_STEPS_H

#include <tesselcore/messages.h>

TESSEL_BEGIN_DECLS

enum { LMS_BLOCK_SIZE = 512 };

/* Kinds of blocks. Those of data blocks also say what a lookup is after. */
enum {
  LMS_KIND_MESSAGE_INDEX = 1,
  LMS_KIND_MESSAGE = 2,
  LMS_KIND_CLASS_INDEX = 4,
  LMS_KIND_CLASS = 5
};

/* The result of a search that finds nothing. */
#define LMS_NONE 0xFFFFFFFFu

/* ---- The cache. Its records are packed, because the buffer may lie at any address. ---- */

typedef struct __attribute__((packed)) lmsrange {
  ub2 first; /* keys */
  ub2 last;
  ub2 count;   /* of entries; 0: the slot covers no key of this half */
  ub2 ordinal; /* of the block within its half, from 1 */
} lmsrange;

/* A slot for a single entry, and the last of a complete index, have less `data`. */
typedef struct __attribute__((packed)) lmsslot {
  lmsrange lower;
  struct lmsslot* next;
  lmsrange upper;
  ub1 data[LMS_BLOCK_SIZE];
} lmsslot;

TESSEL_STATIC_ASSERT(sizeof(lmsslot) == 536);

typedef struct __attribute__((packed)) lmspool {
  lmsslot* mark; /* of the last search: the slot before its hit, or after a miss the last one */
  lmsslot* free;
} lmspool;

typedef struct __attribute__((packed)) lmsregion {
  const ub1* master[2]; /* copies of the lower and upper master index, or NULL */
  lmspool data;
  lmspool index;
} lmsregion;

/* Values of lmscbuf.flags. */
enum {
  LMS_CACHE_MESSAGE_INDEX_COMPLETE = 0x1,
  LMS_CACHE_MESSAGE_BLOCKS = 0x2, /* the slots hold whole blocks */
  LMS_CACHE_CLASS_INDEX_COMPLETE = 0x4,
  LMS_CACHE_CLASS_BLOCKS = 0x8,
  LMS_CACHE_UNUSABLE = 'X'
};

/* The header of a cache buffer. */
typedef struct __attribute__((packed)) lmscbuf {
  ub1 flags;
  ub1 unused[7];
  /* Of the messages and of the classes, when all of their blocks are here, in order: the slot of
   * the first. Each of the others lies just before its predecessor. */
  const lmsslot* all_blocks[2];
  lmsregion messages;
  lmsregion classes;
  ub8 size;
  ub8 reserve;
} lmscbuf;

TESSEL_STATIC_ASSERT(sizeof(lmscbuf) == LMS_CACHE_HEADER_SIZE);

/* The first slot of a kind that covers the number, or NULL. Leaves the mark of that kind. */
lmsslot* lmsapsc(lmshnd* handle, ub4 number, ub4 kind);

/* Puts the first free slot of a kind, or the one that is being reused, at the head of its list. */
void lmsapic(lmshnd* handle, lmsslot* slot, ub4 kind);

/* Set a slot's ranges from the message block, or the class data block, that it holds. */
void lmsapfc(lmsslot* slot, ub2 ordinal, ub1 upper, ub2 format);
void lmsapcc(lmsslot* slot, ub2 ordinal, ub1 upper, ub2 format);

/* ---- Searching ---- */

/* Reads a block; false when that fails. */
boolean lmsaprb(lmshnd* handle, ub2 block, void* buffer);

/* The index block of the number's half, from 0, for LMS_KIND_MESSAGE or else for classes. */
ub4 lmsapmn(lmshnd* handle, ub4 number, ub4 kind);

/* The position of the first of `count` index entries that is at least the number's key. NULL
 * `entries` are the slot's. A slot, which lmsapsc() has just found, moves to its list's head. */
ub4 lmsapni(lmshnd* handle, lmsslot* slot, const ub2* entries, ub4 count, ub4 number, ub4 kind);

/* The block of the file in which a message, or its class, must be. */
ub4 lmsapbn(lmshnd* handle, ub4 number);
ub4 lmsapcb(lmshnd* handle, ub4 number);

/* The position of the number's entry in a message block, or in a class data block. */
ub4 lmsapnm(const void* block, ub4 number, ub2 format);
ub4 lmsapnc(const void* block, ub4 number, ub2 format);

/* ---- Delivering. Each step has a form for bytes and one for UTF-16. ---- */

/* The whole lookup of a message or, for LMS_KIND_CLASS, of its class, which may give NULL. After
 * turning to the fallback file they hold the `lookup_lock` for writing. */
char* lmsagb1(lmshnd* handle, ub4 kind, ub4 number, char* out, size_t size, ub2* name_count,
              ub4* auxiliary_number, ub4* status);
lxuchar* lxumsgb1(lmshnd* handle, ub4 kind, ub4 number, lxuchar* out, size_t size, ub2* name_count,
                  ub4* auxiliary_number, ub4* status);

/* Deliver the number's entry from `block`, or for NULL from the slot; NULL when it has none. A
 * slot, which lmsapsc() has just found, moves to its list's head. */
char* lmsapsb(lmshnd* handle, ub4 number, lmsslot* slot, const void* block, char* out, size_t size,
              ub4 kind, ub2* name_count, ub4* auxiliary_number, ub4* status);
lxuchar* lxumspsb(lmshnd* handle, ub4 number, lmsslot* slot, const void* block, lxuchar* out,
                  size_t size, ub4 kind, ub2* name_count, ub4* auxiliary_number, ub4* status);

/* Convert a text, cut to fit and terminated. One that may outgrow the handle's own buffer goes
 * straight to `out`, which is then the result. Any other goes to that buffer, which is the result,
 * and is copied to `out` unless that is NULL. */
char* lmsapts(lmshnd* handle, const void* text, size_t length, const lxcsobj* source,
              const lxcsobj* target, char* out, size_t size);
lxuchar* lxumspts(lmshnd* handle, const void* text, size_t length, const lxcsobj* source,
                  const lxcsobj* unused, lxuchar* out, size_t size);

/* ---- Locks: taken in the order lookup_lock, cache_lock, text_lock ---- */

/* Makes a handle's locks, or returns false and leaves it without; destroys them, if it has any. */
boolean lmsamtsini(lmshnd* handle);
void lmsamtster(lmshnd* handle);

/* Take and release a lock. They do nothing for a NULL `threads`. */
void lmsamtsmxlk(sltsctx* threads, lmslock* lock);
void lmsamtsmxunlk(sltsctx* threads, lmslock* lock);

TESSEL_END_DECLS

#endif
