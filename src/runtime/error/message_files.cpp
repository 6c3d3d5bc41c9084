/*
 * Finds an open message file by names, directory, language and character set, or opens it and
 * keeps it in a fixed table. A new entry is complete before it enters the table, so a failed open
 * leaves the table as it was. Destroying an entry closes its file, which happens when its place is
 * reused or its opener ends; pointers handed out earlier are then dead. Callers hold the shared
 * mutex that guards the table.
 */
#include "runtime/error/message_files.h"

#include "runtime/error/manager.h"

namespace tessel::runtime {
namespace {

bool is_in_directory(const lemcached& file, const char* directory) {
  if (directory == nullptr) return !file.directory;
  return file.directory && file.directory.view() == directory;
}

bool open_file(lemcached& file, const lemstate& context) {
  ub8 whole_cache_size = 0;
  lmsaicmt(&file.handle, file.directory.c_str(), file.names.product.c_str(),
           file.names.facility.c_str(), nullptr, context.language, context.data.area(),
           &whole_cache_size, nullptr, nullptr, 0, nullptr);
  // Set before the status is checked, so that the destructor also ends a handle whose file was not
  // found.
  file.open = true;
  if (file.handle.status == LMS_STATUS_NO_FILE) return false;
  if (context.message_cache_size == 0) return true;
  file.cache = allocate_array<uint8_t>(context.message_cache_size);
  if (!file.cache) return false;
  lmsacin(file.cache.get(), context.message_cache_size, LMS_CACHE_SINGLE_ENTRIES);
  lmsacbn(&file.handle, file.cache.get(), context.prime_message_cache);
  return true;
}

}  // namespace

lemcached* MessageFiles::find_or_open(const lemstate& context, const char* directory,
                                      std::string_view product, std::string_view facility) {
  // The context's language must have been set up before this call.
  const lxhnd& language = *context.language;
  for (const Owned<lemcached>& file : files_) {
    if (file && file->names.are(product, facility) && is_in_directory(*file, directory) &&
        file->language_slot == language.language_slot &&
        file->charset_slot == language.charset_slot) {
      return file.get();
    }
  }
  Owned<lemcached> file =
      make_owned<lemcached>(&context, language.language_slot, language.charset_slot);
  if (!file || !file->names.product.assign(product) || !file->names.facility.assign(facility) ||
      !file->directory.assign(directory) || !open_file(*file, context)) {
    return nullptr;
  }
  // Takes the first empty place, which may be a gap left by close_those_of. With all 24 taken, the
  // loop stops at index 23, and the move below closes the file there.
  Owned<lemcached>* place = std::begin(files_);
  while (*place && place + 1 != std::end(files_)) ++place;
  *place = std::move(file);
  return place->get();
}

void MessageFiles::close_those_of(const lemstate& context) {
  for (Owned<lemcached>& file : files_) {
    if (file && file->opener == &context) file = {};
  }
}

}  // namespace tessel::runtime
