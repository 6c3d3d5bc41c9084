// The two sides of a pair take turns, so that both meet the machine in the same moods. Runs are
// timed in processor time and each side's best counts: other work can only make a run slower.
#include "support/compare.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <memory>
#include <vector>

#include "support/install_root.h"

namespace tessel::bench {
namespace {

// Each side is registered 12 times for at least 0.008 s a run, so a pair takes at least 2 * 12 *
// 0.008 = 0.192 s of measured time.
constexpr int kTurns = 12;
constexpr double kSecondsARun = 0.008;

// Both names are built from the same two fields when runs are registered and again when results
// are looked up, so the two uses must stay in step.
struct Comparison {
  std::string operation;
  std::string peer_name;
  double target;

  std::string our_run() const { return operation + " [ours]"; }
  std::string peer_run() const { return operation + " [" + peer_name + "]"; }
};

std::vector<Comparison> comparisons;

std::string time_text(double nanoseconds) {
  char text[32];
  // The limits keep up to four digits before the point: 9,999 prints as "9999.0 ns" and 10,000 as
  // "10.0 us".
  if (nanoseconds < 1e4) {
    std::snprintf(text, sizeof text, "%.1f ns", nanoseconds);
  } else if (nanoseconds < 1e7) {
    std::snprintf(text, sizeof text, "%.1f us", nanoseconds / 1e3);
  } else {
    std::snprintf(text, sizeof text, "%.1f ms", nanoseconds / 1e6);
  }
  return text;
}

// A bar would end the table's cell.
std::string cell_text(const std::string& text) {
  std::string cell;
  for (const char c : text) cell += c == '|' ? "\\|" : std::string(1, c);
  return cell;
}

class RatioReporter : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context&) override { return true; }

  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      // Aggregates, such as the mean over repetitions, are no single timing and must not enter the
      // minimum.
      if (run.run_type != Run::RT_Iteration) continue;
      // The counter wins over processor time. Otherwise the time is per iteration, in the
      // library's default unit of nanoseconds, since add_run() sets no other.
      const auto own = run.counters.find(kOwnTime);
      const double time = own != run.counters.end() ? own->second.value : run.GetAdjustedCPUTime();
      // The key is the registered name without the suffix the library adds for the minimum time,
      // so it equals our_run() or peer_run(). A new name starts with its first time: runs of 120,
      // 100 and 110 leave 100.
      double& best = best_.try_emplace(run.run_name.function_name, time).first->second;
      best = std::min(best, time);
    }
  }

  void Finalize() override {
    for (const Comparison& pair : comparisons) {
      const auto ours = best_.find(pair.our_run());
      const auto peer = best_.find(pair.peer_run());
      if (ours == best_.end() || peer == best_.end()) continue;  // filtered out
      const double ratio = ours->second / peer->second;
      std::printf("| %s | %s | %s | %s | %.2f | %.2f%s |\n", cell_text(pair.operation).c_str(),
                  time_text(ours->second).c_str(), pair.peer_name.c_str(),
                  time_text(peer->second).c_str(), ratio, pair.target,
                  ratio > pair.target ? ", missed" : "");
    }
  }

 private:
  std::map<std::string, double> best_;  // nanoseconds, by name of the run
};

void add_run(const std::string& name, const std::shared_ptr<Loop>& loop) {
  // The closure shares ownership of the loop, so all turns of a side use one Loop, which lives on
  // after compare_loops() has returned.
  benchmark::RegisterBenchmark(name.c_str(), [loop](benchmark::State& state) {
    (*loop)(state);
  })->MinTime(kSecondsARun);
}

}  // namespace

void compare_loops(const std::string& operation, const std::string& peer_name, double target,
                   Loop ours, Loop peer) {
  const Comparison& pair = comparisons.emplace_back(Comparison{operation, peer_name, target});
  const auto our_loop = std::make_shared<Loop>(std::move(ours));
  const auto peer_loop = std::make_shared<Loop>(std::move(peer));
  for (int turn = 0; turn < kTurns; ++turn) {
    add_run(pair.our_run(), our_loop);
    add_run(pair.peer_run(), peer_loop);
  }
}

}  // namespace tessel::bench

// Registration must come before the run, and the reporter reads the list of comparisons only at
// the end, in Finalize().
int main(int argc, char** argv) {
  tessel::test::use_install_root();
  benchmark::Initialize(&argc, argv);
  tessel::bench::add_comparisons();
  tessel::bench::RatioReporter reporter;
  benchmark::RunSpecifiedBenchmarks(&reporter);
}
