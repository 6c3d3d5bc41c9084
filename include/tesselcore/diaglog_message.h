/* The messages of the diagnostic log. <tesselcore/diaglog.h> has an example, and the results.
 *
 * A message holds the addresses of its texts, not copies. They are in the context's output
 * character set, end with its NUL (two zero bytes in UTF-16), and must stay as they are until the
 * message has been written for the last time: they are measured only once.
 *
 * For a NULL message, setters return ZIR_NULL_POINTER and getters NULL or 0. */
#ifndef TESSELCORE_DIAGLOG_MESSAGE_H
#define TESSELCORE_DIAGLOG_MESSAGE_H

#include <tesselcore/datetime_value.h>

typedef struct ldmctx ldmctx;
typedef struct ldmmsg ldmmsg;

enum {
  ZIR_TYPE_UNKNOWN = 0,
  ZIR_TYPE_INTERNAL_ERROR = 1,
  ZIR_TYPE_ERROR = 2,
  ZIR_TYPE_WARNING = 3,
  ZIR_TYPE_NOTIFICATION = 4,
  ZIR_TYPE_TRACE = 5
};

enum { ZIR_MIN_LEVEL = 1, ZIR_DEFAULT_LEVEL = 16, ZIR_MAX_LEVEL = 32 };

/* In place of a length: writing measures the text, and stores its length there. */
#define ZIR_UNMEASURED 0xFFFFFFFFu

/* One argument of a message. Lengths are in bytes; a part that is NULL or empty is absent. An array
 * ends at the first entry that has neither part. */
typedef struct ldmmsgarg {
  const void* name;
  ub4 name_length;
  const void* value;
  ub4 value_length;
} ldmmsgarg;
TESSEL_STATIC_ASSERT(sizeof(ldmmsgarg) == 32);

TESSEL_BEGIN_DECLS

/* Makes a message with the present time and the host's name and address, which may be written any
 * number of times. After NULL the context's last error is ZIR_OUT_OF_MEMORY or ZIR_NO_CLOCK. */
ldmmsg* zirCreateMsg(ldmctx* context);
ub4 zirDestroyMsg(ldmmsg* message);

/* The texts, each with the element that shows it. NULL leaves the element out. */
ub4 zirSetOrganizationId(ldmmsg* message, const void* text);     /* ORG_ID */
ub4 zirSetComponentId(ldmmsg* message, const void* text);        /* COMPONENT_ID */
ub4 zirSetMessageId(ldmmsg* message, const void* text);          /* MSG_ID */
ub4 zirSetHostingClientId(ldmmsg* message, const void* text);    /* HOSTING_CLIENT_ID */
ub4 zirSetMessageGroup(ldmmsg* message, const void* text);       /* MSG_GROUP */
ub4 zirSetHostId(ldmmsg* message, const void* text);             /* HOST_ID */
ub4 zirSetHostNwAddr(ldmmsg* message, const void* text);         /* HOST_NWADDR */
ub4 zirSetModuleId(ldmmsg* message, const void* text);           /* MODULE_ID */
ub4 zirSetProcessId(ldmmsg* message, const void* text);          /* PROCESS_ID */
ub4 zirSetUserId(ldmmsg* message, const void* text);             /* USER_ID */
ub4 zirSetUpstreamCompId(ldmmsg* message, const void* text);     /* UPSTREAM_COMPONENT_ID */
ub4 zirSetDownstreamCompId(ldmmsg* message, const void* text);   /* DOWNSTREAM_COMPONENT_ID */
ub4 zirSetMessageText(ldmmsg* message, const void* text);        /* MSG_TEXT */
ub4 zirSetDetailLocation(ldmmsg* message, const void* text);     /* DETAIL_PATH */
ub4 zirSetSupplementalDetail(ldmmsg* message, const void* text); /* SUPPL_DETAIL */

/* The address that the message holds for that text, or NULL. */
const void* zirGetOrganizationId(const ldmmsg* message);
const void* zirGetComponentId(const ldmmsg* message);
const void* zirGetMessageId(const ldmmsg* message);
const void* zirGetHostingClientId(const ldmmsg* message);
const void* zirGetMessageGroup(const ldmmsg* message);
const void* zirGetHostId(const ldmmsg* message);
const void* zirGetHostNwAddr(const ldmmsg* message);
const void* zirGetModuleId(const ldmmsg* message);
const void* zirGetProcessId(const ldmmsg* message);
const void* zirGetUserId(const ldmmsg* message);
const void* zirGetUpstreamCompId(const ldmmsg* message);
const void* zirGetDownstreamCompId(const ldmmsg* message);
const void* zirGetMessageText(const ldmmsg* message);
const void* zirGetDetailLocation(const ldmmsg* message);
const void* zirGetSupplementalDetail(const ldmmsg* message);

/* The arguments: the caller's array, or NULL. A message that has neither these nor a message text
 * is still logged, after a complaint. */
ub4 zirSetMessageArgs(ldmmsg* message, ldmmsgarg* arguments);
ldmmsgarg* zirGetMessageArgs(const ldmmsg* message);

/* A ZIR_TYPE_, and a level of 1 to 32. Any other value changes nothing, is logged as an internal
 * error, and gives ZIR_BAD_TYPE or ZIR_BAD_LEVEL. */
ub4 zirSetMessageType(ldmmsg* message, ub4 type);
ub4 zirSetMessageLevel(ldmmsg* message, ub4 level);
ub4 zirGetMessageType(const ldmmsg* message);
ub4 zirGetMessageLevel(const ldmmsg* message);

/* The present, with the system's offset, in the context's memory; NULL after a failure. */
LdiDate* zirCurrTimestamp(ldmctx* context);

/* Frees the message's time stamp and gives it another, which it then owns: NULL, or a value of
 * zirCurrTimestamp() for the same context. */
ub4 zirSetTimestamp(ldmmsg* message, LdiDate* timestamp);
LdiDate* zirGetTimestamp(const ldmmsg* message);

/* The ids that tie together the messages of one request (EXEC_CONTEXT_ID) and of one error (EID):
 * a text and a sequence number. An id that was never set reads as NULL and 0. */
ub4 zirSetExecContextId(ldmmsg* message, const void* text, ub4 sequence);
ub4 zirSetErrorInstanceId(ldmmsg* message, const void* text, ub4 sequence);
ub4 zirGetExecContextId(const ldmmsg* message, const void** text, ub4* sequence);
ub4 zirGetErrorInstanceId(const ldmmsg* message, const void** text, ub4* sequence);

/* A new, unique text for such an id, or NULL. It lives until the next call on the context. */
const void* zirCreateInstanceId(ldmctx* context);

TESSEL_END_DECLS

#endif
