// Looking at the headers of a handle's objects; the banner; the system's error texts.
#include <tesselcore/locale.h>
#include <tesselcore/locale_diagnostics.h>
#include <tesselcore/wide_character.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "locale/handle/texts.h"
#include "locale/list/object_list.h"
#include "platform/system/error_text.h"

namespace tessel::locale {
namespace {

// Stands in for the caller's size in lxhdDumpHeaderFields when there is no buffer, so a request
// for the length alone is judged against 8192 bytes.
constexpr size_t kLongestDump = 8192;
constexpr size_t kBytesInALine = 16;

// By language id, from 1: the system's locale.
constexpr const char* lid_lntbl[] = {
    "en_US", "de", "fr", "fr_CA", "es",    "it", "nl", "sv", "no", "da", "su", "is",
    "el",    "pt", "tr", "pt_BR", "es_MX", "ru", "pl", "hu", "cz", "C",  "sk", "ca",
    "bg",    "ro", "C",  "iw",    "C",     "sh", "ar", "th", "ja", "ko", "zh", "zh_TW",
    "en",    "es", "C",  "C",     "de",    "C",  "C",  "C",  "lv", "C",
};

// Null for a set that the data does not know by the system's name for it.
const lxdcs* charset_of_messages(const platform::MessageLocale& locale, lxglo& glo) {
  // The system's name for the set is mapped to the library's own name first, because lxhchtoid is
  // given only the mapped one. Without a mapping there is nothing to look up.
  const char* name = lxhnamemap(locale.charset_name(), LX_MAP_FROM_IANA_CHARSET, &glo);
  return name == nullptr ? nullptr : lxhchtoid(name, std::strlen(name), &glo);
}

// As it is: nothing is loaded, and nothing is assumed about what the slot holds.
const lxdoh* header_of(const lxhnd& handle, ub4 type, lxglo& glo) {
  // A built-in set is fetched with object_in_slot and skips the range check below, which applies
  // to slots of the object list.
  if (type == LX_OBJECT_CHARSET && has_built_in_charset(handle)) {
    return static_cast<const lxdoh*>(object_in_slot(handle.charset_slot, type, glo));
  }
  ub2 slot = 0;
  if (type == LX_OBJECT_LANGUAGE) slot = handle.language_slot;
  if (type == LX_OBJECT_CHARSET) slot = handle.charset_slot;
  if (type == LX_OBJECT_SORT) slot = handle.sort_slot;
  // Any type other than the three above leaves the slot at 0, as does a handle without such an
  // object, and both give null. The upper bound has to be tested before peek_slot uses the number
  // as an index.
  if (slot == 0 || slot >= boot_of(glo).entry_count()) return nullptr;
  return static_cast<const lxdoh*>(peek_slot(object_list(glo), slot));
}

// Counts all that is printed, and keeps what fits.
class Printer {
 public:
  explicit Printer(std::span<char> out) : out_(out) {}

  size_t length() const { return length_; }

  [[gnu::format(printf, 2, 3)]] void print(const char* format, ...) {
    // Each call starts on the NUL that the last one left. With 10 bytes, printing 8 characters and
    // then 5 gives the second call 2 bytes: it stores one character and a NUL, and the length
    // becomes 13. From then on the rest is empty, so vsnprintf writes nothing and still returns
    // the full length.
    const std::span<char> rest = out_.subspan(std::min(length_, out_.size()));
    va_list arguments;
    va_start(arguments, format);
    length_ += static_cast<size_t>(std::vsnprintf(rest.data(), rest.size(), format, arguments));
    va_end(arguments);
  }

 private:
  std::span<char> out_;
  size_t length_ = 0;
};

// A full line takes 72 characters: 11 for the offset, 40 for the hex pairs and their gaps, 3
// before the text, 16 of text and 2 to end it. A short last line pads the hex part, so its text
// column still lines up.
void print_line(Printer& out, size_t offset, ByteSpan bytes) {
  out.print("%08zx:  ", offset);
  for (size_t i = 0; i < kBytesInALine; ++i) {
    if (i < bytes.size()) {
      out.print("%02x", bytes[i]);
    } else {
      out.print("  ");
    }
    if (i % 2 == 1) out.print(" ");
  }
  out.print("  |");
  for (const uint8_t byte : bytes) out.print("%c", byte >= ' ' && byte <= '~' ? byte : '.');
  out.print("|\n");
}

// Returns the bytes that the text needs, with its NUL.
size_t print_header(std::span<char> buffer, ub4 type, const void* bytes, size_t length) {
  Printer out(buffer);
  out.print("\nInput buffer size=%zu, Header size=%zu, Object type=%u\n\n", length, sizeof(lxdoh),
            type);
  for (size_t offset = 0; offset < length; offset += kBytesInALine) {
    print_line(out, offset,
               byte_span(bytes, length).subspan(offset, std::min(kBytesInALine, length - offset)));
  }
  // Zeroed first, so that input shorter than a header shows zeros in the fields it does not reach.
  // Copying also means that the input needs no particular alignment.
  lxdoh header = {};
  copy_bytes(&header, byte_span(bytes, std::min(length, sizeof header)));
  out.print("\n\nOBJECT HEADER\n");
  const auto field = [&](const char* name, auto value) {
    // Two hex digits for each byte of the field, so a one-byte 5 prints as 0x05 and a two-byte 5
    // as 0x0005. The braces refuse to compile a field that could lose bits as unsigned.
    out.print("  %-20s: 0x%0*x\n", name, static_cast<int>(2 * sizeof value), unsigned{value});
  };
  field("lxhdohver", header.lxdohver);
  field("lxhdohrver", header.lxdohrver);
  field("lxhdohsiz", header.lxdohsiz);
  field("lxhdohvar", header.lxdohvar);
  field("lxhdoh4pd", header.lxdoh4pd);
  field("lxhdohotp", header.lxdohotp);
  field("lxhdohub2pad", header.lxdohub2pad);
  field("lxhdohnum", header.lxdohnum);
  field("lxhdohsea", header.lxdohsea);
  field("lxhdohplt", header.lxdohplt);
  out.print("  %-20s: %.*s\n", "lxhdohinf", static_cast<int>(sizeof header.lxdohinf),
            header.lxdohinf);
  field("lxhdohpad", header.lxdohpad);
  return out.length() + 1;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

size_t lxhdumpbufsz() { return sizeof(lxdoh); }

// A missing object is reported before a small buffer, and in both cases nothing is written to the
// output. The size to allow for is that of lxhdumpbufsz.
ub4 lxhddump(void* out, size_t size, ub4 type, const lxhnd* handle, lxglo* glo) {
  const lxdoh* header = header_of(*handle, type, *glo);
  if (header == nullptr) return LX_CHECK_NOT_LOADED;
  if (size < sizeof *header) return LX_CHECK_OUTPUT_TOO_SMALL;
  copy_bytes(out, byte_span(header, sizeof *header));
  return LX_CHECK_OK;
}

// The caller's check runs before any header is read, and a nonzero answer ends the validation with
// the type unset. After that, the type is stored before each comparison, so on a mismatch the
// caller learns what type the header really claims.
ub4 lxhdvld(ub2* type, lxhdcheckf check, const lxhnd* handle, lxglo* glo) {
  if (check != nullptr && check(object_list(*glo), sizeof(lxdoh), handle) != 0)
    return LX_CHECK_CALLBACK_FAILED;
  constexpr std::pair<ub4, ub4> kExpected[] = {{LX_OBJECT_CHARSET, LX_CHECK_NOT_A_CHARSET},
                                               {LX_OBJECT_LANGUAGE, LX_CHECK_NOT_A_LANGUAGE},
                                               {LX_OBJECT_SORT, LX_CHECK_NOT_A_SORT}};
  for (const auto& [expected, mismatch] : kExpected) {
    // A handle may have no sort, and that is not a failure. Leaving the loop here skips nothing
    // else, because the sort is the last entry; a new entry must go before it.
    if (expected == LX_OBJECT_SORT && handle->sort_slot == 0) break;
    const lxdoh* header = header_of(*handle, expected, *glo);
    if (header == nullptr) return LX_CHECK_NOT_LOADED;
    *type = header->lxdohotp;
    if (header->lxdohsea != kObjectSeal || header->lxdohotp != expected) return mismatch;
  }
  return LX_CHECK_OK;
}

ub4 lxhdDumpHeaderFields(char* out, ub2* size, ub4 type, const void* header, size_t length) {
  // The size is both input and output. It comes back as the bytes needed, or as the room if that
  // is smaller, which also keeps the value within the two bytes of the result. If the text is too
  // long, the buffer holds its beginning.
  const size_t room = out == nullptr ? kLongestDump : *size;
  const size_t needed = print_header({out, out == nullptr ? 0 : room}, type, header, length);
  *size = static_cast<ub2>(std::min(needed, room));
  return needed <= room ? LX_CHECK_OK : LX_CHECK_OUTPUT_TOO_SMALL;
}

ub4 lxhdVldDump(char* out, size_t* size, lxhdcheckf check, const lxhnd* handle, lxglo* glo) {
  ub2 type = 0;
  const ub4 verdict = lxhdvld(&type, check, handle, glo);
  // These verdicts leave no header to show. The later ones, the mismatches, are what the dump is
  // for, and the type then holds what lxhdvld read from the offending header.
  if (verdict <= LX_CHECK_NOT_LOADED) return verdict;
  const lxdoh* header = header_of(*handle, type, *glo);
  if (header == nullptr) return LX_CHECK_NOT_LOADED;
  const size_t room = *size;
  *size = print_header({}, type, header, sizeof *header);
  if (out == nullptr) return LX_CHECK_OK;
  if (room < *size) return LX_CHECK_OUTPUT_TOO_SMALL;
  print_header({out, room}, type, header, sizeof *header);
  return LX_CHECK_OK;
}

size_t lxpBanner(char* out, size_t size, const char* program, const char* first_year) {
  char version[LX_VERSION_BANNER_SIZE];
  lxvers(version, sizeof version);
  const auto print = [&](std::span<char> buffer) {
    Printer line(buffer);
    line.print("%s: %s. Since %s.\n", program, version, first_year);
    return line.length();
  };
  // The first pass only counts. The comparison is strict because the NUL needs a byte too: a line
  // of 30 characters needs a size of 31. Otherwise the result is 0 and the output is not touched.
  return print({}) < size ? print({out, size}) : 0;
}

boolean slxgmsg(sword error, void* out, size_t size, lxhnd* const* handle, lxglo* glo) {
  const size_t terminator = terminator_width(**handle);
  if (size < terminator) return false;
  // Id 1 is row 0, "en_US". An id of 0 wraps round to the largest size_t, fails the range test
  // below and so ends as "C", like an id past the table.
  const size_t row = lxhninfo(*handle, LX_ITEM_LANGUAGE_ID, glo) - size_t{1};
  const char* own = row < std::size(lid_lntbl) ? lid_lntbl[row] : "C";
  const lxdcs* charset = platform::MessageLocale::is_that_of_environment(own)
                             ? charset_of_messages(platform::MessageLocale(own), *glo)
                             : nullptr;
  // The handle's language is used only if it passes the environment test and its character set is
  // known to the data. Otherwise the text comes from "C" and is converted as ASCII, so the choice
  // of locale and the choice of conversion below must stay in step.
  const platform::MessageLocale messages(charset != nullptr ? own : "C");
  const std::string_view text = messages.error_text(error);
  if (text.empty()) return false;

  const MutableByteSpan buffer = mutable_byte_span(out, size);
  const MutableByteSpan room = buffer.first(size - terminator);
  const size_t length = charset != nullptr ? convert_bytes(room, charset_of(**handle, *glo),
                                                           byte_span(text), charset, *glo)
                                           : from_ascii(room, text, **handle, *glo);
  // The terminator was kept out of the room, so both indexes are inside the buffer. With a width
  // of 1 they name the same byte; with 2 they clear both bytes of the unit.
  buffer[length] = buffer[length + terminator - 1] = 0;
  return true;
}
