/*
 * Checks what zirInit() accepts, how contexts behave when memory or time data is lacking, and how
 * the default context lives across threads and forks. Messages for no repository, or for a closed
 * one, go to the "logs" folder under VELMAR_HOME, so tests that read them call use_home() before
 * anything is logged. The default context is state of the process, or of the thread in one run
 * mode, which is why its tests each run in a fresh process.
 */
#include <sys/wait.h>
#include <tesselcore/runtime.h>
#include <tesselcore/threads.h>
#include <tesselcore/timezone_file.h>

#include <thread>

#include "diaglog/fixtures.h"
#include "support/conversion.h"
#include "support/fresh_process.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

TEST(Context, RefusesBadArguments) {
  const Locale locale;
  // Callbacks count only as a pair, and this one lacks the release function.
  const ldmmemcb half{Ration::allocate, nullptr};
  const std::string long_name(200, 'A');
  const struct {
    const char* charset;
    lxhnd* handle;
    lxglo* glo;
    const ldmmemcb* memory;
    ub4 expected;
  } cases[] = {
      {"UTF8", locale.handle(), locale.glo(), nullptr, ZIR_BAD_LANGUAGE_ARGUMENTS},
      {nullptr, locale.handle(), nullptr, nullptr, ZIR_BAD_LANGUAGE_ARGUMENTS},
      {nullptr, nullptr, locale.glo(), nullptr, ZIR_BAD_LANGUAGE_ARGUMENTS},
      {nullptr, nullptr, nullptr, &half, ZIR_BAD_CALLBACKS},
      {"NO-SUCH-SET", nullptr, nullptr, nullptr, ZIR_BAD_CHARSET},
      {long_name.c_str(), nullptr, nullptr, nullptr, ZIR_BAD_CHARSET},
  };
  for (const auto& c : cases) {
    ub4 error = 0;
    EXPECT_EQ(zirInit(&error, c.charset, c.handle, c.glo, c.memory, nullptr, 0, nullptr), nullptr);
    EXPECT_EQ(error, c.expected);
  }
  // With nowhere to store the error, the null result is the only sign of failure.
  EXPECT_EQ(zirInit(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr), nullptr);
  EXPECT_EQ(zirTerm(nullptr), ZIR_NULL_POINTER);
}

TEST(Context, EncodesInTheSetOfTheCallersHandle) {
  const Locale ebcdic(".IBM037");
  ub4 error = 0;
  ldmctx* context =
      zirInit(&error, nullptr, ebcdic.handle(), ebcdic.glo(), nullptr, nullptr, 0, nullptr);
  void* text = nullptr;
  ub4 length = 0;
  ASSERT_EQ(zirEncStr(context, "A1", &text, &length), 0);
  // The length leaves out the terminator, which the comparison below still needs. In EBCDIC "A" is
  // 0xC1 and "1" is 0xF1.
  EXPECT_EQ(length, 2);
  EXPECT_STREQ(static_cast<char*>(text), "\xC1\xF1");
  zirTerm(context);
  EXPECT_EQ(ebcdic.encode("B"), "\xC2");  // the area is still the caller's
}

TEST(Context, DatesItsMessagesAlikeWhateverTheCallersCalendar) {
  Locale japanese;
  japanese.set(LX_ITEM_CALENDAR, "Japanese Imperial");
  ub4 error = 0;
  ldmctx* context =
      zirInit(&error, nullptr, japanese.handle(), japanese.glo(), nullptr, nullptr, 0, nullptr);
  // The timestamp's clock fields are in UTC and its offset stands apart, so 13:05 with an offset
  // of 1:00 must be written as 14:05+01:00. The year must stay 2024 despite the Imperial calendar.
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  *zirGetTimestamp(messages[0]) = {2024, 2, 29, 13, 5, 9, 0, 1, 0, LDI_TIMESTAMP_TZ};
  char xml[2000];
  ub4 used = 0;
  ASSERT_EQ(zirWriteBuffer(context, messages, xml, sizeof xml, &used), 0);
  EXPECT_THAT(parse_log(std::string(xml, used))["TSTZ_ORIGINATING"],
              testing::ElementsAre("2024-02-29T14:05:09.0000+01:00"));
  zirTerm(context);
}

TEST_IN_FRESH_PROCESS(Context, NeedsAZoneFileOrAnImage) {
  // The image has to be copied out before VLM_TZFILE names a file that does not exist.
  ub4 size = 0;
  ASSERT_EQ(ldigtzd(&size), 0);
  const ExactBuffer image(size);
  ASSERT_EQ(ldirtzd(image.data(), &size), 0);
  setenv("VLM_TZFILE", "/no/such/file.dat", 1);

  ub4 error = 0;
  EXPECT_EQ(zirInit(&error, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr), nullptr);
  EXPECT_EQ(error, ZIR_NO_TIME_DATA);

  const ldmoption list[] = {{77}, {ZIR_OPTION_ZONES, {image.data()}}, {ZIR_OPTION_END}};
  const ldmoption* options = list;
  // zirTerm() returns ZIR_NULL_POINTER for a null context, so 0 also shows that zirInit()
  // succeeded with the image alone.
  EXPECT_EQ(zirTerm(zirInit(&error, nullptr, nullptr, nullptr, nullptr, nullptr, 0, &options)), 0);
}

TEST(Context, FailsCleanlyWhereverMemoryRunsOut) {
  // The smallest blocks make nearly every record a request of its own.
  const ldmoption list[] = {{ZIR_OPTION_POOL_BLOCK_SIZE, {.number = 10}}, {ZIR_OPTION_END}};
  const ldmoption* options = list;
  // Any value but ZIR_OK will do here, to let the loop start. Each round then grants one request
  // more, so every point of failure is met once before zirInit() succeeds.
  ub4 error = ZIR_NO_POOL;
  size_t ration_size = 0;
  for (; error != ZIR_OK; ++ration_size) {
    Ration ration{.left = ration_size};
    zirTerm(zirInit(&error, "UTF16", nullptr, nullptr, &Ration::kCallbacks, &ration, 0, &options));
    ASSERT_THAT(error, testing::AnyOf(ZIR_OK, ZIR_NO_POOL, ZIR_OUT_OF_MEMORY, ZIR_NO_CLOCK));
    // Ration counts a request before it refuses it, so more requests than the ration means that at
    // least one was refused. zirInit() must then fail, and may fail only then.
    ASSERT_EQ(error == ZIR_OK, ration.requests <= ration_size);
    ASSERT_EQ(ration.live_blocks, 0);
  }
  // Shows that the small blocks did lead to many requests; otherwise the loop would have tried few
  // points of failure.
  EXPECT_GT(ration_size, 100);
}

TEST(Pool, ReusesWhatWasFreed) {
  Ration ration;
  const Context context(nullptr, 0, &Ration::kCallbacks, &ration);
  // The size includes the terminator, so take(1) encodes an empty string.
  const auto take = [&](size_t size) {
    void* text = nullptr;
    ub4 length = 0;
    zirEncStr(context, std::string(size - 1, 'x').c_str(), &text, &length);
    return text;
  };
  // Each pair of sizes is of one class, and the last is of the best fit.
  void* const blocks[] = {take(1), take(9), take(56), take(104)};
  for (void* block : blocks) zirDestroyEncStr(context, block);
  EXPECT_THAT(blocks, ElementsAre(take(8), take(40), take(50), take(104)));

  const auto use_a_message = [&] {
    ldmmsg* message = zirCreateMsg(context);
    zirSetTimestamp(message, zirCurrTimestamp(context));
    // The sequence numbers have one digit and ten, and the second round replaces ids that are
    // already set.
    for (const ub4 sequence : {1U, 4000000000U}) {
      zirSetExecContextId(message, zirCreateInstanceId(context), sequence);
      zirSetErrorInstanceId(message, "id", sequence);
    }
    zirDestroyMsg(message);
  };
  use_a_message();
  // The first message may still make the pool grow. After it nothing more is granted, and since
  // refused requests count too, an unchanged number proves that none was even tried.
  ration.left = 0;
  const size_t requests = ration.requests;
  for (int round = 0; round < 1000; ++round) use_a_message();
  EXPECT_EQ(ration.requests, requests);
}

TEST_IN_FRESH_PROCESS(DefaultContext, TakesWhatHasNoRepositoryAndEndsWithAnyContext) {
  const TemporaryFolder home;
  const TemporaryFolder elsewhere;
  use_home(home);
  EXPECT_EQ(sldmGetDefPath(), home.path("logs"));
  {
    // The end of this block ends the default context as well, so "two" below is logged by a new
    // one, into the same folder.
    const Context context;
    sldmrepository* closed = context.open(elsewhere);
    zirClose(closed);
    EXPECT_EQ(zirClose(closed), ZIR_NOT_OPEN);
    EXPECT_EQ(zirCreateMsg(nullptr), nullptr);
    EXPECT_EQ(zirSetMessageType(zirCreateMsg(context), 6), ZIR_BAD_TYPE);
    EXPECT_EQ(context.log(closed, "one"), 0);
  }
  EXPECT_EQ(Context().log(nullptr, "two"), 0);
  EXPECT_EQ(zirTerm(zirCreateDefCtx()), 0);
  EXPECT_THAT(
      logged_texts(home.path("logs")),
      ElementsAre("Repository not initialized", "NULL pointer", "Bad message type", "one", "two"));
  EXPECT_THAT(file_names(elsewhere.path()), testing::IsEmpty());
}

TEST_IN_FRESH_PROCESS(DefaultContext, StaysWellFormedWithAMessageOfAnotherSet) {
  const TemporaryFolder home;
  use_home(home);
  const Context context("UTF16");
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  zirSetMessageText(messages[0], u"text");
  zirSetExecContextId(messages[0], u"id", 17);
  EXPECT_EQ(zirWrite(nullptr, messages, 1), 0);
  // The default log takes the UTF-16 text byte by byte, and the zero byte of each letter turns
  // into "?". The message's own context below still writes it correctly.
  EXPECT_THAT(logged_texts(home.path("logs")), ElementsAre("t?e?x?t?"));
  const std::string own_log = context.xml_of(messages[0]);
  EXPECT_THAT(parse_log(convert_text(LX_CHARSET_UTF16, LX_CHARSET_AL32UTF8, own_log))["MSG_TEXT"],
              ElementsAre("text"));
}

TEST_IN_FRESH_PROCESS(DefaultContext, BelongsToItsThreadInRunMode2) {
  // Has to be set before the first default context is made.
  slts_runmode = SLTS_RUN_PER_THREAD;
  const TemporaryFolder home;
  use_home(home);
  ldmctx* ours = zirCreateDefCtx();
  // Joining at once puts "one" before "two". The thread ends only its own default context, and
  // ours must still work afterwards.
  std::thread([ours] {
    EXPECT_EQ(Context().log(nullptr, "one"), 0);
    EXPECT_NE(zirCreateDefCtx(), ours);
    EXPECT_EQ(zirTerm(zirCreateDefCtx()), 0);
  }).join();
  EXPECT_EQ(Context().log(nullptr, "two"), 0);
  EXPECT_THAT(logged_texts(home.path("logs")), ElementsAre("one", "two"));
}

TEST_IN_FRESH_PROCESS(DefaultContext, IsSharedByThreadsWhoseLogsDidNotOpen) {
  constexpr int kThreads = 4;
  constexpr int kMessages = 300;
  const TemporaryFolder home;
  use_home(home);
  ASSERT_NE(lpminit(), nullptr);
  {
    std::vector<std::jthread> threads;
    for (int number = 0; number < kThreads; ++number) {
      threads.emplace_back([] {
        // The index advances in the inner loop, so each thread goes through three contexts of 100
        // messages, and ends the shared default context while others may be writing to it.
        for (int index = 0; index < kMessages;) {
          const Context context;  // whose end ends the default context, too
          for (int count = 0; count < 100; ++count, ++index) {
            EXPECT_EQ(context.log(nullptr, "a"), 0);
            // Makes the library log an error of its own among the others; the count of "a" below
            // leaves it out.
            if (count % 10 == 0) zirSetMessageType(zirCreateMsg(context), 6);
          }
        }
      });
    }
  }
  zirTerm(zirCreateDefCtx());
  EXPECT_EQ(std::ranges::count(logged_texts(home.path("logs")), "a"), kThreads * kMessages);
}

// The address sanitizer's allocator may be locked for good in the child, which hangs then.
#ifndef __SANITIZE_ADDRESS__
TEST_IN_FRESH_PROCESS(DefaultContext, CanBeUsedInAChildWhoeverHadItAtTheFork) {
  const TemporaryFolder home;
  use_home(home);
  ASSERT_NE(lpminit(), nullptr);
  std::atomic<bool> is_done = false;
  const Context context;
  EXPECT_EQ(context.log(nullptr, "a", true), 0);
  // The other thread makes no message, as the C library may be held up for good in a child forked
  // while another thread reads the local time.
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  zirSetMessageText(messages[0], "a");
  std::jthread other([&] {
    while (!is_done) zirWrite(nullptr, messages, 1);
  });
  for (int round = 0; round < 4; ++round) {
    const pid_t child = fork();
    if (child == 0) {
      // A child stuck on a lock is killed by the alarm, so waitpid() returns a status other than 0
      // instead of waiting forever. _exit() skips the destructors, one of which would join a
      // thread that the child does not have.
      alarm(20);
      _exit(context.log(nullptr, "b", true));
    }
    int status = 0;
    waitpid(child, &status, 0);
    // Not an ASSERT: leaving here would skip is_done, and the destructor of the other thread's
    // object would wait for it forever.
    EXPECT_EQ(status, 0);
  }
  is_done = true;
}
#endif

TEST_IN_FRESH_PROCESS(DefaultContext, HoldsNoChildUpThoughItWasNeverMade) {
  ASSERT_NE(lpminit(), nullptr);
  const auto fail_to_make_one = [] {
    ub4 error = 0;
    // A handle without its global area is refused, so zirInit() fails each time and no context
    // comes of it.
    lxhnd handle{};
    zirInit(&error, nullptr, &handle, nullptr, nullptr, nullptr, 0, nullptr);
    return error;
  };
  fail_to_make_one();  // or the first fork may be on its way before the library knows of forks
  const std::jthread other([&](const std::stop_token& end) {
    while (!end.stop_requested()) fail_to_make_one();
  });
  for (int round = 0; round < 200; ++round) {
    const pid_t child = fork();
    if (child == 0) {
      alarm(20);
      _exit(fail_to_make_one() != ZIR_BAD_LANGUAGE_ARGUMENTS);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // An ASSERT may leave early here, as the jthread's destructor requests the stop that its loop
    // watches.
    ASSERT_EQ(status, 0);
  }
}

TEST_IN_FRESH_PROCESS(DefaultContext, MayLackARepository) {
  const TemporaryFolder home;
  use_home(home);
  // The link leads into a folder that does not exist, so the default log cannot be opened.
  std::filesystem::create_symlink(home.path("missing/logs"), home.path("logs"));
  const Context context;
  // The first message meets the failure to open, and the next finds the log not open. Ending the
  // default context clears that state, so the second life goes through both again.
  for (int life = 0; life < 2; ++life) {
    EXPECT_EQ(context.log(nullptr, "lost"), ZIR_WRITE_FAILED);
    EXPECT_EQ(context.log(nullptr, "lost"), ZIR_NOT_OPEN);
    EXPECT_EQ(zirTerm(zirCreateDefCtx()), 0);
  }

  unsetenv("VELMAR_HOME");
  sldmrepository* repository = nullptr;
  EXPECT_EQ(sldmGetDefPath(), nullptr);
  EXPECT_EQ(zirOpen(context, &repository, nullptr, nullptr, 0, 0), ZIR_NO_REPOSITORY);
}

}  // namespace
}  // namespace tessel::test
