/*
 * Compares texts under one collation in two ways, directly and by their sort keys, so that a test
 * can hold one against the other. The constructor resolves the name to an id for the library and
 * to a kind, which decides how keys are understood here. entry() turns a key into a list of
 * numbers, its `place`, and by_keys() orders entries by it, which corresponds to compare() on the
 * texts.
 */
#include "support/key_order.h"

#include <tesselcore/collation.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/text_case.h>

#include <stdexcept>

#include "support/exact_buffer.h"

#include "support/sort_versions.h"

namespace tessel::test {
namespace {

bool has_flag(const SetLocale& locale, ub4 flags) { return (locale.handle()->flags & flags) != 0; }

bool has_bytes_in_order(const SetLocale& locale) {
  return locale.nul_width() == 2 || has_flag(locale, LX_HANDLE_SINGLE_BYTE | LX_HANDLE_UTF8_FAMILY);
}

KeyOrder::Kind kind_of(std::string_view name) {
  using Kind = KeyOrder::Kind;
  if (name.starts_with("BINARY")) return Kind::kBinary;
  if (name.starts_with("UCA")) return Kind::kUca;
  if (name.starts_with("CODE")) return Kind::kCoded;
  const bool multilingual = name.starts_with("MULTILINGUAL") || name.starts_with("GENERIC");
  // A name with none of these beginnings counts as monolingual.
  return multilingual ? Kind::kMultilingual : Kind::kMonolingual;
}

}  // namespace

// The id, the kind and the accent flag are computed from `name_`, so it must be declared before
// them in the class.
KeyOrder::KeyOrder(const SetLocale& locale, std::string_view name)
    : locale_(locale),
      name_(with_built_versions(name)),
      id_(lxGetCollationID(name_.data(), name_.size(), locale.glo())),
      kind_(kind_of(name_)),
      ignores_accents_(name_.ends_with("_AI")) {
  if (id_ == 0) throw std::runtime_error("no such collation: " + name_);
  const bool utfe = locale.charset() == locale.charset(LX_CHARSET_UTFE);
  if (kind_ == Kind::kMonolingual && !has_bytes_in_order(locale) && !utfe) {
    // Only what is expected changes here; `id_` still names the collation that was asked for.
    kind_ = Kind::kBinary;
    ignores_accents_ = false;
  }
}

int KeyOrder::compare(std::string_view a, std::string_view b) const {
  // The temporary buffers live until the end of the whole expression, so their pointers hold
  // during the call.
  const sb4 order = lxsCmpStr2(ExactBuffer(a).data(), a.size(), ExactBuffer(b).data(), b.size(), 0,
                               locale_.handle(), id_, locale_.glo());
  // Reduces the result to -1, 0 or 1, the values that by_keys() gives.
  return (order > 0) - (order < 0);
}

int KeyOrder::by_keys(const Entry& a, const Entry& b) {
  if (a.place == b.place) return 0;
  return a.place < b.place ? -1 : 1;
}

std::string KeyOrder::written_key(std::string_view text) const {
  const ExactBuffer out(126 * text.size() + 5);
  const size_t length = lxsStrCol2(out.data(), out.size(), ExactBuffer(text).data(), text.size(),
                                   LX_KEY_FULL, locale_.handle(), id_, locale_.glo());
  return out.text(length);
}

std::optional<std::string> KeyOrder::key_of(std::string_view text) const {
  std::string key = written_key(text);
  // The status is that of the call inside written_key(), so no other library call may come
  // between.
  return locale_.status() == LX_STATUS_OK ? std::optional(std::move(key)) : std::nullopt;
}

std::string KeyOrder::lowered(std::string_view text) const {
  const ExactBuffer out(2 * text.size() + 2);
  return out.text(lxsCnvCase2(out.data(), out.size(), text.data(), text.size(),
                              LX_CASE_LOWER | LX_TEXT_RAW, locale_.handle(), LX_COLL_BINARY,
                              locale_.glo()));
}

// Where this holds, entry() orders by character codes instead of key bytes.
bool KeyOrder::puts_shorter_characters_first() const {
  if (kind_ != Kind::kBinary) return false;
  return ignores_accents_ ? locale_.shift_sensitive() : !has_bytes_in_order(locale_);
}

std::vector<ub4> KeyOrder::codes_of(std::string_view text) const {
  // Damaged double-byte characters may have the codes of single bytes, and follow them all the same
  // unless case is ignored.
  const ub4 double_byte = name_ == "BINARY_CI" ? 0 : 0x10000;
  std::vector<ub4> codes;
  lxmcur cursor;
  for (lxmcpen(text.data(), text.size(), &cursor, locale_.handle(), locale_.glo());
       !LXMCUR_AT_END(&cursor); lxmfwdx(&cursor, locale_.glo())) {
    // A code of 0x41 read in shifted mode becomes 0x10041 and so follows every unshifted code up
    // to 0xFFFF.
    codes.push_back(lxmc2wx(&cursor, locale_.glo()) + (cursor.shifted != 0 ? double_byte : 0));
  }
  return codes;
}

KeyOrder::Entry KeyOrder::entry(std::string text) const {
  Entry entry{std::move(text), {}};
  // Here the text is lowered before its key is made, so that texts which differ only in case get
  // the same place. The entry keeps the original text.
  const bool key_ignores_strength = kind_ == Kind::kCoded && name_.ends_with("_CI");
  const std::string key = written_key(key_ignores_strength ? lowered(entry.text) : entry.text);
  if (puts_shorter_characters_first()) {
    entry.place = codes_of(key);
    return entry;
  }
  // Adding 1 leaves 0 free as an end mark below every key byte, so a key that begins another still
  // comes first when numbers follow it.
  for (const uint8_t byte : key) entry.place.push_back(byte + 1);
  if (is_named("CODED_THAI") || is_named("CODED_JAPANESE")) {
    lxmcur cursor;
    const size_t shifts =
        lxmcpen(entry.text.data(), entry.text.size(), &cursor, locale_.handle(), locale_.glo());
    // Between equal keys, the size of the text less `shifts` decides.
    entry.place.insert(entry.place.end(), {0, static_cast<ub4>(entry.text.size() - shifts)});
  }
  return entry;
}

std::string KeyOrder::next_key(const std::string& key) const {
  // The next key gets no more room than the given one has.
  const ExactBuffer out(key.size());
  const size_t length = lxsNextCol2(out.data(), out.size(), ExactBuffer(key).data(), key.size(),
                                    locale_.handle(), id_, locale_.glo());
  // An empty string stands for failure.
  return locale_.status() == LX_STATUS_OK ? out.text(length) : "";
}

bool KeyOrder::has_primary_weight(const std::string& key) const {
  if (key.empty()) return false;
  if (kind_ == Kind::kBinary || is_named("CODE_POINT")) return true;
  if (is_named("CODED_CANADIAN_FRENCH")) return key[0] != 1;  // the place of its first character
  const bool of_two_bytes = kind_ == Kind::kMultilingual || kind_ == Kind::kUca;
  // Where weights have two bytes, a key that starts with 0 and 5 has one, as the second byte
  // counts too; in the other kinds a first byte of 0 means none.
  return key[0] != 0 || (of_two_bytes && key.size() > 1 && key[1] != 0);
}

}  // namespace tessel::test
