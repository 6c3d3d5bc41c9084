/*
 * Compiles a pattern in a locale's character set and searches or replaces with it: texts come in
 * as UTF-8, are encoded for the library, and results are turned back into UTF-8. A separate part
 * serves a large object from memory through callbacks, which get the LargeObject as their context
 * and count their calls in it.
 */
#include "support/patterns.h"

#include <cstdlib>
#include <stdexcept>

#include "support/exact_buffer.h"

namespace tessel::test {
namespace {

ub2 read_object(ub8 offset, ub8* amount, void* buffer, ub8 size, void* context, ub4) {
  auto& object = *static_cast<LargeObject*>(context);
  // `*amount` comes in as the request and goes out as the bytes delivered. The request must fit
  // both the buffer and the transfer size.
  if (*amount > size || size > object.lob.transfer_size) std::abort();
  ++object.reads;
  // A read at the end of the content fails just like one at `unreadable_from`. With 10 bytes of
  // content, `unreadable_from` 6 and `most_per_call` 4, requests for 8 bytes get 4 at offset 0, 2
  // at offset 4 and an error at 6.
  const size_t end = std::min(object.content.size(), object.unreadable_from);
  if (offset >= end) return 1;
  *amount = object.content.copy(static_cast<char*>(buffer),
                                std::min({*amount, object.most_per_call, end - offset}), offset);
  return 0;
}

ub2 write_object(ub8 offset, ub8* amount, void* buffer, ub8, void* context, ub4) {
  auto& object = *static_cast<LargeObject*>(context);
  // Writes must join up: after a short write the caller has to go on at the first byte that was
  // not taken.
  if (offset != object.written.size()) std::abort();
  ++object.writes;
  if (offset >= object.writable_bytes) return 1;
  *amount = std::min({*amount, object.most_per_call, object.writable_bytes - offset});
  object.written.append(static_cast<const char*>(buffer), *amount);
  return 0;
}

void measure_object(void* context, ub8* bytes, ub8* characters) {
  const auto& object = *static_cast<const LargeObject*>(context);
  *bytes = object.content.size();
  *characters = object.content.size() / object.width;
}

}  // namespace

// The callbacks hold `this`, so the object must stay where it was built.
LargeObject::LargeObject(std::string_view bytes, size_t character_width, size_t transfer_size)
    : lob{transfer_size, read_object, this, write_object, this, measure_object},
      content(bytes),
      width(character_width) {}

Pattern::Pattern(const Locale& locale, std::string_view pattern, std::string_view letters,
                 ub4 flags, ub2 charset_id)
    : locale_(locale) {
  const ExactBuffer bytes(locale.encode(pattern));
  code_ = lxkRegexpComp(&regex_, bytes.data(), bytes.size(), charset_id, letters.data(),
                        letters.size(), flags, nullptr, locale.handle(), locale.glo());
}

const lxregex* Pattern::compiled() const {
  if (code_ != 0) throw std::logic_error("the pattern gave " + std::to_string(code_));
  return &regex_;
}

std::string Pattern::find(std::string_view subject, ub8 occurrence) const {
  const ExactBuffer bytes(locale_.encode(subject));
  lxregsub groups[LXREG_MAX_CAPTURES + 1];
  const sb4 result =
      lxregexec(compiled(), bytes.data(), bytes.size(), nullptr, 0, occurrence, nullptr, nullptr,
                LXREG_OFFSETS, groups, std::size(groups), locale_.handle(), locale_.glo());
  if (result != LXREG_MATCH) return result == LXREG_NO_MATCH ? "none" : std::to_string(result);

  // Group offsets count bytes of the encoded subject, so the text before them is decoded and
  // measured. Behind one kana, offset 2 in Shift-JIS becomes 3 in UTF-8.
  const auto offset_in_utf8 = [&](size_t offset) {
    return locale_.decode(bytes.text(offset)).size();
  };
  const auto text_of = [&](const lxregsub& group) {
    const size_t start = offset_in_utf8(group.start);
    return std::string(subject.substr(start, offset_in_utf8(group.end) - start));
  };
  std::string shown = std::string(subject.substr(0, offset_in_utf8(groups[0].start))) + "<" +
                      text_of(groups[0]) + ">";
  shown += subject.substr(offset_in_utf8(groups[0].end));
  for (size_t number = 1; number < std::size(groups); ++number) {
    // A group that took part but matched nothing still shows, as "1=".
    if (groups[number].set) shown += " " + std::to_string(number) + "=" + text_of(groups[number]);
  }
  return shown;
}

std::string Pattern::replace(std::string_view subject, std::string_view replacement, ub4 position,
                             ub4 occurrence) const {
  const ExactBuffer bytes(locale_.encode(subject));
  const ExactBuffer with(locale_.encode(replacement));
  const ExactBuffer result(4096);
  ub1* out = result.data();
  const size_t length = lxkRegexpReplace(
      compiled(), &out, result.size(), bytes.data(), bytes.size(), with.data(), with.size(),
      position, occurrence, nullptr, nullptr, locale_.handle(), locale_.glo());
  return locale_.decode(result.text(length));
}

}  // namespace tessel::test
