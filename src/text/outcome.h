// What the string operations leave in the global area.
#pragma once

#include "locale/area.h"

namespace tessel::text {

using locale::results;
using locale::set_status;

inline void clear_status(lxglo& glo) { set_status(glo, LX_STATUS_OK); }

// Returns `bytes`, which is often the result as well.
inline size_t note_bytes_read(lxglo& glo, size_t bytes) {
  results(glo).lxlocbrd = bytes;
  return bytes;
}

inline size_t note_bytes_written(lxglo& glo, size_t bytes) {
  results(glo).lxlocbwr = bytes;
  return bytes;
}

// The copies and conversions report characters modulo 65536.
inline void note_characters(lxglo& glo, size_t read, size_t written) {
  results(glo).lxloccrd = static_cast<uint16_t>(read);
  results(glo).lxloccwr = static_cast<uint16_t>(written);
}

// For a call that did nothing: no bytes read, and the result 0.
inline size_t give_up(lxglo& glo, ub4 status) {
  set_status(glo, status);
  return note_bytes_read(glo, 0);
}

}  // namespace tessel::text
