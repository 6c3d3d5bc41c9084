// The arguments that the REGEXP functions share, for a subject in memory or in a large object.
#pragma once

#include <optional>

#include "regex/match/matcher.h"

namespace tessel::sql {

class RegexpCall {
 public:
  // The subject is `lob`, if that is given.
  RegexpCall(const lxregex& regex, const void* text, size_t length, const lxreglob* lob,
             const lxhnd& handle, lxcollid collation_id, lxglo& glo);

  const lxregex& regex() const { return regex_; }
  regex::Subject& subject() { return subject_; }
  const lxhnd& handle() const { return *handle_; }
  lxglo& glo() const { return glo_; }

  // Only a large object that tells its length is known to end before a position.
  bool is_past_large_object(ub8 position) const;
  // The offset of a position, if a search can start there.
  std::optional<size_t> offset_of(ub8 position);

  // A matcher, unless the collation cannot be used or there is certainly no match.
  regex::Matcher* make_matcher();

 private:
  std::optional<size_t> offset_in_memory(ub8 position);

  const lxregex& regex_;
  const bool has_subject_;
  regex::Subject subject_;
  const regex::SwitchedHandle handle_;
  const lxcollid collation_id_;
  lxglo& glo_;
  std::optional<regex::Matcher> matcher_;
};

}  // namespace tessel::sql
