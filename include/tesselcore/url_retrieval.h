/* Reading what a URL names: a file, an HTTP/1.0 resource, an FTP file, or whatever a stream of the
 * caller's delivers. There is no TLS.
 *
 *   ub4 error;
 *   lpuctx* context = lpuinitc(&error, "read_timeout", 5000000, NULL);
 *   lpucon* connection = lpumakec(context, &error, "url", "http://example.org/", NULL);
 *   error = lpuopenc(connection, NULL);
 *   for (ub1 at_end = 0; error == 0 && !at_end;) {
 *     error = lpureadc(connection, &data, &length, &at_end);
 *     if (error == 0) fwrite(data, 1, length, stdout);
 *   }
 *   lputermc(connection);
 *   lputerm(context);
 *
 * Options are pairs of a name and a value, and then NULL. A number is passed as an unsigned int; 0
 * and NULL mean that the option is absent. Results are 0, an LPU_ERROR_* code, or the result of a
 * caller's stream. One thread at a time uses a context and its connections. A callback may use
 * other connections, or leave by a jump, after which its own can be opened again or ended; it must
 * not open or end its own connection (as lpuopen() does to the current one), nor end the context.
 *
 * An HTTP redirect is followed to http URLs only. Credentials and added header lines are not sent
 * on to another host or port, but the body of a POST is. An FTP URL without a password logs in with
 * the setting VELMAR_FTP_PASSWORD, or else "anonymous_transfer". The path of a file or FTP URL is
 * used as it is written: %XX is not decoded (lpupath() does that). Nor is it in a user or password;
 * pass an lpuparts for one that a URL cannot spell, such as "p@ss". The host of a file URL is
 * ignored. */
#ifndef TESSELCORE_URL_RETRIEVAL_H
#define TESSELCORE_URL_RETRIEVAL_H

#include <tesselcore/stream.h>
#include <tesselcore/url.h>

enum {
  LPU_OK = 0,
  LPU_ERROR_NULL_ARGUMENT = 1,
  LPU_ERROR_BAD_HANDLE = 2, /* also: the scheme has no stream */
  LPU_ERROR_BAD_URL = 3,
  LPU_ERROR_NO_HOST = 4,
  LPU_ERROR_BAD_SCHEME_NUMBER = 6,
  LPU_ERROR_NOT_OPEN = 7,
  LPU_ERROR_CHARSET_TOO_LONG = 8, /* of the response */
  LPU_ERROR_BAD_PROXY = 9,        /* also: no memory for its settings */
  LPU_ERROR_RELATIVE_URL = 10,
  LPU_ERROR_NO_NATIVE_PATH = 11,
  LPU_ERROR_NO_MEMORY = 12,
  LPU_ERROR_BUFFER_TOO_SMALL = 13,
  LPU_ERROR_BAD_OPTION = 15,     /* also: a header line without a colon, or with CR or LF */
  LPU_ERROR_NO_GLOBAL_AREA = 16, /* an IRI needs the option nls_global_area */
  LPU_ERROR_NO_UTF8 = 17,
  LPU_ERROR_NO_URL = 19,
  LPU_ERROR_URL_AND_IRI = 20,
  LPU_ERROR_REQUEST_TOO_LONG = 21,
  LPU_ERROR_NO_SOCKET = 22,
  LPU_ERROR_STREAM_BUSY = 23, /* another connection holds the stream of the scheme */

  LPU_ERROR_TCP_START = 100,
  LPU_ERROR_CONNECT = 101,
  LPU_ERROR_SEND = 102,
  LPU_ERROR_RECEIVE = 103, /* also: a time-out; a body shorter than its Content-Length */

  LPU_ERROR_FILE_OPEN = 200,
  LPU_ERROR_FILE_READ = 201,

  LPU_ERROR_HTTP_BAD_RESPONSE = 300, /* also: a header above 1023 bytes, an unusable redirect, or a
                                        body in chunks, which a request by HTTP/1.0 rules out */
  LPU_ERROR_HTTP_NO_ATTEMPT = 301,
  LPU_ERROR_HTTP_TOO_MANY_REDIRECTS = 302,
  LPU_ERROR_HTTP_INFORMATIONAL = 303,
  LPU_ERROR_HTTP_CLIENT = 304,
  LPU_ERROR_HTTP_SERVER = 305,
  LPU_ERROR_HTTP_NOT_FOUND = 306,
  LPU_ERROR_HTTP_UNCLOSED_CHARSET = 307,
  LPU_ERROR_HTTP_TOO_MANY_HEADERS = 308,

  LPU_ERROR_FTP_LOGIN = 400,
  LPU_ERROR_FTP_GREETING = 401,
  LPU_ERROR_FTP_REFUSED = 402 /* also: the transfer was aborted */
};

typedef struct lpuctx lpuctx; /* the settings that retrievals share */
typedef struct lpucon lpucon; /* the retrieval of one URL */

/* Produces a request body: fills `buffer` and sends it with lpuflushc(), as often as it needs.
 * Returns non-zero for success. It is called again after a redirect. */
typedef boolean (*lpubodyfn)(lpucon* connection, void* context, ub1* buffer, size_t size);

/* A caller's reader for one scheme. `state` is VLM_STREAM_STATE_SIZE bytes for its own use. Each
 * returns 0 for success. `*data` comes set to the connection's buffer. */
typedef sb4 (*lpuopenfn)(void* context, const char* url, const lpuparts* parts, ub8* error,
                         void* state);
typedef sb4 (*lpuclosefn)(void* context, void* state);
typedef sb4 (*lpureadfn)(void* context, void* state, ub1** data, size_t* length, ub1* at_end);

typedef struct lpucallbacks {
  void* context;
  lpuopenfn open;
  lpuclosefn close;
  lpureadfn read;
} lpucallbacks;

TESSEL_BEGIN_DECLS

/* Make a context, or return NULL; `*error` is set either way. Options:
 *   mem_context                 the VlmMem to allocate from
 *   nls_global_area             an lxglo, needed for IRIs
 *   open_timeout                microseconds for each connect, to whichever address of the host
 *   read_timeout                microseconds for each wait on the server: to take or send data, to
 *                               begin an HTTP header, to finish it, or to give a whole FTP reply
 *                               (which may have 64 KiB)
 *   http_max_redirects          the redirect that fails: the fifth by default
 *   http_proxy                  "http://host:port"; by default the variable http_proxy. A user and
 *                               a password in it are not sent to the proxy
 *   http_no_proxy               "domain, .domain, host:port", or "*" for all hosts; by default the
 *                               variable no_proxy
 *   debug_level                 1 to 3: trace lines on standard output */
lpuctx* lpuinitc(ub4* error, ...);
lpuctx* lpuinitcva(ub4* error, va_list options);

/* Ends a context and its current connection. All other connections must be ended first. */
void lputerm(lpuctx* context);

/* Make a closed connection, or return NULL; `*error` is set either way. Options:
 *   url or uri; iri or irl; parts                           what to read: a text or an lpuparts
 *   base_url or base_uri; base_iri or base_irl; base_parts  what a relative reference refers to
 *   buffer, buffer_size   the transfer buffer: at least 64 bytes, and 65536 when no size is given
 *   http_header           a line "Name: value" to add to requests; up to 16 times
 *   mime_type, charset    the Content-Type of requests: "text/plain" and "utf-8" by default
 *   debug_level
 * The texts of URLs and IRIs are copied. All else must live as long as the connection. */
lpucon* lpumakec(lpuctx* context, ub4* error, ...);
lpucon* lpumakecva(lpuctx* context, ub4* error, va_list options);

/* Open a connection, closing it first when it is open. Options that make an HTTP request a POST:
 *   post_body, post_body_len            the body; a terminated text when it has no length
 *   post_body_func, post_body_func_ctx  an lpubodyfn and its context
 * The body must not lie in the transfer buffer: the answer goes there, and after a redirect the
 * body is sent again. */
ub4 lpuopenc(lpucon* connection, ...);
ub4 lpuopencva(lpucon* connection, va_list options);

/* Gives the next block, which is valid until the next read. A block of any length may be followed
 * by more: the data is complete only when `*at_end` is 1. A read that has timed out may be
 * repeated; a transfer that has broken off fails every time. */
ub4 lpureadc(lpucon* connection, ub1** data, size_t* length, ub1* at_end);

/* A closed connection may be opened again. lputermc() closes it if need be, and frees it. */
ub4 lpuclosec(lpucon* connection);
ub4 lputermc(lpucon* connection);

/* Adds a header line, which is not copied, to the requests of a connection. */
ub4 lpuheaderc(lpucon* connection, const char* line);

/* For an lpubodyfn: sends the first `length` bytes of the transfer buffer, or its text for 0. */
ub4 lpuflushc(lpucon* connection, size_t length);

/* About a connection; each gives 0 or NULL for an invalid one. In order: the transfer buffer
 * (`size` may be NULL); the result of the last open, read or close; the last HTTP status ("404 Not
 * Found"); the address of the HTTP socket, which is -1 when closed; lpucompose() of the resolved
 * URL. */
ub1* lpubufc(lpucon* connection, size_t* size);
ub4 lpuerrorc(lpucon* connection);
const char* lpuerrmsgc(lpucon* connection);
int* lpuihdlc(lpucon* connection);
boolean lpucomposec(lpucon* connection, char* output);

/* Set the stream that reads a scheme, for a context or for one connection. It gets the URL's
 * lpuparts as its sid, and stays the caller's. A URL without a scheme counts as a file's. A stream
 * serves one connection at a time, and the open of another is LPU_ERROR_STREAM_BUSY. The close of a
 * connection leaves it closed and without a sid, whatever its close callback returns. */
ub4 lpusets(lpuctx* context, ub4 scheme_number, VlmStream* stream);
ub4 lpusetsc(lpucon* connection, ub4 scheme_number, VlmStream* stream);
VlmStream* lpugets(lpuctx* context, ub4 scheme_number);

/* The same with three plain functions, which are called only while the context has a current
 * connection. lpugetcb() gives what is registered, or NULL. */
ub4 lpusetcb(lpuctx* context, ub4 scheme_number, void* caller_context, lpuopenfn open,
             lpuclosefn close, lpureadfn read);
const lpucallbacks* lpugetcb(lpuctx* context, ub4 scheme_number);

/* The simple interface: a context with one current connection, which each open replaces. `parts`,
 * when given, stands for the text, which may then be anything but NULL. An IRI without `parts`
 * needs a context that lpuinitc() made with a global area. lpuerror() is lpuerrmsgc(), also after a
 * failed open. */
lpuctx* lpuinit(VlmMem* memory, ub4 open_timeout, ub4 read_timeout, ub2 redirect_limit, ub4* error);
ub4 lpuopen(lpuctx* context, const char* url, const lpuparts* parts, ub1* buffer, size_t size);
ub4 lpuopeniri(lpuctx* context, const char* iri, const lpuparts* parts, ub1* buffer, size_t size);
ub4 lpuread(lpuctx* context, ub1** data, size_t* length, ub1* at_end);
ub4 lpuclose(lpuctx* context);
const char* lpuerror(lpuctx* context);

TESSEL_END_DECLS

#endif
