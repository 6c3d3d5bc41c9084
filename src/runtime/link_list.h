// The list that callers see in the package manager and the file layer: elements that begin with a
// link {next, previous}, between the sentinels `head` and `tail` of the list's own record.
#pragma once

namespace tessel::runtime::link_list {

template <typename List>
void clear(List& list) {
  list.head = {&list.tail, nullptr};
  list.tail = {nullptr, &list.head};
}

template <typename Link>
void insert_before(Link& place, Link& element) {
  element = {&place, place.previous};
  place.previous->next = &element;
  place.previous = &element;
}

// The element after `element`, or for null the first; null at the end.
template <typename List, typename Link>
Link* next(const List& list, Link* element) {
  Link* following = element != nullptr ? element->next : list.head.next;
  return following == &list.tail ? nullptr : following;
}

template <typename List, typename Link>
bool contains(const List& list, const Link& element) {
  const Link* link = list.head.next;
  while (link != &list.tail && link != &element) link = link->next;
  return link != &list.tail;
}

template <typename Link>
void unlink(Link& element) {
  element.previous->next = element.next;
  element.next->previous = element.previous;
}

// False when the element is not on the list.
template <typename List, typename Link>
bool remove(List& list, Link& element) {
  if (!contains(list, element)) return false;
  unlink(element);
  return true;
}

}  // namespace tessel::runtime::link_list
