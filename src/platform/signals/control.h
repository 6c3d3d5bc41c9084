// Unthreaded, the system ignores a signal for as long as all its handlers are disabled. These need
// the layer's lock.
#pragma once

#include "platform/signals/table.h"

namespace tessel::platform {

bool has_only_disabled(const Slot& slot);
bool is_switched_off(const Slot& slot);

// Gives such a signal back to the dispatcher. False when the system refuses.
bool switch_on(int signal);

}  // namespace tessel::platform
