/* A host that loads the library at run time, and whose alarm finds a thread that has not used it.
 * What the thread does just then may be malloc(), so the handler must not touch the library's
 * thread-local variables: the system takes memory for them when a thread first does. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <pthread.h>
#include <signal.h>
#include <stdio.h>
#include <tesselcore/signals.h>
#include <unistd.h>

/* The entry point of that name, with its declared type. */
#define ENTRY(name) ((__typeof__(&name))dlsym(library, #name))

static void ignore(int signal, void* argument) {
  (void)signal;
  (void)argument;
}

/* Returns the thread's copy of the variables, if there is one. */
static void* take_signal(void* library) {
  void* variables = NULL;
  sigset_t none;
  sigemptyset(&none);
  pthread_sigmask(SIG_SETMASK, &none, NULL);
  raise(SIGALRM);
  dlinfo(library, RTLD_DI_TLS_DATA, &variables);
  return variables;
}

int main(int count, char** arguments) {
  if (count != 2) return 2;
  void* library = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
  if (library == NULL || ENTRY(sslssinit)(1, NULL, 1000) != 0) return 2;

  /* This thread does not hear its alarm, so the other's handler has to ask whose it is. */
  const SslssInterval soon = {0, 10000};
  const int id = ENTRY(sslssreghdlr)(NULL, SIGALRM, (SslssHandler)ignore, NULL, 0);
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGALRM);
  pthread_sigmask(SIG_BLOCK, &signals, NULL);
  if (ENTRY(sslssalck)(NULL, (ub4)id, &soon) != 0) return 2;

  /* The first of two other threads receives the system's signal, which then leads to this one. */
  void* variables = NULL;
  for (int round = 0; round < 2 && variables == NULL; ++round) {
    do {
      usleep(1000);
      sigpending(&signals);
    } while (sigismember(&signals, SIGALRM) == 0);
    pthread_t thread;
    if (pthread_create(&thread, NULL, take_signal, library) != 0) return 2;
    pthread_join(thread, &variables);
  }
  if (variables != NULL) fprintf(stderr, "the handler takes memory\n");
  return variables != NULL;
}
