// The fonts of the page, numbered from 1. Font 0 is "no font": every query answers zero, false or null for it and for
// any other number that has no font.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/choice/class_index.h"
#include "engine/model/font/font_stats.h"

namespace zelk {

class FONT_MGR {
 public:
  struct Heights {
    float x_height = 0;
    float cap_height = 0;
    float descender = 0;
  };

  // Takes the fonts over, in order.
  void setup_font_list(FONT_STAT_LIST& list, const CLASSIND& classes);
  // Gives the font the next number and returns that. Before setup_font_list it is dropped and the answer is 0.
  int add_new_font(std::unique_ptr<FONT_STAT> font);
  void compute_widths();
  void shutdown();
  // Gives each chosen word the font of its first break, and each region its commonest font.
  void setup_word_fonts(const POLY_BASE_ILIST& regions) const;

  int slot_count() const { return static_cast<int>(slots_.size()); }  // the fonts are 1 to slot_count() - 1
  FONT_STAT* nfont_from_index(int font) const { return font > 0 && font < slot_count() ? slots_[font].get() : nullptr; }
  CLASSIND& classes() { return classes_; }

  bool is_font_italic(int font) const;
  bool is_font_fixed_pitch(int font) const;
  int font_boldness(int font) const;   // positive for bold
  int font_serifness(int font) const;  // positive for serifs; 0 if the evidence is thin
  float get_x_height(int font) const;
  Heights get_heights(int font) const;
  FontMeasure get_digit_pitch(int font) const;
  int get_font_by_size(const CLUMP& clump) const;  // the nearest in x-height

  // The font of the same style and nearest size whose spacing is well measured; `font` itself if there is none.
  int similar_font(int font) const;
  // The font's own, or if it has too few samples, the similar font's scaled to it. The first wants ten samples, the
  // others one.
  FontMeasure get_space_size(int font) const;
  FontMeasure get_space_size_adj(int font) const;
  FontMeasure get_kern_size_adj(int font) const;
  FontMeasure get_kern_size(int font) const { return get_kern_size_adj(font); }

  // The width to expect of a character; its mean is 0 if unknown. A word without a font gets the nearest in size.
  FontMeasure ch_width(const CLASS_CH& choice, int font) const;
  FontMeasure ch_width(const CLASS_CH& choice, const WORDGRP* word) const;
  FontMeasure ch_width(int class_index, const WORDGRP* word) const;

  // Every pair of characters whose widths a font knows.
  using WidthPairVisitor = std::function<void(int font, char16_t a, float a_width, char16_t b, float b_width)>;
  void callback_ch_pairs(const WidthPairVisitor& visit) const;

 private:
  const FONT_STAT& stats(int font) const;
  template <class Predicate>
  int nearest_in_size(const CLUMP& clump, Predicate eligible) const;
  FontMeasure spacing(int font, FontMeasure FontSummary::*measure, int min_samples) const;

  CLASSIND classes_;
  std::vector<std::unique_ptr<FONT_STAT>> slots_;
};

extern FONT_MGR font_mgr;

}  // namespace zelk
