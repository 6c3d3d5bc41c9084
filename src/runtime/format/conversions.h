// The conversions of single arguments. Each returns 0 or an LSF_* failure, and records nothing.
#pragma once

#include <tesselcore/formatter.h>

#include "base/integers.h"
#include "runtime/format/output.h"

namespace tessel::runtime {

inline constexpr size_t kNoLimit = LX_UNBOUNDED;

struct Directive : lsfdirective {
  bool has(uint16_t flag) const { return (flags & flag) != 0; }
  size_t width() const { return width_plus_one == 0 ? 0 : width_plus_one - 1; }
  size_t precision_or(size_t none) const {
    return precision_plus_one == 0 ? none : precision_plus_one - 1;
  }
  size_t padding_for(size_t columns) const { return width() > columns ? width() - columns : 0; }
  std::string_view sign(bool negative) const {
    if (negative) return "-";
    return has(LSF_FLAG_PLUS) ? "+" : has(LSF_FLAG_BLANK) ? " " : "";
  }
  Directive in_base(uint8_t new_base) const {
    Directive changed = *this;
    changed.base = new_base;
    return changed;
  }
};

// Writes a numeric field: the prefix and a body of `body_columns`, padded as the directive says.
template <typename WriteBody>
int write_field(Output& out, const Directive& directive, std::string_view prefix,
                size_t body_columns, WriteBody write_body) {
  const size_t padding = directive.padding_for(prefix.size() + body_columns);
  const bool zeros = directive.has(LSF_FLAG_ZEROS);
  const bool left = directive.has(LSF_FLAG_LEFT) && !zeros;
  const bool fits = out.repeat(' ', zeros || left ? 0 : padding) &&
                    (prefix.empty() || out.put(prefix)) && out.repeat('0', zeros ? padding : 0) &&
                    write_body() && out.repeat(' ', left ? padding : 0);
  return fits ? 0 : LSF_OUTPUT_FULL;
}

int write_integer(Output& out, const Directive& directive, uint64_t magnitude, bool negative);
int write_pointer(Output& out, const Directive& directive, uintptr_t address);
int write_memory(Output& out, const Directive& directive, const void* bytes, size_t count);

// `byte` is in the output's character set.
int write_character(Output& out, const Directive& directive, uint8_t byte);

// The text ends at its terminator or after `limit` bytes, and is cut to `columns`.
int write_text(Output& out, const Directive& directive, const void* text, size_t limit,
               size_t columns);
int write_measured_text(Output& out, const Directive& directive, ByteSpan text, size_t columns);

// `letter` is 'f', 'e' or 'g'. `ascii` is a language of that character set.
int write_number(Output& out, const Directive& directive, char letter, const uint8_t* number,
                 size_t length, const lxhnd& ascii);

}  // namespace tessel::runtime
