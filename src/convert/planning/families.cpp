// The families of multibyte sets, and what each direct conversion within a family costs.
#include <tesselcore/convert_routes.h>

namespace tessel::convert {
namespace {

// Holds what conversions between sets cost, as rows for the route search to scan. A row covers one
// direction only, so the way back needs a row of its own and may cost more: 1 to 829 costs 1, 829
// to 1 costs 10. lxgrls() picks a table by the range in which the id lies, not by the ids that its
// rows name.
constexpr lxgrow edge(sb2 source, sb2 target, sb1 cost) {
  return {.source = source, .target = target, .cost = cost};
}

// The zero source is what ends a scan, so a table without this row last would be read past its
// end.
constexpr lxgrow kEnd{};

// The order matters: it numbers the nodes, and the search breaks ties by their numbers.
// clang-format off
constexpr lxgrow kJapanese[] = {
    edge(1, 829, 1),   edge(1, 830, 1),   edge(1, 832, 1),   edge(829, 1, 10),
    edge(830, 1, 10),  edge(830, 832, 1), edge(832, 1, 10),  edge(832, 830, 1),
    edge(832, 833, 2), edge(833, 832, 5), edge(832, 998, 2), edge(998, 832, 5),
    edge(829, 830, 1), edge(830, 829, 2), edge(833, 835, 1), edge(835, 833, 1),
    edge(870, 832, 1), edge(832, 870, 1), edge(836, 832, 1), edge(832, 836, 1),
    kEnd};

constexpr lxgrow kKorean[] = {
    edge(1, 840, 1),    edge(840, 1, 10),  edge(840, 842, 2), edge(842, 840, 5),
    edge(845, 840, 10), edge(840, 845, 1), edge(845, 1, 10),  edge(1, 845, 1),
    edge(870, 840, 1),  edge(840, 870, 1), kEnd};

constexpr lxgrow kSimplifiedChinese[] = {
    edge(1, 850, 1),   edge(850, 1, 10),  edge(870, 850, 1), edge(850, 870, 1),
    edge(851, 850, 1), edge(850, 851, 1), kEnd};

// 860 has no row to 861, so that route goes through 1 and costs 10 + 1 = 11.
constexpr lxgrow kTraditionalChinese[] = {
    edge(1, 860, 1),   edge(860, 1, 10),  edge(865, 1, 10),   edge(1, 865, 1),
    edge(860, 865, 7), edge(865, 860, 2), edge(1, 863, 1),    edge(863, 1, 10),
    edge(1, 861, 1),   edge(861, 1, 10),  edge(1, 862, 1),    edge(862, 1, 10),
    edge(870, 865, 1), edge(865, 870, 1), edge(866, 865, 10), edge(865, 866, 10),
    edge(864, 865, 3), edge(865, 864, 4), edge(864, 860, 4),  edge(860, 864, 7),
    edge(863, 865, 7), edge(865, 863, 2), edge(863, 860, 1),  edge(860, 863, 1),
    edge(866, 1, 10),  edge(1, 866, 1),   kEnd};

constexpr lxgrow kUnicode[] = {
    edge(870, 832, 1), edge(832, 870, 1), edge(870, 840, 1), edge(840, 870, 1),
    edge(870, 850, 1), edge(850, 870, 1), edge(870, 865, 1), edge(865, 870, 1),
    edge(870, 799, 8), edge(799, 870, 1), kEnd};
// clang-format on

struct Family {
  // Both bounds belong to the range.
  ub2 lowest_id;
  ub2 highest_id;
  const lxgrow* table;
};

constexpr Family kFamilies[] = {{820, 839, kJapanese},
                                {840, 849, kKorean},
                                {850, 859, kSimplifiedChinese},
                                {860, 869, kTraditionalChinese},
                                {870, 879, kUnicode}};

}  // namespace
}  // namespace tessel::convert

using namespace tessel::convert;

// An id outside the ranges, such as 1 or 799, gets a table with no rows, so a caller can scan the
// result without a test for null.
const lxgrow* lxgrls(ub2 id) {
  for (const Family& family : kFamilies) {
    if (family.lowest_id <= id && id <= family.highest_id) return family.table;
  }
  return &kEnd;
}
