/* A table-driven LALR(1) parser for any grammar whose tables were generated for it.
 *
 *   pzctx7* parse = allocate_zeroed(sizeof *parse);
 *   describe_grammar(parse);                     // the fields marked "grammar" and "caller"
 *   if (setjmp(frame.jump) == 0) {
 *     lemptfs(errors->frames, &frame);
 *     pz5ckcallb7(parse, &callbacks);
 *     pz5strt7(parse, user, &result, 0, &value);
 *   }
 *   lemptfr(errors->frames, &frame);
 *   pz5ctxfr7(parse);
 *
 * Each token is first tried without running any rule; only if it can be shifted are the rules run.
 * After the first syntax error no rule runs again, though the parse may recover and report more.
 *
 * The start rule, whose left side is the accept nonterminal, ends in the end token. The state after
 * that token accepts the parse: it has PZ_NO_BASE, and the start rule as its default action.
 *
 * The driver does not return from a fatal error: bad callbacks, no memory, or more than 32,768
 * symbols on the stack or steps for one token. It sets the context's status to -1 and throws
 * PZ_ERROR_FATAL to the error context's frame; without a frame it aborts the process.
 *
 * There are two interfaces. Names with a 7 serve grammars of version 2 and above; the others serve
 * version 1, and have no error token, no stack patch and no dumps in the trace. */
#ifndef TESSELCORE_PARSE_DRIVER_H
#define TESSELCORE_PARSE_DRIVER_H

#include <tesselcore/errors.h>
#include <tesselcore/formatter.h>
#include <tesselcore/messages.h>

/* ---- Tokens and the stack ---- */

/* The semantic value that follows a pztoken or a pzentry. */
#define PZ_VALUE(record) ((void*)((record) + 1))

/* The token source makes and frees these. It names tokens by its own codes, which the token map
 * translates to the grammar's numbers. */
typedef struct pztoken {
  sb2 code;
  /* The token source's. In the driver's own tokens they are 0, but for an empty `text`. */
  ub2 short_word;
  ub4 long_word;
  const char* text;
  void* words[2];
  sb2 references; /* whoever takes it to 0 releases the token */
} pztoken;

/* The grammar's numbers of the two tokens that every grammar has. */
enum { PZ_TOKEN_END = 1, PZ_TOKEN_ERROR = 2 };

/* Requests to the token source. */
enum {
  PZ_REQUEST_NEXT = 1,      /* pushed-back tokens come first, the last pushed first */
  PZ_REQUEST_PUSH_BACK = 2, /* the token is the source's again, also if the parse ends */
  PZ_REQUEST_RELEASE = 4,
  PZ_REQUEST_COPY = 8 /* a new token with the fields, but not the value, of the given one */
};

typedef struct pzentry {
  ub2 state;
  ub2 symbol;     /* a shifted token's code, or a nonterminal */
  pztoken* token; /* holds a reference; NULL after a syntax error */
  ub1 saved;      /* a trial has overwritten the entry, and the save area has its former content */
  size_t origin;  /* in the save area: the index that the entry was copied from */
} pzentry;

enum { PZ_ACTION_ERROR = 0, PZ_ACTION_ACCEPT = 1, PZ_ACTION_SHIFT = 2, PZ_ACTION_REDUCE = 3 };

typedef struct pzaction {
  ub2 kind;
  ub2 value; /* the state or the rule */
} pzaction;

TESSEL_STATIC_ASSERT(sizeof(pztoken) == 40);
TESSEL_STATIC_ASSERT(sizeof(pzentry) == 32);

/* ---- Messages ---- */

/* The error that the driver throws. */
enum { PZ_ERROR_FATAL = 108 };

/* What the error handler is told, plus the message base. The arguments are message numbers: the
 * token-name base plus a token's number. */
enum {
  PZ_MESSAGE_EXPECTED = 101, /* the offending token, and then those that were expected */
  PZ_MESSAGE_INSERTED = 102, /* the new token, the offending token */
  PZ_MESSAGE_DELETED = 103,  /* the offending token */
  PZ_MESSAGE_REPLACED = 104, /* the new token, the offending token */
  PZ_MESSAGE_NO_TOKEN_SOURCE = 105,
  PZ_MESSAGE_GAVE_UP = 109 /* the offending token */
};

/* The severity of PZ_MESSAGE_EXPECTED in a pzctx7 without recovery. All others are 0. */
enum { PZ_SEVERITY_FINAL = 4 };

/* What the trace function is told, plus the message base; with the arguments. */
enum {
  PZ_TRACE_REDUCE = 0, /* the rule's text, the next state */
  PZ_TRACE_SHIFT = 1,  /* the token's name, the next state */
  PZ_TRACE_ACCEPT = 2,
  PZ_TRACE_ERROR = 3,
  PZ_TRACE_OTHER = 4,   /* repairs by single tokens begin */
  PZ_TRACE_READ = 5,    /* the token's name */
  PZ_TRACE_KEYWORD = 6, /* the top state */
  PZ_TRACE_TOKEN = 7,   /* the name of the substitute, or of the token that may be deleted */
  PZ_TRACE_RECOVERY = 10,
  PZ_TRACE_INSERTED = 11, /* the token's name */
  PZ_TRACE_REPAIR_FAILED = 12,
  PZ_TRACE_NONTERMINALS = 13,
  PZ_TRACE_REPAIRED = 14,
  PZ_TRACE_NONTERMINAL_FAILED = 15,
  PZ_TRACE_DELETION_FAILED = 17,
  PZ_TRACE_REPLACEMENTS = 18,
  PZ_TRACE_REPLACED = 19, /* the new token's name */
  PZ_TRACE_REPLACEMENT_FAILED = 20,
  PZ_TRACE_DROP = 21,
  PZ_TRACE_DROP_FAILED = 22,
  PZ_TRACE_RECOVERY_FAILED = 23,
  PZ_TRACE_DISCARDED = 27,     /* the token's name */
  PZ_TRACE_POPPED = 28,        /* the state */
  PZ_TRACE_ERROR_STATE = 29,   /* the error token's name, the state that takes it */
  PZ_TRACE_ERROR_SHIFTED = 31, /* the same, with the new top state */
  PZ_TRACE_RECOVERED = 32,
  PZ_TRACE_ACTIONS = 33, /* the steps for the current token, as a text */
  PZ_TRACE_STACK = 34    /* the stack's states, as a text */
};

enum { PZ_ARGUMENT_INTEGER = 0, PZ_ARGUMENT_TEXT = 1, PZ_ARGUMENT_MESSAGE = 2 };

typedef struct pzargument {
  ub4 kind;
  union {
    ub4 number;
    const char* text;
  } value;
} pzargument;

/* Its receiver owns it, may keep it beyond the parse, and frees it with pz7arlfr(). */
typedef struct pzmessage {
  void* context;
  ub2 number;
  ub2 count;
  __extension__ pzargument arguments[0];
} pzmessage;

TESSEL_STATIC_ASSERT(sizeof(pzargument) == 16);
TESSEL_STATIC_ASSERT(sizeof(pzmessage) == 16);

/* ---- The caller's callbacks ---- */

typedef pztoken* (*pzsource)(void* user, ub4 request, pztoken* token);
typedef void* (*pzallocate)(void* user, size_t size);
typedef void* (*pzreallocate)(void* user, void* block, size_t size);
typedef void (*pzfree)(void* user, void* block);
/* `token` may be NULL, and is good only during the call. */
typedef void (*pzreceiver)(void* user, ub2 number, ub4 severity, pztoken* token,
                           pzmessage* message);
/* Non-zero: a token that does not fit is tried again with the substitute's code. The end is no
 * keyword: a parse would never see it. */
typedef ub1 (*pzkeyword)(void* user, sb2 code);

/* The stack patch takes back a `trigger` token, among the last two (or three) read, that led into
 * an error. The stack is cut to the highest state that has an action for `probe`, and the token is
 * read again as `replacement`. Errors at a `replacement` or an `excluded` token are not patched.
 * If no state has such an action, a current trigger is read as `replacement` where `fallback` is
 * expected. The function stores the five codes; it is asked, with a `request` of 0, until `probe`
 * is not 0. A `trigger` that is the end, or the same as `replacement`, may be patched for ever. */
typedef void (*pzpatch)(void* user, ub4 request, sb2* probe, sb2* replacement, sb2* trigger,
                        sb2* excluded, sb2* fallback);

typedef struct pzcallbacks {
  pzsource source;
  /* All three or none; then memory comes from the top heap of the program context. */
  pzallocate allocate;
  pzreallocate reallocate;
  pzfree release;
  pzreceiver trace; /* needed when the context's `tracing` is set */
  /* With `tracing` also told of a token that is accepted in the end, as a keyword for instance. */
  pzreceiver on_error;
  pzkeyword is_keyword; /* may be NULL */
} pzcallbacks;

typedef struct pzcallbacks7 {
  pzcallbacks common;
  void* use_error_token; /* not NULL: recover through the grammar's error token first */
  pzpatch patch;         /* read from version 3 on; may be NULL */
} pzcallbacks7;

TESSEL_STATIC_ASSERT(sizeof(pzcallbacks) == 56);
TESSEL_STATIC_ASSERT(sizeof(pzcallbacks7) == 72);

/* ---- The grammar ---- */

/* Runs a rule on a pzctx7 or a pzctx. It puts the rule's value into `pushed_value`; pops the
 * right-hand side, dropping a reference of each token but the first (and clearing `current_token`
 * if that is released); and pushes the state of pz5goto7() with the value and the first token. An
 * empty rule takes another reference of the token below. To stop, it sets PZ_MODE_STOPPED. */
typedef void (*pzreduce)(void* context, ub2 rule, pztoken* current_token);
typedef void* (*pzcopy)(void* target, const void* source);

/* In a table of bases: no packed entries. */
#define PZ_NO_BASE (-32768)

/* The action of a state on a token is packed[i], where i = action_bases[state] + token, if
 * check[i] is that token: a state to shift to, or a rule negated. The state that follows a
 * nonterminal is packed[i], where i = goto_bases[nonterminal] + state, if check[i] is that state.
 * The driver trusts the tables, and that every code of the token source is in the map. */
typedef struct pztables {
  const sb2* default_actions; /* by state: a rule, or 0 for an error */
  const sb2* default_gotos;   /* by nonterminal: a state, or -1 */
  const sb2* action_bases;
  const sb2* goto_bases;
  const sb2* packed;
  const sb2* check;
  const ub2* left_sides;    /* by rule */
  const sb2* right_lengths; /* by rule */
  const void* unused1[3];
  const sb2* token_map;   /* a code's number */
  const sb2* token_codes; /* a number's code */
  const void* unused2[3];
  const char* const* rule_texts;  /* for the trace */
  const char* const* token_names; /* for the trace */
  const pzreduce* reductions;     /* not read */
  const void* unused3;
} pztables;

TESSEL_STATIC_ASSERT(sizeof(pztables) == 160);

/* ---- Contexts ---- */

enum { PZ_MODE_RUNNING = 1, PZ_MODE_ACCEPTED = 2, PZ_MODE_STOPPED = 4, PZ_MODE_FINISHED = 32 };
enum { PZ_PHASE_UNDECIDED = 0, PZ_PHASE_SINGLE_TOKENS = 1, PZ_PHASE_ERROR_TOKEN = 2 };
enum { PZ_RESULT_ACCEPTED = 0, PZ_RESULT_SYNTAX_ERROR = 1, PZ_RESULT_WRONG_VERSION = 2 };

/* How both contexts begin. Fields without a mark are the driver's. */
typedef struct pzcore {
  ub4 version;           /* grammar */
  lpmctx* program;       /* grammar */
  lemctx* errors;        /* caller */
  lemfacility* facility; /* caller; freed with the context */
  ub8 reserved;
  void* user; /* grammar: the first argument of the callbacks */
  void* stack;
  void* save_area;
  pzaction* actions;
  sb2 top; /* -1: the stack is empty */
  sb2 save_count;
  sb2 action_count;
  ub2 capacity;
  sb2 accept_nonterminal; /* grammar */
  ub2 trial_base;
  /* The rest is the grammar's. */
  ub2 entry_size; /* sizeof(pzentry) and the value, a multiple of 8 */
  ub2 message_base;
  ub2 token_name_base;
  ub2 last_token_name; /* not read */
  size_t value_size;
  size_t context_size; /* not read */
  ub2 nonterminal_count;
  ub2 highest_token;
  size_t size_word;   /* not read */
  ub4* expected_mask; /* a bit for each token; allocated like the context, and freed with it */
} pzcore;

/* Entry `index` of the stack of a pzcore. */
#define PZ_ENTRY(core, index) \
  ((pzentry*)((char*)(core)->stack + (size_t)(index) * (core)->entry_size))

/* A context starts zeroed, in memory from the callbacks' allocator or the top heap. */
typedef struct pzctx7 {
  pzcore core;
  sb2 last_packed; /* grammar: the highest index of `packed` and `check` */
  ub2 mask_words;  /* grammar */
  ub1 recovery;    /* grammar: try to repair syntax errors */
  ub1 tracing;     /* caller */
  ub1 had_error;
  sb1 quiet_pushes; /* errors are not reported until so many more pushes */
  ub1 in_trial;
  ub1 mode;       /* grammar: PZ_MODE_RUNNING */
  sb2 substitute; /* caller: a code, for `is_keyword` */
  sb2 status;
  sb1 recovery_phase;
  ub2 outstanding_messages;
  pztoken* current_token;
  pztables tables; /* grammar */
  pzsource source;
  void* use_error_token;
  pzreduce reduce; /* grammar */
  pzkeyword is_keyword;
  pzreceiver trace;
  pzreceiver on_error;
  pzallocate allocate;
  pzreallocate reallocate;
  pzfree release;
  void* pushed_value;
  void* result_value;
  pzcopy copy_value; /* grammar */
  pzcopy copy_entry; /* grammar: with its value */
  pzpatch patch;
  pztoken* previous_token; /* from version 3 on: copies of the last two tokens */
  pztoken* earlier_token;
  ub1 patched;
  ub1 deep_patch; /* grammar: the stack patch may take back two tokens */
} pzctx7;

typedef struct pzctx {
  pzcore core;
  sb2 last_packed;
  ub2 mask_words;
  ub1 recovery;
  ub1 tracing;
  ub1 had_error;
  ub1 in_trial;
  ub1 mode;
  sb2 substitute;
  sb2 status;
  ub2 outstanding_messages;
  pztoken* current_token;
  pztables tables;
  pzsource source;
  pzreduce reduce;
  pzkeyword is_keyword;
  pzreceiver trace;
  pzreceiver on_error;
  pzallocate allocate;
  pzreallocate reallocate;
  pzfree release;
  void* pushed_value;
  void* result_value;
  pzcopy copy_value;
  pzcopy copy_entry;
} pzctx;

TESSEL_STATIC_ASSERT(sizeof(pzcore) == 136);
TESSEL_STATIC_ASSERT(sizeof(pzctx7) == 464);
TESSEL_STATIC_ASSERT(sizeof(pzctx) == 416);

TESSEL_BEGIN_DECLS

/* Copy the callbacks into the context. One that is needed and missing is a fatal error. */
void pz5ckcallb7(pzctx7* context, const pzcallbacks7* callbacks);
void pz5ckcallb(pzctx* context, const pzcallbacks* callbacks);

/* Parse, once a context, and store a PZ_RESULT_*. `user` is the context's. With `single_step` they
 * stop after the first token. On acceptance `value` receives that of the top of the stack. */
void pz5strt7(pzctx7* context, void* user, sb1* result, sb1 single_step, void* value);
void pz5strt(pzctx* context, void* user, sb1* result, sb1 single_step, void* value);

/* Push an entry, which takes over a reference of `token`. `value` and `token` may be NULL. The
 * stack may move. */
void pz5spus7(pzctx7* context, ub2 state, ub2 symbol, const void* value, pztoken* token);
void pz5spus(pzctx* context, ub2 state, ub2 symbol, const void* value, pztoken* token);

/* The state that follows `state` and a nonterminal, or -1. */
sb2 pz5goto7(const pzctx7* context, ub2 state, ub2 nonterminal);
sb2 pz5goto(const pzctx* context, ub2 state, ub2 nonterminal);

/* Release the parse's tokens and memory, also after a throw. The facility and the context itself
 * go with the last message. */
void pz5ctxfr7(pzctx7* context);
void pz5ctxfr(pzctx* context);

/* The number of a message's arguments. */
ub2 pz7arlgc(const pzmessage* message);
ub2 pz5arlgc(const pzmessage* message);

/* Give the kind of argument `index`, counted from 0. For a text they give its length and copy it
 * with its terminator; for a message number, 4 and a ub4. Return 0, or 1 when there is no such
 * argument or it does not fit `size` bytes. */
ub2 pz7arlge(const pzmessage* message, ub2 index, ub4* kind, size_t* length, void* buffer,
             size_t size);
ub2 pz5arlge(const pzmessage* message, ub2 index, ub4* kind, size_t* length, void* buffer,
             size_t size);

/* The arguments as a list for lsfpd(), which the caller frees with lsfdrm(); NULL without memory.
 * Message numbers become their texts in `texts`. Of more than 30, the 30th is "...". */
lsfdlist* pz7arlcl(const pzmessage* message, lmshnd* texts, lsfctx* formatter);
lsfdlist* pz5arlcl(const pzmessage* message, lmshnd* texts, lsfctx* formatter);

/* Free a message of a pzctx7, and of a pzctx. */
void pz7arlfr(pzmessage* message);
void pz5arlfr(pzmessage* message);

TESSEL_END_DECLS

#endif
