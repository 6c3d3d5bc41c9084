// What the grammar's rules do with values: they go to the store, or to the caller's callback.
#include "params/read/read.h"
#include "params/texts.h"
#include "params/values.h"

namespace tessel::params {
namespace {

// name is null for a value without a key; qualifier is null also for a key written without a dot.
struct Key {
  const char* qualifier = nullptr;
  const char* name = nullptr;
};

// What lrmavlc() makes. The first of a list knows its last, so that nested lists cost no more than
// flat ones.
struct ListNode {
  // Must stay the first member, since last_of() casts a node's address to that of its ListNode. So
  // last_of() works only on nodes that lrmavlc() made.
  lrmnode node;
  // join() keeps it up in the first node only; nothing may rely on it in later ones.
  lrmnode* last;
};

lrmnode*& last_of(lrmnode* list) { return reinterpret_cast<ListNode*>(list)->last; }

bool has_callbacks(const lrmread& read) { return context_of(read).callbacks != nullptr; }

// Hands one value to the parameter callback. LRM_READ_FILE in answer to a keyed value asks for the
// file that the value names to be read; for a value without a key it goes back as a plain status.
sword offer(lrmread& read, const Key& key, const lrmnode& node, sb4 position, bool continues) {
  lrmctx& context = context_of(read);
  const auto length = [&](const char* text) { return bytes_of(context, text).size(); };
  const ByteSpan note = has_flag(*read.descriptor, LRM_KEEP_COMMENTS)
                            ? bytes_of(context, node.comment)
                            : bytes_of_name(read.file_name);
  const auto names_file = [&](sword result) {
    return result == LRM_READ_FILE && key.name != nullptr;
  };
  const sword result = call_back(
      context, context.callbacks->parameter,
      [&](sword status) { return is_unreported_failure(status) && !names_file(status); },
      key.qualifier, length(key.qualifier), key.name, length(key.name), node.text,
      length(node.text), position, ub4{continues}, ub4{read.source}, chars_of(note), note.size());
  return names_file(result) ? read_nested_file(read, node.text) : result;
}

// The first value gets continues as given, the later ones true: with false, three values arrive as
// false, true, true. The first nonzero status ends the loop.
sword offer_all(lrmread& read, const Key& key, const lrmnode* node, sb4 position, bool continues) {
  for (; node != nullptr; node = node->next, continues = true) {
    if (const sword status = offer(read, key, *node, position, continues)) return status;
  }
  return 0;
}

const lrmdefinition* definition_at(const lrmdefinition* table, sb4 position) {
  while (table->name != nullptr && table->position != position) ++table;
  return table->name != nullptr ? table : nullptr;
}

// `refusal` is the failure when no definition has the position.
sword take_unnamed(lrmread& read, const lrmnode& values, sb4 position, sword refusal) {
  // With callbacks the table is not consulted, so an undefined position is no error here.
  if (has_callbacks(read)) return offer_all(read, {}, &values, position, false);
  const lrmdefinition* definition = definition_at(read.table, position);
  if (definition == nullptr) return report(context_of(read), refusal, values.text);
  return lrmaivv(&read, nullptr, &values, definition, 0, 0);
}

// Cuts off one value, or those of one pair of parentheses, and returns the rest.
lrmnode* cut_after_group(lrmnode& first) {
  // Neighbours with the same nonzero list number form one group. The numbers 0, 1, 1, 0 give three
  // groups, the middle one of two values; a first value with 0 stands alone.
  lrmnode* last = &first;
  while (first.list != 0 && last->next != nullptr && last->next->list == first.list) {
    last = last->next;
  }
  return std::exchange(last->next, nullptr);
}

sword take_positionals(lrmread& read, lrmnode* values) {
  const lrmdescriptor& descriptor = *read.descriptor;
  const bool are_refused =
      has_flag(descriptor, LRM_NO_POSITIONALS) ||
      (read.source == LRM_FROM_FILE && !has_flag(descriptor, LRM_POSITIONALS_IN_FILES));
  for (sb4 position = 0; values != nullptr; ++position) {
    // Checked inside the loop, so that an empty list passes even where positional values are
    // refused.
    if (are_refused) return report(context_of(read), LRM_ERROR_SYNTAX, values->text);
    // The argument is evaluated before the exchange, so the group is cut from the old head, and
    // values then moves on to the rest.
    lrmnode& group = *std::exchange(values, cut_after_group(*values));
    if (const sword status = take_unnamed(read, group, position, LRM_ERROR_EXTRA_POSITIONAL)) {
      return status;
    }
  }
  return 0;
}

// Its texts last as long as the read.
std::optional<Key> split_key(const lrmread& read, const char* written) {
  const lrmctx& context = context_of(read);
  const ByteSpan text = bytes_of(context, written);
  const auto halves = Alphabet(context).split(text, '.');
  auto copier = read_copier(read);
  // Written a.b, the key has qualifier a and name b; written b, its qualifier is null.
  const Key key = {halves ? copier.copy_text(halves->before) : nullptr,
                   copier.copy_text(halves ? halves->after : text)};
  return copier.failed() ? std::nullopt : std::optional(key);
}

bool repeats_previous_key(lrmread& read, const Key& key) {
  const Case letter_case = case_of_keys(*read.descriptor);
  // Both fields are replaced before the comparison, even if the names differ. So only the key just
  // before counts: in a, a, b, a the second is a repeat and the fourth is not.
  const char* name = std::exchange(read.previous_key, key.name);
  const char* qualifier = std::exchange(read.previous_qualifier, key.qualifier);
  return same_or_absent(context_of(read), name, key.name, letter_case) &&
         same_or_absent(context_of(read), qualifier, key.qualifier, letter_case);
}

Arrival arrival_in(const lrmread& read, const lrmdefinition& definition, const char* qualifier) {
  return {definition, *read.descriptor, read.source, bytes_of_name(read.file_name), qualifier};
}

sword take_keyed(lrmread& read, const char* written, const lrmnode* values) {
  lrmctx& context = context_of(read);
  const std::optional<Key> key = split_key(read, written);
  if (!key) return report(context, LRM_ERROR_OUT_OF_MEMORY);
  const bool repeats = repeats_previous_key(read, *key);
  if (has_callbacks(read)) return offer_all(read, *key, values, LRM_NOT_POSITIONAL, repeats);

  const lrmdefinition* definition = nullptr;
  const sword status = find_definition(read, key->name, definition);
  // Comes before the null check, so that the read stops even if the search gave no definition.
  if (context.answered_request != 0) read.stopped = 1;
  if (definition == nullptr) return status;
  if (values != nullptr) return lrmaivv(&read, key->qualifier, values, definition, repeats, 0);
  if (definition->kind != LRM_BOOLEAN) return LRM_ERROR_WRONG_KIND;
  // A key without values turns its default around: default true stores 0, default false or none
  // stores 1.
  const ub1 flag = definition->default_boolean == nullptr || *definition->default_boolean == 0;
  return store_value(context, arrival_in(read, *definition, key->qualifier), &flag);
}

}  // namespace

lrmnode* join(lrmnode* first, lrmnode* rest) {
  // Joining a to b c moves the last of a from a to c and links the old last, a, to b. No list is
  // walked, but both must be non-null first nodes.
  std::exchange(last_of(first), last_of(rest))->next = rest;
  return first;
}

}  // namespace tessel::params

using namespace tessel::params;

lrmnode* lrmavlc(lrmread* read, const char* text) {
  auto* list = read_copier(*read).zeroed<ListNode>();
  if (list == nullptr) {
    note_lack_of_memory(*read);
    end_read(*read);
    return nullptr;
  }
  // Adding 1 keeps 0 for values outside parentheses, even before any list has closed.
  list->node = {.text = text, .list = read->depth != 0 ? read->closed_lists + 1 : 0};
  list->last = &list->node;
  return &list->node;
}

lrmnode* lrmavla(lrmread*, lrmnode* rest, lrmnode* first) {
  lrmnode* last = first;
  while (last->next != nullptr) last = last->next;
  last->next = rest;
  return first;
}

lrmnode* lrmavlo(lrmread*, lrmnode* node, const char* comment) {
  // For a list in parentheses the node is its first, so only that value carries the comment.
  node->comment = comment;
  return node;
}

sword lrmaipp(lrmread* read, lrmnode* values) {
  return end_read_on_failure(*read, take_positionals(*read, values));
}

sword lrmailp(lrmread* read, lrmnode* values) {
  if (values == nullptr) return 0;
  // All the values go as one group, whatever their parentheses. The null check has to come first
  // because take_unnamed() needs a reference.
  return end_read_on_failure(*read, take_unnamed(*read, *values, LRM_AFTER_FLAG, LRM_ERROR_SYNTAX));
}

sword lrmaikv(lrmread* read, const char* key, lrmnode* values) {
  return end_read_on_failure(*read, take_keyed(*read, key, values));
}

sword lrmaivv(lrmread* read, const char* qualifier, const lrmnode* values,
              const lrmdefinition* definition, boolean append, boolean) {
  const ShownName name(context_of(*read), *definition);
  const bool has_several = values != nullptr && values->next != nullptr;
  const bool takes_several = has_flag(*definition, LRM_LIST) || definition->kind == LRM_FILE_NAME;
  if (has_several && !takes_several) {
    return report(context_of(*read), LRM_ERROR_REPEATED_KEY, name.chars());
  }
  Arrival arrival = arrival_in(*read, *definition, qualifier);
  // A fresh key clears gave_way; a repeat keeps it, so that a start dropped earlier still counts
  // for the values that continue the list. If nothing gave way, fresh values 1, 2, 3 arrive with
  // append 0, 1, 1.
  if (append == 0) read->gave_way = 0;
  arrival.gave_way = &read->gave_way;
  for (const lrmnode* node = values; node != nullptr; node = node->next) {
    if (!is_known_kind(definition->kind)) return LRM_ERROR_INTERNAL;
    // Where the start of a list has been dropped, the rest must not join the values that won.
    arrival.append = (append != 0 || node != values) && read->gave_way == 0;
    arrival.comment = node->comment;
    sword status = store_text(*read->handle, arrival, name.chars(), node->text);
    if (status == 0 && definition->kind == LRM_FILE_NAME) {
      status = read_nested_file(*read, node->text);
    }
    if (status != 0) return status;
  }
  return 0;
}
