/* The compiler that turns a message source into a message file.
 *
 *   / A comment; so is a line that begins with "#".
 *   12, 0, "no more %s\n"
 *   /c kitchen, urgent
 *
 * A message line holds the number, an auxiliary number and the text; numbers must ascend. In a text
 * \n is a line feed, \t a tab and \" a quote, and any other backslash is itself. A text is cut to
 * LMS_MAX_TEXT_SIZE bytes, with a warning. Lines that begin with "/c" name the class of the message
 * before them; a name that does not fit LMS_MAX_CLASS_SIZE is dropped.
 *
 * Texts are in the character set of the language handle. What stands before a text is ASCII bytes
 * in every set, and so are the codes of the closing quote and of the letters after a backslash.
 * Class names are taken byte by byte: keep them to ASCII where escape sequences switch the set.
 *
 * Diagnostics go to standard error. Threads that compile at once each need a global area. */
#ifndef TESSELCORE_MESSAGE_COMPILER_H
#define TESSELCORE_MESSAGE_COMPILER_H

#include <tesselcore/messages.h>

TESSEL_BEGIN_DECLS

/* The caller's source, which is read three times and must be the same each time. Opening, with the
 * mode "r", gives NULL for a failure. Reading stores the next line, terminated, in `size` bytes, or
 * returns 0 at the end. Closing returns 0 for success. They must return: a jump would leave the
 * message file open. */
typedef void* (*lmsgopenf)(const char* name, const char* mode, int escape);
typedef int (*lmsgreadf)(void* source, char* line, size_t size);
typedef int (*lmsgclosef)(void* source);

enum { LMS_SOURCE_LINE_SIZE = 1024 };

/* Writes the file of a facility, in the handle's language, into `directory`, or for NULL below the
 * install root; the folder must exist. Numbers above 65535 need `wide_numbers`. With `strict`, a
 * cut text is a failure and a long English one is noted. Returns whether it succeeded. An error in
 * the source leaves an existing file alone; a failed write leaves an incomplete one. */
boolean lmsggfx2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                 const char* directory, const char* product, const char* facility, ub4 wide_numbers,
                 ub4 strict, const lxhnd* language, lxglo* glo);

/* The same without the options, without the directory, and without either. */
boolean lmsggfx(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                const char* directory, const char* product, const char* facility,
                const lxhnd* language, lxglo* glo);
boolean lmsggfl2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                 const char* product, const char* facility, ub4 wide_numbers, ub4 strict,
                 const lxhnd* language, lxglo* glo);
boolean lmsggfl(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                const char* product, const char* facility, const lxhnd* language, lxglo* glo);

/* ---- The file ---- */

/* Format 3 has two halves of numbers, and entries in their wide form. */
enum { LMS_FORMAT_NARROW = 2, LMS_FORMAT_WIDE = 3 };

enum { LMS_NAME_SIZE = 50 };

/* The blocks of the messages, or of the classes, of one half. */
typedef struct lmssection {
  ub4 master_blocks; /* 1 */
  ub4 index_blocks;  /* one for every 256 data blocks */
  ub4 data_blocks;
} lmssection;

/* The start of block 1. A name is packed: each character is its position, from 1, in the alphabet
 * a to z, 0 to 9, "_", "-". */
typedef struct lmsheader {
  ub1 charset[LMS_NAME_SIZE];
  ub4 format;
  ub4 header_blocks; /* 1 */
  lmssection lower_messages;
  ub4 lowest_number;
  ub4 highest_number;
  ub4 message_count;
  ub4 text_size;
  ub1 product[LMS_NAME_SIZE];
  ub1 facility[LMS_NAME_SIZE];
  ub1 language[LMS_NAME_SIZE];
  ub4 entry_fields; /* 3, or in the wide format 4 */
  lmssection lower_classes;
  lmssection upper_messages; /* these two: in the wide format only */
  lmssection upper_classes;
} lmsheader;

TESSEL_STATIC_ASSERT(sizeof(lmsheader) == 280);
TESSEL_STATIC_ASSERT(offsetof(lmsheader, format) == 52);
TESSEL_STATIC_ASSERT(offsetof(lmsheader, product) == 88);
TESSEL_STATIC_ASSERT(offsetof(lmsheader, entry_fields) == 240);

/* A message or a class. In a finished block, `length` is the offset of the text. */
typedef struct lmsrecord {
  ub2 key;
  ub2 value; /* the auxiliary number, or the number of names */
  ub2 length;
} lmsrecord;

typedef struct lmswiderecord {
  ub2 key[2]; /* their sum */
  ub2 value;
  ub2 length;
} lmswiderecord;

/* ---- The steps. A `record` is an lmsrecord, or with `wide` an lmswiderecord. ---- */

/* The backslash of the handle's character set. */
int lmsgbsl(const lxhnd* language, lxglo* glo);

/* Parses a message line into the record and up to LMS_MAX_TEXT_SIZE bytes of `text`, which is the
 * result; NULL for an error. With a NULL `language` the text is taken byte by byte. */
char* lmsgln(const char* line, void* record, char* text, const lxhnd* language, lxglo* glo,
             int escape, boolean wide);

/* Whether the line begins with "/c". Moves *line past as much of that as it finds. */
boolean lmsgskc(const char** line);

/* Adds the names of a class line to the record, and their bytes at `out`, as far as the record's
 * length stays within `room`. Returns the record's number of names, or 0 for another line. */
ub4 lmsgcln(const char* line, void* record, char* out, size_t room, boolean wide);

/* The first pass: checks the message lines and finds the highest number. */
boolean lmsgpasmax(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* highest,
                   boolean wide, const lxhnd* language, lxglo* glo);

/* The second and third pass, for the narrow and for the wide format. Without a header and a file
 * they only count; with them they also write all blocks but the first. */
boolean lmsgpas(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* lowest,
                ub4* highest, ub4* count, ub4* message_blocks, ub4* text_size, ub4* class_blocks,
                const lmsheader* header, slmsfile* file, ub4 strict, const lxhnd* language,
                lxglo* glo);
boolean lmsgpas2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* lowest,
                 ub4* highest, ub4* count, ub4* message_blocks, ub4* upper_message_blocks,
                 ub4* text_size, ub4* class_blocks, ub4* upper_class_blocks,
                 const lmsheader* header, slmsfile* file, ub4 strict, const lxhnd* language,
                 lxglo* glo);

/* For messages and for classes: copy a record to *entry and its text to *staged, and move both. */
void lmsgcmh(ub1** entry, const void* record, ub1** staged, const void* text, boolean wide);
void lmsgcch(ub1** entry, const void* record, ub1** staged, const void* text, boolean wide);

/* Complete a block of such entries: store their count, which takes `count_size` (2) bytes, add the
 * end entry and the staged texts, and turn the lengths into offsets. */
void lmsgcmt(ub1* block, ub2 count, size_t count_size, ub1* entries_end, ub1* entries,
             const void* staged, size_t staged_size, boolean wide);
void lmsgcct(ub1* block, ub2 count, size_t count_size, ub1* entries_end, ub1* entries,
             const void* staged, size_t staged_size, boolean wide);

/* Writes the 512 bytes of a block, or prints why it cannot and returns false. */
boolean lmsgfwm(slmsfile* file, ub2 block, const void* bytes);

TESSEL_END_DECLS

#endif
