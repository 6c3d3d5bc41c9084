/*
 * Generates C++ source that defines the built-in locale objects as arrays of bytes. builtin_source
 * joins the parts: each object is built from the catalogue or by a fixed builder, initialiser
 * turns its image into a list of numbers, and definition wraps that in a declaration. The sizes
 * are taken from the types in locale/format/builtin.h, which this generator is itself compiled
 * against, so an image that does not match them stops the run instead of giving source that
 * disagrees with the header.
 */
#include "builtin.h"

#include "charset/charset.h"
#include "locale/format/builtin.h"
#include "locales/locales.h"

namespace tessel::datagen {
namespace {

// The reference points into the given vector, so the catalogue must outlive its use. An unknown id
// ends in fail, which has to leave the function because there is no entry to return.
template <typename Kind>
const Kind& entry_with_id(const std::vector<Kind>& entries, uint16_t id) {
  for (const Kind& entry : entries) {
    if (entry.id == id) return entry;
  }
  fail("a catalogue lacks the id " + std::to_string(id));
}

// The size must match exactly. A longer image would not fit the array, and a shorter one would
// compile with zeros silently filling the rest.
std::string initialiser(const Image& image, size_t size) {
  if (image.size() != size) {
    fail("it has " + std::to_string(image.size()) + " bytes, not " + std::to_string(size));
  }
  std::string text = "{";
  size_t column = 0;
  for (const char byte : image.render({})) {
    // A line break goes before every twentieth byte, beginning with the first.
    text += column++ % 20 == 0 ? "\n    " : " ";
    // The cast keeps high bytes positive. The byte FF is written as 255, whereas a signed char
    // would give -1, which braces do not accept for an unsigned element.
    text += std::to_string(static_cast<uint8_t>(byte)) + ',';
  }
  return text + "\n}";
}

// The type is taken from the header's declaration through decltype, so the source never spells it
// out. With constinit the compiler rejects a definition that would need code at startup.
std::string definition(const std::string& name, const std::string& value) {
  return "constinit decltype(" + name + ") " + name + " = " + value + ";\n\n";
}

// The outer braces are for the object and the inner ones, from initialiser, for its array. The
// name is passed along so that a wrong size can be traced to its object.
std::string image_definition(const std::string& name, const Image& image, size_t size) {
  return definition(name, "{" + concerning(name, [&] { return initialiser(image, size); }) + "}");
}

// A BuiltinCharset has its bytes in a base class.
std::string charset_definition(const std::string& name, const Image& image, size_t size) {
  return definition(name, "{{" + concerning(name, [&] { return initialiser(image, size); }) + "}}");
}

// Language, territory and character set are the entries with id 1. The boot file is made from the
// same three images that are written out singly, so they agree. The indices below rely on the
// order of this list.
std::string default_locale(const Catalogue& catalogue) {
  constexpr size_t kLanguageSize = decltype(locale::lxdllan)::kSize;
  constexpr size_t kTerritorySize = decltype(locale::lxdlter)::kSize;
  constexpr size_t kCharsetSize = decltype(locale::lxdlchr)::kSize;
  const Objects objects = {
      build_language(catalogue, entry_with_id(catalogue.languages, 1), {kLanguageSize}),
      build_territory(catalogue, entry_with_id(catalogue.territories, 1), {kTerritorySize}),
      build_charset(catalogue, entry_with_id(catalogue.charsets, 1), kCharsetSize)};
  return image_definition("lxdlbot", build_boot_file(objects, true),
                          decltype(locale::lxdlbot)::kSize) +
         image_definition("lxdllan", objects[0].image, kLanguageSize) +
         image_definition("lxdlter", objects[1].image, kTerritorySize) +
         charset_definition("lxdlchr", objects[2].image, kCharsetSize);
}

std::string escape_charsets(const Catalogue& catalogue) {
  // The object is an array, so the size is that of one element.
  constexpr size_t kSize = std::remove_extent_t<decltype(locale::lxd2022arr)>::kSize;
  std::string members;
  for (size_t i = 0; i < locale::kBuiltinEscapeCharsets; ++i) {
    // The ids run downwards from LX_CHARSET_ISO_2022_JP, so element i holds the set whose id is i
    // lower. Every id in that range must be in the catalogue.
    const CharsetEntry& entry = entry_with_id(catalogue.charsets, LX_CHARSET_ISO_2022_JP - i);
    members += "{{" + initialiser(build_escape_charset(catalogue, entry).image, kSize) + "}}, ";
  }
  return definition("lxd2022arr", "{" + members + "}");
}

}  // namespace

// The definitions are placed inside the namespace of the header, so that the bare names within
// decltype find their declarations.
std::string builtin_source(const Catalogue& catalogue) {
  return "// Written by tools/datagen.\n"
         "#include \"locale/format/builtin.h\"\n\n"
         "namespace tessel::locale {\n\n" +
         default_locale(catalogue) + escape_charsets(catalogue) +
         charset_definition("lxdlucs", build_native_utf16(), decltype(locale::lxdlucs)::kSize) +
         charset_definition("lxdlutf16le", build_little_endian_utf16(),
                            decltype(locale::lxdlutf16le)::kSize) +
         charset_definition("lxdlwkb", build_common_code_charset(catalogue),
                            decltype(locale::lxdlwkb)::kSize) +
         charset_definition("lxdFixedCSHandleAL32UTF8", build_utf8_without_items(),
                            decltype(locale::lxdFixedCSHandleAL32UTF8)::kSize) +
         "}  // namespace tessel::locale\n";
}

}  // namespace tessel::datagen
