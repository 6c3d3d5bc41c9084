/*
 * Compares what the library says of the processor with the system's account, has cache sizes
 * decoded from fixed register values, and checks the settings that switch features and dispatch
 * families. The dispatch test registers listeners that write what they are told into heard, then
 * applies control strings one after another, each judged against the state that the former ones
 * left.
 */
#include <cpuid.h>
#include <sys/sysinfo.h>
#include <tesselcore/process.h>
#include <tesselcore/processor.h>
#include <unistd.h>

#include <fstream>

#include "fixtures.h"
#include "platform/processor/caches.h"
#include "support/fresh_process.h"

namespace tessel::test {
namespace {

ub4 ask(ub4 code) {
  LarchAnswer answer;
  EXPECT_EQ(larch_query(code, &answer), 0);
  return answer.value;
}

std::string cpuinfo_line(std::string_view key) {
  std::ifstream file("/proc/cpuinfo");
  std::string line;
  while (std::getline(file, line) && !line.starts_with(key)) continue;
  return line + " ";
}

TEST(Processor, AgreesWithTheKernel) {
  const std::pair<ub4, std::string> features[] = {
      {LARCH_POPCNT, "popcnt"}, {LARCH_SSE, "sse"},       {LARCH_SSE2, "sse2"},
      {LARCH_SSE3, "pni"},      {LARCH_SSSE3, "ssse3"},   {LARCH_SSE41, "sse4_1"},
      {LARCH_SSE42, "sse4_2"},  {LARCH_AES, "aes"},       {LARCH_AVX, "avx"},
      {LARCH_AVX2, "avx2"},     {LARCH_RDRAND, "rdrand"}, {LARCH_BMI, "bmi1"}};
  const std::string flags = cpuinfo_line("flags");
  for (const auto& [code, name] : features) {
    // The spaces keep sse from matching inside sse2; cpuinfo_line adds one so that the last flag
    // matches too.
    EXPECT_EQ(ask(code), flags.find(" " + name + " ") != std::string::npos) << name;
  }
  EXPECT_EQ(ask(LARCH_PAGE_SIZE), sysconf(_SC_PAGESIZE));
  // Stays zero if the processor lacks this leaf. A zero eax also means that no cache is listed,
  // and the library must then answer 0.
  platform::Registers first = {};
  __get_cpuid_count(4, 0, &first.eax, &first.ebx, &first.ecx, &first.edx);
  const bool lists_caches = first.eax != 0;  // not every maker's processors do
  EXPECT_EQ(ask(LARCH_L1_DATA_CACHE_SIZE), lists_caches ? sysconf(_SC_LEVEL1_DCACHE_SIZE) : 0);
  EXPECT_EQ(slmxgetncpu(), get_nprocs());
  LarchAnswer answer;
  EXPECT_EQ(larch_query(2, &answer), LARCH_UNKNOWN_CODE);
  EXPECT_EQ(larch_query(0, &answer), LARCH_MISSING_ARGUMENT);
}

TEST(Processor, CachesAreDecodedFromTheirRegisters) {
  // The size is ways times partitions times line size times sets, each stored less one. For the
  // first, 12 * 1 * 64 * 64 = 49152 bytes, or 48 KiB; for the third, 4 * 2 * 64 * 1024 gives 512
  // KiB. The low bits of eax hold type and level; a pair without a query code gets 0 but keeps its
  // size.
  const struct {
    platform::Registers answer;
    ub4 code, kilobytes;
  } cases[] = {{{0x1C004121, 0x02C0003F, 63}, LARCH_L1_DATA_CACHE_SIZE, 48},
               {{0x1C004122, 0x01C0003F, 63}, LARCH_L1_INSTRUCTION_CACHE_SIZE, 32},
               {{0x1C004143, 0x00C0103F, 1023}, LARCH_L2_CACHE_SIZE, 512},  // two partitions
               {{0x1C03C163, 0x03C0003F, 8191}, LARCH_L3_CACHE_SIZE, 8192},
               {{0x1C004142, 0x01C0003F, 63}, 0, 32}};  // instructions, at level 2
  for (const auto& [answer, code, kilobytes] : cases) {
    const platform::Cache cache = platform::decode_cache(answer);
    EXPECT_THAT(cache, testing::FieldsAre(true, code, 1024 * kilobytes));
  }
  EXPECT_FALSE(platform::decode_cache({}).exists);
}

TEST_IN_FRESH_PROCESS(Processor, ASettingDisablesFeaturesByTheirExactNames) {
  // Commas and spaces both separate, and empty names are skipped. Neither SSE, in the wrong case,
  // nor ss, a mere prefix, disables sse.
  setenv("DISABLE_LARCH_FEATURES", " sse2,,SSE ss ", 1);
  EXPECT_EQ(ask(LARCH_SSE2), 0u);
  EXPECT_EQ(ask(LARCH_SSE), 1u);
}

std::string heard;

template <char kFamily>
void listen(ub4 state, const char* value) {
  heard += kFamily + std::to_string(state) + value + " ";
}

TEST_IN_FRESH_PROCESS(DispatchControl, FamiliesHearOfEachChangeOnce) {
  setenv("VLM_ARCH_DYNDISP_CONTROL", "a=off", 1);
  EXPECT_EQ(larch_dydi_regnotifcb("a", listen<'a'>), 0);
  EXPECT_EQ(larch_dydi_regnotifcb("ba", listen<'b'>), 0);
  // Succeeds, but the first listener stays: no x is ever heard. The registration still counts,
  // which is why a must be removed twice below.
  EXPECT_EQ(larch_dydi_regnotifcb("a", listen<'x'>), 0);
  EXPECT_EQ(larch_dydi_regnotifcb(std::string(21, 'n').c_str(), listen<'x'>),
            LARCH_CONTROL_BAD_ARGUMENT);
  EXPECT_EQ(heard, "a1 b2 ");

  const std::string longest = std::string(1012, 'z') + "=1,late=last";
  // State 1 stands for off, 2 for a family the string does not name, 3 for another value. A family
  // hears only of a change, a value of 11 characters is passed over, and a syntax error discards
  // the whole string, valid entries included. The longest string has 1012 + 12 = 1024 characters.
  const struct {
    std::string control;
    int result;
    const char* heard;
  } steps[] = {{"ba=off, a=fast", 0, "b1 a3fast "},
               {"ba=off,a=fast,", 0, ""},
               {"ba=off,a=elevenchars", 0, ""},
               {"ba=one,a=faster", 0, "b3one a3faster "},
               {"=on", LARCH_CONTROL_SYNTAX, ""},
               {"a=,b=on", LARCH_CONTROL_SYNTAX, ""},
               {"a=on,b", LARCH_CONTROL_SYNTAX, ""},
               {" ", LARCH_CONTROL_SYNTAX, ""},
               {longest + "x", LARCH_CONTROL_BAD_ARGUMENT, ""},
               {longest, 0, "b2 a2 "}};
  for (const auto& step : steps) {
    heard.clear();
    EXPECT_EQ(larch_dydi_changenotify(step.control.c_str()), step.result) << step.control;
    EXPECT_EQ(heard, step.heard);
  }

  heard.clear();
  slts_runmode = SLTS_RUN_HOSTED;
  larch_dydi_regnotifcb("late", listen<'l'>);
  EXPECT_EQ(heard, "l3last ");
  EXPECT_EQ(larch_dydi_unregnotifcb("a") + larch_dydi_unregnotifcb("a"), 0);
  EXPECT_EQ(larch_dydi_unregnotifcb("a"), LARCH_CONTROL_NOT_REGISTERED);
}

}  // namespace
}  // namespace tessel::test
