#pragma once

#include <gmock/gmock.h>
#include <tesselcore/diaglog_system.h>

#include <filesystem>
#include <set>

#include "diaglog/parsed_log.h"
#include "support/exact_buffer.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {

using Texts = std::vector<std::string>;

// A context that ends with the object.
class Context {
 public:
  explicit Context(const char* charset = nullptr, ub4 buffer_size = 0,
                   const ldmmemcb* memory = nullptr, void* memory_context = nullptr) {
    ub4 error = 0;
    context_ =
        zirInit(&error, charset, nullptr, nullptr, memory, memory_context, buffer_size, nullptr);
    if (context_ == nullptr) throw std::runtime_error("zirInit: " + std::to_string(error));
  }
  ~Context() { zirTerm(context_); }
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;

  operator ldmctx*() const { return context_; }

  sldmrepository* open(const TemporaryFolder& folder, ub4 segment_kib = 0,
                       ub4 bus_stop_kib = 0) const {
    sldmrepository* repository = nullptr;
    EXPECT_EQ(
        zirOpen(context_, &repository, folder.path().c_str(), nullptr, segment_kib, bus_stop_kib),
        0);
    return repository;
  }

  // Writes a message with this text, and returns the result, which the context then forgets.
  ub4 log(sldmrepository* repository, const std::string& text, bool flush = false) const {
    ldmmsg* messages[] = {zirCreateMsg(context_), nullptr};
    zirSetMessageText(messages[0], text.c_str());
    const ub4 result = zirWrite(repository, messages, flush);
    zirDestroyMsg(messages[0]);
    zirGetLastError(context_);
    return result;
  }

  std::string xml_of(ldmmsg* message) const {
    ldmmsg* messages[] = {message, nullptr};
    ExactBuffer buffer(16384);
    ub4 used = 0;
    EXPECT_EQ(zirWriteBuffer(context_, messages, buffer.data(), buffer.size(), &used), 0);
    return buffer.text(used);
  }

 private:
  ldmctx* context_;
};

// Memory callbacks that serve a number of requests, and then refuse all.
struct Ration {
  size_t left = SIZE_MAX;
  size_t requests = 0;
  size_t live_blocks = 0;

  static void* allocate(void* context, size_t size) {
    Ration& ration = *static_cast<Ration*>(context);
    ++ration.requests;
    if (ration.left == 0) return nullptr;
    --ration.left;
    ++ration.live_blocks;
    return std::malloc(size);
  }
  static void release(void* context, void* block) {
    --static_cast<Ration*>(context)->live_blocks;
    std::free(block);
  }
  static constexpr ldmmemcb kCallbacks{allocate, release};
};

// An install root of the test's own, with the build's data.
inline void use_home(const TemporaryFolder& home) {
  for (const char* name : {"nls", "zazevuv"}) {
    std::filesystem::create_directory_symlink(install_root() + "/" + name, home.path(name));
  }
  setenv("VELMAR_HOME", home.path().c_str(), 1);
}

// In order: rotated files by number, but after "log.xml".
inline Texts file_names(const std::string& directory) {
  std::set<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(directory)) {
    names.insert(entry.path().filename());
  }
  return {names.begin(), names.end()};
}

// The message texts of a directory that holds only log files, oldest first. Each file must be well
// formed by itself.
inline Texts logged_texts(const std::string& directory) {
  Texts names = file_names(directory);
  if (!names.empty()) std::rotate(names.begin(), names.begin() + 1, names.end());
  Texts texts;
  for (const std::string& name : names) {
    const Texts more = parse_log(read_file(directory + "/" + name))["MSG_TEXT"];
    texts.insert(texts.end(), more.begin(), more.end());
  }
  return texts;
}

inline Texts logged_texts(const TemporaryFolder& folder) { return logged_texts(folder.path()); }

}  // namespace tessel::test
