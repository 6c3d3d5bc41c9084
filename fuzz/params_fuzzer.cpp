// Any bytes as a parameter text, a file or arguments, under any rules and in each kind of character
// set. Every file name leads to the one scratch file. What is then saved must read back.
#include <tesselcore/parameter_steps.h>
#include <tesselcore/text.h>

#include <filesystem>
#include <map>
#include <set>

#include "support/fuzz_input.h"
#include "support/parameters.h"

using namespace tessel::test;

namespace {

constexpr std::string_view kModes[] = {".US7ASCII", ".AL32UTF8",  ".SHIFT-JIS",      ".GB18030",
                                       ".IBM930",   ".AL16UTF16", Parameters::kUtf16};

std::string scratch_file;
int openings;

// Only so often, or a file that names itself twice would take for ever.
void confine(ub4*, const char*, size_t, char* out, size_t size, size_t* length) {
  *length = ++openings < 40 ? scratch_file.copy(out, size) : 0;
}

void read(Parameters& parameters, uint8_t source, const std::string& bytes) {
  const ExactBuffer text(bytes + std::string(2 + bytes.size() % 2, '\0'));
  if (source == 0) {
    lrmpst(parameters.handle, &parameters.descriptor, parameters.table(), text.data());
  } else if (source == 1) {
    lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), "");
  } else {
    const char* arguments[] = {text.chars(), text.chars() + bytes.size() / 4 * 2};
    lrmpaa(parameters.handle, &parameters.descriptor, parameters.table(), arguments, 2);
  }
}

// The bytes of each parameter's values, in order.
std::map<std::string, std::vector<std::string>> values_of(Parameters& parameters) {
  std::map<std::string, std::vector<std::string>> values;
  for (const lrmkeynode* node = parameters.handle->context->keys; node; node = node->next) {
    const size_t unit = parameters.handle->context->terminator_width;
    const auto text = [&](const char* bytes) {
      return std::string(bytes, unit == 1 ? std::strlen(bytes) : lxsulen(bytes));
    };
    for (const lrmvalue* value = node->key->values; value != nullptr; value = value->next) {
      const auto* bytes = static_cast<const char*>(value->value);
      std::vector<std::string>& list = values[text(node->key->name)];
      switch (value->kind) {
        case LRM_BOOLEAN: list.emplace_back(bytes, 1); break;
        case LRM_INTEGER: list.emplace_back(bytes, sizeof(sb4)); break;
        case LRM_UNSIGNED64: list.emplace_back(bytes, sizeof(ub8)); break;
        case LRM_NUMBER: list.emplace_back(bytes, 1 + bytes[0]); break;
        default: list.push_back(text(bytes));
      }
    }
  }
  return values;
}

void check_that_it_reads_back(Parameters& parameters) {
  const std::string name = parameters.folder.path("saved");
  std::filesystem::remove(name);
  if (lrmdtf(parameters.handle, name.c_str()) != 0) return;
  const auto saved = values_of(parameters);
  lrmsps(parameters.handle);
  // Qualifiers are not saved, so any parameter may come back with several values.
  std::vector<lrmdefinition> table;
  for (const lrmdefinition* row = parameters.table(); row->name != nullptr; ++row) {
    table.push_back(*row);
    table.back().flags |= LRM_LIST;
    if (row->kind == LRM_FILE_NAME) table.back().kind = LRM_STRING;
  }
  table.emplace_back();
  const lrmdescriptor rules = {};
  FUZZ_CHECK(lrmpfi(parameters.handle, &rules, table.data(), name.c_str()) == 0);
  FUZZ_CHECK(values_of(parameters) == saved);
}

// A value means the same from every source, or is refused by all of them.
void check_that_sources_agree(Parameters& parameters, std::string_view bytes) {
  constexpr std::string_view kWritten = "ab15., '\"()\\%KE+";
  constexpr std::string_view kKeys[] = {"text=", "number=", "int=", "big=", "bool=", "list="};
  std::string text(kKeys[bytes.size() % std::size(kKeys)]);
  for (const char byte : bytes.substr(0, 20)) {
    text += kWritten[static_cast<uint8_t>(byte) % kWritten.size()];
  }
  parameters.descriptor = {};
  std::set<std::pair<int, std::string>> outcomes;
  for (int source = 0; source < 3; ++source) {
    lrmsps(parameters.handle);
    const int status = source == 0   ? parameters.read_text(text)
                       : source == 1 ? parameters.read_file(text)
                                     : parameters.read_arguments({text});
    outcomes.emplace(status, parameters.store());
  }
  FUZZ_CHECK(outcomes.size() == 1);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static std::deque<Parameters> handles(std::begin(kModes), std::end(kModes));
  FuzzInput input(data, size);
  const size_t mode = input.byte() % std::size(kModes);
  const uint8_t source = input.byte() % 3;
  const ub4 flags = input.value<uint16_t>() | LRM_NO_HELP;
  const std::string bytes(input.rest());

  Parameters& parameters = handles[mode];
  lrmsps(parameters.handle);
  parameters.messages.clear();
  parameters.descriptor = {.translate_file_name = confine, .flags = flags};
  scratch_file = parameters.folder.write("scratch", bytes);
  openings = 0;
  read(parameters, source, bytes);
  parameters.store();
  check_that_it_reads_back(parameters);
  check_that_sources_agree(parameters, bytes);
  return 0;
}
