// The ways of telling a gap between words from a gap between letters. Each text line gets the one that suits its print.
#pragma once

#include <memory>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/breaking/line_chars.h"

namespace zelk {

// Scratch space that the lines of a region use in turn.
using GAP_SAMPLE_BUFFER = std::vector<double>;

// The mean gaps of a region within and between words, in pixels. 0 where they cannot be told apart.
struct REGION_GAPS {
  // While the clumps are still in the lines.
  explicit REGION_GAPS(const POLY_REGN& region);

  double kern_gap = 0;
  double word_space = 0;
};

// The measures of a line whose clumps are still in its BK_LINE.
struct LINE_GAP_INFO {
  LINE_GAP_INFO(const POLY_REGN& region, const TEXT_LINE& line, const REGION_GAPS& usual, GAP_SAMPLE_BUFFER& samples);

  const POLY_REGN& region;
  const BK_LINE& bk_line;
  GAP_SAMPLE_BUFFER& samples;
  double x_height;    // Always positive.
  double kern_gap;    // The typical gap within a word, in pixels...
  double kern_ratio;  // ...and in x-heights.
  bool fixed_pitch;
  bool few_cuts;  // The pitch fits only a small part of the line.
  int pitch;
  double split_share;  // Of the region's characters, those that touched and were cut apart.
};

class LINE_STRATEGY {
 public:
  virtual ~LINE_STRATEGY() = default;

  // The indexes are the clumps' places in the line. Ask for the gaps from left to right.
  virtual CLUMP_SPACE gap_class(int left_index, const CLUMP& left, int right_index, const CLUMP& right) = 0;
};

class GIVEN_STRATEGY : public LINE_STRATEGY {
 public:
  explicit GIVEN_STRATEGY(CLUMP_SPACE given) : given_(given) {}
  CLUMP_SPACE gap_class(int, const CLUMP&, int, const CLUMP&) override { return given_; }

 private:
  CLUMP_SPACE given_;
};

// Goes by the width of the gap alone.
class LIMIT_STRATEGY : public LINE_STRATEGY {
 public:
  CLUMP_SPACE gap_class(int left_index, const CLUMP& left, int right_index, const CLUMP& right) override;

 protected:
  CLUMP_SPACE class_of_width(int gap) const;

  // The least widths of a possible, a probable and a definite space, in pixels.
  double limit0 = 0;
  double limit1 = 0;
  double limit2 = 0;
};

// A pitch cut splits a gap, so that the empty sides of two narrow characters' cells do not add up to a space.
class FIXED_PITCH_STRATEGY : public LIMIT_STRATEGY {
 public:
  explicit FIXED_PITCH_STRATEGY(const LINE_GAP_INFO& info);
  CLUMP_SPACE gap_class(int left_index, const CLUMP& left, int right_index, const CLUMP& right) override;

 private:
  bool is_space_of_other_face(const CLUMP& left, const CLUMP& right, double step, int gap) const;

  int pitch_;
  FP_CHOP_LIST::const_iterator cut_;
};

// Measures gaps against the height of the line's letters and digits.
class MEDIAN_HEIGHT_STRATEGY : public LIMIT_STRATEGY {
 public:
  explicit MEDIAN_HEIGHT_STRATEGY(const LINE_GAP_INFO& info);
};

// For proportional text: measures gaps against the line's own, and allows for the characters on either side.
class KERN_GAP_STRATEGY : public LINE_STRATEGY {
 public:
  explicit KERN_GAP_STRATEGY(const LINE_GAP_INFO& info);
  CLUMP_SPACE gap_class(int left_index, const CLUMP& left, int right_index, const CLUMP& right) override;

 private:
  double shape_adjustment(int left_index, const CLUMP& left, int right_index, const CLUMP& right) const;

  double x_height_;
  LINE_CHARS chars;
  // The least widths of a possible and of a surer space, in x-heights.
  double limit0;
  double limit1;
};

std::unique_ptr<LINE_STRATEGY> choose_line_strategy(const LINE_GAP_INFO& info);

}  // namespace zelk
