#include "reader/mending/look_alikes/print_measures.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "host/base/median.h"
#include "host/image/runs.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr float missing = std::numeric_limits<float>::quiet_NaN();

// How dark the pixels of a letter and its surroundings are, from 0 for paper to 1 for ink.
class Darkness {
 public:
  static constexpr int fringe = 2;  // grey, and so not in the letter's box

  Darkness(const LETTER& letter, const CImage* grey, const CImage* bilevel)
      : box_(letter.rect().grown(fringe, fringe)) {
    if ((!grey && !bilevel) || letter.width == 0 || letter.height == 0) return;
    levels_.resize(static_cast<std::size_t>(width()) * height(), paper_of_page);
    if (grey) {
      read_grey(*grey, bilevel);
    } else {
      for_each_ink(*bilevel, [](std::uint8_t& level) { level = 0; });
      set_shades(paper_of_page, 0);
    }
  }

  bool is_known() const { return !levels_.empty(); }
  int width() const { return box_.width(); }
  int height() const { return box_.height(); }
  float at(int x, int y) const { return shades_[levels_[static_cast<std::size_t>(y) * width() + x]]; }

 private:
  static constexpr std::uint8_t paper_of_page = 255;

  std::uint8_t* row(int y) { return &levels_[static_cast<std::size_t>(y - box_.top) * width()]; }

  template <class Visit>
  void for_each_ink(const CImage& bilevel, Visit visit) {
    const tagRECT inside = box_ & bilevel.bounds();
    std::vector<PixelRun> runs;
    for (int y = inside.top; y < inside.bottom; ++y) {
      runs.clear();
      append_runs(bilevel.row(y), inside.left, inside.right, true, runs);
      for (const PixelRun& run : runs)
        for (int x = run.start; x < run.end; ++x) visit(row(y)[x - box_.left]);
    }
  }

  void read_grey(const CImage& grey, const CImage* bilevel) {
    constexpr int min_contrast = 60;
    const tagRECT inside = box_ & grey.bounds();
    for (int y = inside.top; y < inside.bottom; ++y)
      std::copy_n(grey.row(y) + inside.left, inside.width(), row(y) + inside.left - box_.left);
    std::uint8_t darkest = 255;
    std::uint8_t lightest = 0;
    for (const std::uint8_t level : levels_) {
      darkest = std::min(darkest, level);
      lightest = std::max(lightest, level);
    }
    if (lightest - darkest < min_contrast) return levels_.clear();
    std::int64_t balance = 0;  // of the ink's levels against the paper's
    if (bilevel) {
      const int sum = darkest + lightest;
      for (const std::uint8_t level : levels_) balance -= 2 * level - sum;
      for_each_ink(*bilevel, [&](std::uint8_t level) { balance += 2 * (2 * level - sum); });
    }
    balance > 0 ? set_shades(darkest, lightest) : set_shades(lightest, darkest);
  }

  void set_shades(std::uint8_t paper, std::uint8_t ink) {
    for (int level = 0; level < std::ssize(shades_); ++level)
      shades_[level] = static_cast<float>(level - paper) / static_cast<float>(ink - paper);
  }

  tagRECT box_;
  std::vector<std::uint8_t> levels_;
  std::array<float, 256> shades_;  // by level
};

// How many steps it takes to meet ink, where a grey pixel counts in part.
template <class DarknessAt>
float steps_to_ink(int count, DarknessAt darkness_at) {
  float steps = 0;
  float darkest = 0;
  for (int i = 0; i < count && darkest < 1; ++i) {
    darkest = std::max(darkest, darkness_at(i));
    steps += 1 - darkest;
  }
  return steps;
}

float darkest_in_row(const Darkness& darkness, int y) {
  float darkest = 0;
  for (int x = Darkness::fringe; x < darkness.width() - Darkness::fringe; ++x)
    darkest = std::max(darkest, darkness.at(x, y));
  return darkest;
}

float height_by(const Darkness& darkness) {
  const int half = darkness.height() / 2;
  const int last = darkness.height() - 1;
  return darkness.height() - steps_to_ink(half, [&](int i) { return darkest_in_row(darkness, i); }) -
         steps_to_ink(half, [&](int i) { return darkest_in_row(darkness, last - i); });
}

float distance(const PrintShape& a, const PrintShape& b) {
  float difference = 0;
  for (int band = 0; band < PrintShape::bands; ++band) {
    difference += std::abs(a.left[band] - b.left[band]) + std::abs(a.right[band] - b.right[band]) +
                  std::abs(a.ink[band] - b.ink[band]) + std::abs(a.core[band] - b.core[band]) / PrintShape::bands;
  }
  return difference / (3 * PrintShape::bands);
}

// Both with a weight.
PrintShape sum_of(const PrintShape& a, float weight_of_a, const PrintShape& b, float weight_of_b) {
  PrintShape sum{.height = a.height * weight_of_a + b.height * weight_of_b,
                 .width = a.width * weight_of_a + b.width * weight_of_b};
  for (int band = 0; band < PrintShape::bands; ++band) {
    sum.left[band] = a.left[band] * weight_of_a + b.left[band] * weight_of_b;
    sum.right[band] = a.right[band] * weight_of_a + b.right[band] * weight_of_b;
    sum.ink[band] = a.ink[band] * weight_of_a + b.ink[band] * weight_of_b;
    sum.core[band] = a.core[band] * weight_of_a + b.core[band] * weight_of_b;
  }
  return sum;
}

PrintShape mean_of(const PrintShape& sum, int count) { return sum_of(sum, 1.F / count, {}, 0); }

// Where a length lies between two others: 0 at the first and 1 at the second. In type of 10 points, a capital I of
// Times is lower than an l by half a pixel, and one of Helvetica is wider by a third.
float place_between(float length, float first, float second) {
  constexpr float least_difference = 0.15F;  // in pixels
  constexpr float farthest = 3;
  if (!(std::abs(second - first) >= least_difference)) return missing;
  return std::clamp((length - first) / (second - first), -farthest, farthest);
}

bool is_ring(const LETTER& letter) { return LookAlikeViews::readings_of(letter.code).starts_with(u'O'); }

float place_of(char16_t code, std::u16string_view readings) {
  if (code == 0) return missing;
  const std::size_t place = readings.find(latin_twin(code));
  return place == readings.npos ? PrintMeasures::readings : place;
}

}  // namespace

PrintMeasures::PrintMeasures(std::span<const LETTER> letters, const CImage* grey, const CImage* bilevel)
    : letters_(letters), grey_(grey), bilevel_(bilevel) {}

const PrintMeasures::Extents& PrintMeasures::usual_extents(int size) {
  constexpr std::size_t fewest = 2;
  const auto [found, is_new] = usual_.try_emplace(size);
  Extents& extents = found->second;
  if (!is_new) return extents;
  std::array<std::vector<float>, yardsticks> heights;
  std::array<std::vector<float>, yardsticks> widths;
  for (const LETTER& letter : letters_) {
    if (letter.size != size) continue;
    const std::optional<Yardstick> yardstick = yardstick_of(letter.code);
    if (!yardstick) continue;
    const auto i = static_cast<std::size_t>(*yardstick);
    if (const auto height = height_of(letter)) heights[i].push_back(*height);
    widths[i].push_back(letter.width);
  }
  for (std::size_t i = 0; i < yardsticks; ++i)
    if (heights[i].size() >= fewest) extents[i] = Extent{median_of(heights[i]), median_of(widths[i])};
  return extents;
}

std::optional<PrintMeasures::Yardstick> PrintMeasures::yardstick_of(char16_t code) {
  using enum Yardstick;
  if (is_one_of(code, u"ABDEFHKLMNPRTUVXYZАВЕИКМНПРТХΑΒΓΕΗΚΜΝΠΡΤΧ")) return capital;
  if (is_one_of(code, u"bdhk")) return tall_letter;
  if (is_one_of(code, u"aemnrsuvxzаеимнпрсух")) return small_letter;
  return is_one_of(code, u"2345679") ? std::optional(figure) : std::nullopt;
}

PrintMeasures::Font PrintMeasures::font_of(const LETTER& letter, bool in_any_size) {
  return {is_ring(letter), in_any_size ? 0 : letter.size, letter.style.has(LetterStyle::italic),
          letter.style.has(in_any_size ? LetterStyle::fixed_pitch : LetterStyle::bold)};
}

std::optional<float> PrintMeasures::height_of(const LETTER& letter) const {
  if (!grey_) return letter.height;
  const Darkness darkness(letter, grey_, bilevel_);
  return darkness.is_known() ? std::optional(height_by(darkness)) : std::nullopt;
}

const std::optional<PrintShape>& PrintMeasures::shape_of(std::size_t index) {
  const auto [found, is_new] = shapes_.try_emplace(index);
  if (is_new) found->second = measured_shape(letters_[index]);
  return found->second;
}

std::optional<PrintShape> PrintMeasures::measured_shape(const LETTER& letter) const {
  const Darkness darkness(letter, grey_, bilevel_);
  if (!darkness.is_known() || letter.height < PrintShape::bands) return std::nullopt;
  PrintShape shape;
  shape.height = height_by(darkness);
  if (shape.height < 1) return std::nullopt;  // a grey picture may have lost what the one of 1 bit shows
  const int width = darkness.width();
  const int first_of_core = Darkness::fringe + letter.width / 3;
  const int end_of_core = std::max(first_of_core + 1, Darkness::fringe + letter.width - letter.width / 3);
  float middle = 0;
  for (int band = 0; band < PrintShape::bands; ++band) {
    const int first = Darkness::fringe + band * letter.height / PrintShape::bands;
    const int end = Darkness::fringe + (band + 1) * letter.height / PrintShape::bands;
    for (int y = first; y < end; ++y) {
      shape.left[band] += steps_to_ink(width, [&](int i) { return darkness.at(i, y); });
      shape.right[band] += width - steps_to_ink(width, [&](int i) { return darkness.at(width - 1 - i, y); });
      for (int x = 0; x < width; ++x) shape.ink[band] += darkness.at(x, y);
      for (int x = first_of_core; x < end_of_core; ++x)
        shape.core[band] += darkness.at(x, y) / ((end_of_core - first_of_core) * (end - first));
    }
    const float scale = (end - first) * shape.height;
    shape.left[band] /= scale;
    shape.right[band] /= scale;
    shape.ink[band] /= scale;
  }
  for (const int band : {PrintShape::bands / 2 - 1, PrintShape::bands / 2}) {
    middle += (shape.left[band] + shape.right[band]) / 4;
    shape.width += (shape.right[band] - shape.left[band]) * shape.height / 2;
  }
  for (float& left : shape.left) left -= middle;
  for (float& right : shape.right) right -= middle;
  return shape;
}

void PrintMeasures::add_example(std::size_t index, std::size_t reading) {
  const LETTER& letter = letters_[index];
  if (ChrUIsDigit(LookAlikeViews::readings_of(letter.code)[reading])) {
    FigureExamples& figures = figure_examples_[is_ring(letter)];
    ++figures.count;
    figures.look_like_letters += !ChrUIsDigit(letter.clear_reading ? letter.clear_reading : letter.code);
  }
  example_readings_[index] = reading;
}

// A letter of unknown size is compared with those of all sizes.
const PrintMeasures::ExamplesOfFont& PrintMeasures::examples_of(const Font& font) {
  const auto [found, is_new] = examples_.try_emplace(font);
  if (!is_new) return found->second;
  for (const auto& [index, reading] : example_readings_) {
    for (const bool in_any_size : {false, true}) {
      if (font_of(letters_[index], in_any_size) != font) continue;
      const std::optional<PrintShape>& shape = shape_of(index);
      if (!shape) continue;
      Examples& examples = found->second[reading];
      examples.sum = sum_of(examples.sum, 1, *shape, 1);
      ++examples.count;
    }
  }
  return found->second;
}

// The nearest ones of the line.
PrintMeasures::Extents PrintMeasures::extents_nearby(std::size_t index) const {
  constexpr std::ptrdiff_t reach = 12;
  constexpr int most = 3;
  std::array<int, yardsticks> counts{};
  std::array<Extent, yardsticks> sums{};
  const auto count_in = [&](const LETTER& letter) {
    const std::optional<Yardstick> yardstick = yardstick_of(letter.code);
    if (!yardstick || counts[static_cast<std::size_t>(*yardstick)] == most) return;
    ++counts[static_cast<std::size_t>(*yardstick)];
    sums[static_cast<std::size_t>(*yardstick)].height += letter.height;
    sums[static_cast<std::size_t>(*yardstick)].width += letter.width;
  };
  const auto place = static_cast<std::ptrdiff_t>(index);
  bool reaches_left = true;
  bool reaches_right = true;
  for (std::ptrdiff_t step = 1; step <= reach; ++step) {
    reaches_left = reaches_left && place >= step && !letters_[place - step].ends_line();
    reaches_right = reaches_right && place + step < std::ssize(letters_) && !letters_[place + step].ends_line();
    if (reaches_left) count_in(letters_[place - step]);
    if (reaches_right) count_in(letters_[place + step]);
  }
  Extents extents;
  for (std::size_t i = 0; i < yardsticks; ++i)
    if (counts[i] > 0) extents[i] = Extent{sums[i].height / counts[i], sums[i].width / counts[i]};
  return extents;
}

// To the examples of each reading; of each two readings, to which it is nearer; and how much these two differ, if at
// all: many typewriters have no other 1 than their l.
void PrintMeasures::add_likeness(std::size_t index, const std::optional<PrintShape>& shape, bool in_any_size,
                                 std::vector<float>& measures) {
  constexpr int fewest = 2;
  constexpr float least = 0.002F;  // what the same letter may differ by, in heights
  std::array<float, readings> distances;
  std::array<float, readings> heights;
  std::array<std::optional<PrintShape>, readings> means;
  distances.fill(missing);
  heights.fill(missing);
  const ExamplesOfFont& examples = examples_of(font_of(letters_[index], in_any_size));
  const auto own = example_readings_.find(index);
  for (std::size_t i = 0; shape && i < readings; ++i) {
    Examples others = examples[i];
    if (own != example_readings_.end() && own->second == i) {
      others.sum = sum_of(others.sum, 1, *shape, -1);
      --others.count;
    }
    if (others.count < fewest) continue;
    means[i] = mean_of(others.sum, others.count);
    distances[i] = distance(*shape, *means[i]);
    heights[i] = shape->height - means[i]->height;
  }
  measures.insert(measures.end(), distances.begin(), distances.end());
  for (std::size_t i = 0; i < readings; ++i) {
    const std::size_t next = (i + 1) % readings;
    measures.push_back((distances[i] - distances[next]) / (distances[i] + distances[next] + least));
    const bool has_both = means[i] && means[next];
    measures.push_back(has_both ? distance(*means[i], *means[next]) : missing);
    if (in_any_size) continue;
    measures.push_back(has_both ? place_between(shape->height, means[i]->height, means[next]->height) : missing);
    measures.push_back(has_both ? place_between(shape->width, means[i]->width, means[next]->width) : missing);
  }
  if (!in_any_size) measures.insert(measures.end(), heights.begin(), heights.end());
}

std::vector<float> PrintMeasures::of(std::size_t index) {
  const LETTER& letter = letters_[index];
  const std::u16string_view readings_of_kind = LookAlikeViews::readings_of(letter.code);
  const float size = std::max<float>(letter.size, 1);
  const FigureExamples& figures = figure_examples_[is_ring(letter)];
  std::vector<float> measures{
      place_of(letter.code, readings_of_kind),
      place_of(letter.clear_reading, readings_of_kind),
      static_cast<float>(letter.error_estimate()),
      letter.style.has(LetterStyle::fixed_pitch) ? 1.F : 0.F,
      letter.style.has(LetterStyle::serif)        ? 1.F
      : letter.style.has(LetterStyle::sans_serif) ? -1.F
                                                  : 0.F,
      letter.style.has(LetterStyle::italic) ? 1.F : 0.F,
      letter.style.has(LetterStyle::bold) ? 1.F : 0.F,
      size,
      letter.height / size,
      static_cast<float>(letter.width) / std::max<int>(letter.height, 1),
      (letter.bottom() - letter.baseline) / size,
      figures.count > 0 ? static_cast<float>(figures.look_like_letters) / figures.count : missing,
  };
  for (const auto& views : letter.look_alikes.distances)
    for (const std::uint8_t view : views) measures.push_back(view == LookAlikeViews::not_offered ? missing : view);

  // Beside other letters and figures.
  const std::optional<PrintShape>& shape = shape_of(index);
  const float height = shape ? shape->height : letter.height;
  const auto add_extents = [&](const Extents& extents, float own_height) {
    for (const auto& extent : extents) measures.push_back(extent ? (own_height - extent->height) / size : missing);
    for (const auto& extent : extents)
      measures.push_back(extent ? std::log(letter.width / std::max(extent->width, 1.F)) : missing);
  };
  const Extents& usual = usual_extents(letter.size);
  const auto& [capital, tall_letter, small_letter, figure] = usual;
  measures.push_back(capital && tall_letter ? place_between(height, capital->height, tall_letter->height) : missing);
  measures.push_back(capital && figure ? place_between(letter.width, figure->width, capital->width) : missing);
  measures.push_back(capital && figure ? place_between(height, figure->height, capital->height) : missing);
  add_extents(usual, height);
  add_extents(extents_nearby(index), letter.height);

  // A figure stands further from its neighbours than a letter as thin.
  const bool has_left = index > 0 && !letters_[index - 1].is_space();
  const bool has_right = index + 1 < letters_.size() && !letters_[index + 1].is_space();
  measures.push_back(has_left ? (letter.left - letters_[index - 1].right()) / size : missing);
  measures.push_back(has_right ? (letters_[index + 1].left - letter.right()) / size : missing);

  add_likeness(index, shape, false, measures);
  add_likeness(index, shape, true, measures);
  const PrintShape own = shape.value_or(PrintShape{});
  for (int band = 0; band < PrintShape::bands; ++band)
    for (const float value : {own.left[band], own.right[band], own.ink[band], own.core[band]})
      measures.push_back(shape ? value : missing);
  return measures;
}

}  // namespace zelk::reader
