// The Canadian French sort in code. Its key is the letters, their accents from the last to the
// first, their cases, and then the place and the rank of each other character.
#include <array>

#include "base/ascii.h"
#include "collation/coded/keys.h"
#include "text/charset.h"
#include "text/outcome.h"

namespace tessel::collation::coded {
namespace {

struct Weights {
  uint8_t letter;  // 0: it has only a rank
  uint8_t accent;
  uint8_t form;
  uint8_t rank;
};

constexpr uint8_t kNoAccent = 15;
enum Form : uint8_t { kSmall = 7, kRaised = 9, kCapital = 10 };

// Of the letters from E0 on, and of their capitals from C0 on.
constexpr char kBaseLetters[] = "aaaaaaaceeeeiiiidnooooo ouuuuyty";
constexpr uint8_t kAccents[] = {19, 18, 20, 23, 22, 21, 17, 25, 19, 18, 20, 22, 19, 18, 20, 22,
                                16, 23, 19, 18, 20, 23, 22, 0,  24, 19, 18, 20, 22, 18, 16, 22};

// ã has the form of a capital, and stored keys depend on that.
constexpr std::pair<uint8_t, Weights> kIrregular[] = {
    {0xA0, {' ', kNoAccent, kSmall}},  {0xAA, {'a', 16, kRaised}},
    {0xBA, {'o', 16, kRaised}},        {0xB2, {'2', kNoAccent, kRaised}},
    {0xB3, {'3', kNoAccent, kRaised}}, {0xB9, {'1', kNoAccent, kRaised}},
    {0xBC, {'0', 20, kSmall}},         {0xBD, {'0', 22, kSmall}},
    {0xBE, {'0', 24, kSmall}},         {0xDF, {'s', 17, kSmall}},
    {0xE3, {'a', 23, kCapital}}};

constexpr std::pair<uint8_t, uint8_t> kRanks[] = {
    {0x20, 32}, {0x21, 40}, {0x22, 56},  {0x23, 82}, {0x24, 76}, {0x25, 83}, {0x26, 81}, {0x27, 53},
    {0x28, 61}, {0x29, 62}, {0x2A, 79},  {0x2B, 85}, {0x2C, 37}, {0x2D, 36}, {0x2E, 45}, {0x2F, 44},
    {0x3A, 39}, {0x3B, 38}, {0x3C, 91},  {0x3D, 93}, {0x3E, 95}, {0x3F, 42}, {0x40, 73}, {0x5B, 65},
    {0x5C, 80}, {0x5D, 66}, {0x5E, 48},  {0x5F, 33}, {0x60, 47}, {0x7B, 67}, {0x7C, 97}, {0x7D, 68},
    {0x7E, 50}, {0xA1, 41}, {0xA2, 75},  {0xA3, 77}, {0xA4, 74}, {0xA5, 78}, {0xA6, 98}, {0xA7, 69},
    {0xA8, 49}, {0xA9, 71}, {0xAB, 59},  {0xAC, 96}, {0xAD, 35}, {0xAE, 72}, {0xAF, 34}, {0xB0, 99},
    {0xB1, 87}, {0xB4, 46}, {0xB5, 100}, {0xB6, 70}, {0xB7, 51}, {0xB8, 52}, {0xBB, 60}, {0xBF, 43},
    {0xD7, 89}, {0xF7, 88}};

constexpr auto kWeights = [] {
  std::array<Weights, 256> table{};
  for (uint8_t byte = '0'; byte <= 'z'; ++byte) {
    if (!ascii::is_letter_or_digit(byte)) continue;
    table[byte] = {ascii::to_lower(byte), kNoAccent, ascii::is_upper(byte) ? kCapital : kSmall};
  }
  for (size_t index = 0; index < std::size(kAccents); ++index) {
    const auto letter = static_cast<uint8_t>(kBaseLetters[index]);
    table[0xC0 + index] = {letter, kAccents[index], kCapital};
    table[0xE0 + index] = {letter, kAccents[index], kSmall};
  }
  for (const auto& [byte, weights] : kIrregular) table[byte] = weights;
  for (const auto& [byte, rank] : kRanks) table[byte] = {.rank = rank};
  return table;
}();

void write_key(uint8_t* out, ByteSpan text, size_t letters) {
  uint8_t* others = out + 3 * letters;
  size_t index = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    const Weights weights = kWeights[text[at]];
    if (weights.letter == 0) {
      *others++ = static_cast<uint8_t>(at + 1);
      *others++ = weights.rank;
      continue;
    }
    out[index] = weights.letter;
    out[2 * letters - 1 - index] = weights.accent;
    out[2 * letters + index] = weights.form;
    ++index;
  }
}

constexpr KeyedSort kCanadian = {lxsmdcf, 3, 0, KeyedSort::Tie::kNothing};

}  // namespace

// The letters are followed by an accent, which is below them all. A key without letters starts with
// the place 1.
ByteSpan canadian_letters(ByteSpan key) {
  return {key.begin(), std::ranges::find_if(key, [](uint8_t byte) { return byte < ' '; })};
}

}  // namespace tessel::collation::coded

using namespace tessel;
using namespace tessel::collation::coded;

size_t lxsmdcf(void* out, size_t size, const void* text, size_t length, const lxhnd* handle,
               lxglo* glo) {
  ByteSpan bytes = byte_span(text, length);
  Scratch converted;
  if (!convert(bytes, LX_CHARSET_ISO_8859_1, 1, converted, *handle, *glo) || bytes.empty())
    return 0;
  const size_t letters =
      std::ranges::count_if(bytes, [](uint8_t byte) { return kWeights[byte].letter != 0; });
  const size_t key_size = 2 * bytes.size() + letters;
  if (key_size > size) return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  write_key(static_cast<uint8_t*>(out), bytes, letters);
  text::note_bytes_read(*glo, bytes.size());
  return key_size;
}

sb4 lxscdcf(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 ignore_case,
            ub4 nul_ended, lxglo* glo) {
  return compare<kCanadian>(cursor1, length1, cursor2, length2, ignore_case, nul_ended, glo);
}
