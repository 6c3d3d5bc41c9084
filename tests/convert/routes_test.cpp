/*
 * Tests how a chain of conversions between two character sets is found. Small lookups of rows and
 * list positions come first, then the search over a graph filled from a table made up here, so
 * that its costs and ties are known, and last the choice of the sets in which two others meet. The
 * search and the choice report failure through the status of the locale, which is read after each
 * call. The graph must be filled from the rows before it is searched.
 */
#include <tesselcore/convert_routes.h>

#include "cases.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

constexpr lxgrow edge(sb2 source, sb2 target, sb1 cost) {
  return {.source = source, .target = target, .cost = cost};
}

TEST(Routes, Families) {
  EXPECT_EQ(lxgrls(845)[0].target, 840);
  EXPECT_EQ(lxgrls(871)[0].source, 870);
  EXPECT_EQ(lxgrls(880)[0].source, 0);
  // The 0 ends the list, so looking for 0 finds nothing, and of the two fives the first position
  // is returned.
  const ub2 list[] = {3, 5, 5, 0};
  EXPECT_EQ(lxgu2l(5, list), 1U);
  EXPECT_EQ(lxgu2l(0, list), 0xFFFFFFFF);
}

TEST(Routes, FindsTheCheapestChainOfAtMostFiveSteps) {
  // Rows lead one way, from source to target, and the empty row ends the table. Reaching 14 from
  // 10 through 12 costs 1 + 1 + 0 + 1 = 3, while the direct row to 13 would make it 5 + 0 + 1 = 6.
  // The free row from 13 to -13 does not appear in the route.
  const lxgrow rows[] = {edge(10, 11, 1),
                         edge(10, 12, 1),
                         edge(11, 13, 1),
                         edge(12, 13, 1),
                         edge(10, 13, 5),
                         edge(13, -13, 0),
                         edge(-13, -14, 1),
                         edge(-14, -15, 1),
                         edge(-15, -16, 1),
                         edge(-16, -17, 1),
                         {}};
  lxggraph graph{.tables = {nullptr, rows, nullptr}};
  graph.count = lxgful(graph.nodes, 0, rows);
  const Locale locale;
  const lxgrow* route[LXG_ROUTE_STEPS + 1];

  // Of two equal ways, the one through the node that was closed later.
  EXPECT_EQ(lxgsrg(&graph, 14, 10, route, locale.glo()), 13);
  EXPECT_EQ(std::vector(route, route + 4),
            (std::vector<const lxgrow*>{rows + 1, rows + 3, rows + 6, nullptr}));

  // 16 takes five rows and passes. The cheapest chain to 17 has six and gives 8, although the
  // dearer row from 10 to 13 would save one. No row leads back from 13 to 10, and 99 is not in the
  // table at all.
  for (const auto& [start, goal, status] :
       {std::tuple{16, 10, 0U}, {17, 10, 8U}, {10, 13, 8U}, {99, 10, 7U}}) {
    lxgsrg(&graph, start, goal, route, locale.glo());
    EXPECT_EQ(locale.status(), status) << start << " from " << goal;
  }
}

TEST(Routes, NamesTheSetsToMeetIn) {
  const struct {
    sb2 first, second, first_result, second_result;
    ub4 status;
  } cases[] = {
      {830, 832, 832, 832, 0},
      {799, 832, 0, 0, 7},
      {31, 700, 799, 799, 0},
      {700, 31, 700, 700, 0},
      {830, 836, 832, 832, 0},  // 836 is not shipped, and converts only to
                                // and from 832
      {830, 839, 0, 0, 7},
      {832, 700, 1, 1, 0},  // a single-byte set outside the family is
                            // reached through US7ASCII
  };
  const Locale locale;
  for (const auto& test : cases) {
    // Neither result is ever -1 in the cases, so a value left unwritten is noticed, also where
    // failure must give 0.
    sb2 first = -1;
    sb2 second = -1;
    lxgpth(lxgrls(830), test.first, test.second, &first, &second, locale.glo());
    EXPECT_EQ(std::tuple(first, second, locale.status()),
              std::tuple(test.first_result, test.second_result, test.status))
        << test.first << " and " << test.second;
  }
}

}  // namespace
}  // namespace tessel::test
