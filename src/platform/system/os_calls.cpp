/*
 * Passes calls for descriptors, streams, sockets, libraries and mutexes straight on to the C
 * library. Results and errno reach the caller as the system left them, and a call that a signal
 * interrupts is not repeated here. Each `ss_osw_w` function has a second, weak name further down,
 * which is the same code at the same address. A program that defines such a weak name itself gets
 * its own definition when it is linked.
 */
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <cerrno>

int ss_osw_wpipe(int* ends) { return pipe(ends); }
FILE* ss_osw_wpopen(const char* command, const char* mode) { return popen(command, mode); }
// Only for streams from ss_osw_wpopen(). It waits for the command to end and returns its wait
// status, not a plain exit code.
int ss_osw_wpclose(FILE* stream) { return pclose(stream); }
// The system looks at `permissions` only when the flags may create a file, so other callers can
// pass 0.
int ss_osw_wopen(const char* path, int flags, ub4 permissions) {
  return open(path, flags, permissions);
}
int ss_osw_wcreat(const char* path, ub4 permissions) { return creat(path, permissions); }
int ss_osw_wclose(int descriptor) { return close(descriptor); }
FILE* ss_osw_wfopen(const char* path, const char* mode) { return fopen(path, mode); }
// On success the stream owns the descriptor: closing the stream closes both.
FILE* ss_osw_wfdopen(int descriptor, const char* mode) { return fdopen(descriptor, mode); }
FILE* ss_osw_wfreopen(const char* path, const char* mode, FILE* stream) {
  // The old file is closed even when the new one cannot be opened.
  return freopen(path, mode, stream);
}
int ss_osw_wfclose(FILE* stream) { return fclose(stream); }
int ss_osw_wdup(int descriptor) { return dup(descriptor); }
// If `target` is open, it is closed first and an error from that is lost. Equal numbers leave it
// as it is.
int ss_osw_wdup2(int descriptor, int target) { return dup2(descriptor, target); }
int ss_osw_wsocket(int domain, int type, int protocol) { return socket(domain, type, protocol); }
void* ss_osw_wdlopen(const char* name, int flags) { return dlopen(name, flags); }
int ss_osw_wdlclose(void* library) { return dlclose(library); }
// These three return the error number itself and do not report through errno.
int ss_osw_wpthread_mutex_lock(pthread_mutex_t* mutex) { return pthread_mutex_lock(mutex); }
int ss_osw_wpthread_mutex_trylock(pthread_mutex_t* mutex) { return pthread_mutex_trylock(mutex); }
int ss_osw_wpthread_mutex_unlock(pthread_mutex_t* mutex) { return pthread_mutex_unlock(mutex); }

// Fails on each call, with errno set as for a system call that does not exist.
int ss_osw_wport_create() {
  errno = ENOSYS;
  return -1;
}

// An alias needs its target defined in this same source, under exactly the symbol name in the
// string, so renaming a function above means changing its string here.
[[gnu::weak, gnu::alias("ss_osw_wpipe")]] int ssOswPipe(int*);
[[gnu::weak, gnu::alias("ss_osw_wpopen")]] FILE* ssOswPopen(const char*, const char*);
[[gnu::weak, gnu::alias("ss_osw_wpclose")]] int ssOswPclose(FILE*);
[[gnu::weak, gnu::alias("ss_osw_wopen")]] int ssOswOpen(const char*, int, ub4);
[[gnu::weak, gnu::alias("ss_osw_wcreat")]] int ssOswCreat(const char*, ub4);
[[gnu::weak, gnu::alias("ss_osw_wclose")]] int ssOswClose(int);
[[gnu::weak, gnu::alias("ss_osw_wfopen")]] FILE* ssOswFopen(const char*, const char*);
[[gnu::weak, gnu::alias("ss_osw_wfdopen")]] FILE* ssOswFdopen(int, const char*);
[[gnu::weak, gnu::alias("ss_osw_wfreopen")]] FILE* ssOswFreopen(const char*, const char*, FILE*);
[[gnu::weak, gnu::alias("ss_osw_wfclose")]] int ssOswFclose(FILE*);
[[gnu::weak, gnu::alias("ss_osw_wdup")]] int ssOswDup(int);
[[gnu::weak, gnu::alias("ss_osw_wdup2")]] int ssOswDup2(int, int);
[[gnu::weak, gnu::alias("ss_osw_wsocket")]] int ssOswSocket(int, int, int);
[[gnu::weak, gnu::alias("ss_osw_wdlopen")]] void* ssOswDlopen(const char*, int);
[[gnu::weak, gnu::alias("ss_osw_wdlclose")]] int ssOswDlclose(void*);
[[gnu::weak, gnu::alias("ss_osw_wpthread_mutex_lock")]] int ssOswPthread_mutex_lock(
    pthread_mutex_t*);
[[gnu::weak, gnu::alias("ss_osw_wpthread_mutex_trylock")]] int ssOswPthread_mutex_trylock(
    pthread_mutex_t*);
[[gnu::weak, gnu::alias("ss_osw_wpthread_mutex_unlock")]] int ssOswPthread_mutex_unlock(
    pthread_mutex_t*);
[[gnu::weak, gnu::alias("ss_osw_wport_create")]] int ssOswPortCreate();
// Has no counterpart above. Unless another definition replaces it, the call does nothing.
[[gnu::weak]] void ssOswRecvSockFd(int) {}
