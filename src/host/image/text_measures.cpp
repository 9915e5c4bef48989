#include "host/image/text_measures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

namespace zelk {
namespace {

constexpr int min_mark_size = 3;
constexpr int min_letter_size = 5;
constexpr int band_height = 64;

// Gaps between the letters of a word, in letter heights.
constexpr double letter_gap = 0.5;
constexpr double tight_gap = 0.25;

bool are_alike(const tagRECT& a, const tagRECT& b) {
  const int low = std::min(a.height(), b.height());
  return low >= min_letter_size && std::max(a.height(), b.height()) <= 2 * low;
}

// Alike, and level at their heads or their feet.
bool are_level(const tagRECT& a, const tagRECT& b) {
  const int step = std::min(std::abs(a.top - b.top), std::abs(a.bottom - b.bottom));
  return are_alike(a, b) && step <= std::max(std::min(a.height(), b.height()) / 10, 1);
}

// Calls `visit(left, right)` with the index of each box and of the nearest one to its right that `fits` it.
template <typename Fit, typename Visit>
void for_each_pair(std::span<const tagRECT> boxes, double gap_in_heights, Fit fits, Visit visit) {
  struct Place {
    int left;
    int index;
    auto operator<=>(const Place&) const = default;
  };
  // Boxes are looked at from left to right, so that each search begins where the last one ended.
  struct Band {
    std::span<const Place> from(int left) {
      while (next > 0 && places[next - 1].left >= left) --next;
      while (next < places.size() && places[next].left < left) ++next;
      return std::span(places).subspan(next);
    }

    std::vector<Place> places;
    std::size_t next = 0;
  };
  const auto band_of = [](int y) { return std::max(y, 0) / band_height; };
  std::vector<Band> bands;
  for (int i = 0; i < std::ssize(boxes); ++i) {
    const int band = band_of(boxes[i].centre_y());
    if (band >= std::ssize(bands)) bands.resize(band + 1);
    bands[band].places.push_back({boxes[i].left, i});
  }
  for (Band& band : bands) std::ranges::sort(band.places);

  const auto visit_nearest = [&](int index) {
    const tagRECT& box = boxes[index];
    if (box.height() < min_letter_size || box.height() > 4 * band_height) return;
    int reach = box.right + static_cast<int>(gap_in_heights * box.height());
    std::optional<int> nearest;
    const int last = std::min<int>(band_of(box.bottom), std::ssize(bands) - 1);
    for (int band = band_of(box.top); band <= last; ++band) {
      for (const Place& other : bands[band].from(box.centre_x() + 1)) {
        if (other.left > reach) break;
        const tagRECT& candidate = boxes[other.index];
        const bool level = 3 * box.v_overlap(candidate) >= std::min(box.height(), candidate.height());
        if (!level || !fits(box, candidate)) continue;
        nearest = other.index;
        reach = candidate.left - 1;
      }
    }
    if (nearest) visit(index, *nearest);
  };
  for (const Band& band : bands) {
    for (const Place& place : band.places) visit_nearest(place.index);
  }
}

std::vector<bool> have_neighbours(std::span<const tagRECT> boxes, double gap_in_heights) {
  std::vector<bool> found(boxes.size());
  for_each_pair(boxes, gap_in_heights, are_alike, [&](int left, int right) { found[left] = found[right] = true; });
  return found;
}

int close_pairs(std::span<const tagRECT> boxes) {
  int count = 0;
  for_each_pair(boxes, tight_gap, are_level, [&](int, int) { ++count; });
  return count;
}

template <typename Change>
std::vector<tagRECT> changed(std::span<const tagRECT> boxes, Change change) {
  std::vector<tagRECT> result(boxes.size());
  std::ranges::transform(boxes, result.begin(), change);
  return result;
}

using CountsByHeight = std::map<int, int>;

CountsByHeight count_by_height(std::span<const tagRECT> boxes) {
  CountsByHeight counts;
  for (const tagRECT& box : boxes) ++counts[box.height()];
  return counts;
}

// Letters count by their height, so that debris weighs little.
int height_fractile(const CountsByHeight& counts, double fraction) {
  double remaining = 0;
  for (const auto& [height, count] : counts) remaining += fraction * height * count;
  for (const auto& [height, count] : counts) {
    if ((remaining -= 1.0 * height * count) <= 0) return height;
  }
  return counts.rbegin()->first;
}

// How sharply the letters' feet pile up along lines of a given slope. The page is judged in upright strips, so that
// columns whose lines are out of step do not pull the answer their way.
class BaselineSharpness {
 public:
  BaselineSharpness(std::span<const tagRECT> letters, double text_height)
      : strip_width_(static_cast<int>(strip_in_heights * text_height)) {
    for (const tagRECT& letter : letters) extent_ |= letter;
    for (const tagRECT& letter : letters) {
      const int x = letter.centre_x() - extent_.left;
      feet_.push_back({x / strip_width_, x % strip_width_, letter.bottom - extent_.top});
    }
  }

  double operator()(double slope, double bin_height) const {
    const double margin = std::abs(slope) * strip_width_;
    const auto bins = static_cast<std::size_t>((extent_.height() + 2 * margin) / bin_height) + 2;
    std::vector<float> piles(bins * (extent_.width() / strip_width_ + 1));
    for (const Foot& foot : feet_) {
      const double place = (foot.y + margin - slope * foot.x) / bin_height;
      const auto bin = static_cast<std::size_t>(place);
      const auto share = static_cast<float>(place - static_cast<double>(bin));
      piles[foot.strip * bins + bin] += 1 - share;
      piles[foot.strip * bins + bin + 1] += share;
    }
    // Summing neighbours keeps slope 0, where all feet fall on whole bins, from being favoured.
    double sharpness = 0;
    for (std::size_t i = 2; i < piles.size(); ++i) {
      const double pile = piles[i - 2] + 2 * piles[i - 1] + piles[i];
      sharpness += pile * pile;
    }
    return sharpness;
  }

 private:
  static constexpr double strip_in_heights = 30;

  struct Foot {
    int strip;
    int x;  // in the strip
    int y;
  };

  int strip_width_;
  tagRECT extent_;
  std::vector<Foot> feet_;
};

struct Votes {
  int upright = 0;
  int inverted = 0;

  // In standard deviations of a fair coin; negative for inverted text.
  double certainty() const { return (upright - inverted) / std::sqrt(std::max(upright + inverted, 1)); }
};

// Neighbours more often share their foot than their head, where ascenders outnumber descenders.
Votes ascender_votes(std::span<const tagRECT> marks) {
  Votes votes;
  for_each_pair(marks, letter_gap, are_alike, [&](int left, int right) {
    const int height = std::min(marks[left].height(), marks[right].height());
    const int head_step = std::abs(marks[left].top - marks[right].top);
    const int foot_step = std::abs(marks[left].bottom - marks[right].bottom);
    if (8 * foot_step <= height && 4 * head_step >= height) ++votes.upright;
    if (8 * head_step <= height && 4 * foot_step >= height) ++votes.inverted;
  });
  return votes;
}

bool is_stop_beside(const tagRECT& letter, const tagRECT& mark) {
  return mark.top > letter.centre_y() && 2 * mark.width() <= letter.height();
}

// Stops and commas stand low, right after a word's last letter. So do the dots of inverted text, but inside words.
int trailing_stops(std::span<const tagRECT> marks) {
  std::vector<bool> is_followed(marks.size());
  for_each_pair(marks, letter_gap, are_alike, [&](int left, int) { is_followed[left] = true; });
  int count = 0;
  for_each_pair(marks, letter_gap, is_stop_beside, [&](int left, int) { count += !is_followed[left]; });
  return count;
}

std::vector<tagRECT> turned_right(std::span<const tagRECT> boxes) {
  int height = 0;
  for (const tagRECT& box : boxes) height = std::max(height, box.bottom);
  return changed(boxes, [&](const tagRECT& box) {
    return tagRECT{height - box.bottom, box.left, height - box.top, box.right};
  });
}

// Where hairlines are lost, the loose serifs of т and г are like stops upside down, but no space follows them.
std::vector<tagRECT> without_loose_serifs(std::span<const tagRECT> marks) {
  constexpr double narrowest_space = 0.35;
  std::vector<bool> is_serif(marks.size());
  const auto mirrored = [](const tagRECT& box) { return tagRECT{-box.right, box.top, -box.left, box.bottom}; };
  for_each_pair(changed(marks, mirrored), narrowest_space, is_stop_beside,
                [&](int, int mark) { is_serif[mark] = true; });
  std::vector<tagRECT> kept;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    if (!is_serif[i]) kept.push_back(marks[i]);
  }
  return kept;
}

// Dashes, and the splinters of broken letters, which lie beside taller marks or on top of each other. On a receipt the
// rows of dashes alone can outnumber the letters of any size.
std::vector<bool> are_scraps(std::span<const tagRECT> marks) {
  std::vector<bool> found = have_neighbours(transposed(marks), tight_gap);
  const auto differ = [](const tagRECT& a, const tagRECT& b) {
    return std::max(a.height(), b.height()) > 2 * std::min(a.height(), b.height());
  };
  for_each_pair(marks, letter_gap, differ, [&](int left, int right) {
    found[marks[left].height() < marks[right].height() ? left : right] = true;
  });
  for (std::size_t i = 0; i < marks.size(); ++i) {
    if (marks[i].width() >= 2 * marks[i].height()) found[i] = true;
  }
  return found;
}

double certainty_by_stops(std::span<const tagRECT> marks, Extenders commoner) {
  const std::vector<tagRECT> inverted = turned_right(turned_right(marks));
  if (commoner == Extenders::ascenders) return Votes{trailing_stops(marks), trailing_stops(inverted)}.certainty();
  const Votes votes{trailing_stops(without_loose_serifs(marks)), trailing_stops(without_loose_serifs(inverted))};
  // True stops are nearly all on one side; the splinters that remain are on both.
  const auto [fewer, more] = std::minmax(votes.upright, votes.inverted);
  return more >= 2 * fewer ? votes.certainty() : 0;
}

}  // namespace

std::vector<tagRECT> transposed(std::span<const tagRECT> boxes) {
  return changed(boxes, [](const tagRECT& box) { return box.transposed(); });
}

std::vector<tagRECT> mark_boxes(const Components& components, double enlargement) {
  std::vector<tagRECT> boxes;
  for (const Component& component : components) {
    if (std::max(component.box.width(), component.box.height()) >= min_mark_size * enlargement)
      boxes.push_back(component.box);
  }
  return boxes;
}

std::vector<tagRECT> letter_boxes(std::span<const tagRECT> marks) {
  const std::vector<bool> in_row = have_neighbours(marks, letter_gap);
  const std::vector<bool> in_column = have_neighbours(transposed(marks), tight_gap);
  std::vector<tagRECT> letters;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    if (in_row[i] && !in_column[i]) letters.push_back(marks[i]);
  }
  return letters;
}

std::vector<bool> stand_in_words(std::span<const tagRECT> marks) {
  constexpr int min_chain = 4;
  constexpr double word_gap = 1;
  std::vector<int> next(marks.size(), -1);
  for_each_pair(marks, word_gap, are_level, [&](int left, int right) { next[left] = right; });

  std::vector<bool> in_word(marks.size());
  for (int first = 0; first < std::ssize(marks); ++first) {
    std::array<int, min_chain> chain{first};
    for (int i = 1; i < min_chain; ++i) chain[i] = chain[i - 1] < 0 ? -1 : next[chain[i - 1]];
    if (chain.back() < 0) continue;
    for (const int link : chain) in_word[link] = true;
  }
  return in_word;
}

int letters_in_words(std::span<const tagRECT> marks) {
  return static_cast<int>(std::max(std::ranges::count(stand_in_words(marks), true),
                                   std::ranges::count(stand_in_words(transposed(marks)), true)));
}

std::optional<double> body_text_height(std::span<const tagRECT> marks) {
  constexpr int min_letters = 8;
  constexpr int max_marks_per_letter = 60;
  constexpr double ascender_per_x_height = 1.45;
  // Noise and dithered pictures fall into columns about as often as into rows, which tells how much to discount.
  constexpr int chance_margin = 3;
  CountsByHeight heights = count_by_height(letter_boxes(marks));
  int letters = 0;
  for (const auto& [height, count] : count_by_height(letter_boxes(transposed(marks)))) {
    heights[height] = std::max(heights[height] - chance_margin * count, 0);
  }
  for (const auto& [height, count] : heights) letters += count;
  if (letters < min_letters + std::ssize(marks) / max_marks_per_letter) return std::nullopt;
  // Headings and joined letters inflate the tall end; capitals and figures inflate the x-height.
  return std::min<double>(height_fractile(heights, 0.75), ascender_per_x_height * height_fractile(heights, 0.25));
}

std::optional<double> crop_text_height(std::span<const tagRECT> marks, ImageSize size) {
  constexpr std::size_t max_marks = 40;
  constexpr int tallest_crop_in_heights = 12;
  if (marks.empty() || marks.size() > max_marks) return std::nullopt;
  const bool is_frame_or_ground = std::ranges::count(marks, tagRECT{0, 0, size.width, size.height}) > 0;
  if (is_frame_or_ground) return std::nullopt;
  const int height = height_fractile(count_by_height(marks), 0.75);
  if (height < min_letter_size || size.height > tallest_crop_in_heights * height) return std::nullopt;
  return height;
}

std::optional<double> lone_text_height(std::span<const tagRECT> marks, ImageSize size) {
  constexpr std::size_t max_marks = 40;
  constexpr int longest_sheet_in_heights = 340;  // on a longer one, so small a mark is dust
  constexpr int longest_text_without_rows = 12;
  if (marks.empty() || marks.size() > max_marks) return std::nullopt;
  const std::vector<tagRECT> letters = letter_boxes(marks);
  const int height = height_fractile(count_by_height(letters.empty() ? marks : letters), 0.75);
  if (height < min_letter_size || std::max(size.width, size.height) > longest_sheet_in_heights * height)
    return std::nullopt;
  if (!letters.empty()) return height;
  // The letters touch, or there is but one in a line. Still they stand together, where dust is strewn over its sheet.
  tagRECT text;
  for (const tagRECT& mark : marks) text |= mark;
  if (std::max(text.width(), text.height()) > longest_text_without_rows * height) return std::nullopt;
  return height;
}

std::optional<double> small_print_height(std::span<const tagRECT> marks) {
  constexpr std::size_t min_small_letters = 8;
  constexpr std::size_t letters_per_small_one = 10;
  constexpr std::size_t letters_per_small_one_of_few = 3;  // on a price tag with "1 kg = 4,98 €"
  constexpr double ascender_per_low_letter = 1.3;
  const std::vector<bool> in_word = stand_in_words(marks);
  const std::vector<bool> is_scrap = are_scraps(marks);
  std::vector<int> heights;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    const bool may_be_leader_dot = std::abs(marks[i].width() - marks[i].height()) <= 1;
    if (in_word[i] && !is_scrap[i] && !may_be_leader_dot) heights.push_back(marks[i].height());
  }
  const std::size_t rank = std::max(std::min(min_small_letters, heights.size() / letters_per_small_one_of_few),
                                    heights.size() / letters_per_small_one);
  if (rank >= heights.size()) return std::nullopt;
  std::ranges::nth_element(heights, heights.begin() + rank);
  return ascender_per_low_letter * heights[rank];
}

double text_slope(std::span<const tagRECT> letters) {
  constexpr std::size_t min_letters = 20;
  constexpr double coarse_step = 0.005;
  constexpr int coarse_steps = 54;
  constexpr int fine_steps = 12;
  // Along its lines, a page that leans by a hundredth is at least 1.3 times as sharp as it is along the level. The feet
  // of a label's few lines can also pile up by chance, 1.3 times as sharply along a slope of a tenth.
  constexpr double min_gain_by_slope = 10;
  constexpr double min_prominence = 1.3;
  if (letters.size() < min_letters) return 0;
  const double height = height_fractile(count_by_height(letters), 0.6);
  const BaselineSharpness sharpness(letters, height);

  const auto best_near = [&](double centre, double step, int steps, double bin_height) {
    std::pair best(sharpness(centre, bin_height), centre);
    for (int i = -steps; i <= steps; ++i) {
      const double score = sharpness(centre + i * step, bin_height);
      if (score > best.first) best = {score, centre + i * step};
    }
    return best;
  };
  const double fine_bin = height / 30;
  const double rough_slope = best_near(0, coarse_step, coarse_steps, height / 10).second;
  const auto [score, slope] = best_near(rough_slope, coarse_step / fine_steps, fine_steps, fine_bin);
  const double score_far_off = sharpness(slope + coarse_steps * coarse_step, fine_bin);
  const double min_gain = 1 + min_gain_by_slope * std::abs(slope);
  return score >= min_gain * sharpness(0, fine_bin) && score >= min_prominence * score_far_off ? slope : 0;
}

std::optional<double> steep_slope(std::span<const tagRECT> marks) {
  constexpr std::size_t min_letters = 20;
  constexpr double max_level_share = 0.6;
  constexpr int steps = 100;
  constexpr double min_steep_slope = 0.25;
  constexpr double min_prominence = 1.3;
  std::vector<tagRECT> letters(marks.begin(), marks.end());
  std::erase_if(letters, [](const tagRECT& box) { return std::min(box.width(), box.height()) < min_letter_size; });
  if (letters.size() < min_letters) return std::nullopt;
  // This spares nearly all pages the search.
  if (std::ranges::count(stand_in_words(letters), true) > max_level_share * std::ssize(letters)) return std::nullopt;

  const double height = height_fractile(count_by_height(letters), 0.5);
  const std::vector<tagRECT> sideways = transposed(letters);
  const BaselineSharpness in_rows(letters, height);
  const BaselineSharpness in_columns(sideways, height);
  std::vector<std::pair<double, double>> scores;
  for (int i = -steps; i <= steps; ++i) {
    const double slope = 1.0 * i / steps;
    scores.emplace_back(std::max(in_rows(slope, height / 5), in_columns(-slope, height / 5)), slope);
  }
  std::ranges::sort(scores);
  const auto [best, slope] = scores.back();
  if (std::abs(slope) < min_steep_slope || best < min_prominence * scores[steps].first) return std::nullopt;
  return slope;
}

TurnEvidence turn_evidence(std::span<const tagRECT> marks, Extenders commoner) {
  // A chart may have more letters in its turned labels than in its title.
  constexpr double min_sideways_excess = 2.5;
  const bool sideways = close_pairs(transposed(marks)) > min_sideways_excess * close_pairs(marks);
  const std::vector<tagRECT> level = sideways ? turned_right(marks) : std::vector(marks.begin(), marks.end());

  // A stop is rarely on the wrong side, so a few lines of them will do where nothing else can speak.
  const double stop_weight = commoner == Extenders::either ? 1.5 : 1;
  const int sense = commoner == Extenders::ascenders ? 1 : commoner == Extenders::descenders ? -1 : 0;
  const double by_extenders = sense * ascender_votes(level).certainty();
  const double by_stops = certainty_by_stops(level, commoner);
  // The page may not be in the script that it is said to be in, so the stops have a veto. But in worn type the
  // loose ears of r and g pass for a few inverted stops, which must not overrule a whole page of ascenders.
  const double min_veto = std::max(1.0, std::abs(by_extenders) / 4);
  const bool vetoed = by_extenders * by_stops < 0 && std::abs(by_stops) > min_veto;
  return {sideways, vetoed ? (sideways ? by_stops : 0) : by_extenders + stop_weight * by_stops};
}

std::optional<IMG_ROTATE> turn_by(const TurnEvidence& evidence, double min_certainty) {
  const auto [sideways, certainty] = evidence;
  // Leaving a sideways page alone is certainly wrong, so less evidence will do for it.
  if (std::abs(certainty) < (sideways ? min_certainty / 2 : min_certainty)) return std::nullopt;
  if (sideways) return certainty > 0 ? IMG_ROTATE::right : IMG_ROTATE::left;
  return certainty > 0 ? IMG_ROTATE::none : IMG_ROTATE::down;
}

std::optional<IMG_ROTATE> upright_turn(std::span<const tagRECT> marks, double min_certainty, Extenders commoner) {
  return turn_by(turn_evidence(marks, commoner), min_certainty);
}

std::optional<IMG_ROTATE> ImageOrientDetect(const CImage& image) {
  constexpr double min_certainty = 1.5;
  constexpr std::size_t min_letters = 4;
  const std::vector<tagRECT> marks = mark_boxes(Components(image));
  const std::size_t letters = std::max(letter_boxes(marks).size(), letter_boxes(transposed(marks)).size());
  const bool is_text = letters >= min_letters && 2 * letters >= marks.size();
  return is_text ? upright_turn(marks, min_certainty) : std::nullopt;
}

}  // namespace zelk
