/* The program of a compiled regular expression: a nondeterministic automaton, as a string of bytes
 * that means the same wherever it is copied. lxregdumppat prints that of "a*b" as
 *
 *   (0) a -> 0 | b -> 1
 *   (1) 1
 *
 * It holds the arcs of state 0, in order of preference, then those of state 1, and so on. Fields of
 * two bytes are little-endian and need no alignment.
 *
 *   arc                opcode (1), flags (1), target state (2), marker (2), length (2), argument
 *   list entry         kind (1), unused (1), first length (2), second length (2; a range only),
 *                      first text, second text
 *   interval argument  counter (2), lower bound (2; not a reset), upper bound (2; {m,n} only)
 *   group argument     group number (2) */
#ifndef TESSELCORE_REGEX_PROGRAM_H
#define TESSELCORE_REGEX_PROGRAM_H

#include <tesselcore/regex.h>

enum {
  LXREG_OP_ACCEPT = 1,
  LXREG_OP_LITERAL = 2,
  LXREG_OP_ANY = 5,
  LXREG_OP_LIST = 6,
  LXREG_OP_START_ANCHOR = 7,
  LXREG_OP_END_ANCHOR = 8,
  LXREG_OP_BACK_REFERENCE = 9, /* the flags are the group's number */
  LXREG_OP_INTERVAL = 10,
  LXREG_OP_GROUP = 11
};

/* The flags of an arc, by its opcode. Those of ^ and $ are 0. */
enum { LXREG_LIST_NEGATED = 1 };
enum {
  LXREG_ANCHOR_SUBJECT_START = 1, /* \A */
  LXREG_ANCHOR_LAST_LINE_END = 2, /* \Z */
  LXREG_ANCHOR_SUBJECT_END = 4    /* \z */
};
enum {
  LXREG_INTERVAL_RESET = 1,
  LXREG_INTERVAL_EXACTLY = 2,
  LXREG_INTERVAL_AT_LEAST = 4,
  LXREG_INTERVAL_BETWEEN = 8,
  LXREG_INTERVAL_LAZY = 16
};
enum { LXREG_GROUP_OPENS = 1, LXREG_GROUP_CLOSES = 2 };

/* Markers: whether another arc of the same state follows. */
enum { LXREG_ARC_MORE = 3, LXREG_ARC_LAST = 4 };

enum {
  LXREG_ENTRY_CHARACTER = 1, /* or collating element */
  LXREG_ENTRY_RANGE = 2,
  LXREG_ENTRY_ALNUM = 4,
  LXREG_ENTRY_ALPHA = 5,
  LXREG_ENTRY_BLANK = 6,
  LXREG_ENTRY_CNTRL = 7,
  LXREG_ENTRY_DIGIT = 8,
  LXREG_ENTRY_GRAPH = 9,
  LXREG_ENTRY_LOWER = 10,
  LXREG_ENTRY_PRINT = 11,
  LXREG_ENTRY_PUNCT = 12,
  LXREG_ENTRY_SPACE = 13,
  LXREG_ENTRY_UPPER = 14,
  LXREG_ENTRY_XDIGIT = 15,
  LXREG_ENTRY_EQUIVALENCE = 16
};

TESSEL_BEGIN_DECLS

/* Prints the program to standard output, one state a line. */
void lxregdumppat(const lxregex* regex);

/* The accessors: lxregserg... get and lxregsers... set. None checks its arguments. */

/* An arc's opcode, flags, target state and argument length. */
ub4 lxregsergop(const ub1* arc);
void lxregsersop(ub1* arc, ub4 opcode);
ub4 lxregsergfl(const ub1* arc);
void lxregsersfl(ub1* arc, ub4 flags);
ub4 lxregsergst(const ub1* arc);
void lxregsersst(ub1* arc, ub4 state);
ub4 lxregsergln(const ub1* arc);
void lxregsersln(ub1* arc, ub4 length);

/* Its argument. Setting it does not set the length. */
ub1* lxregsergar(const ub1* arc);
void lxregsersar(ub1* arc, const void* argument, size_t length);

/* The next arc of the same state, or NULL. Setting the marker returns the arc's end, as lxregsergem
 * does. */
ub1* lxregsergmv(const ub1* arc);
ub1* lxregsersmv(ub1* arc, ub4 marker);
ub1* lxregsergem(const ub1* arc);

/* The lengths and texts of a list entry. Set the kind and the first length before the texts. A
 * class has no first text: NULL. */
ub4 lxregserglstln1(const ub1* entry);
void lxregserslstln1(ub1* entry, ub4 length);
ub4 lxregserglstln2(const ub1* entry);
void lxregserslstln2(ub1* entry, ub4 length);
ub1* lxregserglstar1(const ub1* entry);
void lxregserslstar1(ub1* entry, const void* text, size_t length);
ub1* lxregserglstar2(const ub1* entry);
void lxregserslstar2(ub1* entry, const void* text, size_t length);

/* The next entry, or NULL when that would be at `end`. */
ub1* lxregserglstnx(const ub1* entry, const ub1* end);

/* The counter and the bounds in an interval's argument. lxregsersintlen sets the length of the arc
 * from its flags. */
ub4 lxregsergintc(const ub1* argument);
void lxregsersintc(ub1* argument, ub4 counter);
ub4 lxregsergintl(const ub1* argument);
void lxregsersintl(ub1* argument, ub4 lower);
ub4 lxregsergintu(const ub1* argument);
void lxregsersintu(ub1* argument, ub4 upper);
void lxregsersintlen(ub1* arc);

/* The number in a group's argument. lxregserssbxln sets the length of the arc. */
ub4 lxregsergsubx(const ub1* argument);
void lxregserssubx(ub1* argument, ub4 group);
void lxregserssbxln(ub1* arc);

TESSEL_END_DECLS

#endif
