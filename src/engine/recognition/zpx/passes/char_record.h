// A character as the ZPX engine is shown it, with the readings that the passes have found.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/recognition/zpx/passes/guess_list.h"
#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

enum class ZpxCharFlag {
  // Compared with the templates already, in a search of that width.
  searched_narrowly = 0,
  searched_widely = 1,
  searched_fully = 2,
  // A prototype of that verdict matched nearly as well as the best character.
  near_lower_verdict = 9,
  near_upper_verdict = 10,
  needs_matching = 12,
  is_new = 15,
  reshaped = 19,
  always_match = 20,
  worth_retrying = 22,
};
using ZpxCharFlags = Flags<ZpxCharFlag>;

struct ZPX_CHAR {
  ZpxBox box;
  ZpxCharFlags flags{};
  ZPX_BITMAP bitmap{};  // of the box; painted from the runs when it is left empty
  std::vector<ZPX_RUN_LIST> run_lists{};
  ZpxGuessList guesses{};
  int expected_weight = 0;  // a reading of another weight loses a sixteenth of its score
  bool no_ligatures = false;
  int stroke_width = 0;

  const ZPX_BITMAP& image();
};

// What a caller that reads whole lines knows beyond the character.
struct ZpxContext {
  struct Line {
    int height = 0;
    int x_height = 0;
    bool is_small_print = false;
  };

  int position = 0;  // where the current word begins
  bool retry = false;
  std::optional<Line> line{};
};

// Page rows.
struct ZpxLines {
  int cap_line = 0;
  int x_line = 0;
  int baseline = 0;
  int descender_line = 0;
};

// The median length of the runs across the character's strokes; 0 without runs.
int zpx_stroke_width(const ZPX_CHAR& character);
// For each row, its first and last black column from the left of the box; nothing for a white row.
std::vector<std::optional<ZpxRowEnds>> zpx_profiles(const ZPX_CHAR& character);

// Whether a word begins in lower case and stays so, up to its end or to a small letter after an "I" that may be an "l".
bool zpx_word_all_in_class(std::span<const ZPX_CHAR> word);

// Adds a reading, or strengthens an equal one. False when the active tables do not allow it.
bool zpx_add_guess(ZPX_CHAR& character, ZPX_GUESS guess);
// Makes one character win over its rival, which must be among the readings.
void zpx_prefer_char(ZPX_CHAR& character, char winner, char rival, ZpxEvidences evidence);

}  // namespace zelk
