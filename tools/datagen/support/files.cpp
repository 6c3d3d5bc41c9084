/*
 * Reads and writes whole files for the builder, and clears a folder of files no longer wanted.
 * Writing compares with the old content first and then goes through a temporary file.
 */
#include "support/files.h"

#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <cstdio>
#include <filesystem>

#include "base/scope_guard.h"
#include "support/failure.h"

namespace tessel::datagen {
namespace {

// Searching from 1 skips a leading slash: "a/b/c" makes "a" and "a/b", but not "c".
void make_folders_above(const std::string& path) {
  for (size_t end = path.find('/', 1); end != std::string::npos; end = path.find('/', end + 1)) {
    mkdir(path.substr(0, end).c_str(), 0777);  // a failure shows when the file is opened
  }
}

}  // namespace

std::string read_file(const std::string& path) {
  gzFile file = gzopen(path.c_str(), "rb");
  if (file == nullptr) fail("cannot open " + path);
  ScopeGuard close_file([&] { gzclose(file); });
  std::string content;
  char block[65536];
  for (;;) {
    const int count = gzread(file, block, sizeof block);
    if (count < 0) fail("cannot read " + path);
    if (count == 0) return content;
    content.append(block, count);
  }
}

void write_file(const std::string& path, std::string_view content) {
  if (access(path.c_str(), R_OK) == 0 && read_file(path) == content) return;
  make_folders_above(path);
  const std::string temporary = path + ".tmp";
  std::FILE* file = std::fopen(temporary.c_str(), "wb");
  if (file == nullptr) fail("cannot create " + temporary);
  const bool written = std::fwrite(content.data(), 1, content.size(), file) == content.size();
  // Closing comes first so that it happens even after a short write, and because buffered bytes
  // may fail only then. The rename needs both to succeed, so a failed write leaves the old file as
  // it was.
  if (std::fclose(file) != 0 || !written || std::rename(temporary.c_str(), path.c_str()) != 0) {
    fail("cannot write " + path);
  }
}

void remove_earlier_files(const std::string& folder, std::string_view prefix,
                          const std::set<std::string>& kept) {
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string name = entry.path().filename();
    // Names are compared without their folder, so `kept` must hold bare names.
    if (name.starts_with(prefix) && !kept.contains(name)) std::filesystem::remove(entry);
  }
}

}  // namespace tessel::datagen
