// Stands in libFuzzer's place: runs a fuzzer once on each file of the folders that it is given.
#include <cstdio>
#include <filesystem>

#include "support/exact_buffer.h"
#include "support/temporary_folder.h"

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv);
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

int main(int argc, char** argv) {
  LLVMFuzzerInitialize(&argc, &argv);
  int inputs = 0;
  for (int i = 1; i < argc; ++i) {
    for (const auto& file : std::filesystem::directory_iterator(argv[i])) {
      std::fprintf(stderr, "%s\n", file.path().c_str());
      const tessel::test::ExactBuffer input(tessel::test::read_file(file.path()));
      LLVMFuzzerTestOneInput(input.data(), input.size());
      ++inputs;
    }
  }
  return inputs > 0 ? 0 : 1;
}
