/* Integers of 128 and 192 bits, and integers of 64 to 192 bits as text.
 *
 *   Sls24 a, b;
 *   ub4 error;
 *   char text[SLS24_TEXT_SIZE];
 *   Sls24FrTextErr(&a, "-100000000000000000000", 10, &error);
 *   Sls24ToText(Sls24Mul(&b, &a, &a), 'd', text);                 a 1 and forty zeros
 *
 * Values are passed by pointer. A function that makes one takes the place for it first and returns
 * that place, which may be an operand's. Arithmetic wraps around; tests give 1 or 0. Sls names read
 * a value as signed and Slu names as unsigned. */
#ifndef TESSELCORE_WIDE_INTEGER_H
#define TESSELCORE_WIDE_INTEGER_H

#include <tesselcore/unicode.h>

TESSEL_BEGIN_DECLS

/* Two's complement, the least significant word first. */
typedef struct Sls16 {
  ub8 words[2];
} Sls16;
typedef struct Sls24 {
  ub8 words[3];
} Sls24;
typedef Sls16 Slu16;
typedef Sls16 sb16;
typedef Sls24 Slu24;

TESSEL_STATIC_ASSERT(sizeof(Sls16) == 16 && sizeof(Sls24) == 24);

/* Constants, and functions that give their addresses. PMin is the negation of Max. */
extern const Sls16 Sls16ConstZero, Sls16ConstOne, Sls16ConstMinusOne;
extern const Sls16 Sls16ConstMax, Sls16ConstMin, Sls16ConstPMin;
extern const Sls24 Sls24ConstZero, Sls24ConstOne, Sls24ConstMinusOne;
extern const Sls24 Sls24ConstMax, Sls24ConstMin, Sls24ConstPMin;
const Sls16* Sls16GetConstZero(void);
const Sls16* Sls16GetConstOne(void);
const Sls16* Sls16GetConstMinusOne(void);
const Sls16* Sls16GetConstMax(void);
const Sls16* Sls16GetConstMin(void);
const Sls16* Sls16GetConstPMin(void);
const Sls24* Sls24GetConstZero(void);
const Sls24* Sls24GetConstOne(void);
const Sls24* Sls24GetConstMinusOne(void);
const Sls24* Sls24GetConstMax(void);
const Sls24* Sls24GetConstMin(void);
const Sls24* Sls24GetConstPMin(void);

/* From a magnitude, which is negated unless `sign` is 1. */
Sls16* Sls16pMake(Sls16* result, sb1 sign, ub8 high, ub8 low);
Sls24* Sls24pMake(Sls24* result, sb1 sign, ub8 top, ub8 middle, ub8 low);

/* From another width. Narrowing keeps the low words, whether or not the value fits. */
Sls16* Sls16pFrSb8(Sls16* result, sb8 value);
Sls16* Sls16pFrUb8(Sls16* result, ub8 value);
Sls24* Sls24pFrSb8(Sls24* result, sb8 value);
Sls24* Sls24pFrUb8(Sls24* result, ub8 value);
Sls24* Sls24pFrSb16(Sls24* result, const Sls16* value);
Sls16* Sls24pToSb16(Sls16* result, const Sls24* value);

/* Whether the value is zero, or fits the type named. */
boolean Sls16pIsZero(const Sls16* value);
boolean Sls16pIsSb8(const Sls16* value);
boolean Sls24pIsZero(const Sls24* value);
boolean Sls24pIsUb8(const Sls24* value);
boolean Sls24pIsSb8(const Sls24* value);
boolean Sls24pIsSb16(const Sls24* value);

/* Whether a is equal to, less than or greater than b. */
boolean Sls16pEqual(const Sls16* a, const Sls16* b);
boolean Sls16pLess(const Sls16* a, const Sls16* b);
boolean Sls16pGreater(const Sls16* a, const Sls16* b);
boolean Slu16pLess(const Slu16* a, const Slu16* b);
boolean Sls24pEqual(const Sls24* a, const Sls24* b);
boolean Sls24pLess(const Sls24* a, const Sls24* b);
boolean Sls24pGreater(const Sls24* a, const Sls24* b);
boolean Slu24pLess(const Slu24* a, const Slu24* b);
boolean Slu24pGreater(const Slu24* a, const Slu24* b);

/* a + b, a - b and a * b. The carry and the borrow are those of the unsigned operation. */
Sls16* Sls16pAdd(Sls16* result, const Sls16* a, const Sls16* b);
Sls16* Sls16pAddCarry(Sls16* result, const Sls16* a, const Sls16* b, ub4* carry);
Sls16* Sls16pSub(Sls16* result, const Sls16* a, const Sls16* b);
Sls16* Sls16pSubBorrow(Sls16* result, const Sls16* a, const Sls16* b, ub4* borrow);
Sls16* Sls16pMul(Sls16* result, const Sls16* a, const Sls16* b);
Sls24* Sls24pAdd(Sls24* result, const Sls24* a, const Sls24* b);
Sls24* Sls24pSub(Sls24* result, const Sls24* a, const Sls24* b);
Sls24* Sls24Mul(Sls24* result, const Sls24* a, const Sls24* b);

/* Add or subtract 1, or `amount`, in place. */
Sls16* Sls16Inc(Sls16* value);
Sls16* Sls16Dec(Sls16* value);
Sls16* Sls16IncSb8(Sls16* value, sb8 amount);
Sls16* Sls16DecSb8(Sls16* value, sb8 amount);
Sls24* Sls24Inc(Sls24* value);
Sls24* Sls24Dec(Sls24* value);
Sls24* Sls24IncSb8(Sls24* value, sb8 amount);
Sls24* Sls24DecSb8(Sls24* value, sb8 amount);

/* a / b, cut towards zero, and the remainder, which has the sign of a. Do not divide by zero: it
 * gives the quotient 0 and leaves a as the remainder. */
Sls16* Sls16Div(Sls16* quotient, const Sls16* a, const Sls16* b);
Sls16* Sls16Rem(Sls16* remainder, const Sls16* a, const Sls16* b);
void Sls16QuoRem(const Sls16* a, const Sls16* b, Sls16* quotient, Sls16* remainder);
void Slu16QuoRem(const Slu16* a, const Slu16* b, Slu16* quotient, Slu16* remainder);
Sls24* Sls24Div(Sls24* quotient, const Sls24* a, const Sls24* b);
Sls24* Sls24Rem(Sls24* remainder, const Sls24* a, const Sls24* b);
void Sls24QuoRem(const Sls24* a, const Sls24* b, Sls24* quotient, Sls24* remainder);
void Slu24QuoRem(const Slu24* a, const Slu24* b, Slu24* quotient, Slu24* remainder);

/* Shifts by `bits` modulo 256. Right brings in copies of the sign bit, the others zeros. */
Sls16* Sls16pLeft(Sls16* result, const Sls16* value, ub4 bits);
Sls16* Sls16pRight(Sls16* result, const Sls16* value, ub4 bits);
Sls16* Sls16pRightLogical(Sls16* result, const Sls16* value, ub4 bits);
Sls24* Sls24Left(Sls24* result, const Sls24* value, ub4 bits);
Sls24* Sls24Right(Sls24* result, const Sls24* value, ub4 bits);
Sls24* Sls24RightLogical(Sls24* result, const Sls24* value, ub4 bits);

/* Text.
 *
 * A format is 'x' or 'X' for hexadecimal, 'o' or 'O' for octal, and anything else for decimal. A
 * text is written as a minus sign if need be, the digits of the magnitude and a terminator.
 *
 * A base is 2 to 16, or 0 to take it from the text: "0x" is hexadecimal and "0" octal. A text that
 * is read may begin with white space and a sign. */

/* Characters that hold any text, its terminator included. */
enum { SLS8_TEXT_SIZE = 24, SLS16_TEXT_SIZE = 45, SLS24_TEXT_SIZE = 66 };

/* Write a value into room of the size above. */
void Sls16ToText(const Sls16* value, char format, char* out);
void Slu16ToText(const Slu16* value, char format, char* out);
void Sls24ToText(const Sls24* value, char format, char* out);
void Slu24ToText(const Slu24* value, char format, char* out);

/* `*error` is 0 if all of the text is a number that fits. Otherwise it is 1, and the result is the
 * value of the digits before the fault, or the nearest value that there is. */
Sls16* Sls16FrTextErr(Sls16* result, const char* text, ub1 base, ub4* error);
Slu16* Slu16FrTextErr(Slu16* result, const char* text, ub1 base, ub4* error);
Sls24* Sls24FrTextErr(Sls24* result, const char* text, ub1 base, ub4* error);
Slu24* Slu24FrTextErr(Slu24* result, const char* text, ub1 base, ub4* error);

/* The same, except that a text without digits is 0. The signed form reads as strtoull does: it
 * takes "0x" in base 16 too, and ignores what follows the digits. */
sb8 Sls8FrTextErr(const char* text, ub1 base, ub4* error);
ub8 Slu8FrTextErr(const char* text, ub1 base, ub4* error);

/* With a handle for AL16UTF16, texts are in that set; with any other, or none, in ASCII. The format
 * is the first character of a text. The readers are strtoll and strtoull, and give 0 for a bad base
 * and for a text in AL16UTF16 of more than 70 characters. */
void Sls8ToTextl(const lxhnd* handle, lxglo* glo, sb8 value, const void* format, void* out);
void Slu8ToTextl(const lxhnd* handle, lxglo* glo, ub8 value, const void* format, void* out);
sb8 Sls8FrTextl(const lxhnd* handle, const void* text, ub1 base, lxglo* glo);
ub8 Slu8FrTextl(const lxhnd* handle, const void* text, ub1 base, lxglo* glo);

/* The same in UTF-16. The writers return, and store in `*length`, the units with the terminator,
 * and then write one more zero unit: `out` needs SLS8_TEXT_SIZE + 1 units. The readers take the
 * first 78 characters, and give 0 without a context. */
ub4 Sls8ToTextu(const lxuctx* context, sb8 value, const lxuchar* format, lxuchar* out, ub4* length);
ub4 Slu8ToTextu(const lxuctx* context, ub8 value, const lxuchar* format, lxuchar* out, ub4* length);
sb8 Sls8FrTextu(const lxuctx* context, const lxuchar* text, ub1 base);
ub8 Slu8FrTextu(const lxuctx* context, const lxuchar* text, ub1 base);

/* Converts `length` bytes from the set of one handle to that of another, and adds two zero bytes.
 * Returns the bytes without them; 0 if a set is missing or they do not fit `size`. */
size_t Sls8UtfConv(const lxhnd* from, const void* text, size_t length, const lxhnd* to, void* out,
                   size_t size);

TESSEL_END_DECLS

#endif
