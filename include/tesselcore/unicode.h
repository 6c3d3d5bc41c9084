/* The Unicode context, and what it knows about single code points.
 *
 *   lxuctx* context = lxuGetCtx(NULL, NULL, "AMERICAN_AMERICA.AL32UTF8");
 *   lxu4TstClass(context, 0x0416, LXU_CLASS_UPPER);        1
 *   lxu4CnvCase(context, 0x0416, LXU_CASE_LOWER);          0x0436
 *   lxuFreCtx(NULL, context);
 *
 * A code point may be given as its scalar value or, if it is supplementary, as its surrogate pair
 * with the high surrogate in the upper 16 bits. Results are scalar values. The functions that take
 * a const context only read it and its area, so threads may share one. The exceptions are the
 * failures that a function is said to report in the area: an output that is too small, and a lack
 * of memory or language data. unicode_text.h works on whole texts. */
#ifndef TESSELCORE_UNICODE_H
#define TESSELCORE_UNICODE_H

#include <tesselcore/normalization.h>

TESSEL_BEGIN_DECLS

/* A language handle that is bound to a global area and to the Unicode character database, by one of
 * the next functions. No other handle will do. */
typedef lxhnd lxuctx;

/* Makes a context, with an area of its own, for a NUL-terminated locale text; null or "" takes the
 * locale from the environment. Its memory comes from `memory`, language data through `data`; null
 * stands for the default table. Returns null if memory or the AL16UTF16 object is lacking. */
lxuctx* lxuGetCtx(lxlfn* memory, lxlfn* data, const char* locale);

/* Frees a context of lxuGetCtx, given the same `memory`, and returns 1. Returns 0 for any other. */
boolean lxuFreCtx(lxlfn* memory, lxuctx* context);

/* Makes the caller's handle a context on `glo`, in place, and returns it; there is nothing to free.
 * Returns null without an area, or if the AL16UTF16 object cannot be loaded. */
lxuctx* lxuCvtToCtx(lxhnd* handle, lxglo* glo);

/* lxhlinfo in UTF-16: writes at most `capacity` units, unterminated, and returns their number. Only
 * a text that is cut touches the area: its status becomes LX_STATUS_OUTPUT_TOO_SMALL. */
ub4 lxuGetTxtHnd(const lxuctx* context, lxuchar* out, ub4 capacity, ub4 item);

/* Bits of the mode of lxuModTxtHnd: the two options of lxhlmod. */
#define LXU_MODIFY_RESET 0x1u
#define LXU_MODIFY_FROM_LOCALE_TEXT 0x2u

/* lxhlmod and lxhlfind for `length` units of UTF-16, of which 100 bytes in the context's own
 * character set count. For a longer text lxuMatItemHnd sets that status too. */
boolean lxuModTxtHnd(lxuctx* context, const lxuchar* text, ub4 length, ub4 item, ub4 mode);
ub4 lxuMatItemHnd(const lxuctx* context, const lxuchar* text, ub4 length, ub4 first, ub4 last);

/* The two fields of a property word. */
#define LXU_CATEGORY(property) ((property)&0x3F)
#define LXU_WIDTH_CLASS(property) (((property) >> 6) & 0x3)

/* General categories, by their Unicode names. */
enum {
  LXU_CATEGORY_CN, /* unassigned; also the surrogates */
  LXU_CATEGORY_MN,
  LXU_CATEGORY_MC,
  LXU_CATEGORY_ME,
  LXU_CATEGORY_ND,
  LXU_CATEGORY_NL,
  LXU_CATEGORY_NO,
  LXU_CATEGORY_ZS,
  LXU_CATEGORY_ZL,
  LXU_CATEGORY_ZP,
  LXU_CATEGORY_CC,
  LXU_CATEGORY_CF,
  LXU_CATEGORY_CS,
  LXU_CATEGORY_CO,
  LXU_CATEGORY_LU,
  LXU_CATEGORY_LL,
  LXU_CATEGORY_LT,
  LXU_CATEGORY_LM,
  LXU_CATEGORY_LO,
  LXU_CATEGORY_PC,
  LXU_CATEGORY_PD,
  LXU_CATEGORY_PS,
  LXU_CATEGORY_PE,
  LXU_CATEGORY_PO,
  LXU_CATEGORY_SM,
  LXU_CATEGORY_SC,
  LXU_CATEGORY_SK,
  LXU_CATEGORY_SO,
  LXU_CATEGORY_PI,
  LXU_CATEGORY_PF
};

/* Display-width classes. */
enum {
  LXU_WIDTH_DEFAULT, /* one column; two for a CJK ideograph. Combining marks have it */
  LXU_WIDTH_NARROW,
  LXU_WIDTH_WIDE,
  LXU_WIDTH_AMBIGUOUS /* two columns in the East Asian languages, one in the others */
};

/* The property word; 0 for an unassigned or a surrogate code point. */
ub2 lxu4Property(const lxuctx* context, ub4 code_point);

/* Character classes. */
enum {
  LXU_CLASS_LETTER,
  LXU_CLASS_BASE_LETTER, /* a letter, but not a modifier letter */
  LXU_CLASS_LOWER,
  LXU_CLASS_UPPER,
  LXU_CLASS_TITLE,
  LXU_CLASS_LETTER_OR_NUMBER,
  LXU_CLASS_DIGIT,
  LXU_CLASS_HEX_DIGIT, /* in ASCII or full width */
  LXU_CLASS_CONTROL,   /* Zl, Zp, Cc, Cf */
  LXU_CLASS_PUNCTUATION,
  LXU_CLASS_SPACE,         /* Zs */
  LXU_CLASS_SEPARATOR,     /* Zs, Zl, Zp */
  LXU_CLASS_IDENTIFIER,    /* marks, decimal digits and letters */
  LXU_CLASS_GRAPHIC,       /* numbers, letters and punctuation */
  LXU_CLASS_PRINTABLE,     /* all but the categories C */
  LXU_CLASS_XML_CHARACTER, /* includes the surrogates, so that UTF-16 can be tested unit by unit */
  LXU_CLASS_XML_LETTER,
  LXU_CLASS_XML_SPACE,
  LXU_CLASS_XML_DIGIT,
  LXU_CLASS_XML_COMBINING,
  LXU_CLASS_XML_EXTENDER,
  LXU_CLASS_XML_NAME,
  LXU_CLASS_XML_NAME_START,
  LXU_CLASS_XML_PUBLIC_ID
};

/* 1 if the code point is in the class; 0 if not, or if there is no such class. */
boolean lxu4TstClass(const lxuctx* context, ub4 code_point, ub4 character_class);

/* Whether the code point has a compatibility decomposition and no canonical one. A supplementary
 * one is recognised only as a surrogate pair. */
boolean lxu4TstClsIsCompatibleChar(const lxuctx* context, ub4 code_point);

/* LXU_CLASS_XML_PUBLIC_ID, which needs no context. */
boolean lxu4TstClsXMLPubidChar0(ub4 code_point);

/* The canonical combining class; 0 for a starter. */
ub4 lxu4GCombiningClass(const lxuctx* context, ub4 code_point);

/* The whole-number value of a numeral; -1 if it has none, or none that the result can hold. */
sb4 lxu4GNumValue(const lxuctx* context, ub4 code_point);
sb8 lxu4GNumValue2(const lxuctx* context, ub4 code_point);

/* The number, 1 to 209, of the Unicode 6.0 block that holds a scalar value; 0 if none does. The
 * context is not read. */
enum { LXU_BLOCK_CJK_UNIFIED = 114, LXU_BLOCK_CJK_COMPATIBILITY = 143 };
#define LXU_BLOCK_INVALID 0xFFFFFFFFu /* above U+10FFFF */
ub4 lxu4GBlock(const lxuctx* context, ub4 code_point);

/* Case operations. */
#define LXU_CASE_LINGUISTIC 0x2u /* whole texts: by the rules of the context's sort */
#define LXU_CASE_LOWER 0x10u
#define LXU_CASE_UPPER 0x20u
#define LXU_CASE_TITLE 0x40u
#define LXU_CASE_FOLD 0x200u     /* lower case without accents */
#define LXU_CASE_CASELESS 0x400u /* whole texts: Unicode's full case folding */

/* The code point in another case, or itself. Only small letters have an upper case here, and only
 * capitals a lower case: "ǅ" (U+01C5) and the numeral U+2170 stay, which lxsCnvCase changes. */
ub4 lxu4CnvCase(const lxuctx* context, ub4 code_point, ub4 flags);

/* Writes at most `capacity` units of the full decomposition (mode: LX_DECOMPOSE_*) and returns the
 * units that it has, at most 20. A Hangul syllable that does not fit gives 0. */
#define LXU_DECOMPOSITION_OF_SURROGATE 0xFFFFFFFFu
#define LXU_DECOMPOSITION_NO_DATABASE 0xFFFFFFFEu
ub4 lxu4Decomposition(const lxuctx* context, lxuchar* out, ub4 capacity, ub4 code_point, ub4 mode);

/* The code point of a character literal: its low 8 bits. The context is not read. */
ub4 lxu4CvCplrChar(const lxuctx* context, ub4 character);

/* The code point of the first character of `text`, in the handle's own character set and after any
 * shift bytes. Except in AL16UTF16, the bytes that it takes are left in the area's lxlocbrd. UTF8
 * and UTFE write a supplementary character as two surrogates, and each is read by itself. Like the
 * next function, it does not serve the sets that escape sequences switch. */
ub4 lxu4GUb1AbstChar(const lxhnd* handle, const void* text);

/* Writes a scalar value in the handle's own character set, after a shift-out byte if it needs one,
 * and returns the bytes, at most 8. With a null `out` it only counts. A replacement character is
 * noted in the area's warning. */
ub4 lxu4PUb1AbstChar(const lxhnd* handle, void* out, ub4 code_point);

TESSEL_END_DECLS

#endif
