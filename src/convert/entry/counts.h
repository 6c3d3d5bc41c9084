// The four counts of the entry points that limit both sides in bytes and in characters.
#pragma once

#include "convert/loop/transcoder.h"

namespace tessel::convert {

// Characters cannot be limited in a set without byte tables or with escape sequences.
inline bool admits_limits(const lxdcs* set) {
  return has_unicode_values(set) && !Side(set).has_escapes();
}

// Each goes in as a limit; any may be null.
template <typename Count>
struct Counts {
  Count* destination_bytes;
  Count* destination_characters;
  Count* source_bytes;
  Count* source_characters;

  Limits limits() const { return Limits::of(source_characters, destination_characters); }

  // They come back as the amounts used...
  void store(const Amounts& used) const {
    store_source(used);
    assign(destination_bytes, used.written);
    assign(destination_characters, used.characters);
  }
  void store_source(const Amounts& used) const {
    assign(source_bytes, used.read);
    assign(source_characters, used.source_characters);
  }

  // ...or, of the characters, as what is left.
  void store_leaving_characters(const Amounts& used) const {
    const Limits before = limits();
    store({used.read, used.written, before.source - used.source_characters,
           before.destination - used.characters});
  }

 private:
  static void assign(Count* count, size_t value) {
    if (count != nullptr) *count = static_cast<Count>(value);
  }
};

}  // namespace tessel::convert
