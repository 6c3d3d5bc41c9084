// What the sort keys promise under one collation id, with the exceptions that collation.h lists.
//
//   const KeyOrder order(locale, "GERMAN_CI");
//   order.compare(a, b) == order.by_keys(order.entry(a), order.entry(b))
#pragma once

#include <tesselcore/collation_value.h>

#include <optional>
#include <vector>

#include "support/text_sets.h"

namespace tessel::test {

class KeyOrder {
 public:
  enum class Kind { kBinary, kMonolingual, kMultilingual, kUca, kCoded };

  struct Entry {
    std::string text;        // in the locale's set
    std::vector<ub4> place;  // what the texts are to compare as
  };

  KeyOrder(const SetLocale& locale, std::string_view name);

  const std::string& name() const { return name_; }
  // As the sort is applied in this set.
  Kind kind() const { return kind_; }

  // These two give -1, 0 or 1. Neither text may be empty.
  int compare(std::string_view a, std::string_view b) const;
  static int by_keys(const Entry& a, const Entry& b);

  Entry entry(std::string text) const;
  // None if the library reports that it cannot make a whole one.
  std::optional<std::string> key_of(std::string_view text) const;

  // Empty if the library refuses to give one.
  std::string next_key(const std::string& key) const;
  bool has_primary_weight(const std::string& key) const;

 private:
  bool is_named(std::string_view start) const { return name_.starts_with(start); }
  std::string written_key(std::string_view text) const;
  std::string lowered(std::string_view text) const;
  bool puts_shorter_characters_first() const;
  std::vector<ub4> codes_of(std::string_view text) const;

  const SetLocale& locale_;
  std::string name_;
  lxcollid id_;
  Kind kind_;
  bool ignores_accents_ = false;
};

}  // namespace tessel::test
