// The tour's steps in the modules that work on text.
#include <tesselcore/bidi.h>
#include <tesselcore/collation.h>
#include <tesselcore/connect_string.h>
#include <tesselcore/convert.h>
#include <tesselcore/messages.h>
#include <tesselcore/sql_like.h>
#include <tesselcore/sql_regexp.h>
#include <tesselcore/text_case.h>
#include <tesselcore/unicode_text.h>
#include <tesselcore/xml.h>

#include "library/tour.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

bool with_sort(Client& client, lxhnd& handle, std::string_view name) {
  const std::string sort = with_built_versions(name);
  // The sort is set on a copy, so client.handle keeps its own for the steps that follow.
  handle = client.handle;
  const bool set = lxhlmod(&handle, sort.data(), sort.size(), LX_ITEM_SORT, 0, 0, &client.glo) != 0;
  // The status is read first, so it is cleared even when setting the sort failed.
  return client.has_clean_status() && set;
}

bool split_connect_string(Client& client) {
  char password[32];
  char service[32];
  ub4 role = 0;
  ub4 error = 0;
  const bool split = lmxconpar("åsa/secret@shop", &client.handle, &client.glo, client.text,
                               password, service, &role, 0, &error) != 0;
  // The error and the return value must agree: a split without an error, or an error without a
  // split.
  EXPECT_EQ(succeeded(error, {LMX_CONNECT_NO_MEMORY}), split);
  if (split) {
    EXPECT_STREQ(client.text, "åsa");
  }
  return split;
}

bool change_language(Client& client) {
  lxhnd handle = client.handle;
  const bool changed = lxhlmod(&handle, "FRENCH", 6, LX_ITEM_LANGUAGE, 0, 0, &client.glo) != 0;
  if (!client.has_clean_status() || !changed) return false;
  // The months are numbered from LX_ITEM_MONTH for the first, so 7 more is August.
  lxhlinfo(&handle, LX_ITEM_MONTH + 7, client.text, sizeof client.text, &client.glo);
  EXPECT_STREQ(client.text, "août");
  return true;
}

// So many marks do not fit the normaliser's own room.
bool decompose(Client& client) {
  std::string acutes;
  for (int count = 0; count < 1000; ++count) acutes += "\u0301";
  // U+0323 has a lower combining class than the ring and the acutes, so it has to move from the
  // end to right behind the a, past 1001 other marks.
  const std::string text = "å" + acutes + "\u0323";
  // Decomposing turns the two bytes of å into three and leaves the other sizes alone, so 2004
  // bytes become 2005 and the buffer fits exactly.
  std::string out(text.size() + 1, '\0');
  lxcsdec(&client.handle, out.data(), out.size(), text.data(), text.size(), LX_DECOMPOSE_CANONICAL);
  if (!client.has_clean_status()) return false;
  EXPECT_EQ(out, "a\u0323\u030A" + acutes);
  return true;
}

// The members of an ISO 2022 set are loaded when they are needed.
bool convert(Client& client) {
  const lxcsobj* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, &client.glo);
  const lxcsobj* mail = lxhci2h(LX_CHARSET_ISO_2022_JP, &client.glo);
  if (!client.has_clean_status()) return false;
  const size_t length = lxgcnv(client.text, mail, sizeof client.text, "日", utf8, 3, &client.glo);
  if (!client.has_clean_status()) return false;
  // An escape to the two-byte set, the two bytes of the character, and an escape back to ASCII: 3
  // + 2 + 3 = 8 bytes.
  EXPECT_EQ(client.written(length), "\x1B$BF|\x1B(B");
  return true;
}

bool fold_case(Client&) {
  lxuctx* context = lxuGetCtx(nullptr, nullptr, "GERMAN_GERMANY.AL32UTF8");
  if (context == nullptr) return false;
  const lxuchar text[] = {u'Å', u'ß'};
  lxuchar out[6];
  const ub4 length = lxuCnvCase(context, out, text, 2, LXU_CASE_CASELESS);
  lxuFreCtx(nullptr, context);
  // Without the folding data each character is converted alone.
  const std::u16string folded(out, out + length);
  // Only full folding turns ß into two letters and gives 3 units. A length of 2 means that the
  // folding data was not loaded, which counts as a step not done.
  if (length == 3) {
    EXPECT_EQ(folded, u"åss");
  }
  return length == 3;
}

bool lay_out_arabic(Client& client) {
  const lxcsobj* display_set = lxhci2h(LX_CHARSET_AR8EBCDICX, &client.glo);
  if (!client.has_clean_status() || display_set == nullptr) return false;
  // The display set is changed on a copy, so the client's handle is left as it was.
  lxhnd display = client.handle;
  ub4 unlisted = 0;
  display.display_charset_slot =
      lxpe2i(LX_CHARSET_AR8EBCDICX, client.language_data, LX_OBJECT_CHARSET, &unlisted, 0);
  const ub1 beh_and_teh[] = {0x58, 0x63};
  ub1 visual[2] = {};
  EXPECT_TRUE(lxxlayout(visual, beh_and_teh, 2, &display, &client.glo));
  // The text runs from right to left, so the last byte in logical order comes first in visual
  // order.
  EXPECT_EQ(visual[0], beh_and_teh[1]);
  return true;
}

bool make_xml_name(Client& client) {
  const size_t length = lxXmlIdConv(client.text, sizeof client.text, "å b", 4, LX_XML_ENCODE,
                                    &client.handle, &client.glo);
  // This function has its own status for a lack of memory, so glo is read here and not through
  // has_clean_status, which would fail the test on it.
  if (!succeeded(client.glo.lxgloloc.lxlocerr, {LX_XML_STATUS_CHARSET_REFUSED})) return false;
  // A space may not stand in an XML name and is written as its code between underscores, while the
  // letter å is kept.
  EXPECT_EQ(client.written(length), "å_x0020_b");
  return true;
}

bool collate(Client& client) {
  for (const char* sort : {"SWEDISH", "MULTILINGUAL", "UCA1400_ROOT"}) {
    lxhnd handle;
    if (!with_sort(client, handle, sort)) return false;
    // The strings differ only after 600 equal letters, so the comparison has to go through all of
    // them. In bytes é begins with 0xC3 and would come after f (0x66); only a linguistic order
    // puts it first.
    const std::string start(600, 'a');
    const std::string first = start + "é";
    const std::string second = start + "f";
    const int order = lxsCmpStr(first.data(), first.size(), second.data(), second.size(),
                                LX_COMPARE_LINGUISTIC, &handle, &client.glo);
    if (!client.has_clean_status()) return false;
    EXPECT_LT(order, 0) << sort;
  }
  return true;
}

bool read_message(Client& client) {
  lmshnd messages;
  lmsaicmt(&messages, nullptr, "ZAZEVUV", "LFI", nullptr, &client.handle, &client.glo, nullptr,
           nullptr, nullptr, /*threads=*/1, nullptr);
  const bool opened = succeeded(messages.status, {LMS_STATUS_NO_FILE});
  if (opened) {
    EXPECT_STREQ(lmsagbf(&messages, 100, nullptr, 0), "%s needs an open file");
  }
  // Called whether or not the file was opened, and after the text has been compared.
  lmsatrm(&messages);
  return opened;
}

bool count_matches(Client& client) {
  constexpr std::string_view kPattern = "([[:alpha:]]|-)+?Ö";
  // The comma and the space match neither branch of the group, so there are two matches: the
  // thousand m with their ö, and "Malmö". The pattern has a capital Ö, so both depend on the "i"
  // flag.
  const std::string text = std::string(1000, 'm') + "ö, Malmö";
  lxregex regex;
  const sb4 code = lxkRegexpComp(&regex, kPattern.data(), kPattern.size(), 0, "i", 1, 0, nullptr,
                                 &client.handle, &client.glo);
  bool counted = false;
  if (succeeded(code, {LXREG_ERROR_TOO_COMPLEX})) {
    const ub4 count =
        lxkRegexpCount(&regex, text.data(), text.size(), 1, &client.handle, &client.glo);
    counted = succeeded(client.glo.lxgloloc.lxlocerr, {LX_STATUS_MATCH_FAILED});
    // A count that failed must return 0, not the matches found up to then.
    EXPECT_EQ(count, counted ? 2 : 0);
  }
  lxkRegexpFree(&regex);
  return counted;
}

bool match_like(Client& client) {
  lxhnd handle;
  if (!with_sort(client, handle, "BINARY_CI")) return false;
  // Makes LIKE follow the sort chosen above instead of comparing bytes.
  lxhlmod(&handle, "LINGUISTIC", 10, LX_ITEM_COMPARISON, 0, 0, &client.glo);
  // The text ends in a capital O with a separate diaeresis and the pattern in a small composed ö,
  // so a match needs both case and composition to be ignored, after the percent sign has passed
  // 2000 letters.
  const std::string text = std::string(2000, 'x') + "O\u0308";
  lxkstatus status = 0;
  const auto matched = lxkLike(text.data(), text.size(), "%ö", 3, nullptr, 0, 0, 0, 0, 0, nullptr,
                               LX_UNIT_COMPLETE, &status, &handle, &client.glo);
  if (!succeeded(status, {LX_STATUS_OUT_OF_MEMORY, LX_STATUS_BAD_CHARSET})) return false;
  EXPECT_EQ(matched, 1);
  return true;
}

}  // namespace

std::vector<Step> text_steps() {
  // As in service_steps, the names end up in test names and must be unique across all groups.
  return {{"util", split_connect_string}, {"locale", change_language}, {"text", decompose},
          {"convert", convert},           {"unicode", fold_case},      {"bidi", lay_out_arabic},
          {"xml", make_xml_name},         {"collation", collate},      {"messages", read_message},
          {"regex", count_matches},       {"sql", match_like}};
}

}  // namespace tessel::test
