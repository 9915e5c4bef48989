// Everything about a rendered page but its text.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "training/corpus/degradation.h"
#include "training/corpus/font_catalogue.h"
#include "training/corpus/type_variation.h"

namespace zelk::training {

enum class Picture { none, halftone, photograph };

// Lengths are in pixels unless stated. The defaults give clean black type on a page that just fits it.
struct PageDesign {
  std::string font = "NimbusRoman-Regular";  // see `find_font_file`
  float points = 11;
  int dpi = 300;
  int width = 0;   // 0: one line for each paragraph, and as wide as the longest needs
  int height = 0;  // 0: as high as the text needs, in balanced columns; otherwise text that does not fit is left out
  int margin = 100;
  int columns = 1;
  int gutter = 80;
  float leading = 1.25f;  // from baseline to baseline, in ems like the next three
  float paragraph_gap = 0;
  float indent = 0;
  float tracking = 0;        // added between letters; from about -0.04 on they touch
  float word_space = 1;      // times the font's own
  float sentence_space = 0;  // added after a full stop, in ems like the next two
  float mark_space = 0;      // before ; : ! ? and inside quotes, as in old books
  float tab_width = 6;       // a tab that stands between spaces moves on to the next multiple of this
  bool justified = false;
  bool hyphenated = false;
  FontFeatures features{.ligatures = false};
  std::string emphasis_font{};    // see markup.h; without one, all underscores are printed
  std::string typewriter_font{};  // empty: as the text

  std::u16string title{};    // centred above all columns
  std::string title_font{};  // empty: as the text
  float title_points = 20;
  bool title_rule = false;
  bool column_rules = false;
  Picture picture = Picture::none;  // at the top of the last column

  float skew_degrees = 0;  // positive: lines fall towards the right
  float baseline_jitter = 0;
  float sideways_jitter = 0;  // of each letter, in ems like the next
  float weight_jitter = 0;    // some sorts take more ink than others
  float battered_share = 0;   // of the letters: those that have lost a piece or caught a blot
  TypeVariation variation{};
  Degradation degradation{};
  int specks = 0;
  int smudges = 0;       // swarms of specks
  int debris_lines = 0;  // so many lines at the end hold dirt for letters, like a picture that passes for text
  std::uint64_t seed = 1;

  float em_pixels() const { return points * dpi / 72; }
};

// A page of a book, a journal or a typescript in one of the fonts, from 7 to 16 points. It has no title text yet.
PageDesign random_design(const std::vector<FontEntry>& fonts, Random& random, float severity = 1);

}  // namespace zelk::training
