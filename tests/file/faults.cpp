#include "faults.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <utility>

namespace tessel::test {
namespace {

void limit_file_size(rlim_t size) {
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  limit.rlim_cur = std::min(size, limit.rlim_max);
  setrlimit(RLIMIT_FSIZE, &limit);
}

bool close_is_to_fail(int descriptor) {
  return faults.close_fails && (fcntl(descriptor, F_GETFL) & O_ACCMODE) != O_RDONLY;
}

int fail() {
  errno = EIO;
  return -1;
}

void begin_open(int flags) {
  if ((flags & O_ACCMODE) == O_RDONLY) return;
  if (faults.before_open) std::exchange(faults.before_open, nullptr)();
  faults.last_open_flags = flags;
}

void begin_transfer() {
  if (faults.before_transfer) std::exchange(faults.before_transfer, nullptr)();
}

}  // namespace

Faults faults;

FullDisk::FullDisk(size_t size) {
  std::signal(SIGXFSZ, SIG_IGN);
  limit_file_size(size);
}

FullDisk::~FullDisk() { limit_file_size(RLIM_INFINITY); }

}  // namespace tessel::test

using namespace tessel::test;

ssize_t read(int descriptor, void* buffer, size_t size) {
  begin_transfer();
  return syscall(SYS_read, descriptor, buffer, std::min(size, faults.most_per_read));
}

ssize_t write(int descriptor, const void* bytes, size_t size) {
  begin_transfer();
  return syscall(SYS_write, descriptor, bytes, std::min(size, faults.most_per_write));
}

ssize_t pread(int descriptor, void* buffer, size_t size, off_t position) {
  begin_transfer();
  if (faults.reads_before_failure >= 0 && faults.reads_before_failure-- == 0) return fail();
  return syscall(SYS_pread64, descriptor, buffer, std::min(size, faults.most_per_read), position);
}

ssize_t pwrite(int descriptor, const void* bytes, size_t size, off_t position) {
  begin_transfer();
  return syscall(SYS_pwrite64, descriptor, bytes, std::min(size, faults.most_per_write), position);
}

int rename(const char* from, const char* to) noexcept {
  return faults.rename_fails ? fail() : renameat(AT_FDCWD, from, AT_FDCWD, to);
}

int ssOswOpen(const char* path, int flags, ub4 permissions) {
  begin_open(flags);
  return ss_osw_wopen(path, flags, permissions);
}

int openat(int folder, const char* path, int flags, ...) {
  va_list arguments;
  va_start(arguments, flags);
  const mode_t permissions = (flags & O_CREAT) != 0 ? va_arg(arguments, mode_t) : 0;
  va_end(arguments);
  begin_open(flags);
  return static_cast<int>(syscall(SYS_openat, folder, path, flags, permissions));
}

int ssOswClose(int descriptor) {
  const bool fails = close_is_to_fail(descriptor);
  const int result = ss_osw_wclose(descriptor);
  return fails ? fail() : result;
}

int ssOswFclose(FILE* stream) {
  const bool fails = close_is_to_fail(fileno(stream));
  const int result = ss_osw_wfclose(stream);
  return fails ? fail() : result;
}
