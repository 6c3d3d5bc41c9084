// What a sort lets be known of a text beforehand, for those who compare it with many others.
#pragma once

#include <tesselcore/locale_tables.h>

#include "text/charset.h"

namespace tessel::collation {

// The rows of a monolingual sort; none of any other.
std::span<const lxcontraction> contractions_of(const lxsortobj* sort);
std::span<const lxexpansion> expansions_of(const lxsortobj* sort);

// Whether a collation element may begin with this character and go on after it. It need not be so
// where only a search of the sort's tables could tell.
bool may_go_on(const text::Charset& charset, const lxsortobj* sort, ByteSpan character);

// Whether one that begins with another character may have this one in it. As above.
bool may_follow(const text::Charset& charset, const lxsortobj* sort, ByteSpan character);

// Whether two texts that begin with these characters may be equal under the sort at full strength.
bool may_begin_equals(const text::Charset& charset, const lxsortobj* sort, ByteSpan character1,
                      ByteSpan character2);

}  // namespace tessel::collation
