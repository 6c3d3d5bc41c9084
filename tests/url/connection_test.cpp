/*
 * Checks contexts, connections and the streams that serve their schemes: options, resolving of
 * references, reading of files, and callbacks registered by the caller. A test mostly makes a
 * connection through Retrieval, opens and reads it, and compares the content or error with a
 * Download. A context also has a current connection of its own, which lpuopen, lpuread and
 * lpuclose work on, and several tests use both side by side. To make a read fail, the program
 * replaces pread() and sets next_read_fails, which the next call clears again.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csetjmp>
#include <cstring>
#include <fstream>
#include <utility>

#include "support/host_allocator.h"
#include "support/interruptions.h"
#include "support/locale.h"
#include "support/retrieval.h"
#include "support/temporary_folder.h"

namespace {

bool next_read_fails = false;

}  // namespace

// The library reads files with this program's own pread().
ssize_t pread(int descriptor, void* buffer, size_t size, off_t position) {
  if (!std::exchange(next_read_fails, false)) {
    // The system call is made directly, since a call of pread() would come back to this function.
    return syscall(SYS_pread64, descriptor, buffer, size, position);
  }
  errno = EIO;
  return -1;
}

namespace tessel::test {
namespace {

// The options are pairs of a name and a value, ended by a null pointer. The context is terminated
// whether or not its creation succeeded.
template <typename... Options>
ub4 result_of_context(Options... options) {
  ub4 error = 0;
  lputerm(lpuinitc(&error, options..., nullptr));
  return error;
}

std::string url_of(lpucon* connection) {
  char text[LPU_TEXT_SIZE];
  return lpucomposec(connection, text) ? text : "none";
}

TEST(RetrievalContext, ChecksItsOptions) {
  const Retrieval clean_environment;
  EXPECT_EQ(result_of_context("parts", nullptr), LPU_ERROR_BAD_OPTION);
  for (const char* proxy : {"p:8080", "ftp://p", "http://p:x"}) {
    EXPECT_EQ(result_of_context("http_proxy", proxy), LPU_ERROR_BAD_PROXY) << proxy;
  }
  // A blank inside an entry is refused, and so is a port that is empty, 0, 65535 or padded to
  // eight digits. The list below passes with empty entries, blanks around entries and a port
  // followed by a letter.
  for (const char* list : {"a.x b.y", "a.x b.y,c", "b.y:65535", "b.y:0", "b.y:", "b.y:00000080"}) {
    EXPECT_EQ(result_of_context("http_no_proxy", list), LPU_ERROR_BAD_PROXY) << list;
  }
  EXPECT_EQ(result_of_context("http_proxy", "//p", "http_no_proxy", " ,a.x ,b.y:80z,::1,:80 "), 0U);
  setenv("http_proxy", "", 1);
  EXPECT_EQ(result_of_context(), 0U);
  // The empty http_proxy is still set, but it has just passed, so the error can come from no_proxy
  // alone.
  setenv("no_proxy", "a b", 1);
  EXPECT_EQ(result_of_context(), LPU_ERROR_BAD_PROXY);
}

TEST(Connection, ChecksItsOptions) {
  Retrieval retrieval;
  EXPECT_EQ(retrieval.make(), LPU_ERROR_NO_URL);
  EXPECT_EQ(retrieval.make("url", "a b"), LPU_ERROR_BAD_URL);
  EXPECT_EQ(retrieval.make("url", "a", "base_url", "a b"), LPU_ERROR_BAD_URL);
  EXPECT_EQ(retrieval.make("uri", "a", "irl", "a"), LPU_ERROR_URL_AND_IRI);
  EXPECT_EQ(retrieval.make("url", "a", "base_uri", "b", "base_iri", "b"), LPU_ERROR_URL_AND_IRI);
  EXPECT_EQ(retrieval.make("iri", "a"), LPU_ERROR_NO_GLOBAL_AREA);
  EXPECT_EQ(retrieval.make("url", "a", "buffer_size", 63), LPU_ERROR_BUFFER_TOO_SMALL);
  EXPECT_EQ(retrieval.make("url", "a", "http_header", "X-A"), LPU_ERROR_BAD_OPTION);
  EXPECT_EQ(retrieval.make("url", "a", "post_body", "b"), LPU_ERROR_BAD_OPTION);

  ASSERT_EQ(retrieval.make("url", "a", "http_header", "A: 0"), LPU_OK);
  size_t size = 0;
  lpubufc(retrieval.connection(), &size);
  EXPECT_EQ(size, 65536U);
  EXPECT_EQ(*lpuihdlc(retrieval.connection()), -1);
  // One header came with the options, so these fifteen bring the connection to sixteen, and the
  // next one is refused.
  for (int line = 1; line < 16; ++line) EXPECT_EQ(lpuheaderc(retrieval.connection(), "A: 1"), 0U);
  EXPECT_EQ(lpuheaderc(retrieval.connection(), "A: 2"), LPU_ERROR_HTTP_TOO_MANY_HEADERS);
}

TEST(Connection, ResolvesItsReferenceAndKeepsTheTexts) {
  const Locale locale;
  Retrieval retrieval("nls_global_area", locale.glo());
  // The temporary strings are gone once this statement ends, so url_of() can give the right text
  // only if the connection kept its own copies. The "../" removes "b c/" from the base.
  retrieval.make("iri", std::string("../a longer name").c_str(), "base_iri",
                 std::string("http://h/a/b c/d.html").c_str());
  EXPECT_EQ(url_of(retrieval.connection()), "http://h/a/a longer name");
  retrieval.make("url", "/etc/passwd", "base_url", "http://h/a/b");
  EXPECT_EQ(url_of(retrieval.connection()), "http://h/etc/passwd");
  // No base is given and a single letter stands before the colon: the text is kept as it is,
  // blanks and backslash included.
  retrieval.make("url", std::string("c:\\a rather long name").c_str());
  EXPECT_EQ(url_of(retrieval.connection()), "c:\\a rather long name");
}

TEST(Connection, ReadsFilesAndCanBeOpenedAgain) {
  const TemporaryFolder folder;
  Retrieval retrieval;
  // The sizes lie around the buffer of 64 bytes: nothing, one byte less, an exact fit, and three
  // full buffers with 8 bytes more. The zero bytes show that no length is taken from a terminator.
  for (const size_t size : {0, 63, 64, 200}) {
    const std::string content(size, '\0');
    EXPECT_EQ(retrieval.get("file://" + folder.write("f", content), "buffer_size", 64),
              Download(content));
    EXPECT_EQ(open_and_read(retrieval.connection()), Download(content));
  }
  EXPECT_EQ(lpuclosec(retrieval.connection()), LPU_OK);
  EXPECT_EQ(lpuclosec(retrieval.connection()), LPU_ERROR_NOT_OPEN);
  EXPECT_EQ(read_to_end(retrieval.connection()), Download(LPU_ERROR_NOT_OPEN));
  // A folder can be opened but not read, while a missing file fails at the opening, hence the two
  // errors.
  EXPECT_EQ(retrieval.get(folder.path()), Download(LPU_ERROR_FILE_READ));
  EXPECT_EQ(retrieval.get(folder.path("missing")), Download(LPU_ERROR_FILE_OPEN));
  EXPECT_EQ(lpuerrorc(retrieval.connection()), LPU_ERROR_FILE_OPEN);
}

TEST(Connection, ReadsNothingTwiceAfterAFailure) {
  const TemporaryFolder folder;
  Retrieval retrieval;
  const std::string url = "file://" + folder.write("f", std::string(100, 'x'));
  // Only the first pread() fails. A later one would succeed, so content in the result would show
  // that reading went on after the error.
  next_read_fails = true;
  EXPECT_EQ(retrieval.get(url, "buffer_size", 64), Download(LPU_ERROR_FILE_READ));
}

TEST(Connection, MayFollowALinkInWhatItHasRead) {
  const TemporaryFolder folder;
  // The zero byte makes the page's content usable as a C string right where the library has put
  // it.
  const std::string link = folder.write("target", "") + '\0';
  const Retrieval retrieval;
  lpuctx* context = retrieval.context();
  ASSERT_EQ(lpuopen(context, folder.write("page", link).c_str(), nullptr, nullptr, 0), LPU_OK);
  ub1* data = nullptr;
  size_t length = 0;
  ub1 at_end = 0;
  ASSERT_EQ(lpuread(context, &data, &length, &at_end), LPU_OK);
  // The new URL lies in the buffer of the connection that this call replaces, so it must be copied
  // before that buffer is released or filled again.
  EXPECT_EQ(lpuopen(context, reinterpret_cast<char*>(data), nullptr, nullptr, 0), LPU_OK);
}

TEST(Connection, NeedsAGlobalAreaForAnIri) {
  const TemporaryFolder folder;
  const Locale locale;
  const std::string iri = "file://" + folder.write("é", "");
  for (lxglo* area : {static_cast<lxglo*>(nullptr), locale.glo()}) {
    ub4 error = 0;
    lpuctx* context = lpuinitc(&error, "nls_global_area", area, nullptr);
    // Without an area the context can still be created; the error comes when the IRI is opened.
    EXPECT_EQ(lpuopeniri(context, iri.c_str(), nullptr, nullptr, 0),
              area != nullptr ? LPU_OK : LPU_ERROR_NO_GLOBAL_AREA);
    lputerm(context);
  }
}

TEST(Connection, ReadsAFifoToItsEndThroughSignals) {
  const TemporaryFolder folder;
  const std::string path = folder.path("fifo");
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  std::thread writer([&] {
    // The pauses make the reader wait, first in opening the FIFO and then between the pieces, so
    // that signals can interrupt both.
    usleep(30'000);
    std::ofstream fifo(path);
    for (const char* piece : {"one ", "two"}) {
      fifo << piece << std::flush;
      usleep(30'000);
    }
  });
  const Interruptions interruptions;
  Retrieval retrieval;
  EXPECT_EQ(retrieval.get(path), Download("one two"));
  // Opening for reading and writing does not block on Linux. Had the retrieval failed before it
  // opened the FIFO, the writer would still wait for a reader and join() would never return.
  const std::fstream frees_the_writer(path);
  writer.join();
}

TEST(Connection, AForkedReaderTakesNothingFromItsParent) {
  const TemporaryFolder folder;
  const std::string content(10'000, 'x');
  Retrieval retrieval;
  retrieval.make("url", folder.write("f", content).c_str());
  ASSERT_EQ(lpuopenc(retrieval.connection(), nullptr), LPU_OK);
  // Parent and child share one file position after a fork. Reads through pread() name their own
  // offset, so the child's reading does not move the parent's place.
  const pid_t child = fork();
  // _exit() ends the child without running the exit handlers and destructors that belong to the
  // parent's test run.
  if (child == 0) _exit(read_to_end(retrieval.connection()) == Download(content) ? 0 : 1);
  int status = -1;
  // The child must have finished before the parent reads, or the test would not show what the
  // child's reading does to the parent.
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(read_to_end(retrieval.connection()), Download(content));
}

TEST(Connection, NeedsAStreamForItsScheme) {
  Retrieval retrieval;
  for (const char* url : {"https://h/", "gopher://h/", "other://h/", "vlmdb/t"}) {
    EXPECT_EQ(retrieval.get(url), Download(LPU_ERROR_BAD_HANDLE)) << url;
  }
  // A scheme number given in parts has gone through no parsing, so it must be checked before it
  // selects a stream.
  const lpuparts out_of_range = {.scheme_number = 1000};
  retrieval.make("parts", &out_of_range);
  EXPECT_EQ(lpuopenc(retrieval.connection(), nullptr), LPU_ERROR_BAD_HANDLE);
}

TEST(Connection, SurvivesEveryFailureOfMemory) {
  const TemporaryFolder folder;
  const std::string path = folder.write("f", "text");
  for_each_allocation_failure([&] {
    ub4 error = 0;
    // The proxy and the list give the context more to allocate, and thus more places where it can
    // fail.
    lpuctx* context = lpuinitc(&error, "http_proxy", "//p", "http_no_proxy", "a,b", nullptr);
    if (error == LPU_OK) error = lpuopen(context, path.c_str(), nullptr, nullptr, 0);
    // This runs on every path, also after a failed lpuinitc or lpuopen, so that a half-built
    // context is released too.
    lputerm(context);
    return error == LPU_OK;
  });
}

// A reader that delivers the URL that it was opened with.
struct Echo {
  static sb4 open(void* context, const char* url, const lpuparts*, ub8*, void* state) {
    ++static_cast<Echo*>(context)->open_count;
    // Stores the pointer and not the text, so the URL has to stay valid until read() has copied
    // it.
    std::memcpy(state, &url, sizeof url);
    return 0;
  }
  static sb4 close(void* context, void*) {
    --static_cast<Echo*>(context)->open_count;
    return static_cast<Echo*>(context)->close_result;
  }
  static sb4 read(void*, void* state, ub1** data, size_t* length, ub1* at_end) {
    const char* url = *static_cast<const char**>(state);
    *length = std::strlen(url);
    // The terminator is not copied. As the whole URL goes out at once, read() reports the end
    // together with the data.
    std::memcpy(*data, url, *length);
    *at_end = 1;
    return 0;
  }
  ub4 register_for(lpuctx* context, ub4 scheme) {
    return lpusetcb(context, scheme, this, open, close, read);
  }

  int open_count = 0;
  sb4 close_result = 0;
};

TEST(SchemeCallbacks, ReadTheUrlOfTheConnectionBeingOpened) {
  // Declared outside the block so that it outlives the retrieval, whose destruction still calls
  // close(); the count of 0 at the end depends on that.
  Echo echo;
  {
    Retrieval retrieval;
    lpuctx* context = retrieval.context();
    EXPECT_EQ(echo.register_for(context, LPU_SCHEME_RESERVED), LPU_ERROR_BAD_SCHEME_NUMBER);
    EXPECT_EQ(lpugetcb(context, LPU_SCHEME_HTTPS), nullptr);
    // The second registration for HTTPS replaces the first, and the one for files takes the place
    // of the built-in reader.
    for (const ub4 scheme : {LPU_SCHEME_HTTPS, LPU_SCHEME_HTTPS, LPU_SCHEME_FILE}) {
      ASSERT_EQ(echo.register_for(context, scheme), LPU_OK);
    }
    EXPECT_EQ(lpugetcb(context, LPU_SCHEME_HTTPS)->context, &echo);
    // The context has not opened anything yet, and the callback's opening fails. After the lpuopen
    // below, the same kind of retrieval succeeds.
    EXPECT_EQ(retrieval.get("https://h/early"), Download(LPU_ERROR_NULL_ARGUMENT));

    ASSERT_EQ(lpuopen(context, "/no/scheme", nullptr, nullptr, 0), LPU_OK);
    EXPECT_EQ(retrieval.get("https://h/other"), Download("https://h/other"));
    ub1* data = nullptr;
    size_t length = 0;
    ub1 at_end = 0;
    // The current connection is read after the other one was opened, and must still deliver its
    // own URL.
    ASSERT_EQ(lpuread(context, &data, &length, &at_end), LPU_OK);
    EXPECT_EQ(std::string(data, data + length), "/no/scheme");
    EXPECT_EQ(echo.open_count, 2);
  }
  EXPECT_EQ(echo.open_count, 0);
}

TEST(SchemeCallbacks, ServeOneConnectionAtATime) {
  // A close callback that fails with 55 must neither show in the result of closing nor keep the
  // stream busy.
  for (const sb4 close_result : {0, 55}) {
    Echo echo{.close_result = close_result};
    Retrieval retrieval;
    lpuctx* context = retrieval.context();
    echo.register_for(context, LPU_SCHEME_HTTPS);
    ASSERT_EQ(lpuopen(context, "https://h/1", nullptr, nullptr, 0), LPU_OK);
    EXPECT_EQ(retrieval.get("https://h/2"), Download(LPU_ERROR_STREAM_BUSY));
    EXPECT_EQ(lpuclose(context), LPU_OK);
    EXPECT_EQ(retrieval.get("https://h/3"), Download("https://h/3"));

    // Now the close finds no current connection.
    EXPECT_EQ(lpuopen(context, "a b", nullptr, nullptr, 0), LPU_ERROR_BAD_URL);
    EXPECT_EQ(lpuclosec(retrieval.connection()), LPU_OK);
    VlmStream* stream = lpugets(context, LPU_SCHEME_HTTPS);
    // Starts as something other than null, so that the null expected below must have been written
    // by the call.
    void* sid = stream;
    VlmStreamSid(stream, nullptr, &sid);
    EXPECT_EQ(sid, nullptr);
    EXPECT_FALSE(VlmStreamIsOpen(stream));
  }
}

TEST(SchemeCallbacks, MayCallBackInAndLeaveByAJump) {
  // Static, so that the callback can reach it without a capture, which would prevent the
  // conversion to a function pointer.
  static std::jmp_buf way_out;
  const lpuopenfn open_and_jump = [](void* other, const char*, const lpuparts*, ub8*,
                                     void*) -> sb4 {
    // The scheme's stream is already being opened here, so opening the other connection must fail
    // rather than enter the callback again.
    EXPECT_EQ(lpuopenc(static_cast<lpucon*>(other), nullptr), LPU_ERROR_STREAM_BUSY);
    std::longjmp(way_out, 1);
  };
  Echo echo;
  Retrieval retrieval;
  lpuctx* context = retrieval.context();
  retrieval.make("url", "https://h/other");
  lpusetcb(context, LPU_SCHEME_HTTPS, retrieval.connection(), open_and_jump, Echo::close,
           Echo::read);
  if (setjmp(way_out) == 0) lpuopen(context, "https://h/1", nullptr, nullptr, 0);
  // The jump skipped the rest of the first lpuopen. Registering again must give the scheme a
  // stream that can be opened.
  echo.register_for(context, LPU_SCHEME_HTTPS);
  EXPECT_EQ(lpuopen(context, "https://h/2", nullptr, nullptr, 0), LPU_OK);
}

// Returns the code that its context points to, so the error of a retrieval tells which stream
// served it: 77 for `shared`, 88 for `own`.
sb4 fail_with_context(void* context, void*, void*, ub1*, size_t, ub1**, size_t*, ub1*) {
  return *static_cast<sb4*>(context);
}

TEST(SchemeStreams, StayTheCallersAndTheConnectionsGoesFirst) {
  sb4 codes[] = {77, 88};
  sb4 error = 0;
  VlmStream* shared = VlmStreamInit(&codes[0], nullptr, &error, "read", fail_with_context, nullptr);
  VlmStream* own = VlmStreamInit(&codes[1], nullptr, &error, "read", fail_with_context, nullptr);
  {
    Echo echo;
    Retrieval retrieval;
    echo.register_for(retrieval.context(), LPU_SCHEME_HTTP);
    EXPECT_EQ(lpusets(retrieval.context(), 7, shared), LPU_ERROR_BAD_SCHEME_NUMBER);
    EXPECT_EQ(lpusets(retrieval.context(), LPU_SCHEME_HTTP, shared), LPU_OK);
    EXPECT_EQ(lpugets(retrieval.context(), LPU_SCHEME_HTTP), shared);
    EXPECT_EQ(retrieval.get("http://h/"), Download(77));
    // The context still has `shared` for this scheme; the connection's own stream takes
    // precedence.
    EXPECT_EQ(lpusetsc(retrieval.connection(), LPU_SCHEME_HTTP, own), LPU_OK);
    EXPECT_EQ(open_and_read(retrieval.connection()), Download(88));
  }
  // The context and the connection are gone by now. That the streams can still be terminated shows
  // that they were used without being taken over.
  EXPECT_EQ(VlmStreamTerm(shared), VLM_STREAM_OK);
  EXPECT_EQ(VlmStreamTerm(own), VLM_STREAM_OK);
}

}  // namespace
}  // namespace tessel::test
