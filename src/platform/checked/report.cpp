// Reports on the checked objects, and the search for deadlocks.
//
// The wait-for graph has a node for each object and each thread, an edge from an object to each of
// its owners, and an edge from a thread to what it awaits. A deadlock is a cycle, and a depth-first
// search finds one for each edge that leads back to an ancestor.
#include <tesselcore/os_calls.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "base/scope_guard.h"
#include "platform/threads/context.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

// A named file, appended to, or else standard output. Each line is flushed, since a process that
// is being searched for deadlocks may well be killed next.
class Report {
 public:
  explicit Report(const char* path) : file_(path == nullptr ? nullptr : ssOswFopen(path, "a+e")) {}
  Report(const Report&) = delete;
  Report& operator=(const Report&) = delete;
  ~Report() {
    if (file_ != nullptr) ssOswFclose(file_);
  }

  [[gnu::format(printf, 2, 3)]] void line(const char* format, ...) {
    FILE* stream = file_ != nullptr ? file_ : stdout;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stream, format, arguments);
    va_end(arguments);
    std::fflush(stream);
  }

 private:
  FILE* file_;
};

// The low half of the address of its handle.
unsigned name_of(const CheckedObject& object) {
  return static_cast<unsigned>(reinterpret_cast<uintptr_t>(object.handle));
}

class WaitGraph {
 public:
  // The registry must be frozen. False without memory.
  bool build(CheckedRegistry& registry) {
    bool built = true;
    registry.for_each([&](CheckedObject& object) { built &= nodes_.push_back({name_of(object)}); });
    object_count_ = nodes_.size();
    size_t index = 0;
    registry.for_each([&](CheckedObject& object) {
      for (const auto& owner : object.owners) built &= add_edge(index, owner.thread, true);
      for (const auto& waiter : object.waiters) built &= add_edge(index, waiter.thread, false);
      ++index;
    });
    std::sort(edges_.begin(), edges_.end());
    return built;
  }

  void list_threads(Report& report) const {
    report.line("Total Threads: %d\n", static_cast<int>(nodes_.size() - object_count_));
    for (size_t index = object_count_; index < nodes_.size(); ++index) print_node(report, index);
  }

  void list_cycles(Report& report) {
    for (size_t index = 0; index < nodes_.size(); ++index) {
      if (nodes_[index].discovered == 0) visit(index);
    }
    for (const Edge& edge : edges_) {
      const Node& from = nodes_[edge.from];
      const Node& to = nodes_[edge.to];
      if (from.discovered < to.discovered || from.finished > to.finished) continue;
      report.line("CYCLE:\n");
      for (size_t at = edge.from; at != edge.to; at = nodes_[at].parent) print_node(report, at);
      print_node(report, edge.to);
      report.line("\n");
    }
  }

 private:
  // The objects come first, then the threads in the order of their appearance.
  struct Node {
    unsigned name;
    size_t parent;
    size_t discovered;  // the search's clock on arrival, or 0
    size_t finished;
  };

  struct Edge {
    size_t from;
    size_t to;
    bool operator<(const Edge& other) const {
      return from != other.from ? from < other.from : to < other.to;
    }
  };

  bool add_edge(size_t object, ThreadNumber thread, bool owns) {
    size_t index = object_count_;
    while (index < nodes_.size() && nodes_[index].name != thread) ++index;
    if (index == nodes_.size() && !nodes_.push_back({thread})) return false;
    return edges_.push_back(owns ? Edge{object, index} : Edge{index, object});
  }

  void visit(size_t index) {
    nodes_[index].discovered = ++clock_;
    const Edge* edge = std::lower_bound(edges_.begin(), edges_.end(), Edge{index, 0});
    for (; edge != edges_.end() && edge->from == index; ++edge) {
      if (nodes_[edge->to].discovered != 0) continue;
      nodes_[edge->to].parent = index;
      visit(edge->to);
    }
    nodes_[index].finished = ++clock_;
  }

  void print_node(Report& report, size_t index) const {
    report.line(index < object_count_ ? "Object %x\n" : "Thread %d\n", nodes_[index].name);
  }

  SmallVector<Node, 32> nodes_;
  SmallVector<Edge, 32> edges_;
  size_t object_count_ = 0;
  size_t clock_ = 0;
};

void list_objects(Report& report, CheckedRegistry& registry) {
  static constexpr const char* kKindNames[] = {"Mutex", "Cond Variable", "Semaphore",
                                               "Read/Write Lock"};
  report.line("\nTotal Objects: %d\n", static_cast<int>(registry.size()));
  registry.for_each([&](CheckedObject& object) {
    report.line("%s %x\n", kKindNames[object.kind], name_of(object));
  });
  report.line("\nObjects and their owners/waiters: \n");
  registry.for_each([&](CheckedObject& object) {
    for (const auto& owner : object.owners) {
      report.line("Object:\t%x\tOwner:\tThread %d\n", name_of(object), owner.thread);
    }
    for (const auto& waiter : object.waiters) {
      report.line("Object:\t%x\tWaiter:\tThread %d\n", name_of(object), waiter.thread);
    }
  });
}

int take_snapshot(sltsctx* context, const char* report_file, WaitGraph& graph) {
  if (context == nullptr) return SLTS_FAILED;
  CheckedRegistry& registry = context->registry;
  const NoCancellation no_cancellation;
  registry.freeze();
  ScopeGuard thaw([&] { registry.thaw(); });
  const bool has_only_process_lock = registry.size() <= 1;
  if (has_only_process_lock) return SLTS_NOTHING_TO_REPORT;
  if (!graph.build(registry)) return SLTS_FAILED;
  Report report(report_file);
  graph.list_threads(report);
  list_objects(report, registry);
  return 0;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

int sltskretrievedata(sltsctx* context, const char* report_file) {
  WaitGraph graph;
  return take_snapshot(context, report_file, graph);
}

int sltskdetection(sltsctx* context, const char* report_file, const char* cycle_file) {
  WaitGraph graph;
  if (const int failure = take_snapshot(context, report_file, graph)) return failure;
  Report report(cycle_file);
  graph.list_cycles(report);
  return 0;
}

int sltskdldetect(sltsctx* context, const char* report_file, const char* cycle_file) {
  return sltskdetection(context, report_file, cycle_file);
}

int sltskgwcount_nodebug() { return SLTS_NOTHING_TO_REPORT; }
int sltskretrievedata_nodebug() { return SLTS_NOTHING_TO_REPORT; }
int sltskdetection_nodebug() { return SLTS_NOTHING_TO_REPORT; }
