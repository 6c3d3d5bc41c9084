/* The collation value: a linguistic sort and the way it is to be applied, in 32 bits. */
#ifndef TESSELCORE_COLLATION_VALUE_H
#define TESSELCORE_COLLATION_VALUE_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

typedef ub4 lxcollid;

/* The sort: its id in a value that is stored, its slot (0: binary) in one that is being applied. */
#define LX_COLL_SORT_MASK 0x3FFFu

#define LX_COLL_STRENGTH_MASK 0x70000u
#define LX_COLL_TERTIARY 0u
#define LX_COLL_ACCENT_INSENSITIVE 0x10000u /* primary: ignores case too */
#define LX_COLL_CASE_INSENSITIVE 0x20000u   /* secondary */
#define LX_COLL_QUATERNARY 0x30000u

/* Parameters of the Unicode Collation Algorithm (UCA). */
#define LX_COLL_VARIABLE_MASK 0x380000u
#define LX_COLL_VARIABLE_SHIFTED 0u
#define LX_COLL_VARIABLE_NON_IGNORABLE 0x80000u
#define LX_COLL_VARIABLE_BLANKED 0x200000u
#define LX_COLL_BACKWARDS_SECONDARY 0x400000u
#define LX_COLL_NO_NORMALIZATION 0x800000u
#define LX_COLL_RESERVED_E 0x1000000u
#define LX_COLL_CASE_FIRST_MASK 0x6000000u
#define LX_COLL_UPPER_FIRST 0x2000000u
#define LX_COLL_HIRAGANA_QUATERNARY 0x8000000u
#define LX_COLL_RESERVED_D 0x10000000u
#define LX_COLL_RESERVED_M 0xE0000000u

/* Everything but the sort. A handle keeps these bits in its option word. */
#define LX_COLL_PARAMETER_MASK 0xFFFF0000u

/* In the word that lxucaParseCollationName gives, the low bits say which groups the name spelt. */
#define LX_COLL_GIVEN_STRENGTH 0x1u
#define LX_COLL_GIVEN_VARIABLE 0x2u
#define LX_COLL_GIVEN_BACKWARDS 0x4u
#define LX_COLL_GIVEN_NORMALIZATION 0x8u
#define LX_COLL_GIVEN_E 0x10u
#define LX_COLL_GIVEN_CASE_FIRST 0x20u
#define LX_COLL_GIVEN_HIRAGANA 0x40u
#define LX_COLL_GIVEN_D 0x80u
#define LX_COLL_GIVEN_M 0x200u
#define LX_COLL_GIVEN_ALL 0x2FFu

/* Ids that name no sort object; all but the first are resolved against a handle. */
enum {
  LX_COLL_BINARY = 16383,
  LX_COLL_USING_NLS_COMP = 16382,
  LX_COLL_USING_NLS_SORT = 16381,
  LX_COLL_USING_NLS_SORT_CI = 16380,
  LX_COLL_USING_NLS_SORT_AI = 16379,
  LX_COLL_USING_NLS_SORT_CS = 16378,
  LX_COLL_USING_NLS_SORT_VAR1 = 16377,
  LX_COLL_USING_NLS_SORT_VAR1_CI = 16376,
  LX_COLL_USING_NLS_SORT_VAR1_AI = 16375,
  LX_COLL_USING_NLS_SORT_VAR1_CS = 16374
};

/* What resolving an id gives for a collation that cannot be used. */
enum { LX_COLL_UNUSABLE = LX_COLL_USING_NLS_COMP };

/* Turns a stored or pseudo id into the value that is applied, loading its sort. USING_NLS_COMP is
 * the handle's collation only under linguistic comparison, and the VAR1 ids and 0 are binary. Gives
 * LX_COLL_UNUSABLE, with LX_STATUS_UNKNOWN_COLLATION or LX_STATUS_LOAD_FAILED, on failure. */
lxcollid lxpGetInternalCollationID(const lxhnd* handle, lxcollid id, lxglo* glo);

/* Options of lxpPseudoToNamedCollation. USING_NLS_COMP is `own`; with one of the first two, only if
 * the handle's comparison is that. The VAR1 ids mean `alternative`, unless they are to mean `own`.
 */
#define LX_PSEUDO_COMP_IF_ANSI 0x1u
#define LX_PSEUDO_COMP_IF_LINGUISTIC 0x2u
#define LX_PSEUDO_VAR1_IS_ALTERNATIVE 0x4u
#define LX_PSEUDO_VAR1_IS_OWN 0x8u

/* What a pseudo id stands for, given the handle's `own` collation. Any other id or option gives
 * `unusable` with LX_STATUS_UNKNOWN_COLLATION. */
lxcollid lxpPseudoToNamedCollation(lxcollid own, lxcollid alternative, lxcollid unusable,
                                   const lxhnd* handle, lxcollid id, ub2 options, lxglo* glo);

/* Orders two characters: the shorter first, else by their bytes. */
sb4 lxpChrMatch(const void* first, size_t first_length, const void* second, size_t second_length);

/* Bytes that hold any collation type with its NUL, and any parameter suffix with a NUL. */
enum { LX_UCA_TYPE_SIZE = 12, LX_UCA_SUFFIX_SIZE = 28 };

/* Parses a name that begins with "UCA", such as UCA0700_DANISH_S2_FU, of `*length` bytes (9 to 60).
 * Returns 0 if it is malformed. Otherwise `*length` becomes the length without the parameters,
 * `*version` points at the four digits, `*tailoring` at "DANISH", `type` (LX_UCA_TYPE_SIZE bytes),
 * `*type_length` and `*is_root` are as for lxucaParseCollationType, and `*parameters` holds the
 * parameters with their LX_COLL_GIVEN_* bits. */
boolean lxucaParseCollationName(const char* name, size_t* length, const char** version,
                                const char** tailoring, size_t* tailoring_length, char* type,
                                size_t* type_length, ub4* parameters, boolean* is_root);

/* The CLDR collation type of a tailoring ("pinyin" for SCHINESE; "standard" for most), written with
 * its NUL to `type` (LX_UCA_TYPE_SIZE bytes). The root tailorings give an empty type and set
 * `*is_root`. */
void lxucaParseCollationType(const char* tailoring, size_t tailoring_length, char* type,
                             size_t* type_length, boolean* is_root);

/* The groups that `named` gives, over the `defaults` of the sort. A shifted collation whose name
 * gives no strength compares on four levels. */
ub4 lxucaMergeCollationParameters(ub4 named, ub4 defaults);

/* Whether `parameters` is a valid combination. The case-first field is checked against the
 * tailoring when `check_case_first` is set or the word has LX_COLL_GIVEN_CASE_FIRST. */
boolean lxucaValidateParameter(ub4 parameters, boolean check_case_first, const char* tailoring,
                               size_t tailoring_length);

/* Writes the suffix for `parameters` ("_S2_VN..."): every group with `all` set, else those that
 * differ from `base`. Returns its length; it leaves room for a NUL but writes none. Returns 0 with
 * `*status` LX_STATUS_UNKNOWN_COLLATION or LX_STATUS_OUTPUT_TOO_SMALL on failure. */
size_t lxucaToParameterString(char* out, size_t size, ub4 parameters, ub4 base, boolean all,
                              ub4* status);

TESSEL_END_DECLS

#endif
