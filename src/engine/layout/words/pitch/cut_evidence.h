// Judges the chains of cuts of a region, one segment after another, for or against a fixed pitch.
#pragma once

#include <span>
#include <vector>

#include "engine/layout/words/pitch/cut_chain.h"

namespace zelk {

// The clumps of a line as the judging sees them.
class LineGlyphs {
 public:
  struct Glyph {
    int left;
    int right;
    char16_t reading;  // reject_char if it has none.
    bool confident;

    int centre() const { return (left + right) / 2; }
  };

  explicit LineGlyphs(const CLUMP_LIST& clumps);

  const Glyph* crossed_at(int x) const;  // Null if none is.
  std::span<const Glyph> centred_between(int left, int right) const;

 private:
  std::vector<Glyph> glyphs_;  // By their centres.
};

// A word step leads from the last cut of one segment to the first of the next.
class StepStatistics {
 public:
  void start_line();
  void evaluate_cut_path(const CutChain& chain, const LineGlyphs& glyphs, int pitch, bool fragmented);

  // The share of word steps that no empty cell would explain, with the segments that fit no chain; 0 to 1.
  double short_step_ratio() const;
  double mean_cost() const { return chains_ > 0 ? cost_sum_ / chains_ : unreachable_cost; }
  int on_pitch_steps() const { return on_pitch_steps_; }
  // Grows with the narrow and wide characters that share a pitch.
  double fit_agreement(int segment_searches) const;

 private:
  struct Cells;

  void count_word_step(int step, int pitch);
  void count_agreement(Cells& cells, int step, int pitch);

  // Of the segment before.
  int previous_cut_ = -max_coordinate;
  int previous_cells_ = 0;
  int carried_increment_ = 0;  // What its last cell adds to the agreement if the pitch goes on.
  bool digit_dominated_ = false;

  int normal_word_steps_ = 0;
  int short_word_steps_ = 0;
  int on_pitch_steps_ = 0;
  int rejected_segments_ = 0;
  int agreeing_steps_ = 0;
  int short_steps_ = 0;
  int agreement_sum_ = 0;
  int chains_ = 0;
  double cost_sum_ = 0;
};

}  // namespace zelk
