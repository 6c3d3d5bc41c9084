// The cheapest chain of conversions between two sets: Dijkstra's search, outward from the goal, on
// a graph of at most 64 nodes whose edges are looked up by scanning the row tables.
#include <tesselcore/convert.h>
#include <tesselcore/convert_routes.h>
#include <tesselcore/locale_names.h>

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "locale/objects.h"

namespace tessel::convert {
namespace {

// Finds where data should change sides on its way between two sets. A positive id is a set on the
// near side and a negative id the same set on the far side; a switch row joins the two. lxgpth()
// builds such a graph from a family's rows and searches it once for each direction. lxgsrg() does
// the search, and lxgmbs() steps in when it fails because a single-byte set is not in the graph.
// Failures travel in the status, so it must be read after each search.
constexpr ub4 kAbsent = 0xFFFFFFFF;
constexpr int kFirstMultibyteId = 800;
constexpr size_t kMostKnownSets = 31;

// These index lxggraph::tables, so the order must match the initializer of FamilyGraph::graph_.
enum Table { kBridgeRows, kFamilyRows, kSwitchRows };

sb2 positive(sb2 id) { return static_cast<sb2>(std::abs(id)); }
sb2 negated(sb2 id) { return static_cast<sb2>(-id); }
bool is_single_byte(sb2 id) { return positive(id) < kFirstMultibyteId; }

// A set that does not load is an answer here, not a failure.
bool loads(sb2 id, lxglo& glo) {
  const ub4 status = locale::status(glo);
  const bool loaded = lxhci2h(positive(id), &glo) != nullptr;
  locale::set_status(glo, status);
  return loaded;
}

// The sign counts here: 832 and -832 are different nodes.
ub4 index_of(const sb2* nodes, ub4 count, sb2 id) {
  const sb2* found = std::find(nodes, nodes + count, id);
  return found == nodes + count ? kAbsent : static_cast<ub4>(found - nodes);
}

ub4 node_count(const lxggraph& graph) { return std::min<ub4>(graph.count, LXG_ROUTE_NODES); }

// The side asked for wins; the other is tried only when that node is absent.
ub4 node_on_either_side(const lxggraph& graph, sb2 id) {
  const ub4 index = index_of(graph.nodes, node_count(graph), id);
  return index != kAbsent ? index : index_of(graph.nodes, node_count(graph), negated(id));
}

int cost(const lxggraph& graph, ub4 from, ub4 to) {
  const lxgrow* row = lxgfar(&graph, from, to);
  return row != nullptr ? row->cost : int{LXG_NO_EDGE};
}

struct Reach {
  int distance;
  ub4 predecessor;
  bool open;
};

// Follows rows from the goal towards the other nodes, so a predecessor is one row nearer to the
// goal. On the Japanese rows alone, goal 829 reaches 830 at 1, 832 at 2 and 833 at 4.
void search_from(const lxggraph& graph, ub4 goal, Reach* reach) {
  const ub4 count = node_count(graph);
  for (ub4 node = 0; node < count; ++node) {
    // The goal starts closed, so no row leads back into it and each chain of predecessors ends
    // there.
    reach[node] = {cost(graph, goal, node), goal, node != goal};
  }
  for (;;) {
    ub4 nearest = kAbsent;
    int distance = LXG_NO_EDGE;
    for (ub4 node = 0; node < count; ++node) {
      // Skipping equal distances lets the lowest node number win. Nodes without a route stay at
      // LXG_NO_EDGE and are never picked, which ends the search.
      if (!reach[node].open || reach[node].distance >= distance) continue;
      nearest = node;
      distance = reach[node].distance;
    }
    if (nearest == kAbsent) return;
    reach[nearest].open = false;
    for (ub4 node = 0; node < count; ++node) {
      const int step = reach[node].open ? cost(graph, nearest, node) : int{LXG_NO_EDGE};
      // On a tie the node settled later becomes the predecessor. Changing this to a strict
      // comparison could choose another route of the same cost.
      if (step != LXG_NO_EDGE && distance + step <= reach[node].distance) {
        reach[node] = {distance + step, nearest, true};
      }
    }
  }
}

size_t length_of(const lxgrow* const* route) {
  size_t length = 0;
  while (route[length] != nullptr) ++length;
  return length;
}

// The single-byte set that is cheapest to convert into `id` (or from it), on either side.
sb2 cheapest_single_byte_neighbour(const lxggraph& graph, sb2 id, bool into) {
  sb2 neighbour = LX_CHARSET_US7ASCII;
  int lowest = LXG_NO_EDGE;
  for (const Table table : {kBridgeRows, kFamilyRows}) {
    // Family rows carry negative ids and bridge rows positive ones, so the id takes the sign of
    // the table being scanned.
    const sb2 wanted = table == kBridgeRows ? positive(id) : negated(positive(id));
    for (const lxgrow* row = graph.tables[table]; row != nullptr && row->source != 0; ++row) {
      const sb2 near = into ? row->target : row->source;
      const sb2 far = into ? row->source : row->target;
      // Of equally cheap rows the first is kept. Without a match the answer stays US7ASCII.
      if (near != wanted || !is_single_byte(far) || row->cost >= lowest) continue;
      neighbour = far;
      lowest = row->cost;
    }
  }
  return neighbour;
}

// A search of which one end is a single-byte set outside the graph. A `bridge`, a single-byte set
// within, stands in for it. The two members return nothing when the bridge must load and does not.
struct BridgedSearch {
  // Rows of a route run from the goal to the start, so a step at the goal comes first and a step
  // at the start last. The route stores a pointer to the step, which must live as long as the
  // route.
  const lxggraph& graph;
  sb2 start;
  sb2 goal;
  lxgroute& route;
  lxgrow& step;
  lxglo& glo;

  // Finds a route that leaves room for the step.
  bool search(sb2 from, sb2 to, const lxgrow** rows, sb2& switch_id) {
    switch_id = lxgsrg(&graph, from, to, rows, &glo);
    if (locale::status(glo) != LX_STATUS_OK) return false;
    return length_of(rows) < LXG_ROUTE_STEPS || locale::fail<bool>(glo, LXG_STATUS_NO_ROUTE);
  }

  std::optional<sb2> bridge_goal(sb2 bridge) {
    sb2 switch_id = 0;
    // This 0 is a value, not an empty optional: the caller stops trying bridges and finds the
    // reason in the status.
    if (!search(start, bridge, route.rows + 1, switch_id)) return 0;
    route.rows[0] = &step;
    step.source = goal;
    step.target = route.rows[1] != nullptr ? route.rows[1]->source : 0;
    if (start > 0) {
      // The bridge is on the far side here, so the route itself already crosses to the start.
      if (step.target <= 0) return switch_id;
      // Nothing has crossed yet. The change of sides falls on the goal if it loads on the near
      // side, otherwise on the bridge.
      if (loads(goal, glo)) return step.source = positive(goal);
      step.target = negated(positive(bridge));
      return positive(bridge);
    }
    if (step.target >= 0) return switch_id;
    if (!loads(bridge, glo)) return std::nullopt;
    return step.target = positive(bridge);
  }

  std::optional<sb2> bridge_start(sb2 bridge) {
    sb2 switch_id = 0;
    if (!search(bridge, goal, route.rows, switch_id)) return 0;
    const size_t length = length_of(route.rows);
    // The last row ends at the bridge, and the sign of its target tells on which side.
    step.source = length != 0 ? route.rows[length - 1]->target : 0;
    step.target = start;
    route.rows[length] = &step;
    route.rows[length + 1] = nullptr;
    if (start > 0) {
      if (step.source > 0) return switch_id;
      // The crossing has to happen at the bridge, so one that does not load is given up for the
      // next.
      if (!loads(bridge, glo)) return std::nullopt;
      return step.source = positive(bridge);
    }
    if (step.source <= 0) return switch_id;
    if (loads(start, glo)) return step.target = positive(start);
    step.source = negated(positive(bridge));
    return positive(bridge);
  }
};

// A family on the far side, the sets of it that the boot file lists on the near side, and the first
// set bridged to each of those.
class FamilyGraph {
 public:
  // False when the family is too large.
  bool build(const lxgrow* family, sb2 first_id, lxglo& glo) {
    // Copies the family to the far side by negating its ids, and collects the listed sets as it
    // goes.
    size_t rows = 0;
    for (; family[rows].source != 0; ++rows) {
      if (rows == kMostRows) return false;
      const lxgrow& row = family[rows];
      if (!add_known(row.source, glo) || !add_known(row.target, glo)) return false;
      family_[rows] = {negated(row.source), negated(row.target), 0, row.cost};
    }
    // family_ is not initialized, so the scan depends on this end row. The other two tables start
    // zeroed and have one row to spare.
    family_[rows] = {};
    const bool bridged = loads(first_id, glo);
    // Both kinds of row cost 0, so only conversions within the family decide between routes.
    for (ub4 i = 0; i < known_count_; ++i) {
      if (bridged) bridges_[i] = {known_[i], first_id};
      switches_[i] = {negated(known_[i]), known_[i]};
    }
    // The inner call numbers the bridge ids first, which gives them precedence in ties. Switch
    // rows add no nodes.
    graph_.count = lxgful(graph_.nodes, lxgful(graph_.nodes, 0, bridges_), family_);
    return true;
  }

  // Family rows stay as they are, because they hold both directions with their own costs. The node
  // list stays valid, as no id changes.
  void reverse() {
    for (lxgrow& row : bridges_) std::swap(row.source, row.target);
    for (lxgrow& row : switches_) std::swap(row.source, row.target);
  }

  const lxggraph& graph() const { return graph_; }

 private:
  // Every ordered pair of a family's sets.
  static constexpr size_t kMostRows = kMostKnownSets * (kMostKnownSets - 1);

  // False means only that the table is full. An unlisted or repeated set is passed over.
  bool add_known(sb2 id, lxglo& glo) {
    ub4 unlisted = 0;
    lxpe2i(id, locale::searched_list(glo), LX_OBJECT_CHARSET, &unlisted, 0);
    if (unlisted != 0 || index_of(known_, known_count_, id) != kAbsent) return true;
    if (known_count_ == kMostKnownSets) return false;
    known_[known_count_++] = id;
    return true;
  }

  sb2 known_[kMostKnownSets] = {};
  ub4 known_count_ = 0;
  lxgrow bridges_[kMostKnownSets + 1] = {};
  lxgrow switches_[kMostKnownSets + 1] = {};
  lxgrow family_[kMostRows + 1];
  // The tables point into this object, so a copy would still refer to the arrays of the original.
  lxggraph graph_ = {.tables = {bridges_, family_, switches_}};
};

// The set at which the cheapest route changes sides; 0, with a status, when there is no route.
sb2 switching_set(const lxggraph& graph, sb2 start, sb2 goal, sb2 first_id, sb2 second_id,
                  lxglo& glo) {
  lxgroute route{};
  lxgrow step{};
  sb2 id = lxgsrg(&graph, start, goal, route.rows, &glo);
  if (locale::status(glo) != LX_STATUS_OK) {
    // The failed search may have left rows behind.
    route = {};
    id = lxgmbs(&graph, start, goal, &route, &step, &glo);
  }
  if (locale::status(glo) != LX_STATUS_OK) return 0;
  if (id != 0) return id;
  // Without a switch the route keeps to one side. If that is the far side, the data changes sides
  // at the first set, otherwise at the second.
  return route.rows[0] == nullptr || route.rows[0]->source <= 0 ? first_id : second_id;
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// The list ends at 0, so a value of 0 is never found.
ub4 lxgu2l(ub2 value, const ub2* list) {
  for (ub4 i = 0; list[i] != 0; ++i) {
    if (list[i] == value) return i;
  }
  return kAbsent;
}

// Tables are scanned in order and the first match counts, so a bridge row hides a family row with
// the same ends.
const lxgrow* lxgfar(const lxggraph* graph, ub4 from, ub4 to) {
  for (const lxgrow* row : graph->tables) {
    for (; row != nullptr && row->source != 0; ++row) {
      if (row->source == graph->nodes[from] && row->target == graph->nodes[to]) return row;
    }
  }
  return nullptr;
}

// Appends ids in order of first appearance and clears the unused entries. Ids beyond
// LXG_ROUTE_NODES are dropped without a status.
ub4 lxgful(sb2 nodes[LXG_ROUTE_NODES], ub4 count, const lxgrow* table) {
  count = std::min<ub4>(count, LXG_ROUTE_NODES);
  std::fill(nodes + count, nodes + LXG_ROUTE_NODES, 0);
  for (const lxgrow* row = table; row != nullptr && row->source != 0; ++row) {
    for (const sb2 id : {row->source, row->target}) {
      if (count < LXG_ROUTE_NODES && index_of(nodes, count, id) == kAbsent) nodes[count++] = id;
    }
  }
  return count;
}

// Returns the set at which the route changes sides, or 0 if it does not. The route needs space for
// LXG_ROUTE_STEPS rows and a null after them.
sb2 lxgsrg(const lxggraph* graph, sb2 start, sb2 goal, const lxgrow** route, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  const ub4 first = node_on_either_side(*graph, start);
  const ub4 last = node_on_either_side(*graph, goal);
  if (first == kAbsent || last == kAbsent) return locale::fail<sb2>(*glo, LX_STATUS_BAD_CHARSET);

  Reach reach[LXG_ROUTE_NODES];
  search_from(*graph, last, reach);
  if (reach[first].distance == LXG_NO_EDGE) return locale::fail<sb2>(*glo, LXG_STATUS_NO_ROUTE);

  sb2 switch_id = 0;
  size_t length = 0;
  for (ub4 node = first; node != last; node = reach[node].predecessor) {
    if (length == LXG_ROUTE_STEPS) return locale::fail<sb2>(*glo, LXG_STATUS_NO_ROUTE);
    // This row exists, because the node got its distance from it.
    const lxgrow* row = lxgfar(graph, reach[node].predecessor, node);
    // A switch converts nothing, so it is reported through the result and left out of the route.
    if (row->source == -row->target) {
      switch_id = positive(row->source);
    } else {
      route[length++] = row;
    }
  }
  route[length] = nullptr;
  // The walk began at the start; reversed, the rows read from the goal to the start.
  std::reverse(route, route + length);
  return switch_id;
}

sb2 lxgmbs(const lxggraph* graph, sb2 start, sb2 goal, lxgroute* route, lxgrow* step, lxglo* glo) {
  for (const sb2 end : {start, goal}) {
    // Only a near set can be checked by loading it; a negative id is passed over.
    if (end <= 0 || lxhci2h(end, glo) != nullptr) continue;
    if (locale::status(*glo) == LX_STATUS_LOAD_FAILED) return 0;
    return locale::fail<sb2>(*glo, LX_STATUS_BAD_CHARSET);
  }
  // No status is set here, so a caller that came from a failed search still sees that failure.
  if (!is_single_byte(start) && !is_single_byte(goal)) return 0;

  // If both sets are single-byte, the start is the one bridged.
  const bool at_goal = !is_single_byte(start);
  const sb2 cheapest = cheapest_single_byte_neighbour(*graph, at_goal ? start : goal, at_goal);
  BridgedSearch search{*graph, start, goal, *route, *step, *glo};
  step->reserved1 = 0;
  for (const sb2 bridge : {cheapest, sb2{LX_CHARSET_US7ASCII}}) {
    const auto id = at_goal ? search.bridge_goal(bridge) : search.bridge_start(bridge);
    if (id.has_value()) return *id;
  }
  return locale::fail<sb2>(*glo, LX_STATUS_BAD_CHARSET);
}

// The first result serves data going from the first set to the second, the second result the way
// back. Take sets 1 and 829 with only 1 and 832 listed, 1 loading and 829 not. Going out, 1 to 829
// costs 1 on the far side, so the first result is 1. Coming back, 829 to 1 costs 10, but 829 to
// 830 to 832 costs 2 and the bridge is free, so the second result is 832.
void lxgpth(const lxgrow* family, sb2 first_id, sb2 second_id, sb2* first_result,
            sb2* second_result, lxglo* glo) {
  *first_result = *second_result = 0;
  locale::set_status(*glo, LX_STATUS_OK);
  if (first_id == LX_CHARSET_COMMON_CODES || second_id == LX_CHARSET_COMMON_CODES) {
    return locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
  }
  const bool first_loads = loads(first_id, *glo);
  if (first_loads && loads(second_id, *glo)) {
    *first_result = *second_result = second_id;
    return;
  }
  if (is_single_byte(first_id) && is_single_byte(second_id)) {
    *first_result = *second_result = first_loads ? sb2{LX_CHARSET_COMMON_CODES} : first_id;
    return;
  }

  FamilyGraph sets;
  if (!sets.build(family, first_id, *glo)) return locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
  const sb2 far_id = negated(second_id);
  *second_result = switching_set(sets.graph(), first_id, far_id, first_id, second_id, *glo);
  // The first result is still 0 here.
  if (locale::status(*glo) != LX_STATUS_OK) return;
  sets.reverse();
  *first_result = switching_set(sets.graph(), far_id, first_id, first_id, second_id, *glo);
}
