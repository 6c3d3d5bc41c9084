// The env file: settings that an installation keeps beside the environment.
#pragma once

#include <cstdint>
#include <string_view>

namespace tessel::platform {

inline constexpr size_t kLongestSettingName = 31;

// The value of `key` in the env file of VELMAR_HOME, or an empty text. The file is read by the
// first call that finds VELMAR_HOME set.
std::string_view env_file_value(std::string_view key);

// Gives a value from an env file to the caller of a look-up, and returns the look-up's result.
int deliver_file_value(std::string_view value, uint32_t& error, char* output, size_t size);

}  // namespace tessel::platform
