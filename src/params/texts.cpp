#include "params/texts.h"

#include <tesselcore/collation.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>
#include <tesselcore/text_string.h>
#include <tesselcore/unicode_text.h>

#include "base/integers.h"
#include "text/utf16_adapter.h"
#include "text/writer.h"

namespace tessel::params {
namespace {

constexpr size_t kMostBytesInUnit = 3;

std::span<const lxuchar> units_of(const void* text) {
  const auto* units = static_cast<const lxuchar*>(text);
  return {units, lxuStrLen(nullptr, units)};
}

size_t room_for_bytes(std::span<const lxuchar> units) {
  return units.size() * kMostBytesInUnit + 1;
}

// Terminates its output, and returns its length.
size_t convert(std::span<const lxuchar> units, uint8_t* out) {
  const size_t length = text::units_to_utf8(units, {out, room_for_bytes(units)}).length;
  out[length] = 0;
  return length;
}

int compare(const lrmctx& context, ByteSpan a, ByteSpan b, Case letter_case, ub4 flags) {
  const lxhnd& language = *context.language;
  const bool ignores_case = letter_case == Case::kIgnored;
  // lxpmclo() knows only the letters of ASCII.
  const locale::CharsetTraits set = locale::text_traits(language);
  if (!set.compares_bytes() || !set.is_ascii_based()) {
    flags |= LX_TEXT_NUL_ENDED | (ignores_case ? LX_COMPARE_IGNORE_CASE : 0);
    return lxsCmpStr(a.data(), a.size(), b.data(), b.size(), flags, &language, context.glo);
  }
  if (!ignores_case) return as_text(a).compare(as_text(b));
  const int order = lxpmclo(a.data(), b.data(), std::min(a.size(), b.size()));
  return order != 0 ? order : order_of(a.size(), b.size());
}

int compare_units(const lrmctx& context, const void* a, const void* b, Case letter_case,
                  ub4 most_units = UINT32_MAX) {
  return lxuCmpBinStr(&context.utf16_language, static_cast<const lxuchar*>(a),
                      static_cast<const lxuchar*>(b), most_units,
                      letter_case == Case::kIgnored ? LXU_IGNORE_CASE : 0);
}

}  // namespace

bool same(const lrmctx& context, ByteSpan a, ByteSpan b, Case letter_case) {
  return compare(context, a, b, letter_case, LX_COMPARE_BINARY) == 0;
}

bool same_or_absent(const lrmctx& context, const char* a, const char* b, Case letter_case) {
  if (a == nullptr || b == nullptr) return a == b;
  return same(context, bytes_of(context, a), bytes_of(context, b), letter_case);
}

int order_defined(const lrmctx& context, const void* a, const void* b, Case letter_case) {
  if (context.utf16 != 0) return compare_units(context, a, b, letter_case);
  return compare(context, bytes_of(context, a), bytes_of(context, b), letter_case, 0);
}

std::string_view Alphabet::to_basic(ByteSpan text, Room& room) const {
  if (is_ascii_) return as_text(text);
  size_t count = 0;
  const bool is_whole = for_each_character(text, [&](ByteSpan character) {
    if (count < room.size()) room[count] = basic(character);
    ++count;
  });
  if (is_whole && count <= room.size()) return {room.data(), count};
  return {&kOther, 1};
}

std::optional<Alphabet::Halves> Alphabet::split(ByteSpan text, char separator) const {
  text::Reader reader(charset_.encoding(), text);
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    if (basic(character) == separator) {
      return Halves{reader.passed(), reader.rest().subspan(character.size())};
    }
  }
  return std::nullopt;
}

bool TextBuilder::make_room(size_t bytes) {
  failed_ = failed_ || !bytes_.reserve(bytes_.size() + bytes);
  return !failed_;
}

void TextBuilder::put(ByteSpan character) {
  const size_t room = character.size() + 1;
  if (character.empty() || !make_room(room)) return;
  text::TextWriter writer(bytes_.end(), room, alphabet_.charset().shift_bytes(), shifted_);
  writer.put(character);
  shifted_ = writer.shifted();
  failed_ = !bytes_.resize(bytes_.size() + writer.size());
}

void TextBuilder::put_ascii(std::string_view text) {
  for (const char c : text) put(alphabet_.native(c));
}

void TextBuilder::put_text(ByteSpan text) {
  alphabet_.for_each_character(text, [this](ByteSpan character) { put(character); });
}

std::optional<ByteSpan> TextBuilder::finish() {
  const size_t terminator = alphabet_.charset().nul_width();
  if (!make_room(1 + terminator)) return std::nullopt;
  text::TextWriter writer(bytes_.end(), 1 + terminator, alphabet_.charset().shift_bytes(),
                          shifted_);
  writer.terminate(terminator);
  return ByteSpan(bytes_.data(), bytes_.size() + writer.size() - terminator);
}

ByteText::ByteText(const lrmctx& context, const void* text)
    : chars_(static_cast<const char*>(text)) {
  if (context.utf16 == 0 || text == nullptr) return;
  const std::span<const lxuchar> units = units_of(text);
  // A second zero byte ends it under any language that the caller may set later.
  failed_ = !converted_.resize(room_for_bytes(units) + 2);
  chars_ = failed_ ? nullptr : chars_of(converted_);
  if (!failed_) store<uint16_t>(&converted_[convert(units, converted_.data()) + 1], 0);
}

ShownName::ShownName(const lrmctx& context, const lrmdefinition& definition)
    : chars_(static_cast<const char*>(definition.name)) {
  if (context.utf16 == 0 || chars_ == nullptr) return;
  std::ranges::fill(converted_, 0);
  text::units_to_utf8(units_of(definition.name), {converted_, kLongestArgument});
  chars_ = chars_of(converted_);
}

// Arguments and settings are whatever bytes the user chose, so this takes the converter that
// checks.
bool UnitText::assign(const lrmctx& context, ByteSpan text) {
  const lxcsobj* utf8 = lxhci2h(LX_CHARSET_UTF8, context.glo);
  if (utf8 == nullptr || !units_.resize(text.size() + 1)) return false;
  const size_t length =
      lxgt2u(units_.data(), units_.size(), text.data(), utf8, text.size(), 0, context.glo);
  units_[length] = 0;
  units_.truncate(length + 1);
  return true;
}

bool Matcher::matches(const void* defined, bool start_only) const {
  if (context_.utf16 != 0) {
    const ub4 most_units = start_only ? units_.length() : UINT32_MAX;
    return compare_units(context_, defined, units_.units(), case_, most_units) == 0;
  }
  const ByteSpan whole = bytes_of(context_, defined);
  const ByteSpan part = start_only ? text::prefix(whole, text_.size()) : whole;
  return same(context_, part, text_, case_);
}

}  // namespace tessel::params

using namespace tessel;
using namespace tessel::params;

sword lrmpu16to8(lrmhandle* handle, const lxuchar* terminated, char** text, size_t* length) {
  const lrmctx* context = owner_of(handle);
  if (context == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  const std::span<const lxuchar> units = units_of(terminated);
  *text = static_cast<char*>(allocate(*context, room_for_bytes(units)));
  if (*text == nullptr) return LRM_ERROR_OUT_OF_MEMORY;
  *length = convert(units, reinterpret_cast<uint8_t*>(*text));
  return 0;
}

sword lrmpu8to16(lrmhandle* handle, const char* text, void** block, lxuchar** units,
                 size_t* length) {
  const lrmctx* context = owner_of(handle);
  if (context == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  const ByteSpan bytes = bytes_of(*context, text);
  UnitText converted;
  if (!converted.assign(*context, bytes)) return LRM_ERROR_OUT_OF_MEMORY;
  *length = converted.length();
  if (*units == nullptr) {
    *block = allocate(*context, (*length + 1) * sizeof(lxuchar));
    if (*block == nullptr) return LRM_ERROR_OUT_OF_MEMORY;
    *units = static_cast<lxuchar*>(*block);
  }
  std::copy_n(converted.units(), *length + 1, *units);
  return 0;
}

void lrmpufree(lrmhandle* handle, void* block) {
  if (const lrmctx* context = owner_of(handle)) deallocate(*context, block);
}
