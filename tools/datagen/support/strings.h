#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tessel::datagen {

std::string_view trim(std::string_view text);

// The trimmed pieces between separators, without the empty ones.
std::vector<std::string_view> split(std::string_view text, char separator);

// Fails unless all of `text` is a number.
uint32_t parse_number(std::string_view text, int base = 10);

std::string hex(uint32_t value, int digits);
std::string ascii_lower(std::string_view text);
std::string ascii_upper(std::string_view text);

std::u16string to_utf16(std::string_view utf8);
std::u16string to_utf16(char32_t code_point);
std::u32string code_points(std::u16string_view text);
std::string to_utf8(std::u16string_view text);

}  // namespace tessel::datagen
