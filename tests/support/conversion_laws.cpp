/*
 * Checks a conversion by doing it twice, once with ample room and once cut up as asked, and
 * comparing the two. convert_all() makes the calls through one Conversion, so that state survives
 * between them, and adds room when a call gets stuck. check_conversion_laws() then reads both
 * outputs back as UTF-16 and compares them with each other and with the source.
 * check_damage_stays() is a separate check that walks a text by single characters. A broken law
 * throws from require().
 */
#include "support/conversion_laws.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace tessel::test {
namespace {

// Relies on the order of Way: the resumed ways must stay together at its end.
bool is_resumed(Way way) { return way >= Way::kResumed; }
bool is_xml(Way way) {
  return way == Way::kXmlPieces || way == Way::kXmlFixedPieces || way == Way::kXmlResumed;
}

Converted call_once(Conversion& conversion, Way way, std::string_view text, size_t room,
                    bool last) {
  const ub2 last_mode = way == Way::kXmlFixedPieces ? LXG_PIECE_LAST_FIXED : LXG_PIECE_LAST;
  const auto piece = [&](Conversion::PieceForm form) {
    return conversion.piece(form, text, room, last ? last_mode : ub2{LXG_PIECE_MORE});
  };
  switch (way) {
    case Way::kPieces: return piece(Conversion::kPlain);
    case Way::kCountedPieces: return piece(Conversion::kCounted);
    case Way::kStream: return piece(Conversion::kStream);
    case Way::kStreamOfCharacters: return piece(Conversion::kStreamOfCharacters);
    case Way::kResumed: return conversion.whole(text, room);
    case Way::kCountedResumed: return conversion.counted(text, room);
    case Way::kXmlResumed: return conversion.xml(text, room);
    default: return piece(Conversion::kXml);
  }
}

// Adds in size_t before capping, since the default limit of UINT32_MAX plus 1 would wrap to 0 in a
// ub4 and let no character through.
ub4 raised(ub4 limit, size_t more) { return std::min<size_t>(limit + more, UINT32_MAX); }

// The outcomes of all the calls, joined. It ends early at a status that is not about room.
Converted convert_all(Way way, ub2 from, ub2 to, std::string_view text, Cutting cutting) {
  Conversion conversion(from, to);
  Converted all;
  // Counts from the start of the text, not from the unread rest. A resumed way has no notion of a
  // later piece, so it gets everything at once.
  size_t offered = is_resumed(way) ? text.size() : cutting.piece;
  for (size_t more = 0;;) {
    require(more <= kSufficientRoom, "no room is enough");
    // The character limits grow along with the room, because a limit too low for one character
    // stops a call just as a full buffer does.
    conversion.limits = {raised(cutting.limits.source, more),
                         raised(cutting.limits.destination, more)};
    const bool last = offered >= text.size();
    Converted step = call_once(conversion, way, text.substr(all.read, offered - all.read),
                               cutting.room + more, last);
    // Replaces the whole step, so its bytes and its failure are dropped before the check below,
    // and the call is repeated with more room.
    if (step.status == LX_STATUS_NO_ROOM_TO_RETURN) step = {.status = LX_STATUS_OUTPUT_TOO_SMALL};
    require(!step.failed, "a call fails");
    all.bytes += step.bytes;
    all.read += step.read;
    all.characters += step.characters;
    all.replaced |= step.replaced;

    const bool idle = step.bytes.empty() && step.read == 0;
    const bool wants_room = step.status == LX_STATUS_OUTPUT_TOO_SMALL;
    // If a character needs 3 bytes and the room is 1, `more` goes 0, 1, 2 and falls back to 0 once
    // the call moves on. The later characters thus meet the tight room again.
    more = idle && wants_room ? more + 1 : 0;
    if (wants_room) continue;
    all.status = step.status;
    // That mode ends the text, and forgets the mode of a half character that is left in the source.
    const bool ends = idle || way == Way::kXmlFixedPieces;
    if (step.status != LX_STATUS_OK || (last && ends)) return all;
    // With pieces of 3 and 2 bytes read, the next call sees the 1 byte left. If it can do nothing
    // with that, 3 more are added and it sees 4.
    if (!last && (idle || all.read == offered)) offered += cutting.piece;
  }
}

}  // namespace

bool is_offered(Way way, ub2 from, ub2 to) {
  if (is_resumed(way) && has_state(from)) return false;
  // This answer is final for the XML ways; the rule about escapes below does not apply to them.
  if (is_xml(way)) {
    const auto is_refused = [](ub2 id) {
      return id == LX_CHARSET_AL16UTF16LE || id >= LX_CHARSET_HZ;
    };
    return !is_refused(from) && !is_refused(to);
  }
  if (!has_escapes(from) && !has_escapes(to)) return true;
  const bool is_copied_unconverted = from == to && to < LX_CHARSET_HZ;
  return (way == Way::kPieces || way == Way::kResumed) && !is_copied_unconverted;
}

// The half is U+D83D in each case: D8 3D or 3D D8 as a UTF-16 unit, and ED A0 BD when its 16 bits
// are spread over three bytes.
std::string_view high_surrogate(ub2 set) {
  switch (set) {
    case LX_CHARSET_AL16UTF16: return "\xD8\x3D";
    case LX_CHARSET_AL16UTF16LE:
    case LX_CHARSET_UTF16: return "\x3D\xD8";
    case LX_CHARSET_UTF8: return "\xED\xA0\xBD";
    default: return {};
  }
}

bool writes_half(Way way, ub2 from, ub2 to) {
  return (way == Way::kPieces || way == Way::kCountedPieces) && !high_surrogate(from).empty() &&
         (to == LX_CHARSET_AL32UTF8 || !high_surrogate(to).empty());
}

std::u16string read_text(ub2 set, std::string_view text) {
  const std::string units =
      Conversion(set, LX_CHARSET_AL16UTF16LE)
          .piece(Conversion::kPlain, text, 4 * text.size() + 4, LXG_PIECE_LAST)
          .bytes;
  std::u16string characters(units.size() / 2, u'\0');
  // The bytes are little-endian units, so a plain copy relies on a host of the same byte order. An
  // odd last byte was already dropped by the division.
  std::memcpy(characters.data(), units.data(), 2 * characters.size());
  return characters;
}

// With a character after it, a text that was left open does not read the same.
std::u16string read_closed(ub2 set, const std::string& text) {
  // The "A" is encoded from the initial mode. After a text left in a two-byte mode it would be
  // taken for part of another character, and the check below fails.
  std::u16string characters = read_text(set, text + convert_text(LX_CHARSET_US7ASCII, set, "A"));
  require(characters.ends_with(u'A'), "the output is left open");
  characters.pop_back();
  return characters;
}

bool keeps_plain_characters(std::u16string_view source, std::u16string_view result) {
  size_t at = 0;
  for (const char16_t unit : source) {
    // The range test must come first, since isalnum() is undefined for values beyond an unsigned
    // char.
    if (unit >= 0x80 || (std::isalnum(unit) == 0 && unit != '<' && unit != '>')) continue;
    at = result.find(unit, at);
    // Stepping past the match makes repeated characters need matches of their own: "aa" is not
    // kept by "a".
    if (at++ == result.npos) return false;
  }
  return true;
}

void check_damage_stays(ub2 from, std::string_view text) {
  Conversion conversion(from, LX_CHARSET_AL16UTF16);
  while (!text.empty()) {
    conversion.limits.source = 1;
    Converted step = conversion.counted(text, 4);
    conversion.limits.source = 2;  // for a surrogate pair
    // A pair may count as two characters, so a limit of 1 can stop in front of it. The room of 4
    // bytes holds both halves.
    if (step.read == 0) step = conversion.counted(text, 4);
    if (step.status == LX_STATUS_CUT_CHARACTER) return;
    require(step.read != 0, "a character stops the text");

    const std::string_view character = text.substr(0, step.read);
    // The four-byte codes of GB18030 have ASCII digits as their second and fourth bytes, so digits
    // there are no swallowed neighbours. U+FFFD itself is such a code, 84 31 A4 37.
    const bool is_code_with_digits = from == LX_CHARSET_GB18030 && character.size() == 4;
    if (step.bytes == "\xFF\xFD" && !is_code_with_digits) {
      const auto is_ascii = [](char byte) { return byte >= 0; };
      // The first byte may be anything. If a stray lead byte stands before "A", it must be read
      // alone, leaving the "A" for the next round.
      require(std::ranges::none_of(character.substr(1), is_ascii),
              "damage takes a neighbour along");
      require(step.replaced, "damage is not flagged");
    }
    text.remove_prefix(step.read);
  }
}

Converted check_conversion_laws(Way way, ub2 from, ub2 to, std::string_view text, Cutting cutting) {
  const Converted uncut =
      convert_all(way, from, to, text, {text.size(), Conversion::ample_room(text), {}});
  // What goes with an unknown escape sequence is the rest of its piece.
  if (uncut.status == LXG_STATUS_BAD_ESCAPE) return uncut;
  const Converted cut = convert_all(way, from, to, text, cutting);
  require(cut.status == uncut.status, "cutting changes the status");
  if (uncut.status != LX_STATUS_OK) return uncut;

  std::u16string result = read_closed(to, uncut.bytes);
  std::u16string cut_result = read_closed(to, cut.bytes);
  if (to == LX_CHARSET_ISO_2022_CN && uncut.replaced) {
    // The member set that was used last supplies the replacement character.
    for (auto* each : {&result, &cut_result}) std::ranges::replace(*each, u'？', u'?');
  }
  // In a set with modes the same characters can be spelled with different shifts, so the
  // characters are compared there and the bytes elsewhere.
  require(has_state(to) ? cut_result == result : cut.bytes == uncut.bytes,
          "cutting changes the text");
  require(cut.replaced == uncut.replaced, "cutting changes the replacement flag");

  // Not read_closed(), because the source may end in the middle of a character or mode.
  const std::u16string source = read_text(from, text);
  // A letter may become two characters, itself and its mark.
  require(uncut.replaced || result.size() >= source.size(), "a character is lost in silence");
  require(keeps_plain_characters(source, result), "a plain character is lost");
  return uncut;
}

}  // namespace tessel::test
