// The files of the Unicode Character Database, and the forms of a text that tests compare.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace tessel::test {

// The lines of /usr/share/unicode/<name> that hold data, as their fields without blanks around
// them. A name that ends in ".bz2" is unpacked.
std::vector<std::vector<std::string>> unicode_records(const std::string& name);

// "0041 030A" is two code points.
std::u32string code_points(std::string_view field);

// "0041..005A", or a single code point.
std::pair<char32_t, char32_t> code_point_range(std::string_view field);

std::u16string to_utf16(std::u32string_view text);
std::string to_utf8(std::u32string_view text);
std::string to_big_endian(std::u16string_view text);

}  // namespace tessel::test
