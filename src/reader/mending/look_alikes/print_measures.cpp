#include "reader/mending/look_alikes/print_measures.h"

#include <algorithm>
#include <cmath>

#include "host/base/median.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

// How dark the pixels of a letter and its surroundings are, from 0 for paper to 1 for ink.
class Darkness {
 public:
  static constexpr int fringe = 2;  // grey, and so not in the letter's box

  Darkness(const LETTER& letter, const CImage* grey, const CImage* bilevel)
      : box_(letter.rect().grown(fringe, fringe)) {
    constexpr int paper_of_page = 255;
    constexpr float min_contrast = 60;
    if ((!grey && !bilevel) || letter.width == 0 || letter.height == 0) return;
    int excess = 0;   // of ink over paper in the picture of 1 bit
    float light = 0;  // that of the ink less that of the paper
    for (int y = box_.top; y < box_.bottom; ++y) {
      for (int x = box_.left; x < box_.right; ++x) {
        const bool is_ink = bilevel && bilevel->GetPixel(x, y) == 1;
        const int level = grey ? grey->GetPixel(x, y) : is_ink ? 0 : paper_of_page;
        levels_.push_back(static_cast<float>(level < 0 ? paper_of_page : level));
        excess += is_ink ? 1 : -1;
        light += is_ink ? levels_.back() : -levels_.back();
      }
    }
    const auto [darkest, lightest] = std::ranges::minmax(levels_);
    if (lightest - darkest < min_contrast) {
      levels_.clear();
      return;
    }
    const bool is_white_on_black = bilevel && 2 * light > (darkest + lightest) * static_cast<float>(excess);
    const float paper = is_white_on_black ? darkest : lightest;
    const float ink = is_white_on_black ? lightest : darkest;
    for (float& level : levels_) level = (level - paper) / (ink - paper);
  }

  bool is_known() const { return !levels_.empty(); }
  int width() const { return box_.width(); }
  int height() const { return box_.height(); }
  float at(int x, int y) const { return levels_[static_cast<std::size_t>(y) * width() + x]; }

 private:
  tagRECT box_;
  std::vector<float> levels_;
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

float height_by(const Darkness& darkness) {
  const int last = darkness.height() - 1;
  const auto darkest_in_row = [&](int y) {
    float darkest = 0;
    for (int x = Darkness::fringe; x < darkness.width() - Darkness::fringe; ++x)
      darkest = std::max(darkest, darkness.at(x, y));
    return darkest;
  };
  if (!darkness.is_known()) return 0;
  return darkness.height() - steps_to_ink(darkness.height() / 2, darkest_in_row) -
         steps_to_ink(darkness.height() / 2, [&](int i) { return darkest_in_row(last - i); });
}

// What a shape holds: the height in pixels, and for each band of it how far the ink reaches to the left and the right
// of the stem's middle, how much of it there is, and how much of the middle third it fills. These are in heights. Last
// comes the width half-way up, again in pixels.
enum ShapeMeasure : std::size_t { height, left, right, ink, core, measures_per_band = core };
constexpr int bands = 8;
constexpr std::size_t stem_width = 1 + bands * measures_per_band;

PrintShape shape_by(const Darkness& darkness) {
  const int letter_width = darkness.width() - 2 * Darkness::fringe;
  const int letter_height = darkness.height() - 2 * Darkness::fringe;
  if (!darkness.is_known() || letter_height < bands) return {};
  PrintShape shape(stem_width + 1);
  shape[height] = height_by(darkness);
  if (shape[height] < 1) return {};  // a grey picture may have lost what the one of 1 bit shows
  const int width = darkness.width();
  const int first_of_core = Darkness::fringe + letter_width / 3;
  const int end_of_core = std::max(first_of_core + 1, Darkness::fringe + letter_width - letter_width / 3);
  for (int band = 0; band < bands; ++band) {
    float* const of_band = &shape[band * measures_per_band];
    const int first = Darkness::fringe + band * letter_height / bands;
    const int end = Darkness::fringe + (band + 1) * letter_height / bands;
    for (int y = first; y < end; ++y) {
      of_band[left] += steps_to_ink(width, [&](int i) { return darkness.at(i, y); });
      of_band[right] += width - steps_to_ink(width, [&](int i) { return darkness.at(width - 1 - i, y); });
      for (int x = 0; x < width; ++x) of_band[ink] += darkness.at(x, y);
      for (int x = first_of_core; x < end_of_core; ++x) of_band[core] += darkness.at(x, y);
    }
    for (const ShapeMeasure length : {left, right, ink}) of_band[length] /= (end - first) * shape[height];
    of_band[core] /= static_cast<float>((end_of_core - first_of_core) * (end - first));
  }
  float middle = 0;
  for (const int band : {bands / 2 - 1, bands / 2}) {
    const float* const of_band = &shape[band * measures_per_band];
    middle += (of_band[left] + of_band[right]) / 4;
    shape[stem_width] += (of_band[right] - of_band[left]) * shape[height] / 2;
  }
  for (int band = 0; band < bands; ++band)
    for (const ShapeMeasure side : {left, right}) shape[band * measures_per_band + side] -= middle;
  return shape;
}

float distance(const PrintShape& a, const PrintShape& b) {
  if (a.size() == 0 || b.size() == 0) return missing;
  PrintShape difference = std::abs(a - b);
  difference[height] = difference[stem_width] = 0;
  difference[std::slice(core, bands, measures_per_band)] /= PrintShape(bands, bands);
  return difference.sum() / (3 * bands);
}

// Where a length lies between two others: 0 at the first and 1 at the second. In type of 10 points, a capital I of
// Times is lower than an l by half a pixel, and one of Helvetica is wider by a third.
float place_between(float length, float first, float second) {
  constexpr float least_difference = 0.15F;  // in pixels
  constexpr float farthest = 3;
  if (!(std::abs(second - first) >= least_difference)) return missing;
  return std::clamp((length - first) / (second - first), -farthest, farthest);
}

// Of letters and figures by which others can be measured: capitals, tall and small letters, and figures.
constexpr std::array<std::u16string_view, 4> yardstick_codes{u"ABDEFHKLMNPRTUVXYZАВЕИКМНПРТХΑΒΓΕΗΚΜΝΠΡΤΧ", u"bdhk",
                                                             u"aemnrsuvxzаеимнпрсух", u"2345679"};

std::size_t yardstick_of(char16_t code) {
  return std::ranges::find_if(yardstick_codes, [&](std::u16string_view codes) { return is_one_of(code, codes); }) -
         yardstick_codes.begin();
}

bool is_ring(const LETTER& letter) { return LookAlikeViews::readings_of(letter.code).starts_with(u'O'); }

}  // namespace

PrintMeasures::PrintMeasures(std::span<const LETTER> letters, const CImage* grey, const CImage* bilevel)
    : letters_(letters), grey_(grey), bilevel_(bilevel) {}

PrintMeasures::Font PrintMeasures::font_of(const LETTER& letter, bool in_any_size) {
  return {is_ring(letter), in_any_size ? 0 : letter.size, letter.style.has(LetterStyle::italic),
          letter.style.has(in_any_size ? LetterStyle::fixed_pitch : LetterStyle::bold)};
}

const PrintShape& PrintMeasures::shape_of(std::size_t index) {
  const auto [found, is_new] = shapes_.try_emplace(index);
  if (is_new) found->second = shape_by(Darkness(letters_[index], grey_, bilevel_));
  return found->second;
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

const PrintMeasures::ExamplesOfFont& PrintMeasures::examples_of(const LETTER& letter, bool in_any_size) {
  const Font font = font_of(letter, in_any_size);
  const auto [found, is_new] = examples_.try_emplace(font);
  if (!is_new) return found->second;
  for (const auto& [index, reading] : example_readings_) {
    if (font_of(letters_[index], in_any_size) != font || shape_of(index).size() == 0) continue;
    Examples& examples = found->second[reading];
    examples.sum = examples.count++ == 0 ? shape_of(index) : examples.sum + shape_of(index);
  }
  return found->second;
}

// Parts of a pixel matter, and only the median of many letters shows them.
const PrintMeasures::Extents& PrintMeasures::usual_extents(int size) {
  constexpr std::size_t fewest = 2;
  const auto [found, is_new] = usual_.try_emplace(size);
  if (!is_new) return found->second;
  std::array<std::vector<float>, yardsticks> heights;
  std::array<std::vector<float>, yardsticks> widths;
  for (const LETTER& letter : letters_) {
    const std::size_t yardstick = yardstick_of(letter.code);
    if (letter.size != size || yardstick == yardsticks) continue;
    const float height = grey_ ? height_by(Darkness(letter, grey_, bilevel_)) : letter.height;
    if (height > 0) heights[yardstick].push_back(height);
    widths[yardstick].push_back(letter.width);
  }
  for (std::size_t i = 0; i < yardsticks; ++i)
    if (heights[i].size() >= fewest) found->second[i] = {median_of(heights[i]), median_of(widths[i])};
  return found->second;
}

// The nearest ones of the line.
PrintMeasures::Extents PrintMeasures::extents_nearby(std::size_t index) const {
  constexpr std::ptrdiff_t reach = 12;
  constexpr int most = 3;
  Extents means;
  std::array<int, yardsticks> counts{};
  const auto count_in = [&](const LETTER& letter) {
    const std::size_t yardstick = yardstick_of(letter.code);
    if (yardstick == yardsticks || counts[yardstick] == most) return;
    const auto [height, width] = counts[yardstick] > 0 ? means[yardstick] : Extent{0, 0};
    const auto count = static_cast<float>(++counts[yardstick]);
    means[yardstick] = {height + (letter.height - height) / count, width + (letter.width - width) / count};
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
  return means;
}

// To the examples of each reading; of each two readings, to which it is nearer; and how much these two differ, if at
// all: many typewriters have no other 1 than their l.
void PrintMeasures::add_likeness(std::size_t index, bool in_any_size, std::vector<float>& measures) {
  constexpr int fewest = 2;
  constexpr float least = 0.002F;  // what the same letter may differ by, in heights
  const PrintShape& shape = shape_of(index);
  const ExamplesOfFont& examples = examples_of(letters_[index], in_any_size);
  const auto own = example_readings_.find(index);
  std::array<PrintShape, most_readings> means;
  std::array<float, most_readings> distances;
  for (std::size_t i = 0; i < most_readings; ++i) {
    const bool is_example = own != example_readings_.end() && own->second == i;
    const int others = examples[i].count - is_example;
    if (shape.size() > 0 && others >= fewest) {
      means[i] = examples[i].sum;
      if (is_example) means[i] -= shape;
      means[i] /= static_cast<float>(others);
    }
    distances[i] = distance(shape, means[i]);
    measures.push_back(distances[i]);
  }
  for (std::size_t i = 0; i < most_readings; ++i) {
    const std::size_t next = (i + 1) % most_readings;
    measures.push_back((distances[i] - distances[next]) / (distances[i] + distances[next] + least));
    measures.push_back(distance(means[i], means[next]));
    if (in_any_size) continue;
    const bool has_both = means[i].size() > 0 && means[next].size() > 0;
    for (const std::size_t length : {std::size_t{height}, stem_width})
      measures.push_back(has_both ? place_between(shape[length], means[i][length], means[next][length]) : missing);
  }
  if (in_any_size) return;
  for (const PrintShape& mean : means) measures.push_back(mean.size() > 0 ? shape[height] - mean[height] : missing);
}

std::vector<float> PrintMeasures::of(std::size_t index) {
  const LETTER& letter = letters_[index];
  const auto place_of = [&](char16_t code) {
    const std::size_t place = LookAlikeViews::readings_of(letter.code).find(latin_twin(code));
    return code == 0 ? missing : static_cast<float>(std::min(place, most_readings));
  };
  const float size = std::max<float>(letter.size, 1);
  const FigureExamples& figures = figure_examples_[is_ring(letter)];
  std::vector<float> measures{
      place_of(letter.code),
      place_of(letter.clear_reading),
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

  const PrintShape& shape = shape_of(index);
  const float own_height = shape.size() > 0 ? shape[height] : letter.height;
  const Extents& usual = usual_extents(letter.size);
  const auto& [capital, tall_letter, small_letter, figure] = usual;
  measures.push_back(place_between(own_height, capital.height, tall_letter.height));
  measures.push_back(place_between(letter.width, figure.width, capital.width));
  measures.push_back(place_between(own_height, figure.height, capital.height));
  for (const auto& [extents, height] : {std::pair(usual, own_height), {extents_nearby(index), letter.height}}) {
    for (const Extent& extent : extents) measures.push_back((height - extent.height) / size);
    for (const Extent& extent : extents) measures.push_back(std::log(letter.width / extent.width));
  }

  // A figure stands further from its neighbours than a letter as thin.
  const bool has_left = index > 0 && !letters_[index - 1].is_space();
  const bool has_right = index + 1 < letters_.size() && !letters_[index + 1].is_space();
  measures.push_back(has_left ? (letter.left - letters_[index - 1].right()) / size : missing);
  measures.push_back(has_right ? (letters_[index + 1].left - letter.right()) / size : missing);

  add_likeness(index, false, measures);
  add_likeness(index, true, measures);
  for (std::size_t i = left; i < stem_width; ++i) measures.push_back(shape.size() > 0 ? shape[i] : missing);
  return measures;
}

}  // namespace zelk::reader
