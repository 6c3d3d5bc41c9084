// The setters and getters of a message's texts.
#include "diaglog/message.h"

using namespace tessel::diaglog;

namespace {

// Keeps the pointer and copies nothing, so the text must stay alive and unchanged for as long as
// the message may be written. ZIR_UNMEASURED says that its length has not been taken yet. A null
// text clears the field.
ub4 set_text(ldmmsg* message, Element field, const void* text) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  message->texts[field] = {text, ZIR_UNMEASURED};
  return ZIR_OK;
}

// Hands back the very pointer that was set. Null means either a null message or a field without a
// text.
const void* get_text(const ldmmsg* message, Element field) {
  return message == nullptr ? nullptr : message->texts[field].data;
}

}  // namespace

// This pair and those below differ only in the slot of texts they name, so a new text field needs
// its own Element, a row in the vocabulary's spellings and a pair like this.
ub4 zirSetOrganizationId(ldmmsg* message, const void* text) {
  return set_text(message, kOrganizationId, text);
}
const void* zirGetOrganizationId(const ldmmsg* message) {
  return get_text(message, kOrganizationId);
}

ub4 zirSetComponentId(ldmmsg* message, const void* text) {
  return set_text(message, kComponentId, text);
}
const void* zirGetComponentId(const ldmmsg* message) { return get_text(message, kComponentId); }

ub4 zirSetMessageId(ldmmsg* message, const void* text) {
  return set_text(message, kMessageId, text);
}
const void* zirGetMessageId(const ldmmsg* message) { return get_text(message, kMessageId); }

ub4 zirSetHostingClientId(ldmmsg* message, const void* text) {
  return set_text(message, kHostingClientId, text);
}
const void* zirGetHostingClientId(const ldmmsg* message) {
  return get_text(message, kHostingClientId);
}

ub4 zirSetMessageGroup(ldmmsg* message, const void* text) {
  return set_text(message, kMessageGroup, text);
}
const void* zirGetMessageGroup(const ldmmsg* message) { return get_text(message, kMessageGroup); }

// A new message already has the context's host name here. Setting another replaces the pointer
// only; the name itself remains in the vocabulary for other messages.
ub4 zirSetHostId(ldmmsg* message, const void* text) { return set_text(message, kHostId, text); }
const void* zirGetHostId(const ldmmsg* message) { return get_text(message, kHostId); }

// As with the host name, this overrides the address that zirCreateMsg() filled in, and null
// removes it from this message alone.
ub4 zirSetHostNwAddr(ldmmsg* message, const void* text) {
  return set_text(message, kHostNwAddr, text);
}
const void* zirGetHostNwAddr(const ldmmsg* message) { return get_text(message, kHostNwAddr); }

ub4 zirSetModuleId(ldmmsg* message, const void* text) { return set_text(message, kModuleId, text); }
const void* zirGetModuleId(const ldmmsg* message) { return get_text(message, kModuleId); }

ub4 zirSetProcessId(ldmmsg* message, const void* text) {
  return set_text(message, kProcessId, text);
}
const void* zirGetProcessId(const ldmmsg* message) { return get_text(message, kProcessId); }

ub4 zirSetUserId(ldmmsg* message, const void* text) { return set_text(message, kUserId, text); }
const void* zirGetUserId(const ldmmsg* message) { return get_text(message, kUserId); }

ub4 zirSetUpstreamCompId(ldmmsg* message, const void* text) {
  return set_text(message, kUpstreamCompId, text);
}
const void* zirGetUpstreamCompId(const ldmmsg* message) {
  return get_text(message, kUpstreamCompId);
}

ub4 zirSetDownstreamCompId(ldmmsg* message, const void* text) {
  return set_text(message, kDownstreamCompId, text);
}
const void* zirGetDownstreamCompId(const ldmmsg* message) {
  return get_text(message, kDownstreamCompId);
}

// A message with neither this text nor arguments is reported as ZIR_MISSING_TEXT when it is
// written to a repository.
ub4 zirSetMessageText(ldmmsg* message, const void* text) {
  return set_text(message, kMessageText, text);
}
const void* zirGetMessageText(const ldmmsg* message) { return get_text(message, kMessageText); }

ub4 zirSetDetailLocation(ldmmsg* message, const void* text) {
  return set_text(message, kDetailLocation, text);
}
const void* zirGetDetailLocation(const ldmmsg* message) {
  return get_text(message, kDetailLocation);
}

// The tags around this text depend on the output set: they open a CDATA section where the set has
// square brackets, and are a plain element otherwise.
ub4 zirSetSupplementalDetail(ldmmsg* message, const void* text) {
  return set_text(message, kSupplementalDetail, text);
}
const void* zirGetSupplementalDetail(const ldmmsg* message) {
  return get_text(message, kSupplementalDetail);
}
