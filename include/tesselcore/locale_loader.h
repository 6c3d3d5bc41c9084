/* How language data gets from files into an object list. Most programs need none of this: it is for
 * those that supply members of an lxlfn table, or that keep the data in memory of their own.
 *
 * The files end in ".nlb". The boot file, lx1boot, lists all objects; each object is a file named
 * "lx", its type as one hexadecimal digit and its id as four (lx20369 is character set 873), with
 * one more digit for a territory's variant. They are sought in
 *
 *   the standard directory     $VLM_NLS10, else $VELMAR_HOME/nls/data (in packed mode, always that)
 *   the old-format directory   $VELMAR_HOME/nls/data/9idata
 *   the profile directory      $VLM_NLS_PROFILE33, whose boot file, lx2boot, is tried first
 *
 * Files of the other byte order, and files with EBCDIC texts, are adapted as they are read. */
#ifndef TESSELCORE_LOCALE_LOADER_H
#define TESSELCORE_LOCALE_LOADER_H

#include <tesselcore/locale_area.h>

TESSEL_BEGIN_DECLS

/* The members of the default callback table */

/* The default table, and one that reads the old-format directory once lxldini has completed it. */
extern lxlfn lxldcbk;
extern lxlfn lxldcbk9i;

/* ssMemMalloc (null for 0 bytes) and ssMemFree; lxldfcb frees nothing. Both of those return 1. */
void* lxldalc(void* context, size_t bytes);
sword lxldfre(void* context, void* memory);
sword lxldfcb(void* context, void* memory);

/* The context of the remaining members is their table, whose allocator they use. */

enum { LX_PROFILE_DIRECTORY = 0, LX_STANDARD_DIRECTORY = 1 };

/* Read and check a boot file, or an object file, which then goes into list[slot]. Null on any
 * failure. The 9i forms read the old-format directory in place of the standard one. */
void* lxldlbb(void* table, const char* name, ub4 directory);
void* lxldlbb9i(void* table, const char* name, ub4 directory);
void* lxldlod(void* table, const char* name, lxlobl* list, ub2 slot);
void* lxldlod9i(void* table, const char* name, lxlobl* list, ub2 slot);

/* Empties the slot and frees its object; returns the result of the table's free member. */
sword lxldunl(void* table, lxlobl* slot);

/* Open files */

typedef struct slxcf slxcf;

/* Opens directory/name+extension (`directory` may be null), or returns null. Mode "r" reads, from
 * the packed libraries in packed mode; any other mode writes. An existing file is replaced only
 * when the new one, written as name.tmp, is closed. */
slxcf* slxcfot(const char* directory, const char* name, const char* extension, const char* mode);

/* Closes and frees the file; returns 0, or -1 if closing or renaming failed. Null is accepted. */
sword slxcfct(slxcf* file);

/* Writes the path that slxcfot would open; `out` needs the three lengths and two bytes more. */
void slxcfna(char* out, const char* directory, const char* name, const char* extension);

/* Like fread, lseek (origin 0 or 1) and fgetc, on a packed or a plain file. They return the bytes
 * read, the new position and the byte; -1 on failure and, when reading, at the end of the file. */
sb8 slxcfrtlfv(void* buffer, size_t size, size_t count, slxcf* file);
sb8 slxcfstlfv(slxcf* file, sb8 offset, sword origin);
sword slxcfgclfv(slxcf* file);

/* Reads a line, or the first size - 1 bytes of it, without its newline and with a NUL. Returns its
 * length, or -1 at the end of the file. */
sb8 slxcrl(char* buffer, size_t size, slxcf* file);

/* Reads the directory that an environment variable names, with a closing "/" and a NUL. Returns the
 * length; less than 1 if the variable is not set or does not fit. */
sb4 slxldgnv(const char* variable, char* buffer, size_t size);

/* The steps of loading an object */

/* Write the name of a boot file ("lx1boot"), or of an object file (LX_FILE_NAME_SIZE bytes),
 * with a NUL. Return its length. */
enum { LX_FILE_NAME_SIZE = 16 };
size_t lxfgnb(ub4 number, char* out, size_t size);
size_t lxfgno(ub4 type, ub2 id, char* out);

/* The bytes of the object whose file has this name, from the boot entries; 0 if there is none. */
size_t lxlgsz(lxlfn* table, const char* name, const lxlobl* list);

/* Open an object file for reading. A name of fewer than three letters is a calendar's code. */
slxcf* lxlfOpen(lxlfn* table, const char* name, boolean profile, boolean old_format);
slxcf* lxlfopn(lxlfn* table, const char* name, boolean profile);

/* Reads the object for `slot` into `buffer`, adapts and checks it, and closes the file. `size` is
 * what lxlgsz gave; the buffer must hold that, rounded up to a multiple of 8. Returns 1 if the
 * object is fit for use. */
boolean lxlfrd(lxlfn* table, slxcf* file, void* buffer, const lxlobl* list, ub2 slot, size_t size);

/* Brings the body of an object whose header is in the machine's order into that order, and its
 * texts into ASCII. Returns 0 if it is damaged. */
boolean lxladjobj(void* object);

/* Whether the tables of an object in the machine's order are consistent and lie within it. */
boolean lxlchkobj(const void* object);

/* Byte-swaps the leaves below a node of the conversion trie of `charset`, whose nodes are in the
 * machine's order. Returns 0 if the trie is damaged. */
boolean lxltravnd(void* node, lxdcs* charset);

/* Sorts the records `first` to `last`, of `size` bytes, by their first `key_length` bytes. */
void lxlfrdQsort(void* records, size_t size, size_t key_length, sb4 first, sb4 last);

/* Comparisons for sorting: of the texts two bytes into two records, ignoring case; and of two
 * 16-bit values by the sign of their 16-bit difference. */
sword lxdnip_name_cmp(const void* a, const void* b);
sword lxfbucmp(const ub2* a, const ub2* b);

/* The machine's byte order as files mark it: 0, little-endian. */
ub1 lxpendian(void);

/* Byte-swaps `records` records of `fields` fields, whose sizes follow as ints. Sizes 2, 4 and 8 are
 * reversed and others skipped; a size of 0 is followed by a number of bytes to skip. */
void lxpswap(void* data, ub4 records, ub4 fields, ...);

/* Packs a version "a.b.c" or "a.b.c.d.e" as files hold it: 19.3.0 is 0x13300000. Returns 0, or
 * LX_STATUS_BUILT_IN_DATA for a malformed text. */
ub4 lxfbver(ub4* version, const char* text);

/* The bytes of a boot header, and of a whole boot object. */
size_t lxlbhs(void);
size_t lxlbsz(const void* boot);

/* Whole lists */

/* Loads an object into `slot` through the list's table, or a calendar file into a static list
 * through the default one; 0 with LX_STATUS_LOAD_FAILED on failure. It takes no lock: threads call
 * lxdgetobj. */
boolean lxdlobj(ub2 slot, ub4 type, lxglo* glo);

/* Frees every object, the list and the boot object. Returns 0, or LX_STATUS_UNLOAD_FAILED. */
ub4 lxdunld(lxlfn* table, lxlobl* list);

/* The caller's memory, for a copy of a list. */
typedef struct lxlmem {
  void* (*allocate)(void* context, size_t bytes);
  void* allocate_context;
  sword (*free)(void* context, void* memory); /* may be null */
  void* free_context;
} lxlmem;

/* Copies the loaded objects of `source` into `memory`: as a new list, or into the empty slots of
 * `target`, an earlier copy for the same boot file. Returns the copy; null for another boot file or
 * when memory runs out, though without a free function a new list is returned as far as it got. */
lxlobl* lxlcpol2(lxlobl* target, const lxlobl* source, const lxlmem* memory);
lxlobl* lxlcpol(const lxlobl* source, const lxlmem* memory);

/* A read-only list of the built-in AMERICAN, AMERICA and US7ASCII, in slots 1 to 3. */
lxlobl* lxdoblx(void);

/* The default list: those three objects in every slot of their type, so that it can serve a handle
 * that was built for a real boot file. In run mode 2 it is the thread's, or null without memory. */
lxlobl* lxdfoblx(void);
lxlobl* slxdfgetobl(void);

/* Aligns the slots of the default list with a boot object, once. lxlinit does this. */
void slxdfsync(const void* boot);

TESSEL_END_DECLS

#endif
