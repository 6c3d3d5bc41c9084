// A doubly linked list of records that carry their own links, so linking cannot fail. An all-zero
// list is empty, and the list owns nothing.
//
//   struct Timer { ListLinks<Timer> links; ... };
//   IntrusiveList<Timer, &Timer::links> timers;
//   timers.push_back(timer);
//   for (Timer& timer : timers) ...
#pragma once

namespace tessel {

template <typename T>
struct ListLinks {
  T* previous = nullptr;
  T* next = nullptr;
};

template <typename T, ListLinks<T> T::*kLinks>
class IntrusiveList {
 public:
  // Reads ahead, so the loop's body may remove and free the record that it is given.
  class Iterator {
   public:
    explicit Iterator(T* item) : item_(item), next_(item == nullptr ? nullptr : next(*item)) {}
    T& operator*() const { return *item_; }
    Iterator& operator++() { return *this = Iterator(next_); }
    bool operator==(const Iterator& other) const { return item_ == other.item_; }

   private:
    T* item_;
    T* next_;
  };

  Iterator begin() const { return Iterator(first_); }
  Iterator end() const { return Iterator(nullptr); }

  bool empty() const { return first_ == nullptr; }
  T* first() const { return first_; }
  T* last() const { return last_; }
  static T* next(const T& item) { return (item.*kLinks).next; }
  static T* previous(const T& item) { return (item.*kLinks).previous; }

  void push_front(T& item) { insert_before(first_, item); }
  void push_back(T& item) { insert_before(nullptr, item); }

  // A null `place` is the end of the list.
  void insert_before(T* place, T& item) {
    item.*kLinks = {link_before(place), place};
    link_after(previous(item)) = &item;
    link_before(place) = &item;
  }

  void remove(T& item) {
    link_after(previous(item)) = next(item);
    link_before(next(item)) = previous(item);
    item.*kLinks = {};
  }

 private:
  T*& link_after(T* item) { return item == nullptr ? first_ : (item->*kLinks).next; }
  T*& link_before(T* item) { return item == nullptr ? last_ : (item->*kLinks).previous; }

  T* first_ = nullptr;
  T* last_ = nullptr;
};

}  // namespace tessel
