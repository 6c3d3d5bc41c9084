// Opening and closing. A protected file is written under a temporary name beside the real one, and
// takes its place by one rename, only after every byte has been written and the close has
// succeeded.
#include <climits>

#include "base/byte_writer.h"
#include "file/file_object.h"
#include "file/name.h"
#include "file/native_text.h"
#include "platform/system/file_system.h"

namespace tessel::file {
namespace {

using Opened = Channel::Opened;

constexpr uint32_t kDefaultPermissions = 0666;
constexpr uint32_t kOwnerPermissions = 0600;
constexpr uint32_t kTemporaryNameAttempts = 1000;

// <full name>.temp, or .temp1 and so on while the name is taken. A link stays: what is replaced is
// the file that it leads to, beside which the temporary one has to be.
sword open_temporary(const Step& step, lfifile& file, const lfiname& name) {
  if (file.options.has(LFIOPTY_NOLINK) && check_no_link(step, name.full_name.c_str()) != 0) {
    return LFI_FAILED;
  }
  platform::FileStatus replaced;
  char path[PATH_MAX];
  if (!platform::get_status(name.full_name.c_str(), replaced) ||
      !platform::find_real_path(name.full_name.c_str(), path)) {
    return step.fail(kErrorStatus);
  }
  if (!file.replaced_name.assign(path)) return step.fail(kErrorOutOfMemory, "slfitn");
  // The rename would put a file in the place of a device or a pipe, which gets no data.
  if (!S_ISREG(replaced.st_mode)) return fail_on(step, kErrorMayNotReplace, name);
  Options options = file.options;
  options.open_type &= ~LFIOPTY_NOLINK;  // a new file is no link, and a link is just a taken name
  for (uint32_t attempt = 0; attempt < kTemporaryNameAttempts; ++attempt) {
    char room[sizeof path + sizeof ".temp999"];
    ByteWriter text(room);
    text.append(path);
    text.append(".temp");
    if (attempt != 0) text.append_decimal(attempt);
    if (!file.temporary_name.assign(text.text())) return step.fail(kErrorOutOfMemory, "slfitn");
    const Opened opened =
        file.channel.open(step, file.temporary_name.c_str(), options, kOwnerPermissions);
    if (opened == Opened::kYes) file.channel.take_rights_of(replaced);
    if (opened != Opened::kNameTaken) return opened == Opened::kYes ? 0 : LFI_FAILED;
  }
  return step.fail(kErrorSystemStep, "slfitn");
}

sword open_channel(const Step& step, lfifile& file, const lfiname& name) {
  if (file.options.has(LFIOPTY_REALPATH) && check_real_path(step, name.directory()) != 0) {
    return LFI_FAILED;
  }
  if (file.options.has(LFIOPTY_PROT)) return open_temporary(step, file, name);
  const uint32_t permissions = file.permissions != 0 ? file.permissions : kDefaultPermissions;
  const Opened opened = file.channel.open(step, name.full_name.c_str(), file.options, permissions);
  if (opened == Opened::kNameTaken) return fail_on(step, kErrorMayNotReplace, name);
  return opened == Opened::kYes ? 0 : LFI_FAILED;
}

// Finds the file, or the place for a new one, as the options allow. Returns as lfiff().
sword locate(const Step& step, const Options& options, lfiname& name) {
  const sword found = find_file(step, name);
  const bool may_create = options.direction() == LFIOPTY_OUTPUT && !options.has(LFIOPTY_PROT);
  if (found == LFI_NOT_FOUND) {
    if (!may_create) return fail_on(step, kErrorMustExist, name);
    if (place_new_file(step, name) != 0) return LFI_FAILED;
  }
  if (found == LFI_FOUND && may_create && !options.has(LFIOPTY_OVERWRITE)) {
    return fail_on(step, kErrorMayNotReplace, name);
  }
  return found;
}

enum class Ending { kClose, kAbandon };

// Ends the buffer and the channel, reporting each failure under `number`.
bool shut(const Step& step, lfifile& file, Ending ending) {
  const uint32_t number = ending == Ending::kClose ? kErrorClosing : kErrorAborting;
  // In block mode, what is lost may be what earlier calls have brought.
  const Options& options = file.options;
  const bool must_be_whole =
      ending == Ending::kClose && (options.has(LFIOPTY_PROT) || options.has_format(LFIRF_BLOCK));
  const bool finished =
      file.buffer->finish(step) == 0 && !(must_be_whole && file.channel.has_lost_data());
  if (!finished) step.fail(number, "lfibfr()");
  const bool closed = file.channel.close(step) == 0;
  if (!closed) step.fail(number, "slficl()");
  return finished && closed;
}

sword end_open_file(const Step& step, lfifile& file, Ending ending) {
  const bool is_shut = shut(step, file, ending);
  const LockGuard lock(file.name->mutex);
  file.name->in_use = false;
  if (!file.options.has(LFIOPTY_PROT)) return is_shut ? 0 : LFI_FAILED;

  const char* temporary = file.temporary_name.c_str();
  if (ending == Ending::kAbandon) {
    if (remove_file(step, temporary) != 0) return step.fail(kErrorAborting, "slfirf()");
    return is_shut ? 0 : LFI_FAILED;
  }
  if (is_shut && platform::rename_path(temporary, file.replaced_name.c_str())) return 0;
  remove_file(step, temporary);
  return is_shut ? step.fail(kErrorSystemStep, "sflirn") : LFI_FAILED;
}

bool is_standard(const Step& step, const lfifile* file) {
  const lfisvc& service = *step.context->service;
  return file == service.standard_input || file == service.standard_output ||
         file == service.standard_error;
}

// The object is not read before the list has vouched for it.
sword end_file(const Step& step, lfifile* file, Ending ending) {
  if (is_standard(step, file)) return 0;
  pthread_testcancel();  // rather here than off the list, when nobody would finish the close
  if (step.state().files.remove(step, file->link) != 0) {
    return step.fail(kErrorClosing, "lfillre()");
  }
  const Owned<lfifile> owner(file);
  return file->open ? end_open_file(step, *file, ending) : 0;
}

sword fail_to_create(const Step& step, const void* text) {
  NativeText native;
  const bool has_text = text != nullptr && native.take(step, "lficrt()", text);
  return step.fail(kErrorCreating, has_text ? native.view().data() : "");
}

sword create_named(const Step& step, const lficreation& creation, lfiname& name) {
  const sword found = lfiff(step.context, &name, step.marked);
  if (found == LFI_FAILED) return step.fail(kErrorCallFailed, "lficrt()");
  if (found == LFI_FOUND) return fail_to_create(step, creation.name);
  const Options options = {LFIOPTY_OUTPUT, LFIOPTY_SEQUENTIAL, LFIRF_RECORD, creation.block_size};
  lfifile* file = make_file(step, options, creation.caller_value, creation.caller_text);
  if (file == nullptr) return LFI_FAILED;
  file->permissions = creation.permissions;
  const bool opened = open_file(step, *file, name) == 0;
  return close_file(step, file) == 0 && opened ? 0 : fail_to_create(step, creation.name);
}

sword create_file(lfictx* context, const lficreation* creation) {
  const Operation step(context);
  if (!step.accepts(creation != nullptr, "lficrt().")) return LFI_FAILED;
  lfiname* name = nullptr;
  if (step.accepts(creation->name != nullptr, "lfimknam()")) {
    name = make_name(step, creation->path, creation->name, creation->extension, creation->kind);
  }
  if (name == nullptr) return fail_to_create(step, creation->name);
  const sword result = create_named(step, *creation, *name);
  name->path.reset();  // it stays the caller's
  free_name(step, name);
  return result;
}

}  // namespace

sword open_file(const Step& step, lfifile& file, lfiname& name) {
  const auto open = [&] {
    if (file.open) return fail_on(step, kErrorAlreadyOpen, name, "File object is already opened");
    if (name.in_use) {
      return fail_on(step, kErrorAlreadyOpen, name, "Name object represent an opened file");
    }
    if (locate(step, file.options, name) == LFI_FAILED) return LFI_FAILED;
    // The buffer comes first, so that a lack of memory empties no file.
    file.buffer = make_buffer(step, file.channel, file.options);
    if (!file.buffer || open_channel(step, file, name) != 0) return LFI_FAILED;

    file.name = &name;
    file.open = true;
    bind(name);
    name.in_use = true;
    return 0;
  };
  return with_locks(open, file.mutex, name.mutex);
}

sword close_file(const Step& step, lfifile* file) { return end_file(step, file, Ending::kClose); }

}  // namespace tessel::file

using namespace tessel::file;

sword lfiopn(lfictx* context, lfifile* file, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(file != nullptr && name != nullptr, "lfiopn()")) return LFI_FAILED;
  return open_file(step, *file, *name);
}

sword lficls(lfictx* context, lfifile* file) {
  const Operation step(context);
  return step.accepts(file != nullptr, "lficls()") ? close_file(step, file) : LFI_FAILED;
}

sword lfiabt(lfictx* context, lfifile* file) {
  const Operation step(context);
  if (!step.accepts(file != nullptr, "lfiabt()")) return LFI_FAILED;
  if (step.state().files.contains(file->link) && file->options.has(LFIOPTY_PROT)) {
    return end_file(step, file, Ending::kAbandon);
  }
  return close_file(step, file) == 0 ? 0 : step.fail(kErrorAbortClosing);
}

sword lficrtwp(lfictx* context, const lficreation* creation) {
  return create_file(context, creation);
}

sword lficrt(lfictx* context, const lficreation* creation) {
  if (creation == nullptr) return create_file(context, nullptr);
  // The caller's block may end before the permissions.
  lficreation plain = {};
  std::memcpy(&plain, creation, offsetof(lficreation, permissions));
  return create_file(context, &plain);
}

sword lficr(lfictx* context, const lfishortcreation* creation) {
  if (creation == nullptr) return create_file(context, nullptr);
  const lficreation widened = {creation->block_size, creation->caller_value, creation->caller_text,
                               creation->path,       creation->name,         creation->extension,
                               creation->kind};
  return create_file(context, &widened);
}
