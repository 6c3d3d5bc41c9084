// What the operations ask of a vector's header.
#pragma once

#include "vector_decimal/classes.h"

namespace tessel::vector_decimal {

inline bool is_valid(const ldsbv* vector) {
  return vector != nullptr && (vector->magic & 0xFE) == LDSBV_MAGIC;
}
inline bool is_constant(const ldsbv& vector) { return (vector.magic & 1) != 0; }
inline bool is_writable(const ldsbv* vector) { return is_valid(vector) && !is_constant(*vector); }

// Whether it counts as one value at every position.
inline bool is_single(const ldsbv& vector) { return is_constant(vector) || vector.count == 1; }

inline void* element_at(const ldsbv& vector, size_t index) {
  return static_cast<uint8_t*>(vector.data) + index * vector.width;
}

inline bool can_read(const ldsbv& vector, size_t start, size_t count) {
  return is_single(vector) || (start <= vector.count && count <= vector.count - start);
}

// Whether `capacity` bytes hold the elements, rounded up to the context's granule.
bool has_room(const ldsbctx& context, size_t capacity, size_t count, size_t width);

// The header of a constant; class, scale and value are still to be set.
void begin_constant(const ldsbctx& context, ldsbv& vector);

// Makes it a vector of one element, which is also its minimum and its maximum.
void set_single(ldsbv& vector, ub4 prec, sb4 scale, const Int192& value);

// The class for a writer that needs at least `needed`; it must be the vector's own when appending.
// A status if it is negative.
sb4 class_for_append(const ldsbv& vector, size_t start, ub4 needed);

// Sets the header for `count` elements from `start` on, or fails and leaves it.
sb4 begin_write(const ldsbctx& context, ldsbv& vector, sb4 scale, sb4 prec, size_t start,
                size_t count);

// Whether values of that many bits, at that scale, are sure to be NUMBERs.
bool fits_number(int64_t bits, int64_t scale);

}  // namespace tessel::vector_decimal
