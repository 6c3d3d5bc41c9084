// Defaults and derived values, for what the sources have left out.
#include "params/read/calls.h"
#include "params/store/store.h"
#include "params/texts.h"

namespace tessel::params {
namespace {

// Completes one definition. A value that is already there ends the work, unless LRM_ALWAYS_DERIVED
// is set; otherwise a default is tried, and then the value function, after the dependencies of the
// definition. Dependencies go back through lrmpsvp, so each has a Completion of its own.
class Completion {
 public:
  Completion(lrmhandle& handle, const lrmdescriptor& descriptor, const lrmdefinition* table,
             const lrmdefinition& definition)
      : handle_(handle),
        context_(*handle.context),
        descriptor_(descriptor),
        table_(table),
        definition_(definition),
        allocator_{context_.memory, lmmtophp(context_.memory), 0} {}

  sword run(const lrmchain* outer) {
    if (definition_.name == nullptr) return LRM_TABLE_NO_KEY;
    if (const sword status = look_for_value()) return status;
    if (is_settled()) return 0;
    // A definition that is already being derived further out cannot be completed first. If A
    // depends on B and B on A, the chain holds A, then B, and the second visit to A finds itself.
    // The test follows is_settled(), so a dependency that has its value is no cycle.
    for (const lrmchain* link = outer; link != nullptr; link = link->outer) {
      if (link->definition == &definition_) return LRM_ERROR_CIRCULAR;
    }
    if (const sword status = has_value_ ? 0 : take_default()) return status;
    // take_default() may succeed without storing anything, so only a second look tells whether
    // there is a value now.
    if (const sword status = look_for_value()) return status;
    if (is_settled() || definition_.value_function == nullptr) return 0;

    const lrmchain chain = {&definition_, outer};
    // The dependencies are indices into the table, ended by a negative one.
    for (const sb4* index = definition_.dependencies; index != nullptr && *index >= 0; ++index) {
      const sword status = lrmpsvp(&handle_, &descriptor_, table_, &table_[*index], &chain);
      if (status != 0) return status;
    }
    return derive();
  }

 private:
  // The name is converted for each look: a callback may jump, and would lose it.
  sword look_for_value() {
    if (context_.table == nullptr) return LRM_TABLE_MISSING;
    const ByteText name(context_, definition_.name);
    if (name.failed()) return LRM_ERROR_OUT_OF_MEMORY;
    has_value_ = find_key(context_, *context_.table, name.chars()) != nullptr;
    return 0;
  }

  bool is_settled() const { return !has_flag(definition_, LRM_ALWAYS_DERIVED) && has_value_; }
  Arrival from(ub1 source) const { return {definition_, descriptor_, source}; }

  sword take_default() {
    if (has_flag(definition_, LRM_DEFAULT_BY_FUNCTION)) return call_default_function();
    // With a value function the fixed default is passed over, and derive() supplies the value.
    // Under LRM_ALWAYS_DERIVED the default is stored first and the derivation still follows.
    if (definition_.value_function != nullptr && !has_flag(definition_, LRM_ALWAYS_DERIVED)) {
      return 0;
    }
    switch (definition_.kind) {
      case LRM_BOOLEAN: return store_default(definition_.default_boolean);
      case LRM_INTEGER:
      case LRM_UNSIGNED64: return store_default(definition_.default_number);
      case LRM_STRING:
      case LRM_FILE_NAME: {
        const ByteText text(context_, definition_.default_text);
        return text.failed() ? LRM_ERROR_OUT_OF_MEMORY : store_default(text.chars());
      }
      default: return definition_.kind > LRM_UNSIGNED64 ? LRM_ERROR_WRONG_KIND : 0;
    }
  }

  sword store_default(const void* value) {
    if (value == nullptr) return 0;
    return store_copy(context_, from(LRM_FROM_DEFAULT),
                      shape_of(context_, definition_.kind, value));
  }

  sword call_default_function() {
    if (definition_.default_function == nullptr) return LRM_ERROR_NO_DEFAULT_FUNCTION;
    void* value = nullptr;
    ub4 length = 0;
    const sword status = definition_.default_function(
        definition_.default_argument, definition_.name, &value, &length, lrmpsva, &allocator_);
    if (status != 0 || value == nullptr) {
      return report(context_, LRM_ERROR_NO_DEFAULT, ShownName(context_, definition_).chars());
    }
    return report_if_repeated(context_, definition_,
                              store_block(context_, from(LRM_FROM_DEFAULT_FUNCTION), value));
  }

  sword derive() {
    void* value = nullptr;
    ub4 length = 0;
    const sword status = definition_.value_function(
        &handle_, &value, &length, definition_.value_argument, lrmpsva, &allocator_);
    if (status != 0 || value == nullptr) return status;
    return report_if_repeated(context_, definition_, store_derived(value, length));
  }

  sword store_derived(void* value, ub4 length) {
    sword status = 0;
    if (is_text(definition_.kind)) {
      status = store_pieces(bytes_of(context_, value));
    } else if (definition_.kind == LRM_UNSIGNED64 && length > sizeof(ub8)) {
      status = store_integers(byte_span(value, length));
    } else {
      // The block itself is handed over here and not freed. The other branches store parts of it,
      // through spans that point into it, and so free it only after their loops.
      return store_block(context_, from(LRM_FROM_VALUE_FUNCTION), value);
    }
    deallocate(context_, value);
    return status;
  }

  // Each '^' starts a further value: "a^b^c" stores a, then appends b and c. A text without one is
  // stored whole.
  sword store_pieces(ByteSpan text) {
    const Alphabet alphabet(context_);
    for (Arrival arrival = from(LRM_FROM_VALUE_FUNCTION);; arrival.append = true) {
      const auto halves = alphabet.split(text, '^');
      const sword status =
          store_copy(context_, arrival, text_shape(context_, halves ? halves->before : text));
      if (status != 0 || !halves) return status;
      text = halves->after;
    }
  }

  // Takes eight bytes at a time, the first as a new value and the rest appended. A length of 20
  // gives two integers, and the last four bytes are left out.
  sword store_integers(ByteSpan bytes) {
    Arrival arrival = from(LRM_FROM_VALUE_FUNCTION);
    for (; bytes.size() >= sizeof(ub8); bytes = bytes.subspan(sizeof(ub8))) {
      const sword status = store_copy(context_, arrival, {bytes.first(sizeof(ub8)), sizeof(ub8)});
      if (status != 0) return status;
      arrival.append = true;
    }
    return 0;
  }

  lrmhandle& handle_;
  // Must stay ahead of allocator_, whose initialiser reads it, since members are initialised in
  // the order of their declaration.
  lrmctx& context_;
  const lrmdescriptor& descriptor_;
  const lrmdefinition* table_;
  const lrmdefinition& definition_;
  bool has_value_ = false;  // at the last look
  lrmallocator allocator_;
};

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmsmv(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table) {
  if (owner_of(handle) == nullptr || descriptor == nullptr || table == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  return run_completing(*handle->context, [&]() -> sword {
    // The first failure ends the run and leaves the later definitions as they are.
    for (const lrmdefinition& definition : definitions_in(table)) {
      if (const sword status = lrmpsvp(handle, descriptor, table, &definition, nullptr))
        return status;
    }
    return 0;
  });
}

// Does not check its pointers; lrmsmv does so before it calls this.
sword lrmpsvp(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
              const lrmdefinition* definition, const lrmchain* chain) {
  return Completion(*handle, *descriptor, table, *definition).run(chain);
}

// The callbacks allocate with this, from the top heap that deallocate() frees to. The zeros behind
// the requested size end a text that was written without a terminator.
void* lrmpsva(void* allocator, ub4 size) {
  const auto& [memory, heap, flags] = *static_cast<const lrmallocator*>(allocator);
  void* block = lmmmalloc(memory, heap, size + kSpareZeros, flags, nullptr, 0);
  return block != nullptr ? std::memset(block, 0, size + kSpareZeros) : nullptr;
}
