/* A host whose threads end by themselves and by sltstkill() at the worst moments: as the library is
 * about to change a signal mask. */
#include <semaphore.h>
#include <signal.h>
#include <sys/wait.h>
#include <tesselcore/signals.h>
#include <unistd.h>

static sltsctx* context;
static sltstid first, second;
static sem_t first_may_end, second_may_end;
static volatile sig_atomic_t is_heard = 0;
static __thread void (*next_step)(void) = NULL;

/* The library calls this in place of the system's. */
int pthread_sigmask(int how, const sigset_t* signals, sigset_t* former) {
  void (*const step)(void) = next_step;
  next_step = NULL;
  if (step != NULL) step();
  return sigprocmask(how, signals, former);
}

static void hear(int signal) {
  (void)signal;
  is_heard = 1;
}

static void kill_self(void) {
  sltstgi(context, &second);
  sltstkill(context, &second);
}

static void kill_second(void) { sltstkill(context, &second); }

static void end_first(void) {
  sem_post(&first_may_end);
  sltstjn(context, &first);
  next_step = kill_second;
}

static void* end_and_be_killed(void* argument) {
  next_step = kill_self;
  return argument;
}

static void* await(void* semaphore) {
  sem_wait(semaphore);
  return NULL;
}

/* The request comes in while the first thread is to end, and is dealt with when the second is. */
static void terminate_between_two_kills(void) {
  sigset_t termination;
  sigemptyset(&termination);
  sigaddset(&termination, SIGTERM);
  sigprocmask(SIG_BLOCK, &termination, NULL);
  sltstcr(context, await, &first_may_end, &first, NULL);
  sltstcr(context, await, &second_may_end, &second, NULL);
  sigprocmask(SIG_UNBLOCK, &termination, NULL);
  sltstkill(context, &first);
  next_step = end_first;
  kill(getpid(), SIGTERM);
  sem_post(&second_may_end);
  sltstjn(context, &second);
}

int main(void) {
  context = sltsini();
  sltstidinit(context, &first);
  sltstidinit(context, &second);
  sem_init(&first_may_end, 0, 0);
  sem_init(&second_may_end, 0, 0);

  /* That a thread is to end is no request to the host. */
  signal(SIGTERM, hear);
  sltstcr(context, end_and_be_killed, NULL, &first, NULL);
  sltstjn(context, &first);
  if (is_heard || sslsigprobe(SIGTERM) != hear) return 1;

  signal(SIGTERM, SIG_DFL);
  const pid_t child = fork();
  if (child == 0) {
    terminate_between_two_kills();
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  return WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM ? 0 : 2;
}
