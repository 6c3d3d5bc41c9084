// The names that choose a message file.
#pragma once

#include <tesselcore/messages.h>

#include <array>

namespace tessel::messages {

using ItemText = std::array<char, 100>;

// A text item of a language handle, in ASCII whatever the handle's character set, and terminated.
ItemText ascii_item(const lxhnd& language, ub4 item, lxglo& glo);

// The abbreviation of the language whose files serve this one, or null.
const char* stand_in_for(const char* abbreviation);

// A facility's files, in whichever language.
struct FileName {
  const char* directory;  // null: below the install root
  const char* product;
  const char* facility;

  // Returns the error record, whose code is 0 for success.
  slmserr build_path(const char* language, char (&path)[SLMS_PATH_SIZE]) const;
};

}  // namespace tessel::messages
