// A page is read part by part. What a line across all text parts is read one after the other, and so are the sections
// that follow each other down the page; each section is read column by column. Within every part the same holds again.
#include "host/page/reading_order.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <ranges>

#include "host/base/median.h"

namespace zelk {
namespace {

using Blocks = std::vector<const PageBlock*>;
using BlockSpan = std::span<const PageBlock* const>;

tagRECT box_of(BlockSpan blocks) {
  tagRECT box;
  for (const PageBlock* block : blocks) box |= block->box;
  return box;
}

struct Gutter {
  int left;
  int right;

  int width() const { return right - left; }
};

// The white between the blocks, seen from above.
std::vector<Gutter> gutters_of(BlockSpan blocks) {
  Blocks from_left(blocks.begin(), blocks.end());
  std::ranges::stable_sort(from_left, {}, [](const PageBlock* block) { return block->box.left; });
  std::vector<Gutter> gutters;
  int right = from_left.front()->box.right;
  for (const PageBlock* block : from_left) {
    if (block->box.left >= right) gutters.push_back({right, block->box.left});
    right = std::max<int>(right, block->box.right);
  }
  return gutters;
}

void drop_empty(std::vector<Blocks>& parts) {
  std::erase_if(parts, [](const Blocks& part) { return part.empty(); });
}

std::vector<Blocks> cut_into_columns(BlockSpan blocks) {
  const std::vector<Gutter> gutters = gutters_of(blocks);
  std::vector<Blocks> columns(gutters.size() + 1);
  for (const PageBlock* block : blocks) {
    const auto is_left = [&](Gutter gutter) { return gutter.right <= block->box.left; };
    columns[std::ranges::count_if(gutters, is_left)].push_back(block);
  }
  drop_empty(columns);  // a block without width may touch the next one
  return columns;
}

Blocks those_in_column(const PageBlock& block, BlockSpan others) {
  Blocks in_column;
  std::ranges::copy_if(others, std::back_inserter(in_column),
                       [&](const PageBlock* other) { return other->box.h_overlap(block.box) > 0; });
  return in_column;
}

// From baseline to baseline. The box ends with the letters, and has no white below the last line.
int line_height(const PageBlock& block) {
  constexpr double white = 0.2;
  return static_cast<int>(block.box.height() / (std::max(block.line_count, 1) - white));
}

// Running text is wide for its lines. Those of an address, a date or some references are short.
bool is_running_text(const PageBlock& block) {
  constexpr int min_width = 12;  // in lines
  const int lines = block.line_count;
  return block.is_text() && lines > 1 && block.box.width() * lines >= min_width * block.box.height();
}

// Layout sorts its first regions before it knows their lines.
bool is_short_text(const PageBlock& block) {
  constexpr int max_lines = 4;
  return block.is_text() && block.line_count > 0 && block.line_count <= max_lines;
}

// A short heading stands at the left of its paragraph and begins on the same line, as in a report or a list of terms. A
// note at the right, such as the names in the minutes of a meeting or an answer to choose, may stand beside any line.
bool has_side_notes(BlockSpan band) {
  constexpr int max_lines = 2;
  const PageBlock* text =
      *std::ranges::max_element(band, {}, [](const PageBlock* block) { return block->box.width(); });
  const auto is_note = [&](const PageBlock* note) {
    if (!note->is_text() || note->line_count > max_lines || note->box.h_overlap(text->box) > 0 ||
        2 * note->box.width() >= text->box.width())
      return false;
    const int slack = note->box.height() / 3;  // "Sep" reaches further down than "ourselves." beside it
    if (note->box.right > text->box.left)
      return note->box.top > text->box.top - slack && note->box.bottom < text->box.bottom + slack;
    return note->box.height() <= text->box.height() && std::abs(note->box.top - text->box.top) < slack;
  };
  return band.size() > 1 && text->is_text() &&
         std::ranges::all_of(band, [&](const PageBlock* block) { return block == text || is_note(block); });
}

class PageReader {
 public:
  PageReader(std::span<const PageBlock> blocks, const tagRECT& page, std::span<const RLINE> rules)
      : page_(page), rules_(rules) {
    std::vector<int> heights;
    std::vector<int> sizes;
    for (const PageBlock& block : blocks) {
      if (!block.is_text() || block.line_count == 0) continue;
      heights.insert(heights.end(), block.line_count, line_height(block));
      sizes.insert(sizes.end(), block.line_count, block.letter_size);
    }
    line_ = median_of(std::move(heights));
    letter_size_ = median_of(std::move(sizes));
  }

  void read_page(Blocks blocks) {
    const auto dirt = std::ranges::stable_partition(blocks, [&](const PageBlock* block) { return !is_dirt(*block); });
    const Blocks specks(dirt.begin(), dirt.end());
    blocks.erase(dirt.begin(), dirt.end());
    if (!blocks.empty()) read_text(std::move(blocks));
    for (const PageBlock* speck : specks) place_beside_nearest(*speck);
  }

  const Blocks& order() const { return order_; }

 private:
  void read_text(Blocks blocks) {
    const std::vector<BlockSpan> bands = sort_into_bands(blocks);
    const bool has_foot = bands.size() > 1 && (is_page_foot(bands[bands.size() - 2], bands.back()) ||
                                               is_footnote(bands[bands.size() - 2], bands.back()));
    const std::size_t foot = has_foot ? bands.back().size() : 0;
    read(Blocks(blocks.begin(), blocks.end() - foot));
    read(Blocks(blocks.end() - foot, blocks.end()));
  }

  // In the margin a speck would pass for a column, and between two columns it would close the gutter. It may also be a
  // bullet, which is read before the text at its right. The "a" of a headline in pieces is larger.
  bool is_dirt(const PageBlock& block) const {
    constexpr double max_size = 0.9;  // in capitals of the page's text
    return block.is_text() && block.line_count <= 1 &&
           std::max(block.box.width(), block.box.height()) < max_size * letter_size_;
  }

  void place_beside_nearest(const PageBlock& speck) {
    const auto distance = [&](const PageBlock* block) {
      const int across = std::max(0, -block->box.h_overlap(speck.box));
      const int down = std::max(0, -block->box.v_overlap(speck.box));
      return across + down;
    };
    auto nearest = std::ranges::min_element(order_, {}, distance);
    if (nearest != order_.end() && speck.box.left >= (*nearest)->box.left && speck.box.top >= (*nearest)->box.top)
      ++nearest;
    order_.insert(nearest, &speck);
  }

  void read(Blocks blocks) {
    if (blocks.empty()) return;
    std::vector<Blocks> parts = cut_at_rules(blocks);
    if (parts.size() < 2) parts = cut_into_sections(blocks);
    if (parts.size() < 2) parts = cut_into_columns(blocks);
    if (parts.size() < 2) return read_interlocked(blocks);
    for (Blocks& part : parts) read(std::move(part));
  }

  // A running foot under the left column is no part of it. The caption of a picture is, which may stand as far below
  // the text, but hardly in the margin. A page number may stand higher, where a small page lies on larger paper.
  bool is_page_foot(BlockSpan above, BlockSpan last) const {
    constexpr double min_gap = 1.7;       // in heights of the foot
    constexpr int widest_number = 4;      // in heights as well
    constexpr double highest_foot = 0.9;  // of the page's height
    const tagRECT foot = box_of(last);
    return std::ranges::all_of(last,
                               [](const PageBlock* block) { return !block->is_text() || block->line_count <= 1; }) &&
           foot.top - box_of(above).bottom >= min_gap * foot.height() &&
           (page_.is_empty() || foot.width() <= widest_number * foot.height() ||
            foot.top - page_.top >= highest_foot * page_.height());
  }

  // A note may be shorter than the left column is wide. The short line over it tells it from a paragraph.
  bool is_footnote(BlockSpan above, BlockSpan last) const {
    const tagRECT note = box_of(last);
    const int bottom = box_of(above).bottom;
    return last.size() == 1 && last.front()->is_text() && std::ranges::any_of(rules_, [&](const RLINE& rule) {
             return rule.horizontal() && rule.y1 > bottom && rule.y1 < note.top &&
                    std::abs(rule.x1 - note.left) <= line_;
           });
  }

  // The lines above and below a table are its own, and do not part it from its heading.
  std::vector<Blocks> cut_at_rules(const Blocks& blocks) const {
    // Dirt in the margin may have widened a block.
    const auto runs_past = [&](const RLINE& rule, const PageBlock* block) {
      const int max_indent = std::max<int>(2 * line_, block->box.width() / 3);
      return rule.x1 <= block->box.left + max_indent && rule.x2 >= block->box.right - max_indent;
    };
    std::vector<int> cuts;
    for (const RLINE& rule : rules_) {
      if (!rule.horizontal() || !std::ranges::all_of(blocks, [&](auto* block) { return runs_past(rule, block); }))
        continue;
      const auto holds_rule = [&](const PageBlock* block) {
        const int margin = block->kind == BlockKind::table ? 2 * line_ : -line_ / 3;
        return rule.y1 > block->box.top - margin && rule.y1 < block->box.bottom + margin;
      };
      if (std::ranges::none_of(blocks, holds_rule)) cuts.push_back(rule.y1);
    }
    std::ranges::sort(cuts);
    std::vector<Blocks> parts(cuts.size() + 1);
    for (const PageBlock* block : blocks) {
      parts[std::ranges::upper_bound(cuts, block->box.centre_y()) - cuts.begin()].push_back(block);
    }
    drop_empty(parts);
    return parts;
  }

  // A band is what stands between two strips of white that run across all blocks and that no upright line crosses.
  std::vector<BlockSpan> sort_into_bands(Blocks& blocks) const {
    std::ranges::stable_sort(blocks, {}, [](const PageBlock* block) { return block->box.top; });
    const tagRECT box = box_of(blocks);
    std::vector<const RLINE*> upright;
    for (const RLINE& rule : rules_) {
      const auto crosses_rule = [&](const PageBlock* block) {
        return block->box.left < rule.x1 && block->box.right > rule.x1;
      };
      if (rule.vertical() && rule.x1 > box.left && rule.x1 < box.right && std::ranges::none_of(blocks, crosses_rule))
        upright.push_back(&rule);
    }
    const auto is_joined_by_rule = [&](int above, int below) {
      return std::ranges::any_of(
          upright, [&](const RLINE* rule) { return rule->y1 < above - line_ && rule->y2 > below + line_; });
    };
    std::vector<BlockSpan> bands;
    auto first = blocks.begin();
    int bottom = (*first)->box.bottom;
    for (auto next = first; next != blocks.end(); ++next) {
      const tagRECT& lower = (*next)->box;
      if (lower.top >= bottom && next != first && !is_joined_by_rule(bottom, lower.top)) {
        bands.emplace_back(first, next);
        first = next;
      }
      bottom = std::max<int>(bottom, lower.bottom);
    }
    bands.emplace_back(first, blocks.end());
    return bands;
  }

  // What is left of a picture may pass for a letter or a dash.
  bool is_speck(const PageBlock& block) const { return block.box.width() <= line_; }

  bool is_flush(const PageBlock& block, const tagRECT& column) const {
    return std::abs(block.box.left - column.left) <= line_;
  }

  int narrowest_gutter() const { return line_ / 3; }

  // A block may reach into a gutter.
  bool lies_in_one_column(const tagRECT& box, const std::vector<Gutter>& gutters) const {
    return !gutters.empty() && std::ranges::all_of(gutters, [&](Gutter gutter) {
      const int white = std::min(narrowest_gutter(), gutter.width());
      return box.right + white <= gutter.right || box.left >= gutter.left + white;
    });
  }

  // The band follows the one above it directly. A gutter runs through both, or one of them lies in a single column of
  // the other. Texts that stand beside nothing are no columns.
  bool share_columns(BlockSpan above, const std::vector<Gutter>& gutters, BlockSpan band) const {
    const tagRECT upper = box_of(above);
    const tagRECT lower = box_of(band);
    if (lies_in_one_column(lower, gutters) || lies_in_one_column(upper, gutters_of(band)))
      return upper.h_overlap(lower) > 0;
    return std::ranges::any_of(gutters_of({above.data(), band.data() + band.size()}), [&](Gutter gutter) {
      return gutter.width() >= narrowest_gutter() && gutter.left > std::max(upper.left, lower.left) &&
             gutter.right < std::min(upper.right, lower.right);
    });
  }

  // A column at the left goes on, and the blocks are not centred over all that stands below them.
  bool stand_beside_column(const std::vector<Gutter>& gutters, BlockSpan band, BlockSpan below) const {
    const tagRECT box = box_of(band);
    if (std::ranges::none_of(gutters, [&](Gutter gutter) { return gutter.left < box.left; }) ||
        std::ranges::none_of(below, [&](const PageBlock* other) { return other->box.right <= box.left; }))
      return false;
    const Blocks under = those_in_column(*band.front(), below);
    return (!under.empty() && is_flush(*band.front(), box_of(under))) ||
           std::abs(box_of(below).centre_x() - box.centre_x()) > line_;
  }

  // "Starters" may stand a little higher than "Drinks" over the next column, and heads no more than its own.
  bool has_heading_beside(const PageBlock& block, BlockSpan below) const {
    const Blocks under = those_in_column(block, below);
    if (under.empty() || is_large(*under.front())) return false;
    const int top = under.front()->box.top + line_;
    return std::ranges::any_of(below, [&](const PageBlock* other) {
      return other->box.top < top && other->box.h_overlap(block.box) <= 0 && is_large(*other) && is_short_text(*other);
    });
  }

  // One short text over several columns is the title of them all, unless it is a line of the column that it stands in.
  bool is_title(BlockSpan above, const PageBlock& block, std::span<const BlockSpan> bands_below,
                const std::vector<Gutter>& gutters) const {
    const BlockSpan band_below = bands_below.front();
    const BlockSpan below(band_below.data(), bands_below.back().data() + bands_below.back().size());
    const bool is_over_columns = !gutters_of(band_below).empty();
    const bool ends_columns = !gutters.empty() && !lies_in_one_column(box_of(band_below), gutters);
    if (!is_short_text(block) || is_speck(block) || (!is_over_columns && !ends_columns)) return false;
    const Blocks over = those_in_column(block, above);
    const Blocks under = those_in_column(block, below);
    if (over.empty()) return !is_running_text(block) || under.empty() || !is_flush(block, box_of(under));
    if (is_running_text(block) || has_heading_beside(block, below)) return false;
    if (is_over_columns && is_flush(block, box_of(over))) return is_heading(above, block, below);
    const int white_below = (under.empty() ? box_of(band_below) : box_of(under)).top - block.box.bottom;
    return 2 * (block.box.top - box_of(over).bottom) >= white_below;
  }

  // A heading is flush with its column or centred over it, and near. The next of a sheet of labels may stand far below.
  bool heads_column(const PageBlock& block, std::span<const BlockSpan> bands_below) const {
    constexpr int widest_gap = 3;  // in lines
    constexpr int min_lines = 3;
    for (const BlockSpan band : bands_below) {
      const Blocks under = those_in_column(block, band);
      if (under.empty()) continue;
      const tagRECT column = box_of(under);
      if (is_flush(block, column) && under.size() == 1 &&
          std::min(block.line_count, under.front()->line_count) >= min_lines)
        return true;
      return column.top - block.box.bottom <= widest_gap * line_ &&
             (is_flush(block, column) || std::abs(column.centre_x() - block.box.centre_x()) <= line_);
    }
    return false;
  }

  // Short texts side by side, such as a name and a date, the addresses of a letter or the totals of a bill, are read
  // before what stands under the first, unless the others head columns.
  bool is_row_of_short_texts(BlockSpan band, std::span<const BlockSpan> bands_below) const {
    const int left = box_of(band).left;
    return band.size() > 1 &&
           std::ranges::all_of(
               band, [](const PageBlock* block) { return is_short_text(*block) && !is_running_text(*block); }) &&
           std::ranges::any_of(band, [&](const PageBlock* block) {
             return block->box.left > left && !is_speck(*block) && !heads_column(*block, bands_below);
           });
  }

  bool is_large(const PageBlock& block) const {
    constexpr double min_size = 1.3;  // in letters of the page's text
    return block.letter_size > 0 && block.letter_size >= min_size * letter_size_;
  }

  // The lines of a headline may stand so far apart that each is a block.
  bool goes_on_headline(const PageBlock& block, BlockSpan over) const {
    const PageBlock& last =
        **std::ranges::max_element(over, {}, [](const PageBlock* other) { return other->box.bottom; });
    return is_large(block) && is_large(last) && is_short_text(last) &&
           block.box.top - last.box.bottom < 2 * block.letter_size &&
           std::abs(block.letter_size - last.letter_size) <= block.letter_size / 10;
  }

  // Nearer to the text below than to that above.
  bool is_heading(BlockSpan above, const PageBlock& block, BlockSpan below) const {
    if (!is_short_text(block) || (is_running_text(block) && !is_large(block))) return false;
    const Blocks over = those_in_column(block, above);
    Blocks under = those_in_column(block, below);
    std::erase(under, &block);
    if (over.empty() || under.empty()) return !under.empty();
    const int white_below = box_of(under).top - block.box.bottom;
    const int white_above = block.box.top - box_of(over).bottom;
    return white_below < white_above - line_ / 4 && !goes_on_headline(block, over);
  }

  // Articles may be parted by nothing but their headlines, which stand level, though the gutters run on. A headline may
  // be shorter than its columns are wide, or be joined to the text below it.
  bool begins_articles(BlockSpan above, BlockSpan band, BlockSpan below) const {
    const tagRECT box = box_of(band);
    if (box_of(above).left < box.left - line_) return false;
    const int slack = line_ / 2;
    const auto row_end =
        std::ranges::find_if(band, [&](const PageBlock* block) { return block->box.top - box.top > slack; });
    const BlockSpan row(band.begin(), row_end);
    const auto headline_bottom = [&](const PageBlock* block) {
      return block->begins_with_headline ? block->box.top + line_ : block->box.bottom;
    };
    const int bottom = std::ranges::min(row | std::views::transform(headline_bottom));
    if (box_of(row).left > box.left + line_ || (row_end != band.end() && (*row_end)->box.top < bottom - slack))
      return false;
    const auto is_headline = [&](const PageBlock* block) {
      return block->begins_with_headline ||
             (is_large(*block) && is_heading(above, *block, below) && !has_heading_beside(*block, below));
    };
    const auto heads = [&](const PageBlock* block) {
      return block->kind == BlockKind::picture || block->kind == BlockKind::frame || is_heading(above, *block, below);
    };
    return is_headline(*std::ranges::min_element(row, {}, [](const PageBlock* block) { return block->box.left; })) ||
           (row.size() > 1 && 2 * std::ranges::count_if(row, heads) > std::ssize(row));
  }

  // As on a data sheet. What stands below them belongs to none.
  bool is_row_of_frames(BlockSpan band) const {
    const tagRECT box = box_of(band);
    return std::ranges::all_of(band, [&](const PageBlock* block) {
      return block->kind == BlockKind::frame && block->box.top - box.top <= line_ &&
             box.bottom - block->box.bottom <= line_;
    });
  }

  // A title, a row of short texts or of frames, or one of several paragraphs with notes.
  bool stands_alone(std::span<const BlockSpan> bands, std::size_t index, BlockSpan above,
                    const std::vector<Gutter>& gutters) const {
    const auto is_noted = [&](std::size_t i) { return i < bands.size() && has_side_notes(bands[i]); };
    if (is_noted(index) && (is_noted(index + 1) || (index > 0 && is_noted(index - 1)))) return true;
    const BlockSpan band = bands[index];
    const std::span<const BlockSpan> below = bands.subspan(index + 1);
    if (below.empty()) return false;
    if (band.size() == 1) return is_title(above, *band.front(), below, gutters);
    if (is_row_of_frames(band)) return true;
    // Two pieces of one line may stand between the paragraphs of the other columns.
    return !lies_in_one_column(box_of(band), gutters) && is_row_of_short_texts(band, below);
  }

  std::vector<Blocks> cut_into_sections(Blocks blocks) const {
    const std::vector<BlockSpan> bands = sort_into_bands(blocks);
    const PageBlock* const* const end = blocks.data() + blocks.size();
    std::vector<Blocks> sections;
    std::vector<Gutter> gutters;  // of the last section, if it has text beside text
    bool was_alone = true;
    for (std::size_t i = 0; i < bands.size(); ++i) {
      const BlockSpan band = bands[i];
      const BlockSpan above(band.data() - (i == 0 ? 0 : sections.back().size()), band.data());
      const bool goes_beside = stand_beside_column(gutters, band, {band.data() + band.size(), end});
      const bool is_alone = !goes_beside && stands_alone(bands, i, above, gutters);
      if (was_alone || is_alone ||
          (!goes_beside &&
           (begins_articles(above, band, {band.data(), end}) || !share_columns(above, gutters, band)))) {
        sections.emplace_back();
        gutters.clear();
      }
      sections.back().insert(sections.back().end(), band.begin(), band.end());
      if (!gutters.empty() || !gutters_of(band).empty()) gutters = gutters_of(sections.back());
      was_alone = is_alone;
    }
    return sections;
  }

  void read_interlocked(Blocks blocks);

  const tagRECT page_;
  const std::span<const RLINE> rules_;
  int line_ = 0;         // the height of a line of the page's text
  int letter_size_ = 0;  // and of its capitals
  Blocks order_;
};

bool lie_in_one_column(const tagRECT& a, const tagRECT& b) {
  const int shared_width = a.h_overlap(b);
  return 2 * shared_width > std::min(a.width(), b.width()) && shared_width > a.v_overlap(b);
}

bool stands_over(const PageBlock& upper, const PageBlock& lower) {
  return upper.box.top < lower.box.top && lie_in_one_column(upper.box, lower.box);
}

// Where nothing parts the blocks, each waits for all that stand over it, and of those that are free the leftmost is
// read next. The comparison is not transitive, so a plain sort may put a paragraph behind the one below it.
void PageReader::read_interlocked(Blocks blocks) {
  struct Unread {
    const PageBlock* block;
    int blocks_over;
  };
  std::vector<Unread> unread;
  for (const PageBlock* lower : blocks) {
    const auto is_over = [&](const PageBlock* upper) { return stands_over(*upper, *lower); };
    unread.push_back({lower, static_cast<int>(std::ranges::count_if(blocks, is_over))});
  }
  std::ranges::stable_sort(unread, {}, [](const Unread& each) { return each.block->box.top; });
  while (!unread.empty()) {
    const auto next = std::ranges::min_element(unread, [](const Unread& a, const Unread& b) {
      return a.blocks_over == 0 && (b.blocks_over > 0 || reading_order_cmp(a.block->box, b.block->box) < 0);
    });
    const PageBlock* block = next->block;
    order_.push_back(block);
    unread.erase(next);
    for (Unread& lower : unread) lower.blocks_over -= stands_over(*block, *lower.block);
  }
}

}  // namespace

int reading_order_cmp(const tagRECT& a, const tagRECT& b) {
  return lie_in_one_column(a, b) ? a.top - b.top : a.left - b.left;
}

std::vector<std::size_t> reading_order(std::span<const PageBlock> blocks, const tagRECT& page,
                                       std::span<const RLINE> rules) {
  if (blocks.empty()) return {};
  PageReader reader(blocks, page, rules);
  Blocks all;
  for (const PageBlock& block : blocks) all.push_back(&block);
  reader.read_page(std::move(all));
  std::vector<std::size_t> order;
  for (const PageBlock* block : reader.order()) order.push_back(block - blocks.data());
  return order;
}

}  // namespace zelk
