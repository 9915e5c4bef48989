// Layout knows a dashed rule by its even dashes. In thermal print some are pale, lost or run together, and the rest
// would be read as text: as lines of dashes, or as a dash in the line above or below.
#include "host/page/preparation/rules/worn_rules.h"

#include <algorithm>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// In text heights.
constexpr double max_dash_height = 0.25;
constexpr double min_mean_length = 0.15;  // the grain of the paper makes rows, too
constexpr double max_mean_length = 2;     // the pieces of a solid rule are longer
constexpr double max_shift = 0.15;        // from dash to dash, on curled paper
constexpr double max_gap = 3;
constexpr double max_distance_from_letter = 0.5;  // of its dots and accents
// Dots and dashes that lead from one text to another have it nearer.
constexpr int min_distance_from_text = 6;
// Between the dashes that stand for nil in the columns of a table. Their text may be far off.
constexpr double min_column_gap = 1;

std::vector<tagRECT> flat_marks(const Components& ink, int text_height) {
  std::vector<tagRECT> marks;
  for (const Component& shape : ink) {
    if (shape.box.height() <= max_dash_height * text_height) marks.push_back(shape.box);
  }
  std::ranges::sort(marks, {}, &tagRECT::left);
  return marks;
}

// Letters, which a rule never has at its own height.
CImage tall_marks(const Components& ink, ImageSize size, int text_height) {
  CImage tall(size, {}, 1);
  ink.paint(tall, true, [&](const Component& shape) { return 2 * shape.box.height() >= text_height; });
  return tall;
}

using Row = std::vector<tagRECT>;

bool are_dashes(const Row& row, int text_height) {
  constexpr std::size_t min_dashes = 5;
  double length = 0;
  for (const tagRECT& mark : row) length += mark.width();
  length /= static_cast<double>(row.size()) * text_height;
  return row.size() >= min_dashes && length >= min_mean_length && length <= max_mean_length;
}

// Links each mark with the nearest one before it at its height.
class RowFinder {
 public:
  RowFinder(const Components& ink, ImageSize size, int text_height)
      : text_height_(text_height), text_(tall_marks(ink, size, text_height)), row_at_(size.height, -1) {
    for (const tagRECT& mark : flat_marks(ink, text_height)) add(mark);
  }

  const std::vector<Row>& rows() const { return rows_; }

  bool stands_apart_from_text(const Row& row) const {
    const auto are_near = [&](const tagRECT& mark, const tagRECT& next) {
      return next.left - mark.right < min_column_gap * text_height_;
    };
    const bool may_be_columns = std::ranges::adjacent_find(row, are_near) == row.end();
    const int distance = may_be_columns ? text_.width() : min_distance_from_text * text_height_;
    const tagRECT& first = row.front();
    const tagRECT& last = row.back();
    return is_clear(first.left - distance, first.left, first.centre_y()) &&
           is_clear(last.right, last.right + distance, last.centre_y());
  }

  // The dots of "mining in cities" and Latvian macrons make a row, too. Those of an "ï" stand on either side of its
  // stem.
  bool belongs_to_letters(const Row& row) const {
    const auto reach = static_cast<int>(max_distance_from_letter * text_height_);
    const auto near = std::ranges::count_if(row, [&](const tagRECT& mark) {
      const tagRECT area = mark.grown(mark.width(), reach);
      return ImageHistogram(text_, &area)[1] > 0;
    });
    return 2 * near > std::ssize(row);
  }

 private:
  void add(const tagRECT& mark) {
    const int y = mark.centre_y();
    const int reach = static_cast<int>(max_shift * text_height_);
    int found = -1;
    for (int other = std::max(y - reach, 0); other <= std::min(y + reach, text_.height() - 1); ++other) {
      const int row = row_at_[other];
      if (row >= 0 && follows(mark, rows_[row].back()) &&
          (found < 0 || rows_[row].back().right > rows_[found].back().right))
        found = row;
    }
    if (found < 0) {
      found = static_cast<int>(rows_.size());
      rows_.emplace_back();
    } else if (int& row = row_at_[rows_[found].back().centre_y()]; row == found) {
      row = -1;
    }
    rows_[found].push_back(mark);
    row_at_[y] = found;
  }

  bool follows(const tagRECT& mark, const tagRECT& last) const {
    return mark.left >= last.right && mark.left - last.right <= max_gap * text_height_ &&
           is_clear(last.right, mark.left, mark.centre_y());
  }

  bool is_clear(int left, int right, int y) const {
    const tagRECT gap{std::max(left, 0), std::max(y - 1, 0), std::min(right, text_.width()),
                      std::min(y + 2, text_.height())};
    return gap.left >= gap.right || ImageHistogram(text_, &gap)[1] == 0;
  }

  int text_height_;
  CImage text_;
  std::vector<Row> rows_;
  std::vector<int> row_at_;  // by the height of its last mark
};

}  // namespace

bool wipe_worn_rules(EditedPage page, const Components& ink, int text_height) {
  constexpr int fringe = 2;
  const RowFinder finder(ink, page->size(), text_height);
  bool wiped = false;
  for (const Row& row : finder.rows()) {
    if (!are_dashes(row, text_height) || !finder.stands_apart_from_text(row) || finder.belongs_to_letters(row))
      continue;
    for (const tagRECT& mark : row) page.wipe(mark.grown(fringe, fringe));
    wiped = true;
  }
  return wiped;
}

}  // namespace zelk
