// A running runtime, a folder, and short ways to use files in it. What a test leaves open is closed
// by the end of the runtime.
#pragma once

#include <tesselcore/file.h>

#include <filesystem>
#include <optional>
#include <vector>

#include "faults.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/running.h"
#include "support/temporary_folder.h"

namespace tessel::test {

inline constexpr ub2 kReplace = LFIOPTY_OUTPUT | LFIOPTY_OVERWRITE;
inline constexpr ub2 kProtect = LFIOPTY_OUTPUT | LFIOPTY_PROT;
inline constexpr ub2 kUpdate = LFIOPTY_INPUT | LFIOPTY_OUTPUT;

// What must outlive the runtime.
struct Surroundings {
  ~Surroundings() { faults = {}; }

  TemporaryFolder folder;
  std::optional<Locale> locale;
};

class Files : protected Surroundings, public Running {
 protected:
  void use_charset(const std::string& set) {
    locale.emplace("AMERICAN_AMERICA." + set);
    lfisni(context, locale->handle(), locale->glo());
  }
  void use_charset(ub2 id) {
    locale.emplace();
    lxhnmod(locale->handle(), id, LX_ITEM_CHARSET, 0, locale->glo());
    lfisni(context, locale->handle(), locale->glo());
  }

  // A name in the folder.
  lfiname* name(const std::string& text) {
    std::string path = folder.path(text);
    if (locale && (locale->handle()->flags & LX_HANDLE_16BIT_UNITS) != 0) {
      path = locale->encode(path) + '\0';
    }
    return lfimknam(context, nullptr, path.c_str(), 0, LFI_NAME_DEFAULT_EXTENSION);
  }

  // Null when the open fails.
  lfifile* open(lfiname* named, ub2 type, ub2 format = LFIRF_TEXT, ub8 block_size = 0,
                ub2 access = 0) {
    lfifile* file = lfifini(context, type, access, format, block_size, 0, nullptr);
    return lfiopn(context, file, named) == 0 ? file : nullptr;
  }
  lfifile* open_content(const std::string& bytes, ub2 format, ub8 block_size = 0) {
    folder.write("input", bytes);
    return open(name("input"), LFIOPTY_INPUT, format, block_size);
  }

  sb8 write(lfifile* file, const std::string& bytes) {
    return lfiwr(context, file, ExactBuffer(bytes).data(), std::ssize(bytes));
  }
  // The bytes, "<end>", or the errors of a failure.
  std::string read(lfifile* file, size_t size = 1000) {
    const ExactBuffer out(size);
    const sb8 length = lfird(context, file, out.data(), static_cast<sb8>(size));
    return length >= 0 ? out.text(length) : length == LFI_END_OF_FILE ? "<end>" : take_errors();
  }
  std::vector<std::string> read_all(lfifile* file, size_t size = 1000) {
    std::vector<std::string> pieces;
    for (std::string piece; (piece = read(file, size)) != "<end>";) pieces.push_back(piece);
    return pieces;
  }

  // Without the system's error numbers, which would read as the codes of internal errors.
  std::string take_errors() const {
    std::string text = Running::take_errors();
    for (size_t at = 0; (at = text.find('/', at)) != std::string::npos; ++at) {
      if (text.compare(at - 2, 2, "-3") != 0) text.erase(at, text.find_first_of("* ", at) - at);
    }
    return text;
  }

  // The errors of a call that must have failed.
  std::string errors_of(sb8 result) {
    return result == LFI_FAILED ? take_errors() : "result " + std::to_string(result);
  }
  std::string errors_of(const void* object) { return errors_of(object ? 0 : LFI_FAILED); }

  std::string content(const std::string& file) const { return read_file(folder.path(file)); }
  bool exists(const std::string& file) const { return std::filesystem::exists(folder.path(file)); }
  unsigned permissions(const std::string& file) const {
    return static_cast<unsigned>(std::filesystem::status(folder.path(file)).permissions());
  }

  lfictx* context = program->files->context;
};

}  // namespace tessel::test
