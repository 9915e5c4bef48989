// A photograph shows in two ways: as a large tangle of ink, or as a crowd of scraps that form no words and lie on a
// ground that is neither paper nor an even tint.
#include "host/page/preparation/pictures.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr int noise_cell_side = 8;
constexpr int very_noisy = 4;  // the engine counts such a cell twice
constexpr int melted_gap = 31;
constexpr int min_melted_radius = 4;  // in cells; smaller patches may lie between words

// Frames and grids are thinner than a tangle, and the largest letters simpler.
constexpr int min_tangle_side_in_heights = 4;
constexpr double min_tangle_density = 0.25;
constexpr double min_tangle_intricacy = 300;
constexpr double min_panel_density = 0.6;
constexpr int min_clearing_radius = 3;  // in text heights

constexpr double palest_picture = 0.92;  // of the page's white
constexpr int ground_distance = 2;
constexpr double roughest_even_ground = 0.1;
constexpr double roughest_ground_of_letter = 0.3;

// Marks are counted in cells as large as the text is high, up to so many cells away.
constexpr int crowd_reach = 3;
constexpr int min_crowd = 5;
constexpr int min_scraps_per_letter = 2;  // in a picture
constexpr int max_scraps_per_letter = 4;  // round a word that is kept
constexpr int max_strays_per_letter = 2;  // in text

bool is_tangle(const Component& shape, int text_height) {
  return std::min(shape.box.width(), shape.box.height()) >= min_tangle_side_in_heights * text_height &&
         shape.density() >= min_tangle_density && shape.intricacy() >= min_tangle_intricacy;
}

std::vector<std::uint8_t> levels_along_border(const CImage& grey, const tagRECT& box) {
  std::vector<std::uint8_t> levels;
  for (const int y : {box.top, box.bottom - 1})
    levels.insert(levels.end(), grey.row(y) + box.left, grey.row(y) + box.right);
  for (int y = box.top; y < box.bottom; ++y)
    levels.insert(levels.end(), {grey.row(y)[box.left], grey.row(y)[box.right - 1]});
  return levels;
}

int darkest_level(const CImage& grey, const tagRECT& box) {
  std::uint8_t darkest = 255;
  for (int y = box.top; y < box.bottom; ++y) {
    darkest = std::min(darkest, *std::min_element(grey.row(y) + box.left, grey.row(y) + box.right));
  }
  return darkest;
}

bool has_letter_size(const tagRECT& mark, int text_height) {
  return 3 * mark.height() >= 2 * text_height && 2 * mark.height() <= 3 * text_height;
}

// As a share of the mark's own depth, and 0 on white paper. Only the lighter part of what surrounds the mark is ground;
// the rest may be its neighbours.
double unevenness_round(const tagRECT& mark, const CImage& shades, int white) {
  std::vector<std::uint8_t> around =
      levels_along_border(shades, mark.grown(ground_distance, ground_distance) & shades.bounds());
  const auto ground = around.begin() + std::ssize(around) * 6 / 10;
  std::ranges::nth_element(around, ground);
  if (*ground > palest_picture * white) return 0;
  const int unevenness = *std::max_element(ground, around.end()) - *ground;
  return static_cast<double>(unevenness) / std::max(*ground - darkest_level(shades, mark), 1);
}

// How many marks lie round any place.
class Crowds {
 public:
  Crowds(const std::vector<tagRECT>& marks, ImageSize size, int cell)
      : cell_(cell), cells_{0, 0, size.width / cell + 1, size.height / cell + 1}, counts_(cells_.area()) {
    for (const tagRECT& mark : marks) {
      const tagRECT near = cell_of(mark).grown(crowd_reach, crowd_reach) & cells_;
      for (int y = near.top; y < near.bottom; ++y) {
        for (int x = near.left; x < near.right; ++x) ++counts_[y * cells_.width() + x];
      }
    }
  }

  int round(const tagRECT& mark) const { return counts_[cell_of(mark).top * cells_.width() + cell_of(mark).left]; }

 private:
  tagRECT cell_of(const tagRECT& mark) const {
    return tagRECT{0, 0, 1, 1}.moved(mark.centre_x() / cell_, mark.centre_y() / cell_);
  }

  int cell_;
  tagRECT cells_;
  std::vector<int> counts_;
};

struct Marks {
  explicit Marks(const Components& shapes) {
    const std::vector<tagRECT> boxes = mark_boxes(shapes);
    const std::vector<bool> in_word = stand_in_words(boxes);
    for (std::size_t i = 0; i < boxes.size(); ++i) (in_word[i] ? letters : strays).push_back(boxes[i]);
  }

  bool are_text_within(const tagRECT& area) const {
    const auto is_within = [&](const tagRECT& mark) { return area.contains(mark); };
    return std::ranges::count_if(letters, is_within) * max_strays_per_letter > std::ranges::count_if(strays, is_within);
  }

  std::vector<tagRECT> letters;
  std::vector<tagRECT> strays;
};

struct SortedMarks {
  std::vector<tagRECT> letters;
  std::vector<tagRECT> scraps;
};

// The figures of a table stand in no word, but are letters by their size and their even ground.
SortedMarks sort_by_ground(const Marks& marks, const CImage& shades, int text_height) {
  SortedMarks sorted{marks.letters, {}};
  if (shades.empty()) return sorted;
  const int white = page_white(shades);
  for (const tagRECT& mark : marks.strays) {
    const double unevenness = unevenness_round(mark, shades, white);
    if (has_letter_size(mark, text_height) && unevenness <= roughest_ground_of_letter) {
      if (unevenness > 0) sorted.letters.push_back(mark);
    } else if (unevenness > roughest_even_ground) {
      sorted.scraps.push_back(mark);
    }
  }
  if (std::ssize(sorted.scraps) < min_crowd) return sorted;

  // Some of a picture's scraps line up by chance.
  std::erase_if(sorted.letters, [&](const tagRECT& letter) {
    const bool is_small = 2 * letter.height() < text_height;
    return unevenness_round(letter, shades, white) > (is_small ? roughest_even_ground : roughest_ground_of_letter);
  });
  return sorted;
}

// The dark border of a scan surrounds text, and so does a panel that was not turned over.
bool holds_text(const Component& tangle, const CImage& page, const Marks& marks) {
  if (marks.are_text_within(tangle.box)) return true;
  return tangle.density() >= min_panel_density &&
         Marks(Components(page, false, &tangle.box)).are_text_within(tangle.box);
}

// The boxes of the tangles, less the wide clearings in them: a frame may surround a table of figures, which form no
// words, and text may be set round an engraving.
std::vector<tagRECT> areas_under(const std::set<int>& tangles, const Components& ink, ImageSize size, int cell) {
  const auto cells_of = [&](const tagRECT& box) {
    return tagRECT{box.left / cell, box.top / cell, (box.right - 1) / cell + 1, (box.bottom - 1) / cell + 1};
  };
  CImage covered({size.width / cell + 1, size.height / cell + 1}, {}, 8);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const tagRECT cells = cells_of({run.start, y, run.end, y + 1});
    if (tangles.contains(number)) covered.FillRect(&cells, 1);
  });
  covered = local_minimum(local_maximum(covered, min_clearing_radius), min_clearing_radius);

  std::vector<tagRECT> areas;
  for (const int tangle : tangles) {
    const tagRECT cells = cells_of(ink[tangle].box);
    for (int y = cells.top; y < cells.bottom; ++y) {
      for (int x = cells.left; x < cells.right; ++x) {
        if (covered.row(y)[x]) areas.push_back(tagRECT{0, 0, cell, cell}.moved(x * cell, y * cell) & ink[tangle].box);
      }
    }
  }
  return areas;
}

}  // namespace

std::vector<tagRECT> without_marks_of_pictures(std::vector<tagRECT> marks, const CImage& shades) {
  // Receipts had 0.09 at most, and photographed sheets whose text was lost among the grain of the desk 0.27 or more.
  constexpr double min_share = 0.25;
  constexpr int samples = 400;  // most pages have no pictures and should lose no time here
  if (shades.empty()) return marks;
  const int white = page_white(shades);
  const auto is_in_picture = [&](const tagRECT& mark) {
    return unevenness_round(mark, shades, white) > roughest_ground_of_letter;
  };
  const int step = static_cast<int>(std::ssize(marks)) / samples + 1;
  int seen = 0;
  int in_pictures = 0;
  for (int i = 0; i < std::ssize(marks); i += step) {
    ++seen;
    in_pictures += is_in_picture(marks[i]);
  }
  if (in_pictures >= min_share * seen) std::erase_if(marks, is_in_picture);
  return marks;
}

Pictures find_pictures(const CImage& page, const Components& ink, const CImage& shades, int text_height) {
  std::set<int> tangles;
  for (int number = 0; number < ink.size(); ++number) {
    if (is_tangle(ink[number], text_height)) tangles.insert(number);
  }
  if (tangles.empty() && shades.empty()) return {};

  const Marks marks(ink);
  const auto [letters, scraps] = sort_by_ground(marks, shades, text_height);
  const Crowds scrap_crowds(scraps, page.size(), text_height);
  const Crowds letter_crowds(letters, page.size(), text_height);

  Pictures pictures;
  std::erase_if(tangles, [&](int tangle) { return holds_text(ink[tangle], page, marks); });
  if (!tangles.empty()) pictures.areas = areas_under(tangles, ink, page.size(), text_height);
  for (const tagRECT& scrap : scraps) {
    if (scrap_crowds.round(scrap) >= min_crowd + min_scraps_per_letter * letter_crowds.round(scrap)) {
      pictures.areas.push_back(scrap.grown(text_height / 2, text_height / 2));
    }
  }
  // The margin takes in stops, dots and short words.
  for (const tagRECT& letter : letters) {
    if (letter_crowds.round(letter) * max_scraps_per_letter > scrap_crowds.round(letter)) {
      pictures.lettering.push_back(letter.grown(letter.height(), letter.height() / 2));
    }
  }
  return pictures;
}

CImage noise_map_of(const Pictures& pictures, const PageTransform& to_page, ImageSize size) {
  const auto cells_for = [](int pixels) { return (pixels + noise_cell_side - 1) / noise_cell_side; };
  CImage map({cells_for(size.width), cells_for(size.height)}, {}, 8);
  const PageTransform to_map = to_page.then({.xx = 1.0 / noise_cell_side, .yy = 1.0 / noise_cell_side});
  const auto paint = [&](const std::vector<tagRECT>& boxes, int value) {
    for (const tagRECT& box : boxes) {
      const tagRECT cells = to_map(box);
      map.FillRect(&cells, value);
    }
  };
  paint(pictures.areas, very_noisy);
  paint(pictures.lettering, 0);
  return map;
}

void melt_pictures(EditedPage edited, const CImage& noise_map) {
  static_assert(noise_cell_side == 8, "a cell is one byte wide");
  const CImage core = local_maximum(local_minimum(noise_map, min_melted_radius), min_melted_radius);
  CImage& page = edited.change();
  const auto for_each_noisy_byte = [&](auto visit) {
    for (int y = 0; y < page.height(); ++y) {
      const std::uint8_t* cells = core.row(y / noise_cell_side);
      for (int byte = 0; byte < noise_map.width(); ++byte) {
        if (cells[byte] != 0) visit(byte, y);
      }
    }
  };
  CImage paper(page.size(), page.resolution(), 1);
  for_each_noisy_byte([&](int byte, int y) { paper.row(y)[byte] = page.row(y)[byte]; });
  paper.InvertRect();
  open_by_square(paper, melted_gap);
  paper.InvertRect();
  for_each_noisy_byte([&](int byte, int y) { page.row(y)[byte] |= paper.row(y)[byte]; });
}

}  // namespace zelk
