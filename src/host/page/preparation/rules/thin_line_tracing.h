// Follows thin lines from row to row, straight on through the letters that they cross. Level lines are followed in the
// same way on the page's mirror image.
#pragma once

#include <cstddef>
#include <vector>

#include "host/image/components.h"
#include "host/image/image.h"

namespace zelk {

// In heights of the body text's capitals.
inline constexpr int shortest_thin_line = 8;
inline constexpr double thickest_thin_line = 0.3;

// Something wider than the line, which it runs through.
struct Crossing {
  int x;
  int first_row;
  int end_row;
  int min_width;
};

// One run of ink in each row that it goes through.
class ThinLine {
 public:
  ThinLine(int row, const PixelRun& run) { add(row, run); }

  void add(int row, const PixelRun& run);
  void pass(const PixelRun& wider) { passed_.push_back(wider); }
  void pass_gap() { ++gap_; }

  // A line that has barely begun may be the stem of a letter.
  bool is_lost(int text_height) const;

  std::size_t size() const { return steps_.size(); }
  int length() const { return steps_.back().row - steps_.front().row + 1; }
  bool is_unbroken() const;
  const std::vector<Crossing>& crossings() const { return crossings_; }

  double expected_centre(int row) const { return centre_ + slope_ * (row - middle_); }

  // The stem of a letter on the line is thicker.
  bool is_as_thick_as(const PixelRun& run) const;

  // Where it runs within a letter, it may have met the bar of an "e".
  void paint(CImage& image, int text_height) const;

  // Where letters stand on it.
  std::vector<tagRECT> footholds() const;

  // Where letters pass through it.
  const std::vector<tagRECT>& passages() const { return passages_; }

  // What it covers in each row, also where letters hide it.
  std::vector<tagRECT> course() const;

  tagRECT box() const;

 private:
  struct Step {
    int row;
    PixelRun run;
    int lengths;  // of the runs so far, in sum
    double centres;
  };

  // By means, since the edge of a letter may shift a single run.
  void find_course();

  // Rows where a letter lies on one side only are the line's own.
  void settle_crossing(int row, const PixelRun& next);

  template <typename Sum>
  Sum sum_before(Sum Step::*sum, std::size_t end) const {
    return end == 0 ? 0 : steps_[end - 1].*sum;
  }

  // Of the last `span` runs before `end`.
  template <typename Sum>
  double mean(Sum Step::*sum, std::size_t end, std::size_t span) const {
    const std::size_t from = end - std::min(end, span);
    return static_cast<double>(sum_before(sum, end) - sum_before(sum, from)) / static_cast<double>(end - from);
  }

  std::vector<Step> steps_;
  double centre_ = 0;  // in the row `middle_`
  double slope_ = 0;
  int middle_ = 0;
  std::vector<Crossing> crossings_;
  std::vector<tagRECT> footholds_;
  std::vector<tagRECT> passages_;
  std::vector<PixelRun> passed_;  // in the rows since the last run
  int gap_ = 0;
};

// The lines of one direction.
struct Ruling {
  Ruling(const CImage& image, int text_height);

  std::vector<ThinLine> lines;
  CImage ink;
  tagRECT area;
};

// Whether a line may run all the way down the image, but for `margin` rows at either end. This is quicker to tell than
// where all its lines are.
bool may_be_crossed(const CImage& image, int text_height, int margin);

// All images and areas are those of the page itself; the lines of `level` run down its mirror image.
struct ThinLines {
  ThinLines(const CImage& page, int text_height);

  // Of the size of a letter, by the text height.
  bool may_be_letter(const tagRECT& box) const {
    return 2 * box.height() >= text_height && box.height() <= 3 * text_height && box.width() <= 4 * text_height;
  }

  const CImage& page;
  const int text_height;
  Ruling upright;
  Ruling level;
};

tagRECT mirrored(const tagRECT& box);
CImage without(CImage image, const CImage& taken);

}  // namespace zelk
