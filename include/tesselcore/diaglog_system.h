/* What the diagnostic log needs of the system: the host's identity, unique ids and the log files.
 * Programs that log through <tesselcore/diaglog.h> need none of this. Results are ZIR_ values.
 *
 * A log directory (mode 0770) holds the current file, "log.xml" (mode 0600), and its predecessors,
 * "log" N ".xml". N is the time of the file's last change in seconds, but above the numbers of the
 * files that are there, so that the oldest always has the lowest. No other file of the directory is
 * counted or touched. A "log.xml" that is a link, has a second name or belongs to neither this user
 * nor the directory's owner is not written (ZIR_OPEN_FAILED). */
#ifndef TESSELCORE_DIAGLOG_SYSTEM_H
#define TESSELCORE_DIAGLOG_SYSTEM_H

#include <tesselcore/diaglog.h>

enum { SLDM_PATH_SIZE = 1025, SLDM_MAX_HOST_NAME = 256, SLDM_UID_SIZE = 16 };

/* The failure of sldmui(), sldmrand() and sldmhostid(). */
#define SLDM_FAILED 0xFFFFFFFFu

typedef struct sldmctx {
  sldmrepository* buffer_owner; /* whom the bytes in the context's write buffer are for */
  char host_name[SLDM_MAX_HOST_NAME + 1];
  char host_address[256];
  char uid_text[36]; /* of the last unique id */
  ub1 uid[SLDM_UID_SIZE];
  VlmMem* memory;
} sldmctx;
TESSEL_STATIC_ASSERT(sizeof(sldmctx) == 584);

/* All zeros, but for the limits, before sldmOpen(). */
struct sldmrepository {
  ldmctx* context;
  ub4 flush_threshold; /* messages that may wait in the write buffer */
  ub4 waiting_messages;
  ub4 is_open;
  ub4 segment_kib;
  ub4 bus_stop_kib;
  char directory[SLDM_PATH_SIZE];
  char log_file[SLDM_PATH_SIZE];
  char rotated_file[SLDM_PATH_SIZE]; /* the last name that rotation chose */
  ub1 has_given_up;                  /* on an outage, before another took over the buffer */
  sb4 descriptor;                    /* -1 except during a write */
  ub4 missing_messages;              /* which the log does not mention yet */
};
TESSEL_STATIC_ASSERT(sizeof(sldmrepository) == 3112);

TESSEL_BEGIN_DECLS

/* ---- Identities ---- */

/* Finds the host's name and address; sldmTerm() ends the use of the host database. */
ub4 sldmInit(sldmctx* system, VlmMem* memory);
ub4 sldmTerm(sldmctx* system);

/* Stores the first address of `host` as a numeric text, and the name of that address. `name` may be
 * `host`. Sizes are in bytes. */
ub4 sldmGetHostInfo(const char* host, char* address, size_t address_size, char* name,
                    size_t name_size);

/* Makes a unique id and points `*text` at its 35 characters in `system`: hexadecimal groups of 12,
 * 4, 4 and 12 digits, joined by hyphens. */
ub4 sldmCreateUid(sldmctx* system, const char** text);

/* The 16 bytes of a unique id: the clock, the process, and random bytes or else a hardware address.
 */
ub4 sldmui(sldmctx* system, ub1* bytes);

/* Fills `length` bytes from the system's random device. */
ub4 sldmrand(sldmctx* system, void* buffer, size_t length);

/* Copies at most `length` of the 6 bytes of the hardware address of the first network interface
 * that is up, running and able to broadcast. Fails if there is none. */
ub4 sldmhostid(sldmctx* system, void* buffer, size_t length);

/* ---- Files ---- */

/* "logs" under VELMAR_HOME, in a buffer that each call overwrites; NULL when there is none. */
const char* sldmGetDefPath(void);

/* Composes the paths, creates the directory if it is missing, and marks the repository open. */
ub4 sldmOpen(sldmrepository* repository, const char* directory, const char* name);
ub4 sldmClose(sldmrepository* repository);

/* Appends `length` bytes to the current file, all or none, and returns when they are on the disk.
 * The file is first rotated if they would take it past the segment limit. Whenever a file is
 * created, the oldest are removed until the log files total no more than the bus-stop limit less
 * one segment. Writers take turns by flock() on the file; one that has waited a second for its turn
 * rotates the file instead. A full disk, a lack of descriptors and a denied rename are waited out
 * for about a minute. */
ub4 sldmWrite(sldmrepository* repository, const void* bytes, sb4 length);

TESSEL_END_DECLS

#endif
