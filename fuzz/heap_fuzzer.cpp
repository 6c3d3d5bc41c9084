// Operations on a heap of either model, checked against what its blocks must hold.
#include "support/fuzz_input.h"
#include "support/heap_model.h"

// Builds a program context and a heap in it, has HeapModel carry out one step for three bytes of
// input at a time, then takes down blocks, heap and program in that order.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::FuzzInput input(data, size);
  const lmmmodel* model = input.flag() ? lmmgetfsmfp() : lmmgetstmfp();
  lpmctx* program = lpminitm(nullptr, input.value<uint16_t>(), nullptr, nullptr, 0);
  lmmctx* memory = program->memory->context;
  lmmhp* heap = nullptr;
  FUZZ_CHECK(lmmhpinit(memory, &heap, lmmtophp(memory), 0, 0, "", 0, model) == 0);
  tessel::test::HeapModel blocks(memory, heap);
  while (!input.empty()) {
    // Read ahead of the call, because C++ does not fix the order in which arguments are evaluated.
    const uint8_t operation = input.byte();
    const uint8_t which = input.byte();
    // The high four bits set the shift, 0 to 9: operation 0x5F with a byte of 3 gives 3 << 5 = 96.
    FUZZ_CHECK(blocks.step(operation, which, size_t{input.byte()} << (operation / 16 % 10)));
  }
  FUZZ_CHECK(blocks.free_all());
  FUZZ_CHECK(lmmhpfree(memory, heap, 0) == 0);
  FUZZ_CHECK(lpmterm(program) == 0);
  return 0;
}
