// The seven operations of the signal layer, as the copy that serves the process performs them.
// Arguments and results are those of the entry points.
#pragma once

#include <tesselcore/signals.h>

namespace tessel::platform {

int register_handler(SlosPayload* payload, int signal, SslssHandler function, void* argument,
                     ub4 flags);
int unregister_handler(SlosPayload* payload, int signal, ub4 id);
int modify_handler(SlosPayload* payload, int signal, ub4 id, ub4 operation);
int await_handlers(SlosPayload* payload, const SslssHandlerName* list);
int set_alarm(SlosPayload* payload, ub4 id, const SslssInterval* interval);
int start_signal_thread(ub4 threaded, SslssNotify notify, ub4 poll_milliseconds);
int stop_signal_thread();

// For the library's own handlers: in threaded mode too, such a one runs in whichever thread
// receives the signal, and when it goes as the last, the signal is given back. The caller's mask is
// left alone. The first returns an id, or -1.
int register_process_wide(int signal, SslssHandler function);
void unregister_process_wide(int signal, ub4 id);

}  // namespace tessel::platform
