// Takes over the library's allocator, as a host program may, to count its blocks and to refuse
// them. A program that uses this fixture has its ssMem* functions replaced; they only pass requests
// on while no HostAllocator lives.
//
//   for_each_allocation_failure([] {
//     Thing* thing = make_thing();
//     if (thing != nullptr) end_thing(thing);
//     return thing != nullptr;
//   });
#pragma once

#include <cstddef>
#include <functional>

namespace tessel::test {

// One at a time. It sees the requests of all threads.
class HostAllocator {
 public:
  HostAllocator();
  ~HostAllocator();
  HostAllocator(const HostAllocator&) = delete;
  HostAllocator& operator=(const HostAllocator&) = delete;

  // Refuses one request: the next for 0, the one after that for 1, and so on.
  void refuse_request(size_t after);
  bool has_refused() const;

  size_t requests() const;
  // Blocks that were handed out while it lived, and not freed.
  size_t live_blocks() const;

  // Serves the next request from `block`, which is never freed.
  void serve_next_from(void* block);

  // Runs `action` inside the next request, which waits for it.
  void act_in_next_request(std::function<void()> action);
};

// Runs `operation` with its first request refused, then with its second, until it needs no more.
// It returns whether it succeeded, and frees what it made. Throws when it leaks, when it fails with
// all the memory that it asks for, or when it asks for none.
void for_each_allocation_failure(const std::function<bool()>& operation);

}  // namespace tessel::test
