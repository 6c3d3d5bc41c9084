// Asks the processor, once, for its features and caches.
#include <cpuid.h>
#include <tesselcore/processor.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <string_view>

#include "platform/environment/setting.h"
#include "platform/processor/caches.h"

namespace tessel::platform {
namespace {

struct Feature {
  std::string_view name;  // empty for one that cannot be disabled
  ub8 mask;
  ub4 query_code;
  unsigned leaf;
  unsigned Registers::*word;
  unsigned bit;
  bool needs_avx_state;
};

constexpr Feature kFeatures[] = {
    {"popcnt", 0x1, LARCH_POPCNT, 1, &Registers::ecx, 23},
    {"sse41", 0x20, LARCH_SSE41, 1, &Registers::ecx, 19},
    {"sse42", 0x2, LARCH_SSE42, 1, &Registers::ecx, 20},
    {"ssse3", 0x8, LARCH_SSSE3, 1, &Registers::ecx, 9},
    {"sse3", 0x10, LARCH_SSE3, 1, &Registers::ecx, 0},
    {"sse2", 0x100, LARCH_SSE2, 1, &Registers::edx, 26},
    {"sse", 0x80, LARCH_SSE, 1, &Registers::edx, 25},
    {"aes", 0x40, LARCH_AES, 1, &Registers::ecx, 25},
    {"rdrand", 0x200, LARCH_RDRAND, 1, &Registers::ecx, 30},
    {"avx", 0x4, LARCH_AVX, 1, &Registers::ecx, 28, true},
    {"avx2", 0x400, LARCH_AVX2, 7, &Registers::ebx, 5, true},
    {"", 0x800, LARCH_BMI, 7, &Registers::ebx, 3, true},
    {"", 0x1000, LARCH_BMI, 7, &Registers::ebx, 8, true},
};

// Threads that race to the first query all store the same values.
constinit std::atomic<bool> is_filled = false;
constinit std::atomic<ub8> feature_mask = 0;
constinit std::atomic<ub4> sizes[LARCH_PAGE_SIZE - LARCH_L1_INSTRUCTION_CACHE_SIZE + 1] = {};

std::atomic<ub4>& size_for(ub4 code) { return sizes[code - LARCH_L1_INSTRUCTION_CACHE_SIZE]; }

// In a virtual machine every question takes microseconds, so the last leaf is asked for only once.
class Cpuid {
 public:
  // All zero for a leaf that the processor lacks.
  Registers operator()(unsigned leaf, unsigned subleaf = 0) const {
    Registers answer = {};
    if (leaf <= last_leaf_) {
      __cpuid_count(leaf, subleaf, answer.eax, answer.ebx, answer.ecx, answer.edx);
    }
    return answer;
  }

 private:
  unsigned last_leaf_ = __get_cpuid_max(0, nullptr);
};

// Whether the operating system saves the wide registers when it switches threads.
bool system_keeps_avx_state(const Registers& leaf_1) {
  if ((leaf_1.ecx & bit_OSXSAVE) == 0) return false;
  constexpr unsigned kSseAndAvxState = 0x6;
  unsigned low;
  unsigned high;
  __asm__ volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return (low & kSseAndAvxState) == kSseAndAvxState;
}

ub8 detect_features(Cpuid cpuid) {
  const Registers leaf_1 = cpuid(1);
  const Registers leaf_7 = cpuid(7);
  const bool has_avx_state = system_keeps_avx_state(leaf_1);
  ub8 mask = 0;
  for (const Feature& feature : kFeatures) {
    const unsigned word = (feature.leaf == 1 ? leaf_1 : leaf_7).*feature.word;
    if (bit_field(word, feature.bit, 1) != 0 && (has_avx_state || !feature.needs_avx_state)) {
      mask |= feature.mask;
    }
  }
  return mask;
}

void disable_configured_features(ub8& mask) {
  const Setting names("DISABLE_LARCH_FEATURES");
  if (names.is_set()) slarch_disable_features(&mask, names.c_str());
}

void detect_caches(Cpuid cpuid) {
  for (unsigned index = 0; index < 16; ++index) {
    const Cache cache = decode_cache(cpuid(4, index));
    if (!cache.exists) return;
    if (cache.query_code != 0) size_for(cache.query_code) = cache.size;
  }
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

void slarch_disable_features(ub8* mask, const char* names) {
  if (names == nullptr) return;
  constexpr const char* kSeparators = " ,";
  while (*(names += std::strspn(names, kSeparators)) != '\0') {
    const std::string_view name(names, std::strcspn(names, kSeparators));
    for (const Feature& feature : kFeatures) {
      if (feature.name == name) *mask &= ~feature.mask;
    }
    names += name.size();
  }
}

int slarch_osd_init() {
  const Cpuid cpuid;
  ub8 mask = detect_features(cpuid);
  disable_configured_features(mask);
  feature_mask = mask;
  size_for(LARCH_PAGE_SIZE) = getpagesize();
  detect_caches(cpuid);
  return 1;
}

int slarch_query(ub4 code, LarchAnswer* answer) {
  if (code == 0 || answer == nullptr) return LARCH_MISSING_ARGUMENT;
  if (!is_filled) {
    slarch_osd_init();
    is_filled = true;
  }
  if (code >= LARCH_L1_INSTRUCTION_CACHE_SIZE && code <= LARCH_PAGE_SIZE) {
    *answer = {LARCH_KIND_NUMBER, size_for(code)};
    return 0;
  }
  ub8 asked = 0;
  for (const Feature& feature : kFeatures) {
    if (feature.query_code == code) asked |= feature.mask;
  }
  if (asked == 0) return LARCH_UNKNOWN_CODE;
  *answer = {LARCH_KIND_FEATURE, (feature_mask & asked) != 0};
  return 0;
}

int larch_query(ub4 code, LarchAnswer* answer) { return slarch_query(code, answer); }
