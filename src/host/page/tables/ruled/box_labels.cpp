// The boxes tell where the rows are, and the lines of the tall cell whether they belong to them: each row has a line on
// its baseline, and no line lies across an edge.
#include "host/page/tables/ruled/box_labels.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <utility>

#include "host/language/character_classes.h"
#include "host/page/tables/cells/text_grid.h"

namespace zelk {
namespace {

constexpr int min_labelled_rows = 3;
constexpr double min_labelled_share = 0.8;  // of the lines, or of the rows with text in their boxes if these are fewer
constexpr double min_margin_gap = 1;        // in sizes
constexpr double max_margin_share = 0.7;    // of the rows that have a line beside them in the margin
constexpr double max_run_on_share = 0.34;   // of lines that go on with a small letter
constexpr double min_words_in_label = 2.5;  // on average

struct CellText {
  CELL_INFO info;
  Pieces text;
  bool in_margin = false;
};

bool lies_in(const TextPiece& piece, const tagRECT& area) {
  return area.contains_pixel(piece.box.centre_x(), piece.box.centre_y());
}

std::vector<CellText> with_text(std::span<const CELL_INFO> cells, const Pieces& pieces) {
  std::vector<CellText> found;
  for (const CELL_INFO& info : cells) found.push_back({info, {}});
  for (const TextPiece* piece : pieces) {
    const auto cell =
        std::ranges::find_if(found, [&](const CellText& cell) { return lies_in(*piece, cell.info.rect); });
    if (cell != found.end()) cell->text.push_back(piece);
  }
  return found;
}

// "7", "39a" or "b", set apart from the label after it.
bool is_item_number(const TextPiece& piece) {
  constexpr std::size_t max_length = 4;
  return piece.text.size() == 1 || (piece.text.size() <= max_length && ChrUIsDigit(piece.text.front()));
}

// The left edge of the numbers that the lines of a cell begin with, behind what may stand in the margin.
std::optional<int> left_of_numbers(const Pieces& text) {
  Pieces numbers;
  for (const TextPiece* piece : text) {
    if (is_item_number(*piece) && ChrUIsDigit(piece->text.front())) numbers.push_back(piece);
  }
  std::ranges::stable_sort(numbers, {}, [](const TextPiece* piece) { return piece->box.left; });
  const auto stand_in_line = [](const TextPiece* a, const TextPiece* b) {
    return b->box.left - a->box.left < a->size / 3;
  };
  const auto first = std::ranges::adjacent_find(numbers, stand_in_line);
  return first == numbers.end() ? std::nullopt : std::optional((*first)->box.left - (*first)->size);
}

// The x up to which the lines of a cell are notes in its margin: headings, or hints on how to fill in the form.
std::optional<int> margin_of(const Pieces& text) {
  if (const std::optional<int> left = left_of_numbers(text)) return left;
  Pieces from_the_left = text;
  std::ranges::stable_sort(from_the_left, {}, [](const TextPiece* piece) { return piece->box.left; });
  int reached = from_the_left.front()->box.right;
  const auto next = std::ranges::find_if(from_the_left, [&](const TextPiece* piece) {
    const bool is_apart = piece->box.left - reached >= min_margin_gap * piece->size;
    if (!is_apart) reached = std::max(reached, piece->box.right);
    return is_apart;
  });
  if (next == from_the_left.end()) return {};
  const std::vector<PieceLine> rows = lines_of({next, from_the_left.end()});
  const auto has_note = [&](const PieceLine& row) {
    return std::any_of(from_the_left.begin(), next,
                       [&](const TextPiece* note) { return share_baseline(*note, *row.front()); });
  };
  if (std::ranges::count_if(rows, has_note) > max_margin_share * rows.size()) return {};
  return (reached + (*next)->box.left) / 2;
}

bool is_numbered(const PieceLine& line) { return line.size() > 1 && is_item_number(*line.front()); }

// The upper edges of the cells further to the right, as far as they lie beside the cell.
std::vector<int> edges_beside(const tagRECT& area, std::span<const CellText> cells) {
  std::vector<int> edges;
  for (const CellText& other : cells) {
    const tagRECT& rect = other.info.rect;
    if (rect.left >= area.right && rect.top > area.top && rect.top < area.bottom) edges.push_back(rect.top);
  }
  return edges;
}

// The text in the boxes beside a cell, by rows.
std::vector<PieceLine> rows_beside(const tagRECT& area, std::span<const CellText> cells) {
  Pieces text;
  for (const CellText& cell : cells) {
    if (cell.info.rect.left < area.right) continue;
    std::ranges::copy_if(cell.text, std::back_inserter(text), [&](const TextPiece* piece) {
      return piece->box.centre_y() > area.top && piece->box.centre_y() < area.bottom;
    });
  }
  return lines_of(std::move(text));
}

// A name beside a group of rows, or a remark that runs on beside them, belongs to them all. So does an address beside
// "Date | 12 May" and "Terms | 30 days", which have labels of their own.
bool label_rows(std::span<const PieceLine> lines, const tagRECT& area, std::span<const CellText> cells) {
  const std::vector<PieceLine> rows = rows_beside(area, cells);
  const auto is_labelled = [](const PieceLine& row) { return row.size() > 1 && row.front()->has_word(); };
  if (2 * std::ranges::count_if(rows, is_labelled) > std::ssize(rows)) return false;
  const auto boxed = std::ranges::count_if(rows, [&](const PieceLine& row) {
    return std::ranges::any_of(lines,
                               [&](const PieceLine& line) { return share_baseline(*row.front(), *line.front()); });
  });
  int numbered = 0;
  int run_on = 0;
  int words = 0;
  for (const PieceLine& line : lines) {
    const TextPiece& first = *line.front();
    numbered += is_numbered(line);
    run_on += ChrUIsLower(first.text.front()) && first.text.find(u' ') != 1 && !is_item_number(first);
    for (const TextPiece* piece : line) words += piece->word_count();
  }
  if (boxed > 0 && numbered > 1 && 2 * numbered >= std::ssize(lines)) return true;
  return boxed >= min_labelled_rows && boxed >= min_labelled_share * std::min(rows.size(), lines.size()) &&
         run_on <= max_run_on_share * lines.size() && words >= min_words_in_label * lines.size();
}

// An edge between two lines, and of several the last. A shaded box has no rule above the next, but the labels may be
// numbered.
std::vector<int> edges_between(std::span<const PieceLine> lines, std::vector<int> box_edges) {
  std::ranges::sort(box_edges);
  const bool numbered = 2 * std::ranges::count_if(lines, is_numbered) >= std::ssize(lines);
  std::vector<int> edges;
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const TextPiece& above = *lines[i - 1].front();
    const TextPiece& below = *lines[i].front();
    const auto edge = std::ranges::upper_bound(box_edges, below.baseline - 4 * below.size / 5);
    if (edge != box_edges.begin() && edge[-1] >= above.baseline - above.size / 5) {
      edges.push_back(edge[-1]);
    } else if (numbered && is_numbered(lines[i])) {
      edges.push_back((above.baseline + below.baseline - below.size) / 2);
    }
  }
  return edges;
}

CellText part_of(const CellText& cell, const tagRECT& area) {
  CellText part = cell;
  part.info.rect = area;
  if (area.left != cell.info.rect.left) part.info.left = {};
  if (area.top != cell.info.rect.top) part.info.top = {};
  if (area.right != cell.info.rect.right) part.info.right = {};
  if (area.bottom != cell.info.rect.bottom) part.info.bottom = {};
  std::erase_if(part.text, [&](const TextPiece* piece) { return !lies_in(*piece, area); });
  return part;
}

class LabelCutting {
 public:
  LabelCutting(std::span<const CELL_INFO> cells, const Pieces& pieces) : cells_(with_text(cells, pieces)) {}

  std::vector<CELL_INFO> run() {
    const std::vector<CellText> given = cells_;
    for (const CellText& cell : given) {
      const auto is_cell = [&](const CellText& other) { return other.info.rect == cell.info.rect; };
      if (cell.text.size() > 1 && std::ranges::any_of(cells_, is_cell)) cut_if_labels(cell);
    }
    for (const CellText& cell : std::vector(cells_)) cut_off_empty_boxes(cell);
    for (const CellText& cell : std::vector(cells_)) cut_off_margin(cell);
    join_margins();
    std::vector<CELL_INFO> found;
    for (const CellText& cell : cells_) found.push_back(cell.info);
    return found;
  }

 private:
  void replace(const CellText& cell, std::vector<CellText> parts) {
    std::erase_if(cells_, [&](const CellText& other) { return other.info.rect == cell.info.rect; });
    std::ranges::move(parts, std::back_inserter(cells_));
  }

  // Where the notes in the margin of the cell end; its left edge when there are none. Neighbours share their margins.
  int margin_in(const CellText& cell) {
    const std::optional<int> found = margin_of(cell.text);
    const auto is_note = [&](const TextPiece* piece) { return piece->box.centre_x() < found; };
    if (!found || std::ranges::none_of(cell.text, is_note)) return cell.info.rect.left;
    const auto parts_alike = [&](int x) {
      return std::ranges::all_of(cell.text, [&](const TextPiece* piece) {
        return (piece->box.centre_x() < x) == is_note(piece) && (is_note(piece) || piece->box.left > x);
      });
    };
    const auto known = std::ranges::find_if(margins_, parts_alike);
    return known == margins_.end() ? margins_.emplace_back(*found) : *known;
  }

  void cut_if_labels(const CellText& cell) {
    const tagRECT& area = cell.info.rect;
    const std::vector<int> box_edges = edges_beside(area, cells_);
    if (box_edges.empty()) return;
    const int left = margin_in(cell);
    const CellText labels = part_of(cell, {left, area.top, area.right, area.bottom});
    const std::vector<PieceLine> lines = lines_of(labels.text);
    if (!label_rows(lines, area, cells_)) return;

    std::vector<CellText> parts;
    if (left != area.left) {
      parts.push_back(part_of(cell, {area.left, area.top, left, area.bottom}));
      parts.back().in_margin = true;
    }
    std::vector<int> edges = edges_between(lines, box_edges);
    edges_.insert(edges_.end(), edges.begin(), edges.end());
    edges_.push_back(area.top);
    edges.push_back(area.bottom);
    int top = area.top;
    for (const int bottom : edges)
      parts.push_back(part_of(cell, {left, std::exchange(top, bottom), area.right, bottom}));
    for (CellText& part : parts) take_in_rest(part);
    replace(cell, std::move(parts));
  }

  // A label that ends beyond the boxes above it runs on into a cell with no rule before it.
  void take_in_rest(CellText& label) {
    const auto goes_on = [&](const CellText& other) {
      const tagRECT& rest = other.info.rect;
      return rest.left == label.info.rect.right && other.info.left.style == LineStyle::none &&
             rest.top <= label.info.rect.top && rest.bottom >= label.info.rect.bottom;
    };
    const auto rest = std::ranges::find_if(cells_, goes_on);
    if (rest == cells_.end()) return;
    const CellText whole = *rest;
    const tagRECT& area = whole.info.rect;
    const int top = label.info.rect.top;
    const int bottom = label.info.rect.bottom;
    std::vector<CellText> others;
    if (area.top < top) others.push_back(part_of(whole, {area.left, area.top, area.right, top}));
    if (area.bottom > bottom) others.push_back(part_of(whole, {area.left, bottom, area.right, area.bottom}));
    const CellText taken = part_of(whole, {area.left, top, area.right, bottom});
    label.info.rect.right = area.right;
    label.info.right = taken.info.right;
    label.text.insert(label.text.end(), taken.text.begin(), taken.text.end());
    replace(whole, std::move(others));
  }

  // The number of a box may stand below others that are shaded, with no rule in between.
  void cut_off_empty_boxes(const CellText& cell) {
    const tagRECT& area = cell.info.rect;
    int cut = area.top;
    for (const int edge : edges_) {
      const auto is_below = [&](const TextPiece* piece) { return piece->baseline - piece->size / 2 > edge; };
      if (edge < area.bottom && std::ranges::all_of(cell.text, is_below)) cut = std::max(cut, edge);
    }
    if (cut == area.top || cell.text.empty()) return;
    replace(cell, {part_of(cell, {area.left, area.top, area.right, cut}),
                   part_of(cell, {area.left, cut, area.right, area.bottom})});
  }

  // A note may begin beside a label that is alone in its cell.
  void cut_off_margin(const CellText& cell) {
    const tagRECT& area = cell.info.rect;
    for (const int x : margins_) {
      const auto is_crossed = [&](const TextPiece* piece) { return piece->box.left < x && piece->box.right > x; };
      const auto is_note = [&](const TextPiece* piece) { return piece->box.right <= x; };
      const auto is_number = [&](const TextPiece* piece) {
        return is_item_number(*piece) && std::abs(piece->box.left - x) < 2 * piece->size;
      };
      if (x <= area.left || x >= area.right || std::ranges::any_of(cell.text, is_crossed)) continue;
      if (std::ranges::none_of(cell.text, is_note) || std::ranges::none_of(cell.text, is_number)) continue;
      CellText margin = part_of(cell, {area.left, area.top, x, area.bottom});
      margin.in_margin = true;
      return replace(cell, {margin, part_of(cell, {x, area.top, area.right, area.bottom})});
    }
  }

  // A note runs on past the rules between the boxes.
  void join_margins() {
    std::ranges::stable_sort(cells_, {}, [](const CellText& cell) { return cell.info.rect.top; });
    for (auto cell = cells_.begin(); cell != cells_.end(); ++cell) {
      const auto goes_on = [&](const CellText& other) {
        const tagRECT& rect = other.info.rect;
        return cell->in_margin && other.in_margin && rect.top == cell->info.rect.bottom &&
               rect.left == cell->info.rect.left && rect.right == cell->info.rect.right &&
               other.info.top.style == LineStyle::none;
      };
      for (auto next = cells_.end(); (next = std::find_if(cell + 1, cells_.end(), goes_on)) != cells_.end();) {
        cell->info.rect.bottom = next->info.rect.bottom;
        cell->info.bottom = next->info.bottom;
        cells_.erase(next);
      }
    }
  }

  std::vector<CellText> cells_;
  std::vector<int> edges_;  // between labels
  std::vector<int> margins_;
};

}  // namespace

std::vector<CELL_INFO> cut_labels_beside_boxes(std::vector<CELL_INFO> cells, const Pieces& pieces) {
  return LabelCutting(cells, pieces).run();
}

}  // namespace zelk
