/*
 * Encodes the fixed strings of the XML output into a context's character set ahead of time, so
 * that they are ready when messages are written. encode() chooses between widening to Unicode,
 * plain copying and conversion, and the tags, type names, levels, substitutes and host texts all
 * pass through it. The results come from the context's pool. The pool, the locale fields and the
 * host names in system must therefore be set before encode_vocabulary() runs.
 */
#include "diaglog/vocabulary.h"

#include <tesselcore/convert.h>
#include <tesselcore/integer_text.h>
#include <tesselcore/unicode_text.h>

#include "diaglog/context.h"
#include "locale/objects.h"

namespace tessel::diaglog {
namespace {

// The indentation and line ends are part of the strings. A container's opening tag ends its line,
// while that of a text element does not, so no white space gets into the value.
struct Spelling {
  Element element;
  const char* opening;
  const char* closing;
};

// Rows may stand in any order, because encode_vocabulary() stores each pair under its element.
constexpr Spelling kSpellings[] = {
    {kMessage, "<MESSAGE>\n", "</MESSAGE>\n"},
    {kHeader, "  <HEADER>\n", "  </HEADER>\n"},
    {kTimestamp, "    <TSTZ_ORIGINATING>", "</TSTZ_ORIGINATING>\n"},
    {kOrganizationId, "    <ORG_ID>", "</ORG_ID>\n"},
    {kComponentId, "    <COMPONENT_ID>", "</COMPONENT_ID>\n"},
    {kMessageId, "    <MSG_ID>", "</MSG_ID>\n"},
    {kHostingClientId, "    <HOSTING_CLIENT_ID>", "</HOSTING_CLIENT_ID>\n"},
    {kType, "    <MSG_TYPE TYPE=\"", "\"></MSG_TYPE>\n"},
    {kMessageGroup, "    <MSG_GROUP>", "</MSG_GROUP>\n"},
    {kLevel, "    <MSG_LEVEL>", "</MSG_LEVEL>\n"},
    {kHostId, "    <HOST_ID>", "</HOST_ID>\n"},
    {kHostNwAddr, "    <HOST_NWADDR>", "</HOST_NWADDR>\n"},
    {kModuleId, "    <MODULE_ID>", "</MODULE_ID>\n"},
    {kProcessId, "    <PROCESS_ID>", "</PROCESS_ID>\n"},
    {kUserId, "    <USER_ID>", "</USER_ID>\n"},
    {kCorrelationData, "  <CORRELATION_DATA>\n", "  </CORRELATION_DATA>\n"},
    {kUpstreamCompId, "    <UPSTREAM_COMPONENT_ID>", "</UPSTREAM_COMPONENT_ID>\n"},
    {kDownstreamCompId, "    <DOWNSTREAM_COMPONENT_ID>", "</DOWNSTREAM_COMPONENT_ID>\n"},
    {kExecContextId, "    <EXEC_CONTEXT_ID>\n", "    </EXEC_CONTEXT_ID>\n"},
    {kErrorInstanceId, "    <EID>\n", "    </EID>\n"},
    {kUniqueId, "      <UNIQUE_ID>", "</UNIQUE_ID>\n"},
    {kSequence, "      <SEQ>", "</SEQ>\n"},
    {kPayload, "  <PAYLOAD>\n", "  </PAYLOAD>\n"},
    {kMessageText, "    <MSG_TEXT>", "</MSG_TEXT>\n"},
    {kArgument, "    <MSG_ARGS>\n", "    </MSG_ARGS>\n"},
    {kArgumentName, "      <NAME>", "</NAME>\n"},
    {kArgumentValue, "      <VALUE>", "</VALUE>\n"},
    {kDetailLocation, "    <DETAIL_PATH>", "</DETAIL_PATH>\n"},
    {kSupplementalDetail, "    <SUPPL_DETAIL><![CDATA[", "]]></SUPPL_DETAIL>\n"},
};
// Compares the number of rows only. Each element still needs exactly one row, or its tags stay
// unset.
static_assert(std::size(kSpellings) == kElementCount);

// Indexed by message type, so the order must follow the ZIR_TYPE_ values up to ZIR_TYPE_TRACE.
constexpr const char* kTypeNames[] = {"UNKNOWN", "INTERNAL_ERROR", "ERROR",
                                      "WARNING", "NOTIFICATION",   "TRACE"};

// Takes the encoder as a parameter so that ASCII and the output set share one list. The order must
// match the fields of Substitutes. The fourth string closes a CDATA section and opens another,
// which lets a text containing the end mark be split over two.
template <typename Encode>
Substitutes make_substitutes(Encode text) {
  return {text("&amp;"), text("&lt;"), text("&gt;"), text("]]><![CDATA["), text("?")};
}

// The room includes a terminator, but the returned length is in bytes without it: "ERROR" takes 6
// units and has a length of 10 where a unit has two bytes.
Text widen(ldmctx& context, const char* ascii, ub4 length) {
  auto* units = static_cast<lxuchar*>(context.pool->allocate((length + 1UL) * sizeof(lxuchar)));
  if (units == nullptr) return {};
  lxuCpCplrStr(context.unicode, units, ascii, length + 1);
  return {units, static_cast<ub4>(length * sizeof(lxuchar))};
}

// Copies the terminator too, though the length leaves it out.
Text copy(ldmctx& context, const char* ascii, ub4 length) {
  void* bytes = context.pool->allocate(length + 1UL);
  if (bytes == nullptr) return {};
  return {std::memcpy(bytes, ascii, length + 1UL), length};
}

Text convert(ldmctx& context, const char* ascii, ub4 length) {
  const lxdcs* from = locale::ascii_charset(*context.glo);
  const lxdcs* to = locale::charset_of(*context.handle, *context.glo);
  // The most the text can grow to: 5 characters at a ratio of 2 need 10 bytes. The terminator
  // comes on top, as wide as the set requires.
  const size_t room = length * lxgratio(to, from, context.glo);
  auto* bytes = static_cast<uint8_t*>(context.pool->allocate(room + context.nul_width));
  if (bytes == nullptr) return {};
  const size_t converted = lxgcnv(bytes, to, room, ascii, from, length, context.glo);
  std::memset(bytes + converted, 0, context.nul_width);
  return {bytes, static_cast<ub4>(converted)};
}

// The Arabic EBCDIC sets have none.
bool has_brackets(const ldmctx& context) {
  const text::Charset charset(*context.handle, *context.glo);
  // Escape-switched sets count as having brackets without a lookup. For the others, an empty
  // result means that the set lacks the character.
  return context.is_escape_switched ||
         (!charset.from_unicode('[').empty() && !charset.from_unicode(']').empty());
}

}  // namespace

// The text must end with a NUL. Unicode is tested first; after that, a plain copy will do only if
// the set extends ASCII and its NUL is one byte wide. The caller gets a new pool record, or null
// data when memory runs out.
Text encode(ldmctx& context, const char* ascii) {
  const ub4 length = std::strlen(ascii);
  if (context.unicode != nullptr) return widen(context, ascii, length);
  const bool extends_ascii = context.nul_width == 1 && lxhasc(context.handle, context.glo) != 0;
  return extends_ascii ? copy(context, ascii, length) : convert(context, ascii, length);
}

Text encode_number(ldmctx& context, ub4 number) {
  char digits[LCV_LONGEST_32 + 1];
  // lcv42b() returns the number of digits, which is where the terminator belongs: 17 gives 2, so
  // digits[2] is set. The array is local, but encode() returns a copy.
  digits[lcv42b(digits, static_cast<sb4>(number), 10)] = '\0';
  return encode(context, digits);
}

// These point at string literals, so they take no memory from a pool and must not be freed.
Substitutes ascii_substitutes() {
  return make_substitutes([](const char* ascii) {
    return Text{ascii, static_cast<ub4>(std::strlen(ascii))};
  });
}

// Goes on after a failure and reports it once at the end. When it returns false, some entries have
// null data, so the vocabulary is not fit for use.
bool encode_vocabulary(ldmctx& context) {
  bool complete = true;
  const auto checked = [&](Text text) {
    complete &= text.data != nullptr;
    return text;
  };
  const auto text = [&](const char* ascii) { return checked(encode(context, ascii)); };

  Vocabulary& words = context.vocabulary;
  for (const Spelling& spelling : kSpellings) {
    words.tags[spelling.element] = {text(spelling.opening), text(spelling.closing)};
  }
  for (ub4 type = 0; type <= ZIR_TYPE_TRACE; ++type)
    words.type_names[type] = text(kTypeNames[type]);
  for (ub4 level = ZIR_MIN_LEVEL; level <= ZIR_MAX_LEVEL; ++level) {
    words.levels[level] = checked(encode_number(context, level));
  }
  // A CDATA section cannot be opened without square brackets. In a set that lacks them, the detail
  // gets plain tags instead of those from the table, and its place says that it stands in an
  // ordinary element.
  words.detail_place = has_brackets(context) ? Place::kCdataSection : Place::kElement;
  if (words.detail_place == Place::kElement) {
    words.tags[kSupplementalDetail] = {text("    <SUPPL_DETAIL>"), text("</SUPPL_DETAIL>\n")};
  }
  words.substitutes = make_substitutes(text);
  words.host_name = text(context.system.host_name);
  words.host_address = text(context.system.host_address);
  return complete;
}

}  // namespace tessel::diaglog

using namespace tessel::diaglog;

// The outputs that were given are set even on failure, to null and 0. The length is in bytes,
// without the terminator. The text is the caller's to return through zirDestroyEncStr().
ub4 zirEncStr(ldmctx* context, const char* text, void** encoded, ub4* length) {
  const bool has_arguments =
      context != nullptr && text != nullptr && encoded != nullptr && length != nullptr;
  const Text result = has_arguments ? encode(*context, text) : Text{};
  if (encoded != nullptr) *encoded = const_cast<void*>(result.data);
  if (length != nullptr) *length = result.length;
  if (!has_arguments) return ZIR_NULL_POINTER;
  return result.data == nullptr ? ZIR_OUT_OF_MEMORY : ZIR_OK;
}

// The context must be the one that encoded the text, since the text goes back to that context's
// pool. A null text is accepted even without a context.
ub4 zirDestroyEncStr(ldmctx* context, void* encoded) {
  if (encoded == nullptr) return ZIR_OK;
  if (context == nullptr) return ZIR_NULL_POINTER;
  context->pool->free(encoded);
  return ZIR_OK;
}

// The text belongs to the context and is also used by its messages, so it must not be passed to
// zirDestroyEncStr().
const void* zirCurrHostId(ldmctx* context) {
  return context == nullptr ? nullptr : context->vocabulary.host_name.data;
}

// Owned by the context in the same way as the host name.
const void* zirCurrHostNwAddr(ldmctx* context) {
  return context == nullptr ? nullptr : context->vocabulary.host_address.data;
}
