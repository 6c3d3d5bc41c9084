// Compiles a pattern and runs every REGEXP function on a subject, in memory and through short reads
// of a large object. Both may be broken text.
#include <tesselcore/regex_program.h>

#include "support/fuzz_input.h"
#include "support/patterns.h"
#include "support/sort_versions.h"
#include "support/text_sets.h"

namespace {

using namespace tessel::test;

struct Call {
  const lxregex* regex;
  const Locale& locale;
  ub4 position;
  ub4 occurrence;
  ub2 group;
  const ExactBuffer& subject;
  const ExactBuffer& replacement;

  bool failed() const { return locale.status() != LX_STATUS_OK; }
};

void run_in_memory(const Call& call, size_t room) {
  const ExactBuffer buffer(room);
  ub1* out = buffer.data();
  const ExactBuffer& subject = call.subject;
  lxhnd* handle = call.locale.handle();
  lxglo* glo = call.locale.glo();

  lxregsub groups[LXREG_MAX_CAPTURES + 1];
  if (lxregexec(call.regex, subject.data(), subject.size(), nullptr, call.position, call.occurrence,
                nullptr, nullptr, LXREG_OFFSETS, groups, std::size(groups), handle,
                glo) == LXREG_MATCH) {
    FUZZ_CHECK(groups[0].end <= subject.size());
    for (const lxregsub& group : groups) {
      FUZZ_CHECK(!group.set || (groups[0].start <= group.start && group.start <= group.end &&
                                group.end <= groups[0].end));
    }
  }
  if (call.failed()) return;
  FUZZ_CHECK(lxkRegexpSubstrNSub(call.regex, &out, room, subject.data(), subject.size(),
                                 call.position, call.occurrence, call.group, handle, glo) <= room);
  FUZZ_CHECK(lxkRegexpReplace(call.regex, &out, room, subject.data(), subject.size(),
                              call.replacement.data(), call.replacement.size(), call.position,
                              call.occurrence, nullptr, nullptr, handle, glo) <= room);
}

// Where both forms are defined, they must agree.
void compare_with_large_object(const Call& call, LargeObject& object) {
  const ExactBuffer& subject = call.subject;
  lxhnd* handle = call.locale.handle();
  lxglo* glo = call.locale.glo();
  const bool found = lxkRegexpLike(call.regex, subject.data(), subject.size(), handle, glo);
  if (call.failed()) return;
  const sb4 searched = lxregexec(call.regex, subject.data(), subject.size(), nullptr, 0, 1, nullptr,
                                 nullptr, LXREG_OFFSETS, nullptr, 0, handle, glo);
  if (call.failed()) return;
  FUZZ_CHECK(found == (searched == LXREG_MATCH));
  const bool found_in_object = lxkRegexpLikeLob(call.regex, &object.lob, handle, glo);
  if (call.failed()) return;
  const ub8 written =
      lxkRegexpReplaceLob(call.regex, &object.lob, call.replacement.data(), call.replacement.size(),
                          call.position, call.occurrence, handle, glo);
  if (call.failed() || !(handle->flags & LX_HANDLE_SINGLE_BYTE) || call.position == 0) return;

  FUZZ_CHECK(found == found_in_object && written == object.written.size());
  const ExactBuffer buffer(written + 1);
  ub1* out = buffer.data();
  const size_t length = lxkRegexpReplace(
      call.regex, &out, buffer.size(), subject.data(), subject.size(), call.replacement.data(),
      call.replacement.size(), call.position, call.occurrence, nullptr, nullptr, handle, glo);
  FUZZ_CHECK(call.failed() || buffer.text(length) == object.written);
}

bool has_list(const lxregex& regex) {
  for (const ub1* arc = regex.program; arc < regex.program + regex.program_length;) {
    if (lxregsergop(arc) == LXREG_OP_LIST) return true;
    arc = lxregsergem(arc);
  }
  return false;
}

// What matches in binary matches when case is ignored, unless a list then takes other characters.
void compare_with_ignored_case(const Call& call) {
  lxregex regex = *call.regex;
  if (has_list(regex)) return;
  const auto search = [&](ub4 case_option) {
    regex.flags = (regex.flags & ~(LXREG_HEED_CASE | LXREG_IGNORE_CASE)) | case_option;
    return lxregexec2(&regex, call.subject.data(), call.subject.size(), nullptr, 0, 1, nullptr,
                      nullptr, LXREG_OFFSETS, nullptr, 0, call.locale.handle(), LX_COLL_BINARY,
                      call.locale.glo());
  };
  FUZZ_CHECK(search(LXREG_HEED_CASE) != LXREG_MATCH || search(LXREG_IGNORE_CASE) != LXREG_NO_MATCH);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static SetLocale locales[] = {SetLocale("AL32UTF8"),  SetLocale("ISO-8859-1"),
                                SetLocale("AL16UTF16"), SetLocale("AL16UTF16LE"),
                                SetLocale("IBM930"),    SetLocale("GB18030"),
                                SetLocale("SHIFT-JIS"), SetLocale("UTFE")};
  static constexpr const char* kSorts[] = {"BINARY", "BINARY_CI",       "BINARY_AI",
                                           "CZECH",  "MULTILINGUAL_AI", "UCA1400_ROOT_CI"};
  FuzzInput input(data, size);
  SetLocale& locale = locales[input.byte() % std::size(locales)];
  const std::string sort = with_built_versions(input.pick(kSorts));
  static const Locale kNames;
  lxhnd named = *kNames.handle();
  lxhlmod(&named, sort.data(), sort.size(), LX_ITEM_SORT, 0, 0, kNames.glo());
  locale.handle()->sort_slot = named.sort_slot;
  locale.handle()->options = named.options;

  constexpr ub4 kOptions = LXREG_HEED_CASE | LXREG_IGNORE_CASE | LXREG_PERIOD_MATCHES_LINE_FEED |
                           LXREG_MULTI_LINE | LXREG_PREFER_SHORT | LXREG_IGNORE_BLANKS;
  const ub4 options = input.value<ub2>() & kOptions;
  const uint8_t numbers = input.byte();
  const uint8_t sizes = input.byte();
  const ExactBuffer pattern(input.counted());
  const ExactBuffer replacement(input.counted());
  const ExactBuffer subject(input.bytes(200));

  lxregex regex;
  if (lxregcomp(&regex, pattern.data(), pattern.size(), 0, options, nullptr, locale.handle(),
                locale.glo()) == 0) {
    regex.interrupt = [](void*) -> boolean { return 1; };
    const Call call{&regex,  locale,     numbers & 3U, numbers >> 2 & 3U, ub2(numbers >> 6),
                    subject, replacement};
    run_in_memory(call, 1 + sizes);
    LargeObject object(subject.text(), locale.nul_width(), 1 + (sizes & 15));
    object.most_per_call = 1 + (sizes >> 4);
    if (locale.status() != LX_STATUS_MATCH_FAILED) compare_with_large_object(call, object);
    if (locale.status() != LX_STATUS_MATCH_FAILED) compare_with_ignored_case(call);
  }
  lxregfree(&regex);
  return 0;
}
