// What a Unicode context knows about code points.
//
//   const CharacterData data(context);
//   if (data.is(value, LXU_CLASS_LETTER)) upper = data.change_case(value, LXU_CASE_UPPER);
//
// A code point is a scalar value or a packed surrogate pair. A context without the database (one
// that was never bound) knows nothing: every code point is unassigned and maps to itself.
#pragma once

#include <tesselcore/unicode_text.h>

#include "locale/format/unicode_database.h"
#include "locale/objects.h"

namespace tessel::unicode {

// The form that the tables are keyed by. A value that is no code point stays as it is, and no table
// holds it.
constexpr uint32_t key_of(uint32_t code_point) {
  return code_point <= kLastCodePoint ? pack_code_point(code_point) : code_point;
}

constexpr uint32_t scalar_of(uint32_t code_point) {
  return is_surrogate_pair(code_point) ? unpack_code_point(code_point) : code_point;
}

// The ideographs that count as wide, and as words, whatever the version of the data.
bool is_ideograph(uint32_t scalar);

// The value of a Chinese digit, or of a multiplier from 10 to 10^8; -1 for anything else. The
// database leaves these numerals out.
int64_t cjk_numeral(uint32_t scalar);

class CharacterData {
 public:
  explicit CharacterData(const lxuctx* context) : context_(context), object_(find(context)) {}
  // Of the AL16UTF16 set; any other has no database.
  explicit CharacterData(const lxdcs* set) : context_(nullptr), object_(with_database(set)) {}

  // The database, if it is loaded already, as it is for a context that was bound to its area.
  static const lxdcs* loaded_database(const lxuctx* context) {
    if (context == nullptr || context->glo == nullptr) return nullptr;
    return with_database(static_cast<const lxdcs*>(
        locale::loaded_object(context->unicode_charset_slot, LX_OBJECT_CHARSET, *context->glo)));
  }

  bool has_database() const { return object_ != nullptr; }
  locale::UnicodeDatabase database() const { return locale::UnicodeDatabase(object_); }

  uint16_t property(uint32_t code_point) const {
    return has_database() ? database().property(key_of(code_point)) : 0;
  }
  unsigned category(uint32_t code_point) const { return LXU_CATEGORY(property(code_point)); }
  unsigned combining_class(uint32_t code_point) const {
    return has_database() ? database().combining_class(key_of(code_point)) : 0;
  }

  locale::LineBreakClass line_break_class(uint32_t code_point) const {
    if (!has_database()) return locale::LineBreakClass::kXX;
    return database().line_break_class(key_of(code_point));
  }
  locale::TextBreakClasses text_break_classes(uint32_t code_point) const {
    return has_database() ? database().text_break_classes(key_of(code_point))
                          : locale::TextBreakClasses();
  }

  bool is(uint32_t code_point, ub4 character_class) const;
  bool is_compatibility_character(uint32_t code_point) const;

  // 0 for a lone surrogate.
  unsigned columns(uint32_t code_point) const;

  // `flags` is an LXU_CASE_* operation; the result is a scalar value.
  uint32_t change_case(uint32_t code_point, ub4 flags) const;
  uint32_t lower_case(uint32_t code_point) const { return change_case(code_point, LXU_CASE_LOWER); }

 private:
  static const lxdcs* find(const lxuctx* context) {
    if (context == nullptr || context->glo == nullptr || context->unicode_charset_slot == 0) {
      return nullptr;
    }
    return with_database(locale::charset_in_slot(context->unicode_charset_slot, *context->glo));
  }
  static const lxdcs* with_database(const lxdcs* set) {
    return set != nullptr && set->lxdcsid == LX_CHARSET_AL16UTF16 ? set : nullptr;
  }

  bool is_xml_letter(uint32_t code_point) const;
  bool is_xml_name_character(uint32_t code_point) const;
  uint32_t look_up_case(uint32_t code_point, ub4 flags) const;
  uint32_t without_accents(uint32_t scalar) const;

  const lxuctx* context_;
  const lxdcs* object_;
};

}  // namespace tessel::unicode
