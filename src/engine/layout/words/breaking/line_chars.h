// What the clumps of a line were read as, and what that says about the gaps between them.
#pragma once

#include <string>

#include "engine/model/model_fwd.h"

namespace zelk {

// Indexed by a clump's place in its line. Outside the line every query answers 0 or false.
class LINE_CHARS {
 public:
  LINE_CHARS(const CLUMP_LIST& clumps, double x_height);

  char16_t operator[](int i) const { return i >= 0 && i < static_cast<int>(codes_.size()) ? codes_[i] : 0; }

  // Punctuation that clings to the word before it, or to the word after it.
  bool closing(int i) const;
  bool opening(int i) const;

  bool in_numeric_context(int i) const;
  // Figures share one width, so the narrow ones leave gaps. These take that back, in x-heights.
  double numeric_kern_after(int i) const;
  double numeric_kern_before(int i) const;

 private:
  std::u16string codes_;
};

}  // namespace zelk
