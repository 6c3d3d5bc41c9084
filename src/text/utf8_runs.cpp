// Each byte is judged together with the three before it, which tell whether it must be a
// continuation byte (Keiser and Lemire's idea, here with the comparisons that SSE2 has). Most text
// has only lead bytes that any continuation bytes may follow, and passes a shorter test.
#include "text/utf8_runs.h"

#include <emmintrin.h>

#include "base/padded_block.h"
#include "base/utf8.h"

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

// Sets the top bit of the lanes that are at least `least`, itself 0x80 or more.
Bytes top_bit_from(Bytes raw, uint8_t least) {
  return Bytes(_mm_subs_epu8(__m128i(raw), _mm_set1_epi8(static_cast<char>(least - 0x80))));
}

Bytes is_continuation(Bytes raw) { return raw < static_cast<int8_t>(0xC0); }
Bytes is_overlong_lead(Bytes raw) { return (raw | 1) == static_cast<int8_t>(0xC1); }

// The lead bytes that the short test cannot judge.
template <bool kCheckValues>
Bytes is_special_lead(Bytes raw) {
  if constexpr (!kCheckValues) return top_bit_from(raw, 0xF0);
  return top_bit_from(raw, 0xED) | (raw == static_cast<int8_t>(0xE0));
}

// For a block that has text before it, in which no special lead byte is still open.
template <bool kCheckValues>
bool passes_short_test(const uint8_t* place, Bytes raw) {
  const Bytes must_continue =
      top_bit_from(load<Bytes>(place - 1), 0xC0) | top_bit_from(load<Bytes>(place - 2), 0xE0);
  return !any((is_continuation(raw) ^ must_continue) | is_overlong_lead(raw) |
              is_special_lead<kCheckValues>(raw));
}

template <bool kCheckValues>
bool passes_full_test(Bytes previous, Bytes raw, uint8_t last_lead) {
  const Bytes back1 = look_back<1>(previous, raw);
  const Bytes back2 = look_back<2>(previous, raw);
  const Bytes must_continue = top_bit_from(back1, 0xC0) | top_bit_from(back2, 0xE0) |
                              top_bit_from(look_back<3>(previous, raw), 0xF0);
  Bytes faults = (is_continuation(raw) ^ must_continue) | is_overlong_lead(raw) |
                 top_bit_from(raw, last_lead + 1);
  if constexpr (kCheckValues)
    faults |= doubtful_values(ordered(raw), ordered(back1), ordered(back2));
  return !any(faults);
}

// The last character of the blocks that passed may reach beyond them, so it is given back.
Utf8Run without_last_character(Utf8Run run, ByteSpan text) {
  if (run.bytes == 0 || text[run.bytes - 1] < 0x80) return run;
  do {
    --run.bytes;
  } while (utf8::is_continuation(text[run.bytes]));
  --run.characters;
  if (text[run.bytes] >= 0xF0) --run.four_byte_characters;
  return run;
}

template <bool kCheckValues>
Utf8Run scan(const Charset& charset, ByteSpan text) {
  if (charset.id() != LX_CHARSET_AL32UTF8 && charset.id() != LX_CHARSET_UTF8) return {};
  const uint8_t last_lead = charset.id() == LX_CHARSET_UTF8 ? 0xEF : 0xF4;
  LaneCounter continuations;
  LaneCounter four_byte_leads;
  Bytes previous = {};
  bool needs_full_test = true;
  size_t at = 0;
  for (; text.size() - at >= kBlock; at += kBlock) {
    const auto raw = load<Bytes>(&text[at]);
    if (!any(raw | previous)) continue;  // ASCII after ASCII
    if (needs_full_test || !passes_short_test<kCheckValues>(&text[at], raw)) [[unlikely]] {
      if (!passes_full_test<kCheckValues>(previous, raw, last_lead)) break;
      four_byte_leads.add(top_bit_from(raw, 0xF0) < 0);
      needs_full_test = any(is_special_lead<kCheckValues>(raw));
    }
    continuations.add(is_continuation(raw));
    previous = raw;
  }
  if (text.size() - at < kBlock) {
    // A cut character fails the test, since at least one zero follows it.
    const auto raw = Bytes(padded_block(text.subspan(at)));
    if (!any(raw | previous) || passes_full_test<kCheckValues>(previous, raw, last_lead)) {
      four_byte_leads.add(top_bit_from(raw, 0xF0) < 0);
      continuations.add(is_continuation(raw));
      return {text.size(), text.size() - continuations.total(), four_byte_leads.total()};
    }
  }
  return without_last_character({at, at - continuations.total(), four_byte_leads.total()}, text);
}

}  // namespace

Utf8Run well_shaped_run(const Charset& charset, ByteSpan text) {
  return scan<false>(charset, text);
}

Utf8Run valid_run(const Charset& charset, ByteSpan text) { return scan<true>(charset, text); }

}  // namespace tessel::text
