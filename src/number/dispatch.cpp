// The entry points that have a kernel for each kind of processor. Each jumps through a cell that at
// first holds a selector, which puts the right kernel there and hands the call on. The cells need
// no ordering: whichever kernel a racing call sees gives the same bytes.
#include <tesselcore/number_kernels.h>
#include <tesselcore/processor.h>

#include <atomic>

#include "platform/processor/features.h"

namespace tessel::number {
namespace {

// Left undefined on purpose: the specialization below is the one form that can be used. It deduces
// result and parameters from the two function pointers, so a pair whose signatures differ doesn't
// compile.
template <auto kGeneric, auto kSse>
class Dispatch;

template <typename Result, typename... Arguments, Result (*kGeneric)(Arguments...),
          Result (*kSse)(Arguments...)>
class Dispatch<kGeneric, kSse> {
 public:
  // Works for void kernels such as lnxaddgen and for lnxvsumgen with its int alike, since a void
  // function may return a void expression.
  static Result call(Arguments... arguments) {
    return cell_.load(std::memory_order_relaxed)(arguments...);
  }

  // "Off" pins the generic kernel. "On" puts the selector back instead of kSse, so the next call
  // tests the processor again and one without the feature still gets kGeneric. Other events leave
  // the cell alone.
  static void notify(uint32_t event) {
    if (event == LARCH_STATE_OFF) cell_.store(kGeneric, std::memory_order_relaxed);
    if (event == LARCH_STATE_ON) cell_.store(select, std::memory_order_relaxed);
  }

 private:
  using Kernel = Result (*)(Arguments...);

  static Result select(Arguments... arguments) {
    const Kernel kernel = platform::has_feature(LARCH_SSE42) ? kSse : kGeneric;
    Kernel unselected = select;  // an "off" that came meanwhile must stand
    // Replaces the cell only while it still holds the selector. If the exchange fails, this one
    // call still runs the kernel it chose, and later calls follow the cell.
    cell_.compare_exchange_strong(unselected, kernel, std::memory_order_relaxed);
    return kernel(arguments...);
  }

  // One cell for each pair of kernels, so that switching "add" off leaves "sum" alone. Being
  // constinit, it holds the selector before any constructor of a static object runs, and a call
  // from there works.
  static constinit inline std::atomic<Kernel> cell_{select};
};

using Add = Dispatch<lnxaddgen, sslnxadd>;
using Subtract = Dispatch<lnxsubgen, sslnxsub>;
using Multiply = Dispatch<lnxmulgen, sslnxmul>;
using Sum = Dispatch<lnxsumgen, sslnxsum>;
using BoundedSum = Dispatch<lnxvsumgen, sslnxvsum>;

// Registering and unregistering both walk this table, so a control added here gets both.
constexpr struct {
  const char* name;
  LarchNotify notify;
} kControls[] = {
    {"core.lnx.add", slnxadd_dydi_notifcb}, {"core.lnx.sub", slnxsub_dydi_notifcb},
    {"core.lnx.sum", slnxsum_dydi_notifcb}, {"core.lnx.vsum", slnxvsum_dydi_notifcb},
    {"core.lnx.mul", slnxmul_dydi_notifcb}, {"core.lnx.div", slnxdiv_dydi_notifcb},
};

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

void lnxadd(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  Add::call(a, a_length, b, b_length, out, out_length);
}

void lnxsub(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  Subtract::call(a, a_length, b, b_length, out, out_length);
}

void lnxmul(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  Multiply::call(a, a_length, b, b_length, out, out_length);
}

void lnxsum(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length) {
  Sum::call(sum, sum_length, num, length);
}

int lnxvsum(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
            lnxnum* spill, size_t* spill_length) {
  return BoundedSum::call(sum, sum_length, capacity, num, length, spill, spill_length);
}

void slnxadd_dydi_notifcb(uint32_t event, const char*) { Add::notify(event); }
void slnxsub_dydi_notifcb(uint32_t event, const char*) { Subtract::notify(event); }
void slnxmul_dydi_notifcb(uint32_t event, const char*) { Multiply::notify(event); }
void slnxsum_dydi_notifcb(uint32_t event, const char*) { Sum::notify(event); }
void slnxvsum_dydi_notifcb(uint32_t event, const char*) { BoundedSum::notify(event); }
// Division has no pair of kernels to choose from and hence no cell, so its control is registered
// but changes nothing.
void slnxdiv_dydi_notifcb(uint32_t, const char*) {}

int lnxregdydicb() {
  int result = 0;
  for (const auto& control : kControls)
    result = larch_dydi_regnotifcb(control.name, control.notify);
  return result;
}

int lnxunregdydicb() {
  int result = 0;
  for (const auto& control : kControls) result = larch_dydi_unregnotifcb(control.name);
  return result;
}
