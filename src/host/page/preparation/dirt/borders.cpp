// The layout takes a border for a picture that holds the whole page, and the debris along its edge for text. Debris is
// what hangs together with a border on a coarse grid, short of any word.
#include "host/page/preparation/dirt/borders.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr int min_length_in_heights = 8;
constexpr double margin_share = 0.18;  // of the page's width and height
constexpr double max_ink_beyond_margin = 0.05;
constexpr int debris_reach_in_cells = 6;
constexpr int line_reach_in_heights = 8;

tagRECT area_of(const PixelRun& run, int y) { return {run.start, y, run.end, y + 1}; }

tagRECT within_margins(const CImage& page) {
  return page.bounds().grown(-static_cast<int>(margin_share * page.width()),
                             -static_cast<int>(margin_share * page.height()));
}

// A rule that runs off the page lies across its edge.
bool lies_along_edge(const tagRECT& box, const CImage& page) {
  constexpr int reach = 2;
  return box.width() >= box.height() ? box.top < reach || box.bottom > page.height() - reach
                                     : box.left < reach || box.right > page.width() - reach;
}

// The torn edge of a receipt, or the shadow beside it, may be thin.
bool may_be_border(const Component& shape, const CImage& page, int text_height) {
  const int length = std::max(shape.box.width(), shape.box.height());
  const bool touches_edge = !page.bounds().grown(-text_height / 2, -text_height / 2).contains(shape.box);
  return touches_edge && length >= min_length_in_heights * text_height &&
         (lies_along_edge(shape.box, page) || 2 * shape.area >= std::int64_t{length} * text_height);
}

// Whichever way the page lies.
std::vector<tagRECT> word_letters(std::vector<tagRECT> marks, int text_height) {
  std::erase_if(marks, [&](const tagRECT& mark) { return 2 * std::max(mark.width(), mark.height()) < text_height; });
  const std::vector<bool> in_row = stand_in_words(marks);
  const std::vector<bool> in_column = stand_in_words(transposed(marks));
  std::vector<tagRECT> letters;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    if (in_row[i] || in_column[i]) letters.push_back(marks[i]);
  }
  return letters;
}

// The letters of words, and those that carry on their lines in the margins without forming a chain of their own.
std::vector<tagRECT> line_letters(const std::vector<tagRECT>& marks, const CImage& page, int text_height) {
  std::vector<tagRECT> letters = word_letters(marks, text_height);
  const std::size_t in_words = letters.size();
  for (const tagRECT& mark : letter_boxes(marks)) {
    if (2 * mark.height() < text_height || within_margins(page).contains(mark)) continue;
    const auto shares_line = [&](const tagRECT& letter) {
      return 2 * letter.v_overlap(mark) >= mark.height() &&
             letter.grown(line_reach_in_heights * text_height, 0).overlaps(mark);
    };
    if (std::any_of(letters.begin(), letters.begin() + in_words, shares_line)) letters.push_back(mark);
  }
  return letters;
}

// A torn edge leaves pieces between those that are as long as a border.
void add_pieces(std::set<int>& borders, const CImage& draft, const Components& ink, int text_height) {
  std::vector<int> pieces;
  for (int number = 0; number < ink.size(); ++number) {
    const tagRECT& box = ink[number].box;
    if (lies_along_edge(box, draft) && std::min(box.width(), box.height()) < text_height) pieces.push_back(number);
  }
  if (pieces.empty()) return;
  std::set<std::pair<int, int>> letters;
  for (const tagRECT& letter : line_letters(mark_boxes(ink), draft, text_height))
    letters.emplace(letter.left, letter.top);
  for (const int piece : pieces) {
    if (!letters.contains({ink[piece].box.left, ink[piece].box.top})) borders.insert(piece);
  }
}

struct Borders {
  std::set<int> whole;        // the shapes that are nothing else
  std::vector<int> pictured;  // those that a picture may be part of
};

Borders find_borders(const CImage& draft, const Components& ink, int text_height) {
  std::map<int, std::int64_t> ink_beyond_margin;
  for (int number = 0; number < ink.size(); ++number) {
    if (may_be_border(ink[number], draft, text_height)) ink_beyond_margin[number] = 0;
  }
  if (ink_beyond_margin.empty()) return {};

  const tagRECT inside = within_margins(draft);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const auto found = ink_beyond_margin.find(number);
    const tagRECT span = area_of(run, y);
    if (found != ink_beyond_margin.end() && span.overlaps(inside)) found->second += (span & inside).area();
  });
  Borders borders;
  for (const auto& [number, area] : ink_beyond_margin) {
    if (area <= max_ink_beyond_margin * ink[number].area) {
      borders.whole.insert(number);
    } else {
      borders.pictured.push_back(number);
    }
  }
  if (!borders.whole.empty()) add_pieces(borders.whole, draft, ink, text_height);
  return borders;
}

// How far a shape reaches into the page from each side, row by row and column by column; 0 where it does not touch it.
struct Reaches {
  std::vector<int> left, right, top, bottom;
};

Reaches reaches_of(const Components& ink, int shape, ImageSize size, int text_height) {
  const int touching = text_height / 2;
  Reaches reaches{std::vector<int>(size.height), std::vector<int>(size.height), std::vector<int>(size.width),
                  std::vector<int>(size.width)};
  std::vector<int> start(size.width);  // of the stretch that ends at the last row
  std::vector<int> end(size.width);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (number != shape) return;
    if (run.start <= touching) reaches.left[y] = run.end;
    if (run.end >= size.width - touching) reaches.right[y] = size.width - run.start;
    for (int x = run.start; x < run.end; ++x) {
      if (end[x] != y) start[x] = y;
      end[x] = y + 1;
      if (start[x] <= touching) reaches.top[x] = end[x];
    }
  });
  for (int x = 0; x < size.width; ++x) {
    if (end[x] >= size.height - touching) reaches.bottom[x] = size.height - start[x];
  }
  return reaches;
}

// A dark photograph that runs off the sheet is one shape with a dark border. Along most of each side, the shape is as
// deep as the border alone.
std::vector<tagRECT> border_beside_picture(const Components& ink, int shape, ImageSize size, int text_height) {
  std::vector<tagRECT> strips;
  const auto cut = [&](const std::vector<int>& reaches, int length, auto strip_at) {
    const int usual = median_of(reaches);
    // The outer rule of a spreadsheet on a screenshot lies along the edge, too.
    if (2 * usual < text_height || usual > margin_share * length) return;
    const int deepest = 2 * usual + text_height;  // where the sheet lies askew
    for (int place = 0; place < std::ssize(reaches); ++place) {
      const int depth = reaches[place] <= deepest ? reaches[place] : usual;
      if (depth > 0) strips.push_back(strip_at(place, depth));
    }
  };
  const auto [width, height] = size;
  const Reaches reaches = reaches_of(ink, shape, size, text_height);
  cut(reaches.left, width, [](int y, int depth) { return tagRECT{0, y, depth, y + 1}; });
  cut(reaches.right, width, [&](int y, int depth) { return tagRECT{width - depth, y, width, y + 1}; });
  cut(reaches.top, height, [](int x, int depth) { return tagRECT{x, 0, x + 1, depth}; });
  cut(reaches.bottom, height, [&](int x, int depth) { return tagRECT{x, height - depth, x + 1, height}; });
  return strips;
}

// A coarse bilevel map of the page.
struct CoarseMap {
  CoarseMap(const CImage& page, int side)
      : side(side), cells({page.width() / side + 1, page.height() / side + 1}, {}, 1) {}

  void fill(const tagRECT& area, int value) {
    const tagRECT touched{area.left / side, area.top / side, (area.right - 1) / side + 1, (area.bottom - 1) / side + 1};
    cells.FillRect(&touched, value);
  }

  int side;
  CImage cells;
};

// Set where the margins have ink near a border that is no part of a word.
CoarseMap map_loose_ink(const CImage& draft, const Components& ink, const std::set<int>& borders, int text_height) {
  CoarseMap loose(draft, std::max(text_height / 2, 1));
  CoarseMap near_border = loose;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    loose.fill(area_of(run, y), 1);
    if (borders.contains(number)) near_border.fill(area_of(run, y), 1);
  });
  for (int i = 0; i < debris_reach_in_cells; ++i) ImgDilatation8(near_border.cells);
  AndImgs(loose.cells, near_border.cells);
  loose.fill(within_margins(draft), 0);
  for (const tagRECT& letter : line_letters(mark_boxes(ink), draft, text_height))
    loose.fill(letter.grown(loose.side, loose.side), 0);
  return loose;
}

}  // namespace

void wipe_borders(EditedPage page, const CImage& draft, const Components& ink, int text_height) {
  const auto [borders, pictured] = find_borders(draft, ink, text_height);
  for (const int shape : pictured) {
    for (const tagRECT& strip : border_beside_picture(ink, shape, draft.size(), text_height))
      page.wipe(strip.grown(1, 1));
  }
  if (borders.empty()) return;
  const CoarseMap loose = map_loose_ink(draft, ink, borders, text_height);
  const int side = loose.side;
  const Components patches(loose.cells);
  std::set<int> debris;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (!borders.contains(number)) return;
    debris.insert(patches.at(run.start / side, y / side));
    page.wipe(area_of(run, y).grown(1, 1));  // with its soft edge
  });
  patches.for_each_run([&](int number, int y, const PixelRun& run) {
    if (debris.contains(number)) page.wipe({run.start * side, y * side, run.end * side, (y + 1) * side});
  });
}

}  // namespace zelk
