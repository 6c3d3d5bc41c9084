// What the processor says of one of its caches, in leaf 4 of CPUID.
#pragma once

#include <tesselcore/processor.h>

namespace tessel::platform {

struct Registers {
  unsigned eax, ebx, ecx, edx;
};

constexpr unsigned bit_field(unsigned word, unsigned first, unsigned count) {
  return word >> first & ((1u << count) - 1);
}

struct Cache {
  bool exists;
  ub4 query_code;  // 0 for a cache that cannot be asked about
  ub4 size;        // bytes
};

constexpr Cache decode_cache(const Registers& answer) {
  enum : unsigned { kNoMoreCaches, kData, kInstruction, kUnified };
  constexpr ub4 kDataCacheOfLevel[] = {0, LARCH_L1_DATA_CACHE_SIZE, LARCH_L2_CACHE_SIZE,
                                       LARCH_L3_CACHE_SIZE};
  const unsigned type = bit_field(answer.eax, 0, 4);
  const unsigned level = bit_field(answer.eax, 5, 2);
  if (type == kNoMoreCaches) return {};
  const ub4 ways = bit_field(answer.ebx, 22, 10) + 1;
  const ub4 partitions = bit_field(answer.ebx, 12, 10) + 1;
  const ub4 line_size = bit_field(answer.ebx, 0, 12) + 1;
  Cache cache = {true, 0, ways * partitions * line_size * (answer.ecx + 1)};
  if (type == kInstruction && level == 1) cache.query_code = LARCH_L1_INSTRUCTION_CACHE_SIZE;
  if (type == kData || type == kUnified) cache.query_code = kDataCacheOfLevel[level];
  return cache;
}

}  // namespace tessel::platform
