// A handle with a character set and a sort, and the calls under test on UTF-8 arguments.
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/collation_match.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sort_key.h>

#include "support/exact_buffer.h"
#include "support/numbers.h"
#include "support/text_sets.h"

namespace tessel::test {

constexpr int sign(int order) { return (order > 0) - (order < 0); }

// Without the blanks that group it.
inline std::string bytes_of_hex(std::string hex) {
  std::erase(hex, ' ');
  std::string bytes;
  for (size_t at = 0; at < hex.size(); at += 2) bytes += from_hex(hex.substr(at, 2));
  return bytes;
}

class Sorting : public SetLocale {
 public:
  explicit Sorting(std::string_view sort, const std::string& charset = "AL32UTF8")
      : SetLocale(charset) {
    set(LX_ITEM_SORT, sort);
  }

  lxcollid collation() const {
    return lxpGetInternalCollationID(handle(), LX_COLL_USING_NLS_SORT, glo());
  }
  const lxsortobj* object() const {
    return static_cast<const lxsortobj*>(lxdgetobj(handle()->sort_slot, LX_OBJECT_SORT, glo()));
  }

  sb4 compare_bytes(std::string_view a, std::string_view b, ub4 flags = 0) const {
    const ExactBuffer first(a);
    const ExactBuffer second(b);
    return lxsCmpStr(first.data(), a.size(), second.data(), b.size(), flags, handle(), glo());
  }
  int order(std::string_view a, std::string_view b, ub4 flags = 0) const {
    return sign(compare_bytes(encode(a), encode(b), flags));
  }

  std::string key_of_bytes(std::string_view bytes, size_t room, ub4 level = LX_KEY_FULL) const {
    const ExactBuffer text(bytes);
    const ExactBuffer out(room);
    return out.text(lxsStrCol(out.data(), room, text.data(), text.size(), level, handle(), glo()));
  }
  std::string key(std::string_view text, ub4 level = LX_KEY_FULL) const {
    return key_of_bytes(encode(text), 48 * text.size() + 16, level);
  }

  // "a < b = c": each neighbouring pair, both ways, by comparison and by key. "_" is a blank.
  void expect_chain(std::string_view chain) const;
};

}  // namespace tessel::test
