// A language's names, converted and upper-cased once, for matching many texts.
#pragma once

#include <optional>

#include "date/characters/alphabet.h"
#include "date/characters/names.h"
#include "locale/handle/bare_handle.h"

namespace tessel::date {

class NameCache {
 public:
  // `bare` is made from `objects`, all that the names follow from.
  NameCache(const locale::HandleObjects& objects, const lxhnd& bare, lxglo& glo);

  // Makes the names, unless the handle cannot be served. False when its language data could not be
  // had just now: the names would be missing for good.
  static bool make(const lxhnd& handle, lxglo& glo, std::optional<NameCache>& names);

  // Null unless they were made, and are still the handle's.
  static const NameCache* for_handle(const std::optional<NameCache>& names, const lxhnd& handle) {
    return names && names->objects_ == objects_of(handle) ? &*names : nullptr;
  }

  struct Match {
    int index;  // from `first`
    size_t length;
  };

  // The longest name that `text` begins with, among `count` items from `first`; with `dotted`,
  // among the dotted forms of those items if the language has them. None if the language's sort
  // takes the text for several names of that length.
  std::optional<Match> find(ByteSpan text, ub4 first, int count, bool dotted, const lxhnd& handle,
                            lxglo& glo) const;

 private:
  // The names are matched as bytes, so the set must be ASCII-based and without shifts, and either
  // single-byte or used for AMERICAN names.
  static bool serves(const lxhnd& handle);
  static locale::HandleObjects objects_of(const lxhnd& handle) {
    return {.charset_slot = handle.charset_slot,
            .language_slot = handle.language_slot,
            .date_language_slot = handle.date_language_slot};
  }

  struct Name {
    static constexpr size_t kSize = 50;
    uint8_t given[kSize];
    uint8_t capitals[kSize];
    uint8_t length;  // 0: the language lacks it

    // Whether the name begins `text`, which is at least as long: letter for letter in either case,
    // or under the handle's sort.
    bool has_letters_of(ByteSpan text) const;
    bool sorts_like(ByteSpan text, const lxhnd& handle, lxglo& glo) const;
  };

  Name names_[LX_ITEM_BC + 1]{};  // by item
  Name dotted_names_[std::size(kDottedNames)]{};
  locale::HandleObjects objects_;
  bool is_american_;
};

}  // namespace tessel::date

struct ldxx_parse_context {
  std::optional<tessel::date::NameCache> names;  // empty for a handle that it does not serve
  ub4 full_count = 0;
  ub4 fast_count = 0;
  ub4 handed_over_count = 0;
};
