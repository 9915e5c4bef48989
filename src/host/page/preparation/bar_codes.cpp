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

// A page is searched twice. The first search is for bars down to a pixel in width, the second for those too wide for it.
constexpr int longest_searched_side = 2500;
constexpr int further_reduction = 4;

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
        best = std::max(best, correlation(line.subspan(start, piece), other.subspan(start + step, piece)));
      likenesses.push_back(best);
    }
  }

  static double correlation(std::span<const double> a, std::span<const double> b) {
    const auto mean = [](std::span<const double> values) {
      return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
    };
    const double mean_a = mean(a);
    const double mean_b = mean(b);
    double aa = 1;
    double bb = 1;
    double ab = 0;
    for (std::size_t i = 0; i < a.size(); ++i) {
      aa += (a[i] - mean_a) * (a[i] - mean_a);
      bb += (b[i] - mean_b) * (b[i] - mean_b);
      ab += (a[i] - mean_a) * (b[i] - mean_b);
    }
    return ab / std::sqrt(aa * bb);
  }

  std::optional<StripedArea> area_of(const std::vector<int>& patch) const {
    constexpr int min_bars = 10;
    constexpr double min_length_in_pitches = 2.5;
    constexpr double max_slant = 0.05;
    Slopes sum;
    for (const int cell : patch) sum += cells_[cell];
    const double dx = std::cos(sum.direction());
    const double dy = std::sin(sum.direction());
    double first = 1e9;
    double last = -1e9;
    double top = 1e9;
    double bottom = -1e9;
    StripedArea area;
    for (const int cell : patch) {
      const tagRECT box = tagRECT{0, 0, patch_side, patch_side}.moved(cell % columns_ * patch_side, cell / columns_ * patch_side);
      area.cells.push_back(box);
      area.box = area.cells.size() == 1 ? box : area.box | box;
      const double across = box.centre_x() * dx + box.centre_y() * dy;
      const double along = box.centre_y() * dx - box.centre_x() * dy;
      first = std::min(first, across - patch_side / 2.0);
      last = std::max(last, across + patch_side / 2.0);
      top = std::min(top, along - patch_side / 2.0);
      bottom = std::max(bottom, along + patch_side / 2.0);
    }
    const auto levels_at = [&](double place) {
      const double along = top + place * (bottom - top);
      std::vector<double> levels;
      for (double across = first; across < last; ++across)
        levels.push_back(level_at(across * dx - along * dy, across * dy + along * dx));
      return levels;
    };
    const std::vector<double> middle = levels_at(0.5);
    std::vector<double> likenesses;
    for (const double distance : {-0.3, -0.15, 0.15, 0.3}) {
      const int out_of_step = static_cast<int>(std::lround(max_slant * std::abs(distance) * (bottom - top)));
      append_likenesses(middle, levels_at(0.5 + distance), out_of_step, likenesses);
    }
    if (likenesses.empty()) return std::nullopt;
    std::ranges::nth_element(likenesses, likenesses.begin() + std::ssize(likenesses) / 2);
    area.steadiness = likenesses[likenesses.size() / 2];
    const Profile typical = profile_of(middle);
    area.fill = static_cast<double>(patch.size()) * patch_side * patch_side / ((last - first) * (bottom - top));
    area.bars = static_cast<int>(typical.widths.size() + 1) / 2;
    if (area.bars < min_bars) return std::nullopt;
    const double count = std::ssize(typical.widths);
    const double mean = std::accumulate(typical.widths.begin(), typical.widths.end(), 0.0) / count;
    double squares = 0;
    for (const double width : typical.widths) squares += (width - mean) * (width - mean);
    area.variety = std::sqrt(squares / count) / mean;
    area.pitch = 2 * mean;
    area.widest = *std::ranges::max_element(typical.widths);
    area.dark_share = typical.dark_share;
    area.bar_length = bottom - top;
    if (area.bar_length < min_length_in_pitches * area.pitch) return std::nullopt;
    return area;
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
  constexpr double min_dark_share = 0.32;
  constexpr double max_dark_share = 0.68;
  return area.bars >= min_bars && area.bar_length >= min_length_in_pitches * area.pitch &&
         area.variety >= min_variety && area.steadiness >= min_steadiness && area.dark_share >= min_dark_share &&
         area.dark_share <= max_dark_share;
}

// Wipes whatever lies well inside the stripes, and of the marks on their rim those that are bars. So the bars that
// reach down between the figures go, too, and the figures stay.
void wipe(const StripedArea& area, CImage& grey) {
  constexpr double reach_of_longest_bars = 0.25;
  const int margin = static_cast<int>(std::max(reach_of_longest_bars * area.bar_length, area.widest)) + 2;
  const tagRECT place = area.box.grown(margin, margin) & grey.bounds();
  CImage shades;
  shades.GetImageArea(grey, &place);
  const int radius = static_cast<int>(area.widest / 2) + 2;
  const CImage paper = local_maximum(shades, radius);
  const CImage darkest = local_minimum(shades, radius);

  CImage striped(shades.size(), {}, 1);
  for (const tagRECT& cell : area.cells) {
    const tagRECT box = cell.moved(-place.left, -place.top);
    for (int y = box.top; y < box.bottom; ++y) fill_bits(striped.row(y), box.left, box.right, true);
  }
  CImage core = striped;
  open_by_square(core, 1);
  for (int i = 0; i < area.cells.front().width(); ++i) ImgErosion8(core);

  constexpr int min_contrast = 30;
  CImage ink(shades.size(), {}, 1);
  for (int y = 0; y < shades.height(); ++y) {
    for (int x = 0; x < shades.width(); ++x) {
      const int light = paper.row(y)[x];
      const int dark = darkest.row(y)[x];
      if (light - dark >= min_contrast && 2 * shades.row(y)[x] < light + dark) set_bit(ink.row(y), x);
    }
  }
  struct Share {
    std::int64_t in_stripes = 0;
    bool in_core = false;
  };
  const Components marks(ink);
  std::vector<Share> shares(marks.size());
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) {
      shares[mark].in_stripes += bit_at(striped.row(y), x);
      shares[mark].in_core |= bit_at(core.row(y), x);
    }
  });
  CImage bars(shades.size(), {}, 1);
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (shares[mark].in_core && 2 * shares[mark].in_stripes >= marks[mark].area)
      fill_bits(bars.row(y), run.start, run.end, true);
  });
  const int fringe = 1 + static_cast<int>(area.pitch / 10);
  for (int i = 0; i < fringe; ++i) ImgDilatation8(bars);
  OrImgs(bars, core);
  for (int y = 0; y < shades.height(); ++y) {
    for (int x = 0; x < shades.width(); ++x) {
      if (bit_at(bars.row(y), x)) grey.row(place.top + y)[place.left + x] = paper.row(y)[x];
    }
  }
}

}  // namespace

std::vector<StripedArea> find_striped_areas(const CImage& grey) {
  std::vector<StripedArea> found;
  const int reduction = (std::max(grey.width(), grey.height()) - 1) / longest_searched_side + 1;
  CImage image = reduced(grey, reduction);
  for (int factor = reduction; factor <= reduction * further_reduction; factor *= further_reduction) {
    if (factor > reduction) image = reduced(image, further_reduction);
    for (StripedArea& area : StripeSearch(image).run()) {
      for (tagRECT& cell : area.cells) cell = enlarged(cell, factor);
      area.box = enlarged(area.box, factor);
      for (double* length : {&area.bar_length, &area.pitch, &area.widest}) *length *= factor;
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
  if (getenv("BARS")) for (auto& a : codes) fprintf(stderr, "%s box %d,%d %dx%d bars %d len %.0f pitch %.1f widest %.1f dark %.2f variety %.2f steady %.2f fill %.2f accord? cells %zu\n", is_bar_code(a) ? "CODE" : "no", a.box.left, a.box.top, a.box.width(), a.box.height(), a.bars, a.bar_length, a.pitch, a.widest, a.dark_share, a.variety, a.steadiness, a.fill, a.cells.size());
  std::erase_if(codes, [](const StripedArea& area) { return !is_bar_code(area); });
  for (const StripedArea& code : codes) wipe(code, shades);
  if (is_bilevel && !codes.empty()) page = ImageCutThreshold(grey, 128);
  return !codes.empty();
}

}  // namespace zelk
