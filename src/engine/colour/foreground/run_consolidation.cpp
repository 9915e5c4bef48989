#include "engine/colour/foreground/run_consolidation.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/colour/colour_distance.h"
#include "engine/colour/foreground/foreground_debug.h"
#include "engine/colour/foreground/run_measurement.h"

namespace zelk {
namespace {

// The most by which a channel may differ within a group; also the spread up to which a colour counts as greyish.
INT_THRESHOLD foreground_word_tolerance{"foreground_word_tolerance", 38};
INT_THRESHOLD foreground_cell_tolerance{"foreground_cell_tolerance", 15};

// Radii in the square root of rgb_distance; 0 asks for a rough test by channels instead.
// Colours this near to black or white become so, and on a tint groups this near to each other become one.
INT_THRESHOLD foreground_snap_radius{"foreground_snap_radius", 30, {0, 1000}};
// On white paper and among cells a group with a coloured one this near is not taken for black.
INT_THRESHOLD foreground_neighbour_radius{"foreground_neighbour_radius", 55, {0, 1000}};
// Colours this near to a grey are greyish, in general and as dark text on a tint.
INT_THRESHOLD foreground_grey_radius{"foreground_grey_radius", 50, {0, 1000}};
INT_THRESHOLD foreground_tinted_grey_radius{"foreground_tinted_grey_radius", 50, {0, 1000}};

// A neighbour has at least the first spread, and lies on the group's side of the second.
INT_THRESHOLD foreground_neighbour_spread{"foreground_neighbour_spread", 30};
INT_THRESHOLD foreground_vivid_spread{"foreground_vivid_spread", 40};
// From this erosion percentage on, strokes are so thick that their grey is real.
INT_THRESHOLD foreground_thick_percent{"foreground_thick_percent", 40};
// A group takes the nearest colour of the palette or a round grey; greys up to the level after it become black.
BOOL_THRESHOLD foreground_bestcolor{"foreground_bestcolor", true};
INT_THRESHOLD foreground_black_level{"foreground_black_level", 85};

constexpr std::size_t max_groups = 64;
constexpr std::size_t max_groups_with_neighbours = 62;

struct ColourGroup {
  std::vector<ColourRun*> members;
  RGB8 colour;

  const ColourRun& first() const { return *members.front(); }
};
using ColourGroups = std::vector<ColourGroup>;

class ColourMean {
 public:
  void add(RGB8 colour, std::size_t weight = 1) {
    red_ += weight * colour.red;
    green_ += weight * colour.green;
    blue_ += weight * colour.blue;
    weight_ += weight;
  }
  RGB8 value() const {
    const auto mean = [&](std::size_t sum) { return static_cast<std::uint8_t>(sum / weight_); };
    return {mean(red_), mean(green_), mean(blue_)};
  }

 private:
  std::size_t red_ = 0, green_ = 0, blue_ = 0, weight_ = 0;
};

RGB8 grey_of_level(int level) { return RGB8::from_packed(grey_colour(static_cast<std::uint8_t>(level))); }

int nearest_grey(RGB8 colour, int level_step) {
  int nearest = 0;
  for (int level = level_step; level <= 255; level += level_step) {
    if (rgb_distance(colour, grey_of_level(level)) < rgb_distance(colour, grey_of_level(nearest))) nearest = level;
  }
  return nearest;
}

bool lies_within(RGB8 a, RGB8 b, int radius) {
  constexpr int roughly_alike_below = 60;
  return radius > 0 ? rgb_distance(a, b) < radius * radius : max_channel_difference(a, b) < roughly_alike_below;
}

// None when the colour is not greyish.
std::optional<int> Nearest_gray_level(RGB8 colour, int radius) {
  constexpr int roughly_grey_spread = 40;
  const int level = nearest_grey(colour, 1);
  const bool greyish =
      radius > 0 ? lies_within(colour, grey_of_level(level), radius) : colour_spread(colour) <= roughly_grey_spread;
  return greyish ? std::optional(level) : std::nullopt;
}

bool Is_near_gray(RGB8 colour, int radius) { return Nearest_gray_level(colour, radius).has_value(); }

RGB8 Best_color(RGB8 colour, const Palette& palette) {
  constexpr int round_grey_step = 17;
  constexpr int always_grey_within = 79;
  if (!foreground_bestcolor) return colour;
  const RGB8 entry = std::ranges::min(palette, {}, [&](RGB8 other) { return rgb_distance(colour, other); });
  const int level = nearest_grey(colour, round_grey_step);
  const int from_grey = rgb_distance(colour, grey_of_level(level));
  if (from_grey >= rgb_distance(colour, entry) / 2 && from_grey > always_grey_within) return entry;
  return level <= foreground_black_level ? RGB8{} : grey_of_level(level);
}

RGB8 Snap_black_white(RGB8 colour) {
  if (lies_within(colour, {}, foreground_snap_radius)) return {};
  return lies_within(colour, white_rgb, foreground_snap_radius) ? white_rgb : colour;
}

// A grey and a colour stay apart even when they are close, unless both lie at the border between the two.
bool may_share_colour(RGB8 colour, RGB8 other, int tolerance) {
  constexpr int like_spread_within = 10;
  const int spread = colour_spread(colour);
  const int other_spread = colour_spread(other);
  const bool same_kind = (spread > tolerance) == (other_spread > tolerance);
  const bool borderline = other_spread != tolerance && std::abs(spread - other_spread) <= like_spread_within;
  return max_channel_difference(colour, other) <= tolerance && (same_kind || borderline);
}

// A run that is of exactly one colour joins only its equals. When the groups run out, the rest keep what was measured.
ColourGroups group_runs(std::span<ColourRun> runs, int tolerance) {
  constexpr int farthest_member = 2699;
  ColourGroups groups;
  for (ColourRun& run : runs) {
    const auto distance = [&](const ColourGroup& group) {
      return squared_euclidean_distance(run.colour, group.first().colour);
    };
    const auto nearest = std::ranges::min_element(groups, {}, distance);
    const bool joins = nearest != groups.end() && distance(*nearest) <= (run.is_one_colour ? 0 : farthest_member) &&
                       may_share_colour(run.colour, nearest->first().colour, tolerance);
    if (joins) {
      nearest->members.push_back(&run);
    } else if (groups.size() < max_groups) {
      groups.push_back({{&run}, {}});
    }
  }
  return groups;
}

void split_by_background(ColourGroups& groups) {
  for (std::size_t index = 0, count = groups.size(); index < count && groups.size() < max_groups; ++index) {
    std::vector<ColourRun*>& members = groups[index].members;
    const bool dark = members.front()->dark_background;
    const auto others =
        std::ranges::stable_partition(members, [&](ColourRun* run) { return run->dark_background == dark; });
    ColourGroup moved{{others.begin(), others.end()}, {}};
    members.erase(others.begin(), others.end());
    if (!moved.members.empty()) groups.push_back(std::move(moved));
  }
}

ColourGroups make_groups(std::span<ColourRun> runs, int tolerance) {
  ColourGroups groups = group_runs(runs, tolerance);
  split_by_background(groups);
  for (ColourGroup& group : groups) {
    ColourMean mean;
    for (const ColourRun* run : group.members) mean.add(run->colour);
    group.colour = mean.value();
  }
  return groups;
}

void write_back(const ColourGroups& groups) {
  for (const ColourGroup& group : groups) {
    const RGB8 colour = group.first().is_one_colour ? group.colour : Snap_black_white(group.colour);
    for (ColourRun* run : group.members) run->colour = colour;
  }
}

// Collects the groups that are to share a colour, while all still have their own, and then gives it to them.
class Harmony {
 public:
  using Members = std::vector<ColourGroup*>;

  explicit Harmony(Members groups) : groups_(std::move(groups)) {}

  const Members& groups() const { return groups_; }

  // The coloured groups near one, from itself on.
  Members neighbours_of(std::size_t index, int radius) const {
    Members near;
    if (index >= max_groups_with_neighbours) return near;
    const RGB8 colour = groups_[index]->colour;
    for (ColourGroup* other : std::span(groups_).subspan(index)) {
      const int spread = colour_spread(other->colour);
      const bool equally_vivid =
          (spread > foreground_vivid_spread) == (colour_spread(colour) > foreground_vivid_spread);
      if (spread >= foreground_neighbour_spread && equally_vivid && lies_within(colour, other->colour, radius)) {
        near.push_back(other);
      }
    }
    return near;
  }

  void apply() const {
    const auto brightness = [](const ColourGroup* group) {
      return group->colour.red + group->colour.green + group->colour.blue;
    };
    if (!dark.empty()) paint(dark, std::ranges::min(dark, {}, brightness)->colour);
    if (!light.empty()) paint(light, std::ranges::max(light, {}, brightness)->colour);
    for (const Members& neighbours : neighbourhoods) {
      ColourMean mean;
      for (const ColourGroup* group : neighbours) mean.add(group->colour, group->members.size());
      if (!neighbours.empty()) paint(neighbours, mean.value());
    }
  }

  Members dark;                         // take the darkest of their colours
  Members light;                        // the brightest
  std::vector<Members> neighbourhoods;  // their mean

 private:
  static void paint(const Members& groups, RGB8 colour) {
    for (ColourGroup* group : groups) group->colour = colour;
  }

  const Members groups_;
};

// Black ink often scans with a brown cast.
bool is_brownish_black(RGB8 c) {
  return c.red < 60 && c.green < 40 && c.blue < 40 && c.red > c.green && c.red > c.blue;
}

bool is_bluish(RGB8 c) {
  return (c.blue > c.red + 25 && c.blue > c.green + 15) || (c.blue > c.green + 25 && c.red > 80 && c.green > 80);
}

bool lies_on_white(const ColourGroup& group) {
  return std::ranges::count(group.members, white_rgb, &ColourRun::background) > std::ssize(group.members) / 2;
}

// Thin black print measures as any grey, but never as one and the same; bold print that is fairly light is really grey.
bool is_true_grey(const ColourGroup& group) {
  constexpr int dark_below = 80;
  if (std::max({group.colour.red, group.colour.green, group.colour.blue}) < dark_below) return false;
  std::int64_t percent = 0;
  for (const ColourRun* run : group.members) percent += run->erosion_percent;
  return group.first().is_one_colour ||
         (foreground_thickness && percent / std::ssize(group.members) >= foreground_thick_percent);
}

void Harmonize_group_colors(ColourGroups& groups) {
  Harmony::Members all;
  for (ColourGroup& group : groups) all.push_back(&group);
  Harmony harmony(all);
  for (std::size_t index = 0; index < groups.size(); ++index) {
    ColourGroup& group = groups[index];
    const bool on_dark = group.first().dark_background;
    const bool on_white = lies_on_white(group);
    const bool greyish = Is_near_gray(group.colour, foreground_grey_radius);
    const bool meant_black =
        on_white ? greyish && !is_true_grey(group) && harmony.neighbours_of(index, foreground_neighbour_radius).empty()
                 : Is_near_gray(group.colour, foreground_tinted_grey_radius) && !is_bluish(group.colour) &&
                       !(group.first().is_one_colour && is_true_grey(group));
    if ((meant_black && !on_dark) || is_brownish_black(group.colour)) {
      harmony.dark.push_back(&group);
    } else if (greyish && on_dark) {
      harmony.light.push_back(&group);
    } else if (!on_white) {
      harmony.neighbourhoods.push_back(harmony.neighbours_of(index, foreground_snap_radius));
    }
  }
  harmony.apply();
}

void Harmonize_cell_colors(ColourGroups& groups, Colour table_colour) {
  constexpr int same_as_table_below = 400;
  constexpr int darkest_shade = 51;
  constexpr int lightest_shade = 240;
  Harmony::Members mixed;
  for (ColourGroup& group : groups) {
    const RGB8 table = RGB8::from_packed(table_colour);
    if (is_colour(table_colour) && rgb_distance(group.colour, table) < same_as_table_below) group.colour = table;
    if (!group.first().is_one_colour) mixed.push_back(&group);
  }
  Harmony harmony(mixed);
  for (std::size_t index = 0; index < mixed.size(); ++index) {
    if (!harmony.neighbours_of(index, foreground_neighbour_radius).empty()) continue;
    const std::optional<int> level = Nearest_gray_level(mixed[index]->colour, foreground_grey_radius);
    if ((level && *level < darkest_shade) || is_brownish_black(mixed[index]->colour)) {
      harmony.dark.push_back(mixed[index]);
    } else if (level && *level > lightest_shade) {
      harmony.light.push_back(mixed[index]);
    }
  }
  harmony.apply();
}

// One round in which each cluster may take in the nearest of those after it. False when none did.
bool merge_nearest_clusters(ColourGroups& clusters, int radius) {
  const std::size_t count_before = clusters.size();
  for (auto cluster = clusters.begin(); cluster != clusters.end(); ++cluster) {
    const auto distance = [&](const ColourGroup& other) {
      return squared_euclidean_distance(cluster->colour, other.colour);
    };
    const auto nearest = std::ranges::min_element(cluster + 1, clusters.end(), {}, distance);
    const int reach = cluster->first().is_one_colour ? 1 : 3 * radius * radius;
    if (nearest == clusters.end() || distance(*nearest) >= reach ||
        !may_share_colour(cluster->colour, nearest->colour, foreground_cell_tolerance)) {
      continue;
    }
    ColourMean mean;
    mean.add(cluster->colour, cluster->members.size());
    mean.add(nearest->colour, nearest->members.size());
    cluster->colour = mean.value();
    cluster->members.insert(cluster->members.end(), nearest->members.begin(), nearest->members.end());
    clusters.erase(nearest);
  }
  return clusters.size() < count_before;
}

// The shades of a table may lie close together. Merging the closest first keeps a cell between two from joining them.
void Premerge_cell_colors(std::span<ColourRun> cells) {
  ColourGroups clusters;
  for (ColourRun& cell : cells) clusters.push_back({{&cell}, cell.colour});
  for (const int radius : {5, 10, 15, 20, 25, 30}) {
    while (merge_nearest_clusters(clusters, radius)) continue;
  }
  for (const ColourGroup& cluster : clusters) {
    for (ColourRun* cell : cluster.members) cell->colour = cluster.colour;
  }
}

}  // namespace

void consolidate_word_colours(const CForeground& source, std::span<ColourRun> words) {
  Display_run_colors(source, words, "Before Color_consolidate");
  ColourGroups groups = make_groups(words, foreground_word_tolerance);
  const auto choose_best_colours = [&] {
    for (ColourGroup& group : groups) group.colour = Best_color(group.colour, source.palette);
  };
  choose_best_colours();
  if (!source.rendered) Harmonize_group_colors(groups);
  choose_best_colours();
  write_back(groups);
  Display_run_colors(source, words, "After Color_consolidate");
}

void consolidate_cell_colours(const CForeground& source, std::span<ColourRun> cells, Colour table_colour) {
  Premerge_cell_colors(cells);
  ColourGroups groups = make_groups(cells, foreground_cell_tolerance);
  if (!source.rendered) Harmonize_cell_colors(groups, table_colour);
  write_back(groups);
}

}  // namespace zelk
