/* What the processor offers, and the switches of the routines that have faster forms.
 *
 *   LarchAnswer answer;
 *   boolean fast = larch_query(LARCH_SSE42, &answer) == 0 && answer.value == 1;
 *
 * The first query looks at the processor, and leaves out the features named in the setting
 * DISABLE_LARCH_FEATURES. A control string, "core.lnx.add=off, other=on", switches families of
 * routines by name; a family that it does not name is on. */
#ifndef TESSELCORE_PROCESSOR_H
#define TESSELCORE_PROCESSOR_H

#include <tesselcore/types.h>

/* Query codes. Sizes are in bytes, and 0 when the processor does not tell. */
enum {
  LARCH_POPCNT = 1,
  LARCH_L1_INSTRUCTION_CACHE_SIZE = 5,
  LARCH_L1_DATA_CACHE_SIZE = 6,
  LARCH_L2_CACHE_SIZE = 7,
  LARCH_L3_CACHE_SIZE = 8,
  LARCH_PAGE_SIZE = 9,
  LARCH_SSE42 = 258,
  LARCH_AVX = 259,
  LARCH_SSSE3 = 260,
  LARCH_SSE3 = 261,
  LARCH_SSE41 = 262,
  LARCH_AES = 263,
  LARCH_SSE = 264,
  LARCH_SSE2 = 265,
  LARCH_RDRAND = 266,
  LARCH_AVX2 = 267,
  LARCH_BMI = 268 /* BMI1 or BMI2 */
};

enum { LARCH_MISSING_ARGUMENT = -2, LARCH_UNKNOWN_CODE = -4 };

enum { LARCH_KIND_FEATURE = 0, LARCH_KIND_NUMBER = 1 };

typedef struct LarchAnswer {
  ub4 kind;
  ub4 value; /* of a feature, 1 or 0 */
} LarchAnswer;

/* A family's state, and the results of the control calls. */
enum { LARCH_STATE_OFF = 1, LARCH_STATE_ON = 2, LARCH_STATE_OTHER = 3 };
enum {
  LARCH_CONTROL_NO_MEMORY = 1,
  LARCH_CONTROL_BAD_ARGUMENT = 2,
  LARCH_CONTROL_NOT_REGISTERED = 3,
  LARCH_CONTROL_SYNTAX = 4
};

/* Hears of each change of a family's state. `value` is empty but for LARCH_STATE_OTHER; a value of
 * more than 10 characters is not passed on. It runs under a lock, so it must not make control calls
 * or leave by a jump. */
typedef void (*LarchNotify)(ub4 state, const char* value);

TESSEL_BEGIN_DECLS

/* Fill `answer` and return 0, or return one of the two codes above. They are one function. */
int larch_query(ub4 code, LarchAnswer* answer);
int slarch_query(ub4 code, LarchAnswer* answer);

/* Looks at the processor and the setting, as the first query does. Returns 1. */
int slarch_osd_init(void);

/* Clears the bit of each feature in `names`, which blanks or commas separate: popcnt 0x1, sse42
 * 0x2, avx 0x4, ssse3 0x8, sse3 0x10, sse41 0x20, aes 0x40, sse 0x80, sse2 0x100, rdrand 0x200 and
 * avx2 0x400. Other names are ignored. */
void slarch_disable_features(ub8* mask, const char* names);

/* Registers a family under a name of at most 20 characters; for a known name it only counts one
 * more reference. A new family is told its state at once: in run mode SLTS_RUN_PER_PROCESS from the
 * setting VLM_ARCH_DYNDISP_CONTROL, if that holds a control string, and otherwise from the last
 * string of larch_dydi_changenotify(). Returns 0 or a LARCH_CONTROL_* code, as the next two do. */
int larch_dydi_regnotifcb(const char* name, LarchNotify notify);

/* Drops a reference; the last removes the family. */
int larch_dydi_unregnotifcb(const char* name);

/* Puts a control string of at most 1024 characters in force. */
int larch_dydi_changenotify(const char* control);

TESSEL_END_DECLS

#endif
