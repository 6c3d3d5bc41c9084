// The three directories that follow from a home's entry in the base table.
#include <array>

#include "base/byte_writer.h"
#include "platform/environment/base_table.h"

namespace tessel::platform {
namespace {

using Output = std::span<char>;
using KeptDirectory = Kept<std::array<char, kSettingSize>>;

// How a directory is derived, and the numbers of the places where it can fail. An answer that is
// too long to keep fails one place after the place for the caller's output.
struct Derivation {
  std::string_view below_parent;  // for a read-only home that is its own base
  std::string_view below_base;    // for any other read-only home
  bool ends_with_home_name;
  int home_failure;  // the result at the next two places
  ub8 unlisted_home_place;
  ub8 long_home_place;
  ub8 kept_place;
  ub8 writable_home_place;
  ub8 parent_place;
  ub8 base_place;
  ub8 no_home_place;
  ub8 no_parent_place;
  // A reference, so that a constexpr rule can still lead to a directory that is filled in at run
  // time.
  KeptDirectory& kept;
};

// These stand before the rules because each rule binds its own. With a shared one, a base home
// could come back as the base config.
constinit KeptDirectory kept_base_home;
constinit KeptDirectory kept_base_config;

// The places of derived answers stand two apart, 12, 14 and 16, because own_directory() reports
// place + 1 when an answer fits the caller's output but not the kept copy: 13, 15 or 17.
constexpr Derivation kBaseHome = {.below_parent = "/homes/",
                                  .below_base = "/homes/",
                                  .ends_with_home_name = true,
                                  .home_failure = SLZ_NOT_FOUND,
                                  .unlisted_home_place = 10,
                                  .long_home_place = 11,
                                  .kept_place = 9,
                                  .writable_home_place = 12,
                                  .parent_place = 14,
                                  .base_place = 16,
                                  .no_home_place = 5,
                                  .no_parent_place = 6,
                                  .kept = kept_base_home};

// Places 7 and 8 each serve two sites here, and the payload's code separates them:
// SLZ_CODE_TOO_LONG for a kept answer or an unlisted home, SLZ_CODE_NO_VALUE for a missing home or
// parent.
constexpr Derivation kBaseConfig = {.below_parent = "/config",
                                    .below_base = "",
                                    .ends_with_home_name = false,
                                    .home_failure = SLZ_FAILED,
                                    .unlisted_home_place = 8,
                                    .long_home_place = 9,
                                    .kept_place = 7,
                                    .writable_home_place = 10,
                                    .parent_place = 12,
                                    .base_place = 14,
                                    .no_home_place = 7,
                                    .no_parent_place = 8,
                                    .kept = kept_base_config};

int deliver(SlosPayload& payload, std::string_view answer, Output output, ub8 place, int failure) {
  // Equality fails too, because the terminator needs a byte: an output of 10 takes at most 9
  // characters.
  if (answer.size() >= output.size()) {
    return report_at(payload, SLZ_CODE_TOO_LONG, output.size(), place, failure);
  }
  // Clears what an earlier step left behind, such as the report of find_base_entry() that
  // directory_of() passes over for an unlisted home.
  payload = {};
  return static_cast<int>(copy_terminated(output, answer));
}

int deliver_variable(SlosPayload& payload, std::string_view name, Output output) {
  ub4 error;
  // slzgetevar() writes no terminator, so one byte is held back for the one added below.
  const int length =
      slzgetevar(&error, name.data(), name.size(), output.data(), output.size() - 1, 0);
  switch (error) {
    case 0: break;
    case SLZ_ERROR_NOT_FOUND: return report_at(payload, SLZ_CODE_NO_VALUE, 0, 0, length);
    case SLZ_ERROR_BAD_ARGUMENT: return report_at(payload, SLZ_CODE_TOO_LONG, 0, 0, length);
    default: return report_at(payload, SLZ_CODE_BAD_ARGUMENT, 0, 0, length);
  }
  payload = {};
  output[length] = '\0';
  return length;
}

// Writes the directory of a home that has an entry, and sets the place for its failures. False for
// a home that needs a parent and has none.
bool derive(const Derivation& rule, std::string_view home, const BaseEntry& entry,
            ByteWriter& answer, ub8& place) {
  // A writable home is its own answer, exactly as given: final slashes stay, and neither a folder
  // nor the home's name is added.
  if (!entry.read_only) {
    place = rule.writable_home_place;
    answer.append(home);
    return true;
  }
  home = without_final_slashes(home);
  // With home and base both /opt/v1 and the name h1, the base home is /opt/homes/h1 and the base
  // config is /opt/config. With the base /opt/b instead, they are /opt/b/homes/h1 and /opt/b.
  if (without_final_slashes(entry.base) == home) {
    const size_t slash = home.rfind('/');
    // No slash is left in a relative name such as v1, or in a path of slashes alone, which is
    // empty by now. `place` stays unset then, so the caller must not read it.
    if (slash == std::string_view::npos) return false;
    place = rule.parent_place;
    answer.append(home.substr(0, slash));
    answer.append(rule.below_parent);
  } else {
    place = rule.base_place;
    answer.append(entry.base);
    answer.append(rule.below_base);
  }
  if (rule.ends_with_home_name) answer.append(entry.home_name);
  return true;
}

int deliver_derived(SlosPayload& payload, const Derivation& rule, std::string_view home,
                    const BaseEntry& entry, Output output, ub8& place) {
  // Home, base and name are each under 1024 bytes, so the longest answer, 1023 + 7 + 1023 = 2053
  // bytes, fits here and only deliver() can find it too long.
  char buffer[3 * kSettingSize];  // two fields of the entry and a folder's name
  ByteWriter answer(buffer);
  if (!derive(rule, home, entry, answer, place)) {
    return report_at(payload, SLZ_CODE_NO_VALUE, 0, rule.no_parent_place, SLZ_NOT_FOUND);
  }
  return deliver(payload, answer.text(), output, place, SLZ_FAILED);
}

int directory_of(SlosPayload& payload, const Derivation& rule, std::string_view home,
                 Output output) {
  if (home.size() >= kSettingSize) {
    return report_at(payload, SLZ_CODE_TOO_LONG, kSettingSize, rule.long_home_place,
                     rule.home_failure);
  }
  BaseEntry entry;
  const int found = find_base_entry(payload, home, entry);
  if (found == SLZ_FAILED) return found;
  // A home without an entry, or without any table to look in, is answered with itself.
  if (found == SLZ_NOT_FOUND) {
    return deliver(payload, home, output, rule.unlisted_home_place, rule.home_failure);
  }
  ub8 place;
  return deliver_derived(payload, rule, home, entry, output, place);
}

int own_directory(SlosPayload& payload, const Derivation& rule, Output output) {
  // Once kept, the answer no longer follows changes to VELMAR_HOME or to the table.
  if (const auto* kept = rule.kept.get()) {
    return deliver(payload, kept->data(), output, rule.kept_place, SLZ_NOT_FOUND);
  }
  BaseEntry entry;
  const int found = find_own_base_entry(payload, entry);
  if (found == SLZ_FAILED) return found;
  // Nothing is kept on this path, so later calls read the variable anew.
  if (found == SLZ_NOT_FOUND) return deliver_variable(payload, kHomeVariable, output);

  std::array<char, kSettingSize> text = {};
  if (deliver_variable(payload, kHomeVariable, text) < 0) {
    return report_at(payload, SLZ_CODE_NO_VALUE, 0, rule.no_home_place, SLZ_NOT_FOUND);
  }
  ub8 place;
  const int length = deliver_derived(payload, rule, text.data(), entry, output, place);
  if (length < 0) return length;
  // `text` held the home until here and now takes the answer. The caller's output may be larger
  // than kSettingSize, so an answer can fit there and still fail here.
  if (deliver(payload, output.data(), text, place + 1, SLZ_FAILED) < 0) return SLZ_FAILED;
  rule.kept.keep(text);
  return length;
}

bool accept_arguments(SlosPayload* payload, const char* output, size_t size) {
  if (payload == nullptr) return false;
  *payload = {};
  if (output == nullptr || size == 0) payload->code = SLZ_CODE_BAD_ARGUMENT;
  return payload->code == 0;
}

int find_directory(const Derivation& rule, SlosPayload* payload, const char* home,
                   size_t home_length, char* output, size_t size) {
  if (!accept_arguments(payload, output, size)) return SLZ_FAILED;
  // Null stands for the process's own home, whose answer can be kept; a home that is passed in is
  // looked up on each call.
  if (home == nullptr) return own_directory(*payload, rule, {output, size});
  return directory_of(*payload, rule, tessel::bounded_text(home, home_length), {output, size});
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

int slzgetohvlmbase(SlosPayload* payload, const char* home, size_t home_length, char* output,
                    size_t size) {
  if (!accept_arguments(payload, output, size)) return SLZ_FAILED;
  BaseEntry entry;
  if (home == nullptr) {
    const bool answered = find_own_base_entry(*payload, entry) > 0 &&
                          deliver(*payload, entry.base, {output, size}, 1, SLZ_FAILED) > 0;
    if (answered) return static_cast<int>(std::strlen(output));
    // A shortage says nothing about whether there is an entry, so VELMAR_BASE must not stand in
    // for it. After other failures it does.
    if (is_shortage(payload->os_error)) return SLZ_FAILED;
    return deliver_variable(*payload, "VELMAR_BASE", {output, size});
  }
  const std::string_view path = tessel::bounded_text(home, home_length);
  // Refuses an empty home and a single character such as "/".
  if (path.size() < 2) return report_at(*payload, SLZ_CODE_BAD_ARGUMENT, 0, 0, SLZ_FAILED);
  const int found = find_base_entry(*payload, path, entry);
  return found < 0 ? found : deliver(*payload, entry.base, {output, size}, 7, SLZ_FAILED);
}

int slzgetohvlmbasehome(SlosPayload* payload, const char* home, size_t home_length, char* output,
                        size_t size) {
  return find_directory(kBaseHome, payload, home, home_length, output, size);
}

int slzgetohvlmbaseconfig(SlosPayload* payload, const char* home, size_t home_length, char* output,
                          size_t size) {
  return find_directory(kBaseConfig, payload, home, home_length, output, size);
}
