// Threads by number. Callers keep a thread in 32 bits, which a pthread_t does not fit, so each
// thread is numbered when it is started or first asks, and a table leads back to the system's name.
// Numbers are not reused: a stale one finds no thread, where a stale pthread_t might find another.
//
// The functions that return an int return 0 or an error number, ESRCH for an unknown thread.
#pragma once

#include <tesselcore/threads.h>

#include <csignal>

namespace tessel::platform {

using ThreadNumber = uint32_t;
inline constexpr ThreadNumber kNoThread = 0;

ThreadNumber current_thread();
// The same without memory, for signal handlers: kNoThread in a thread that is new to the layer.
ThreadNumber known_thread();

// Whether a thread is known to have ended. It may still run the destructors of its keys.
bool has_ended(ThreadNumber number);

struct ThreadOptions {
  size_t stack_size = 0;  // bytes; 0 for the system's default
  bool detached = false;
};

// `number` is set before the thread runs.
int start_thread(SltsStart start, void* argument, ThreadOptions options, ThreadNumber& number);
int join_thread(ThreadNumber number);
int signal_thread(ThreadNumber number, int signal);
// The same, with a value for the signal's information.
int signal_thread(ThreadNumber number, int signal, sigval value);

// Has the C library load what pthread_exit() needs. The first thread to call that would load it,
// which takes memory and the loader's lock; but that thread may be in a signal's handler, or
// awaited by one that is unloading a library. To be called without locks.
void prepare_early_ends();

// Sends SIGTERM to a thread and notes that it is to end. However it then ends, it calls
// `last_words`. EALREADY, and no signal, if it has been told before.
using LastWords = void (*)();
int condemn_thread(ThreadNumber number, LastWords last_words);
// Safe in a signal handler.
bool own_thread_is_condemned();
// For a condemned thread, wherever it is; it will call its last words.
[[noreturn]] void end_own_thread();

// A priority from 0 to 127. It is only kept: ordinary threads have none on this system.
int get_thread_priority(ThreadNumber number, int& priority);
int set_thread_priority(ThreadNumber number, int priority);

// The thread that an id names; kNoThread for the null id.
inline ThreadNumber thread_of(const sltstid* id) {
  return id == nullptr || *id == nullptr || !(*id)->valid ? kNoThread : (*id)->number;
}

}  // namespace tessel::platform
