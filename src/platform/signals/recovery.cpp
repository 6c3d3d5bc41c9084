// How the signal thread gets over a fault of its own.
//
// A list whose walk faulted has a bad link or a bad record. It is built anew from what can still be
// reached: forward from its front as far as the damage, then backward from its end until the two
// halves meet or that walk faults too. Whatever lies between them is lost.
#include "platform/signals/signal_thread.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

// Runs `work` until it ends or faults.
template <typename Work>
void attempt(SignalThread& thread, Work work) {
  sigjmp_buf landing;
  if (sigsetjmp(landing, /*savemask=*/1) != 0) return;
  thread.landing = &landing;
  work();
  thread.landing = nullptr;
}

// Each record is read before it is linked, so a fault leaves the new list whole.
void append_forward(Chain& chain, Link* link, const Link* last_wanted) {
  while (link != nullptr) {
    Link* next = link->next;
    chain.insert_before(nullptr, *link);
    link = link == last_wanted ? nullptr : next;
  }
}

void append_backward(Chain& chain, Link* link) {
  const auto is_saved = [&link](Link& saved) { return &saved == link; };
  Link* later = nullptr;
  while (link != nullptr && chain.find<Link>(is_saved) == nullptr) {
    Link* previous = link->previous;
    chain.insert_before(later, *link);
    later = link;
    link = previous;
  }
}

// `progress` tells where a walk faulted, and so spares the fault of going there again.
void mend(SignalThread& thread, Chain& chain, const Progress& progress) {
  const bool was_walking = progress.phase != Phase::kRelinkingTimers;
  const Link* last_good = was_walking ? progress.last_good : nullptr;
  Link* first = was_walking && last_good == nullptr ? nullptr : chain.first();
  Link* last = chain.last();

  chain.clear();
  attempt(thread, [&] { append_forward(chain, first, last_good); });
  attempt(thread, [&] { append_backward(chain, last); });
}

// Returns whether the request is worth another try.
bool mend_damage(SignalThread& thread) {
  switch (thread.progress.phase) {
    case Phase::kIdle: return true;
    case Phase::kServing: return false;
    case Phase::kWalkingHandlers:
      mend(thread, process_slot(SIGALRM).handlers, thread.progress);
      break;
    case Phase::kWalkingTimers:
    case Phase::kRelinkingTimers: mend(thread, timer_chain(), thread.progress); break;
  }
  return true;
}

}  // namespace

void on_signal_thread_fault(int, void* argument, int*) {
  SignalThread& thread = *static_cast<SignalThread*>(argument);
  if (thread.allowed_answer == SSLSS_ANSWER_CARRY_ON) sslsscrash();
  sigjmp_buf* landing = thread.landing;
  thread.landing = nullptr;
  thread.tell_host(SSLSS_EVENT_FAULT);
  if (landing == nullptr) sslsscrash();
  siglongjmp(*landing, 1);
}

void recover_from_fault(SignalThread& thread) {
  // A walk that faulted still holds the mutex, which keeps others off the list until it is mended.
  const bool may_recover = thread.last_answer == SSLSS_ANSWER_RECOVER;
  const bool try_again = !may_recover || mend_damage(thread);
  sslssrecursivemx_cleanup(&layer_mutex());
  if (!try_again) {
    thread.has_request = false;
    if (thread.request.type == RequestType::kAlarm) {
      answer_alarm_request(thread.request, SSLSS_TIMER_FAILED, 0);
    }
  }
  if (may_recover) thread.tell_host(try_again ? SSLSS_EVENT_RECOVERED : SSLSS_EVENT_DROPPED);
  thread.allowed_answer = thread.last_answer;
}

}  // namespace tessel::platform
