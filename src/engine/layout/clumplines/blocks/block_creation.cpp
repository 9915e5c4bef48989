// Stacks lines into blocks from the top down; and what all passes over blocks do to them.
#include <cstdlib>

#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// The size of a line lower than this is not compared, so its column alone decides whether it
// continues a block.
constexpr int min_measured_height = 10;
constexpr int min_column_width = 150;

// Weights are widths, so a short line sways the mean little. Sizes 20 over a width of 300 and 30
// over 100 sum to 9000 with weight 400; (9000 + 200) / 400 rounds 22.5 up to 23. Without any
// weight the mean is 0.
class WeightedMean {
 public:
  void add(int value, int weight) {
    sum_ += std::int64_t{value} * weight;
    weight_ += weight;
  }
  int rounded() const { return weight_ > 0 ? static_cast<int>((sum_ + weight_ / 2) / weight_) : 0; }

 private:
  std::int64_t sum_ = 0;
  std::int64_t weight_ = 0;
};

void sort_by_top(std::vector<CLUMPLINE*>& lines) {
  std::ranges::stable_sort(lines, {}, [](const CLUMPLINE* line) { return line->box.top; });
}

// Null unless a single block is the lowest over all of the line's width.
CLUMPBLOCK* only_block_above(std::span<CLUMPBLOCK* const> near, const I2BOX& line) {
  std::vector<CLUMPBLOCK*> lowest;
  for (CLUMPBLOCK* block : near) {
    if (block->box.h_overlap(line) <= 0) continue;
    // A block later in the list displaces the earlier ones that share some of its width. Two
    // columns side by side above a wide line both stay, and the line then joins neither.
    std::erase_if(lowest, [&](const CLUMPBLOCK* earlier) { return earlier->box.h_overlap(block->box) > 0; });
    lowest.push_back(block);
  }
  return lowest.size() == 1 ? lowest.front() : nullptr;
}

// A block has no line gap before it is finished, so only column and size tell.
bool continues_block(const CLUMPLINE& line, const CLUMPBLOCK& block) {
  // The line may stick out of the block by less than half its height on either side. One of height
  // 20 from 100 to 400 needs a block that starts left of 110 and ends right of 390.
  const int half = line.box.height() / 2;
  if (block.box.left >= line.box.left + half || line.box.right - half >= block.box.right) return false;
  return line.box.height() < min_measured_height ||
         std::abs(block.mean_size - line.mean_size) < size_tolerance(line.mean_size);
}

CLUMPBLOCK* block_to_join(const CLUMPLINE_SET& set, const CLUMPLINE& line, std::span<CLUMPLINE* const> later) {
  // The limit lies two line heights above the line: with its top at 500 and a height of 20, it is
  // 460.
  const std::span<CLUMPBLOCK* const> near = ending_below(set.blocks, line.box.top - 2 * line.box.height());
  CLUMPBLOCK* block = only_block_above(near, line.box);
  if (!block || !continues_block(line, *block)) return nullptr;
  const I2BOX joint = block->box | line.box;
  // Only lines not yet placed need this test, since the earlier ones are in blocks, which
  // hides_block looks at. A line that overlaps the new line itself is no obstacle; merge_rows can
  // later join the two.
  const auto hides_line = [&](const CLUMPLINE* other) {
    return other->box.overlaps(joint) && !other->box.overlaps(line.box);
  };
  const auto hides_block = [&](const CLUMPBLOCK* other) { return other != block && other->box.overlaps(joint); };
  const bool is_free = std::ranges::none_of(later, hides_line) && std::ranges::none_of(near, hides_block);
  return is_free && joint.width() >= min_column_width ? block : nullptr;
}

void add_line(CLUMPBLOCK& block, CLUMPLINE& line) {
  block.box |= line.box;
  block.lines.push_back(&line);
  line.block = &block;
}

// Joins the pieces of a row into one line. The lines must come sorted by top, because each is
// compared only with the last row kept.
void merge_rows(const CLUMPLINE_SET& set, CLUMPBLOCK& block) {
  std::vector<CLUMPLINE*> rows;
  for (CLUMPLINE* line : block.lines) {
    // A line opens a new row unless the row above reaches at least a third into it. For a top of
    // 110 and a height of 30 the mark is 120: a row ending at 119 stays apart, one ending at 120
    // absorbs the line.
    if (rows.empty() || rows.back()->box.bottom < line->box.top + line->box.height() / 3) {
      rows.push_back(line);
    } else {
      absorb_clumpline(*rows.back(), *line);
      set_clumpline_levels(set, *rows.back());
    }
  }
  block.lines = std::move(rows);
}

}  // namespace

void create_blocks(CLUMPLINE_SET& set) {
  MergePicture picture(clline_display_createblocks, "create_blocks", set.lines);
  sort_by_top(set.lines);
  // All sizes must be known before the loop, where continues_block compares them.
  for (CLUMPLINE* line : set.lines) set_clumpline_mean_size(*line);

  for (std::span<CLUMPLINE* const> later = set.lines; !later.empty();) {
    CLUMPLINE& line = *later.front();
    later = later.subspan(1);
    if (CLUMPBLOCK* above = block_to_join(set, line, later)) {
      add_line(*above, line);
      std::erase(set.blocks, above);
      set.blocks.push_back(above);
    } else {
      CLUMPBLOCK& block = set.new_block();
      // Until the block is finished this stays the size of its first line, and further lines are
      // measured against that.
      block.mean_size = line.mean_size;
      add_line(block, line);
      // The search runs from the back for the last block that ends no lower than the new one, and
      // base() is the place right behind it. If there is none, the new block goes to the front.
      const auto place = std::find_if(set.blocks.rbegin(), set.blocks.rend(),
                                      [&](const CLUMPBLOCK* other) { return other->box.bottom <= block.box.bottom; });
      set.blocks.insert(place.base(), &block);
    }
  }
  sort_by_bottom(set.blocks);
  for (CLUMPBLOCK* block : set.blocks) {
    finish_clumpblock(set, *block);
    picture.mark(block->box);
  }
}

void finish_clumpblock(const CLUMPLINE_SET& set, CLUMPBLOCK& block) {
  // Rows come first, or the pieces of one row would count as separate lines with gaps between
  // them.
  merge_rows(set, block);
  WeightedMean size, height, gap;
  const CLUMPLINE* previous = nullptr;
  for (const CLUMPLINE* line : block.lines) {
    size.add(line->mean_size, line->box.width());
    height.add(line->box.height(), line->box.width());
    // Each gap weighs as much as the width that the two lines share, so a pair without common
    // width adds nothing. A block of one line gets a gap of 0.
    if (previous) gap.add(line->box.top - previous->box.bottom, std::max(line->box.h_overlap(previous->box), 0));
    previous = line;
  }
  block.mean_size = size.rounded();
  block.line_height = height.rounded();
  block.line_gap = gap.rounded();
}

// The lines change owner through add_line, which also redirects their block pointers. The emptied
// victims stay in the set, marked as merged, until drop_merged_clumpblocks is called.
void merge_clumpblocks_into(const CLUMPLINE_SET& set, CLUMPBLOCK& survivor, std::span<CLUMPBLOCK* const> victims) {
  for (CLUMPBLOCK* victim : victims) {
    for (CLUMPLINE* line : std::exchange(victim->lines, {})) add_line(survivor, *line);
    survivor.box |= victim->box;
    victim->merged = true;
  }
  // Lines of several blocks now lie mixed, and merge_rows relies on their order from the top.
  sort_by_top(survivor.lines);
  finish_clumpblock(set, survivor);
}

void merge_clumpblocks_into(const CLUMPLINE_SET& set, CLUMPBLOCK& survivor, CLUMPBLOCK& victim) {
  CLUMPBLOCK* const victims[] = {&victim};
  merge_clumpblocks_into(set, survivor, victims);
}

// Here a single line swallows the whole block. It must not be one of the block's own lines, or it
// would be absorbed into itself.
void empty_block_into(CLUMPLINE& line, CLUMPBLOCK& block) {
  for (CLUMPLINE* other : std::exchange(block.lines, {})) absorb_clumpline(line, *other);
  block.merged = true;
}

void drop_merged_clumpblocks(CLUMPLINE_SET& set) {
  std::erase_if(set.blocks, [](const CLUMPBLOCK* block) { return block->merged; });
  // Survivors may have grown downwards while merging, so the order by bottom is restored.
  sort_by_bottom(set.blocks);
}

void delete_clumpchar_clumps(CLUMPCHAR& character) {
  for (CLUMP& clump : character.clumps) {
    // The flag is taken back while the outlines can still be reached through their clumps.
    for (POLY_BASE& outline : clump.outlines) outline.set_flag(POLY_FLAGS::in_clump, false);
  }
  character.clumps.clear();
}

}  // namespace zelk
