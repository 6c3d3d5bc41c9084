// Reads any bytes in every mode and several character sets. Unless a read fails, what is delivered
// is the file, apart from line feeds and the end of a last record.
#include <tesselcore/file.h>

#include "support/fuzz_input.h"
#include "support/locale.h"
#include "support/temporary_folder.h"

using namespace tessel::test;

// Writes the input's tail to one file, reads it back through lfird in the chosen format and
// compares what was collected with the content. The locales, the folder and the file name are made
// once and shared by all inputs, while the file is written anew before each open.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locales[] = {Locale(".US7ASCII"), Locale(".AL32UTF8"), Locale(".SHIFT-JIS"),
                                   Locale(".GB18030"),  Locale(".IBM930"),   Locale(".AL16UTF16")};
  static const TemporaryFolder folder;
  static lfictx* const files = lpminit()->files->context;
  static lfiname* const name = lfimknam(files, nullptr, folder.path("f").c_str(), 0, 1);
  constexpr ub2 kFormats[] = {LFIRF_TEXT, LFILRF_RD_ASIS, LFILRF_FORCE_NL, LFIRF_RECORD,
                              LFIRF_BLOCK};
  FuzzInput input(data, size);
  const Locale& locale = input.pick(locales);
  const ub2 format = input.pick(kFormats);
  const size_t block_size = 1 + input.byte();
  const bool needs_block = format == LFIRF_TEXT || format == LFIRF_RECORD;
  // A byte of 0 still leaves room for one whole block, or for one byte in the other formats.
  const ExactBuffer out(input.byte() + (needs_block ? block_size : 1));
  const std::string_view content = input.rest();
  folder.write("f", content);

  lfisni(files, locale.handle(), locale.glo());
  lfifile* file = lfifini(files, LFIOPTY_INPUT, 0, format, block_size, 0, nullptr);
  FUZZ_CHECK(lfiopn(files, file, name) == 0);
  const std::string newline = locale.encode("\n");
  std::string seen;
  bool failed = false;
  size_t calls = 0;
  for (sb8 length; (length = lfird(files, file, out.data(), out.size())) != LFI_END_OF_FILE;) {
    // Stops a reader that never reports the end: 10 bytes of content allow 14 calls.
    FUZZ_CHECK(++calls <= content.size() + 4);
    // Once set this stays set, so nothing is collected after a failure and a failed length is not
    // taken for a size.
    failed |= length == LFI_FAILED;
    if (!failed) seen += out.text(length) + (format == LFIRF_TEXT ? newline : "");
  }
  FUZZ_CHECK(lficls(files, file) == 0);

  if (format == LFIRF_RECORD) {
    // Checked after a failed read too: with blocks of 4, content of 10 bytes must deliver 10 / 4 *
    // 4 = 8.
    FUZZ_CHECK(seen == content.substr(0, content.size() / block_size * block_size));
  } else if (!failed) {
    FUZZ_CHECK(seen.starts_with(content) && seen.size() <= content.size() + newline.size() + 1);
  }
  return 0;
}
