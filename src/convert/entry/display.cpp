// Between the order and the set in which text is stored and those in which a terminal shows it.
#include <tesselcore/bidi.h>
#include <tesselcore/convert.h>

#include <algorithm>
#include <numeric>
#include <optional>

#include "base/bytes.h"
#include "base/terminator.h"
#include "locale/format/charset.h"
#include "locale/objects.h"

namespace tessel::convert {
namespace {

using locale::CharsetView;

// The one display set whose text stands in visual order.
constexpr uint16_t kVisualArabic = 72;

// Holds the two sets that a handle names. sets_of fills both with non-null sets, so the entry
// points use them without a further check.
struct Sets {
  CharsetView storage;
  CharsetView display;

  // Compares the set objects, not their ids.
  bool same() const { return storage.object() == display.object(); }
};

// Gives no value when the handle lacks a slot, when a slot yields no set, or when two different
// sets are not both single-byte. Of these, the last alone sets a status here, and both entry
// points answer 0 for all three.
std::optional<Sets> sets_of(const lxhnd& handle, lxglo& glo) {
  if (handle.display_charset_slot == 0 || handle.charset_slot == 0) return std::nullopt;
  const lxdcs* storage = locale::charset_of(handle, glo);
  const lxdcs* display = locale::charset_in_slot(handle.display_charset_slot, glo);
  if (storage == nullptr || display == nullptr) return std::nullopt;
  const Sets sets{storage, display};
  // Conversion here is byte for byte.
  if (sets.same() || (sets.storage.is_single_byte() && sets.display.is_single_byte())) return sets;
  locale::set_status(glo, LX_STATUS_BAD_CHARSET);
  return std::nullopt;
}

// Uses the caller's text as scratch space, so its content is lost. The result needs room for
// text.size() bytes, which lxgs2d has checked, and 0 means that a step failed.
size_t to_visual_order(ub1* out, MutableByteSpan text, CharsetView storage, const lxhnd* handle,
                       lxglo* glo) {
  // Shaping reads bytes of this set. Text in another one is converted in place first, which needs
  // a single-byte target to keep the length.
  if (storage.id() != LX_CHARSET_AR8EBCDICX) {
    const lxdcs* shaping_set = lxhci2h(LX_CHARSET_AR8EBCDICX, glo);
    if (shaping_set == nullptr || !CharsetView(shaping_set).is_single_byte()) return 0;
    lxhmcnv(text.data(), text.data(), text.size(), shaping_set, storage.object(), glo);
  }
  if (!lxxshape(text.data(), text.size(), out, text.size(), handle, glo)) return 0;
  const size_t length = lxxligc(out, text.size(), handle, glo);
  // The layout step reads one buffer and writes the other, so the ligated text moves back to where
  // it came from.
  copy_bytes(text.data(), {out, length});
  return lxxlayout(out, text.data(), length, handle, glo) ? length : 0;
}

// Puts each letter or mark in the place of its contextual forms, which storage sets do not have.
void fold_forms(MutableByteSpan text, CharsetView display) {
  const locale::FormTables* tables = display.form_tables();
  if (tables == nullptr) return;
  // Starts as the identity, so a byte that is no contextual form stays as it is.
  uint8_t letters[locale::kByteValues];
  std::iota(letters, std::end(letters), uint8_t{0});
  const std::span<const uint16_t> classes = display.shaping_classes();
  for (size_t letter = 0; letter < std::min(classes.size(), std::size(letters)); ++letter) {
    if ((classes[letter] & (locale::kShapingLetter | locale::kShapingTransparent)) == 0) continue;
    // If a table gives form 0xA8 for letter 0xC7, letters[0xA8] becomes 0xC7 and such bytes turn
    // into 0xC7. Where letters share a form, the highest one wins.
    for (const auto& forms : tables->forms) letters[forms[letter]] = letter;
  }
  for (uint8_t& byte : text) byte = letters[byte];
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// Text ends at its first zero byte or at length, and null counts as empty. With visual Arabic the
// source is overwritten.
size_t lxgs2d(void* destination, size_t size, void* text, size_t length, const lxhnd* handle,
              lxglo* glo) {
  auto* out = static_cast<ub1*>(destination);
  auto* in = static_cast<ub1*>(text);
  length = in != nullptr ? before_zero(in, length).size() : 0;
  const std::optional<Sets> sets = sets_of(*handle, *glo);
  if (!sets.has_value() || size < length) return 0;
  if (sets->same()) {
    copy_bytes(out, {in, length});
    return length;
  }
  if (sets->display.id() == kVisualArabic) {
    return to_visual_order(out, {in, length}, sets->storage, handle, glo);
  }
  lxhmcnv(out, in, length, sets->display.object(), sets->storage.object(), glo);
  return lxxligc(out, length, handle, glo);
}

// Takes length as given, zero bytes included.
size_t lxgd2s(void* destination, size_t size, void* text, size_t length, const lxhnd* handle,
              lxglo* glo) {
  auto* out = static_cast<ub1*>(destination);
  auto* in = static_cast<ub1*>(text);
  const std::optional<Sets> sets = sets_of(*handle, *glo);
  if (!sets.has_value() || size < length) return 0;
  copy_bytes(out, {in, length});
  if (sets->same()) return length;
  if (sets->display.id() == kVisualArabic) {
    // The result goes back into the source buffer because lxxligd reads from there.
    if (!lxxrlayout(out, in, length, handle, glo)) return 0;
    copy_bytes(in, {out, length});
  }
  // Gets the full size as its bound, and what it returns replaces the length. Folding follows
  // while the bytes are still in the display set, whose tables it uses; conversion to the storage
  // set must therefore come last.
  length = lxxligd(out, size, in, length, handle, glo);
  fold_forms({out, length}, sets->display);
  lxhmcnv(out, out, length, sets->storage.object(), sets->display.object(), glo);
  return length;
}
