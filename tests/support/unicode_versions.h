// The data is built from ICU's Unicode version, and the text files that it is compared with may be
// of another: Debian 13 has 16.0 and 15.1.
#pragma once

namespace tessel::test {

// Whether both versions know the code point and say the same of it. Always true if they are one.
bool both_versions_know(char32_t code_point);

}  // namespace tessel::test
