// The conversions as entry points of their own, on the caller's cursor.
#include "runtime/format/conversions.h"
#include "runtime/format/engine.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

struct Target {
  lsfctx* context;
  lxmcur* cursor;
  size_t room;
  lxglo* area;
  size_t* written;

  template <typename Write>
  sword convert(Conversion conversion, Write write) const {
    Output out(context->alphabet, *cursor, std::min<size_t>(room, LXMCUR_REMAINING(cursor)), area);
    const int status = context->alphabet.is_usable() ? write(out) : LSF_FAILED;
    if (written != nullptr) *written = out.size();
    if (status != 0) report_conversion(*context, conversion, status, out.size());
    return status;
  }
};

}  // namespace

sword lsfpcbg(lsfctx* context, lxmcur* out, size_t room, ub8 magnitude, sb8 value, boolean negative,
              boolean is_signed, const lsfdirective* directive, lxglo* glo, size_t* written) {
  return Target{context, out, room, glo, written}.convert(
      Conversion::kInteger, [&](Output& output) {
        if (is_signed != 0)
          return write_integer(output, {*directive}, magnitude_of(value), value < 0);
        return write_integer(output, {*directive}, magnitude, negative != 0);
      });
}

sword slsfpdvoidp(lsfctx* context, lxmcur* out, size_t room, const void* pointer,
                  const lsfdirective* directive, lxglo* glo, size_t* written) {
  return Target{context, out, room, glo, written}.convert(
      Conversion::kInteger, [&](Output& output) {
        return write_pointer(output, {*directive}, reinterpret_cast<uintptr_t>(pointer));
      });
}

sword slsfpfuncp(lsfctx* context, lxmcur* out, size_t room, lpmfunction pointer,
                 const lsfdirective* directive, lxglo* glo, size_t* written) {
  return slsfpdvoidp(context, out, room, reinterpret_cast<void*>(pointer), directive, glo, written);
}

sword lsfpcme(lsfctx* context, lxmcur* out, size_t room, const void* bytes, size_t count,
              const lsfdirective* directive, lxglo* glo, size_t* written) {
  return Target{context, out, room, glo, written}.convert(Conversion::kMemory, [&](Output& output) {
    return write_memory(output, {*directive}, bytes, count);
  });
}

sword lsfpcst(lsfctx* context, lxmcur* out, size_t room, const void* text, size_t length,
              size_t columns, const lsfdirective* directive, lxglo* glo, size_t* written) {
  return Target{context, out, room, glo, written}.convert(Conversion::kText, [&](Output& output) {
    return write_text(output, {*directive}, text, length, columns);
  });
}

sword lsfpcon(lsfctx* context, lxmcur* out, size_t room, const ub1* number, size_t length,
              const lsfdirective* directive, char letter, lxglo* glo, size_t* written) {
  return Target{context, out, room, glo, written}.convert(Conversion::kNumber, [&](Output& output) {
    return write_number(output, {*directive}, letter, number, length, context->ascii);
  });
}

sword lsfpcpad(lsfctx* context, lxmcur* out, size_t room, ub1 pad, size_t count, lxglo* glo,
               size_t* written) {
  return Target{context, out, room, glo, written}.convert(Conversion::kNone, [&](Output& output) {
    output.close_shift();
    while (count != 0 && write_character(output, {}, pad) == 0) --count;
    return 0;
  });
}
