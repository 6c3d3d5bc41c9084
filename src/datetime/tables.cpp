/*
 * Holds constant tables that are indexed directly by a type code, a month or a count of digits, so
 * a caller must keep its index within the bounds.
 */
#include <tesselcore/datetime_value.h>

// Slots 0 and 6 have no parts. The last type has no zone part, so its mask equals that of
// TIMESTAMP.
const ub1 LdiDateCode[8] = {
    0,
    LDI_PART_DATE,                                  // DATE
    LDI_PART_TIME,                                  // TIME
    LDI_PART_DATE | LDI_PART_TIME,                  // TIMESTAMP
    LDI_PART_TIME | LDI_PART_ZONE,                  // TIME WITH TIME ZONE
    LDI_PART_DATE | LDI_PART_TIME | LDI_PART_ZONE,  // TIMESTAMP WITH TIME ZONE
    0,
    LDI_PART_DATE | LDI_PART_TIME,  // TIMESTAMP WITH LOCAL TIME ZONE
};

const ub1 LdiTypeCode[14] = {
    0,
    LDI_HOLDS_YEARS,
    LDI_HOLDS_MONTHS,
    LDI_HOLDS_DAYS,
    LDI_HOLDS_HOURS,
    LDI_HOLDS_MINUTES,
    LDI_HOLDS_SECONDS,
    LDI_HOLDS_YEARS | LDI_HOLDS_MONTHS,
    LDI_HOLDS_DAYS | LDI_HOLDS_HOURS,
    LDI_HOLDS_DAYS | LDI_HOLDS_HOURS | LDI_HOLDS_MINUTES,
    LDI_HOLDS_DAYS | LDI_HOLDS_HOURS | LDI_HOLDS_MINUTES | LDI_HOLDS_SECONDS,
    LDI_HOLDS_HOURS | LDI_HOLDS_MINUTES,
    LDI_HOLDS_HOURS | LDI_HOLDS_MINUTES | LDI_HOLDS_SECONDS,
    LDI_HOLDS_MINUTES | LDI_HOLDS_SECONDS,
};

// Days before month m in a year that is not a leap year: slot 3 is 59, slot 13 the whole year.
const ub4 ldidom[14] = {0, 0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365};

const ub4 LdiPower10[10] = {1,       10,        100,        1'000,       10'000,
                            100'000, 1'000'000, 10'000'000, 100'000'000, 1'000'000'000};

// Slot n is the largest number of n digits, 10^n - 1.
const ub4 LdiPrecLimit[10] = {0,      9,       99,        999,        9'999,
                              99'999, 999'999, 9'999'999, 99'999'999, 999'999'999};
