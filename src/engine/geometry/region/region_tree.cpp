// The reading order of regions, and which of them the later stages work on.

#include "engine/geometry/region/region_tree.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <span>
#include <vector>

#include "engine/geometry/region/region.h"

namespace zelk {
namespace {

bool lies_in_table(const POLY_REGN& region) { return region.typed_ancestor(REGN_TYPE::TABL) != nullptr; }

bool is_text_to_read(const POLY_REGN& region, bool table_cells) {
  if (region.textcol_flag() == PARSE_CONTROL::off) return false;
  const bool left_to_table = table_cells && !region.region_flag(REGN_FLAGS::inverse) &&
                             region.table_flag() != PARSE_CONTROL::off && lies_in_table(region);
  return !left_to_table;
}

bool is_listed_as_other(const POLY_REGN& region) {
  switch (region.type) {
    case REGN_TYPE::TABL:
      return region.table_flag() != PARSE_CONTROL::off;
    case REGN_TYPE::GRPH:
    case REGN_TYPE::PICT:
    case REGN_TYPE::NONB:
    case REGN_TYPE::IGN:
      return region.graphics_flag() != PARSE_CONTROL::off && !lies_in_table(region);
    case REGN_TYPE::BOXR:
      return !lies_in_table(region);
    case REGN_TYPE::CTAB:
      return true;
    default:
      return false;
  }
}

bool lie_in_one_column(const I2BOX& a, const I2BOX& b) {
  const int shared_width = a.h_overlap(b);
  return 2 * shared_width > std::min(a.width(), b.width()) && shared_width > a.v_overlap(b);
}

bool stands_over(const I2BOX& upper, const I2BOX& lower) {
  return upper.top < lower.top && lie_in_one_column(upper, lower);
}

struct UnreadRegion {
  POLY_BASE* region;
  I2BOX box;
  int regions_over = 0;
};

// A paragraph that begins a column higher than the others is as wide as the next one. The name of a firm may be as wide
// as the references at the right of its letter, but stands far above them.
bool begins_column_of(const I2BOX& upper, const I2BOX& lower) {
  constexpr double min_shared_width = 0.9;
  constexpr int widest_gap = 3;  // in heights of the upper
  return upper.h_overlap(lower) >= min_shared_width * std::max(upper.width(), lower.width()) &&
         lower.top - upper.bottom <= widest_gap * upper.height();
}

// Flush with the column or centred over it. The authors of an article may be centred over its columns too, but have
// several lines each.
bool may_head(const POLY_BASE& heading, const I2BOX& column) {
  constexpr int max_indent = 15;
  constexpr int max_offset = 10;
  constexpr int max_centred_lines = 2;
  return std::abs(heading.box.left - column.left) <= max_indent ||
         (std::abs(heading.box.centre_x() - column.centre_x()) <= max_offset &&
          heading.as<POLY_REGN>()->textlines.size() <= max_centred_lines);
}

// The address of a customer may be flush with the prices far below it.
bool is_near(const POLY_BASE& heading, const I2BOX& column) {
  constexpr int widest_gap = 5;  // in lines of the heading
  const int lines = std::max<int>(heading.as<POLY_REGN>()->textlines.size(), 1);
  return (column.top - heading.box.bottom) * lines <= widest_gap * heading.box.height();
}

bool are_paragraphs(const UnreadRegion& upper, const UnreadRegion& lower) {
  constexpr int min_lines = 3;
  return upper.region->as<POLY_REGN>()->textlines.size() >= min_lines &&
         lower.region->as<POLY_REGN>()->textlines.size() >= min_lines;
}

const UnreadRegion* next_below(const UnreadRegion& region, std::span<const UnreadRegion> rest) {
  const UnreadRegion* below = nullptr;
  for (const UnreadRegion& other : rest) {
    if (other.box.top < region.box.bottom || other.box.top == region.box.top) continue;
    if (region.box.h_overlap(other.box) <= 0) continue;
    if (!below || other.box.top < below->box.top) below = &other;
  }
  return below;
}

// The region is the first of a column that goes on beside others further down.
bool begins_column(const UnreadRegion& region, std::span<const UnreadRegion> rest);

bool is_part_of_column(const UnreadRegion& region, std::span<const UnreadRegion> rest) {
  const auto is_beside = [&](const UnreadRegion& other) {
    return other.box.v_overlap(region.box) > 0 && other.box.h_overlap(region.box) <= 0;
  };
  return std::ranges::any_of(rest, is_beside) || begins_column(region, rest);
}

bool begins_column(const UnreadRegion& region, std::span<const UnreadRegion> rest) {
  const UnreadRegion* below = next_below(region, rest);
  return below && begins_column_of(region.box, below->box) && is_part_of_column(*below, rest);
}

// Running text is wide for its lines. Those of an address, a date or some references are short.
bool is_running_text(const POLY_BASE& region) {
  constexpr int min_width = 12;  // in lines
  const int lines = region.as<POLY_REGN>()->textlines.size();
  return lines > 1 && region.box.width() * lines >= min_width * region.box.height();
}

// At the top of a further column, text that goes on from the one before may stand beside the first column's heading, or
// beside a paragraph over a picture and its caption.
bool goes_on_beside(const UnreadRegion& region, std::span<const UnreadRegion> row, std::span<const UnreadRegion> rest) {
  const auto is_column_before = [&](const UnreadRegion& before) {
    const auto runs_across = [&](const UnreadRegion& other) {
      return other.box.left < before.box.right && other.box.right > region.box.left;
    };
    return before.box.right <= region.box.left && is_running_text(*before.region) &&
           std::ranges::none_of(rest, runs_across);
  };
  return is_running_text(*region.region) &&
         (std::ranges::any_of(row, is_column_before) || std::ranges::any_of(rest, is_column_before));
}

// "Bill to" and "Deliver to" stand side by side, and the second may be flush with a column below.
bool is_one_of_addresses(const UnreadRegion& region, std::span<const UnreadRegion> row) {
  constexpr int max_offset = 10;
  return !is_running_text(*region.region) && std::ranges::any_of(row, [&](const UnreadRegion& other) {
    return other.region != region.region && std::abs(other.box.top - region.box.top) <= max_offset &&
           are_paragraphs(region, other) && !is_running_text(*other.region);
  });
}

// The first column is read first in any case, so it only counts if its text flows on. The others may begin with
// headings, which are narrower than their columns.
bool begin_columns(std::span<const UnreadRegion> row, std::span<const UnreadRegion> rest) {
  const int left = std::ranges::min_element(row, {}, [](const UnreadRegion& each) { return each.box.left; })->box.left;
  return std::ranges::any_of(row, [&](const UnreadRegion& region) {
    if (region.box.left > left && goes_on_beside(region, row, rest)) return true;
    const UnreadRegion* below = next_below(region, rest);
    if (!below) return false;
    const bool is_as_wide = begins_column_of(region.box, below->box);
    if (is_as_wide && are_paragraphs(region, *below)) return true;
    const auto is_over = [&](const UnreadRegion& each) { return each.box.h_overlap(below->box) > 0; };
    return region.box.left > left && std::ranges::count_if(row, is_over) == 1 && !is_one_of_addresses(region, row) &&
           (is_as_wide || (may_head(*region.region, below->box) && is_near(*region.region, below->box))) &&
           is_part_of_column(*below, rest);
  });
}

// The date under the title of a newsletter may be as wide as the middle one of its columns.
bool is_centred_over_all(const UnreadRegion& heading, std::span<const UnreadRegion> rest) {
  constexpr int max_offset = 10;
  constexpr int max_lines = 2;
  I2BOX all;
  for (const UnreadRegion& each : rest) all |= each.box;
  return heading.region->as<POLY_REGN>()->textlines.size() <= max_lines &&
         std::abs(heading.box.centre_x() - all.centre_x()) <= max_offset;
}

// Of regions that are sorted by their tops: how many stand in a row over all the others and are to be read before them.
// A short centred title stands over only one of its columns, or over none, and would be read after the first. So would
// the closing of a letter or the totals of a bill, which stand at the right, after a line further down at the left.
std::size_t size_of_heading(std::span<const UnreadRegion> unread, int read_down_to) {
  if (unread.front().box.top < read_down_to) return 0;
  std::size_t count = 0;
  for (int bottom = 0; count < unread.size() && (count == 0 || unread[count].box.top < bottom); ++count) {
    bottom = std::max<int>(bottom, unread[count].box.bottom);
  }
  const std::span<const UnreadRegion> rest = unread.subspan(count);
  const bool is_begun = count == 1 ? begins_column(unread.front(), rest) && !is_centred_over_all(unread.front(), rest)
                                   : begin_columns(unread.first(count), rest);
  return is_begun ? 0 : count;
}

// What stands between two strips of white that run across all regions, from the top down.
using Band = std::vector<POLY_BASE*>;

std::vector<Band> bands_of(POLY_BASE_LIST& regions) {
  Band by_top;
  for (POLY_BASE& region : regions) by_top.push_back(&region);
  std::ranges::stable_sort(by_top, {}, [](const POLY_BASE* region) { return region->box.top; });
  std::vector<Band> bands;
  int bottom = 0;
  for (POLY_BASE* region : by_top) {
    if (bands.empty() || region->box.top >= bottom) bands.emplace_back();
    bands.back().push_back(region);
    bottom = std::max<int>(bottom, region->box.bottom);
  }
  return bands;
}

struct Gutter {
  int left;
  int right;
};

std::vector<Gutter> gutters_of(Band band) {
  std::ranges::stable_sort(band, {}, [](const POLY_BASE* region) { return region->box.left; });
  std::vector<Gutter> gutters;
  int right = band.front()->box.right;
  for (const POLY_BASE* column : band) {
    if (column->box.left >= right) gutters.push_back({right, column->box.left});
    right = std::max<int>(right, column->box.right);
  }
  return gutters;
}

// No white strip of the gutter runs on through the text of the band.
bool ends_in(const Band& band, Gutter gutter) {
  constexpr int narrowest_gutter = 15;
  Band across;
  std::ranges::copy_if(band, std::back_inserter(across), [&](const POLY_BASE* region) {
    return region->as<POLY_REGN>()->type == REGN_TYPE::TEXT && region->box.left < gutter.right &&
           region->box.right > gutter.left;
  });
  std::ranges::stable_sort(across, {}, [](const POLY_BASE* region) { return region->box.left; });
  int white_from = gutter.left;
  for (const POLY_BASE* region : across) {
    if (region->box.left - white_from >= narrowest_gutter) return false;
    white_from = std::max<int>(white_from, region->box.right);
  }
  return gutter.right - white_from < narrowest_gutter;
}

// No column above goes on in the first of these bands and the one after it. A short heading need not run across all the
// columns itself if those of its own article do.
bool ends_columns(std::span<const Band> bands, const std::vector<Gutter>& gutters) {
  const auto is_ended = [&](Gutter gutter) { return ends_in(bands[0], gutter); };
  const bool may_be_heading = bands.size() > 1 && (bands[0].size() == 1 || std::ranges::any_of(gutters, is_ended));
  return !gutters.empty() && std::ranges::all_of(gutters, [&](Gutter gutter) {
    return is_ended(gutter) || (may_be_heading && ends_in(bands[1], gutter));
  });
}

I2BOX box_of(const Band& band) {
  I2BOX box;
  for (const POLY_BASE* region : band) box |= region->box;
  return box;
}

bool has_short_texts(const Band& band, int max_lines) {
  return std::ranges::all_of(band, [&](const POLY_BASE* region) {
    const POLY_REGN& text = *region->as<POLY_REGN>();
    return text.type != REGN_TYPE::TEXT || text.textlines.size() <= max_lines;
  });
}

// Stands to the right in its band, over a column that it does not head or over nothing.
bool stands_over_by_chance(const POLY_BASE& region, const Band& own, std::span<const Band> below) {
  if (region.box.left == box_of(own).left || is_running_text(region)) return false;
  const auto is_under = [&](const POLY_BASE* other) { return other->box.h_overlap(region.box) > 0; };
  const auto next = std::ranges::find_if(below, [&](const Band& band) { return std::ranges::any_of(band, is_under); });
  return next == below.end() || std::ranges::none_of(*next, [&](const POLY_BASE* other) {
           return is_under(other) && may_head(region, other->box);
         });
}

// The address at the right of a letterhead, or the date in a running head, would be read in the middle of the page,
// after the left column. There may be a title above them.
bool ends_page_head(std::span<const Band> bands, std::size_t count) {
  constexpr std::size_t max_bands = 3;
  constexpr int max_lines = 4;
  constexpr int min_page_heights = 4;
  if (count == 0 || count > max_bands) return false;
  const std::span<const Band> head = bands.first(count);
  const int top = box_of(head.front()).top;
  if (min_page_heights * (box_of(head.back()).bottom - top) > box_of(bands.back()).bottom - top) return false;
  return std::ranges::all_of(head, [](const Band& band) { return has_short_texts(band, max_lines); }) &&
         std::ranges::any_of(head.back(), [&](const POLY_BASE* region) {
           return stands_over_by_chance(*region, head.back(), bands.subspan(count));
         });
}

// A running foot under the left column is no part of it. The caption of a picture is, which may stand as far below the
// text, but hardly in the margin. A page number may stand higher, where a small page lies on larger paper.
bool begins_page_foot(const Band& above, const Band& last) {
  constexpr double min_gap = 2.5;       // in heights of the foot
  constexpr int widest_number = 4;      // in heights as well
  constexpr double highest_foot = 0.9;  // of the page's height
  const I2BOX foot = box_of(last);
  const POLY_REGN* page = enclosing_region(*last.front());
  return has_short_texts(last, 1) && foot.top - box_of(above).bottom >= min_gap * foot.height() &&
         (!page || foot.width() <= widest_number * foot.height() ||
          foot.top - page->box.top >= highest_foot * page->box.height());
}

// A short heading stands at the left of its paragraph and begins on the same line, as in a report or a list of terms.
bool has_side_heading(const Band& band) {
  if (band.size() != 2) return false;
  const POLY_REGN& left = *std::ranges::min(band, {}, [](auto* region) { return region->box.left; })->as<POLY_REGN>();
  const POLY_REGN& right = *std::ranges::max(band, {}, [](auto* region) { return region->box.left; })->as<POLY_REGN>();
  constexpr int max_lines = 2;
  return left.type == REGN_TYPE::TEXT && right.type == REGN_TYPE::TEXT && left.textlines.size() <= max_lines &&
         left.box.right <= right.box.left && 2 * left.box.width() < right.box.width() &&
         left.box.height() <= right.box.height() && 4 * std::abs(left.box.top - right.box.top) < left.box.height();
}

// A page may hold several articles above each other, each in columns of its own. Without a cut between them they would
// be mixed: first the left columns of both, then the right ones.
std::vector<Band> articles_of(POLY_BASE_LIST& regions) {
  const std::vector<Band> bands = bands_of(regions);
  std::vector<Band> articles;
  std::vector<Gutter> gutters;
  for (std::size_t i = 0; i < bands.size(); ++i) {
    const bool has_side_headings = i > 0 && has_side_heading(bands[i - 1]) && has_side_heading(bands[i]);
    if (i == 0 || has_side_headings || ends_columns(std::span(bands).subspan(i), gutters) || ends_page_head(bands, i) ||
        (i + 1 == bands.size() && begins_page_foot(bands[i - 1], bands[i]))) {
      articles.emplace_back();
      gutters.clear();
    }
    articles.back().insert(articles.back().end(), bands[i].begin(), bands[i].end());
    if (std::vector<Gutter> own = gutters_of(bands[i]); !own.empty()) gutters = std::move(own);
  }
  return articles;
}

// The comparison is not transitive, so a plain sort may put a paragraph behind the one below it. Here a region waits
// for all that stand over it, and of those that are free the leftmost is read next, unless others head all the rest.
void append_in_reading_order(const Band& article, POLY_BASE_LIST& regions) {
  std::vector<UnreadRegion> unread;
  for (POLY_BASE* region : article) unread.push_back({region, region->box});
  std::ranges::stable_sort(unread, {}, [](const UnreadRegion& each) { return each.box.top; });
  for (UnreadRegion& lower : unread) {
    for (const UnreadRegion& upper : unread) lower.regions_over += stands_over(upper.box, lower.box);
  }
  int read_down_to = std::numeric_limits<int>::min();
  std::size_t heading = 0;
  while (!unread.empty()) {
    if (heading == 0) heading = size_of_heading(unread, read_down_to);
    const auto end = heading > 0 ? unread.begin() + heading : unread.end();
    const auto next = std::min_element(unread.begin(), end, [](const UnreadRegion& a, const UnreadRegion& b) {
      return a.regions_over == 0 && (b.regions_over > 0 || region_order_cmp(*a.region, *b.region) < 0);
    });
    const I2BOX box = next->box;
    regions.push_back(take_from_list(next->region));
    unread.erase(next);
    if (heading > 0) --heading;
    read_down_to = std::max<int>(read_down_to, box.bottom);
    for (UnreadRegion& lower : unread) lower.regions_over -= stands_over(box, lower.box);
  }
}

void sort_into_reading_order(POLY_BASE_LIST& regions) {
  for (const Band& article : articles_of(regions)) append_in_reading_order(article, regions);
}

}  // namespace

void sort_and_extract_regions(POLY_BASE_LIST& tree, POLY_BASE_ILIST& text, POLY_BASE_ILIST& other, bool table_cells) {
  POLY_BASE_LIST regions = tree.extract_if([](const POLY_BASE& node) { return node.is_region(); });
  const auto outside_user_zones = [](const POLY_BASE& node) { return node.as<POLY_REGN>()->zone_index == -1; };
  if (std::ranges::any_of(regions, outside_user_zones)) sort_into_reading_order(regions);

  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (region.type != REGN_TYPE::TEXT) {
      if (is_listed_as_other(region)) other.push_back(&region);
    } else if (is_text_to_read(region, table_cells)) {
      text.push_back(&region);
    } else {
      region.type = REGN_TYPE::CGRR;
    }
    sort_and_extract_regions(region.children, text, other, table_cells);
  }
  tree.splice_front(regions);
}

POLY_REGN* enclosing_region(const POLY_BASE& node) {
  POLY_BASE* ancestor = node.parent;
  while (ancestor && !ancestor->is_region()) ancestor = ancestor->parent;
  return outline_cast<POLY_REGN>(ancestor);
}

int region_order_cmp(const POLY_BASE& a, const POLY_BASE& b) {
  return lie_in_one_column(a.box, b.box) ? a.box.top - b.box.top : a.box.left - b.box.left;
}

}  // namespace zelk
