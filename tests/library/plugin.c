/* A plug-in that has two threads for as long as it is loaded. It asks one to end, and ends the
 * other. */
#include <stddef.h>
#include <tesselcore/threads.h>
#include <unistd.h>

static sltsctx* context;
static sltstid asked, ended;
static _Atomic int is_asked = 0;

static void* run(void* may_end) {
  while (may_end == NULL || !is_asked) usleep(1000);
  sltsttr(context);
}

__attribute__((constructor)) static void start(void) {
  context = sltsini();
  sltstidinit(context, &asked);
  sltstidinit(context, &ended);
  sltstcr(context, run, &asked, &asked, NULL);
  sltstcr(context, run, NULL, &ended, NULL);
}

__attribute__((destructor)) static void end(void) {
  is_asked = 1;
  sltstjn(context, &asked);
  sltstkill(context, &ended);
  sltstjn(context, &ended);
  sltstiddestroy(context, &asked);
  sltstiddestroy(context, &ended);
  sltster(context);
}
