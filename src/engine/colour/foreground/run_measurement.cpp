#include "engine/colour/foreground/run_measurement.h"

#include <algorithm>
#include <functional>

#include "engine/colour/colour_debug.h"
#include "engine/colour/colour_distance.h"
#include "host/base/arithmetic.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/runs.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// When more than this percentage of the ink survives an erosion, only that core is measured.
INT_THRESHOLD foreground_core_percent{"foreground_core_percent", 30};
// One palette colour stands for an area of more than so many pixels when it has more than that share of them.
INT_THRESHOLD foreground_dominant_pixels{"foreground_dominant_pixels", 125};
DOUBLE_THRESHOLD foreground_dominant_share{"foreground_dominant_share", 0.8};

// The ground is taken out of the colour of thin strokes. The share of ink in what was measured is taken to be
// base - slope / (erosion percentage), with a floor under both; a scan and a PDF page have figures of their own.
BOOL_THRESHOLD foreground_correctcolor{"foreground_correctcolor", true};
DOUBLE_THRESHOLD foreground_correct_least_percent{"foreground_correct_least_percent", 30};
DOUBLE_THRESHOLD foreground_correct_base{"foreground_correct_base", 1.375};
DOUBLE_THRESHOLD foreground_correct_slope{"foreground_correct_slope", 30};
DOUBLE_THRESHOLD foreground_correct_least_ink{"foreground_correct_least_ink", 0.75};
DOUBLE_THRESHOLD foreground_correct_pdf_base{"foreground_correct_pdf_base", 1.2};
DOUBLE_THRESHOLD foreground_correct_pdf_slope{"foreground_correct_pdf_slope", 15};
DOUBLE_THRESHOLD foreground_correct_pdf_least_ink{"foreground_correct_pdf_least_ink", 0.85};

// The masks of the last area measured are saved.
BOOL_THRESHOLD foreground_savemasks{"foreground_savemasks", false};

constexpr int min_ground_pixels = 31;

enum class Polarity { negative, mixed, positive };

Polarity Letter_polarity(const CForeground& source, const tagRECT& area, IMAGEINDEX printed) {
  const auto [like, unlike] = compare_with_ocr_image(source, printed, area);
  const std::int64_t most = (like + unlike) * 3 / 4;
  return like > most ? Polarity::positive : unlike > most ? Polarity::negative : Polarity::mixed;
}

// The ink of an area that lies inside the page. The bilevel image is preferred, as rules are erased from the other.
CImage ink_mask(const CForeground& source, const tagRECT& area, bool skip_polarity) {
  const Polarity polarity =
      source.rendered || skip_polarity ? Polarity::positive : Letter_polarity(source, area, IMAGEINDEX::bilevel);
  const CImage* bilevel = source.page.GetImage(IMAGEINDEX::bilevel);
  CImage mask;
  mask.ConvertImageArea(polarity == Polarity::mixed || !bilevel ? source.ocr_image : *bilevel, 1, &area);
  if (polarity == Polarity::negative) mask.InvertRect();
  return mask;
}

// Ink is blurred into the ground up to two pixels away.
CImage with_halo(CImage ink) {
  ImgDilatation4(ink);
  ImgDilatation4(ink);
  return ink;
}

// The palette indexes under the set or the clear pixels of a mask that lies on `area`.
class IndexCensus {
 public:
  IndexCensus(const CForeground& source, const tagRECT& area, const CImage& mask, bool set) : palette_(source.palette) {
    std::vector<PixelRun> runs;
    for (int y = 0; y < mask.height(); ++y) {
      runs.clear();
      append_runs(mask.row(y), 0, mask.width(), set, runs);
      const std::uint8_t* indexes = source.indexes->row(area.top + y) + area.left;
      for (const PixelRun& run : runs) {
        for (int x = run.start; x < run.end; ++x) ++counts_[indexes[x]];
        total_ += run.length();
      }
    }
  }

  std::int64_t total() const { return total_; }

  // Black when there are no pixels.
  MeasuredColour colour() const {
    if (total_ == 0) return {};
    const auto commonest = std::ranges::max_element(counts_);
    if (total_ > foreground_dominant_pixels &&
        static_cast<float>(*commonest) > dblmuldbl(static_cast<double>(total_), foreground_dominant_share)) {
      return {palette_[commonest - counts_.begin()], true};
    }
    const auto mean = [&](std::uint8_t RGB8::*channel) {
      std::int64_t sum = 0;
      for (std::size_t index = 0; index < counts_.size(); ++index)
        sum += std::int64_t{counts_[index]} * (palette_[index].*channel);
      return static_cast<std::uint8_t>(sum / total_);
    };
    return {{mean(&RGB8::red), mean(&RGB8::green), mean(&RGB8::blue)}, false};
  }

  // Of letters that were smoothed into their ground: the tenth of the pixels that stand out most from it are pure.
  MeasuredColour purest_colour(RGB8 ground) const {
    std::vector<int> indexes;
    for (int index = 0; index < std::ssize(counts_); ++index) {
      if (counts_[index] > 0) indexes.push_back(index);
    }
    std::ranges::sort(indexes, std::greater(), [&](int index) { return rgb_distance(palette_[index], ground); });
    std::int64_t passed = 0;
    for (const int index : indexes) {
      if (10 * (passed += counts_[index]) >= total_) return {palette_[index], 5 * counts_[index] >= total_};
    }
    return {};
  }

 private:
  const Palette& palette_;
  PixelCounts counts_{};
  std::int64_t total_ = 0;
};

bool Thick_stroke_test(const CImage& ink) {
  constexpr int thin_below = 3;
  const RunTable runs(ink);
  int thin = 0;
  for (int run = 0; run < runs.size(); ++run) thin += runs[run].length() < thin_below;
  return thin <= 2 * runs.size() / 5;
}

// Leaves of thick strokes only their core, where the ink is pure. Answers the percentage that survives an erosion, or
// nothing for a mark too flat to have a colour of its own, such as a dash.
std::optional<int> erode_thick_strokes(CImage& ink) {
  constexpr int min_width = 9;
  constexpr int min_height = 5;
  if (ink.width() < min_width) return 0;
  if (!foreground_thickness) {
    if (!Thick_stroke_test(ink)) return 0;
    ImgErosion4(ink);
    return 100;
  }
  if (ink.height() < min_height) return std::nullopt;
  CImage core = ink;
  ImgErosion4(core);
  const std::int64_t pixels = ImageHistogram(ink)[1];
  const int percent = pixels > 0 ? static_cast<int>(std::int64_t{100} * ImageHistogram(core)[1] / pixels) : 0;
  if (percent > foreground_core_percent) ink = std::move(core);
  return percent;
}

// Small black print measures grey, and red print pink, since most pixels of a thin stroke are half paper. An area of
// one colour holds no such mixture.
RGB8 without_ground(RGB8 measured, RGB8 ground, int erosion_percent, bool textual_pdf) {
  constexpr int pure_from_percent = 80;
  if (!foreground_correctcolor || !foreground_thickness || erosion_percent >= pure_from_percent) return measured;
  const double base = textual_pdf ? foreground_correct_pdf_base : foreground_correct_base;
  const double slope = textual_pdf ? foreground_correct_pdf_slope : foreground_correct_slope;
  const double min_ink = textual_pdf ? foreground_correct_pdf_least_ink : foreground_correct_least_ink;
  const double estimate = base - slope / std::max<double>(foreground_correct_least_percent, erosion_percent);
  const double ink = std::max(min_ink, std::min(estimate, 1.0));
  const auto unmixed = [&](int level, int ground_level) {
    return static_cast<std::uint8_t>(std::clamp((level - ground_level * (1 - ink)) / ink, 0.0, 255.0));
  };
  return {unmixed(measured.red, ground.red), unmixed(measured.green, ground.green),
          unmixed(measured.blue, ground.blue)};
}

void save_masks(const CForeground& source, const tagRECT& area, const CImage& ink, const CImage& covered) {
  CImage colours;
  colours.GetImageArea(*source.indexes, &area);
  save_pixels_image(ink, nullptr, "bw_word.png");
  save_pixels_image(covered, nullptr, "bw_bgword.png");
  save_pixels_image(colours, nullptr, "pal_word.png");
}

// Sets the run's colour, unless it cannot be measured. Answers its ground, when enough of that shows.
std::optional<RGB8> Measure_area_color(const CForeground& source, ColourRun& run) {
  const tagRECT area = source.indexes->clipped(&run.rect);
  CImage ink = ink_mask(source, area, /*skip_polarity=*/false);
  const CImage covered = source.rendered ? ink : with_halo(ink);
  const std::optional<int> erosion_percent = source.rendered ? 0 : erode_thick_strokes(ink);
  if (!erosion_percent) return std::nullopt;
  if (foreground_savemasks) save_masks(source, area, ink, covered);

  const IndexCensus text(source, area, ink, true);
  const IndexCensus ground(source, area, covered, false);
  const std::optional<RGB8> ground_colour =
      ground.total() >= min_ground_pixels ? std::optional(ground.colour().colour) : std::nullopt;
  const MeasuredColour measured =
      source.rendered ? text.purest_colour(ground_colour.value_or(white_rgb)) : text.colour();
  run.colour = measured.colour;
  run.is_one_colour = measured.is_one_colour;
  run.erosion_percent = *erosion_percent;
  if (!source.rendered && !measured.is_one_colour && text.total() > 0 && ground.total() > 0) {
    run.colour =
        without_ground(run.colour, ground_colour.value_or(white_rgb), *erosion_percent, source.page.isTextualPdf());
  }
  return ground_colour;
}

void measure_run(const CForeground& source, ColourRun& run) {
  constexpr int clearly_lighter = 30;
  constexpr int mid_grey = 128;
  const LETTER& first = source.page.GetText()[run.first];
  // A lone dash is too flat to be measured, and would be reported black on its dark panel.
  if (has_dark_ground(source.page, first)) run.colour = white_rgb;
  if (const std::optional<RGB8> ground = Measure_area_color(source, run)) {
    run.background = *ground;
    run.dark_background |= run.colour.grey() - clearly_lighter > ground->grey();
  } else if (const Colour known = ground_of(source.page, first); is_colour(known)) {
    run.background = RGB8::from_packed(known);
  } else {
    run.background = run.colour.grey() <= mid_grey ? white_rgb : RGB8{};
  }
}

bool ends_run(const LETTER& letter) {
  return letter.ends.has_any({LetterEnd::line, LetterEnd::word, LetterEnd::zone, LetterEnd::cell}) ||
         letter.marks.has(LetterMark::bullet) || is_initial(letter);
}

std::vector<ColourRun> word_runs(const CPage& page, bool per_letter) {
  const std::span<const LETTER> letters = page.GetText();
  std::vector<ColourRun> runs;
  for (int index = 0; index < std::ssize(letters); ++index) {
    if (letters[index].is_space()) continue;
    ColourRun& run = runs.emplace_back();
    run.first = index;
    run.rect = letters[index].rect();
    const CZone* zone = zone_of(page, letters[index]);
    run.dark_background = ImgAskInversion(page) || (zone && zone->flags.has(ZoneFlag::inverted));
    while (!per_letter && index + 1 < std::ssize(letters) && !ends_run(letters[index]) &&
           !is_initial(letters[index + 1])) {
      run.rect |= letters[++index].rect();
    }
    run.count = index + 1 - run.first;
  }
  return runs;
}

}  // namespace

Agreement compare_with_ocr_image(const CForeground& source, IMAGEINDEX other, const tagRECT& area) {
  const CImage* image = source.page.GetImage(other);
  CImage differences, second;
  if (!image || !differences.ConvertImageArea(source.ocr_image, 1, &area) ||
      !second.ConvertImageArea(*image, 1, &area) || !XorImgs(differences, second)) {
    return {};
  }
  const PixelCounts counts = ImageHistogram(differences);
  return {counts[0], counts[1]};
}

bool is_negative_initial(const CForeground& source, const tagRECT& box) {
  // The bilevel image of a rendered page has all its text black already.
  const IMAGEINDEX printed = source.page.GetImage(IMAGEINDEX::palette) ? IMAGEINDEX::preprocessed : IMAGEINDEX::bilevel;
  return Letter_polarity(source, box, printed) == Polarity::negative;
}

std::vector<ColourRun> measure_word_runs(const CForeground& source, bool per_letter) {
  std::vector<ColourRun> runs = word_runs(source.page, per_letter);
  ImgStartMultiThreadFunction(static_cast<int>(runs.size()), [&](int run) { measure_run(source, runs[run]); });
  return runs;
}

MeasuredColour measure_cell_ground(const CForeground& source, const tagRECT& interior, bool turned_text,
                                   std::span<const tagRECT> objects) {
  const tagRECT area = source.indexes->clipped(&interior);
  if (area.is_empty()) return {white_rgb, true};
  CImage covered = with_halo(ink_mask(source, area, turned_text));
  for (const tagRECT& object : objects) {
    const tagRECT in_mask = object.moved(-area.left, -area.top);
    covered.nsW32_SetRect(&in_mask);
  }
  const IndexCensus ground(source, area, covered, false);
  return ground.total() >= min_ground_pixels ? ground.colour() : MeasuredColour{white_rgb, false};
}

}  // namespace zelk
