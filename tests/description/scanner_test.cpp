/*
 * Runs lcddrv over small texts and compares what it delivers, reports and asks for with literal
 * transcripts. A test sets the fixture's open status, reader, message context or queue of missing
 * parameters, calls scan(), and then looks at items_, messages_ and error_offset_. The callbacks
 * are static and reach the fixture through Scanner::current. Each scan empties both transcripts,
 * but the settings stay as they were left.
 */
#include <gmock/gmock.h>
#include <tesselcore/description.h>
#include <tesselcore/locale.h>

#include <cstdarg>
#include <cstring>
#include <deque>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// What the callbacks saw. An item is "+number:keyword=value ", with "+" for a new one.
class Scanner : public testing::Test {
 protected:
  struct Missing {
    sword status;
    bool show_name = false;
  };

  Scanner() { current = this; }

  // The end handed to lcddrv is the last byte, not one past it, so an empty text ends one before
  // its start. error_offset_ becomes -1 when no position was asked for or set.
  sword scan(std::string_view text, bool wants_position = false) {
    items_ = messages_ = "";
    const ExactBuffer buffer(text);
    const char* position = nullptr;
    const lcdcallbacks callbacks = {open, item, missing};
    const lcdmessages messages = {report, print};
    const sword status =
        lcddrv(&callbacks, buffer.chars(), buffer.chars() + buffer.size() - 1, nullptr, nullptr,
               open_status_, &error_item_, wants_position ? &position : nullptr, 0, reader_,
               nullptr, &messages, message_context_);
    EXPECT_EQ(buffer.text(), text);
    error_offset_ = position != nullptr ? position - buffer.chars() : -1;
    return status;
  }

  void type(const std::string& text) {
    ASSERT_NE(std::freopen(folder_.write("typed", text).c_str(), "r", stdin), nullptr);
  }

  static inline Scanner* current;
  TemporaryFolder folder_;
  std::string items_;
  std::string messages_;
  std::deque<Missing> missing_;
  sword open_status_ = 0;
  lcdreader reader_ = nullptr;
  const void* message_context_ = &lcddmy;
  ub4 error_item_ = 0;
  ptrdiff_t error_offset_ = 0;

 private:
  static sword open(lcdhandle*, void*, void*, sb8 status, ub4, ub4*, void*) { return status; }

  static sword item(lcdhandle*, boolean is_new, const char* keyword, size_t keyword_length,
                    const char* value, size_t value_length, ub4* number, void*) {
    const std::string_view key(keyword, keyword_length);
    // Neither special keyword is recorded: "file" has its value included as a file, and "fail=77"
    // makes the callback itself return 77.
    if (key == "file") return LCD_INCLUDE;
    const std::string text(std::string_view(value, value_length));
    if (key == "fail") return std::stoi(text);
    current->items_ +=
        (is_new ? "+" : "") + std::to_string(*number) + ":" + std::string(key) + "=" + text + " ";
    return 0;
  }

  static sword missing(lcdhandle*, ub4*, char** name, size_t* length, ub4* show_name, void*) {
    if (current->missing_.empty()) return 0;
    const Missing next = current->missing_.front();
    current->missing_.pop_front();
    // Only these statuses come with a name. It has no terminator, so its length must be set with
    // it.
    if (next.status == LCD_ASK || next.status == LCD_SKIP) {
      *name = static_cast<char*>(std::memcpy(slcdalloc(4), "user", *length = 4));
    }
    *show_name = next.show_name;
    return next.status;
  }

  // The variable arguments must be read in this order: the message context, if it is not &lcddmy,
  // then a status for LCD_OTHER_STATUS, or a length and a text for an error.
  static void report(sword number, sword kind, ...) {
    va_list arguments;
    va_start(arguments, kind);
    if (current->message_context_ != &lcddmy) {
      EXPECT_EQ(va_arg(arguments, void*), current);
    }
    std::string& out = current->messages_;
    out += std::to_string(number);
    if (number == LCD_OTHER_STATUS) {
      out += " " + std::to_string(va_arg(arguments, sword));
    } else if (kind == LCD_KIND_ERROR) {
      const size_t length = va_arg(arguments, size_t);
      const std::string text(va_arg(arguments, const char*), length);
      // Drops the folder, which differs from run to run. Without a slash, npos + 1 wraps to 0 and
      // the whole text stays.
      out += " " + text.substr(text.rfind('/') + 1);
    }
    out += "|";
    va_end(arguments);
  }

  static void print(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    char text[100];
    std::vsnprintf(text, sizeof text, format, arguments);
    current->messages_ += text;
    va_end(arguments);
  }
};

TEST_F(Scanner, DeliversItems) {
  using namespace std::string_view_literals;
  // Values without a keyword count up from 1, with one number for a group in parentheses. A
  // keyword's first value and the rest of its group have 0, but a bare value after it has 2, as in
  // "k = v w". The string_view keeps the zero byte of "a b,c\0".
  const std::pair<std::string_view, const char*> cases[] = {
      {"", ""},
      {" # nothing\n", ""},
      {"a b,c\0"sv, "+1:=a +2:=b +3:=c "},
      {"a\tb\nc", "+1:=a +2:=b +3:=c "},
      {"a\\\t note\nb", "+1:=ab "},
      {"k = v w", "+0:k=v 2:k=w "},
      {"(a, b) c", "+1:=a 1:=b +2:=c "},
      {"a=1 a=2 b=(1,2) c=(3", "+0:a=1 0:a=2 +0:b=1 0:b=2 +0:c=3 "},
      {"k = , x", "+0:k= 2:k=x "},
      {"k=\"a, #b\n\" \"c\"", "+0:k=\"a, #b\n\" 2:k=\"c\" "},
      {"ab\\\ncd\\# note\nef c:\\x\\ y", "+1:=abcdef +2:=c:\\x\\ +3:=y "},
      {"\"a\\\"dropped\nb\" c\\", "+1:=\"ab\" +2:=c "},
  };
  for (const auto& [text, items] : cases) {
    EXPECT_EQ(scan(text), 0) << text;
    EXPECT_EQ(items_, items) << text;
  }
}

TEST_F(Scanner, ReportsErrorsWithTheLastItem) {
  const std::pair<const char*, const char*> cases[] = {
      {"=a", "203 NULL|"},      {"a)", "205 a|"},        {"k = (a, (b))", "207 k|"},
      {"(a = b)", "208 NULL|"}, {",a", "209 NULL|"},     {"a,,b", "209 a|"},
      {"j=1 k= ", "209 j|"},    {"k=", "210 NULL|"},     {"a (b)", "211 a|"},
      {"k=v\r\n", "211 k|"},    {"a=1 k=\"b", "212 k|"}, {"fail=113", "113 fail|"},
      {"fail=77", "100 77|"},
  };
  for (const auto& [text, messages] : cases) {
    const sword status = scan(text);
    EXPECT_EQ(messages_, messages) << text;
    // The status is either the message's own number, as in "113 fail", or the argument of message
    // 100, as in "100 77".
    EXPECT_THAT(messages_, testing::HasSubstr(std::to_string(status)));
  }
}

TEST_F(Scanner, APositionTakesThePlaceOfTheReportButNotOfThatOfOpen) {
  message_context_ = this;
  EXPECT_EQ(scan("a\\\nb c fail=77", true), 77);
  // The offset counts raw bytes, with the backslash and newline of the joined line: seven come
  // before "fail".
  EXPECT_EQ(error_offset_, 7);
  EXPECT_EQ(messages_, "");
  // A failed open is still reported as a message, although a position was asked for.
  open_status_ = 122;
  EXPECT_EQ(scan("a", true), 122);
  EXPECT_EQ(messages_, "122 NULL|");
}

TEST_F(Scanner, StepsByCharactersInAMultibyteSet) {
  const Locale japanese(".SHIFT-JIS");
  setenv("NLS_LANG", "AMERICAN_AMERICA.SHIFT-JIS", 1);
  lxhclrsave();
  // The first character ends in the byte of a backslash; the blank is a wide one.
  EXPECT_EQ(scan(japanese.encode("表=日\\\n本　語")), 0);
  EXPECT_EQ(japanese.decode(items_), "+0:表=日本 2:表=語 ");
  // In Shift-JIS 0x95 is the first of two bytes, and the text ends before the second.
  EXPECT_EQ(scan("a\x95"), LCD_BAD_CHARACTER);
  unsetenv("NLS_LANG");
  lxhclrsave();
}

TEST_F(Scanner, KnowsTheSyntaxInSetsThatAreNotBasedOnAscii) {
  for (const std::string set : {"IBM037", "IBM930", "UTFE", "AL16UTF16"}) {
    const Locale locale("." + set);
    setenv("NLS_LANG", ("AMERICAN_AMERICA." + set).c_str(), 1);
    lxhclrsave();
    EXPECT_EQ(scan(locale.encode("k = (v, \"a b\") # note\n w\\\nx")), 0) << set;
    // item() adds its digits, "=" and blanks in ASCII whatever the set, so only the keyword and
    // the values are encoded.
    const std::string key = locale.encode("k") + "=";
    EXPECT_EQ(items_, "+0:" + key + locale.encode("v") + " 0:" + key + locale.encode("\"a b\"") +
                          " 2:" + key + locale.encode("wx") + " ")
        << set;
  }
  unsetenv("NLS_LANG");
  lxhclrsave();
}

TEST_F(Scanner, IncludesFilesUpToTheLimits) {
  std::string text = "k=v" + std::string(LCD_MAX_FILE_SIZE - 3, ' ');
  // Each round stores the text and replaces it with an inclusion of that file, so "1" leads
  // through "2" and "3" to "4".
  for (const char* name : {"4", "3", "2", "1"}) text = "file=" + folder_.write(name, text);
  EXPECT_EQ(scan("a " + text + " b=1"), 0);
  EXPECT_EQ(items_, "+1:=a +0:k=v +0:b=1 ");

  // File "0" adds a fifth level, so the inclusion in "3" is refused. On the way out each file adds
  // a 218 and each including item a 217; the outermost 217 is appended below.
  const std::pair<std::string, std::string> failures[] = {
      {folder_.write("0", text), "215 file|218 3|217 file|218 2|217 file|218 1|217 file|218 0|"},
      {folder_.write("large", std::string(LCD_MAX_FILE_SIZE + 1, ' ')), "219 large|"},
      {folder_.write("bad", "x)"), "205 x|218 bad|"},
      {folder_.path("absent"), "201 absent|"},
      {folder_.path("."), "201 .|"},
      {std::string(5000, '/') + "long", "201 long|"},
  };
  for (const auto& [name, messages] : failures) {
    EXPECT_EQ(scan("file=" + name), LCD_INCLUSION_FAILED);
    EXPECT_EQ(messages_, messages + "217 file|");
  }
}

TEST_F(Scanner, IncludesAThousandFilesAtMost) {
  std::string text = "k=v";
  for (const char* name : {"4", "3", "2", "1"}) {
    // The text and three of the files each include the next file 20 times, up to 20 + 400 + 8000 +
    // 160000 inclusions. The depth stays at the permitted four, so only the total can be refused.
    const std::string one = "file=" + folder_.write(name, text) + " ";
    text.clear();
    for (int time = 0; time < 20; ++time) text += one;
  }
  EXPECT_EQ(scan(text), LCD_INCLUSION_FAILED);
  EXPECT_THAT(messages_, testing::StartsWith("215 file|"));
}

TEST_F(Scanner, AsksForWhatIsMissing) {
  type("ann\nbob\n\n");
  // LCD_SKIP and 55 neither prompt nor deliver, and the questions go on. The three LCD_ASK replies
  // then read "ann", "bob" and the empty line, which ends the scan.
  missing_ = {{LCD_SKIP}, {55}, {LCD_ASK, true}, {LCD_ASK}, {LCD_ASK}};
  EXPECT_EQ(scan(""), LCD_EMPTY_ANSWER);
  EXPECT_EQ(items_, "+0:user=ann +0:user=bob ");
  EXPECT_EQ(messages_, "\nuser = \n400|\n400|100 214|");
  missing_ = {{LCD_STOP}};
  EXPECT_EQ(scan(""), LCD_STOP);
  EXPECT_EQ(messages_, "161 NULL|");
}

TEST_F(Scanner, ALongAnswerDoesNotRunIntoTheNext) {
  // An answer keeps at most 399 characters. Of 500 typed, 101 are dropped, and the second question
  // still gets "bob".
  for (const size_t typed : {398, 399, 500}) {
    type(std::string(typed, 'u') + "\nbob\n");
    missing_ = {{LCD_ASK, true}, {LCD_ASK, true}};
    EXPECT_EQ(scan(""), 0);
    EXPECT_EQ(items_,
              "+0:user=" + std::string(std::min<size_t>(typed, 399), 'u') + " +0:user=bob ");
  }
}

TEST_F(Scanner, TheSecondPartOfAnAnswerStaysInItsRoom) {
  reader_ = [](char* buffer, size_t room, size_t* length) -> boolean {
    std::memset(buffer, 'p', room);
    *length = 1000;
    return 1;
  };
  for (const size_t typed : {3, 398, 399}) {
    type(std::string(typed, 'u'));
    missing_ = {{LCD_ASK}};
    EXPECT_EQ(scan(""), 0);
    // With the slash, both parts share 399 characters: 3 typed leave 395, and 398 leave none.
    // After 399 the slash is still added, but nothing follows it.
    const std::string second(typed < 398 ? 398 - typed : 0, 'p');
    EXPECT_EQ(items_, "+0:user=" + std::string(typed, 'u') + "/" + second + " ");
    EXPECT_EQ(messages_, "\n400|401|");
  }
}

}  // namespace
}  // namespace tessel::test
