/* The system calls that a host may replace.
 *
 * The library opens and closes descriptors, streams and shared libraries through the ssOsw*
 * functions; only directories, the making of temporary files, and opens that guard against links
 * (SlfFopen2(), LFIOPTY_NOLINK and LFIOPTY_REALPATH) go straight to the system.
 * They are weak symbols, called through the dynamic symbol table: a host program that
 * defines one sees every such call, and can pass it on to the ss_osw_w* function of the same
 * meaning. Arguments, results and errno are those of the system call in the name.
 *
 * The rest of the platform layer, which needs no runtime:
 *
 *   os_error.h        the records in which it reports failures
 *   system_memory.h   the allocator, which a host may replace too
 *   os_file.h         streams, descriptors and mappings
 *   directory.h       directories
 *   packed_file.h     data files inside a shared library
 *   threads.h         threads and the run mode
 *   locks.h           mutexes, conditions, semaphores and read-write locks
 *   thread_storage.h  data that each thread has for itself
 *   signals.h         signals and the alarm; timers.h builds on them
 *   tcp.h             sockets
 *   environment.h     settings
 *   process.h         small services of the process
 *   processor.h       the features of the processor
 */
#ifndef TESSELCORE_OS_CALLS_H
#define TESSELCORE_OS_CALLS_H

#include <pthread.h>
#include <stdio.h>
#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

int ssOswPipe(int* ends);
FILE* ssOswPopen(const char* command, const char* mode);
int ssOswPclose(FILE* stream);
int ssOswOpen(const char* path, int flags, ub4 permissions);
int ssOswCreat(const char* path, ub4 permissions);
int ssOswClose(int descriptor);
FILE* ssOswFopen(const char* path, const char* mode);
FILE* ssOswFdopen(int descriptor, const char* mode);
FILE* ssOswFreopen(const char* path, const char* mode, FILE* stream);
int ssOswFclose(FILE* stream);
int ssOswDup(int descriptor);
int ssOswDup2(int descriptor, int target);
int ssOswSocket(int domain, int type, int protocol);
void* ssOswDlopen(const char* name, int flags);
int ssOswDlclose(void* library);
int ssOswPthread_mutex_lock(pthread_mutex_t* mutex);
int ssOswPthread_mutex_trylock(pthread_mutex_t* mutex);
int ssOswPthread_mutex_unlock(pthread_mutex_t* mutex);
/* This system has no event ports: returns -1 with errno ENOSYS. */
int ssOswPortCreate(void);
/* Tells a host that a descriptor arrived over a socket. The library's own does nothing. */
void ssOswRecvSockFd(int descriptor);

/* What they do unless they are replaced. */
int ss_osw_wpipe(int* ends);
FILE* ss_osw_wpopen(const char* command, const char* mode);
int ss_osw_wpclose(FILE* stream);
int ss_osw_wopen(const char* path, int flags, ub4 permissions);
int ss_osw_wcreat(const char* path, ub4 permissions);
int ss_osw_wclose(int descriptor);
FILE* ss_osw_wfopen(const char* path, const char* mode);
FILE* ss_osw_wfdopen(int descriptor, const char* mode);
FILE* ss_osw_wfreopen(const char* path, const char* mode, FILE* stream);
int ss_osw_wfclose(FILE* stream);
int ss_osw_wdup(int descriptor);
int ss_osw_wdup2(int descriptor, int target);
int ss_osw_wsocket(int domain, int type, int protocol);
void* ss_osw_wdlopen(const char* name, int flags);
int ss_osw_wdlclose(void* library);
int ss_osw_wpthread_mutex_lock(pthread_mutex_t* mutex);
int ss_osw_wpthread_mutex_trylock(pthread_mutex_t* mutex);
int ss_osw_wpthread_mutex_unlock(pthread_mutex_t* mutex);
int ss_osw_wport_create(void);

TESSEL_END_DECLS

#endif
