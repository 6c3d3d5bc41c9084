/*
 * Builds a table of a language's names and their capitals once, then matches the start of many
 * texts against it. ldxx_parse_context_init() makes the table from the context's handle, and the
 * parse context owns it until ldxx_parse_context_term(). For a handle that is not served the
 * context exists without a table, which is no error. find() compares bytes first and then, unless
 * the names are American, lets the sort look for a longer name.
 */
#include "date/parse/name_cache.h"

#include <tesselcore/date_format.h>
#include <tesselcore/text_case.h>

#include "base/owned_memory.h"
#include "date/context.h"
#include "locale/handle/item_text.h"
#include "locale/loader/shortage.h"
#include "text/reader.h"

namespace tessel::date {

bool NameCache::serves(const lxhnd& handle) {
  const locale::CharsetTraits set = locale::text_traits(handle);
  return set.is_ascii_based() && serves_models(handle) && !set.is_shift_sensitive() &&
         (set.is_single_byte() || locale::has_flag(handle, LX_HANDLE_AMERICAN_DATES));
}

NameCache::NameCache(const locale::HandleObjects& objects, const lxhnd& bare, lxglo& glo)
    : objects_(objects), is_american_(has_dotted_names(bare)) {
  const auto finish = [&](Name& name) {
    name.length = static_cast<uint8_t>(text::before_nul(name.given, 1).size());
    lxsCnvCase(name.capitals, sizeof name.capitals, name.given, name.length,
               LX_CASE_UPPER | LX_CASE_PLAIN | LX_TEXT_RAW, &bare, &glo);
  };
  for (ub4 item = 0; item < std::size(names_); ++item) {
    lxhlinfo(&bare, item, names_[item].given, Name::kSize, &glo);
    finish(names_[item]);
  }
  // find() takes a dotted name at `first - LX_ITEM_AM`, so kDottedNames must keep the order of the
  // items from there on. The arrays start out zeroed, which leaves finish() a NUL to stop at.
  for (size_t i = 0; i < std::size(kDottedNames); ++i) {
    copy_bytes(dotted_names_[i].given, byte_span(kDottedNames[i]));
    finish(dotted_names_[i]);
  }
}

// True with `names` empty means that the handle is not served. A shortage may show only after
// `names` is filled, so a caller that gets false must discard it.
bool NameCache::make(const lxhnd& handle, lxglo& glo, std::optional<NameCache>& names) {
  if (!serves(handle)) return true;
  const locale::ShortageWatch watch;
  const locale::HandleObjects objects = objects_of(handle);
  lxhnd bare;
  if (!locale::make_bare_handle(objects, bare, glo)) return false;
  names.emplace(objects, bare, glo);
  return watch.status() == LX_STATUS_OK;
}

// Bytes are checked one by one against both forms, so a name given as "may" also takes "mAy". A
// name of length 0 would match here; find() drops it by its length.
bool NameCache::Name::has_letters_of(ByteSpan text) const {
  for (size_t at = 0; at < length; ++at) {
    if (text[at] != given[at] && text[at] != capitals[at]) return false;
  }
  return true;
}

bool NameCache::Name::sorts_like(ByteSpan text, const lxhnd& handle, lxglo& glo) const {
  return locale::is_word_by_sort(text.data(), given, length, handle, glo);
}

std::optional<NameCache::Match> NameCache::find(ByteSpan text, ub4 first, int count, bool dotted,
                                                const lxhnd& handle, lxglo& glo) const {
  const Name* names = dotted && is_american_ ? &dotted_names_[first - LX_ITEM_AM] : &names_[first];
  Match longest = {0, 0};
  for (int index = 0; index < count; ++index) {
    const Name& name = names[index];
    if (name.length <= longest.length || name.length > text.size()) continue;
    if (name.has_letters_of(text)) longest = {index, name.length};
  }
  // Only names longer than the match by letters compete here. If that has 3 bytes and the sort
  // accepts two names of 5, the first makes the length 5 and the second makes it ambiguous; a
  // later one of 6 settles it again.
  bool is_ambiguous = false;
  const size_t by_letters = longest.length;
  for (int index = 0; index < count && !is_american_; ++index) {
    const Name& name = names[index];
    if (name.length <= by_letters || name.length < longest.length || name.length > text.size()) {
      continue;
    }
    if (!name.sorts_like(text, handle, glo)) continue;
    is_ambiguous = name.length == longest.length;
    longest = {index, name.length};
  }
  if (is_ambiguous) return std::nullopt;
  return longest.length != 0 ? std::optional(longest) : std::nullopt;
}

}  // namespace tessel::date

using namespace tessel::date;

// A member that needs a destructor, such as a std::string in NameCache, stops the build here.
static_assert(std::is_trivially_destructible_v<ldxx_parse_context>);

ldxx_parse_context* ldxx_parse_context_init(ldxctx* context) {
  ldxx_parse_context* cache = nullptr;
  run_with_handle(*context, [&]() -> Error {
    cache = tessel::create<ldxx_parse_context>();
    if (cache != nullptr && NameCache::make(*context->handle, *context->global, cache->names)) {
      return kOk;
    }
    // This also nulls `cache`, so a failure returns null.
    ldxx_parse_context_term(&cache);
    return LDX_ERROR_OUT_OF_MEMORY;
  });
  return cache;
}

void ldxx_parse_context_term(ldxx_parse_context** names) {
  tessel::destroy(std::exchange(*names, nullptr));
}

void ldxstd_get_stat(const ldxx_parse_context* names, ub4 counts[3]) {
  counts[0] = names->full_count;
  counts[1] = names->fast_count;
  counts[2] = names->handed_over_count;
}

void ldxstd_reset_stat(ldxx_parse_context* names) {
  names->full_count = 0;
  names->fast_count = 0;
  names->handed_over_count = 0;
}
