// Works out the new order as a list of the zones' old indices.
#include "host/page/tables/table_order.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <numeric>

#include "host/base/sort.h"
#include "host/page/facing_pages.h"
#include "host/page/gutters.h"
#include "host/page/page.h"
#include "host/page/reading_order.h"
#include "host/page/tables/side_notes.h"

namespace zelk {
namespace {

// Tables from user zones or tags fail this test, so the two ordering functions below leave them in
// place and move the rest around them.
bool is_found_table(const CZone& zone) {
  return zone.type == ZONETYPE::table && zone.user_zone < 0 && !zone.flags.has(ZoneFlag::tagged);
}

// Measuring from the centre lets the upper zone dip into the lower one by less than half its
// height: with a zone from 100 to 140, the centre 120 is above a top of 125 but not above 120.
// Zones side by side do not count.
bool stands_above(const tagRECT& upper, const tagRECT& lower) {
  return upper.centre_y() < lower.top && upper.h_overlap(lower) > 0;
}

std::vector<int> order_as_found(const CPage& page) {
  std::vector<int> order(page.OCRZoneCount());
  std::iota(order.begin(), order.end(), 0);
  return order;
}

// A wide table starts further left than a centred title, and may have been read before it for that reason.
void bring_forward_zones_above(const CPage& page, int table, std::vector<int>& order) {
  const tagRECT& bounds = page.OCRZone(table).bounds();
  // Zones already ahead of the table lie outside the range and stay put. Those behind it that
  // stand above it move in front, keeping their order among themselves.
  std::stable_partition(std::ranges::find(order, table), order.end(), [&](int index) {
    const CZone& zone = page.OCRZone(index);
    return zone.user_zone < 0 && stands_above(zone.bounds(), bounds);
  });
}

// Each table follows the zone that was read before it.
std::vector<int> order_as_read(const CPage& page) {
  std::vector<int> order = order_as_found(page);
  int previous = -1;
  for (const LETTER& letter : page.GetText()) {
    // A number at or past the zone count means the letter has no zone; it is skipped without
    // changing `previous`, so the table after it still follows the last real zone.
    if (letter.zone == previous || letter.zone >= page.OCRZoneCount()) continue;
    if (is_found_table(page.OCRZone(letter.zone))) {
      std::erase(order, letter.zone);
      // With zones 0, 1, 2, where 2 is a table, and letters running through 0, 2, 1, the order
      // becomes 0, 2, 1. A table whose letters come in several runs is moved at each run, so its
      // last run decides.
      order.insert(previous < 0 ? order.begin() : std::ranges::find(order, previous) + 1, letter.zone);
    }
    previous = letter.zone;
  }
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (is_found_table(page.OCRZone(index))) bring_forward_zones_above(page, index, order);
  }
  return order;
}

// Each table follows the last text above it, or else comes before the first zone below.
std::vector<int> order_by_place(const CPage& page) {
  std::vector<int> order = order_as_found(page);
  for (int table = 0; table < page.OCRZoneCount(); ++table) {
    if (!is_found_table(page.OCRZone(table))) continue;
    const tagRECT& bounds = page.OCRZone(table).bounds();
    const auto is_text_above = [&](int index) {
      const CZone& zone = page.OCRZone(index);
      return zone.type != ZONETYPE::graphic && stands_above(zone.bounds(), bounds);
    };
    const auto is_below = [&](int index) { return stands_above(bounds, page.OCRZone(index).bounds()); };
    // The table leaves the list before the searches, as erasing later would invalidate the
    // iterator they return.
    std::erase(order, table);
    // The base of a reverse iterator is the position just after the zone it found, which is where
    // the table goes. It equals `begin()` when nothing was found.
    auto place = std::find_if(order.rbegin(), order.rend(), is_text_above).base();
    // If no zone is below either, this yields `end()` and the table goes last.
    if (place == order.begin()) place = std::ranges::find_if(order, is_below);
    order.insert(place, table);
  }
  return order;
}

BlockKind kind_of(const CZone& zone) {
  if (zone.type == ZONETYPE::table) return BlockKind::table;
  return zone.type == ZONETYPE::graphic ? BlockKind::picture : BlockKind::text;
}

// Measures the zones for `order_within`. `blocks` runs parallel to the page's zones, so a zone
// index serves for both, and `rules` is a view of the page's lines, which must outlive it.
struct ZoneBlocks {
  static constexpr double min_headline = 1.35;           // in sizes of the letters below it
  static constexpr double min_heading_over_table = 1.2;  // if it kept the first line of a list

  explicit ZoneBlocks(const CPage& page) {
    if (const CImage* image = page.GetImage(IMAGEINDEX::bilevel)) sheet = image->bounds();
    rules = page.lines();
    for (const CZone& zone : page.ocr_zones()) blocks.push_back({zone.bounds(), 0, kind_of(zone)});
    std::vector<int> letter_counts(blocks.size());
    std::vector<int> first_sizes(blocks.size());
    std::vector<int> last_sizes(blocks.size());
    for (const LETTER& letter : page.GetText()) {
      if (letter.zone >= blocks.size()) continue;
      // Counts the lines finished so far, so zero means the letter is in the first line. Each
      // letter overwrites the size before it, leaving that of the last letter of the first line
      // and of the last line.
      int& lines = blocks[letter.zone].line_count;
      if (!letter.is_space()) {
        (lines == 0 ? first_sizes : last_sizes)[letter.zone] = letter.size;
        blocks[letter.zone].letter_size += letter.size;
        ++letter_counts[letter.zone];
      }
      lines += letter.ends_line();
    }
    // A second pass, because the test for a table below needs the finished line counts.
    for (std::size_t i = 0; i < blocks.size(); ++i) {
      blocks[i].letter_size /= std::max(letter_counts[i], 1);
      const double min_size = is_cut_off_by_table(blocks[i]) ? min_heading_over_table : min_headline;
      // A first line of size 13 over a last line of size 10 is no headline at 1.35, but is one at
      // 1.2. A block of one line has no last size and so never counts.
      blocks[i].begins_with_headline =
          blocks[i].is_text() && last_sizes[i] > 0 && first_sizes[i] >= min_size * last_sizes[i];
    }
  }

  // The rest of a list may have become a table.
  bool is_cut_off_by_table(const PageBlock& block) const {
    // The gap must be less than half the block's height: under a block 60 high, a table 29 below
    // it counts and one 30 below does not.
    return block.line_count == 2 && std::ranges::any_of(blocks, [&](const PageBlock& other) {
             const int gap = other.box.top - block.box.bottom;
             return other.kind == BlockKind::table && gap >= 0 && 2 * gap < block.box.height() &&
                    other.box.h_overlap(block.box) > 0;
           });
  }

  tagRECT sheet;
  std::span<const RLINE> rules;
  std::vector<PageBlock> blocks;
};

// The frames come from the largest to the smallest, so that each is met before those within it.
std::vector<int> order_within(const ZoneBlocks& zones, const std::vector<int>& indices,
                              std::span<const tagRECT> frames) {
  struct Group {
    std::vector<int> indices;
    std::size_t frame;
  };
  // `groups` and `blocks` grow together, so a place returned by `reading_order` is an index into
  // both.
  std::vector<Group> groups;
  std::vector<PageBlock> blocks;
  for (const int index : indices) {
    const PageBlock& block = zones.blocks[index];
    const auto holds_block = [&](const tagRECT& frame) {
      return frame.contains_pixel(block.box.centre_x(), block.box.centre_y());
    };
    // The first match is the largest frame around the block's centre; the size of `frames` stands
    // for no frame.
    const std::size_t frame = std::ranges::find_if(frames, holds_block) - frames.begin();
    const auto group = std::ranges::find(groups, frame, &Group::frame);
    // Zones outside the frames share one frame number, so without the first test they would be
    // merged into a single group.
    if (frame < frames.size() && group != groups.end()) {
      group->indices.push_back(index);
    } else {
      groups.push_back({{index}, frame});
      blocks.push_back(frame < frames.size() ? PageBlock{frames[frame], 0, BlockKind::frame} : block);
    }
  }
  std::vector<int> order;
  for (const std::size_t place : reading_order(blocks, zones.sheet, zones.rules)) {
    const Group& group = groups[place];
    // A frame is ordered as one block among its neighbours, then its contents are ordered with the
    // smaller frames alone. The list shrinks at each step, which ends the recursion.
    const std::vector<int> inner = group.frame < frames.size()
                                       ? order_within(zones, group.indices, frames.subspan(group.frame + 1))
                                       : group.indices;
    order.insert(order.end(), inner.begin(), inner.end());
  }
  return order;
}

void rearrange_zones(CPage& page, const std::vector<int>& order) {
  const int count = page.OCRZoneCount();
  // Turns the list round, from old index by place to place by old index, as letters hold old
  // indices: {2, 0, 1} gives {1, 2, 0}. `order` must name each zone once.
  std::vector<std::uint16_t> new_index(count);
  for (int place = 0; place < count; ++place) new_index[order[place]] = static_cast<std::uint16_t>(place);
  for (LETTER& letter : page.GetText()) {
    if (letter.zone < count) letter.zone = new_index[letter.zone];
  }
  QSort(
      count, [&](int a, int b) { return new_index[a] < new_index[b]; }, [&](int a, int b) { page.SwapOCRZones(a, b); });
}

}  // namespace

void move_tables_into_reading_order(CPage& page) {
  // Without letters there is no reading sequence to follow, so positions on the page decide.
  rearrange_zones(page, page.GetText().empty() ? order_by_place(page) : order_as_read(page));
}

bool has_given_order(const CPage& page) {
  const auto is_tagged = [](const CZone& zone) { return zone.flags.has(ZoneFlag::tagged); };
  return page.UserZoneCount() > 0 || std::ranges::any_of(page.ocr_zones(), is_tagged);
}

void sort_zones_for_reading(CPage& page, std::span<const tagRECT> frames) {
  // An order set by the user or by tags is kept, and the zones are not parted either.
  if (has_given_order(page)) return;
  part_zones_at_gutters(page);
  part_paragraphs_with_notes(page);
  std::vector<tagRECT> from_the_largest(frames.begin(), frames.end());
  std::ranges::stable_sort(from_the_largest, std::greater(), &tagRECT::area);
  // Copies bounds and letter sizes by zone index, so whatever changes the zones has to come before
  // this.
  const ZoneBlocks zones(page);
  std::vector<int> left = order_as_found(page);
  std::vector<int> right;
  if (const std::optional<int> fold = find_fold(page)) {
    const auto facing =
        std::ranges::stable_partition(left, [&](int index) { return page.OCRZone(index).bounds().centre_x() < *fold; });
    // Copied before the erase, which invalidates `facing`. Without a fold, `right` stays empty and
    // the whole page is ordered as one.
    right.assign(facing.begin(), facing.end());
    left.erase(facing.begin(), facing.end());
  }
  std::vector<int> order = order_within(zones, left, from_the_largest);
  std::ranges::move(order_within(zones, right, from_the_largest), std::back_inserter(order));
  // Pictures go behind all text and tables, even those of the left page behind the text of the
  // right.
  std::ranges::stable_partition(order, [&](int index) { return page.OCRZone(index).type != ZONETYPE::graphic; });
  rearrange_zones(page, order);
  // Comes last, when the letters already carry their new zone numbers.
  SortLettersByCells(page);
}

}  // namespace zelk
