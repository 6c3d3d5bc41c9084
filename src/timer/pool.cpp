#include "timer/pool.h"

#include <tesselcore/system_memory.h>

#include <algorithm>

using tessel::timer::Block;
using tessel::timer::State;

std::span<ltmtimer> Block::timers() {
  return {reinterpret_cast<ltmtimer*>(this + 1), pool->block_size};
}

namespace {

Block* block_with_room(ltmpool& pool) {
  for (Block& block : pool.blocks) {
    if (block.in_use < pool.block_size) return &block;
  }
  const size_t size = sizeof(Block) + pool.block_size * sizeof(ltmtimer);
  auto* block = static_cast<Block*>(ssMemCalloc(1, size));
  if (block == nullptr) return nullptr;
  block->pool = &pool;
  pool.blocks.push_back(*block);
  return block;
}

}  // namespace

ltmpool::~ltmpool() {
  for (Block& block : blocks) ssMemFree(&block);
}

ltmtimer* ltmpool::allocate(ltmcallback callback, void* argument, uint32_t group) {
  Block* block = block_with_room(*this);
  if (block == nullptr) return nullptr;
  const std::span<ltmtimer> timers = block->timers();
  ltmtimer& timer = *std::find_if(timers.begin(), timers.end(), [](const ltmtimer& candidate) {
    return candidate.state == State::kFree;
  });
  timer = {0, group, State::kIdle, block, {}, callback, argument};
  ++block->in_use;
  return &timer;
}

void ltmpool::free(ltmtimer& timer) {
  if (timer.state == State::kFree) return;
  timer.state = State::kFree;
  --timer.block->in_use;
}

ltmtimer* ltmpool::place_for(uint32_t now, uint32_t delay) const {
  for (ltmtimer& timer : armed) {
    if (timer.ticks_from(now) >= static_cast<int32_t>(delay)) return &timer;
  }
  return nullptr;
}

void ltmpool::arm(ltmtimer& timer, uint32_t expiry, ltmtimer* place) {
  timer.expiry = expiry;
  timer.state = State::kArmed;
  armed.insert_before(place, timer);
}

bool ltmpool::disarm(ltmtimer& timer) {
  if (timer.state != State::kArmed) return false;
  armed.remove(timer);
  timer.state = State::kIdle;
  return true;
}
