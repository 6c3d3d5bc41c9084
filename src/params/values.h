// From a value's text to the store.
#pragma once

#include "params/store/store.h"

namespace tessel::params {

// Converts the text to the definition's kind, which is a known one, checks it and stores it.
// Failures are reported, with `key` as the parameter's name.
sword store_text(lrmhandle& handle, const Arrival& arrival, const char* key, const char* text);

// Stores a copy, and reports a lack of memory too.
sword store_value(lrmctx& context, const Arrival& arrival, const void* value);

}  // namespace tessel::params
