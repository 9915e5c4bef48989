// Blocks are parted into articles, one above the other, and each article is read column by column.
#include "host/page/reading_order.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace zelk {
namespace {

bool lie_in_one_column(const tagRECT& a, const tagRECT& b) {
  const int shared_width = a.h_overlap(b);
  return 2 * shared_width > std::min(a.width(), b.width()) && shared_width > a.v_overlap(b);
}

bool stands_over(const tagRECT& upper, const tagRECT& lower) {
  return upper.top < lower.top && lie_in_one_column(upper, lower);
}

struct UnreadBlock {
  const PageBlock* block;
  tagRECT box;
  int blocks_over = 0;
};

// A paragraph that begins a column higher than the others is as wide as the next one. The name of a firm may be as wide
// as the references at the right of its letter, but stands far above them.
bool begins_column_of(const tagRECT& upper, const tagRECT& lower) {
  constexpr double min_shared_width = 0.9;
  constexpr int widest_gap = 3;  // in heights of the upper
  return upper.h_overlap(lower) >= min_shared_width * std::max(upper.width(), lower.width()) &&
         lower.top - upper.bottom <= widest_gap * upper.height();
}

// Flush with the column or centred over it. The authors of an article may be centred over its columns too, but have
// several lines each.
bool may_head(const PageBlock& heading, const tagRECT& column) {
  constexpr int max_indent = 15;
  constexpr int max_offset = 10;
  constexpr int max_centred_lines = 2;
  if (heading.kind == BlockKind::table) return false;
  return std::abs(heading.box.left - column.left) <= max_indent ||
         (std::abs(heading.box.centre_x() - column.centre_x()) <= max_offset &&
          heading.line_count <= max_centred_lines);
}

// The address of a customer may be flush with the prices far below it.
bool is_near(const PageBlock& heading, const tagRECT& column) {
  constexpr int widest_gap = 5;  // in lines of the heading
  const int lines = std::max(heading.line_count, 1);
  return (column.top - heading.box.bottom) * lines <= widest_gap * heading.box.height();
}

bool is_paragraph(const UnreadBlock& block) {
  constexpr int min_lines = 3;
  return block.block->line_count >= min_lines;
}

const UnreadBlock* next_below(const UnreadBlock& block, std::span<const UnreadBlock> rest) {
  const UnreadBlock* below = nullptr;
  for (const UnreadBlock& other : rest) {
    if (other.box.top < block.box.bottom || other.box.top == block.box.top) continue;
    if (block.box.h_overlap(other.box) <= 0) continue;
    if (!below || other.box.top < below->box.top) below = &other;
  }
  return below;
}

// The block is the first of a column that goes on beside others further down.
bool begins_column(const UnreadBlock& block, std::span<const UnreadBlock> rest);

bool is_part_of_column(const UnreadBlock& block, std::span<const UnreadBlock> rest) {
  const auto is_beside = [&](const UnreadBlock& other) {
    return other.box.v_overlap(block.box) > 0 && other.box.h_overlap(block.box) <= 0;
  };
  return std::ranges::any_of(rest, is_beside) || begins_column(block, rest);
}

bool begins_column(const UnreadBlock& block, std::span<const UnreadBlock> rest) {
  const UnreadBlock* below = next_below(block, rest);
  return below && begins_column_of(block.box, below->box) && is_part_of_column(*below, rest);
}

// Running text is wide for its lines. Those of an address, a date or some references are short.
bool is_running_text(const PageBlock& block) {
  constexpr int min_width = 12;  // in lines
  const int lines = block.line_count;
  return block.is_text() && lines > 1 && block.box.width() * lines >= min_width * block.box.height();
}

// At the top of a further column, text that goes on from the one before may stand beside the first column's heading, or
// beside a paragraph over a picture and its caption.
bool goes_on_beside(const UnreadBlock& block, std::span<const UnreadBlock> row, std::span<const UnreadBlock> rest) {
  const auto is_column_before = [&](const UnreadBlock& before) {
    const auto runs_across = [&](const UnreadBlock& other) {
      return other.box.left < before.box.right && other.box.right > block.box.left;
    };
    return before.box.right <= block.box.left && is_running_text(*before.block) &&
           std::ranges::none_of(rest, runs_across);
  };
  return is_running_text(*block.block) &&
         (std::ranges::any_of(row, is_column_before) || std::ranges::any_of(rest, is_column_before));
}

// "Bill to" and "Deliver to" stand side by side, and the second may be flush with a column below.
bool is_one_of_addresses(const UnreadBlock& block, std::span<const UnreadBlock> row) {
  constexpr int max_offset = 10;
  return !is_running_text(*block.block) && std::ranges::any_of(row, [&](const UnreadBlock& other) {
    return other.block != block.block && std::abs(other.box.top - block.box.top) <= max_offset && is_paragraph(block) &&
           is_paragraph(other) && !is_running_text(*other.block);
  });
}

// What heads a page is short, so a row that holds a paragraph of running text begins columns. So do the labels on a
// sheet, each as wide as the next one below. Other columns than the first may begin with headings, which are narrower.
bool begin_columns(std::span<const UnreadBlock> row, std::span<const UnreadBlock> rest) {
  const int left = std::ranges::min_element(row, {}, [](const UnreadBlock& each) { return each.box.left; })->box.left;
  return std::ranges::any_of(row, [&](const UnreadBlock& block) {
    if (is_paragraph(block) && is_running_text(*block.block)) return true;
    if (block.box.left > left && goes_on_beside(block, row, rest)) return true;
    const UnreadBlock* below = next_below(block, rest);
    if (!below) return false;
    const bool is_as_wide = begins_column_of(block.box, below->box);
    if (is_as_wide && is_paragraph(block) && is_paragraph(*below)) return true;
    const auto is_over = [&](const UnreadBlock& each) { return each.box.h_overlap(below->box) > 0; };
    return block.box.left > left && std::ranges::count_if(row, is_over) == 1 && !is_one_of_addresses(block, row) &&
           (is_as_wide || (may_head(*block.block, below->box) && is_near(*block.block, below->box))) &&
           is_part_of_column(*below, rest);
  });
}

// Of blocks that are sorted by their tops: how many stand in a row over all the others and are to be read before them.
// A short centred title stands over only one of its columns, or over none, and would be read after the first. So would
// the closing of a letter or the totals of a bill, which stand at the right, after a line further down at the left.
// What stands alone is the top of a column only if it is running text: a date or the name of a firm may be as wide as
// one.
std::size_t size_of_heading(std::span<const UnreadBlock> unread, int read_down_to) {
  if (unread.front().box.top < read_down_to) return 0;
  std::size_t count = 0;
  for (int bottom = 0; count < unread.size() && (count == 0 || unread[count].box.top < bottom); ++count) {
    bottom = std::max<int>(bottom, unread[count].box.bottom);
  }
  const std::span<const UnreadBlock> rest = unread.subspan(count);
  const bool is_begun = count == 1 ? is_running_text(*unread.front().block) && begins_column(unread.front(), rest)
                                   : begin_columns(unread.first(count), rest);
  return is_begun ? 0 : count;
}

// What stands between two strips of white that run across all blocks, from the top down.
using Band = std::vector<const PageBlock*>;

std::vector<Band> bands_of(std::span<const PageBlock> blocks) {
  Band by_top;
  for (const PageBlock& block : blocks) by_top.push_back(&block);
  std::ranges::stable_sort(by_top, {}, [](const PageBlock* block) { return block->box.top; });
  std::vector<Band> bands;
  int bottom = 0;
  for (const PageBlock* block : by_top) {
    if (bands.empty() || block->box.top >= bottom) bands.emplace_back();
    bands.back().push_back(block);
    bottom = std::max<int>(bottom, block->box.bottom);
  }
  return bands;
}

struct Gutter {
  int left;
  int right;
};

std::vector<Gutter> gutters_of(Band band) {
  std::ranges::stable_sort(band, {}, [](const PageBlock* block) { return block->box.left; });
  std::vector<Gutter> gutters;
  int right = band.front()->box.right;
  for (const PageBlock* column : band) {
    if (column->box.left >= right) gutters.push_back({right, column->box.left});
    right = std::max<int>(right, column->box.right);
  }
  return gutters;
}

// No white strip of the gutter runs on through the text of the band.
bool ends_in(const Band& band, Gutter gutter) {
  constexpr int narrowest_gutter = 15;
  Band across;
  std::ranges::copy_if(band, std::back_inserter(across), [&](const PageBlock* block) {
    return block->kind != BlockKind::picture && block->box.left < gutter.right && block->box.right > gutter.left;
  });
  std::ranges::stable_sort(across, {}, [](const PageBlock* block) { return block->box.left; });
  int white_from = gutter.left;
  for (const PageBlock* block : across) {
    if (block->box.left - white_from >= narrowest_gutter) return false;
    white_from = std::max<int>(white_from, block->box.right);
  }
  return gutter.right - white_from < narrowest_gutter;
}

// No column above goes on in the first of these bands and the one after it. A short heading need not run across all the
// columns itself if those of its own article do. The last paragraph of a column is no heading of the footnotes. What
// stands alone and lies across one gutter, as "Sunday" does over the middle of four timetables, is in no column.
bool ends_columns(std::span<const Band> bands, const std::vector<Gutter>& gutters) {
  const auto is_ended = [&](Gutter gutter) { return ends_in(bands[0], gutter); };
  const bool may_be_heading = bands.size() > 1 && ((bands[0].size() == 1 && !is_running_text(*bands[0].front())) ||
                                                   std::ranges::any_of(gutters, is_ended));
  if (bands[0].size() == 1 && std::ranges::any_of(gutters, is_ended)) return true;
  return !gutters.empty() && std::ranges::all_of(gutters, [&](Gutter gutter) {
    return is_ended(gutter) || (may_be_heading && ends_in(bands[1], gutter));
  });
}

tagRECT box_of(const Band& band) {
  tagRECT box;
  for (const PageBlock* block : band) box |= block->box;
  return box;
}

bool has_short_texts(const Band& band, int max_lines) {
  return std::ranges::all_of(
      band, [&](const PageBlock* block) { return !block->is_text() || block->line_count <= max_lines; });
}

// Stands to the right in its band, over a column that it does not head or over nothing.
bool stands_over_by_chance(const PageBlock& block, const Band& own, std::span<const Band> below) {
  if (block.box.left == box_of(own).left || is_running_text(block)) return false;
  const auto is_under = [&](const PageBlock* other) { return other->box.h_overlap(block.box) > 0; };
  const auto next = std::ranges::find_if(below, [&](const Band& band) { return std::ranges::any_of(band, is_under); });
  return next == below.end() || std::ranges::none_of(*next, [&](const PageBlock* other) {
           return is_under(other) && may_head(block, other->box);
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
         std::ranges::any_of(head.back(), [&](const PageBlock* block) {
           return stands_over_by_chance(*block, head.back(), bands.subspan(count));
         });
}

// A running foot under the left column is no part of it. The caption of a picture is, which may stand as far below the
// text, but hardly in the margin. A page number may stand higher, where a small page lies on larger paper.
bool begins_page_foot(const Band& above, const Band& last, const tagRECT& page) {
  constexpr double min_gap = 2.5;       // in heights of the foot
  constexpr int widest_number = 4;      // in heights as well
  constexpr double highest_foot = 0.9;  // of the page's height
  const tagRECT foot = box_of(last);
  return has_short_texts(last, 1) && foot.top - box_of(above).bottom >= min_gap * foot.height() &&
         (page.is_empty() || foot.width() <= widest_number * foot.height() ||
          foot.top - page.top >= highest_foot * page.height());
}

// A short heading stands at the left of its paragraph and begins on the same line, as in a report or a list of terms. A
// note at the right, such as the names in the minutes of a meeting, may stand beside any line.
bool has_side_note(const Band& band) {
  if (band.size() != 2) return false;
  constexpr int max_lines = 2;
  const auto [note, text] = std::ranges::minmax(band, {}, [](auto* block) { return block->box.width(); });
  if (!note->is_text() || !text->is_text() || note->line_count > max_lines || note->box.h_overlap(text->box) > 0 ||
      2 * note->box.width() >= text->box.width())
    return false;
  const int slack = note->box.height() / 3;  // "Sep" reaches further down than "ourselves." beside it
  if (note->box.right > text->box.left)
    return note->box.top > text->box.top - slack && note->box.bottom < text->box.bottom + slack;
  return note->box.height() <= text->box.height() && std::abs(note->box.top - text->box.top) < slack;
}

// Two pieces of one line may stand between the paragraphs of the other columns. The space between them is no gutter.
bool lies_in_one_column(const Band& band, const std::vector<Gutter>& gutters) {
  const tagRECT box = box_of(band);
  return !gutters.empty() && std::ranges::none_of(gutters, [&](Gutter gutter) {
    return box.left < gutter.right && box.right > gutter.left;
  });
}

// A page may hold several articles above each other, each in columns of its own. Without a cut between them they would
// be mixed: first the left columns of both, then the right ones.
std::vector<Band> articles_of(std::span<const PageBlock> blocks, const tagRECT& page) {
  const std::vector<Band> bands = bands_of(blocks);
  std::vector<Band> articles;
  std::vector<Gutter> gutters;
  const auto is_noted = [&](std::size_t i) { return i < bands.size() && has_side_note(bands[i]); };
  for (std::size_t i = 0; i < bands.size(); ++i) {
    const bool follows_note = i > 0 && is_noted(i - 1) && (is_noted(i) || (i > 1 && is_noted(i - 2)));
    if (i == 0 || follows_note || ends_columns(std::span(bands).subspan(i), gutters) || ends_page_head(bands, i) ||
        (i + 1 == bands.size() && begins_page_foot(bands[i - 1], bands[i], page))) {
      articles.emplace_back();
      gutters.clear();
    }
    articles.back().insert(articles.back().end(), bands[i].begin(), bands[i].end());
    if (lies_in_one_column(bands[i], gutters)) continue;
    if (std::vector<Gutter> own = gutters_of(bands[i]); !own.empty()) gutters = std::move(own);
  }
  return articles;
}

// The comparison is not transitive, so a plain sort may put a paragraph behind the one below it. Here a block waits
// for all that stand over it, and of those that are free the leftmost is read next, unless others head all the rest.
void append_in_reading_order(const Band& article, std::vector<const PageBlock*>& order) {
  std::vector<UnreadBlock> unread;
  for (const PageBlock* block : article) unread.push_back({block, block->box});
  std::ranges::stable_sort(unread, {}, [](const UnreadBlock& each) { return each.box.top; });
  for (UnreadBlock& lower : unread) {
    for (const UnreadBlock& upper : unread) lower.blocks_over += stands_over(upper.box, lower.box);
  }
  int read_down_to = std::numeric_limits<int>::min();
  std::size_t heading = 0;
  while (!unread.empty()) {
    if (heading == 0) heading = size_of_heading(unread, read_down_to);
    const auto end = heading > 0 ? unread.begin() + heading : unread.end();
    const auto next = std::min_element(unread.begin(), end, [](const UnreadBlock& a, const UnreadBlock& b) {
      return a.blocks_over == 0 && (b.blocks_over > 0 || reading_order_cmp(a.box, b.box) < 0);
    });
    const tagRECT box = next->box;
    order.push_back(next->block);
    unread.erase(next);
    if (heading > 0) --heading;
    read_down_to = std::max<int>(read_down_to, box.bottom);
    for (UnreadBlock& lower : unread) lower.blocks_over -= stands_over(box, lower.box);
  }
}

}  // namespace

int reading_order_cmp(const tagRECT& a, const tagRECT& b) {
  return lie_in_one_column(a, b) ? a.top - b.top : a.left - b.left;
}

std::vector<std::size_t> reading_order(std::span<const PageBlock> blocks, const tagRECT& page) {
  std::vector<const PageBlock*> in_order;
  for (const Band& article : articles_of(blocks, page)) append_in_reading_order(article, in_order);
  std::vector<std::size_t> order;
  for (const PageBlock* block : in_order) order.push_back(block - blocks.data());
  return order;
}

}  // namespace zelk
