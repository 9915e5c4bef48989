// At a light threshold a pale letter is whole, but its neighbours may touch it. So thresholds are tried from the
// lightest down, and a letter is judged at the first at which it stands alone.
#include "host/page/preparation/pale_letters.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/page/preparation/flatten.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

constexpr int white = 255;

bool may_be_letter(const tagRECT& box) {
  return 2 * box.height() >= usual_text_height && box.height() <= 2 * usual_text_height &&
         5 * box.width() <= 8 * usual_text_height;
}

// The shades of each mark that may be a letter, alone on a white ground that is a pixel wider all round.
std::vector<CImage> letters_among(const Components& marks, const CImage& grey) {
  std::vector<CImage> letters(marks.size());
  for (int i = 0; i < marks.size(); ++i) {
    const tagRECT& box = marks[i].box;
    if (!may_be_letter(box)) continue;
    letters[i].Create({box.width() + 2, box.height() + 2}, {}, 8);
    letters[i].FillRect(nullptr, white);
  }
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (letters[mark].empty()) return;
    const tagRECT& box = marks[mark].box;
    std::copy_n(grey.row(y) + run.start, run.length(), letters[mark].row(y - box.top + 1) + run.start - box.left + 1);
  });
  return letters;
}

// The shade of the middle of its strokes, or nothing for the grain of paper, which has next to no dark ink in it.
std::optional<int> stroke_shade(const CImage& letter, int threshold) {
  constexpr double min_dark_share = 0.25;
  PixelCounts counts = ImageHistogram(letter);
  counts[white] = 0;
  const double dark = std::accumulate(counts.begin(), counts.begin() + threshold, 0.0);
  if (dark < min_dark_share * std::accumulate(counts.begin(), counts.end(), 0.0)) return std::nullopt;
  return level_fractile(counts, 0.25);
}

int usual_shade(std::vector<std::optional<int>> shades) {
  std::erase(shades, std::nullopt);
  return median_of(std::move(shades)).value_or(white);
}

CImage darkened(CImage letter, int shade, int usual) {
  for (int y = 0; y < letter.height(); ++y) {
    std::uint8_t* row = letter.row(y);
    std::transform(row, row + letter.width(), row, [&](int level) {
      return static_cast<std::uint8_t>(std::max(white - (white - level) * (white - usual) / (white - shade), 0));
    });
  }
  return letter;
}

// A letter that was whole gains nothing, and the ring of an "e" may fill.
bool is_mended(const CImage& before, const CImage& after, int threshold) {
  const auto parts = [&](const CImage& letter, bool of_ink) {
    const int smallest = of_ink ? 6 : 4;  // in pixels
    return std::ranges::count_if(Components(ImageCutThreshold(letter, threshold), of_ink),
                                 [=](const Component& part) { return part.area >= smallest; });
  };
  return parts(after, true) < parts(before, true) && parts(after, false) >= parts(before, false);
}

}  // namespace

void darken_pale_letters(CImage& flattened, int threshold) {
  constexpr int min_paleness = 20;  // compared with the other letters
  constexpr int lightest = 208;
  constexpr int step = 13;
  std::optional<int> usual;
  for (int level = lightest; level >= ink_threshold; level -= step) {
    const Components marks(ImageCutThreshold(flattened, level));
    std::vector<CImage> letters = letters_among(marks, flattened);
    std::vector<std::optional<int>> shades;
    for (const CImage& letter : letters)
      shades.push_back(letter.empty() ? std::nullopt : stroke_shade(letter, threshold));
    if (!usual) usual = usual_shade(shades);
    for (int i = 0; i < marks.size(); ++i) {
      const bool is_pale = shades[i] && *shades[i] >= *usual + min_paleness;
      CImage mended = is_pale ? darkened(letters[i], *shades[i], *usual) : CImage();
      if (is_pale && !is_mended(letters[i], mended, threshold)) mended.Free();
      letters[i] = std::move(mended);
    }
    marks.for_each_run([&](int mark, int y, const PixelRun& run) {
      if (letters[mark].empty()) return;
      const tagRECT& box = marks[mark].box;
      std::copy_n(letters[mark].row(y - box.top + 1) + run.start - box.left + 1, run.length(),
                  flattened.row(y) + run.start);
    });
  }
}

}  // namespace zelk
