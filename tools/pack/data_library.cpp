// The code of a data library: a package whose one function serves the files that are linked into it
// (see <tesselcore/packed_file.h>). TESSEL_PACKAGE_ENTRY is the name of its entry function.
#include <tesselcore/packages.h>
#include <tesselcore/packed_file.h>

#include <cstring>

#include "packed_files.h"

namespace tessel::pack {
namespace {

const void* look_up(const char* path, ub4* size) {
  if (path == nullptr) return *size == 1 && kZoneFileNames[0] != nullptr ? kZoneFileNames : nullptr;
  for (const PackedFile* file = kPackedFiles; file->path != nullptr; ++file) {
    if (std::strcmp(file->path, path) == 0) {
      *size = static_cast<ub4>(file->end - file->begin);
      return file->begin;
    }
  }
  return nullptr;
}

}  // namespace
}  // namespace tessel::pack

TESSEL_BEGIN_DECLS

sword TESSEL_PACKAGE_ENTRY(lpmctx* handle, void* private_block, ub4 mode, ub4 /*count*/,
                           char** /*arguments*/) {
  if (mode != LPM_MODE_LOAD) return 0;
  // The package manager takes a private block as the sign of a loaded package.
  if (private_block == nullptr && lpmmkpri(handle, sizeof(void*)) == nullptr) return -1;
  const LfvLookup lookup = tessel::pack::look_up;
  const auto function = reinterpret_cast<lpmfunction>(lookup);
  return lpmarrfuncs(handle, nullptr, 1, &function) == nullptr ? -1 : 0;
}

TESSEL_END_DECLS
