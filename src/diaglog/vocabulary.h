// The log's own texts. Each context converts them to its output set once, so that writing a message
// only copies.
#pragma once

#include <tesselcore/diaglog.h>

#include "base/bytes.h"

namespace tessel::diaglog {

// A text in the output set. The length, in bytes, of a caller's text may be ZIR_UNMEASURED.
struct Text {
  const void* data = nullptr;
  ub4 length = 0;

  ByteSpan bytes() const { return byte_span(data, length); }
};

enum Element : uint8_t {
  // The texts of a message, in the order in which they are written.
  kOrganizationId,
  kComponentId,
  kMessageId,
  kHostingClientId,
  kMessageGroup,
  kHostId,
  kHostNwAddr,
  kModuleId,
  kProcessId,
  kUserId,
  kUpstreamCompId,
  kDownstreamCompId,
  kMessageText,
  kDetailLocation,
  kSupplementalDetail,
  kTextFieldCount,

  kMessage = kTextFieldCount,
  kHeader,
  kTimestamp,
  kType,
  kLevel,
  kCorrelationData,
  kExecContextId,
  kErrorInstanceId,
  kUniqueId,
  kSequence,
  kPayload,
  kArgument,
  kArgumentName,
  kArgumentValue,
  kElementCount
};

// What stands in for characters of a caller's text.
struct Substitutes {
  Text ampersand;
  Text less_than;
  Text greater_than;
  Text section_break;  // ends a CDATA section and begins the next
  Text question_mark;
};

enum class Place : bool { kElement, kCdataSection };

// With their indentation and line ends.
struct Tags {
  Text opening;
  Text closing;
};

struct Vocabulary {
  Tags tags[kElementCount];
  Text type_names[ZIR_TYPE_TRACE + 1];
  Text levels[ZIR_MAX_LEVEL + 1];  // from ZIR_MIN_LEVEL
  Substitutes substitutes;
  Place detail_place;  // a CDATA section, unless the set lacks the brackets for one
  Text host_name;
  Text host_address;
};

// A terminated copy of an ASCII text in the output set, from the pool. Null when memory runs out.
Text encode(ldmctx& context, const char* ascii);
Text encode_number(ldmctx& context, ub4 number);

Substitutes ascii_substitutes();

// Fills the context's vocabulary. False when memory runs out.
bool encode_vocabulary(ldmctx& context);

}  // namespace tessel::diaglog
