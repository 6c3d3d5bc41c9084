/*
 * Copies a text while replacing characters by the letters that a folding object gives for them.
 * fold_text() sets up a reader, a writer and a tally from the caller's cursors, fold() moves them
 * on together, and the places they reach become the counts in glo. The object has to be fetched
 * first, with folding_object(), which returns null if there is none.
 */
#include "text/case/fold.h"

#include <tesselcore/locale.h>
#include <tesselcore/text_case.h>

#include "locale/shortfall.h"
#include "text/case/letters.h"
#include "text/case/tally.h"
#include "text/string/copy.h"

namespace tessel::text {
namespace {

// Returns false when a character does not fit.
bool fold(locale::FoldingView folding, const Charset& charset, AnyReader& reader,
          TextWriter& writer, Tally& tally) {
  const SwitchedRuns switched_runs = runs_without_case(charset);
  for (ByteSpan character; !(character = peek_mappable(charset, reader)).empty();) {
    if (const ByteSpan run = switched_runs.at(reader); !run.empty()) {
      if (!tally.copy(run, reader, writer)) return false;
      continue;
    }
    const locale::Folded folded = folding.fold(charset.to_unicode(character));
    // A character stays as it is unless the set has every letter of its folding.
    const bool changes = !folded.unchanged() && has_letters(charset, folded);
    if (!(changes ? tally.put_letters(charset, writer, folded) : tally.put(writer, character))) {
      return false;
    }
    tally.read(character);
    reader.advance(character);
  }
  if (copy_terminator(reader, writer, charset.nul_width())) tally.copied_nul();
  return true;
}

}  // namespace

const void* folding_object(ub2 id, lxglo& glo) {
  const void* object = lxhti2h(id, &glo);
  return object != nullptr ? object : locale::fall_short<const void*>(glo, LX_STATUS_NOT_FOUND);
}

size_t fold_text(locale::FoldingView folding, lxmcur& out, size_t room, lxmcur& in, size_t length,
                 ub4 flags, lxglo& glo) {
  const Charset charset(*in.handle, glo);
  AnyReader reader = reader_at(in, charset, length, nul_unless_raw(flags, rest_of(in, length)));
  TextWriter writer = writer_at(out, room);
  Tally tally(charset);
  if (!fold(folding, charset, reader, writer, tally)) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);

  // One character may fold to several. The written count is reported only for sets of fixed width;
  // the others repeat the count read.
  const bool fixed_width = charset.is_single_byte() || charset.in_units();
  note_characters(glo, tally.characters_read(),
                  fixed_width ? tally.characters_written() : tally.characters_read());
  note_bytes_read(glo, reader.offset());
  // For other sets `in` is not caught up, so callers learn the bytes read from glo.
  if (charset.is_shift_sensitive()) catch_up(in, reader);
  return note_bytes_written(glo, catch_up(out, writer));
}

}  // namespace tessel::text

sb4 lxpCaseFold(const void* folding_object, lxmcur* out, size_t room, lxmcur* in, size_t length,
                ub4 flags, lxglo* glo) {
  const tessel::locale::FoldingView folding(folding_object);
  return static_cast<sb4>(tessel::text::fold_text(folding, *out, room, *in, length, flags, *glo));
}
