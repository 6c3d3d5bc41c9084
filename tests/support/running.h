// A running runtime whose main handle records errors.
#pragma once

#include <gmock/gmock.h>
#include <tesselcore/errors.h>
#include <tesselcore/heap.h>

#include <string>

namespace tessel::test {

// The calling thread's records, newest first: "LMM-3/120 LMM-33*". An internal-error code follows
// the slash, and a star is a mark.
inline std::string describe_records(lwemenv* environment) {
  std::string text;
  for (int position = -1; lwemvep(environment, position) == 0; --position) {
    char facility[32];
    lwemgef(environment, position, facility, sizeof facility);
    if (!text.empty()) text += ' ';
    text += std::string(facility) + "-" + std::to_string(lwemgec(environment, position));
    const ub4 code = lwemgia(environment, position);
    if (code != LEM_NO_NUMBER) text += "/" + std::to_string(code);
    if (lwemimk(environment, position) == 1) text += '*';
  }
  return text;
}

class Running : public testing::Test {
 protected:
  Running() { program->active = 1; }
  ~Running() override {
    lemfaf(errors, facility);
    EXPECT_EQ(lpmterm(program), 0);
  }

  // Describes the records and deletes them.
  std::string take_errors() const {
    std::string text = describe_records(environment);
    lemces(errors);
    return text;
  }

  void record(ub4 number) const { lemrec(errors, facility, number, LEM_SEVERITY_ERROR, LSFEND); }

  lpmctx* program = lpminit();
  lwemenv* environment = program->error_environment;
  lemctx* errors = program->errors->context;
  lmmctx* memory = program->memory->context;
  lemfacility* facility = lemfaa(errors, nullptr, "SHOP", "T", 600, 601);
};

}  // namespace tessel::test
