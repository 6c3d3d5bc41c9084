// Headers: placing them on buffers, sizing them, and their minimum and maximum.
#include "vector_decimal/vector.h"

#include <cstring>
#include <optional>

#include "number/view.h"

namespace tessel::vector_decimal {
namespace {

// The bytes from an address to the next aligned one.
size_t padding(const ldsbctx& context, const void* address) {
  // The outer remainder turns a full step into none. With an alignment of 64, address 130 needs 62
  // bytes, and address 128 gives 64 % 64 = 0.
  return (context.alignment - reinterpret_cast<uintptr_t>(address) % context.alignment) %
         context.alignment;
}

std::optional<size_t> data_size(const ldsbctx& context, size_t count, size_t width) {
  size_t bytes = 0;
  // Rounds up to whole granules, and gives no value if that overflows. With a granule of 64, 10
  // elements of 8 bytes take 80 + 63 = 143, less 143 % 64 = 15, so 128 bytes.
  if (__builtin_mul_overflow(count, width, &bytes) ||
      __builtin_add_overflow(bytes, context.granule - 1, &bytes)) {
    return {};
  }
  return bytes - bytes % context.granule;
}

// Clears every other field. The bounds are placed inside the header, so a plain copy of a header
// would still point to the bounds of the first one.
void begin_header(const ldsbctx& context, ldsbv& vector, ub2 magic) {
  vector = {.magic = magic};
  vector.minmax = vector.minmaxbuf + padding(context, vector.minmaxbuf);
}

// Checks neither class nor capacity; callers do that first. A new width also changes how the
// stored bounds are read, so they must be written again afterwards.
void set_shape(ldsbv& vector, ub4 prec, size_t count) {
  vector.width = static_cast<ub1>(width_of(prec));
  vector.prec = prec;
  vector.count = count;
}

void* maximum_of(const ldsbv& vector) {
  // The maximum follows the minimum directly, so its place depends on the current width.
  return static_cast<uint8_t*>(vector.minmax) + vector.width;
}

void clear_bounds(ldsbv& vector) { std::memset(vector.minmax, 0, 2 * size_t{vector.width}); }

// Works on the pair already in the header, so a caller that wants fresh bounds clears them first.
sb4 include(const ldsbctx* context, ldsbv& vector, size_t start, size_t count,
            const ldsbvopt* options) {
  return ldsbminmaxdsbs(context, count, element_at(vector, start), vector.width, vector.minmax,
                        options);
}

}  // namespace

bool has_room(const ldsbctx& context, size_t capacity, size_t count, size_t width) {
  const std::optional<size_t> size = data_size(context, count, width);
  // A size that overflows counts as no room.
  return size && *size <= capacity;
}

void begin_constant(const ldsbctx& context, ldsbv& vector) {
  begin_header(context, vector, LDSBV_MAGIC_CONSTANT);
  // The single element and the minimum share one place.
  vector.data = vector.minmax;
}

void set_single(ldsbv& vector, ub4 prec, sb4 scale, const Int192& value) {
  // Must come first, as maximum_of needs the new width.
  set_shape(vector, prec, 1);
  vector.scale = scale;
  for (void* place : {vector.data, vector.minmax, maximum_of(vector)}) {
    store_narrowed(place, prec, value);
  }
}

sb4 class_for_append(const ldsbv& vector, size_t start, ub4 needed) {
  // A write from the start replaces everything and may take any class. An append cannot widen the
  // elements already there, so it keeps their class or fails.
  if (start == 0) return static_cast<sb4>(needed);
  return needed > vector.prec ? sb4{LDSB_ERROR_CLASS} : static_cast<sb4>(vector.prec);
}

sb4 begin_write(const ldsbctx& context, ldsbv& vector, sb4 scale, sb4 prec, size_t start,
                size_t count) {
  // An append must continue in the same class and leave no gap after the existing elements.
  if (start != 0 && (static_cast<ub4>(prec) != vector.prec || start > vector.count)) {
    return LDSB_ERROR_APPEND;
  }
  if (start != 0 && scale != vector.scale) return LDSB_ERROR_SCALE;
  if (!is_class(prec)) return LDSB_ERROR_CLASS;
  // The sum is tested for overflow first, so that has_room gets a true count.
  if (count > SIZE_MAX - start ||
      !has_room(context, vector.capacity, start + count, width_of(prec))) {
    return LDSB_ERROR_CAPACITY;
  }
  // The header changes only after all checks. The write also sets the end: 3 elements from
  // position 4 leave 7, even if there were 10.
  set_shape(vector, prec, start + count);
  vector.scale = scale;
  return LDSB_OK;
}

bool fits_number(int64_t bits, int64_t scale) {
  // More bits than the table covers cannot fit a NUMBER.
  if (bits >= std::ssize(ldsbcnbits2ods)) return false;
  // The upper part of the entry is the number of base-100 digits. With 4 digits at scale -1, the
  // highest exponent tested below is -1 + 4 - 1 = 2.
  const int digits = ldsbcnbits2ods[std::max<int64_t>(bits, 0)] >> 8;
  return digits <= number::kMaxDigits && scale >= number::kMinExponent &&
         scale + digits - 1 <= number::kMaxExponent;
}

}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbget_buffer_size(const ldsbctx* context, ub4 prec, size_t count, size_t* size) {
  // Without a definite class the size is reckoned for the widest, so it suffices for each of them.
  const auto data = data_size(*context, count, is_class(prec) ? width_of(prec) : kWidest);
  // Leaves room for the alignment - 1 bytes added next, the most that ldsbvbinit can skip to reach
  // an aligned address.
  if (!data || *data > SIZE_MAX - context->alignment) return LDSB_ERROR_CAPACITY;
  *size = *data + context->alignment - 1;
  return LDSB_OK;
}

void ldsbvbinit(const ldsbctx* context, ldsbvb* buffer, void* raw, size_t size) {
  // Skipped bytes are taken off the capacity, and a block smaller than them has none. The raw
  // address is kept as well, since `start` may differ from it.
  const size_t skipped = padding(*context, raw);
  *buffer = {static_cast<uint8_t*>(raw) + skipped, size > skipped ? size - skipped : 0, raw};
}

void ldsbvinit(const ldsbctx* context, ldsbv* vector, const ldsbvb* buffer) {
  // The vector starts with no elements and no class; ldsbvresize or a write gives it both.
  begin_header(*context, *vector, LDSBV_MAGIC);
  vector->data = buffer->start;
  vector->capacity = buffer->size;
  vector->rawbuf = buffer->raw;
}

sb4 ldsbvinitx(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, size_t count, void* data,
               size_t size, const void* minimum, const void* maximum, size_t width,
               const ldsbvopt* options) {
  // The pair may be the one in the header that is about to be cleared.
  const bool has_pair = minimum != nullptr && maximum != nullptr;
  // A bad width is only noted here as class 0 and reported once the header has been set up.
  const ub4 pair_class = has_pair ? class_of(width) : 0;
  Bounds<Int192> pair;
  if (pair_class != 0) {
    pair = {load_widened(minimum, pair_class), load_widened(maximum, pair_class)};
  }
  *vector = {};
  if (!is_class(prec)) return LDSB_ERROR_CLASS;
  // The caller's data is used where it lies, so it must be aligned already; nothing is skipped as
  // in ldsbvbinit.
  if (padding(*context, data) != 0) return LDSB_ERROR_ALIGNMENT;
  if (!has_room(*context, size, count, width_of(prec))) return LDSB_ERROR_CAPACITY;
  const ldsbvb buffer = {data, size, data};
  ldsbvinit(context, vector, &buffer);
  set_shape(*vector, prec, count);
  vector->scale = scale;
  if (has_pair) {
    if (pair_class == 0) return LDSB_ERROR_WIDTH;
    return ldsbvset_minmax(context, vector, &pair.minimum, &pair.maximum, kWidest);
  }
  // Without a given pair the bounds are found by reading the elements.
  return ldsbvset_updminmax(context, vector, 0, count, nullptr, 0, options);
}

sb4 ldsbvinit_sint(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, const void* value,
                   size_t width) {
  // The value may be the one in the header that is about to be cleared.
  const Int192 integer = class_of(width) == 0 ? Int192(0) : load_widened(value, class_of(width));
  *vector = {};
  if (!is_class(prec) && prec != LDSB_PREC_ANY) return LDSB_ERROR_CLASS;
  if (class_of(width) == 0) return LDSB_ERROR_WIDTH;
  const Bounds<Int192> pair = {integer, integer};
  // The smallest class that holds the value, taken as a range of one. A class that the caller
  // gives is used as it is, so it must be wide enough.
  if (prec == LDSB_PREC_ANY) prec = ldsbget_minprec(context, &pair, kWidest);
  begin_constant(*context, *vector);
  vector->capacity = width_of(prec);
  set_single(*vector, prec, scale, integer);
  return LDSB_OK;
}

sb4 ldsbvresize(const ldsbctx* context, ldsbv* vector, size_t count, ub4 prec, ub4 flags) {
  if (!is_writable(vector)) return LDSB_ERROR_VECTOR;
  if (!is_class(prec)) return LDSB_ERROR_CLASS;
  if (!has_room(*context, vector->capacity, count, width_of(prec))) return LDSB_ERROR_CAPACITY;
  // Elements are neither moved nor converted. After a change of class the old bytes are read at
  // the new width, so they have to be written again.
  set_shape(*vector, prec, count);
  // Without this flag both the elements and the bounds keep their old bytes.
  if ((flags & LDSBVRESIZE_ZERO) != 0) {
    std::fill_n(static_cast<uint8_t*>(vector->data), count * vector->width, 0);
    clear_bounds(*vector);
  }
  return LDSB_OK;
}

sb4 ldsbvget_minmax(const ldsbctx* context, const ldsbv* vector, void* minimum, void* maximum,
                    size_t width) {
  if (!is_valid(vector)) return LDSB_ERROR_VECTOR;
  void* const places[] = {minimum, maximum};
  // The pair is converted to the caller's width and split, as the two places need not be adjacent.
  return ldsbcopydsbs_scatter(context, 2, places, nullptr, width, vector->minmax, vector->width);
}

sb4 ldsbvset_minmax(const ldsbctx* context, ldsbv* vector, const void* minimum, const void* maximum,
                    size_t width) {
  if (!is_writable(vector)) return LDSB_ERROR_VECTOR;
  const void* const places[] = {minimum, maximum};
  // The pair is taken on trust, without a look at the elements.
  return ldsbcopydsbs_gather(context, 2, vector->minmax, vector->width, places, nullptr, width);
}

sb4 ldsbvset_updminmax(const ldsbctx* context, ldsbv* vector, size_t start, size_t count,
                       const void* pair, size_t width, const ldsbvopt* options) {
  if (has_option(options, LDSBVOPT_NOMINMAX)) return LDSB_OK;
  sb4 status = LDSB_OK;
  // No pair means reading the new elements. A pair from elsewhere is converted to the vector's
  // width, and the header's own pair is already in place.
  if (pair == nullptr) {
    clear_bounds(*vector);
    status = include(context, *vector, start, count, options);
  } else if (pair != vector->minmax) {
    status = ldsbcopydsbs(context, 2, vector->minmax, vector->width, pair, width);
  }
  // The bounds so far cover only the elements from `start` on, so the earlier ones are added. They
  // are read without options, because a skip bitmap is about the elements just written.
  return status != LDSB_OK || start == 0 ? status : include(context, *vector, 0, start, nullptr);
}

sb4 ldsbvupdate_minmax(const ldsbctx* context, ldsbv* vector, const ldsbvopt* options) {
  if (!is_writable(vector)) return LDSB_ERROR_VECTOR;
  // A header that has not been given a class has no bounds to update.
  if (vector->width == 0) return LDSB_OK;
  clear_bounds(*vector);
  return include(context, *vector, 0, vector->count, options);
}
