/*
 * Compares two texts by having a key maker write both keys into scratch memory and comparing these
 * as bytes. compare_by_keys() goes straight to order_of_keys(), or through order_of_copies() when
 * letters must be lowered or a text starts shifted. An empty optional on the way back means that
 * no order was found and that the status in `glo` says why; the bytes of the texts then decide.
 * convert() brings a text into the one character set that a key maker reads, and lxsftb gives the
 * key makers and comparers their numbers.
 */
#include "collation/coded/keys.h"

#include <tesselcore/process.h>

#include <optional>

#include "base/integers.h"
#include "collation/binary.h"
#include "locale/format/sort.h"
#include "locale/handle/texts.h"
#include "locale/shortfall.h"
#include "text/case/letters.h"
#include "text/case/tally.h"
#include "text/cursor.h"
#include "text/outcome.h"

namespace tessel::collation::coded {
namespace {

// Calls `work` with `size` bytes of scratch memory and returns what it does; nothing, with the
// status, when there is no such memory.
template <typename Work>
std::optional<sb4> with_scratch(size_t size, lxglo& glo, Work work) {
  // Stays empty if there is no memory, which is how callers tell a failure from an order of 0.
  std::optional<sb4> result;
  auto run = [&](void* scratch) {
    if (scratch == nullptr) return locale::set_status(glo, LX_STATUS_OUT_OF_MEMORY);
    result = work(mutable_byte_span(scratch, size));
  };
  // The callback is a plain function without captures, so `run` travels as its argument. Only the
  // order leaves it, never a view of the scratch memory.
  slmaacb([](void* argument, void* scratch) { (*static_cast<decltype(run)*>(argument))(scratch); },
          &run, size);
  return result;
}

// Shift bytes and longer lower-case forms can make a copy outgrow its text. A text of 5 bytes gets
// room for 12.
size_t copy_size(const Operand& operand) { return 2 * operand.text.size() + 2; }

// A key maker starts in single-byte mode, so the text is written anew from there.
Operand copy_of(const Operand& operand, bool lowered, MutableByteSpan room, lxglo& glo) {
  const text::Charset charset(*operand.handle, glo);
  text::TextWriter writer(room.data(), room.size(), charset.shift_bytes());
  // The reader starts in the text's own shift state, while the writer starts unshifted and puts in
  // the shift bytes that are needed.
  text::AnyReader reader(charset.encoding(operand.shifted), operand.text);
  const text::SwitchedRuns runs = text::runs_without_case(charset);
  for (ByteSpan character; !(character = text::peek_mappable(charset, reader)).empty();
       reader.advance(character)) {
    // A run without case is copied in one piece. Assigning it to `character` makes the loop
    // advance past the whole run.
    if (const ByteSpan run = runs.at(reader); !run.empty()) {
      writer.append(character = run);
      continue;
    }
    writer.put(lowered ? charset.change_case(text::LetterCase::kLower, character)
                       : text::Character(character));
  }
  // The copy is a view of `room`, which has to outlive it.
  return {operand.handle, writer.written(), false};
}

size_t key_size(const KeyedSort& sort, const Operand& operand) {
  return sort.key_bytes_per_byte * operand.text.size() + sort.further_key_bytes;
}

// Nothing, with the status, for want of memory or of the sort's character set. A text that the key
// cannot express has an empty one.
std::optional<ByteSpan> key_of(const KeyedSort& sort, const Operand& operand, MutableByteSpan room,
                               lxglo& glo) {
  const size_t length = sort.make_key(room.data(), room.size(), operand.text.data(),
                                      operand.text.size(), operand.handle, &glo);
  // The length cannot tell an empty key from a failure, so the status has to.
  const ub4 status = locale::status(glo);
  if (status == LX_STATUS_OUT_OF_MEMORY || status == LX_STATUS_BAD_CHARSET) return std::nullopt;
  // What else the key maker reported, such as a text that it could not express, is no failure of
  // the comparison.
  text::clear_status(glo);
  return room.first(length);
}

std::optional<sb4> order_of_keys(const KeyedSort& sort, const Operand& first, const Operand& second,
                                 lxglo& glo) {
  const size_t middle = key_size(sort, first);
  const auto compare = [&](MutableByteSpan room) -> std::optional<sb4> {
    const std::optional key1 = key_of(sort, first, room.first(middle), glo);
    // When the first key fails the second is not tried, so the status of that failure stands.
    const std::optional key2 = key1 ? key_of(sort, second, room.subspan(middle), glo) : key1;
    if (!key1 || !key2) return std::nullopt;
    return compare_bytes(*key1, *key2);
  };
  return with_scratch(middle + key_size(sort, second), glo, compare);
}

std::optional<sb4> order_of_copies(const KeyedSort& sort, const Operand& first,
                                   const Operand& second, bool lowered, lxglo& glo) {
  const size_t middle = copy_size(first);
  return with_scratch(middle + copy_size(second), glo, [&](MutableByteSpan room) {
    // The keys get scratch memory of their own inside this call, while the copies are still alive.
    // Its size follows from the copies' lengths, not from those of the texts.
    return order_of_keys(sort, copy_of(first, lowered, room.first(middle), glo),
                         copy_of(second, lowered, room.subspan(middle), glo), glo);
  });
}

}  // namespace

bool convert(ByteSpan& text, ub2 id, size_t growth, Scratch& room, const lxhnd& handle,
             lxglo& glo) {
  const lxdcs* own = locale::charset_of(handle, glo);
  // Under this name, what the sort's set lacks is replaced as it is in text of the set AL16UTF16.
  if (own != nullptr && own->lxdcsid == LX_CHARSET_UTF16) {
    own = lxhci2h(LX_CHARSET_AL16UTF16LE, &glo);
  }
  ub1 status = LX_STATUS_OK;
  // A text already in the set is left where it is, and an empty one succeeds even if its set is
  // unknown. Otherwise `text` becomes a view of `room`, which must then outlive it.
  if (!text.empty() && (own == nullptr || own->lxdcsid != id)) {
    const lxdcs* wanted = lxhci2h(id, &glo);
    if (own == nullptr || wanted == nullptr) {
      status = LX_STATUS_BAD_CHARSET;
    } else if (!room.resize(growth * text.size())) {
      status = LX_STATUS_OUT_OF_MEMORY;
    } else {
      text = {room.data(),
              locale::convert_bytes({room.data(), room.size()}, wanted, text, own, glo)};
    }
  }
  text::give_up(glo, status);
  if (status != LX_STATUS_OK) locale::fall_short(glo, status);
  return status == LX_STATUS_OK;
}

ByteSpan text_at(const lxmcur& cursor, size_t length, bool nul_ended, lxglo& glo) {
  const ByteSpan text = text::input_span(cursor.position, length);
  // The terminator is as wide as the set's NUL, so in a wide set a single zero byte does not end
  // the text.
  return nul_ended ? text::before_nul(text, text::Charset(*cursor.handle, glo).nul_width()) : text;
}

sb4 compare_by_keys(const KeyedSort& sort, const Operand& first, const Operand& second,
                    bool ignore_case, lxglo& glo) {
  // If either text needs a copy, both are copied.
  const std::optional order = ignore_case || first.shifted || second.shifted
                                  ? order_of_copies(sort, first, second, ignore_case, glo)
                                  : order_of_keys(sort, first, second, glo);
  // The texts as given are compared here, not their copies, and so are their lengths below.
  if (!order) return compare_bytes(first.text, second.text);
  if (*order != 0 || sort.tie != KeyedSort::Tie::kLengthsOfTexts) return *order;
  return order_of(first.text.size(), second.text.size());
}

}  // namespace tessel::collation::coded

// A sort names its functions by their index here, so the order of the entries must not change.
// Index 0 has no function; key makers stand at the odd numbers and comparers at the even ones.
const lxsfunction lxsftb[] = {
    {nullptr},
    {.key_maker = lxsmdth},
    {.comparer = lxscdth},
    {.key_maker = lxsmtth},
    {.comparer = lxsctth},
    {.key_maker = lxsmdja},
    {.comparer = lxscdja},
    {.key_maker = lxsmdcf},
    {.comparer = lxscdcf},
    {.key_maker = lxsmasc},
    {.comparer = lxscasc},
};
const ub4 lxsftb_size = std::size(lxsftb);
static_assert(std::size(lxsftb) == tessel::locale::kSortFunctionCount);
