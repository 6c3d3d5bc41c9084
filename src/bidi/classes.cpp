// The directional classes of the bytes of an EBCDIC Arabic code page.
#include <tesselcore/bidi.h>

namespace {

// Gives each byte its direction bits, from one macro expanded three times. The reordering in
// layout.cpp picks a table by device and direction, but asks lxxbdtri about brackets, spaces and
// number ends whichever it picked. Left-to-right is zero, so it shows as the absence of both the
// right-to-left and the neutral bit.
constexpr ub1 L = 0;
constexpr ub1 R = LXX_RIGHT_TO_LEFT;
constexpr ub1 N = LXX_NEUTRAL;
constexpr ub1 SP = N | LXX_SPACE;
// Neutral, yet it ends a digit group that a plain neutral would continue.
constexpr ub1 NS = N | LXX_ENDS_NUMBER;

}  // namespace

// The tables differ only in European digits (EN), Arabic-Indic digits (AN) and brackets (OP, CL).
// clang-format off
#define CLASSES(EN, AN, OP, CL)                                    \
  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,   \
  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,   \
  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,   \
  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,  N,   \
  SP, N,  R,  R,  R,  R,  R,  R,  R,  R,  N,  N,  OP, OP, N,  N,   \
  N,  R,  R,  N,  N,  R,  R,  R,  R,  R,  N,  N,  N,  CL, N,  N,   \
  N,  N,  R,  R,  R,  R,  R,  R,  R,  R,  N,  N,  NS, N,  CL, N,   \
  R,  R,  R,  R,  R,  R,  R,  R,  R,  N,  NS, N,  N,  NS, N,  NS,  \
  R,  L,  L,  L,  L,  L,  L,  L,  L,  L,  R,  R,  R,  R,  R,  R,   \
  R,  L,  L,  L,  L,  L,  L,  L,  L,  L,  R,  R,  R,  R,  R,  R,   \
  R,  R,  L,  L,  L,  L,  L,  L,  L,  L,  R,  R,  R,  R,  R,  R,   \
  R,  R,  R,  R,  R,  R,  L,  L,  R,  R,  R,  R,  R,  R,  R,  R,   \
  R,  L,  L,  L,  L,  L,  L,  L,  L,  L,  L,  R,  L,  R,  L,  R,   \
  R,  L,  L,  L,  L,  L,  L,  L,  L,  L,  R,  R,  R,  R,  R,  AN,  \
  R,  L,  L,  L,  L,  L,  L,  L,  L,  L,  AN, AN, L,  AN, AN, AN,  \
  EN, EN, EN, EN, EN, EN, EN, EN, EN, EN, L,  AN, AN, AN, AN, L
// clang-format on

const ub1 lxxbdltro[256] = {CLASSES(N | LXX_DIGIT, N | LXX_DIGIT, N, N)};
// Text in display order needs a side for its digits: on a left-to-right device a European digit
// ends a right-to-left run, and an Arabic-Indic one extends it.
const ub1 lxxbdtri[256] = {CLASSES(L | LXX_DIGIT, R | LXX_DIGIT, N | LXX_OPENING, N | LXX_CLOSING)};
// The digit sides are swapped for the device whose runs are the left-to-right ones: Arabic-Indic
// digits now extend a run and European ones end it.
const ub1 lxxbdrtli[256] = {
    CLASSES(R | LXX_DIGIT, L | LXX_DIGIT, N | LXX_OPENING, N | LXX_CLOSING)};
