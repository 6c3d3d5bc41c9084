// Buffered logging against spdlog's file sink, which is given a pattern for the same XML. Each step
// stamps one message with the time and logs it.
//
// Our writes return only when the bytes are on the disk, and the sink's never wait for it. The rows
// in /dev/shm compare the work of the two libraries; the others show the price of waiting.
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>
#include <tesselcore/diaglog.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <optional>

#include "support/compare.h"
#include "support/temporary_folder.h"

namespace tessel::bench {
namespace {

constexpr char kText[] = "The connection to the server was closed after 30 seconds without a reply";
constexpr char kPattern[] = R"(<MESSAGE>
  <HEADER>
    <TSTZ_ORIGINATING>%Y-%m-%dT%H:%M:%S.%f%z</TSTZ_ORIGINATING>
    <COMPONENT_ID>%n</COMPONENT_ID>
    <MSG_TYPE TYPE="%l"></MSG_TYPE>
    <MSG_LEVEL>16</MSG_LEVEL>
    <HOST_ID>localhost</HOST_ID>
    <HOST_NWADDR>127.0.0.1</HOST_NWADDR>
  </HEADER>
  <PAYLOAD>
    <MSG_TEXT>%v</MSG_TEXT>
  </PAYLOAD>
</MESSAGE>)";

// Both logs are started anew at this size, so that a run fills neither memory nor the disk.
constexpr ub4 kSegmentKib = 16384;
constexpr size_t kMessagesInSegment = kSegmentKib * 1024 / 420;

// Reports the time on the wall until it goes: processor time would hide the waits for the disk.
class Stopwatch {
 public:
  explicit Stopwatch(benchmark::State& state) : state_(state) {}
  ~Stopwatch() {
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start_;
    state_.counters[kOwnTime] = time.count() / state_.iterations();
  }

 private:
  benchmark::State& state_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

void log_ours(benchmark::State& state, const std::string& parent, ub4 buffer_size) {
  const test::TemporaryFolder folder(parent);
  ub4 error = 0;
  ldmctx* context =
      zirInit(&error, "UTF-8", nullptr, nullptr, nullptr, nullptr, buffer_size, nullptr);
  sldmrepository* log = nullptr;
  zirOpen(context, &log, folder.path().c_str(), nullptr, kSegmentKib, kSegmentKib);
  if (log == nullptr) throw std::runtime_error("no log");

  const Stopwatch stopwatch(state);
  for (auto iteration : state) {
    ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
    zirSetComponentId(messages[0], "client");
    zirSetMessageType(messages[0], ZIR_TYPE_WARNING);
    zirSetMessageText(messages[0], kText);
    if (zirWrite(log, messages, 0) != ZIR_OK) throw std::runtime_error("not written");
    zirDestroyMsg(messages[0]);
  }
  zirTerm(context);
}

void log_peer(benchmark::State& state, const std::string& parent) {
  const test::TemporaryFolder folder(parent);
  std::optional<spdlog::logger> log;
  size_t count = 0;
  const Stopwatch stopwatch(state);
  for (auto iteration : state) {
    if (count++ % kMessagesInSegment == 0) {
      log.reset();
      log.emplace("client", std::make_shared<spdlog::sinks::basic_file_sink_st>(
                                folder.path() + "/log.xml", /*truncate=*/true));
      log->set_pattern(kPattern);
    }
    log->warn(kText);
  }
}

void compare_logging(const std::string& operation, const std::string& parent, ub4 buffer_size) {
  compare_loops(
      operation, "spdlog", 2,
      [=](benchmark::State& state) { log_ours(state, parent, buffer_size); },
      [=](benchmark::State& state) { log_peer(state, parent); });
}

}  // namespace

void add_comparisons() {
  constexpr ub4 kLargeBuffer = 1 << 20;
  const std::string disk = std::filesystem::temp_directory_path();
  compare_logging("log to /dev/shm, default buffer", "/dev/shm", 0);
  compare_logging("log to /dev/shm, 1 MiB buffer", "/dev/shm", kLargeBuffer);
  compare_logging("log to disk, 1 MiB buffer", disk, kLargeBuffer);
  compare_logging("log to disk, default buffer", disk, 0);
}

}  // namespace tessel::bench
