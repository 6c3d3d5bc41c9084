/*
 * Looks up combining classes and converts UTF-16 between composed and decomposed forms with the
 * Unicode database of AL16UTF16. Range checks answer for low values before the database is
 * fetched. If it cannot be loaded, text is copied unchanged, and the next request that needs it
 * tries again.
 */
#include "collation/canonical.h"

#include <tesselcore/charset.h>
#include <tesselcore/normalization.h>

#include "locale/shortfall.h"
#include "text/normalization/normalizer.h"

namespace tessel::collation {
namespace {

using locale::UnicodeDatabase;

// Below U+00C0 no character has a canonical decomposition, and below U+0300 none has a combining
// class other than 0.
constexpr uint32_t kFirstDecomposable = 0xC0;
constexpr uint32_t kFirstCombining = 0x300;

text::Normalizer normalizer_of(const lxdcs* database) {
  return {UnicodeDatabase(database), text::UnicodeForm::kMachineUtf16};
}

ByteSpan bytes_of(Canonical::Units text) { return byte_span(text.data(), text.size_bytes()); }

size_t copy_units(Canonical::Units text, uint16_t* out) {
  copy_bytes(out, bytes_of(text));
  return text.size();
}

}  // namespace

const lxdcs* Canonical::database() {
  if (database_ == nullptr) database_ = lxhci2h(LX_CHARSET_AL16UTF16, glo_);
  if (database_ == nullptr) locale::fall_short(*glo_, LX_STATUS_LOAD_FAILED);
  return database_;
}

unsigned Canonical::combining_class(uint32_t value) {
  if (value < kFirstCombining || database() == nullptr) return 0;
  return UnicodeDatabase(database_).combining_class(value);
}

bool Canonical::decomposes_to_starter(uint32_t value) {
  if (value < kFirstCombining || database() == nullptr) return true;
  const Units parts = UnicodeDatabase(database_).decompositions().canonical(value);
  // Both tests are needed: U+0F73 has class 0 itself, yet its decomposition begins with a
  // combining mark.
  return combining_class(value) == 0 && (parts.empty() || combining_class(parts[0]) == 0);
}

size_t Canonical::decompose(Units text, uint16_t* out, bool keep_hangul) {
  const bool plain =
      std::ranges::all_of(text, [](uint16_t unit) { return unit < kFirstDecomposable; });
  if (plain || database() == nullptr) return copy_units(text, out);
  text::TextWriter writer(out, kMostGrowth * text.size_bytes());
  const text::NormalizerProgress progress = normalizer_of(database_).decompose(
      bytes_of(text), writer, {.mode = LX_DECOMPOSE_CANONICAL, .keep_hangul = keep_hangul});
  // An unfinished conversion is overwritten with the original, so `out` must not share storage
  // with `text`. The writer counts bytes, hence the halving.
  return progress.stop == text::NormalizerStop::kDone ? writer.size() / 2 : copy_units(text, out);
}

size_t Canonical::compose(Units text, uint16_t* out) {
  if (database() == nullptr) return copy_units(text, out);
  text::TextWriter writer(out, text.size_bytes());
  const text::NormalizerStop stop =
      normalizer_of(database_).compose(bytes_of(text), writer, text::Normalizer::kMostHeldUnits);
  return stop == text::NormalizerStop::kDone ? writer.size() / 2 : copy_units(text, out);
}

}  // namespace tessel::collation
