// Reading the shipped files and the text files that they are compared with.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tessel::test {

// The trimmed fields of each line of a file, without comments ("#") and empty lines.
std::vector<std::vector<std::string>> read_table(const std::string& path, char separator);

std::vector<std::vector<std::string>> read_catalogue(const std::string& name);

// Hexadecimal numbers separated by blanks.
std::u32string parse_code_points(const std::string& text);

struct Outcome {
  int status;
  std::string output;  // both streams
};
Outcome run_command(const std::string& command);

}  // namespace tessel::test
