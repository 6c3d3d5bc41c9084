#include "diaglog/xml_writer.h"

#include "diaglog/context.h"
#include "diaglog/message.h"
#include "text/reader.h"

namespace tessel::diaglog {
namespace {

class XmlWriter {
 public:
  XmlWriter(ldmctx& context, ldmmsg& message, Output& output)
      : context_(context), words_(context.vocabulary), message_(message), output_(output) {}

  void write_message() {
    open(kMessage);
    write_header();
    write_correlation_data();
    write_payload();
    close(kMessage);
  }

 private:
  void write_header() {
    open(kHeader);
    if (message_.timestamp != nullptr) {
      write_own_text(kTimestamp, context_.timestamps.print(context_, *message_.timestamp));
    }
    write_fields(kOrganizationId, kHostingClientId);
    write_own_text(kType, words_.type_names[message_.type].bytes());
    write_field(kMessageGroup);
    write_own_text(kLevel, words_.levels[message_.level].bytes());
    write_fields(kHostId, kUserId);
    close(kHeader);
  }

  void write_correlation_data() {
    if (!has(kUpstreamCompId) && !has(kDownstreamCompId) && message_.exec_context_id == nullptr &&
        message_.error_instance_id == nullptr) {
      return;
    }
    open(kCorrelationData);
    write_fields(kUpstreamCompId, kDownstreamCompId);
    write_id(kExecContextId, message_.exec_context_id);
    write_id(kErrorInstanceId, message_.error_instance_id);
    close(kCorrelationData);
  }

  void write_id(Element element, CorrelationId* id) {
    if (id == nullptr) return;
    open(element);
    write_callers_text(kUniqueId, measure(id->unique_id.data, id->unique_id.length));
    // The default context also takes the messages of other contexts, whose set may differ.
    write_callers_text(kSequence, id->sequence_text.bytes());
    close(element);
  }

  void write_payload() {
    if (!has(kMessageText) && message_.arguments == nullptr && !has(kDetailLocation) &&
        !has(kSupplementalDetail)) {
      return;
    }
    open(kPayload);
    write_field(kMessageText);
    if (message_.arguments != nullptr) write_arguments();
    write_fields(kDetailLocation, kSupplementalDetail);
    close(kPayload);
  }

  void write_arguments() {
    for (ldmmsgarg* argument = message_.arguments;; ++argument) {
      const ByteSpan name = measure(argument->name, argument->name_length);
      const ByteSpan value = measure(argument->value, argument->value_length);
      if (name.empty() && value.empty()) return;
      open(kArgument);
      if (!name.empty()) write_callers_text(kArgumentName, name);
      if (!value.empty()) write_callers_text(kArgumentValue, value);
      close(kArgument);
    }
  }

  bool has(Element field) const { return message_.texts[field].data != nullptr; }

  void write_field(Element field) {
    Text& text = message_.texts[field];
    if (has(field)) write_callers_text(field, measure(text.data, text.length));
  }

  void write_fields(Element first, Element last) {
    for (int field = first; field <= last; ++field) write_field(static_cast<Element>(field));
  }

  ByteSpan measure(const void* text, ub4& length) const {
    if (text == nullptr) return {};
    if (length == ZIR_UNMEASURED) {
      // The message's own set ends the text, also in the log of the default context.
      const size_t nul_width = message_.context->nul_width;
      length = text::before_nul(byte_span(text, ZIR_UNMEASURED - 1), nul_width).size();
    }
    return byte_span(text, length);
  }

  void write_callers_text(Element element, ByteSpan text) {
    const Place place = element == kSupplementalDetail ? words_.detail_place : Place::kElement;
    open(element);
    write_escaped(context_, text, place, output_);
    close(element);
  }

  void write_own_text(Element element, ByteSpan text) {
    open(element);
    output_.put(text);
    close(element);
  }

  void open(Element element) { output_.put(words_.tags[element].opening.bytes()); }
  void close(Element element) { output_.put(words_.tags[element].closing.bytes()); }

  ldmctx& context_;
  const Vocabulary& words_;
  ldmmsg& message_;
  Output& output_;
};

}  // namespace

void write_xml(ldmctx& context, ldmmsg& message, Output& output) {
  XmlWriter(context, message, output).write_message();
}

}  // namespace tessel::diaglog
