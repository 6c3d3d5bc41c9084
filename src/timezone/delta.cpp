// The delta record. Each zone's two runs are walked in step up to their first difference, so the
// whole comparison reads each table at most once, and can do so from a file.
#include "timezone/delta.h"

#include <tesselcore/timezone_file.h>

#include <algorithm>

#include "base/integers.h"
#include "base/owned_memory.h"
#include "timezone/input_file.h"
#include "timezone/piece_source.h"

namespace tessel::timezone {
namespace {

// Compares a zone image in memory with another one, held in memory or read piece by piece from a
// file, and records which ids differ and the earliest time at which their transitions part. The
// public functions choose the source of the other image and how links are treated, and all the
// comparisons meet in build_delta(), which checks both sides before DeltaBuilder fills the record.
// The marker ties the calls together: it is cleared first and set last, and the two functions that
// read a record refuse one without it.
enum class Links { kFollowTheirZone, kComparedAsZones };

class DeltaBuilder {
 public:
  DeltaBuilder(Image image, PieceSource& other, LdiTZDelta& delta)
      : image_(image), other_(other), delta_(delta) {}

  // Fills all of the record but its versions and its marker.
  ub4 build(Links links) {
    // Starts at the latest time so that any real difference replaces it. It stays there when no
    // zone differs, or when the differing zones exist on one side only.
    delta_.earliest = {
        .year = 9999, .month = 12, .day = 31, .hour = 23, .minute = 59, .second = 59};
    std::memset(delta_.affected, 0, sizeof delta_.affected);
    const bool links_follow = links == Links::kFollowTheirZone;
    for (ub2 id = 1; id <= LDI_MAX_REGION; ++id) {
      // A link that both sides give the same target shares that zone's run, so walking it again
      // would tell nothing new.
      if (links_follow && common_link_target(id) != 0) continue;
      if (const ub4 status = compare_zone(id)) return status;
    }
    // Needs a pass of its own: a link may have a smaller id than its target, whose bit is final
    // only after the first loop.
    for (ub2 id = 1; links_follow && id <= LDI_MAX_REGION; ++id) {
      // For an id that is no common link the target is 0. Ids start at 1, so bit 0 is never set
      // and the id keeps the result of its own comparison.
      if (test_bit(delta_.affected, common_link_target(id))) mark(id);
    }
    delta_.earliest.type = LDI_TIMESTAMP_TZ;
    delta_.earliest.zone_hour = 0;
    delta_.earliest.zone_minute = 0;
    return LTZ_OK;
  }

 private:
  void mark(ub2 id) { set_bit(delta_.affected, id); }

  ub4 mark_from(ub2 id, const LdiDate& time) {
    mark(id);
    // The key counts whole seconds, so nanoseconds play no part.
    if (time_key(&time) < time_key(&delta_.earliest)) delta_.earliest = time;
    return LTZ_OK;
  }

  // The zone to which both sides link `id`, or 0.
  ub2 common_link_target(ub2 id) const {
    const ZoneEntry ours = image_.zone(id);
    const ZoneEntry theirs = other_.directory().zone(id);
    const bool is_common = ours.count != 0 && theirs.count != 0 && ours.reference != id &&
                           ours.reference == theirs.reference && is_zone_id(ours.reference);
    return is_common ? ours.reference : 0;
  }

  ub4 compare_zone(ub2 id) {
    const ZoneEntry ours = image_.zone(id);
    const ZoneEntry theirs = other_.directory().zone(id);
    const ub4 common = std::min(ours.count, theirs.count);
    // A zone that just one side has is marked without a time, so it does not move `earliest`. An
    // id that neither side has stays unmarked.
    if (common == 0) {
      if (ours.count != theirs.count) mark(id);
      return LTZ_OK;
    }
    const bool is_link = theirs.reference != id;
    if (is_link) {
      if (const ub4 status = other_.open_link(theirs)) return status;
    }
    // Runs to the other side's count, not to the common one, because the first surplus transition
    // there supplies the time. With 3 of ours and 5 of theirs, positions 0 to 2 are compared and
    // position 3 ends the walk.
    for (ub4 position = 0; position < theirs.count; ++position) {
      Transition their;
      if (const ub4 status = other_.read(theirs.first + position, is_link, their)) return status;
      // Must come before our transition is read: at this position our run is over, and the index
      // would belong to another zone or to none.
      if (position == ours.count) return mark_from(id, their.time);
      const Transition our = image_.transition(ours.first + position);
      // The earlier of the two times counts, since values from then on may be read differently. If
      // ours changes in March and theirs in April, the record gets March.
      const Lead lead = lead_of(our, their);
      if (lead != Lead::kNeither)
        return mark_from(id, lead == Lead::kFirst ? our.time : their.time);
    }
    // The reverse case: with 5 of ours and 3 of theirs, all 3 agree and our fourth, at first + 3,
    // is where they part.
    if (ours.count > common) return mark_from(id, image_.time_of(ours.first + common));
    return LTZ_OK;
  }

  Image image_;
  PieceSource& other_;
  LdiTZDelta& delta_;
};

// A record that is being reused must not look complete after a failure.
void withdraw(LdiTZDelta* delta, ub4 size) {
  // Writes at the start of the record, so the marker has to remain its first member. A buffer too
  // small for the marker is not touched.
  if (size >= sizeof delta->marker) store<ub4>(delta, 0);
}

ub4 build_delta(const ltzfile* zones, PieceSource& other, ub2 other_version, ub4 direction,
                Links links, LdiTZDelta* delta, ub4 size) {
  withdraw(delta, size);
  if (const ub4 status = other.read_directory()) return status;
  // The header must carry the version asked for, whatever the file was called.
  if (!is_usable(zones) || other.directory().header().content_version != other_version) {
    return LTZ_UNUSABLE;
  }
  if (size < sizeof *delta) return LTZ_TOO_SMALL;
  const Image image(zones);
  delta->old_version = image.header().content_version;
  delta->new_version = other_version;
  // The image was entered as the old side. When it is the new one, only the versions change
  // places, as the comparison itself gives the same zones and time either way.
  if (direction == LDI_DELTA_IMAGE_IS_NEW) std::swap(delta->old_version, delta->new_version);
  if (const ub4 status = other.read_tables()) return status;
  if (const ub4 status = DeltaBuilder(image, other, *delta).build(links)) return status;
  // Set last, so that each failure above leaves the record withdrawn.
  delta->marker = LDI_DELTA_MARKER;
  return LTZ_OK;
}

ub4 build_in_memory(const ltzfile* old_zones, const ltzfile* new_zones, Links links,
                    LdiTZDelta* delta, ub4 size) {
  ub2 version = 0;
  ltzGetFileContentVer(new_zones, &version);  // the builder reports an unusable image
  PieceSource other(nullptr, new_zones);
  return build_delta(old_zones, other, version, LDI_DELTA_IMAGE_IS_OLD, links, delta, size);
}

ub4 message_of(ub4 status) {
  // Callers of the LdiTZ functions can tell a short buffer from other failures, but not those from
  // one another.
  if (status == LTZ_OK) return 0;
  return status == LTZ_TOO_SMALL ? LDI_ERROR_TOO_SMALL : LDI_ERROR_ZONE_DATA;
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel;
using namespace tessel::timezone;

ub4 ltzTZGetDeltaFromDisk(const ltzfile* zones, const ltzfile* other, ub2 version, ub4 direction,
                          SlfStream* file, LdiTZDelta* out, ub4 size) {
  PieceSource source(file, other);
  return build_delta(zones, source, version, direction, Links::kFollowTheirZone, out, size);
}

ub4 ltzGetDelta(const ltzfile* old_zones, const ltzfile* new_zones, LdiTZDelta* out, ub4 size) {
  return build_in_memory(old_zones, new_zones, Links::kComparedAsZones, out, size);
}

ub4 LdiTZGetDeltaSize(const ltzfile* first, const ltzfile* second, ub4* size) {
  // The second image may be absent, the first may not. The size does not depend on either.
  if (!is_usable(first) || (second != nullptr && !is_usable(second))) return LDI_ERROR_ZONE_DATA;
  *size = sizeof(LdiTZDelta);
  return 0;
}

ub4 LdiTZGetDelta(const ltzfile* old_zones, const ltzfile* new_zones, LdiTZDelta* out, ub4 size) {
  return message_of(build_in_memory(old_zones, new_zones, Links::kFollowTheirZone, out, size));
}

ub4 LdiTZGetDeltaFromDisk(const ltzfile* zones, ub2 version, ub4 direction, LdiTZDelta* out,
                          ub4 size, ub4 options, ub4* how) {
  // Repeated here because the returns below can come before build_delta() is reached.
  withdraw(out, size);
  char path[LDI_ZONE_PATH_SIZE];
  ub4 file_size;
  if (LdiTZGetPathAndSize(version, LTZ_KIND_LARGE, path, sizeof path - 1, &file_size, nullptr,
                          nullptr) != LDI_FILE_OK) {
    return LDI_ERROR_ZONE_DATA;
  }
  Owned<ub1> whole;
  // Left empty on request, or if no memory is obtained. Both cases go on to the streamed
  // comparison.
  if ((options & LDI_DELTA_STREAMED) == 0) whole = allocate_array<ub1>(file_size);
  ub4 status;
  if (whole) {
    // Takes `file_size` as the room in the buffer, so a file that has grown since the search is
    // refused, not cut short.
    if (LdiTZReadFile(path, whole.get(), &file_size) != 0) return LDI_ERROR_ZONE_DATA;
    const auto* other = reinterpret_cast<const ltzfile*>(whole.get());
    status = ltzTZGetDeltaFromDisk(zones, other, version, direction, nullptr, out, size);
  } else {
    InputFile file(path, 0);
    if (file.stream() == nullptr) return LDI_ERROR_ZONE_DATA;
    status = ltzTZGetDeltaFromDisk(zones, nullptr, version, direction, file.stream(), out, size);
    if (!file.close()) return LDI_ERROR_ZONE_DATA;
  }
  *how &= ~ub4{LDI_DELTA_STREAMED | LDI_DELTA_READ_WHOLE};
  *how |= whole ? LDI_DELTA_READ_WHOLE : LDI_DELTA_STREAMED;
  // `how` names the path taken even when the comparison failed. The earlier returns leave it as it
  // was.
  return message_of(status);
}

ub4 LdiTZGetDeltaBitmap(const LdiTZDelta* delta, ub1* bitmap) {
  if (delta->marker != LDI_DELTA_MARKER) return LDI_ERROR_INCONSISTENT;
  std::memcpy(bitmap, delta->affected, sizeof delta->affected);
  return 0;
}

ub4 LdiTZGetDeltaMinAffectedTime(const LdiTZDelta* delta, LdiDate* earliest) {
  // A complete record without any timed difference passes, and yields the last second of the year
  // 9999.
  if (delta->marker != LDI_DELTA_MARKER || delta->earliest.type != LDI_TIMESTAMP_TZ) {
    return LDI_ERROR_INCONSISTENT;
  }
  *earliest = delta->earliest;
  return 0;
}
