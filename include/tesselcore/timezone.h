/* Questions to the image of a time-zone file: zone names, and the rules in force at a time.
 *
 *   char name[] = "Europe/Paris";
 *   ub2 paris;
 *   sb4 offset;
 *   if (ltzID(NULL, NULL, zones, name, &paris) != LTZ_OK) return;
 *   ltzGet1(NULL, NULL, zones, paris, &instant, &offset, NULL, 0, NULL);        7200 in summer
 *
 * <tesselcore/timezone_file.h> loads an image. It need not be aligned and is only read, so all
 * threads may share it. Operations return an LTZ_ status. Where they take a handle and its global
 * area, both may be NULL; with an EBCDIC handle, names and abbreviations are in EBCDIC. An offset
 * is in seconds east of UTC. */
#ifndef TESSELCORE_TIMEZONE_H
#define TESSELCORE_TIMEZONE_H

#include <tesselcore/datetime_value.h>
#include <tesselcore/locale.h>

struct SlfStream;

enum {
  LTZ_OK = 0,
  LTZ_MISSING = 1,  /* the image or a required pointer is NULL */
  LTZ_UNUSABLE = 2, /* no image in this byte order; a time that is no TIMESTAMP; a failed read */
  LTZ_LAYOUT = 3,   /* an image of another layout version */
  LTZ_BAD_ID = 4,   /* 0 or above LDI_MAX_REGION */
  LTZ_NOT_FOUND = 5,
  LTZ_WRONG_ABBREVIATION = 6,
  LTZ_GAP = 7,      /* the clocks jumped over this wall-clock time */
  LTZ_TOO_SMALL = 8 /* an output; or memory is lacking */
};

/* The kinds of file. */
enum { LTZ_KIND_SMALL = 1, LTZ_KIND_LARGE = 2 };

/* A preferred offset that no zone has. */
enum { LTZ_NO_PREFERENCE = 57600 };

/* The pieces of ltzLookup(). */
enum {
  LTZ_PIECE_DIRECTORY = 0, /* the header with the zone directory */
  LTZ_PIECE_NEXT_TIMES = 1,
  LTZ_PIECE_ROW_INDEXES = 2,
  LTZ_PIECE_ROWS = 3,
  LTZ_PIECE_FLAGS = 4,
  LTZ_PIECE_WANTED_TIMES = 5
};
enum { LTZ_WINDOW_RECORDS = 1638, LTZ_WINDOW_SIZE = 32760 };

/* The state of ltzStepA(). */
typedef struct ltzStepAState {
  ub4 started;
  ub2 name_position;
  ub2 abbreviation_position;
  const char* name;
  const char* abbreviation; /* in the image */
  ub2 abbreviation_count;
  ub2 capacity;
  const char** list;
  void* memory_context;
  void* heap;
} ltzStepAState;

/* The state of ltzStepB(). */
enum { LTZ_STEP_SLOTS = 20, LTZ_STEP_SLOT_SIZE = 7 };
typedef struct ltzStepBState {
  ub4 started;
  ub2 name_position;
  ub2 abbreviation_position;
  const char* name;
  const char* abbreviation; /* one of the slots */
  ub2 abbreviation_count;
  char slots[LTZ_STEP_SLOTS][LTZ_STEP_SLOT_SIZE];
} ltzStepBState;

TESSEL_BEGIN_DECLS

/* The version of the layout, the version of the rules, and the LTZ_KIND_. */
ub4 ltzGetFileVersion(const ltzfile* zones, ub2* version);
ub4 ltzGetFileContentVer(const ltzfile* zones, ub2* version);
ub4 ltzGetFileID(const ltzfile* zones, ub2* kind);

/* ---- Names and ids ------------------------------------------------------------------------- */

/* The order of names, as strcmp() but blind to case and to "-" against "_". */
sword ltzCmp(const char* first, const char* second);

/* The id of a name. With an EBCDIC handle, `name` is converted in place and stays ASCII. */
ub4 ltzID(const lxhnd* handle, lxglo* glo, const ltzfile* zones, char* name, ub2* id);

/* Writes the name of an id, with its NUL, to `name` of `size` bytes. */
ub4 ltzName(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, char* name, ub4 size);

/* Seven old ids are synonyms. These give the id whose rules such a one follows, and the id that an
 * upgrade gives it. Any other id is returned as it is. */
ub2 ltzPriZonesFromSyn(ub2 id);
ub2 ltzPriFromSynUpg(ub2 id);

/* Whether the value's region is a synonym or has rules in both images, which must be usable. */
ub4 ltzCheckZoneExists(const LdiDate* value, const ltzfile* first, const ltzfile* second);

/* With an EBCDIC handle, convert `length` bytes in place from ASCII, and (R) to it. */
void ltzAscEbcConvert(const lxhnd* handle, lxglo* glo, char* text, size_t length);
void ltzAscEbcConvertR(const lxhnd* handle, lxglo* glo, char* text, size_t length);

/* ---- Rules ------------------------------------------------------------------------------------
 *
 * The time is of type LDI_TIMESTAMP. Any output but `transition` may be NULL. `abbreviation` gets a
 * text and its NUL in `size` bytes; `daylight` is 1 in daylight-saving time. */

/* The rules at a UTC instant. For ltzGet() `abbreviation` must hold any text of the image;
 * ltzGetIndex() adds the index of the transition that brought the rules. */
ub4 ltzGet(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, const LdiDate* instant,
           sb4* offset, char* abbreviation, ub1* daylight);
ub4 ltzGet1(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, const LdiDate* instant,
            sb4* offset, char* abbreviation, ub4 size, ub1* daylight);
ub4 ltzGetIndex(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                const LdiDate* instant, sb4* offset, char* abbreviation, ub4 size, ub1* daylight,
                ub4* transition);

/* The rules at a wall-clock time. One that occurs twice sets `*ambiguous` and gets the later rules,
 * unless `*offset` is, on entry, the earlier rules' offset and not 0. One that was skipped gets the
 * earlier rules, with LTZ_GAP if `ambiguous` is given. With `*ambiguous`, `*overlap` is set to the
 * seconds repeated. `hint` is 0, or from ltzGetIndex() for the same zone and moment. */
ub4 ltzGetLocal(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                const LdiDate* reading, sb4* offset, char* abbreviation, ub4 size, ub1* daylight,
                ub1* ambiguous);
ub4 ltzGetLocalByIndex(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                       const LdiDate* reading, sb4* offset, char* abbreviation, ub4 size,
                       ub1* daylight, ub1* ambiguous, sb4* overlap, ub4 hint);

/* The same, but `abbreviation`, unless NULL or empty, chooses in an overlap and must be that of the
 * rules; "03" also stands for "+03" and "-03", and after a capital the case does not matter. It is
 * converted in place as by ltzID(). */
ub4 ltzGetLocalA(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                 const LdiDate* reading, char* abbreviation, sb4* offset, ub1* daylight,
                 ub1* ambiguous);

/* ---- Listing ------------------------------------------------------------------------------- */

/* Name `index`, from 0, in the order of ltzCmp(); NULL after the last. */
const char* ltzStep(const ltzfile* zones, ub2 index);

/* Return each name once for every abbreviation of its zone, which is then in the state; NULL at the
 * end. The caller first clears the state. ltzStepA() holds memory until the end, and then starts
 * again. ltzStepB() holds none, but ends at a zone whose abbreviations do not fit its slots. */
const char* ltzStepA(const ltzfile* zones, ltzStepAState* state);
const char* ltzStepB(const ltzfile* zones, ltzStepBState* state);

/* Allocate the history of a zone, `*size` bytes: a count, then 10 bytes for each transition, which
 * are its UTC instant as an ldxedate, the offset's hours + 20 and minutes + 60, and the daylight
 * flag. The count has one byte (255 for more) or, in the large form, four in big-endian order. */
ub4 ltzGetTransArray(const ltzfile* zones, ub2 id, ub1** array, ub4* size);
ub4 ltzGetTransArrayLarge(const ltzfile* zones, ub2 id, ub1** array, ub4* size);
ub4 ltzFreeTransArray(ub1** array);

/* ---- Reading an image in pieces ------------------------------------------------------------ */

/* Reads `count` items of `item_size` bytes from `position` into `buffer` of `size` bytes. */
ub4 ltzRead(struct SlfStream* file, ub4 position, ub4 item_size, ub4 count, void* buffer, ub4 size);

/* Gives an LTZ_PIECE_ in `*buffer`. Without a file it points into `zones` and `*length` is 0. With
 * one, `zones` is the directory piece read before, and `*length` bytes are read into memory that
 * the caller frees with ssMemFree(); a failure frees it and makes `*buffer` NULL.
 *
 * The transition times come in windows that hold the records `*first` to `*last`. For
 * LTZ_PIECE_NEXT_TIMES start with `*buffer` NULL and `*last` 0, and keep them and `*position`
 * between calls. LTZ_PIECE_WANTED_TIMES fills the caller's LTZ_WINDOW_SIZE bytes, from
 * ssMemMalloc(), unless they already hold the wanted records. */
ub4 ltzLookup(struct SlfStream* file, const ltzfile* zones, ub1 piece, void** buffer, ub4* length,
              ub4* first, ub4* last, ub4* position, ub4 wanted_first, ub4 wanted_last);

TESSEL_END_DECLS

#endif
