// The formatter's error records, and the names that they use.
#include "runtime/error/mark_rule.h"
#include "runtime/format/engine.h"

namespace tessel::runtime {
namespace {

// The internal-error codes of LSF.
constexpr uint32_t kNullPointer = 301;
constexpr uint32_t kBadNumber = 302;
constexpr uint32_t kListOverflow = 304;

struct ConversionTexts {
  const char* name;
  const char* in_engine;
  const char* failed_alone;
  const char* bad_data;
};

// By Conversion.
constexpr ConversionTexts kConversionTexts[] = {
    {"lsfpd()", "lsfpd()"},
    {"lsfpcbg()", "lsfpd() when calling lsfpcbg()"},
    {"lsfpcme()", "lsfpd() when calling lsfpcme()", "In lsfpcme(), failure occurs.",
     "lsfpcme() failed due to NULL pointer."},
    {"lsfpcst()", "lsfpd() when calling lsfpcst()", "In lsfpcst(), failure occurs.",
     "lsfpcst() failed due to NULL pointer."},
    {"lsfpcon()", "lsfpd() when calling lsfpcon()", "In lsfpcon(), failure occurs.",
     "lsfpcon() failed due to bad velmar number"},
};

const ConversionTexts& texts_of(Conversion conversion) {
  return kConversionTexts[static_cast<size_t>(conversion)];
}

void report_bad_data(lsfctx& context, int status, const char* place, const char* cause,
                     uint64_t written) {
  lsforec(&context, LSF_ERROR_INTERNAL, status == LSF_NULL_DATA ? kNullPointer : kBadNumber,
          nullptr, LSFTXTP, place, LSFTXTP, cause, LSFTXTP,
          "Number of bytes written: ", LSFUBIG_VLM, &written, LSFEND);
}

}  // namespace

void report_fault(lsfctx& context, int status, const Fault& fault, const void* format,
                  Arguments arguments, uint64_t written) {
  const ConversionTexts& texts = texts_of(fault.conversion);
  const uint32_t detail = fault.detail;
  const auto detail_byte = static_cast<uint8_t>(detail);
  switch (status) {
    case LSF_UNUSABLE_TYPE:
    case LSF_WRONG_TYPE:
      return context.report(LSF_ERROR_WRONG_TYPE, LSFTXTP, lsfotptext(detail), LSFTXTP, format);
    case LSF_UNKNOWN_LETTER: return context.report(LSF_ERROR_UNKNOWN_LETTER, LSFTXT, &detail_byte);
    case LSF_REPEATED_FLAG:
      return context.report(LSF_ERROR_REPEATED_FLAG, LSFTXTP, lsfofgtext(detail));
    case LSF_BAD_ARGUMENT_NUMBER:
      // Without a status, the number was read and is 0.
      return context.report(detail != LX_STATUS_OK ? LSF_ERROR_UNREADABLE_ARGUMENT_NUMBER
                                                   : LSF_ERROR_BAD_ARGUMENT_NUMBER,
                            LSFSWORD, &detail);
    case LSF_MISSING_ARGUMENT:
      return context.report(LSF_ERROR_MISSING_ARGUMENT, LSFUB1, &detail_byte, LSFUB4,
                            &arguments.count);
    case LSF_UNCLOSED_NUMBER: return context.report(LSF_ERROR_UNCLOSED_NUMBER);
    case LSF_BAD_PRECISION: return context.report(LSF_ERROR_BAD_PRECISION);
    case LSF_BAD_WIDTH: return context.report(LSF_ERROR_BAD_WIDTH);
    case LSF_OUTPUT_FULL:
      return context.report(LSF_ERROR_OUTPUT_FULL, LSFTXTP, texts.in_engine, LSFSBIG_VLM, &written);
    case LSF_BAD_NUMBER:
    case LSF_NULL_DATA:
      return report_bad_data(context, status, "In lsfpd(), failure occurs.", texts.bad_data,
                             written);
    case LSF_NO_LIST: return context.report(LSF_ERROR_LIST_NEEDED);
    default: return context.report(LSF_ERROR_LANGUAGE);
  }
}

void report_conversion(lsfctx& context, Conversion conversion, int status, uint64_t written) {
  const ConversionTexts& texts = texts_of(conversion);
  switch (status) {
    case LSF_OUTPUT_FULL:
      return context.report(LSF_ERROR_OUTPUT_FULL, LSFTXTP, texts.name, LSFUBIG_VLM, &written);
    case LSF_NULL_DATA:
      return report_bad_data(context, status, texts.failed_alone, "NULL pointer given.", written);
    case LSF_BAD_NUMBER:
      return report_bad_data(context, status, texts.failed_alone, texts.bad_data, written);
    default: return context.report(LSF_ERROR_LANGUAGE);
  }
}

void report_no_memory(lsfctx& context) {
  context.report(LSF_ERROR_OUT_OF_MEMORY, LSFTXTP, "lsfpd() failed to allocate memory");
}

}  // namespace tessel::runtime

using namespace tessel::runtime;

void lsforec(lsfctx* context, ub4 number, ub4 internal_code, const void* payload, ...) {
  if (context == nullptr || !context->records_errors()) return;
  const ErrorReport report{context->facility, number, internal_code,
                           static_cast<const SlosPayload*>(payload)};
  bool marked = false;
  va_list arguments;
  va_start(arguments, payload);
  record_failure(context->package->error_environment, report, &marked, arguments);
  va_end(arguments);
}

void lsfohwf(lsfctx* context, ub4 status, sb4 argument) {
  if (context == nullptr) return;
  constexpr sb8 kMostEntries = LSF_MAX_ARGUMENTS + 1;
  switch (status) {
    case LWSFD_OUT_OF_MEMORY:
      return context->report(LSF_ERROR_OUT_OF_MEMORY, LSFTXTP, "", LSFIVALUE, sb8{0});
    case LWSFD_ARGUMENT_ZERO: return context->report(LSF_ERROR_ARGUMENT_ZERO, LSFUWORD, &argument);
    case LWSFD_NOTHING_TO_INSERT: return context->report(LSF_ERROR_NOTHING_TO_INSERT);
    case LWSFD_TOO_MANY:
      return context->report(LSF_ERROR_TOO_MANY_ARGUMENTS, LSFIVALUE, kMostEntries);
    case LWSFD_OVERFLOW:
      return lsforec(context, LSF_ERROR_INTERNAL, kListOverflow, nullptr, LSFTXTP,
                     "LSF Internal Error.", LSFTXTP, "Descriptor Overflow", LSFTXTP,
                     "Maximum descriptor size is: ", LSFIVALUE, kMostEntries, LSFEND);
    case LWSFD_LIST_NEEDED: return context->report(LSF_ERROR_LIST_NEEDED);
    case LWSFD_NEGATIVE_LENGTH: return context->report(LSF_ERROR_NEGATIVE_LENGTH);
    case LWSFD_NULL_LIST: return context->report(LSF_ERROR_NULL_LIST);
    case LWSFD_BAD_POSITION: return context->report(LSF_ERROR_BAD_POSITION, LSFSB4, &argument);
    case LWSFD_UNKNOWN_TYPE: return context->report(LSF_ERROR_UNKNOWN_TYPE);
    default: return;
  }
}

ub4 lsfognp(lsfctx* context, sb4 position, ub4 number, void** value) {
  if (value != nullptr) *value = nullptr;
  if (context == nullptr || !context->records_errors()) return 0;
  return lwemgnp(context->package->error_environment, position, number, value);
}

void lsfocdtm(lsfctx* context, ub4 depth) {
  if (context == nullptr || context->records_errors()) return;
  tessel::runtime::drop_records_above(context->package->error_environment, depth);
}

const char* lsfotptext(ub4 type) {
  // By type code.
  static constexpr const char* kNames[] = {
      "LSFEND",      "LSFIVALUE",     "LSFFVALUE",   "LSFUB1",      "LSFUB2",      "LSFUB4",
      "LSFSB1",      "LSFSB2",        "LSFSB4",      "LSFEB1",      "LSFEB2",      "LSFEB4",
      "LSFUWORD",    "LSFSWORD",      "LSFEWORD",    "LSFSIZET",    "LSF FLOAT",   "LSFFLTP",
      nullptr,       "DOUBLE LSFFLT", "LSFDBLP",     nullptr,       "LSFTXT",      "LSFDVOID",
      nullptr,       "LSFTXTP",       nullptr,       "LSFBUFLN",    "LSFBIGBUFLN", nullptr,
      "LSFTXTLN",    "LSFTXTDP",      "LSFBIGTXTLN", "LSFBIGDPTXT", nullptr,       "LSFFUNCP",
      "LSFSBIG_VLM", "LSFUBIG_VLM",   nullptr,       "LSFSB8",      "LSFUB8",      "LSFVLMNUM"};
  static_assert(std::size(kNames) == LSFVLMNUM + 1);
  return type < std::size(kNames) && kNames[type] != nullptr ? kNames[type] : "unknown type";
}

const char* lsfofgtext(ub4 flag) {
  switch (flag) {
    case LSF_FLAG_LEFT: return "-";
    case LSF_FLAG_PLUS: return "+";
    case LSF_FLAG_BLANK: return " ";
    case LSF_FLAG_ZEROS: return "0";
    case LSF_FLAG_ALTERNATE: return "#";
    default: return nullptr;
  }
}
