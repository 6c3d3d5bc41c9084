// Opening a handle on the best files that there are for a language, and closing it.
#include <tesselcore/convert.h>
#include <tesselcore/locale_items.h>
#include <tesselcore/text_string.h>

#include "base/ascii.h"
#include "locale/handle/texts.h"
#include "locale/loader/shortage.h"
#include "locale/objects.h"
#include "messages/cache.h"
#include "messages/names.h"

namespace tessel::messages {
namespace {

constexpr const char* kEnglish = "us";

struct Opening {
  FileName name;
  const char* path;  // null, or the first choice
  ub8* message_cache_size;
  ub8* class_cache_size;
  ub1 threads;
  ub1* thread_failure;
};

bool open_in(MessageFile file, const FileName& name, const char* language) {
  char path[SLMS_PATH_SIZE];
  return name.build_path(language, path).code == 0 && file.open(path);
}

bool open_with_fallback(lmshnd& handle, const FileName& name, const char* language,
                        const char* path) {
  const MessageFile primary = MessageFile::primary(handle);
  if (path != nullptr ? !primary.open(path) : !open_in(primary, name, language)) return false;
  if (!ascii::equal_ignoring_case(language, kEnglish) &&
      open_in(MessageFile::fallback(handle), name, kEnglish)) {
    handle.no_fallback = 0;
  }
  return true;
}

bool open_default(lmshnd& handle, const FileName& name) {
  lxhnd language;
  if (lxhLaToId("AMERICAN_AMERICA.US7ASCII", 0, &language, LX_LOCALE_TERMINATED, handle.glo) ==
      nullptr) {
    return false;
  }
  const ItemText abbreviation = ascii_item(language, LX_ITEM_LANGUAGE_ABBREVIATION, *handle.glo);
  return open_in(MessageFile::primary(handle), name, abbreviation.data());
}

bool open_files(lmshnd& handle, const lxhnd& language, const Opening& opening) {
  const ItemText own = ascii_item(language, LX_ITEM_LANGUAGE_ABBREVIATION, *handle.glo);
  if (open_with_fallback(handle, opening.name, own.data(), opening.path)) return true;
  const char* stand_in = stand_in_for(own.data());
  if (stand_in != nullptr && open_with_fallback(handle, opening.name, stand_in, nullptr)) {
    return true;
  }
  return open_default(handle, opening.name);
}

// A handle keeps its files, so it takes no lesser choice for one that cannot be opened just now.
bool open_best_files(lmshnd& handle, const lxhnd& language, const Opening& opening) {
  const locale::ShortageWatch watch;
  const bool opened = open_files(handle, language, opening);
  if (watch.status() == LX_STATUS_OK) return opened;
  MessageFile::primary(handle).close();
  MessageFile::fallback(handle).close();
  handle.no_fallback = 1;
  return false;
}

void start(lmshnd& handle, const void* product, const void* facility, lxglo* glo) {
  handle = {.product = product,
            .facility = facility,
            .ascii_charset = LX_CHARSET_US7ASCII,
            .glo = glo,
            .no_fallback = 1,
            .fallback = {.source = {.descriptor = -1}}};
}

void open(lmshnd& handle, const lxhnd& language, const Opening& opening) {
  const bool opened = open_best_files(handle, language, opening);
  handle.message_state = handle.class_state = opened ? LMS_PART_OPEN : LMS_PART_NO_FILE;
  if (!opened) {
    handle.status = LMS_STATUS_NO_FILE;
    handle.text_charset = handle.target_charset;
  }
  if (opening.message_cache_size != nullptr) {
    const ub8 blocks = handle.lower_messages.data + handle.upper_messages.data;
    *opening.message_cache_size = opened ? sizeof(lmscbuf) + blocks * sizeof(lmsslot) : 0;
  }
  if (opening.class_cache_size != nullptr) {
    const ub8 blocks = handle.lower_classes.data + handle.upper_classes.data;
    *opening.class_cache_size = blocks * sizeof(lmsslot);
  }
  if (!opened || opening.threads != 1) return;
  const bool has_locks = lmsamtsini(&handle);
  if (opening.thread_failure != nullptr) *opening.thread_failure = has_locks ? 0 : 1;
}

}  // namespace
}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

lmshnd* lmsaicmt(lmshnd* handle, const char* directory, const char* product, const char* facility,
                 void*, const lxhnd* language, lxglo* glo, ub8* message_cache_size,
                 ub8* class_cache_size, const char* path, ub1 threads, ub1* thread_failure) {
  start(*handle, product, facility, glo);
  handle->target_charset = lxhcsn(language, glo);
  const FileName name = {directory, product, facility};
  open(*handle, *language,
       {name, path, message_cache_size, class_cache_size, threads, thread_failure});
  return handle;
}

lmshnd* lxumsicmt(lmshnd* handle, const lxuchar* directory, const lxuchar* product,
                  const lxuchar* facility, const lxhnd* language, ub8* message_cache_size,
                  ub8* class_cache_size, const lxuchar* path, ub1 threads, ub1* thread_failure) {
  lxglo* glo = language->glo;
  start(*handle, product, facility, glo);
  handle->language = language;
  const lxdcs* ascii_set = locale::ascii_charset(*glo);
  char texts[4][SLMS_PATH_SIZE];
  const auto narrow = [&](size_t index, const lxuchar* text) {
    return lxumsu2t(texts[index], ascii_set, SLMS_PATH_SIZE, text, glo);
  };
  const FileName name = {narrow(0, directory), narrow(1, product), narrow(2, facility)};
  open(*handle, *language,
       {name, narrow(3, path), message_cache_size, class_cache_size, threads, thread_failure});
  return handle;
}

char* lxumsu2t(char* out, const lxcsobj* charset, size_t size, const lxuchar* text, lxglo* glo) {
  if (text == nullptr) return nullptr;
  if (size == 0) return out;
  const locale::UnitSpan units(text, lxsulen(text) / sizeof(lxuchar));
  out[locale::convert_units(mutable_byte_span(out, size - 1), charset, units, *glo)] = '\0';
  return out;
}

void lmsatrm(lmshnd* handle) {
  if (handle->cache != nullptr) {
    for (const Part part : {kMessages, kClasses}) {
      SlotList::data(*handle, part).release_all();
      SlotList::index(*handle, part).release_all();
    }
  }
  MessageFile::primary(*handle).close();
  MessageFile::fallback(*handle).close();
  lmsamtster(handle);
  std::memset(handle, 0, sizeof *handle);
}
