// Making and ending contexts, the default one included.
#include "diaglog/context.h"

#include <tesselcore/locale.h>
#include <tesselcore/timezone_file.h>

#include <algorithm>
#include <utility>

#include "base/byte_writer.h"
#include "diaglog/internal_errors.h"
#include "diaglog/write_buffer.h"
#include "locale/format/escape_charset.h"
#include "locale/list/lock.h"
#include "platform/threads/ownership.h"

namespace tessel::diaglog {
namespace {

struct DefaultLog {
  ldmctx* context;
  sldmrepository* repository;  // null when it could not be opened
  bool has_given_up;           // as the last one had, for an outage outlives contexts
};

constexpr ub4 kLeastBacklogLimit = 512 * 1024;

// A context can end only in a thread that has its language data.
DefaultLog& default_log() { return locale::state_of_run_mode<DefaultLog>(); }

constinit pthread_mutex_t default_log_mutex = PTHREAD_MUTEX_INITIALIZER;
constinit platform::ThreadNumber default_log_owner = platform::kNoThread;

// Another thread's call may have been half done. Then the child makes a default context of its own.
void free_lock_in_child() {
  if (default_log_owner != platform::kNoThread) {
    if (default_log_owner == platform::known_thread()) return;
    default_log() = {};
    default_log_owner = platform::kNoThread;
  }
  default_log_mutex = PTHREAD_MUTEX_INITIALIZER;
}

// A fork that is already on its way calls no new handler in the child. So whoever makes a context
// calls this, though another thread may be the first to take the lock.
void guard_lock_over_forks() {
  static constinit pthread_once_t once = PTHREAD_ONCE_INIT;
  pthread_once(&once, [] { pthread_atfork(nullptr, nullptr, free_lock_in_child); });
}

// Returns whether the calling thread did not have the lock before.
bool acquire_default_log() {
  guard_lock_over_forks();
  return platform::acquire_unless_owner(default_log_mutex, default_log_owner);
}

// The arguments of zirInit().
struct Settings {
  const char* charset;
  lxhnd* handle;
  lxglo* glo;
  const ldmmemcb* memory;
  void* memory_context;
  ub4 buffer_size;
  const ltzfile* zones;
  ub4 dole_size;
};

void read_options(const ldmoption* option, Settings& settings) {
  for (; option != nullptr && option->key != ZIR_OPTION_END; ++option) {
    if (option->key == ZIR_OPTION_ZONES) {
      settings.zones = static_cast<const ltzfile*>(option->value.pointer);
    } else if (option->key == ZIR_OPTION_POOL_BLOCK_SIZE) {
      settings.dole_size = option->value.number;
    }
  }
}

ub4 check(const Settings& settings) {
  const bool has_handle = settings.handle != nullptr;
  if (has_handle != (settings.glo != nullptr) || (has_handle && settings.charset != nullptr)) {
    return ZIR_BAD_LANGUAGE_ARGUMENTS;
  }
  const ldmmemcb* memory = settings.memory;
  if (memory != nullptr && (memory->allocate == nullptr || memory->free == nullptr)) {
    return ZIR_BAD_CALLBACKS;
  }
  return ZIR_OK;
}

bool build_handle(const char* charset, lxhnd& handle, lxglo& glo) {
  const char* mapped = lxhnamemap(charset, LX_MAP_FROM_IANA_CHARSET, &glo);
  const std::string_view name = mapped != nullptr ? mapped : charset;
  const bool is_utf16 = name == "UTF16";  // which no locale text can name

  char room[111];
  ByteWriter locale(room, sizeof room);
  locale.put('.');
  if (!locale.append(is_utf16 ? "UTF8" : name)) return false;
  if (lxhLaToId(room, locale.size(), &handle, LX_LOCALE_STRICT, &glo) == nullptr) return false;
  return !is_utf16 || lxhnmod(&handle, LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, &glo) != 0;
}

ub4 choose_output_set(ldmctx& context, const Settings& settings) {
  context.glo = settings.glo;
  context.handle = settings.handle;
  if (settings.handle == nullptr) {
    ub4 status = 0;
    lxlobl* list = lxlinit(nullptr, 1, &status);
    if (list == nullptr) return ZIR_NO_LANGUAGE_DATA;
    context.glo = &context.own_glo;
    context.handle = &context.own_handle;
    lxinitc(context.glo, list, nullptr, 0);
    const char* charset = settings.charset != nullptr ? settings.charset : "US7ASCII";
    if (!build_handle(charset, *context.handle, *context.glo)) return ZIR_BAD_CHARSET;
  }
  const text::Charset output_set(*context.handle, *context.glo);
  context.nul_width = output_set.nul_width();
  context.is_escape_switched = locale::is_switched_by_escapes(output_set.object());
  if (locale::has_built_in_charset(*context.handle)) {
    context.unicode = lxuGetCtx(nullptr, nullptr, ".UTF8");
    if (context.unicode == nullptr) return ZIR_BAD_CHARSET;
  }
  return ZIR_OK;
}

ub4 read_default_zones(ldmctx& context) {
  ub4 size = 0;
  if (ldigtzd(&size) != 0) return ZIR_NO_TIME_DATA;
  void* image = context.pool->allocate(size);
  if (image == nullptr) return ZIR_OUT_OF_MEMORY;
  ub4 size_read = size;
  if (ldirtzd(image, &size_read) != 0 || size_read != size) return ZIR_NO_TIME_DATA;
  context.zones = static_cast<const ltzfile*>(image);
  return ZIR_OK;
}

ub4 set_up(ldmctx& context, const Settings& settings) {
  if (const ub4 error = sldmInit(&context.system, context.pool->memory())) return error;

  context.buffer.size =
      settings.buffer_size != 0 ? settings.buffer_size : ub4{ZIR_DEFAULT_BUFFER_SIZE};
  context.buffer.bytes = static_cast<uint8_t*>(context.pool->allocate(context.buffer.size));
  if (context.buffer.bytes == nullptr) return ZIR_OUT_OF_MEMORY;
  context.backlog_limit = std::max(context.buffer.size, kLeastBacklogLimit);

  if (const ub4 error = choose_output_set(context, settings)) return error;
  if (!encode_vocabulary(context) || !prepare_escaper(context)) return ZIR_OUT_OF_MEMORY;

  context.zones = settings.zones;
  if (context.zones == nullptr) {
    if (const ub4 error = read_default_zones(context)) return error;
  }
  if (const ub4 error = context.timestamps.prepare(context)) return error;
  return prepare_internal_errors(context);
}

ub4 write_last(ldmctx& context) {
  return context.repository != nullptr ? write_out(*context.repository) : ub4{ZIR_OK};
}

// The context may be partly set up. Returns the result of its last write.
ub4 release(ldmctx& context) {
  const ub4 result = write_last(context);
  sldmTerm(&context.system);
  if (context.glo == &context.own_glo) lxlterm(context.glo);
  if (context.unicode != nullptr) lxuFreCtx(nullptr, context.unicode);
  context.pool->destroy();
  return result;
}

// Returns the default context, for the caller to end, if it is `context` or has a repository.
ldmctx* withdraw_default(const ldmctx* context) {
  const DefaultLogLock lock;
  DefaultLog& log = default_log();
  if (log.context == nullptr || (log.repository == nullptr && log.context != context))
    return nullptr;
  write_last(*log.context);  // which may be what meets an outage
  return std::exchange(log, {.has_given_up = log.context->turn_memory.has_given_up}).context;
}

// Ends `context`, which may be null, and the default context if that has a repository.
ub4 terminate(ldmctx* context) {
  ldmctx* default_context = withdraw_default(context);
  const ub4 result = default_context != nullptr ? release(*default_context) : ub4{ZIR_OK};
  if (context == nullptr || context == default_context) return result;
  const ub4 own_result = release(*context);
  return own_result != ZIR_OK ? own_result : result;
}

// After a failure `context` is what there is to be released, if anything.
ub4 create(const Settings& settings, ldmctx*& context) {
  guard_lock_over_forks();
  if (const ub4 error = check(settings)) return error;
  Pool* pool = settings.memory != nullptr
                   ? Pool::create(*settings.memory, settings.memory_context, settings.dole_size)
                   : Pool::create({}, nullptr, settings.dole_size);
  if (pool == nullptr) return ZIR_NO_POOL;
  context = pool->make<ldmctx>();
  if (context == nullptr) {
    pool->destroy();
    return ZIR_OUT_OF_MEMORY;
  }
  context->pool = pool;
  return set_up(*context, settings);
}

}  // namespace

sldmrepository* default_repository() { return default_log().repository; }

DefaultLogLock::DefaultLogLock()
    : taken_(slts_runmode != SLTS_RUN_PER_THREAD && acquire_default_log()) {}

DefaultLogLock::~DefaultLogLock() {
  if (taken_) platform::release_as_owner(default_log_mutex, default_log_owner);
}

}  // namespace tessel::diaglog

using namespace tessel::diaglog;

ldmctx* zirInit(ub4* error, const char* charset, lxhnd* handle, lxglo* glo, const ldmmemcb* memory,
                void* memory_context, ub4 buffer_size, const ldmoption* const* options) {
  ldmctx* context = nullptr;
  if (error != nullptr) {
    Settings settings{charset, handle, glo, memory, memory_context, buffer_size};
    if (options != nullptr) read_options(*options, settings);
    *error = create(settings, context);
    if (*error == ZIR_OK) return context;
  }
  terminate(context);
  return nullptr;
}

ub4 zirTerm(ldmctx* context) {
  if (context == nullptr) return ZIR_NULL_POINTER;
  return terminate(context);
}

ldmctx* zirCreateDefCtx() {
  const DefaultLogLock lock;
  auto& [context, repository, has_given_up] = default_log();
  if (context != nullptr) return context;
  ub4 error = ZIR_OK;
  context = zirInit(&error, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr);
  if (context == nullptr) return nullptr;
  context->turn_memory.has_given_up = has_given_up;
  error = zirOpen(context, &repository, nullptr, nullptr, 0, 0);
  return error == ZIR_OK ? context : nullptr;
}

ub4 zirGetLastError(ldmctx* context) {
  if (context == nullptr) return ZIR_NULL_POINTER;
  return std::exchange(context->last_error, ZIR_OK);
}
