#include "text/case/fold.h"

#include <tesselcore/locale.h>
#include <tesselcore/text_case.h>

#include "locale/shortfall.h"
#include "text/case/tally.h"
#include "text/string/copy.h"

namespace tessel::text {
namespace {

class Folder {
 public:
  Folder(locale::FoldingView folding, const Charset& charset, TextWriter& writer, lxglo& glo)
      : folding_(folding), charset_(charset), writer_(writer), glo_(glo), tally_(charset) {}

  // Returns false when something did not fit.
  bool fold(AnyReader& reader, Sequences sequences) {
    for (ByteSpan character; !(character = peek_mappable(charset_, reader)).empty();) {
      const locale::Folded folded = folding_.fold(charset_.to_unicode(character));
      if (sequences == Sequences::kWhole && folded.is_sequence() && !fits(folded)) return false;
      const size_t start = writer_.size();
      const bool whole = folded.unchanged() ? put(character) : put_all(folded);
      // Part of a sequence cannot be taken back, so its character counts as read.
      if (!whole && writer_.size() == start) return false;
      tally_.read(character);
      reader.advance(character);
      if (!whole) return false;
    }
    if (copy_terminator(reader, writer_, charset_.nul_width())) tally_.copied_nul();
    return true;
  }

  const Tally& tally() const { return tally_; }

 private:
  bool put(ByteSpan character) { return tally_.put(writer_, character); }

  bool fits(const locale::Folded& folded) const {
    TextWriter trial(nullptr, writer_.room(), charset_.shift_bytes(), writer_.shifted());
    for (size_t i = 0; i < folded.size(); ++i) {
      if (!trial.put(charset_.from_unicode(folded[i], LX_REPLACE_MULTIBYTE, glo_))) return false;
    }
    return true;
  }

  bool put_all(const locale::Folded& folded) {
    for (size_t i = 0; i < folded.size(); ++i) {
      if (!put(charset_.from_unicode(folded[i], LX_REPLACE_MULTIBYTE, glo_))) return false;
    }
    return true;
  }

  locale::FoldingView folding_;
  const Charset& charset_;
  TextWriter& writer_;
  lxglo& glo_;
  Tally tally_;
};

}  // namespace

const void* folding_object(ub2 id, lxglo& glo) {
  const void* object = lxhti2h(id, &glo);
  return object != nullptr ? object : locale::fall_short<const void*>(glo, LX_STATUS_NOT_FOUND);
}

size_t fold_text(locale::FoldingView folding, lxmcur& out, size_t room, lxmcur& in, size_t length,
                 ub4 flags, lxglo& glo, Sequences sequences) {
  const Charset charset(*in.handle, glo);
  AnyReader reader = reader_at(in, charset, length, nul_unless_raw(flags));
  TextWriter writer = writer_at(out, room);
  Folder folder(folding, charset, writer, glo);
  const bool fixed_width = charset.is_single_byte() || charset.in_units();
  if (!folder.fold(reader, fixed_width ? Sequences::kMayBeCut : sequences)) {
    set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }

  const Tally& tally = folder.tally();
  note_characters(glo, tally.characters_read(),
                  fixed_width ? tally.characters_written() : tally.characters_read());
  note_bytes_read(glo, reader.offset());
  if (charset.is_shift_sensitive()) catch_up(in, reader);
  return note_bytes_written(glo, catch_up(out, writer));
}

}  // namespace tessel::text

sb4 lxpCaseFold(const void* folding_object, lxmcur* out, size_t room, lxmcur* in, size_t length,
                ub4 flags, lxglo* glo) {
  const tessel::locale::FoldingView folding(folding_object);
  return static_cast<sb4>(tessel::text::fold_text(folding, *out, room, *in, length, flags, *glo));
}
