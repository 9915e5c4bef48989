// Measures a character that has look-alikes beside the page's other print.
#pragma once

#include <array>
#include <cstddef>
#include <limits>
#include <map>
#include <span>
#include <tuple>
#include <valarray>
#include <vector>

#include "host/image/image.h"
#include "host/page/letter.h"
#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

inline constexpr float missing = std::numeric_limits<float>::quiet_NaN();

// The height and how the ink lies in it; empty if unknown.
using PrintShape = std::valarray<float>;

class PrintMeasures {
 public:
  // Either picture may be missing. The grey one shows parts of a pixel. All have to outlive this.
  PrintMeasures(std::span<const LETTER> letters, const CImage* grey, const CImage* bilevel);

  // Notes a character of the page that can only be read in one way. All come before the first question.
  void add_example(std::size_t index, std::size_t reading);
  // What is unknown is no number (NaN). Their count and order are the same for all characters. What they are measured
  // by is measured when it is first needed.
  std::vector<float> of(std::size_t index);

 private:
  using Font = std::tuple<bool, int, bool, bool>;  // whether the readings are rings, then size and style

  // Of letters and figures by which others can be measured, each kind by itself.
  static constexpr std::size_t yardsticks = 4;
  struct Extent {
    float height = missing;
    float width = missing;
  };
  using Extents = std::array<Extent, yardsticks>;

  struct Examples {
    PrintShape sum;
    int count = 0;
  };
  using ExamplesOfFont = std::array<Examples, most_readings>;

  static Font font_of(const LETTER& letter, bool in_any_size);
  const PrintShape& shape_of(std::size_t index);
  const ExamplesOfFont& examples_of(const LETTER& letter, bool in_any_size);
  const Extents& usual_extents(int size);
  Extents extents_nearby(std::size_t index) const;
  void add_likeness(std::size_t index, bool in_any_size, std::vector<float>& measures);

  std::span<const LETTER> letters_;
  const CImage* grey_;
  const CImage* bilevel_;
  std::map<std::size_t, std::size_t> example_readings_;  // by index
  std::map<std::size_t, PrintShape> shapes_;             // likewise
  std::map<Font, ExamplesOfFont> examples_;
  std::map<int, Extents> usual_;  // by the letters' size

  // Many typewriters have no key for the 1, and some none for the 0: their typists wrote "l942" and "lOO".
  struct FigureExamples {
    int count = 0;
    int look_like_letters = 0;
  };
  std::array<FigureExamples, 2> figure_examples_;  // strokes and rings
};

}  // namespace zelk::reader
