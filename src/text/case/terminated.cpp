// Case copies of NUL-ended strings, and the keys by which short names are compared.
#include <tesselcore/locale_names.h>
#include <tesselcore/text_case.h>

#include "locale/handle/texts.h"
#include "text/case/letters.h"
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// No size comes with `out`, so the caller must provide room for the whole converted text and its
// zero byte. The result counts that byte too: "abc" in a single-byte set gives 4.
size_t copy_in_case(LetterCase to, void* out, const void* text, const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  // Byte strings only: whatever the set, the first zero byte is the end.
  const ByteSpan input = before_nul(input_span(text, kUnbounded), 1);
  Reader reader(charset.encoding(), input);
  TextWriter writer(out, kUnbounded, charset.shift_bytes());
  const SwitchedRuns switched_runs = runs_without_case(charset);
  while (!reader.peek().empty()) {
    if (const ByteSpan run = switched_runs.at(reader); !run.empty()) {
      writer.append(run);
      reader.advance(run);
    } else {
      writer.put(charset.change_case(to, reader.next()));
    }
  }
  // A text that is left in double-byte mode stays so: there may be no room for a shift-in byte.
  if (!reader.shifted()) writer.close();
  writer.repeat(Character(uint8_t{0}), 1);
  clear_status(glo);
  // The terminator counts as read only if the loop got to the end of the input: "abc" then notes 3
  // + 1 = 4 bytes. Otherwise the count is the offset reached.
  note_bytes_read(glo, reader.offset() + (reader.at_end() ? 1 : 0));
  return writer.size();
}

const lxdcs* charset_with_boot_id(ub2 id, lxglo& glo) {
  const ub2 slot = lxpe2i(id, locale::object_list(glo), LX_OBJECT_CHARSET, nullptr, 0);
  return locale::charset_in_slot(slot, glo);
}

}  // namespace

size_t lxsbcpu(void* out, const void* text, const lxhnd* handle, lxglo* glo) {
  return copy_in_case(LetterCase::kUpper, out, text, *handle, *glo);
}

size_t lxsbcpl(void* out, const void* text, const lxhnd* handle, lxglo* glo) {
  return copy_in_case(LetterCase::kLower, out, text, *handle, *glo);
}

size_t lxsNormStr(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const lxdcs* set, lxglo* glo) {
  constexpr ub2 kDefaultSetId = 65535;
  if (set == nullptr) set = charset_with_boot_id(kDefaultSetId, *glo);
  if (set == nullptr) return 0;

  ByteSpan name = input_span(text, length);
  // The end is looked for while the name is still in its own set, whose terminator may be wider
  // than one byte.
  name = before_end(name, Charset(set).nul_width(), ending_of(name));
  uint8_t ascii_name[512];
  if (!locale::CharsetView(set).is_single_byte()) {
    const lxdcs* ascii_set = charset_with_boot_id(LX_CHARSET_US7ASCII, *glo);
    if (ascii_set == nullptr) return 0;
    name = {ascii_name, locale::convert_bytes(ascii_name, ascii_set, name, set, *glo)};
    // From here the bytes are ASCII, so the tables used below must be those of the new set.
    set = ascii_set;
  }

  const locale::CharsetView view(set);
  // Each byte of the name becomes two of the key, so a `size` of 7 takes three bytes and gives a
  // key of 6. Longer names are cut.
  name = prefix(name, size / 2);
  for (size_t at = 0; at < name.size(); ++at) {
    const uint8_t byte = (flags & LX_CASE_UPPER) != 0 ? view.upper_of_byte(name[at]) : name[at];
    // High byte first, so that comparing two keys byte by byte orders them by code.
    store_big<uint16_t>(static_cast<uint8_t*>(out) + 2 * at, view.common_code_of_byte(byte));
  }
  return 2 * name.size();
}
