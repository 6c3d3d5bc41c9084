// The life of a compiled expression.
#include <tesselcore/locale_loader.h>

#include "locale/collation_id.h"
#include "regex/compile/passes.h"
#include "regex/match/kept_plan.h"

using namespace tessel;
using namespace tessel::regex;

namespace {

// Runs the passes in order: parse() fills the store from the lexer's tokens, reduce() turns the
// graph into states, and generate() writes these into regex. The first error stops the rest. The
// lexer has to live until generate(), which reads the texts of literals and lists from it.
sb4 compile(lxregex& regex, ByteSpan pattern, const lxhnd& source, const lxhnd& target,
            lxglo& glo) {
  Lexer lexer(pattern, source, target, (regex.flags & LXREG_IGNORE_BLANKS) != 0, glo);
  ExpressionStore store;
  Expression whole = kEmpty;
  if (const sb4 error = parse(lexer, store, regex, whole)) return error;
  States states;
  const bool prefers_short = (regex.flags & LXREG_PREFER_SHORT) != 0;
  if (const sb4 error = reduce(store, whole, prefers_short, states)) return error;
  if (const sb4 error = generate(lexer, store, states, regex)) return error;
  // Comes last because it walks the arcs of the finished program.
  regex.flags |= start_up_flags(regex);
  return 0;
}

}  // namespace

sb4 lxregcomp2(lxregex* regex, const void* pattern, size_t length, ub2 charset_id, ub4 flags,
               const lxregmem* memory, const lxhnd* handle, lxcollid collation_id, lxglo* glo) {
  if (length > LXREG_MAX_PATTERN_BYTES) return LXREG_ERROR_PATTERN_TOO_LONG;
  if (locale::resolve_collation(*handle, collation_id, *glo) == LX_COLL_UNUSABLE) {
    return LXREG_ERROR_COLLATION;
  }

  const SwitchedHandle target(*handle, charset_id, *glo);
  // A failure before this line leaves *regex as it was. After it, a failed compile may leave a
  // state table behind; the null pointers set here let lxregfree() tell what there is to free.
  std::memset(regex, 0, sizeof *regex);
  regex->memory = memory != nullptr ? *memory : lxregmem{lxldalc, nullptr, lxldfre, nullptr};
  regex->charset_id = charset_id;
  regex->sort_slot = (*target).sort_slot;
  regex->flags = flags;
  if (!target.set_is_known()) return LXREG_ERROR_UNUSABLE;
  return compile(*regex, byte_span(pattern, length), *handle, *target, *glo);
}

sb4 lxregcomp(lxregex* regex, const void* pattern, size_t length, ub2 charset_id, ub4 flags,
              const lxregmem* memory, const lxhnd* handle, lxglo* glo) {
  return lxregcomp2(regex, pattern, length, charset_id, flags, memory, handle,
                    LX_COLL_USING_NLS_COMP, glo);
}

boolean lxregreusable2(const lxregex* regex, const void* /*pattern*/, size_t /*length*/,
                       ub2 charset_id, ub4 flags, const lxregmem* /*memory*/, const lxhnd* handle,
                       lxcollid collation_id, lxglo* glo) {
  // compile() may add the anchored and leading loop flags itself, so they are masked out before
  // the comparison with what the caller asks for.
  constexpr ub4 kNotOptions = LXREG_ANCHORED | LXREG_RESERVED | LXREG_LEADING_LOOP;
  const lxcollid collation = locale::resolve_collation(*handle, collation_id, *glo);
  // The pattern is not compared: a true answer speaks only for flags, character set and sort.
  return collation != LX_COLL_UNUSABLE && (regex->flags & ~kNotOptions) == flags &&
         regex->charset_id == charset_id && regex->sort_slot == (collation & LX_COLL_SORT_MASK);
}

void lxregfree(lxregex* regex) {
  const lxregmem& memory = regex->memory;
  if (regex->program != nullptr) {
    // The keeper has its room in the program's allocation, so it must be cleared before that is
    // freed.
    if (PlanKeeper* keeper = PlanKeeper::of(*regex)) keeper->clear();
    memory.free(memory.free_context, regex->program);
  }
  if (regex->state_table != nullptr) memory.free(memory.free_context, regex->state_table);
  regex->program = nullptr;
  regex->state_table = nullptr;
}
