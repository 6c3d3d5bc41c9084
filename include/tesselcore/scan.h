/* Formatted input, in the manner of scanf().
 *
 * A conversion is "%", an optional "*" (read, but do not store), an optional width above 0, at most
 * one size letter, and one of:
 *   d u o x X b i   an integer: decimal, octal, hexadecimal, binary, or by its prefix. It is stored
 *                   in 32 bits, or in 16 after h and 64 after l
 *   p               a hexadecimal integer, stored in 64 bits
 *   e E f g G       a decimal number: a float, a double after l, a long double after L
 *   c               `width` characters (1 by default), not terminated
 *   s               characters up to white space (65535 by default), terminated
 *   [set] [^set]    characters in or outside a set, with ranges, terminated
 *   n               nothing: stores the number of characters read so far
 * A number has at most 512 characters. Unlike in scanf(), a character that fails to match an
 * ordinary character of the format, or the first of a set, is consumed.
 *
 * The result is the number of values stored, or -1 when the input ended before any conversion. */
#ifndef TESSELCORE_SCAN_H
#define TESSELCORE_SCAN_H

#include <stdarg.h>
#include <stdio.h>
#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* Reads a stream. An empty format gives 0. */
int slmxdoscan(FILE* stream, const char* format, va_list arguments);

/* Reads a terminated text. An empty format gives -1. */
int slstscanf(const char* text, const char* format, ...);

TESSEL_END_DECLS

#endif
