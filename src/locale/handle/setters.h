// Putting objects into a handle. A function that returns false could not load its object, and has
// changed nothing.
#pragma once

#include "locale/handle/item_table.h"
#include "locale/shortfall.h"

namespace tessel::locale {

// Undoes a change that fails, also one that had to do without language data, which would leave
// texts out or in another set.
template <typename Change>
bool change_whole(lxhnd& handle, lxglo& glo, Change change) {
  const lxhnd before = handle;
  const ShortfallWatch watch(glo);
  if (change(before) && !watch.report()) return true;
  handle = before;
  return false;
}

// Of the settings that a handle holds itself, those that an operation needs.
struct HeldSettings {
  std::span<const CharacterSetting> characters = kCharacterSettings;
  std::span<const TextSetting> texts = kTextSettings;
};

// Copies the handle into another set. The settings that are left out keep their bytes of the old
// set, so the copy is only for those who do not read them.
bool copy_in_charset(const lxhnd& handle, ub2 slot, const HeldSettings& settings, lxhnd& copy,
                     lxglo& glo);

bool set_date_language(lxhnd& handle, ub2 slot, lxglo& glo);
bool set_iso_currency(lxhnd& handle, ub2 slot, lxglo& glo);
// The date format stays as it is.
bool set_calendar(lxhnd& handle, ub2 calendar, lxglo& glo);

// Clears a setting's field and returns the part that a text may fill.
MutableByteSpan clear_text(lxhnd& handle, const TextSetting& setting);
// Records the length of what was put there.
void finish_text(lxhnd& handle, const TextSetting& setting, size_t length);

// False, with a status, for a handle in UTF16 or AL16UTF16LE: the texts that it holds are still in
// the set that it had before.
bool takes_texts(const lxhnd& handle, lxglo& glo);

// Give a setting the value of the handle's territory.
bool reset_setting(lxhnd& handle, const TextSetting& setting, lxglo& glo);
bool reset_setting(lxhnd& handle, const CharacterSetting& setting, lxglo& glo);

// Whether `text`, in the handle's set, begins with a digit or a sign, so that a number would not
// read back with it.
bool begins_like_number(ByteSpan text, const lxhnd& handle, lxglo& glo);
// The same for character `index` of a setting, which has further parts of a text to keep apart
// from.
bool is_ambiguous(const CharacterSetting& setting, size_t index, ByteSpan character,
                  const lxhnd& handle, lxglo& glo);
// Whether it is not, and `unit` is one character and no quote in place of a decimal character.
bool takes_character(const CharacterSetting& setting, size_t index, ByteSpan unit,
                     const lxhnd& handle, lxglo& glo);

// Sets it to `characters`, a field in the set `from`. In place of one that the setting does not
// take in the handle's set, it gets the territory's.
void import_characters(lxhnd& handle, const CharacterSetting& setting, ByteSpan characters,
                       const lxdcs* from, lxglo& glo);

// Sets all that follows from the character set alone: table positions, width, shifts and flags.
void describe_charset(lxhnd& handle, const lxdcs* charset);
// The table positions alone, from the flags of a set without escape sequences.
void describe_tables(lxhnd& handle);
// Sets the positions of the display set's tables.
void describe_display_charset(lxhnd& handle, const lxdcs* charset);

// What every finished handle has: its area, the set of its names, a count of 1, and case folding
// loaded for the string operations.
void finish_handle(lxhnd& handle, lxglo& glo);

}  // namespace tessel::locale
