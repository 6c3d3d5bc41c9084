// While the object lives, a signal keeps cutting short the system calls of the thread that made it.
#pragma once

#include <pthread.h>
#include <unistd.h>

#include <csignal>
#include <thread>

namespace tessel::test {

class Interruptions {
 public:
  Interruptions() {
    struct sigaction without_restart = {};
    without_restart.sa_handler = [](int) {};
    sigaction(SIGURG, &without_restart, &before_);
    sender_ = std::jthread([target = pthread_self()](const std::stop_token& stop) {
      for (; !stop.stop_requested(); usleep(1000)) pthread_kill(target, SIGURG);
    });
  }
  ~Interruptions() {
    sender_ = {};
    sigaction(SIGURG, &before_, nullptr);
  }

 private:
  struct sigaction before_ = {};
  std::jthread sender_;
};

}  // namespace tessel::test
