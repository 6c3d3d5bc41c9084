// Contextual forms and ligatures of Arabic letters, from the tables of the display set.
#include <tesselcore/bidi.h>

#include "base/byte_writer.h"
#include "base/ebcdic.h"
#include "base/terminator.h"
#include "bidi/display_set.h"

namespace tessel::bidi {
namespace {

using locale::CharsetView;
using locale::LetterForm;

// Picks the form of each Arabic letter from its neighbours, and joins or splits ligatures, as the
// tables of the display set direct. The exported functions first look up that set, some of them
// requiring a flag as well, and return a neutral result when they get null. Shaper keeps views of
// the set's tables, so it must not outlive them. Shaping and ligatures are separate calls, and
// neither runs the other.
class Shaper {
 public:
  explicit Shaper(CharsetView set) : classes_(set.shaping_classes()), forms_(set.form_tables()) {}

  bool is(uint8_t byte, uint16_t kinds) const {
    // A byte past the end of the class table has no class, so with an empty table text passes
    // through unchanged.
    return byte < classes_.size() && (classes_[byte] & kinds) != 0;
  }
  bool is_letter(uint8_t byte) const {
    return is(byte, locale::kShapingLetter) && !is(byte, locale::kShapingExcluded);
  }

  // Three letters that join onward, between blanks, come out initial, medial and final. Whether
  // the current letter itself joins onward is not asked: before another letter it gets the initial
  // or medial form regardless, and the form table must hold the right shape there.
  LetterForm form_of(uint8_t previous, uint8_t current, uint8_t next) const {
    if (!is_letter(current)) return locale::kIsolatedForm;
    const bool joined = is_letter(previous) && is(previous, locale::kShapingJoinsNext);
    if (is_letter(next)) return joined ? locale::kMedialForm : locale::kInitialForm;
    return joined ? locale::kFinalForm : locale::kIsolatedForm;
  }

  uint8_t letter_in(LetterForm form, uint8_t byte) const {
    return is_letter(byte) ? look_up(form, byte) : byte;
  }

  // A mark has one form over a letter that is joined to the next, and one for anywhere else.
  uint8_t mark_over(LetterForm form, uint8_t mark) const {
    // The form tables keep the two shapes of a mark in the medial and initial rows, so these
    // indexes do not describe the mark's own position.
    const bool joined = form == locale::kInitialForm || form == locale::kMedialForm;
    return look_up(joined ? locale::kMedialForm : locale::kInitialForm, mark);
  }

  void shape(ByteSpan text, uint8_t blank, uint8_t* out) const {
    // Marks at the very start have no letter beneath them and are copied as they are.
    size_t at = end_of_marks(text, 0);
    copy_bytes(out, text.first(at));
    for (uint8_t previous = blank; at < text.size();) {
      // Marks are skipped in the search for the next letter, so they do not break a join.
      const size_t next = end_of_marks(text, at + 1);
      const uint8_t current = text[at];
      const LetterForm form = form_of(previous, current, next < text.size() ? text[next] : blank);
      out[at++] = letter_in(form, current);
      for (; at < next; ++at) out[at] = mark_over(form, text[at]);
      // The unshaped byte is kept, since the classes are looked up for input letters and not for
      // their forms.
      previous = current;
    }
  }

 private:
  uint8_t look_up(LetterForm form, uint8_t byte) const {
    return forms_ != nullptr ? forms_->forms[form][byte] : byte;
  }

  size_t end_of_marks(ByteSpan text, size_t at) const {
    while (at < text.size() && is(text[at], locale::kShapingTransparent)) ++at;
    return at;
  }

  std::span<const uint16_t> classes_;
  const locale::FormTables* forms_;
};

// The display set, if it has the flag.
const lxdcs* display_set_with(uint32_t flag, const lxhnd& display, lxglo& glo) {
  // Null covers a missing set and a missing flag alike, so callers need a single test.
  const lxdcs* set = display_set(display, glo);
  return set != nullptr && CharsetView(set).has(flag) ? set : nullptr;
}

const lxdcs* set_with_ligatures(const lxhnd* display, lxglo* glo) {
  return display_set_with(locale::kCharsetLigatures, *display, *glo);
}

struct Components {
  uint8_t first = 0;
  uint8_t second = 0;
};

Components components_of(const lxdcs* set, uint8_t ligature) {
  Components components;
  if (set != nullptr) components.first = lxcsgcm(set, &components.second, ligature);
  return components;
}

}  // namespace
}  // namespace tessel::bidi

using namespace tessel;
using namespace tessel::bidi;

boolean lxxshape(const ub1* in, size_t length, ub1* out, size_t size, const lxhnd* display,
                 lxglo* glo) {
  const lxdcs* set = display_set(*display, *glo);
  // The size is checked against the full length, even if a zero byte ends the text sooner.
  if (set == nullptr || in == nullptr || length == 0 || size < length) return 0;
  // Stands in for the neighbour at either end of the text, in the encoding family of the set.
  const uint8_t blank =
      CharsetView(set).has(locale::kCharsetAsciiBased) ? ' ' : ebcdic::from_ascii(' ');
  // Shaping stops before the first zero byte; neither that byte nor what follows it is written to
  // the output.
  Shaper(set).shape(before_zero(in, length), blank, out);
  return 1;
}

// Shapes one character. Marks are not skipped here, so the caller must pass the neighbouring
// letters themselves.
ub1 lxxacsd(ub4 previous, ub4 current, ub4 next, ub1* form, const lxhnd* display, lxglo* glo) {
  *form = LXX_FORM_ISOLATED;
  const lxdcs* set = display_set(*display, *glo);
  if (set == nullptr) return current;
  const Shaper shaper(set);
  const LetterForm found = shaper.form_of(previous, current, next);
  *form = found;
  return shaper.letter_in(found, current);
}

boolean lxxshpr(const lxhnd* display, lxglo* glo) {
  return display_set_with(locale::kCharsetFormTables, *display, *glo) != nullptr;
}

boolean lxxliga(const lxhnd* display, lxglo* glo) {
  return set_with_ligatures(display, glo) != nullptr;
}

ub4 lxxcomp(ub4 character, const lxhnd* display, lxglo* glo) {
  const lxdcs* set = set_with_ligatures(display, glo);
  return set != nullptr ? lxcsccm(set, character) : 0;
}

ub1 lxxclig(ub4 first, ub4 second, const lxhnd* display, lxglo* glo) {
  const lxdcs* set = set_with_ligatures(display, glo);
  return set != nullptr ? lxcsglg(set, first, second) : 0;
}

ub1 lxxfcm(ub4 ligature, const lxhnd* display, lxglo* glo) {
  return components_of(set_with_ligatures(display, glo), ligature).first;
}

ub1 lxxscm(ub4 ligature, const lxhnd* display, lxglo* glo) {
  return components_of(set_with_ligatures(display, glo), ligature).second;
}

// Works in place and returns the new length. Writing cannot overtake reading, as each step writes
// one byte and consumes one or two: if the first two of three bytes combine, the third moves to
// index 1 and the result is 2.
size_t lxxligc(ub1* text, size_t length, const lxhnd* display, lxglo* glo) {
  const lxdcs* set = set_with_ligatures(display, glo);
  if (set == nullptr) return length;
  size_t written = 0;
  for (size_t at = 0; at < length;) {
    // Zero means that the pair has no ligature. The last byte has no partner and is kept.
    const ub1 ligature = at + 1 < length ? lxcsglg(set, text[at], text[at + 1]) : 0;
    text[written++] = ligature != 0 ? ligature : text[at];
    at += ligature != 0 ? 2 : 1;
  }
  return written;
}

// Each ligature adds a byte, so four bytes with one ligature need room for five. Zero is returned
// when the room runs out, and also for an empty text.
size_t lxxligd(ub1* out, size_t size, const ub1* in, size_t length, const lxhnd* display,
               lxglo* glo) {
  if (size < length) return 0;
  const lxdcs* set = set_with_ligatures(display, glo);
  if (set == nullptr) {
    copy_bytes(out, {in, length});
    return length;
  }
  const Shaper shaper(set);
  ByteWriter writer(out, size);
  for (const uint8_t byte : ByteSpan(in, length)) {
    if (shaper.is(byte, locale::kShapingLigature)) {
      const Components components = components_of(set, byte);
      writer.put(components.first);
      writer.put(components.second);
    } else {
      writer.put(byte);
    }
  }
  return writer.overflowed() ? 0 : writer.size();
}
