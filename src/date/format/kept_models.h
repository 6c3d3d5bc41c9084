// Compiling the default formats of a handle once for its object list. Whoever may only read the
// handle, as the ...U forms, has no place to keep their models.
#pragma once

#include <type_traits>

#include "base/terminator.h"
#include "locale/handle/bare_handle.h"
#include "locale/handle/setters.h"
#include "locale/list/kept.h"
#include "locale/loader/shortage.h"

namespace tessel::date {

// All that models follow from: the first `kBytes` bytes of the handle's formats, which lie one
// after another, their set, the set that the models are for, and whose own formats DL, DS and TS
// stand for.
template <size_t kBytes>
struct FormatOrigin {
  FormatOrigin(const lxhnd& handle, const lxhnd& reader)
      : objects{.charset_slot = handle.charset_slot,
                .language_slot = handle.language_slot,
                .date_language_slot = handle.date_language_slot,
                .territory_slot = handle.territory_slot,
                .calendar = handle.calendar},
        reader_charset_slot(reader.charset_slot) {
    *std::rbegin(formats) = 0;
    std::memcpy(formats, &handle.date_format, kBytes);
  }

  // Others may have the same.
  locale::KeptKey key(locale::KeptKind kind) const {
    uint64_t mixed = uint64_t{objects.charset_slot} << 48 | uint64_t{objects.territory_slot} << 32 |
                     uint64_t{objects.language_slot} << 16 | objects.date_language_slot;
    uint64_t factor = 1;
    for (const uint64_t word : formats) mixed += word * (factor += 2);
    return {kind, uint64_t{objects.calendar} << 16 | reader_charset_slot, mixed};
  }

  // Makes the two handles again, with nothing else in them.
  bool make_handles(lxhnd& handle, lxhnd& reader, lxglo& glo) const {
    if (!locale::make_bare_handle(objects, handle, glo)) return false;
    std::memcpy(&handle.date_format, formats, kBytes);
    for (const locale::TextSetting& setting : locale::kTextSettings) {
      handle.*setting.length = static_cast<ub1>(find_terminator(
          locale::read_field(setting.field, handle), locale::terminator_width(handle)));
    }
    const locale::HeldSettings none{.characters = {}, .texts = {}};
    return locale::copy_in_charset(handle, reader_charset_slot, none, reader, glo);
  }

  friend bool operator==(const FormatOrigin&, const FormatOrigin&) = default;

  locale::HandleObjects objects;
  ub2 reader_charset_slot;
  uint64_t formats[(kBytes + 7) / 8];
};

// Fills `models`, by `compile(handle, reader)` where the list does not know them yet. Returns its
// status, or 0. They are for `reader`, which is the handle itself or a twin in another set; but
// `compile` gets only as much of the two as the models are kept by.
template <size_t kFormatBytes, typename Models, typename Compile>
std::invoke_result_t<Compile, lxhnd&, lxhnd&> compile_once(locale::KeptKind kind,
                                                           const lxhnd& handle, const lxhnd& reader,
                                                           lxglo& glo, Models& models,
                                                           Compile compile) {
  struct Kept {
    FormatOrigin<kFormatBytes> origin;
    Models models;
  };
  const FormatOrigin<kFormatBytes> origin(handle, reader);
  const locale::KeptKey key = origin.key(kind);
  const auto* known = static_cast<const Kept*>(locale::find_kept(glo, key));
  if (known != nullptr && known->origin == origin) {
    std::memcpy(&models, &known->models, sizeof models);
    locale::set_status(glo, LX_STATUS_OK);
    return 0;
  }
  const locale::ShortageWatch watch;
  lxhnd own;
  lxhnd own_reader;
  if (!origin.make_handles(own, own_reader, glo)) return LDX_ERROR_INTERNAL;
  if (const auto status = compile(own, own_reader)) return status;
  const bool is_sound = watch.status() == LX_STATUS_OK;
  if (!is_sound || known != nullptr || !locale::keeps_more(glo, kind)) return 0;
  Kept made{origin, {}};
  std::memcpy(&made.models, &models, sizeof models);
  locale::keep(glo, key, byte_span(&made, sizeof made));
  return 0;
}

}  // namespace tessel::date
