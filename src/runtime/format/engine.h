// The formatter's engine. It records nothing, but says what went wrong, so that a caller can try
// again with more room before it reports.
#pragma once

#include "runtime/format/context.h"

namespace tessel::runtime {

struct Arguments {
  const lsfarg* entries;  // null: there is no list
  uint32_t count;
};

// The conversions, as error reports name them.
enum class Conversion : uint8_t { kNone, kInteger, kMemory, kText, kNumber };

struct Fault {
  uint32_t detail = 0;  // the flag, letter, type code, argument number or LX_STATUS_* at fault
  Conversion conversion = Conversion::kNone;
};

// Writes a terminated format with its arguments, and leaves the output in single-byte mode. Returns
// 0, or an LSF_* failure that `fault` says more about.
int format_into(const lsfctx& context, Output& out, const void* format, Arguments arguments,
                Fault& fault);

// Records the failure of such a call, after `written` bytes.
void report_fault(lsfctx& context, int status, const Fault& fault, const void* format,
                  Arguments arguments, uint64_t written);

// Records the failure of a conversion that was called alone.
void report_conversion(lsfctx& context, Conversion conversion, int status, uint64_t written);

void report_no_memory(lsfctx& context);

}  // namespace tessel::runtime
