// From the key that a user wrote to its definition, or to a request for help or the version.
#include "params/texts.h"

namespace tessel::params {
namespace {

enum class Request { kNone, kHelp, kVersion };

struct RequestWord {
  std::string_view word;
  Request request;
  ub4 forbidding_flag;
};

constexpr RequestWord kRequestWords[] = {{"help", Request::kHelp, LRM_NO_HELP},
                                         {"usage", Request::kHelp, LRM_NO_HELP},
                                         {"?", Request::kHelp, LRM_NO_HELP},
                                         {"version", Request::kVersion, LRM_NO_VERSION}};

// Whole words match in any case; abbreviations follow the rule for keys.
Request request_in(const lrmctx& context, const lrmdescriptor& descriptor, const char* key) {
  Alphabet::Room room;
  const std::string_view text = Alphabet(context).to_basic(bytes_of(context, key), room);
  const bool abbreviates = has_flag(descriptor, LRM_ABBREVIATIONS);
  const bool is_exact = abbreviates && has_flag(descriptor, LRM_WITH_CASE);
  for (const RequestWord& row : kRequestWords) {
    const std::string_view word = abbreviates ? row.word.substr(0, text.size()) : row.word;
    const bool matches = is_exact ? word == text : ascii::equal_ignoring_case(word, text);
    if (matches && !has_flag(descriptor, row.forbidding_flag)) return row.request;
  }
  return Request::kNone;
}

sword find_whole_name(const lrmctx& context, const lrmdescriptor& descriptor,
                      const lrmdefinition* table, const char* key, const lrmdefinition*& found) {
  const Matcher matcher(context, bytes_of(context, key), case_of_keys(descriptor));
  if (matcher.failed()) return LRM_ERROR_OUT_OF_MEMORY;
  while (table->name != nullptr && !matcher.equals(table->name)) ++table;
  found = table->name != nullptr ? table : nullptr;
  return 0;
}

struct Candidates {
  const lrmdefinition* last = nullptr;
  size_t count = 0;
  bool is_whole_name = false;  // of `last`, which ends the search
};

// The names that begin with `key`; nothing if memory runs out.
std::optional<Candidates> find_candidates(const lrmctx& context, const lrmdescriptor& descriptor,
                                          const lrmdefinition* table, const char* key) {
  const Matcher matcher(context, bytes_of(context, key), case_of_keys(descriptor));
  if (matcher.failed()) return std::nullopt;
  Candidates found;
  for (; table->name != nullptr && !found.is_whole_name; ++table) {
    if (matcher.begins(table->name)) found = {table, found.count + 1, matcher.equals(table->name)};
  }
  return found;
}

// As lrmpatk(), for keys that are written out.
sword resolve_whole(lrmhandle& handle, const lrmdescriptor& descriptor, const lrmdefinition* table,
                    const char* key, const lrmdefinition*& found) {
  lrmctx& context = *handle.context;
  if (const sword status = find_whole_name(context, descriptor, table, key, found)) return status;
  if (found != nullptr) return 0;
  const Request request = request_in(context, descriptor, key);
  if (request == Request::kHelp) {
    const sword status = lrmprh(&handle, table, &descriptor);
    context.answered_request = 1;  // even if the help could not be written
    return status;
  }
  if (request == Request::kNone || descriptor.version == nullptr) return LRM_ERROR_UNKNOWN_KEY;
  descriptor.version(descriptor.version_argument);
  return 0;
}

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmpatk(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
              const char* key, const lrmdefinition** definition) {
  if (definition == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  *definition = nullptr;
  lrmctx* context = owner_of(handle);
  if (context == nullptr || descriptor == nullptr || table == nullptr || key == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  if (!has_flag(*descriptor, LRM_ABBREVIATIONS)) return LRM_ERROR_NO_ABBREVIATIONS;

  const std::optional<Candidates> found = find_candidates(*context, *descriptor, table, key);
  if (!found) return LRM_ERROR_OUT_OF_MEMORY;
  if (found->is_whole_name) {
    *definition = found->last;
    return 0;
  }
  const Request request = request_in(*context, *descriptor, key);
  const size_t matches = found->count + (request != Request::kNone ? 1 : 0);
  if (matches == 0) return LRM_ERROR_UNKNOWN_KEY;
  if (matches > 1) return report(*context, LRM_ERROR_AMBIGUOUS_KEY, key);
  *definition = found->last;
  if (request == Request::kHelp) return lrmprh(handle, table, descriptor);
  const bool calls_version = request == Request::kVersion && descriptor->version != nullptr;
  return calls_version ? descriptor->version(descriptor->version_argument) : 0;
}

sword lrmckv(lrmhandle* handle, const char* key, const lrmdescriptor* descriptor,
             const lrmdefinition* table, const lrmdefinition** definition) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || key == nullptr || descriptor == nullptr || table == nullptr ||
      definition == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  context->answered_request = 0;
  *definition = nullptr;
  const sword status = has_flag(*descriptor, LRM_ABBREVIATIONS)
                           ? lrmpatk(handle, descriptor, table, key, definition)
                           : resolve_whole(*handle, *descriptor, table, key, *definition);
  if (status == 0 && *definition == nullptr) context->answered_request = 1;
  if (status != LRM_ERROR_UNKNOWN_KEY) return status;
  return has_flag(*descriptor, LRM_IGNORE_UNKNOWN_KEYS) ? 0 : report(*context, status, key);
}
