/* The scalar types and the macros that every public header uses. */
#ifndef TESSELCORE_TYPES_H
#define TESSELCORE_TYPES_H

#include <stddef.h>
#include <stdint.h>

/* What is declared between these two has C linkage and is exported by the library. */
#ifdef __cplusplus
#define TESSEL_BEGIN_DECLS _Pragma("GCC visibility push(default)") extern "C" {
#define TESSEL_END_DECLS \
  }                      \
  _Pragma("GCC visibility pop")
#else
#define TESSEL_BEGIN_DECLS _Pragma("GCC visibility push(default)")
#define TESSEL_END_DECLS _Pragma("GCC visibility pop")
#endif

/* Pins a record's size or a field's offset: TESSEL_STATIC_ASSERT(sizeof(lxhnd) == 568); */
#ifdef __cplusplus
#define TESSEL_STATIC_ASSERT(condition) static_assert(condition, #condition)
#else
#define TESSEL_STATIC_ASSERT(condition) __extension__ _Static_assert(condition, #condition)
#endif

/* Marks a function that leaves by a long jump or ends the thread or the process. */
#define TESSEL_NORETURN __attribute__((__noreturn__))

/* Unsigned and signed integers of 1, 2, 4 and 8 bytes. */
typedef uint8_t ub1;
typedef uint16_t ub2;
typedef uint32_t ub4;
typedef uint64_t ub8;
typedef int8_t sb1;
typedef int16_t sb2;
typedef int32_t sb4;
typedef int64_t sb8;

/* The machine's integers. */
typedef int sword;
typedef unsigned int uword;

/* 0 is false; anything else is true. */
typedef int boolean;

/* A UTF-16 unit. */
typedef ub2 lxuchar;

/* A Unicode value: a code point of the Basic Multilingual Plane, or a surrogate pair with the high
 * surrogate in the upper 16 bits (U+10000 is 0xD800DC00). */
typedef ub4 lxu4char;

/* A wide character: the bytes of one character of a character set, read as a big-endian number. */
typedef ub4 lxwchar;

#endif
