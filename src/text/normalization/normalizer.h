// Unicode normalisation (Unicode Standard Annex 15) over any of the Unicode forms.
//
//   const Normalizer normalizer(database, UnicodeForm::kUtf8, classes);
//   TextWriter writer(out, size);
//   const NormalizerProgress done = normalizer.decompose(text, writer, {.mode =
//   LX_DECOMPOSE_CANONICAL});
//
// Most characters are untouched by normalisation and affect no neighbour. They are skipped and
// copied in blocks. The rest is taken a *run* at a time: a starter with what may reorder behind it
// or compose with it. Time is linear in the text, apart from sorting each run.
#pragma once

#include "locale/format/unicode_database.h"
#include "text/writer.h"

namespace tessel::text {

enum class UnicodeForm : uint8_t { kUtf8, kCesu8, kUtfe, kBigUtf16, kMachineUtf16 };

struct DecomposeOptions {
  ub1 mode = 0;              // LX_DECOMPOSE_CANONICAL, LX_DECOMPOSE_COMPATIBILITY or a mixture
  bool keep_hangul = false;  // leave syllables whole
  bool split_runs = false;  // rather than write nothing, write the start of a run that does not fit
};

enum class NormalizerStop : uint8_t { kDone, kOutputFull, kOutOfMemory };

struct NormalizerProgress {
  size_t bytes_read;  // where to resume, unless the stop is kDone
  NormalizerStop stop;
};

// Moves a caller's position on by `read`. False if it would pass what the type can hold: then the
// rest of the text has to fit in one piece.
inline bool move_on(sb4& position, size_t read) {
  if (read > static_cast<size_t>(INT32_MAX - position)) return false;
  position += static_cast<sb4>(read);
  return true;
}

// The decomposition of a character that is not a Hangul syllable; empty if it is its own. A mode
// other than the two named ones takes a compatibility mapping only where there is no canonical one.
std::span<const uint16_t> decomposition_of(const locale::DecompositionTable& table, uint32_t value,
                                           unsigned mode);

class Normalizer {
 public:
  // `classes` is the class table of the set, for the forms that are made of bytes.
  Normalizer(locale::UnicodeDatabase database, UnicodeForm form, const uint16_t* classes = nullptr)
      : database_(database), classes_(classes), form_(form) {}

  // Writes whole runs, to a writer that has a buffer. A cut last character is left out, and bytes
  // that are no character become U+FFFD; in the machine's UTF-16 a high surrogate at the end is not
  // cut, but lone.
  NormalizerProgress decompose(ByteSpan text, TextWriter& out, DecomposeOptions options) const;

  // Of text in canonical order. A starter is given up once `most_held` units of marks have failed
  // to compose with it, which must not exceed kMostHeldUnits.
  static constexpr size_t kMostHeldUnits = 98;
  NormalizerStop compose(ByteSpan text, TextWriter& out, size_t most_held) const;

  // Sorts the marks of each run in place. Unless `pairs_too`, a supplementary mark is a starter.
  NormalizerStop reorder(MutableByteSpan text, bool pairs_too) const;

 private:
  template <typename Work>
  auto with_form(Work&& work) const;

  locale::UnicodeDatabase database_;
  const uint16_t* classes_;
  UnicodeForm form_;
};

}  // namespace tessel::text
