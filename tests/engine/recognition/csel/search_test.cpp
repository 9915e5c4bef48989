// The searches on tiny hand-made libraries, which have what the trained ones lack: groups and levels.

#include <gtest/gtest.h>

#include "engine/recognition/csel/search/answer_list.h"
#include "engine/recognition/csel/search/class_search.h"

namespace zelk::csel {
namespace {

// At the given distance from the blank shape, which is the one that is classified.
ShapeVector shape_at(int distance) {
  // Takes the largest square that still fits for each level in turn, so that the squares add up to
  // the distance. For 56 the levels are 7, 2, 1, 1 and 1, since 49 + 4 + 1 + 1 + 1 = 56, and the
  // rest stay 0.
  ShapeVector shape;
  for (std::int16_t& level : shape.levels) {
    while ((level + 1) * (level + 1) <= distance) ++level;
    distance -= level * level;
  }
  return shape;
}

// Certain within 20, near within 220.
std::shared_ptr<const PrototypeSet> prototype_at(int distance) {
  return std::make_shared<PrototypeSet>(std::array<PackedVector, 1>{pack(shape_at(distance))},
                                        std::array{ThresholdTriple{-64 * 220, 64 * 200, 64 * 200}});
}

class CselSearch : public testing::Test {
 protected:
  CselSearch() { data.general_code_map.classes.assign(ravlin_count, no_class); }

  // Ids count up from 0 in the order of the calls, and the groups below refer to classes by them.
  // The returned reference is good only until the next class is added, which may move the vector.
  ShapeClass& add_class(char code, int distance) {
    const auto id = static_cast<ClassId>(data.text_library.classes.size());
    data.general_code_map.classes[code] = id;
    data.sets[static_cast<int>(LibrarySet::unplaced)].push_back({id});
    return data.text_library.classes.emplace_back(ShapeClass{ravlin(code), {0, 1000}, prototype_at(distance), {}, {}});
  }

  // Such as "c10 e27".
  std::string answers(int width = 10) {
    // The page has to be set up before the work starts, and groups_tried needs a place for each
    // group before the search.
    cs_context_struct context;
    cs_page_setup({}, &data, context);
    PreparedSegment prepared;
    prepared.segment.width = width;
    prepared.segment.height = 30;
    cs_work_struct work(prepared);
    work.groups_tried.resize(data.text_library.groups.size());
    cs_search_candidates(work, context);
    std::string text;
    for (const Answer& answer : cs_work_finish(work, context)) {
      if (!text.empty()) text += ' ';
      text += answer.code == Ravlin::join ? "join" : static_cast<char>(answer.code) + std::to_string(answer.rating);
    }
    return text;
  }

  LanguageData data;
};

TEST_F(CselSearch, PoorCandidatesAreCutButAnEMayTrailAC) {
  add_class('c', 56);
  add_class('o', 100);
  add_class('e', 124);
  // The ratings fit one plus a quarter of the distance beyond 20: (56 - 20) / 4 + 1 = 10 for the c
  // and 27 for the e. By that measure the o would get 21, yet it is cut while the worse e stays.
  EXPECT_EQ(answers(), "c10 e27");
  EXPECT_EQ(answers(60), "c10 e27 join");
}

TEST_F(CselSearch, ACertainPrototypeAnswersAloneAndExpands) {
  add_class('t', 24);
  add_class('l', 19);
  // The l at 19 is within the 20 and drops the t. The last item is the figure 1 with rating 0.
  EXPECT_EQ(answers(), "l0 I0 10");
}

TEST_F(CselSearch, ACertainGroupListsAllItsMembers) {
  add_class('b', 24).groups = {0};
  add_class('h', 200);
  add_class('k', 21);
  data.text_library.groups.push_back({prototype_at(5), {0, 1}});
  // The k is nearer than either member but does not belong to the group, so it is left out.
  EXPECT_EQ(answers(), "b2 h46");
}

TEST_F(CselSearch, LevelsRuleOutTheirOwnClassOrOthers) {
  const auto level_at = [](int distance, std::vector<MaskEntry> masks) {
    return LevelPrototype{shape_at(distance), 64 * 100, 0, 0, 0, {9000, 9000, 9000, 9000}, 0, std::move(masks)};
  };
  add_class('a', 10).levels = {{level_at(101, {})}, {}, {}, {}};
  add_class('b', 30).levels = {{level_at(10, {{0x10, 0b1000}})}, {}, {}, {}};
  add_class('d', 10);
  add_class('f', 34);
  // Both a and d lie at 10, near enough to answer alone. The a falls to its own level, at 101
  // against a limit of 100, and the d to the mask on b's level.
  EXPECT_EQ(answers(), "b3 f4");
}

}  // namespace
}  // namespace zelk::csel
