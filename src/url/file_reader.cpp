#include <tesselcore/os_file.h>

#include "platform/files/stream.h"
#include "url/readers.h"
#include "url/records.h"
#include "url/syntax.h"

namespace tessel::url {
namespace {

// The stream's provider state.
struct OpenFile {
  SlfStream* stream;
  sb8 position;
};
static_assert(sizeof(OpenFile) <= VLM_STREAM_STATE_SIZE);

OpenFile& file_in(void* state) { return *static_cast<OpenFile*>(state); }

sb4 lpufileopen(void* /*connection*/, void* sid, void* state, ub8* /*error*/) {
  char path[LPU_TEXT_SIZE];
  if (lpuospath(*static_cast<lpuparts*>(sid), path, LPU_PATH_SYSTEM) == nullptr) {
    return LPU_ERROR_NO_NATIVE_PATH;
  }
  SlosError error;
  file_in(state) = {SlfFopen(path, nullptr, SLF_READ, 0, SLF_NAMED_FILE, &error, 0), 0};
  return file_in(state).stream != nullptr ? LPU_OK : LPU_ERROR_FILE_OPEN;
}

sb4 lpufileread(void* /*connection*/, void* /*sid*/, void* state, ub1* buffer, size_t size,
                ub1** data, size_t* length, ub1* at_end) {
  auto& [stream, position] = file_in(state);
  size_t total = 0;
  sb8 count = 0;
  // A short read may be the end or a failure: the next one tells.
  while (total < size &&
         (count = platform::read_at(stream, {buffer + total, size - total}, position)) > 0) {
    total += static_cast<size_t>(count);
  }
  if (total == 0 && count != SLF_END_OF_FILE) return LPU_ERROR_FILE_READ;
  *data = buffer;
  *length = total;
  *at_end = count == SLF_END_OF_FILE;
  return LPU_OK;
}

sb4 lpufileclose(void* /*connection*/, void* /*sid*/, void* state) {
  SlfStream*& file = file_in(state).stream;
  if (file == nullptr) return LPU_ERROR_NOT_OPEN;
  SlosError error;
  // After a failure it takes a second call to free the handle.
  if (SlfFclose(file, &error, 0) != 0) SlfFclose(file, &error, 0);
  file = nullptr;
  return LPU_OK;
}

}  // namespace

constinit const Reader kFileReader = {lpufileopen, lpufileread, lpufileclose};

}  // namespace tessel::url
