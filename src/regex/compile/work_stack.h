// A stack of expressions that holds each at most once.
#pragma once

#include <bitset>

#include "regex/compile/expressions.h"

namespace tessel::regex {

class WorkStack {
 public:
  size_t size() const { return size_; }
  Expression top() const { return entries_[size_ - 1]; }
  bool overflowed() const { return overflowed_; }

  // One already held keeps its place and does not move to the top. A new one that finds the stack
  // full is dropped, as is each after it, so whoever pushes must check overflowed().
  void push(Expression expression) {
    if (holds_[expression]) return;
    overflowed_ |= size_ == kCapacity;
    if (overflowed_) return;
    entries_[size_++] = expression;
    holds_[expression] = true;
  }
  void pop() { holds_[entries_[--size_]] = false; }

 private:
  static constexpr size_t kCapacity = 768;

  Expression entries_[kCapacity];
  size_t size_ = 0;
  std::bitset<kMaxExpressions> holds_;
  bool overflowed_ = false;
};

}  // namespace tessel::regex
