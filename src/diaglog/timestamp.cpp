/*
 * Turns dates into text by compiling one format into a model once and running that model for each
 * date. The text is made in one of three ways: as Unicode units, as bytes of the context's own
 * set, or as ASCII that is then converted. prepare() chooses the way and sets up the handle and
 * the model, so it must succeed before print() is called. The results share one buffer, which each
 * print() overwrites.
 */
#include "diaglog/timestamp.h"

#include <tesselcore/calendar.h>
#include <tesselcore/convert.h>
#include <tesselcore/datetime_text.h>

#include "diaglog/context.h"

namespace tessel::diaglog {
namespace {

constexpr char kFormat[] = "YYYY-MM-DD\"T\"HH24:MI:SS.FFTZH:TZM";
constexpr ub1 kFractionDigits = 4;

}  // namespace

ub4 TimestampPrinter::prepare(ldmctx& context) {
  // A copy, so that switching the calendar below does not change the context's own handle.
  handle_ = context.unicode != nullptr ? *context.unicode : *context.handle;
  handle_.calendar = LX_CALENDAR_GREGORIAN;
  const Text format = encode(context, kFormat);
  if (format.data == nullptr) return ZIR_OUT_OF_MEMORY;
  // An escape-switched set skips the attempt and goes straight to the ASCII fallback. The encoded
  // format can be freed in either case, because printing needs only the model.
  const bool is_compiled = !context.is_escape_switched && compile(context, format);
  context.pool->free(format.data);
  if (is_compiled) return ZIR_OK;
  // Unicode output has no fallback, so a format that fails to compile ends here.
  if (context.unicode != nullptr) return ZIR_NO_TIME_DATA;

  // No format can be read in an escape-switched set, and none can quote in Turkish EBCDIC. Their
  // time stamps are printed in ASCII and converted.
  is_ascii_ = true;
  if (lxhLaToId(".US7ASCII", 0, &handle_, LX_LOCALE_TERMINATED, context.glo) == nullptr)
    return ZIR_BAD_CHARSET;
  // The length leaves out the terminating NUL that sizeof counts.
  return compile(context, {kFormat, sizeof kFormat - 1}) ? ZIR_OK : ZIR_NO_TIME_DATA;
}

// The Unicode parser takes its length in units, the other in bytes, hence the division of the byte
// length.
bool TimestampPrinter::compile(ldmctx& context, Text format) {
  ub4 length = 0;
  if (context.unicode != nullptr) {
    return LdiParseForOutputU(&handle_, static_cast<const lxuchar*>(format.data),
                              format.length / sizeof(lxuchar), model_, sizeof model_, &length) == 0;
  }
  return LdiParseForOutput(&handle_, context.glo, static_cast<const char*>(format.data),
                           format.length, model_, sizeof model_, &length) == 0;
}

ByteSpan TimestampPrinter::print(ldmctx& context, const LdiDate& value) {
  if (context.unicode != nullptr) return print_units(context, value);
  if (!is_ascii_) return print_bytes(context, value, text_);

  // The conversion needs its source and its target apart, so the ASCII text goes to the stack and
  // only the converted text to text_.
  uint8_t room[sizeof text_];
  const ByteSpan ascii = print_bytes(context, value, room);
  const lxdcs* from = locale::charset_of(handle_, *context.glo);
  const lxdcs* to = locale::charset_of(*context.handle, *context.glo);
  return {text_, lxgcnv(text_, to, sizeof text_, ascii.data(), from, ascii.size(), context.glo)};
}

// The library counts units while the span counts bytes: 30 units make 60 bytes where lxuchar has
// two. An error gives an empty span.
ByteSpan TimestampPrinter::print_units(ldmctx& context, const LdiDate& value) {
  ub4 units = 0;
  const ub4 error =
      LdiDateToStringU(&handle_, &value, kFractionDigits, model_, reinterpret_cast<lxuchar*>(text_),
                       sizeof text_ / sizeof(lxuchar), &units, nullptr, nullptr, context.zones);
  return {text_, error == 0 ? units * sizeof(lxuchar) : 0};
}

// The caller picks the room, which lets print() use this both for final text and for ASCII still
// to be converted.
ByteSpan TimestampPrinter::print_bytes(ldmctx& context, const LdiDate& value,
                                       MutableByteSpan room) {
  ub4 length = 0;
  const ub4 error = LdiDateToString(&handle_, context.glo, &value, kFractionDigits, model_,
                                    reinterpret_cast<char*>(room.data()), room.size(), &length,
                                    nullptr, nullptr, context.zones);
  return room.first(error == 0 ? length : 0);
}

}  // namespace tessel::diaglog
