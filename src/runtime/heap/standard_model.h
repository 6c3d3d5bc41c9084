// The standard model. A request above 247 bytes gets a chunk of its own (chunks.h). Smaller ones
// are carved, in four size classes, from the newest page: a chunk of about 8192 bytes.
//
//   | Page ... tag | page* data ... tag | page* data ... tag | not yet carved |
//
// A freed small block waits on the list of its class; when the last block of a page is freed, the
// page's blocks leave those lists and its chunk is freed. All steps but that walk take O(1).
#pragma once

#include "runtime/heap/chunks.h"

namespace tessel::runtime {

class StandardHeap {
 public:
  // These report their failures, and then return null or false.
  void* allocate(const HeapCall& call, size_t size);
  void* allocate_page_aligned(const HeapCall& call, size_t size);
  void* reallocate(const HeapCall& call, void* block, size_t size, size_t kept);
  bool release(const HeapCall& call, void* block);

  sword release_all(const HeapCall& call) { return chunks_.release_all(call); }

 private:
  static constexpr size_t kClasses = 4;

  struct Page {
    ListLinks<Page> links;
    uint8_t* uncarved;  // where the next block's page pointer goes
    uint8_t* end;
    size_t live_blocks;
    uint8_t unused[15];
    uint8_t first_tag;
  };
  struct SmallBlock {
    Page* page;
    ListLinks<SmallBlock> links;  // while it is free: the start of the data

    static SmallBlock& of(void* data) {
      return *reinterpret_cast<SmallBlock*>(static_cast<uint8_t*>(data) - sizeof(Page*));
    }
    void* data() { return &links; }
  };

  void* allocate_large(const HeapCall& call, size_t size);
  SmallBlock* carve(const HeapCall& call, size_t size_class);
  Page* add_page(const HeapCall& call);
  bool release_page(const HeapCall& call, Page& page);
  bool release_other(const HeapCall& call, void* block);
  bool resize_in_place(void* block, size_t size);

  IntrusiveList<SmallBlock, &SmallBlock::links> free_blocks_[kClasses];
  IntrusiveList<Page, &Page::links> pages_;
  ChunkStore chunks_;
};

}  // namespace tessel::runtime
