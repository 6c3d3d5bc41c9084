/* The parameter manager: typed parameters from texts, files, arguments and the environment.
 *
 *   static const lrmdefinition table[] = {
 *       {.name = "input", .position = 0, .kind = LRM_STRING},
 *       {.name = "rows", .position = LRM_NOT_POSITIONAL, .kind = LRM_INTEGER},
 *       {NULL}};
 *   lrmdescriptor rules = {0};
 *   lrmhandle* parameters = lrmini(NULL, print_error, NULL, 0, NULL, NULL);
 *   lrmpaa(parameters, &rules, table, (const char* const*)argv + 1, argc - 1);  // data.txt rows=20
 *   lrmgiv(parameters, NULL, NULL, 0, "rows", 0, &rows);
 *   lrmtrm(parameters);
 *
 * Texts, files and arguments have one syntax: positional values first, and then parameters.
 *
 *   key=value  key=a b  key=(a, b)   one or more values; white space and commas separate them
 *   label.key=value                  the same, with a qualifier that is stored beside each value
 *   'it''s'  "a b"                   quoted; a quote is doubled, and a backslash joins lines
 *   a\=b                             a backslash makes any of  " # ' ( ) , - =  ordinary, and
 *                                    before white space it joins what follows
 *   -flag  -key value                not in files; values after them end the input
 *   # comment                        in files
 *
 * A handle with callbacks takes "-flag", "-key" and "value" for positional values.
 *
 * Only a list takes several values; "file=a b" reads both parameter files, as "file=a file=b" does.
 * Any other parameter refuses "name=John Smith" and "rows=10,000", from every source: text with
 * white space or commas needs quotes. A comma may not come before the first value, nor follow an
 * empty quoted one. In files a "#" begins a comment also within a word, unless that is quoted.
 *
 * Arguments and settings are not converted: in UTF-16 mode, bytes that are no character of UTF8,
 * such as a four-byte sequence, read as U+FFFD.
 *
 * One source holds at most about 32,700 parameters and values in a row.
 *
 * Texts are terminated and in the character set of the language handle, which may not be one that
 * escape sequences switch. In UTF-16 mode, parameter texts, files' contents, the texts of
 * definitions, the keys of queries and the strings that they copy out are UTF-16 in the machine's
 * order; all else is in the set UTF8.
 *
 * A callback may use the handle, but not end it, nor have another thread or coroutine start a read
 * on it. It may also leave by a throw or another jump: what the read still holds is then freed by
 * the handle's next read, or at its end.
 *
 * One thread at a time uses a handle. Results are 0 or a number from the list below. */
#ifndef TESSELCORE_PARAMETERS_H
#define TESSELCORE_PARAMETERS_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/number.h>

/* From 100 to 123 these are messages of the facility VAV, which the error function is given. Those
 * about the syntax write "..." for the value of a parameter, which may be a secret. What is wrong
 * in a file comes after its place: "VAV-00101: app.par, line 3: unknown parameter 'rwos'". */
enum {
  LRM_FAILED = 1,
  LRM_READ_FILE = 2, /* no failure: the value names a parameter file */
  LRM_ERROR_INTERNAL = 100,
  LRM_ERROR_UNKNOWN_KEY = 101,
  LRM_ERROR_VALUE_REFUSED = 102, /* reported as 121 or 122 */
  LRM_ERROR_BAD_BASE = 103,
  LRM_ERROR_NOT_INTEGER = 104,
  LRM_ERROR_NOT_BOOLEAN = 105,
  LRM_ERROR_OUT_OF_MEMORY = 106,
  LRM_ERROR_AMBIGUOUS_KEY = 107,
  LRM_ERROR_EXTRA_POSITIONAL = 108,
  LRM_ERROR_FILE = 109,
  LRM_ERROR_SYNTAX = 110, /* reported as itself for a value without a key, else as 116 to 118 */
  LRM_ERROR_UNCLOSED_QUOTE = 111,
  LRM_ERROR_REPEATED_KEY = 112, /* also: several values for what is no LRM_LIST */
  LRM_ERROR_IN_FILE = 113,
  LRM_ERROR_IN_ARGUMENTS = 114,
  LRM_ERROR_IN_ENVIRONMENT = 115,
  LRM_ERROR_SYNTAX_AFTER = 116,
  LRM_ERROR_SYNTAX_AT_START = 117,
  LRM_ERROR_SYNTAX_AT_END = 118,
  LRM_ERROR_NO_DEFAULT = 119,
  LRM_ERROR_NOT_NUMBER = 120,
  LRM_ERROR_NOT_ALLOWED = 121,
  LRM_ERROR_OUT_OF_BOUNDS = 122,
  LRM_ERROR_BAD_CHARACTER = 123,
  LRM_ERROR_BAD_ARGUMENT = 201, /* also: an empty value of a kind other than text */
  LRM_ERROR_WRONG_KIND = 202,
  LRM_ERROR_CIRCULAR = 203,
  LRM_ERROR_NO_DEFAULT_FUNCTION = 204,
  LRM_ERROR_NO_VALUE = 205,
  LRM_ERROR_BUFFER_TOO_SMALL = 206,
  LRM_ERROR_NO_ABBREVIATIONS = 211,
  LRM_ERROR_PARSE_FAILED = 212, /* no memory for the parse, or too many values */
  LRM_ERROR_NOT_RELEASED = 213,
  LRM_ERROR_IN_STRING = 221,
  LRM_ERROR_IN_CALLBACK = 222
};

/* The kinds of value, with what a pointer to one points at. */
enum {
  LRM_BOOLEAN = 1,   /* ub1, 0 or 1 */
  LRM_STRING = 2,    /* a text */
  LRM_INTEGER = 3,   /* sb4 */
  LRM_FILE_NAME = 4, /* a text; the parameter file is read where it is named, at most 32 deep, and
                        at most 1000 of them in one read */
  LRM_NUMBER = 5,    /* LNX_PREFIXED_SIZE bytes, the length first */
  LRM_UNSIGNED64 = 6 /* ub8 */
};

/* Where a value came from. */
enum {
  LRM_FROM_ENVIRONMENT = 0,
  LRM_FROM_STRING = 1,
  LRM_FROM_FILE = 2,
  LRM_FROM_ARGUMENTS = 3,
  LRM_FROM_VALUE_FUNCTION = 6,
  LRM_FROM_DEFAULT = 7,
  LRM_FROM_DEFAULT_FUNCTION = 8
};

typedef struct lrmhandle {
  struct lrmctx* context;
} lrmhandle;

/* ---- Definitions ---- */

enum {
  LRM_DEFAULT_BY_FUNCTION = 0x1,
  LRM_HIDDEN = 0x2,           /* from the help */
  LRM_ALWAYS_DERIVED = 0x4,   /* the value function runs even when there is a value */
  LRM_VALUES_WITH_CASE = 0x8, /* these two override LRM_WITH_CASE, except in UTF-16 mode */
  LRM_VALUES_WITHOUT_CASE = 0x10,
  LRM_LIST = 0x20 /* it keeps all the values that are given together */
};

/* Positions besides 0, 1, 2 ... */
enum { LRM_NOT_POSITIONAL = -1, LRM_AFTER_FLAG = -2 };

/* A value that a function gives comes from allocate(allocator, size), and passes to the store. */
typedef void* (*lrmallocate)(void* allocator, ub4 size);
typedef sword (*lrmdefaultfunction)(void* argument, const void* name, void** value, ub4* length,
                                    lrmallocate allocate, void* allocator);
/* It may leave *value NULL. A text may be several, joined by "^"; an LRM_UNSIGNED64 several, with
 * their size in bytes in *length. A result other than 0 ends the completion. */
typedef sword (*lrmvaluefunction)(lrmhandle* handle, void** value, ub4* length, void* argument,
                                  lrmallocate allocate, void* allocator);

/* A table of these ends with a NULL name. All other pointers may be NULL. */
typedef struct lrmdefinition {
  const void* name;
  ub4 flags;
  lrmdefaultfunction default_function;
  void* default_argument;
  const void* default_text;
  const void* default_number; /* an sb4 or a ub8; a NUMBER has no default */
  const ub1* default_boolean; /* "-flag" stores the opposite, or without one 1 */
  lrmvaluefunction value_function;
  void* value_argument;
  const sb4* dependencies; /* indexes, ended by -1: completed before the value function runs */
  const sb4* bounds;       /* the least and the greatest LRM_INTEGER */
  const void* const* allowed_texts; /* ended by NULL */
  const void* help;
  sb2 position;
  ub1 kind;
} lrmdefinition;

TESSEL_STATIC_ASSERT(sizeof(lrmdefinition) == 112);

/* ---- The rules of a read ----
 *
 * A key that comes again replaces its values of the same qualifier. Within one file, or in the
 * arguments, that is an error unless a flag says otherwise; but a list's values add up while no
 * other key comes between. To read the same file into one handle again, pass LRM_LAST_WINS. Keys,
 * qualifiers and allowed values are compared by their characters, whatever the language's sort
 * passes over. */
enum {
  LRM_WITH_CASE = 0x1,
  LRM_ABBREVIATIONS = 0x2,
  LRM_IGNORE_UNKNOWN_KEYS = 0x4,
  LRM_LAST_WINS = 0x8,
  LRM_FIRST_WINS = 0x10,
  LRM_ACCUMULATE = 0x20, /* a list's values always add up, those that are derived again too */
  LRM_NO_POSITIONALS = 0x40,
  LRM_NO_HELP = 0x80,         /* else the keys "help", "usage" and "?" print the help */
  LRM_NO_VERSION = 0x100,     /* else the key "version" calls the version function */
  LRM_STRICT_STRINGS = 0x200, /* repeats in parameter texts are treated as those in a file */
  LRM_PLAIN_COMMAS = 0x400,
  LRM_POSITIONALS_IN_FILES = 0x800,
  LRM_KEEP_COMMENTS = 0x1000, /* in every source; one on a value's line is stored with it */
  LRM_NO_REPEATS = 0x2000     /* from whatever source, so not after a default has been stored */
};

enum { LRM_TRANSLATION_STATUS_SIZE = 48 };

/* All pointers may be NULL. */
typedef struct lrmdescriptor {
  /* Ended by NULL. Without a list, the first letter decides: T or Y, and F or N; but none does when
   * the language's set is AL16UTF16. */
  const char* const* true_words;
  const char* const* false_words;
  sword (*version)(void* argument);
  void* version_argument;
  /* If it leaves the first word of `status` 0, the file to read is the *length bytes of `out`. */
  void (*translate_file_name)(ub4* status, const char* name, size_t name_length, char* out,
                              size_t size, size_t* length);
  ub4 flags;
} lrmdescriptor;

TESSEL_STATIC_ASSERT(sizeof(lrmdescriptor) == 48);

/* ---- Callbacks, for a caller who keeps the values itself ---- */

enum { LRM_MESSAGE_SIZE = 256 };

/* Returns 0 or a failure. For one other than LRM_FAILED, `parameter` and `complete` leave a text
 * for the error function in `message`. */
typedef sword (*lrmcallback)(void* argument, char* message, size_t size, ub4* unused);

typedef struct lrmcallbacks {
  lrmcallback open;
  /* Gets each value in place of the store. `position` is LRM_NOT_POSITIONAL when there is a key,
   * and then LRM_READ_FILE has the value read as a parameter file. `continues` is set for a value
   * of the same key or list as the one before. `note` is the comment with LRM_KEEP_COMMENTS, and
   * else the file's name. Absent texts are NULL. */
  sword (*parameter)(void* argument, char* message, size_t size, ub4* unused, const char* qualifier,
                     size_t qualifier_length, const char* key, size_t key_length, const char* value,
                     size_t value_length, sb4 position, ub4 continues, ub4 source, const char* note,
                     size_t note_length);
  lrmcallback complete; /* in place of lrmsmv() */
  lrmcallback close;    /* may be NULL */
} lrmcallbacks;

/* The codes of lrmsources.order. Others are skipped. */
enum {
  LRM_NEXT_STRING = 1,
  LRM_NEXT_FILE = 2,
  LRM_THE_ARGUMENTS = 3,
  LRM_THE_ENVIRONMENT = 4,
  LRM_THE_CALLBACK = 5
};

typedef struct lrmsources {
  const char* const* files;
  const void* const* strings;
  const char* const* arguments;
  ub4 argument_count;
  const ub1* order; /* ended by 0 */
  /* `ordinal` counts its calls from 1. */
  sword (*callback)(void* argument, lrmhandle* handle, const lrmdescriptor* descriptor,
                    const lrmdefinition* table, ub4 ordinal);
  void* callback_argument;
} lrmsources;

/* ---- The whole store, as lrmgakv() gives it ---- */

typedef struct lrmexportedvalue {
  char* qualifier;
  void* value;
  size_t length; /* of a text, in bytes or UTF-16 units; an LRM_FILE_NAME is never UTF-16 */
  void* utf16_block;
} lrmexportedvalue;

typedef struct lrmexportedkey {
  void* key;
  ub1 kind;
  ub4 count;
  lrmexportedvalue* values;
  void* utf16_block;
} lrmexportedkey;

/* Flag of lrminiu(). */
enum { LRM_UTF16 = 0x1 };

typedef void (*lrmerrorfunction)(void* argument, const char* message);
typedef void (*lrmhelpfunction)(void* argument);

TESSEL_BEGIN_DECLS

/* ---- Handles ---- */

/* Make a handle, or return NULL. Every pointer may be NULL; `language` is then that of NLS_LANG.
 * What is given must outlive the handle. Only lrminiu() reads `flags`. */
lrmhandle* lrminiu(lxhnd* language, lxglo* glo, lrmerrorfunction on_error, void* error_argument,
                   ub4 flags, const lrmcallbacks* callbacks, void* callback_argument);
lrmhandle* lrminit(lxhnd* language, lxglo* glo, lrmerrorfunction on_error, void* error_argument,
                   ub4 flags, const lrmcallbacks* callbacks, void* callback_argument);
lrmhandle* lrmini(lxhnd* language, lrmerrorfunction on_error, void* error_argument, ub4 flags,
                  const lrmcallbacks* callbacks, void* callback_argument);

/* Ends a handle; a copy is left as it is. Returns 0, LRM_FAILED for no handle, or
 * LRM_ERROR_NOT_RELEASED. */
sword lrmtrm(lrmhandle* handle);

/* Set the language, or for NULL that of NLS_LANG; stored texts are not converted. Give it: in
 * UTF-16 mode that is at first a twin in the set UTF8. */
void lrmsli(lrmhandle* handle, lxhnd* language);
lxhnd* lrmrlid(const lrmhandle* handle);

/* Empties the store. Returns 0 or LRM_FAILED. */
sword lrmsps(lrmhandle* handle);

/* ---- Reading. With callbacks, `table` may be NULL, except for lrmpev(). ----
 *
 * Values that were stored before a failure stay. */

/* Read a text, a file, or arguments (without the program's name, and joined by blanks). Then they
 * complete the parameters, unless help or the version was asked for, or a callback of lrmpas() or
 * of a completion has called them. */
sword lrmpst(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const void* text);
sword lrmpfi(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const char* file_name);
sword lrmpaa(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const char* const* arguments, ub4 count);

/* Reads the settings that are named like parameters, each as one value, and does not complete.
 * Names above 31 bytes are skipped; a value above 4096 gives LRM_ERROR_INTERNAL. */
sword lrmpev(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table);

/* Reads several sources, and completes once. A source that fails gives its LRM_ERROR_IN_*, and so
 * do the arguments and the environment when they are named twice. */
sword lrmpas(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const lrmsources* sources);

/* Completes: parameters without a value get their default, or that of their value function. */
sword lrmsmv(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table);

/* ---- Setting one value. The qualifier, the source's name and the comment may be NULL. ---- */

/* Store a copy of a value of the definition's kind, unchecked. `append` is 0 or 1. A text is in the
 * set UTF8 in UTF-16 mode, unlike that of the definition. */
sword lrmspv2(lrmhandle* handle, const char* qualifier, const lrmdefinition* definition,
              const void* value, const lrmdescriptor* descriptor, ub4 append, ub1 source,
              const char* source_name, const char* comment);
sword lrmspv(lrmhandle* handle, const char* qualifier, const lrmdefinition* definition,
             const void* value, const lrmdescriptor* descriptor, ub4 append, ub1 source,
             const char* source_name);

/* Store a key and a value as a read would; `key_length` must be -1. A file that is named is not
 * read: the result is then LRM_READ_FILE. */
sword lrmvsk2(lrmhandle* handle, const char* qualifier, const char* key, sb4 key_length,
              const char* text, const lrmdescriptor* descriptor, const lrmdefinition* table,
              ub4 append, ub4 source, const char* source_name, const char* comment);
sword lrmvskv(lrmhandle* handle, const char* qualifier, const char* key, sb4 key_length,
              const char* text, const lrmdescriptor* descriptor, const lrmdefinition* table,
              ub4 append, ub4 source, const char* source_name);

/* Convert `length` bytes, and report nothing. A boolean is one of the descriptor's words, or "1" or
 * "0". An integer is decimal, or hexadecimal after "%h", and above the most negative sb4. An
 * unsigned one may end in K, M, G or T, for powers of 1024. A NUMBER has the handle's decimal
 * character. */
sword lrmt2b(lrmhandle* handle, const char* text, size_t length, ub1* value,
             const lrmdescriptor* descriptor);
sword lrmt2i(lrmhandle* handle, const char* text, size_t length, sb4* value);
sword lrmt2i8(lrmhandle* handle, const char* text, size_t length, ub8* value);
sword lrmt2on(lrmhandle* handle, const char* text, size_t length, lnxnum* value);

/* Checks a value against the definition's bounds or allowed texts, and reports nothing. */
sword lrmcvv(lrmhandle* handle, const lrmdefinition* definition, const void* value,
             const lrmdescriptor* descriptor);

/* ---- Queries, which report nothing ----
 *
 * `key` is a definition's name, exactly. `index` counts, from 0, the key's values that have
 * `qualifier`, or for NULL all of them. The value's qualifier, or an empty text, is copied to
 * `qualifier_out` unless that is NULL. Sizes are in bytes. */

sword lrmgbv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub1* value);
sword lrmgiv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, sb4* value);
sword lrmg8v(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub8* value);
sword lrmgonv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
              const void* key, ub4 index, lnxnum* value);
sword lrmgsv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, void* text, ub4 size);

/* The store's own text, and the value's comment. Neither they nor `key` are ever UTF-16. */
sword lrmgsp(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const char* key, ub4 index, const char** text, size_t* length);
sword lrmgc(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
            const char* key, ub4 index, const char** text, size_t* length);

/* The value's LRM_FROM_*. For a file it copies the name, and the caller must see to it that
 * `file_name` has room: 1024 bytes hold the name of any file that was read. */
sword lrmgps(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub4* source, char* file_name);

/* Give copies of all keys, the newest first, with their values; and free them. */
sword lrmgakv(lrmhandle* handle, lrmexportedkey** keys, ub4* count);
sword lrmfkv(lrmhandle* handle, lrmexportedkey* keys, ub4 count);

/* ---- Keys and help ---- */

/* Finds a key's definition. It gives 0 and NULL for an unknown key that is ignored, and when it has
 * answered a request for help or the version. */
sword lrmckv(lrmhandle* handle, const char* key, const lrmdescriptor* descriptor,
             const lrmdefinition* table, const lrmdefinition** definition);

/* Whether the last key was such a request. */
boolean lrmhorv(const lrmhandle* handle);

/* Writes a line for each parameter to standard output, in UTF-16 mode in the set UTF8; LRM_FAILED
 * if it cannot. With LRM_ABBREVIATIONS they are sorted, and a "/" ends the part of a name that is
 * needed. */
sword lrmprh(lrmhandle* handle, const lrmdefinition* table, const lrmdescriptor* descriptor);

/* Has function(argument) called before the help is written. */
void lrmhcb(lrmhandle* handle, lrmhelpfunction function, void* argument);

/* ---- Saving ---- */

/* Writes a new parameter file for lrmpfi(), so in UTF-16 mode as UTF-16, without a byte-order mark:
 * a line for each value, the newest key first. LRM_ERROR_FILE if it exists or cannot be made;
 * LRM_FAILED if a write fails, or a value is left out because no parameter file can hold it, as
 * with a control character, the most negative sb4 or an infinite NUMBER.
 *
 * Names are written as they are, so one with a full stop or a character of the syntax does not read
 * back. A NUMBER has the language's decimal character, and under a language with another one it is
 * cut there. Qualifiers are not written, so a key that has several is then a repeated one. The keys
 * of an LRM_FILE_NAME come first: their files are read again, and the lines that follow replace
 * what those set, unless LRM_ACCUMULATE has lists add up. */
sword lrmdtf(lrmhandle* handle, const char* file_name);

/* Copies the store into memory from allocate(argument, size); with `end_source` it then ends
 * `handle`, without its `close` callback; language data that the handle took for itself, having
 * been given no `glo`, stays loaded. A copy answers queries, never in UTF-16, and nothing else.
 * Unless *copy is NULL, it is to be freed with lrmfrc(), also after a failure. */
sword lrmcpc(lrmhandle* handle, lrmhandle** copy, lrmallocate allocate, void* argument,
             ub4 end_source);
sword lrmfrc(lrmhandle* copy, void (*release)(void* argument, void* block), void* argument);

TESSEL_END_DECLS

#endif
