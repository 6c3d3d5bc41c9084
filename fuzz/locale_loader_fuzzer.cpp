// Damages one real data file, native or big-endian EBCDIC, and then uses what the loader accepts.
// The input picks the file, cuts it, and lists the bytes to change.
#include <tesselcore/collation_match.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/normalization.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/text.h>

#include <cstring>
#include <ctime>

#include "support/fuzz_input.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

// Puts a damaged copy in place of one data file, builds a locale in a private area and runs items,
// names, conversions, sort keys and matching on it. Each row pairs a file with the locale, and
// where needed the sort, to use while that file is damaged. Most results are ignored, since
// damaged data may give odd answers; what counts is staying within bounds and giving back the
// loader's blocks. The folder serves all inputs, so the sound file is written back at the end.
constexpr struct {
  const char* file;
  const char* locale;
  const char* sort = "BINARY_AI";
} kTargets[] = {
    {"lx1boot", "GERMAN_FRANCE.AL32UTF8"},
    {"lx00002", "GERMAN"},
    {"lx10003", "GERMAN"},
    {"lx2001f", ".ISO-8859-1"},
    {"lx20340", ".SHIFT-JIS"},
    {"lx2033e", ".EUC-JP"},
    {"lx20343", ".IBM930"},
    {"lx20364", ".BIG5-HKSCS"},
    {"lx20369", ".AL32UTF8"},
    {"lx207d0", ".AL16UTF16"},
    {"lx40001", ""},
    {"lx40002", ""},
    {"lx40003", ""},
    {"lx40004", ""},
    {"lx40005", ""},
    {"lx40006", ""},
    {"lx40007", ""},
    {"lx40011", ".AL32UTF8"},
    {"lx40010", ".AL32UTF8"},
    {"lx80001", ".AL32UTF8"},
    {"lx20048", "ARABIC.IBM420"},
    {"lx20356", ".GB18030"},
    {"lx20367", ".UTF8"},
    {"lx20368", ".UTFE"},
    {"lx3000f", ".ISO-8859-9", "TURKISH"},
    {"lx30014", ".AL32UTF8", "HUNGARIAN"},
    {"lx30029", ".ISO-8859-1", "GERMAN_DIN"},
    {"lx30044", ".AL32UTF8", "GENERIC_BASELETTER"},
    {"lx30049", ".AL32UTF8", "MULTILINGUAL_THAI"},
    {"lx3004a", ".AL16UTF16", "MULTILINGUAL_KOREAN"},
    {"lx3004b", ".AL32UTF8", "MULTILINGUAL_JAPANESE"},
    {"lx30069", ".AL32UTF8", "UCA1400_TSPANISH"},
    {"lx3006c", ".AL32UTF8", "UCA1400_JAPANESE"},
    {"lx300ca", ".SHIFT-JIS", "CODED_JAPANESE"},
};

// Most of what the loader reads lies near the start of a file, so most changes fall there.
std::string damaged(std::string bytes, FuzzInput& input) {
  // Only a first byte of 1 cuts, and the cut stops one byte short of the whole: taking 6000 from
  // 5000 bytes leaves 1, so the remainder below never divides by zero. The file must not be empty
  // to begin with.
  bytes.resize(bytes.size() -
               std::min<size_t>(bytes.size() - 1, input.byte() == 1 ? input.value<uint16_t>() : 0));
  while (!input.empty()) {
    // reach runs from 128 bytes to 1 MiB: a byte of 16 gives 128 << 2 = 512, so the change falls
    // in the first 512 bytes, or anywhere in a shorter file.
    const size_t reach = size_t{128} << input.byte() % 14;
    const size_t place = input.value<uint32_t>() % std::min(reach, bytes.size());
    bytes[place] = static_cast<char>(input.byte());
  }
  return bytes;
}

void read_items(lxhnd* handle, lxglo* glo) {
  const ExactBuffer out(120);
  for (ub4 item = 0; item <= LX_ITEM_MONTHS_IN_YEAR; ++item) {
    lxhlinfo(handle, item, out.data(), out.size(), glo);
    lxhninfo(handle, item, glo);
    for (const std::string_view key : {"", "GERMAN", "UTF8", "EUR", "amp"}) {
      // Set to 0 anew for each key, since lxhnlsdata gets its address and could change it.
      sb4 index = 0;
      lxhnlsdata(out.data(), out.size(), item, key.data(), key.size(), &index, handle, glo);
    }
  }
  const tm time = {};
  // The literal's own NUL follows the written one, so the format ends in two zero bytes and has an
  // end in two-byte units too.
  lxhsftime(out.data(), out.size(), "%c %x %B\0", &time, handle, glo);
}

void read_names(lxglo* glo) {
  const ExactBuffer out(LX_MAPPED_LOCALE_SIZE);
  for (const char* name : {"de", "de_AT", "DEU", "GERMAN", "FRANCE", "UTF-8", "UTF8"}) {
    for (ub4 mode = 0; mode <= LX_MAP_TO_ISO_LOCALE; ++mode) {
      const char* mapped = lxhnmap(name, out.chars(), mode, glo);
      // No answer is acceptable; a name given back must end within 2 * 255 = 510 bytes.
      FUZZ_CHECK(mapped == nullptr || std::string_view(mapped).size() <= UINT8_MAX * 2);
    }
    lxhdab2f_f2ab(out.chars(), name, out.size(), LX_NAME_TO_ABBREVIATION, glo);
    lxdsupsn("AL32UTF8", name, glo);
    lxIsValidDatabaseCharacterSet(name, glo);
  }
}

// Takes one text into the handle's character set and back, then folds, decomposes and composes it.
// After the first conversion each step reads bytes and overwrites out, so none works on the result
// of another.
void convert_text(lxhnd* handle, lxglo* glo) {
  constexpr std::u16string_view kText = u"aÄßΣ日本語ｱ€𠄌ǆ\u0323\U0001D15E\U00011099\U000110BA";
  const ExactBuffer bytes(100);
  const lxdcs* charset = lxhdtchid(handle, glo);
  const size_t length =
      lxgu2t(bytes.data(), charset, bytes.size(), reinterpret_cast<const lxuchar*>(kText.data()),
             kText.size(), 0, glo);
  const ExactBuffer out(200);
  lxgt2u(out.as<lxuchar>(), out.size() / 2, bytes.data(), charset, length, 0, glo);
  lxsCnvCase(out.data(), out.size(), bytes.data(), length, LX_TEXT_RAW | LX_CASE_FOLD, handle, glo);
  sb4 position = 0;
  lxcsDeCompose(charset, out.data(), out.size(), bytes.data(), length, &position,
                LX_DECOMPOSE_COMPATIBILITY, glo);
  lxcsCompose2(charset, out.data(), out.size(), bytes.data(), length, glo);
}

void weigh_texts(lxhnd* handle, lxglo* glo) {
  constexpr std::string_view kTexts[] = {
      "Straße chico llave",      "STRASSE \u0301c\u0302h", "เก้า ฝ่าย",
      "한국 \u1100\u1161\u11A8", "かゝ がゞ ｶﾞー\u3099",   "İIıi ÄŐ-cs dzs",
      "𠄌\U0001D15E\uFDFA"};
  const lxdcs* charset = lxhdtchid(handle, glo);
  const lxdcs* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, glo);
  const ExactBuffer key(60);
  for (const std::string_view other : kTexts) {
    char room[200];
    const size_t length = lxgcnv(room, charset, sizeof room, other.data(), utf8, other.size(), glo);
    // A copy of just length bytes, so the calls below do not get the unused rest of room behind
    // the text.
    const ExactBuffer text(std::string_view(room, length));
    const size_t key_length =
        lxsStrCol(key.data(), key.size(), text.data(), text.size(), LX_KEY_FULL, handle, glo);
    const ExactBuffer next(key_length);
    lxsNextCol(next.data(), next.size(), key.data(), key_length, handle, glo);
    // Cuts fall every 3 bytes whatever the characters are, so a part may begin inside one: 8 bytes
    // give parts from 0, 3 and 6.
    for (size_t cut = 0; cut < text.size(); cut += 3) {
      const ExactBuffer part(text.text().substr(cut));
      lxsCmpStr(text.data(), text.size(), part.data(), part.size(), LX_COMPARE_LINGUISTIC, handle,
                glo);
      // Both start at zero, so the check below also holds if nothing matches and they are left
      // alone.
      ub4 offset = 0;
      ub4 matched = 0;
      lxpLinMatch(text.data(), text.size(), part.data(), part.size(), &offset, &matched, 0, handle,
                  lxpGetInternalCollationID(handle, LX_COLL_USING_NLS_SORT, glo), glo);
      FUZZ_CHECK(offset + matched <= text.size());
    }
    const ExactBuffer out(3 * text.size());
    for (const ub4 operation : {LX_CASE_UPPER, LX_CASE_LOWER, LX_CASE_BASE_LETTERS}) {
      lxsCnvCase(out.data(), out.size(), text.data(), text.size(), LX_TEXT_RAW | operation, handle,
                 glo);
    }
    // Takes the UTF-8 original and not the converted text, whatever set the handle has.
    lxsStrPrep(out.data(), out.size(), other.data(), other.size(), 0, 1, glo);
  }
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  static const DataFolder foreign(install_root() + "/../foreign_root");
  static const DataFolder folder;
  FuzzInput input(data, size);
  const auto& target = input.pick(kTargets);
  const std::string sound = folder.read(target.file);
  // damaged uses up the rest of the input, so the flag that chooses between the two forms of the
  // file is read before it runs.
  folder.write(target.file, damaged(input.flag() ? foreign.read(target.file) : sound, input));

  CountingLoader loader;
  {
    // The inner scope ends area before the live blocks are counted, and while loader, whose table
    // it was given, still exists.
    PrivateArea area(loader.table());
    // With a null handle there is nothing to use, and only the count of live blocks is checked.
    if (lxhnd* handle = area.build(target.locale)) {
      read_items(handle, area.glo());
      read_names(area.glo());
      convert_text(handle, area.glo());
      // Comes before weigh_texts, which compares and matches under the sort set in the handle.
      lxhlmod(handle, target.sort, std::strlen(target.sort), LX_ITEM_SORT, 0, 0, area.glo());
      weigh_texts(handle, area.glo());
    }
  }
  FUZZ_CHECK(loader.live_blocks() == 0);
  folder.write(target.file, sound);
  return 0;
}
