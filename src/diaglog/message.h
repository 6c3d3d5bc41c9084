// The message record. It and what it owns come from its context's pool.
#pragma once

#include "diaglog/vocabulary.h"

namespace tessel::diaglog {

struct CorrelationId {
  Text unique_id;  // the caller's
  ub4 sequence = 0;
  Text sequence_text;  // owned
};

}  // namespace tessel::diaglog

struct ldmmsg {
  ldmctx* context = nullptr;
  LdiDate* timestamp = nullptr;  // owned
  ub4 type = ZIR_TYPE_UNKNOWN;
  ub4 level = ZIR_DEFAULT_LEVEL;
  tessel::diaglog::Text texts[tessel::diaglog::kTextFieldCount];  // the caller's, by Element
  ldmmsgarg* arguments = nullptr;                                 // the caller's
  tessel::diaglog::CorrelationId* exec_context_id = nullptr;      // owned
  tessel::diaglog::CorrelationId* error_instance_id = nullptr;    // owned
};
