// A calendar's texts in the handle's character set, and finding its names in a text.
#include <tesselcore/collation.h>
#include <tesselcore/text.h>

#include <algorithm>

#include "base/bytes.h"
#include "locale/calendar/calendar.h"
#include "locale/calendar/eras.h"
#include "locale/handle/item_text.h"
#include "locale/handle/texts.h"
#include "locale/objects.h"

namespace tessel::calendar {
namespace {

// Bounds the input looked at and each converted name, which pass through buffers of this size.
constexpr size_t kWorkSize = 256;

ByteSpan month_name(const lxecmonth& month, bool full) {
  return full ? byte_span(month.name, month.name_length)
              : byte_span(month.abbreviation, month.abbreviation_length);
}

ByteSpan era_name(const lxecera& era, int form) {
  return byte_span(era.names[form], era.lengths[form]);
}

// Answers one lxereq. The give methods write the text or value for in.index. The match methods
// take in the start of the input with read_input() and try names in turn with accept(), which
// fills in the answer on the first hit. Month and era names are in the calendar's character set
// and the input in the handle's, so names are converted on the way out and the input on the way
// in.
class Request {
 public:
  Request(const lxhnd& handle, const lxecdesc& calendar, lxereq& request)
      : handle_(handle), calendar_(calendar), request_(request), glo_(*request.glo) {}

  // A descriptor's text is handed out as it is wherever the handle's text is made of bytes.
  bool give_descriptor_text(const char* text) {
    return give(byte_span(text), locale::has_16bit_units(handle_));
  }

  bool give_month(bool full) {
    const lxecmonth* month = month_numbered(calendar_, request_.in.index);
    return month != nullptr && give(month_name(*month, full), sets_differ());
  }

  bool give_era(int form) {
    const lxecera* era = find_era(request_.in.index);
    return era != nullptr && give(era_name(*era, form), sets_differ());
  }

  bool give_era_day(sb4 lxecera::*day) {
    const lxecera* era = find_era(request_.in.index);
    if (era != nullptr) request_.out.value = era->*day;
    return era != nullptr;
  }

  // From the last month down, so that "12" is tried before "1".
  bool match_month(bool full) {
    return match([&](ub4 order) {
      for (int number = calendar_.month_count; number >= 1; --number) {
        if (accept(month_name(calendar_.months[number - 1], full), number, order)) return true;
      }
      return false;
    });
  }

  bool match_era(int form) {
    return match([&](ub4 order) {
      // The index reported is the one that give_era() takes. accept() is done with each era before
      // the next find_era(), which may overwrite it.
      for (int index = 0; const lxecera* era = find_era(index); ++index) {
        if (accept(era_name(*era, form), index, order)) return true;
      }
      return false;
    });
  }

 private:
  // A name with the very letters of the input comes before one that only sorts like it. It is found
  // under any sort: TURKISH_AI tells "TIR" from "Tir".
  template <typename Search>
  bool match(Search search) {
    // read_input() comes first, as it fills input_ and comparing_ for accept(). The second search
    // runs only when no name matched in the first.
    return read_input() &&
           (search(LX_COMPARE_BINARY) || search(locale::order_of_names(handle_, glo_)));
  }

  const lxecera* find_era(int index) {
    const lxecera* era = eras_.find(index);
    // A null era may mean that there is none or that the file cannot be read now, and the status
    // tells them apart.
    if (eras_.status() != LX_STATUS_OK) locale::set_status(glo_, eras_.status());
    return era;
  }

  bool sets_differ() const { return handle_.charset_slot != handle_.calendar_charset_slot; }

  // Must succeed before to_handle_set() is called, which uses both sets.
  bool find_sets() {
    handle_set_ = locale::charset_of(handle_, glo_);
    calendar_set_ = locale::charset_in_slot(handle_.calendar_charset_slot, glo_);
    return handle_set_ != nullptr && calendar_set_ != nullptr;
  }

  size_t to_handle_set(ByteSpan text, void* out, size_t room) {
    return locale::convert_bytes(mutable_byte_span(out, room), handle_set_, text, calendar_set_,
                                 glo_);
  }

  bool give(ByteSpan text, bool convert) {
    if (convert && !find_sets()) return false;
    const size_t capacity = request_.length;
    // A length of 0 asks only for the size: it goes into request_.length without the terminator,
    // and the caller's buffer is not touched.
    if (capacity == 0) {
      uint8_t work[kWorkSize];
      request_.length =
          static_cast<ub2>(convert ? to_handle_set(text, work, sizeof work) : text.size());
      return true;
    }
    auto* out = static_cast<uint8_t*>(request_.out.buffer);
    // Room for the terminator is set aside first: of 10 bytes with a 2-byte terminator, 8 are left
    // for text. If the capacity is no more than the terminator's width, only zeros are written.
    const size_t terminator = std::min(locale::terminator_width(handle_), capacity);
    const size_t room = capacity - terminator;
    const size_t length =
        convert ? to_handle_set(text, out, room)
                : lxsCpStr(out, room, text.data(), text.size(), LX_TEXT_RAW, &handle_, &glo_);
    std::fill_n(out + length, terminator, 0);
    request_.length = static_cast<ub2>(length);
    return true;
  }

  // Copies the start of the input, in the calendar's set, and makes a handle to compare it under.
  bool read_input() {
    // A copy of the cursor is read, so the request's own does not move unless accept() finds a
    // name.
    lxmcur in = *request_.in.cursor;
    const size_t length = std::min<size_t>(request_.length, LXMCUR_REMAINING(&in));
    uint8_t copy[kWorkSize];
    lxmcur out;
    lxmopen(sets_differ() ? copy : input_, kWorkSize, &out, &handle_, &glo_, 1);
    input_length_ = lxoCpStr(&out, kWorkSize - 1, &in, length, LX_TEXT_NUL_ENDED, &glo_);
    input_length_ += lxmwclose(&out);
    comparing_ = handle_;
    if (!sets_differ()) return true;
    if (!find_sets()) return false;
    input_length_ = locale::convert_bytes({input_, kWorkSize}, calendar_set_, {copy, input_length_},
                                          handle_set_, glo_);
    // The comparison must read bytes in the calendar's set, which input_ and the names now share.
    return lxpcset(handle_.calendar_charset_slot, &comparing_, &glo_);
  }

  // Answers the request if the input begins with `name` in that order, an LX_COMPARE_ flag.
  bool accept(ByteSpan name, int number, ub4 order) {
    // An empty name would match any input. The length test keeps the comparison within the bytes
    // read.
    if (name.empty() || name.size() > input_length_) return false;
    if (lxsCmpStr(input_, name.size(), name.data(), name.size(),
                  LX_TEXT_NUL_ENDED | LX_COMPARE_IGNORE_CASE | order, &comparing_, &glo_) != 0) {
      return false;
    }
    uint8_t work[kWorkSize];
    // The cursor runs over text in the handle's set, so the name is converted before it is
    // measured: four single-byte letters take 8 bytes in a set of 16-bit units, and
    // request_.length must tell the 8.
    if (sets_differ()) name = {work, to_handle_set(name, work, sizeof work)};
    request_.length = static_cast<ub2>(name.size());
    request_.out.value = number;
    const ub4 characters = lxsCntChar(name.data(), name.size(),
                                      LX_TEXT_NUL_ENDED | LX_UNIT_CHARACTER, &handle_, &glo_);
    // Moves the caller's cursor by as many characters as the name has, so that it stands just
    // behind the match.
    lxoSkip(request_.in.cursor, characters, LX_TEXT_RAW | LX_UNIT_CHARACTER, &glo_);
    return true;
  }

  const lxhnd& handle_;
  const lxecdesc& calendar_;
  lxereq& request_;
  lxglo& glo_;
  // Declared after calendar_ and glo_, because members are initialised in that order and this one
  // uses both.
  Eras eras_{calendar_, &glo_};
  const lxdcs* handle_set_ = nullptr;
  const lxdcs* calendar_set_ = nullptr;
  // Holds nothing of use until read_input() has run, and the same goes for input_.
  lxhnd comparing_;
  uint8_t input_[kWorkSize];
  size_t input_length_ = 0;
};

}  // namespace
}  // namespace tessel::calendar

boolean lxeifnd(const lxhnd* handle, lxereq* request, ub4 item) {
  using namespace tessel::calendar;
  // Cleared first, so that a failure left by an earlier call is not taken for one of this request.
  tessel::locale::set_status(*request->glo, LX_STATUS_OK);
  const lxecdesc* calendar = descriptor_of(*handle);
  // A Gregorian handle gets 0 for every item, even when it has a descriptor.
  if (calendar == nullptr || handle->calendar == LX_CALENDAR_GREGORIAN) return 0;
  Request answer(*handle, *calendar, *request);
  switch (item) {
    case LX_CALENDAR_NAME: return answer.give_descriptor_text(calendar->name);
    case LX_CALENDAR_DESCRIPTION: return answer.give_descriptor_text(calendar->description);
    case LX_CALENDAR_DATE_FORMAT: return answer.give_descriptor_text(calendar->date_format);
    case LX_CALENDAR_MONTH_ABBREVIATION: return answer.give_month(false);
    case LX_CALENDAR_MONTH_NAME: return answer.give_month(true);
    case LX_CALENDAR_MATCH_MONTH_ABBREVIATION: return answer.match_month(false);
    case LX_CALENDAR_MATCH_MONTH_NAME: return answer.match_month(true);
    case LX_CALENDAR_ERA_ABBREVIATION: return answer.give_era(LX_ERA_ABBREVIATED);
    case LX_CALENDAR_ERA_NAME: return answer.give_era(LX_ERA_FULL);
    case LX_CALENDAR_ERA_FORM_2: return answer.give_era(LX_ERA_FORM_2);
    case LX_CALENDAR_ERA_FORM_3: return answer.give_era(LX_ERA_FORM_3);
    case LX_CALENDAR_ERA_FIRST_DAY:
    case LX_CALENDAR_ERA_START: return answer.give_era_day(&lxecera::first_day);
    case LX_CALENDAR_ERA_LAST_DAY:
    case LX_CALENDAR_ERA_END: return answer.give_era_day(&lxecera::last_day);
    case LX_CALENDAR_MATCH_ERA_ABBREVIATION: return answer.match_era(LX_ERA_ABBREVIATED);
    case LX_CALENDAR_MATCH_ERA_NAME: return answer.match_era(LX_ERA_FULL);
    case LX_CALENDAR_MATCH_ERA_FORM_2: return answer.match_era(LX_ERA_FORM_2);
    case LX_CALENDAR_MATCH_ERA_FORM_3: return answer.match_era(LX_ERA_FORM_3);
    default: return 0;
  }
}
