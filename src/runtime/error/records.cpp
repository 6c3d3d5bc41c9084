// Adding error records, and reading them back.
#include "locale/loader/shortage.h"
#include "runtime/error/environment.h"
#include "runtime/error/mark_rule.h"

// The record owns its argument list; exception records have none.
lwemrecord::~lwemrecord() {
  if (arguments != nullptr) lwsfdrm(nullptr, nullptr, arguments, nullptr);
}

namespace tessel::runtime {
namespace {

// A payload is enough by itself. A facility's internal number needs a non-zero internal code, and
// other numbers must just not be zero: with internal_number 99, number 99 with code 0 is refused,
// while 12 with code 0 is accepted. Without a payload the facility must not be null.
bool has_usable_number(const ErrorReport& report) {
  if (report.payload != nullptr) return true;
  if (report.number == report.facility->internal_number) return report.internal_code != 0;
  return report.number != 0;
}

// A message record takes the list, if it is added.
bool add_record(lwemenv& environment, const ErrorReport& report, lwsfdlist* arguments,
                bool has_own_texts = false) {
  Owned<lwemrecord> record = make_owned<lwemrecord>();
  if (!record || !record->names.assign(report.facility->names)) return false;
  if (report.payload != nullptr) {
    record->kind = LEM_KIND_EXCEPTION;
    record->payload = *report.payload;
    record->number = report.payload->code;
  } else {
    // This is the last step that can fail, and lwemadp takes the list only when it succeeds. So
    // after false the list still belongs to the caller, and after true to the record.
    if (lwemadp(&environment, record.get(), report.internal_code, arguments) != 0) return false;
    record->severity = report.severity;
    record->number = report.number;
    record->has_own_texts = has_own_texts;
  }
  record->thread = platform::current_thread();

  // lwemrev arrives with this mutex already held, so its owner must be able to take it again.
  const OwnerLock lock(environment.mutex);
  if (const lwemrecord* previous = environment.own_records().newest()) {
    // On top of a record of depth 4 the new one gets depth 5. ErrorWatch compares such depths to
    // see what was added.
    record->depth = previous->depth + 1;
    record->base_level = previous->barrier_level;
    record->barrier_level = previous->barrier_level;
  }
  environment.records.add(std::move(record));
  return true;
}

// The n-th newest record, unless it lies under the barrier before the newest one.
lwemrecord* visible_record(const lwemenv::Records::Walk& records, uint32_t n) {
  // The first record that is not open sets the limit: from there on, depths up to its base_level
  // are hidden. Take depths 6, 5, 4, 3, where 5 is the first not open and has base_level 3: n = 3
  // gives the record of depth 4, and n = 4 stops at depth 3 with null.
  const lwemrecord* newest_covered = nullptr;
  for (lwemrecord& record : records) {
    if (newest_covered == nullptr && !record.is_open()) newest_covered = &record;
    if (newest_covered != nullptr && record.depth <= newest_covered->base_level) break;
    if (--n == 0) return &record;
  }
  return nullptr;
}

lwsfdlist* make_list(ub4* status, ...) {
  va_list arguments;
  va_start(arguments, status);
  lwsfdlist* list = lwsfdlv(nullptr, nullptr, status, arguments);
  va_end(arguments);
  return list;
}

}  // namespace

Recorded record_error(lwemenv* environment, const ErrorReport& report, const lwsfdbinding* binding,
                      va_list arguments) {
  if (environment == nullptr || report.facility == nullptr) return Recorded::kNo;
  if (report.severity == 0 || !has_usable_number(report)) return Recorded::kNo;
  lwsfdlist* list = nullptr;
  // With a payload the arguments stay unread, and the record has no list.
  if (report.payload == nullptr) {
    list = lwsfdlv(nullptr, binding, nullptr, arguments);
    if (list == nullptr) return Recorded::kUnusableArguments;
  }
  if (add_record(*environment, report, list, binding == nullptr)) return Recorded::kYes;
  lwsfdrm(nullptr, nullptr, list, nullptr);
  return Recorded::kNo;
}

}  // namespace tessel::runtime

using namespace tessel::runtime;

sword lwemade(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, lwsfdlist* arguments) {
  if (environment == nullptr || facility == nullptr || severity == 0) return -1;
  const ErrorReport report{facility, number, internal_code, payload, severity};
  if (!has_usable_number(report)) {
    lwsfdrm(nullptr, nullptr, arguments, nullptr);
    return -1;
  }
  const tessel::locale::ShortageWatch shortage;
  // A load failure does not stop the record, as in lwemrev; other failures do.
  if (lwemilx(environment) != 0 && shortage.status() != LX_STATUS_LOAD_FAILED) return -1;
  return add_record(*environment, report, arguments) ? 0 : -1;
}

sword lwemrev(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, va_list arguments) {
  lwsfdbinding binding;
  const tessel::locale::ShortageWatch shortage;
  const bool has_language = lwemsll(environment, &binding) == 0;
  if (environment == nullptr) return -1;
  // An error is not lost because language data cannot be opened now: its texts are taken as bytes.
  if (!has_language && shortage.status() != LX_STATUS_LOAD_FAILED) return -1;
  const OwnerLock lock(environment->mutex);  // for the global area of the binding
  const ErrorReport report{facility, number, internal_code, payload, severity};
  const lwsfdbinding* language = has_language ? &binding : nullptr;
  return record_error(environment, report, language, arguments) == Recorded::kYes ? 0 : -1;
}

sword lwemrec(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  const sword result =
      lwemrev(environment, facility, number, payload, internal_code, severity, arguments);
  va_end(arguments);
  return result;
}

// Puts the internal code in front of the arguments, then gives the list to the record. Code 17
// with texts "a" and "b" becomes 17, "a", "b"; without a list it becomes a list of just 17; code 0
// leaves the list as it is, even null. On failure the record keeps its old list.
sword lwemadp(lwemenv* environment, lwemrecord* record, ub4 internal_code, lwsfdlist* arguments) {
  if (environment == nullptr || record == nullptr) return -1;
  if (internal_code != 0 && arguments == nullptr) {
    arguments = make_list(nullptr, LSFSB4, &internal_code, LSFEND);
    if (arguments == nullptr) return -1;
  } else if (internal_code != 0) {
    if (!lwsfdi(nullptr, nullptr, arguments, 0, nullptr, LSFSB4, &internal_code, LSFEND)) return -1;
  }
  // The caller may pass the very list that the record holds, which must then not be released.
  if (record->arguments != arguments) lwsfdrm(nullptr, nullptr, record->arguments, nullptr);
  record->arguments = arguments;
  return 0;
}

// A positive position counts from the newest record and respects the barrier, a negative one goes
// to nth without that check, and 0 finds nothing. The pointer is used after the walk has ended, so
// it is good only until the record is dropped.
lwemrecord* lwemgne(lwemenv* environment, sb4 position) {
  lwemrecord* found = nullptr;
  with_own_records(environment, [&](const auto& records) {
    if (position > 0) found = visible_record(records, position);
    // Unsigned subtraction also suits the lowest sb4, whose signed negation would overflow:
    // -2147483648 gives 2147483648.
    if (position < 0) found = records.nth(0u - position);
  });
  return found;
}

sword lwemvep(lwemenv* environment, sb4 position) {
  return lwemgne(environment, position) != nullptr ? 0 : -1;
}

ub4 lwemged(lwemenv* environment) {
  uint32_t depth = 0;
  with_own_records(environment, [&](const auto& records) { depth = records.newest()->depth; });
  return depth;
}

ub4 lwemgec(lwemenv* environment, sb4 position) {
  const lwemrecord* record = lwemgne(environment, position);
  return record == nullptr ? LEM_NO_NUMBER : record->number;
}

ub4 lwemget(lwemenv* environment, sb4 position) {
  const lwemrecord* record = lwemgne(environment, position);
  return record == nullptr ? ub4{LEM_KIND_NONE} : record->kind;
}

ub4 lwemgsv(lwemenv* environment, sb4 position) {
  const lwemrecord* record = lwemgne(environment, position);
  return record == nullptr ? 0 : record->severity;
}

// The pointer leads into the record itself and ends with it.
SlosPayload* lwemgse(lwemenv* environment, sb4 position) {
  lwemrecord* record = lwemgne(environment, position);
  return record != nullptr && record->kind == LEM_KIND_EXCEPTION ? &record->payload : nullptr;
}

lwsfdlist* lwemgpa(lwemenv* environment, const lwemrecord* record) {
  return environment == nullptr || record == nullptr ? nullptr : record->arguments;
}

lwsfdlist* lwemgep(lwemenv* environment, sb4 position) {
  return lwemgpa(environment, lwemgne(environment, position));
}

ub4 lwemgnp(lwemenv* environment, sb4 position, ub4 number, void** value) {
  lwsfdlist* list = lwemgep(environment, position);
  if (list == nullptr) return 0;
  const tessel::platform::LockGuard lock(list->mutex);
  // Callers count arguments from 1 and lwsfdg from 0, so number 1 asks for index 0. The result is
  // the argument's type, which lwemgia tests.
  return lwsfdg(list, number - 1, value, nullptr, nullptr);
}

ub4 lwemgia(lwemenv* environment, sb4 position) {
  void* value = nullptr;
  // Judges by type alone: a first argument of type LSFSB4 is returned even if it was passed as an
  // ordinary argument and not as an internal code.
  if (lwemgnp(environment, position, 1, &value) != LSFSB4) return LEM_NO_NUMBER;
  return *static_cast<const ub4*>(value);
}

sb4 lwemgef(lwemenv* environment, sb4 position, char* buffer, sb4 size) {
  return copy_name(lwemgne(environment, position), &FacilityNames::facility, buffer, size);
}

sb4 lwemgpd(lwemenv* environment, sb4 position, char* buffer, sb4 size) {
  return copy_name(lwemgne(environment, position), &FacilityNames::product, buffer, size);
}
