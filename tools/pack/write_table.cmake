# Writes OUTPUT, the C++ source that embeds the data files of the install root ROOT: all of them, or
# those that the file SELECTION lists. With NLB_FOLDER, language data is kept in a subfolder of that
# name, where the loader looks for it in the small library. OUTPUT is touched only when it changes.
cmake_minimum_required(VERSION 3.25)

if(SELECTION)
  file(STRINGS "${SELECTION}" patterns REGEX "^[^#]")
  list(TRANSFORM patterns PREPEND "${ROOT}/")
  file(GLOB files RELATIVE "${ROOT}" ${patterns})
else()
  file(GLOB_RECURSE files RELATIVE "${ROOT}" "${ROOT}/*")
  list(FILTER files EXCLUDE REGEX "^(lib|bin)/")
endif()
list(SORT files COMPARE NATURAL)

set(embedded "")
set(entries "")
set(count 0)
foreach(file IN LISTS files)
  string(TOLOWER "${file}" path)
  if(NLB_FOLDER)
    string(REGEX REPLACE "([^/]*\\.nlb)$" "${NLB_FOLDER}/\\1" path "${path}")
  endif()
  if(path MATCHES "^zazevuv/zoneinfo/((timezone|timezlrg)_[0-9]+\\.dat)$")
    set(${CMAKE_MATCH_2} "\"${CMAKE_MATCH_1}\"")
  endif()
  # The checksum makes the source change when the file does.
  file(MD5 "${ROOT}/${file}" checksum)
  string(APPEND embedded "TESSEL_EMBED_FILE(file${count}, \"${ROOT}/${file}\");  // ${checksum}\n")
  string(APPEND entries "    {\"${path}\", file${count}_begin, file${count}_end},\n")
  math(EXPR count "${count} + 1")
endforeach()

set(zone_files ${timezone} ${timezlrg} ${timezone} ${timezlrg})
if(zone_files)
  list(SUBLIST zone_files 0 2 zone_files)
  list(JOIN zone_files ", " zone_files)
endif()

file(CONFIGURE OUTPUT "${OUTPUT}" @ONLY CONTENT [[
// Written by tools/pack/write_table.cmake.
#include "packed_files.h"

@embedded@
namespace tessel::pack {

constinit const PackedFile kPackedFiles[] = {
@entries@    {},
};

constinit const char* const kZoneFileNames[2] = {@zone_files@};

}  // namespace tessel::pack
]])
