// A locale that names only its language must print no replacement characters.
#include "charset/code_page.h"
#include "locale/format/language.h"
#include "locale/format/territory.h"
#include "locales/locales.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

// Both bounds are part of the range. Texts are read back from the rendered bytes, as a reader of
// the finished object would see them, and the first unit without a code fails.
template <typename View>
void check_texts(const Object& object, size_t first, size_t last, const CharsetEntry& charset) {
  const std::string bytes = object.image.render({});
  const CodePage& page = code_page_of(charset);
  for (size_t item = first; item <= last; ++item) {
    const auto units = View(bytes.data()).text(item);
    const std::u16string text(units.begin(), units.end());
    for (const char16_t unit : text) {
      if (page.code_of(unit) != CodePage::kNoCode) continue;
      fail("its default set " + charset.name + " cannot hold \"" + to_utf8(text) + '"');
    }
  }
}

}  // namespace

void check_default_charset(const Catalogue& catalogue, const LanguageEntry& entry) {
  // The front of this list is also what build_language stores as the default, so a new order there
  // changes which set is tested.
  const CharsetEntry& charset = find_entry(catalogue.charsets, entry.charsets.front());
  check_texts<locale::LanguageView>(build_language(catalogue, entry), locale::kShortDayNameItems,
                                    locale::kBcItem, charset);
  // Both objects are built for a file, as the compiled-in edition sets neither of the items that
  // bound this range.
  check_texts<locale::TerritoryView>(build_territory(catalogue, catalogue.default_territory(entry)),
                                     locale::kDualCurrencyItem, locale::kLongDateFormatItem,
                                     charset);
}

}  // namespace tessel::datagen
