// The slopes of the shades tell stripes from text even where the picture is so blurred that the bars run together. Over
// any patch of a bar code they all point the same way, but the strokes of letters run every way.
#include "host/page/preparation/bar_codes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <optional>
#include <span>
#include <utility>

#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int patch_side = 8;

// The first search is for bars down to a pixel in width. Each further one is for those too wide for the one before.
constexpr int longest_searched_side = 2500;
constexpr int searches = 4;

// Sums of the products of the shades' slopes.
struct Slopes {
  float xx = 0;
  float yy = 0;
  float xy = 0;

  Slopes& operator+=(const Slopes& other) {
    xx += other.xx;
    yy += other.yy;
    xy += other.xy;
    return *this;
  }
  float sum() const { return xx + yy; }
  // 1 where all slopes point the same way or the opposite, 0 where there are as many either way.
  float accord() const { return std::hypot(xx - yy, 2 * xy) / std::max(sum(), 1.0F); }
  double direction() const { return std::atan2(2 * xy, xx - yy) / 2; }
};

ZELK_VECTORISED void add_slopes(const std::uint8_t* row, const std::uint8_t* next, int width, std::int32_t* xx,
                                std::int32_t* yy, std::int32_t* xy) {
  for (int x = 0; x < width; ++x) {
    const int down = next[x + 1] - row[x];
    const int up = row[x + 1] - next[x];
    const int along = down + up;
    const int across = down - up;
    xx[x] += along * along;
    yy[x] += across * across;
    xy[x] += along * across;
  }
}

ZELK_VECTORISED void add_levels(const std::uint8_t* row, int width, std::uint16_t* sums) {
  for (int x = 0; x < width; ++x) sums[x] = static_cast<std::uint16_t>(sums[x] + row[x]);
}

CImage reduced(const CImage& grey, int factor) {
  if (factor == 1) return grey;
  CImage result({grey.width() / factor, grey.height() / factor}, {}, 8);
  std::vector<std::uint16_t> sums(grey.width());
  for (int y = 0; y < result.height(); ++y) {
    std::ranges::fill(sums, 0);
    for (int i = 0; i < factor; ++i) add_levels(grey.row(y * factor + i), grey.width(), sums.data());
    for (int x = 0; x < result.width(); ++x) {
      const int sum = std::accumulate(sums.begin() + x * factor, sums.begin() + (x + 1) * factor, 0);
      result.row(y)[x] = static_cast<std::uint8_t>(sum / (factor * factor));
    }
  }
  return result;
}

class StripeSearch {
 public:
  explicit StripeSearch(const CImage& grey)
      : grey_(grey), columns_((grey.width() - 1) / patch_side), rows_((grey.height() - 1) / patch_side) {
    if (columns_ <= 0 || rows_ <= 0) return;
    measure_cells();
    mark_striped_cells();
    unmark_lone_lines();
  }

  std::vector<StripedArea> run() {
    std::vector<StripedArea> found;
    for (int cell = 0; cell < std::ssize(striped_); ++cell) {
      if (!striped_[cell]) continue;
      const std::vector<int> patch = take_patch(cell);
      if (std::ssize(patch) < min_cells) continue;
      if (std::optional<StripedArea> area = area_of(patch)) found.push_back(std::move(*area));
    }
    return found;
  }

 private:
  static constexpr int min_cells = 12;

  void measure_cells() {
    const int width = columns_ * patch_side;
    cells_.resize(static_cast<std::size_t>(columns_) * rows_);
    std::vector<std::int32_t> xx(width);
    std::vector<std::int32_t> yy(width);
    std::vector<std::int32_t> xy(width);
    const auto sum_of = [](const std::vector<std::int32_t>& sums, int column) {
      return static_cast<float>(
          std::accumulate(sums.begin() + column * patch_side, sums.begin() + (column + 1) * patch_side, 0));
    };
    for (int row = 0; row < rows_; ++row) {
      for (auto* sums : {&xx, &yy, &xy}) std::ranges::fill(*sums, 0);
      for (int y = row * patch_side; y < (row + 1) * patch_side; ++y)
        add_slopes(grey_.row(y), grey_.row(y + 1), width, xx.data(), yy.data(), xy.data());
      for (int column = 0; column < columns_; ++column)
        cells_[row * columns_ + column] = {sum_of(xx, column), sum_of(yy, column), sum_of(xy, column)};
    }
  }

  // The cell's own slopes, and those of the cells round it, which bridge the gaps between wide bars.
  void mark_striped_cells() {
    constexpr float least_slope = 20;  // levels per pixel, on average
    constexpr float least_sum = least_slope * least_slope * patch_side * patch_side;
    constexpr float min_accord = 0.8F;
    around_.resize(cells_.size());
    striped_.resize(cells_.size());
    for (int row = 1; row + 1 < rows_; ++row) {
      for (int column = 1; column + 1 < columns_; ++column) {
        const int cell = row * columns_ + column;
        Slopes& sum = around_[cell];
        for (const int line : {cell - columns_, cell, cell + columns_}) {
          for (int i = line - 1; i <= line + 1; ++i) sum += cells_[i];
        }
        striped_[cell] = sum.sum() >= 9 * least_sum && sum.accord() >= min_accord;
      }
    }
  }

  bool run_alike(int cell, int other) const {
    constexpr double max_bend = 0.2;
    const double bend = std::abs(around_[cell].direction() - around_[other].direction());
    return std::min(bend, M_PI - bend) <= max_bend;
  }

  // A frame beside a bar code would join it to the next one.
  void unmark_lone_lines() {
    constexpr int widest_line = 4;
    std::vector<bool> kept(striped_.size());
    const auto keep_runs = [&](int lines, int length, int line_step, int step, bool upright_bars) {
      for (int line = 0; line < lines; ++line) {
        int start = 0;
        for (int i = 0; i <= length; ++i) {
          const int cell = line * line_step + i * step;
          const bool continues = i < length && striped_[cell] && (around_[cell].xx >= around_[cell].yy) == upright_bars;
          if (continues) continue;
          if (i - start > widest_line) {
            for (int j = start; j < i; ++j) kept[line * line_step + j * step] = true;
          }
          start = i + 1;
        }
      }
    };
    keep_runs(rows_, columns_, columns_, 1, true);
    keep_runs(columns_, rows_, 1, columns_, false);
    striped_ = std::move(kept);
  }

  // The cells that hang together with the first. They are not looked at again.
  std::vector<int> take_patch(int first) {
    std::vector<int> patch{first};
    striped_[first] = false;
    for (std::size_t i = 0; i < patch.size(); ++i) {
      const int cell = patch[i];
      for (const int next : {cell - columns_, cell - 1, cell + 1, cell + columns_}) {
        if (!striped_[next] || !run_alike(cell, next)) continue;
        striped_[next] = false;
        patch.push_back(next);
      }
    }
    return patch;
  }

  double level_at(double x, double y) const {
    const int left = std::clamp(static_cast<int>(x), 0, grey_.width() - 2);
    const int top = std::clamp(static_cast<int>(y), 0, grey_.height() - 2);
    const double right_share = std::clamp(x - left, 0.0, 1.0);
    const double lower_share = std::clamp(y - top, 0.0, 1.0);
    const auto blend = [&](const std::uint8_t* row) {
      return (1 - right_share) * row[left] + right_share * row[left + 1];
    };
    return (1 - lower_share) * blend(grey_.row(top)) + lower_share * blend(grey_.row(top + 1));
  }

  struct Profile {
    std::vector<double> widths;  // of the bars and the gaps between them
    double dark_share = 0;
    double darkest = 0;
    double lightest = 0;
  };

  // Where the shades along a line rise and fall. A narrow bar that is blurred swings less than a wide one.
  static Profile profile_of(const std::vector<double>& levels) {
    constexpr double min_swing = 0.2;
    std::vector<double> sorted = levels;
    std::ranges::sort(sorted);
    const double dark = sorted[sorted.size() / 20];
    const double light = sorted[sorted.size() * 19 / 20];
    const double swing = min_swing * (light - dark);
    Profile profile;
    profile.darkest = dark;
    profile.lightest = light;
    double extreme = levels.front();
    int extreme_at = 0;
    int last_edge = -1;
    bool rising = true;
    for (int i = 0; i < std::ssize(levels); ++i) {
      if (rising ? levels[i] > extreme : levels[i] < extreme) {
        extreme = levels[i];
        extreme_at = i;
      } else if (std::abs(levels[i] - extreme) >= swing) {
        const int edge = (extreme_at + i) / 2;
        if (last_edge >= 0) profile.widths.push_back(edge - last_edge);
        last_edge = edge;
        rising = !rising;
        extreme = levels[i];
        extreme_at = i;
      }
    }
    for (const double level : levels)
      profile.dark_share += std::clamp((light - level) / std::max(light - dark, 1.0), 0.0, 1.0) / std::ssize(levels);
    return profile;
  }

  // How alike short pieces of two lines are, which may be a little out of step.
  static void append_likenesses(std::span<const double> line, std::span<const double> other, int out_of_step,
                                std::vector<double>& likenesses) {
    constexpr int piece = 32;
    for (int start = out_of_step; start + piece + out_of_step <= std::ssize(line); start += piece) {
      double best = -1;
      for (int step = -out_of_step; step <= out_of_step; ++step)
        best = std::max(best, compare(line.subspan(start, piece), other.subspan(start + step, piece)).likeness);
      likenesses.push_back(best);
    }
  }

  struct Comparison {
    double likeness = 0;  // the correlation
    double strength = 0;  // of the second line, as a share of the first one's
  };

  static Comparison compare(std::span<const double> line, std::span<const double> other) {
    const auto mean = [](std::span<const double> values) {
      return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
    };
    const double mean_level = mean(line);
    const double other_mean = mean(other);
    double squares = 1;
    double other_squares = 1;
    double products = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
      squares += (line[i] - mean_level) * (line[i] - mean_level);
      other_squares += (other[i] - other_mean) * (other[i] - other_mean);
      products += (line[i] - mean_level) * (other[i] - other_mean);
    }
    return {products / std::sqrt(squares * other_squares), products / squares};
  }

  std::optional<StripedArea> area_of(const std::vector<int>& patch) const {
    constexpr int min_bars = 10;
    constexpr double min_length_in_pitches = 2.5;
    constexpr double max_slant = 0.05;
    Slopes sum;
    for (const int cell : patch) sum += cells_[cell];
    StripedArea area;
    area.dx = std::cos(sum.direction());
    area.dy = std::sin(sum.direction());
    StripedArea::Reach across{1e9, -1e9};
    StripedArea::Reach along{1e9, -1e9};
    const auto take_in = [](StripedArea::Reach& reach, double place) {
      reach.from = std::min(reach.from, place - patch_side / 2.0);
      reach.to = std::max(reach.to, place + patch_side / 2.0);
    };
    for (const int cell : patch) {
      const int x = cell % columns_ * patch_side + patch_side / 2;
      const int y = cell / columns_ * patch_side + patch_side / 2;
      take_in(across, x * area.dx + y * area.dy);
      take_in(along, y * area.dx - x * area.dy);
    }
    const double middle = (along.from + along.to) / 2;
    const std::vector<double> levels = levels_along(area, across, middle);
    std::vector<double> likenesses;
    for (const double distance : {-0.3, -0.15, 0.15, 0.3}) {
      const int out_of_step = static_cast<int>(std::lround(max_slant * std::abs(distance) * along.length()));
      append_likenesses(levels, levels_along(area, across, middle + distance * along.length()), out_of_step,
                        likenesses);
    }
    if (likenesses.empty()) return std::nullopt;
    std::ranges::nth_element(likenesses, likenesses.begin() + std::ssize(likenesses) / 2);
    area.steadiness = likenesses[likenesses.size() / 2];

    area.bar_length = along.length();
    measure(area, levels);
    if (area.bars < min_bars || area.bar_length < min_length_in_pitches * area.pitch) return std::nullopt;
    outline(area, across, middle);
    StripedArea whole = area;
    measure(whole, levels_along(area, area.across, middle));
    // The rest is judged on the patch itself, which holds nothing but stripes.
    area.widest = std::max(area.widest, whole.widest);
    area.bars = std::max(area.bars, whole.bars);
    return area;
  }

  static void measure(StripedArea& area, const std::vector<double>& levels) {
    const Profile profile = profile_of(levels);
    area.bars = static_cast<int>(profile.widths.size() + 1) / 2;
    if (profile.widths.empty()) return;
    const double count = std::ssize(profile.widths);
    const double mean = std::accumulate(profile.widths.begin(), profile.widths.end(), 0.0) / count;
    double squares = 0;
    for (const double width : profile.widths) squares += (width - mean) * (width - mean);
    area.variety = std::sqrt(squares / count) / mean;
    area.pitch = 2 * mean;
    std::vector<double> sorted = profile.widths;
    std::ranges::sort(sorted);
    area.widest = sorted[sorted.size() * 19 / 20];
    area.dark_share = profile.dark_share;
    area.darkest = profile.darkest;
    area.lightest = profile.lightest;
  }

  std::vector<double> levels_along(const StripedArea& area, const StripedArea::Reach& across, double along) const {
    std::vector<double> levels;
    for (double place = across.from; place < across.to; ++place)
      levels.push_back(level_at(place * area.dx - along * area.dy, place * area.dy + along * area.dx));
    return levels;
  }

  // How far the bars of a strip reach from the middle line. Nothing where the line crosses no edge of a bar.
  std::optional<StripedArea::Reach> reach_of_bars(const StripedArea& area, const StripedArea::Reach& strip,
                                                  double middle) const {
    constexpr double min_swing = 20;
    constexpr double min_likeness = 0.6;
    constexpr double min_strength = 0.5;
    constexpr int longest_flaw = 3;
    const std::vector<double> line = levels_along(area, strip, middle);
    const auto [darkest, lightest] = std::ranges::minmax(line);
    if (lightest - darkest < min_swing) return std::nullopt;
    const auto end_towards = [&](int sense) {
      int last = 0;
      double shift = 0;
      for (int distance = 1; distance <= last + longest_flaw; ++distance) {
        double best = 0;
        double best_shift = shift;
        for (const double step : {0.0, -0.5, 0.5}) {
          const StripedArea::Reach shifted{strip.from + shift + step, strip.to + shift + step};
          std::vector<double> other = levels_along(area, shifted, middle + sense * distance);
          other.resize(line.size(), other.back());
          const auto [likeness, strength] = compare(line, other);
          if (strength >= min_strength && likeness > best + 0.01) {
            best = likeness;
            best_shift = shift + step;
          }
        }
        const double x = strip.from * area.dx - (middle + sense * distance) * area.dy;
        const double y = strip.from * area.dy + (middle + sense * distance) * area.dx;
        if (x < 0 || y < 0 || x >= grey_.width() || y >= grey_.height()) break;
        if (best < min_likeness) continue;
        last = distance;
        shift = best_shift;
      }
      return last;
    };
    return StripedArea::Reach{middle - end_towards(-1), middle + end_towards(1) + 1};
  }

  // Wide bars and gaps leave strips without an end of their own, and bars at either end of the code may lie outside the
  // patch. They are as long as those beside them.
  void outline(StripedArea& area, const StripedArea::Reach& across, double middle) const {
    constexpr int strip_width = 32;
    constexpr double widest_gap = 1.6;  // in those that nearly all bars and gaps keep to
    constexpr double max_difference = 0.15;
    const auto reach_at = [&](int strip) {
      const double from = across.from + strip * strip_width;
      return reach_of_bars(area, {from, from + strip_width}, middle);
    };
    const int count = static_cast<int>(std::ceil(across.length() / strip_width));
    std::vector<std::optional<StripedArea::Reach>> strips;
    for (int strip = 0; strip < count; ++strip) strips.push_back(reach_at(strip));
    std::vector<double> lengths;
    for (const auto& strip : strips) lengths.push_back(strip ? strip->length() : 0);
    std::ranges::nth_element(lengths, lengths.begin() + count / 2);
    const double usual = lengths[count / 2];
    const auto is_usual = [&](const std::optional<StripedArea::Reach>& strip) {
      return strip && std::abs(strip->length() - usual) <= max_difference * usual + 2;
    };
    int before = 0;
    for (int strip = -1, blank = 0; blank < 2; --strip) {
      const auto reach = reach_at(strip);
      blank = is_usual(reach) ? 0 : blank + 1;
      if (blank == 0) before = -strip;
      strips.insert(strips.begin(), reach);
    }
    strips.erase(strips.begin(), strips.end() - count - before);
    std::size_t kept = strips.size();
    for (int strip = count, blank = 0; blank < 2; ++strip) {
      strips.push_back(reach_at(strip));
      blank = is_usual(strips.back()) ? 0 : blank + 1;
      if (blank == 0) kept = strips.size();
    }
    strips.resize(kept);

    const int strip_count = static_cast<int>(strips.size());
    for (auto& strip : strips) {
      if (!is_usual(strip)) strip.reset();
    }
    const std::vector<double> tops = smooth_ends(strips, &StripedArea::Reach::from, middle - usual / 2);
    const std::vector<double> feet = smooth_ends(strips, &StripedArea::Reach::to, middle + usual / 2);
    for (int strip = 0; strip < strip_count; ++strip) area.strips.push_back({tops[strip], feet[strip]});
    area.strip_width = strip_width;
    area.strips_from = across.from - before * strip_width;
    area.bar_length = usual;
    const double palest = palest_bar(levels_along(area, across, middle));
    const double end = area.strips_from + strip_count * strip_width;
    const double centre = (across.from + across.to) / 2;
    const auto last_bar_towards = [&](int sense) {
      double last = centre;
      for (double place = centre; place >= area.strips_from && place < end; place += sense) {
        if (is_in_bar(area, place, palest)) last = place;
        if (std::abs(place - last) > widest_gap * area.widest + 2) break;
      }
      return last;
    };
    area.across = {last_bar_towards(-1) - 1, last_bar_towards(1) + 1};
    area.across.from = std::max(area.across.from, area.strips_from);
    area.across.to = std::min(area.across.to, end);
    set_box(area);
  }

  // Bars that reach down between the figures must not take these along. The ends of all bars lie on a line, which may
  // slope and bend a little.
  static std::vector<double> smooth_ends(const std::vector<std::optional<StripedArea::Reach>>& strips,
                                         double StripedArea::Reach::*end, double fallback) {
    constexpr int slope_distance = 3;
    constexpr int neighbours = 2;
    const int count = static_cast<int>(strips.size());
    const auto median = [](std::vector<double>& values, double otherwise) {
      if (values.empty()) return otherwise;
      std::ranges::sort(values);
      return values[values.size() / 2];
    };
    std::vector<double> slopes;
    for (int i = slope_distance; i < count; ++i) {
      if (strips[i] && strips[i - slope_distance])
        slopes.push_back(((*strips[i]).*end - (*strips[i - slope_distance]).*end) / slope_distance);
    }
    const double slope = median(slopes, 0);
    std::vector<double> result;
    for (int strip = 0; strip < count; ++strip) {
      const int from = std::clamp(strip - neighbours, 0, std::max(count - 2 * neighbours - 1, 0));
      std::vector<double> ends;
      for (int i = from; i < std::min(from + 2 * neighbours + 1, count); ++i) {
        if (strips[i]) ends.push_back((*strips[i]).*end + slope * (strip - i));
      }
      result.push_back(median(ends, fallback));
    }
    return result;
  }

  // Narrow bars that are blurred are no more than grey.
  static double palest_bar(const std::vector<double>& levels) {
    const auto [darkest, lightest] = std::ranges::minmax(levels);
    return 0.35 * darkest + 0.65 * lightest;
  }

  // Whether it is dark all the way along, as beside a code it is not even in lines of text.
  bool is_in_bar(const StripedArea& area, double across, double palest) const {
    constexpr int places = 9;
    constexpr int min_dark = 7;
    constexpr double max_slant = 0.03;
    const StripedArea::Reach& reach =
        area.strips[static_cast<std::size_t>((across - area.strips_from) / area.strip_width)];
    int dark = 0;
    for (int i = 0; i < places; ++i) {
      const double share = (i + 0.5) / places;
      const double along = reach.from + share * reach.length();
      const double tolerance = 1 + max_slant * std::abs(share - 0.5) * reach.length();
      const std::vector<double> near = levels_along(area, {across - tolerance, across + tolerance + 0.5}, along);
      dark += *std::ranges::min_element(near) < palest;
    }
    return dark >= min_dark;
  }

  void set_box(StripedArea& area) const {
    double left = 1e9;
    double top = 1e9;
    double right = -1e9;
    double bottom = -1e9;
    for (std::size_t i = 0; i < area.strips.size(); ++i) {
      const double from = area.strips_from + i * area.strip_width;
      for (const double edge : {from, from + area.strip_width}) {
        const double across = std::clamp(edge, area.across.from, area.across.to);
        for (const double along : {area.strips[i].from, area.strips[i].to}) {
          const double x = across * area.dx - along * area.dy;
          const double y = across * area.dy + along * area.dx;
          left = std::min(left, x);
          right = std::max(right, x);
          top = std::min(top, y);
          bottom = std::max(bottom, y);
        }
      }
    }
    area.box = tagRECT{static_cast<int>(std::floor(left)), static_cast<int>(std::floor(top)),
                       static_cast<int>(std::ceil(right)), static_cast<int>(std::ceil(bottom))} &
               grey_.bounds();
  }

  const CImage& grey_;
  int columns_;
  int rows_;
  std::vector<Slopes> cells_;
  std::vector<Slopes> around_;
  std::vector<bool> striped_;
};

tagRECT enlarged(const tagRECT& box, int factor) {
  return {box.left * factor, box.top * factor, box.right * factor, box.bottom * factor};
}

bool is_bar_code(const StripedArea& area) {
  constexpr int min_bars = 14;
  constexpr double min_length_in_pitches = 3;
  constexpr double min_variety = 0.2;
  constexpr double min_steadiness = 0.8;
  constexpr double min_dark_share = 0.38;
  // Seen from afar, lines of text are stripes too, but pale ones.
  constexpr double palest_bars = 0.55;
  constexpr double max_dark_share = 0.68;
  return area.bars >= min_bars && area.darkest <= palest_bars * area.lightest &&
         area.bar_length >= min_length_in_pitches * area.pitch && area.variety >= min_variety &&
         area.steadiness >= min_steadiness && area.dark_share >= min_dark_share && area.dark_share <= max_dark_share;
}

// Wipes whatever lies well inside the stripes, and of the marks on their rim those that are bars. So the bars that
// reach down between the figures go, too, and the figures stay.
void wipe(const StripedArea& area, CImage& grey) {
  constexpr double reach_of_longest_bars = 0.25;
  const int margin = static_cast<int>(std::max(reach_of_longest_bars * area.bar_length, area.widest)) + 2;
  const tagRECT place = area.box.grown(margin, margin) & grey.bounds();
  CImage shades;
  shades.GetImageArea(grey, &place);
  const int radius = static_cast<int>(1.6 * area.widest) + 3;
  const CImage paper = local_minimum(local_maximum(shades, 2 * radius), 2 * radius);
  const CImage darkest = local_minimum(shades, radius);

  constexpr int min_contrast = 30;
  CImage ink(shades.size(), {}, 1);
  CImage bars(shades.size(), {}, 1);
  for (int y = 0; y < shades.height(); ++y) {
    for (int x = 0; x < shades.width(); ++x) {
      const int light = paper.row(y)[x];
      const int dark = darkest.row(y)[x];
      if (light - dark >= min_contrast && 2 * shades.row(y)[x] < light + dark) set_bit(ink.row(y), x);
      if (area.covers(place.left + x + 0.5, place.top + y + 0.5)) set_bit(bars.row(y), x);
    }
  }
  const Components marks(ink);
  std::vector<std::int64_t> covered(marks.size());
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) covered[mark] += bit_at(bars.row(y), x);
  });
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (2 * covered[mark] >= marks[mark].area) fill_bits(bars.row(y), run.start, run.end, true);
  });
  const int fringe = 1 + static_cast<int>(area.pitch / 10);
  for (int i = 0; i < fringe; ++i) ImgDilatation8(bars);
  for (int y = 0; y < shades.height(); ++y) {
    for (int x = 0; x < shades.width(); ++x) {
      if (bit_at(bars.row(y), x)) grey.row(place.top + y)[place.left + x] = paper.row(y)[x];
    }
  }
}

}  // namespace

bool StripedArea::covers(double x, double y) const {
  const double place = x * dx + y * dy;
  if (place < across.from || place >= across.to) return false;
  const auto& [from, to] = strips[static_cast<std::size_t>((place - strips_from) / strip_width)];
  const double along = y * dx - x * dy;
  return along >= from && along < to;
}

std::vector<StripedArea> find_striped_areas(const CImage& grey) {
  std::vector<StripedArea> found;
  int factor = (std::max(grey.width(), grey.height()) - 1) / longest_searched_side + 1;
  CImage image = reduced(grey, factor);
  for (int search = 0; search < searches; ++search) {
    if (search > 0) {
      image = reduced(image, 2);
      factor *= 2;
    }
    for (StripedArea& area : StripeSearch(image).run()) {
      area.box = enlarged(area.box, factor);
      for (double* length : {&area.bar_length, &area.pitch, &area.widest, &area.strips_from, &area.strip_width,
                             &area.across.from, &area.across.to})
        *length *= factor;
      for (auto& [from, to] : area.strips) {
        from *= factor;
        to *= factor;
      }
      found.push_back(std::move(area));
    }
  }
  return found;
}

bool wipe_bar_codes(CImage& page) {
  const bool is_bilevel = page.bits_per_pixel() == 1;
  CImage grey = is_bilevel ? ImgConvert1to8LUT(page, {255, 0}) : CImage();
  CImage& shades = is_bilevel ? grey : page;
  std::vector<StripedArea> codes = find_striped_areas(shades);
  std::erase_if(codes, [](const StripedArea& area) { return !is_bar_code(area); });
  // The first search to see all its bars sees their ends best.
  const auto is_seen_better = [&](const StripedArea& code) {
    return std::ranges::any_of(
        std::span(std::as_const(codes)).first(&code - codes.data()), [&](const StripedArea& other) {
          return other.bars >= code.bars && code.covers(other.box.centre_x(), other.box.centre_y());
        });
  };
  for (const StripedArea& code : codes) {
    if (!is_seen_better(code)) wipe(code, shades);
  }
  if (is_bilevel && !codes.empty()) page = ImageCutThreshold(grey, 128);
  return !codes.empty();
}

}  // namespace zelk
