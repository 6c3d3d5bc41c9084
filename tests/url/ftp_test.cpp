/*
 * Checks FTP retrieval against servers that follow a script. FtpServer answers by the verb of a
 * command, and a test replaces single replies to make one step go wrong; two tests write their own
 * script to control how a reply is cut or paced. The commands that the server received are
 * compared as well, because a result alone does not show what was sent. getaddrinfo() is replaced
 * by a version that counts its calls and passes them on.
 */
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>

#include <atomic>
#include <map>

#include "support/retrieval.h"
#include "support/scripted_server.h"

namespace {

std::atomic<int> name_lookups = 0;

}  // namespace

int getaddrinfo(const char* host, const char* service, const addrinfo* hints, addrinfo** found) {
  // RTLD_NEXT finds the next definition after this one, the system's own; a plain call would
  // recurse.
  static const auto system =
      reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  ++name_lookups;
  return system(host, service, hints, found);
}

namespace tessel::test {
namespace {

using Replies = std::map<std::string, std::string>;

// A server that behaves well, but for the replies that a test replaces. They go by the verb, or by
// "greeting" and "outcome". An empty one closes the connection, and "stall" is silence. The "data"
// may end in a "reset".
class FtpServer {
 public:
  explicit FtpServer(Replies replies = {}) : replies_(std::move(replies)) {
    const std::string port = std::to_string(data_.port());
    // insert() leaves existing keys alone, so the test's replies win over these. The greeting
    // holds a line that starts with 500 but ends only at "220 Hello", and EPSV uses an unusual
    // delimiter. PASV splits the port into two bytes: 50000 becomes 195,80.
    replies_.insert({{"greeting", "220-" + std::string(600, 'x') + "\r\n500 users\r\n220 Hello"},
                     {"USER", "331 Password"},
                     {"PASS", "230-Welcome\r\n230"},
                     {"TYPE", "200 Binary"},
                     {"EPSV", "229 Passive (!!!" + port + "!)"},
                     {"PASV", "227 (192,0,2,1," + std::to_string(data_.port() / 256) + "," +
                                  std::to_string(data_.port() % 256) + ")."},
                     {"RETR", "150 Sending"},
                     {"outcome", "226 Done"}});
  }

  std::string url(const std::string& user = "") const {
    return "ftp://" + user + control_.authority() + "/d/f";
  }
  const ScriptedServer& control() const { return control_; }
  const std::string& commands() {
    // Stopping first keeps serve() from appending while the text is read, so call this when the
    // retrievals are done.
    control_.stop();
    return commands_;
  }

 private:
  bool reply(const Peer& client, const std::string& step) {
    // A verb without an entry gets an empty text here, which closes the connection.
    const std::string& text = replies_[step];
    if (text == "stall") client.stall();
    if (text.empty() || text == "stall") return false;
    // The last two characters and the line end go separately, so the client has to put the end of
    // a reply together from pieces. The check above must come first: for an empty text the
    // subtraction would wrap.
    client.send(text.substr(0, text.size() - 2));
    client.trickle(text.substr(text.size() - 2) + "\r\n");
    return true;
  }

  void serve(const Peer& client) {
    for (std::string step = "greeting"; reply(client, step);) {
      // The texts compare by their first character: "150 Sending" lies below "3" and leads to the
      // data, "550 No such file" does not.
      if (step == "RETR" && replies_[step] < "3") {
        const Peer data = data_.accept();
        data.trickle("con\r\ntent");
        if (replies_["data"] == "reset") data.abort();
        step = "outcome";
      } else {
        const std::string command = client.receive_until("\r\n");
        commands_ += command;
        step = command.substr(0, 4);
      }
    }
  }

  Replies replies_;
  std::string commands_;
  Listener data_;
  // Declared last, so that it is constructed after the members that serve() uses and destroyed
  // before them.
  ScriptedServer control_{[this](Peer& client) { serve(client); }};
};

const Download kContent("con\r\ntent");

TEST(Ftp, LogsInAndRetrievesInBinary) {
  FtpServer server;
  name_lookups = 0;
  EXPECT_EQ(Retrieval("read_timeout", 20'000'000).get(server.url("u:p@")), kContent);
  EXPECT_EQ(name_lookups, 1);  // a second one may lead elsewhere
  EXPECT_EQ(server.commands(), "USER u\r\nPASS p\r\nTYPE I\r\nEPSV\r\nRETR /d/f\r\n");
}

TEST(Ftp, TakesTheAnonymousPasswordFromItsSetting) {
  FtpServer server;
  Retrieval().get(server.url());
  setenv("VELMAR_FTP_PASSWORD", "me@example.org", 1);
  // The URL names a user but no password, so the setting fills in. Both logins end up in the same
  // command text, in this order.
  Retrieval().get(server.url("u@"));
  unsetenv("VELMAR_FTP_PASSWORD");
  EXPECT_THAT(server.commands(),
              testing::AllOf(testing::StartsWith("USER anonymous\r\nPASS anonymous_transfer\r\n"),
                             testing::HasSubstr("USER u\r\nPASS me@example.org\r\n")));
}

TEST(Ftp, ReportsWhatTheServerSays) {
  const Download refused(LPU_ERROR_FTP_REFUSED);
  const Download unanswered(LPU_ERROR_RECEIVE);
  // A refused EPSV leads to PASV, but a malformed answer to EPSV does not. A connection closed
  // during the login counts as a failed login, later as a failed receive. The final reply may also
  // arrive ahead of the data, together with the 150.
  const std::pair<Replies, Download> cases[] = {
      {{{"greeting", "120 Soon\r\n220 Now"}}, kContent},
      {{{"greeting", "421 Busy"}}, Download(LPU_ERROR_FTP_GREETING)},
      {{{"greeting", " hello"}}, Download(LPU_ERROR_FTP_GREETING)},
      {{{"USER", "530 No"}}, Download(LPU_ERROR_FTP_LOGIN)},
      {{{"PASS", ""}}, Download(LPU_ERROR_FTP_LOGIN)},
      {{{"TYPE", "504 No"}}, refused},
      {{{"EPSV", "500 What"}}, kContent},
      {{{"EPSV", "229 (|!|21|)"}}, refused},
      {{{"EPSV", "500 What"}, {"PASV", "227 (4,1)"}}, refused},
      {{{"EPSV", "500 What"}, {"PASV", ""}}, unanswered},
      {{{"RETR", "550 No such file"}}, refused},
      {{{"RETR", "150 Sending\r\n226 Done"}, {"outcome", ""}}, kContent},
      {{{"outcome", "426 Aborted"}}, refused},
      {{{"outcome", "350 Pending"}}, refused},
      {{{"outcome", ""}}, unanswered},
      {{{"data", "reset"}}, unanswered},
  };
  for (const auto& [replies, expected] : cases) {
    const FtpServer server(replies);
    Retrieval retrieval;
    SCOPED_TRACE(testing::PrintToString(replies));
    EXPECT_EQ(retrieval.get(server.url()), expected);
    // Asking again does not turn a failure into an end.
    EXPECT_EQ(read_to_end(retrieval.connection()).error == LPU_OK, expected == kContent);
  }
  const FtpServer silent(Replies{{"outcome", "stall"}});
  EXPECT_EQ(Retrieval("read_timeout", 1'000'000).get(silent.url()), unanswered);
}

TEST(Ftp, GivesUpOnAReplyWithoutEnd) {
  const struct {
    std::string piece;
    unsigned pause;
    unsigned timeout;
  } cases[] = {{"220-more\r\n", 0, 0}, {"x", 0, 0}, {"220-more\r\n", 2000, 100'000}};
  for (const auto& c : cases) {
    // It does end, so that a client which waits for that fails the test.
    const ScriptedServer server([&](Peer& client) {
      client.send("220-");
      if (c.pause == 0) {
        std::string flood;
        while (flood.size() < 100'000) flood += c.piece;
        client.send(flood);
      }
      for (int round = 0; c.pause != 0 && round < 1000; ++round, usleep(c.pause))
        client.send(c.piece);
      // A client that waited for this end would accept the greeting, take the 530 as the answer to
      // USER and report LPU_ERROR_FTP_LOGIN instead.
      client.send("\r\n220 At last\r\n530 No\r\n");
      client.stall();
    });
    EXPECT_EQ(Retrieval("read_timeout", c.timeout).get(server.url("ftp")),
              Download(LPU_ERROR_FTP_GREETING));
  }
}

TEST(Ftp, MayBeReadOnAfterATimeOutInsideTheLastReply) {
  const Listener data;
  std::atomic<bool> has_timed_out = false;
  const ScriptedServer server([&](Peer& client) {
    // All replies are sent ahead of the commands, and the last one breaks off inside its closing
    // line, after "22".
    client.send("220\r\n331\r\n230\r\n200\r\n229 (|||" + std::to_string(data.port()) +
                "|)\r\n150\r\n226-Sent\r\n22");
    data.accept().send("text");
    has_timed_out.wait(false);
    // Completes the line to "226 Done", which works out only if the client kept the "22" across
    // the time-out.
    client.send("6 Done\r\n");
    client.stall();
  });
  Retrieval retrieval("read_timeout", 1'000'000);
  EXPECT_EQ(retrieval.get(server.url("ftp", "/f")), Download(LPU_ERROR_RECEIVE));
  data.stop();
  has_timed_out = true;
  has_timed_out.notify_one();
  Download rest(LPU_ERROR_RECEIVE);
  // Further time-outs are allowed, as the rest of the reply may not have arrived at the first
  // attempt.
  for (int attempt = 0; attempt < 20 && rest.error != LPU_OK; ++attempt) {
    rest = read_to_end(retrieval.connection());
  }
  EXPECT_EQ(rest.error, LPU_OK);
}

TEST(Ftp, SendsNoCommandThatTheUrlSmuggles) {
  FtpServer server;
  Retrieval retrieval;
  for (const auto part :
       {&lpuparts::user, &lpuparts::password, &lpuparts::directory, &lpuparts::file_name}) {
    // Built anew in each round, so that one field at a time holds the line break. Sent as it is,
    // it would end the command and start a DELE of its own.
    lpuparts parts = {LPU_SCHEME_FTP, "ftp", "127.0.0.1"};
    parts.port = server.control().port();
    parts.*part = "x\r\nDELE y";
    retrieval.make("parts", &parts);
    EXPECT_EQ(open_and_read(retrieval.connection()), Download(LPU_ERROR_BAD_URL));
  }
  // "RETR /d/f" with 510 more letters comes to 519 characters. It must be refused as a whole,
  // since a shortened command would name another file.
  EXPECT_EQ(retrieval.get(server.url() + std::string(510, 'f')),
            Download(LPU_ERROR_REQUEST_TOO_LONG));
  EXPECT_THAT(server.commands(), testing::Not(testing::ContainsRegex("DELE|RETR")));
}

}  // namespace
}  // namespace tessel::test
