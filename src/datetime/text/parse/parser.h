// The two parsers of date-time texts. Handle and text are never UTF-16, the model is not null, and
// `value` has been cleared.
#pragma once

#include "date/parse/name_cache.h"
#include "datetime/text/parse/fields.h"

namespace tessel::datetime {

// Reads any text. `names` may be null.
Status parse_text(const lxhnd& handle, const ParseRequest& request, ByteSpan text,
                  const LdiFmt* model, const date::NameCache* names, LdiDate& value);

// Reads a text of numbers, with or without an offset, that follows its model byte for byte. False
// leaves it to parse_text(), of which it is the first step.
bool parse_plain_numbers(const date::Alphabet& alphabet, const ParseRequest& request, ByteSpan text,
                         const LdiFmt* model, LdiDate& value);

// No message number: the text is left for parse_text() to decide.
inline constexpr Status kNotPlain = 1;

// Reads a text that follows its model byte for byte, in a set that `names` serves.
Status parse_plain_text(const lxhnd& handle, const ParseRequest& request, ByteSpan text,
                        const LdiFmt* model, const date::NameCache& names, LdiDate& value);

}  // namespace tessel::datetime
