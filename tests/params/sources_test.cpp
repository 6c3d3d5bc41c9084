// Sources, how they combine, the caller's callbacks, and completion.
#include <gmock/gmock.h>
#include <pthread.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <tesselcore/parameter_steps.h>

#include <csetjmp>
#include <filesystem>
#include <fstream>
#include <thread>

#include "support/host_allocator.h"
#include "support/parameters.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

TEST(Repeats, FollowTheRulesOfTheirSource) {
  // In a file a repeat is an error unless a flag allows it; in a string the last value wins unless
  // LRM_STRICT_STRINGS is set. LRM_FIRST_WINS acts within one source: the file keeps int=1, yet
  // the string then replaces it with 3. A list gathers its values within a string and replaces
  // those of the file, unless LRM_ACCUMULATE joins them. Replacement goes by key and qualifier, so
  // p.int=4 leaves q.int=2 alone.
  const struct {
    ub4 flags;
    const char* file;
    const char* text;
    int status;
    const char* store;
  } cases[] = {
      {0, "int=1 int=2", "", 112, "int=1|"},
      {LRM_LAST_WINS, "int=1 int=2", "", 0, "int=2|"},
      {LRM_FIRST_WINS, "int=1 int=2", "int=3", 0, "int=3|"},
      {LRM_FIRST_WINS, "list=a b int=1 list=c d list=e", "", 0, "list=a|list=b|int=1|"},
      {0, "", "int=1 int=2", 0, "int=2|"},
      {LRM_STRICT_STRINGS, "", "int=1 int=2", 112, "int=1|"},
      {LRM_NO_REPEATS, "int=1", "int=2", 112, "int=1|"},
      {0, "list=a b", "list=c LIST=d", 0, "list=c|list=d|"},
      {0, "list=a int=1 list=b", "", 112, "list=a|int=1|"},
      {LRM_ACCUMULATE, "list=a int=1 list=b", "list=c", 0, "list=a|list=b|list=c|int=1|"},
      {0, "p.int=1 q.int=2 r.int=3", "p.int=4 r.int=5", 0, "q.int=2|p.int=4|r.int=5|"},
  };
  for (const auto& [flags, file, text, status, store] : cases) {
    Parameters parameters;
    parameters.descriptor.flags = flags;
    const int from_file = parameters.read_file(file);
    EXPECT_EQ(from_file != 0 ? from_file : parameters.read_text(text), status) << file << text;
    EXPECT_EQ(parameters.store(), store) << file << text;
  }
}

TEST(Files, AreReadWhereTheyAreNamed) {
  Parameters parameters;
  const sb4 five = 5;
  parameters.definition("int").default_number = &five;
  parameters.descriptor.flags = LRM_NO_REPEATS;  // so completing too early would fail
  const std::string inner = parameters.folder.write("inner", "text=a");
  // Completion at the end of inner would set int=5, and the int=1 after it would then be a repeat.
  // The order in the store shows that inner is read before the rest of the outer file.
  EXPECT_EQ(parameters.read_file("bool=y file=" + inner + " int=1"), 0);
  EXPECT_EQ(parameters.store(), "bool=true|file=inner|text=a|int=1|");

  ub4 source = 0;
  char name[1024];
  EXPECT_EQ(lrmgps(parameters.handle, nullptr, nullptr, 0, "text", 0, &source, name), 0);
  EXPECT_EQ(source, LRM_FROM_FILE);
  EXPECT_EQ(name, inner);
}

TEST(Files, AreAllReadWhenSeveralAreNamedTogether) {
  Parameters parameters;
  const std::string first = parameters.folder.write("first", "text=a");
  const std::string second = parameters.folder.write("second", "int=1");
  for (const std::string& names : {first + " " + second, "(" + first + ", " + second + ")"}) {
    EXPECT_EQ(lrmsps(parameters.handle), 0);
    // The second name replaces the first in the store, but both files are read: text comes from
    // the first and int from the second.
    EXPECT_EQ(parameters.read_text("file=" + names), 0);
    EXPECT_EQ(parameters.store(), "file=second|text=a|int=1|");
  }
}

TEST(Sources, MayBeStoredValuesThatTheyReplace) {
  Parameters parameters;
  const auto stored = [&](const char* key) {
    const char* text = nullptr;
    size_t length = 0;
    EXPECT_EQ(lrmgsp(parameters.handle, nullptr, nullptr, 0, key, 0, &text, &length), 0);
    return text;
  };
  ASSERT_EQ(parameters.read_text("text='text=a int=2 bool=y'"), 0);
  // The text being read is the stored value of text, and its first word replaces that value. int=2
  // and bool=y follow in the same bytes, so these have to last until the read ends. The argument
  // and the file name below get the same treatment, and the name has to be right even afterwards,
  // when lrmgps reports it.
  EXPECT_EQ(lrmpst(parameters.handle, &parameters.descriptor, parameters.table(), stored("text")),
            0);
  EXPECT_EQ(parameters.store(), "text=a|int=2|bool=true|");

  ASSERT_EQ(parameters.read_text("text='text=c int=4 bool=n'"), 0);
  const char* argument = stored("text");
  EXPECT_EQ(lrmpaa(parameters.handle, &parameters.descriptor, parameters.table(), &argument, 1), 0);
  EXPECT_EQ(parameters.store(), "text=c|int=4|bool=false|");

  const std::string file = parameters.folder.write("file", "text=b int=3");
  ASSERT_EQ(parameters.read_text("text=" + file), 0);
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), stored("text")),
            0);
  ub4 source = 0;
  char name[1024];
  EXPECT_EQ(lrmgps(parameters.handle, nullptr, nullptr, 0, "int", 0, &source, name), 0);
  EXPECT_EQ(name, file);
}

TEST(Arguments, IllFormedBytesSpellNothingInUtf16Mode) {
  Parameters parameters(Parameters::kUtf16);
  const auto read = [&](const char* argument) {
    return lrmpaa(parameters.handle, &parameters.descriptor, parameters.table(), &argument, 1);
  };
  // C1 A9 carries the bits of 69, the code of the letter, so a lax decoder would find the key int
  // here.
  EXPECT_EQ(read("\xC1\xA9nt=1"), LRM_ERROR_UNKNOWN_KEY);  // an overlong "i"
  ASSERT_EQ(read("text=a\xFFz"), 0);
  char16_t text[8] = {};
  EXPECT_EQ(lrmgsv(parameters.handle, nullptr, nullptr, 0, u"text", 0, text, sizeof text), 0);
  EXPECT_EQ(std::u16string(text), u"a\uFFFDz");
}

// Runs work on a thread with little stack, so that recursion that takes too much of it shows.
// std::thread has no way to set the size, hence the pthread calls. The address of work stays good
// for the whole run because the join comes before the return.
void run_on_small_stack(std::function<void()> work) {
#ifdef __SANITIZE_ADDRESS__
  constexpr size_t kStackSize = 512 * 1024;  // its frames are several times as large
#else
  constexpr size_t kStackSize = 128 * 1024;
#endif
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, kStackSize);
  const auto run = [](void* argument) -> void* {
    (*static_cast<std::function<void()>*>(argument))();
    return nullptr;
  };
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
  pthread_join(thread, nullptr);
}

TEST(Files, NestThirtyTwoDeep) {
  Parameters parameters;
  std::string text = "int=1";
  // Each file names the one written before it: 0 holds int=1, 1 names 0, and after the loop text
  // names 31. The file that read_file makes of text stands on top of these 32.
  for (int depth = 0; depth < 32; ++depth) {
    text = "file=" + parameters.folder.write(std::to_string(depth), text);
  }
  run_on_small_stack([&] {
    EXPECT_EQ(parameters.read_file(text), 0);
    // Naming that top file from a string adds one level, and the 33rd is refused. The messages
    // hold VAV-00113 and no VAV-00109, so the depth was the reason and not a file that could not
    // be read.
    EXPECT_EQ(parameters.read_text("file=" + parameters.folder.path("file")), LRM_ERROR_IN_FILE);
  });
  EXPECT_THAT(parameters.messages, testing::Each(StartsWith("VAV-00113")));
}

TEST(Files, ThatNameEachOtherAreReadAThousandTimesAtMost) {
  for (const int names : {31, 32}) {  // 992 and 1056 files
    Parameters parameters;
    // The same keys come many times in one file here, which would be an error without this flag.
    parameters.descriptor.flags = LRM_LAST_WINS;
    std::string text = "int=1";
    for (int depth = 0; depth < 2; ++depth) {
      const std::string name = parameters.folder.write(std::to_string(depth), text);
      text.clear();
      // With 31, the outer file names file 1 31 times, and each of these readings names file 0 31
      // times: 31 + 31 * 31 = 992. With 32 it is 32 + 1024 = 1056. Were the count carried over to
      // the second turn, 992 would become 1984 and fail.
      for (int count = 0; count < names; ++count) text += "file=" + name + "\n";
    }
    for (int turn = 0; turn < 2; ++turn) {  // each read counts anew
      EXPECT_EQ(parameters.read_file(text), names == 31 ? 0 : LRM_ERROR_IN_FILE);
    }
  }
}

TEST(Files, OneThatCannotBeReadIsNotCompleted) {
  Parameters parameters;
  parameters.definition("text").default_text = "default";
  parameters.folder.write("folder/file", "");
  for (const std::string& name :
       {parameters.folder.path("absent"), parameters.folder.path("folder")}) {
    parameters.messages.clear();
    EXPECT_EQ(parameters.read_text("file=" + name), LRM_ERROR_FILE);
    EXPECT_THAT(parameters.messages, ElementsAre(StartsWith("VAV-00109"), StartsWith("VAV-00113")));
  }
  // The name that failed stays in the store, but text gets no default, as a failed read is not
  // completed.
  EXPECT_EQ(parameters.store(), "file=folder|");
  EXPECT_EQ(lrmpfi(nullptr, &parameters.descriptor, parameters.table(), "x"), 201);
}

TEST(Files, AreReadWhateverTheirSizeSays) {
  Parameters parameters;
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), "/proc/self"),
            LRM_ERROR_FILE);
  const std::string fifo = parameters.folder.path("fifo");
  ASSERT_EQ(mkfifo(fifo.c_str(), 0600), 0);
  // Opening a FIFO waits for the other end, so the writer needs a thread of its own. The size
  // reported for a FIFO does not tell what will come, so the reader has to go on to the end of the
  // stream to find int=7 behind the blanks. If it were not opened for reading at all, joining the
  // writer would hang.
  const std::jthread writer([&] { std::ofstream(fifo) << std::string(10'000, ' ') << "int=7"; });
  EXPECT_EQ(lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), fifo.c_str()), 0);
  EXPECT_EQ(parameters.store(), "int=7|");
}

TEST(Files, MayHoldFormatCharacters) {
  const std::string word = "a\u200C\u200D\u200F\u00AD\u2060b";
  for (const std::string_view mode : {{".AL32UTF8"}, {".GB18030"}, Parameters::kUtf16}) {
    Parameters parameters(mode);
    EXPECT_EQ(parameters.read_file("text=" + word + " # " + word), 0) << mode;
    EXPECT_EQ(parameters.store(), "text=" + word + "|");
    // A control character is refused, unlike the invisible format characters above, which pass in
    // a value and in a comment.
    EXPECT_EQ(parameters.read_file("text=\u0090"), LRM_ERROR_BAD_CHARACTER);
  }
  EXPECT_EQ(Parameters(".ISO-8859-1").read_file("text=a\u00ADb"), 0);
}

TEST(Files, AFailureInALaterChunkIsNoEnd) {
  Parameters parameters;
  lrmread read;
  pzcallbacks7 callbacks;
  ASSERT_EQ(lrmpgpi(parameters.handle, &read, &callbacks, &parameters.descriptor, nullptr), 0);
  // Serves x until the sizes asked for add up to more than 200,000, then fails. The sum grows
  // before it is compared, so further calls fail too.
  const auto fail_later = [](void* served, char* buffer, size_t size) -> ssize_t {
    if ((*static_cast<size_t*>(served) += size) > 200'000) return -1;
    std::memset(buffer, 'x', size);
    return size;
  };
  size_t served = 0;
  SlfStream stream = {fopencookie(&served, "r", {fail_later}), 0};
  read.source = LRM_FROM_FILE;
  read.file = &stream;
  read.file_size = 1'000'000;
  read.file_name = "name";
  EXPECT_EQ(lrmpgcs(&read, 0), 'x');
  // The loop ends at 0, which a failure gives as well as the end of the file would. read.error
  // alone tells them apart.
  while (lrmpgcs(&read, 1) != 0) {
  }
  EXPECT_EQ(read.error, LRM_ERROR_FILE);
  lmmhpfree(read.memory, read.heap, 0);
  std::fclose(static_cast<FILE*>(stream.stream));
}

TEST(Steps, ATracedParseBreaksAndCutsItsDumps) {
  static std::string longest;
  Parameters parameters;
  lrmread read;
  pzcallbacks7 callbacks;
  lrmpgpi(parameters.handle, &read, &callbacks, &parameters.descriptor, parameters.table());
  // Keeps the longest stack dump. The lambda can capture nothing if it is to become a plain
  // function pointer, so longest is static. The text is copied before the message goes to
  // pz7arlfr, which gets it whatever the number is.
  callbacks.common.trace = [](void*, ub2 number, ub4, pztoken*, pzmessage* message) {
    const pzargument* arguments = message->arguments;
    if (number == PZ_TRACE_STACK && std::strlen(arguments->value.text) > longest.size()) {
      longest = arguments->value.text;
    }
    pz7arlfr(message);
  };
  // A hundred open parentheses pile up on the parser's stack, too many for a dump to show whole.
  // It breaks after eight entries and is cut behind a complete one, as the bracket before the dots
  // shows, within 510 characters.
  const std::string text = std::string(100, '(') + "a" + std::string(100, ')');
  read.source = LRM_FROM_STRING;
  read.text = text.c_str();
  EXPECT_EQ(lrmpzpparse(&read, &callbacks, 0, 1), PZ_RESULT_ACCEPTED);
  lmmhpfree(read.memory, read.heap, 0);
  EXPECT_EQ(parameters.store(), "first=a|");
  EXPECT_THAT(longest, StartsWith(" [0] [3] [3] [3] [3] [3] [3] [3]\n       (PAR STK) [3]"));
  EXPECT_THAT(longest, testing::EndsWith("] ..."));
  EXPECT_LE(longest.size(), 510);
}

TEST(Files, NamesMayBeTranslated) {
  static Parameters* current;
  Parameters parameters;
  current = &parameters;
  parameters.folder.write("real", "int=1");
  // A name that begins with @ gets status 0. The path goes to out without a closing zero, since
  // copy writes none, and is cut at size; length tells how much was written.
  parameters.descriptor.translate_file_name = [](ub4* status, const char* name, size_t, char* out,
                                                 size_t size, size_t* length) {
    *status = name[0] != '@';
    *length = current->folder.path(name + 1).copy(out, size);
  };
  EXPECT_EQ(parameters.read_file("file=@real"), 0);
  EXPECT_EQ(parameters.store(), "file=@real|int=1|");
}

TEST(Environment, GivesEachParameterOneValue) {
  for (const std::string_view mode : {std::string_view(".US7ASCII"), Parameters::kUtf16}) {
    Parameters parameters(mode);
    const std::string long_name(32, 'n');
    parameters.define(long_name, LRM_STRING);
    parameters.define("after", LRM_INTEGER);
    setenv(long_name.c_str(), "x", 1);
    setenv("after", "7", 1);
    setenv("list", "(a b)", 1);
    EXPECT_EQ(lrmpev(parameters.handle, &parameters.descriptor, parameters.table()), 0);
    // The text of a variable is one value as it stands, so (a b) is not split, although list may
    // hold several. The name of 32 letters is passed over without an error. The test needs an
    // environment in which the table's other keys are not set.
    EXPECT_EQ(parameters.store(), "list=(a b)|after=7|");
    for (const size_t length : {4096, 4097}) {
      setenv("list", std::string(length, 'x').c_str(), 1);
      EXPECT_EQ(lrmpev(parameters.handle, &parameters.descriptor, parameters.table()),
                length == 4096 ? 0 : LRM_ERROR_INTERNAL);
    }
    unsetenv("list");
  }
}

TEST(SourceList, ReadsInOrderAndCompletesOnce) {
  // Each byte of order calls for a source, though 9 is passed over here. In the row 3, 1 the
  // arguments give int=3 and the string then int=1, and text=default shows that completion follows
  // the last source. In the rows with a byte twice, the second one fails; what the first has set
  // stays, and nothing is completed.
  const struct {
    const char* order;
    int status;
    const char* store;
  } cases[] = {
      {"\1\11\2\3\4\5", 0, "int=3|bool=true|text=file|big=1|"},
      {"\3\1", 0, "int=1|bool=true|text=default|"},
      {"\1\1", 221, "int=1|bool=true|"},
      {"\2\2", 113, "text=file|"},
      {"\3\3", 114, "int=3|"},
      {"\4\4", 115, ""},
      {"\5\5", 222, "big=1|"},
  };
  for (const auto& [order, status, store] : cases) {
    Parameters parameters;
    parameters.definition("text").default_text = "default";
    const std::string file = parameters.folder.write("file", "text=file");
    const char* files[] = {file.c_str(), "absent"};
    const void* strings[] = {"int=1 bool=y", "("};
    const char* arguments[] = {"int", "=3"};
    const auto once = [](void*, lrmhandle* handle, const lrmdescriptor* descriptor,
                         const lrmdefinition* table, ub4 ordinal) {
      // This read is part of the outer one and does not complete by itself: after 5, 5 the store
      // holds big=1 but no default for text.
      return ordinal == 1 ? lrmpst(handle, descriptor, table, "big=1") : 1;
    };
    const lrmsources sources = {files, strings, arguments, 2, reinterpret_cast<const ub1*>(order),
                                once};
    EXPECT_EQ(lrmpas(parameters.handle, &parameters.descriptor, parameters.table(), &sources),
              status);
    EXPECT_EQ(parameters.store(), store);
  }
}

// The callbacks write down their calls among the messages.
template <const char* kName, sword kResult = 0>
sword note_call(void* parameters, char* message, size_t, ub4*) {
  // The call is noted whatever its result. The text in message is reported for a result other than
  // 0: open leaves no "failed" behind it, but complete with 9 does.
  static_cast<Parameters*>(parameters)->messages.push_back(kName);
  std::strcpy(message, "failed");
  return kResult;
}

sword note_value(void* parameters, char* message, size_t, ub4*, const char* qualifier,
                 size_t qualifier_length, const char* key, size_t key_length, const char* value,
                 size_t value_length, sb4 position, ub4 continues, ub4 source, const char* note,
                 size_t note_length) {
  using View = std::string_view;
  // This result has the value taken as the name of a file, which is read at this place. include
  // itself is not noted.
  if (View(key, key_length) == "include") return LRM_READ_FILE;
  if (View(value) == "bad") return std::strcpy(message, "bad value") != nullptr ? 77 : 0;
  std::ostringstream line;
  line << View(qualifier, qualifier_length) << '.' << View(key, key_length) << '='
       << View(value, value_length) << ' ' << position << ' ' << continues << ' ' << source << ' '
       << View(note, note_length);
  static_cast<Parameters*>(parameters)->messages.push_back(line.str());
  return 0;
}

constexpr char kOpen[] = "open";
constexpr char kComplete[] = "complete";
constexpr char kClose[] = "close";

TEST(Callbacks, GetTheValuesInPlaceOfTheStore) {
  const lrmcallbacks callbacks = {note_call<kOpen>, note_value, note_call<kComplete, 9>,
                                  note_call<kClose>};
  Parameters parameters(".US7ASCII", &callbacks);
  const std::string file = parameters.folder.write("file", "k=f");
  // A value without a key has a position, which a and b in parentheses share; with a key it is -1.
  // The next number is 1 if the value goes on with the same key, as Q.K=3 does after q.k=2. Then
  // come the source, 1 for a string and 2 for a file, and the note, which is the file's name or,
  // with LRM_KEEP_COMMENTS, the comment.
  const std::string text = "(a b) -c q.k=1 2 Q.K=3 include=" + file;
  EXPECT_EQ(lrmpst(parameters.handle, &parameters.descriptor, nullptr, text.c_str()), 9);
  parameters.descriptor.flags = LRM_KEEP_COMMENTS;
  EXPECT_EQ(parameters.read_text("k=v #note\n bad"), 77);
  EXPECT_EQ(parameters.store(), "");
  // The exchange leaves null in parameters, so its destructor does not get a handle that has
  // ended. Ending it here puts close among the messages before they are compared.
  EXPECT_EQ(lrmtrm(std::exchange(parameters.handle, nullptr)), 0);
  EXPECT_THAT(parameters.messages,
              ElementsAre("open", ".=a 0 0 1 ", ".=b 0 1 1 ", ".=-c 1 0 1 ", "q.k=1 -1 0 1 ",
                          "q.k=2 -1 1 1 ", "Q.K=3 -1 1 1 ", ".k=f -1 0 2 " + file, "complete",
                          "failed", ".k=v -1 0 1 note", "bad value", "close"));

  const lrmcallbacks refusing = {note_call<kOpen, 1>};
  EXPECT_EQ(lrmini(nullptr, nullptr, nullptr, 0, &refusing, &parameters), nullptr);
}

// Callbacks of which the nth call throws. The first two read a text of their own before that.
struct Thrower {
  static Thrower& count_call(void* argument) {
    auto& self = *static_cast<Thrower*>(argument);
    // With calls_left at 2, two calls pass and the third throws. The count is then -1 and goes on
    // down without meeting 0, so later calls pass until it is set again.
    if (self.calls_left-- == 0) lempop(lpminit()->errors->context, nullptr, 1);
    return self;
  }
  static sword source(void* argument, lrmhandle*, const lrmdescriptor*, const lrmdefinition*, ub4) {
    return count_call(argument).read("k=v");
  }
  static sword parameter(void* argument, char*, size_t, ub4*, const char*, size_t, const char* key,
                         size_t, const char*, size_t, sb4, ub4, ub4, const char*, size_t) {
    Thrower& self = count_call(argument);
    if (std::string_view(key) == "include") return LRM_READ_FILE;
    return std::string_view(key) == "again" ? self.read("k=v") : 0;
  }
  static sword complete(void* argument, char*, size_t, ub4*) {
    ++count_call(argument).completions;
    return 0;
  }
  static void on_error(void* argument, const char*) { count_call(argument); }

  sword read(const char* text) const { return lrmpst(handle, &descriptor, nullptr, text); }

  // True if a callback threw. setjmp fills the frame before it is put on the list, so a throw
  // finds a place to jump to. Without a throw the frame has to come off the list before the
  // return, because it lies on this function's stack.
  bool is_thrown_out_of(const lrmsources& sources) const {
    lemframes* frames = lpminit()->errors->context->frames;
    lemframe frame;
    if (setjmp(frame.jump) != 0) return true;
    lemptfs(frames, &frame);
    lrmpas(handle, &descriptor, nullptr, &sources);
    lemptfr(frames, &frame);
    return false;
  }

  lrmhandle* handle = nullptr;
  lrmdescriptor descriptor = {};
  int calls_left = -1;
  int completions = 0;
};

size_t open_descriptors() {
  // The iterator's own descriptor is counted too, which cancels out when two counts are compared.
  return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
}

TEST(Callbacks, MayCallBackInAndThrow) {
  const TemporaryFolder folder;
  const lrmcallbacks callbacks = {[](void*, char*, size_t, ub4*) { return 0; }, Thrower::parameter,
                                  Thrower::complete};
  const std::string long_text(1000, 'x');
  // The inner file ends well, in a syntax error, in an open quote, in a character that is not
  // allowed, or in a long run of blanks. So throws come out of good reads and out of those that
  // report an error, where on_error counts as a call too.
  const std::string endings[] = {"", "==", "k='" + long_text, "k=" + long_text + '\1',
                                 std::string(200'000, ' ')};
  for (const std::string& ending : endings) {
    const std::string inner = folder.write("inner", "again=1 k=v " + ending);
    const std::string outer = folder.write("outer", "k=v include=" + inner + " k=v");
    const char* files[] = {outer.c_str()};
    const ub1 order[] = {LRM_THE_CALLBACK, LRM_NEXT_FILE, 0};
    Thrower thrower;
    const lrmsources sources = {
        .files = files, .order = order, .callback = Thrower::source, .callback_argument = &thrower};
    thrower.handle = lrmini(nullptr, Thrower::on_error, &thrower, 0, &callbacks, &thrower);
    ASSERT_FALSE(thrower.is_thrown_out_of(sources));
    EXPECT_EQ(thrower.completions, ending.empty() || ending[0] == ' ' ? 1 : 0);

    const size_t descriptors = open_descriptors();
    // Turn n lets n callbacks pass and throws from the next, until a run has no call left to throw
    // from. After each throw a plain read has to succeed and complete once: were the broken read
    // still taken to be going on, the new one would pass for a part of it and not be completed.
    for (int nth = 0; thrower.calls_left = nth, thrower.is_thrown_out_of(sources); ++nth) {
      thrower.completions = 0;
      EXPECT_EQ(thrower.read("k=v"), 0);
      EXPECT_EQ(thrower.completions, 1) << nth;
      EXPECT_EQ(open_descriptors(), descriptors) << nth;
    }
    // source, the k=v it reads, the outer k=v and include go by; the fifth call is for again, with
    // both files begun. The handle is then ended without another read in between.
    thrower.calls_left = 4;
    EXPECT_TRUE(thrower.is_thrown_out_of(sources));
    EXPECT_EQ(lrmtrm(thrower.handle), 0);
    EXPECT_LE(open_descriptors(), descriptors);
  }
}

// The stack of another thread lies below this one's, or above it.
TEST(Callbacks, AThrowEndsTheReadForOtherThreadsToo) {
  const lrmcallbacks callbacks = {[](void*, char*, size_t, ub4*) { return 0; }, Thrower::parameter,
                                  Thrower::complete};
  const ub1 order[] = {LRM_THE_CALLBACK, 0};
  Thrower thrower;
  const lrmsources sources = {
      .order = order, .callback = Thrower::source, .callback_argument = &thrower};
  thrower.handle = lrmini(nullptr, nullptr, nullptr, 0, &callbacks, &thrower);
  const std::function<void()> leave = [&] {
    thrower.calls_left = 1;
    EXPECT_TRUE(thrower.is_thrown_out_of(sources));
  };
  const std::function<void()> read = [&] { EXPECT_EQ(thrower.read("k=v"), 0); };
  // Each read follows a throw on the other thread, once in either direction, so telling a broken
  // read by a comparison of stack addresses would fail in one of them. completions reaches 2 if
  // both reads count as reads of their own.
  leave();
  std::thread(read).join();
  std::thread(leave).join();
  read();
  EXPECT_EQ(thrower.completions, 2);
  lrmtrm(thrower.handle);
}

TEST(Callbacks, AForkedReaderTakesNothingFromItsParent) {
  static pid_t child;
  static int values;
  const auto fork_at_first = [](void*, char*, size_t, ub4*, const char*, size_t, const char*,
                                size_t, const char*, size_t, sb4, ub4, ub4, const char*, size_t) {
    // The parent waits, so the child reads to the end first. Both share one file offset after the
    // fork. If the child's reading moved the parent's place, d=4 would be missed, which is why it
    // lies so far behind the first values.
    if (values++ == 0 && (child = fork()) > 0) waitpid(child, nullptr, 0);
    return 0;
  };
  const auto nothing = [](void*, char*, size_t, ub4*) { return 0; };
  const lrmcallbacks callbacks = {nothing, fork_at_first, nothing};
  Parameters parameters(".US7ASCII", &callbacks);
  values = 0;
  const int status = parameters.read_file("a=1 b=2 c=3" + std::string(200'000, ' ') + "d=4");
  // The child leaves without running exit handlers or reporting results of its own.
  if (child == 0) _exit(0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(values, 4);
}

// The leak sanitizer is the judge.
TEST(Callbacks, AReportOfLongTextsMayJump) {
  static std::jmp_buf way_out;
  const auto jumps_out = [](Parameters& parameters, const auto& call) {
    // The jump leaves from inside the report and skips whatever would have been freed after it, so
    // the buffers for the long names need an owner that frees them later.
    parameters.handle->context->on_error = [](void*, const char*) { std::longjmp(way_out, 1); };
    if (setjmp(way_out) != 0) return true;
    call();
    return false;
  };
  const std::string name(300, 'n');
  Parameters parameters(Parameters::kUtf16);
  parameters.descriptor.flags = LRM_ABBREVIATIONS;
  parameters.define(name + "1", LRM_INTEGER);
  parameters.define(name + "2", LRM_INTEGER, LRM_DEFAULT_BY_FUNCTION).default_function =
      [](auto...) { return 1; };
  // Four ways to a report: a key that fits two definitions, a value that is no integer, a repeat,
  // and a default function that fails.
  const std::string texts[] = {name + "=1", name + "1=x", name + "1=1 int=1 " + name + "1=2", ""};
  for (const std::string& text : texts) {
    const std::string file = parameters.folder.write("file", parameters.file_bytes(text));
    EXPECT_TRUE(jumps_out(parameters, [&] {
      lrmpfi(parameters.handle, &parameters.descriptor, parameters.table(), file.c_str());
    })) << text;
  }
  Parameters ebcdic(".IBM037");
  EXPECT_TRUE(jumps_out(
      ebcdic, [&] { lrmpfi(ebcdic.handle, &ebcdic.descriptor, ebcdic.table(), name.c_str()); }));
}

// Gives the bytes of a std::string.
sword give(lrmhandle*, void** value, ub4* length, void* argument, lrmallocate allocate,
           void* allocator) {
  // The copy includes the closing zero, which length does not count. It comes from the allocator
  // handed in, so it is the caller's afterwards.
  const auto& bytes = *static_cast<const std::string*>(argument);
  *length = bytes.size();
  *value = std::memcpy(allocate(allocator, *length + 1), bytes.c_str(), *length + 1);
  return 0;
}

TEST(Callbacks, AJumpFromTheReportOfARepeatLosesNoValue) {
  static std::jmp_buf way_out;
  std::string value(100'000, 'x');
  Parameters parameters;
  lrmdefinition& definition = parameters.definition("text");
  definition.flags = LRM_ALWAYS_DERIVED;
  parameters.descriptor.flags = LRM_NO_REPEATS;
  ASSERT_EQ(parameters.read_text("text=first"), 0);
  definition.value_function = give;
  definition.value_argument = &value;
  parameters.handle->context->on_error = [](void*, const char*) { std::longjmp(way_out, 1); };

  const std::string text = "text=" + value;
  // Both calls report a repeat while they hold a new value of 100,000 bytes: the first has it from
  // the text, and the second, which gets no source, from give. Coming back without a jump is a
  // failure.
  const auto repeat_twice = [&] {
    if (setjmp(way_out) == 0) {
      lrmpst(parameters.handle, &parameters.descriptor, parameters.table(), text.c_str());
      ADD_FAILURE();
    }
    if (setjmp(way_out) == 0) {
      lrmsmv(parameters.handle, &parameters.descriptor, parameters.table());
      ADD_FAILURE();
    }
  };
  const HostAllocator allocator;
  // The first round may leave blocks that are kept for later use, so the count is taken after it.
  // Five more rounds may not add to it.
  repeat_twice();
  const size_t blocks = allocator.live_blocks();
  for (int round = 0; round < 5; ++round) repeat_twice();
  EXPECT_LE(allocator.live_blocks(), blocks);
}

TEST(Completion, GivesDefaultsAndDerivedValues) {
  for (const std::string_view mode : {std::string_view(".SHIFT-JIS"), Parameters::kUtf16}) {
    Parameters parameters(mode);
    const ub1 yes = 1;
    const sb4 five = 5;
    // The list ends at -1. text stands before int in the table, but because of this it waits, and
    // int=5 comes before text=b in the store.
    const sb4 after_int[] = {2, -1};
    // A "^" parts the values of a list, here タ, an empty one and b; a search by bytes would cut タ
    // in half. text is no list and ends up with the last piece.
    std::string pieces = parameters.bytes("タ^^b");  // in SHIFT-JIS the first ends in a "^"
    const ub8 integers[] = {1, 2};
    std::string integer_bytes(reinterpret_cast<const char*>(integers), sizeof integers);
    parameters.definition("bool").default_boolean = &yes;
    parameters.definition("int").default_number = &five;
    parameters.definition("first").default_text = parameters.defined("表");
    parameters.definition("big").flags = LRM_LIST;
    parameters.definition("text").dependencies = after_int;
    parameters.definition("list").flags |= LRM_ALWAYS_DERIVED;
    for (const char* name : {"text", "list", "second", "big"}) {
      parameters.definition(name).value_function = give;
      parameters.definition(name).value_argument = name[0] == 'b' ? &integer_bytes : &pieces;
    }
    // list=x gives way to the derived values because of LRM_ALWAYS_DERIVED. second has a function
    // too but not the flag, so it keeps what was given.
    EXPECT_EQ(parameters.read_text("list=x second=given -bool"), 0);
    EXPECT_EQ(parameters.store(),
              "list=タ|list=|list=b|second=given|bool=false|int=5|text=b|big=1|big=2|first=表|");
  }
}

// It goes on with what such a source has set, and is not begun again.
TEST(Completion, MayReadFurtherSources) {
  static int completions;
  completions = 0;
  Parameters parameters;
  parameters.definition("second").value_function = [](lrmhandle*, void**, ub4*, void* self,
                                                      lrmallocate, void*) -> sword {
    // A second call would return 1 and fail the read, so the inner read may not start completion
    // again. The function sets no value, and second is therefore missing from the store.
    return ++completions == 1 ? static_cast<Parameters*>(self)->read_text("text=more") : 1;
  };
  parameters.definition("second").value_argument = &parameters;
  EXPECT_EQ(parameters.read_text("int=1"), 0);
  EXPECT_EQ(parameters.store(), "int=1|text=more|");

  completions = 0;
  const auto nothing = [](void*, char*, size_t, ub4*) -> sword { return 0; };
  const lrmcallbacks callbacks = {
      nothing,
      [](void*, char*, size_t, ub4*, const char*, size_t, const char*, size_t, const char*, size_t,
         sb4, ub4, ub4, const char*, size_t) -> sword { return 0; },
      [](void* self, char*, size_t, ub4*) -> sword {
        return ++completions == 1 ? static_cast<Parameters*>(self)->read_text("k=v") : 1;
      }};
  Parameters kept_by_caller(".US7ASCII", &callbacks);
  EXPECT_EQ(kept_by_caller.read_text("k=v"), 0);
}

TEST(Completion, StopsAtACircleOrAFailedDefault) {
  Parameters circle;
  // bool is 0 in the table and text is 1, so each waits for the other.
  const sb4 needs[2][2] = {{1, -1}, {0, -1}};
  for (const int index : {0, 1}) {
    lrmdefinition& definition = circle.definition(index == 0 ? "bool" : "text");
    definition.value_function = give;
    definition.dependencies = needs[index];
  }
  EXPECT_EQ(circle.read_arguments({}), LRM_ERROR_CIRCULAR);

  Parameters parameters;
  lrmdefinition& text = parameters.definition("text");
  text.flags = LRM_DEFAULT_BY_FUNCTION;
  EXPECT_EQ(parameters.read_file(""), LRM_ERROR_NO_DEFAULT_FUNCTION);
  text.default_function = [](void* bytes, const void*, void** value, ub4* length,
                             lrmallocate allocate, void* allocator) {
    // With a null argument the function succeeds without giving a value, which counts as
    // LRM_ERROR_NO_DEFAULT and not as an empty text.
    return bytes != nullptr ? give(nullptr, value, length, bytes, allocate, allocator) : 0;
  };
  EXPECT_EQ(parameters.read_text(""), LRM_ERROR_NO_DEFAULT);
  EXPECT_THAT(parameters.messages, ElementsAre(StartsWith("VAV-00119")));
  std::string value = "a";
  text.default_argument = &value;
  EXPECT_EQ(parameters.read_text(""), 0);
  EXPECT_EQ(parameters.store(), "text=a|");
}

TEST(Handle, AnyAllocationMayFail) {
  Parameters model(Parameters::kUtf16);
  const std::string file = model.folder.write("file", model.file_bytes("q.list=a 'b' #c\nint=1"));
  const char* text = model.defined("x text=" + std::string(200'000, 'x') + " file=" + file);
  const auto read = [&] {
    lrmhandle* handle = lrminiu(nullptr, nullptr, nullptr, nullptr, LRM_UTF16, nullptr, nullptr);
    lrmexportedkey* keys = nullptr;
    ub4 count = 0;
    const bool done = handle != nullptr &&
                      lrmpst(handle, &model.descriptor, model.table(), text) == 0 &&
                      lrmgakv(handle, &keys, &count) == 0;
    // The five keys are first, text, file, q.list with both its values, and int. After a failure
    // count has to be 0 and keys null, because lrmfkv and lrmtrm are called in either case, even
    // with a null handle.
    EXPECT_EQ(count, done ? 5 : 0);
    lrmfkv(handle, keys, count);
    lrmtrm(handle);
    lemces(lpminit()->errors->context);
    return done;
  };
  // One run with enough memory comes first, so that a failure later on can be put down to the
  // allocation that was refused.
  ASSERT_TRUE(read());
  for_each_allocation_failure(read);
}

}  // namespace
}  // namespace tessel::test
