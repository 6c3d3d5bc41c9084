/* Small services of the process: its end, time, the group file, the standard streams, scratch
 * memory, processors, and the host's resource registry. */
#ifndef TESSELCORE_PROCESS_H
#define TESSELCORE_PROCESS_H

#include <grp.h>
#include <tesselcore/os_error.h>

/* Is told whether the process is about to abort (1) or to exit (0). */
typedef void (*SlzExitHandler)(ub4 aborting);

/* Payload codes of the clock and the sleeps; the payload also has the error number. */
enum { SLTR_CODE_NO_CLOCK = 52, SLTR_CODE_NO_HANDLER = 7255, SLTR_CODE_NO_TIMER = 7270 };

/* Results of sslzgetgrent(). */
enum {
  SSLZ_GROUP_READ = 0,
  SSLZ_GROUP_END = 1,
  SSLZ_GROUP_BUFFER_TOO_SMALL = 2,
  SSLZ_GROUP_COPY_FAILED = 3,
  SSLZ_GROUP_NO_SCAN = 4
};

/* Scratch areas up to this many bytes are on the stack. */
enum { SLMA_STACK_SIZE = 1024 };

/* `scratch` is NULL when there was no memory for it. */
typedef void (*SlmaWorker)(void* argument, void* scratch);

/* Kinds of request to the resource registry, and its two callbacks. */
enum { SLR_REGISTER = 1, SLR_RELEASE = 2, SLR_RELEASE_OTHER = 4 };
typedef int (*SlrCallback)(void* a, void* b, void* c, ub4 kind, void* e, void* f);

TESSEL_BEGIN_DECLS

/* Install the exit handler, which may be NULL, and give the former one if `previous` is not NULL
 * (returns 1); read it. */
boolean slzsetexithdl(SlzExitHandler handler, SlzExitHandler* previous);
SlzExitHandler slzgetexithdl(void);

/* Call the exit handler, then exit() or abort(). */
TESSEL_NORETURN void slzexit(ub4 status);
TESSEL_NORETURN void slzabort(void);

/* Hundredths of a second since the calling thread's first call; it wraps. Sets the payload's code,
 * and returns 0 when that is not 0. */
ub4 sltrgcs(SlosPayload* payload);

/* Sleeps, or for 0 yields, and tells in `slept`, unless NULL, for how many microseconds. Returns 0,
 * with EINTR in the payload when a signal cut it short, or else an error number. */
int sltrusleep(SlosPayload* payload, ub4 microseconds, ub4* slept);

/* Sleeps for the whole interval, in any thread and whatever signals are handled meanwhile; alarms
 * are left alone. Sets the payload's code: SLTR_CODE_NO_TIMER for a negative interval.
 * slsigclk() is a signal handler that does nothing. */
void sslsleep(SlosPayload* payload, sb4 microseconds);
void slsigclk(int signal);

/* A scan of the group file; another thread's waits until this one ends. sslzgetgrent() clears
 * `error`, fills `entry` with pointers into `buffer`, and returns an SSLZ_GROUP_* result. */
void sslzsetgrent(void);
ub4 sslzgetgrent(ub4* error, struct group* entry, void* buffer, size_t size);
void sslzendgrent(void);

/* printf(), and slmxdoscan() (scan.h) on standard input. */
int slzprintf(const char* format, ...);
int slzscanf(const char* format, ...);

/* Call `worker` once, with `size` bytes of scratch memory. They are one function. */
void slmaacb(SlmaWorker worker, void* argument, size_t size);
void smxaacb(SlmaWorker worker, void* argument, size_t size);

/* The number of processors online; 0 when the system cannot tell. */
ub4 slmxgetncpu(void);

/* Nothing; and a full memory fence. */
void slmxnoop(void);
void slmxreadbarrier(void);

/* Installs, or with NULL removes, the callback for SLR_REGISTER or for SLR_RELEASE. Returns 0, or
 * -1 for another kind. */
int slrrescbkfnreg(SlrCallback callback, ub4 kind);

/* Passes a request to the callback of its kind and returns the answer; -1 when there is none. The
 * other arguments mean what the host's callbacks take them to. */
int slrreg(void* a, void* b, void* c, ub4 kind, void* e, void* f);

TESSEL_END_DECLS

#endif
