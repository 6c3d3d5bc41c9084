// The objects that are compiled into the library, so that it works where no data is installed.
// tools/datagen writes their definitions with the code that writes the files.
#pragma once

#include "locale/format/boot.h"
#include "locale/format/charset.h"

namespace tessel::locale {

template <size_t kBytes, size_t kStoredBytes = kBytes>
struct alignas(8) BuiltinImage {
  static constexpr size_t kSize = kBytes;
  uint8_t bytes[kStoredBytes];
};

// Some sets end within the fixed part. They are stored with zeros up to its end, so that reading
// any field of an lxdcs is harmless.
template <size_t kBytes>
struct BuiltinCharset : BuiltinImage<kBytes, (kBytes > sizeof(lxdcs) ? kBytes : sizeof(lxdcs))> {
  const lxdcs* object() const { return record_at<lxdcs>(this->bytes, 0); }
};

inline constexpr size_t kBuiltinEscapeCharsets = 4;

extern const BuiltinImage<208> lxdlbot;     // the boot object for the next three
extern const BuiltinImage<824> lxdllan;     // AMERICAN
extern const BuiltinImage<596> lxdlter;     // AMERICA
extern const BuiltinCharset<5560> lxdlchr;  // US7ASCII

extern const BuiltinCharset<356> lxd2022arr[kBuiltinEscapeCharsets];  // member i: id 9999 - i
extern const BuiltinCharset<140> lxdlucs;                             // id 1000
extern const BuiltinCharset<652> lxdlutf16le;                         // id 2002
extern const BuiltinCharset<4140> lxdlwkb;                            // id 799
// AL32UTF8 for conversions that must not load anything. Of the tables it has only those indexed
// by byte.
extern const BuiltinCharset<sizeof(lxdcs)> lxdFixedCSHandleAL32UTF8;

}  // namespace tessel::locale
