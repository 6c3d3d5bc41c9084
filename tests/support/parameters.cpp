/*
 * Wraps a parameter handle so that tests can write and expect UTF-8 while the reader works in
 * another character set or in UTF-16. Input is encoded on its way in and kept in texts_ or in a
 * file, then read against table_, whose last entry is blank and closes it. Results and error
 * messages come back through decode(), and store() lists what the handle holds.
 */
#include "support/parameters.h"

#include <tesselcore/convert.h>
#include <tesselcore/text.h>

#include <algorithm>
#include <stdexcept>

#include "support/numbers.h"

namespace tessel::test {

// kUtf16 names no locale, so ".UTF8" stands in for it. utf16_ is declared before locale_ and
// therefore has its value when locale_ is built.
Parameters::Parameters(std::string_view locale, const lrmcallbacks* callbacks)
    : utf16_(locale == kUtf16), locale_(utf16_ ? ".UTF8" : locale) {
  // The callback captures nothing, as it must convert to a plain function pointer. It finds the
  // object through the argument, for which lrminiu gets this.
  const auto on_error = [](void* argument, const char* message) {
    auto& self = *static_cast<Parameters*>(argument);
    self.messages.push_back(self.decode(message, false));
  };
  handle = lrminiu(locale_.handle(), locale_.glo(), on_error, this, utf16_ ? LRM_UTF16 : 0,
                   callbacks, this);
  if (handle == nullptr) throw std::runtime_error("no parameter handle");
  // The ten definitions below and the closing entry use 11 of the 64 places.
  table_.reserve(64);  // references to definitions stay good
  clear_table();
  define("bool", LRM_BOOLEAN);
  define("text", LRM_STRING);
  define("int", LRM_INTEGER);
  define("file", LRM_FILE_NAME);
  define("number", LRM_NUMBER);
  define("big", LRM_UNSIGNED64);
  define("list", LRM_STRING, LRM_LIST);
  define("first", LRM_STRING, LRM_LIST).position = 0;
  define("second", LRM_STRING, LRM_LIST).position = 1;
  define("rest", LRM_STRING, LRM_LIST).position = LRM_AFTER_FLAG;
}

const char* Parameters::defined(std::string_view utf8) {
  // Two zero bytes end a UTF-16 text as well as a byte text. A deque doesn't move its elements
  // when it grows at the end, so earlier pointers stay good.
  return texts_.emplace_back(file_bytes(utf8) + std::string(2, '\0')).data();
}

lrmdefinition& Parameters::define(std::string_view name, ub1 kind, ub4 flags) {
  names_.emplace_back(name);
  // Fills the blank closing entry and then adds a new one, so the new definition is the last but
  // one. names_ grows in step, which lets definition() use the same index for both.
  table_.back() = {.name = defined(name), .flags = flags, .position = -1, .kind = kind};
  table_.emplace_back();
  return table_[table_.size() - 2];
}

lrmdefinition& Parameters::definition(std::string_view name) {
  return table_[std::find(names_.begin(), names_.end(), name) - names_.begin()];
}

void Parameters::clear_table() {
  names_.clear();
  table_.assign(1, {});
}

std::string Parameters::file_bytes(std::string_view utf8) const {
  const std::string encoded = bytes(utf8);
  if (!utf16_) return encoded;
  // One unit for each byte is enough: "日" has three bytes and one unit, and a four-byte character
  // has two units.
  std::vector<lxuchar> units(encoded.size() + 1);
  const size_t count = lxgt2u(units.data(), units.size(), encoded.data(), locale_.charset(),
                              encoded.size(), 0, locale_.glo());
  return {reinterpret_cast<const char*>(units.data()), count * sizeof(lxuchar)};
}

int Parameters::read_text(std::string_view utf8) {
  return lrmpst(handle, &descriptor, table(), defined(utf8));
}

int Parameters::read_file(std::string_view utf8, std::string_view name) {
  return lrmpfi(handle, &descriptor, table(), folder.write(name, file_bytes(utf8)).c_str());
}

int Parameters::read_arguments(const std::vector<std::string>& utf8) {
  std::vector<const char*> arguments;
  for (const std::string& argument : utf8) {
    // Arguments stay in the locale's character set even in UTF-16 mode, unlike files and parameter
    // texts.
    arguments.push_back(texts_.emplace_back(bytes(argument) + '\0').c_str());
  }
  return lrmpaa(handle, &descriptor, table(), arguments.data(), arguments.size());
}

std::string Parameters::decode(const void* text, bool is_utf16) const {
  const auto* chars = static_cast<const char*>(text);
  const bool in_units = (locale_.handle()->flags & LX_HANDLE_16BIT_UNITS) != 0;
  // In a set of 16-bit units a zero byte can be half of a character, so the length comes from
  // lxsulen, which counts bytes up to a zero unit.
  if (!is_utf16) return locale_.decode(in_units ? std::string_view(chars, lxsulen(text)) : chars);
  const size_t units = lxsulen(text) / sizeof(lxuchar);
  // Three bytes for each unit are enough for UTF-8, as a surrogate pair needs four for its two.
  std::string bytes(3 * units + 1, '\0');
  bytes.resize(lxgu2t(bytes.data(), locale_.charset(), bytes.size(),
                      static_cast<const lxuchar*>(text), units, 0, locale_.glo()));
  return locale_.decode(bytes);
}

std::string Parameters::show(ub1 kind, const lrmexportedvalue& value) const {
  const auto* bytes = static_cast<const char*>(value.value);
  switch (kind) {
    case LRM_BOOLEAN: return *bytes != 0 ? "true" : "false";
    case LRM_INTEGER: return std::to_string(*static_cast<const sb4*>(value.value));
    case LRM_UNSIGNED64: return std::to_string(*static_cast<const ub8*>(value.value));
    // The first byte is the length of the number that follows: 02 C1 02 shows as "1".
    case LRM_NUMBER: return number_text(std::string(bytes + 1, bytes[0]));
    // Drops the folder, so the result doesn't depend on where the file lies. Without a slash, npos
    // + 1 is 0 and the whole name stays.
    case LRM_FILE_NAME: return std::string(bytes).substr(std::string_view(bytes).rfind('/') + 1);
    default: return decode(bytes, value.utf16_block != nullptr);
  }
}

std::string Parameters::store(lrmhandle* copy) const {
  lrmhandle* owner = copy != nullptr ? copy : handle;
  lrmexportedkey* keys = nullptr;
  ub4 count = 0;
  if (lrmgakv(owner, &keys, &count) != 0) throw std::runtime_error("no export");
  std::string text;
  // Keys are walked from the last to the first to list the oldest first, but the values of a key
  // keep their order: "int=5 list=(a b)" gives "int=5|list=a|list=b|".
  for (ub4 index = count; index-- > 0;) {
    const lrmexportedkey& key = keys[index];
    for (ub4 at = 0; at < key.count; ++at) {
      const lrmexportedvalue& value = key.values[at];
      if (value.qualifier != nullptr) text += decode(value.qualifier, false) + ".";
      text += decode(key.key, key.utf16_block != nullptr) + "=" + show(key.kind, value) + "|";
    }
  }
  // The export goes back to the handle that made it, after the text has copied all it needs.
  lrmfkv(owner, keys, count);
  return text;
}

}  // namespace tessel::test
