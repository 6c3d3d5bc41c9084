// The LALR(1) tables of the parameter grammar. The rules are the texts of kRuleTexts.
#pragma once

#include <tesselcore/parameter_steps.h>

#include <array>

namespace tessel::params::grammar {

// Indexed by rule number. Entry 0 is a placeholder, so the rules count from 1.
inline constexpr const char* kRuleTexts[] = {
    "-no such reduction-",
    "$accept:  input_stream end$",
    "input_stream:  positional_list parameter_list",
    "positional_list:  list_of_vals",
    "positional_list: ",
    "parameter_list:  list_of_params",
    "parameter_list: ",
    "list_of_params:  key_spec list_of_params",
    "list_of_params:  unix_param list_of_vals",
    "list_of_params:  key_spec",
    "key_spec:  ID_STRING = list_of_vals",
    "key_spec:  unix_param",
    "unix_param:  - FLAG_ID_STRING",
    "unix_param:  - KEY_ID_STRING ending",
    "ending:  value",
    "ending:  = value",
    "list_of_vals:  value list_of_vals",
    "list_of_vals:  value",
    "value:  val2 COMMENT",
    "value:  val2",
    "val2:  STRING",
    "val2:  QUOTED_STRING",
    "val2:  ( list_of_vals )",
};

// The rules whose value is not simply that of their first symbol.
enum Rule : ub2 {
  // These numbers are places in kRuleTexts, kLeftSides and kRightLengths and must change with
  // them: 10 is the key_spec rule with ID_STRING, 3 symbols long.
  kPositionalValues = 3,
  kValuesAfterFlag = 8,
  kKeyedValues = 10,
  kFlag = 12,
  kHyphenKey = 13,
  kValueAfterEquals = 15,
  kLongerList = 16,
  kCommentedValue = 18,
  kWord = 20,
  kQuoted = 21,
  kParenthesised = 22
};

// clang-format off
inline constexpr const char* kTokenNames[] = {
    "-end of file-", "end$", "error", "FLAG_ID_STRING", "KEY_ID_STRING", "QUOTED_STRING", "STRING",
    "ID_STRING", "COMMENT", "=", "-", "(", ")", "-list end-"};
// The place is the token's number in the tables, the value is the code it arrives with: '=' has
// number 9.
inline constexpr sb2 kTokenCodes[] = {
    0, 257, 258, LRM_TOKEN_FLAG, LRM_TOKEN_HYPHEN_KEY, LRM_TOKEN_QUOTED, LRM_TOKEN_WORD,
    LRM_TOKEN_KEY, LRM_TOKEN_COMMENT, '=', '-', '(', ')'};

inline constexpr sb2 kNo = PZ_NO_BASE;

// By state.
inline constexpr sb2 kActionBases[] = {
      0, kNo, kNo,   0,   0,  -6, kNo,  13,   3,   4, kNo, kNo, kNo,  11,  15,
    kNo, kNo,   3,   0, kNo,   0, kNo,  -2, kNo, kNo, kNo,   0, kNo, kNo, kNo};
// The rule to reduce by when a state has no entry for the token; 0 stands for none. State 1 has
// 21, the rule for QUOTED_STRING.
inline constexpr sb2 kDefaultActions[] = {
      4,  21,  20,   0,  17,  19,   3,   0,   6,   0,  16,  18,   1,   0,   0,
      2,   5,   9,  11,  22,   0,  12,   0,   7,   8,  10,   0,  14,  13,  15};

// By nonterminal: $accept, value, val2, list_of_vals, ending, input_stream, positional_list,
// parameter_list, list_of_params, key_spec, unix_param.
inline constexpr sb2 kGotoBases[] =    {kNo, -14, kNo,  -3, kNo, kNo, kNo, kNo,   5, kNo, kNo};
inline constexpr sb2 kDefaultGotos[] = { -1,   4,   5,   6,  28,   7,   8,  15,  16,  17,  18};

inline constexpr sb2 kPacked[] = {
    9, 10, 11, 1, 2, 1, 2, 26, 27,  3, 13,  3, 29, 14, 12, 24, 19, 25, 21, 22, 20,  0, 23};
// Tells whose entry of kPacked it is: a token for actions, a state for gotos. State 0 with base 0
// and token 5 finds 5 at place 5, and kPacked there gives state 1.
inline constexpr sb2 kCheck[] = {
    3,  4,  8, 5, 6, 5, 6,  9, 22, 11,  7, 11, 26, 10,  1, 18, 12, 20,  3,  4,  9, -1, 17};

// By rule.
inline constexpr ub2 kLeftSides[] = {
    0, 0, 5, 6, 6, 7, 7, 8, 8, 8, 9, 9, 10, 10, 4, 4, 3, 3, 1, 1, 2, 2, 2};
// A 0 from rule 2 on marks an empty rule, such as 4 and 6.
inline constexpr sb2 kRightLengths[] = {
    0, 2, 2, 1, 0, 1, 0, 2, 2, 1, 3, 1,  2,  3, 1, 2, 2, 1, 2, 1, 1, 1, 3};
// clang-format on

inline constexpr auto kTokenMap = [] {
  // LRM_TOKEN_COMMENT has to be the highest code; a higher one would index past the end, which
  // does not compile in a constant expression.
  std::array<sb2, LRM_TOKEN_COMMENT + 1> map;
  // Codes that the grammar lacks become errors.
  map.fill(PZ_TOKEN_ERROR);
  for (size_t number = 1; number < std::size(kTokenCodes); ++number) {
    map[kTokenCodes[number]] = static_cast<sb2>(number);
  }
  map[LRM_TOKEN_END] = PZ_TOKEN_END;
  return map;
}();

}  // namespace tessel::params::grammar
