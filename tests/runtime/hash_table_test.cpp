#include <strings.h>
#include <tesselcore/hash_table.h>

#include <cmath>
#include <map>
#include <random>

#include "support/running.h"

namespace tessel::test {
namespace {

void* word(uintptr_t number) { return reinterpret_cast<void*>(number); }

class HashTables : public Running {
 protected:
  // A table whose size shows in `slots`, and whose memory fails on demand.
  LhtInt* watched_table(ub4 size) {
    allocations_fail = false;
    releases_fail = false;
    const auto hash = [](void*, ub4 key, ub4 table_slots) { return key % (slots = table_slots); };
    const auto allocate = [](void*, ub4 bytes) {
      return allocations_fail ? nullptr : std::malloc(bytes);
    };
    const auto release = [](void*, void* block) {
      std::free(block);
      return releases_fail ? -1 : 0;
    };
    return LhtIntCreate(hash, nullptr, size, nullptr, nullptr, allocate, release, nullptr);
  }
  ub4 size_of(LhtInt* table) {
    LhtIntSearch(table, 0, &value);
    take_errors();
    return slots;
  }

  // Random insertions, removals and searches, in waves that grow and shrink the table.
  template <typename Table, typename Key, typename MakeKey>
  void check(Table* table, sword (*insert)(Table*, Key, void*),
             sword (*remove)(Table*, Key, void**), sword (*search)(Table*, Key, void**),
             MakeKey key_of) {
    program->active = 0;
    std::map<size_t, void*> model;
    std::mt19937 random(2);
    for (size_t step = 0; step < 40000; ++step) {
      const size_t index = random() % 600;
      const bool present = model.contains(index);
      ASSERT_EQ(search(table, key_of(index), &value), present ? LHT_OK : LHT_NOT_FOUND);
      ASSERT_TRUE(!present || value == model[index]);
      if ((random() % 20 == 0) == (step / 4000 % 2 == 1)) {
        ASSERT_EQ(insert(table, key_of(index), word(step)), present ? LHT_DUPLICATE : LHT_OK);
        model.emplace(index, word(step));
      } else {
        ASSERT_EQ(remove(table, key_of(index), nullptr), present ? LHT_OK : LHT_NOT_FOUND);
        model.erase(index);
      }
    }
  }

  static inline ub4 slots;
  static inline bool allocations_fail;
  static inline bool releases_fail;
  void* value = nullptr;
};

TEST_F(HashTables, AllThreeAgreeWithAModel) {
  std::vector<std::string> names;
  for (int index = 0; index < 600; ++index)
    names.push_back(std::string(index % 9, '\xE9') + std::to_string(index));
  LhtStr* strings = LhtStrCreate(nullptr, nullptr, 1, nullptr, nullptr, memory, lmmtophp(memory),
                                 nullptr, nullptr, nullptr);
  check(strings, LhtStrInsert, LhtStrRemove, LhtStrSearch,
        [&](size_t index) { return names[index].c_str(); });
  EXPECT_EQ(LhtStrDestroy(strings, nullptr, nullptr), LHT_OK);

  LhtInt* integers = LhtIntCreate(nullptr, nullptr, 1, nullptr, nullptr, nullptr, nullptr, nullptr);
  check(integers, LhtIntInsert, LhtIntRemove, LhtIntSearch,
        [](size_t index) { return ub4{0} - ub4(index); });
  EXPECT_EQ(LhtIntDestroy(integers, nullptr, nullptr), LHT_OK);

  // A poor hash, which is not even kept below the size.
  const auto hash = [](void*, void* key, ub4) {
    return static_cast<ub4>(reinterpret_cast<uintptr_t>(key) / 8 * 99);
  };
  const auto compare = [](void*, void* stored, void* sought) { return stored == sought ? 0 : 1; };
  LhtArb* words =
      LhtArbCreate(hash, nullptr, 1, compare, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
  check(words, LhtArbInsert, LhtArbRemove, LhtArbSearch, word);
  EXPECT_EQ(LhtArbDestroy(words, nullptr, nullptr), LHT_OK);
}

TEST_F(HashTables, YieldEachIntegerKeyOnce) {
  LhtInt* table = LhtIntCreate(nullptr, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr);
  for (const ub4 key : {0U, 7U, UINT32_MAX}) LhtIntInsert(table, key, nullptr);
  LhtIter* iterator = LhtIntBeginIter(table);
  std::vector<ub4> keys;
  for (ub4 key = 0; LhtIntYield(table, &key, &value, iterator) == LHT_OK;) keys.push_back(key);
  EXPECT_THAT(keys, testing::UnorderedElementsAre(0, 7, UINT32_MAX));
  EXPECT_EQ(LhtIntEndIter(table, iterator), LHT_OK);
  EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
}

TEST_F(HashTables, YieldInTheOrderOfTheBuiltInHashAndHoldStillMeanwhile) {
  LhtStr* table = LhtStrCreate(nullptr, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr,
                               nullptr, nullptr);
  for (const char* key : {"a", "abcdefgh", "", "abc"}) LhtStrInsert(table, key, nullptr);
  LhtIter* iterator = LhtStrBeginIter(table);
  EXPECT_EQ(LhtStrInsert(table, "b", nullptr), LHT_ITERATING);
  EXPECT_EQ(LhtStrRemove(table, "a", nullptr), LHT_ITERATING);
  EXPECT_EQ(LhtStrDestroy(table, nullptr, nullptr), LHT_ITERATING);
  std::vector<std::string> keys;
  for (const char* key = nullptr; LhtStrYield(table, &key, &value, iterator) == LHT_OK;)
    keys.push_back(key);
  EXPECT_THAT(keys, testing::ElementsAre("", "abc", "abcdefgh", "a"));  // slots 0, 43, 314, 494
  EXPECT_EQ(LhtStrEndIter(table, iterator), LHT_OK);
  EXPECT_EQ(LhtStrDestroy(
                table, [](void*, char*, void*) { return -5; }, nullptr),
            -5);
  EXPECT_EQ(LhtStrDestroy(table, nullptr, nullptr), LHT_OK);
  EXPECT_EQ(take_errors(), "LHT-9/4294967291* LHT-15* LHT-18* LHT-18* LHT-18*");
}

// The hashes as they are defined, with a division for each byte.
TEST_F(HashTables, PlaceAnyStringWhereThePlainFoldsSay) {
  const auto fold = [](const std::string& key, ub4 base, ub4 reduce_above) {
    ub4 hash = 0;
    for (const ub1 byte : key) {
      hash = byte + (hash > reduce_above ? base - 0x7FFFFFFF / hash : base) * hash;
    }
    return hash;
  };
  constexpr ub4 kSlots = 4099;
  LhtStr* table = LhtStrCreate(nullptr, nullptr, kSlots, nullptr, nullptr, nullptr, nullptr,
                               nullptr, nullptr, nullptr);
  std::map<ub4, std::string> by_slot;
  std::mt19937 random(1);
  while (by_slot.size() < kSlots - 1) {
    std::string key(4 + random() % 40, 0);
    for (char& byte : key) byte = static_cast<char>(1 + random() % 255);
    const double product = fold(key, 128, 0xFFFFFF) * 0.6180339887498949;
    const ub4 step = (fold(key, 131, 16393004) + 777) % (kSlots - 1) + 1;
    ub4 slot = (product - std::floor(product)) * kSlots;
    while (by_slot.contains(slot)) slot = (slot + step) % kSlots;
    ASSERT_EQ(LhtStrInsert(table, (by_slot[slot] = key).c_str(), nullptr), LHT_OK);
  }
  LhtIter* iterator = LhtStrBeginIter(table);
  for (const auto& [slot, expected] : by_slot) {
    const char* key = nullptr;
    ASSERT_EQ(LhtStrYield(table, &key, &value, iterator), LHT_OK);
    ASSERT_EQ(key, expected.c_str()) << slot;
  }
  LhtStrEndIter(table, iterator);
  LhtStrDestroy(table, nullptr, nullptr);
}

TEST_F(HashTables, GrowWhenFullShrinkBelowAQuarterAndUndoAFailedResize) {
  LhtInt* table = watched_table(11);
  for (ub4 key = 1; key <= 10; ++key) LhtIntInsert(table, key, nullptr);
  allocations_fail = true;
  EXPECT_EQ(LhtIntInsert(table, 11, nullptr), LHT_CALLBACK_FAILED);
  EXPECT_EQ(size_of(table), 11u);
  allocations_fail = false;
  EXPECT_EQ(LhtIntInsert(table, 11, nullptr), LHT_OK);
  for (ub4 key = 1; key <= 7; ++key) LhtIntRemove(table, key, nullptr);
  allocations_fail = true;
  EXPECT_EQ(LhtIntRemove(table, 8, nullptr), LHT_CALLBACK_FAILED);
  EXPECT_EQ(size_of(table), 17u);

  allocations_fail = false;
  releases_fail = true;
  EXPECT_EQ(LhtIntRemove(table, 8, nullptr), LHT_CALLBACK_FAILED);
  releases_fail = false;
  EXPECT_EQ(size_of(table), 11u);
  EXPECT_EQ(LhtIntSearch(table, 8, &value), LHT_NOT_FOUND);
  EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
}

TEST_F(HashTables, NameTheArgumentThatIsWrong) {
  const auto wrong_argument = [&] {
    return lemgec(errors, 1) == 6 && lemgnp(errors, 1, 1, &value) == LSFUB1
               ? *static_cast<ub1*>(value)
               : 0;
  };
  EXPECT_EQ(watched_table(33554468), nullptr);
  EXPECT_EQ(wrong_argument(), 2);
  EXPECT_EQ(LhtIntCreate(nullptr, nullptr, 0, nullptr, lmmtophp(memory), nullptr, nullptr, nullptr),
            nullptr);
  EXPECT_EQ(wrong_argument(), 5);
  EXPECT_EQ(LhtArbCreate(nullptr, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                         nullptr),
            nullptr);
  EXPECT_EQ(wrong_argument(), 3);
  EXPECT_EQ(LhtStrSearch(nullptr, "a", &value), LHT_BAD_ARGUMENT);
  EXPECT_EQ(wrong_argument(), 1);
}

TEST_F(HashTables, FindKeysThatOnlyTheCallerHoldsEqual) {
  const LhtStrHash hash = [](void*, const char* key, ub4 size) {
    return std::atoi(key) / 4 % size;
  };
  const LhtStrCompare compare = [](void*, const char* a, const char* b) {
    return strcasecmp(a, b);
  };
  LhtStr* table =
      LhtStrCreate(hash, nullptr, 1, compare, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
  std::vector<std::string> keys;
  for (int number = 0; number < 300; ++number) keys.push_back(std::to_string(number) + "key");
  for (std::string& key : keys) ASSERT_EQ(LhtStrInsert(table, key.c_str(), &key), LHT_OK);
  for (std::string& key : keys) {
    const std::string other_spelling = std::to_string(std::stoi(key)) + "KEY";
    ASSERT_EQ(LhtStrSearch(table, other_spelling.c_str(), &value), LHT_OK) << key;
    EXPECT_EQ(value, &key);
  }
  EXPECT_EQ(LhtStrDestroy(table, nullptr, nullptr), LHT_OK);
}

// Every entry that a miss passes is compared.
TEST_F(HashTables, KeepMissesShortWhileKeysComeAndGo) {
  static int compared = 0;
  const LhtArbHash hash = [](void*, void* key, ub4 size) {
    return static_cast<ub4>(reinterpret_cast<uintptr_t>(key) * 2654435761 % size);
  };
  const LhtArbCompare compare = [](void*, void* a, void* b) -> sword { return ++compared, a != b; };
  const struct {
    ub4 slots;
    uintptr_t kept;
    int longest_miss;
  } cases[] = {{1031, 500, 20}, {16411, 15500, 5000}};
  for (const auto& c : cases) {
    LhtArb* table = LhtArbCreate(hash, nullptr, c.slots, compare, nullptr, nullptr, nullptr,
                                 nullptr, nullptr, nullptr);
    uintptr_t newest = 0;
    while (newest < c.slots - 1) LhtArbInsert(table, word(++newest), nullptr);
    const auto compared_by_misses = [&] {
      compared = 0;
      for (uintptr_t key = 1; key <= 100; ++key) LhtArbSearch(table, word(1000000 + key), &value);
      return compared;
    };
    for (uintptr_t key = 1; key <= newest - c.kept; ++key) LhtArbRemove(table, word(key), nullptr);
    EXPECT_LT(compared_by_misses(), 100 * c.longest_miss);
    for (int step = 0; step < 5000; ++step) {
      LhtArbRemove(table, word(newest + 1 - c.kept), nullptr);
      LhtArbInsert(table, word(++newest), nullptr);
    }
    EXPECT_LT(compared_by_misses(), 100 * c.longest_miss);
    EXPECT_EQ(LhtArbDestroy(table, nullptr, nullptr), LHT_OK);
  }
}

TEST_F(HashTables, YieldArbitraryKeysInTheOrderOfTheirSlots) {
  const LhtArbHash hash = [](void*, void*, ub4) { return 9u; };
  const LhtArbCompare compare = [](void*, void* a, void* b) -> sword { return a != b; };
  LhtArb* table = LhtArbCreate(hash, nullptr, 11, compare, nullptr, nullptr, nullptr, nullptr,
                               nullptr, nullptr);
  for (const uintptr_t key : {1, 2, 3}) LhtArbInsert(table, word(key), word(10 * key));
  LhtIter* iterator = LhtArbBeginIter(table);
  EXPECT_EQ(LhtArbRemove(table, word(1), nullptr), LHT_ITERATING);
  void* key = nullptr;
  for (const uintptr_t expected : {2, 3, 1}) {  // 14 apart: in slots 1, 4 and 9
    ASSERT_EQ(LhtArbYield(table, &key, &value, iterator), LHT_OK);
    EXPECT_EQ(std::pair(key, value), std::pair(word(expected), word(10 * expected)));
  }
  EXPECT_EQ(LhtArbYield(table, &key, &value, iterator), LHT_NO_MORE);
  EXPECT_EQ(LhtArbEndIter(table, iterator), LHT_OK);
  EXPECT_EQ(LhtArbDestroy(table, nullptr, nullptr), LHT_OK);
}

}  // namespace
}  // namespace tessel::test
