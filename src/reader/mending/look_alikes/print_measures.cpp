#include "reader/mending/look_alikes/print_measures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <tuple>
#include <utility>
#include <valarray>

#include "host/base/median.h"
#include "host/base/statistics.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/page/letter_container.h"

namespace zelk::reader {
namespace {

constexpr float missing = std::numeric_limits<float>::quiet_NaN();

constexpr int fringe = 2;  // grey pixels around a letter, which are not in its box

// How dark the pixels of a letter and its fringe are, from 0 for paper to 1 for ink. There are none if that is unknown.
struct Darkness {
  int width = 1;
  std::vector<float> pixels;

  int height() const { return static_cast<int>(pixels.size()) / width; }
  std::span<const float> row(int y) const { return std::span(pixels).subspan(y * width, width); }
};

constexpr int white = 255;

// Row by row, with white beyond the edges of the page.
std::vector<std::uint8_t> levels_in(const tagRECT& box, const CImage* grey, const CImage* bilevel) {
  std::vector<std::uint8_t> levels(box.area(), white);
  const CImage* const image = grey ? grey : bilevel;
  const tagRECT inside = image ? box & image->bounds() : tagRECT{};
  for (int y = inside.top; y < inside.bottom; ++y) {
    const auto row = levels.begin() + (y - box.top) * box.width() + inside.left - box.left;
    if (grey) {
      std::copy_n(grey->row(y) + inside.left, inside.width(), row);
    } else {
      for (int x = 0; x < inside.width(); ++x) row[x] = bit_at(bilevel->row(y), inside.left + x) ? 0 : white;
    }
  }
  return levels;
}

// Going by `both`, the sum of the levels of ink and paper.
bool is_white_on_black(const CImage& bilevel, const tagRECT& box, std::span<const std::uint8_t> levels, int both) {
  int lighter = 0;  // than the middle; paper counts against it
  for (const std::uint8_t level : levels) lighter -= 2 * level - both;
  const tagRECT inside = box & bilevel.bounds();
  for (int y = inside.top; y < inside.bottom; ++y) {
    const std::uint8_t* level = &levels[(y - box.top) * box.width() + inside.left - box.left];
    for (int x = inside.left; x < inside.right; ++x, ++level)
      lighter += bit_at(bilevel.row(y), x) * 2 * (2 * *level - both);
  }
  return lighter > 0;
}

Darkness darkness_of(const LETTER& letter, const CImage* grey, const CImage* bilevel) {
  constexpr int min_contrast = 60;
  if (letter.width == 0 || letter.height == 0) return {};
  const tagRECT box = letter.rect().grown(fringe, fringe);
  const std::vector<std::uint8_t> levels = levels_in(box, grey, bilevel);
  const std::uint8_t least = std::ranges::min(levels);
  const std::uint8_t most = std::ranges::max(levels);
  if (most - least < min_contrast) return {};
  const bool is_inverted = bilevel && is_white_on_black(*bilevel, box, levels, least + most);
  const auto ink = static_cast<float>(is_inverted ? most : least);
  const auto paper = static_cast<float>(is_inverted ? least : most);
  std::array<float, white + 1> darkness;
  for (int level = least; level <= most; ++level) darkness[level] = (static_cast<float>(level) - paper) / (ink - paper);
  std::vector<float> pixels(levels.size());
  std::ranges::transform(levels, pixels.begin(), [&](std::uint8_t level) { return darkness[level]; });
  return {box.width(), std::move(pixels)};
}

// How many steps it takes to meet ink, where a grey pixel counts in part.
float steps_to_ink(auto&& pixels) {
  float steps = 0;
  float darkest = 0;
  for (const float pixel : pixels) {
    darkest = std::max(darkest, pixel);
    steps += 1 - darkest;
  }
  return steps;
}

// In parts of a pixel; 0 if unknown.
float height_by(const Darkness& darkness) {
  std::vector<float> rows;
  for (int y = 0; y < darkness.height(); ++y)
    rows.push_back(std::ranges::max(darkness.row(y).subspan(fringe, darkness.width - 2 * fringe)));
  const auto half = std::views::take(rows.size() / 2);
  return darkness.height() - steps_to_ink(rows | half) - steps_to_ink(rows | std::views::reverse | half);
}

// What a shape holds: the height in pixels, and for each band of it how far the ink reaches to the left and the right
// of the stem's middle, how much of it there is, and how much of the middle third it fills. These are in heights. Last
// comes the width half-way up, again in pixels.
enum ShapeMeasure : std::size_t { height, left, right, ink, core, measures_per_band = core };
constexpr int bands = 8;
constexpr std::size_t stem_width = 1 + bands * measures_per_band;
using PrintShape = std::valarray<float>;

const PrintShape unknown_shape(missing, stem_width + 1);

bool is_known(const PrintShape& shape) { return !std::isnan(shape[height]); }

PrintShape shape_by(const Darkness& darkness) {
  const int letter_height = darkness.height() - 2 * fringe;
  if (letter_height < bands) return unknown_shape;
  PrintShape shape(stem_width + 1);
  shape[height] = height_by(darkness);
  if (shape[height] < 1) return unknown_shape;  // a grey picture may have lost what the one of 1 bit shows
  const int side_width = fringe + (darkness.width - 2 * fringe) / 3;
  const int core_width = darkness.width - 2 * side_width;
  for (int band = 0; band < bands; ++band) {
    float* const of_band = &shape[band * measures_per_band];
    const int first = fringe + band * letter_height / bands;
    const int end = fringe + (band + 1) * letter_height / bands;
    for (int y = first; y < end; ++y) {
      const std::span<const float> row = darkness.row(y);
      of_band[left] += steps_to_ink(row);
      of_band[right] += darkness.width - steps_to_ink(row | std::views::reverse);
      for (const float pixel : row) of_band[ink] += pixel;
      for (const float pixel : row.subspan(side_width, core_width)) of_band[core] += pixel;
    }
    for (const ShapeMeasure length : {left, right, ink}) of_band[length] /= (end - first) * shape[height];
    of_band[core] /= static_cast<float>(core_width * (end - first));
  }
  float middle = 0;
  for (const int band : {bands / 2 - 1, bands / 2}) {
    const float* const of_band = &shape[band * measures_per_band];
    middle += (of_band[left] + of_band[right]) / 4;
    shape[stem_width] += (of_band[right] - of_band[left]) * shape[height] / 2;
  }
  for (const ShapeMeasure side : {left, right})
    shape[std::slice(side, bands, measures_per_band)] -= PrintShape(middle, bands);
  return shape;
}

float distance(const PrintShape& a, const PrintShape& b) {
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

// Letters and figures by which others can be measured: capitals, tall and small letters, and figures.
constexpr std::array<std::u16string_view, 4> yardsticks{u"ABDEFHKLMNPRTUVXYZАВЕИКМНПРТХΑΒΓΕΗΚΜΝΠΡΤΧ", u"bdhk",
                                                        u"aemnrsuvxzаеимнпрсух", u"2345679"};
struct Extent {
  float height = missing;
  float width = missing;
};
using Extents = std::array<Extent, yardsticks.size()>;

// Of a character that can only be read in one way, which shows what others look like. If recognition read it otherwise,
// the rest of the word must tell, too: that of "l942" does, and those of "lo" and "I4" do not.
std::optional<std::size_t> sure_reading(const Doubt& doubt, std::u16string_view text) {
  constexpr float min_odds = 4;  // with 5, a page of few codes had no zero to go by
  constexpr int fewest_like_it = 2;
  const std::size_t reading = likeliest(doubt.by_text);
  const auto is_like_it = [&](char16_t c) {
    return ChrUIsDigit(c) == ChrUIsDigit(doubt.kind[reading]) && look_alikes_of(latin_twin(c)).empty();
  };
  const bool fits =
      reading == doubt.read || std::ranges::count_if(word_around(text, doubt.index), is_like_it) >= fewest_like_it;
  return fits && odds_of(reading, doubt.by_text) >= min_odds ? std::optional(reading) : std::nullopt;
}

class PagePrint {
 public:
  PagePrint(std::span<const LETTER> letters, std::span<const Doubt> doubts, const CImage* grey, const CImage* bilevel)
      : letters_(letters), text_(text_of(letters)), grey_(grey), bilevel_(bilevel) {
    for (const Doubt& doubt : doubts) {
      const std::optional<std::size_t> reading = sure_reading(doubt, text_);
      if (!reading) continue;
      const LETTER& letter = letters_[doubt.index];
      if (ChrUIsDigit(doubt.kind[*reading]))
        lettered_figures_[doubt.kind].add(!ChrUIsDigit(letter.clear_reading ? letter.clear_reading : letter.code));
      const PrintShape shape = shape_of(letter);
      if (!is_known(shape)) continue;
      for (const Font& font : std::set{font_of(doubt, false), font_of(doubt, true)}) {
        Examples& examples = examples_[font][*reading];
        examples.sum += shape;
        ++examples.count;
      }
    }
  }

  std::vector<float> measures_of(const Doubt& doubt) {
    const std::size_t index = doubt.index;
    const LETTER& letter = letters_[index];
    const auto has = [&](LetterStyle style) { return letter.style.has(style) ? 1.F : 0.F; };
    const auto place_of = [&](char16_t code) {
      return code == 0 ? missing : static_cast<float>(std::min(doubt.kind.find(latin_twin(code)), reading_count));
    };
    const float size = std::max<float>(letter.size, 1);
    std::vector<float> measures{
        place_of(letter.code),
        place_of(letter.clear_reading),
        static_cast<float>(letter.error_estimate()),
        has(LetterStyle::fixed_pitch),
        has(LetterStyle::serif) - has(LetterStyle::sans_serif),
        has(LetterStyle::italic),
        has(LetterStyle::bold),
        size,
        letter.height / size,
        static_cast<float>(letter.width) / std::max<int>(letter.height, 1),
        (letter.bottom() - letter.baseline) / size,
        share_of_lettered_figures(doubt),
    };
    for (const auto& views : letter.look_alikes.distances)
      for (const std::uint8_t view : views) measures.push_back(view == LookAlikeViews::not_offered ? missing : view);

    const PrintShape shape = shape_of(letter);
    const float own_height = is_known(shape) ? shape[height] : letter.height;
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

    add_likeness(doubt, shape, false, measures);
    add_likeness(doubt, shape, true, measures);
    measures.insert(measures.end(), &shape[left], &shape[stem_width]);
    return measures;
  }

 private:
  struct Examples {
    PrintShape sum = PrintShape(stem_width + 1);
    float count = 0;
  };
  using Font = std::tuple<std::u16string_view, int, bool, bool>;  // the kind, size and style

  // Letters of unknown size are compared with those of any.
  Font font_of(const Doubt& doubt, bool in_any_size) const {
    const LETTER& letter = letters_[doubt.index];
    in_any_size |= letter.size == 0;
    return {doubt.kind, in_any_size ? 0 : letter.size, letter.style.has(LetterStyle::italic),
            letter.style.has(in_any_size ? LetterStyle::fixed_pitch : LetterStyle::bold)};
  }

  // A typed page without a sure figure does not tell whether its typewriter had a key for it. On the practice sheets,
  // half have none for the 1, and a fifth none for the zero.
  float share_of_lettered_figures(const Doubt& doubt) {
    const float of_typewriters = doubt.kind == strokes ? 0.5F : 0.2F;
    const STAT_1D& lettered_figures = lettered_figures_[doubt.kind];
    if (lettered_figures.count() > 0) return static_cast<float>(lettered_figures.mean());
    return letters_[doubt.index].style.has(LetterStyle::fixed_pitch) ? of_typewriters : missing;
  }

  PrintShape shape_of(const LETTER& letter) const { return shape_by(darkness_of(letter, grey_, bilevel_)); }

  // Parts of a pixel matter, and only the median of many letters shows them.
  const Extents& usual_extents(int size) {
    constexpr std::size_t fewest = 2;
    constexpr std::size_t enough = 100;
    const auto [found, is_new] = usual_.try_emplace(size);
    for (std::size_t i = 0; is_new && i < yardsticks.size(); ++i) {
      std::vector<const LETTER*> alike;
      for (const LETTER& letter : letters_) {
        if (letter.size == size && is_one_of(letter.code, yardsticks[i])) alike.push_back(&letter);
      }
      std::vector<float> heights;
      std::vector<float> widths;
      for (std::size_t at = 0; at < alike.size(); at += alike.size() / enough + 1) {
        const LETTER& letter = *alike[at];
        const float height = grey_ ? height_by(darkness_of(letter, grey_, bilevel_)) : letter.height;
        if (height > 0) heights.push_back(height);
        widths.push_back(letter.width);
      }
      if (heights.size() >= fewest) found->second[i] = {median_of(heights), median_of(widths)};
    }
    return found->second;
  }

  // The nearest ones of the line.
  Extents extents_nearby(std::size_t index) const {
    constexpr std::size_t reach = 12;
    constexpr int most = 3;
    std::size_t start = index;
    while (start > 0 && !letters_[start - 1].ends_line()) --start;
    std::size_t end = index + 1;
    while (end < letters_.size() && !letters_[end].ends_line()) ++end;
    Extents means;
    for (std::size_t i = 0; i < yardsticks.size(); ++i) {
      float count = 0;
      for (std::size_t step = 1; step <= reach; ++step) {
        for (const std::size_t at : {index - step, index + step}) {  // may wrap around
          if (at < start || at >= end || count == most || !is_one_of(letters_[at].code, yardsticks[i])) continue;
          if (count++ == 0) means[i] = {0, 0};
          means[i].height += (letters_[at].height - means[i].height) / count;
          means[i].width += (letters_[at].width - means[i].width) / count;
        }
      }
    }
    return means;
  }

  // To the examples of each reading; of each two readings, to which it is nearer; and how much these two differ, if at
  // all: many typewriters have no other 1 than their l.
  void add_likeness(const Doubt& doubt, const PrintShape& shape, bool in_any_size, std::vector<float>& measures) {
    constexpr float fewest = 2;
    constexpr float least = 0.002F;  // what the same letter may differ by, in heights
    std::array<PrintShape, reading_count> means;
    std::array<float, reading_count> distances;
    for (std::size_t i = 0; i < reading_count; ++i) {
      auto [sum, count] = examples_[font_of(doubt, in_any_size)][i];
      if (sure_reading(doubt, text_) == i) {
        sum -= shape;
        --count;
      }
      means[i] = is_known(shape) && count >= fewest ? PrintShape(sum / count) : unknown_shape;
      distances[i] = distance(shape, means[i]);
      measures.push_back(distances[i]);
    }
    for (std::size_t i = 0; i < reading_count; ++i) {
      const std::size_t next = (i + 1) % reading_count;
      measures.push_back((distances[i] - distances[next]) / (distances[i] + distances[next] + least));
      measures.push_back(distance(means[i], means[next]));
      if (in_any_size) continue;
      for (const std::size_t length : {std::size_t{height}, stem_width})
        measures.push_back(place_between(shape[length], means[i][length], means[next][length]));
    }
    if (in_any_size) return;
    for (const PrintShape& mean : means) measures.push_back(shape[height] - mean[height]);
  }

  std::span<const LETTER> letters_;
  std::u16string text_;
  const CImage* grey_;
  const CImage* bilevel_;
  // The share of each kind's figures that look like letters. Many typewriters have no key for the 1, and some none for
  // the 0: their typists wrote "l942" and "lOO".
  std::map<std::u16string_view, STAT_1D> lettered_figures_;
  std::map<Font, std::array<Examples, reading_count>> examples_;
  std::map<int, Extents> usual_;  // by the letters' size
};

}  // namespace

PrintMeasures print_measures(std::span<const LETTER> letters, std::span<const Doubt> doubts, const CImage* grey,
                             const CImage* bilevel) {
  return [print = PagePrint(letters, doubts, grey, bilevel)](const Doubt& doubt) mutable {
    return print.measures_of(doubt);
  };
}

}  // namespace zelk::reader
