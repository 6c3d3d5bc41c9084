#include "regex/match/plan.h"

#include "locale/shortfall.h"

namespace tessel::regex {

Verdict RecentVerdicts::recall(Comparer& comparer, const Step& list, ByteSpan text) {
  const ByteSpan character = text.first(comparer.encoding().width(text));
  const bool has_code = !character.empty() && character.size() <= sizeof(uint32_t);
  if (!has_code || !comparer.is_unit(character, text)) return Verdict::kDepends;
  const Verdict known = on(list, character);
  if (known != Verdict::kNotYetKnown) return known;

  const locale::ShortfallWatch shortfalls(comparer.glo());
  const bool negated = list.flags == LXREG_LIST_NEGATED;
  const Verdict verdict = comparer.judge_list(list.text, negated, character);
  if (shortfalls.report()) return Verdict::kDepends;
  note(list, character, verdict);
  return verdict;
}

}  // namespace tessel::regex
