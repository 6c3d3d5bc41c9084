// The readers of the env file and the base table, and logical names.
#include <tesselcore/environment.h>

#include <cstring>

#include "support/fuzz_input.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// Writes arbitrary content as an env file or a base table under one temporary home, kept for the
// whole process, and has it read back, or passes a name to slztln. The input's first byte picks
// the reader, the next two give the output's size, and the rest is the content. The checks tie
// each length to its error code.
const TemporaryFolder& home() {
  static const TemporaryFolder folder;
  return folder;
}

// "~" stands for the home and "*" for a long run, which a fuzzer would not find by itself.
std::string expand(std::string_view text) {
  std::string expanded;
  for (const char c : text) {
    // "a*b" grows to 342 bytes, and four stars to 1360, past the 1024 that read_env_file allows
    // for a result.
    expanded += c == '~' ? home().path() : std::string(c == '*' ? 340 : 1, c);
  }
  return expanded;
}

void read_env_file(std::string_view content, const ExactBuffer& output) {
  home().write("env.vlm", expand(content));
  for (const char* key : slzgetevarf_wlist) {
    ub4 error;
    const int length = slzgetevarf_ohome(home().path().data(), home().path().size(), &error, key,
                                         std::strlen(key), output.chars(), output.size());
    FUZZ_CHECK((length > 0) == (error == 0));
    FUZZ_CHECK(length <= 1024);
  }
}

void read_base_table(std::string_view content, const ExactBuffer& output) {
  home().write("install/vlmbasetab", expand(content));
  for (const auto find : {slzgetohvlmbase, slzgetohvlmbasehome, slzgetohvlmbaseconfig}) {
    SlosPayload payload;
    const int length =
        find(&payload, home().path().data(), home().path().size(), output.chars(), output.size());
    FUZZ_CHECK((length > 0) == (payload.code == 0));
    // A length of 0 still needs a terminated, empty output; a negative one skips strlen.
    FUZZ_CHECK(length < 0 || std::strlen(output.chars()) == static_cast<size_t>(length));
  }
}

void translate(std::string_view text, const ExactBuffer& output) {
  setenv("X", "value", 1);
  const ExactBuffer input(text);
  SlosPayload payload;
  size_t length;
  const bool done =
      slztln(&payload, input.chars(), input.size(), output.chars(), output.size(), &length);
  FUZZ_CHECK(done == (payload.code == 0));
  // After a refused argument the output may lack a terminator, so strlen has to come later.
  if (payload.code == SLZ_CODE_BAD_ARGUMENT) return;
  const size_t written = std::strlen(output.chars());
  FUZZ_CHECK(length == (done ? written : 0));
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  static constexpr decltype(&translate) kReaders[] = {read_env_file, read_base_table, translate};
  FuzzInput input(data, size);
  const auto read = input.pick(kReaders);
  // Sizes run from 0 to 2199; 65535 gives 1735.
  const ExactBuffer output(input.value<uint16_t>() % 2200);
  read(input.rest(), output);
  return 0;
}
