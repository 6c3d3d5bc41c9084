// Runs a function when the scope ends, unless dismissed: the undo steps of a set-up that can fail.
//
//   ScopeGuard close_file([&] { close(file); });
//   if (!read_header(file)) return false;
//   close_file.dismiss();
//
// Like every object with a destructor, it must not be live across a long jump.
#pragma once

#include <utility>

namespace tessel {

template <typename Action>
class [[nodiscard]] ScopeGuard {
 public:
  explicit ScopeGuard(Action action) : action_(std::move(action)) {}
  ScopeGuard(const ScopeGuard&) = delete;
  ScopeGuard& operator=(const ScopeGuard&) = delete;
  ~ScopeGuard() {
    if (armed_) action_();
  }

  void dismiss() { armed_ = false; }

 private:
  Action action_;
  bool armed_ = true;
};

}  // namespace tessel
