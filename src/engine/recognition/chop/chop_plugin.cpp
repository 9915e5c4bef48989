// Asks a chopper for a cut, finds the clump that the cut crosses and has it cut.

#include "engine/recognition/chop/chop_plugin.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/recognition/classifier_callbacks.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

constexpr int min_crossing_margin = 2;
constexpr int small_letter_height = 20;
constexpr int height_per_margin_pixel = 10;

// In fixed-pitch text, what is narrower than this share of the pitch cannot be two characters.
constexpr double min_choppable_pitches = 0.75;

bool crosses(const ChopProposal& cut, const I2BOX& box, int margin) {
  const int run = std::abs(cut.vector.x);
  const int rise = std::abs(cut.vector.y);
  const bool inside = box.contains(cut.start) && box.contains(cut.end());
  const bool steep = run == 0 || (inside && rise >= run);
  const bool flat = rise == 0 || (inside && run >= rise);
  return (steep && crosses_columns(cut, box, margin)) || (flat && crosses_rows(cut, box, margin));
}

CLUMP* crossed_clump(const CLUMPGRP& group, const ChopProposal& cut, int margin) {
  if (group.clump_count == 1) return group.start;
  for (CLUMP& clump : group.clumps()) {
    if (crosses(cut, clump.box, margin)) return clump.single_group() ? &clump : nullptr;
  }
  return nullptr;
}

bool is_too_narrow_for_pitch(const CLUMPGRP& group, const POLY_REGN& region) {
  if (!region.region_flag(REGN_FLAGS::fixed_pitch)) return false;
  const int left = std::min(group.box.left, group.start->box.left);
  int right = group.box.right;
  for (const CLUMPGRP& sibling : group.start->groups) right = std::max<int>(right, sibling.box.right);
  return min_choppable_pitches * region.pitch > right - left;
}

}  // namespace

PIXELS framed_image(const CLUMPGRP& group) {
  PIXELS image;
  group.render(image, {1, 1, 1, 1});
  return image;
}

int crossing_margin(const CLUMPGRP& group) {
  return std::max(0, (group.box.height() - small_letter_height) / height_per_margin_pixel) + min_crossing_margin;
}

bool crosses_columns(const ChopProposal& cut, const I2BOX& box, int margin) {
  const I2BOX span(cut.start, cut.end());
  return box.left + margin < span.left && span.right < box.right - margin;
}

bool crosses_rows(const ChopProposal& cut, const I2BOX& box, int margin) {
  const I2BOX span(cut.start, cut.end());
  return box.top + margin < span.top && span.bottom < box.bottom - margin;
}

void CHOPAPI::setup(std::string_view name, const DEBUGCLASS* debug_class, const ChopperCallbacks& callbacks) {
  name_ = name;
  if (debug_class) debug_class_ = debug_class;
  callbacks_ = callbacks;
}

void CHOPAPI::set_debug(int level) {
  debug_level_ = level;
  if (callbacks_.set_debug_fn) callbacks_.set_debug_fn(level);
}

std::optional<ChopProposal> CHOPAPI::propose(CLUMPGRP& group, int pitch) const {
  if (callbacks_.image_chopper) return callbacks_.image_chopper(group, framed_image(group), pitch);
  return callbacks_.group_chopper(group);
}

std::optional<CHOPAPI::Cut> CHOPAPI::internal_chop(CLUMPGRP& group, int pitch) const {
  if (callbacks_.set_debug_fn) {
    const bool of_interest = GlobalInfo::area_of_interest.value().contains(group.box);
    callbacks_.set_debug_fn(of_interest ? debug_level_ : debug_level_ & debug_everywhere);
  }
  const int margin = debug_level_ < 0 ? 0 : crossing_margin(group);
  std::optional<std::pair<I2COORD, I2COORD>> refused;
  while (std::optional<ChopProposal> proposal = propose(group, pitch)) {
    if (CLUMP* clump = crossed_clump(group, *proposal, margin)) return Cut{*clump, std::move(*proposal)};
    // A chopper that keeps no state would offer this cut for ever.
    const std::pair line(proposal->start, proposal->vector);
    if (std::exchange(refused, line) == line) break;
  }
  return std::nullopt;
}

std::optional<ChoppedGroups> CHOPAPI::chop_group(CLUMPGRP& group, POLY_REGN& region) const {
  if (!is_valid() || !debug_class_->enabled() || is_too_narrow_for_pitch(group, region)) return std::nullopt;
  std::optional<Cut> cut = internal_chop(group, region.pitch);
  if (!cut) return std::nullopt;

  auto& [clump, proposal] = *cut;
  CLUMP_IT it = region.clumps.at(&clump);
  const CLUMP* piece = callbacks_.clump_chopper
                           ? callbacks_.clump_chopper(clump, proposal, it, region)
                           : clump.chop(proposal.start, proposal.vector, proposal.side, it, region);
  if (!piece) return std::nullopt;
  return ChoppedGroups{*clump.single_group(), *piece->single_group()};
}

}  // namespace zelk
