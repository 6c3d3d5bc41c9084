// Makes the system misbehave. This program defines the calls that the library makes, and they only
// pass requests on while `faults` is clear.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace tessel::test {

struct Faults {
  size_t most_per_read = SIZE_MAX;
  size_t most_per_write = SIZE_MAX;
  int reads_before_failure = -1;  // of a position; that one read fails
  bool close_fails = false;       // for files that were open for writing, after closing them
  bool rename_fails = false;
  std::function<void()> before_open;      // runs once
  std::function<void()> before_transfer;  // runs once, as a descriptor is read or written
  int last_open_flags = 0;
};

extern Faults faults;

// While it lives, no file of the process can grow beyond `size` bytes.
class FullDisk {
 public:
  explicit FullDisk(size_t size);
  ~FullDisk();
};

}  // namespace tessel::test
