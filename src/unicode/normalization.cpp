// Normalisation of UTF-16 text in the machine's order.
#include <algorithm>

#include "base/hangul.h"
#include "text/normalization/normalizer.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

using text::Normalizer;
using text::NormalizerStop;

// The data must have a database, since the normalizer works on its tables; the callers test
// has_database() first.
Normalizer normalizer_of(const CharacterData& data) {
  return {data.database(), text::UnicodeForm::kMachineUtf16};
}

ByteSpan bytes_of(Units text) { return byte_span(text.data(), text.size_bytes()); }

// Only a lack of memory becomes a status here. lxuDecomposition() recognises a lack of room by
// itself, from how much was read.
void note_stop(const lxuctx* context, NormalizerStop stop) {
  if (stop == NormalizerStop::kOutOfMemory) {
    locale::set_status(*context->glo, LX_STATUS_OUT_OF_MEMORY);
  }
}

// Works in place, and leaves the text as it is without a database. Having one also proves that the
// context and its area are not null, which note_stop() relies on.
void reorder(const lxuctx* context, std::span<lxuchar> text, bool pairs_too) {
  const CharacterData data(context);
  if (!data.has_database()) return;
  note_stop(context, normalizer_of(data).reorder(mutable_byte_span(text.data(), text.size_bytes()),
                                                 pairs_too));
}

// For a code point whose decomposition is longer than the whole output, and which would otherwise
// stop every call. Copies the whole code points that fit, and returns their units.
size_t decompose_in_part(const lxuctx* context, std::span<lxuchar> out, uint32_t code_point,
                         ub1 mode) {
  lxuchar units[2 * locale::DecompositionTable::kLongestMapping];
  // The result may be a code instead of a length, hence the test against the buffer's size.
  // Syllables are refused so that they are never written in part: the caller then gets nothing and
  // must offer more room.
  const size_t length = lxu4Decomposition(context, units, std::size(units), code_point, mode);
  if (length > std::size(units) || hangul::is_syllable(code_point)) return 0;
  const Units kept = without_cut_pair({units, std::min(length, out.size())});
  std::ranges::copy(kept, out.begin());
  return kept.size();
}

// Copies what fits and returns the units.
size_t copy_units(lxuchar* out, size_t capacity, Units text) {
  const Units kept = text.first(std::min(capacity, text.size()));
  copy_bytes(out, bytes_of(kept));
  return kept.size();
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

// Returns the full length of the mapping even if only a part of it fitted, so a result above
// `capacity` tells the caller how much room is needed. A Hangul syllable is the exception: if it
// does not fit, nothing is copied and the result is 0. A code point without a mapping yields
// itself.
ub4 lxu4Decomposition(const lxuctx* context, lxuchar* out, ub4 capacity, ub4 code_point, ub4 mode) {
  const CharacterData data(context);
  if (!data.has_database()) return LXU_DECOMPOSITION_NO_DATABASE;
  const uint32_t key = key_of(code_point);
  lxuchar units[3];
  Units result(units, store_units(key, units));

  if (mode != LX_DECOMPOSE_NONE) {
    if (is_surrogate(key)) return LXU_DECOMPOSITION_OF_SURROGATE;
    if (hangul::is_syllable(key)) {
      result = {units, hangul::decompose(key, units)};
      if (result.size() > capacity) return 0;
    } else {
      const Units mapping = text::decomposition_of(data.database().decompositions(), key, mode);
      if (!mapping.empty()) result = mapping;
    }
  }
  copy_units(out, capacity, result);
  return static_cast<ub4>(result.size());
}

// Reordering moves units but adds none, so `out` needs room for exactly `length` units. Without a
// database the result is a plain copy.
ub4 lxuCanonicalize(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length) {
  copy_units(out, length, {in, length});
  reorder(context, {out, length}, /*pairs_too=*/false);
  return length;
}

void lxcsco(const lxuctx* context, lxuchar* text, ub4 length, ub4 start) {
  if (start >= length) return;
  // Begin with the run that `start` lies in.
  const CharacterData data(context);
  // `start` may lie between the halves of a pair; the cut half is left to the part that is
  // reordered. The loop then drops marks until `before` ends in a code point of class 0 or is
  // empty. For a letter with two marks and a start of 2, it shrinks from 2 units to 1, and both
  // marks are sorted together.
  Units before = without_cut_pair({text, start});
  while (!before.empty() && data.combining_class(last_code_point(before).value) != 0) {
    take_last(before);
  }
  reorder(context, std::span(text, length).subspan(before.size()), /*pairs_too=*/true);
}

// Made to be called repeatedly: `*position` says where to go on, and moves by the units read. Once
// it is negative, further calls return 0. A position equal to `length` is valid and finishes at
// once.
sb4 lxuDecomposition(const lxuctx* context, lxuchar* out, ub4 capacity, const lxuchar* in,
                     ub4 length, sb4* position, ub1 mode) {
  if (*position < 0) return 0;
  if (static_cast<ub4>(*position) > length) return -1;
  const CharacterData data(context);
  if (!data.has_database()) {
    copy_units(out, capacity, {in, length});
    return -1;
  }

  const Units text = Units(in, length).subspan(*position);
  const text::DecomposeOptions options{.mode = static_cast<ub1>(mode & ~LXU_KEEP_HANGUL),
                                       .keep_hangul = (mode & LXU_KEEP_HANGUL) != 0,
                                       .split_runs = true};
  size_t read = 0;
  size_t written = 0;
  if (options.mode == LX_DECOMPOSE_NONE) {
    read = written = copy_units(out, capacity, text);
    reorder(context, {out, written}, /*pairs_too=*/true);
  } else {
    text::TextWriter writer(out, size_t{capacity} * sizeof(lxuchar));
    const auto progress = normalizer_of(data).decompose(bytes_of(text), writer, options);
    note_stop(context, progress.stop);
    read = progress.bytes_read / sizeof(lxuchar);
    written = writer.size() / sizeof(lxuchar);
    // Must come before the next test, which would take the lack of memory for a lack of room.
    if (progress.stop == NormalizerStop::kOutOfMemory && read == 0) return 0;
  }
  // Nothing fitted, so the first code point alone is too long for the output. Its start is written
  // and the whole of it counts as read: with room for 2 units and a mapping of 3, the third is
  // dropped and the next call goes on behind the code point. The status stays set to tell of the
  // cut.
  if (read == 0 && !text.empty()) {
    locale::set_status(*context->glo, LX_STATUS_OUTPUT_TOO_SMALL);
    const CodePoint first = first_code_point(text);
    written = decompose_in_part(context, {out, capacity}, first.value, options.mode);
    if (written != 0) read = first.units;
  }
  if (read == text.size()) {
    *position = LX_DECOMPOSE_DONE;
  } else if (!text::move_on(*position, read)) {
    return locale::fail<sb4>(*context->glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }
  return static_cast<sb4>(written);
}

// There is no separate capacity: `out` must have room for `length` units, and the writer is held
// to that. Without a database the text is copied and a code is returned instead of a length.
ub4 lxuComposition(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length) {
  const CharacterData data(context);
  const Units text(in, length);
  if (!data.has_database()) {
    copy_units(out, length, text);
    return LXU_COMPOSITION_NO_DATABASE;
  }
  text::TextWriter writer(out, text.size_bytes());
  normalizer_of(data).compose(bytes_of(text), writer, Normalizer::kMostHeldUnits);
  return static_cast<ub4>(writer.size() / sizeof(lxuchar));
}
