#include "host/page/preparation/page_scale.h"

#include <algorithm>
#include <cmath>

namespace zelk {
namespace {

struct Range {
  double least;
  double most;
  bool contains(double value) const { return least <= value && value <= most; }
};

constexpr Range scanner_dpi{150, 1200};
// At the standard resolution: type of about 6 to 18 points.
constexpr Range believable_text_height{17, 52};

// Factors so near 1 that resampling would gain less than it costs; a bilevel page has more to lose.
constexpr Range harmless_for_grey{0.75, 1.08};
constexpr Range harmless_for_bilevel{0.7, 1.25};

constexpr double min_small_print_height = 16;
constexpr double enlarged_small_print_height = 24;
constexpr double max_body_height = 90;

constexpr double max_factor = 6;
constexpr double max_enlarged_pixels = 60e6;
// Leaves room for the frame to grow when the page is straightened.
constexpr double longest_side = 0.78 * max_image_side;

double dpi_for(double text_height) { return text_height * standard_dpi / usual_text_height; }

// Marks so small that the sheet would be larger than a broadsheet are the grain of a picture.
bool has_believable_text(const ScaleEvidence& evidence) {
  constexpr double longest_sheet_inches = 34;
  if (!evidence.text_height) return false;
  const auto [short_side, long_side] = std::minmax(evidence.size.width, evidence.size.height);
  // A long strip, such as a receipt, is judged by its width.
  return std::min(long_side, 2 * short_side) <= longest_sheet_inches * dpi_for(*evidence.text_height);
}

bool text_agrees_with_tag(const ScaleEvidence& evidence) {
  return has_believable_text(evidence) && is_scanner_dpi(evidence.tagged_dpi) &&
         believable_text_height.contains(*evidence.text_height * standard_dpi / evidence.tagged_dpi);
}

double input_dpi_of(const ScaleEvidence& evidence) {
  if (evidence.given_dpi) return *evidence.given_dpi;
  const bool tag_is_usable = is_scanner_dpi(evidence.tagged_dpi);
  if (!has_believable_text(evidence)) return tag_is_usable ? evidence.tagged_dpi : standard_dpi;
  return evidence.bilevel && text_agrees_with_tag(evidence) ? evidence.tagged_dpi : dpi_for(*evidence.text_height);
}

// Large type suffers less from being enlarged than small print from staying small. Not so on a bilevel page, which
// has no shades to recover, and whose small marks are more often the splinters of worn type.
// A page is not reduced for the sake of a huge price if the line below that would be lost.
double allowing_for_small_print(double factor, const ScaleEvidence& evidence) {
  if (evidence.bilevel || !has_believable_text(evidence) || !evidence.small_print_height) return factor;
  if (*evidence.small_print_height * factor >= min_small_print_height) return factor;
  const double largest = std::max(max_body_height / *evidence.text_height, 1.0);
  return std::max(factor, std::min(enlarged_small_print_height / *evidence.small_print_height, largest));
}

}  // namespace

bool is_scanner_dpi(int tagged_dpi) { return scanner_dpi.contains(tagged_dpi); }

ScaleEvidence before_enlargement(ScaleEvidence measured, double enlargement) {
  const auto reduced = [&](int length) { return static_cast<int>(std::lround(length / enlargement)); };
  measured.size = {reduced(measured.size.width), reduced(measured.size.height)};
  if (measured.text_height) *measured.text_height /= enlargement;
  if (measured.small_print_height) *measured.small_print_height /= enlargement;
  measured.enlargement = enlargement;
  return measured;
}

double largest_enlargement(ImageSize size) {
  const double roomiest = std::max(1.0, std::sqrt(max_enlarged_pixels / size.width / size.height));
  return std::min({max_factor, roomiest, longest_side / std::max(size.width, size.height)});
}

PageScale choose_scale(const ScaleEvidence& evidence) {
  const double dpi = input_dpi_of(evidence);
  const double wanted = standard_dpi / dpi;
  const Range& harmless = evidence.bilevel ? harmless_for_bilevel : harmless_for_grey;
  double factor = harmless.contains(wanted / evidence.enlargement) ? evidence.enlargement : wanted;
  // Large text is often a slide's or a title page's, with small print beside it, so it is reduced no more than needed.
  if (factor < 1 && !evidence.given_dpi && dpi != evidence.tagged_dpi) factor /= harmless_for_grey.least;
  if (!evidence.given_dpi) factor = allowing_for_small_print(factor, evidence);
  return {dpi, std::min(factor, largest_enlargement(evidence.size))};
}

double paper_dpi_of(const ScaleEvidence& evidence) {
  return !evidence.given_dpi && text_agrees_with_tag(evidence) ? evidence.tagged_dpi : input_dpi_of(evidence);
}

int guess_text_height(ImageSize size, std::optional<int> dpi) {
  constexpr int usual_page_inches = 11;
  constexpr int min_guess = 18;
  constexpr int max_guess = 120;
  const int height =
      dpi.value_or(std::max(size.width, size.height) / usual_page_inches) / (standard_dpi / usual_text_height);
  return std::clamp(height, dpi ? min_guess / 2 : min_guess, max_guess);
}

}  // namespace zelk
