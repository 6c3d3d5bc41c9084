// Single values: converting, checking, setting, asking for, copying and saving them.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <tesselcore/parameter_steps.h>

#include <csignal>
#include <set>

#include "support/exact_buffer.h"
#include "support/fresh_process.h"
#include "support/numbers.h"
#include "support/parameters.h"

namespace tessel::test {
namespace {

// Expected results are texts: the number itself for success, or ! and the status for failure, so
// "!104" means that the converter returned 104.
template <typename Value, typename Convert>
void expect_conversions(Convert convert,
                        std::initializer_list<std::pair<std::string_view, const char*>> cases) {
  const Parameters parameters;
  for (const auto& [text, expected] : cases) {
    const ExactBuffer bytes(text);
    // No case expects 42, so a converter that fails and still writes its result is caught below.
    Value value = 42;
    const sword status = convert(parameters.handle, bytes.chars(), bytes.size(), &value);
    EXPECT_EQ(status == 0 ? std::to_string(value) : "!" + std::to_string(status), expected) << text;
    EXPECT_TRUE(status == 0 || value == 42) << text;
  }
}

TEST(Converters, ReadIntegers) {
  // A leading blank is skipped but a trailing one refused. After %H a 0x is allowed, so %H0x1f is
  // 16 + 15 = 31; %d without digits gives 0, while a % alone gives 103. The magnitude may be
  // 2147483647 at most for either sign, which leaves out -2147483648 although an sb4 can hold it.
  expect_conversions<sb4>(lrmt2i, {{" -17", "-17"},
                                   {"17 ", "!104"},
                                   {"%H0x1f", "31"},
                                   {"%d", "0"},
                                   {"%", "!103"},
                                   {"2147483647", "2147483647"},
                                   {"-2147483648", "!104"},
                                   {"", "!201"}});
  // The letter k multiplies by 1024 and T by 2^40, so 16777215T is 2^64 - 2^40 and still fits,
  // while 16777216t is exactly 2^64 and overflows. The letter must come last, and a plus sign is
  // refused.
  expect_conversions<ub8>(lrmt2i8, {{"10k", "10240"},
                                    {"k", "0"},
                                    {"16777215T", "18446742974197923840"},
                                    {"16777216t", "!104"},
                                    {"18446744073709551616", "!104"},
                                    {"1k0", "!104"},
                                    {"+5", "!104"}});
}

TEST(Converters, AListOfWordsTakesThePlaceOfTheFirstLetter) {
  const char* const words[] = {"on", "no doubt", nullptr};
  // With true_words set, Yes no longer counts, though yes and y are read as true without such a
  // list. The digits 1 and 0 keep working, but as the whole text, so 10 fails.
  const lrmdescriptor descriptor = {.true_words = words};
  // The helper passes four arguments, and lrmt2b takes the descriptor as a fifth.
  const auto convert = [&](auto... arguments) { return lrmt2b(arguments..., &descriptor); };
  expect_conversions<ub1>(
      convert,
      {{"ON", "1"}, {"Yes", "!105"}, {"no doubt", "0"}, {"1", "1"}, {"0", "0"}, {"10", "!105"}});
}

TEST(Check, DefinitionsOverrideTheCaseOfValuesExceptInUtf16) {
  // The last two columns say whether FAST is accepted where the list has fast. In the byte modes a
  // flag of the definition beats the one of the descriptor. In UTF-16 the descriptor alone
  // decides, so the second row passes there and the fourth fails.
  const struct {
    ub4 descriptor;
    ub4 definition;
    bool in_bytes;
    bool in_utf16;
  } cases[] = {{0, 0, true, true},
               {0, LRM_VALUES_WITH_CASE, false, true},
               {LRM_WITH_CASE, 0, false, false},
               {LRM_WITH_CASE, LRM_VALUES_WITHOUT_CASE, true, false}};
  for (const std::string_view mode : {{".US7ASCII"}, {".AL32UTF8"}, Parameters::kUtf16}) {
    for (const auto& [descriptor, definition, in_bytes, in_utf16] : cases) {
      Parameters parameters(mode);
      const void* allowed[] = {parameters.defined("faster"), parameters.defined("fast"), nullptr};
      lrmdefinition& speed = parameters.define("speed", LRM_STRING, definition);
      speed.allowed_texts = allowed;
      parameters.descriptor.flags = descriptor;
      EXPECT_EQ(lrmcvv(parameters.handle, &speed, "FAST", &parameters.descriptor) == 0,
                mode == Parameters::kUtf16 ? in_utf16 : in_bytes);
    }
  }
}

TEST(Setters, StoreTextsAndTypedValues) {
  Parameters parameters;
  // Sets a value under the qualifier q; the key length of -1 goes with a key that ends in a zero.
  const auto set = [&](const char* key, const char* text, sb4 key_length = -1) {
    return lrmvskv(parameters.handle, "q", key, key_length, text, &parameters.descriptor,
                   parameters.table(), 0, LRM_FROM_STRING, nullptr);
  };
  EXPECT_EQ(set("INT", "%h10"), 0);
  // The value is stored and LRM_READ_FILE returned in place of 0, so a nonzero status is not
  // always a failure.
  EXPECT_EQ(set("file", "absent"), LRM_READ_FILE);
  EXPECT_EQ(set("big", "x"), LRM_ERROR_NOT_INTEGER);
  // Although big has 3 letters, that length is refused; the calls that succeed pass -1.
  EXPECT_EQ(set("big", "1", 3), LRM_ERROR_BAD_ARGUMENT);
  const std::string value = number("2.5");
  // lrmspv takes a number as a length byte followed by that many bytes, the same form in which
  // lrmgonv gives one back.
  const ExactBuffer prefixed(static_cast<char>(value.size()) + value);
  EXPECT_EQ(lrmspv(parameters.handle, nullptr, &parameters.definition("number"), prefixed.data(),
                   &parameters.descriptor, 0, LRM_FROM_STRING, nullptr),
            0);
  // The two failed settings of big leave nothing behind.
  EXPECT_EQ(parameters.store(), "q.int=16|q.file=absent|number=2.5|");
}

TEST(Setters, TakeStoredTextsThatTheyReplace) {
  Parameters parameters;
  // The first text is q, so that it can serve below as the qualifier whose values are replaced.
  ASSERT_EQ(parameters.read_text("q.list=q q.list=a q.list=b"), 0);
  const char* stored = nullptr;
  size_t length = 0;
  ASSERT_EQ(lrmgsp(parameters.handle, nullptr, nullptr, 0, "list", 0, &stored, &length), 0);
  // The stored text is qualifier, value and both last arguments at once, while the call replaces
  // the very values it belongs to. The setter must therefore take what it needs from its arguments
  // before it lets go of the old values.
  EXPECT_EQ(lrmspv2(parameters.handle, stored, &parameters.definition("list"), stored,
                    &parameters.descriptor, 0, LRM_FROM_STRING, stored, stored),
            0);
  EXPECT_EQ(parameters.store(), "q.list=q|");
}

// Loads one store and asks it questions. expect_answers is static and takes the handle, so the
// same questions can be put to the original and to a copy, and the allocator pair counts live
// blocks and can be made to run out.
class Queries : public testing::Test {
 protected:
  Queries() {
    parameters_.descriptor.flags = LRM_KEEP_COMMENTS | LRM_ACCUMULATE;
    // Over all qualifiers, list holds a, b and hello in this order; under p alone it holds a and
    // hello. Index 1 therefore means b when no qualifier is given and hello with p.
    parameters_.read_arguments(
        {"p.list=a q.list=(b) #note\n", "p.list=hello", "int=7 big=8 number=9 bool=y"});
  }

  static void expect_answers(lrmhandle* handle) {
    char text[6] = "";
    char qualifier[2] = "";
    // The text hello needs 5 bytes and a zero, so 5 is too small and 6 just enough.
    EXPECT_EQ(lrmgsv(handle, "p", nullptr, 0, "list", 1, text, 5), LRM_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(lrmgsv(handle, "p", nullptr, 0, "list", 1, text, 6), 0);
    EXPECT_STREQ(text, "hello");
    EXPECT_EQ(lrmgsv(handle, "p", nullptr, 0, "list", 2, text, 6), LRM_ERROR_NO_VALUE);
    // When no qualifier is asked for, the one that was found is written to the buffer, and q with
    // its zero does not fit in 1 byte.
    EXPECT_EQ(lrmgsv(handle, nullptr, qualifier, 1, "list", 1, text, 6),
              LRM_ERROR_BUFFER_TOO_SMALL);
    // Queries compare keys with their case, whereas the readers ignore it by default.
    EXPECT_EQ(lrmgsv(handle, nullptr, nullptr, 0, "LIST", 0, text, 6), LRM_ERROR_UNKNOWN_KEY);
    EXPECT_EQ(lrmgsv(handle, nullptr, nullptr, 0, "int", 0, text, 6), LRM_ERROR_WRONG_KIND);

    const char* stored = nullptr;
    size_t length = 0;
    EXPECT_EQ(lrmgc(handle, nullptr, qualifier, 2, "list", 1, &stored, &length), 0);
    EXPECT_EQ(qualifier + std::string(stored, length), "qnote");
    EXPECT_EQ(lrmgc(handle, nullptr, nullptr, 0, "list", 0, &stored, &length), LRM_ERROR_NO_VALUE);
    EXPECT_EQ(lrmgsp(handle, "q", nullptr, 0, "list", 0, &stored, &length), 0);
    EXPECT_STREQ(stored, "b");

    // All results start at zero, so a getter that stores nothing shows up in the comparisons at
    // the end.
    sb4 integer = 0;
    ub8 big = 0;
    ub1 truth = 0;
    ub4 source = 0;
    lnxnum value[LNX_PREFIXED_SIZE] = {};
    lrmgiv(handle, nullptr, nullptr, 0, "int", 0, &integer);
    lrmg8v(handle, nullptr, nullptr, 0, "big", 0, &big);
    lrmgbv(handle, nullptr, nullptr, 0, "bool", 0, &truth);
    lrmgonv(handle, nullptr, nullptr, 0, "number", 0, value);
    lrmgps(handle, nullptr, nullptr, 0, "int", 0, &source, nullptr);
    EXPECT_EQ(std::tuple(integer, big, truth, source), std::tuple(7, 8U, 1, 3U));
    EXPECT_EQ(number_text(std::string(value + 1, value + 1 + value[0])), "9");
  }

  // Hands out blocks until most_blocks_ of them are live and then returns null, as if memory had
  // run out.
  static void* allocate(void* test, ub4 size) {
    auto& self = *static_cast<Queries*>(test);
    return self.blocks_.size() == self.most_blocks_ ? nullptr
                                                    : *self.blocks_.insert(std::malloc(size)).first;
  }

  // A block that is released twice, or that allocate did not give out, is not in the set, so the
  // test fails here before free is reached.
  static void release(void* test, void* block) {
    ASSERT_EQ(static_cast<Queries*>(test)->blocks_.erase(block), 1);
    std::free(block);
  }

  Parameters parameters_;
  std::set<void*> blocks_;
  size_t most_blocks_ = SIZE_MAX;
};

TEST_F(Queries, FindValuesByKeyQualifierAndIndex) { expect_answers(parameters_.handle); }

TEST_F(Queries, ACopyAnswersWithoutItsSourceAndIsFreedHoweverFarItGot) {
  // Taken now, because the original handle is given up before the stores are compared.
  const std::string store = parameters_.store();
  lrmhandle* copy = nullptr;
  // Each turn allows one block more: the copy runs out after 0 blocks, then after 1, and so on
  // until it succeeds. After each failure lrmfrc must return the blocks already taken, working
  // from whatever lrmcpc left in copy.
  for (most_blocks_ = 0; lrmcpc(parameters_.handle, &copy, allocate, this, 1) != 0;
       ++most_blocks_) {
    lrmfrc(copy, release, this);
    ASSERT_TRUE(blocks_.empty());
  }
  parameters_.handle = nullptr;
  expect_answers(copy);
  EXPECT_EQ(parameters_.store(copy), store);
  // A copy answers queries but refuses to be read into.
  EXPECT_EQ(lrmpst(copy, &parameters_.descriptor, parameters_.table(), ""), LRM_ERROR_BAD_ARGUMENT);
  EXPECT_EQ(lrmtrm(copy), 0);
  // lrmfrc must still work after lrmtrm, and the set has to be empty once it is done.
  EXPECT_EQ(lrmfrc(copy, release, this), 0);
  EXPECT_TRUE(blocks_.empty());
}

TEST(Utf16Mode, AStringNeedsRoomForItsUnits) {
  Parameters parameters(Parameters::kUtf16);
  parameters.read_text("text=ab表");
  char16_t text[4] = u"---";
  // Sizes are in bytes: ab表 is three units and a zero unit, 8 bytes in all. One byte less gives
  // 206 and leaves the dashes untouched.
  EXPECT_EQ(lrmgsv(parameters.handle, nullptr, nullptr, 0, u"text", 0, text, 7), 206);
  EXPECT_EQ(std::u16string(text), u"---");
  EXPECT_EQ(lrmgsv(parameters.handle, nullptr, nullptr, 0, u"text", 0, text, 8), 0);
  EXPECT_EQ(std::u16string(text), u"ab表");

  char* bytes = nullptr;
  size_t length = 0;
  EXPECT_EQ(lrmpu16to8(parameters.handle, reinterpret_cast<lxuchar*>(text), &bytes, &length), 0);
  // The length leaves out the final zero: ab表 is 5 bytes in UTF-8, and one more is compared to see
  // that the zero is there.
  EXPECT_EQ(std::string(bytes, length + 1), std::string("ab表") + '\0');
  lrmpufree(parameters.handle, bytes);
}

TEST(Language, CanBeChanged) {
  Parameters parameters;
  const Locale german("GERMAN_GERMANY.AL32UTF8");
  lrmsli(parameters.handle, german.handle());
  EXPECT_EQ(lrmrlid(parameters.handle), german.handle());
  // In German the decimal sign is a comma, which has to be quoted because a bare one ends the
  // value.
  EXPECT_EQ(parameters.read_text("number='1,5'"), 0);
  EXPECT_EQ(parameters.read_text("number=1.5"), LRM_ERROR_NOT_NUMBER);
  // The refused 1.5 leaves the earlier value in place, which is shown here with a point and saved
  // below with a comma.
  EXPECT_EQ(parameters.store(), "number=1.5|");
  EXPECT_EQ(lrmdtf(parameters.handle, parameters.folder.path("saved").c_str()), 0);
  EXPECT_EQ(read_file(parameters.folder.path("saved")), "number=\"1,5\"\n");
  // The German locale is declared after parameters and so destroyed first; the handle that uses it
  // must end before that. The null left behind keeps the handle from being ended twice.
  lrmtrm(std::exchange(parameters.handle, nullptr));
}

TEST(Language, AWiderTerminatorStillEndsStoredTexts) {
  // Declared outside the loop, this locale outlives each handle that is switched to it.
  const Locale wide(".AL16UTF16");
  for (size_t length = 1; length <= 32; ++length) {
    Parameters parameters;
    // The first value leaves its bytes in the heap.
    ASSERT_EQ(parameters.read_text("text=" + std::string(200, 'y') + " text=z"), 0);
    ASSERT_EQ(parameters.read_text("text=" + std::string(length, 'x')), 0);
    lrmsli(parameters.handle, wide.handle());
    lrmexportedkey* keys = nullptr;
    ub4 count = 0;
    ASSERT_EQ(lrmgakv(parameters.handle, &keys, &count), 0);
    // The text was stored in one-byte units, but its end is now sought as a zero of two bytes.
    // With length 3 the last x and the first zero form one unit, so 4 bytes count; with length 4
    // nothing is added. Enough zeros must follow each text for this, or the y bytes left in the
    // heap could be taken for part of it.
    EXPECT_EQ(keys->values->length, length + length % 2);
    lrmfkv(parameters.handle, keys, count);
  }
}

TEST(Saving, ATextOfShiftBytesAloneIsQuoted) {
  Parameters parameters(".IBM930");
  // These bytes shift to double-byte text and back with nothing between them, so the value has two
  // bytes but no characters. Written without quotes it would leave text= with no value, which does
  // not read back.
  ASSERT_EQ(lrmspv(parameters.handle, nullptr, &parameters.definition("text"), "\x0E\x0F",
                   &parameters.descriptor, 0, LRM_FROM_STRING, nullptr),
            0);
  const std::string saved = parameters.folder.path("saved");
  EXPECT_EQ(lrmdtf(parameters.handle, saved.c_str()), 0);
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), saved.c_str()),
            0);
  EXPECT_EQ(parameters.store(), "text=|");
}

TEST(KeyTable, ChainsKeysByTheirHash) {
  ub4 bucket = 0;
  lrmphhv("help", LRM_BUCKET_COUNT, &bucket);
  EXPECT_EQ(bucket, 604);

  const Parameters parameters;
  lrmtable* table = parameters.handle->context->table;
  lrmkey keys[2];
  lrmkey* found = nullptr;
  EXPECT_EQ(lrmphin(parameters.handle, table, "ae", &keys[0]), 0);
  EXPECT_EQ(lrmphin(parameters.handle, table, "ba", &keys[0]), 0);  // in the same bucket
  EXPECT_EQ(lrmphin(parameters.handle, table, "ba", &keys[0]), LRM_TABLE_DUPLICATE);
  // Where lrmphin refuses a name that is present, lrmphcv replaces its entry. The table holds
  // pointers to the caller's keys, so the search then returns the address of keys[1].
  EXPECT_EQ(lrmphcv(parameters.handle, table, "ba", &keys[1]), 0);
  EXPECT_EQ(lrmphse(parameters.handle, table, "ba", &found), 0);
  EXPECT_EQ(found, &keys[1]);
  // The table compares names exactly, so a name in another case is absent.
  EXPECT_EQ(lrmphse(parameters.handle, table, "BA", &found), LRM_TABLE_ABSENT);
  // The handle was given its store when it was set up, so a second one is refused.
  EXPECT_EQ(lrmppcr(parameters.handle), LRM_STORE_EXISTS);
}

TEST(Saving, LeavesOutWhatCannotReadBackAndNeverOverwrites) {
  Parameters parameters;
  // Inside quotes a backslash and a line end join two lines, so the first two texts would read
  // back as ab, and the third is a character that files refuse. Only the last can be saved.
  for (const char* text : {"a\\\nb", "a\\\r\nb", "\x01", "kept"}) {
    // The comment has a line end in it. Written as it is, int=2 would become a parameter of its
    // own, so the expected file has a blank there.
    lrmspv2(parameters.handle, "q", &parameters.definition("list"), text, &parameters.descriptor, 1,
            LRM_FROM_STRING, nullptr, "one\nint=2");
  }
  ASSERT_EQ(parameters.read_text("number=-1e200"), 0);  // an infinity
  const std::string name = parameters.folder.path("saved");
  // LRM_FAILED reports that something was left out, although the file is written with the rest.
  EXPECT_EQ(lrmdtf(parameters.handle, name.c_str()), LRM_FAILED);
  lrmsps(parameters.handle);
  // The store is empty by now, and still the existing file makes the call fail and keeps its text.
  EXPECT_EQ(lrmdtf(parameters.handle, name.c_str()), LRM_ERROR_FILE);
  EXPECT_EQ(read_file(name), "list=kept #one int=2\n");
}

TEST(Saving, SucceedsOnlyWithWhatReadsBack) {
  const std::string nines(40, '9');
  // Each number has 40 digits, and rounding off the last would carry through all the nines: the
  // first lies just under 10^126, and 1999... would turn into 2000....
  for (const std::string& number :
       {nines + "E86", "-" + nines + "E86", "-1" + nines.substr(1) + "E-160"}) {
    Parameters parameters;
    const std::string name = parameters.folder.path("saved");
    ASSERT_EQ(parameters.read_text("number=" + number), 0);
    const std::string before = parameters.store();
    EXPECT_EQ(lrmdtf(parameters.handle, name.c_str()), 0);
    lrmsps(parameters.handle);
    EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), name.c_str()),
              0);
    EXPECT_EQ(parameters.store(), before);
  }

  Parameters parameters;
  // The typed setter takes this value, but the integer converter refuses -2147483648 as a text, so
  // saving it has to report a failure.
  const sb4 least = INT32_MIN;
  lrmspv(parameters.handle, nullptr, &parameters.definition("int"), &least, &parameters.descriptor,
         0, LRM_FROM_STRING, nullptr);
  EXPECT_EQ(lrmdtf(parameters.handle, parameters.folder.path("saved").c_str()), LRM_FAILED);
  const std::string link = parameters.folder.path("link");
  // The target of the link does not exist, so a check that follows links would find the name free.
  // The link itself must count as an existing file.
  ASSERT_EQ(symlink("nothing", link.c_str()), 0);
  EXPECT_EQ(lrmdtf(parameters.handle, link.c_str()), LRM_ERROR_FILE);
}

TEST(Saving, AFileThatIsNamedReplacesNothingInTheFileThatNamesIt) {
  Parameters parameters;
  // Both text and list are set here and also in the text that names this file, while int comes
  // from here alone.
  const std::string inner = parameters.folder.write("inner", "text=a list=(x y) int=1");
  ASSERT_EQ(parameters.read_text("file=" + inner + " text=b list=z"), 0);
  const std::string before = parameters.store();
  const std::string name = parameters.folder.path("saved");
  EXPECT_EQ(lrmdtf(parameters.handle, name.c_str()), 0);
  lrmsps(parameters.handle);
  // The saved text names the inner file, so its values come in again with this read. They must
  // neither displace what the saved file sets nor appear a second time, or the stores would
  // differ.
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), name.c_str()), 0);
  EXPECT_EQ(parameters.store(), before);
}

TEST_IN_FRESH_PROCESS(Saving, AFailureAtTheCloseCounts) {
  Parameters parameters;
  // This is twice the limit set below, yet short enough for a usual output buffer to hold, so the
  // failure may come only when the file is closed.
  parameters.read_text("text=" + std::string(2000, 'x'));
  // Ignoring the signal makes a write past the limit fail with an error instead of ending the
  // process. Signal and limit hold for the whole process, hence the fresh one.
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit limit = {1000, 1000};
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(lrmdtf(parameters.handle, parameters.folder.path("saved").c_str()), LRM_FAILED);
}

}  // namespace
}  // namespace tessel::test
