/*
 * Tells whether one text is at or before another once their case, or whatever a given folder
 * drops, no longer counts: both are folded first, then the first characters that differ are
 * compared by binary rank.
 */
#include "regex/folded_order.h"

#include "text/reader.h"

namespace tessel::regex {
namespace {

bool are_in_order(const Charset& charset, ByteSpan low, ByteSpan high) {
  text::AnyReader lows(charset.encoding(), low);
  text::AnyReader highs(charset.encoding(), high);
  while (!lows.peek().empty() && same_bytes(lows.peek(), highs.peek())) {
    lows.next();
    highs.next();
  }
  // Here one text has ended with no difference found. Equal texts are in order, and so are ab and
  // abc, but not abc and ab.
  if (lows.peek().empty() || highs.peek().empty()) return lows.peek().empty();
  return binary_rank(charset, lows.peek()) < binary_rank(charset, highs.peek());
}

bool append_lower_case(const Charset& charset, ByteSpan text, FoldedText& out) {
  text::AnyReader reader(charset.encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if (!out.append(charset.change_case(text::LetterCase::kLower, character))) return false;
  }
  return true;
}

}  // namespace

bool are_in_folded_order(const Charset& charset, const Folder* base_letters, ByteSpan low,
                         ByteSpan high) {
  // So few characters need no allocation, so this does not fail.
  const auto fold = [&](ByteSpan text, FoldedText& out) {
    return base_letters != nullptr ? base_letters->append_folded(text, out)
                                   : append_lower_case(charset, text, out);
  };
  FoldedText folded_low;
  FoldedText folded_high;
  // If either text cannot be folded the answer is false, and nothing is compared.
  return fold(low, folded_low) && fold(high, folded_high) &&
         are_in_order(charset, folded_low, folded_high);
}

}  // namespace tessel::regex
