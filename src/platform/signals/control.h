// Unthreaded, the system ignores a signal for as long as all its handlers are disabled. These need
// the layer's lock.
#pragma once

#include "platform/signals/table.h"

namespace tessel::platform {

bool has_only_disabled(int signal);
bool is_switched_off(int signal);

// Gives such a signal back to the dispatcher. False when the system refuses.
bool switch_on(int signal);

}  // namespace tessel::platform
