#include <tesselcore/bit_vector.h>
#include <tesselcore/byte_string.h>
#include <tesselcore/environment.h>
#include <tesselcore/integer_text.h>
#include <tesselcore/obsolete.h>
#include <tesselcore/process.h>

#include <cstdlib>

// lcscpn() and lcsap() are aliases, in string_build.cpp.

void lcbvcp(ub1* target, const ub1* source, sb4 offset, sb4 count) {
  lbivncpy(target, source, offset, count);
}
void lcbvpk(ub1* bits, const ub1* bytes, sb4 count, sb4 mask) { lbivpk(bits, bytes, count, mask); }
void lcbvu(ub1* bytes, const ub1* bits, sb4 count, ub1 mask) { lbivupk(bytes, bits, count, mask); }
void lcbvo(ub1* target, const ub1* a, const ub1* b, ub4 count) { lbivor(target, a, b, count); }
void lcbvx(ub1* target, const ub1* a, const ub1* b, ub4 count) { lbivxor(target, a, b, count); }
int lcmcpp(const void* a, size_t a_length, const void* b, size_t b_length) {
  return lstcpad(a, a_length, b, b_length);
}
int lcmlcomp(const void* a, const void* b, size_t length) { return lstmclo(a, b, length); }
int lcslcomp(const char* a, const char* b) { return lstclo(a, b); }
size_t lcmsub(const void* text, size_t length, const void* pattern, size_t pattern_length) {
  return lstss(text, length, pattern, pattern_length);
}
void* lcmlo(void* target, const void* source, size_t length) {
  return lstmlo(target, source, length);
}
void* lcmup(void* target, const void* source, size_t length) {
  return lstmup(target, source, length);
}
char* lcspd(char* target, const char* source, size_t width, int pad) {
  return lstpad(target, source, width, pad);
}
char* lcsrj(char* target, const char* source, size_t width, int pad) {
  return lstrj(target, source, width, pad);
}
size_t lcmcps(const void* source, void* target, size_t length) {
  return lstcprs(source, target, length);
}
size_t lcmrtb(void* target, const void* source, size_t length) {
  return lstrtb(target, source, length);
}
char* lcscp(char* target, const char* source) { return lstcap(target, source); }
char* lcslo(char* target, const char* source) { return lstlo(target, source); }
char* lcsup(char* target, const char* source) { return lstup(target, source); }
size_t lcmcpr(void* target, size_t size, const void* source, size_t length, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              size_t* left) {
  return lstcpyr(target, size, source, length, pattern, pattern_length, replacement,
                 replacement_length, left);
}
size_t lcmrep(void* text, size_t length, size_t capacity, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              ub1** stop) {
  return lstrep(text, length, capacity, pattern, pattern_length, replacement, replacement_length,
                stop);
}
void* slcma2e(void* target, const void* source, size_t length) {
  return slsta2e(target, source, length);
}
void* slcme2a(void* target, const void* source, size_t length) {
  return slste2a(target, source, length);
}
void* slcswap(void* a, void* b, size_t length) { return slmeswap(a, b, length); }
ub4 ss_lmxd2e(void* buffer, size_t digits, size_t more_digits, double value) {
  return slcvd2e(buffer, digits, more_digits, value);
}
boolean slctbes(ub4* error, const char* name, size_t name_length, const char* value,
                size_t value_length) {
  return slzsetevar(error, name, name_length, value, value_length);
}
int slctbev(ub4* error, const char* name, size_t name_length, char* value, size_t size, ub4 flags) {
  return slzgetevar(error, name, name_length, value, size, flags);
}
void slcexit(ub4 status) { slzexit(status); }
int slrandom(ub4* seed) { return rand_r(seed); }
void lcunoop() {}
