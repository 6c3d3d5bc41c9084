#include <tesselcore/exceptions.h>
#include <tesselcore/process.h>
#include <tesselcore/signals.h>
#include <tesselcore/system_memory.h>

#include <csignal>
#include <cstring>
#include <type_traits>
#include <utility>

const char* const SlehExceptID[4] = {"Sleh_arithmetic", "Sleh_illegal_instruction",
                                     "Sleh_access_violation", "Sleh_other"};

static_assert(std::is_same_v<jmp_buf, sigjmp_buf>);
jmp_buf slehjmbuf;

namespace {

constexpr int kThrown = -1;  // what setjmp() returns

// The signal of each class but the last, in the order of the classes.
constexpr int kClassSignals[] = {SIGFPE, SIGILL, SIGSEGV};
constexpr int kTerminatingSignals[] = {
    SIGHUP, SIGPIPE, SIGALRM, SIGTERM, SIGUSR1, SIGUSR2, SIGPOLL, SIGVTALRM, SIGPROF, SIGQUIT,
    SIGILL, SIGTRAP, SIGABRT, SIGFPE,  SIGBUS,  SIGSEGV, SIGSYS,  SIGXCPU,   SIGXFSZ};
constexpr int kLastSignalCaught = 49;

void pop_frame(lehctx& context, lehframe& frame) {
  ssMemFree(std::exchange(frame.payload, nullptr));
  context.top = frame.outer;
  --context.depth;
}

// A payload that belongs to no frame while its exception is on its way.
struct Copy {
  void* payload;
  size_t size;
};

[[noreturn]] void deliver(lehctx& context, const void* id, Copy copy, void* information,
                          ub4 extra) {
  while (context.top != nullptr && context.top->in_handler != 0) pop_frame(context, *context.top);
  lehframe* frame = context.top;
  if (frame == nullptr) {
    ssMemFree(copy.payload);
    lehppcb(&context, id);
  }
  frame->id = id;
  frame->payload = copy.payload;
  frame->payload_size = copy.size;
  frame->pending = 1;
  frame->in_handler = 1;
  frame->information = information;
  frame->extra = extra;
  longjmp(frame->jump, kThrown);
}

void announce(const lehctx& context, const void* id, const void* payload, size_t size,
              void* information) {
  if (context.top == nullptr || context.on_throw == nullptr) return;
  context.on_throw(context.argument, id, payload, size, information);
}

void catch_signal(int signal) {
  SlosPayload report{};
  sslssreghdlr(&report, signal, reinterpret_cast<SslssHandler>(SlehpSighnd), nullptr,
               SSLSS_RUN_LAST | SSLSS_EXCLUSIVE);
}

}  // namespace

sword LehInitialize(lehctx* context, lehthrowhook on_throw, lehpanichook on_panic, void* argument) {
  if (context == nullptr) return -1;
  *context = {on_throw, on_panic, argument, nullptr, 0};
  return 0;
}

void LehTerminate(lehctx*) {}

sword lehpinf(lehctx* context, lehframe* frame) {
  if (context == nullptr || frame == nullptr) return 1;
  frame->id = nullptr;
  frame->payload = nullptr;
  frame->payload_size = 0;
  frame->pending = 0;
  frame->in_handler = 0;
  frame->outer = std::exchange(context->top, frame);
  ++context->depth;
  return 0;
}

void lehptrf(lehctx* context, lehframe* frame) {
  if (frame->pending != 0) lehpdrt(context, frame);
  const bool was_top = context->top == frame;
  pop_frame(*context, *frame);
  if (!was_top) lehppcb(context, "Bad Frame");
}

void lehpdt(lehctx* context, const void* id, const void* payload, size_t size, void* information,
            ub4 extra) {
  announce(*context, id, payload, size, information);
  // Copied before any frame is passed over: a handler may throw its own frame's payload again.
  void* copy = payload != nullptr && size != 0 ? ssMemMalloc(size) : nullptr;
  if (copy != nullptr) std::memcpy(copy, payload, size);
  deliver(*context, id, {copy, copy != nullptr ? size : 0}, information, extra);
}

void lehpdrt(lehctx* context, lehframe* frame) {
  const Copy copy{std::exchange(frame->payload, nullptr), frame->payload_size};
  pop_frame(*context, *frame);
  announce(*context, frame->id, nullptr, 0, frame->information);
  deliver(*context, frame->id, copy, frame->information, frame->extra);
}

void lehppcb(lehctx* context, const void* id) {
  if (context->on_panic != nullptr) context->on_panic(context->argument, id);
  slzabort();
}

sword lehpcmp(lehctx*, const char* id, const char* prefix) {
  return std::strncmp(id, prefix, std::strlen(prefix)) == 0 ? 0 : -1;
}

void SlehpInitFrame(const lehctx* context, slehframe* frame, ub4 kind, void* first_word,
                    boolean disabled, void* second_word) {
  if (context == nullptr || frame == nullptr) return;
  *frame = {kind, first_word, disabled, context->depth, second_word};
}

void SlehpSignal(lehctx*, const slehframe* frame, ub4 mode, const ub4* classes) {
  if (frame->disabled != 0) return;
  if (mode == SLEH_CATCH_ALL) {
    for (int signal = 1; signal <= kLastSignalCaught; ++signal) catch_signal(signal);
  } else if (mode == SLEH_CATCH_TERMINATING) {
    for (const int signal : kTerminatingSignals) catch_signal(signal);
  } else {
    for (; classes != nullptr && *classes != 0; ++classes) {
      if (*classes < SLEH_OTHER) catch_signal(kClassSignals[*classes - SLEH_ARITHMETIC]);
    }
  }
}

void SlehpSighnd(sword signal_number) {
  int signal_class = SLEH_ARITHMETIC;
  for (const int signal : kClassSignals) {
    if (signal == signal_number) break;
    ++signal_class;
  }
  siglongjmp(slehjmbuf, signal_class);
}
