// The head of a comma is not as round as a full stop: where the tail began, at the lower right, some ink remains. It is
// a pixel or two in small print, and differs with the face. So the page's own stops show how the two look: those before
// a small letter are commas, or abbreviations, and those before a capital end sentences.
#include "reader/mending/faded_commas.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

enum class Place {
  amid_sentence,                 // a small letter follows
  amid_sentence_or_abbreviated,  // but behind a figure, a bracket or a word that comes back: "on 5. maja", "3 in. by 4"
  end_of_sentence,
  elsewhere,  // as in "No. 12" and "1.50"
};

struct Shape {
  double lean = 0;    // from -1 to 1: how far the lower part of the ink is to the right of the upper part
  double height = 0;  // in pixels
};

struct Stop {
  std::size_t index;
  Place place;
  Shape shape;
};

std::optional<Shape> shape_of(const LETTER& mark, const CImage& bilevel) {
  constexpr int min_ink = 4;
  if (!bilevel.RectValidate(mark.rect())) return std::nullopt;
  int ink = 0;
  double x_sum = 0, y_sum = 0, xx = 0, yy = 0, xy = 0;
  for (int y = 0; y < mark.height; ++y) {
    for (int x = 0; x < mark.width; ++x) {
      if (bilevel.GetPixel(mark.left + x, mark.top + y) != 1) continue;
      ++ink;
      x_sum += x;
      y_sum += y;
      xx += x * x;
      yy += y * y;
      xy += x * y;
    }
  }
  if (ink < min_ink) return std::nullopt;
  const double spread = std::sqrt((xx - x_sum * x_sum / ink) * (yy - y_sum * y_sum / ink));
  return Shape{spread > 0 ? (xy - x_sum * y_sum / ink) / spread : 0, static_cast<double>(mark.height)};
}

// The first letter or figure of the next word; a space where the zone or the item ends.
char16_t first_of_next_word(std::span<const LETTER> letters, std::size_t stop) {
  constexpr std::u16string_view quotation_marks = u"\"'“”„‘’«»‹›";
  constexpr double min_gap = 0.25;  // in cap heights; a space between words has 0.35 or more
  std::size_t next = stop + 1;
  bool has_space = false;
  for (; next < letters.size(); ++next) {
    if (letters[next].is_space()) {
      has_space = true;
    } else if (!is_one_of(letters[next].code, quotation_marks)) {
      break;
    }
  }
  if (next >= letters.size() || !has_space || letters[next].zone != letters[stop].zone) return u' ';
  // The spaces inside "policy. pdf" are closed up later.
  const bool is_beside = letters[next].left > letters[stop].left;
  if (is_beside && letters[next].left - letters[stop].right() < min_gap * letters[stop].size) return u' ';
  const char16_t second = next + 1 < letters.size() ? letters[next + 1].code : u' ';
  const bool is_item = second == u')' || second == u'.';  // "a) one. b) two."
  return is_item ? u' ' : letters[next].code;
}

Place place_of(std::span<const LETTER> letters, std::size_t stop) {
  const char16_t next = first_of_next_word(letters, stop);
  const char16_t before = letters[stop - 1].code;
  if (!ChrUIsAlpha(before)) return ChrUIsLower(next) ? Place::amid_sentence_or_abbreviated : Place::elsewhere;
  if (stop < 2 || !ChrUIsAlpha(letters[stop - 2].code)) return Place::elsewhere;  // "e. g."
  return ChrUIsLower(next) ? Place::amid_sentence : ChrUIsUpper(next) ? Place::end_of_sentence : Place::elsewhere;
}

std::u16string word_before(std::span<const LETTER> letters, std::size_t stop) {
  std::size_t start = stop;
  while (start > 0 && ChrUIsAlpha(letters[start - 1].code)) --start;
  std::u16string word;
  for (std::size_t index = start; index < stop; ++index) word += letters[index].code;
  return word;
}

// "3 in. by 4 in. thick": an abbreviation comes back on its page, as "said," may do.
void set_repeated_words_apart(std::span<const LETTER> letters, std::vector<Stop>& stops) {
  std::map<std::u16string, std::vector<Stop*>> by_word;
  for (Stop& stop : stops) {
    if (stop.place == Place::amid_sentence) by_word[word_before(letters, stop.index)].push_back(&stop);
  }
  for (const auto& [word, repeated] : by_word) {
    if (repeated.size() < 2) continue;
    for (Stop* stop : repeated) stop->place = Place::amid_sentence_or_abbreviated;
  }
}

std::vector<Stop> stops_of(std::span<const LETTER> letters, const CImage& bilevel) {
  constexpr double max_step = 1.6;  // from the usual height; a heading's stops are higher, and specks lower
  std::vector<Stop> stops;
  std::vector<double> heights;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (letters[index].code != u'.' || letters[index].leader != LeaderKind::none) continue;
    if (index == 0 || letters[index - 1].is_space()) continue;
    if (index + 1 < letters.size() && ChrUIsAlpha(letters[index + 1].code)) continue;  // as in an address
    const auto shape = shape_of(letters[index], bilevel);
    if (!shape) continue;
    stops.push_back({index, place_of(letters, index), *shape});
    heights.push_back(shape->height);
  }
  const double usual = median_of(heights);
  std::erase_if(stops, [&](const Stop& stop) {
    return stop.shape.height > max_step * usual || max_step * stop.shape.height < usual;
  });
  set_repeated_words_apart(letters, stops);
  return stops;
}

// What tells the commas of a page from its full stops.
class Heads {
 public:
  // Nothing where the page has too few stops amid sentences, or they look like its others.
  static std::optional<Heads> learn(std::span<const Stop> stops) {
    constexpr std::size_t min_stops = 3;
    // In standard deviations. Abbreviations differ from the ends of sentences by up to 1.7 in small print, by chance.
    constexpr double min_difference = 1.8;
    // The stops of file names may be larger than the others, but are as round. It is not enough that the ends of
    // sentences lean to the left.
    constexpr double min_lean = 0.13;
    std::array<std::vector<Shape>, 2> kinds;
    for (const Stop& stop : stops) {
      if (stop.place == Place::end_of_sentence) kinds[0].push_back(stop.shape);
      if (stop.place == Place::amid_sentence) kinds[1].push_back(stop.shape);
    }
    if (std::min(kinds[0].size(), kinds[1].size()) < min_stops) return std::nullopt;
    Heads heads;
    heads.stop_ = typical(kinds[0]);
    heads.comma_ = typical(kinds[1]);
    heads.measure_spread(kinds);
    const double lean = heads.comma_.lean - heads.stop_.lean;
    const double height = heads.comma_.height - heads.stop_.height;
    if (std::min(lean, heads.comma_.lean) < min_lean ||
        std::hypot(lean / heads.spread_.lean, height / heads.spread_.height) < min_difference)
      return std::nullopt;
    return heads;
  }

  // The logarithm of how much likelier the shape is for a comma.
  double likeness_to_comma(const Shape& shape) const { return (distance(shape, stop_) - distance(shape, comma_)) / 2; }

 private:
  static Shape typical(std::span<const Shape> shapes) {
    std::vector<double> leans;
    double height = 0;
    for (const Shape& shape : shapes) {
      leans.push_back(shape.lean);
      height += shape.height / shapes.size();
    }
    return {median_of(leans), height};
  }

  void measure_spread(const std::array<std::vector<Shape>, 2>& kinds) {
    constexpr Shape least{0.08, 0.4};
    constexpr Shape most{0.2, 1};  // of one mark, which may be of the other kind
    Shape sum;
    const auto add = [&](const std::vector<Shape>& shapes, const Shape& typical) {
      for (const Shape& shape : shapes) {
        sum.lean += std::pow(std::min(std::abs(shape.lean - typical.lean), most.lean), 2);
        sum.height += std::pow(std::min(std::abs(shape.height - typical.height), most.height), 2);
      }
    };
    add(kinds[0], stop_);
    add(kinds[1], comma_);
    const double count = static_cast<double>(kinds[0].size() + kinds[1].size());
    spread_ = {std::max(std::sqrt(sum.lean / count), least.lean),
               std::max(std::sqrt(sum.height / count), least.height)};
  }

  double distance(const Shape& shape, const Shape& typical) const {
    return std::pow((shape.lean - typical.lean) / spread_.lean, 2) +
           std::pow((shape.height - typical.height) / spread_.height, 2);
  }

  Shape stop_;
  Shape comma_;
  Shape spread_;
};

// Amid a sentence a comma is likelier by far, elsewhere a full stop.
double likeness_needed(Place place) {
  switch (place) {
    case Place::amid_sentence:
      return -2;
    case Place::amid_sentence_or_abbreviated:
      return 1.5;
    default:
      return 5.5;
  }
}

}  // namespace

void restore_faded_commas(CLetterCont& container, const CImage& bilevel) {
  const std::span<LETTER> letters = container.GetText();
  const std::vector<Stop> stops = stops_of(letters, bilevel);
  const std::optional<Heads> heads = Heads::learn(stops);
  if (!heads) return;
  for (const Stop& stop : stops) {
    if (heads->likeness_to_comma(stop.shape) > likeness_needed(stop.place))
      container.read_as(u',', letters[stop.index]);
  }
}

}  // namespace zelk::reader
