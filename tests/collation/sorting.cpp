/*
 * Walks a chain such as "a < b = c" link by link, where the right text of one link becomes the
 * left of the next.
 */
#include "sorting.h"

#include <sstream>

namespace tessel::test {

void Sorting::expect_chain(std::string_view chain) const {
  std::istringstream words{std::string(chain)};
  const auto read_text = [&] {
    std::string text;
    words >> text;
    std::replace(text.begin(), text.end(), '_', ' ');
    return text;
  };
  std::string left = read_text();
  for (std::string relation; words >> relation;) {
    const std::string right = read_text();
    // Any relation other than "<" is taken as equality, where negating the 0 changes nothing.
    const int expected = relation == "<" ? -1 : 0;
    SCOPED_TRACE(decode(item(LX_ITEM_SORT) + item(LX_ITEM_CHARSET)) + ": " + left + relation +
                 right);
    EXPECT_EQ(order(left, right), expected);
    EXPECT_EQ(order(right, left), -expected);
    EXPECT_EQ(sign(key(left).compare(key(right))), expected);
    left = right;
  }
}

}  // namespace tessel::test
