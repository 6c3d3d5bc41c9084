// Each byte is judged together with the three before it, which tell whether it must be a
// continuation byte (Keiser and Lemire's idea, here with the comparisons that SSE2 has).
#include "text/utf8_runs.h"

#include <emmintrin.h>

#include "text/unicode_codecs.h"

namespace tessel::text {
namespace {

// A comparison gives -1 in the lanes where it holds.
using Bytes = int8_t __attribute__((vector_size(16)));

constexpr size_t kBlock = sizeof(Bytes);

// SSE2 compares signed bytes. With the top bit flipped they are in the order of unsigned ones.
constexpr int8_t ordered(uint8_t byte) { return static_cast<int8_t>(byte ^ 0x80); }
Bytes ordered(Bytes bytes) { return bytes ^ INT8_MIN; }

bool any(Bytes lanes) { return _mm_movemask_epi8(__m128i(lanes)) != 0; }

// The bytes that stand `kBack` places before those of `block`.
template <int kBack>
Bytes look_back(Bytes previous, Bytes block) {
  return Bytes(_mm_slli_si128(__m128i(block), kBack)) |
         Bytes(_mm_srli_si128(__m128i(previous), kBlock - kBack));
}

// Counts the lanes that hold in many blocks.
class LaneCounter {
 public:
  void add(Bytes lanes) {
    totals_ = _mm_add_epi64(totals_, _mm_sad_epu8(__m128i(-lanes), _mm_setzero_si128()));
  }
  size_t total() const { return totals_[0] + totals_[1]; }

 private:
  __m128i totals_ = _mm_setzero_si128();
};

// Second bytes that make their character overlong, a surrogate or too large, and the last two bytes
// of what may be a noncharacter: U+FDC0 to U+FDFF, and the last two of every 4096.
Bytes doubtful_values(Bytes block, Bytes back1, Bytes back2) {
  const Bytes below_a0 = block < ordered(0xA0);
  const Bytes below_90 = block < ordered(0x90);
  return ((back1 == ordered(0xE0)) & below_a0) | ((back1 == ordered(0xED)) & ~below_a0) |
         ((back1 == ordered(0xF0)) & below_90) | ((back1 == ordered(0xF4)) & ~below_90) |
         ((back1 == ordered(0xBF)) & (block > ordered(0xBD)) & (block < ordered(0xC0))) |
         ((back1 == ordered(0xB7)) & (back2 == ordered(0xEF)));
}

// The last character of the blocks that passed may reach beyond them, so it is given back.
Utf8Run without_last_character(Utf8Run run, ByteSpan text) {
  if (run.bytes == 0 || text[run.bytes - 1] < 0x80) return run;
  do {
    --run.bytes;
  } while (is_continuation(text[run.bytes]));
  --run.characters;
  if (text[run.bytes] >= 0xF0) --run.four_byte_characters;
  return run;
}

template <bool kCheckValues>
Utf8Run scan(const Charset& charset, ByteSpan text) {
  if (charset.id() != LX_CHARSET_AL32UTF8 && charset.id() != LX_CHARSET_UTF8) return {};
  const int8_t last_lead = ordered(charset.id() == LX_CHARSET_UTF8 ? 0xEF : 0xF4);
  LaneCounter continuations;
  LaneCounter four_byte_leads;
  Bytes previous = {};
  size_t at = 0;
  for (; text.size() - at >= kBlock; at += kBlock) {
    const auto raw = load<Bytes>(&text[at]);
    if (!any(raw | previous)) continue;  // ASCII after ASCII
    const Bytes block = ordered(raw);
    const Bytes back1 = ordered(look_back<1>(previous, raw));
    const Bytes back2 = ordered(look_back<2>(previous, raw));
    const Bytes back3 = ordered(look_back<3>(previous, raw));
    const Bytes continues = raw < static_cast<int8_t>(0xC0);
    const Bytes must_continue =
        (back1 > ordered(0xBF)) | (back2 > ordered(0xDF)) | (back3 > ordered(0xEF));
    Bytes faults =
        (continues ^ must_continue) | (block > last_lead) | ((block | 1) == ordered(0xC1));
    if constexpr (kCheckValues) faults |= doubtful_values(block, back1, back2);
    if (any(faults)) break;
    continuations.add(continues);
    four_byte_leads.add(block > ordered(0xEF));
    previous = raw;
  }
  return without_last_character({at, at - continuations.total(), four_byte_leads.total()}, text);
}

}  // namespace

Utf8Run well_shaped_run(const Charset& charset, ByteSpan text) {
  return scan<false>(charset, text);
}

Utf8Run valid_run(const Charset& charset, ByteSpan text) { return scan<true>(charset, text); }

}  // namespace tessel::text
