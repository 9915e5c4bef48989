/*
 * Settles each colour container that is the parent of a listed region as a picture, as a frame, or
 * by dissolving it in favour of a frame inside that doubles it. Inner containers are settled
 * before the outer one is judged, since their final type decides what the outer one can be.
 * Settling changes both page lists and the tree, so the search for the next container starts
 * afresh each time.
 */
#include "engine/layout/regions/boxing/trimming/colour_containers.h"

#include <algorithm>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"

namespace zelk {
namespace {

constexpr int significant_length = 7;
constexpr int significant_thickness = 4;

// The types PICT and BOXR mark a container as settled. Each settling assigns one of them or
// removes the container, which is what ends the loops in cleanup_cpparse_regions.
POLY_REGN* as_unsettled_container(POLY_BASE* node) {
  POLY_REGN* region = outline_cast<POLY_REGN>(node);
  const bool is_container = region && region->region_flag(REGN_FLAGS::color_container);
  return is_container && region->type != REGN_TYPE::PICT && region->type != REGN_TYPE::BOXR ? region : nullptr;
}

bool cannot_be_in_picture(const POLY_REGN& region) {
  const bool is_unread = region.type == REGN_TYPE::NOIS || region.type == REGN_TYPE::IGN;
  return region.type == REGN_TYPE::TEXT || region.type == REGN_TYPE::BOXR ||
         (is_unread && region.region_flag(REGN_FLAGS::set_aside));
}

bool holds_only_graphics(const POLY_BASE& node) {
  for (const POLY_REGN& child : only<POLY_REGN>(node.children)) {
    // Noise that was not set aside is no obstacle, and its children are not looked at. A node
    // without children passes.
    if (cannot_be_in_picture(child) || (is_graphic(child) && !holds_only_graphics(child))) return false;
  }
  return true;
}

bool is_significant(const POLY_BASE& node) {
  // A speck of 9 by 3 does not count, but one of 7 by 4 does.
  return std::max(node.box.width(), node.box.height()) >= significant_length &&
         std::min(node.box.width(), node.box.height()) >= significant_thickness;
}

// The frame of nearly the same size and of the same colour that is all the container holds; null if there is none.
POLY_REGN* doubled_frame(POLY_REGN& container, int dpi) {
  // A container without a parent cannot dissolve, as its children would have nowhere to go. Specks
  // beside the frame do not matter.
  if (!container.parent || std::ranges::count_if(container.children, is_significant) != 1) return nullptr;
  POLY_REGN* frame = region_of_type(std::ranges::find_if(container.children, is_significant).get(), REGN_TYPE::BOXR);
  if (!frame || frame->region_flag(REGN_FLAGS::color_container) || frame->color() != container.color()) return nullptr;
  const int shortfall =
      std::max(container.box.width() - frame->box.width(), container.box.height() - frame->box.height());
  // The larger shortfall decides: at 200 dpi the limit is 40, so a frame that is 30 narrower but
  // 45 lower is no double.
  return shortfall < dpi / 5 ? frame : nullptr;
}

void unlist(const POLY_REGN& region, const TidyPage& page) {
  page.text.erase(&region);
  page.other.erase(&region);
}

void list_as_rectangle(POLY_REGN& container, REGN_TYPE type, const TidyPage& page) {
  container.type = type;
  container.setup(I2BOX(container.box));
  container.set_region_flag({REGN_FLAGS::color_container, REGN_FLAGS::rectangular});
  // Comes off both lists before it is added, so that it is never listed twice.
  unlist(container, page);
  page.other.push_back(&container);
}

void make_frame(POLY_REGN& container, const TidyPage& page) {
  list_as_rectangle(container, REGN_TYPE::BOXR, page);
  set_bands(container, {container.box});
}

void make_picture(POLY_REGN& container, const TidyPage& page) {
  container.type = REGN_TYPE::PICT;
  for (POLY_BASE_IIT it = page.other.begin(); it;) {
    // Only direct children are merged. Removing an entry already moves the walk on, so only the
    // other branch steps.
    if (it->parent == &container) {
      container.append_regn(region_at(it));
      take_from_list(it.remove());
    } else {
      ++it;
    }
  }
  list_as_rectangle(container, REGN_TYPE::PICT, page);
  container.set_graphics_flag(PARSE_CONTROL::forced);
}

// Its children take its place, in reverse order. Answers the node that now stands there.
POLY_BASE* dissolve_into_frame(POLY_REGN& container, POLY_REGN& frame, const TidyPage& page) {
  // With this flag the frame cannot be taken for the double of a further container.
  frame.set_region_flag({REGN_FLAGS::color_container, REGN_FLAGS::rectangular});
  for (POLY_BASE& child : container.children) child.set_parent(container.parent);
  container.children.reverse();
  POLY_BASE_IT place = container.parent->children.at(&container);
  place.append_list(container.children);
  // The lists must let go of the container before it is erased from the tree. The walk then stands
  // on the first of the children that were put after it.
  unlist(container, page);
  place.erase();
  return place.get();
}

// Answers the node that stands in the container's place afterwards.
POLY_BASE* settle_colour_container(POLY_REGN& container, const TidyPage& page) {
  bool is_picture = false;
  for (POLY_BASE* child = container.children.front(); child; child = next_in_list(child)) {
    // The inner container may be gone after this, so the loop goes on from the node that stands in
    // its place.
    if (POLY_REGN* inner = as_unsettled_container(child)) child = settle_colour_container(*inner, page);
    const auto* region = child->as<POLY_REGN>();
    if (region && cannot_be_in_picture(*region)) {
      is_picture = false;
      break;
    }
    if (region && is_graphic(*region)) is_picture = holds_only_graphics(*region);
  }

  if (is_picture) {
    make_picture(container, page);
  } else if (POLY_REGN* frame = doubled_frame(container, page.dpi)) {
    return dissolve_into_frame(container, *frame, page);
  } else {
    make_frame(container, page);
  }
  return &container;
}

POLY_REGN* first_unsettled_parent(const POLY_BASE_ILIST& regions) {
  for (const POLY_BASE& region : regions) {
    if (POLY_REGN* container = as_unsettled_container(region.parent)) return container;
  }
  return nullptr;
}

}  // namespace

bool cleanup_cpparse_regions(const TidyPage& page) {
  bool settled = false;
  for (; POLY_REGN* container = first_unsettled_parent(page.other); settled = true) {
    settle_colour_container(*container, page);
  }
  // Text bars a picture, so a container that holds listed text becomes a frame without further
  // tests.
  for (; POLY_REGN* container = first_unsettled_parent(page.text); settled = true) make_frame(*container, page);
  return settled;
}

}  // namespace zelk
