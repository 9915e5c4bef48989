// Cuts a line back to a crossing when the piece beyond it is spurious, as when the line search ran on into a word.
#pragma once

#include <vector>

#include "engine/postprocess/lines/crossed_line.h"

namespace zelk {

class LinePostProcessor {
 public:
  // Copies the horizontal and vertical lines of a page that has its bilevel image.
  explicit LinePostProcessor(const CPage& page);

  void Run();
  // The vertical lines from right to left, then the horizontal ones from the bottom up.
  std::vector<RLINE> result() const;

 private:
  struct Lines {
    Lines(const CPage& host_page, LineDirection direction);

    void FindCrossings(const Lines& others);
    void TrimLineEnds();

    DirectedPage page;
    std::vector<CrossedLine> lines;  // ordered across
  };

  Lines horizontal_;
  Lines vertical_;
};

}  // namespace zelk
