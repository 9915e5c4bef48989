// Letters are found first, by the text layer or by their shape. What is doubtful by itself counts when it stands
// beside them.
#include "host/page/backdrop/lettering.h"

#include <algorithm>
#include <cmath>

#include "host/base/arithmetic.h"
#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/pdf_info.h"

namespace zelk {
namespace {

constexpr int cell_side = 8;  // as in the noise map

// In heights of the body text.
constexpr double min_letter_height = 0.4;
constexpr double tallest_lone_letter = 2.5;
constexpr double tallest_initial = 7;
constexpr double reach_along_line = 1.5;
constexpr double reach_across_line = 0.4;
constexpr double min_dot_size = 0.08;

// In inches.
constexpr double usual_text_height = 0.1;
constexpr double tallest_headline = 2;
constexpr double shortest_rule = 0.3;
constexpr double thickest_stroke = 0.035;

constexpr int min_rule_aspect = 12;
constexpr int min_bar_aspect = 4;
// In an image, words are so much of the ink that lies within so many of a letter's heights to its sides.
constexpr double min_word_share = 0.6;
constexpr int word_reach = 4;

// A number for each cell of the page.
class CellLevels {
 public:
  explicit CellLevels(ImageSize page)
      : cells_({ceil_div(page.width, cell_side), ceil_div(page.height, cell_side)}, {}, 8) {}

  void raise(const tagRECT& area, int level) {
    const tagRECT range = cells_.bounds() & tagRECT{area.left / cell_side, area.top / cell_side,
                                                    ceil_div(area.right, cell_side), ceil_div(area.bottom, cell_side)};
    const auto byte = static_cast<std::uint8_t>(std::min(level, 255));
    for (int y = range.top; y < range.bottom; ++y) {
      for (int x = range.left; x < range.right; ++x) cells_.row(y)[x] = std::max(cells_.row(y)[x], byte);
    }
  }

  int at_centre(const tagRECT& box) const {
    return std::max(cells_.GetPixel(box.centre_x() / cell_side, box.centre_y() / cell_side), 0);
  }

 private:
  CImage cells_;
};

// Clears a seam along both sides of each line that runs through the letter's box or along it. With `upright` that is
// done for upright lines.
void cut_letter_free(const CImage& bilevel, const tagRECT& letter, bool upright, CImage& cut) {
  const tagRECT box = (upright ? letter.transposed() : letter).grown(1, 1);
  const int min_length = std::max(round_to_int(shortest_rule * bilevel.resolution().y), 3 * box.width());
  const auto is_ink = [&](int x, int y) { return (upright ? bilevel.GetPixel(y, x) : bilevel.GetPixel(x, y)) > 0; };
  const auto is_line = [&](int y) {
    int left = box.centre_x(), right = left;
    while (right - left < min_length && is_ink(right, y)) ++right;
    while (right - left < min_length && right > left && is_ink(left - 1, y)) --left;
    return right - left == min_length;
  };
  for (int y = box.top; y < box.bottom; ++y) {
    if (!is_line(y)) continue;
    for (const int beside : {y - 1, y + 1}) {
      const tagRECT row{box.left, beside, box.right, beside + 1};
      const tagRECT seam = upright ? row.transposed() : row;
      if (!is_line(beside)) cut.ClearRect(&seam);
    }
  }
}

// A letter that touches its frame or its underline would be one mark with it. It would stay in the backdrop, and turn
// a box of text into a graphic.
Components marks_of_bilevel(const CPage& page, const CImage& bilevel) {
  if (!page.isTextualPdf()) return Components(bilevel);
  CImage cut = bilevel;
  for (const LETTER& letter : page.GetPdfLetters()->GetText()) {
    if (letter.is_space()) continue;
    for (const bool upright : {false, true}) cut_letter_free(bilevel, letter.rect(), upright, cut);
  }
  return Components(cut);
}

class LetteringFinder {
 public:
  LetteringFinder(const CPage& page, const CImage& bilevel)
      : page_(page),
        bilevel_(bilevel),
        dpi_(bilevel.resolution().y),
        found_{.ink = marks_of_bilevel(page, bilevel), .kinds = {}},
        text_layer_(bilevel.size()),
        near_text_(bilevel.size()) {
    found_.kinds.assign(found_.ink.size(), InkKind::other);
    const double height = body_text_height(mark_boxes(found_.ink)).value_or(usual_text_height * dpi_);
    found_.text_height = std::max(round_to_int(height), 1);
  }

  Lettering find() && {
    paint_text_layer();
    std::vector<int> doubtful = judge_singly();
    take_words(doubtful);
    take_neighbours(doubtful);
    for (const int number : doubtful) {
      if (found_.kinds[number] == InkKind::other && is_line_work(found_.ink[number]))
        found_.kinds[number] = InkKind::stroke;
    }
    return std::move(found_);
  }

 private:
  double in_heights(int length) const { return static_cast<double>(length) / found_.text_height; }

  // Each cell gets the height, in cells, of the tallest mark that may pass for the letter there.
  void paint_text_layer() {
    if (!page_.isTextualPdf()) return;
    for (const LETTER& letter : page_.GetPdfLetters()->GetText()) {
      if (letter.rect().is_empty()) continue;
      text_layer_.raise(letter.rect(), 2 * std::max<int>(letter.height, found_.text_height) / cell_side + 1);
    }
  }

  // By the number of the component. Scraps of a hairline can tie letters of several lines into one tall mark.
  std::vector<std::int64_t> ink_under_text_layer() const {
    std::vector<std::int64_t> ink(found_.ink.size());
    if (!page_.isTextualPdf()) return ink;
    CImage boxes(bilevel_.size(), bilevel_.resolution(), 1);
    for (const LETTER& letter : page_.GetPdfLetters()->GetText()) {
      if (const tagRECT box = letter.rect(); !box.is_empty()) boxes.nsW32_SetRect(&box);
    }
    found_.ink.for_each_run([&](int number, int y, const PixelRun& run) {
      if (boxes.GetPixel(run.start, y) > 0 && boxes.GetPixel(run.end - 1, y) > 0) ink[number] += run.length();
    });
    return ink;
  }

  bool is_rule(const Component& mark) const {
    const auto [thickness, length] = std::minmax({mark.box.width(), mark.box.height()});
    const bool taller_than_letters = mark.box.width() > mark.box.height() || in_heights(length) > tallest_lone_letter;
    return length >= shortest_rule * dpi_ && taller_than_letters && thickness < found_.text_height &&
           length >= min_rule_aspect * thickness &&
           mark.stroke_width() * length * 1.5 > static_cast<double>(mark.area) && mark.perimeter < 3 * length;
  }

  bool is_line_work(const Component& mark) const {
    return std::max(mark.box.width(), mark.box.height()) >= shortest_rule * dpi_ &&
           mark.stroke_width() <= thickest_stroke * dpi_ && !lies_in_picture(mark.box);
  }

  bool lies_in_picture(const tagRECT& box) const {
    const CImage* noise = page_.GetNoiseMap();
    return noise && noise->GetPixel(box.centre_x() / cell_side, box.centre_y() / cell_side) > 0;
  }

  void take(int number) {
    const tagRECT& box = found_.ink[number].box;
    const bool is_small = in_heights(box.height()) < min_letter_height;
    found_.kinds[number] = is_small ? InkKind::small_mark : InkKind::letter;
    // A row of leader dots carries the line on; dust does not.
    if (in_heights(std::max(box.width(), box.height())) < min_dot_size) return;
    const int size = std::max(box.height(), found_.text_height);
    near_text_.raise(
        box.grown(round_to_int(reach_along_line * size), is_small ? 0 : round_to_int(reach_across_line * size)), 1);
  }

  // On a scan a page number or a figure in a table stands alone, so the size of a letter is enough. A PDF page would
  // have had them in its text layer.
  std::vector<int> judge_singly() {
    const std::vector<std::int64_t> lettered = ink_under_text_layer();
    std::vector<int> doubtful;
    for (int number = 0; number < found_.ink.size(); ++number) {
      const Component& mark = found_.ink[number];
      const double height = in_heights(mark.box.height());
      if (is_rule(mark)) {
        found_.kinds[number] = InkKind::stroke;
      } else if (mark.box.height() <= text_layer_.at_centre(mark.box) * cell_side || 2 * lettered[number] > mark.area) {
        take(number);
      } else if (lies_in_picture(mark.box)) {
        continue;
      } else if (!page_.isTextualPdf() && height >= min_letter_height && height <= tallest_lone_letter) {
        take(number);
      } else {
        doubtful.push_back(number);
      }
    }
    return doubtful;
  }

  // By the number of the component.
  std::vector<bool> find_words(std::span<const int> doubtful) const {
    std::vector<int> numbers;
    std::vector<tagRECT> boxes;
    for (const int number : doubtful) {
      const tagRECT& box = found_.ink[number].box;
      if (box.height() > tallest_headline * dpi_ || in_heights(box.height()) < min_letter_height / 2) continue;
      numbers.push_back(number);
      boxes.push_back(box);
    }
    const std::vector<bool> linked = stand_in_words(boxes);
    std::vector<bool> in_word(found_.ink.size());
    for (std::size_t index = 0; index < numbers.size(); ++index) in_word[numbers[index]] = linked[index];
    return in_word;
  }

  // A few scraps of any photograph line up like a word, and would draw the text beside it into the picture. But they
  // are little of the ink around them, while real words, also in a caption within the photograph, are most of it.
  void forget_placed_photographs(std::vector<int>& doubtful, const std::vector<bool>& in_word) const {
    if (!page_.isTextualPdf()) return;
    CellLevels images(bilevel_.size());
    for (const PDBITMAP& bitmap : TransOr2Ocr_PDFINFO_BITMAPS(page_, ImfGetBitmapsFromPdfInfo(page_.GetPdfInfo()))) {
      images.raise(bitmap.bounds(), 1);
    }
    CImage words(bilevel_.size(), bilevel_.resolution(), 1);
    found_.ink.for_each_run([&](int number, int y, const PixelRun& run) {
      if (in_word[number]) fill_bits(words.row(y), run.start, run.end, true);
    });
    const auto in_image = [&](int number) { return images.at_centre(found_.ink[number].box) > 0; };
    CellLevels text(bilevel_.size());
    for (const int number : doubtful) {
      if (!in_word[number] || !in_image(number)) continue;
      const tagRECT& box = found_.ink[number].box;
      const tagRECT around = box.grown(word_reach * box.height(), box.height()) & words.bounds();
      if (ImageHistogram(words, &around)[1] >= min_word_share * ImageHistogram(bilevel_, &around)[1]) {
        text.raise(around, 1);
      }
    }
    std::erase_if(doubtful, [&](int number) { return in_image(number) && !text.at_centre(found_.ink[number].box); });
  }

  // Headlines, and text that a PDF page draws as curves or has in an image.
  void take_words(std::vector<int>& doubtful) {
    const std::vector<bool> in_word = find_words(doubtful);
    forget_placed_photographs(doubtful, in_word);
    for (const int number : doubtful) {
      if (!in_word[number]) continue;
      take(number);
      // The bars of a barcode and the ticks of an axis stand in a row too.
      const tagRECT& box = found_.ink[number].box;
      if (page_.isTextualPdf() && box.height() < min_bar_aspect * box.width()) found_.beyond_text_layer.push_back(box);
    }
  }

  // The frame round a word is no letter, though it lies beside one.
  bool may_join_text(const Component& mark) const {
    const tagRECT& box = mark.box;
    if (in_heights(box.height()) <= tallest_lone_letter) return near_text_.at_centre(box) > 0;
    const tagRECT right_edge{box.right, box.top, box.right, box.bottom};
    return in_heights(box.height()) <= tallest_initial && box.width() <= 2 * box.height() &&
           mark.stroke_width() > 0.05 * box.height() && near_text_.at_centre(right_edge) > 0;
  }

  // Rightwards and back, so that a chain of marks is followed from either end.
  void take_neighbours(std::vector<int>& doubtful) {
    std::ranges::sort(doubtful, {}, [&](int number) { return std::pair(found_.ink[number].box.left, number); });
    for (int pass = 0; pass < 2; ++pass) {
      for (const int number : doubtful) {
        if (!found_.is_text(number) && may_join_text(found_.ink[number])) take(number);
      }
      std::ranges::reverse(doubtful);
    }
  }

  const CPage& page_;
  const CImage& bilevel_;
  int dpi_;
  Lettering found_;
  CellLevels text_layer_;
  CellLevels near_text_;
};

}  // namespace

Lettering find_lettering(const CPage& page, const CImage& bilevel) { return LetteringFinder(page, bilevel).find(); }

}  // namespace zelk
