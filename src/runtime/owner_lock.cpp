// The owner-checked mutex as callers get it: a mutex and a thread id of their own.
#include "runtime/owner_lock.h"

#include <tesselcore/error_stacks.h>

using namespace tessel::runtime;

sword lwemmxi2(sltsctx* threads, sltsmx* mutex, sltstid* owner) {
  if (sltsmxi(threads, mutex) != 0) return -1;
  sltstan(threads, owner);
  return 0;
}

void lwemmxi(sltsctx* threads, sltsmx* mutex, sltstid* owner) {
  sltsmxi(threads, mutex);
  sltstan(threads, owner);
}

ub1 lwemmxa(sltsctx*, sltsmx* mutex, sltstid* owner) {
  if (!acquire_unless_owner(*mutex, (*owner)->number)) return 0;
  (*owner)->valid = 1;
  return 1;
}

void lwemmxr(sltsctx*, sltsmx* mutex, sltstid* owner, ub1 taken) {
  if (taken != 1) return;
  (*owner)->valid = 0;
  release_as_owner(*mutex, (*owner)->number);
}

void lekpmxi(sltsctx* threads, sltsmx* mutex, sltstid* owner) { lwemmxi(threads, mutex, owner); }

ub1 lekpmxa(sltsctx* threads, sltsmx* mutex, sltstid* owner) {
  return lwemmxa(threads, mutex, owner);
}

void lekpmxr(sltsctx* threads, sltsmx* mutex, sltstid* owner, ub1 taken) {
  lwemmxr(threads, mutex, owner, taken);
}
