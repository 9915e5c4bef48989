// Half of a square or stacked code is dark, and the edges of a square one fit a grid of equal cells. Print between
// heavy rules can be as dark, but its letters fit no such grid, or, if they are made of cells too, gaps run between
// their lines.
#include "host/page/preparation/cell_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/preparation/sample.h"
#include "host/page/preparation/stacked_codes.h"

namespace zelk {
namespace {

constexpr double min_dark = 0.45;
constexpr double max_dark = 0.65;

constexpr int tile_side = 8;

struct Tile {
  std::uint8_t lightest = 0;
  std::uint8_t darkest = 255;
};

ZELK_VECTORISED void widen_ranges(const std::uint8_t* row, int width, std::uint8_t* lightest, std::uint8_t* darkest) {
  for (int x = 0; x < width; ++x) {
    lightest[x] = std::max(lightest[x], row[x]);
    darkest[x] = std::min(darkest[x], row[x]);
  }
}

ZELK_VECTORISED void count_dark(const std::uint8_t* row, const std::uint8_t* middle, int width, std::uint8_t* counts) {
  for (int x = 0; x < width; ++x) counts[x] = static_cast<std::uint8_t>(counts[x] + (row[x] < middle[x]));
}

// How much of a place is darker or lighter than the middle of the range round it. What has no contrast is neither.
struct Ink {
  int dark = 0;
  int light = 0;

  Ink& operator+=(const Ink& other) {
    dark += other.dark;
    light += other.light;
    return *this;
  }
  Ink& operator-=(const Ink& other) {
    dark -= other.dark;
    light -= other.light;
    return *this;
  }
};

struct DenseArea {
  tagRECT box;
  std::vector<tagRECT> patches;

  // A code fills half of its box even if it leans. The woven ground of a slide leaves threads all over the page, which
  // would take long to search.
  bool is_sparse() const {
    constexpr int max_boxes = 10;
    return max_boxes * std::ssize(patches) * patches.front().area() < box.area();
  }
};

// Finds the places where about half the sample is dark.
class DenseAreas {
 public:
  explicit DenseAreas(const CImage& shades) : columns_(shades.width() / tile_side), rows_(shades.height() / tile_side) {
    if (columns_ < smallest_side || rows_ < smallest_side) return;
    measure_ranges(shades);
    count_ink(shades);
    dense_.resize(ink_.size());
    mark(5, 5);
    mark(12, 2);  // a stacked code may be as low as a line of text
  }

  std::vector<DenseArea> areas() {
    std::vector<DenseArea> found;
    for (int patch = 0; patch < std::ssize(dense_); ++patch) {
      if (dense_[patch]) found.push_back(take_area(patch));
    }
    return found;
  }

 private:
  static constexpr int smallest_side = 5;

  void measure_ranges(const CImage& shades) {
    patches_.resize(static_cast<std::size_t>(columns_) * rows_);
    const int width = columns_ * tile_side;
    std::vector<std::uint8_t> lightest(width);
    std::vector<std::uint8_t> darkest(width);
    for (int row = 0; row < rows_; ++row) {
      std::ranges::fill(lightest, 0);
      std::ranges::fill(darkest, 255);
      for (int y = row * tile_side; y < (row + 1) * tile_side; ++y)
        widen_ranges(shades.row(y), width, lightest.data(), darkest.data());
      for (int column = 0; column < columns_; ++column) {
        const int start = column * tile_side;
        patches_[row * columns_ + column] = {
            *std::max_element(lightest.begin() + start, lightest.begin() + start + tile_side),
            *std::min_element(darkest.begin() + start, darkest.begin() + start + tile_side)};
      }
    }
  }

  // Of each patch, the pixels that are darker than the middle of the range round it.
  void count_ink(const CImage& shades) {
    constexpr int min_contrast = 60;
    ink_.resize(patches_.size());
    const int width = columns_ * tile_side;
    std::vector<std::uint8_t> middle(width);
    std::vector<std::uint8_t> counts(width);
    for (int row = 0; row < rows_; ++row) {
      for (int column = 0; column < columns_; ++column) {
        Tile around;
        for (int r = std::max(row - 1, 0); r < std::min(row + 2, rows_); ++r) {
          for (int c = std::max(column - 1, 0); c < std::min(column + 2, columns_); ++c) {
            around.lightest = std::max(around.lightest, patches_[r * columns_ + c].lightest);
            around.darkest = std::min(around.darkest, patches_[r * columns_ + c].darkest);
          }
        }
        const int contrast = around.lightest - around.darkest;
        const int level = contrast < min_contrast ? 0 : around.darkest + contrast / 2;
        std::fill_n(middle.begin() + column * tile_side, tile_side, static_cast<std::uint8_t>(level));
      }
      std::ranges::fill(counts, 0);
      for (int y = row * tile_side; y < (row + 1) * tile_side; ++y)
        count_dark(shades.row(y), middle.data(), width, counts.data());
      for (int column = 0; column < columns_; ++column) {
        Ink& ink = ink_[row * columns_ + column];
        for (int x = column * tile_side; x < (column + 1) * tile_side; ++x) ink.dark += counts[x];
        if (middle[column * tile_side] > 0) ink.light = tile_side * tile_side - ink.dark;
      }
    }
  }

  // The middle of each window that is half dark, but none on the rim.
  void mark(int width, int height) {
    constexpr double tolerance = 0.09;
    const double area = width * height * tile_side * tile_side;
    std::vector<Ink> sums(columns_);
    for (int row = 0; row < rows_; ++row) {
      for (int column = 0; column < columns_; ++column) {
        sums[column] += ink_[row * columns_ + column];
        if (row >= height) sums[column] -= ink_[(row - height) * columns_ + column];
      }
      if (row + 1 < height) continue;
      Ink sum;
      for (int column = 0; column < columns_; ++column) {
        sum += sums[column];
        if (column >= width) sum -= sums[column - width];
        const bool is_dense = sum.dark >= (min_dark - tolerance) * area && sum.dark <= (max_dark + tolerance) * area &&
                              sum.light >= (1 - max_dark - tolerance) * area;
        if (column + 1 < width || !is_dense) continue;
        dense_[std::max(row - height / 2, 1) * columns_ + column - width / 2] = true;
      }
    }
  }

  DenseArea take_area(int first) {
    std::vector<int> area{first};
    dense_[first] = false;
    DenseArea result{{columns_ * tile_side, rows_ * tile_side, 0, 0}, {}};
    for (std::size_t i = 0; i < area.size(); ++i) {
      const int patch = area[i];
      const int left = patch % columns_ * tile_side;
      const int top = patch / columns_ * tile_side;
      result.patches.push_back({left, top, left + tile_side, top + tile_side});
      result.box = result.box | result.patches.back();
      for (const int next : {patch - columns_, patch - 1, patch + 1, patch + columns_}) {
        if (!dense_[next]) continue;  // none lies on the rim
        dense_[next] = false;
        area.push_back(next);
      }
    }
    return result;
  }

  int columns_;
  int rows_;
  std::vector<Tile> patches_;
  std::vector<Ink> ink_;
  std::vector<bool> dense_;
};

// What the rows of an area show of its ink.
struct Texture {
  double mean_bar = 0;
  double variety = 0;          // of the bars' widths: their standard deviation, in means
  double longest_gap = 0;      // as a share of the area's width
  double bars = 0;             // as many as would fill that width
  std::vector<int> distances;  // how many there are of each from edge to like edge

  double regularity() const;  // takes long
};

// How well the distances fit a multiple of some cell: 1 if all do, 0 if they are random. The ink of a code has spread
// or has worn, but from edge to like edge its cells are still whole.
double Texture::regularity() const {
  constexpr double most_cells = 6;  // in such a distance, on average
  constexpr double fewest_cells = 2.6;
  double number = 0;
  double sum = 0;
  for (int distance = 0; distance < std::ssize(distances); ++distance) {
    number += distances[distance];
    sum += static_cast<double>(distance) * distances[distance];
  }
  if (number == 0) return 0;
  double best = 0;
  for (double cell = sum / number / most_cells; cell < sum / number / fewest_cells; cell *= 1.01) {
    double fit = 0;
    for (int distance = 0; distance < std::ssize(distances); ++distance) {
      if (distances[distance] > 0) fit += distances[distance] * std::cos(2 * M_PI * distance / cell);
    }
    best = std::max(best, fit / number);
  }
  return best;
}

Texture texture_of(const CImage& ink, const CImage& area, const tagRECT& box) {
  std::vector<int> distances(512);
  double count = 0;
  double sum = 0;
  double squares = 0;
  int longest_gap = 0;
  const int rim = box.height() / 10;
  const RunTable bars(ink, &box);
  for (int y = bars.top(); y < bars.bottom(); ++y) {
    const PixelRun* last = nullptr;
    for (const PixelRun& bar : bars.row(y)) {
      if (!bit_at(area.row(y), bar.start) || !bit_at(area.row(y), bar.end - 1)) {
        last = nullptr;
        continue;
      }
      ++count;
      sum += bar.length();
      squares += static_cast<double>(bar.length()) * bar.length();
      if (last) {
        longest_gap = std::max(longest_gap, bar.start - last->end);
        for (const int distance : {bar.start - last->start, bar.end - last->end}) {
          if (distance < std::ssize(distances)) ++distances[distance];
        }
      }
      last = &bar;
    }
    if (bars.row(y).empty() && y >= bars.top() + rim && y < bars.bottom() - rim) longest_gap = box.width();
  }
  if (count == 0) return {};
  const double mean = sum / count;
  return {mean, std::sqrt(std::max(squares / count - mean * mean, 0.0)) / mean,
          static_cast<double>(longest_gap) / box.width(), box.width() / mean, std::move(distances)};
}

CImage cut_out(const CImage& image, const tagRECT& box) {
  CImage part;
  part.GetImageArea(image, &box);
  return part;
}

// The largest part of the box between blank rows, if there are any: without the text above or below a code.
tagRECT between_blank_rows(const CImage& ink, const tagRECT& box) {
  const RunTable runs(ink, &box);
  tagRECT largest = box;
  largest.bottom = box.top;
  for (int y = box.top, first = y; y <= box.bottom; ++y) {
    if (y < box.bottom && !runs.row(y).empty()) continue;
    if (y - first > largest.height()) largest = {box.left, first, box.right, y};
    first = y + 1;
  }
  return largest == box ? tagRECT{} : largest;
}

// Without the gaps that no square of that side fits into.
CImage filled(CImage ink, int side) {
  ink.InvertRect();
  open_by_square(ink, side);
  ink.InvertRect();
  return ink;
}

// A piece of the page about a dense area, in negative if that lies on a dark ground.
class CodeSearch {
 public:
  CodeSearch(EditedPage page, const DenseArea& dense, int margin)
      : page_(page), place_(dense.box.grown(margin, margin) & page->bounds()) {
    shades_.GetImageArea(page, &place_);
    const tagRECT core = dense.box.moved(-place_.left, -place_.top);
    if (is_bilevel()) {
      ink_ = shades_;
    } else {
      const PixelCounts counts = ImageHistogram(shades_, &core);
      ink_ = ImageCutThreshold(shades_, (level_fractile(counts, 0.05) + level_fractile(counts, 0.95)) / 2);
    }
    CImage area(ink_.size(), {}, 1);
    CImage round_it = area;
    for (const tagRECT& patch : dense.patches) {
      const tagRECT place = patch.moved(-place_.left, -place_.top);
      area.FillRect(&place, 1);
      const tagRECT near = place.grown(margin / 3, margin / 3);
      round_it.FillRect(&near, 1);
    }
    XorImgs(round_it, area);
    if (share_in(round_it, ink_) > 0.5) {
      light_cells_ = true;
      shades_.InvertRect();
      ink_.InvertRect();
    }
    const Texture texture = texture_of(ink_, area, core);
    if (texture.regularity() < min_rough_regularity) return;
    bar_ = texture.mean_bar;
    if (light_cells_ && bar_ >= least_bar) look_for_light_field(area, round_it);
  }

  // Fills the gaps between the cells, which joins no lines of text to them unless they are very close, and looks at the
  // solid blocks that this gives.
  bool wipe_square_codes(double widest_gap_in_bars) {
    constexpr double least_side_in_bars = 4;
    if (bar_ < least_bar) return false;
    CImage solid = filled(ink_, static_cast<int>(widest_gap_in_bars * bar_) + 1);
    open_by_square(solid, static_cast<int>(least_side_in_bars * bar_));
    const Components blocks(solid);
    bool found = false;
    for (int number = 0; number < blocks.size(); ++number) {
      const tagRECT& box = blocks[number].box;
      if (blocks[number].area < least_area_in_bars * bar_ * bar_) continue;
      CImage block({box.width(), box.height()}, {}, 1);
      for (int y = box.top; y < box.bottom; ++y) {
        for (const PixelRun& run : GetRuns(solid, y, box.left, box.right)) {
          if (blocks.at(run.start, y) == number)
            fill_bits(block.row(y - box.top), run.start - box.left, run.end - box.left, true);
        }
      }
      CImage cells = cut_out(ink_, box);
      AndImgs(cells, block);
      const tagRECT all = block.bounds();
      for (const tagRECT& inside : {all, between_blank_rows(cells, all),
                                    between_blank_rows(transposed(cells), all.transposed()).transposed()}) {
        const tagRECT part = inside.moved(box.left, box.top);
        if (inside.is_empty() || !is_code(cut_out(block, inside), part)) continue;
        wipe_square_code(cut_out(block, inside), part);
        found = true;
        break;
      }
    }
    return found;
  }

  bool wipe_stacked_codes() {
    if (bar_ == 0) return false;
    bool found = false;
    for (const auto& [box, part] : find_stacked_codes(ink_)) {
      if (runs_on_beyond(box)) continue;
      const tagRECT near = near_code(box);
      const CImage area = placed(part, part.bounds(), box, near);
      wipe(area, box, near, pieces_in(near), area);
      found = true;
    }
    return found;
  }

 private:
  // Of the dense area, which holds some of what surrounds a code. Most pictures have less, and would take long.
  static constexpr double min_rough_regularity = 0.35;
  static constexpr double least_bar = 4;  // two cells, on average
  static constexpr double least_area_in_bars = 30;

  bool is_bilevel() const { return shades_.bits_per_pixel() == 1; }

  static double share_in(const CImage& area, CImage pixels) {
    AndImgs(pixels, area);
    return static_cast<double>(ImageHistogram(pixels)[1]) / ImageHistogram(area)[1];
  }

  // A dark label may have a light field with a dark code. Its ground then comes so close to the cells that they would
  // run together, and counts as paper. What lies between light cells hangs together with the ground round them.
  void look_for_light_field(const CImage& area, const CImage& round_it) {
    const tagRECT inner = ink_.bounds().grown(-1, -1);
    CImage cells(ink_.size(), {}, 1);
    Components(ink_, false).paint(cells, true, [&](const Component& piece) { return inner.contains(piece.box); });
    if (2 * share_in(area, cells) <= 1 - share_in(area, ink_) || share_in(round_it, cells) > 0.5) return;
    ink_ = std::move(cells);
    shades_.InvertRect();
    light_cells_ = false;
  }

  // The limits were found on 100 drawn and photographed codes, 2,200 pages without any and 1,700 drawings of heavy
  // print set solid, between rules, in frames and in white on black.
  bool is_code(const CImage& area, const tagRECT& box) const {
    constexpr double min_bars = 8;
    constexpr double min_variety = 0.45;
    constexpr double max_variety = 1.3;
    constexpr double widest_gap = 0.9;
    constexpr double min_regularity = 0.7;  // on average
    const CImage ink = cut_out(ink_, box);
    CImage cells = ink;
    AndImgs(cells, area);
    const double dark = static_cast<double>(ImageHistogram(cells)[1]) / ImageHistogram(area)[1];
    if (dark < min_dark || dark > max_dark) return false;
    const auto may_be_code = [](const Texture& texture) {
      return texture.mean_bar >= least_bar && texture.bars >= min_bars && texture.variety >= min_variety &&
             texture.variety <= max_variety && texture.longest_gap <= widest_gap;
    };
    const Texture rows = texture_of(ink, area, ink.bounds());
    if (!may_be_code(rows)) return false;
    const Texture columns = texture_of(transposed(ink), transposed(area), ink.bounds().transposed());
    return may_be_code(columns) && (rows.regularity() + columns.regularity()) / 2 >= min_regularity;
  }

  // The rest of such a code lies round another dense area.
  bool runs_on_beyond(const tagRECT& box) const {
    return (box.left <= 0 && place_.left > 0) || (box.right >= ink_.width() && place_.right < page_->width()) ||
           (box.top <= 0 && place_.top > 0) || (box.bottom >= ink_.height() && place_.bottom < page_->height());
  }

  // There may be hundreds of codes, so only what is near one is looked at for its sake. In the images of that, places
  // are counted from its corner.
  tagRECT near_code(const tagRECT& box) const {
    const int reach = static_cast<int>(6 * bar_);
    return box.grown(reach, reach) & ink_.bounds();
  }

  static CImage placed(const CImage& image, const tagRECT& part, const tagRECT& box, const tagRECT& near) {
    CImage result({near.width(), near.height()}, {}, 1);
    result.paste(box.left - near.left, box.top - near.top, image, part);
    return result;
  }

  // Joined where they touch at a corner.
  Components pieces_in(const tagRECT& near) {
    if (joined_.empty()) joined_ = filled(ink_, static_cast<int>(bar_ / 4) + 1);
    return Components(cut_out(joined_, near));
  }

  // Text as close as a cell has passed for a part of the block, but touches no cell, and those of a code touch each
  // other, if only at their corners.
  void wipe_square_code(const CImage& block, const tagRECT& box) {
    const tagRECT near = near_code(box);
    const Components pieces = pieces_in(near);
    CImage place({near.width(), near.height()}, {}, 1);
    place.nsW32_SetRect();
    wipe(placed(block, block.bounds(), box, near), box, near, pieces, place);
  }

  // With the blur round it and the cells that stick out. The middles of its pieces are in `place`: the box of a code
  // that leans holds some of the text above and below, too.
  void wipe(CImage block, const tagRECT& code, const tagRECT& near, const Components& pieces, const CImage& place) {
    const int rim = static_cast<int>(bar_ / 2) + 2;
    const tagRECT box = code.moved(-near.left, -near.top);
    // In a photograph, cells that touch at their corners come apart, and some pieces reach beyond the largest.
    const auto is_mostly_inside = [&](const tagRECT& piece) {
      return box.contains_pixel(piece.centre_x(), piece.centre_y()) && piece.width() <= box.width() &&
             piece.height() <= box.height();
    };
    for (int i = 0; i < rim; ++i) ImgDilatation8(block);
    const auto is_part = [&](const Component& piece) {
      return place.GetPixel(piece.box.centre_x(), piece.box.centre_y()) == 1 &&
             (is_mostly_inside(piece.box) || box.grown(rim, rim).contains(piece.box));
    };
    pieces.paint(block, true, is_part);
    for (int i = 0; i < 2; ++i) ImgDilatation8(block);
    CImage others(block.size(), {}, 1);
    pieces.paint(others, true, [&](const Component& piece) { return !is_part(piece); });
    ImgDilatation8(others);
    others.InvertRect();
    AndImgs(block, others);

    int paper = is_bilevel() ? 0 : level_fractile(ImageHistogram(shades_, &code), 0.9);
    if (light_cells_) paper = is_bilevel() ? 1 : 255 - paper;
    const RunTable runs(block);
    for (int y = runs.top(); y < runs.bottom(); ++y) {
      for (const PixelRun& run : runs.row(y)) {
        const tagRECT line =
            tagRECT{run.start, y, run.end, y + 1}.moved(place_.left + near.left, place_.top + near.top);
        page_.change().FillRect(&line, paper);
      }
    }
  }

  EditedPage page_;
  bool light_cells_ = false;
  tagRECT place_;
  CImage shades_;
  CImage ink_;
  CImage joined_;   // the ink, once it has been asked for
  double bar_ = 0;  // the mean length of a run of ink; 0 where there is no code for sure
};

}  // namespace

bool wipe_cell_codes(EditedPage page) {
  constexpr int margin_in_tiles = 10;
  const int step = sampling_step(page->size());
  bool found = false;
  for (DenseArea& dense : DenseAreas(sampled(page, step)).areas()) {
    if (dense.is_sparse()) continue;
    const auto on_page = [&](tagRECT& box) {
      box = {box.left * step, box.top * step, box.right * step, box.bottom * step};
    };
    on_page(dense.box);
    std::ranges::for_each(dense.patches, on_page);
    CodeSearch search(page, dense, margin_in_tiles * tile_side * step);
    found |= search.wipe_square_codes(1.5) || search.wipe_square_codes(2.3);
    found |= search.wipe_stacked_codes();
  }
  return found;
}

}  // namespace zelk
