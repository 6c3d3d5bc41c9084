/* Moving to a newer time-zone file: what has changed, and the upgrade of stored values.
 *
 * A TIMESTAMP WITH TIME ZONE is stored in UTC. When its region's rules change, that instant is no
 * longer the wall-clock time that was meant; the upgrade keeps the wall-clock time instead.
 *
 *   LdiTZDelta delta;
 *   LdiTZGetDelta(old_zones, new_zones, &delta, sizeof delta);
 *   LdiDateTimeUpgrade(&meeting, &upgraded, 0, 0, 0, 9, old_zones, new_zones, &delta);
 *
 * The Ldi functions return 0 or a message number, the ltz functions an LTZ_ status. Sizes are in
 * bytes. */
#ifndef TESSELCORE_TIMEZONE_UPGRADE_H
#define TESSELCORE_TIMEZONE_UPGRADE_H

#include <tesselcore/timezone.h>

enum { LDI_DELTA_MARKER = 0x6D423AF1, LDI_DELTA_BITMAP_SIZE = 1024 };

typedef struct LdiTZDelta {
  ub4 marker; /* LDI_DELTA_MARKER once it is complete */
  ub2 old_version;
  ub2 new_version;
  LdiDate earliest; /* of the transitions that differ; else 9999-12-31 23:59:59 */
  ub1 affected[LDI_DELTA_BITMAP_SIZE]; /* bit id % 8 of byte id / 8 */
} LdiTZDelta;
TESSEL_STATIC_ASSERT(sizeof(LdiTZDelta) == 1052);
TESSEL_STATIC_ASSERT(offsetof(LdiTZDelta, affected) == 28);

/* Which version the image in memory is, when the other is a file. */
enum { LDI_DELTA_IMAGE_IS_NEW = 0, LDI_DELTA_IMAGE_IS_OLD = 1 };

/* How the file is read. */
enum { LDI_DELTA_STREAMED = 0x1, LDI_DELTA_READ_WHOLE = 0x2 };

/* A stretch of one zone's transitions that differs between images A and B. Indexes count in the
 * whole image; a first index of 0 means that the side has no part in it. A stretch that reaches the
 * end of one list is the last, and whatever the other list has after it differs too. */
typedef struct ltzZoneDelta {
  ub1 reaches_end; /* of one of the two lists */
  ub2 zone;
  ub2 version_a;
  ub2 version_b;
  sb2 first_year; /* 0: nothing differs */
  sb2 last_year;
  ub4 first_a;
  ub4 last_a;
  ub4 first_b;
  ub4 last_b;
} ltzZoneDelta;
TESSEL_STATIC_ASSERT(sizeof(ltzZoneDelta) == 28);

enum { LTZ_WALK_START = 1, LTZ_WALK_MORE = 2, LTZ_WALK_DONE = 3 };

TESSEL_BEGIN_DECLS

/* ---- Which zones have changed ---------------------------------------------------------------- */

/* The size of a delta record, if the images (the second may be NULL) are usable. */
ub4 LdiTZGetDeltaSize(const ltzfile* first, const ltzfile* second, ub4* size);

/* Compares two images. A zone that only one has is marked, but does not count for `earliest`.
 * Returns LDI_ERROR_ZONE_DATA or LDI_ERROR_TOO_SMALL. */
ub4 LdiTZGetDelta(const ltzfile* old_zones, const ltzfile* new_zones, LdiTZDelta* out, ub4 size);

/* The same with the installed large file of `version`. That is streamed when `options` has
 * LDI_DELTA_STREAMED or memory is short; the two low bits of `*how` tell how it was read. */
ub4 LdiTZGetDeltaFromDisk(const ltzfile* zones, ub2 version, ub4 direction, LdiTZDelta* out,
                          ub4 size, ub4 options, ub4* how);

/* The builder behind those two. The other side, whose rules must be of `version`, is `file`, or
 * `other` when that is NULL. A link to the same zone on both sides is marked with that zone. */
ub4 ltzTZGetDeltaFromDisk(const ltzfile* zones, const ltzfile* other, ub2 version, ub4 direction,
                          struct SlfStream* file, LdiTZDelta* out, ub4 size);

/* A builder that compares links as it does any zone. */
ub4 ltzGetDelta(const ltzfile* old_zones, const ltzfile* new_zones, LdiTZDelta* out, ub4 size);

/* Copy from a record; LDI_ERROR_INCONSISTENT when it is not complete. */
ub4 LdiTZGetDeltaBitmap(const LdiTZDelta* delta, ub1* bitmap);
ub4 LdiTZGetDeltaMinAffectedTime(const LdiTZDelta* delta, LdiDate* earliest);

/* Does the instant of an LDI_TIMESTAMP_TZ value (else LDI_ERROR_INCONSISTENT) have new rules?
 * LDI_VALUE_AFFECTED or 0. The clocks may yet repeat its wall-clock time at a change within the
 * next day; LdiDateTimeUpgrade() heeds that too. */
ub4 LdiTZIsDateAffected(const LdiDate* value, const ub1* bitmap, const LdiDate* earliest);

/* ---- How one zone has changed ---------------------------------------------------------------- */

/* The size of an ltzZoneDelta, if both images are usable. */
ub4 ltzGetZoneDeltaSize(const ltzfile* a, const ltzfile* b, ub4* size);

/* Finds the next stretch. Call it with `*state` LTZ_WALK_START, and again with the same record for
 * as long as it leaves LTZ_WALK_MORE there. */
ub4 ltzGetZoneDelta(const ltzfile* a, const ltzfile* b, ub2 zone, ltzZoneDelta* range, ub4 size,
                    ub1* state);

/* Count, and copy with their offsets, the transitions of a stretch in one of the two images. With
 * either size 0 nothing is copied. */
ub4 ltzGetZoneDeltaTransNum(ub2 zone, const ltzfile* zones, const ltzZoneDelta* range, ub4* count);
ub4 ltzGetZoneDeltaTrans(const ltzfile* zones, ub2 zone, const ltzZoneDelta* range, LdiDate* times,
                         ub4 times_size, ub4* offsets, ub4 offsets_size);

/* ---- Upgrading values ------------------------------------------------------------------------ */

/* Upgrades an LDI_TIMESTAMP_TZ value. `delta`, unless NULL, must be that of the two images, and
 * saves the work for values that it does not affect; these are rounded to `precision`. The switches
 * refuse a wall-clock time that begins or ceases to occur twice (LDI_ERROR_AMBIGUOUS), one that is
 * now skipped (LDI_ERROR_FIELD_NOT_FOUND; otherwise it keeps its instant), and a synonym for a
 * region (LDI_ERROR_REGION_NOT_FOUND). Array flags: every LDI_UPGRADE_ONE_ flag. */
ub4 LdiDateTimeUpgrade(const LdiDate* value, LdiDate* out, ub4 refuse_ambiguous, ub4 refuse_gap,
                       ub4 refuse_synonym, ub1 precision, const ltzfile* old_zones,
                       const ltzfile* new_zones, const LdiTZDelta* delta);
ub4 LdiDateTimeUpgradearr(const LdiDate* const* values, LdiDate* const* outs, ub4 count,
                          const ub4* refuse_ambiguous, const ub4* refuse_gap,
                          const ub4* refuse_synonym, const ub1* precisions,
                          const ltzfile* old_zones, const ltzfile* new_zones,
                          const LdiTZDelta* delta, LdiArrStatus* statuses, ub4 statuses_size,
                          ub4* failed, ub4 flags);

/* The same from one storage form of 13 bytes to another. */
ub4 LdiDateTimeArrayUpgrade(const LdiDateArray* stored, LdiDateArray* out, ub4 stored_length,
                            ub4 size, ub4 refuse_ambiguous, ub4 refuse_gap, ub4 refuse_synonym,
                            ub1 precision, ub4* length, const ltzfile* old_zones,
                            const ltzfile* new_zones, const LdiTZDelta* delta);

TESSEL_END_DECLS

#endif
