/*
 * Times UTF-16 operations against ICU and XML escaping against libxml2, then checks that walks and
 * searches over UTF-16 grow linearly. Texts are read and converted while the comparisons are
 * registered, so the timed steps do only the work in question. Steps that produce text write to
 * one shared buffer, which works because they run one after another and none reads what an earlier
 * one left. The library's context comes from a static locale, which has to outlive all the steps.
 */
#include <libxml/entities.h>
#include <libxml/globals.h>
#include <tesselcore/unicode_text.h>
#include <tesselcore/xml.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <vector>

#include "support/growth.h"
#include "support/locale.h"
#include "support/real_text.h"
#include "support/texts.h"

namespace tessel::bench {
namespace {

constexpr size_t kTextBytes = 64 * 1024;
// Eight units for each byte of the UTF-8 sample. A text never has more UTF-16 units than UTF-8
// bytes, so this leaves ample room for decomposition.
constexpr int kRoom = 8 * kTextBytes;

char16_t output[kRoom];
lxuchar* const kOutputUnits = reinterpret_cast<lxuchar*>(output);

std::u16string in_utf16(const std::string& utf8) {
  const icu::UnicodeString text = icu::UnicodeString::fromUTF8(utf8);
  // Copies the units with their length, as the ICU string and its buffer end with this function.
  return {text.getBuffer(), static_cast<size_t>(text.length())};
}

int icu_normalize(const UNormalizer2* (*form)(UErrorCode*), const std::u16string& text) {
  // Set afresh for each call, because ICU functions do nothing when they are handed an earlier
  // failure.
  UErrorCode error = U_ZERO_ERROR;
  return unorm2_normalize(form(&error), text.data(), text.size(), output, kRoom, &error);
}

void compare_normalization(const lxuctx* context, const std::string& in,
                           const std::u16string& text) {
  // Runs once at registration. The result is copied out of the shared buffer before any step can
  // overwrite it, and it gives both sides of the second comparison the same input to compose.
  const std::u16string decomposed(output, icu_normalize(unorm2_getNFDInstance, text));
  compare(
      "decompose UTF-16" + in, "unorm2_normalize", 1.5,
      [=] {
        // Passed by address, so each step starts again from 0.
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
  // Makes a step from a lookup function. The sum uses every result, so no lookup can be optimised
  // away. Both sides look up single units, so a surrogate pair counts as two lookups.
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

// `step` is given the rest of a text, and returns where to go on or null.
template <typename Step>
void compare_growth_of_walk(const std::string& operation, Step step) {
  compare_growth(operation, kTextBytes / 4, [=](size_t units) {
    // For the large text, 65,536 units, this makes 13,107 words of five units.
    return [=, text = in_utf16(test::repeated("word ", units / 5))] {
      size_t steps = 0;
      // The walk ends on null or on the zero unit that closes the string. `step` must return a
      // place beyond the one it was given, or the walk would never end.
      for (const lxuchar* rest = test::units_of(text); rest != nullptr && *rest != 0; ++steps) {
        rest = step(rest);
      }
      return steps;
    };
  });
}

void compare_growth_of_searches(const lxuctx* context) {
  static constexpr lxuchar kBlank[] = {' ', 0};
  // Moves past the unit just found, so that the next search does not find it again, and hands on
  // null to end the walk.
  const auto after = [](const lxuchar* found) { return found == nullptr ? found : found + 1; };
  compare_growth_of_walk("walk UTF-16 by words", [=](const lxuchar* rest) {
    return lxuSchBoundary(context, rest, LXU_TERMINATED, 1, LXU_WORDS);
  });
  compare_growth_of_walk("walk UTF-16 by characters", [=](const lxuchar* rest) {
    return rest + lxuCntCodepointGivenElement(context, rest, 1, LXU_CHARACTERS);
  });
  compare_growth_of_walk("walk UTF-16 by a set", [=](const lxuchar* rest) {
    return after(lxuSchSet(context, rest, LXU_TERMINATED, kBlank, 1, 0));
  });
  compare_growth_of_walk("walk UTF-16 by a pattern", [=](const lxuchar* rest) {
    return after(lxuSchPattern(context, rest, LXU_TERMINATED, kBlank, 1, 1, 0));
  });
  compare_growth_of_walk("walk UTF-16 by a code point", [=](const lxuchar* rest) {
    return after(lxu4SchChar(context, rest, ' ', 1, 0));
  });
  compare_growth("search UTF-16, near misses", kTextBytes / 4, [=](size_t units) {
    // The pattern is half as long as the text and differs only in its last unit, so 65,536 units
    // of "a" are searched for 32,768 of them and a "b". It is never found, and a search that
    // started over at each position would be quadratic.
    return [=, text = std::u16string(units, 'a'), pattern = std::u16string(units / 2, 'a') + u'b'] {
      return lxuSchPattern(context, test::units_of(text), text.size(), test::units_of(pattern),
                           pattern.size(), 1, 0);
    };
  });
}

// The peer knows only UTF-8.
void compare_escaping_in(const char* set, const std::string& language) {
  // Shared by the step, which uses its handle long after this function has returned.
  const auto locale = std::make_shared<test::Locale>(set);
  const std::string text = test::real_text(language, kTextBytes);
  // The name drops the dot, so ".IBM930" is shown as "IBM930". The text is encoded once, when the
  // step is made, and so conversion is not timed.
  compare(
      "XML escaping in " + std::string(set + 1) + ", " + language, "xmlEncodeSpecialChars", 3,
      [=, encoded = locale->encode(text)] {
        // The call takes both by address, so each step sets them anew to cover the whole text.
        const auto* rest = reinterpret_cast<const ub1*>(encoded.data());
        size_t length = encoded.size();
        return lxXmlGEntEsc(output, kRoom, &rest, &length, LX_XML_LAST_PIECE, locale->handle(),
                            locale->glo());
      },
      [=] { xmlFree(xmlEncodeSpecialChars(nullptr, BAD_CAST text.c_str())); });
}

}  // namespace

void add_comparisons() {
  // Static, because the context and the steps below go on using it after this function has
  // returned.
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
  // The first entry spells out std::pair to fix the element type; the others are converted to it.
  for (const auto& [set, language] : {std::pair(".SHIFT-JIS", "ja"),
                                      {".GB18030", "zh"},
                                      {".AL16UTF16", "ja"},
                                      {".IBM930", "ja"},
                                      {".IBM930", "en"}}) {
    compare_escaping_in(set, language);
  }
  compare_growth_of_searches(context);
}

}  // namespace tessel::bench
