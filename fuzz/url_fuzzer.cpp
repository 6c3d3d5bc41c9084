// Any bytes as references and no-proxy lists, and as what an HTTP or FTP server answers.
#include <cstring>
#include <mutex>
#include <string>

#include "support/fuzz_input.h"
#include "support/retrieval.h"
#include "support/scripted_server.h"

namespace tessel::test {
namespace {

void work_on_references(FuzzInput& input) {
  const ub4 style = input.byte() % 5;
  // Padding brings the limits within reach of a short input.
  const std::string padding(input.byte() * 8, 'p');
  // Both texts take the same padding, 0 to 2040 characters in steps of 8, and the base also ends
  // in a slash.
  const ExactBuffer base_text =
      ExactBuffer::terminated(std::string(input.counted()) + padding + "/");
  const ExactBuffer text = ExactBuffer::terminated(std::string(input.rest()) + padding);
  const ExactBuffer base_work(LPU_TEXT_SIZE);
  const ExactBuffer work(LPU_TEXT_SIZE);
  const ExactBuffer path(LPU_TEXT_SIZE);
  const ExactBuffer output(LPU_TEXT_SIZE);
  lpuparts base;
  lpuparts reference;
  lpuparts result;
  if (lpuparseirl(text.chars(), work.chars(), &reference) &&
      lpuparse(base_text.chars(), base_work.chars(), &base) &&
      lpuresolve(&base, &reference, &result, path.chars())) {
    // A reference that names a host must bring its own password or have none; that of the base may
    // not carry over.
    FUZZ_CHECK(reference.host == nullptr || result.password == reference.password);
    // Hosts are compared without regard to case, so HOST and host count as the same place and the
    // query rule below does not apply.
    const bool is_elsewhere = reference.host != nullptr && base.host != nullptr &&
                              strcasecmp(reference.host, base.host) != 0;
    FUZZ_CHECK(!is_elsewhere || result.query == reference.query);
    lpucompose(&result, output.chars());
  }
  lpupath(text.chars(), output.chars(), style);
  lpuencode(text.chars(), output.chars(), output.size());
  // These two get no output buffer but `text` itself, so they come after the calls that need it as
  // it was read.
  lpusimplify(text.chars());
  lpudecode(text.chars());
}

void read_no_proxy_list(FuzzInput& input) {
  ub4 error = 0;
  // The temporary buffer with the list lives until the whole statement ends, so it outlasts both
  // lpuinitc and lputerm.
  lputerm(lpuinitc(&error, "http_proxy", "//proxy", "http_no_proxy",
                   ExactBuffer::terminated(input.rest()).chars(), nullptr));
  FUZZ_CHECK(error == LPU_OK || error == LPU_ERROR_BAD_PROXY);
}

// Says the same to every client, whatever it asks.
class Parrot {
 public:
  void learn(std::string_view answer) {
    const std::lock_guard lock(mutex_);
    answer_ = answer;
  }
  const ScriptedServer& server() const { return server_; }

 private:
  void answer(const Peer& client) {
    {
      // The lock covers the sending only. A client held in stall() would otherwise block learn(),
      // and with it the next input.
      const std::lock_guard lock(mutex_);
      client.send(answer_);
    }
    client.finish();
    client.stall();
    client.abort();  // leaves no port waiting
  }

  std::mutex mutex_;
  std::string answer_;
  // Declared last, so that the mutex and the answer exist before the first callback and are
  // destroyed after the server.
  ScriptedServer server_{[this](Peer& client) { answer(client); }};
};

void receive_answer(FuzzInput& input, const char* scheme) {
  static Parrot parrot;
  const unsigned buffer_size = 64 + input.byte();
  // The answer has to be in place before the retrieval starts, since the one server is kept from
  // input to input.
  parrot.learn(input.rest());
  // As the proxy too, it keeps redirects on this machine.
  Retrieval retrieval("http_proxy", parrot.server().url("http").c_str(), "read_timeout", 100'000);
  retrieval.get(parrot.server().url(scheme, "/d/f?q"), "buffer_size", buffer_size);
}

void run(FuzzInput input) {
  switch (input.byte() % 4) {
    case 0: return work_on_references(input);
    case 1: return read_no_proxy_list(input);
    case 2: return receive_answer(input, "http");
    default: return receive_answer(input, "ftp");
  }
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::run({data, size});
  return 0;
}
