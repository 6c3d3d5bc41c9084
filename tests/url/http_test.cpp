#include <fcntl.h>
#include <gmock/gmock.h>
#include <poll.h>
#include <tesselcore/tcp.h>

#include <csetjmp>
#include <cstring>
#include <map>
#include <vector>

#include "support/interruptions.h"
#include "support/locale.h"
#include "support/retrieval.h"
#include "support/scripted_server.h"

namespace tessel::test {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

using Redirects = std::map<std::string, std::string>;

constexpr unsigned kPatient = 20'000'000;
constexpr unsigned kImpatient = 200'000;
constexpr char kDefaultType[] = "Content-Type: text/plain; charset=utf-8\r\n";

// Sends the request back as the body; a target that is a key of `redirects` is redirected.
class Mirror : public ScriptedServer {
 public:
  explicit Mirror(const Redirects& redirects = {})
      : ScriptedServer([redirects](Peer& client) {
          std::string request = client.receive_until("\r\n\r\n");
          if (request.starts_with("POST")) request += client.receive_until("end");
          const size_t start = request.find(' ') + 1;
          const auto found =
              redirects.find(request.substr(start, request.find(' ', start) - start));
          client.send(found == redirects.end()
                          ? "HTTP/1.0 200 OK\r\n\r\n" + request
                          : "HTTP/1.0 302 Found\r\nlOcAtIoN:  " + found->second + " \r\n\r\n");
        }) {}

  std::string url_as(const std::string& user, const std::string& path) const {
    return "http://" + user + "@" + authority() + path;
  }
};

// Answers each request with `script`.
ScriptedServer answering(std::function<void(Peer&)> script) {
  return ScriptedServer([script = std::move(script)](Peer& client) {
    client.receive_until("\r\n\r\n");
    script(client);
  });
}

TEST(HttpRequest, HasTheTargetTheServerAndTheOptions) {
  const Mirror server;
  const std::string host = "Host: " + server.authority() + "\r\n";
  Retrieval retrieval;
  EXPECT_EQ(retrieval.get(server.url("http", "/d/;p?q#f")).body,
            "GET /d/;p?q HTTP/1.0\r\n" + host + kDefaultType + "\r\n");
  retrieval.make("url", server.url_as("Aladdin:OpenSesame", "/a").c_str(), "mime_type", "a/b",
                 "charset", "c", "http_header", "X: 1");
  lpuheaderc(retrieval.connection(), "Y: 2");
  EXPECT_EQ(open_and_read(retrieval.connection(), "post_body", "the end").body,
            "POST /a HTTP/1.0\r\n" + host + "Content-Type: a/b; charset=c\r\n" +
                "Authorization: Basic QWxhZGRpbjpPcGVuU2VzYW1l\r\nX: 1\r\nY: 2\r\n" +
                "Content-Length: 7\r\n\r\nthe end");
}

TEST(HttpRequest, TakesItsBodyFromAFunction) {
  const Mirror server;
  Retrieval retrieval;
  retrieval.make("url", server.url("http").c_str());
  EXPECT_EQ(lpuflushc(retrieval.connection(), 1), LPU_ERROR_NO_SOCKET);
  const lpubodyfn produce = [](lpucon* connection, void* text, ub1* buffer,
                               size_t size) -> boolean {
    if (text == nullptr) return false;
    std::memcpy(buffer, text, std::strlen(static_cast<char*>(text)) + 1);
    EXPECT_EQ(lpuflushc(connection, size + 1), LPU_ERROR_SEND);
    return lpuflushc(connection, 2) == LPU_OK && lpuflushc(connection, 0) == LPU_OK;
  };
  EXPECT_THAT(
      open_and_read(retrieval.connection(), "post_body_func", produce, "post_body_func_ctx", "end")
          .body,
      EndsWith(std::string(kDefaultType) + "\r\nenend"));
  EXPECT_EQ(lpuopenc(retrieval.connection(), "post_body_func", produce, nullptr), LPU_ERROR_SEND);
  EXPECT_EQ(*lpuihdlc(retrieval.connection()), -1);
}

TEST(HttpRequest, LeaksNoSocketWhenItsBodyFunctionJumps) {
  static std::jmp_buf way_out;
  const lpubodyfn jump = [](lpucon*, void*, ub1*, size_t) -> boolean { std::longjmp(way_out, 1); };
  const Listener server;
  Retrieval retrieval;
  retrieval.make("url", ("http://127.0.0.1:" + std::to_string(server.port())).c_str());
  if (setjmp(way_out) == 0) lpuopenc(retrieval.connection(), "post_body_func", jump, nullptr);
  const int socket = *lpuihdlc(retrieval.connection());
  ASSERT_NE(fcntl(socket, F_GETFD), -1);
  retrieval.make("url", "another");
  EXPECT_EQ(fcntl(socket, F_GETFD), -1);
}

TEST(HttpRequest, TimesOutWhenTheServerTakesNothing) {
  const Listener server;
  Retrieval retrieval("read_timeout", kImpatient);
  retrieval.make("url", ("http://127.0.0.1:" + std::to_string(server.port())).c_str());
  EXPECT_EQ(open_and_read(retrieval.connection(), "post_body", std::string(64 << 20, 'x').c_str()),
            Download(LPU_ERROR_SEND));
}

TEST(HttpRequest, CannotBeForged) {
  const Mirror server;
  const Locale locale;
  Retrieval retrieval("nls_global_area", locale.glo());
  retrieval.make("iri", server.url("http", "/a b\r\nX: 1?\xC3\xA4").c_str());
  EXPECT_THAT(open_and_read(retrieval.connection()).body,
              StartsWith("GET /a%20b%0D%0AX:%201?%C3%A4 HTTP/1.0\r\n"));
  retrieval.make("iri", "http://h\r\nX/");
  EXPECT_EQ(open_and_read(retrieval.connection()), Download(LPU_ERROR_BAD_URL));
  for (const char* option : {"http_header", "mime_type", "charset"}) {
    EXPECT_EQ(retrieval.get(server.url("http"), option, "a: b\nX: 1"),
              Download(LPU_ERROR_BAD_OPTION));
  }
}

TEST(HttpRequest, FailsWithoutAServerOrRoom) {
  Mirror server;
  Retrieval retrieval("open_timeout", kPatient);
  EXPECT_EQ(retrieval.get("http:/a"), Download(LPU_ERROR_NO_HOST));
  const std::string line = "X: " + std::string(4096, 'x');
  EXPECT_EQ(retrieval.get(server.url("http"), "http_header", line.c_str()),
            Download(LPU_ERROR_REQUEST_TOO_LONG));
  server.stop();
  EXPECT_EQ(retrieval.get(server.url("http")), Download(LPU_ERROR_CONNECT));
}

TEST(HttpResponse, IsClassified) {
  const std::string ok = "HTTP/1.0 200 OK\r\n";
  const std::string end = "\r\n\r\nbody";
  const std::pair<std::string, Download> cases[] = {
      {ok + "Content-Type: a; charset='x'" + end, Download("body")},
      {ok + std::string(1023 - ok.size() - 4, 'x') + end, Download("body")},
      {ok + std::string(1024 - ok.size() - 4, 'x') + end, Download(LPU_ERROR_HTTP_BAD_RESPONSE)},
      {ok + "X: charset=\"x" + end, Download(LPU_ERROR_HTTP_UNCLOSED_CHARSET)},
      {ok + "X: charset=" + std::string(101, 'x') + end, Download(LPU_ERROR_CHARSET_TOO_LONG)},
      {ok + "content-length: 4" + end, Download("body")},
      {ok + "content-length: 5" + end, Download(LPU_ERROR_RECEIVE)},
      {ok + "Transfer-Encoding: chunked" + end, Download(LPU_ERROR_HTTP_BAD_RESPONSE)},
      {ok + "Transfer-Encoding: Identity\r\nContent-Length: 5" + end, Download(LPU_ERROR_RECEIVE)},
      {ok, Download(LPU_ERROR_RECEIVE)},
      {"HTTP/1.0" + end, Download(LPU_ERROR_HTTP_BAD_RESPONSE)},
      {"HTTP/1.0 600" + end, Download(LPU_ERROR_HTTP_BAD_RESPONSE)},
      {"HTTP/1.0 301 No Location" + end, Download(LPU_ERROR_HTTP_BAD_RESPONSE)},
      {"HTTP/1.0 100" + end, Download(LPU_ERROR_HTTP_INFORMATIONAL)},
      {"HTTP/1.0 403" + end, Download(LPU_ERROR_HTTP_CLIENT)},
      {"HTTP/1.0 503" + end, Download(LPU_ERROR_HTTP_SERVER)},
      {"HTTP/1.0 404 Not Found\r\nX: 1" + end, Download(LPU_ERROR_HTTP_NOT_FOUND)},
  };
  Retrieval retrieval;
  for (const auto& example : cases) {
    const ScriptedServer server = answering([&](Peer& client) { client.send(example.first); });
    for (const unsigned size : {64, 65536}) {
      EXPECT_EQ(retrieval.get(server.url("http"), "buffer_size", size), example.second)
          << example.first;
    }
  }
  EXPECT_STREQ(lpuerrmsgc(retrieval.connection()), "404 Not Found");
}

TEST(HttpResponse, MayArriveInPieces) {
  const std::string body("a\0\r\n\r\nb", 7);
  const ScriptedServer server =
      answering([&](Peer& client) { client.trickle("HTTP/1.0 200 OK\r\nX: 1\r\n\r\n" + body); });
  EXPECT_EQ(Retrieval("read_timeout", kPatient).get(server.url("http")), Download(body));
}

TEST(HttpResponse, IsAwaitedThroughSignalsAndCountsBeforeAReset) {
  const ScriptedServer server = answering([](Peer& client) {
    usleep(50'000);
    client.send("HTTP/1.0 401 Who\r\n\r\n");
    usleep(20'000);
    client.abort();
  });
  const Interruptions interruptions;
  for (const unsigned timeout : {0U, kPatient}) {
    Retrieval retrieval("read_timeout", timeout);
    EXPECT_EQ(retrieval.get(server.url("http")), Download(LPU_ERROR_HTTP_CLIENT));
    EXPECT_STREQ(lpuerrmsgc(retrieval.connection()), "401");
  }
}

TEST(HttpResponse, CannotDrawItsHeaderOut) {
  const ScriptedServer server = answering([](Peer& client) {
    client.send("HTTP/1.0 200 OK\r\n");
    for (int round = 0; round < 900; ++round, usleep(2000)) client.send("x");
    client.send("\r\n\r\n");
  });
  EXPECT_EQ(Retrieval("read_timeout", 100'000).get(server.url("http")),
            Download(LPU_ERROR_RECEIVE));
}

TEST(HttpResponse, EndsAfterItsLengthThoughTheConnectionStaysOpen) {
  const std::pair<std::string, std::string> cases[] = {
      {"200 OK\r\nContent-Length: 100", std::string(100, 'x')},
      {"200 OK\r\nContent-Length: 0", ""},
      {"204 None", ""}};
  for (const auto& [header, body] : cases) {
    for (const bool sends_body_later : {false, true}) {
      const ScriptedServer server = answering([&](Peer& client) {
        client.send("HTTP/1.0 " + header + "\r\n\r\n" + (sends_body_later ? "" : "xx"));
        if (sends_body_later) usleep(10'000);
        client.send(std::string(100, 'x') + "HTTP/1.0 200 ANOTHER");
        client.stall();
      });
      for (const unsigned size : {64, 65536}) {
        EXPECT_EQ(Retrieval().get(server.url("http"), "buffer_size", size), Download(body));
      }
    }
  }
}

TEST(HttpResponse, IsNotCompleteAfterAStallOrAReset) {
  for (const auto mishap : {&Peer::stall, &Peer::abort}) {
    const ScriptedServer server = answering([&](Peer& client) {
      client.send("HTTP/1.0 200 OK\r\n\r\n" + std::string(100, 'x'));
      (client.*mishap)();
    });
    EXPECT_EQ(Retrieval("read_timeout", kImpatient).get(server.url("http"), "buffer_size", 64),
              Download(LPU_ERROR_RECEIVE));
    if (mishap == &Peer::stall) continue;
    EXPECT_EQ(Retrieval().get(server.url("http")), Download(LPU_ERROR_RECEIVE));
  }
}

TEST(HttpResponse, MayBeReadOnAfterATimeOutButNotAfterAReset) {
  for (const bool resets : {false, true}) {
    const ScriptedServer server = answering([&](Peer& client) {
      client.send("HTTP/1.0 200 OK\r\nX: " + std::string(40, 'x') + "\r\n\r\n");  // a full buffer
      client.receive_until("go");
      client.send("body");
      if (resets) client.abort();
    });
    Retrieval retrieval("read_timeout", kImpatient);
    retrieval.make("url", server.url("http").c_str(), "buffer_size", 64);
    lpucon* connection = retrieval.connection();
    // On a busy machine any step may time out.
    for (int attempt = 0; lpuopenc(connection, nullptr) != LPU_OK; ++attempt)
      ASSERT_LT(attempt, 50);
    EXPECT_EQ(read_to_end(connection), Download(LPU_ERROR_RECEIVE));

    const int socket = *lpuihdlc(connection);
    slputcpwrite(socket, "go", 2);
    pollfd closing = {.fd = socket, .events = POLLRDHUP};
    ASSERT_EQ(poll(&closing, 1, kPatient / 1000), 1);
    EXPECT_EQ(read_to_end(connection), resets ? Download(LPU_ERROR_RECEIVE) : Download("body"));
    EXPECT_EQ(read_to_end(connection), resets ? Download(LPU_ERROR_RECEIVE) : Download(""));
  }
}

TEST(HttpRedirect, IsResolvedAndCounted) {
  const Mirror server({{"/a/1?old", "../b/2"},
                       {"/b/2", "?new#f"},
                       {"/b/2?new", "/vlmdb/3"},
                       {"/file", "file:///etc/passwd"},
                       {"/secure", "https://h/"}});
  const std::string url = server.url("http", "/a/1?old");
  EXPECT_THAT(Retrieval("http_max_redirects", 4).get(url).body, StartsWith("GET /vlmdb/3 HTTP"));
  EXPECT_EQ(Retrieval("http_max_redirects", 3).get(url),
            Download(LPU_ERROR_HTTP_TOO_MANY_REDIRECTS));
  for (const char* path : {"/file", "/secure"}) {
    EXPECT_EQ(Retrieval().get(server.url("http", path)), Download(LPU_ERROR_HTTP_BAD_RESPONSE));
  }
}

TEST(HttpRedirect, RemovesOnlyDotSegments) {
  const std::pair<std::string, std::string> cases[] = {{"/sig/Ab//Cd/f", "/sig/Ab//Cd/f"},
                                                       {"x//./y/../f?q//r", "/a//b/x//f?q//r"},
                                                       {"../f", "/a//f"},
                                                       {"/../../f//", "/f//"},
                                                       {"..", "/a//"},
                                                       {"/x/../news:Up/c:/./F", "/news:Up/c:/F"},
                                                       {"/.//f", "//f"},
                                                       {"?q", "/a//b/c?q"}};
  for (const auto& [location, target] : cases) {
    const Mirror server(Redirects{{"/a//b/c", location}});
    EXPECT_THAT(Retrieval().get(server.url("http", "/a//b/c")).body,
                StartsWith("GET " + target + " HTTP"));
  }
  const Mirror other;
  for (const std::string target : {"//f", "//", "/"}) {
    const Mirror server(Redirects{{"/a/b", other.url("http", target)}});
    EXPECT_THAT(Retrieval().get(server.url("http", "/a/b")).body,
                StartsWith("GET " + target + " "));
  }
}

TEST(HttpRedirect, KeepsSecretsOnTheirServer) {
  const Mirror other;
  const Mirror server({{"/near", "/target"}, {"/far", other.url("http")}});
  Retrieval retrieval;
  EXPECT_THAT(retrieval.get(server.url_as("u", "/near"), "http_header", "Key: 1").body,
              EndsWith("Authorization: Basic dTo=\r\nKey: 1\r\n\r\n"));
  EXPECT_EQ(retrieval.get(server.url_as("u", "/far"), "http_header", "Key: 1").body,
            "GET / HTTP/1.0\r\nHost: " + other.authority() + "\r\n" + kDefaultType + "\r\n");
}

TEST(HttpProxy, IsChosenForEachRequest) {
  const Mirror server(Redirects{{"/away", "http://u:p@[::1]:81/x#f"}});
  const Mirror proxy;
  const std::string port = std::to_string(server.port());
  const auto get = [&](const std::string& no_proxy, const std::string& url) {
    return Retrieval("http_proxy", proxy.url("http").c_str(), "http_no_proxy", no_proxy.c_str())
        .get(url)
        .body;
  };
  const std::pair<std::string, bool> direct_with[] = {
      {"", false},        {"a, 127.0.0.1", true},      {"0.0.1", true},
      {"7.0.0.1", false}, {"127.0.0.1:" + port, true}, {"127.0.0.1:1", false},
      {".0.0.1", true},   {".127.0.0.1", true},        {".7.0.0.1", false},
      {"a, *", true},     {"*:" + port, true},         {"*:1", false}};
  for (const auto& [list, direct] : direct_with) {
    EXPECT_EQ(get(list, server.url("http")).starts_with("GET / "), direct) << list;
  }
  EXPECT_THAT(get("LOCALHOST, 127.0.0.1", server.url("http", "/away")),
              StartsWith("GET http://[::1]:81/x HTTP/1.0\r\nContent-Type"));
}

TEST(HttpTrace, ShowsTheStepsAndNoPassword) {
  const ScriptedServer server =
      answering([](Peer& client) { client.send("HTTP/1.0 200 OK\r\n\r\nbody"); });
  const std::string url = "http://user:secret@" + server.authority() + "/x";
  testing::internal::CaptureStdout();
  Retrieval().get(url);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  testing::internal::CaptureStdout();
  Retrieval().get(url, "debug_level", 3, "http_header", "proxy-authorization: secret");
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              AllOf(HasSubstr("url=\"http://user@"), HasSubstr("request=\"GET /x HTTP/1.0"),
                    HasSubstr("LPU> read\nLPU> read 4 (EOI=FALSE)\nLPU> read data: [[body]]\n"),
                    HasSubstr("LPU> close\nLPU> httpclose socket"), Not(HasSubstr("secret")),
                    Not(HasSubstr("dXNlcjpzZWNyZXQ"))));
}

}  // namespace
}  // namespace tessel::test
