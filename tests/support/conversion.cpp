/*
 * Runs the library's conversions on buffers of exactly the requested size and checks their reports
 * against what they touched. The buffer forms go through call(), which compares the result with
 * the marked output and takes the counts from the object's own global area; the stream forms move
 * single bytes through Pipes instead. piece() picks the library function, and in_pieces() repeats
 * it on the unread rest of a text. The area carries state from one piece to the next, so
 * in_pieces() resets it before it starts.
 */
#include "support/conversion.h"

#include <tesselcore/convert_xml.h>

#include <stdexcept>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

struct Pipes {
  std::string_view input;
  size_t room;
  std::string output;

  static sb4 read(void* context, ub1* byte) {
    std::string_view& input = static_cast<Pipes*>(context)->input;
    if (input.empty()) return 0;
    *byte = input.front();
    input.remove_prefix(1);
    return 1;
  }
  // Returns the room left after the byte, or -1 when there was none for it. With room for 2 bytes,
  // three calls give 1, 0 and -1, so 0 still means that the byte was taken.
  static sb4 write(void* context, const ub1* byte) {
    auto& pipes = *static_cast<Pipes*>(context);
    if (pipes.room == 0) return -1;
    pipes.output += static_cast<char>(*byte);
    return static_cast<sb4>(--pipes.room);
  }
};

// Built on first use and kept until the program exits, so a Conversion can hold pointers to its
// sets without owning them.
const Locale& shared_locale() {
  static const Locale locale;
  return locale;
}

}  // namespace

const std::vector<ub2>& convertible_sets() {
  static const std::vector<ub2> sets = [] {
    lxglo glo{};
    lxGetGloPtr(shared_locale().handle(), &glo);
    std::vector<ub2> ids;
    for (ub2 id = 1; id <= LX_CHARSET_ISO_2022_JP; ++id) {
      if (id != LX_CHARSET_COMMON_CODES && lxhci2h(id, &glo) != nullptr) ids.push_back(id);
    }
    return ids;
  }();
  return sets;
}

Conversion::Conversion(ub2 from, ub2 to)
    : glo_{},
      from_(from != 0 ? shared_locale().charset(from) : nullptr),
      to_(to != 0 ? shared_locale().charset(to) : nullptr) {
  lxGetGloPtr(shared_locale().handle(), &glo_);
}

Converted Conversion::call(std::string_view text, size_t room, const Call& call) {
  const ExactBuffer in(text);
  const ExactBuffer out(room);
  const size_t result = call(out.data(), in.data());
  // A 32-bit -1 arrives here widened to UINT32_MAX, so both values mean failure. Neither is a
  // length, and the check below must not see them.
  const bool failed = result == SIZE_MAX || result == UINT32_MAX;
  if (!failed) {
    const auto unwritten = static_cast<char>(ExactBuffer::kUnwritten);
    // With room 5 and result 3, bytes 3 and 4 must still hold kUnwritten. A stray byte of that
    // same value goes unnoticed.
    if (result > room || out.text().find_first_not_of(unwritten, result) != std::string::npos) {
      throw std::logic_error("the result is not what was written");
    }
  }
  return {out.text(failed ? 0 : result),
          results().lxlocerr,
          results().lxlocbrd,
          results().lxloccwr,
          results().lxlocwarn == LX_WARNING_REPLACED,
          failed};
}

Converted Conversion::whole(std::string_view text, size_t room) {
  return call(text, room, [&](ub1* out, const ub1* in) {
    return lxgcnv(out, to_, room, in, from_, text.size(), &glo_);
  });
}

Converted Conversion::xml(std::string_view text, size_t room) {
  return call(text, room, [&](ub1* out, const ub1* in) {
    return lxgXmlConv(out, to_, room, in, from_, text.size(), 0, &glo_);
  });
}

Converted Conversion::counted(std::string_view text, size_t room) {
  // The sizes are passed by address, as limits going in and counts coming out. Local copies keep
  // `limits` intact for the next call.
  size_t bytes = room;
  size_t characters = limits.destination;
  size_t read = text.size();
  size_t source_characters = limits.source;
  Converted converted = call(text, room, [&](ub1* out, const ub1* in) {
    return lxgcnvc(out, to_, &bytes, &characters, in, from_, &read, &source_characters, 0, 0,
                   &glo_);
  });
  converted.read = read;
  converted.characters = characters;
  return converted;
}

Converted Conversion::stream(std::string_view text, size_t room, ub1 mode) {
  Pipes pipes{text, room};
  const sb8 written = lxgstm(Pipes::write, lxhh2ci(to_, &glo_), Pipes::read, lxhh2ci(from_, &glo_),
                             &glo_, &pipes, mode);
  // A negative result becomes a huge size_t and throws here too, so what is returned has `failed`
  // unset.
  if (static_cast<size_t>(written) != pipes.output.size()) throw std::logic_error("miscounted");
  return {pipes.output, results().lxlocerr, text.size() - pipes.input.size(), 0,
          results().lxlocwarn == LX_WARNING_REPLACED};
}

Converted Conversion::piece(PieceForm form, std::string_view text, size_t room, ub2 mode) {
  if (form == kStream) return stream(text, room, LXG_STREAM_BYTES);
  if (form == kStreamOfCharacters) return stream(text, room, LXG_STREAM_CHARACTERS);
  size_t read = 0;
  Limits used = limits;
  Converted converted = call(text, room, [&](ub1* out, const ub1* in) {
    // lxgcvp alone wants the whole units of a UTF16 source at even addresses.
    const bool odd = form == kPlain && from_ != nullptr &&
                     lxhh2ci(from_, &glo_) == LX_CHARSET_UTF16 && state().lxgstslen % 2 != 0;
    // With an odd lxgstslen the text starts at offset 1: its first byte completes the unit begun
    // earlier, and the next whole unit starts at offset 2. The padding goes in front, so the text
    // still ends where the buffer does.
    const ExactBuffer shifted(std::string(odd ? 1 : 0, '\0').append(text));
    in = shifted.data() + (odd ? 1 : 0);
    const ub1* next = in;
    ub4 length = text.size();
    size_t written = 0;
    if (form == kPlain) {
      written = lxgcvp(out, to_, room, &next, from_, &length, mode, &glo_);
      read = text.size() - length;
    } else if (form == kCounted) {
      ub4 bytes = room;
      written = lxgcvpc(out, to_, &bytes, &used.destination, &next, from_, &length, &used.source,
                        mode, 0, &glo_);
      // Here `length` comes back as the bytes read, whereas lxgcvp leaves the bytes still unread
      // in it. After a failure the pointer tells instead.
      read = written != UINT32_MAX ? length : next - in;
    } else {
      size_t left = text.size();
      written = lxgXmlPcnv(out, to_, room, &next, from_, &left, mode, &glo_);
      read = text.size() - left;
    }
    if (next != in + read) throw std::logic_error("the pointer and the length disagree");
    return written;
  });
  converted.read = read;
  if (form == kCounted) converted.characters = used.destination;
  return converted;
}

std::string Conversion::in_pieces(PieceForm form, std::string_view text, size_t piece_size,
                                  size_t room) {
  lxgcvp_init(&glo_);
  std::string output;
  for (size_t offered = piece_size;;) {
    const bool last = offered >= text.size();
    const Converted step =
        piece(form, text.substr(0, offered), room, last ? LXG_PIECE_LAST : LXG_PIECE_MORE);
    output += step.bytes;
    text.remove_prefix(step.read);
    const bool idle = step.bytes.empty() && step.read == 0;
    // A stream that has filled its output does not say whether there is more.
    const bool streams = form == kStream || form == kStreamOfCharacters;
    // The buffer forms are done once the last piece succeeds. A stream must also make one call
    // that neither reads nor writes.
    if (last && step.status == LX_STATUS_OK && (streams ? idle : true)) return output;

    // The XML form leaves a cut character, or half of a pair, to the caller.
    const bool wants_more = form == kXml && !last && step.status != LX_STATUS_OUTPUT_TOO_SMALL;
    // An idle call would repeat itself forever, even when the status merely asks for room, because
    // the room is the same each time.
    if (!wants_more && (idle || (step.status != 0 && step.status != LX_STATUS_OUTPUT_TOO_SMALL))) {
      throw std::runtime_error("stuck with status " + std::to_string(step.status) + " in form " +
                               std::to_string(form) + ", room " + std::to_string(room));
    }
    // With pieces of 3 and 2 bytes read, a cut character gets its 1 leftover byte and 3 new ones,
    // 4 in all; otherwise 3 are offered. The maximum keeps bytes that were offered before from
    // being withdrawn.
    offered =
        wants_more ? offered - step.read + piece_size : std::max(offered - step.read, piece_size);
  }
}

}  // namespace tessel::test
