// A parameter handle with a table of every kind, that takes and shows UTF-8 whatever its mode.
//
//   Parameters parameters(".SHIFT-JIS");
//   parameters.read_text("int=5 list=(a b)");       // 0
//   parameters.store();                             // "int=5|list=a|list=b|"
#pragma once

#include <tesselcore/parameters.h>

#include <cstring>
#include <deque>
#include <string>
#include <vector>

#include "support/locale.h"
#include "support/temporary_folder.h"

namespace tessel::test {

class Parameters {
 public:
  static constexpr std::string_view kUtf16 = "UTF-16 mode";  // in place of a locale

  // The parameters are bool, text, int, file, number, big and list; and the lists first, second and
  // rest, for the positions 0 and 1 and for values after a flag.
  explicit Parameters(std::string_view locale = ".US7ASCII",
                      const lrmcallbacks* callbacks = nullptr);
  ~Parameters() { lrmtrm(handle); }

  // A terminated text in the form that definitions and parameter texts have; it lives as long as
  // this object does.
  const char* defined(std::string_view utf8);
  lrmdefinition& define(std::string_view name, ub1 kind, ub4 flags = 0);
  lrmdefinition& definition(std::string_view name);
  void clear_table();
  const lrmdefinition* table() const { return table_.data(); }

  // These return the reader's result.
  int read_text(std::string_view utf8);
  int read_file(std::string_view utf8, std::string_view name = "file");
  int read_arguments(const std::vector<std::string>& utf8);

  // A file's or an argument's bytes.
  std::string file_bytes(std::string_view utf8) const;
  std::string bytes(std::string_view utf8) const { return locale_.encode(utf8); }

  // "qualifier.key=value|" for each value, the oldest key first: of this store, or of a copy.
  std::string store(lrmhandle* copy = nullptr) const;

  lrmhandle* handle = nullptr;
  lrmdescriptor descriptor = {};
  std::vector<std::string> messages;
  TemporaryFolder folder;

 private:
  std::string decode(const void* text, bool is_utf16) const;
  std::string show(ub1 kind, const lrmexportedvalue& value) const;

  bool utf16_;
  Locale locale_;
  std::deque<std::string> texts_;
  std::vector<std::string> names_;
  std::vector<lrmdefinition> table_;
};

}  // namespace tessel::test
