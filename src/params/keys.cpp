// From the key that a user wrote to its definition, or to a request for help or the version.
#include "params/read/read.h"
#include "params/texts.h"

namespace tessel::params {
namespace {

enum class Request { kNone, kHelp, kVersion };

// A word that asks for something other than a definition. The row is passed over when the
// descriptor has its forbidding_flag.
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
    // Cutting the word to the length of the key makes "ver" match version, while "versions" is
    // longer than the word and does not match.
    const std::string_view word = abbreviates ? row.word.substr(0, text.size()) : row.word;
    const bool matches = is_exact ? word == text : ascii::equal_ignoring_case(word, text);
    if (matches && !has_flag(descriptor, row.forbidding_flag)) return row.request;
  }
  return Request::kNone;
}

// Texts of ASCII that are the same, but for the case of letters, have the same mark. It tells most
// definitions from a key at a glance, so that a file of many keys takes no longer for each.
constexpr uint32_t kAnyMark = 0;  // of all other texts

// Starts from 1 and takes in each unit with letters in lower case; setting the lowest bit keeps
// the result apart from kAnyMark. Different texts can share a mark: "a" gives 31 + 97 = 128 and so
// 129, and "b" gives 129 too. Equal marks therefore only mean that the names must be compared.
template <typename Unit>
uint32_t mark_of(const Unit* text) {
  uint32_t mark = 1;
  for (; *text != 0; ++text) {
    if (*text < ' ' || *text >= 0x80) return kAnyMark;
    mark = mark * 31 + ascii::to_lower(static_cast<uint8_t>(*text));
  }
  return mark | 1;
}

uint32_t mark_of_key(const lrmctx& context, const char* key) {
  const bool is_ascii = context.utf16 != 0 || Alphabet(context).is_ascii();
  // The bytes are read as unsigned, so that those from 0x80 up are seen as not ASCII. Where ASCII
  // bytes may mean other characters, no mark is made.
  return is_ascii ? mark_of(reinterpret_cast<const uint8_t*>(key)) : kAnyMark;
}

// Names are UTF-16 in a UTF-16 context though keys are not. ASCII characters have the same values
// in both, so the marks agree.
uint32_t mark_of_name(const lrmctx& context, const void* name) {
  return context.utf16 != 0 ? mark_of(static_cast<const lxuchar*>(name))
                            : mark_of_key(context, static_cast<const char*>(name));
}

// Null, which does without, when memory runs out.
const ub4* marks_of_names(lrmread& read) {
  // Made once and kept in `read`, so that later keys reuse them.
  if (read.name_marks != nullptr) return read.name_marks;
  const std::span<const lrmdefinition> definitions = definitions_in(read.table);
  // The extra element keeps the size above zero for an empty table.
  read.name_marks = read_copier(read).zeroed<ub4>(definitions.size() + 1);
  for (size_t at = 0; at < definitions.size() && read.name_marks != nullptr; ++at) {
    read.name_marks[at] = mark_of_name(context_of(read), definitions[at].name);
  }
  return read.name_marks;
}

// `marks` may be null.
sword find_whole_name(const lrmctx& context, const lrmdescriptor& descriptor,
                      const lrmdefinition* table, const ub4* marks, const char* key,
                      const lrmdefinition*& found) {
  const Matcher matcher(context, bytes_of(context, key), case_of_keys(descriptor));
  if (matcher.failed()) return LRM_ERROR_OUT_OF_MEMORY;
  const uint32_t mark = marks != nullptr ? mark_of_key(context, key) : kAnyMark;
  // Only a difference between two real marks rules a name out. Without marks the key's own is
  // kAnyMark, so the first test ends the expression before `marks` is read.
  const auto may_be = [&](size_t at) {
    return mark == kAnyMark || marks[at] == mark || marks[at] == kAnyMark;
  };
  size_t at = 0;
  while (table[at].name != nullptr && !(may_be(at) && matcher.equals(table[at].name))) ++at;
  found = table[at].name != nullptr ? &table[at] : nullptr;
  return 0;
}

struct Candidates {
  // Handed out only for a whole name or when there is no second match, so the earlier ones need
  // not be kept.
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
  // A whole name ends the search and wins over longer ones: "log" means log even if logfile came
  // before it and was counted.
  for (; table->name != nullptr && !found.is_whole_name; ++table) {
    if (matcher.begins(table->name)) found = {table, found.count + 1, matcher.equals(table->name)};
  }
  return found;
}

// As lrmpatk(), for keys that are written out.
sword resolve_whole(lrmhandle& handle, const lrmdescriptor& descriptor, const lrmdefinition* table,
                    const ub4* marks, const char* key, const lrmdefinition*& found) {
  lrmctx& context = *handle.context;
  if (const sword status = find_whole_name(context, descriptor, table, marks, key, found)) {
    return status;
  }
  if (found != nullptr) return 0;
  // The table comes first, so a definition named help or version hides the request.
  const Request request = request_in(context, descriptor, key);
  if (request == Request::kHelp) {
    const sword status = lrmprh(&handle, table, &descriptor);
    context.answered_request = 1;  // even if the help could not be written
    return status;
  }
  if (request == Request::kNone || descriptor.version == nullptr) return LRM_ERROR_UNKNOWN_KEY;
  // `found` stays null, by which resolve() knows that a request was answered. The function's
  // result is not passed on.
  descriptor.version(descriptor.version_argument);
  return 0;
}

sword resolve(lrmhandle* handle, const char* key, const lrmdescriptor* descriptor,
              const lrmdefinition* table, const ub4* marks, const lrmdefinition** definition) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || key == nullptr || descriptor == nullptr || table == nullptr ||
      definition == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  context->answered_request = 0;
  *definition = nullptr;
  const sword status = has_flag(*descriptor, LRM_ABBREVIATIONS)
                           ? lrmpatk(handle, descriptor, table, key, definition)
                           : resolve_whole(*handle, *descriptor, table, marks, key, *definition);
  // Success without a definition means that help or version was answered. An unknown key that is
  // ignored also ends with 0 and no definition, but answered_request stays 0, and that tells the
  // two apart.
  if (status == 0 && *definition == nullptr) context->answered_request = 1;
  if (status != LRM_ERROR_UNKNOWN_KEY) return status;
  return has_flag(*descriptor, LRM_IGNORE_UNKNOWN_KEYS) ? 0 : report(*context, status, key);
}

}  // namespace

sword find_definition(lrmread& read, const char* key, const lrmdefinition*& definition) {
  // marks_of_names() walks the table, so a null one must not reach it; resolve() then refuses it.
  const ub4* marks = read.table != nullptr ? marks_of_names(read) : nullptr;
  return resolve(read.handle, key, read.descriptor, read.table, marks, &definition);
}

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
  // A request counts as one more match: with a definition named host, "h" could also be help and
  // is ambiguous.
  const size_t matches = found->count + (request != Request::kNone ? 1 : 0);
  if (matches == 0) return LRM_ERROR_UNKNOWN_KEY;
  if (matches > 1) return report(*context, LRM_ERROR_AMBIGUOUS_KEY, key);
  *definition = found->last;
  // With a request as the single match no name was found, so the definition is null from here on.
  if (request == Request::kHelp) return lrmprh(handle, table, descriptor);
  const bool calls_version = request == Request::kVersion && descriptor->version != nullptr;
  return calls_version ? descriptor->version(descriptor->version_argument) : 0;
}

// Makes no marks, so each name up to the match is compared in full.
sword lrmckv(lrmhandle* handle, const char* key, const lrmdescriptor* descriptor,
             const lrmdefinition* table, const lrmdefinition** definition) {
  return resolve(handle, key, descriptor, table, nullptr, definition);
}
