/*
 * Escapes a text in one call and again in pieces with limited room, then holds both results
 * against a small model of the escaping that works on UTF-16 units. check_escaping_laws() drives
 * this: a Job makes the calls and adds up their outcomes, the bytes are read back as UTF-16, and
 * escaped() derives the expected text from the source. A broken law throws from require(), whereas
 * a text that the escaper refuses is returned with its status.
 */
#include "support/escaping_laws.h"

#include <tesselcore/xml.h>

#include <algorithm>
#include <cstdio>

namespace tessel::test {
namespace {

class Job {
 public:
  Job(Escaping escaping, const Locale& locale, ub2 from, ub2 to)
      : escaping_(escaping), handle_(locale.handle()), sets_(from, to) {}

  // The outcomes of all the calls, joined. It ends early at a status that is not about room.
  Converted escape_all(std::string_view text, Cutting cutting, bool empty_last_piece) {
    // Done once for a text and not for each piece, since the calls in the loop are parts of one
    // text.
    lxgcvp_init(sets_.glo());
    Converted all;
    // `offered` is the end of the text shown so far, so bytes that a call leaves unread come again
    // with the next piece. With 10 bytes and pieces of 4 it goes 4, 8, 12, and 12 is the last;
    // with an empty last piece it goes on to 16. A piece size of 0 would never reach the end of a
    // text that is not empty.
    for (size_t offered = cutting.piece, more = 0;;) {
      const bool last = offered >= text.size() + (empty_last_piece ? cutting.piece : 0);
      const Converted step = call(text.substr(all.read, offered - all.read), cutting.room + more,
                                  last ? LX_XML_LAST_PIECE : 0);
      all.bytes += step.bytes;
      all.read += step.read;
      all.replaced |= step.replaced;
      all.status = step.status;

      const bool idle = step.bytes.empty() && step.read == 0;
      if (step.status == LX_STATUS_OUTPUT_TOO_SMALL) {
        // A call that did nothing gets one byte more the next time, and any progress puts the room
        // back to what `cutting` says. This finds the least room that works and keeps the loop
        // from running forever.
        more = idle ? more + 1 : 0;
        if (more <= kSufficientRoom) continue;
        require(escaping_ == Escaping::kForbidden, "no room is enough");  // its word for "cut"
        // The piece ended inside a character. As OK, the loop goes on, and the next piece brings
        // the rest of it.
        all.status = LX_STATUS_OK;
      }
      if (last || all.status != LX_STATUS_OK) return all;
      offered += cutting.piece;
      more = 0;
    }
  }

 private:
  Converted call(std::string_view piece, size_t room, ub4 flags) {
    return sets_.call(piece, room, [&](ub1* out, const ub1* start) {
      const ub1* in = start;
      size_t left = piece.size();
      const sb8 written = escape(out, room, &in, &left, flags);
      const size_t read = sets_.results().lxlocbrd;
      // The escaper tells what it has read in three ways: the moved pointer, the lowered count and
      // the result field. All three must agree.
      require(in == start + read && left == piece.size() - read, "the counts disagree");
      return static_cast<size_t>(written);
    });
  }

  sb8 escape(ub1* out, size_t room, const ub1** in, size_t* left, ub4 flags) {
    lxglo* glo = sets_.glo();
    switch (escaping_) {
      case Escaping::kEntities: return lxXmlGEntEsc(out, room, in, left, flags, handle_, glo);
      case Escaping::kSectionEnd: return lxXmlCDataEsc(out, room, in, left, flags, handle_, glo);
      case Escaping::kForbidden:
        return lxXmlCharRefEsc(out, room, in, left, flags, sets_.from(), glo);
      default: return lxXmlCvEsc(out, sets_.to(), room, in, sets_.from(), left, flags, glo);
    }
  }

  Escaping escaping_;
  const lxhnd* handle_;
  Conversion sets_;
};

// XML 1.0 allows just these three characters below the space.
bool is_forbidden_control(char16_t unit) {
  return unit < ' ' && unit != '\t' && unit != '\n' && unit != '\r';
}

// What stands for `unit` after `before`; empty if it stays.
std::string reference_for(Escaping escaping, std::u16string_view before, char16_t unit) {
  // `before` is the output so far. Only a > right behind two closing brackets is replaced, so the
  // one in a>b stays.
  if (escaping == Escaping::kSectionEnd)
    return unit == '>' && before.ends_with(u"]]") ? "&gt;" : "";
  if (escaping == Escaping::kForbidden) {
    char reference[16];
    // Unit 1 gives &#x1; and the longest, &#xffff; has 8 characters, so the array has room to
    // spare.
    std::snprintf(reference, sizeof reference, "&#x%x;", unit);
    return is_forbidden_control(unit) || unit >= 0xFFFE ? reference : "";
  }
  switch (unit) {
    case '&': return "&amp;";
    case '<': return "&lt;";
    case '>': return "&gt;";
    case '"': return "&quot;";
    case '\'': return "&apos;";
    default: return "";
  }
}

std::u16string escaped(Escaping escaping, std::u16string_view text) {
  std::u16string result;
  for (const char16_t unit : text) {
    const std::string reference = reference_for(escaping, result, unit);
    result.append(reference.begin(), reference.end());
    if (reference.empty()) result += unit;
  }
  return result;
}

}  // namespace

bool is_plainly_sound(std::u16string_view text) {
  // The mask keeps the top five bits, so it catches 0xD800 to 0xDFFF, both halves of a pair. A
  // genuine U+FFFD in the text also counts as unsound, as it cannot be told from a replacement.
  return std::ranges::none_of(
      text, [](char16_t unit) { return unit == 0xFFFD || (unit & 0xF800) == 0xD800; });
}

bool holds_raw_markup(Escaping escaping, std::u16string_view text) {
  if (escaping == Escaping::kSectionEnd) return text.find(u"]]>") != text.npos;
  if (escaping == Escaping::kForbidden) return std::ranges::any_of(text, is_forbidden_control);
  // The ampersand is not looked for, because the references that the escaper writes contain it.
  return text.find_first_of(u"<>\"'") != text.npos;
}

Converted check_escaping_laws(Escaping escaping, const Locale& locale, ub2 to,
                              std::string_view text, Cutting cutting, bool empty_last_piece) {
  const ub2 from = lxhh2ci(locale.charset(), locale.glo());
  if (escaping != Escaping::kConverting) to = from;
  // The inner call uses kEntities, so it cannot come here again. Its count of bytes read is where
  // the text is cut off.
  if (escaping == Escaping::kForbidden && from == LX_CHARSET_IBM930) {
    // It reports a cut last character as it does lack of room, but has closed the text by then.
    text = text.substr(
        0, check_escaping_laws(Escaping::kEntities, locale, to, text, cutting, false).read);
  }
  Job job(escaping, locale, from, to);
  const Converted uncut =
      job.escape_all(text, {text.size(), Conversion::ample_room(text), {}}, false);
  if (uncut.status != LX_STATUS_OK) {
    // A refusal must come before anything is read or written; the run in pieces is then skipped.
    require(uncut.bytes.empty() && uncut.read == 0, "a refusal comes late");
    return uncut;
  }
  const Converted cut = job.escape_all(text, cutting, empty_last_piece);
  const std::u16string result = read_closed(to, uncut.bytes);
  // The bytes of the two runs may differ, as only the characters read from them are compared.
  require(cut.read == uncut.read && read_closed(to, cut.bytes) == result,
          "cutting changes the text");
  require(cut.replaced == uncut.replaced, "cutting changes the replacement flag");
  require(!holds_raw_markup(escaping, result), "markup gets through");

  const std::u16string source = read_text(from, text);
  std::u16string expected = escaped(escaping, source);
  // After a malformed character, more may look like the end of a section.
  if (!is_plainly_sound(source)) std::erase(expected, u'>');
  require(keeps_plain_characters(expected, result), "a plain character is lost");
  // The exact check needs a sound source and no replacement. Within one set the units must be
  // equal; in another set only their number must match.
  if (!uncut.replaced && is_plainly_sound(source)) {
    // Another set may hold a character as its nearest relative.
    require(from == to ? result == expected : result.size() == expected.size(),
            "the text changes in silence");
  }
  return uncut;
}

}  // namespace tessel::test
