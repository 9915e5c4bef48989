/*
 * Learns prototypes in four steps: examples are sorted by code, each code is clustered by itself,
 * the centres are shifted against those of other codes, and the distances to foreign examples are
 * measured at the end. A prototype is known throughout by its index in one shared array, so after
 * clustering the shapes may change in place but must not be added, removed or reordered. The
 * parallel loops write only to slots of their own index, while the shifting runs on one thread
 * because each step depends on the one before.
 */
#include "training/csel/prototype_learning.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "training/corpus/parallel.h"
#include "training/corpus/random.h"

namespace zelk::training {
namespace {

using csel::cs_proto_distance;
using csel::feature_count;
using csel::ShapeVector;

constexpr int clustering_rounds = 6;
// A lower bound on the centres asked for; a code with few distinct shapes still ends up with
// fewer.
constexpr std::size_t fewest_prototypes = 80;
constexpr std::size_t shortlist_length = 5;
constexpr long highest_level = 15;
constexpr long highest_aspect_class = 127;

// A shape between the levels; its last element is half the aspect class, so that distances are Euclidean.
using Point = std::array<float, feature_count + 1>;

Point point_of(const ShapeVector& shape) {
  Point point;
  std::ranges::copy(shape.levels, point.begin());
  point.back() = shape.aspect_class / 2.0f;
  return point;
}

// Undoes point_of() with rounding. The limits matter because repelled points can leave the range:
// a level of 15.6 rounds to 16 and is cut to 15, and a last element of 15.5 gives aspect class 31.
ShapeVector nearest_shape(const Point& point) {
  const auto rounded = [](float value, long most) {
    return static_cast<std::int16_t>(std::clamp(std::lround(value), 0L, most));
  };
  ShapeVector shape;
  for (int feature = 0; feature < feature_count; ++feature) {
    shape.levels[feature] = rounded(point[feature], highest_level);
  }
  shape.aspect_class = rounded(2 * point.back(), highest_aspect_class);
  return shape;
}

// A share of 1 lands on the target, and a negative one moves away from it.
void move_towards(Point& point, const Point& target, float share) {
  for (std::size_t axis = 0; axis < point.size(); ++axis) point[axis] += share * (target[axis] - point[axis]);
}

// Each further centre is drawn with a likelihood that grows with its distance from those before (k-means++).
std::vector<ShapeVector> spread_centres(std::span<const ShapeVector> shapes, std::size_t count, Random& random) {
  // Needs at least one shape, which sort_by_code() ensures by making entries only for codes that
  // occur.
  std::vector<ShapeVector> centres{random.pick(shapes)};
  std::vector<int> distances(shapes.size(), std::numeric_limits<int>::max());
  while (centres.size() < count) {
    std::int64_t total = 0;
    for (std::size_t index = 0; index < shapes.size(); ++index) {
      // Each distance is to the nearest centre so far, so only the newest centre has to be
      // compared.
      total += distances[index] = std::min(distances[index], cs_proto_distance(shapes[index], centres.back()));
    }
    // Every shape now lies at distance 0 from some centre, so there is nothing left to draw and
    // fewer centres are returned than asked for.
    if (total == 0) break;
    auto ticket = static_cast<std::int64_t>(random.below(total));
    // With distances 0, 5 and 3 the total is 8: tickets 0 to 4 draw the second shape and 5 to 7
    // the third. A distance of 0 never makes the ticket negative, so such a shape is not drawn.
    const auto drawn = std::ranges::find_if(distances, [&](int distance) { return (ticket -= distance) < 0; });
    centres.push_back(shapes[drawn - distances.begin()]);
  }
  return centres;
}

std::vector<ShapeVector> cluster(std::span<const ShapeVector> shapes, std::size_t count, Random random) {
  std::vector<ShapeVector> centres = spread_centres(shapes, count, random);
  for (int round = 0; round < clustering_rounds; ++round) {
    std::vector<Point> means(centres.size());
    std::vector<float> members(centres.size());
    for (const ShapeVector& shape : shapes) {
      std::pair nearest{std::numeric_limits<int>::max(), std::size_t{0}};
      for (std::size_t index = 0; index < centres.size(); ++index) {
        // Pairs compare by distance and then by index, so a tie goes to the earlier centre.
        nearest = std::min(nearest, {cs_proto_distance(shape, centres[index]), index});
      }
      // A running mean: the count rises first, so the first member has share 1 and replaces the
      // initial zeros. Levels 4, 8 and 6 give 4, then 6, then 6.
      move_towards(means[nearest.second], point_of(shape), 1 / ++members[nearest.second]);
    }
    for (std::size_t index = 0; index < centres.size(); ++index) {
      // A centre without members stays where it is, as its mean is still all zeros.
      if (members[index] > 0) centres[index] = nearest_shape(means[index]);
    }
  }
  return centres;
}

using ShapesByCode = std::vector<std::pair<Ravlin, std::vector<ShapeVector>>>;

// The map puts the codes in ascending order, and the vector lets the parallel loops reach them by
// index.
ShapesByCode sort_by_code(std::span<const ShapeExample> examples) {
  std::map<Ravlin, std::vector<ShapeVector>> shapes;
  for (const ShapeExample& example : examples) shapes[example.code].push_back(example.shape);
  return {shapes.begin(), shapes.end()};
}

// The nearest few of the prototypes offered to it.
class Shortlist {
 public:
  Shortlist() { entries_.fill({std::numeric_limits<int>::max(), 0}); }

  void offer(int distance, int prototype) {
    if (distance >= entries_.back().first) return;
    // The entries are kept sorted, so the last is the furthest. Offering 7 to 3, 5, 8, 9, 12 drops
    // the 12.
    entries_.back() = {distance, prototype};
    std::ranges::sort(entries_);
  }

  // The prototypes have moved since they were offered.
  std::pair<int, int> nearest_now(const ShapeVector& shape, std::span<const ShapeVector> prototypes) const {
    // An empty list yields the largest int and prototype 0, which callers have to allow for.
    std::pair nearest{std::numeric_limits<int>::max(), 0};
    for (const auto& [distance, prototype] : entries_) {
      if (distance != std::numeric_limits<int>::max()) {
        nearest = std::min(nearest, {cs_proto_distance(shape, prototypes[prototype]), prototype});
      }
    }
    return nearest;
  }

 private:
  std::array<std::pair<int, int>, shortlist_length> entries_;
};

// The prototypes of all codes in one array, and which run of it belongs to each.
struct PrototypeTable {
  // The run is half open, from first up to but not including end, and is empty for a code without
  // prototypes.
  struct Run {
    Ravlin code;
    int first;
    int end;
  };

  std::vector<ShapeVector> shapes;
  std::vector<Run> runs;
};

PrototypeTable cluster_each_code(const ShapesByCode& examples, int examples_per_prototype, int threads) {
  std::vector<std::vector<ShapeVector>> centres(examples.size());
  parallel_for(examples.size(), threads, [&](std::size_t index) {
    const auto& [code, shapes] = examples[index];
    // At 50 examples per prototype, 10000 examples ask for 200 centres, while 1000 would ask for
    // 20 and get 80.
    const std::size_t count = std::max(shapes.size() / examples_per_prototype, fewest_prototypes);
    // The seed depends on the code alone, so the outcome does not change with the number of
    // threads. Joins get an empty run.
    if (code != Ravlin::join) centres[index] = cluster(shapes, count, Random(1, number_of(code)));
  });
  PrototypeTable table;
  for (std::size_t index = 0; index < examples.size(); ++index) {
    const int first = static_cast<int>(table.shapes.size());
    table.shapes.insert(table.shapes.end(), centres[index].begin(), centres[index].end());
    table.runs.push_back({examples[index].first, first, static_cast<int>(table.shapes.size())});
  }
  return table;
}

struct Neighbours {
  // Points into the sorted examples, which must outlive the list.
  const ShapeVector* shape = nullptr;
  Shortlist own;
  Shortlist foreign;
};

std::vector<Neighbours> find_neighbours(const ShapesByCode& examples, const PrototypeTable& table, int threads) {
  std::vector<std::vector<Neighbours>> by_code(examples.size());
  parallel_for(examples.size(), threads, [&](std::size_t index) {
    const auto& [code, shapes] = examples[index];
    if (code == Ravlin::join) return;
    for (const ShapeVector& shape : shapes) by_code[index].push_back({&shape, {}, {}});
    for (const auto& [other, first, end] : table.runs) {
      const bool is_own = _xchrep(other) == _xchrep(code);
      // Codes that differ but need not be told apart, such as two kinds of dot, count neither as
      // own nor as foreign.
      if (!is_own && !are_told_apart(code, other)) continue;
      for (Neighbours& example : by_code[index]) {
        Shortlist& list = is_own ? example.own : example.foreign;
        for (int prototype = first; prototype < end; ++prototype) {
          list.offer(cs_proto_distance(*example.shape, table.shapes[prototype]), prototype);
        }
      }
    }
  });
  std::vector<Neighbours> all;
  for (const auto& examples_of_code : by_code) all.insert(all.end(), examples_of_code.begin(), examples_of_code.end());
  return all;
}

// Generalised learning vector quantisation: an example near the border between two classes draws the nearest
// prototype of its own and repels the nearest foreign one.
void widen_margins(std::vector<Neighbours> examples, std::vector<ShapeVector>& prototypes) {
  constexpr int epochs = 8;
  constexpr float first_rate = 0.2f;
  constexpr float sharpness = 6;

  // The exact positions are kept beside the rounded prototypes, or steps of less than half a level
  // would be rounded away and never add up.
  std::vector<Point> points(prototypes.size());
  std::ranges::transform(prototypes, points.begin(), point_of);
  Random random(1);
  for (int epoch = 0; epoch < epochs; ++epoch) {
    random.shuffle(examples);
    // Falls in a straight line from 0.2 in the first epoch to 0.025 in the eighth.
    const float rate = first_rate * static_cast<float>(epochs - epoch) / epochs;
    for (const Neighbours& example : examples) {
      const auto [own_distance, own] = example.own.nearest_now(*example.shape, prototypes);
      const auto [foreign_distance, foreign] = example.foreign.nearest_now(*example.shape, prototypes);
      // Half when both are equally far, more when the foreign one is nearer. Distances 10 and 30
      // give 10.5 / 41 = 0.256. The sum is made in float because an empty foreign list gives the
      // largest int.
      const float own_share = (own_distance + 0.5f) / (static_cast<float>(own_distance) + foreign_distance + 1);
      const float doubt = 1 / (1 + std::exp(sharpness * (1 - 2 * own_share)));
      // The factor peaks at 1 when the distances are equal and falls off on both sides, so clear
      // cases and hopeless ones hardly move anything. A share of 0.256 gives a doubt of 0.051 and
      // a factor of 0.19.
      const float step = rate * 4 * doubt * (1 - doubt);
      move_towards(points[own], point_of(*example.shape), step * (1 - own_share));
      move_towards(points[foreign], point_of(*example.shape), -step * own_share);
      // Rounded at once, so that the next example measures its distances to the moved prototypes.
      for (const int moved : {own, foreign}) prototypes[moved] = nearest_shape(points[moved]);
    }
  }
}

// From each centre to the nearest of the shapes, or `rival_range`.
std::vector<int> nearest_distances(std::span<const ShapeVector> centres, std::span<const ShapeVector> shapes) {
  constexpr std::size_t batch_size = 256;  // of shapes, which then stay in the cache
  std::vector<int> nearest(centres.size(), rival_range);
  for (std::size_t start = 0; start < shapes.size(); start += batch_size) {
    const auto batch = shapes.subspan(start, std::min(batch_size, shapes.size() - start));
    for (std::size_t index = 0; int& distance : nearest) {
      const ShapeVector centre = centres[index++];
      for (const ShapeVector& shape : batch) distance = std::min(distance, cs_proto_distance(shape, centre));
    }
  }
  return nearest;
}

std::vector<LearntPrototype> with_rivals(const ShapesByCode& examples, const PrototypeTable& table, int threads) {
  std::vector<LearntPrototype> prototypes(table.shapes.size());
  parallel_for(table.runs.size(), threads, [&](std::size_t index) {
    const auto [code, first, end] = table.runs[index];
    for (int prototype = first; prototype < end; ++prototype) {
      prototypes[prototype] = {code, table.shapes[prototype], {}};
    }
    for (const auto& [rival, shapes] : examples) {
      // Only the same code is skipped, so codes that are not told apart are still recorded as
      // rivals, as are joins.
      if (rival == code) continue;
      const std::vector<int> nearest = nearest_distances(std::span(table.shapes).subspan(first, end - first), shapes);
      for (int prototype = first; prototype < end; ++prototype) {
        // A distance of exactly rival_range also stands for none found, so it is left out.
        if (nearest[prototype - first] < rival_range) prototypes[prototype].rivals[rival] = nearest[prototype - first];
      }
    }
  });
  return prototypes;
}

}  // namespace

bool are_told_apart(Ravlin a, Ravlin b) {
  const auto is_dot = [](Ravlin code) {
    return code == '.' || code == trained_code(u"•") || code == trained_code(u"■");
  };
  return _xchrep(a) != _xchrep(b) && !(is_dot(a) && is_dot(b));
}

std::vector<LearntPrototype> learn_prototypes(std::span<const ShapeExample> examples, int examples_per_prototype,
                                              int threads) {
  const ShapesByCode shapes = sort_by_code(examples);
  PrototypeTable table = cluster_each_code(shapes, examples_per_prototype, threads);
  // The shortlists are complete before any prototype moves, and their indices stay good because
  // shapes are only changed in place.
  widen_margins(find_neighbours(shapes, table, threads), table.shapes);
  return with_rivals(shapes, table, threads);
}

}  // namespace zelk::training
