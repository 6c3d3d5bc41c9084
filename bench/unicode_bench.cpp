#include <libxml/entities.h>
#include <libxml/globals.h>
#include <tesselcore/unicode_text.h>
#include <tesselcore/xml.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <vector>

#include "support/compare.h"
#include "support/locale.h"
#include "support/real_text.h"
#include "support/texts.h"

namespace tessel::bench {
namespace {

constexpr size_t kTextBytes = 64 * 1024;
constexpr int kRoom = 8 * kTextBytes;

char16_t output[kRoom];
lxuchar* const kOutputUnits = reinterpret_cast<lxuchar*>(output);

std::u16string in_utf16(const std::string& utf8) {
  const icu::UnicodeString text = icu::UnicodeString::fromUTF8(utf8);
  return {text.getBuffer(), static_cast<size_t>(text.length())};
}

int icu_normalize(const UNormalizer2* (*form)(UErrorCode*), const std::u16string& text) {
  UErrorCode error = U_ZERO_ERROR;
  return unorm2_normalize(form(&error), text.data(), text.size(), output, kRoom, &error);
}

void compare_normalization(const lxuctx* context, const std::string& in,
                           const std::u16string& text) {
  const std::u16string decomposed(output, icu_normalize(unorm2_getNFDInstance, text));
  compare(
      "decompose UTF-16" + in, "unorm2_normalize", 1.5,
      [=] {
        sb4 position = 0;
        return lxuDecomposition(context, kOutputUnits, kRoom, test::units_of(text), text.size(),
                                &position, LX_DECOMPOSE_CANONICAL);
      },
      [=] { return icu_normalize(unorm2_getNFDInstance, text); });
  compare(
      "compose UTF-16" + in, "unorm2_normalize", 1.5,
      [=] {
        return lxuComposition(context, kOutputUnits, test::units_of(decomposed), decomposed.size());
      },
      [=] { return icu_normalize(unorm2_getNFCInstance, decomposed); });
}

void compare_properties(const lxuctx* context, const std::string& in, const std::u16string& text) {
  const auto sum_of = [=](auto look_up) {
    return [=] {
      unsigned sum = 0;
      for (const char16_t unit : text) sum += look_up(unit);
      return sum;
    };
  };
  compare("character properties" + in, "u_charType", 1.5,
          sum_of([=](char16_t unit) { return lxu4Property(context, unit); }),
          sum_of([](char16_t unit) { return u_charType(unit); }));
  compare(
      "upper case of UTF-16" + in, "u_strToUpper", 1,
      [=] {
        return lxuCnvCase(context, kOutputUnits, test::units_of(text), text.size(), LXU_CASE_UPPER);
      },
      [=] {
        UErrorCode error = U_ZERO_ERROR;
        return u_strToUpper(output, kRoom, text.data(), text.size(), "", &error);
      });
}

}  // namespace

void add_comparisons() {
  static const test::Locale locale(".AL32UTF8");
  const lxuctx* context = lxuCvtToCtx(locale.handle(), locale.glo());
  for (const std::string language : {"en", "fr", "ru", "ja"}) {
    const std::string text = test::real_text(language, kTextBytes);
    const std::string in = ", " + language;
    compare_normalization(context, in, in_utf16(text));
    compare_properties(context, in, in_utf16(text));
    compare(
        "XML escaping" + in, "xmlEncodeSpecialChars", 1,
        [=] {
          const auto* rest = reinterpret_cast<const ub1*>(text.data());
          size_t length = text.size();
          return lxXmlGEntEsc(output, kRoom, &rest, &length, 0, locale.handle(), locale.glo());
        },
        [=] { xmlFree(xmlEncodeSpecialChars(nullptr, BAD_CAST text.c_str())); });
  }
}

}  // namespace tessel::bench
