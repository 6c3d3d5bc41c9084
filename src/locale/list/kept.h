// What has been worked out from the objects of a list, or read beside them, kept for all who use
// the list until it is freed.
//
//   const KeptKey key(KeptKind::kWrittenNames, ...);
//   const void* names = find_kept(glo, key);
//   if (names == nullptr && keeps_more(glo, ...)) names = keep(glo, key, work_out(...));
//
// It is read without a lock. Whatever works a piece out is handed only what the key is made of, so
// that it cannot depend on more: see handle/bare_handle.h.
#pragma once

#include "base/bytes.h"
#include "locale/objects.h"

namespace tessel::locale {

enum class KeptKind : uint8_t {
  kWrittenNames,
  kEras,
  kNoAdjustments,
  kDateModel,
  kDateTimeModels,
  kLoneLetters
};

struct KeptKey {
  // What tells the piece from others of its kind; `details` have at most 56 bits.
  constexpr KeptKey(KeptKind kind, uint64_t details, uint64_t more = 0)
      : words{uint64_t{static_cast<uint8_t>(kind)} << 56 | details, more} {}

  constexpr KeptKind kind() const { return static_cast<KeptKind>(words[0] >> 56); }

  uint64_t words[2];

  friend bool operator==(const KeptKey&, const KeptKey&) = default;
};

struct KeptPiece {
  const KeptPiece* next;
  KeptKey key;
  // The contents follow.
};

// Behind its slots, a list that keeps pieces has its own address, their count, and the heads of
// their chains. Static lists have nothing there, and a copy, which may be for other processes, has
// zeros.
inline constexpr size_t kKeptChains = 256;
inline constexpr size_t kKeptSlots = 2 + 2 * kKeptChains;

// Whether it follows from what users write themselves, such as formats. That has no end, so it gets
// chains of its own: however much of it there is, the rest is found as fast.
constexpr bool is_from_users(KeptKind kind) {
  return kind == KeptKind::kDateModel || kind == KeptKind::kDateTimeModels;
}

inline size_t slot_count(BootView boot) { return size_t{boot.entry_count()} + LX_SPARE_SLOTS; }

// Null if the list keeps nothing.
inline lxlobl* kept_slots(lxlobl* list) {
  const BootView boot = boot_of(list);
  lxlobl* slots = list + slot_count(boot);
  return !boot.is_builtin() && slots[0] == list ? slots : nullptr;
}

inline size_t chain_of(KeptKey key) {
  const uint64_t words = key.words[0] ^ key.words[1] * 31;
  // Folded first: a product's middle bits know nothing of what differs only above them.
  const uint64_t mixed = (words ^ words >> 32) * 0x9E3779B97F4A7C15U;
  return 2 + (mixed >> 32) % kKeptChains + (is_from_users(key.kind()) ? kKeptChains : 0);
}

// The contents, aligned for 64-bit words, or null.
inline const void* find_kept(const lxglo& glo, KeptKey key) {
  lxlobl* slots = kept_slots(object_list(glo));
  if (slots == nullptr) return nullptr;
  const auto* piece = static_cast<const KeptPiece*>(peek_slot(slots, chain_of(key)));
  while (piece != nullptr && piece->key != key) piece = piece->next;
  return piece != nullptr ? piece + 1 : nullptr;
}

// Whether it is worth working out another piece. What comes from users gets a quarter of the room.
bool keeps_more(const lxglo& glo, KeptKind kind);

// Keeps a copy, and returns it. Null if there is no room.
const void* keep(lxglo& glo, KeptKey key, ByteSpan contents);

// For the list's end. False if the table reported a failure.
bool release_kept(const lxlfn& table, lxlobl* list);

}  // namespace tessel::locale
