// Reading a parameter file takes time in proportion to its size: the peer is a file a tenth as
// long.
#include <memory>

#include "support/compare.h"
#include "support/parameters.h"

namespace tessel::bench {
namespace {

// The size of the smaller file. The larger has ten times as much, so a target of 12 leaves a fifth
// of room above straight proportion, where quadratic time would come near 100.
constexpr int kValues = 3000;

// With one list the name is written once and the values follow on lines of their own; otherwise
// each line repeats the name. Counting from 100,000 keeps the values equally wide.
std::string flat(bool one_list, int values) {
  std::string text = one_list ? "list=" : "";
  for (int value = 0; value < values; ++value) {
    text +=
        (one_list ? "" : "list=") + ("'value " + std::to_string(100'000 + value)) + "' # note\n";
  }
  return text;
}

// A depth of 2 gives "list=((a b c) b c)": the brackets open together, and each level adds two
// items as it closes.
std::string nested(int depth) {
  std::string text = "list=" + std::string(depth, '(') + "a";
  for (int level = 0; level < depth; ++level) text += " b c)";
  return text;
}

// The names must match those that reading() defines, so both are given the same count.
std::string distinct(int settings) {
  std::string text;
  for (int setting = 0; setting < settings; ++setting) {
    text += "setting_" + std::to_string(setting) + "=value\n";
  }
  return text;
}

// Defining the settings and writing the file happen once, outside the timed closure. The closure
// shares ownership of the parameters, which keeps the handle and the folder alive.
auto reading(std::string_view mode, const std::string& text, int settings = 0) {
  const auto parameters = std::make_shared<test::Parameters>(mode);
  for (int setting = 0; setting < settings; ++setting) {
    parameters->define("setting_" + std::to_string(setting), LRM_STRING);
  }
  const std::string name = parameters->folder.write("file", parameters->file_bytes(text));
  return [parameters, name] {
    lrmsps(parameters->handle);
    // Aborts on failure, since a file given up halfway would look fast.
    if (lrmpfi(parameters->handle, &parameters->descriptor, parameters->table(), name.c_str()) !=
        0) {
      std::abort();
    }
  };
}

}  // namespace

void add_comparisons() {
  for (const std::string_view mode : {{".US7ASCII"}, {".AL32UTF8"}, test::Parameters::kUtf16}) {
    for (const bool one_list : {true, false}) {
      compare((one_list ? "30,000 values, " : "30,000 parameters, ") + std::string(mode),
              "3,000 of them", 12, reading(mode, flat(one_list, 10 * kValues)),
              reading(mode, flat(one_list, kValues)));
    }
  }
  // Four times the settings against a target of 5; quadratic time would be about 16.
  compare("2,000 distinct settings", "500 of them", 5, reading(".AL32UTF8", distinct(2000), 2000),
          reading(".AL32UTF8", distinct(500), 500));
  compare("30,000 nested lists", "3,000 of them", 12, reading(".US7ASCII", nested(10 * kValues)),
          reading(".US7ASCII", nested(kValues)));
}

}  // namespace tessel::bench
