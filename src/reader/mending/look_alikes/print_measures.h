// Measures a character that has look-alikes beside the page's other print.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <tuple>
#include <vector>

#include "host/image/image.h"
#include "host/page/letter.h"

namespace zelk::reader {

// How far the ink reaches in each band of a character's height. These lengths are in heights.
struct PrintShape {
  static constexpr int bands = 8;

  // In pixels and parts of them. The width is that half-way up.
  float height = 0;
  float width = 0;
  std::array<float, bands> left{};   // from the middle of the stem
  std::array<float, bands> right{};  // likewise
  std::array<float, bands> ink{};
  std::array<float, bands> core{};  // how dark the middle third is
};

class PrintMeasures {
 public:
  static constexpr std::size_t readings = 3;  // of a character, at the most

  // Either picture may be missing. The grey one shows parts of a pixel. All have to outlive this.
  PrintMeasures(std::span<const LETTER> letters, const CImage* grey, const CImage* bilevel);

  // Notes a character of the page that can only be read in one way. All come before the first question.
  void add_example(std::size_t index, std::size_t reading);
  // What is unknown is no number (NaN). Their count and order are the same for all characters. What they are measured
  // by is measured when it is first needed.
  std::vector<float> of(std::size_t index);

 private:
  // Of letters, by which others can be measured.
  enum class Yardstick { capital, tall_letter, small_letter, figure };
  static constexpr std::size_t yardsticks = 4;
  struct Extent {
    float height = 0;
    float width = 0;
  };
  using Extents = std::array<std::optional<Extent>, yardsticks>;
  using Font = std::tuple<bool, int, bool, bool>;  // whether the readings are rings, then size and style

  struct Examples {
    PrintShape sum;
    int count = 0;
  };
  using ExamplesOfFont = std::array<Examples, readings>;

  static std::optional<Yardstick> yardstick_of(char16_t code);
  static Font font_of(const LETTER& letter, bool in_any_size);
  const Extents& usual_extents(int size);
  std::optional<float> height_of(const LETTER& letter) const;
  const std::optional<PrintShape>& shape_of(std::size_t index);
  std::optional<PrintShape> measured_shape(const LETTER& letter) const;
  const ExamplesOfFont& examples_of(const Font& font);
  Extents extents_nearby(std::size_t index) const;
  void add_likeness(std::size_t index, const std::optional<PrintShape>& shape, bool in_any_size,
                    std::vector<float>& measures);

  std::span<const LETTER> letters_;
  const CImage* grey_;
  const CImage* bilevel_;
  std::map<std::size_t, std::size_t> example_readings_;      // by index
  std::map<std::size_t, std::optional<PrintShape>> shapes_;  // likewise
  std::map<int, Extents> usual_;                             // by the letters' size
  std::map<Font, ExamplesOfFont> examples_;

  // Many typewriters have no key for the 1, and some none for the 0: their typists wrote "l942" and "lOO".
  struct FigureExamples {
    int count = 0;
    int look_like_letters = 0;
  };
  std::array<FigureExamples, 2> figure_examples_;  // strokes and rings
};

}  // namespace zelk::reader
