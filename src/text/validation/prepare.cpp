// String preparation (RFC 3454): map, normalise, prohibit, check the direction. All of it works on
// Unicode values in fixed buffers on the stack.
#include <tesselcore/normalization.h>
#include <tesselcore/text_validation.h>

#include "locale/format/boot.h"
#include "locale/format/profile.h"
#include "locale/objects.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "text/validation/unicode_forms.h"
#include "text/writer.h"

using namespace tessel;
using namespace tessel::text;
using locale::ProfileView;

namespace {

using Values = std::span<const uint32_t>;

constexpr size_t kLongestInput = 1023;
constexpr size_t kMostValues = 4096;
// This is 1024 units of UTF-16, so normalised text has at most 1024 values, well within
// kMostValues.
constexpr size_t kNormalisedBytes = 2048;
constexpr size_t kMostComposedParts = 4;  // in one character, as in U+1F82

// The index of `value` among sorted values, or of the range that holds it; else -1.
sb4 index_of(Values sorted, uint32_t value) {
  const auto found = std::lower_bound(sorted.begin(), sorted.end(), value);
  return found != sorted.end() && *found == value ? found - sorted.begin() : -1;
}

// The ranges must be sorted and must not overlap. With 10-20 and 30-40, the value 25 stops at the
// second range, whose lowest is 30, and gives -1; 35 stops there too and gives 1.
sb4 index_of(std::span<const locale::ValueRange> sorted, uint32_t value) {
  const auto found =
      std::partition_point(sorted.begin(), sorted.end(),
                           [&](const locale::ValueRange& range) { return range.highest < value; });
  return found != sorted.end() && found->lowest <= value ? found - sorted.begin() : -1;
}

// The order of `values` decides, not that of the table: the result is the index for the earliest
// value that the table holds.
template <typename Table>
sb4 first_found(Table table, Values values) {
  for (const uint32_t value : values) {
    if (const sb4 index = index_of(table, value); index >= 0) return index;
  }
  return -1;
}

// Each step returns a status.
class Preparation {
 public:
  explicit Preparation(ProfileView profile) : profile_(profile) {}

  ub4 decode_and_map(ByteSpan text) {
    while (!text.empty()) {
      // The leading one bits of the lead byte give the width: 0xE2 is 11100010, so 3. Bytes from
      // 0xF8 up give 5 to 8, which check_utf8() refuses.
      const size_t width = text[0] < 0x80 ? 1 : std::countl_one(text[0]);
      // check_utf8() slices the text by `width`, so a character that runs past the end must not
      // reach it. The empty result counts as malformed.
      const CheckedCharacter checked =
          width <= text.size() ? check_utf8(text, width) : CheckedCharacter();
      if (checked.width == 0) return LX_PREP_STATUS_MALFORMED;
      // The profile is searched with the packed form, and values_ holds that form from here on.
      const uint32_t value = pack_code_point(checked.code_point);
      const sb4 index = index_of(profile_.mapped_values(), value);
      // `mapped` may point at the local `value`, so it is good for this turn of the loop only. An
      // empty replacement deletes the character.
      const Values mapped = index < 0 ? Values(&value, 1) : profile_.replacement(index);
      // count_ never exceeds kMostValues, so the subtraction cannot wrap, as adding the sizes
      // first might.
      if (mapped.size() > kMostValues - count_) return LX_STATUS_OUTPUT_TOO_SMALL;
      for (const uint32_t each : mapped) values_[count_++] = each;
      text = text.subspan(width);
    }
    return LX_STATUS_OK;
  }

  ub4 normalise(const lxdcs* utf16, lxglo& glo) {
    // The normaliser knows a later Unicode than a profile may, and could turn a character that the
    // profile does not know into one that it should have mapped: U+1D2C into "A".
    had_unassigned_ = holds(locale::kUnassignedSection, values());

    // A value takes at most four bytes of UTF-16, a surrogate pair, so the writer cannot run out
    // of room and the results of put() are ignored.
    uint8_t input[4 * kMostValues];
    TextWriter units(input, sizeof input);
    for (const uint32_t value : values()) units.put(Character::from_code(value, /*in_units=*/true));

    // In one piece, since nothing would compose across the end of one.
    uint8_t decomposed[kMostComposedParts * kNormalisedBytes];
    sb4 position = 0;
    // The status is read back after the call, so one left by earlier work must not pass for a
    // failure here.
    clear_status(glo);
    const ub4 size = lxcsDeCompose(utf16, decomposed, sizeof decomposed, input, units.size(),
                                   &position, LX_DECOMPOSE_COMPATIBILITY, &glo);
    if (locale::status(glo) != LX_STATUS_OK) return LX_PREP_STATUS_NORMALIZATION;
    // The text is not decomposed piece by piece, so a call that stopped short of the end is a
    // failure for want of room.
    if (position != LX_DECOMPOSE_DONE) return LX_STATUS_OUTPUT_TOO_SMALL;

    uint8_t composed[kNormalisedBytes];
    const size_t length = lxcsCompose2(utf16, composed, sizeof composed, decomposed, size, &glo);
    if (locale::status(glo) != LX_STATUS_OK) return locale::status(glo);

    // The old values are already in `composed`, so values_ can be overwritten. The loop needs no
    // bound, since kNormalisedBytes limits it.
    count_ = 0;
    Reader reader(BigUtf16Encoding(), {composed, length});
    while (!reader.peek().empty()) values_[count_++] = code_of(reader.next());
    // The loop also stops at a character that it cannot read whole; only the true end is a
    // success.
    return reader.at_end() ? LX_STATUS_OK : LX_PREP_STATUS_NORMALIZATION;
  }

  // The order of the tests decides which status a text with several faults gets: prohibited
  // characters come first, then direction, and unassigned ones last.
  ub4 check() const {
    if (holds(locale::kProhibitedSection, values())) return LX_PREP_STATUS_PROHIBITED;
    if (profile_.has(locale::kProfileCheckDirection) && count_ != 0) {
      if (const ub4 status = check_direction(); status != LX_STATUS_OK) return status;
    }
    // Both the values before normalisation and those after it count. Without normalisation the
    // flag stays false and the search alone decides.
    const bool refused = profile_.has(locale::kProfileRefuseUnassigned) &&
                         (had_unassigned_ || holds(locale::kUnassignedSection, values()));
    return refused ? LX_PREP_STATUS_UNASSIGNED : LX_STATUS_OK;
  }

  // When room runs out, the characters already written stay in the buffer, but lxsStrPrep() then
  // reports a size of 0.
  ub4 encode(TextWriter& writer) const {
    for (const uint32_t value : values()) {
      const Character character = Character::written_by(
          [&](uint8_t* out) { return Utf8Codec::encode_or_replace(value, out); });
      if (!writer.put(character)) return LX_STATUS_OUTPUT_TOO_SMALL;
    }
    return LX_STATUS_OK;
  }

 private:
  Values values() const { return {values_, count_}; }

  bool holds(locale::ProfileSection section, Values any_of) const {
    return first_found(profile_.ranges(section), any_of) >= 0;
  }

  // One right-to-left value puts the whole text under the rule: both ends must be right-to-left
  // and nothing may be left-to-right. With R and L for the two kinds, R L fails at the ends, while
  // R L R passes there and fails as mixed.
  ub4 check_direction() const {
    if (first_found(profile_.values(locale::kDirectionProhibitedSection), values()) >= 0) {
      return LX_PREP_STATUS_PROHIBITED_IN_BIDI;
    }
    if (!holds(locale::kRightToLeftSection, values())) return LX_STATUS_OK;
    if (!holds(locale::kRightToLeftSection, values().first(1)) ||
        !holds(locale::kRightToLeftSection, values().last(1))) {
      return LX_PREP_STATUS_DIRECTION_AT_ENDS;
    }
    return holds(locale::kLeftToRightSection, values()) ? LX_PREP_STATUS_MIXED_DIRECTIONS
                                                        : LX_STATUS_OK;
  }

  ProfileView profile_;
  // Only the first count_ values are set; values() gives just those.
  uint32_t values_[kMostValues];
  size_t count_ = 0;
  bool had_unassigned_ = false;
};

// Profiles are numbered from 1, and 0 names none. If their slots run from 10 up to but not
// including 13, the numbers 1 to 3 give slots 10 to 12, and 4 fails because 14 is above 13.
const void* profile_object(ub2 number, lxglo& glo) {
  const locale::BootView boot(static_cast<const lxbooth*>(locale::object_list(glo)[0]));
  const size_t first = boot.first_slot(LX_OBJECT_PROFILE);
  if (number == 0 || first + number > boot.end_slot(LX_OBJECT_PROFILE)) return nullptr;
  return locale::object_in_slot(first + number - 1, LX_OBJECT_PROFILE, glo);
}

// The limits on size are tested before any locale data is fetched. The UTF-16 set is required even
// by a profile that does not normalise, and a writer without room fails even for empty text.
ub4 prepare(ByteSpan text, ub2 profile_number, TextWriter& writer, lxglo& glo) {
  if (text.size() > kLongestInput) return LX_PREP_STATUS_TOO_LONG;
  if (writer.room() == 0) return LX_STATUS_OUTPUT_TOO_SMALL;
  const lxdcs* utf16 = lxhci2h(LX_CHARSET_AL16UTF16, &glo);
  if (utf16 == nullptr) return LX_PREP_STATUS_NO_UNICODE_DATA;
  const void* object = profile_object(profile_number, glo);
  if (object == nullptr) return LX_STATUS_NOT_FOUND;

  const ProfileView profile(object);
  Preparation preparation(profile);
  ub4 status = preparation.decode_and_map(text);
  if (status == LX_STATUS_OK && profile.has(locale::kProfileNormalise)) {
    status = preparation.normalise(utf16, glo);
  }
  if (status == LX_STATUS_OK) status = preparation.check();
  return status == LX_STATUS_OK ? preparation.encode(writer) : status;
}

}  // namespace

// A result of 0 can mean failure or a text that was mapped to nothing; the status in `glo` tells
// them apart. With a null `out` the writer only measures, still within `size`.
size_t lxsStrPrep(void* out, size_t size, const void* text, size_t length, ub4, ub2 profile,
                  lxglo* glo) {
  TextWriter writer(out, size);
  const ub4 status = prepare(input_span(text, length), profile, writer, *glo);
  set_status(*glo, status);
  return status == LX_STATUS_OK ? writer.size() : 0;
}

// Searches a section that lists single values. The keys of the mapping section have an accessor of
// their own. A bad count or section gives -1, just as a failed search does.
sb4 lxsbsary(const void* profile_object, ub4 section, const lxu4char* values, sb4 count) {
  if (count <= 0 || section >= locale::kProfileNameItem) return -1;
  const ProfileView profile(profile_object);
  const Values sorted =
      section == locale::kMappingSection ? profile.mapped_values() : profile.values(section);
  return first_found(sorted, Values(values, count));
}

// The counterpart of lxsbsary() for sections made of ranges; the result is the index of a range.
sb4 lxsbsrng(const void* profile_object, ub4 section, const lxu4char* values, sb4 count) {
  if (count <= 0 || section >= locale::kProfileNameItem) return -1;
  return first_found(ProfileView(profile_object).ranges(section), Values(values, count));
}
