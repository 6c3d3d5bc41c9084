// What is used of the C library's internals: it exports these, but does not declare them. A test
// fails when they no longer do what is said here.
#pragma once

#include <pthread.h>

extern "C" {

// Its backtrace(), which shares the unwinder with pthread_exit(). By that name, a function of the
// host's might be called instead.
int trace_calls(void** frames, int room) asm("__backtrace");

// A list of records for each thread. longjmp() and pthread_exit() run those that they pass, from
// the latest on, and take them off the list.
// NOLINTBEGIN(bugprone-reserved-identifier, readability-identifier-naming)
void _pthread_cleanup_push(_pthread_cleanup_buffer* record, void (*routine)(void*), void* argument);
void _pthread_cleanup_pop(_pthread_cleanup_buffer* record, int execute);
// NOLINTEND(bugprone-reserved-identifier, readability-identifier-naming)
}
