/*
 * Adds pieces to the chains behind a list's slots and frees them at the list's end. keep() works
 * under the global lock and puts a new piece at the head of its chain, so that find_kept() can
 * walk the chain without that lock. No piece is taken out before release_kept() frees them all.
 */
#include "locale/list/kept.h"

#include "locale/list/callbacks.h"
#include "locale/list/lock.h"
#include "locale/list/object_list.h"

namespace tessel::locale {
namespace {

constexpr uintptr_t kMostPieces = 4000;

uintptr_t piece_count(const lxlobl* slots) {
  return reinterpret_cast<uintptr_t>(peek_slot(slots, 1));
}

}  // namespace

bool keeps_more(const lxglo& glo, KeptKind kind) {
  const lxlobl* slots = kept_slots(object_list(glo));
  // One count serves both sorts: at 1000 pieces those from users are refused, while the others go
  // on to 4000.
  return slots != nullptr &&
         piece_count(slots) < (is_from_users(kind) ? kMostPieces / 4 : kMostPieces);
}

const void* keep(lxglo& glo, KeptKey key, ByteSpan contents) {
  if (!keeps_more(glo, key.kind())) return nullptr;
  const GlobalLock lock;
  // Another thread may have been faster.
  if (const void* known = find_kept(glo, key)) return known;
  auto* piece =
      static_cast<KeptPiece*>(allocate(loader_of(glo), sizeof(KeptPiece) + contents.size()));
  if (piece == nullptr) return nullptr;
  lxlobl* slots = kept_slots(object_list(glo));
  const size_t chain = chain_of(key);
  piece->next = static_cast<const KeptPiece*>(peek_slot(slots, chain));
  piece->key = key;
  copy_bytes(piece + 1, contents);
  // Stored last, since readers without the lock follow the head at once and need the link, key and
  // contents complete.
  fill_slot(slots, chain, piece);
  fill_slot(slots, 1, reinterpret_cast<const void*>(piece_count(slots) + 1));
  return piece + 1;
}

bool release_kept(const lxlfn& table, lxlobl* list) {
  lxlobl* slots = kept_slots(list);
  bool all_freed = true;
  for (size_t chain = 2; slots != nullptr && chain < kKeptSlots; ++chain) {
    auto* piece = static_cast<KeptPiece*>(slots[chain]);
    while (piece != nullptr) {
      auto* next = const_cast<KeptPiece*>(piece->next);
      all_freed &= release(table, piece);
      piece = next;
    }
  }
  return all_freed;
}

}  // namespace tessel::locale
