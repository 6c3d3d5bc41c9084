// The array forms of the operations in <tesselcore/number.h>. Packed results come from the generic
// kernels, which write no more than the result and so spare an operand further on in the buffer.
#include <tesselcore/number.h>

#include "base/array_form.h"
#include "number/arithmetic.h"
#include "number/packed_results.h"

namespace tessel::number {
namespace {

// The distance in bytes between two results of lnxnbaarr().
constexpr size_t kLongIntegerSize = 16;

// An operation that cannot fail: `produce(index, out, out_length)`.
template <typename Produce>
int map_elements(uint32_t count, const uint8_t* nulls, PackedResults results, Produce produce) {
  // The room for the whole batch is settled before the first element is produced, so a buffer that
  // is too small never leaves a batch half converted.
  if (!results.can_hold(count, NullBitmap(nulls))) {
    results.skip_all(count);
    return LNX_BUFFER_TOO_SMALL;
  }
  results.fill(count, NullBitmap(nulls), OnFailure::kContinue,
               [&](uint32_t index, lnxnum* out, size_t* out_length) {
                 produce(index, out, out_length);
                 // The kernel's own status, if it has one, is not seen here. Each element counts
                 // as a success, so the choice of OnFailure has no effect and the outcome of
                 // fill() can be dropped.
                 return true;
               });
  return LNX_OK;
}

// The kernel is a template argument, so lnxcopy, lnxneg and the others must share one signature:
// value, length, output, output length. Kernels with a further parameter call map_elements() with
// a lambda of their own.
template <auto Operation>
int unary_array(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
                const uint8_t* nulls, PackedResults results) {
  return map_elements(count, nulls, results, [&](uint32_t i, lnxnum* out, size_t* out_length) {
    Operation(values[i], lengths[i], out, out_length);
  });
}

// Only a run that stopped gives LNX_FAILED. One that went on past its failures returns LNX_OK, so
// the caller has to read `errors` to learn of them. It is written after a clean run too.
int report(ArrayOutcome outcome, uint32_t* errors) {
  *errors = outcome.index_or_failures();
  return outcome.stopped ? LNX_FAILED : LNX_OK;
}

int binary_array(void (&operation)(View, View, Output), const lnxnum* const* a,
                 const uint16_t* a_lengths, const lnxnum* const* b, const uint16_t* b_lengths,
                 uint32_t count, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
                 size_t buffer_size, const uint8_t* nulls, uint32_t flags, uint32_t* errors) {
  // `nulls` is not among the required pointers, because the bitmap is optional: lnxbanarr() passes
  // none to the same kind of fill.
  if (any_null(a, a_lengths, b, b_lengths, results, result_lengths, buffer, errors)) {
    return LNX_FAILED;
  }
  PackedResults packed(results, result_lengths, buffer, buffer_size);
  // This return leaves `errors` as it was, since report() has not run.
  if (!packed.can_hold(count, NullBitmap(nulls))) return LNX_BUFFER_TOO_SMALL;
  const auto produce = [&](uint32_t i, lnxnum* out, size_t* out_length) {
    operation({a[i], a_lengths[i]}, {b[i], b_lengths[i]}, {out, out_length});
    // The result is read back after it has been written, and an infinity is a failure. That covers
    // an infinite operand as well as an overflow: infinity + 1 fails the element.
    return !View(out, *out_length).is_infinite();
  };
  return report(packed.fill(count, NullBitmap(nulls), on_failure(flags), produce), errors);
}

// An accumulator whose length is in a 16-bit cell, or in its first byte when the cell is absent or
// holds 0.
class Accumulator {
 public:
  // From here on a null cell_ is the one sign that the length is in the first byte; the methods
  // test nothing else.
  Accumulator(lnxnum* bytes, uint16_t* cell, bool prefixed)
      : bytes_(bytes), cell_(prefixed ? nullptr : cell) {}
  // The form is settled once, from what the cell holds on entry. A cell that held 0 is dropped
  // here and stays 0, even after store().
  Accumulator(lnxnum* bytes, uint16_t* cell)
      : Accumulator(bytes, cell, cell == nullptr || *cell == 0) {}

  // A View of length 0 takes its length from the first byte, as the constants in constants.h do.
  View view() const { return {bytes_, cell_ != nullptr ? *cell_ : size_t{0}}; }

  void store(View value) const {
    size_t length = 0;
    // Asking for no length makes the written value carry its own, in the first byte. The detour
    // through a size_t is needed because the cell has only 16 bits.
    write_copy({bytes_, cell_ != nullptr ? &length : nullptr}, value);
    if (cell_ != nullptr) *cell_ = static_cast<uint16_t>(length);
  }

  // Puts another value's length in the cell, if there is one.
  void report_length(View value) const {
    if (cell_ != nullptr) *cell_ = static_cast<uint16_t>(value.size());
  }

 private:
  lnxnum* bytes_;
  uint16_t* cell_;
};

}  // namespace
}  // namespace tessel::number

using namespace tessel;
using namespace tessel::number;

int lnxaddarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors) {
  return binary_array(add, a, a_lengths, b, b_lengths, count, results, result_lengths, buffer,
                      buffer_size, nulls, flags, errors);
}

int lnxsubarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors) {
  return binary_array(subtract, a, a_lengths, b, b_lengths, count, results, result_lengths, buffer,
                      buffer_size, nulls, flags, errors);
}

int lnxmularr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors) {
  return binary_array(multiply, a, a_lengths, b, b_lengths, count, results, result_lengths, buffer,
                      buffer_size, nulls, flags, errors);
}

int lnxdivarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors) {
  return binary_array(divide, a, a_lengths, b, b_lengths, count, results, result_lengths, buffer,
                      buffer_size, nulls, flags, errors);
}

int lnxcopyarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
               size_t buffer_size) {
  return unary_array<lnxcopy>(values, lengths, count, nulls,
                              {results, result_lengths, buffer, buffer_size});
}

int lnxnegarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size) {
  return unary_array<lnxneg>(values, lengths, count, nulls,
                             {results, result_lengths, buffer, buffer_size});
}

int lnxabsarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size) {
  return unary_array<lnxabs>(values, lengths, count, nulls,
                             {results, result_lengths, buffer, buffer_size});
}

int lnxsqrarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size) {
  return unary_array<lnxsqr>(values, lengths, count, nulls,
                             {results, result_lengths, buffer, buffer_size});
}

int lnxfloarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size, const int32_t* ceilings, uint32_t flags) {
  // With the flag one direction serves the whole batch; without it `ceilings` needs an entry for
  // each element.
  const Column ceiling(ceilings, (flags & LNX_ARRAY_ONE_DIRECTION) != 0);
  return map_elements(count, nulls, {results, result_lengths, buffer, buffer_size},
                      [&](uint32_t i, lnxnum* out, size_t* out_length) {
                        lnxflo(values[i], lengths[i], out, out_length, ceiling[i]);
                      });
}

int lnxfprarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size, int32_t digits) {
  return map_elements(count, nulls, {results, result_lengths, buffer, buffer_size},
                      [&](uint32_t i, lnxnum* out, size_t* out_length) {
                        lnxfpr(values[i], lengths[i], out, out_length, digits);
                      });
}

void lnxchkarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, uint32_t* valid, uint32_t flags, uint32_t* errors) {
  // The two modes use `errors` differently. A stop overwrites it with the index of the bad
  // element, while a run to the end adds to it: 2 on entry and three bad elements give 5. So the
  // caller must set it beforehand.
  const ArrayOutcome outcome = run_elements(count, on_failure(flags), [&](uint32_t i) {
    // A null passes as valid, but its entry in `valid` is not written.
    if (NullBitmap(nulls).is_null(i)) return true;
    valid[i] = static_cast<uint32_t>(lnxchk(values[i], lengths[i]));
    return valid[i] != 0;
  });
  // Without a failure `errors` keeps its value from entry.
  if (outcome.failures == 0) return;
  *errors = outcome.stopped ? outcome.stop_index : *errors + outcome.failures;
}

void lnxcmparr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
               const uint16_t* b_lengths, uint32_t count, const uint8_t* nulls, int16_t* answers) {
  const auto answer = [&](uint32_t i) -> int16_t {
    if (NullBitmap(nulls).is_null(i)) return LNX_NULL_ELEMENT;
    // Only the sign of the order is used, and it is mapped to the public codes; a null in the
    // bitmap is answered before either operand is looked at.
    const int order = compare({a[i], a_lengths[i]}, {b[i], b_lengths[i]});
    if (order == 0) return LNX_EQUAL;
    return order > 0 ? LNX_FIRST_HIGHER : LNX_FIRST_LOWER;
  };
  for (uint32_t i = 0; i < count; ++i) answers[i] = answer(i);
}

int lnxsumarr(lnxnum* sum, uint16_t* sum_length, const lnxnum* const* values,
              const uint16_t* lengths, uint32_t count, const uint8_t* nulls) {
  // An empty batch is an error here, whereas lnxvsumarr() stores the sum again and returns 1.
  if (any_null(sum, values) || count == 0) return LNX_FAILED;
  const Accumulator accumulator(sum, sum_length);
  Number total(accumulator.view());
  const ArrayOutcome outcome = run_elements(count, OnFailure::kStop, [&](uint32_t i) {
    if (NullBitmap(nulls).is_null(i)) return true;
    const View element(values[i], lengths[i]);
    total = total + element;
    // An infinite total is accepted only when it equals the element just added, so an infinity
    // that came in as an element is not taken for an overflow. If a finite element follows, the
    // total is still infinite but differs from it, and the run stops.
    return !total.view().is_infinite() || compare(total, element) == 0;
  });
  // The sum is stored after a stop too, so the caller finds the infinity in it, and the return
  // code tells its sign.
  accumulator.store(total);
  if (!outcome.stopped) return LNX_OK;
  return total.view().negative() ? LNX_NEGATIVE_INFINITY : LNX_POSITIVE_INFINITY;
}

int lnxvsumarr(lnxnum* sum, uint16_t* sum_length, uint16_t capacity, const lnxnum* const* values,
               const uint16_t* lengths, uint32_t count, const uint8_t* nulls, lnxnum* spill,
               uint16_t* spill_length) {
  const Accumulator accumulator(sum, sum_length);
  Number total(accumulator.view());
  bool spilled = false;
  for (uint32_t i = 0; i < count; ++i) {
    if (NullBitmap(nulls).is_null(i)) continue;
    // The limit is set anew for each step: a total may be longer than the capacity as long as this
    // step does not lengthen it. This is the rule of lnxvsumgen(), applied element by element.
    const size_t room = std::max<size_t>(capacity, total.view().size());
    total = total + View(values[i], lengths[i]);
    // Once set, this stays set. With capacity 3, a total that grows from 3 to 4 bytes goes to the
    // spill even if the next element brings it back to 3.
    spilled = spilled || total.view().size() > room;
  }
  if (!spilled) {
    accumulator.store(total);
    return 1;
  }
  // The form is given outright, because the spill cell is output only. The other constructor would
  // read it, and take a 0 left there for a length prefix.
  Accumulator(spill, spill_length, spill_length == nullptr).store(total);
  // The bytes of `sum` keep the old value while its cell gets the length of the new total, so
  // after a return of 0 the cell describes what is in the spill.
  accumulator.report_length(total);
  return 0;
}

int lnxminarr(const void* const* values, const uint32_t* sizes, const uint32_t* kinds,
              uint32_t count, const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, uint32_t flags, uint32_t* errors,
              int32_t* statuses, uint32_t status_count) {
  // `status_count` must equal `count`, since a status is written at the element's own index.
  if (any_null(values, sizes, kinds, results, result_lengths, buffer, errors, statuses) ||
      status_count != count) {
    return LNX_FAILED;
  }
  PackedResults packed(results, result_lengths, buffer, buffer_size);
  if (!packed.can_hold(count, NullBitmap(nulls))) return LNX_BUFFER_TOO_SMALL;
  const Column size(sizes, (flags & LNX_ARRAY_ONE_SIZE) != 0);
  const Column kind(kinds, (flags & LNX_ARRAY_ONE_KIND) != 0);
  const auto produce = [&](uint32_t i, lnxnum* out, size_t* out_length) {
    // The exact status is kept for the caller, while the run itself only learns whether the
    // element succeeded.
    statuses[i] = lnxmin(values[i], size[i], kind[i], out, out_length);
    return statuses[i] == LNX_OK;
  };
  return report(packed.fill(count, NullBitmap(nulls), on_failure(flags), produce), errors);
}

int lnxsniarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, void* out, const uint32_t* sizes, const uint32_t* kinds,
              uint32_t flags, uint32_t* errors, int32_t* statuses, uint32_t status_count) {
  if (any_null(values, lengths, out, sizes, kinds, errors, statuses) || status_count != count) {
    return LNX_FAILED;
  }
  const Column size(sizes, (flags & LNX_ARRAY_ONE_SIZE) != 0);
  const Column kind(kinds, (flags & LNX_ARRAY_ONE_KIND) != 0);
  auto* next = static_cast<uint8_t*>(out);
  const auto convert = [&](uint32_t i) {
    // A null takes no room in `out` and gets no status. With sizes 4, 8 and 4 and the second
    // element null, the third is written at byte 4.
    if (NullBitmap(nulls).is_null(i)) return true;
    statuses[i] = lnxsni(values[i], lengths[i], next, size[i], kind[i]);
    // The position moves on before the status is tested, so a failed element still takes up its
    // size and later ones do not shift. `out` must have room for the sizes of all elements that
    // are not null.
    next += size[i];
    return statuses[i] == LNX_OK;
  };
  return report(run_elements(count, on_failure(flags), convert), errors);
}

void lnxbanarr(const void* const* values, uint32_t count, lnxnum** results,
               uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, int32_t* statuses) {
  // The return code is not passed on. If the buffer is too small no element is converted, and the
  // statuses keep what they held. A failed conversion does not end the run; it shows only in its
  // status.
  map_elements(count, nullptr, {results, result_lengths, buffer, buffer_size},
               [&](uint32_t i, lnxnum* out, size_t* out_length) {
                 statuses[i] = lnxban(values[i], out, out_length);
               });
}

void lnxnbaarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count, void* out,
               int32_t* statuses) {
  for (uint32_t i = 0; i < count; ++i) {
    // Each result has a fixed slot, so element 3 is at byte 48 whatever happened to those before
    // it, and `out` needs 16 bytes per element.
    statuses[i] = lnxnba(values[i], lengths[i], static_cast<uint8_t*>(out) + kLongIntegerSize * i);
  }
}

int lnxrenarr(const void* const* values, const uint16_t* sizes, uint32_t flags, int32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size) {
  const Column size(sizes, (flags & LNX_ARRAY_ONE_SIZE) != 0);
  // The count is signed here. A negative one becomes an empty batch; cast directly, -1 would be
  // 4294967295 elements.
  return map_elements(static_cast<uint32_t>(std::max(count, 0)), nulls,
                      {results, result_lengths, buffer, buffer_size},
                      [&](uint32_t i, lnxnum* out, size_t* out_length) {
                        lnxren(values[i], size[i], out, out_length);
                      });
}

void lnxnurarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, const uint32_t* sizes, void* const* outs) {
  for (uint32_t i = 0; i < count; ++i) {
    // A null leaves its output untouched. Each element has its own output pointer and size, so
    // skipping one moves no other.
    if (!NullBitmap(nulls).is_null(i)) lnxnur(values[i], lengths[i], outs[i], sizes[i]);
  }
}
