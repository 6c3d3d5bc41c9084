// Making file objects. Options that conflict are refused here, so an open need not look again.
#include "file/file_object.h"
#include "base/bytes.h"

namespace tessel::file {
namespace {

constexpr uint16_t kReadFlags = LFILRF_FORCE_NL | LFILRF_RD_ASIS;
constexpr uint64_t kStandardBlockSize = 32768;

bool has_all(uint16_t word, uint16_t bits) { return (word & bits) == bits; }

sword conflict(const Step& step, const char* first, const char* second) {
  return step.fail(kErrorConflict, first, second, "lfifini()");
}

void add_implied(Options& options) {
  if (options.has(LFIOPTY_RAW)) {
    options.block_size = 1;
    options.access = LFIOPTY_RANDOM;
  }
  if (options.has(LFIOPTY_RAW) || options.has_format(LFIRF_BLOCK)) {
    options.format = (options.format & ~LFIRF_TEXT) | LFIRF_RECORD;
  }
  if (!options.has_format(LFIRF_RECORD)) options.format |= LFIRF_TEXT;
  if (!options.is_random()) options.access |= LFIOPTY_SEQUENTIAL;
  if (options.block_size == 0) options.block_size = LFI_DEFAULT_BLOCK_SIZE;
}

sword check_format(const Step& step, const Options& options) {
  if (has_all(options.format, LFIRF_RECORD | LFIRF_TEXT)) return step.fail(kErrorBothFormats);
  if (options.has_format(LFIRF_STDSTREAM)) return step.fail(kErrorStandardFormat);
  if (options.has_format(LFIRF_RECORD) && options.has_format(kReadFlags | LFILRF_WR_ASIS)) {
    return step.fail(kErrorLineFlagsForRecords);
  }
  if (has_all(options.format, kReadFlags)) {
    return conflict(step, "LFILRF_RD_ASIS", "LFILRF_FORCE_NL");
  }
  if (options.has_format(LFILRF_WR_ASIS) && options.has_format(kReadFlags)) {
    return conflict(step, "LFILRF_WR_ASIS", "LFILRF_FORCE_NL or LFIRF_RD_ASIS");
  }
  if (has_all(options.access, LFIOPTY_SEQUENTIAL | LFIOPTY_RANDOM)) {
    return step.fail(kErrorBothAccesses);
  }
  return options.is_random() && options.has_format(LFIRF_TEXT) ? step.fail(kErrorRandomText) : 0;
}

sword check_input(const Step& step, Options& options) {
  options.open_type &= ~(LFIOPTY_OVERWRITE | LFIOPTY_PROT);
  if (options.has(LFIOPTY_DELETE)) return step.fail(kErrorNotForInput, "LFIOPTY_DELETE");
  return options.has_format(LFILRF_WR_ASIS) ? step.fail(kErrorNotForInput, "LFILRF_WR_ASIS") : 0;
}

sword check_output(const Step& step, const Options& options) {
  if (has_all(options.open_type, LFIOPTY_PROT | LFIOPTY_OVERWRITE)) {
    return step.fail(kErrorOverwriteAndProtect);
  }
  if (has_all(options.open_type, LFIOPTY_PROT | LFIOPTY_DELETE)) {
    return conflict(step, "LFIOPTY_PROT", "LFILOPTY_DELETE");
  }
  return options.has_format(kReadFlags) ? step.fail(kErrorReadFlagsForOutput) : 0;
}

sword check_update(const Step& step, Options& options) {
  options.open_type &= ~LFIOPTY_OVERWRITE;
  if (options.has(LFIOPTY_PROT)) return step.fail(kErrorProtectedUpdate);
  if (!options.is_random()) return step.fail(kErrorNotForUpdate, "non - LFIOPTY_RANDOM");
  return options.has(LFIOPTY_DELETE) ? step.fail(kErrorNotForUpdate, "LFIOPTY_DELETE") : 0;
}

sword check_append(const Step& step, Options& options) {
  options.open_type &= ~LFIOPTY_OVERWRITE;
  if (options.has(LFIOPTY_PROT)) return step.fail(kErrorNotForAppend, "LFILOPTY_PROT");
  if (options.has(LFIOPTY_DELETE)) return step.fail(kErrorNotForAppend, "LFILOPTY_DELETE");
  if (options.has_format(kReadFlags)) return step.fail(kErrorNotForAppend, "read flags");
  if (options.is_random() && !options.has_format(LFIRF_BLOCK)) {
    return step.fail(kErrorNotForAppend, "random access mode");
  }
  return 0;
}

sword check_open_type(const Step& step, Options& options) {
  if (options.direction() == 0) return step.fail(kErrorNoDirection);
  if (options.has(LFIOPTY_APPEND) && options.has(LFIOPTY_INPUT | LFIOPTY_OUTPUT)) {
    return step.fail(kErrorNotForAppend, "LFIOPTY_INPUT or LFIOPTY_OUTPUT");
  }
  if (options.has(LFIOPTY_DIRECT) && !options.has_format(LFIRF_BLOCK)) {
    return step.fail(kErrorNeedsBlockMode, "LFIOPTY_DIRECT");
  }
  if (has_all(options.open_type, LFIOPTY_DIRECT | LFILOPTY_NODIRECT)) {
    return conflict(step, "LFILOPTY_NODIRECT", "LFILOPTY_DIRECT");
  }
  switch (options.direction()) {
    case LFIOPTY_INPUT: return check_input(step, options);
    case LFIOPTY_OUTPUT: return check_output(step, options);
    case LFIOPTY_APPEND: return check_append(step, options);
    default: return check_update(step, options);
  }
}

sword check_block_size(const Step& step, ub8 size) {
  const ub8 most = LFI_MAX_BLOCK_SIZE;
  if (size <= most) return 0;
  return step.fail_with(kErrorBlockSize, kNoCode, LSFUBIG_VLM, &size, LSFUBIG_VLM, &most);
}

}  // namespace

lfifile* make_standard_file(StandardStream which) {
  auto* file = create<lfifile>();
  if (file == nullptr) return nullptr;
  file->open = true;
  file->caller_value = 1;
  if (which == StandardStream::kInput) {
    file->options = {LFIOPTY_INPUT, LFIOPTY_SEQUENTIAL, LFIRF_STDSTREAM, kStandardBlockSize};
    file->channel = Channel(stdin);
  } else {
    file->options = {LFIOPTY_OUTPUT, LFIOPTY_SEQUENTIAL, LFIRF_STDSTREAM | LFILRF_WR_ASIS,
                     kStandardBlockSize};
    file->channel = Channel(which == StandardStream::kOutput ? stdout : stderr);
  }
  return file;
}

lfifile* make_file(const Step& step, Options options, uint32_t caller_value,
                   const char* caller_text) {
  add_implied(options);
  if (check_format(step, options) != 0 || check_open_type(step, options) != 0 ||
      check_block_size(step, options.block_size) != 0) {
    return nullptr;
  }
  auto* file = create<lfifile>();
  if (file == nullptr) return nullptr;
  file->options = options;
  file->caller_value = caller_value;
  if (caller_text != nullptr) {
    copy_terminated(file->caller_text, bounded_text(caller_text, sizeof file->caller_text - 1));
  }
  step.state().files.add(file->link);
  return file;
}

}  // namespace tessel::file

using namespace tessel::file;

lfifile* lfifini(lfictx* context, ub2 open_type, ub2 access, ub2 record_format, ub8 block_size,
                 ub4 caller_value, const char* caller_text) {
  if (context == nullptr) return nullptr;
  return make_file(Operation(context), {open_type, access, record_format, block_size}, caller_value,
                   caller_text);
}

lfifile* lfilini(lfictx* context, ub2 open_type, ub2 access, ub2 record_format, ub2 block_size,
                 ub4 caller_value, const char* caller_text) {
  return lfifini(context, open_type, access, record_format, block_size, caller_value, caller_text);
}
