#include "reader/mending/stroke_shapes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

// In three scripts. Round letters reach a little further than flat ones.
constexpr std::u16string_view flat_letters = u"hkBDEFHKLMNPRTВЕИКМНПРТΒΓΕΗΚΜΝΠΡΤ";

// In pixels. The capitals of Times are lower by 0.5, and those of Helvetica by 0.05.
constexpr double min_height_gap = 0.3;
constexpr double min_width_gap = 0.12;

constexpr int margin = 3;  // of rows inside a letter that its ends leave alone
constexpr int min_contrast = 60;

bool lies_well_inside(const LETTER& letter, const CImage& grey) {
  return letter.width > 0 && letter.height > 4 * margin && letter.left > 0 && letter.right() < grey.width() &&
         letter.top >= margin && letter.bottom() + margin <= grey.height();
}

// How far the ink goes beyond row `inside` in steps of `direction`, in pixels and parts of them: a row at its end
// counts as far as it is dark. Nothing without a clear end.
std::optional<double> reach_beyond(int inside, int direction, const LETTER& letter, const CImage& grey) {
  constexpr int rows = 2 * margin;
  const auto darkness = [&](int steps) {
    const std::uint8_t* row = grey.row(inside + steps * direction);
    return 255 - *std::min_element(row + letter.left, row + letter.right());
  };
  const int ink = darkness(0);
  const int paper = darkness(rows);
  if (ink - paper < min_contrast) return std::nullopt;
  double reach = 0;
  for (int steps = 1; steps < rows; ++steps)
    reach += std::clamp(static_cast<double>(darkness(steps) - paper) / (ink - paper), 0.0, 1.0);
  return reach;
}

// Nothing where the grey picture does not show it, as in light print on a dark ground.
std::optional<double> height_of(const LETTER& letter, const CImage* grey) {
  if (!grey) return letter.height;
  if (!lies_well_inside(letter, *grey)) return std::nullopt;
  const int first = letter.top + margin;
  const int last = letter.bottom() - 1 - margin;
  const auto above = reach_beyond(first, -1, letter, *grey);
  const auto below = reach_beyond(last, 1, letter, *grey);
  if (!above || !below) return std::nullopt;
  return last - first + 1 + *above + *below;
}

// Less the width of the stem, in the middle half of its height.
std::optional<double> thinness_of(const LETTER& stroke, const CImage* grey) {
  constexpr int fringe = 2;
  if (!grey || !lies_well_inside(stroke, *grey) || stroke.left < fringe || stroke.right() + fringe > grey->width())
    return std::nullopt;
  const int top = stroke.top + stroke.height / 4;
  const int bottom = stroke.bottom() - stroke.height / 4;
  std::uint8_t ink = 255;
  std::uint8_t paper = 0;
  double sum = 0;
  for (int y = top; y < bottom; ++y) {
    for (const std::uint8_t level : std::span(grey->row(y) + stroke.left - fringe, stroke.width + 2 * fringe)) {
      ink = std::min(ink, level);
      paper = std::max(paper, level);
      sum += level;
    }
  }
  if (paper - ink < min_contrast) return std::nullopt;
  return (sum / (bottom - top) - paper * (stroke.width + 2 * fringe)) / (paper - ink);
}

// As the 1 of "12", but not of "11", which may be a numeral.
bool is_in_number(std::span<const LETTER> letters, std::size_t index) {
  bool has_other_figure = false;
  const auto is_figure = [&](const LETTER& letter) {
    has_other_figure = has_other_figure || (ChrUIsDigit(letter.code) && letter.code != u'1');
    return ChrUIsDigit(letter.code);
  };
  std::size_t first = index;
  while (first > 0 && is_figure(letters[first - 1])) --first;
  std::size_t end = index + 1;
  while (end < letters.size() && is_figure(letters[end])) ++end;
  return has_other_figure && (first == 0 || !ChrUIsAlpha(letters[first - 1].code)) &&
         (end == letters.size() || !ChrUIsAlpha(letters[end].code));
}

// Of three letters, and no part of a code.
bool is_in_long_word(std::span<const LETTER> letters, std::size_t index) {
  constexpr std::size_t min_letters = 3;
  std::size_t first = index;
  while (first > 0 && ChrUIsAlNum(letters[first - 1].code)) --first;
  std::size_t end = first;
  while (end < letters.size() && ChrUIsAlpha(letters[end].code)) ++end;
  return end > index && end - first >= min_letters && (end == letters.size() || !ChrUIsDigit(letters[end].code));
}

// Whether a dictionary knows the stroke's word, and only as it was read.
bool is_proven(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  std::size_t first = index;
  while (first > 0 && ChrUIsAlpha(letters[first - 1].code)) --first;
  std::u16string word;
  for (std::size_t i = first; i < letters.size() && ChrUIsAlpha(letters[i].code); ++i) word += letters[i].code;
  if (word.size() == 1 && first > 1 && ChrUIsDigit(letters[first - 2].code)) return false;  // "5 l"
  if (!is_listed(word, languages)) return false;
  word[index - first] = letters[index].code == u'I' ? u'l' : u'I';
  return !is_listed(word, languages);
}

// Where "Ian" was read as the Czech "lan", its stem is just as wide as those of the capitals are. In a fax a third of
// the strokes are like the other kind, which is wear.
void take_out_misread(std::vector<double>& capitals, std::vector<double>& small_letters) {
  constexpr double max_share = 0.33;
  const double capital = median_of(capitals);
  const double small_letter = median_of(small_letters);
  const auto is_capital = [&](double value) { return std::abs(value - capital) < std::abs(value - small_letter); };
  const auto is_small_letter = [&](double value) { return std::abs(value - small_letter) < std::abs(value - capital); };
  if (std::ranges::count_if(capitals, is_small_letter) > max_share * capitals.size() ||
      std::ranges::count_if(small_letters, is_capital) > max_share * small_letters.size())
    return;
  std::erase_if(capitals, is_small_letter);
  std::erase_if(small_letters, is_capital);
}

}  // namespace

double StrokeShapes::Range::distance(double value) const { return std::max({low - value, value - high, 0.0}); }

std::optional<TellingShape> StrokeShapes::Kinds::reading_of(double value, double min_gap) const {
  constexpr double min_share_of_spread = 0.5;  // otherwise the page has several faces of this size
  constexpr double clear_share_of_spread = 3;  // clean print has 10 or more, and a worn book 1 at most
  const double gap = small_letters.low - capitals.high;
  const double spread = std::max(capitals.spread(), small_letters.spread());
  if (gap < std::max(min_gap, min_share_of_spread * spread)) return std::nullopt;
  const bool is_clear = gap >= clear_share_of_spread * spread;
  if (capitals.distance(value) < gap / 3) return TellingShape{u'I', is_clear};
  if (small_letters.distance(value) < gap / 3) return TellingShape{u'l', is_clear};
  return std::nullopt;
}

StrokeShapes::Font StrokeShapes::font_of(const LETTER& letter) {
  return {letter.size, letter.style.has(LetterStyle::italic), letter.style.has(LetterStyle::bold)};
}

std::optional<StrokeShapes::Edges> StrokeShapes::edges_of(const LETTER& stroke) const {
  constexpr int fringe = 1;  // grey, and so not in the letter's box
  const CImage* picture = grey_ ? grey_ : bilevel_;
  if (!picture || stroke.height < bands || stroke.left < fringe || stroke.right() + fringe > picture->width() ||
      stroke.bottom() > picture->height())
    return std::nullopt;
  const int columns = stroke.width + 2 * fringe;
  std::vector<std::uint8_t> levels;
  for (int y = stroke.top; y < stroke.bottom(); ++y) {
    const std::uint8_t* row = picture->row(y);
    for (int x = stroke.left - fringe; x < stroke.right() + fringe; ++x)
      levels.push_back(grey_ ? row[x] : bit_at(row, x) ? 0 : 255);
  }
  const auto [ink, paper] = std::ranges::minmax(levels);
  if (paper - ink < min_contrast) return std::nullopt;
  Edges edges{};
  double middle = 0;
  for (int band = 0; band < bands; ++band) {
    double width = 0;
    double moment = 0;
    const int first = band * stroke.height / bands;
    const int end = (band + 1) * stroke.height / bands;
    for (int i = first * columns; i < end * columns; ++i) {
      const double part = static_cast<double>(paper - levels[i]) / (paper - ink);
      width += part;
      moment += part * (i % columns);
    }
    if (width < 0.5 * (end - first)) return std::nullopt;  // broken, or an i
    const double centre = moment / width;
    width /= end - first;
    edges[2 * band] = centre - width / 2;
    edges[2 * band + 1] = centre + width / 2;
    middle += centre / bands;
  }
  for (double& edge : edges) edge = (edge - middle) / stroke.height;
  return edges;
}

void StrokeShapes::MeanEdges::add(const Edges& edges) {
  std::ranges::transform(sum, edges, sum.begin(), std::plus());
  ++count;
}

bool StrokeShapes::MeanEdges::is_bare_stem() const {
  constexpr double min_serif = 0.03;  // in heights
  if (!is_known()) return true;
  const auto width = [&](int band) { return (sum[2 * band + 1] - sum[2 * band]) / count; };
  return std::max(width(0), width(bands - 1)) < width(bands / 2) + min_serif;
}

double StrokeShapes::MeanEdges::distance(const Edges& edges) const {
  constexpr double distance_if_unknown = 0.012;  // so that only a close likeness to another kind counts
  if (!is_known()) return distance_if_unknown;
  double difference = 0;
  for (std::size_t i = 0; i < edges.size(); ++i) difference += std::abs(sum[i] / count - edges[i]);
  return difference / edges.size();
}

StrokeShapes::Range StrokeShapes::range_of(std::vector<double>& values) {
  constexpr double outliers = 0.03;  // worn letters, and the few from other faces
  const auto fractile = [&](double share) {
    const auto place = values.begin() + std::lround(share * (values.size() - 1));
    std::ranges::nth_element(values, place);
    return *place;
  };
  return {fractile(outliers), fractile(1 - outliers)};
}

StrokeShapes::StrokeShapes(std::span<const LETTER> letters, const LanguageSet& languages, const CImage* grey,
                           const CImage* bilevel)
    : grey_(grey), bilevel_(bilevel) {
  struct Values {
    std::vector<double> capitals;
    std::vector<double> small_letters;
  };
  std::map<int, Values> heights;
  std::map<int, Values> thinness;
  std::map<int, Values> stroke_heights;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const LETTER& letter = letters[index];
    const bool is_one = letter.code == u'1';
    if (is_one ? is_in_number(letters, index) && !is_typed_l(letter)  // unlike the "l2" of a listing
               : (letter.code == u'I' || letter.code == u'l') && is_in_long_word(letters, index) &&
                     is_proven(letters, index, languages)) {
      OwnPrint& print = own_print_[font_of(letter)];
      MeanEdges& kind = is_one ? print.ones : letter.code == u'I' ? print.capitals : print.small_letters;
      if (const auto edges = edges_of(letter)) kind.add(*edges);
    }
    if (letter.style.has(LetterStyle::fixed_pitch)) continue;
    const bool is_capital = ChrUIsUpper(letter.code);
    const auto list_in = [&](std::map<int, Values>& values) -> std::vector<double>& {
      return is_capital ? values[letter.size].capitals : values[letter.size].small_letters;
    };
    if (letter.code == u'I' || letter.code == u'l') {
      if (!is_proven(letters, index, languages)) continue;
      if (const auto measured = thinness_of(letter, grey)) list_in(thinness).push_back(*measured);
      // Not those that stand alone: the l of a price list may have been read as I all down its column.
      const bool stands_alone = (index == 0 || !ChrUIsAlpha(letters[index - 1].code)) &&
                                (index + 1 == letters.size() || !ChrUIsAlpha(letters[index + 1].code));
      if (const auto height = height_of(letter, grey); height && !stands_alone)
        list_in(stroke_heights).push_back(*height);
    } else if (is_one_of(letter.code, flat_letters)) {  // which are no strokes that may be misread
      if (const auto height = height_of(letter, grey)) list_in(heights).push_back(*height);
    }
  }
  const std::size_t min_letters = grey ? 3 : 6;
  const auto learn = [&](std::map<int, Values>& found, KindsBySize& kinds) {
    for (auto& [size, values] : found) {
      if (std::min(values.capitals.size(), values.small_letters.size()) >= min_letters)
        kinds[size] = {range_of(values.capitals), range_of(values.small_letters)};
    }
  };
  for (auto& [size, strokes] : thinness) take_out_misread(strokes.capitals, strokes.small_letters);
  learn(heights, heights_);
  learn(thinness, thinness_);
  // In Ovo and Philosopher an I is as high as an l, though the other capitals are lower.
  std::erase_if(heights_, [&](const auto& kinds_of_size) {
    const auto& [size, kinds] = kinds_of_size;
    const std::vector<double>& capitals = stroke_heights[size].capitals;
    const auto is_low = [&](double height) {
      return kinds.capitals.distance(height) < kinds.small_letters.distance(height);
    };
    return !capitals.empty() && std::ranges::none_of(capitals, is_low);
  });
}

std::optional<TellingShape> StrokeShapes::reading_of(const LETTER& stroke) const {
  const auto reading_by = [&](const KindsBySize& kinds, std::optional<double> value, double min_gap) {
    const auto font = kinds.find(stroke.size);
    return value && font != kinds.end() ? font->second.reading_of(*value, min_gap) : std::nullopt;
  };
  if (const auto reading = reading_by(heights_, height_of(stroke, grey_), min_height_gap)) return reading;
  return reading_by(thinness_, thinness_of(stroke, grey_), min_width_gap);
}

std::u16string_view StrokeShapes::own_print_of(const LETTER& stroke) const {
  // Strokes of one kind differ by up to 0.009 in sound print, and the kinds by 0.013 or more, unless they are alike.
  constexpr double max_distance = 0.009;
  constexpr double min_ratio = 2;
  constexpr double min_gap = 0.002;
  constexpr double min_distance_of_letter = 0.02;  // where recognition saw one, too
  const auto is_much_nearer = [](double distance, double other) {
    return distance <= max_distance && other >= min_ratio * distance && other - distance >= min_gap;
  };
  const auto font = own_print_.find(font_of(stroke));
  if (font == own_print_.end()) return {};
  const auto& [ones, capitals, small_letters] = font->second;
  // A page may have no other numbers than the "1l" and "l2" of its listings.
  if (!ones.is_known() && !is_typed_l(stroke)) return {};
  const std::optional<Edges> edges = edges_of(stroke);
  if (!edges) return {};
  const double one = ones.distance(*edges);
  const double capital = capitals.distance(*edges);
  const double small_letter = small_letters.distance(*edges);
  const double letter = std::min(capital, small_letter);
  if (is_much_nearer(one, letter)) return u"1";
  const double as_read = stroke.code == u'I' ? capital : small_letter;
  const bool is_letter =
      is_much_nearer(letter, one) || (stroke.code != u'1' && one > std::max(min_distance_of_letter, as_read));
  if (!is_letter) return {};
  // In faces without serifs an I and an l hardly differ but in height.
  const bool tells_letters = capitals.is_known() && !small_letters.is_bare_stem();
  if (!stroke.style.has(LetterStyle::fixed_pitch) && !tells_letters) return u"Ili";
  return is_much_nearer(small_letter, capital) ? u"l" : is_much_nearer(capital, small_letter) ? u"I" : u"Ili";
}

bool is_typed_l(const LETTER& stroke) {
  return stroke.style.has(LetterStyle::fixed_pitch) && stroke.clear_reading == u'l';
}

}  // namespace zelk::reader
