// Between logical and display order. One pass finds the runs that go against the display's
// direction and reverses them; numbers, which read left to right everywhere, are then turned round
// wherever they have come to stand in right-to-left text. Doing that twice restores a line, so the
// way back is the same pass with classes that find the same runs in the visual text.
#include <tesselcore/bidi.h>

#include <algorithm>
#include <cstring>

#include "base/ascii.h"
#include "base/bytes.h"
#include "bidi/display_set.h"

namespace tessel::bidi {
namespace {

enum class Device {
  kLeftToRight,
  kRightToLeft,
  kRightToLeftMirroring,  // draws every neutral mirrored
};

enum class Direction { kToDisplay, kToLogical };

Device device_of(const lxhnd& display) {
  if (!locale::has_flag(display, LX_HANDLE_RIGHT_TO_LEFT)) return Device::kLeftToRight;
  const std::string_view name(display.display_language, sizeof display.display_language);
  const bool basic = ascii::starts_ignoring_case(name, "AR-XBASIC") &&
                     !ascii::starts_ignoring_case(name, "AR-XBASICD");
  return basic ? Device::kRightToLeftMirroring : Device::kRightToLeft;
}

const ub1* classes_for(Device device, Direction direction) {
  if (direction == Direction::kToDisplay) return lxxbdltro;
  return device == Device::kRightToLeft ? lxxbdrtli : lxxbdtri;
}

bool is_punctuation(uint8_t byte, ub1 kinds) { return (lxxbdtri[byte] & kinds) != 0; }

class Reorderer {
 public:
  Reorderer(Device device, const ub1* classes, const locale::FormTables* forms)
      : device_(device), classes_(classes), forms_(forms) {}

  void reorder(ByteSpan in, MutableByteSpan out) const {
    copy_bytes(out.data(), in);
    for (size_t at = 0; at < in.size();) {
      size_t start = at;
      while (start < in.size() && !is_strong(in[start])) ++start;
      finish_in_place(out.subspan(at, start - at));
      const size_t length = run_length(in.subspan(start));
      finish_reversed(out.subspan(start, length));
      at = start + length;
    }
  }

 private:
  bool is(uint8_t byte, ub1 kinds) const { return (classes_[byte] & kinds) != 0; }

  // Whether the character goes against the display's direction.
  bool is_strong(uint8_t byte) const {
    if (device_ == Device::kLeftToRight) return is(byte, LXX_RIGHT_TO_LEFT);
    return !is(byte, LXX_RIGHT_TO_LEFT | LXX_NEUTRAL);
  }

  // Strong characters and the neutrals between them, then the brackets that close theirs.
  size_t run_length(ByteSpan text) const {
    size_t length = 0;
    size_t scanned = 0;
    for (; scanned < text.size(); ++scanned) {
      if (is_strong(text[scanned])) {
        length = scanned + 1;
      } else if (!is(text[scanned], LXX_NEUTRAL)) {
        break;
      }
    }
    return length + closing_length(text.first(length), text.subspan(length, scanned - length));
  }

  static size_t closing_length(ByteSpan run, ByteSpan neutrals) {
    size_t depth = 0;
    for (const uint8_t byte : run) {
      if (is_punctuation(byte, LXX_OPENING)) ++depth;
      if (is_punctuation(byte, LXX_CLOSING) && depth != 0) --depth;
    }
    // The last of several neutrals always stays between the run and what follows.
    const size_t limit = neutrals.size() > 1 ? neutrals.size() - 1 : neutrals.size();
    size_t length = 0;
    for (; depth != 0 && length < limit; ++length) {
      if (!is_punctuation(neutrals[length], LXX_CLOSING | LXX_SPACE)) break;
      if (is_punctuation(neutrals[length], LXX_CLOSING)) --depth;
    }
    return length;
  }

  void finish_reversed(MutableByteSpan run) const {
    std::reverse(run.begin(), run.end());
    if (device_ != Device::kRightToLeftMirroring) mirror(run);
    if (device_ == Device::kLeftToRight) turn_numbers(run);
  }

  void finish_in_place(MutableByteSpan stretch) const {
    if (device_ == Device::kRightToLeftMirroring) mirror(stretch);
    if (device_ != Device::kLeftToRight) turn_numbers(stretch);
  }

  void mirror(MutableByteSpan text) const {
    if (forms_ == nullptr) return;
    for (uint8_t& byte : text) {
      if (is(byte, LXX_NEUTRAL)) byte = forms_->forms[locale::kInitialForm][byte];
    }
  }

  void turn_numbers(MutableByteSpan text) const {
    for (size_t at = 0; at < text.size();) {
      if (!is(text[at], LXX_DIGIT)) {
        ++at;
        continue;
      }
      size_t end = at + 1;
      while (end < text.size() && continues_number(text[end])) ++end;
      const MutableByteSpan group = text.subspan(at, end - at);
      std::reverse(group.data(), group.data() + number_length(group));
      at = end;
    }
  }

  bool continues_number(uint8_t byte) const {
    if (is(byte, LXX_DIGIT)) return true;
    return is(byte, LXX_NEUTRAL) && !is_punctuation(byte, LXX_SPACE | LXX_ENDS_NUMBER);
  }

  // Leaves out a final zero byte, and the final brackets that close something before the number.
  static size_t number_length(ByteSpan group) {
    size_t length = group.back() == 0 ? group.size() - 1 : group.size();
    ptrdiff_t unmatched = 0;
    for (const uint8_t byte : group) {
      if (is_punctuation(byte, LXX_CLOSING)) ++unmatched;
      if (is_punctuation(byte, LXX_OPENING)) --unmatched;
    }
    for (; unmatched != 0 && length > 1 && is_punctuation(group[length - 1], LXX_CLOSING);
         --length) {
      --unmatched;
    }
    return length;
  }

  Device device_;
  const ub1* classes_;
  const locale::FormTables* forms_;
};

bool lay_out(ub1* out, const ub1* in, size_t length, Direction direction, const lxhnd& display,
             lxglo& glo) {
  const lxdcs* set = display_set(display, glo);
  if (set == nullptr || in == nullptr || out == nullptr) return false;
  if (length == 0 || in[0] == 0) return true;
  const Device device = device_of(display);
  const Reorderer reorderer(device, classes_for(device, direction),
                            locale::CharsetView(set).form_tables());
  reorderer.reorder({in, length}, {out, length});
  return true;
}

}  // namespace
}  // namespace tessel::bidi

using namespace tessel::bidi;

boolean lxxlayout(ub1* out, const ub1* in, size_t length, const lxhnd* display, lxglo* glo) {
  return lay_out(out, in, length, Direction::kToDisplay, *display, *glo);
}

boolean lxxrlayout(ub1* out, const ub1* in, size_t length, const lxhnd* display, lxglo* glo) {
  return lay_out(out, in, length, Direction::kToLogical, *display, *glo);
}
