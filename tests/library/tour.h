// One client's work, with a step in every module of the library.
//
// A step returns whether it did its work. It may fail for lack of memory, with a status that its
// function documents for that; any other status, and any wrong result, fails the running test.
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/locale.h>
#include <tesselcore/runtime.h>
#include <tesselcore/timezone.h>

#include <algorithm>
#include <string>
#include <vector>

#include "support/temporary_folder.h"

namespace tessel::test {

// Holds the language data and a Swedish handle for UTF-8, if there was memory for them.
struct Client {
  Client(lpmctx* program, const ltzfile* zones);
  ~Client();
  Client(const Client&) = delete;
  Client& operator=(const Client&) = delete;

  std::string_view written(size_t length) const { return {text, length}; }

  // Whether the last call on `glo` left no status.
  bool has_clean_status();

  lpmctx* program;
  const ltzfile* zones;
  lxlobl* language_data = nullptr;
  lxglo glo{};
  lxhnd handle{};
  bool ready = false;
  char text[256] = {};
};

// Whether `status` is 0.
inline bool succeeded(int64_t status, std::initializer_list<int64_t> without_memory) {
  EXPECT_TRUE(status == 0 || std::ranges::count(without_memory, status) != 0)
      << "status " << status;
  return status == 0;
}

struct Step {
  const char* module;
  bool (*take)(Client&);
};

inline void PrintTo(const Step& step, std::ostream* out) { *out << step.module; }

std::vector<Step> text_steps();
std::vector<Step> value_steps();
std::vector<Step> service_steps();
std::vector<Step> all_steps();

}  // namespace tessel::test
