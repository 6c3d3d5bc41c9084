// How the file layer reports: the messages of the facility LFI, and the step that records them.
//
//   sword lfiflu(lfictx* context, lfifile* file) {
//     const Operation step(context);
//     if (!step.accepts(file != nullptr, "lfiflu()")) return LFI_FAILED;
//
// All steps of one public operation share its mark flag, so it leaves at most one mark.
#pragma once

#include <tesselcore/arguments.h>
#include <tesselcore/file.h>

#include <cerrno>

namespace tessel::file {

// data/messages/lfius.msg has the texts, and so the arguments.
enum : uint32_t {
  kErrorOutOfMemory = 2,
  kErrorInternal = 3,
  kErrorCallFailed = 4,
  kErrorRefill = 5,
  kErrorBadArgument = 6,
  kErrorLanguage = 7,

  kErrorNotOpen = 100,
  kErrorNotWritable = 101,
  kErrorNotRandom = 102,
  kErrorPositioning = 103,
  kErrorNotReadable = 104,
  kErrorSubdirectory = 105,
  kErrorSeveralDirectories = 106,
  kErrorMayNotReplace = 107,
  kErrorMustExist = 108,
  kErrorAlreadyOpen = 109,
  kErrorLineFlagsForRecords = 111,
  kErrorNotForAppend = 114,
  kErrorClosing = 116,
  kErrorNoExtensionCode = 118,
  kErrorAbortClosing = 119,
  kErrorSplitting = 120,
  kErrorOverwriteAndProtect = 121,
  kErrorBothAccesses = 123,
  kErrorRandomText = 125,
  kErrorBothFormats = 126,
  kErrorStandardFormat = 128,
  kErrorNotForInput = 129,
  kErrorReadFlagsForOutput = 130,
  kErrorNoDirection = 131,
  kErrorBlockSize = 132,
  kErrorCreating = 133,
  kErrorProtectedUpdate = 134,
  kErrorExtensionInUse = 136,
  kErrorWrongState = 137,
  kErrorNotBound = 138,
  kErrorConflict = 139,
  kErrorNotForUpdate = 140,
  kErrorAborting = 141,
  kErrorNotOwner = 142,
  kErrorNothingToDelete = 144,
  kErrorBufferTooSmall = 145,
  kErrorTargetExists = 146,
  kErrorNoSuchFile = 147,
  kErrorNeedsBlockMode = 148,
  kErrorDestroyingTable = 149,
  kErrorMakingTable = 150,
  kErrorFillingTable = 151,
  kErrorReadingBlock = 152,

  kErrorShortWrite = 1001,
  kErrorReadingRecords = 1003,
  kErrorFlushingRecords = 1004,
  kErrorFilling = 1005,
  kErrorLineCut = 1006,
  kErrorLineTooLong = 1007,

  kErrorSystemStep = 1500,
  kErrorNameTooLong = 1503,
  kErrorStreamSeek = 1504,
  kErrorStreamClose = 1505,
  kErrorStreamFlush = 1506,
  kErrorStreamWrite = 1507,
  kErrorOpenCheck = 1509,
  kErrorStreamRead = 1510,
  kErrorRemove = 1511,
  kErrorStatus = 1512,
  kErrorStreamPosition = 1514,
  kErrorTruncate = 1515,
  kErrorRead = 1516,
  kErrorOpen = 1517,
  kErrorWrite = 1518,
  kErrorSeek = 1519,
  kErrorClose = 1520,
  kErrorOpenDirectory = 1522,
  kErrorRename = 1523,
  kErrorAttachStream = 1524,
  kErrorUnbuffer = 1525,
};

enum SecondaryCode : uint32_t {
  kNoCode = 0,
  kUnknownExtension = 1,
  kBadSelector = 3,
  kUnreadableSetting = 4,
  kMissing = 5,
  kNotInList = 7,
};

// A step of a public operation, with what it needs to report. Every report returns LFI_FAILED. The
// first null text ends the arguments.
struct Step {
  lfictx* context;
  ub1* marked;

  lfisvst& state() const { return *context->service->state; }

  sword fail(uint32_t number, const char* first = nullptr, const char* second = nullptr,
             const char* third = nullptr) const {
    return fail_with(number, kNoCode, type_of(first), first, type_of(second), second,
                     type_of(third), third);
  }
  // With errno before the text.
  sword fail_system(uint32_t number, const char* text = nullptr,
                    SecondaryCode code = kNoCode) const {
    const sb4 error = errno;
    return fail_with(number, code, LSFSB4, &error, type_of(text), text);
  }
  sword fail_internal(SecondaryCode code, const char* text = nullptr) const {
    return fail_with(kErrorInternal, code, type_of(text), text);
  }
  // With pairs of a type code and a value.
  template <typename... Arguments>
  sword fail_with(uint32_t number, SecondaryCode code, Arguments... arguments) const {
    lfirec(context, marked, number, code, arguments..., LSFEND);
    return LFI_FAILED;
  }

 private:
  static int type_of(const char* text) { return text != nullptr ? LSFTXTP : LSFEND; }
};

// A public operation's first step, which holds the mark flag unless the caller brings one.
class Operation : public Step {
 public:
  explicit Operation(lfictx* owner, ub1* flag = nullptr)
      : Step{owner, flag != nullptr ? flag : &own_flag_} {}
  Operation(const Operation&) = delete;
  Operation& operator=(const Operation&) = delete;

  // Whether there is a context and `arguments_valid`. Bad arguments are reported under `name`.
  bool accepts(bool arguments_valid, const char* name) const {
    if (!arguments_valid) fail(kErrorBadArgument, name);
    return arguments_valid && context != nullptr;
  }

 private:
  ub1 own_flag_ = 0;
};

}  // namespace tessel::file
