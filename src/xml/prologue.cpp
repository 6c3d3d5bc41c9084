// The XML declaration: its first bytes tell the family of the encoding, which is enough to turn it
// into ASCII and parse it; the name that it declares must then agree with the family.
#include <tesselcore/locale_names.h>
#include <tesselcore/xml.h>

#include <algorithm>
#include <string_view>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "base/bytes.h"
#include "base/ebcdic.h"
#include "locale/format/charset.h"
#include "locale/handle/texts.h"

namespace tessel::xml {
namespace {

using namespace std::string_view_literals;

constexpr size_t kLongestNarrowed = 256;  // characters of a declaration that is not in ASCII
constexpr auto kEbcdicGreaterThan = static_cast<char>(ebcdic::from_ascii('>'));

// Takes a declaration in ASCII off the front of `rest_`, one method for each part; the first error
// ends the parse. Results are stored as they are read, so after an error the version may already
// be filled in, while `length` and LX_PROLOGUE_COMPLETE are set last.
class DeclarationParser {
 public:
  DeclarationParser(std::string_view text, lxXmlPrologue& result)
      : size_(text.size()), rest_(text), result_(result) {}

  sword parse() {
    if (!accept("<?xml")) return fail(LX_PROLOGUE_NO_DECLARATION);
    if (!skip_spaces()) return fail(LX_PROLOGUE_SYNTAX_ERROR);
    if (!accept("version")) return fail(LX_PROLOGUE_NO_VERSION);
    if (const sword error = version()) return error;

    // Blanks after a value are optional before "?>" but required before the next attribute, so it
    // is remembered whether there were some until it is known what follows.
    bool spaced = skip_spaces();
    if (accept("encoding")) {
      if (const sword error = spaced ? encoding() : LX_PROLOGUE_BAD_ENCODING) return error;
      spaced = skip_spaces();
    }
    if (accept("standalone")) {
      if (const sword error = spaced ? standalone() : LX_PROLOGUE_SYNTAX_ERROR) return error;
      skip_spaces();
    }
    if (!accept("?>")) return fail(LX_PROLOGUE_SYNTAX_ERROR);
    result_.flags |= LX_PROLOGUE_COMPLETE;
    // Counted in ASCII characters: `<?xml version="1.0"?>` gives 21. The callers turn this into
    // bytes of the whole text.
    result_.length = size_ - rest_.size();
    return LX_PROLOGUE_OK;
  }

 private:
  sword version() {
    if (!open_value()) return fail(LX_PROLOGUE_SYNTAX_ERROR);
    const std::string_view value = take_name("-._:");
    // `>=` keeps a byte for the terminator. This error does not go through fail(), as more text
    // would not make the value shorter.
    if (value.size() >= sizeof result_.version) return LX_PROLOGUE_BAD_VERSION;
    if (value.empty() || !accept(quote_)) return fail(LX_PROLOGUE_UNCLOSED_VALUE);
    result_.version_length = copy_terminated(result_.version, value);
    if (value == "1.0") result_.flags |= LX_PROLOGUE_VERSION_1_0;
    if (value == "1.1") result_.flags |= LX_PROLOGUE_VERSION_1_1;
    return LX_PROLOGUE_OK;
  }

  sword encoding() {
    if (!open_value()) return fail(LX_PROLOGUE_SYNTAX_ERROR);
    if (rest_.empty() || !ascii::is_letter(rest_[0])) {
      return fail(LX_PROLOGUE_ENCODING_WITHOUT_LETTER);
    }
    const std::string_view name = take_name("-._");
    if (name.size() >= sizeof result_.encoding) return LX_PROLOGUE_BAD_ENCODING;
    if (!accept(quote_)) return fail(LX_PROLOGUE_UNCLOSED_VALUE);
    result_.encoding_length = copy_terminated(result_.encoding, name);
    result_.flags |= LX_PROLOGUE_HAS_ENCODING;
    return LX_PROLOGUE_OK;
  }

  sword standalone() {
    if (!open_value()) return fail(LX_PROLOGUE_SYNTAX_ERROR);
    const bool yes = accept("yes");
    if (!yes && !accept("no")) return fail(LX_PROLOGUE_BAD_STANDALONE);
    if (!accept(quote_)) return fail(LX_PROLOGUE_UNCLOSED_VALUE);
    result_.flags |= LX_PROLOGUE_HAS_STANDALONE | (yes ? LX_PROLOGUE_STANDALONE_YES : 0);
    return LX_PROLOGUE_OK;
  }

  // Passes "=" and the opening quotation mark.
  bool open_value() {
    skip_spaces();
    if (!accept("=")) return false;
    skip_spaces();
    // Whatever is not an apostrophe makes the double quotation mark the expected one, so a value
    // without quotes is refused. The closing mark is compared with the same `quote_`.
    quote_ = rest_.starts_with('\'') ? "'" : "\"";
    return accept(quote_);
  }

  // Takes `word` off `rest_` or leaves `rest_` as it is. A failure also notes whether the rest is
  // a beginning of the word: with `stand` left, accept("standalone") sets `ran_out_`, and the
  // failure at "?>" that follows becomes LX_PROLOGUE_CUT instead of a syntax error. An empty rest
  // counts as a beginning too.
  bool accept(std::string_view word) {
    if (!rest_.starts_with(word)) {
      ran_out_ |= word.starts_with(rest_);
      return false;
    }
    rest_.remove_prefix(word.size());
    return true;
  }

  bool skip_spaces() {
    // In a text of nothing but blanks the search gives npos, which min() turns into the size.
    const size_t count = std::min(rest_.find_first_not_of(" \t\n\r"), rest_.size());
    rest_.remove_prefix(count);
    return count > 0;
  }

  // Letters, digits and `signs`.
  std::string_view take_name(std::string_view signs) {
    const auto belongs = [&](char c) {
      return ascii::is_letter_or_digit(c) || signs.find(c) != signs.npos;
    };
    const std::string_view name(rest_.begin(),
                                std::find_if_not(rest_.begin(), rest_.end(), belongs));
    rest_.remove_prefix(name.size());
    return name;
  }

  // What is missing may only be cut off.
  sword fail(sword error) const { return ran_out_ || rest_.empty() ? LX_PROLOGUE_CUT : error; }

  size_t size_;
  std::string_view rest_;
  std::string_view quote_;
  bool ran_out_ = false;
  lxXmlPrologue& result_;
};

struct Family {
  std::string_view signature;
  ub2 charset_id;
  bool is_mark;  // the signature is a byte-order mark, not the start of the declaration
  ub4 needed_flag = 0;
};

// No signature is the beginning of another, so at most one matches and the order has no effect.
// The `sv` is needed where a signature holds zero bytes: as a plain C string, the one that begins
// with a zero would be empty and match whatever text comes.
constexpr Family kFamilies[] = {
    {"<?x", LX_CHARSET_US7ASCII, false},
    {"\xEF\xBB\xBF", LX_CHARSET_AL32UTF8, true},
    {"\xFE\xFF", LX_CHARSET_AL16UTF16, true},
    {"\xFF\xFE", LX_CHARSET_AL16UTF16LE, true},
    {"\0<\0?\0x"sv, LX_CHARSET_AL16UTF16, false, LX_PROLOGUE_UNMARKED_UTF16},
    {"<\0?\0x\0"sv, LX_CHARSET_AL16UTF16LE, false, LX_PROLOGUE_UNMARKED_UTF16},
    {"\x4C\x6F\xA7", LX_CHARSET_IBM037, false},
    {"\x4C\x6F\xB7", LX_CHARSET_IBM930, false},
};

const Family* find_family(std::string_view text, ub4 flags) {
  for (const Family& family : kFamilies) {
    if (text.starts_with(family.signature) && (family.needed_flag & ~flags) == 0) return &family;
  }
  return nullptr;
}

// Narrows the units up to the first `>` and parses those. A unit above 0xFF before it is a syntax
// error; if there is no `>` within the first 256 units, the text counts as cut.
sword parse_utf16(std::string_view text, bool big_endian, lxXmlPrologue& result) {
  char narrow[kLongestNarrowed];
  for (size_t count = 0; count < std::min(text.size() / 2, kLongestNarrowed);) {
    const char* place = &text[2 * count];
    const uint16_t unit = big_endian ? load_big<uint16_t>(place) : load<uint16_t>(place);
    if (unit > 0xFF) return LX_PROLOGUE_SYNTAX_ERROR;
    narrow[count++] = static_cast<char>(unit);
    if (unit == '>') {
      const sword outcome = DeclarationParser({narrow, count}, result).parse();
      // The parser counted units of two bytes: 21 of them are 42 bytes. After an error the length
      // is still zero.
      result.length *= 2;
      return outcome;
    }
  }
  return LX_PROLOGUE_CUT;
}

sword parse_ebcdic(std::string_view text, ub2 charset_id, lxXmlPrologue& result, lxglo& glo) {
  const lxdcs* from = lxhci2h(charset_id, &glo);
  const lxdcs* to = lxhci2h(LX_CHARSET_US7ASCII, &glo);
  if (from == nullptr || to == nullptr) return LX_PROLOGUE_NO_EBCDIC_DATA;
  const size_t last = text.substr(0, kLongestNarrowed).find(kEbcdicGreaterThan);
  if (last == text.npos) return LX_PROLOGUE_CUT;
  char narrow[kLongestNarrowed];
  const size_t length = locale::convert_bytes(mutable_byte_span(narrow, sizeof narrow), to,
                                              byte_span(text.substr(0, last + 1)), from, glo);
  if (length == 0) return LX_PROLOGUE_CONVERSION_FAILED;
  // One byte must have become one character, or else the length that the parser finds in the ASCII
  // copy would not hold for `text`.
  if (length != last + 1) return LX_PROLOGUE_NOT_BYTE_FOR_BYTE;
  return DeclarationParser({narrow, length}, result).parse();
}

sword parse(std::string_view text, ub2 family, lxXmlPrologue& result, lxglo& glo) {
  switch (family) {
    case LX_CHARSET_AL16UTF16: return parse_utf16(text, true, result);
    case LX_CHARSET_AL16UTF16LE: return parse_utf16(text, false, result);
    case LX_CHARSET_IBM037:
    case LX_CHARSET_IBM930: return parse_ebcdic(text, family, result, glo);
    default: return DeclarationParser(text, result).parse();
  }
}

// The two families that stand for many sets, among which the declaration chooses.
bool is_open_family(ub2 family) {
  return family == LX_CHARSET_US7ASCII || family == LX_CHARSET_IBM037;
}

// An open family takes a known set that shares its base and is not marked as fixed-width. The
// others must be declared by their own set, with two exceptions: LX_CHARSET_UTF8 also agrees with
// the UTF-8 mark, and LX_CHARSET_UTF16 with either byte order of UTF-16.
bool agrees(ub2 family, ub2 declared, lxglo& glo) {
  if (is_open_family(family)) {
    const lxdcs* set = lxhci2h(declared, &glo);
    const bool ascii = family == LX_CHARSET_US7ASCII;
    return set != nullptr && !locale::CharsetView(set).has(locale::kCharsetFixedWidth) &&
           locale::CharsetView(set).has(ascii ? locale::kCharsetAsciiBased
                                              : locale::kCharsetEbcdicBased);
  }
  if (family == LX_CHARSET_AL32UTF8) return declared == family || declared == LX_CHARSET_UTF8;
  return declared == family || (family != LX_CHARSET_IBM930 && declared == LX_CHARSET_UTF16);
}

// Prefers the IANA name to the locale's own; two names are fixed here whatever the data says. A
// set without a name leaves an empty string.
void name_encoding(lxXmlPrologue& result, ub2 id, lxglo& glo) {
  const char* name = lxhid2name(LX_ITEM_CHARSET, id, &glo);
  const char* external = name == nullptr ? nullptr : lxhnamemap(name, LX_MAP_TO_IANA_CHARSET, &glo);
  if (external != nullptr) name = external;
  if (id == LX_CHARSET_AL32UTF8) name = "UTF-8";
  if (id == LX_CHARSET_AL16UTF16) name = "UTF-16";
  result.encoding_length = copy_terminated(result.encoding, name == nullptr ? "" : name);
}

sword settle_charset(lxXmlPrologue& result, ub2 family, bool fill_name, lxglo& glo) {
  ub2 id = is_open_family(family) ? ub2{LX_CHARSET_AL32UTF8} : family;
  if ((result.flags & LX_PROLOGUE_HAS_ENCODING) != 0) {
    const char* mapped = lxhnamemap(result.encoding, LX_MAP_FROM_IANA_CHARSET, &glo);
    // A name without a mapping is looked up as it stands, so the locale's own names work too. Zero
    // means that there is no such set, and the two errors tell whether a mapping was found.
    ub2 declared = lxhname2id(LX_ITEM_CHARSET, mapped != nullptr ? mapped : result.encoding, &glo);
    if (declared == 0) {
      return mapped != nullptr ? LX_PROLOGUE_UNKNOWN_MAPPED_ENCODING : LX_PROLOGUE_UNKNOWN_ENCODING;
    }
    // This name leaves the byte order to the mark, whichever set the data maps it to.
    if (ascii::equal_ignoring_case(result.encoding, "UTF-16")) declared = LX_CHARSET_UTF16;
    // What calls itself so is written in UTF-8, and not in the set of that name.
    if (ascii::equal_ignoring_case(result.encoding, "UTF8")) declared = LX_CHARSET_AL32UTF8;
    if (!agrees(family, declared, glo)) {
      // Here the first bytes settle the set, so a caller that asked for a name gets theirs in
      // place of the contradicted one. `charset_id` stays -1.
      if (fill_name && !is_open_family(family) && family != LX_CHARSET_IBM930) {
        name_encoding(result, family, glo);
      }
      return LX_PROLOGUE_ENCODING_CONTRADICTED;
    }
    // A closed family keeps its own id, which can be more exact than the name: after the mark FE
    // FF, `encoding="UTF-16"` still yields LX_CHARSET_AL16UTF16.
    if (is_open_family(family)) id = declared;
  } else if (fill_name) {
    name_encoding(result, id, glo);
  }
  // LX_PROLOGUE_HAS_ENCODING is left as it was, so that flag with an empty name means that UTF-8
  // was declared.
  if (!fill_name && (id == LX_CHARSET_AL32UTF8 || id == LX_CHARSET_UTF8)) {
    result.encoding_length = copy_terminated(result.encoding, "");
  }
  result.charset_id = static_cast<sb2>(id);
  return LX_PROLOGUE_OK;
}

}  // namespace
}  // namespace tessel::xml

using namespace tessel;
using namespace tessel::xml;

// Finds the family by the first bytes, parses the declaration and then settles the set. `prologue`
// must not be null: it is reset even before the arguments are checked, so its contents are defined
// after an error too.
sword lxXmlPrologueParser(const void* text, size_t length, ub4 flags, lxXmlPrologue* prologue,
                          lxglo* glo) {
  constexpr ub4 kKnownFlags = LX_PROLOGUE_FILL_ENCODING | LX_PROLOGUE_UNMARKED_UTF16;
  *prologue = {.charset_id = -1};
  if (text == nullptr || length < LX_PROLOGUE_LEAST_BYTES || (flags & ~kKnownFlags) != 0) {
    return LX_PROLOGUE_BAD_ARGUMENT;
  }
  const std::string_view document = as_text(byte_span(text, length));
  const Family* family = find_family(document, flags);
  if (family == nullptr) return LX_PROLOGUE_NO_DECLARATION;

  // The parser does not see the mark; its size is added to the length afterwards. Three bytes of
  // mark and a declaration of 21 make 24.
  const size_t mark = family->is_mark ? family->signature.size() : 0;
  if (const sword error = parse(document.substr(mark), family->charset_id, *prologue, *glo)) {
    // The first bytes tell something even without a declaration, as with a mark followed by
    // `<doc>`, so the family's set is reported along with the error.
    if (error == LX_PROLOGUE_NO_DECLARATION) {
      prologue->charset_id = static_cast<sb2>(family->charset_id);
    }
    return error;
  }
  prologue->length += mark;
  const bool fill_name = (flags & LX_PROLOGUE_FILL_ENCODING) != 0;
  return settle_charset(*prologue, family->charset_id, fill_name, *glo);
}
