// One character set of each kind, and a handle for any of them, the slotless UTF-16 sets included.
#pragma once

#include <string>

#include "support/locale.h"

namespace tessel::test {

struct SetKind {
  const char* name;
  // In UTF-8: a letter beyond ASCII in both cases, and one of the set's longest characters.
  const char* small;
  const char* capital;
  const char* longest;
};

inline constexpr SetKind kSetKinds[] = {
    {"ISO-8859-1", "é", "É", "§"}, {"IBM037", "é", "É", "§"},       {"SHIFT-JIS", "я", "Я", "漢"},
    {"EUC-JP", "я", "Я", "丂"},    {"BIG5-HKSCS", "ω", "Ω", "𠄌"},  {"GB18030", "я", "Я", "𠄌"},
    {"UTF8", "я", "Я", "漢"},      {"UTFE", "я", "Я", "漢"},        {"AL32UTF8", "я", "Я", "𠄌"},
    {"AL16UTF16", "я", "Я", "漢"}, {"AL16UTF16LE", "я", "Я", "漢"}, {"IBM930", "я", "Я", "漢"}};

// A handle for a slotless set keeps the flags of the set before, which are those of a set as
// different as can be for AL16UTF16LE.
class SetLocale : public Locale {
 public:
  explicit SetLocale(const std::string& set, const std::string& language = "AMERICAN")
      : Locale(language + "_AMERICA." + built_as(set)) {
    if (built_in_id(set) != 0) lxhnmod(handle(), built_in_id(set), LX_ITEM_CHARSET, 0, glo());
  }

  bool shift_sensitive() const { return has_flag(LX_HANDLE_SHIFT_SENSITIVE) && !is_slotless(); }
  bool single_byte() const { return has_flag(LX_HANDLE_SINGLE_BYTE) && !is_slotless(); }
  size_t nul_width() const { return has_flag(LX_HANDLE_16BIT_UNITS) || is_slotless() ? 2 : 1; }

 private:
  bool has_flag(ub4 flag) const { return (handle()->flags & flag) != 0; }
  bool is_slotless() const { return handle()->charset_slot >= LX_CHARSET_UTF16; }

  static std::string built_as(const std::string& set) {
    if (set == "UTF16") return "AL16UTF16";
    return set == "AL16UTF16LE" ? "IBM930" : set;
  }
  static ub2 built_in_id(const std::string& set) {
    if (set == "UTF16") return LX_CHARSET_UTF16;
    return set == "AL16UTF16LE" ? LX_CHARSET_AL16UTF16LE : 0;
  }
};

}  // namespace tessel::test
