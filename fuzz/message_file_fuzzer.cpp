// Opens a damaged message file, with any cache, and looks numbers up in both faces. The input picks
// bytes to change in a sound file, since few random files would get past the header.
#include <tesselcore/message_steps.h>

#include <cstring>

#include "support/fuzz_input.h"
#include "support/message_files.h"

using namespace tessel::test;

namespace {

std::string sound_file(const MessageFolder& folder, const Locale& locale, ub4 last_base) {
  std::string source = "/c early\n";
  for (ub4 index = 0; index < 12; ++index) {
    const ub4 number = index * 7 + (index < 6 ? 0 : last_base);
    source += message_line(number, std::string(index * 29, 'x'), index);
    source += "/c " + std::string(1 + index * 19, 'k') + "\n";
  }
  FUZZ_CHECK(folder.compile(source, locale));
  return read_file(folder.file());
}

void look_up(lmshnd& handle, ub4 number, size_t size) {
  const ExactBuffer text(size);
  const ExactBuffer names(size / 2);
  ub2 count = 0;
  ub4 status = 0;
  lmsagbcmt(&handle, number, text.chars(), size, &count, names.chars(), names.size(), nullptr,
            &status);
  FUZZ_CHECK(status <= LMS_STATUS_BAD_FILE && status != LMS_STATUS_NO_FILE);
  FUZZ_CHECK(size < 2 || std::memchr(text.data(), 0, size) != nullptr);
  FUZZ_CHECK(std::strlen(lmsagbf(&handle, number, nullptr, 0)) < LMS_TEXT_BUFFER_SIZE);
  lxumsgbcmt(&handle, number, text.as<lxuchar>(), size, &count, names.as<lxuchar>(), names.size(),
             nullptr, nullptr);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const MessageFolder folder;
  static const std::string files[] = {sound_file(folder, Locale(".AL32UTF8"), 0),
                                      sound_file(folder, Locale(".SHIFT-JIS"), 65536 - 42)};
  static const Locale locales[] = {
      Locale("GERMAN_GERMANY.AL32UTF8"), Locale("GERMAN_GERMANY.AL16UTF16"),
      Locale("GERMAN_GERMANY.IBM930"), Locale("GERMAN_GERMANY.ISO-8859-1")};
  FuzzInput input(data, size);
  std::string file = input.pick(files);
  const Locale& locale = input.pick(locales);
  const auto message_cache = input.value<uint16_t>();
  const auto class_cache = input.value<uint16_t>();
  const uint8_t options = input.byte();
  for (int changes = input.byte(); changes > 0; --changes) {
    const size_t offset = input.value<uint16_t>() % file.size();
    file[offset] = static_cast<char>(input.byte());
  }
  if (options & 4) file.resize(input.value<uint16_t>() % file.size());
  folder.write("abcd.msb", file);
  folder.write("abcus.msb", options & 8 ? file : files[options >> 7]);

  Messages messages(folder, locale);
  messages.attach_cache(message_cache, class_cache, options & 1, options & 2);
  while (!input.empty()) {
    const ub4 number = input.value<ub4>() % 0x21000;
    look_up(messages.handle, number, input.value<uint16_t>() % 1200);
  }
  return 0;
}
