/*
 * Compiles the default format models of a session and picks the one that fits a type.
 * refresh_defaults does the work only when the formats are marked as changed, and clears the mark
 * after success. find_default_model refreshes before it picks, and its result points into the
 * caller's LdiDefFmts, so it must not outlive that. The LdiInitDef functions compile without
 * asking for the mark. LdiDefaultCheck walks a model to see whether a value read with it would
 * depend on the reference date or the session.
 */
#include "datetime/text/model/defaults.h"

#include "date/format/kept_models.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {
namespace {

// Fills the slots in order and stops at the first failure, so earlier slots may be new while later
// ones are still old. `without_date_format` is the error for an empty date format alone.
Status compile_defaults(const lxhnd& handle, const lxhnd& chosen, lxglo& glo, LdiDefFmts& defaults,
                        Status without_date_format) {
  const std::pair<ub4, LdiFmt*> slots[] = {{LX_ITEM_DATE_FORMAT, defaults.date},
                                           {LX_ITEM_TIMESTAMP_FORMAT, defaults.timestamp},
                                           {LX_ITEM_TIME_FORMAT, defaults.time},
                                           {LX_ITEM_TIMESTAMP_TZ_FORMAT, defaults.timestamp_tz},
                                           {LX_ITEM_TIME_TZ_FORMAT, defaults.time_tz}};
  for (const auto& [item, slot] : slots) {
    text::SettingText buffer;
    const std::string_view format =
        as_text(text::setting_for_twin(handle, chosen, item, buffer, glo));
    if (format.empty()) {
      return item == LX_ITEM_DATE_FORMAT ? without_date_format : Status{LDX_ERROR_INTERNAL};
    }
    // A slot is never left with half a model, which has no end.
    LdiFmt model[LDI_MODEL_SIZE];
    ub4 length;
    if (const Status status =
            LdiParseForInput(&chosen, &glo, format.data(), static_cast<ub4>(format.size()), model,
                             sizeof model, &length)) {
      return status;
    }
    // The length includes the end token, so the copy is complete although bytes of an older,
    // longer model may follow it.
    copy_bytes(slot, {model, length});
  }
  return 0;
}

// What a value takes from the reference date or the session unless its text gives it.
enum Part : unsigned {
  kYear = LDI_KNOWN_YEAR,
  kMonth = LDI_KNOWN_MONTH,
  kZoneHour = LDI_KNOWN_ZONE,
  // `known` has a single bit for the whole zone. The next bit is used here so that hours and
  // minutes can be ticked off separately.
  kZoneMinute = LDI_KNOWN_ZONE << 1
};

constexpr unsigned parts_given_by(int code) {
  if (kWholeYears.contains(code)) return kYear;
  if (kMonths.contains(code)) return kMonth;
  switch (code) {
    // The day of the year fixes the month, and a Julian day fixes the year as well.
    case LDI_ELEMENT_DDD: return kMonth;
    case LDI_ELEMENT_J: return kYear | kMonth;
    case LDI_ELEMENT_TZH: return kZoneHour;
    case LDI_ELEMENT_TZM: return kZoneMinute;
    case LDI_ELEMENT_TZR: return kZoneHour | kZoneMinute;
    default: return 0;
  }
}

}  // namespace

Status refresh_defaults(const lxhnd& handle, lxhnd& chosen, lxglo& glo, LdiDefFmts& defaults) {
  // Without a change the models in `defaults` are used as they are, so they must have been filled
  // before.
  if (!locale::has_changed_formats(chosen, locale::FormatReader::kDateTime)) return 0;
  // The size of the stretch of lxhnd from the date format to the end of the timestamp with zone
  // format. It depends on the order of the fields there: moving a format out of that stretch
  // changes what is covered.
  constexpr size_t kFormatBytes = offsetof(lxhnd, timestamp_tz_format) +
                                  sizeof handle.timestamp_tz_format - offsetof(lxhnd, date_format);
  const Status status = date::compile_once<kFormatBytes>(
      locale::KeptKind::kDateTimeModels, handle, chosen, glo, defaults,
      [&](const lxhnd& own, const lxhnd& reader) {
        return compile_defaults(own, reader, glo, defaults, LDX_ERROR_CONVERSION);
      });
  // After a failure the mark stays, so the next call tries again.
  if (status == 0) locale::note_read_formats(chosen, locale::FormatReader::kDateTime);
  return status;
}

Status find_default_model(lxhnd& handle, lxhnd& chosen, lxglo& glo, ub4 type, LdiDefFmts& defaults,
                          const LdiFmt*& model) {
  if (const Status status = refresh_defaults(handle, chosen, glo, defaults)) return status;
  // A twin has cleared only its own mark. Unless the handle's is cleared too, a change that a DATE
  // context has read before would be compiled again by each call.
  if (!locale::has_flag(handle, LX_HANDLE_FORMATS_CHANGED) &&
      locale::has_changed_formats(handle, locale::FormatReader::kDateTime)) {
    locale::note_read_formats(handle, locale::FormatReader::kDateTime);
  }
  switch (type) {
    case LDI_DATE: model = defaults.date; return 0;
    case LDI_TIME: model = defaults.time; return 0;
    case LDI_TIME_TZ: model = defaults.time_tz; return 0;
    case LDI_TIMESTAMP:
    // A value WITH LOCAL TIME ZONE shares the model of a plain timestamp.
    case LDI_TIMESTAMP_LTZ: model = defaults.timestamp; return 0;
    case LDI_TIMESTAMP_TZ: model = defaults.timestamp_tz; return 0;
    default: return LDI_ERROR_TYPE;
  }
}

}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInitDef(const lxhnd* handle, lxglo* glo, LdiDefFmts* defaults) {
  return compile_defaults(*handle, *handle, *glo, *defaults, LDX_ERROR_INTERNAL);
}

ub4 LdiInitDefU(const lxhnd* handle, LdiDefFmts* defaults) {
  return with_units(handle, [&](lxhnd& twin) {
    // The settings come from the caller's handle, but the models are compiled for the twin.
    return compile_defaults(*handle, twin, *twin.glo, *defaults, LDX_ERROR_INTERNAL);
  });
}

ub4 Ldirdf(lxhnd* handle, lxglo* glo, LdiDefFmts* defaults) {
  return refresh_defaults(*handle, *handle, *glo, *defaults);
}

ub4 LdiDefaultCheck(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, ub4 known,
                    LdiDefFmts* defaults, ub4* depends) {
  if (const Status status = choose_model(*handle, *handle, *glo, type, defaults, model)) {
    return status;
  }
  if (!is_date_time_type(type)) return LDI_ERROR_TYPE;
  // Starts from all that the type needs and the caller doesn't know, then strikes out what the
  // model gives. For a DATE with nothing known, "YYYY-MM-DD" leaves nothing, so the answer is 0.
  unsigned needed = has_date(type) ? (kYear | kMonth) & ~known : 0;
  if (has_zone(type) && !(known & LDI_KNOWN_ZONE)) needed |= kZoneHour | kZoneMinute;

  for (Token token(model); !token.is_end(); token = token.next()) {
    const int code = token.code();
    if (kOutputOnly.contains(code)) return LDX_ERROR_UNKNOWN_ELEMENT;
    // A short year, or RRRR, needs the reference date to complete it. While the year is still
    // wanted this settles the answer: `needed` isn't zero, and the rest of the model isn't looked
    // at.
    if ((needed & kYear) && (kShortYears.contains(code) || code == LDI_ELEMENT_RRRR)) break;
    needed &= ~parts_given_by(code);
  }
  *depends = needed != 0;
  return 0;
}
