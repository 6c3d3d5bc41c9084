// What users write, through all three readers and in every kind of character set.
#include <gmock/gmock.h>

#include "support/parameters.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// The straddling test places its text around this byte offset of a file, counting back from it in
// units of one or two bytes.
constexpr size_t kChunk = 131072;

class EveryMode : public testing::TestWithParam<std::string_view> {};
// Each TEST_P below runs once for each of these six. The two IBM sets are EBCDIC, and .IBM930 also
// switches between one-byte and two-byte text with shift bytes.
INSTANTIATE_TEST_SUITE_P(Syntax, EveryMode,
                         testing::Values(".US7ASCII", ".AL32UTF8", ".SHIFT-JIS", ".IBM037",
                                         ".IBM930", Parameters::kUtf16));

// The expected store has one name=value| for each value in the order read, so a list repeats its
// name. Bare values go to first and then second, while parentheses keep several in one place: (a
// b) c gives first=a, first=b and second=c. Integers come back in decimal and sizes multiplied
// out, so %hFF is 255 and 2k is 2048. A backslash before \n or \r\n joins the lines; before a lone
// \r it stays.
TEST_P(EveryMode, TextsFilesAndArgumentsGiveTheSameStore) {
  const std::pair<const char*, const char*> cases[] = {
      {" ", ""},
      {"a b TEXT=c", "first=a|second=b|text=c|"},
      {"(a b) c", "first=a|first=b|second=c|"},
      {"bool=yes int = -5,big=2k\n\tnumber=1.5", "bool=true|int=-5|big=2048|number=1.5|"},
      {"list=(1,(2)) (3) 4 list=5 int=%hFF", "list=1|list=2|list=3|list=4|list=5|int=255|"},
      {"list='it''s' \"a \"\"b\"\", 'c'\" '' 'x\\\ny\\z'",
       "list=it's|list=a \"b\", 'c'|list=|list=xy\\z|"},
      {"list='x\\\r\ny' 'x\\\ry' 'x\\\r\r\ny' x\\\r\ny",
       "list=xy|list=x\\\ry|list=x\\\r\r\ny|list=xy|"},
      {"list=f(a(b))c it's a\"b =c\"d", "list=f(a(b))c|list=it's|list=a\"b =c\"d|"},
      {"list=a\\=b\\,\\( c\\\n  d \\\n e", "list=a=b,(|list=cd|list=e|"},
      {"list=c:\\ \\\\host\\x b\\", "list=c:\\|list=\\\\host\\x|list=b\\|"},
      {"list=(a\\\\)", "list=a\\|"},
      {"p.text=1 q.text=2 text=3", "p.text=1|q.text=2|text=3|"},
      {"text=\\,5 number=5, int=7,", "text=,5|number=5|int=7|"},
      {"text=a , int=7", "text=a|int=7|"},
      {"list=(a\"(\") list=(b\")\")", "list=a\"(\"|list=b\")\"|"},
  };
  for (const auto& [text, store] : cases) {
    for (int source = 0; source < 3; ++source) {
      Parameters parameters(GetParam());
      // Without this flag a bare value in a file is a syntax error, so the cases that fill first
      // and second would fail for source 1 alone.
      parameters.descriptor.flags = LRM_POSITIONALS_IN_FILES;
      // Source 0 is text, 1 a file and 2 arguments, where an empty argument comes first and must
      // add nothing.
      const int status = source == 0   ? parameters.read_text(text)
                         : source == 1 ? parameters.read_file(text)
                                       : parameters.read_arguments({"", text});
      EXPECT_EQ(status, 0) << text << " from source " << source;
      EXPECT_EQ(parameters.store(), store) << text << " from source " << source;
    }
  }
}

TEST_P(EveryMode, KeysAreFoundInAnyCaseAndTheFirstOfEqualDefinitionsCounts) {
  Parameters parameters(GetParam());
  parameters.define("log_dir", LRM_STRING);
  // Were this later definition of the same key taken instead, Log_Dir=a would fail, as a is no
  // integer.
  parameters.define("LOG_DIR", LRM_INTEGER);
  parameters.define("logdir", LRM_STRING);
  EXPECT_EQ(parameters.read_text("Log_Dir=a LogDir=b"), 0);
  EXPECT_EQ(parameters.store(), "log_dir=a|logdir=b|");
  // Only case is ignored: a hyphen does not match the underscore.
  EXPECT_EQ(parameters.read_text("log-dir=a"), LRM_ERROR_UNKNOWN_KEY);
  // These two character sets have no Cyrillic letters, so the key below could not be written in
  // them.
  if (GetParam() == ".US7ASCII" || GetParam() == ".IBM037") return;
  parameters.define("ЖУРНАЛ", LRM_STRING);
  EXPECT_EQ(parameters.read_text("журнал=c"), 0);
  EXPECT_EQ(parameters.store(), "log_dir=a|logdir=b|ЖУРНАЛ=c|");
}

// Several messages share one status: 110 covers VAV-00116 to VAV-00118, and 102 both VAV-00121 and
// VAV-00122. What was given for text appears as '...', so the messages do not repeat the secret.
// Other quoted parts are cut: 13 characters after an open quote shrink to 10, and a bare word of
// 18 to 16.
TEST_P(EveryMode, BadInputGivesItsNumberAndAMessageThatNamesThePlace) {
  const struct {
    const char* text;
    int status;
    const char* message;
  } cases[] = {
      {"nope=1", 101, "VAV-00101: unknown parameter 'nope'"},
      {"int=%x1", 103, "%h (hexadecimal): '%x1' for parameter 'int'"},
      {"int=1x", 104, "VAV-00104: not a whole number, or too large: '1x' for parameter 'int'"},
      {"bool=off", 105, "'off' for parameter 'bool'"},
      {"a b c", 108, "VAV-00108: too many values without a name, from 'c' on"},
      {"'0123456789abc", 111, "VAV-00111: the closing quote is missing after '0123456789'"},
      {"a\"b\\", 111, "after 'a\"b\\'"},
      {"0123456789abcdefgh)", 110, "VAV-00116: syntax error: ')' cannot follow '0123456789abcdef'"},
      {"=a", 110, "VAV-00117: syntax error: '=' cannot"},
      {",a", 110, "VAV-00117: syntax error: ',' cannot"},
      {"text='secret", 111, "after 'text=...'"},
      {"text=secret)", 110, "')' cannot follow 'text=...'"},
      {"-text secret )", 110, "')' cannot follow 'text=...'"},
      {"text=secret==", 110, "'text=...' cannot follow '='"},
      {"text=(secret", 110, "VAV-00118: syntax error: a value or ')' is missing after '...'"},
      {"-bool x -bool", 110, "'-' cannot follow 'x'"},
      {"-nope", 101, "'nope'"},
      {"number=x", 120, "VAV-00120: not a number: 'x' for parameter 'number'"},
      {"int=11", 102, "VAV-00122: the value '11' of parameter 'int' must be from -1 to 10"},
      {"rest=c", 102, "VAV-00121: not one of the allowed values: 'c' for parameter 'rest'"},
  };
  for (const auto& [text, status, message] : cases) {
    Parameters parameters(GetParam());
    // The definitions point at these two arrays, so both must last until the read is over. The
    // bounds are the lowest and the highest value, and the allowed list ends at the null.
    const sb4 bounds[] = {-1, 10};
    const void* allowed[] = {parameters.defined("X"), nullptr};
    parameters.definition("int").bounds = bounds;
    parameters.definition("rest").allowed_texts = allowed;
    EXPECT_EQ(parameters.read_text(text), status) << text;
    // ElementsAre with a single matcher also demands that each fault gives exactly one message.
    EXPECT_THAT(parameters.messages, ElementsAre(HasSubstr(message))) << text;
  }
}

// A part that would do on its own must not be stored: int=10,000 has a valid 10 before the comma
// and "bool=no, thanks" a valid no, yet both give 112 and leave the store empty.
TEST_P(EveryMode, AValueIsReadWholeOrRefusedFromEverySource) {
  const std::pair<const char*, int> cases[] = {
      {"int=10,000", 112}, {"text=John Smith", 112}, {"text=(a b)", 112},
      {"big=1 k", 112},    {"bool=no, thanks", 112}, {"number=,5", 110},
      {"number= ,5", 110}, {"list=(,a)", 110},       {"number=1.5.2", 120},
      {"number=5K", 120},  {"number=12E", 120},      {"number=1'234", 120},
      {"int=1.5", 104},    {"int=1e3", 104},         {"big=1.5G", 104}};
  for (const auto& [text, status] : cases) {
    // Flags that pick a winner among several values must not turn 10,000 into 10 or 000.
    for (const ub4 flags : {0U, ub4{LRM_FIRST_WINS}, ub4{LRM_LAST_WINS}}) {
      Parameters parameters(GetParam());
      parameters.descriptor.flags = flags;
      EXPECT_EQ(parameters.read_text(text), status) << text;
      EXPECT_EQ(parameters.read_file(text), status) << text;
      EXPECT_EQ(parameters.read_arguments({text}), status) << text;
      // One store serves all three reads, so this finds a value left behind by any of them.
      EXPECT_EQ(parameters.store(), "") << text;
    }
  }
}

TEST_P(EveryMode, WhatIsWrittenReadsBack) {
  Parameters written(GetParam());
  written.descriptor.flags = LRM_KEEP_COMMENTS;
  // The values reach for the hard spots: the largest ub8, an empty text, quotes of both kinds, a #
  // and a line end inside quotes, and one text of 5000 characters.
  ASSERT_EQ(written.read_text("big=18446744073709551615 number=-0.001 int=-7 bool=n #why\r\n"
                              "list=a-b '' 'a b' 'a=\"b\"' '(#,\n' 'c:\\' \"'\" " +
                              std::string(5000, 'x')),
            0);
  const std::string name = written.folder.path("saved");
  ASSERT_EQ(lrmdtf(written.handle, name.c_str()), 0);

  // The newest key is written first, so twice gives the order back.
  std::string text = read_file(name);
  for (int turn = 0; turn < 2; ++turn) {
    // lrmdtf refuses a name that already exists, so each turn needs a new Parameters with a folder
    // of its own.
    Parameters read(GetParam());
    read.descriptor.flags = LRM_KEEP_COMMENTS;
    // The text already holds the encoded bytes of a saved file, so it is written as it is.
    ASSERT_EQ(
        lrmpfi(read.handle, &read.descriptor, read.table(), read.folder.write("f", text).c_str()),
        0);
    ASSERT_EQ(lrmdtf(read.handle, read.folder.path("again").c_str()), 0);
    text = read_file(read.folder.path("again"));
    // After one turn the keys stand in reverse order and the stores differ; the second turn
    // reverses them again, which also makes the last file equal to the first.
    EXPECT_EQ(read.store() == written.store(), turn == 1);
  }
  EXPECT_EQ(text, read_file(name));
  // The comment stays on the line of its own parameter, bool comes before the older int, and n is
  // saved as 0.
  EXPECT_THAT(text, HasSubstr(written.file_bytes("\nbool=0 #why\nint=-7\n")));
}

// Each emoji takes two UTF-16 units, once in a value and once in a comment. The mark is read over
// and not written back, which is why the expected bytes are those of the text without it.
TEST(Syntax, Utf16FilesMayHaveAMarkAndAreSavedAsUtf16) {
  Parameters parameters(Parameters::kUtf16);
  parameters.descriptor.flags = LRM_KEEP_COMMENTS;
  const std::string text = "text=\"é 表😀\" #示😀\n";
  ASSERT_EQ(parameters.read_file("\uFEFF" + text), 0);
  const std::string name = parameters.folder.path("saved");
  ASSERT_EQ(lrmdtf(parameters.handle, name.c_str()), 0);
  EXPECT_EQ(read_file(name), parameters.file_bytes(text));
}

TEST(Syntax, AMarkMayBeginTheFileOfAHandleThatWasSwitchedToUtf16) {
  const Locale locale(".US7ASCII");
  // The locale becomes UTF-16 before it encodes anything and before the handle receives it, so
  // that key, file and handle agree on two-byte units.
  lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, locale.glo());
  Parameters parameters;
  lrmsli(parameters.handle, locale.handle());
  // A UTF-16 name ends with a zero of two bytes, while std::string adds only one.
  const std::string name = locale.encode("text") + std::string(2, '\0');
  // The empty last entry ends the table, which is passed without a count.
  const lrmdefinition table[] = {{.name = name.data(), .position = -1, .kind = LRM_STRING}, {}};
  const std::string file = parameters.folder.write("file", locale.encode("\uFEFFtext=a"));
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, table, file.c_str()), 0);
}

TEST(Syntax, CharactersAndEscapesMayStraddleTheEdgeOfAChunk) {
  // In SHIFT-JIS the first character ends in the byte of a backslash.
  const std::pair<std::string_view, std::string> cases[] = {
      {".US7ASCII", "ab"},   {".AL32UTF8", "é表😀"}, {".SHIFT-JIS", "表示"},
      {".GB18030", "表😀"},   {".IBM930", "表示"},   {Parameters::kUtf16, "é表😀"},
      {".AL16UTF16", "表😀"}, {".UTF8", "表😀"},      {".UTFE", "表😀"}};
  for (const auto& [mode, word] : cases) {
    // Around the words stand the sequences that take more than one character to recognize: an
    // escaped equals sign, a backslash with a line end, and a doubled quote.
    const std::string text = "list=" + word + "\\=\\\n " + word + " 'x''" + word + "'";
    Parameters parameters(mode);
    const size_t unit = parameters.file_bytes(" ").size();
    // The text starts this many units ahead of the edge, so over the loop the edge falls before,
    // between and after all of its units. With two-byte units, 65536 - before spaces come first;
    // at the last step the text ends exactly on the edge.
    for (size_t before = 0; before <= parameters.file_bytes(text).size() / unit; before += 1) {
      // Empties the store, so that the comparison below sees the values of this turn alone.
      lrmsps(parameters.handle);
      ASSERT_EQ(parameters.read_file(std::string(kChunk / unit - before, ' ') + text), 0) << mode;
      ASSERT_EQ(parameters.store(), "list=" + word + "=" + word + "|list=x'" + word + "|") << mode;
    }
  }
}

// A hyphen before a digit makes no flag here: -5 goes to first. A # is plain text until
// LRM_KEEP_COMMENTS makes it begin a comment in read_text too. Ignoring unknown keys drops their
// values as well, as with x=1 and -z = 2, but does not excuse other faults: -q.int still gives
// LRM_ERROR_WRONG_KIND.
TEST(Syntax, RulesChangeWhatIsRead) {
  const struct {
    ub4 flags;
    const char* text;
    int status;
    const char* store;
  } cases[] = {
      {0, "-bool -int 5 -text=a b c", 0, "bool=true|int=5|text=a|rest=b|rest=c|"},
      {0, "-5 text=a#b", 0, "first=-5|text=a#b|"},
      {LRM_KEEP_COMMENTS, "text=a#b\n#c\nint=1", 0, "text=a|int=1|"},
      {LRM_PLAIN_COMMAS, "list=a,b c", 0, "list=a,b|list=c|"},
      {LRM_WITH_CASE, "Text=a", 101, ""},
      {LRM_NO_POSITIONALS, "a", 110, ""},
      {LRM_IGNORE_UNKNOWN_KEYS, "x=1 -y int=1 -z = 2 text=a", 0, "int=1|text=a|"},
      {LRM_IGNORE_UNKNOWN_KEYS, "-q.int", LRM_ERROR_WRONG_KIND, ""},
      {0, "number=''", LRM_ERROR_BAD_ARGUMENT, ""},
      {0, "-number ,5", LRM_ERROR_SYNTAX, ""},
  };
  for (const auto& [flags, text, status, store] : cases) {
    Parameters parameters;
    parameters.descriptor.flags = flags;
    EXPECT_EQ(parameters.read_text(text), status) << text;
    EXPECT_EQ(parameters.store(), store) << text;
  }
}

TEST(Syntax, FilesHaveCommentsButNeitherFlagsNorControlCharacters) {
  Parameters parameters(".AL32UTF8");
  EXPECT_EQ(parameters.read_file("\xEF\xBB\xBF# top\r\ntext=-a # note\r\n"), 0);
  EXPECT_EQ(parameters.store(), "text=-a|");
  EXPECT_EQ(parameters.read_file("#"), 0);
  // LRM_POSITIONALS_IN_FILES is not set here, so a bare value is refused.
  EXPECT_EQ(parameters.read_file("a"), LRM_ERROR_SYNTAX);
  // Removes the message about the refused value, because the last check allows just one.
  parameters.messages.clear();
  EXPECT_EQ(parameters.read_file("text='a\x01'"), LRM_ERROR_BAD_CHARACTER);
  EXPECT_THAT(parameters.messages, ElementsAre(testing::EndsWith("of code 0x1")));
}

TEST(Syntax, AFilesMessagesSayWhereTheFaultIs) {
  const std::pair<const char*, const char*> cases[] = {
      {"# top\nint=5\nnope=1\ntext=x\n", "line 3: unknown parameter 'nope'"},
      {"int=1x\n\n\n", "line 1: not a whole number"},
      {"list=a \\\n b\nint=(\n1x)", "line 3: not a whole number"},
      {"int=5\r\n\r\n)\r\n", "line 3: syntax error: ')' cannot"},
      {"int=5\ntext='open\n\n", "line 2: the closing quote"},
      {"int=5\ntext=\n\n# end", "line 2: syntax error: a value or"},
      {"\n,int=5", "line 2: syntax error: ',' cannot"},
      {"int=5\ntext=a\n\n\x01", "line 4: the parameter file has a character"}};
  // In EBCDIC a line feed has another byte value than in ASCII, so the counting of lines is tried
  // with both.
  for (const std::string_view locale : {".AL32UTF8", ".IBM037"}) {
    for (const auto& [text, message] : cases) {
      Parameters parameters(locale);
      const std::string place = parameters.folder.path("file") + ", ";
      EXPECT_NE(parameters.read_file(text), 0) << text;
      EXPECT_THAT(parameters.messages, ElementsAre(HasSubstr(": " + place + message))) << text;
    }
  }
}

TEST(Syntax, AByteOrderMarkHidesNoParameter) {
  for (const std::string_view locale : {".US7ASCII", ".ISO-8859-1", ".SHIFT-JIS", ".AL32UTF8"}) {
    Parameters parameters(locale);
    // These bytes go to the file unconverted. In .ISO-8859-1 the mark is three ordinary
    // characters, which would otherwise become part of the key and make it unknown.
    parameters.folder.write("marked", "\xEF\xBB\xBFint=5\n");
    const std::string path = parameters.folder.path("marked");
    EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), path.c_str()),
              0);
    EXPECT_EQ(parameters.store(), "int=5|") << locale;
  }
}

TEST(Syntax, ALongValueCutsTheMessage) {
  Parameters parameters;
  // The value alone is longer than the 255 characters that the message is cut to, so the cut falls
  // inside it.
  EXPECT_EQ(parameters.read_text("int=" + std::string(256, 'x')), LRM_ERROR_NOT_INTEGER);
  EXPECT_THAT(parameters.messages,
              ElementsAre(testing::AllOf(StartsWith("VAV-00104"), testing::SizeIs(255))));

  // Which leaves no text shifted.
  Parameters shifting(".IBM930");
  std::string value;
  // Each of these characters takes two bytes in .IBM930, so 130 make 260 and pass the limit. The
  // cut must still leave room for the byte that shifts back.
  for (int count = 0; count < 130; ++count) value += "漢";
  EXPECT_EQ(shifting.read_text("int=" + value), LRM_ERROR_NOT_INTEGER);
  EXPECT_LE(shifting.bytes(shifting.messages.at(0)).size(), 255);
}

TEST(Syntax, TheStackGrowsUpToItsLimit) {
  // Around the first capacity, one trial records more actions than the stack has entries.
  for (const int count : {145, 146, 147, 148, 149, 150, 32700, 32800}) {
    Parameters parameters;
    std::string text = "(";
    for (int value = 0; value < count; ++value) text += "v ";
    // The limit shows between 32700 and 32800 values. A group that is too long is refused whole
    // and stores nothing, whereas 145 values give 145 times the 8 characters of first=v|, that is
    // 1160.
    const bool fits = count < 32768;
    EXPECT_EQ(parameters.read_text(text + ")"), fits ? 0 : LRM_ERROR_PARSE_FAILED);
    EXPECT_EQ(parameters.store().size(), fits ? count * std::strlen("first=v|") : 0);
  }
}

}  // namespace
}  // namespace tessel::test
