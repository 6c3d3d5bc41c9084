// What a fork means for threads that have been asked to end.
#pragma once

namespace tessel::platform {

// Keep sltstkill() from being half done when the process is copied. The caller has signals blocked,
// and takes the signal layer's lock after this.
void hold_kills();
void release_kills();

// For the child, in which the other threads will not end. Needs the signal layer's lock.
void forget_kills();

}  // namespace tessel::platform
