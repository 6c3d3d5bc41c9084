// One loop for each pair of a reader and a writer. A reader gives the first character of a text, or
// a value that is not ordinary. A writer returns the width of a unit's character, or 0 if it has
// none, and may scribble on LX_MAX_CHARACTER_BYTES.
#include "convert/short_text.h"

#include "convert/batch.h"
#include "convert/processor.h"

namespace tessel::convert {
namespace {

using text::Cesu8Codec;

// Each character takes at least one byte of source, so this also bounds the number of characters
// and thereby the buffer in convert_all.
constexpr size_t kLongestShortText = 32;

// Only the lead byte and the length left are checked here. A stray trail byte, a lead of four
// bytes or a cut character is undecided, and what the decoders make of bad trail bytes is judged
// by is_ordinary.
constexpr auto kReadUtf8 = [](ByteSpan text) {
  if (text[0] < 0x80) return Decoded{text[0], 1};
  if (text[0] < 0xE0) {
    return text[0] >= 0xC0 && text.size() >= 2 ? Decoded{Cesu8Codec::decode_two(text.data()), 2}
                                               : kUndecided;
  }
  return text[0] < 0xF0 && text.size() >= 3 ? Decoded{Cesu8Codec::decode_three(text.data()), 3}
                                            : kUndecided;
};

constexpr auto kWriteUtf8 = [](uint16_t unit, uint8_t* out) {
  return Cesu8Codec::store_unit(unit, out);
};

// Converts the whole text or nothing. An empty Run means that the destination has not been
// touched, whatever stopped the loop.
template <typename Read, typename Write>
Run convert_all(const Request& request, Read read, Write write) {
  // The buffers may overlap, and the source must stay as it is if this gives up.
  uint8_t bytes[kLongestShortText * kWidestOrdinaryCharacter + LX_MAX_CHARACTER_BYTES];
  const ByteSpan in = request.in;
  Run run;
  for (; run.read < in.size(); ++run.characters) {
    const Decoded next = read(in.subspan(run.read));
    if (!is_ordinary(next.value)) return {};
    // A writer may store more bytes than the width it returns. The next character overwrites the
    // excess, and the tail of the buffer takes it after the last one.
    const size_t width = write(next.value, bytes + run.written);
    if (width == 0) return {};
    run.read += next.width;
    run.written += width;
  }
  // Room is checked once, for the total. A text that does not fit is given up whole, even if its
  // first characters would have fitted.
  if (run.written > request.out.size()) return {};
  copy_bytes(request.out.data(), {bytes, run.written});
  return run;
}

template <typename Read>
Run convert_to_single_bytes(const Request& request, Read read) {
  const CharsetView set = request.to.set();
  return convert_all(request, read, [set, table = set.encode_table()](uint16_t unit, uint8_t* out) {
    *out = table.single_byte(unit);
    // The replacement byte is ambiguous: it stands for a missing character or for the one it
    // really encodes. If it is '?', U+003F passes and any other unit that yields '?' ends the
    // attempt.
    return *out != set.replacement_byte() || unit == set.unicode_of_byte(*out) ? 1 : 0;
  });
}

// Flattened, so that the table's bits are counted by the instruction.
template <typename Read>
[[gnu::target("popcnt"), gnu::flatten]] Run convert_to_short_codes(const Request& request,
                                                                   Read read) {
  const CharsetView set = request.to.set();
  if (set.has(locale::kCharsetWideTables | locale::kCharsetTabledUtf8)) return {};
  const locale::EncodeTable table = set.encode_table();
  // With 0 here, a set that is not ASCII-compatible has all its units looked up in the table.
  const unsigned end_of_ascii = set.has(locale::kCharsetAsciiCompatible) ? 0x80 : 0;
  return convert_all(request, read, [=](uint16_t unit, uint8_t* out) -> size_t {
    const uint32_t code = unit < end_of_ascii ? unit : table.short_code(unit);
    if (code > 0xFFFF) {
      // The code moves up one byte to come first in big-endian order: 0x8FB0A1 is stored as 8F B0
      // A1 00, and the last byte is excess.
      store_big<uint32_t>(out, code << 8);
      return 3;
    }
    if (code > 0xFF) {
      store_big<uint16_t>(out, code);
      return 2;
    }
    *out = code;
    // Code 0 means that the set lacks the character. U+0000 gives 0 as well in an ASCII-compatible
    // set, so a text that holds it is given up.
    return code != 0 ? 1 : 0;
  });
}

template <typename Read>
Run convert_to_units(const Request& request, Read read) {
  if (!is_aligned(request.to, request.out.data())) return {};
  const bool big = request.to.is(Form::kBigUtf16);
  return convert_all(request, read, [big](uint16_t unit, uint8_t* out) {
    // Units are held in little-endian order, so only the big-endian form is swapped.
    store<uint16_t>(out, big ? byte_swapped(unit) : unit);
    return kUnitSize;
  });
}

template <typename Read>
Run convert_with(const Request& request, Read read) {
  switch (request.to.form()) {
    case Form::kSingleByte: return convert_to_single_bytes(request, read);
    case Form::kTable:
      // The function called here is compiled for the popcnt instruction and must not run on a
      // processor without it.
      return has_shuffle_and_popcount() ? convert_to_short_codes(request, read) : Run{};
    case Form::kUtf8:
    case Form::kUtf8Halves: return convert_all(request, read, kWriteUtf8);
    case Form::kBigUtf16:
    case Form::kLittleUtf16: return convert_to_units(request, read);
    default: return {};
  }
}

Run convert_from_units(const Request& request) {
  // The reader loads two bytes without looking at how many are left, so an odd length has to be
  // turned down before the loop.
  if (request.in.size() % kUnitSize != 0 || !is_aligned(request.from, request.in.data())) return {};
  return convert_with(request, [big = request.from.is(Form::kBigUtf16)](ByteSpan text) {
    const auto unit = load<uint16_t>(text.data());
    return Decoded{big ? byte_swapped(unit) : unit, kUnitSize};
  });
}

}  // namespace

Run convert_short_text(const Request& request) {
  // A null destination, which asks for measuring in the bulk functions, is refused because the
  // result is copied there.
  if (request.in.size() > kLongestShortText || request.out.data() == nullptr) return {};
  switch (request.from.form()) {
    case Form::kSingleByte:
      return convert_with(request, [table = request.from.set().unicode_table()](ByteSpan text) {
        return Decoded{table[text[0]], 1};
      });
    case Form::kUtf8:
    case Form::kUtf8Halves: return convert_with(request, kReadUtf8);
    case Form::kBigUtf16:
    case Form::kLittleUtf16: return convert_from_units(request);
    default: return {};
  }
}

}  // namespace tessel::convert
