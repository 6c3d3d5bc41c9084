#pragma once

#include <string>
#include <string_view>

namespace tessel::test {

// A new, empty folder that is removed, with all that it holds, when the object goes.
class TemporaryFolder {
 public:
  TemporaryFolder();
  explicit TemporaryFolder(const std::string& parent);
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::string& path() const { return path_; }
  std::string path(std::string_view name) const { return path_ + "/" + std::string(name); }

  // Writes a file, with the folders on the way to it, and returns its path.
  std::string write(std::string_view name, std::string_view content) const;

 private:
  std::string path_;
};

// The whole of a file; throws when it cannot be read.
std::string read_file(const std::string& path);

}  // namespace tessel::test
