// The contents of a data library. write_table.cmake writes the definitions.
#pragma once

#include <cstdint>

namespace tessel::pack {

struct PackedFile {
  const char* path;  // below the install root, in lower case
  const uint8_t* begin;
  const uint8_t* end;
};

// Ends with an entry that has no path.
extern const PackedFile kPackedFiles[];

// The newest small and large time-zone file. A library with only one of them names it twice; one
// with neither has null pointers.
extern const char* const kZoneFileNames[2];

}  // namespace tessel::pack

// Makes the bytes of the file `path` the arrays `name`_begin and `name`_end. They are aligned as an
// allocation would be, because time-zone files are read in place.
#define TESSEL_EMBED_FILE(name, path)                                                    \
  asm(".pushsection .rodata\n.balign 16\n" #name "_begin:\n.incbin \"" path "\"\n" #name \
      "_end:\n.popsection");                                                             \
  extern "C" [[gnu::visibility("hidden")]] const uint8_t name##_begin[], name##_end[]
