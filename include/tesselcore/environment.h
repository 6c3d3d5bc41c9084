/* Settings: the environment, the env file, the base table and logical names.
 *
 *   char home[1024];
 *   ub4 error;
 *   int length = slzgetevar(&error, "VELMAR_HOME", 11, home, sizeof home - 1, 0);
 *   if (length > 0) home[length] = 0;
 *
 * The env file is env.vlm in VELMAR_HOME: lines of "key = value", with comments after "#". It is
 * read once, and only the keys of slzgetevarf_wlist count.
 *
 * The base table is vlmbasetab in /etc or else in a home's install/ directory: lines of
 * "home:base" or "home:base:name:flag", where the flag Y marks a read-only home. The last line for
 * a home counts. What is found for VELMAR_HOME is kept for the life of the process.
 *
 * In a process with more rights than whoever started it, such as a set-user-ID program or a server
 * whose file has capabilities, what comes with the environment chooses no folder, file or library:
 * VELMAR_HOME and its like, what slztln() expands and what LFI_PATH_VARIABLE names count only once
 * the process has set them itself, as by setenv() from its own configuration.
 *
 * All lengths and sizes are in bytes. */
#ifndef TESSELCORE_ENVIRONMENT_H
#define TESSELCORE_ENVIRONMENT_H

#include <tesselcore/os_error.h>

/* Results of the look-ups, in place of a length. */
enum { SLZ_NOT_FOUND = -1, SLZ_FAILED = -2 };

/* Values of an error word; 0 is success. */
enum {
  SLZ_ERROR_BAD_ARGUMENT = 21100, /* also: an env file's value does not fit; an endless chain */
  SLZ_ERROR_TOO_LONG = 21101,     /* a name above 31 bytes; a variable that does not fit */
  SLZ_ERROR_NO_MEMORY = 21102,
  SLZ_ERROR_NOT_FOUND = 21104
};

/* Payload codes. The first value is a size, where one matters; the second numbers the place. */
enum {
  SLZ_CODE_BAD_ARGUMENT = 7202, /* also: a variable that stands in for the table does not fit */
  SLZ_CODE_TOO_LONG = 7204,     /* also: there is no base table */
  SLZ_CODE_UNTRANSLATED = 7217,
  SLZ_CODE_NO_VALUE = 8275
};

/* Flag of slzgetevar(): look each value up as a name in turn, and give the last. */
enum { SLZ_CHAIN = 0x1 };

TESSEL_BEGIN_DECLS

extern const char* const slzgetevarf_wlist[2];

/* Copies a setting, without a terminator, from the environment or else the env file. Returns its
 * length (at most 4096), SLZ_NOT_FOUND (an empty variable too) or SLZ_FAILED. */
int slzgetevar(ub4* error, const char* name, size_t name_length, char* value, size_t size,
               ub4 flags);

/* The same from the env file of another home, which is read anew: the first setting whose key
 * begins with `key`. */
int slzgetevarf_ohome(const char* home, size_t home_length, ub4* error, const char* key,
                      size_t key_length, char* value, size_t size);

/* Set a variable; a NULL value is an empty one. Return 1, or 0 with `error` set. Like putenv(),
 * they take no lock. slzubsetevar() keeps the variable in `buffer`, which needs the two lengths
 * and 2 bytes and must live while the variable is set. */
boolean slzsetevar(ub4* error, const char* name, size_t name_length, const char* value,
                   size_t value_length);
boolean slzubsetevar(ub4* error, const char* name, size_t name_length, const char* value,
                     size_t value_length, char* buffer, size_t size);

/* Three directories of a home, or of VELMAR_HOME when `home` is NULL. Each writes a terminated text
 * and returns its length, or a negative result with the payload filled. While no descriptor is free
 * to look for the table, that is SLZ_FAILED with the system's error number.
 *
 * The base: the table's; for VELMAR_HOME, when there is none or it does not fit, the variable
 * VELMAR_BASE. */
int slzgetohvlmbase(SlosPayload* payload, const char* home, size_t home_length, char* output,
                    size_t size);

/* For the home's writable files: the home itself or, when it is read-only, homes/<name> in the base
 * (in the home's parent, when the home is its own base). */
int slzgetohvlmbasehome(SlosPayload* payload, const char* home, size_t home_length, char* output,
                        size_t size);

/* For configuration files: the home itself or, when it is read-only, the base (config in the home's
 * parent, when the home is its own base). */
int slzgetohvlmbaseconfig(SlosPayload* payload, const char* home, size_t home_length, char* output,
                          size_t size);

/* Expands logical names: "?" is VELMAR_HOME, "@" VELMAR_SID, and "$NAME" and "${NAME}" are
 * settings. A backslash makes the next character ordinary. Returns `output`, terminated, with its
 * length in `length`; or NULL with the payload filled. After SLZ_CODE_UNTRANSLATED the output ends
 * with the input from the failing reference on; after SLZ_CODE_TOO_LONG it holds what fitted. */
char* slztln(SlosPayload* payload, const char* input, size_t input_length, char* output,
             size_t size, size_t* length);

TESSEL_END_DECLS

#endif
