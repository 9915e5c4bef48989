// Drives the projection engine for a candidate character.

#include "engine/recognition/chop/projection/projection_chopper.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <utility>
#include <vector>

#include "engine/recognition/chop/chop_plugin.h"

namespace zelk {
namespace {

// In 256ths of some measure of the type: the width from which three characters are likelier than two, and half of what
// each further one adds.
struct WidthScale {
  int three_characters;
  int half_character;
};

constexpr int scale_unit = 256;
constexpr WidthScale by_pitch{422, 128};
constexpr WidthScale by_x_height{653, 128};
constexpr WidthScale by_cap_height{484, 91};
constexpr std::array<int, 3> fewest_counts{2, 3, 4};

constexpr CHOPPER_NAME all_modes[] = {CHOPPER_NAME::min_extent, CHOPPER_NAME::nearest_slanted,
                                      CHOPPER_NAME::narrowest_gap, CHOPPER_NAME::min_ink, CHOPPER_NAME::closed_band};

std::array<int, 3> likely_counts(int width, int measure, const WidthScale& scale) {
  const int excess = scale_unit * width / measure - scale.three_characters;
  if (excess < 0) return fewest_counts;
  const int halves = excess / scale.half_character;
  const int best = 3 + halves / 2;
  const int towards = halves % 2 == 1 ? 1 : -1;
  return {best, best + towards, best - towards};
}

int cut_cost(const segment_struct& segment, const ProjectionCut& cut, CHOPPER_NAME mode) {
  if (mode == CHOPPER_NAME::nearest_slanted || mode == CHOPPER_NAME::narrowest_gap) return cut.vector.squared_length();
  int severed = 0;
  for (int y = 0; y < segment.height; ++y)
    severed += segment.is_ink(cut.start.x - 1, y) && segment.is_ink(cut.start.x, y);
  return severed * severed;
}

template <class Predicate>
std::optional<ChopProposal> cheapest_cut(const CLUMPGRP& group, const PIXELS& image, int pitch, Predicate acceptable) {
  const segment_struct segment = prepare_chop_segment(image);
  std::optional<ChopProposal> best;
  int min_cost = std::numeric_limits<int>::max();
  for (const int count : chars_in_clump(*group.start, group.box.width(), pitch)) {
    for (const CHOPPER_NAME mode : all_modes) {
      const std::optional<ProjectionCut> cut = chop_image(segment, count, mode);
      if (!cut) continue;
      ChopProposal proposal{group.box.min_corner() + cut->start, cut->vector, upright_slant};
      const int cost = cut_cost(segment, *cut, mode);
      if (cost >= min_cost || !acceptable(proposal)) continue;
      best = std::move(proposal);
      min_cost = cost;
    }
  }
  return best;
}

}  // namespace

std::array<int, 3> chars_in_clump(const CLUMP& clump, int width, int pitch) {
  std::map<int, int> weights;
  const auto vote = [&](int length, int measure, const WidthScale& scale) {
    int weight = 3;
    for (const int count : likely_counts(length, measure, scale)) weights[count] += weight--;
  };
  const Sublines& lines = clump.sublines;
  if (pitch > 0) vote(width - pitch, pitch, by_pitch);
  if (lines.x_line >= 0 && lines.x_height() > 0) vote(width, lines.x_height(), by_x_height);
  if (lines.cap_line >= 0 && lines.cap_height() > 0) vote(width, lines.cap_height(), by_cap_height);
  if (weights.empty()) return fewest_counts;

  std::vector<std::pair<int, int>> ranked(weights.begin(), weights.end());
  std::ranges::stable_sort(ranked, std::greater(), &std::pair<int, int>::second);
  return {ranked[0].first, ranked[1].first, ranked[2].first};
}

segment_struct prepare_chop_segment(const PIXELS& image) {
  segment_struct segment = pixels_to_segment(image, {});
  segment.width -= 2;
  segment.height -= 2;
  for (int* margin : {&segment.left_margin, &segment.top_margin, &segment.right_margin, &segment.bottom_margin})
    ++*margin;
  return segment;
}

std::optional<ProjectionCut> chop_image(const segment_struct& segment, int count, CHOPPER_NAME mode) {
  std::optional<ProjectionCut> cut = tarvo_vp_one(segment, count, mode);
  if (cut) cut->start += I2COORD(1, 0);
  return cut;
}

std::optional<ChopProposal> vp_chop_group(CLUMPGRP& group, const PIXELS& image, int pitch) {
  const int margin = crossing_margin(group);
  return cheapest_cut(group, image, pitch, [&](const ChopProposal& cut) {
    return group.clump_count < 2 || std::ranges::any_of(group.clumps(), [&](const CLUMP& clump) {
             return clump.box.contains(I2BOX(cut.start, cut.end())) && crosses_columns(cut, clump.box, margin);
           });
  });
}

std::optional<ChopProposal> find_chop_in_range(const CLUMPGRP& group, const PIXELS& image, int pitch, int left,
                                               int right) {
  return cheapest_cut(group, image, pitch, [&](const ChopProposal& cut) {
    const I2BOX span(cut.start, cut.end());
    return left <= span.left && span.right <= right;
  });
}

}  // namespace zelk
