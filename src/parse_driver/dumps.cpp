// The two texts of the trace that list a whole array.
#include "parse_driver/reporter.h"

namespace tessel::parse_driver {
namespace {

// With the mark, a cut text has at most 510 characters before its terminator.
constexpr size_t kLongestDump = 506;  // without the closing " ..."

struct Layout {
  int items_in_line;
  std::string_view line_break;
};

// `write_item(index, writer)` writes what stands between an item's brackets.
template <typename WriteItem>
void dump(std::span<char> buffer, int count, Layout layout, WriteItem write_item) {
  ByteWriter text(buffer);
  // Adds a piece whole or puts the mark in its place. At 500 characters, a piece of 7 would make
  // 507, so " ..." is added instead. The caller must then stop.
  const auto append = [&](std::string_view piece) {
    const bool fits = text.size() + piece.size() <= kLongestDump;
    text.append(fits ? piece : " ...");
    return fits;
  };
  for (int index = 0; index < count; ++index) {
    if (index != 0 && index % layout.items_in_line == 0 && !append(layout.line_break)) break;
    // Each item is built apart first, so a cut cannot split it.
    char room[32];
    ByteWriter item(room, sizeof room);
    item.append(" [");
    write_item(index, item);
    item.put(']');
    if (!append(item.text())) break;
  }
  text.terminate();
}

}  // namespace

// The names stand in the order of the kind values that index them: value 12 of kind 2 gives " [12,
// SHFT]".
void dump_actions(const pzcore& core, std::span<char, kDumpSize> text) {
  static constexpr std::string_view kKinds[] = {"ERR ", "ACC ", "SHFT", "REDU"};
  dump(text, core.action_count, {5, "\n       (ACT STK)"}, [&](int index, ByteWriter& item) {
    item.append_decimal(core.actions[index].value);
    item.append(", ");
    item.append(kKinds[core.actions[index].kind]);
  });
}

// Lists the states from the bottom entry up; a `top` of -1 gives an empty text.
void dump_stack(const pzcore& core, std::span<char, kDumpSize> text) {
  dump(text, core.top + 1, {8, "\n       (PAR STK)"},
       [&](int index, ByteWriter& item) { item.append_decimal(PZ_ENTRY(&core, index)->state); });
}

}  // namespace tessel::parse_driver
