// UCA sorts are built in the version that the machine's sources have. Tests are written with the
// names of the oldest, UCA1400_ROOT and UCA1500_DUCET; Locale::set() finds those that were built.
#pragma once

#include <string>
#include <string_view>

namespace tessel::test {

// `text` with the versions of this machine in the UCA names that it holds, in either case.
std::string with_built_versions(std::string_view text);

}  // namespace tessel::test
