// Collation ids and their names.
#include <tesselcore/collation_names.h>
#include <tesselcore/locale_items.h>
#include <tesselcore/locale_names.h>

#include <optional>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "locale/collation_id.h"
#include "locale/names/boot_lookup.h"
#include "locale/objects.h"

namespace tessel::collation {
namespace {

// From LX_COLL_USING_NLS_SORT_VAR1_CS up.
constexpr std::string_view kReservedNames[] = {"USING_NLS_SORT_VAR1_CS", "USING_NLS_SORT_VAR1_AI",
                                               "USING_NLS_SORT_VAR1_CI", "USING_NLS_SORT_VAR1",
                                               "USING_NLS_SORT_CS",      "USING_NLS_SORT_AI",
                                               "USING_NLS_SORT_CI",      "USING_NLS_SORT",
                                               "USING_NLS_COMP",         "BINARY"};
// The names above stand in ascending order of id, so a name's index is its id less this one. A
// change to their order would change what ids mean.
constexpr lxcollid kFirstReserved = LX_COLL_USING_NLS_SORT_VAR1_CS;

// The reserved names leave the default parameters at 0.
struct SortName {
  std::string_view text;
  ub4 default_parameters = 0;
};

// Of a valid id only. The status is left alone.
std::optional<SortName> name_of(lxcollid id, lxglo& glo) {
  const ub2 sort_id = id & LX_COLL_SORT_MASK;
  const ub4 parameters = id & ~LX_COLL_SORT_MASK;
  // A pseudo collation takes its strength from its own name, so parameters beside it make the id
  // invalid.
  if (sort_id == 0 || (locale::is_pseudo_collation(sort_id) && parameters != 0))
    return std::nullopt;
  SortName name;
  if (sort_id >= kFirstReserved) {
    name.text = kReservedNames[sort_id - kFirstReserved];
  } else {
    // The lookup may change the status, but an id without a name is an ordinary answer here, so
    // the old status is put back.
    const ub4 status = locale::status(glo);
    const char* text = lxphid2name(LX_ITEM_SORT, sort_id, &name.default_parameters, &glo);
    locale::set_status(glo, status);
    if (text == nullptr) return std::nullopt;
    name.text = text;
  }
  // Outside the UCA a name can carry just one of two suffixes, so the parameters must be exactly
  // one of these three values; a combination of bits has no name.
  bool valid = parameters == 0 || parameters == LX_COLL_ACCENT_INSENSITIVE ||
               parameters == LX_COLL_CASE_INSENSITIVE;
  // For a UCA name the rule above is replaced: which parameters are allowed depends on the
  // tailoring, the part of the name after the prefix.
  if (locale::is_uca_name(name.text)) {
    const std::string_view tailoring = name.text.substr(locale::kUcaTailoringStart);
    valid = lxucaValidateParameter(parameters, true, tailoring.data(), tailoring.size()) != 0;
  }
  return valid ? std::optional(name) : std::nullopt;
}

// Returns the status. A name without a strength is read with the one that its weighting implies, so
// any other is written even if it is the default: the name would else be another collation's.
ub4 append_parameters(ByteWriter& writer, ub4 parameters, ub4 defaults, bool all) {
  constexpr std::string_view kStrengthStart = "_S";
  ub4 status = LX_STATUS_OK;
  const auto suffix_in = [&](std::span<char> room, bool every_group) {
    return std::string_view(room.data(),
                            lxucaToParameterString(room.data(), room.size(), parameters, defaults,
                                                   every_group, &status));
  };
  char room[LX_UCA_SUFFIX_SIZE];
  const std::string_view suffix = suffix_in(room, all);
  // What a reader would make of the name if it gave the weighting but no strength. Only the
  // strength bits are then compared with the real parameters.
  const ub4 implied = lxucaMergeCollationParameters(parameters | LX_COLL_GIVEN_VARIABLE, defaults);
  if (((implied ^ parameters) & LX_COLL_STRENGTH_MASK) != 0 &&
      !suffix.starts_with(kStrengthStart)) {
    char full_room[LX_UCA_SUFFIX_SIZE];
    // The suffix is built again with every group, and just its strength is kept: from one that
    // begins with "_S2" come those three characters, written before the shorter suffix.
    writer.append(suffix_in(full_room, true).substr(0, kStrengthStart.size() + 1));
  }
  writer.append(suffix);
  return status;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

lxcollid lxGetCollationID(const void* name, size_t length, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  const std::string_view text = as_text(byte_span(name, length));
  // The reserved names are tried first and need no search of the language data. Case does not
  // matter.
  for (size_t index = 0; index < std::size(kReservedNames); ++index) {
    if (ascii::equal_ignoring_case(text, kReservedNames[index])) return kFirstReserved + index;
  }
  ub4 options = 0;
  ub2 sort_id = 0;
  ub4 defaults = 0;
  ub4 not_found = 0;
  lxpsget0(name, length, locale::searched_list(*glo), 0, &options, &sort_id, &defaults, &not_found);
  if (not_found != 0) return locale::fail(*glo, LX_STATUS_UNKNOWN_COLLATION);
  // A UCA name may leave groups out; they are filled in from the sort's defaults, so a short and a
  // full spelling give the same id.
  if (locale::is_uca_name(text)) options = lxucaMergeCollationParameters(options, defaults);
  // Each part is masked to its own bits, so neither can alter the other.
  return (options & ~LX_COLL_SORT_MASK) | (sort_id & LX_COLL_SORT_MASK);
}

// Returns the length of the name, or 0 on failure. Even then `out` may hold part of a name, so
// callers must go by the length or the status.
size_t lxGetCollationName(lxcollid id, ub4 all_parameters, char* out, size_t size, lxglo* glo) {
  const std::optional<SortName> name = name_of(id, *glo);
  if (!name) return locale::fail(*glo, LX_STATUS_UNKNOWN_COLLATION);
  const ub4 parameters = id & ~LX_COLL_SORT_MASK;
  ub4 status = LX_STATUS_OK;
  ByteWriter writer(out, size);
  writer.append(name->text);
  if (locale::is_uca_name(name->text)) {
    status = append_parameters(writer, parameters, name->default_parameters, all_parameters != 0);
  } else if (parameters != 0) {
    // name_of has let through no parameters but these two, so what is not accent-insensitive is
    // case-insensitive.
    writer.append(parameters == LX_COLL_ACCENT_INSENSITIVE ? "_AI" : "_CI");
  }
  // A lack of room takes precedence over a status from the parameters.
  if (!writer.terminate()) status = LX_STATUS_OUTPUT_TOO_SMALL;
  locale::set_status(*glo, status);
  return status == LX_STATUS_OK ? writer.size() : 0;
}

// An id is valid if it has a name, so a sort that is absent from the language data makes its id
// invalid.
boolean lxCollationIDIsValid(lxcollid id, lxglo* glo) { return name_of(id, *glo).has_value(); }

ub4 lxGetCollationType(lxcollid id, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (id == 0) return LX_COLL_TYPE_NONE;
  // Tested before name_of, which finds names for pseudo ids too and would make them pass as named.
  if (locale::is_pseudo_collation(id)) return LX_COLL_TYPE_PSEUDO;
  return name_of(id, *glo) ? LX_COLL_TYPE_NAMED : locale::fail(*glo, LX_STATUS_UNKNOWN_COLLATION);
}

// A named id comes back unchanged if it is valid; a pseudo id is resolved against the handle's
// sort.
lxcollid lxGetEffectiveCollation(const lxhnd* handle, lxcollid id, ub4 mode, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  if (!locale::is_pseudo_collation(id)) {
    return name_of(id, *glo) ? id : locale::fail<lxcollid>(*glo, LX_STATUS_UNKNOWN_COLLATION);
  }
  const ub2 slot = handle->sort_slot;
  // The handle knows its sort by slot, but the result must be a stored id, so the slot is
  // translated. Slot 0 is the binary sort, which has no entry.
  const lxcollid sort_id = slot == 0 ? ub2{LX_COLL_BINARY} : locale::boot_of(*glo).entry(slot).id();
  // The handle's sort goes in with its options as the own collation, with binary as the
  // alternative and 0 as the result on failure.
  return lxpPseudoToNamedCollation((handle->options & ~LX_COLL_SORT_MASK) | sort_id, LX_COLL_BINARY,
                                   0, handle, id, static_cast<ub2>(mode), glo);
}

lxcollid lxLxitmToCollationID(const lxitm* settings, lxglo* glo) {
  if (settings->valid == 0) return locale::fail(*glo, LX_STATUS_INVALID_ARGUMENT);
  // Settings without a sort are no error: the result is 0 and the status is not touched.
  if (settings->has_sort == 0) return 0;
  const lxcollid parameters = settings->sort_options & ~LX_COLL_SORT_MASK;
  if (settings->sort_slot == 0) return parameters | LX_COLL_BINARY;
  const locale::BootView boot = locale::boot_of(*glo);
  // The slot comes from the caller, so it must prove to be a sort's before its entry is read;
  // another object's id would pass for a collation.
  if (!locale::is_slot_of_type(boot, settings->sort_slot, LX_OBJECT_SORT)) {
    return locale::fail(*glo, LX_STATUS_INVALID_ARGUMENT);
  }
  return parameters | boot.entry(settings->sort_slot).id();
}
