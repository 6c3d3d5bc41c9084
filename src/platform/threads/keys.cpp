// The system's key holds a node instead of the value. The nodes of a thread form a list, so that
// it can end them all on request.
#include <tesselcore/thread_storage.h>

#include <climits>
#include <cstdlib>

#include "base/intrusive_list.h"
#include "base/owned_memory.h"

struct SltsKey {
  pthread_key_t native;
  SltsKeyDestructor destructor;
};

struct SltsKeyNode {
  SltsKey key;  // a copy, since the key may be destroyed first
  void* value;
  uint64_t number;  // counts from 1 in each thread
  tessel::ListLinks<SltsKeyNode> links;
};

using namespace tessel;

namespace {

constinit thread_local IntrusiveList<SltsKeyNode, &SltsKeyNode::links> own_nodes;  // newest first
constinit thread_local uint64_t nodes_made = 0;

bool is_key(const sltsky* key) { return key != nullptr && *key != nullptr; }

SltsKeyNode* node_of(const SltsKey& key) {
  return static_cast<SltsKeyNode*>(pthread_getspecific(key.native));
}

void end_node(SltsKeyNode* node) {
  const SltsKey key = node->key;
  void* value = node->value;
  // The number of a destroyed key may be another key's by now.
  if (node_of(key) == node) pthread_setspecific(key.native, nullptr);
  sltsqKeyDelete(node);
  if (key.destructor != nullptr && value != nullptr) key.destructor(value);
}

// Of the thread's first `count` nodes, the newest that is left.
SltsKeyNode* newest_of(uint64_t count) {
  for (SltsKeyNode& node : own_nodes) {
    if (node.number <= count) return &node;
  }
  return nullptr;
}

}  // namespace

int sltskyc(sltsctx*, sltsky* key, SltsKeyDestructor destructor) {
  // System memory, so that a host's allocator can make keys for itself.
  *key = static_cast<SltsKey*>(std::malloc(sizeof(SltsKey)));
  if (*key == nullptr) return SLTS_FAILED;
  (*key)->destructor = destructor;
  if (pthread_key_create(&(*key)->native, sltsqKeyDestructor) == 0) return 0;
  std::free(std::exchange(*key, nullptr));
  return SLTS_FAILED;
}

int sltskydestroy(sltsctx*, sltsky* key) {
  if (!is_key(key)) return SLTS_FAILED;
  pthread_key_delete((*key)->native);
  std::free(std::exchange(*key, nullptr));
  return 0;
}

int sltskyg(sltsctx*, const sltsky* key, void** value) {
  if (!is_key(key)) return SLTS_FAILED;
  const SltsKeyNode* node = node_of(**key);
  *value = node == nullptr ? nullptr : node->value;
  return 0;
}

int sltskys(sltsctx*, const sltsky* key, void* value) {
  if (!is_key(key)) return SLTS_FAILED;
  SltsKeyNode* node = node_of(**key);
  if (value == nullptr) {
    sltsqKeyDelete(node);
    return pthread_setspecific((*key)->native, nullptr) == 0 ? 0 : SLTS_FAILED;
  }
  if (node != nullptr) {
    node->value = value;
    return 0;
  }
  node = sltsqKeyAdd(key, value);
  if (node != nullptr && pthread_setspecific((*key)->native, node) == 0) return 0;
  sltsqKeyDelete(node);
  return SLTS_FAILED;
}

SltsKeyNode* sltsqKeyAdd(const sltsky* key, void* value) {
  SltsKeyNode* node = create<SltsKeyNode>(**key, value, nodes_made + 1);
  if (node == nullptr) return nullptr;
  ++nodes_made;
  own_nodes.push_front(*node);
  return node;
}

void sltsqKeyDelete(SltsKeyNode* node) {
  if (node != nullptr) own_nodes.remove(*node);
  destroy(node);
}

void sltsqKeyDestructor(void* node) {
  if (node == nullptr || slts_get_running_status() == SLTS_STATUS_ENDING) return;
  end_node(static_cast<SltsKeyNode*>(node));
}

// A destructor may set values, even its own again, which would never end. So they get as many turns
// as the C library gives them at the end of a thread.
void sltsqKeyCleanup() {
  for (int turn = 0; turn < PTHREAD_DESTRUCTOR_ITERATIONS; ++turn) {
    const uint64_t count = nodes_made;
    while (SltsKeyNode* node = newest_of(count)) end_node(node);
  }
}

void sltskyCleanup() { sltsqKeyCleanup(); }
