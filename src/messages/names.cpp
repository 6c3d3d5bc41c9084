#include "messages/names.h"

#include <tesselcore/convert.h>
#include <tesselcore/locale_items.h>

#include "base/ascii.h"
#include "locale/handle/texts.h"
#include "locale/objects.h"
#include "text/reader.h"

const char* const lms_fblang[8] = {"eg", "frc", "din", "esa", "esm", "ptb", "gb", nullptr};
const char* const lms_pmlang[8] = {"ar", "f", "d", "e", "e", "pt", "us", nullptr};
const char* const lms_vlm_fblang[8] = {
    "egyptian",        "canadian french",      "german din", "latin american spanish",
    "mexican spanish", "brazilian portuguese", "english",    nullptr};
const char* const lms_vlm_pmlang[8] = {"arabic",  "french",     "german",   "spanish",
                                       "spanish", "portuguese", "american", nullptr};

namespace tessel::messages {
namespace {

const char* partner_of(std::string_view language, const char* const* languages,
                       const char* const* partners) {
  for (size_t row = 0; languages[row] != nullptr; ++row) {
    if (ascii::equal_ignoring_case(language, languages[row])) return partners[row];
  }
  return nullptr;
}

}  // namespace

ItemText ascii_item(const lxhnd& language, ub4 item, lxglo& glo) {
  lxhnd handle = language;
  if (item == LX_ITEM_LANGUAGE_ABBREVIATION && locale::has_built_in_charset(language)) {
    // Such a handle gives no texts, but another with its language does.
    if (lxhLaToId("AMERICAN_AMERICA.US7ASCII", 0, &handle, LX_LOCALE_TERMINATED, &glo) == nullptr) {
      return {};
    }
    handle.language_slot = language.language_slot;
  }
  alignas(lxuchar) ItemText text = {};
  lxhlinfo(&handle, item, text.data(), text.size(), &glo);
  if (lxhcsn(&handle, &glo) == LX_CHARSET_US7ASCII) return text;
  const ByteSpan source =
      text::before_nul(byte_span(text.data(), text.size()), locale::terminator_width(handle));
  ItemText converted = {};
  locale::to_ascii({converted.data(), converted.size() - 1}, source, handle, glo);
  return converted;
}

const char* stand_in_for(const char* abbreviation) {
  return partner_of(abbreviation, lms_fblang, lms_pmlang);
}

slmserr FileName::build_path(const char* language, char (&path)[SLMS_PATH_SIZE]) const {
  slmserr error;
  if (directory != nullptr) {
    slmsbdf(&error, path, sizeof path, directory, facility, language);
  } else {
    slmsbfn(&error, path, sizeof path, product, facility, language);
  }
  return error;
}

}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

size_t lxFbLang(char* out, size_t size, const char* language, size_t length, ub1 table,
                lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  locale::clear_warning(*glo);
  if (out == nullptr || size == 0 || language == nullptr || table > LMS_BY_NAME) return 0;
  const char* partner = table == LMS_BY_NAME
                            ? partner_of({language, length}, lms_vlm_fblang, lms_vlm_pmlang)
                            : partner_of({language, length}, lms_fblang, lms_pmlang);
  if (partner == nullptr) return 0;
  if (std::strlen(partner) >= size) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return copy_terminated({out, size}, partner);
}

size_t lmsatp(const char* product, const char* facility, const lxhnd* language, lxglo* glo,
              char* out, size_t size) {
  return lmsatd(nullptr, product, facility, language, glo, out, size);
}

size_t lmsatd(const char* directory, const char* product, const char* facility,
              const lxhnd* language, lxglo* glo, char* out, size_t size) {
  const ItemText abbreviation = ascii_item(*language, LX_ITEM_LANGUAGE_ABBREVIATION, *glo);
  const FileName name = {directory, product, facility};
  char path[SLMS_PATH_SIZE];
  if (name.build_path(abbreviation.data(), path).code != 0) return 0;
  const size_t length = std::strlen(path);
  if (out != nullptr && length < size) copy_terminated({out, size}, path);
  return length;
}
