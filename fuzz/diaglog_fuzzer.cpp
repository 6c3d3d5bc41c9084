// Whatever bytes a message holds, in any output set, it is one well-formed MESSAGE element.
#include <tesselcore/diaglog.h>

#include "diaglog/parsed_log.h"
#include "support/conversion.h"
#include "support/fuzz_input.h"

using namespace tessel::test;

namespace {

// Writes one message with one argument and a supplemental detail in the chosen set, converts the
// XML back to AL32UTF8 and counts its elements. A set's context is made by the first input that
// picks it and stays in sets for later ones. name goes to zirInit and id to the conversion back,
// so both must mean the same set.
struct OutputSet {
  const char* name;
  ub2 id;
  ldmctx* context = nullptr;
};

OutputSet sets[] = {{"US7ASCII", LX_CHARSET_US7ASCII},
                    {"ISO-8859-1", LX_CHARSET_ISO_8859_1},
                    {"AL32UTF8", LX_CHARSET_AL32UTF8},
                    {"UTF8", LX_CHARSET_UTF8},
                    {"UTFE", LX_CHARSET_UTFE},
                    {"UTF16", LX_CHARSET_UTF16},
                    {"AL16UTF16", LX_CHARSET_AL16UTF16},
                    {"IBM037", LX_CHARSET_IBM037},
                    {"IBM930", LX_CHARSET_IBM930},
                    {"SHIFT-JIS", LX_CHARSET_SHIFT_JIS},
                    {"EUC-JP", LX_CHARSET_EUC_JP},
                    {"GB18030", LX_CHARSET_GB18030},
                    {"ISO-2022-JP", LX_CHARSET_ISO_2022_JP}};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FuzzInput input(data, size);
  OutputSet& set = sets[input.byte() % std::size(sets)];
  ub4 error = 0;
  if (set.context == nullptr) {
    set.context = zirInit(&error, set.name, nullptr, nullptr, nullptr, nullptr, 0, nullptr);
  }
  FUZZ_CHECK(error == ZIR_OK);

  // An argument has a length and no terminator; the detail ends at its first NUL.
  const ExactBuffer value(input.rest());
  // Three zeros hold an aligned pair of them after a text of even or odd length.
  const ExactBuffer detail(value.text() + std::string(3, '\0'));
  ldmmsgarg arguments[] = {{nullptr, 0, value.data(), static_cast<ub4>(value.size())}, {}};
  ldmmsg* messages[] = {zirCreateMsg(set.context), nullptr};
  zirSetMessageArgs(messages[0], arguments);
  zirSetSupplementalDetail(messages[0], detail.data());

  // An input byte may appear in both the value and the detail, which leaves 16 bytes for each
  // copy: 10 bytes of input get 2368.
  const ExactBuffer xml(2048 + 32 * size);
  ub4 used = 0;
  FUZZ_CHECK(zirWriteBuffer(set.context, messages, xml.data(), xml.size(), &used) == ZIR_OK);
  zirDestroyMsg(messages[0]);

  ParsedLog log = parse_log(convert_text(set.id, LX_CHARSET_AL32UTF8, xml.text(used)));
  FUZZ_CHECK(log["MESSAGE"].size() == 1 && log["SUPPL_DETAIL"].size() == 1);
  // An empty argument must yield no VALUE element, while an empty detail must still yield its own.
  FUZZ_CHECK(log["VALUE"].size() == (value.size() == 0 ? 0 : 1));
  return 0;
}
