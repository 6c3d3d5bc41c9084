// The help text.
#include <tesselcore/sort.h>

#include "params/texts.h"

namespace tessel::params {
namespace {

// Finds how much of two names tells them apart. Unless it is to be exact, a difference in the last
// byte of the first name counts as one byte more of the second.
bool tell_apart(const lrmctx& context, Case letter_case, lrmhelpline& line, lrmhelpline& other,
                bool is_exact) {
  const ByteText first_name(context, line.definition->name);
  const ByteText second_name(context, other.definition->name);
  if (first_name.failed() || second_name.failed()) return false;
  const ByteSpan first = bytes_of(context, first_name.chars());
  const ByteSpan second = bytes_of(context, second_name.chars());
  // One step more is allowed when exact, for a name that begins another. The lengths compared stay
  // below `end`, so neither span runs past the shorter name.
  const size_t end = std::min(first.size(), second.size()) + (is_exact ? 1 : 0);
  ub4 length = 1;
  while (length < end && same(context, first.first(length), second.first(length), letter_case)) {
    ++length;
  }
  line.needed = std::max(line.needed, length);
  // Take file before filename: the loop stops at 4, which is all of file, so file needs 4 and
  // filename needs 5. In the exact case both get 5, and a need beyond its length leaves file
  // unabbreviated.
  other.needed = std::max(other.needed, is_exact || length < first.size() ? length : length + 1);
  return true;
}

bool abbreviate(lrmctx& context, const lrmdescriptor& descriptor, std::span<lrmhelpline> lines) {
  lrmhelporder order = {&descriptor, &context};
  lsrsrx(lines.data(), lines.size(), sizeof(lrmhelpline), lrmprhsc, &order);
  const auto tell = [&](size_t earlier, size_t later, bool is_exact) {
    return tell_apart(context, case_of_keys(descriptor), lines[earlier], lines[later], is_exact);
  };
  // Other sorts pass over punctuation, accents or case, and so part names that begin alike.
  const lxhnd& language = *context.language;
  const bool is_binary = context.utf16 != 0 || (language.sort_slot == 0 &&
                                                (language.options & LX_OPTION_SORT_MODIFIERS) == 0);
  // In binary order the names that share the most bytes are neighbours, so comparing neighbours is
  // enough. In other orders every earlier name is compared as well. The needs only grow, so the
  // longest one found stands.
  for (size_t index = 1; index < lines.size(); ++index) {
    if (!tell(index - 1, index, false)) return false;
    for (size_t earlier = is_binary ? index : 0; earlier < index; ++earlier) {
      if (!tell(earlier, index, true)) return false;
    }
  }
  return true;
}

bool put_line(const lrmctx& context, const lrmhelpline& line, TextBuilder& out) {
  const ByteText name(context, line.definition->name);
  const ByteText help(context, line.definition->help);
  if (name.failed() || help.failed()) return false;
  const ByteSpan whole = bytes_of(context, name.chars());
  bool has_slash = false;
  Alphabet(context).for_each_character(whole, [&](ByteSpan character) {
    // The slash goes before the first character that starts at or after `needed`, so it never
    // splits one. With a need of 5, filename becomes filen/ame; a need of at least the whole
    // length gives no slash.
    if (character.data() - whole.data() >= line.needed && !std::exchange(has_slash, true)) {
      out.put_ascii("/");
    }
    out.put(character);
  });
  if (help.chars() != nullptr) out.put_ascii("\t\t");
  out.put_text(bytes_of(context, help.chars()));
  out.put_ascii("\n");
  return true;
}

bool write_to_standard_output(ByteSpan text) {
  SlfDescriptor* output = SlfOpen("", nullptr, 0, 0, SLF_STANDARD_OUTPUT, 0, nullptr, 0);
  if (output == nullptr) return false;
  // A write may take only part of the text, so the rest is offered again until nothing is left or
  // a write makes no progress. Text that remains means failure.
  while (!text.empty()) {
    const sb8 written = SlfWrite(output, text.data(), text.size(), nullptr);
    if (written <= 0) break;
    text = text.subspan(written);
  }
  SlfClose(output, nullptr);
  return text.empty();
}

sword print_help(lrmctx& context, const lrmdefinition* table, const lrmdescriptor& descriptor) {
  const bool abbreviates = has_flag(descriptor, LRM_ABBREVIATIONS);
  SmallVector<lrmhelpline, 64> lines;
  for (const lrmdefinition& definition : definitions_in(table)) {
    // Without abbreviations the need lies beyond the end of a name, which keeps put_line() from
    // writing a slash. With them it starts at 1 and abbreviate() raises it.
    if (!lines.push_back({&definition, abbreviates ? 1 : UINT32_MAX}))
      return LRM_ERROR_OUT_OF_MEMORY;
  }
  if (abbreviates && !abbreviate(context, descriptor, lines)) return LRM_ERROR_OUT_OF_MEMORY;

  const Alphabet alphabet(context);
  TextBuilder builder(alphabet);
  for (const lrmhelpline& line : lines) {
    // Hidden keys are left out only now, since an abbreviation has to differ from them too:
    // find_candidates() counts them like the others.
    if (has_flag(*line.definition, LRM_HIDDEN)) continue;
    if (!put_line(context, line, builder)) return LRM_ERROR_OUT_OF_MEMORY;
  }
  const std::optional<ByteSpan> text = builder.finish();
  if (!text) return LRM_ERROR_OUT_OF_MEMORY;
  // Nothing is written before the text is complete, so running out of memory leaves no partial
  // help.
  return write_to_standard_output(*text) ? 0 : LRM_FAILED;
}

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmprh(lrmhandle* handle, const lrmdefinition* table, const lrmdescriptor* descriptor) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || table == nullptr || descriptor == nullptr)
    return LRM_ERROR_BAD_ARGUMENT;
  if (context->on_help != nullptr) context->on_help(context->help_argument);
  return print_help(*context, table, *descriptor);
}

// The order in which lsrsrx sorts the lines for abbreviate(), whose lrmhelporder arrives as
// `order`.
int lrmprhsc(void* order, const void* first, const void* second) {
  const auto& [descriptor, context] = *static_cast<const lrmhelporder*>(order);
  return order_defined(*context, static_cast<const lrmhelpline*>(first)->definition->name,
                       static_cast<const lrmhelpline*>(second)->definition->name,
                       case_of_keys(*descriptor));
}

void lrmhcb(lrmhandle* handle, lrmhelpfunction function, void* argument) {
  lrmctx* context = context_of(handle);
  if (context == nullptr) return;
  // Null turns the call off, as lrmprh tests for it.
  context->on_help = function;
  context->help_argument = argument;
}
