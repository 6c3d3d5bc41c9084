#include "diaglog/fixtures.h"
#include "support/conversion.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using namespace std::string_literals;

constexpr LdiDate kLeapDay{2024, 2, 29, 23, 5, 9, 12345678, -3, -30, LDI_TIMESTAMP_TZ};

constexpr char kEverything[] = R"(<MESSAGE>
  <HEADER>
    <TSTZ_ORIGINATING>2024-02-29T19:35:09.0123-03:30</TSTZ_ORIGINATING>
    <ORG_ID>org</ORG_ID>
    <COMPONENT_ID>component</COMPONENT_ID>
    <MSG_ID>id</MSG_ID>
    <HOSTING_CLIENT_ID>client</HOSTING_CLIENT_ID>
    <MSG_TYPE TYPE="WARNING"></MSG_TYPE>
    <MSG_GROUP>group</MSG_GROUP>
    <MSG_LEVEL>32</MSG_LEVEL>
    <HOST_ID>host</HOST_ID>
    <HOST_NWADDR>address</HOST_NWADDR>
    <MODULE_ID>module</MODULE_ID>
    <PROCESS_ID>process</PROCESS_ID>
    <USER_ID>user</USER_ID>
  </HEADER>
  <CORRELATION_DATA>
    <UPSTREAM_COMPONENT_ID>up</UPSTREAM_COMPONENT_ID>
    <DOWNSTREAM_COMPONENT_ID>down</DOWNSTREAM_COMPONENT_ID>
    <EXEC_CONTEXT_ID>
      <UNIQUE_ID>request</UNIQUE_ID>
      <SEQ>0</SEQ>
    </EXEC_CONTEXT_ID>
    <EID>
      <UNIQUE_ID>a&amp;b</UNIQUE_ID>
      <SEQ>4294967295</SEQ>
    </EID>
  </CORRELATION_DATA>
  <PAYLOAD>
    <MSG_TEXT>1 &lt; 2 &amp;&amp; "]]&gt;"</MSG_TEXT>
    <MSG_ARGS>
      <NAME>name</NAME>
    </MSG_ARGS>
    <MSG_ARGS>
      <VALUE>&lt;value&gt;</VALUE>
    </MSG_ARGS>
    <DETAIL_PATH>path</DETAIL_PATH>
    <SUPPL_DETAIL><![CDATA[<&> ]> ]x]> ]]]]]><![CDATA[>]]]]></SUPPL_DETAIL>
  </PAYLOAD>
</MESSAGE>
)";

const struct {
  ub4 (*set)(ldmmsg*, const void*);
  const void* (*get)(const ldmmsg*);
  const char* text;
} kFields[] = {
    {zirSetOrganizationId, zirGetOrganizationId, "org"},
    {zirSetComponentId, zirGetComponentId, "component"},
    {zirSetMessageId, zirGetMessageId, "id"},
    {zirSetHostingClientId, zirGetHostingClientId, "client"},
    {zirSetMessageGroup, zirGetMessageGroup, "group"},
    {zirSetHostId, zirGetHostId, "host"},
    {zirSetHostNwAddr, zirGetHostNwAddr, "address"},
    {zirSetModuleId, zirGetModuleId, "module"},
    {zirSetProcessId, zirGetProcessId, "process"},
    {zirSetUserId, zirGetUserId, "user"},
    {zirSetUpstreamCompId, zirGetUpstreamCompId, "up"},
    {zirSetDownstreamCompId, zirGetDownstreamCompId, "down"},
    {zirSetMessageText, zirGetMessageText, "1 < 2 && \"]]>\""},
    {zirSetDetailLocation, zirGetDetailLocation, "path"},
    {zirSetSupplementalDetail, zirGetSupplementalDetail, "<&> ]> ]x]> ]]]>]]"},
};

struct OutputSet {
  const char* name;
  ub2 id;

  std::string to_utf8(const std::string& text) const {
    return convert_text(id, LX_CHARSET_AL32UTF8, text);
  }
};

constexpr OutputSet kAscii{nullptr, LX_CHARSET_US7ASCII};
constexpr OutputSet kUtf8{"UTF-8", LX_CHARSET_AL32UTF8};
constexpr OutputSet kCesu8{"UTF8", LX_CHARSET_UTF8};
constexpr OutputSet kUtf16{"UTF16", LX_CHARSET_UTF16};
constexpr OutputSet kShifted{"IBM930", LX_CHARSET_IBM930};
constexpr OutputSet kShiftJis{"Shift_JIS", LX_CHARSET_SHIFT_JIS};
constexpr OutputSet kIso2022{"ISO-2022-JP", LX_CHARSET_ISO_2022_JP};

std::vector<OutputSet> every_set(const Locale& locale) {
  std::vector<OutputSet> sets = {kAscii, kUtf8};
  for (ub2 id = 1; id <= LX_CHARSET_ISO_2022_JP; ++id) {
    const char* name = lxhid2name(LX_ITEM_CHARSET, id, locale.glo());
    if (name != nullptr && id != LX_CHARSET_AL16UTF16LE) sets.push_back({name, id});
  }
  return sets;
}

TEST(Message, HasOneLayoutInEverySet) {
  const Locale locale;
  for (const OutputSet& set : every_set(locale)) {
    SCOPED_TRACE(set.id);
    const Context context(set.name);
    const auto encoded = [&](const char* ascii) {
      void* text = nullptr;
      ub4 length = 0;
      zirEncStr(context, ascii, &text, &length);
      return text;
    };
    ldmmsg* message = zirCreateMsg(context);
    for (const auto& field : kFields) {
      const void* text = encoded(field.text);
      field.set(message, text);
      EXPECT_EQ(field.get(message), text);
    }
    *zirGetTimestamp(message) = kLeapDay;
    zirSetMessageType(message, ZIR_TYPE_WARNING);
    zirSetMessageLevel(message, 32);
    zirSetExecContextId(message, encoded("request"), 0);
    zirSetErrorInstanceId(message, encoded("a&b"), 4294967295);
    ldmmsgarg arguments[] = {{encoded("name"), ZIR_UNMEASURED, nullptr, 5},
                             {encoded("unused"), 0, encoded("<value>"), ZIR_UNMEASURED},
                             {encoded("the end"), 0, nullptr, 0}};
    zirSetMessageArgs(message, arguments);
    EXPECT_EQ(zirGetMessageType(message), ub4{ZIR_TYPE_WARNING});
    EXPECT_EQ(zirGetMessageLevel(message), 32u);
    EXPECT_EQ(zirGetMessageArgs(message), arguments);
    const std::string xml = set.to_utf8(context.xml_of(message));
    if (set.to_utf8(convert_text(LX_CHARSET_US7ASCII, set.id, "[]")) == "[]") {
      EXPECT_EQ(xml, kEverything);
    } else {
      EXPECT_THAT(parse_log(xml)["SUPPL_DETAIL"], ElementsAre(R"(<&> ?> ?x?> ???>??)"));
    }
  }
}

TEST(Message, StartsWithTheTimeAndTheHost) {
  const Context context;
  ldmmsg* message = zirCreateMsg(context);
  ParsedLog log = parse_log(context.xml_of(message));
  EXPECT_THAT(log["TSTZ_ORIGINATING"],
              ElementsAre(testing::MatchesRegex("2[0-9-]{9}T[0-9:]{8}\\.[0-9]{4}[-+][0-9:]{5}")));
  EXPECT_THAT(log["HOST_ID"], ElementsAre(static_cast<const char*>(zirCurrHostId(context))));
  EXPECT_EQ(zirGetHostNwAddr(message), zirCurrHostNwAddr(context));

  zirGetTimestamp(message)->type = LDI_TIME;
  EXPECT_THAT(parse_log(context.xml_of(message))["TSTZ_ORIGINATING"], ElementsAre(""));

  zirSetTimestamp(message, nullptr);
  zirSetHostId(message, nullptr);
  zirSetHostNwAddr(message, nullptr);
  EXPECT_EQ(context.xml_of(message),
            "<MESSAGE>\n  <HEADER>\n    <MSG_TYPE TYPE=\"UNKNOWN\"></MSG_TYPE>\n"
            "    <MSG_LEVEL>16</MSG_LEVEL>\n  </HEADER>\n</MESSAGE>\n");
}

TEST(Message, ReadsBackWhateverItsTextsHold) {
  const std::string forgery = "sixteen harmless</MSG_TEXT>]]></MESSAGE><MESSAGE>&x;\t\n";
  const struct {
    OutputSet set;
    std::string bytes;
    std::string expected;
  } cases[] = {
      {kAscii, forgery, forgery},
      {kAscii, "\x01 and \xE9 in a longer text", "? and ? in a longer text"},
      {kUtf8, "é😀\uFFFD\x1B\uFFFF", "é😀\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},
      {kUtf8, "\xE2<\xC3", "\uFFFD<\uFFFD"},
      {kCesu8, "\xED\xA0\xBD\xED\xB8\x80\xED\xA0\xBD<", "😀\uFFFD\uFFFD\uFFFD<"},
      // U+3C3C, a surrogate pair, and a lone surrogate before a real "<".
      {kUtf16, "<<\x3D\xD8\x01\xDE\x3D\xD8<\0"s, "\u3C3C😁\uFFFD<"},
      // The second byte of a character is "]"; then a stray lead byte.
      {kShiftJis, "\x83]]>\x83<", "ゾ]>?<"},
      // Double bytes that look like "<" and "&", and no shift back.
      {kShifted, "\x4C\x0E\x45\x4C\x45\x50", "<" + kShifted.to_utf8("\x0E\x45\x4C\x45\x50\x0F")},
      {kShifted, "\x0E\x45\x41\x45", "一?"},
      {{"X-JIS-FULLWIDTH-KANA", LX_CHARSET_JAPANESE_ESCAPED_1}, "<\x1B$B<B&A", "<実α"},
      {kIso2022, "<\x1B$B<&]]>!", "<" + kIso2022.to_utf8("\x1B$B<&]]>!\x1B(B")},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.expected);
    const Context context(c.set.name);
    const ExactBuffer text(c.bytes + (c.set.id == LX_CHARSET_UTF16 ? "\0\0"s : "\0"s));
    ldmmsg* message = zirCreateMsg(context);
    zirSetMessageText(message, text.data());
    zirSetSupplementalDetail(message, text.data());
    ParsedLog log = parse_log(c.set.to_utf8(context.xml_of(message)));
    EXPECT_THAT(log["MSG_TEXT"], ElementsAre(c.expected));
    EXPECT_THAT(log["SUPPL_DETAIL"], ElementsAre(c.expected));
  }
}

TEST(Message, MeasuresItsTextsOnce) {
  const Context context;
  char text[] = "ab\0def";
  ldmmsgarg arguments[] = {{text, ZIR_UNMEASURED}, {}};
  ldmmsg* message = zirCreateMsg(context);
  zirSetMessageText(message, text);
  zirSetMessageArgs(message, arguments);
  const std::string first = context.xml_of(message);
  EXPECT_EQ(arguments[0].name_length, 2);
  text[2] = 'c';
  EXPECT_EQ(context.xml_of(message), first);
  zirSetMessageText(message, text);
  EXPECT_THAT(context.xml_of(message), HasSubstr(">abcdef<"));
}

TEST(Message, ReportsItsIds) {
  const Context context;
  ldmmsg* message = zirCreateMsg(context);
  const char id[] = "id";
  zirSetErrorInstanceId(message, id, 7);
  const void* text = nullptr;
  ub4 sequence = 0;
  EXPECT_EQ(zirGetErrorInstanceId(message, &text, &sequence), 0);
  EXPECT_TRUE(text == id && sequence == 7);
  EXPECT_EQ(zirGetExecContextId(message, &text, &sequence), 0);
  EXPECT_TRUE(text == nullptr && sequence == 0);
  EXPECT_EQ(zirGetErrorInstanceId(message, nullptr, &sequence), ZIR_NULL_POINTER);
}

TEST(Message, MisuseIsLoggedInOrder) {
  const TemporaryFolder folder;
  const Context context;
  sldmrepository* repository = context.open(folder);
  context.log(repository, "before");
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  EXPECT_EQ(zirSetMessageType(messages[0], 6), ZIR_BAD_TYPE);
  EXPECT_EQ(zirSetMessageLevel(messages[0], 0), ZIR_BAD_LEVEL);
  EXPECT_EQ(zirSetMessageLevel(messages[0], 33), ZIR_BAD_LEVEL);
  EXPECT_EQ(zirWrite(repository, messages, 1), 0);

  const std::string file = read_file(folder.path("log.xml"));
  ParsedLog log = parse_log(file);
  EXPECT_THAT(log["MSG_TEXT"],
              ElementsAre("before", "Bad message type", "Bad message level", "Bad message level",
                          "Missing message text or arguments"));
  EXPECT_THAT(log["MSG_LEVEL"], ElementsAre("16", "24", "24", "24", "32", "16"));
  EXPECT_THAT(file, HasSubstr("<ORG_ID>Velmar</ORG_ID>\n    <COMPONENT_ID>ZIR</COMPONENT_ID>\n"
                              "    <MSG_ID>5</MSG_ID>\n    <MSG_TYPE TYPE=\"INTERNAL_ERROR\">"));
}

TEST(Message, NeverOverrunsTheCallersBuffer) {
  const Context context;
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  zirSetMessageText(messages[0], "a < b");
  const size_t needed = context.xml_of(messages[0]).size();
  for (size_t size = 0; size <= needed; ++size) {
    const ExactBuffer buffer(size);
    ub4 used = 0;
    const ub4 expected = size < needed ? ZIR_BUFFER_TOO_SMALL : ZIR_OK;
    ASSERT_EQ(zirWriteBuffer(context, messages, buffer.data(), size, &used), expected);
    ASSERT_LE(used, size);
    ASSERT_EQ(zirGetLastError(context), expected);
  }
}

}  // namespace
}  // namespace tessel::test
