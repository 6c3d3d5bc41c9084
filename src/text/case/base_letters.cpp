// Replacing characters by their base letters, from a named object or from a sort.
#include <tesselcore/locale_names.h>
#include <tesselcore/locale_tables.h>
#include <tesselcore/normalization.h>

#include <string_view>

#include "locale/loader/shortage.h"
#include "text/case/fold.h"
#include "text/case/letters.h"
#include "text/cursor.h"
#include "text/outcome.h"

namespace tessel::text {
namespace {

// Returns null when the object list has nothing under this name, since the slot means something
// only while not_found stays 0.
const lxsortobj* base_letter_sort(lxglo& glo) {
  constexpr std::string_view kName = "GENERIC_BASELETTER";
  ub4 options = 0;
  ub4 not_found = 0;
  const ub2 slot =
      lxpsget(kName.data(), kName.size(), locale::object_list(glo), 0, &options, &not_found);
  return not_found != 0 ? nullptr : locale::sort_in_slot(slot, glo);
}

}  // namespace

// Gives back the character itself when it has no other base letter, or when the set cannot write
// that letter, and an empty Character when the sort gives 0. lxilibl() drops such a character and
// reads on, while CaseConverter ends the text there.
Character base_letter(const lxsortobj& sort, const Charset& charset, ByteSpan character) {
  const uint32_t value = charset.to_unicode(character);
  // The table is asked for 16-bit values, and the cast would cut a packed surrogate pair, so a
  // pair stands for itself and returns at the next test.
  const uint32_t base = is_packed_pair(value) ? value : lxligbl(&sort, static_cast<ub2>(value));
  if (base == value) return Character(character);
  if (base == 0) return {};
  const Character letter = charset.from_unicode(base);
  return letter.empty() ? Character(character) : letter;
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

size_t lxlibbletter(const void* letters, lxmcur* out, size_t room, lxmcur* in, size_t length,
                    ub4 flags, lxglo* glo) {
  return fold_text(locale::FoldingView(letters), *out, room, *in, length, flags, *glo);
}

size_t lxilibl(lxmcur* out, size_t room, lxmcur* in, size_t length, lxglo* glo) {
  // Set up ahead of the lookup, so that a shortage while the sort is sought ends the call, while a
  // sort that is merely absent leads to lower case below.
  const locale::ShortageWatch watch;
  const lxsortobj* sort = base_letter_sort(*glo);
  if (watch.status() != LX_STATUS_OK) {
    return note_bytes_written(*glo, give_up(*glo, watch.status()));
  }
  clear_status(*glo);
  const Charset charset(*in->handle, *glo);
  AnyReader reader = reader_at(*in, charset, length, Ending::kNul);
  TextWriter writer = writer_at(*out, room);
  writer.keep_room_to_close();

  const SwitchedRuns switched_runs = runs_without_case(charset);
  for (ByteSpan character; !(character = reader.peek()).empty();) {
    const ByteSpan run = switched_runs.at(reader);
    const Character base = sort != nullptr ? base_letter(*sort, charset, character)
                                           : charset.change_case(LetterCase::kLower, character);
    // An empty base letter counts as fitted, so its character is passed with nothing written.
    const bool fitted = run.empty() ? base.empty() || writer.put(base) : writer.append(run);
    if (!fitted) {
      set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
      break;
    }
    reader.advance(run.empty() ? character : run);
  }
  reader.pass_terminator();
  writer.close();
  note_bytes_read(*glo, catch_up(*in, reader));
  return note_bytes_written(*glo, catch_up(*out, writer));
}
