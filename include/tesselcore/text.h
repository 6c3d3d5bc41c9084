/* Text in any character set: the whole family in one include.
 *
 *   text_flags.h       the flag word, and the conventions that all operations share
 *   text_character.h   one character of a character set: class, width, case, Unicode value
 *   text_cursor.h      the cursor that walks a text, and the operations on its current character
 *   text_string.h      counting, copying, padding, searching, replacing
 *   text_case.h        case conversion and folding
 *   text_numeral.h     integers as digits, Roman numerals and words
 *   text_validation.h  validation, diagnostics, string preparation
 */
#ifndef TESSELCORE_TEXT_H
#define TESSELCORE_TEXT_H

#include <tesselcore/text_case.h>
#include <tesselcore/text_character.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_flags.h>
#include <tesselcore/text_numeral.h>
#include <tesselcore/text_string.h>
#include <tesselcore/text_validation.h>

#endif
