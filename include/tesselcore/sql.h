/* The character functions of a SQL engine, in every character set and under every collation. */
#ifndef TESSELCORE_SQL_H
#define TESSELCORE_SQL_H

#include <tesselcore/sql_conversion.h> /* UNISTR, ASCIISTR, and the test for a lossless conversion */
#include <tesselcore/sql_like.h>       /* LIKE */
#include <tesselcore/sql_regexp.h>     /* REGEXP_LIKE and the other REGEXP functions */
#include <tesselcore/sql_status.h>     /* what they all have in common */
#include <tesselcore/sql_string.h>     /* CHR, CONCAT, INSTR, SUBSTR, TRIM and the rest */

#endif
