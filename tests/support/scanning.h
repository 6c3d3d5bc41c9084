#pragma once

#include <tesselcore/scan.h>

#include <cstdarg>
#include <cstdio>

namespace tessel::test {

// slmxdoscan() with its targets as arguments.
inline int scan_stream(FILE* stream, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int result = slmxdoscan(stream, format, arguments);
  va_end(arguments);
  return result;
}

}  // namespace tessel::test
