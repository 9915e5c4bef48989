/*
 * Checks the two list types, one that owns its members and one that only points to them, together
 * with the sorting functions. Lists are built from strings with one member a letter, edited, and
 * read back as strings, so the order shows at a glance. A count of living members shows whether
 * the owning list frees what it drops.
 */
#include "host/base/list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <random>
#include <ranges>
#include <string>
#include <string_view>

namespace zelk {
namespace {

struct Incomplete;
// Both lists must work as members while their element type is only declared. One of the tests
// below creates and destroys this struct to prove it.
struct HoldsIncomplete {
  DLIST<Incomplete> owned;
  ISLIST<Incomplete> seen;
};

struct Item : DLIST_PTR {
  explicit Item(char name) : name(name) { ++alive; }
  ~Item() override { --alive; }

  char name;
  static inline int alive = 0;
};

static_assert(std::ranges::bidirectional_range<const DLIST<Item>> && std::ranges::bidirectional_range<ISLIST<Item>>);
// Copying an owning list would give its members two owners, whereas a list of pointers may be
// copied freely.
static_assert(!std::is_copy_constructible_v<DLIST<Item>> && std::is_copy_constructible_v<ISLIST<Item>>);

std::unique_ptr<Item> item(char name) { return std::make_unique<Item>(name); }

DLIST<Item> items(std::string_view names) {
  DLIST<Item> list;
  for (char name : names) list.emplace_back(name);
  return list;
}

// Walks the list in both directions, so a link broken in only one of them fails here even if the
// forward order is right.
template <class List>
std::string names(const List& list) {
  std::string forwards, backwards;
  for (const Item& member : list) forwards += member.name;
  for (const Item& member : std::views::reverse(list)) backwards.insert(0, 1, member.name);
  EXPECT_EQ(forwards, backwards);
  return forwards;
}

TEST(List, EditsLeaveTheWalkWhereCallersExpectIt) {
  using Walk = DLIST_ITERATOR<Item>;
  // Start 3 is the end of "abc". Inserting there adds at the back, but appending goes round to the
  // front and gives "xabc". Plain insert and append move the walk onto the new member, while the
  // longer-named edits leave it on b. Removing moves it to the next member, and '$' stands for the
  // end.
  const struct {
    int start;
    void (*edit)(Walk&, DLIST<Item>&);
    const char* result;
    char current;
  } cases[] = {
      {1, [](Walk& it, DLIST<Item>&) { it.insert(item('x')); }, "axbc", 'x'},
      {3, [](Walk& it, DLIST<Item>&) { it.insert(item('x')); }, "abcx", 'x'},
      {1, [](Walk& it, DLIST<Item>&) { it.append(item('x')); }, "abxc", 'x'},
      {3, [](Walk& it, DLIST<Item>&) { it.append(item('x')); }, "xabc", 'x'},
      {1, [](Walk& it, DLIST<Item>&) { it.insert_before(item('x')); }, "axbc", 'b'},
      {1, [](Walk& it, DLIST<Item>&) { it.append_after(item('x')); }, "abxc", 'b'},
      {1, [](Walk& it, DLIST<Item>&) { it.append_at_end(item('x')); }, "abcx", 'b'},
      {1, [](Walk& it, DLIST<Item>& other) { it.insert_list(other); }, "axybc", 'b'},
      {1, [](Walk& it, DLIST<Item>& other) { it.append_list(other); }, "abxyc", 'b'},
      {1, [](Walk& it, DLIST<Item>&) { it.remove(); }, "ac", 'c'},
      {2, [](Walk& it, DLIST<Item>&) { it.erase(); }, "ab", '$'},
      {1, [](Walk& it, DLIST<Item>&) { take_from_list(it[1]), take_from_list(it[-1]); }, "b", 'b'},
  };
  for (const auto& test : cases) {
    DLIST<Item> list = items("abc"), other = items("xy");
    Walk it = std::next(list.begin(), test.start);
    test.edit(it, other);
    EXPECT_EQ(names(list), test.result);
    EXPECT_EQ(it ? it->name : '$', test.current) << test.result;
  }
  // All lists of the loop are gone by now, so a count above 0 would be a leak.
  EXPECT_EQ(Item::alive, 0);
}

TEST(List, NeighboursEndAtTheEnds) {
  DLIST<Item> list = items("abc");
  EXPECT_EQ(list.begin()[2], list.back());
  EXPECT_EQ(list.begin()[4], nullptr);
  EXPECT_EQ(list.begin()[-1], nullptr);
  EXPECT_EQ(next_in_list(list.front()), previous_in_list(list.back()));
  EXPECT_EQ(next_in_list(list.back()), nullptr);
  // A member taken out of its list has no neighbours left, although b used to follow it.
  EXPECT_EQ(next_in_list(list.pop_front().get()), nullptr);
}

TEST(List, MovesRangesBetweenLists) {
  DLIST<Item> list = items("aBcDef");
  // Capitals sort before 'a', so B and D are taken out and put back behind the rest, in their old
  // order.
  list.splice_back(list.extract_if([](const Item& member) { return member.name < 'a'; }));
  EXPECT_EQ(names(list), "acefBD");
  // The list is "acefBD", and the range runs from e up to but not including the last member, D.
  // That keeps "efB", and the assignment frees a, c and D, which leaves three alive.
  list = list.extract(list.at(list.pointers()[2]), list.last());
  list.reverse();
  EXPECT_EQ(names(list), "Bfe");
  EXPECT_EQ(Item::alive, 3);
}

TEST(List, PointerListsLeaveTheirMembersAlone) {
  [[maybe_unused]] HoldsIncomplete holder = HoldsIncomplete();
  DLIST<Item> owner = items("cab");
  ISLIST<Item> seen;
  for (Item& member : owner) seen.push_back(&member);
  ISLIST<Item> copy = seen;
  copy.sort_by([](const Item& member) { return member.name; });
  // Removal by pointer returns the member, or null when it is no longer listed. The owner and the
  // earlier copy are not affected.
  EXPECT_EQ(seen.remove(owner.front()), owner.front());
  EXPECT_EQ(seen.remove(owner.front()), nullptr);
  EXPECT_EQ(names(owner) + names(seen) + names(copy), "cabababc");
}

TEST(Sort, IsStableAndSurvivesAnInconsistentComparison) {
  DLIST<Item> list = items("bCaBAcb");
  // Letters that differ only in case compare equal, so they must keep their order: b, B, b as in
  // the input.
  list.sort([](const Item& a, const Item& b) { return std::tolower(a.name) - std::tolower(b.name); });
  EXPECT_EQ(names(list), "aAbBbCc");
  std::mt19937 random;
  // The answers contradict each other, so no order can be expected. The sort must still end with
  // every member present once.
  list.sort([&](const Item&, const Item&) { return random() % 2 == 0; });
  EXPECT_TRUE(std::ranges::is_permutation(names(list), std::string("aAbBbCc")));
}

TEST(Sort, SortsByIndex) {
  std::string text = "thequickbrownfox";
  // The sort sees only positions. It compares and swaps through the two callbacks, so the data can
  // be kept in any form.
  QSort(
      text.size(), [&](int i, int j) { return text[i] - text[j]; }, [&](int i, int j) { std::swap(text[i], text[j]); });
  EXPECT_EQ(text, "bcefhiknooqrtuwx");
}

}  // namespace
}  // namespace zelk
