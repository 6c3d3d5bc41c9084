// One loop for each pair of a reader and a writer. A reader gives the first character of a text, or
// a value that is not ordinary. A writer stores a unit's character and returns its width, or 0 if
// there is none.
#include "convert/bulk/short_text.h"

#include "convert/bulk/batch.h"
#include "convert/bulk/processor.h"

namespace tessel::convert {
namespace {

constexpr size_t kLongestShortText = 32;
constexpr size_t kLongestInCodes = 128;
constexpr size_t kWidestCharacter = 3;  // of these writers

constexpr auto kReadUtf8 = [](ByteSpan text) { return text::read_short_utf8(text); };

constexpr auto kWriteUtf8 = [](uint16_t unit, uint8_t* out) { return utf8::store_unit(unit, out); };

// Whether the output can be written as it is made. If the loop then gives up, the source is intact,
// and whoever takes over writes the same bytes again.
bool can_write_directly(const Request& request) {
  const auto in = reinterpret_cast<uintptr_t>(request.in.data());
  const auto out = reinterpret_cast<uintptr_t>(request.out.data());
  const size_t most = request.in.size() * kWidestCharacter;
  return most <= request.out.size() && (out + most <= in || in + request.in.size() <= out);
}

// Flattened, since a call for each character would make the next one wait for its width.
template <typename Read, typename Write>
[[gnu::flatten]] Run convert_all(const Request& request, Read read, Write write) {
  uint8_t held_back[kLongestInCodes * kWidestCharacter];
  uint8_t* const bytes = can_write_directly(request) ? request.out.data() : held_back;
  uint8_t* out = bytes;
  const uint8_t* const end = request.in.data() + request.in.size();
  size_t characters = 0;
  for (const uint8_t* in = request.in.data(); in != end; ++characters) {
    const Decoded next = read(ByteSpan(in, end));
    if (!is_ordinary(next.value)) return {};
    const size_t width = write(next.value, out);
    if (width == 0) return {};
    in += next.width;
    out += width;
  }
  const Run run{request.in.size(), static_cast<size_t>(out - bytes), characters};
  if (bytes != held_back) return run;
  if (run.written > request.out.size()) return {};
  copy_bytes(request.out.data(), {bytes, run.written});
  return run;
}

template <typename Read>
Run convert_to_single_bytes(const Request& request, Read read) {
  const CharsetView set = request.to.set();
  return convert_all(request, read, [set, table = set.encode_table()](uint16_t unit, uint8_t* out) {
    const uint8_t byte = table.single_byte(unit);
    if (byte == set.replacement_byte() && unit != set.unicode_of_byte(byte)) return 0;
    *out = byte;
    return 1;
  });
}

// Flattened, so that the table's bits are counted by the instruction.
template <typename Read>
[[gnu::target("popcnt"), gnu::flatten]] Run convert_to_short_codes(const Request& request,
                                                                   Read read) {
  const CharsetView set = request.to.set();
  if (set.has(locale::kCharsetWideTables | locale::kCharsetTabledUtf8)) return {};
  const locale::EncodeTable table = set.encode_table();
  const unsigned end_of_ascii = set.has(locale::kCharsetAsciiCompatible) ? 0x80 : 0;
  return convert_all(request, read, [=](uint16_t unit, uint8_t* out) -> size_t {
    const uint32_t code = unit < end_of_ascii ? unit : table.short_code(unit);
    if (code > 0xFFFF) {
      *out = code >> 16;
      store_big<uint16_t>(out + 1, code);
      return 3;
    }
    if (code > 0xFF) {
      store_big<uint16_t>(out, code);
      return 2;
    }
    if (code == 0) return 0;
    *out = code;
    return 1;
  });
}

template <typename Read>
Run convert_to_units(const Request& request, Read read) {
  if (!is_aligned(request.to, request.out.data())) return {};
  const bool big = request.to.is(Form::kBigUtf16);
  return convert_all(request, read, [big](uint16_t unit, uint8_t* out) {
    store<uint16_t>(out, big ? byte_swapped(unit) : unit);
    return kUnitSize;
  });
}

template <typename Read>
Run convert_with(const Request& request, Read read) {
  switch (request.to.form()) {
    case Form::kSingleByte: return convert_to_single_bytes(request, read);
    case Form::kTable:
    case Form::kGb18030:
      return has_shuffle_and_popcount() ? convert_to_short_codes(request, read) : Run{};
    case Form::kUtf8:
    case Form::kUtf8Halves: return convert_all(request, read, kWriteUtf8);
    case Form::kBigUtf16:
    case Form::kLittleUtf16: return convert_to_units(request, read);
    default: return {};
  }
}

bool has_codes(Side side) { return side.is(Form::kTable) || side.is(Form::kGb18030); }

// The bulk loops are quick with ASCII at any length, but have more to prepare for codes.
bool is_short(const Request& request) {
  const ByteSpan in = request.in;
  if (in.size() <= kLongestShortText) return true;
  return (has_codes(request.to) || has_codes(request.from)) && in.size() <= kLongestInCodes &&
         (request.from.is_in_units() || _mm_movemask_epi8(load<__m128i>(in.data())) != 0);
}

// Codes of one and two bytes. A digit is no second byte, so those of four are left.
Run convert_from_codes(const Request& request) {
  const CharsetView set = request.from.set();
  if (set.has(locale::kCharsetTabledUtf8)) return {};
  return convert_with(request, [set](ByteSpan text) {
    const size_t width = set.lead_length(text[0]);
    if (width == 1) return Decoded{set.unicode_of_byte(text[0]), 1};
    if (width != 2 || text.size() < 2) return kUndecided;
    return Decoded{set.decode(text.data(), 2), 2};
  });
}

Run convert_from_units(const Request& request) {
  if (request.in.size() % kUnitSize != 0 || !is_aligned(request.from, request.in.data())) return {};
  return convert_with(request, [big = request.from.is(Form::kBigUtf16)](ByteSpan text) {
    const auto unit = load<uint16_t>(text.data());
    return Decoded{big ? byte_swapped(unit) : unit, kUnitSize};
  });
}

}  // namespace

Run convert_short_text(const Request& request) {
  if (!is_short(request) || request.out.data() == nullptr) return {};
  switch (request.from.form()) {
    case Form::kSingleByte:
      return convert_with(request, [table = request.from.set().unicode_table()](ByteSpan text) {
        return Decoded{table[text[0]], 1};
      });
    case Form::kTable:
    case Form::kGb18030: return convert_from_codes(request);
    case Form::kUtf8:
    case Form::kUtf8Halves: return convert_with(request, kReadUtf8);
    case Form::kBigUtf16:
    case Form::kLittleUtf16: return convert_from_units(request);
    default: return {};
  }
}

}  // namespace tessel::convert
