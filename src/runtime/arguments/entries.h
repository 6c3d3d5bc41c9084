// Single typed arguments: reading them from a call, and giving them copies of their own.
#pragma once

#include <tesselcore/arguments.h>

#include <cstdarg>
#include <optional>

#include "base/bytes.h"
#include "locale/objects.h"
#include "text/switched_runs.h"

namespace tessel::runtime {

// Reads the pairs of a call. The entries still point at the caller's texts and buffers, and an
// LSFTXTP is not measured: its length is 0.
class ArgumentReader {
 public:
  explicit ArgumentReader(va_list arguments) { va_copy(arguments_, arguments); }
  ArgumentReader(const ArgumentReader&) = delete;
  ArgumentReader& operator=(const ArgumentReader&) = delete;
  ~ArgumentReader() { va_end(arguments_); }

  // These return an LWSFD_* status.
  uint32_t read(lsfarg& entry);
  // Up to and with LSFEND. `entries` has room for LSF_MAX_ARGUMENTS and that.
  uint32_t read_all(lsfarg* entries, uint32_t& count);

 private:
  uint32_t read_counted(lsfarg& entry);

  template <typename T>
  T pointee() {
    return *va_arg(arguments_, const T*);
  }

  va_list arguments_;
};

// Makes an entry from an ArgumentReader independent of the caller, and returns an LWSFD_* status.
// A null binding reads texts as bytes. Every copy is followed by a zero unit of 16 bits.
uint32_t take_copy(lsfarg& entry, const lwsfdbinding* binding);

// Whether the entry's value points at data that take_copy() copies.
inline bool holds_data(const lsfarg& entry) {
  switch (entry.type) {
    case LSFTXTP:
    case LSFBUFLN:
    case LSFBIGBUFLN:
    case LSFTXTLN:
    case LSFTXTDP:
    case LSFBIGTXTLN:
    case LSFBIGDPTXT: return entry.value.pointer != nullptr;
    default: return false;
  }
}

// Whether an entry can have this type.
bool is_stored_type(uint32_t type);

// What escape sequences switch in the language's set; nothing if the set cannot be loaded.
text::SwitchedRuns switched_runs_of(const lxhnd& language, lxglo& area);

// The bytes before the terminator, which is two zero bytes with `wide`, or else `limit`.
size_t text_length(const void* text, size_t limit, bool wide);

// As many characters of a text as fit in some columns.
struct Displayed {
  size_t length;                        // bytes
  std::optional<uint8_t> closing_byte;  // the shift byte that they need after them
};

// A text that fills the columns needs no terminator, so nothing is read once they are full.
Displayed fit_in_columns(const void* text, size_t columns, const lxhnd& language, lxglo* area);

inline bool has_wide_units(const lxhnd* language) {
  return language != nullptr && locale::has_16bit_units(*language);
}

}  // namespace tessel::runtime
