// What is done to a file without opening it.
#include <sys/stat.h>
#include <tesselcore/os_file.h>
#include <unistd.h>

#include <cstdio>

#include "platform/files/failure.h"
#include "platform/files/path.h"

using namespace tessel::platform;

// The mode goes to access() unchanged. That call judges by the real user and group of the process,
// not by the effective ones.
int SlfAccess(const char* name, const char* directory, ub4 mode, SlosError* error, ub4) {
  FullName path;
  if (!path.build(name, directory, error, "SlfAccess")) return -1;
  if (access(path.c_str(), static_cast<int>(mode)) == 0) return 0;
  return report_errno(error, kAccessErrors, "access failed", "SlfAccess");
}

int SlfStat(const char* name, const char* directory, ub8* answer, ub4 query, SlosError* error,
            ub4) {
  static constexpr ErrorClass kStatusErrors[] = {{ENOENT, SLOS_NO_SUCH_FILE},
                                                 {EACCES, SLOS_PERMISSION_DENIED},
                                                 {ELIBACC, SLOS_LIBRARY_NOT_ACCESSIBLE}};
  FullName path;
  if (!path.build(name, directory, error, "SlfStat")) return -1;
  struct stat status;
  if (stat(path.c_str(), &status) != 0) {
    return report_errno(error, kStatusErrors, "stat failed", "SlfStat1");
  }
  // SLF_QUERY_SIZE is the only query with an answer. For another one `answer` stays as it was.
  if (query != SLF_QUERY_SIZE) return -1;
  *answer = status.st_size;
  return 0;
}

int SlfStatn(const char* name, const char* directory, ub8* answer, ub4 query, SlosError* error,
             ub4 unused) {
  return SlfStat(name, directory, answer, query, error, unused);
}

// std::remove() also takes an empty directory, and of a symbolic link it removes the link, not the
// target. With kNoClasses a missing file is recorded as SLOS_OTHER, and only os_error tells that
// it was ENOENT.
int SlfRemove(const char* name, const char* directory, SlosError* error, ub4) {
  FullName path;
  if (!path.build(name, directory, error, "SlfRemove")) return -1;
  if (std::remove(path.c_str()) == 0) return 0;
  return report_errno(error, kNoClasses, "remove failed", "SlfRemove");
}

int SlfRename(const char* old_name, const char* old_directory, const char* new_name,
              const char* new_directory, SlosError* error, ub4) {
  FullName old_path;
  FullName new_path;
  if (!old_path.build(old_name, old_directory, error, "SlfRename")) return -1;
  // Both names are built before anything is renamed, so a new name that cannot be built leaves the
  // old file where it is.
  if (!new_path.build(new_name, new_directory, error, "SlfRename")) return -1;
  // An existing file of the new name is replaced. A move to another file system fails with EXDEV,
  // recorded as SLOS_OTHER.
  if (std::rename(old_path.c_str(), new_path.c_str()) == 0) return 0;
  return report_errno(error, kNoClasses, "rename failed", "SlfRename");
}
