/* The records and single steps of the parameter manager. Most callers want only
 * <tesselcore/parameters.h>. A read is these steps:
 *
 *   lrmpgpi(handle, &read, &callbacks, descriptor, table);
 *   read.source = LRM_FROM_STRING;
 *   read.text = "rows=20";
 *   if (setjmp(frame.jump) == 0) {
 *     lemptfs(&read.frames, &frame);
 *     result = lrmpzpparse(&read, &callbacks, 0, 0);
 *   }
 *   lemptfr(&read.frames, &frame);
 *   lmmhpfree(read.memory, read.heap, 0);
 *
 * A step that "ends the read" stores the failure in the read's `error` and throws it to the read's
 * own frames. Without a frame it returns the failure, or NULL. */
#ifndef TESSELCORE_PARAMETER_STEPS_H
#define TESSELCORE_PARAMETER_STEPS_H

#include <tesselcore/heap.h>
#include <tesselcore/os_file.h>
#include <tesselcore/parameters.h>
#include <tesselcore/parse_driver.h>

/* ---- The store. In its chains the first `previous` is the last, and the last `next` NULL. ---- */

typedef struct lrmvalue {
  char* qualifier;
  char* source_name;
  char* comment;
  size_t source_name_length;
  void* value;
  struct lrmvalue* next;
  struct lrmvalue* previous;
  ub1 source;
  ub1 kind;
} lrmvalue;

typedef struct lrmkey {
  char* name;
  lrmvalue* values; /* at least one */
} lrmkey;

typedef struct lrmkeynode {
  lrmkey* key;
  struct lrmkeynode* next; /* the key that was first set before this one */
} lrmkeynode;

typedef struct lrmentry {
  char* name;
  lrmkey* key;
  struct lrmentry* previous;
  struct lrmentry* next;
} lrmentry;

typedef struct lrmtable {
  ub4 bucket_count;
  lrmentry** buckets;
} lrmtable;

enum { LRM_BUCKET_COUNT = 2053 };

/* Results of the key table's operations. */
enum {
  LRM_TABLE_NO_KEY = 1,
  LRM_TABLE_OUT_OF_MEMORY = 2,
  LRM_TABLE_ABSENT = 3,
  LRM_TABLE_MISSING = 4,
  LRM_TABLE_DUPLICATE = 5
};

enum { LRM_STORE_EXISTS = 2 };
enum { LRM_REPEAT_REFUSED = 1, LRM_REPEAT_KEEPS = 4, LRM_REPEAT_REPLACES = 5 };

/* What a handle points at. A copy has only the store, its two flags and `terminator_width`. */
typedef struct lrmctx {
  lpmctx* program;
  lemfacility* facility;
  lmmctx* memory;
  lemctx* errors;
  lsfctx* formatter;
  lxhnd own_language;
  lxhnd* language;
  lxglo own_glo;
  lxglo* glo;
  lmshnd messages;
  boolean loading; /* a read is part of another, which will complete the parameters */
  boolean answered_request;
  boolean is_owner; /* not a copy */
  boolean messages_open;
  boolean has_language_data;
  lrmerrorfunction on_error;
  void* error_argument;
  lrmhelpfunction on_help;
  void* help_argument;
  const lrmcallbacks* callbacks;
  void* callback_argument;
  lrmtable* table;
  lrmkeynode* keys;
  boolean utf16;
  lxhnd utf16_language;
  ub4 terminator_width;  /* of the language's texts, in bytes */
  ub4 nested_files;      /* how deep the innermost read is */
  ub4 named_files;       /* that the outermost read has come to, in all */
  struct lrmcall* calls; /* of readers, under way or left by a jump */
} lrmctx;

/* ---- One read ---- */

/* The codes of tokens, besides the ASCII codes of "=", "-", "(" and ")". The value of one that has
 * a text is a char*. */
enum {
  LRM_TOKEN_END = 0,
  LRM_TOKEN_FLAG = 259,       /* the name of a boolean, after a hyphen */
  LRM_TOKEN_HYPHEN_KEY = 260, /* any other name there */
  LRM_TOKEN_QUOTED = 261,
  LRM_TOKEN_WORD = 262,
  LRM_TOKEN_KEY = 263, /* a word before "=" */
  LRM_TOKEN_COMMENT = 264
};

/* A value as it was written. */
typedef struct lrmnode {
  const char* text;
  const char* comment;
  struct lrmnode* next;
  ub4 list; /* which outermost pair of parentheses it stands in, from 1; or 0 */
} lrmnode;

enum { LRM_EXCERPT_SIZE = 16 };

/* The start of a token, for messages. */
typedef struct lrmexcerpt {
  ub1 length;
  char text[LRM_EXCERPT_SIZE];
} lrmexcerpt;

enum { LRM_INPUT_OPEN = 0, LRM_INPUT_UNKNOWN_SOURCE = 1, LRM_INPUT_ENDED = 2 };

/* It points into itself, so it stays where lrmpgpi() prepared it. */
typedef struct lrmread {
  lrmhandle* handle;
  const lrmdescriptor* descriptor;
  const lrmdefinition* table;
  lmmctx* memory;
  lmmhp* heap;   /* of tokens, nodes and buffers; nothing is freed before the whole */
  lemctx errors; /* the program's, but with the read's own frames: threads do not share them */
  lemframes frames;
  pzctx7* parse; /* while it runs */
  ub4 error;
  boolean error_awaits_report;
  lxwchar bad_character;
  boolean stopped; /* help or the version was asked for */

  /* The source, which the caller fills in: LRM_FROM_*, and what goes with that. */
  ub1 source;
  const char* text;
  const char* const* arguments;
  ub4 argument_count;
  ub4 line; /* of a file: where the latest token begins, or what an action deals with; 0 before */
  SlfStream* file;
  ub8 file_size; /* a hint: the file is read to its end */
  ub4 ended_lines;
  boolean owns_file; /* it is read at `file_position`, and at its end closed and made NULL */
  sb8 file_position;
  const char* file_name;

  /* The input: `text` is the string, the current argument, or what is buffered of the file. */
  ub1 started;
  ub1 end_state; /* LRM_INPUT_* */
  ub1 shifted;
  ub1 file_ended;
  ub4 argument_index;
  size_t length;
  size_t position;
  ub1* buffer;
  lxuchar* units;

  /* The lexer and the actions. */
  pztoken* pushed_back;
  ub4 depth;
  ub4 closed_lists;
  ub1 after_hyphen;
  ub1 comment_pending;
  ub1 reported_syntax;
  lrmexcerpt current_token;
  lrmexcerpt previous_token;
  const char* previous_key;
  const char* previous_qualifier;
  boolean gave_way; /* the previous key's values, to earlier ones that win */
  ub4* name_marks;  /* of the definitions, NULL before the first key */
} lrmread;
TESSEL_STATIC_ASSERT(sizeof(lrmread) == 336);

/* ---- Help and completion ---- */

typedef struct lrmhelpline {
  const lrmdefinition* definition;
  ub4 needed; /* bytes of the name */
} lrmhelpline;

typedef struct lrmhelporder {
  const lrmdescriptor* descriptor;
  lrmctx* context;
} lrmhelporder;

/* The definitions that are being completed, the innermost first. */
typedef struct lrmchain {
  const lrmdefinition* definition;
  const struct lrmchain* outer;
} lrmchain;

typedef struct lrmallocator {
  lmmctx* memory;
  lmmhp* heap;
  ub4 flags;
} lrmallocator;

TESSEL_BEGIN_DECLS

/* Gives the error function "VAV-00101: " and the message, cut to fit LRM_MESSAGE_SIZE, with the
 * typed arguments of <tesselcore/arguments.h>. Each text takes two: its length, and itself. */
void lrmperr(lrmhandle* handle, ub4 number, ...);

/* Convert a terminated text between UTF-16 and the set UTF8, and give the terminated result and its
 * length in bytes or units. lrmpu8to16() writes to *units unless that is NULL: room for one unit
 * more than the text has bytes. *text, or a new *block, is to be freed with lrmpufree(). */
sword lrmpu16to8(lrmhandle* handle, const lxuchar* units, char** text, size_t* length);
sword lrmpu8to16(lrmhandle* handle, const char* text, void** block, lxuchar** units,
                 size_t* length);
void lrmpufree(lrmhandle* handle, void* block);

/* ---- The store ---- */

/* Make an empty store: 0, LRM_STORE_EXISTS or LRM_FAILED. Free it: 0 or LRM_FAILED. */
sword lrmppcr(lrmhandle* handle);
sword lrmppde(lrmhandle* handle);

/* Frees the keys and values but not the table; only lrmppde() or lrmsps() may follow. */
sword lrmppfr(lrmhandle* handle);

/* Stores `value`, a block of the top heap, by the rules for repeated keys. With the result 0 the
 * block has passed to the store; with any other the store is unchanged. */
sword lrmppin(lrmhandle* handle, const char* qualifier, ub1 source, const char* source_name,
              size_t source_name_length, void* value, const lrmdefinition* definition,
              const lrmdescriptor* descriptor, boolean append, const char* comment);

/* The LRM_REPEAT_* for a new value from this source that meets `stored`. */
sword lrmppcis(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmvalue* stored,
               ub1 source, const char* source_name);

/* Make a key table, or return NULL; free the handle's, but not its keys, and return 0 or 1. */
lrmtable* lrmphcr(lrmhandle* handle, ub4 bucket_count);
sword lrmphde(lrmhandle* handle);

/* Add, find and change an entry; give a name's bucket. Return 0 or an LRM_TABLE_*. */
sword lrmphin(lrmhandle* handle, lrmtable* table, const char* name, lrmkey* key);
sword lrmphse(lrmhandle* handle, const lrmtable* table, const char* name, lrmkey** key);
sword lrmphcv(lrmhandle* handle, lrmtable* table, const char* name, lrmkey* key);
sword lrmphhv(const char* name, ub4 bucket_count, ub4* bucket);

/* Fills `copy` with copies of a table's entries, keys and values, as lrmcpc() does. */
sword lrmcpch(const lrmctx* context, const lrmtable* table, lrmtable* copy, lrmallocate allocate,
              void* argument);

/* ---- Keys, help and completion ---- */

/* lrmckv() for LRM_ABBREVIATIONS, which does not report an unknown key. A whole name wins over
 * longer ones, and over the requests. */
sword lrmpatk(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
              const char* key, const lrmdefinition** definition);

/* Orders two lrmhelplines by name, for lsrsrx() with an lrmhelporder. */
int lrmprhsc(void* order, const void* first, const void* second);

/* Completes one definition; `chain` may be NULL. */
sword lrmpsvp(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
              const lrmdefinition* definition, const lrmchain* chain);

/* The lrmallocate that default and value functions are given, with an lrmallocator. */
void* lrmpsva(void* allocator, ub4 size);

/* ---- Input and tokens. `read` is an lrmread also where the driver's types make it void. ---- */

/* Prepares a read and the driver's callbacks. Returns 0, or -1 when the heap cannot be made. */
sword lrmpgpi(lrmhandle* handle, lrmread* read, pzcallbacks7* callbacks,
              const lrmdescriptor* descriptor, const lrmdefinition* table);

/* The code of the next character, which with `take` is passed; 0 at the end. They are one function.
 * A file that cannot be read, or has a character that cannot be printed, ends the read. */
lxwchar lrmpgcs(lrmread* read, boolean take);
lxwchar lrmpgcm(lrmread* read, boolean take);

/* The token source, which may end the read; the keyword test, which says no; and the error handler,
 * which reports a read's first syntax error. */
pztoken* lrmplex(void* read, ub4 request, pztoken* token);
ub1 lrmpkey(void* read, sb2 code);
void lrmppeh(void* read, ub2 number, ub4 severity, pztoken* token, pzmessage* message);

/* Notes the text of a token for that report. */
void lrmpstv(lrmread* read, const char* text, ub4 length);

/* ---- The grammar ---- */

/* Parses the read's source. Returns a PZ_RESULT_*, or -1 after a fatal error of the driver. */
sb1 lrmpzpparse(lrmread* read, const pzcallbacks7* callbacks, ub2 substitute, ub1 tracing);

/* Fill a zeroed context that has its error context and facility, which may throw; release it. */
void lrmpzpk(lrmread* read, pzctx7* parse, lpmctx* program, ub8 reserved, ub2 substitute,
             const pzcallbacks7* callbacks, ub1 tracing);
void lrmpzpz(pzctx7* parse);

/* Its reduction function, and its copies of a value and of a stack entry. */
void lrmpzax(void* parse, ub2 rule, pztoken* current_token);
void* lrmpzpcval(void* target, const void* source);
void* lrmpzpcste(void* target, const void* source);

/* ---- Its actions ---- */

/* Make a node, or end the read; link `rest` behind the last of `first`; give a node a comment. */
lrmnode* lrmavlc(lrmread* read, const char* text);
lrmnode* lrmavla(lrmread* read, lrmnode* rest, lrmnode* first);
lrmnode* lrmavlo(lrmread* read, lrmnode* node, const char* comment);

/* Store, or give to the callback, or end the read: the positional values; those after a flag; and
 * those of a key, which are NULL for a flag. */
sword lrmaipp(lrmread* read, lrmnode* values);
sword lrmailp(lrmread* read, lrmnode* values);
sword lrmaikv(lrmread* read, const char* key, lrmnode* values);

/* Converts and stores one parameter's values, and reads the files that they name. It does not end
 * the read. */
sword lrmaivv(lrmread* read, const char* qualifier, const lrmnode* values,
              const lrmdefinition* definition, boolean append, boolean unused);

TESSEL_END_DECLS

#endif
