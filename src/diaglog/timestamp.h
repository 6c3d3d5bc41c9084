// Prints time stamps in the output set: 2024-02-29T13:05:09.1234+01:00.
#pragma once

#include <tesselcore/datetime_model.h>

#include "diaglog/vocabulary.h"

namespace tessel::diaglog {

class TimestampPrinter {
 public:
  // Compiles the format. Returns a ZIR_ result.
  ub4 prepare(ldmctx& context);

  // Valid until the next call; empty for a value that cannot be printed.
  ByteSpan print(ldmctx& context, const LdiDate& value);

 private:
  bool compile(ldmctx& context, Text format);
  ByteSpan print_units(ldmctx& context, const LdiDate& value);
  ByteSpan print_bytes(ldmctx& context, const LdiDate& value, MutableByteSpan room);

  lxhnd handle_;   // the context's, but always Gregorian; or one for ASCII
  bool is_ascii_;  // and so is what the handle prints
  LdiFmt model_[256 / sizeof(LdiFmt)];
  alignas(lxuchar) uint8_t text_[256];
};

}  // namespace tessel::diaglog
