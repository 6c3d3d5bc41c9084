// Tells families of routines what a control string says of them.
#include <tesselcore/processor.h>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "base/intrusive_list.h"
#include "base/owned_memory.h"
#include "platform/environment/setting.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

constexpr size_t kLongestName = 20;
constexpr size_t kLongestValue = 10;
constexpr size_t kLongestControl = 1024;
constexpr size_t kNone = std::string_view::npos;

// A control string in its normal form, in which a comma comes right before each name:
// "a=on, b=off" is ",a=on,b=off".
class Control {
 public:
  // False for a syntax error. The input is at most kLongestControl characters long.
  bool parse(std::string_view input) {
    ByteWriter normal(text_);
    normal.put(',');
    while (!input.empty()) {
      if (ascii::is_space(input.front())) {
        input.remove_prefix(1);
        continue;
      }
      const size_t equals = input.find('=');
      const bool has_name = equals != kNone && equals != 0 && input.front() != ',';
      if (!has_name || input.substr(equals).starts_with("=,")) return false;
      const size_t comma = input.find(',', equals);
      const size_t item_length = comma == kNone ? input.size() : comma + 1;
      normal.append(input.substr(0, item_length));
      input.remove_prefix(item_length);
    }
    return normal.size() > 1 && normal.terminate();
  }

  std::string_view value_of(std::string_view name) const {
    char buffer[kLongestName + 2];
    ByteWriter key(buffer);
    key.put(',');
    key.append(name);
    key.put('=');
    const std::string_view text = text_;
    const size_t found = text.find(key.text());
    if (found == kNone) return "on";
    const std::string_view rest = text.substr(found + key.size());
    return rest.substr(0, rest.find(','));
  }

 private:
  char text_[1 + kLongestControl + 1] = {};
};

struct Family {
  ListLinks<Family> links;
  char name[kLongestName + 1];
  char value[kLongestValue + 1];
  ub4 state;  // 0 until it is first told
  LarchNotify notify;
  ub4 references;
};

constinit SltsFirstUseMutex control_mutex = {};
constinit IntrusiveList<Family, &Family::links> families;
constinit Control control_in_force;

Family* find_family(const char* name) {
  for (Family& family : families) {
    if (std::strncmp(family.name, name, kLongestName) == 0) return &family;
  }
  return nullptr;
}

void tell(Family& family, const Control& control) {
  std::string_view value = control.value_of(family.name);
  ub4 state = LARCH_STATE_OTHER;
  if (value == "on" || value == "off") {
    state = value == "on" ? LARCH_STATE_ON : LARCH_STATE_OFF;
    value = "";
  }
  if (value.size() > kLongestValue || (state == family.state && value == family.value)) return;
  family.state = state;
  copy_terminated(family.value, value);
  family.notify(state, family.value);
}

void tell_first_state(Family& family) {
  if (slts_runmode != SLTS_RUN_PER_PROCESS) return tell(family, control_in_force);
  const Setting<kLongestControl> setting("VLM_ARCH_DYNDISP_CONTROL");
  Control control;
  if (setting.is_set() && control.parse(setting.text())) tell(family, control);
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int larch_dydi_regnotifcb(const char* name, LarchNotify notify) {
  if (name == nullptr || notify == nullptr || std::strlen(name) > kLongestName) {
    return LARCH_CONTROL_BAD_ARGUMENT;
  }
  LockGuard lock(control_mutex);
  if (Family* known = find_family(name)) {
    ++known->references;
    return 0;
  }
  Family* family = create<Family>();
  if (family == nullptr) return LARCH_CONTROL_NO_MEMORY;
  copy_terminated(family->name, name);
  family->notify = notify;
  family->references = 1;
  families.push_front(*family);
  tell_first_state(*family);
  return 0;
}

int larch_dydi_unregnotifcb(const char* name) {
  if (name == nullptr) return LARCH_CONTROL_BAD_ARGUMENT;
  LockGuard lock(control_mutex);
  Family* family = find_family(name);
  if (family == nullptr) return LARCH_CONTROL_NOT_REGISTERED;
  if (--family->references == 0) {
    families.remove(*family);
    destroy(family);
  }
  return 0;
}

int larch_dydi_changenotify(const char* text) {
  if (text == nullptr || std::strlen(text) > kLongestControl) return LARCH_CONTROL_BAD_ARGUMENT;
  Control control;
  if (!control.parse(text)) return LARCH_CONTROL_SYNTAX;
  LockGuard lock(control_mutex);
  for (Family& family : families) tell(family, control);
  control_in_force = control;
  return 0;
}
