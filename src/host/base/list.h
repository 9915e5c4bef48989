// The engine's linked lists.
//
//   DLIST<T>   owns its members, which derive from DLIST_PTR and are in at most one such list. They go in and come
//              out as std::unique_ptr<T>.
//   ISLIST<T>  only points to its members, which may be of any type. They go in and come out as T*.
//
// T may be incomplete where a list is declared, moved or destroyed. Range-for and std::ranges see T&. The same
// iterator also edits the list as it walks, and stays valid whatever happens to other members:
//
//   for (auto it = clumps.begin(); it;) {
//     if (it->is_noise()) noise.push_back(it.remove()); else ++it;
//   }

#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "host/base/memory.h"
#include "host/base/sort.h"

namespace zelk {

namespace list_detail {

// A place in a ring. Each ring has one head, which stands for the end of the list.
struct Link {
  Link* next_link = this;
  Link* previous_link = this;
  bool is_list_head = false;

  Link() = default;
  Link(const Link&) {}
  Link& operator=(const Link&) { return *this; }

  void link_before(Link* place) {
    next_link = place;
    previous_link = place->previous_link;
    previous_link->next_link = place->previous_link = this;
  }

  void leave_ring() {
    previous_link->next_link = next_link;
    next_link->previous_link = previous_link;
    next_link = previous_link = this;
  }
};

// Moves the links from `first` up to but not including `end` in front of `place`.
inline void splice(Link* place, Link* first, Link* end) {
  if (first == end || place == end) return;
  Link* const last = end->previous_link;
  first->previous_link->next_link = end;
  end->previous_link = first->previous_link;
  first->previous_link = place->previous_link;
  place->previous_link->next_link = first;
  last->next_link = place;
  place->previous_link = last;
}

}  // namespace list_detail

// Base of every record that a DLIST can own; it brings the small-block allocator along. A copy of a record is in no
// list, and a record that is destroyed leaves its list.
class DLIST_PTR : public list_detail::Link, public SmallBlock {
 public:
  DLIST_PTR() = default;
  DLIST_PTR(const DLIST_PTR&) = default;
  DLIST_PTR& operator=(const DLIST_PTR&) = default;
  virtual ~DLIST_PTR() { leave_ring(); }

  bool is_in_list() const { return next_link != this; }
};

// A member's neighbours in its DLIST; null at either end and outside a list.
template <class T>
T* next_in_list(T* member) {
  list_detail::Link* link = member->next_link;
  return link->is_list_head || link == member ? nullptr : static_cast<T*>(link);
}

template <class T>
T* previous_in_list(T* member) {
  list_detail::Link* link = member->previous_link;
  return link->is_list_head || link == member ? nullptr : static_cast<T*>(link);
}

// Takes a member out of whichever DLIST owns it.
template <class T>
std::unique_ptr<T> take_from_list(T* member) {
  member->leave_ring();
  return std::unique_ptr<T>(member);
}

namespace list_detail {

template <class T>
struct Owning {
  using Member = T;
  using ConstMember = const T;
  using Handle = std::unique_ptr<T>;
  static constexpr bool owns = true;

  static T* member(Link* link) { return static_cast<T*>(link); }
  static Link* adopt(Handle handle) { return handle.release(); }
  static Handle release(Link* link) { return take_from_list(member(link)); }
  static void destroy(Link* link) { delete static_cast<DLIST_PTR*>(link); }
};

template <class T>
struct Pointing {
  using Member = T;
  using ConstMember = T;
  using Handle = T*;
  static constexpr bool owns = false;

  struct Node : Link, SmallBlock {
    explicit Node(T* target) : target(target) {}
    T* target;
  };

  static T* member(Link* link) { return static_cast<Node*>(link)->target; }
  static Link* adopt(T* target) { return new Node(target); }
  static T* release(Link* link) {
    T* target = member(link);
    destroy(link);
    return target;
  }
  static void destroy(Link* link) {
    link->leave_ring();
    delete static_cast<Node*>(link);
  }
};

template <class Kind>
class List;

// Stands on a member or at the end. The list is a ring: a step forwards from the end reaches the first member, a step
// back from the first member the end.
template <class Kind, class T>
class Iterator {
  using Handle = typename Kind::Handle;

 public:
  using iterator_category = std::bidirectional_iterator_tag;
  using value_type = std::remove_const_t<T>;
  using difference_type = std::ptrdiff_t;
  using pointer = T*;
  using reference = T&;

  Iterator() = default;
  Iterator(Link* head, Link* place) : head_(head), place_(place) {}
  explicit Iterator(List<Kind>& list) : Iterator(&list.head_, list.head_.next_link) {}

  explicit operator bool() const { return !at_end(); }
  bool at_end() const { return place_->is_list_head; }
  bool at_first() const { return !at_end() && place_->previous_link->is_list_head; }
  bool at_last() const { return !at_end() && place_->next_link->is_list_head; }
  bool operator==(const Iterator& other) const { return place_ == other.place_; }

  T& operator*() const { return *Kind::member(place_); }
  T* operator->() const { return Kind::member(place_); }
  // Null at the end.
  T* get() const { return at_end() ? nullptr : Kind::member(place_); }
  // The member `steps` away (negative: before); null beyond either end.
  T* operator[](int steps) const {
    Iterator it = *this;
    for (; steps > 0; --steps) {
      if (!++it) return nullptr;
    }
    for (; steps < 0; ++steps) {
      if (!--it) return nullptr;
    }
    return it.get();
  }

  Iterator& operator++() {
    place_ = place_->next_link;
    return *this;
  }
  Iterator& operator--() {
    place_ = place_->previous_link;
    return *this;
  }
  Iterator operator++(int) { return {head_, std::exchange(place_, place_->next_link)}; }
  Iterator operator--(int) { return {head_, std::exchange(place_, place_->previous_link)}; }
  void to_first() { place_ = head_->next_link; }
  // Moves onto a member of this list; to the end for null, and for a record that an ISLIST does not hold.
  void set_at(const T* member) {
    if constexpr (Kind::owns) {
      place_ = member ? const_cast<value_type*>(member) : head_;
    } else {
      to_first();
      while (!at_end() && get() != member) ++*this;
    }
  }

  // These two move onto the new member. At the end, `insert` puts it last and `append` first.
  T* insert(Handle member) { return Kind::member(place_ = add(std::move(member), place_)); }
  T* append(Handle member) { return Kind::member(place_ = add(std::move(member), place_->next_link)); }

  // These leave the walk where it is.
  T* insert_before(Handle member) { return Kind::member(add(std::move(member), place_)); }
  T* append_after(Handle member) { return Kind::member(add(std::move(member), place_->next_link)); }
  T* append_at_end(Handle member) { return Kind::member(add(std::move(member), head_)); }
  // Move all members of `other`, in order, before or after the current one.
  void insert_list(List<Kind>& other) { splice(place_, other.head_.next_link, &other.head_); }
  void append_list(List<Kind>& other) { splice(place_->next_link, other.head_.next_link, &other.head_); }

  // Take out the current member; the next becomes current.
  Handle remove() { return Kind::release(std::exchange(place_, place_->next_link)); }
  void erase() { Kind::destroy(std::exchange(place_, place_->next_link)); }

 private:
  friend class List<Kind>;

  static Link* add(Handle member, Link* before) {
    Link* link = Kind::adopt(std::move(member));
    link->link_before(before);
    return link;
  }

  Link* head_ = nullptr;
  Link* place_ = nullptr;
};

template <class Kind>
class List {
  using T = typename Kind::Member;
  using ConstT = typename Kind::ConstMember;
  using Handle = typename Kind::Handle;

 public:
  using value_type = std::remove_const_t<T>;
  using iterator = Iterator<Kind, T>;
  using const_iterator = Iterator<Kind, ConstT>;

  List() { head_.is_list_head = true; }
  List(List&& other) noexcept : List() { splice_back(other); }
  List(const List& other) requires(!Kind::owns) : List() {
    for (T& member : other) push_back(&member);
  }
  List& operator=(List other) noexcept {
    clear();
    splice_back(other);
    return *this;
  }
  ~List() { clear(); }

  iterator begin() { return {&head_, head_.next_link}; }
  iterator end() { return {&head_, &head_}; }
  const_iterator begin() const { return {head(), head_.next_link}; }
  const_iterator end() const { return {head(), head()}; }
  // A walk that stands on the last member, or on the given one (see `set_at`).
  iterator last() { return --end(); }
  const_iterator last() const { return --end(); }
  iterator at(const T* member) { return moved_to(end(), member); }
  const_iterator at(const T* member) const { return moved_to(end(), member); }

  bool empty() const { return head_.next_link == &head_; }
  bool has_one_member() const { return begin().at_last(); }
  // Counts the members: not for a loop's condition.
  int size() const {
    int count = 0;
    for (const Link* link = head_.next_link; link != &head_; link = link->next_link) ++count;
    return count;
  }
  bool contains(const T* member) const {
    for (const T& other : *this) {
      if (&other == member) return true;
    }
    return false;
  }

  // Null when the list is empty.
  T* front() { return begin().get(); }
  T* back() { return last().get(); }
  ConstT* front() const { return begin().get(); }
  ConstT* back() const { return last().get(); }

  T* push_front(Handle member) { return begin().insert(std::move(member)); }
  T* push_back(Handle member) { return end().insert(std::move(member)); }
  template <class... Arguments>
  requires Kind::owns T* emplace_back(Arguments&&... arguments) {
    return push_back(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }

  // Null when there is no such member.
  Handle pop_front() { return take(begin()); }
  Handle pop_back() { return take(last()); }
  Handle remove(const T* member) { return take(at(member)); }
  void erase(const T* member) { remove(member); }
  void clear() {
    while (!empty()) Kind::destroy(head_.next_link);
  }
  template <class Predicate>
  void erase_if(Predicate unwanted) {
    extract_if(unwanted);
  }

  // Move all members of `other` here, in order.
  void splice_front(List& other) { begin().insert_list(other); }
  void splice_back(List& other) { end().insert_list(other); }
  void splice_front(List&& other) { splice_front(other); }
  void splice_back(List&& other) { splice_back(other); }
  // Takes out the members from `first` up to but not including `end`.
  List extract(iterator first, iterator end) {
    List taken;
    splice(&taken.head_, first.place_, end.place_);
    return taken;
  }
  template <class Predicate>
  List extract_if(Predicate wanted) {
    List taken;
    for (iterator it = begin(); it;) {
      const iterator current = it++;
      if (wanted(*current)) splice(&taken.head_, current.place_, it.place_);
    }
    return taken;
  }

  void reverse() {
    Link* link = &head_;
    do {
      std::swap(link->next_link, link->previous_link);
      link = link->previous_link;
    } while (link != &head_);
  }

  // Stable and ascending. `compare` takes two members by reference and is a "less" or three-way; see sort.h.
  template <class Compare>
  void sort(Compare compare) {
    if (empty() || has_one_member()) return;
    std::vector<Link*> links;
    links.reserve(size());
    for (iterator it = begin(); it; ++it) links.push_back(it.place_);
    merge_sort(links, [&](Link* a, Link* b) { return compare(*Kind::member(a), *Kind::member(b)); });
    head_.next_link = head_.previous_link = &head_;
    for (Link* link : links) link->link_before(&head_);
  }
  template <class Key>
  void sort_by(Key key) {
    sort([&](T& a, T& b) { return key(a) < key(b); });
  }

  // The members as they are now, for indexing or for a loop that reshapes the list.
  std::vector<T*> pointers() { return collect<T>(); }
  std::vector<ConstT*> pointers() const { return collect<ConstT>(); }

 private:
  friend iterator;

  Link* head() const { return const_cast<Link*>(&head_); }
  static Handle take(iterator it) { return it ? it.remove() : nullptr; }

  template <class Walk>
  static Walk moved_to(Walk it, const T* member) {
    it.set_at(member);
    return it;
  }

  template <class Member>
  std::vector<Member*> collect() const {
    std::vector<Member*> members;
    for (Link* link = head_.next_link; link != &head_; link = link->next_link) members.push_back(Kind::member(link));
    return members;
  }

  Link head_;
};

}  // namespace list_detail

template <class T>
using DLIST = list_detail::List<list_detail::Owning<T>>;
template <class T>
using ISLIST = list_detail::List<list_detail::Pointing<T>>;
template <class T>
using DLIST_ITERATOR = list_detail::Iterator<list_detail::Owning<T>, T>;
template <class T>
using ISLIST_ITERATOR = list_detail::Iterator<list_detail::Pointing<T>, T>;

}  // namespace zelk

// size() counts, so the range algorithms must not take it for cheap.
template <class Kind>
inline constexpr bool std::ranges::disable_sized_range<zelk::list_detail::List<Kind>> = true;
