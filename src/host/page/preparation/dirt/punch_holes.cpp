// They would be read as bullets, and reach into the rows of a table. Unlike bullets they stand far apart.
#include "host/page/preparation/dirt/punch_holes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <numbers>
#include <vector>

namespace zelk {
namespace {

// As shares of the page's shorter side. The holes are 5 to 8 mm wide, at most 16 mm from the edge, and 80 mm apart or
// more.
constexpr double min_width = 0.02;
constexpr double max_width = 0.05;
constexpr double reach_from_edge = 0.1;
constexpr double min_distance = 0.25;

// On a grey page some of the middle may have passed for paper, but never as much as in an "O".
bool is_disc(const Components& ink, int number) {
  constexpr int directions = 16;
  constexpr double min_density = 0.65;
  const tagRECT& box = ink[number].box;
  if (std::abs(box.width() - box.height()) > box.width() / 8 + 1 || ink[number].density() < min_density) return false;
  for (int i = 0; i < directions; ++i) {
    const double angle = 2 * std::numbers::pi * i / directions;
    const auto holds_point = [&](double share_of_radius) {
      const double distance = share_of_radius * box.width() / 2;
      return ink.at(box.centre_x() + static_cast<int>(std::lround(distance * std::cos(angle))),
                    box.centre_y() + static_cast<int>(std::lround(distance * std::sin(angle)))) == number;
    };
    if (!holds_point(0.85) || holds_point(1.15)) return false;
  }
  return true;
}

bool are_punched(const std::vector<tagRECT>& discs, bool in_column, int side) {
  if (discs.size() < 2) return false;
  std::vector<int> places;
  for (const tagRECT& disc : discs) places.push_back(in_column ? disc.centre_y() : disc.centre_x());
  std::ranges::sort(places);
  const auto too_close = [&](int a, int b) { return b - a < min_distance * side; };
  return std::ranges::adjacent_find(places, too_close) == places.end();
}

}  // namespace

void wipe_punch_holes(EditedPage page, const Components& ink, int text_height) {
  const int side = std::min(page->width(), page->height());
  const double least = std::max<double>(min_width * side, text_height);
  std::vector<tagRECT> discs;
  for (int number = 0; number < ink.size(); ++number) {
    const int width = ink[number].box.width();
    if (width >= least && width <= max_width * side && is_disc(ink, number)) {
      discs.push_back(ink[number].box);
    }
  }
  const int reach = static_cast<int>(reach_from_edge * side);
  const tagRECT all = page->bounds();
  for (const tagRECT& strip :
       {tagRECT{0, 0, reach, all.bottom}, tagRECT{all.right - reach, 0, all.right, all.bottom},
        tagRECT{0, 0, all.right, reach}, tagRECT{0, all.bottom - reach, all.right, all.bottom}}) {
    std::vector<tagRECT> holes;
    std::ranges::copy_if(discs, std::back_inserter(holes), [&](const tagRECT& disc) { return strip.contains(disc); });
    if (!are_punched(holes, strip.height() > strip.width(), side)) continue;
    for (const tagRECT& hole : holes) page.wipe(hole.grown(hole.width() / 8, hole.width() / 8));  // with its shadow
  }
}

}  // namespace zelk
