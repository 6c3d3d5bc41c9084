// Drives the conversions between one pair of sets, with a global area of its own and buffers of
// exactly the sizes given.
//
//   Conversion latin(LX_CHARSET_ISO_8859_1, LX_CHARSET_AL32UTF8);
//   latin.whole("caf\xE9").bytes;
//   latin.in_pieces(Conversion::kPlain, text, /*piece=*/3, /*room=*/2);
#pragma once

#include <tesselcore/convert.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace tessel::test {

struct Converted {
  std::string bytes;
  ub4 status = 0;
  size_t read = 0;
  size_t characters = 0;
  bool replaced = false;
  bool failed = false;  // the result was -1

  bool operator==(const Converted&) const = default;
};

class Conversion {
 public:
  enum PieceForm { kPlain, kCounted, kStream, kStreamOfCharacters, kXml };

  // The most characters that the counted forms read and write in one call.
  struct Limits {
    ub4 source = UINT32_MAX;
    ub4 destination = UINT32_MAX;
  };

  // An id of 0 is a null set.
  Conversion(ub2 from, ub2 to);
  Conversion(const Conversion&) = delete;
  Conversion& operator=(const Conversion&) = delete;

  const lxdcs* from() const { return from_; }
  const lxdcs* to() const { return to_; }
  lxglo* glo() { return &glo_; }
  lxloc& results() { return glo_.lxgloloc; }
  lxgst& state() { return glo_.lxgloloc.lxlocnst; }

  // Hands `call` the text and `room` bytes, takes its result as the bytes written and the rest from
  // the area. Throws if it has touched a byte that it does not report.
  using Call = std::function<size_t(ub1* out, const ub1* in)>;
  Converted call(std::string_view text, size_t room, const Call& call);

  static size_t ample_room(std::string_view text) { return 20 * text.size() + 32; }
  Converted whole(std::string_view text) { return whole(text, ample_room(text)); }
  Converted whole(std::string_view text, size_t room);
  Converted xml(std::string_view text, size_t room);
  Converted counted(std::string_view text, size_t room);

  // One call of lxgcvp, lxgcvpc, lxgstm or lxgXmlPcnv.
  Converted piece(PieceForm form, std::string_view text, size_t room, ub2 mode);

  // A whole text, offered `piece` bytes at a time. Throws if the calls make no progress or fail.
  std::string in_pieces(PieceForm form, std::string_view text, size_t piece, size_t room);

  Limits limits;

 private:
  Converted stream(std::string_view text, size_t room, ub1 mode);

  lxglo glo_;
  const lxdcs* from_;
  const lxdcs* to_;
};

// The ids of all the character sets in the language data, and of the two built-in UTF-16 sets.
const std::vector<ub2>& convertible_sets();

inline bool has_escapes(ub2 id) { return id >= LX_CHARSET_JAPANESE_ESCAPED_1; }
inline bool has_state(ub2 id) { return has_escapes(id) || id == LX_CHARSET_IBM930; }

// The whole of a text, converted.
inline std::string convert_text(ub2 from, ub2 to, std::string_view text) {
  return Conversion(from, to).whole(text).bytes;
}

}  // namespace tessel::test
