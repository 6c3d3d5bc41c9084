/*
 * Sets up and ends contexts, and finds the character set in which plain float texts are drafted. A
 * context started by lfpfastinit owns a Cache, which draft_charset fills at its first call and
 * lfpfastterm destroys. One started by lfpinit has none, so draft_charset looks the set up at each
 * call.
 */
#include "binary_float/context.h"

#include <tesselcore/signals.h>

#include "base/byte_order.h"
#include "base/owned_memory.h"
#include "locale/objects.h"

namespace tessel::binary_float {
namespace {

constexpr ub4 kX87DoublePrecision = 0x200;

struct Cache {
  const lxdcs* charset;  // null until it is first needed
};

// Null for a null context as well. The fast flag is tested before the load because lfpinit stores
// no pointer in the cache bytes.
Cache* cache_of(const lfpctx* context) {
  return context != nullptr && context->fast == 1 ? load<Cache*>(context->cache) : nullptr;
}

}  // namespace

const lxdcs* draft_charset(lfpctx* context, lxglo& glo) {
  Cache* const cache = cache_of(context);
  if (cache != nullptr && cache->charset != nullptr) return cache->charset;
  const lxdcs* const charset = locale::ascii_charset(glo);
  if (cache != nullptr) cache->charset = charset;
  return charset;
}

}  // namespace tessel::binary_float

using namespace tessel;
using namespace tessel::binary_float;

int slfpinit(lfpctx*) {
  sslsetprec(kX87DoublePrecision);
  return 0;
}

int lfpinit(lfpctx* context) {
  *context = {};
  return slfpinit(context);
}

int lfpfastinit(lfpctx* context) {
  *context = {.fast = 1};
  Cache* const cache = create<Cache>();
  if (cache == nullptr) return -1;
  store<Cache*>(context->cache, cache);
  return slfpinit(context);
}

void lfpfastterm(lfpctx* context) {
  if (context->fast != 1) return;
  destroy(cache_of(context));
  *context = {};
}
