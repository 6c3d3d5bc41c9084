// Compiling the default formats of a handle once for its object list. Whoever may only read the
// handle, as the ...U forms, has no place to keep their models.
#pragma once

#include "locale/list/kept.h"
#include "locale/loader/shortage.h"

namespace tessel::date {

// What models follow from: the first `kBytes` bytes of the handle's formats, which lie one after
// another, their set, the set that the models are for, and whose own formats DL, DS and TS stand
// for.
template <size_t kBytes>
struct FormatOrigin {
  FormatOrigin(const lxhnd& handle, const lxhnd& reader)
      : objects(uint64_t{handle.charset_slot} << 48 | uint64_t{handle.territory_slot} << 32 |
                uint64_t{handle.language_slot} << 16 | handle.date_language_slot),
        calendar_and_target(uint64_t{handle.calendar} << 16 | reader.charset_slot) {
    *std::rbegin(formats) = 0;
    std::memcpy(formats, &handle.date_format, kBytes);
  }

  // Others may have the same.
  locale::KeptKey key(locale::KeptKind kind) const {
    uint64_t mixed = objects;
    uint64_t factor = 1;
    for (const uint64_t word : formats) mixed += word * (factor += 2);
    return {kind, calendar_and_target, mixed};
  }

  friend bool operator==(const FormatOrigin&, const FormatOrigin&) = default;

  uint64_t objects;
  uint64_t calendar_and_target;
  uint64_t formats[(kBytes + 7) / 8];
};

// Fills `models`, by `compile()` where the list does not know them yet. Returns its status, or 0.
// They are for `reader`, which is the handle itself or a twin in another set.
template <size_t kFormatBytes, typename Models, typename Compile>
auto compile_once(locale::KeptKind kind, const lxhnd& handle, const lxhnd& reader, lxglo& glo,
                  Models& models, Compile compile) -> decltype(compile()) {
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
  if (const auto status = compile()) return status;
  const bool is_sound = watch.status() == LX_STATUS_OK;
  if (!is_sound || known != nullptr || !locale::keeps_more(glo, kind)) return 0;
  Kept made{origin, {}};
  std::memcpy(&made.models, &models, sizeof models);
  locale::keep(glo, key, byte_span(&made, sizeof made));
  return 0;
}

}  // namespace tessel::date
