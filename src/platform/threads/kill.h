// What a fork means for threads that have been asked to end.
#pragma once

namespace tessel::platform {

// For the child, in which the other threads will not end.
void forget_kills();

}  // namespace tessel::platform
