// What holds for the string operations on any text in any set, for the tests and the fuzzer alike.
// Every buffer is exact. A breach throws, naming the operation.
#pragma once

#include <string_view>

#include "support/text_sets.h"

namespace tessel::test {

// Through an output of `room` bytes, each call writes just what it says it has read, and resuming
// gives what one call does. A call that stands still has too little room. The text is sound.
void check_pieces(const SetLocale& set, std::string_view text, size_t room);

// Every way of saying that any bytes end at their NUL gives the same, whatever `other_flags` are
// set, and an output that is known to suffice need only hold the result. `count` limits what
// counts.
void check_bounds(const SetLocale& set, std::string_view text, ub4 other_flags, size_t count);

// A sound text whose length is given in characters is copied whole.
void check_counted_copy(const SetLocale& set, std::string_view text);

// A search finds what comparing at each character in turn finds.
void check_search(const SetLocale& set, std::string_view text, std::string_view pattern,
                  bool ignore_case);

}  // namespace tessel::test
