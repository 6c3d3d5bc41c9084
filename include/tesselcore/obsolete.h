/* Older names, kept for programs that were built against them. Each does just what the function
 * named above it does. */
#ifndef TESSELCORE_OBSOLETE_H
#define TESSELCORE_OBSOLETE_H

#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* lbivncpy() */
void lcbvcp(ub1* target, const ub1* source, sb4 offset, sb4 count);
/* lbivpk() */
void lcbvpk(ub1* bits, const ub1* bytes, sb4 count, sb4 mask);
/* lbivupk() */
void lcbvu(ub1* bytes, const ub1* bits, sb4 count, ub1 mask);
/* lbivor() */
void lcbvo(ub1* target, const ub1* a, const ub1* b, ub4 count);
/* lbivxor() */
void lcbvx(ub1* target, const ub1* a, const ub1* b, ub4 count);
/* lstcpad() */
int lcmcpp(const void* a, size_t a_length, const void* b, size_t b_length);
/* lstmclo() */
int lcmlcomp(const void* a, const void* b, size_t length);
/* lstclo() */
int lcslcomp(const char* a, const char* b);
/* lstss() */
size_t lcmsub(const void* text, size_t length, const void* pattern, size_t pattern_length);
/* lstmlo() */
void* lcmlo(void* target, const void* source, size_t length);
/* lstmup() */
void* lcmup(void* target, const void* source, size_t length);
/* lstpad() */
char* lcspd(char* target, const char* source, size_t width, int pad);
/* lstrj() */
char* lcsrj(char* target, const char* source, size_t width, int pad);
/* lstcprs() */
size_t lcmcps(const void* source, void* target, size_t length);
/* lstrtb() */
size_t lcmrtb(void* target, const void* source, size_t length);
/* lstcap() */
char* lcscp(char* target, const char* source);
/* lstlo() */
char* lcslo(char* target, const char* source);
/* lstup() */
char* lcsup(char* target, const char* source);
/* lstcpyr() */
size_t lcmcpr(void* target, size_t size, const void* source, size_t length, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              size_t* left);
/* lstrep() */
size_t lcmrep(void* text, size_t length, size_t capacity, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              ub1** stop);
/* lstcpn() */
char* lcscpn(char* target, ...);
/* lstap() */
void lcsap(char** cursor, const char* end, ...);
/* slsta2e() */
void* slcma2e(void* target, const void* source, size_t length);
/* slste2a() */
void* slcme2a(void* target, const void* source, size_t length);
/* slmeswap() */
void* slcswap(void* a, void* b, size_t length);
/* slcvd2e() */
ub4 ss_lmxd2e(void* buffer, size_t digits, size_t more_digits, double value);
/* slzsetevar() */
boolean slctbes(ub4* error, const char* name, size_t name_length, const char* value,
                size_t value_length);
/* slzgetevar() */
int slctbev(ub4* error, const char* name, size_t name_length, char* value, size_t size, ub4 flags);
/* slzexit() */
TESSEL_NORETURN void slcexit(ub4 status);
/* rand_r() */
int slrandom(ub4* seed);

/* Does nothing. */
void lcunoop(void);

TESSEL_END_DECLS

#endif
