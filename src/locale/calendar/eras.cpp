// The calendars that keep the Gregorian months and count years from the start of an era.
#include "locale/calendar/eras.h"

#include <cstring>

#include "locale/calendar/calendar.h"
#include "locale/loader/shortage.h"

namespace tessel::calendar {
namespace {

// 令和, from 2019-05-01: what the shipped file of the Japanese calendar holds. It is numbered as an
// era of the file, and known too where that gives none.
constexpr locale::CalendarFileEra kReiwa = {{"\xCE\xE1\xCF\xC2", "R"}, {4, 1}, 2458605};

}  // namespace

// Those of the file, up to the first that cannot be read.
struct Eras::KeptEras {
  // How many elements are valid. The kept copy stops after them, so none beyond may be read.
  int count;
  locale::CalendarFileEra eras[16];  // as many of them as there are
};

// Gives null when nothing can be kept: without a global area, when the list takes no more, after a
// shortage, or when all 16 places are filled and the file might hold more. file_era then reads
// single records.
const Eras::KeptEras* Eras::kept_eras() {
  if (glo_ == nullptr) return nullptr;
  const locale::KeptKey key = kept_key(locale::KeptKind::kEras, calendar_);
  const void* known = locale::find_kept(*glo_, key);
  if (known == nullptr && locale::keeps_more(*glo_, locale::KeptKind::kEras)) {
    KeptEras all{};
    while (all.count < std::ssize(all.eras) && read_from_file(all.count))
      all.eras[all.count++] = record_;
    if (status_ != LX_STATUS_OK || file_->fell_short() || all.count == std::ssize(all.eras)) {
      return nullptr;
    }
    known = locale::keep(*glo_, key,
                         byte_span(&all, offsetof(KeptEras, eras) + all.count * sizeof record_));
  }
  return static_cast<const KeptEras*>(known);
}

// The file is opened at the first need and stays open for later indexes. status_ records a
// shortage during opening, so that it is not mistaken for a file without eras.
bool Eras::read_from_file(int index) {
  if (!file_) {
    const locale::ShortageWatch watch;
    file_.emplace(calendar_.code);
    status_ = watch.status();
  }
  if (file_->read_era(static_cast<size_t>(index), record_)) return true;
  record_ = kReiwa;
  // The built-in record stands in only for the first era, and the calendar is compared by address,
  // so a copy of the descriptor would not qualify.
  return status_ == LX_STATUS_OK && index == 0 &&
         &calendar_ == lxetbn[LX_CALENDAR_JAPANESE_IMPERIAL];
}

const locale::CalendarFileEra* Eras::file_era(int index) {
  if (const KeptEras* kept = kept_eras()) return index < kept->count ? &kept->eras[index] : nullptr;
  return read_from_file(index) ? &record_ : nullptr;
}

// Numbers the built-in eras first and those of the file after them. The result points to era_,
// which the next call overwrites.
const lxecera* Eras::find(int index) {
  const int built_in = calendar_.era_count;
  if (index < 0 || built_in == 0) return nullptr;
  if (index < built_in) {
    era_ = calendar_.eras[index];
    const locale::CalendarFileEra* next = index == built_in - 1 ? file_era(0) : nullptr;
    // With a first day of 2458605 in the file, the last built-in era ends on 2458604. A first day
    // of 1 would give 0, which means no end.
    if (next != nullptr && next->first_day > 1) era_.last_day = next->first_day - 1;
    return status_ == LX_STATUS_OK ? &era_ : nullptr;
  }
  const locale::CalendarFileEra* record = file_era(index - built_in);
  if (record == nullptr) return nullptr;
  for (size_t form = 0; form < LX_ERA_NAMES; ++form) {
    era_.names[form] = reinterpret_cast<const char*>(record->texts[form]);
    era_.lengths[form] = record->lengths[form];
  }
  era_.first_day = record->first_day;
  era_.last_day = record->last_day;
  return &era_;
}

namespace {

bool holds(const lxecera& era, sb4 day) {
  return era.first_day <= day && (era.last_day == 0 || day <= era.last_day);
}

Status into_era(const lxecdesc& calendar, ldxdate& date, sb4& era_index, lxglo& glo) {
  const sb4 day = day_number_of(date);
  sb4 first_day = 0;
  Eras eras(calendar, &glo);
  for (int index = 0; const lxecera* era = eras.find(index); ++index) {
    if (!holds(*era, day)) continue;
    // The search goes on after a match, and first_day is saved because `era` points to storage
    // that the next find() reuses.
    era_index = index;  // of overlapping eras the last one counts
    first_day = era->first_day;
  }
  // A shortage also ends the loop, so it must be ruled out before the date is said to be in no
  // era.
  if (eras.status() != LX_STATUS_OK) return eras.status();
  if (era_index == LX_NO_ERA) return LX_STATUS_DATE_IN_NO_ERA;
  ldxdate start;
  if (const Status status = set_day_number(start, first_day)) return status;
  // The year in which an era starts is its year 1. 1989-01-07 is in the era from 1926 and gives
  // 1989 - 1926 + 1 = 64; the next day begins a new era and gives 1.
  date.year = static_cast<sb2>(date.year - start.year + 1);
  return LX_STATUS_OK;
}

Status out_of_era(const lxecdesc& calendar, ldxdate& date, sb4& era_index, lxglo& glo) {
  Eras eras(calendar, &glo);
  const lxecera* era = eras.find(era_index);
  if (eras.status() != LX_STATUS_OK) return eras.status();
  if (era == nullptr) return LX_STATUS_UNKNOWN_ERA;
  ldxdate start;
  if (const Status status = set_day_number(start, era->first_day)) return status;
  date.year = static_cast<sb2>(date.year + start.year - 1);
  // The era's bounds are checked on the resulting date: year 64 of the era from 1926 is 1989, but
  // its January 8 is already past the end.
  return holds(*era, day_number_of(date)) ? LX_STATUS_OK : LX_STATUS_DATE_IN_NO_ERA;
}

}  // namespace
}  // namespace tessel::calendar

using namespace tessel::calendar;

boolean lxecg2i(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction, sb4* era,
                lxglo* glo) {
  return convert(into_era, out_of_era, *handle, *out, *in, direction, era, *glo);
}

// Works without a global area, so no eras are kept between calls. On failure the request is
// untouched.
boolean lxegera(const lxecdesc* calendar, sb4 index, lxecerq* request) {
  Eras eras(*calendar, nullptr);
  const lxecera* era = eras.find(index);
  if (era == nullptr) return 0;
  for (size_t form = 0; form < LX_ERA_NAMES; ++form) {
    // A caller passes null for a form it does not want, and that form's length is then not set
    // either.
    if (request->names[form] == nullptr) continue;
    // The terminator is copied too, so each buffer needs room for the length plus 1.
    std::memcpy(request->names[form], era->names[form], era->lengths[form] + 1U);
    request->lengths[form] = era->lengths[form];
  }
  request->first_day = era->first_day;
  request->last_day = era->last_day;
  return 1;
}
