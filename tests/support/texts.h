// Small conveniences for writing the texts of a test.
#pragma once

#include <tesselcore/types.h>

#include <string>
#include <string_view>

namespace tessel::test {

inline std::string repeated(std::string_view piece, size_t count) {
  std::string text;
  while (count-- > 0) text += piece;
  return text;
}

// As the library takes it. A literal or a string keeps its terminator.
inline const lxuchar* units_of(std::u16string_view text) {
  return reinterpret_cast<const lxuchar*>(text.data());
}

}  // namespace tessel::test
