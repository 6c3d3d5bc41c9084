/*
 * Turns text files into rows of trimmed fields and runs shell commands for the data tests. A
 * catalogue is a table under the source root with "|" between its fields, so it takes the same
 * path through read_table as any other file. Fields stay text, and parse_code_points turns those
 * that hold code points into characters.
 */
#include "shipped.h"

#include <cstdio>
#include <sstream>

#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {

std::vector<std::vector<std::string>> read_table(const std::string& path, char separator) {
  std::vector<std::vector<std::string>> rows;
  std::istringstream lines(read_file(path));
  for (std::string line; std::getline(lines, line);) {
    std::istringstream fields(line.substr(0, line.find('#')));
    std::vector<std::string> row;
    for (std::string field; std::getline(fields, field, separator);) {
      // A field of blanks becomes empty: npos erases all of it, and below npos + 1 wraps to 0.
      field.erase(0, field.find_first_not_of(' '));
      row.push_back(field.substr(0, field.find_last_not_of(' ') + 1));
    }
    // A line without a separator has one field at most and is dropped.
    if (row.size() > 1) rows.push_back(std::move(row));
  }
  return rows;
}

std::vector<std::vector<std::string>> read_catalogue(const std::string& name) {
  return read_table(source_root() + "/data/" + name, '|');
}

std::u32string parse_code_points(const std::string& text) {
  std::u32string code_points;
  std::istringstream numbers(text);
  // Reading stops at the first thing that is not a number, so "0041..005A" gives only U+0041 and a
  // text that starts with "<" gives nothing. Callers rely on both.
  for (uint32_t number = 0; numbers >> std::hex >> number;) code_points += number;
  return code_points;
}

Outcome run_command(const std::string& command) {
  std::FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  std::string output;
  for (int c = 0; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  // The output is read to its end before pclose, so the command cannot block on a full pipe. The
  // status is the one that pclose gives, not a bare exit code.
  return {pclose(pipe), output};
}

}  // namespace tessel::test
