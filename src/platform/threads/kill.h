// What the signal layer does for threads that have been asked to end.
#pragma once

namespace tessel::platform {

// For the child of a fork. It was the parent's threads that were asked to end.
void forget_kills();

// For a SIGTERM that no handler of the host's has heard. If the layer took it only for the sake of
// such threads, the host gets it again, or ends by it, once they have gone.
void repeat_unheard_termination();

}  // namespace tessel::platform
