// The system keeps one position in the group file for the whole process, so a scan holds a mutex
// from its start to its end.
#include <tesselcore/locks.h>
#include <tesselcore/process.h>

#include "base/byte_order.h"
#include "base/byte_writer.h"

using namespace tessel;

namespace {

constinit SltsFirstUseMutex scan_mutex = {};
constinit thread_local bool scan_is_open = false;

// Lays an entry out in the caller's buffer: the array of members, then all the texts.
class EntryCopier {
 public:
  EntryCopier(void* buffer, size_t size)
      : buffer_(static_cast<char*>(buffer)), writer_(buffer, size) {}

  bool copy(const group& source, group& target) {
    target.gr_gid = source.gr_gid;
    size_t count = 0;
    while (source.gr_mem != nullptr && source.gr_mem[count] != nullptr) ++count;
    if (!writer_.fill(0, (count + 1) * sizeof(char*))) return false;
    target.gr_mem = reinterpret_cast<char**>(buffer_);
    for (size_t index = 0; index < count; ++index) {
      store<char*>(buffer_ + index * sizeof(char*), copy_text(source.gr_mem[index]));
    }
    target.gr_name = copy_text(source.gr_name);
    target.gr_passwd = copy_text(source.gr_passwd);
    return !writer_.overflowed();
  }

 private:
  char* copy_text(const char* text) {
    char* place = buffer_ + writer_.size();
    const bool copied = text != nullptr && writer_.append(byte_span(text, std::strlen(text) + 1));
    return copied ? place : nullptr;
  }

  char* buffer_;
  ByteWriter writer_;
};

}  // namespace

void sslzsetgrent() {
  if (!scan_is_open) sltsima(&scan_mutex);
  scan_is_open = true;
  setgrent();
}

ub4 sslzgetgrent(ub4* error, group* entry, void* buffer, size_t size) {
  *error = 0;
  *entry = {};
  if (!scan_is_open) return SSLZ_GROUP_NO_SCAN;
  if (buffer == nullptr) return SSLZ_GROUP_COPY_FAILED;
  const group* next = getgrent();
  if (next == nullptr) return SSLZ_GROUP_END;
  return EntryCopier(buffer, size).copy(*next, *entry) ? SSLZ_GROUP_READ
                                                       : SSLZ_GROUP_BUFFER_TOO_SMALL;
}

void sslzendgrent() {
  if (!scan_is_open) return;
  endgrent();
  scan_is_open = false;
  sltsimr(&scan_mutex);
}
