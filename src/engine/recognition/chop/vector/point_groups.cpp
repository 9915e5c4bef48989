// Clusters the points of an outline: two that are each other's nearest neighbours merge into a centre, which goes on to
// stand for them, until nothing is near enough any more.

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "engine/recognition/chop/vector/seam_search.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD vchop_group_ratio{"vchop_group_ratio", 0.225};  // of the x-height: the radius of a group
// Points above each other are less likely to be one cut.
INT_THRESHOLD vchop_group_dy_weight{"vchop_group_dy_weight", 4};

// An anchored centre stays on a point that has a mutual partner; any other is the mean of its members.
struct Centre : CHOP_DETAIL {
  bool anchored = false;
  int weight = 1;

  void average_with(I2COORD other, int other_weight) {
    const int total = weight + other_weight;
    pos = {(pos.x * weight + other.x * other_weight) / total, (pos.y * weight + other.y * other_weight) / total};
    weight = anchored ? 1 : total;
  }
};

// In the working list, only centres have a group.
Centre* as_centre(CHOP_DETAIL& member) { return member.gi >= 0 ? static_cast<Centre*>(&member) : nullptr; }

class Clustering {
 public:
  Clustering(POLY_STEP& outline, int xht)
      : grouped_(outline.chop_pts()), working_(std::move(grouped_)), radius_(dblmuldbl(xht, vchop_group_ratio)) {}

  void run() {
    working_.sort(sort_chop_dir_and_x);
    do {
      for (CHOP_DETAIL& member : Details(working_)) member.near_link = nearest_to(member);
    } while (merge_mutual_neighbours());
    for (CHOP_DETAIL* member : Details(working_).pointers()) {
      if (!as_centre(*member)) assign(*member, group_count_++);
    }
    grouped_.sort(sort_chop_index);
    number_in_list_order();
  }

 private:
  CHOP_DETAIL* nearest_to(CHOP_DETAIL& member) const {
    CHOP_DETAIL* nearest = nullptr;
    float least = radius_ * radius_;
    for (const auto onwards : {previous_in_list<CHOP_DETAIL>, next_in_list<CHOP_DETAIL>}) {
      for (CHOP_DETAIL* other = onwards(&member); other && other->dir == member.dir; other = onwards(other)) {
        const I2COORD offset = other->pos - member.pos;
        if (static_cast<float>(std::abs(offset.x)) > radius_) break;
        const auto distance = static_cast<float>(offset.x * offset.x + vchop_group_dy_weight * offset.y * offset.y);
        if (distance >= least || (member.flag(CHOP_FLAGS::tie_winner) && other->flag(CHOP_FLAGS::tie_winner))) continue;
        nearest = other;
        least = distance;
      }
    }
    return nearest;
  }

  bool merge_mutual_neighbours() {
    bool changed = false;
    for (CHOP_PT_IT it = working_.begin(); it;) {
      auto& member = static_cast<CHOP_DETAIL&>(*it);
      CHOP_DETAIL* nearest = member.near_link;
      const bool mutual = nearest && nearest->near_link == &member;
      changed |= mutual;
      if (mutual && !as_centre(member) && !as_centre(*nearest)) {
        const int group = found_group(member, *nearest);
        assign(*nearest, group);
        ++it;
        assign(member, group);
        continue;
      }
      if (Centre* centre = mutual ? as_centre(member) : nullptr) absorb(*centre, *nearest);
      ++it;
    }
    return changed;
  }

  int found_group(const CHOP_DETAIL& a, const CHOP_DETAIL& b) {
    auto centre = std::make_unique<Centre>();
    centre->dir = a.dir;
    centre->gi = group_count_;
    centre->anchored = a.is_mutual() != b.is_mutual();
    centre->pos = centre->anchored && b.is_mutual() ? b.pos : a.pos;
    if (!centre->anchored) centre->average_with(b.pos, 1);
    centre->flags |= (a.flags | b.flags) & CHOP_FLAGS::tie_winner;
    working_.at(&b).insert_before(std::move(centre));
    return group_count_++;
  }

  void absorb(Centre& centre, CHOP_DETAIL& neighbour) {
    centre.flags |= neighbour.flags & CHOP_FLAGS::tie_winner;
    const Centre* other = as_centre(neighbour);
    if (!other) {
      if (!centre.anchored) centre.average_with(neighbour.pos, 1);
      assign(neighbour, centre.gi);
      return;
    }

    if (centre.anchored == other->anchored) {
      centre.average_with(other->pos, other->weight);
    } else if (other->anchored) {
      centre.pos = other->pos;
      centre.anchored = true;
      centre.weight = 1;
    }
    for (CHOP_DETAIL& point : Details(grouped_)) {
      if (point.gi == other->gi) point.gi = centre.gi;
    }
    for (CHOP_DETAIL& member : Details(working_)) {
      if (member.near_link == other) member.near_link = nullptr;
    }
    working_.erase(other);
  }

  void assign(CHOP_DETAIL& point, int group) {
    point.gi = group;
    point.near_link = nullptr;
    grouped_.push_back(take_from_list<CHOP_PT>(&point));
  }

  // A group that lies across the start of the outline is brought together at the end of the list.
  void number_in_list_order() {
    const auto group_of = [](const CHOP_PT& point) { return static_cast<const CHOP_DETAIL&>(point).gi; };
    const auto other_group = std::ranges::find_if(
        grouped_, [&](const CHOP_PT& point) { return group_of(point) != group_of(*grouped_.back()); });
    grouped_.splice_back(grouped_.extract(grouped_.begin(), other_group));

    std::vector<int> numbers(group_count_, -1);
    int next_number = 0;
    for (CHOP_DETAIL& point : Details(grouped_)) {
      if (numbers[point.gi] < 0) numbers[point.gi] = next_number++;
      point.gi = numbers[point.gi];
    }
  }

  CHOP_PT_LIST& grouped_;
  CHOP_PT_LIST working_;  // centres, and the points that have no group yet
  const float radius_;
  int group_count_ = 0;
};

}  // namespace

void cluster_groups(const SeamSearch& search) {
  for_each_outline(search.outline, [&](POLY_STEP& outline) { Clustering(outline, search.xht).run(); });
}

}  // namespace zelk
