// Downloads from servers that were written by others.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <tesselcore/tcp.h>

#include <csignal>
#include <random>
#include <vector>

#include "support/retrieval.h"
#include "support/scripted_server.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// Runs the command that `command_for` makes of a free port, until the object goes.
class ServerProcess {
 public:
  explicit ServerProcess(const std::function<std::string(const std::string&)>& command_for) {
    // Another process may take the port first.
    for (int attempt = 0; attempt < 3; ++attempt) {
      port_ = Listener().port();
      start("exec " + command_for(std::to_string(port_)) + " >/dev/null 2>&1");
      if (wait_until_listening()) return;
    }
    throw std::runtime_error("cannot start " + command_for("PORT"));
  }
  ~ServerProcess() {
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }

  std::string authority() const { return "127.0.0.1:" + std::to_string(port_); }

 private:
  void start(const std::string& command) {
    process_ = fork();
    if (process_ != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
    _exit(127);
  }

  bool wait_until_listening() const {
    while (waitpid(process_, nullptr, WNOHANG) == 0) {
      const int socket = slputcpopen("127.0.0.1", port_);
      if (socket >= 0) return slputcpclose(socket) == 0;
      usleep(20'000);
    }
    return false;
  }

  pid_t process_ = 0;
  uint16_t port_ = 0;
};

class RealServers : public testing::Test {
 protected:
  RealServers() {
    std::mt19937 random(1);
    for (char& byte : content_) byte = static_cast<char>(random());
    folder_.write("files/data.bin", content_);
    folder_.write("files/index.html", "index");
  }

  ServerProcess web_server() const {
    return ServerProcess([&](const std::string& port) {
      return "/usr/bin/python3 -m http.server -b 127.0.0.1 -d " + folder_.path() + " " + port;
    });
  }

  TemporaryFolder folder_;
  std::string content_ = std::string(1'000'003, '\0');
};

TEST_F(RealServers, Http) {
  const ServerProcess server = web_server();
  const std::string site = "http://" + server.authority();
  ub4 error = 0;
  Retrieval retrieval("read_timeout", 20'000'000);
  EXPECT_EQ(retrieval.get(site + "/files/data.bin"), Download(content_));
  EXPECT_EQ(retrieval.get(site + "/files"), Download("index"));

  lpuctx* simple = lpuinit(nullptr, 0, 0, 0, &error);
  EXPECT_EQ(lpuclose(simple), LPU_ERROR_NULL_ARGUMENT);
  EXPECT_EQ(lpuopen(simple, (site + "/files/").c_str(), nullptr, nullptr, 0), LPU_OK);
  EXPECT_EQ(lpuopen(simple, (site + "/missing").c_str(), nullptr, nullptr, 0),
            LPU_ERROR_HTTP_NOT_FOUND);
  EXPECT_STREQ(lpuerror(simple), "404 File not found");
  lputerm(simple);
}

TEST_F(RealServers, HttpThroughAProxy) {
  const ServerProcess server = web_server();
  const ServerProcess proxy([&](const std::string& port) {
    return "tinyproxy -d -c " +
           folder_.write("proxy.conf", "Listen 127.0.0.1\nTimeout 60\nPort " + port + "\n");
  });
  Retrieval retrieval("http_proxy", ("http://" + proxy.authority()).c_str());
  EXPECT_EQ(retrieval.get("http://" + server.authority() + "/files/data.bin"), Download(content_));
  // Only a proxy has an answer for a server that is not there.
  EXPECT_EQ(retrieval.get("http://127.0.0.1:1/"), Download(LPU_ERROR_HTTP_SERVER));
}

TEST_F(RealServers, Ftp) {
  const ServerProcess server([&](const std::string& port) {
    return "/usr/bin/python3 -m pyftpdlib -i 127.0.0.1 -u reader -P word -d " + folder_.path() +
           " -p " + port;
  });
  const std::string site = "ftp://reader:word@" + server.authority();
  Retrieval retrieval;
  EXPECT_EQ(retrieval.get(site + "/files/data.bin"), Download(content_));
  EXPECT_EQ(retrieval.get(site + "/files/missing"), Download(LPU_ERROR_FTP_REFUSED));
}

}  // namespace
}  // namespace tessel::test
