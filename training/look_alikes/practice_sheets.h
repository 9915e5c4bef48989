// Pages on which the judge of look-alikes practises: all faces and sizes, clean and worn, and mixed as in real papers.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "training/langpack/practice_pages.h"
#include "training/look_alikes/practice_text.h"

namespace zelk::training {

struct PracticeSheet {
  PracticePage page;
  std::string set;  // what kind of paper it is, and its face
};

class PracticeSheets {
 public:
  // With `held_out`, in the faces that no classifier was trained on. Throws when a text or a font is not installed.
  explicit PracticeSheets(bool held_out);

  // The same seed gives the same sheet.
  PracticeSheet sheet(std::uint64_t seed) const;

 private:
  std::vector<FontEntry> fonts_;
  std::vector<FontEntry> receipt_fonts_;
  PracticeText text_;
};

}  // namespace zelk::training
