// What the letters around a gap tell about it, whatever the text around them is set in. A word in typewriter type or in
// a wider set face has gaps as wide as the spaces of the line that it stands in.
#pragma once

#include <vector>

#include "engine/model/model_fwd.h"
#include "engine/recognition/core/spacing/spacing_edit.h"

namespace zelk {

class TEXT_LINE;

struct RowLetter {
  double centre = 0;
  int left = 0;
  int right = 0;
  char16_t ch = 0;
  bool before_space = false;  // as far as is known yet
};

// The letters of a line, without its spaces. A gap goes by the place of the letter before it.
class LetterRow {
 public:
  LetterRow(const TEXT_LINE& line, int font);

  // -1 if the two do not follow each other.
  int gap_between(const PlacedChar& left, const PlacedChar& right) const;

  // Whether the two letters stand as far apart as those around them, from centre to centre.
  bool is_in_even_pitch(int gap) const;
  // Whether the gap between two letters, given less what is usual for such a pair, is as narrow as others that are
  // none.
  bool is_like_others_in_word(int gap, double width, double usual_space) const;
  // Whether two figures belong to a code that begins with capitals, as in "CHECK44". In a face with broader figures
  // than the text around it they stand further apart than the text's own.
  bool continues_code(int gap, double usual_space) const;
  // Whether a figure stands nearer than that to the one before or behind the gap, as the 7 of "17" does where a 1 is
  // narrower than other figures.
  bool is_beside_close_figures(int gap, double min_distance) const;
  // Whether a space parts the letter before the gap from a figure before that.
  bool follows_space_behind_figure(int gap, double usual_space) const;
  // Whether the gap is one within an address, as "www.site.org" or "name@site.org", which has no spaces.
  bool is_in_address(int gap, double usual_space) const;

  // Whether a few letters stand among figures or signs, as in "A K 7".
  bool mixes_characters() const;

 private:
  bool has(int gap) const { return gap >= 0 && gap + 1 < static_cast<int>(letters_.size()); }
  double distance(int gap) const { return letters_[gap + 1].centre - letters_[gap].centre; }
  int width(int gap) const { return letters_[gap + 1].left - letters_[gap].right; }
  bool follow_pitch(int gap, int step, double pitch, std::vector<int>& even) const;

  std::vector<RowLetter> letters_;
  double x_height_ = 0;
};

}  // namespace zelk
