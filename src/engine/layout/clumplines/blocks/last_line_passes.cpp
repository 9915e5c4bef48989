// Tidies the edges of paragraphs: the short last line below, and stray characters at the sides.
#include <cstdlib>

#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// Hangs a block of one line under the paragraph whose left edge it shares, and evens out the sides
// of larger blocks. The merge finds the paragraph by way of the line above, so set.lines must
// mirror the blocks and is gathered again after each merge. Before the line joins, it takes up the
// other blocks that lie in its row. Trimming stays within one block: it estimates a margin for
// each side, and cuts lines back only where nearly the whole side is straight.
constexpr int min_trimmed_lines = 5;
constexpr int min_trimmed_chars = 3;

void gather_lines(CLUMPLINE_SET& set) {
  set.lines.clear();
  for (const CLUMPBLOCK* block : set.blocks) {
    set.lines.insert(set.lines.end(), block->lines.begin(), block->lines.end());
  }
  sort_by_bottom(set.lines);
}

CLUMPBLOCK* paragraph_ended_by(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const CLUMPLINE* above = find_line_above(set, line);
  if (!above) return nullptr;
  const int height = line.box.height();
  const int slack = height / 8;
  const CLUMPBLOCK& paragraph = *above->block;
  const bool follows = line.box.top - above->box.bottom <= height &&
                       std::abs(line.box.left - above->box.left) <= slack && line.box.right - slack <= above->box.right;
  const bool fits = paragraph.line_height >= 3 * height / 4 && paragraph.line_height <= 2 * height &&
                    paragraph.box.width() >= set.resolution.x;
  return follows && fits ? above->block : nullptr;
}

// The row of the last line across the paragraph; nothing when a block reaches into it from elsewhere.
std::optional<I2BOX> last_row(const CLUMPLINE_SET& set, const I2BOX& paragraph, const I2BOX& line) {
  const I2BOX both = paragraph | line;
  I2BOX row = closed_over({both.left, paragraph.bottom, both.right, line.bottom}, set.blocks);
  const int slack = line.height() / 8;
  const I2BOX limit(paragraph.left - slack, paragraph.top, paragraph.right + slack, line.bottom + line.height() / 2);
  if (!limit.contains(row)) return std::nullopt;
  // Growing over the blocks may have raised the top into the paragraph. Set back, it keeps the
  // paragraph itself out of the loop in merge_justified_last_lines, which takes in the other
  // unmerged blocks that overlap the row.
  row.top = paragraph.bottom;
  return row;
}

// The margin of a side that is straight but for a few lines, and those lines.
struct Protrusions {
  int margin = 0;
  std::vector<CLUMPLINE*> lines;
};

Protrusions protrusions(const CLUMPBLOCK& block, RowSide side) {
  const auto edge = [&](const CLUMPLINE* line) { return side == RowSide::left ? line->box.left : line->box.right; };
  CMean edges;
  for (const CLUMPLINE* line : block.lines) edges.Add(edge(line));
  Protrusions found{edges.Get(10, 2), {}};
  const int half = block.line_height / 2;
  int aligned = 0;
  for (CLUMPLINE* line : block.lines) {
    // Positive beyond the margin, whichever side it is.
    const int outwards = side == RowSide::left ? found.margin - edge(line) : edge(line) - found.margin;
    aligned += std::abs(outwards) < half;
    if (outwards > half) found.lines.push_back(line);
  }
  // Of 10 lines at most 2 may stick out and at least 8 must lie near the margin; otherwise the
  // side counts as ragged and no line is cut.
  if (std::ssize(found.lines) > block.line_count() / 5 || aligned <= 3 * block.line_count() / 4) return {};
  // Comes after the count, so short lines still weigh in on whether the side is straight.
  std::erase_if(found.lines, [](const CLUMPLINE* line) { return line->char_count() < min_trimmed_chars; });
  return found;
}

// What is cut off on the left is noise, and is deleted. The character that starts at the margin stays.
bool trim_left(CLUMPLINE& line, int margin, int slack) {
  std::vector<CLUMPCHAR*>& chars = line.chars;
  const auto inside = std::ranges::find_if(chars, [&](const CLUMPCHAR* c) { return c->box.centre_x() > margin; });
  const auto outside = inside - chars.begin();
  // protrusions hands on lines of at least three characters, so a count of one or two also proves
  // that inside points at a character.
  if (outside < 1 || outside > 2) return false;
  const auto first_kept = inside - 1;
  if ((*first_kept)->box.left <= margin - slack || (*inside)->box.right >= margin + slack) return false;
  line.box.left = (*first_kept)->box.left;
  std::for_each(chars.begin(), first_kept, [](CLUMPCHAR* character) { delete_clumpchar_clumps(*character); });
  chars.erase(chars.begin(), first_kept);
  return true;
}

// What is cut off on the right only leaves the line.
bool trim_right(CLUMPLINE& line, int margin, int slack) {
  std::vector<CLUMPCHAR*>& chars = line.chars;
  const auto inside =
      std::find_if(chars.rbegin(), chars.rend(), [&](const CLUMPCHAR* c) { return c->box.centre_x() < margin; });
  const auto outside = inside - chars.rbegin();
  if (outside < 1 || outside > 2) return false;
  // inside.base() is the leftmost character that goes. With a margin of 500 and a slack of 5, the
  // last one kept must end before 505 and the first one cut must start after 495.
  if ((*inside)->box.right >= margin + slack || (*inside.base())->box.left <= margin - slack) return false;
  line.box.right = (*inside)->box.right;
  chars.erase(inside.base(), chars.end());
  return true;
}

void trim_block(CLUMPBLOCK& block) {
  const int slack = block.line_height / 4;
  const Protrusions left = protrusions(block, RowSide::left);
  const Protrusions right = protrusions(block, RowSide::right);
  bool trimmed = false;
  for (CLUMPLINE* line : left.lines) trimmed |= trim_left(*line, left.margin, slack);
  for (CLUMPLINE* line : right.lines) {
    // Counted again, because trimming the left side may have taken characters from the same line.
    if (line->char_count() >= min_trimmed_chars) trimmed |= trim_right(*line, right.margin, slack);
  }
  if (!trimmed) return;
  I2BOX lines;
  for (const CLUMPLINE* line : block.lines) lines |= line->box;
  block.box = {lines.left, block.box.top, lines.right, block.box.bottom};
}

}  // namespace

int merge_justified_last_lines(CLUMPLINE_SET& set) {
  gather_lines(set);
  MergePicture picture(clumpline_display_merge_justified_last, "merge_justified_last_lines", set.lines,
                       MergePicture::on_first_mark);
  int merges = 0;
  for (CLUMPBLOCK* block : set.blocks) {
    if (block->line_count() != 1) continue;
    CLUMPLINE& line = *block->lines.front();
    CLUMPBLOCK* paragraph = paragraph_ended_by(set, line);
    const std::optional<I2BOX> row = paragraph ? last_row(set, paragraph->box, line.box) : std::nullopt;
    if (!row) continue;
    for (CLUMPBLOCK* other : set.blocks) {
      if (other == block || other->merged || !other->box.overlaps(*row)) continue;
      empty_block_into(line, *other);
      block->box |= other->box;
    }
    merge_clumpblocks_into(set, *paragraph, *block);
    picture.mark(paragraph->box);
    gather_lines(set);
    ++merges;
  }
  drop_merged_clumpblocks(set);
  return merges;
}

void trim_protruding_line_ends(CLUMPLINE_SET& set) {
  for (CLUMPBLOCK* block : set.blocks) {
    // With fewer than five lines the fifth in protrusions rounds down to 0, so no line could be
    // cut.
    if (block->line_count() >= min_trimmed_lines) trim_block(*block);
  }
}

}  // namespace zelk
