// Every converter on any pair of sets, any bytes, any cutting and any room. Besides staying within
// their buffers they must keep the laws of conversion_laws.h, and the bulk loops must agree with
// conversion a character at a time.
#include <tesselcore/convert_special.h>
#include <tesselcore/convert_xml.h>

#include "support/conversion_laws.h"
#include "support/fuzz_input.h"

using namespace tessel::test;

namespace {

// The entry point draws the source and the target set from this list in two separate picks, so a
// pair may well name one set twice.
constexpr ub2 kSets[] = {873, 2000, 1000, 871, 872, 2002, 854,  1,    31,   5,    171,  799,
                         830, 832,  835,  840, 860, 865,  9994, 9995, 9996, 9997, 9998, 9999};

// The index is choice % 13, so inserting an entry changes which set an existing input reaches: a
// choice of 14 gives 14 % 13 = 1, the set 871. Some of these sets, such as 838, are not in kSets.
constexpr ub2 kAsciiCompatibleSets[] = {873, 871, 854, 830, 832, 838, 840,
                                        846, 850, 852, 860, 865, 868};

// The entry point asks this before it cuts or restarts a text at arbitrary places.
// LX_CHARSET_COMMON_CODES is excluded by its id, separately from has_state, and check_laws turns
// the same id away.
bool is_stateless(ub2 id) { return !has_state(id) && id != LX_CHARSET_COMMON_CODES; }

// Pieces of one byte never reach a bulk loop.
void compare_cuttings(Conversion& conversion, std::string_view text, size_t piece, size_t room) {
  const auto convert = [&](size_t piece_size, size_t piece_room) {
    // The three runs share one conversion.glo(), so without this reset a run would start from
    // whatever the one before it left behind.
    lxgcvp_init(conversion.glo());
    Converted all;
    // A step may read the last byte and still report that output did not fit. The status keeps the
    // loop going with empty pieces until the held output is out, so a run ends with status 0.
    for (std::string_view rest = text; !rest.empty() || all.status != 0;) {
      // Even the last piece is passed as LXG_PIECE_MORE, so no run tells the converter that the
      // text has ended, and the runs stay comparable.
      const Converted step = conversion.piece(Conversion::kPlain, rest.substr(0, piece_size),
                                              piece_room, LXG_PIECE_MORE);
      FUZZ_CHECK(step.status == 0 || step.status == LX_STATUS_OUTPUT_TOO_SMALL);
      // Moves on by what was consumed, not by the piece size, so bytes the step left unread are
      // offered again.
      rest.remove_prefix(step.read);
      all.bytes += step.bytes;
      all.replaced |= step.replaced;
      all.status = step.status;
    }
    return all;
  };
  // The reference run: one byte at a time, with room for 32 bytes of output.
  const Converted plain = convert(1, 32);
  FUZZ_CHECK(convert(text.size(), Conversion::ample_room(text)) == plain);
  // Both numbers come from input bytes and may be 0. An empty piece would never advance the text,
  // and no room would never let output go, so the sizes start at 1 and 2.
  FUZZ_CHECK(convert(piece + 1, room + 2) == plain);
}

// Resuming at the bytes consumed loses nothing.
void compare_resumed(Conversion& conversion, std::string_view text, size_t room) {
  const std::string whole = conversion.whole(text).bytes;
  std::string resumed;
  Converted step;
  do {
    // Each turn starts a conversion at the first unread byte. The 8 guarantees some room when the
    // input byte is 0; a turn that neither read nor wrote would repeat without end.
    step = conversion.whole(text, room + 8);
    resumed += step.bytes;
    text.remove_prefix(step.read);
  } while (step.status == LX_STATUS_OUTPUT_TOO_SMALL);
  // Stray continuation bytes that are all that is left look like a cut character.
  FUZZ_CHECK(step.status == LX_STATUS_CUT_CHARACTER ? whole.starts_with(resumed)
                                                    : whole == resumed);
}

void check_laws(ub2 from, ub2 to, size_t room, uint8_t choice, FuzzInput& input) {
  // One byte carries two choices: the remainder by kWays selects the way, and the parity of the
  // quotient decides further down whether a lone high surrogate ends the text.
  const auto way = static_cast<Way>(choice % kWays);
  if (from == LX_CHARSET_COMMON_CODES || to == LX_CHARSET_COMMON_CODES) return;
  if (!is_offered(way, from, to)) return;
  const size_t piece = input.byte() + 1;
  // Braced initialisers are evaluated from left to right, so the first limit takes the earlier
  // input byte. Both lie between 1 and 256.
  const Conversion::Limits limits{input.byte() + 1U, input.byte() + 1U};
  // The tail completes a cut character or unit, and shifts in.
  std::string text = std::string(input.rest()) + "AAAAAAAA\x0F\x0F";
  // Keeps the length even for sets read in two-byte units: 7 input bytes and the tail of 10 make
  // 17, and the extra letter makes 18.
  if (text.size() % 2 != 0) text += 'A';
  // Appended after the padding, so that the unpaired half is the very end of the text.
  if (choice / kWays % 2 != 0 && writes_half(way, from, to)) text += high_surrogate(from);
  check_conversion_laws(way, from, to, text, {piece, room + 1, limits});
}

void convert_pieces(Conversion& conversion, FuzzInput& input) {
  while (!input.empty()) {
    const auto form = static_cast<Conversion::PieceForm>(input.byte() % 5);
    const ub2 mode = input.byte() % 3;
    // Room may be 0 here, since no loop waits for output: each turn takes fresh bytes from the
    // input whatever the converter did.
    const size_t room = input.byte();
    const std::string_view text = input.bytes(input.byte() % 64);
    FUZZ_CHECK(conversion.piece(form, text, room, mode).read <= text.size());
  }
}

void convert_counted(Conversion& conversion, FuzzInput& input) {
  // The flag is read once, before the first turn, so one input stays with either lxgcnvc or
  // lxgcvpc throughout.
  for (bool whole = input.flag(); !input.empty();) {
    const size_t room = input.byte() + 1;
    const ub4 source_limit = input.byte();
    const ub4 limit = input.byte();
    const ub4 mode = input.byte() % 3;
    const std::string_view text = input.counted();
    // The return type is spelled out because the two branches return size_t and ub4, from which
    // none could be deduced.
    conversion.call(text, room, [&](ub1* out, const ub1* in) -> size_t {
      if (whole) {
        // The counts go in as limits and come back as amounts used, which is why the checks
        // compare them with the values passed in.
        size_t counts[] = {room, limit, text.size(), source_limit};
        const size_t written =
            lxgcnvc(out, conversion.to(), &counts[0], &counts[1], in, conversion.from(), &counts[2],
                    &counts[3], 0, 0, conversion.glo());
        FUZZ_CHECK(counts[1] <= limit && counts[2] <= text.size() && counts[3] <= source_limit);
        return written;
      }
      // lxgcvpc takes its counts as ub4, so the array above cannot be shared. It also takes the
      // address of the source pointer; in is the lambda's own copy, so moving it does not affect
      // the caller.
      ub4 counts[] = {static_cast<ub4>(room), limit, static_cast<ub4>(text.size()), source_limit};
      const ub4 written =
          lxgcvpc(out, conversion.to(), &counts[0], &counts[1], &in, conversion.from(), &counts[2],
                  &counts[3], mode, 0, conversion.glo());
      FUZZ_CHECK(counts[1] <= limit && counts[2] <= text.size() && counts[3] <= source_limit);
      return written;
    });
  }
}

void convert_whole(Conversion& c, std::string_view text, size_t room, ub2 flags) {
  c.whole(text, room);
  c.xml(text, room);
  c.call(text, room, [&](ub1* out, const ub1* in) {
    return lxg2o2i(out, c.to(), room, in, c.from(), text.size(), c.glo());
  });
  c.call(text, room, [&](ub1* out, const ub1* in) {
    return lxg2olt2u(reinterpret_cast<lxuchar*>(out), room, in, c.from(), text.size(), 0, c.glo());
  });
  // Room and result of lxgt2u count two-byte units, while call deals in bytes. A room of 10 needs
  // a buffer of 20 bytes, and 10 units written are reported as 20.
  c.call(text, 2 * room, [&](ub1* out, const ub1* in) {
    return 2 * lxgt2u(reinterpret_cast<lxuchar*>(out), room, in, c.from(), text.size(), 0, c.glo());
  });
  // The source is taken as two-byte units, so an odd last byte is left out: 7 bytes give 3 units.
  // Of the calls here, this one alone receives flags.
  c.call(text, room, [&](ub1* out, const ub1* in) {
    return lxgu2t(out, c.to(), room, reinterpret_cast<const lxuchar*>(in), text.size() / 2, flags,
                  c.glo());
  });
  c.call(text, room, [&](ub1* out, const ub1* in) {
    return lxgXmlu2t(out, c.to(), room, reinterpret_cast<const lxuchar*>(in), text.size() / 2, 0,
                     c.glo());
  });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FuzzInput input(data, size);
  // Entry 0 converts whole texts, 1 pieces, 2 counted texts, 3 resumes, 4 compares cuttings, 5 to
  // 7 check the laws and 8 checks damage. A first byte of 16 gives 16 % 9 = 7, so the laws.
  const uint8_t entry = input.byte() % 9;
  const ub2 from = input.pick(kSets);
  const ub2 to = input.pick(kSets);
  const size_t room = input.byte();
  const uint8_t choice = input.byte();
  Conversion conversion(from, to);
  if (entry == 0) {
    // The remainder 3 gives no flags; 0, 1 and 2 are combined with LXG_PIECEWISE. A choice of 6
    // leaves 2 and passes LXG_PIECEWISE | 2.
    convert_whole(conversion, input.rest(), room + 1,
                  choice % 4 == 3 ? 0 : LXG_PIECEWISE | choice % 4);
  } else if (entry == 1) {
    convert_pieces(conversion, input);
  } else if (entry == 2) {
    convert_counted(conversion, input);
  } else if (entry == 8) {
    // Must be tested before entry >= 5, which would take 8 as well. The sets drawn above are not
    // used here.
    check_damage_stays(kAsciiCompatibleSets[choice % std::size(kAsciiCompatibleSets)],
                       input.rest());
  } else if (entry >= 5) {
    check_laws(from, to, room, choice, input);
  } else if (entry == 3 && is_stateless(from) && is_stateless(to)) {
    compare_resumed(conversion, input.rest(), room);
  } else if (is_stateless(to) && (is_stateless(from) || from == 835 || from >= LX_CHARSET_HZ)) {
    // Takes entry 4, and also entry 3 when one of its sets failed the stateless test above. A
    // target that keeps state leaves nothing to run.
    compare_cuttings(conversion, input.rest(), choice, room);
  }
  return 0;
}
