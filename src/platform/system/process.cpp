// The end of the process, its standard streams, scratch memory and the host's resource registry.
#include <tesselcore/process.h>
#include <tesselcore/scan.h>
#include <tesselcore/system_memory.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

namespace {

// Not under a mutex, so that a signal handler may end the process at any moment.
constinit std::atomic<SlzExitHandler> exit_handler = nullptr;

// Null means that nobody has registered. The second one serves both kinds of release.
constinit std::atomic<SlrCallback> register_callback = nullptr;
constinit std::atomic<SlrCallback> release_callback = nullptr;

void announce_end(bool aborting) {
  // The handler is read once into a local, so a change by another thread between test and call
  // cannot lead to a call through null.
  if (const SlzExitHandler handler = exit_handler) handler(aborting);
}

}  // namespace

// The swap is one step, so of two threads that set handlers at once, each gets the one it
// replaced. A null handler switches the announcement off.
boolean slzsetexithdl(SlzExitHandler handler, SlzExitHandler* previous) {
  const SlzExitHandler former = exit_handler.exchange(handler);
  if (previous != nullptr) *previous = former;
  return true;
}

SlzExitHandler slzgetexithdl() { return exit_handler; }

// The handler runs before the functions registered with atexit(). A parent that waits sees only
// the low 8 bits: 256 arrives as 0.
void slzexit(ub4 status) {
  announce_end(false);
  std::exit(static_cast<int>(status));
}

void slzabort() {
  announce_end(true);
  std::abort();
}

int slzprintf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int result = vprintf(format, arguments);
  va_end(arguments);
  return result;
}

int slzscanf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int result = slmxdoscan(stdin, format, arguments);
  va_end(arguments);
  return result;
}

// The memory lasts only until the worker returns. Up to SLMA_STACK_SIZE bytes come from the stack,
// more from the heap. The worker is called even if that allocation fails, and must then cope with
// null.
void slmaacb(SlmaWorker worker, void* argument, size_t size) {
  alignas(max_align_t) ub1 on_stack[SLMA_STACK_SIZE];
  if (size <= sizeof on_stack) return worker(argument, on_stack);
  void* scratch = ssMemMalloc(size);
  worker(argument, scratch);
  if (scratch != nullptr) ssMemFree(scratch);
}

void smxaacb(SlmaWorker worker, void* argument, size_t size) { slmaacb(worker, argument, size); }

ub4 slmxgetncpu() {
  const long count = sysconf(_SC_NPROCESSORS_ONLN);
  // 0 means that the system could not tell.
  return count < 0 ? 0 : count;
}

void slmxnoop() {}

// Orders stores as well as loads, and the "memory" clobber keeps the compiler from moving accesses
// across it.
void slmxreadbarrier() { __asm__ volatile("mfence" ::: "memory"); }

// A null callback removes the registration, after which slrreg() returns -1 for that kind.
int slrrescbkfnreg(SlrCallback callback, ub4 kind) {
  if (kind != SLR_REGISTER && kind != SLR_RELEASE) return -1;
  (kind == SLR_REGISTER ? register_callback : release_callback) = callback;
  return 0;
}

int slrreg(void* a, void* b, void* c, ub4 kind, void* e, void* f) {
  if (kind != SLR_REGISTER && kind != SLR_RELEASE && kind != SLR_RELEASE_OTHER) return -1;
  // SLR_RELEASE_OTHER shares the release callback, which gets `kind` unchanged and can tell the
  // two apart.
  const SlrCallback callback = kind == SLR_REGISTER ? register_callback : release_callback;
  return callback == nullptr ? -1 : callback(a, b, c, kind, e, f);
}
