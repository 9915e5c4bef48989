// What the steps of the search for small capitals hand to each other. Words go by their index in the region's path.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/word_path.h"

namespace zelk::smallcaps {

// Means are 0 where there was nothing to measure.
struct SMALLCAPS_RECORD {
  int word = 0;
  float cap_height = 0;  // of its font
  float low_mean = 0;    // of its small capitals, or its short digits
  float high_mean = 0;   // of its full capitals, or its tall digits
};

// Of the capitals on one line.
struct CapitalHeights {
  int small = 0;
  std::optional<int> full;
};

struct RegionRecords {
  std::vector<SMALLCAPS_RECORD> words;
  std::vector<SMALLCAPS_RECORD> numbers;
  std::optional<int> last_marked;
  std::optional<CapitalHeights> previous;  // those of the last line that had enough capitals
};

// Of a word, only so many candidates are measured.
inline constexpr int max_measured = 64;
// From this height of small capitals on, the tolerances are tighter.
inline constexpr int large_type_height = 151;

bool heights_agree(double a, double b);
bool is_mark(char16_t ch);
FONT_STAT* font_of(const ChosenWord& chosen);
float font_cap_height(const ChosenWord& chosen);  // 0 without a font

// Marks those of a line's candidate words that prove to be in small capitals.
void smallcaps_decide_words(const PARA_CH& path, std::span<const int> candidates, CapitalHeights heights,
                            RegionRecords& records);
// Marks each letter by the nearer of the two heights. The record lacks the cap height.
SMALLCAPS_RECORD smallcaps_mark_by_height(const PARA_CH& path, int word, CapitalHeights heights);

// The records of the words must be in order.
void smallcaps_run_fonts(const PARA_CH& path, std::span<const SMALLCAPS_RECORD> words);
void smallcaps_number_fonts(const PARA_CH& path, std::span<const SMALLCAPS_RECORD> numbers);

}  // namespace zelk::smallcaps
