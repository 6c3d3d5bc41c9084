// A stack of expressions that holds each at most once.
#pragma once

#include <algorithm>
#include <bitset>

#include "regex/compile/expressions.h"

namespace tessel::regex {

class WorkStack {
 public:
  size_t size() const { return size_; }
  Expression operator[](size_t position) const { return entries_[position]; }
  Expression top() const { return entries_[size_ - 1]; }
  bool overflowed() const { return overflowed_; }

  // Returns whether the expression was new, and there was room for it.
  bool insert(size_t position, Expression expression) {
    if (holds_[expression]) return false;
    if (overflowed_ || size_ >= kCapacity) {
      overflowed_ = true;
      return false;
    }
    if (position < size_) {
      std::copy_backward(entries_ + position, entries_ + size_, entries_ + size_ + 1);
    }
    entries_[position] = expression;
    holds_[expression] = true;
    ++size_;
    return true;
  }
  void push(Expression expression) { insert(size_, expression); }
  void pop() { holds_[entries_[--size_]] = false; }

 private:
  static constexpr size_t kCapacity = 768;

  Expression entries_[kCapacity];
  size_t size_ = 0;
  std::bitset<kMaxExpressions> holds_;
  bool overflowed_ = false;
};

}  // namespace tessel::regex
