/*
 * Hands out timers from blocks and moves them between free, idle and armed, while `free_timers`
 * stays the sum of what the blocks' `in_use` leave over.
 */
#include "timer/pool.h"

#include <tesselcore/system_memory.h>

#include <algorithm>

using tessel::timer::Block;
using tessel::timer::State;

std::span<ltmtimer> Block::timers() {
  return {reinterpret_cast<ltmtimer*>(this + 1), pool->block_size};
}

ltmpool::~ltmpool() {
  for (Block& block : blocks) ssMemFree(&block);
}

Block* ltmpool::make_block() {
  const size_t size = sizeof(Block) + block_size * sizeof(ltmtimer);
  // Zeroed memory is what makes the new timers kFree, the enumerator 0, and `in_use` 0.
  auto* block = static_cast<Block*>(ssMemCalloc(1, size));
  if (block != nullptr) block->pool = this;
  return block;
}

void ltmpool::add(Block& block) {
  blocks.push_back(block);
  free_timers += block_size;
}

ltmtimer* ltmpool::take(ltmcallback callback, void* argument, uint32_t group) {
  if (free_timers == 0) return nullptr;
  // As a timer is free, neither search runs off its end: with two blocks of 10 and `free_timers`
  // 1, one has `in_use` 9.
  Block* block = blocks.first();
  while (block->in_use == block_size) block = blocks.next(*block);
  const std::span<ltmtimer> timers = block->timers();
  ltmtimer& timer = *std::find_if(timers.begin(), timers.end(), [](const ltmtimer& candidate) {
    return candidate.state == State::kFree;
  });
  timer = {0, 0, group, State::kIdle, block, {}, callback, argument};
  ++block->in_use;
  --free_timers;
  return &timer;
}

void ltmpool::free(ltmtimer& timer) {
  if (timer.state == State::kFree) return;
  // Out of the heap first, since take() overwrites the links.
  disarm(timer);
  timer.state = State::kFree;
  --timer.block->in_use;
  ++free_timers;
}

void ltmpool::arm(ltmtimer& timer, int64_t expiry, uint64_t place) {
  timer.expiry = expiry;
  timer.place = place;
  timer.state = State::kArmed;
  // The heap compares expiry and place, so both are set by now.
  armed.add(timer);
}

bool ltmpool::disarm(ltmtimer& timer) {
  if (timer.state != State::kArmed) return false;
  armed.remove(timer);
  timer.state = State::kIdle;
  return true;
}
