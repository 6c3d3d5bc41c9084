#pragma once

#include <gtest/gtest.h>

#include "support/datetime_texts.h"
#include "support/texts.h"

namespace tessel::test {

// Runs `check(texts)` on an American handle of each kind: ASCII, multibyte, EBCDIC, shift-sensitive
// (with its small letters in other places) and UTF-16.
template <typename Check>
void in_every_kind_of_set(Check check) {
  for (const char* set : {"US7ASCII", "AL32UTF8", "IBM037", "IBM930", "AL16UTF16"}) {
    SCOPED_TRACE(set);
    DateTimeTexts texts(std::string("AMERICAN_AMERICA.") + set);
    check(texts);
  }
}

inline std::u16string wide_text(const lxuchar* units, size_t count) {
  return {units, units + count};
}

}  // namespace tessel::test
