// How the builder stops: with a message that says which object could not be made, and why.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <utility>

namespace tessel::datagen {

[[noreturn]] inline void fail(const std::string& message) { throw std::runtime_error(message); }

// Runs `work`, and puts `subject` in front of the message of any failure.
template <typename Work>
auto concerning(const std::string& subject, Work work) {
  try {
    return work();
  } catch (const std::exception& error) {
    fail(subject + ": " + error.what());
  }
}

// `value` as the type of the field that is to hold it.
template <typename Field, typename Value>
Field fit(Value value, const char* field) {
  if (!std::in_range<Field>(value)) {
    fail(std::string(field) + " cannot hold " + std::to_string(value));
  }
  return static_cast<Field>(value);
}

}  // namespace tessel::datagen
