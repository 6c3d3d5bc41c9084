// Writes a caller's text so that it can neither break the log's XML nor add to it. It goes by whole
// characters of the output set, where a byte may look like "<" or "]" and be half of something
// else.
#pragma once

#include "diaglog/output.h"
#include "diaglog/vocabulary.h"
#include "text/charset.h"

namespace tessel::diaglog {

class Escaper {
 public:
  // `replacement` stands in for what XML cannot carry.
  Escaper(const text::Charset& charset, const Substitutes& substitutes,
          const text::Character& replacement);

  void write(ByteSpan text, Place place, Output& output) const;

 private:
  size_t plain_prefix(ByteSpan text) const;
  // The value is 0 for what XML cannot carry.
  text::Decoded decode(const text::AnyEncoding& encoding, ByteSpan text) const;
  void write_with_care(ByteSpan text, Place place, Output& output) const;
  void write_replacement(bool shifted, Output& output) const;
  ByteSpan entity_of(uint32_t value) const;

  text::Charset charset_;
  Substitutes substitutes_;
  text::Character replacement_;
  bool is_plain_[256] = {};  // a character by itself, and of no meaning to XML
  bool extends_ascii_ = true;
};

// Makes the context's escaper. False when memory runs out.
bool prepare_escaper(ldmctx& context);

void write_escaped(ldmctx& context, ByteSpan text, Place place, Output& output);

}  // namespace tessel::diaglog
