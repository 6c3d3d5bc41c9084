/* TCP sockets.
 *
 *   int socket = slputcpopen3("example.org", 80, SLPU_ANY_FAMILY, 2000000);
 *   if (socket < 0) return;
 *   slputcpwrite(socket, request, request_length);
 *   sb8 count = slputcpread2(socket, buffer, sizeof buffer, 2000000);
 *   slputcpclose(socket);
 *
 * A socket is the system's descriptor, which no program that the host starts inherits. Failures
 * give -1 and leave errno. Time-outs are in microseconds, 0 for none, and are cut to whole
 * milliseconds; a signal neither ends nor renews a wait, but for slputcpaccept() and slputcprecv().
 * An `address` is a struct sockaddr_storage. The layer keeps no state. */
#ifndef TESSELCORE_TCP_H
#define TESSELCORE_TCP_H

#include <tesselcore/types.h>

enum { SLPU_ANY_FAMILY = 0, SLPU_IPV4 = 2, SLPU_IPV6 = 10 };

/* Flags of slputcpnameinfo(). */
enum {
  SLPU_NUMERIC_HOST = 0x1,
  SLPU_NUMERIC_SERVICE = 0x2,
  SLPU_NAME_REQUIRED = 0x4,
  SLPU_LOCAL_PART_ONLY = 0x8
};

/* Its results. */
enum {
  SLPU_NAME_OK = 0,
  SLPU_NAME_TRY_AGAIN = 1,
  SLPU_NAME_BAD_FLAGS = 2,
  SLPU_NAME_FAILED = 3,
  SLPU_NAME_BAD_FAMILY = 4,
  SLPU_NAME_NO_MEMORY = 5,
  SLPU_NAME_UNKNOWN = 6,
  SLPU_NAME_OTHER_FAILURE = 8
};

TESSEL_BEGIN_DECLS

/* Starts the layer. Returns 1. */
boolean slputcpinit(void);

/* Connect to the first address of `host` that answers, and return a blocking socket. When one has
 * not answered within a second, or its share of a short time-out, the next is tried beside it. */
int slputcpopen(const char* host, ub2 port);
int slputcpopen2(const char* host, ub2 port, int family);
int slputcpopen3(const char* host, ub2 port, int family, ub4 timeout);

/* Return a listening socket and write its address, with the port that the system chose for a port
 * of 0. A NULL host is the wildcard address; slputcplisten() takes that of IPv4. */
int slputcplisten(ub2 port, void* address);
int slputcplisten2(const char* host, ub2 port, int family, void* address);

/* As accept() and close(). */
int slputcpaccept(int listener);
int slputcpclose(int socket);

/* Return the bytes read, and 0 at the end of the stream. Without a time-out they wait for all
 * `length` bytes, unless the caller has made the socket non-blocking or given it a time-out of its
 * own (SO_RCVTIMEO). With one they take what has arrived, wait once for more, and take that too;
 * the time-out is a failure when nothing came at all. Bytes that came before a reset are returned,
 * and the next read fails. */
sb8 slputcpread(int socket, void* buffer, size_t length);
sb8 slputcpread2(int socket, void* buffer, size_t length, ub4 timeout);

/* As recv(). */
sb8 slputcprecv(int socket, void* buffer, size_t length);

/* Sends everything and returns `length`, or fails with 0. On a socket that the caller has made
 * non-blocking or given a time-out of its own (SO_SNDTIMEO) it may send, and return, less: 0 with
 * the errno EAGAIN when nothing. It raises no SIGPIPE. */
size_t slputcpwrite(int socket, const void* data, size_t length);

/* Writes the host and the service of an address as terminated texts. */
int slputcpnameinfo(const void* address, char* host, size_t host_size, char* service,
                    size_t service_size, ub4 flags);

TESSEL_END_DECLS

#endif
