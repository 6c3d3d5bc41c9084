// Where the system keeps the data that the builder reads, and which versions they are.
#pragma once

#include <string>

namespace tessel::datagen {

inline constexpr char kCharmapFolder[] = "/usr/share/i18n/charmaps/";
inline constexpr char kCldrFolder[] = "/usr/share/unicode/cldr/common/";
inline constexpr char kUnicodeFolder[] = "/usr/share/unicode/";
inline constexpr char kZoneFolder[] = "/usr/share/zoneinfo/";

// Each names its source, as in "Unicode 15.0", for the information text of an object.
std::string unicode_version();
std::string cldr_version();        // as ICU has it
std::string cldr_files_version();  // in kCldrFolder
std::string icu_version();
std::string charmap_version();
std::string tzdata_version();

}  // namespace tessel::datagen
