// The calendars that keep the Gregorian months and count years from the start of an era.
#include "locale/calendar/eras.h"

#include <cstring>

#include "locale/calendar/calendar.h"
#include "locale/loader/shortage.h"

namespace tessel::calendar {
namespace {

// 令和, from 2019-05-01: what the shipped file of the Japanese calendar holds. It is numbered as an
// era of the file, and known without one too.
constexpr locale::CalendarFileEra kReiwa = {{"\xCE\xE1\xCF\xC2", "R"}, {4, 1}, 2458605};

}  // namespace

bool Eras::read_from_file(int index) {
  if (!file_) {
    const locale::ShortageWatch watch;
    file_.emplace(calendar_.code);
    status_ = watch.status();
  }
  const bool is_empty = status_ == LX_STATUS_OK && file_->head().era_count == 0;
  if (is_empty && index == 0 && &calendar_ == lxetbn[LX_CALENDAR_JAPANESE_IMPERIAL]) {
    record_ = kReiwa;
    return true;
  }
  return file_->read_era(static_cast<size_t>(index), record_);
}

const lxecera* Eras::find(int index) {
  const int built_in = calendar_.era_count;
  if (index < 0 || built_in == 0) return nullptr;
  if (index < built_in) {
    era_ = calendar_.eras[index];
    if (index == built_in - 1 && read_from_file(0) && record_.first_day > 1) {
      era_.last_day = record_.first_day - 1;
    }
    return status_ == LX_STATUS_OK ? &era_ : nullptr;
  }
  if (!read_from_file(index - built_in)) return nullptr;
  for (size_t form = 0; form < LX_ERA_NAMES; ++form) {
    era_.names[form] = reinterpret_cast<const char*>(record_.texts[form]);
    era_.lengths[form] = record_.lengths[form];
  }
  era_.first_day = record_.first_day;
  era_.last_day = record_.last_day;
  return &era_;
}

namespace {

bool holds(const lxecera& era, sb4 day) {
  return era.first_day <= day && (era.last_day == 0 || day <= era.last_day);
}

Status into_era(const lxecdesc& calendar, ldxdate& date, sb4& era_index, lxglo&) {
  const sb4 day = day_number_of(date);
  sb4 first_day = 0;
  Eras eras(calendar);
  for (int index = 0; const lxecera* era = eras.find(index); ++index) {
    if (!holds(*era, day)) continue;
    era_index = index;  // of overlapping eras the last one counts
    first_day = era->first_day;
  }
  if (eras.status() != LX_STATUS_OK) return eras.status();
  if (era_index == LX_NO_ERA) return LX_STATUS_DATE_IN_NO_ERA;
  ldxdate start;
  if (const Status status = set_day_number(start, first_day)) return status;
  date.year = static_cast<sb2>(date.year - start.year + 1);
  return LX_STATUS_OK;
}

Status out_of_era(const lxecdesc& calendar, ldxdate& date, sb4& era_index, lxglo&) {
  Eras eras(calendar);
  const lxecera* era = eras.find(era_index);
  if (eras.status() != LX_STATUS_OK) return eras.status();
  if (era == nullptr) return LX_STATUS_UNKNOWN_ERA;
  ldxdate start;
  if (const Status status = set_day_number(start, era->first_day)) return status;
  date.year = static_cast<sb2>(date.year + start.year - 1);
  return holds(*era, day_number_of(date)) ? LX_STATUS_OK : LX_STATUS_DATE_IN_NO_ERA;
}

}  // namespace
}  // namespace tessel::calendar

using namespace tessel::calendar;

boolean lxecg2i(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction, sb4* era,
                lxglo* glo) {
  return convert(into_era, out_of_era, *handle, *out, *in, direction, era, *glo);
}

boolean lxegera(const lxecdesc* calendar, sb4 index, lxecerq* request) {
  Eras eras(*calendar);
  const lxecera* era = eras.find(index);
  if (era == nullptr) return 0;
  for (size_t form = 0; form < LX_ERA_NAMES; ++form) {
    if (request->names[form] == nullptr) continue;
    std::memcpy(request->names[form], era->names[form], era->lengths[form] + 1U);
    request->lengths[form] = era->lengths[form];
  }
  request->first_day = era->first_day;
  request->last_day = era->last_day;
  return 1;
}
