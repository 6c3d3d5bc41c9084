// The message files that a runtime keeps open. The first 23 stay; the last place is reused.
#pragma once

#include <tesselcore/messages.h>

#include "runtime/error/thread_records.h"

struct lemstate;

// An open message file. Its handle points at the names here, and at the opener's global area.
struct lemcached {
  const lemstate* opener;
  uint16_t language_slot;
  uint16_t charset_slot;
  tessel::runtime::FacilityNames names;
  tessel::OwnedText directory;  // none: under the install root
  tessel::Owned<uint8_t> cache;
  bool open = false;
  lmshnd handle;

  ~lemcached() {
    if (open) lmsatrm(&handle);
  }
};

namespace tessel::runtime {

class MessageFiles {
 public:
  // The file for the context's language and character set, or null.
  lemcached* find_or_open(const lemstate& context, const char* directory, std::string_view product,
                          std::string_view facility);

  // For a context that ends, and takes its global area with it.
  void close_those_of(const lemstate& context);

 private:
  Owned<lemcached> files_[24];
};

}  // namespace tessel::runtime
