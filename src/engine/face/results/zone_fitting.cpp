// Fitting text zones to their letters, and parting zones that overlap.
#include "engine/face/results/zone_fitting.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/postprocess/zones/zone_letters.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Letters decide the shape of the zones here. For fitting, one LetterSpread per zone gathers how
// far its letters reach, and fitted_rects() narrows the zone's rectangles to that, widening
// neighbours again where they would come apart. For parting, pairs of zones are compared rectangle
// by rectangle, and each overlap is cut out of a zone without letters there. Both jobs change the
// page in place, so after a failure the zones handled earlier stay changed.
constexpr int max_zones = 4096;
// By this many pixels a zone's rectangles keep overlapping, so that it stays in one piece.
constexpr int neck_width = 10;

// Swaps left and right, and done twice gives the rectangle back, so reconnect() need only know the
// case where the lower one lies to the left.
tagRECT mirrored(const tagRECT& rect) { return {-rect.right, rect.top, -rect.left, rect.bottom}; }

// `lower` has come to lie wholly left of `upper`. Widens it, else the upper, else both, but none beyond what it was.
void reconnect(tagRECT& upper, tagRECT& lower, const tagRECT& old_upper, const tagRECT& old_lower) {
  // Right edges are exclusive, so touching is not enough. With upper.left at 100 and an old
  // lower.right of 105, the lower is widened to min(105, 110) = 105, and the two share 5 columns.
  if (old_lower.right > upper.left) {
    lower.right = std::min(old_lower.right, upper.left + neck_width);
  } else if (old_upper.left < lower.right) {
    upper.left = std::max(old_upper.left, lower.right - neck_width);
  } else {
    upper.left = old_upper.left;
    lower.right = old_lower.right;
  }
}

void keep_connected(tagRECT& upper, tagRECT& lower, const tagRECT& old_upper, const tagRECT& old_lower) {
  if (upper.left >= lower.right) {
    reconnect(upper, lower, old_upper, old_lower);
  } else if (upper.right <= lower.left) {
    tagRECT upper_image = mirrored(upper);
    tagRECT lower_image = mirrored(lower);
    reconnect(upper_image, lower_image, mirrored(old_upper), mirrored(old_lower));
    upper = mirrored(upper_image);
    lower = mirrored(lower_image);
  }
}

// Where the letters of one zone lie.
class LetterSpread {
 public:
  explicit LetterSpread(const CZone& zone) : zone_(zone), columns_(zone.rects().size()) {}

  void add(const LETTER& letter) {
    const int margin = zone_.flags.has(ZoneFlag::inverted) ? 1 : 0;
    const tagRECT room{letter.left - margin, letter.top - margin, letter.right() + 1, letter.bottom() + 1};
    // The first letter sets the rows even if it meets no rectangle; later ones count only where
    // they meet one. So a zone can have letters and still have rectangles with empty columns,
    // which keep their width.
    bool counts = rows_.empty();
    for (std::size_t index = 0; index < columns_.size(); ++index) {
      // A line end has no width, and counts all the same.
      const tagRECT& rect = zone_.rects()[index];
      if (rect.top >= letter.bottom() || rect.bottom <= letter.top) continue;
      if (rect.left >= letter.right() || rect.right <= letter.left) continue;
      columns_[index].include(room.left);
      columns_[index].include(room.right);
      counts = true;
    }
    if (!counts) return;
    rows_.include(room.top);
    rows_.include(room.bottom);
  }

  bool has_letters() const { return !rows_.empty(); }

  std::vector<tagRECT> fitted_rects() const {
    std::vector<tagRECT> fitted(zone_.rects().begin(), zone_.rects().end());
    for (std::size_t index = 0; index < fitted.size(); ++index) {
      if (!columns_[index].empty()) {
        fitted[index].left = std::max(fitted[index].left, columns_[index].low);
        fitted[index].right = std::min(fitted[index].right, columns_[index].high);
      }
      // Both rectangles are already narrowed here. The one above can only be widened again, so its
      // link to its own upper neighbour, made one round earlier, holds.
      if (index > 0) keep_connected(fitted[index - 1], fitted[index], zone_.rects()[index - 1], zone_.rects()[index]);
    }
    if (fitted.empty()) return fitted;
    fitted.front().top = std::max(fitted.front().top, rows_.low);
    fitted.back().bottom = std::min(fitted.back().bottom, rows_.high);
    // Relies on the rectangles running from top to bottom. Those that end before the first row or
    // begin after the last are dropped, as is an end that the trimming turned inside out: rows
    // from 50 make a front of 0 to 30 into 50 to 30.
    const auto first = std::ranges::find_if(fitted, [&](const tagRECT& rect) { return rect.bottom > rows_.low; });
    return {first, std::find_if(first, fitted.end(), [&](const tagRECT& rect) { return rect.top >= rows_.high; })};
  }

 private:
  const CZone& zone_;
  Extent rows_;
  std::vector<Extent> columns_;  // for each rectangle of the zone
};

// None when both have letters there.
std::optional<int> choose_zone_for_overlap(int zone, int other, const CPage& page, const tagRECT& overlap) {
  // The first of the two without letters there loses, so `zone` gives way when neither has any.
  for (const int index : {zone, other}) {
    const auto is_there = [&](const LETTER& letter) { return letter.zone == index && letter.rect().touches(overlap); };
    if (std::ranges::none_of(page.GetText(), is_there)) return index;
  }
  return std::nullopt;
}

RECERR separate_pair(CPage& page, int zone, int other) {
  if (!page.OCRZone(zone).bounds().overlaps(page.OCRZone(other).bounds())) return RECERR::ok;
  // Collected before any is made, so that a conflict leaves both zones whole and the rectangles do
  // not change while they are walked.
  std::vector<std::pair<int, tagRECT>> cuts;
  for (const tagRECT& rect : page.OCRZone(zone).rects()) {
    for (const tagRECT& other_rect : page.OCRZone(other).rects()) {
      if (!rect.overlaps(other_rect)) continue;
      const std::optional<int> loser = choose_zone_for_overlap(zone, other, page, rect & other_rect);
      if (!loser) return RECERR::zone_conflict;
      cuts.emplace_back(*loser, rect & other_rect);
    }
  }
  for (const auto& [loser, overlap] : cuts) page.SubOCRZoneRect(loser, overlap);
  return RECERR::ok;
}

// On a rendered page text may really lie on a picture.
bool may_overlap(const CPage& page, const CZone& a, const CZone& b) {
  const auto lies_on = [](const CZone& front, const CZone& back) {
    return (front.type == ZONETYPE::text || front.type == ZONETYPE::table) && back.type == ZONETYPE::graphic;
  };
  return page.GetImage(IMAGEINDEX::palette) && (lies_on(a, b) || lies_on(b, a));
}

}  // namespace

RECERR adjust_zone_coordinates(CPage& page) {
  if (page.OCRZoneCount() == 0 || page.OCRZoneCount() > max_zones) return RECERR::page_parse_refused;
  // Each spread refers to its zone in the page and has one column extent per rectangle, so the
  // zone list must stay put until the fitting is done.
  std::vector<LetterSpread> spreads(page.ocr_zones().begin(), page.ocr_zones().end());
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone < page.OCRZoneCount()) spreads[letter.zone].add(letter);
  }
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    if (zone.type != ZONETYPE::text || zone.flags.has(ZoneFlag::fixed_layout) || !spreads[index].has_letters())
      continue;
    if (!page.SetOCRZoneLayout(index, spreads[index].fitted_rects())) return kRecSetError(RECERR::bad_parameter);
  }
  return RECERR::ok;
}

RECERR separate_overlapping_zones(CPage& page) {
  // Goes downwards, so that a deletion does not shift the zones still to be looked at.
  for (int zone = page.OCRZoneCount() - 1; zone >= 0; --zone) {
    if (page.OCRZone(zone).rects().empty() && failed(delete_empty_ocr_zone(page, zone))) return RECERR::zone_conflict;
  }
  for (int zone = 0; zone < page.OCRZoneCount(); ++zone) {
    for (int other = zone + 1; other < page.OCRZoneCount(); ++other) {
      if (may_overlap(page, page.OCRZone(zone), page.OCRZone(other))) continue;
      if (const RECERR result = separate_pair(page, zone, other); failed(result)) return result;
    }
  }
  return RECERR::ok;
}

}  // namespace zelk
