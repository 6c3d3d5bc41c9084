// Adding records to a stand-alone stack.
#include "runtime/error_stack/stack.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

// "0" stands for no text.
bool is_given(const char* text) { return text != nullptr && std::string_view(text) != "0"; }

bool has_usable_code(const lekfacility& facility, const char* code, const char* internal) {
  if (code != nullptr && facility.internal_code.view() == code) return is_given(internal);
  return is_given(code);
}

class ArgumentChain {
 public:
  ~ArgumentChain() { lekpdrm(first_); }

  bool add_text(std::string_view text) {
    lekargument* argument = add(LEK_TEXT);
    return argument != nullptr && argument->text.assign(text);
  }
  bool add_integer(int32_t value) {
    lekargument* argument = add(LEK_INTEGER);
    if (argument != nullptr) argument->integer = value;
    return argument != nullptr;
  }
  // The record's former arguments are freed with the chain.
  void give_to(lekrecord& record) {
    std::swap(record.arguments, first_);
    record.argument_count = count_;
  }

 private:
  lekargument* add(uint32_t type) {
    lekargument* argument = create<lekargument>(nullptr, type);
    if (argument == nullptr) return nullptr;
    *end_ = argument;
    end_ = &argument->next;
    ++count_;
    return argument;
  }

  lekargument* first_ = nullptr;
  lekargument** end_ = &first_;
  uint32_t count_ = 0;
};

void push(lekstate& state, Owned<lekrecord> record) {
  const OwnerLock lock = state.lock();
  record->thread = state.caller();
  state.records.add(std::move(record));
}

sword add_exception(lekctx* context, lekfacility* facility, const SlosError* os_error) {
  if (state_of(context) == nullptr || facility == nullptr || os_error == nullptr) return -1;
  Owned<lekrecord> record = make_owned<lekrecord>();
  if (!record || !record->names.assign(facility->names)) return -1;
  record->kind = LEM_KIND_EXCEPTION;
  record->os_error = *os_error;
  push(*context->state, std::move(record));
  return 0;
}

}  // namespace

void tessel::runtime::report_stack_error(lekctx* context, ub4* marked, const char* code,
                                         const char* first, const char* second) {
  const OwnerLock lock = context->state->lock();
  lekprc(context, context->frames->default_facility, code, nullptr, nullptr, marked,  //
         LEK_TEXT, first, LEK_TEXT, second, LEK_END);
}

sword lekpadp(lekctx*, lekrecord* record, const char* text, size_t length, va_list arguments) {
  if (record == nullptr) return -1;
  ArgumentChain chain;
  if (text != nullptr && !chain.add_text({text, length})) return -1;
  for (int type = va_arg(arguments, int); type != LEK_END; type = va_arg(arguments, int)) {
    if (type != LEK_TEXT) {
      if (!chain.add_integer(va_arg(arguments, int32_t))) return -1;
    } else if (const char* value = va_arg(arguments, const char*);
               !chain.add_text(value != nullptr ? value : "")) {
      return -1;
    }
  }
  chain.give_to(*record);
  return 0;
}

void lekpdrm(lekargument* arguments) {
  while (arguments != nullptr) destroy(std::exchange(arguments, arguments->next));
}

sword lekptade(lekctx* context, lekfacility* facility, const char* code, const SlosError* os_error,
               const char* internal, sb4 severity, va_list arguments) {
  if (state_of(context) == nullptr || facility == nullptr || severity < 1) return -1;
  if (os_error != nullptr) return add_exception(context, facility, os_error);
  if (!has_usable_code(*facility, code, internal)) return -1;
  Owned<lekrecord> record = make_owned<lekrecord>();
  if (!record || !record->names.assign(facility->names) || !record->code.assign(code)) return -1;
  const size_t length = is_given(internal) ? std::strlen(internal) : 0;
  if (lekpadp(context, record.get(), internal, length, arguments) != 0) return -1;
  record->severity = severity;
  push(*context->state, std::move(record));
  return 0;
}

void lekrev(lekctx* context, lekfacility* facility, const char* code, sb4 severity,
            va_list arguments) {
  lekptade(context, facility, code, nullptr, nullptr, severity, arguments);
}

void lekrec(lekctx* context, lekfacility* facility, const char* code, sb4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  lekrev(context, facility, code, severity, arguments);
  va_end(arguments);
}

void lektriv(lekctx* context, lekfacility* facility, const char* internal, sb4 severity,
             va_list arguments) {
  if (facility == nullptr) return;
  lekptade(context, facility, facility->internal_code.c_str(), nullptr, internal, severity,
           arguments);
}

void lektric(lekctx* context, lekfacility* facility, const char* internal, sb4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  lektriv(context, facility, internal, severity, arguments);
  va_end(arguments);
}

void lekprc(lekctx* context, lekfacility* facility, const char* code, const char* internal,
            const SlosError* os_error, ub4* marked, ...) {
  va_list arguments;
  va_start(arguments, marked);
  const sword result =
      lekptade(context, facility, code, os_error, internal, LEM_SEVERITY_ERROR, arguments);
  va_end(arguments);
  if (result != 0 || marked == nullptr || *marked != 0) return;
  lekmrk(context);
  *marked = 1;
}

void lekrsc(lekctx* context, lekfacility* facility, const SlosError* os_error, ...) {
  add_exception(context, facility, os_error);
}

sword slekgps(lekctx* context, const SlosError* os_error, const lekraise* how, ...) {
  return how == nullptr ? -1 : add_exception(context, how->facility, os_error);
}

sword lektcrs(lekctx* context, lekfacility* facility, const SlosError* os_error) {
  if (state_of(context) == nullptr || facility == nullptr) return -1;
  ub4 marked = 0;
  if (os_error == nullptr) {
    report_stack_error(context, &marked, kMissingArgumentCode, "se", "lekcrs");
    return -1;
  }
  if (lektilx(context, &marked) != 0) {
    report_stack_error(context, &marked, kNoLanguageCode, "lekcrs", "lekpilx");
    return -1;
  }
  return os_error->code == 0 ? -1 : add_exception(context, facility, os_error);
}

TESSEL_SINGLE_THREAD_TWIN(lekpsade, lekptade);
TESSEL_SINGLE_THREAD_TWIN(leksriv, lektriv);
TESSEL_SINGLE_THREAD_TWIN(leksric, lektric);
TESSEL_SINGLE_THREAD_TWIN(lekscrs, lektcrs);
