// The order of preparation. Everything is measured on a draft, which has the input's own size unless its print is
// small. A grey page is thresholded for good only after it has been rescaled and straightened, so that its shades
// decide where the edges fall.
#include "host/page/preparation/prepared_page.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/language/script_groups.h"
#include "host/page/preparation/bar_codes.h"
#include "host/page/preparation/cell_codes.h"
#include "host/page/preparation/chart_bars.h"
#include "host/page/preparation/coloured_letters.h"
#include "host/page/preparation/dark_panels.h"
#include "host/page/preparation/descreen.h"
#include "host/page/preparation/dirt/borders.h"
#include "host/page/preparation/dirt/lone_specks.h"
#include "host/page/preparation/dirt/pen_strokes.h"
#include "host/page/preparation/dirt/punch_holes.h"
#include "host/page/preparation/dirt/speckle.h"
#include "host/page/preparation/dirt/stamps.h"
#include "host/page/preparation/dot_matrix.h"
#include "host/page/preparation/draft.h"
#include "host/page/preparation/fine_patterns.h"
#include "host/page/preparation/flat_panels.h"
#include "host/page/preparation/flatten.h"
#include "host/page/preparation/hatching.h"
#include "host/page/preparation/large_shapes.h"
#include "host/page/preparation/letter_boxes.h"
#include "host/page/preparation/letter_guard.h"
#include "host/page/preparation/letter_rings.h"
#include "host/page/preparation/letter_sense.h"
#include "host/page/preparation/page_scale.h"
#include "host/page/preparation/page_shape.h"
#include "host/page/preparation/pale_letters.h"
#include "host/page/preparation/pale_strokes.h"
#include "host/page/preparation/pictures.h"
#include "host/page/preparation/polarity.h"
#include "host/page/preparation/postal_codes.h"
#include "host/page/preparation/rules/broken_grids.h"
#include "host/page/preparation/rules/creases.h"
#include "host/page/preparation/rules/dotted_grids.h"
#include "host/page/preparation/rules/hairlines.h"
#include "host/page/preparation/rules/lines_on_text.h"
#include "host/page/preparation/rules/straight_grids.h"
#include "host/page/preparation/rules/thick_frames.h"
#include "host/page/preparation/rules/thin_lines.h"
#include "host/page/preparation/rules/word_frames.h"
#include "host/page/preparation/rules/worn_rules.h"
#include "host/page/preparation/small_marks.h"
#include "host/page/preparation/straighten.h"
#include "host/page/preparation/worn_type.h"

namespace zelk {
namespace {

// For a bilevel page that was resampled. A line one pixel wide comes out mid-grey where it falls between pixels, and
// would break at a threshold of one half.
constexpr int resampled_ink_threshold = 145;

int at_least_one(double value) { return std::max(1, static_cast<int>(std::lround(value))); }

Extenders commoner_extenders(const LanguageSet& languages) {
  const auto latin = std::ranges::count_if(languages.list(), is_latin, script_group_of);
  return latin == languages.size() ? Extenders::ascenders : latin == 0 ? Extenders::descenders : Extenders::either;
}

// A fax's pixels are twice as high as wide.
ImageSize size_in_square_pixels(ImageSize size, Resolution resolution) {
  constexpr double max_elongation = 4;
  constexpr double min_elongation = 1.1;
  const auto [x_dpi, y_dpi] = resolution;
  if (x_dpi <= 0 || y_dpi <= 0) return size;
  const double elongation = static_cast<double>(std::max(x_dpi, y_dpi)) / std::min(x_dpi, y_dpi);
  if (elongation < min_elongation || elongation > max_elongation) return size;
  if (x_dpi > y_dpi) return {size.width, at_least_one(size.height * elongation)};
  return {at_least_one(size.width * elongation), size.height};
}

// A till's paper is narrow and its letters are large, so that no line holds more than some 50 of them.
bool is_strip(ImageSize size) {
  constexpr int widest = 43 * usual_text_height;
  return size.width < widest && size.height > size.width;
}

void mend_grids(EditedPage page, const Components& ink, int text_height) {
  const bool is_straight = mend_straight_grids(page, ink, text_height).has_value();
  if (!is_straight) mend_broken_grids(page, ink, text_height);
}

class Preparation {
 public:
  Preparation(const CImage& input, const PreparationOptions& options)
      : options_(options),
        input_size_(input.size()),
        input_resolution_(input.resolution()),
        bilevel_input_(input.bits_per_pixel() == 1) {}

  PreparedPage run(CImage input) && {
    take_input(std::move(input));
    clean_page();
    if (options_.straighten) level_steep_text();
    if (options_.turn_upright) turn_upright();
    note_pictures();
    mend_letters();
    const ScaleEvidence evidence = scale_evidence();
    const PageScale scale = choose_scale(evidence);
    resize(scale.factor / enlargement_);
    const double slope = straighten();
    return finish(scale, paper_dpi_of(evidence), slope);
  }

 private:
  ImageSize size_now() const { return page_.size(); }
  bool is_grey() const { return page_.bits_per_pixel() == 8; }

  void resize(double factor) {
    shape_.resize(page_, {at_least_one(page_.width() * factor), at_least_one(page_.height() * factor)});
  }

  void take_input(CImage input) {
    const bool is_colour = input.bits_per_pixel() == 24;
    if (is_colour) colours_ = colourfulness(input);
    if (bilevel_input_ || (!is_colour && !input.IsPalette())) {
      page_ = std::move(input);
    } else {
      page_.ConvertImageArea(input, 8);
    }
    if (!options_.black_on_white.empty()) {
      shaded_ = is_colour && options_.keep_colour ? std::move(input) : std::move(page_);
      page_ = options_.black_on_white;
    } else if (!bilevel_input_) {
      shaded_ = is_colour && options_.keep_colour ? std::move(input) : page_;
    }
    shape_.resize(page_, size_in_square_pixels(input_size_, input_resolution_));
    const CleaningStep given{guess_text_height(size_now(), options_.dpi), TextGround::as_given};
    guarded(page_, given, wipe_cell_codes);
    guarded(page_, given, wipe_bar_codes);
    melt_fine_patterns(page_);
    if (is_light_on_dark(page_)) page_.InvertRect();
    // Only a fax has been resized by now, and hardly any is in colour.
    const CImage no_colours;
    const CImage& colours = colours_.size() == page_.size() ? colours_ : no_colours;
    guarded(page_, given, wipe_frames_round_words, colours, options_.languages);
    if (!colours.empty()) darken_light_coloured_words(page_, colours, options_.languages);
  }

  // Each step looks at the draft of a clean page. What it finds is mended on the raw page, which is then cleaned anew
  // for the height that the text turned out to have. That can be measured only on a clean page, so a guess comes first.
  void clean_page() {
    CImage raw = std::move(page_);
    clean(raw, guess_text_height(raw.size(), options_.dpi));
    if (mend_lines_of_screen(raw)) clean(raw, cleaned_for_);
    if (const std::optional<double> height = height_of_small_print()) clean_enlarged(raw, *height);
    if (choose_look_of_worn_type()) clean(raw, text_height());
    join_dots_of_printer(raw);
    if (!is_cleaned_for_its_text()) clean(raw, text_height());
    mend_grids_of_scan(raw);
    // Small print without grain has a screen in its pictures at most, and cleaning it once more would take long.
    std::optional<CImage> smooth =
        enlargement_ > 1 ? std::nullopt : descreened(raw, draft_->page(), draft_->ink(), text_height());
    if (smooth) clean(std::move(*smooth), text_height());
    remove_stamps();
    wipe_dirt(text_height());
  }

  void clean(CImage raw, int text_height) {
    page_ = std::move(raw);
    cleaned_for_ = text_height;
    const CleaningStep grounds{text_height, TextGround::tinted};
    // Wherever it stands clear of letters, a pale crease would pass for a ground.
    guarded(page_, grounds, wipe_creases, text_height);
    // The greys of a bilevel page are melted engravings.
    if (!bilevel_input_ && is_grey())
      guarded(page_, grounds, lighten_flat_panels, page_white(page_), text_height, enlargement_ > 1);
    guarded(page_, grounds, lighten_dark_panels, text_height);
    guarded(page_, grounds, wipe_hatching, text_height);
    CImage shades;
    if (is_grey()) {
      guarded(page_, grounds, settle_large_shapes, text_height);
      const Print print = enlargement_ > 1 ? Print::enlarged : Print::as_given;
      shades = std::exchange(page_, flatten(page_, text_height, look_.edges, print, &options_.languages));
    }
    make_draft(std::move(shades));
    const CleaningStep drawings{text_height};
    tidy(drawings, wipe_chart_bars, draft_->page(), draft_->ink(), text_height);
    tidy(drawings, wipe_postal_codes, draft_->ink());
    tidy(drawings, free_letters_from_thin_lines, draft_->ink(), text_height);
  }

  int text_height() { return at_least_one(draft_->text_height().value_or(cleaned_for_)); }

  bool is_cleaned_for_its_text() {
    constexpr double tolerance = 1.6;  // at 1.25, words are lost; at 2.2, as many are lost as won
    const auto [less, more] = std::minmax({cleaned_for_, text_height()});
    return more <= tolerance * less;
  }

  // They are thin and regular only at the size at which they were drawn. False if none had to be mended.
  bool mend_lines_of_screen(CImage& screen) {
    constexpr int highest_text = 20;
    const int height = text_height();
    if (!is_grey() || bilevel_input_ || height > highest_text || has_grain(draft_->shades(), height)) return false;
    const CleaningStep lines{height, TextGround::tinted};
    const bool has_grid = guarded(screen, lines, close_dotted_grids, height);
    return guarded(screen, lines, part_text_from_lines, height) || has_grid;
  }

  // Most steps are made for letters of 15 pixels and more. In smaller ones they fill the counters and break hairlines,
  // and then clear print passes for worn type. On grainy paper the grain would grow with the letters.
  std::optional<double> height_of_small_print() {
    // Scans and screenshots gained up to 11 pixels. At 12 and 13 they did not, and a faded receipt lost the points of
    // its sums.
    constexpr double height_without_gain = 12;
    if (!is_grey() || bilevel_input_ || largest_enlargement(size_now()) <= 1) return std::nullopt;
    const std::optional<double> height = draft_->text_height();
    const bool is_small = height && *height < height_without_gain;
    return is_small && !has_grain(draft_->shades(), at_least_one(*height)) ? height : std::nullopt;
  }

  void clean_enlarged(CImage& raw, double height) {
    enlargement_ = std::min(usual_text_height / height, largest_enlargement(raw.size()));
    page_ = std::move(raw);
    resize(enlargement_);
    raw = page_;
    clean(raw, at_least_one(height * enlargement_));
    look_.threshold = threshold_of_small_print(page_, cleaned_for_, enlargement_, options_.languages);
    renew_draft();
  }

  // True if the page has to be flattened in another way than it was.
  bool choose_look_of_worn_type() {
    if (!is_grey()) return false;
    const std::vector<tagRECT> marks = mark_boxes(draft_->ink());
    // Cleaned for another height, worn type can pass for clear print.
    if (is_cleaned_for_its_text()) {
      is_worn_ = !is_clear_print(draft_->page(), marks, options_.languages);
      // Enlarged print has no grain, and its threshold has just been chosen.
      if (!is_worn_ || enlargement_ > 1) return false;
    }
    const std::optional<PrintLook> best =
        best_look_of_worn_type(draft_->shades(), text_height(), marks.size(), look_, options_.languages);
    is_worn_ = best.has_value();
    if (!best) return false;
    return *best != std::exchange(look_, *best);
  }

  // Loose dots would pass for tiny letters, and the text for as high as they are.
  void join_dots_of_printer(CImage& raw) {
    std::optional<CImage> joined = with_dots_joined(draft_->page(), draft_->ink());
    if (!joined || spoils_letters(draft_->page(), ImageCutThreshold(*joined, ink_threshold), options_.languages))
      return;
    dot_matrix_ = true;
    page_ = raw = std::move(*joined);
    renew_draft();
  }

  // The dots of worn rules would pass for a halftone, and those of a halftone for worn rules. So if the page still has
  // a halftone once they are mended, its dots were no rules, and it is left as it was.
  void mend_grids_of_scan(CImage& scan) {
    if (is_grey()) return;
    const int height = text_height();
    const CleaningStep whole_page{.text_height = height, .scope = Scope::page};
    CImage mended = scan;
    if (!guarded(mended, whole_page, mend_grids, draft_->ink(), height)) return;
    clean(mended, text_height());
    if (!descreened(mended, draft_->page(), draft_->ink(), text_height())) scan = std::move(mended);
  }

  void remove_stamps() {
    // The joined dots of a printer were never flattened.
    if (!is_grey() || dot_matrix_) return;
    const int height = text_height();
    CImage& shades = draft_->shades();
    if (guarded(shades, {height, TextGround::tinted}, wipe_stamps, draft_->ink(), std::exchange(colours_, {}), height,
                enlargement_, options_.languages))
      clean(std::move(shades), height);
  }

  void wipe_dirt(int text_height) {
    // A band or a panel at the page's edge may be a border, or hold light text.
    const CleaningStep borders{text_height, TextGround::as_given};
    const CleaningStep things{text_height};
    const CleaningStep whole_page{.text_height = text_height, .scope = Scope::page};
    tidy(borders, wipe_borders, draft_->page(), draft_->ink(), text_height);
    tidy(things, wipe_punch_holes, draft_->ink(), text_height);
    tidy(whole_page, wipe_speckle, draft_->ink(), text_height);
    if (lighten_threshold(text_height)) tidy(borders, wipe_borders, draft_->page(), draft_->ink(), text_height);
    if (!bilevel_input_ && !dot_matrix_ && has_pale_strokes(page_))
      tidy(things, wipe_worn_rules, draft_->ink(), text_height);
  }

  // For pale strokes. False if the page has none, or is thresholded by other measures already.
  bool lighten_threshold(int text_height) {
    // The dots of a printer have just been thickened as far as they may be.
    if (bilevel_input_ || dot_matrix_ || look_.edges != Edges::sharp || enlargement_ > 1) return false;
    const int before = std::exchange(look_.threshold, std::max(look_.threshold, threshold_for(page_, text_height)));
    if (look_.threshold == before) return false;
    renew_draft();
    return true;
  }

  // Lets `clean` change the image, and undoes that wherever it took letters away. False if it had nothing to do.
  template <typename Clean, typename... Facts>
  bool guarded(CImage& image, const CleaningStep& step, Clean clean, const Facts&... facts) const {
    CImage before;
    clean(EditedPage(image, before), facts...);
    if (before.empty()) return false;
    put_lost_letters_back(before, image, step, options_.languages);
    return true;
  }

  // The same for the page, of which a new draft is then made.
  template <typename Clean, typename... Facts>
  void tidy(const CleaningStep& step, Clean clean, const Facts&... facts) {
    if (guarded(page_, step, clean, facts...)) renew_draft();
  }

  CImage thresholded() const {
    return ImageCutThreshold(page_, bilevel_input_ ? resampled_ink_threshold : look_.threshold);
  }

  void make_draft(CImage shades) {
    const DraftOrigin origin{enlargement_, is_scanner_dpi(input_resolution_.x)};
    draft_ = Draft(is_grey() ? thresholded() : page_, std::move(shades), origin, options_.languages);
  }

  void renew_draft() { make_draft(std::move(draft_->shades())); }

  // Nothing else can be measured on such a page. What slope remains is taken out later, as on any other.
  void level_steep_text() {
    const std::optional<double> slope = steep_slope(draft_->marks());
    if (!slope) return;
    const Straightening plan(size_now(), *slope);
    if (!plan.is_affordable()) return;
    // The lines of a halftone screen or of hatching give a slope too, but no words.
    const CImage trial =
        ImageCutThreshold(straightened(ImgConvert1to8LUT(draft_->page(), {255, 0}), plan), resampled_ink_threshold);
    if (letters_in_words(mark_boxes(Components(trial))) <= letters_in_words(mark_boxes(draft_->ink()))) return;
    shape_.straighten(page_, *slope);
    const CImage& shades = draft_->shades();
    make_draft(shades.empty() ? CImage() : straightened(shades, plan));
  }

  void turn_upright() {
    // In standard deviations. At 5, more pages that lie on their side or upside down stay as they are.
    constexpr double min_turn_certainty = 4;
    // The commas below capitals and figures pass for descenders, and speak for the wrong side by up to 6.
    constexpr double beyond_doubt = 8;
    constexpr double overwhelming = 10;
    const std::vector<tagRECT>& marks = draft_->marks();
    TurnEvidence evidence = turn_evidence(marks, commoner_extenders(options_.languages));
    // A few lines, or hairlines lost in worn type, can mislead the measures. Most pages need no second look.
    if (evidence.sideways || evidence.certainty < beyond_doubt) {
      const auto by_letters =
          upright_certainty_by_letters(draft_->page(), marks, evidence.sideways, options_.languages);
      if (std::abs(by_letters.value_or(0)) >= min_turn_certainty) {
        evidence.certainty = *by_letters;
      } else if (by_letters && !evidence.sideways && evidence.certainty > -overwhelming) {
        evidence.certainty = 0;  // the letters would have said so if the page were upside down
      }
    }
    const IMG_ROTATE turn = turn_by(evidence, min_turn_certainty).value_or(IMG_ROTATE::none);
    if (turn == IMG_ROTATE::none) return;
    shape_.turn(page_, turn);
    CImage& shades = draft_->shades();
    shades.RotateImageArea(shades, nullptr, turn);
    renew_draft();
  }

  void note_pictures() {
    const double height = draft_->text_height().value_or(guess_text_height(size_now(), options_.dpi));
    const CImage& shades = draft_->shades();
    is_grey_scan_ = !bilevel_input_ && !shades.empty() && has_grain(shades, at_least_one(height));
    pictures_ = find_pictures(draft_->page(), draft_->ink(), std::exchange(draft_->shades(), {}), at_least_one(height));
    pictures_to_input_ = shape_.from_input().inverse();
  }

  void mend_letters() {
    const std::optional<double> text_height = draft_->text_height();
    if (!text_height) return;
    const CleaningStep letters{at_least_one(*text_height)};
    guarded(page_, letters, wipe_specks_over_letters, draft_->ink(), *text_height);
    if (!is_grey()) guarded(page_, letters, bridge_broken_hairlines, draft_->ink(), *text_height);
  }

  ScaleEvidence scale_evidence() {
    const ScaleEvidence evidence{.size = size_now(),
                                 .bilevel = bilevel_input_,
                                 .tagged_dpi = std::max(input_resolution_.x, input_resolution_.y),
                                 .given_dpi = options_.dpi,
                                 .text_height = draft_->text_height(),
                                 .small_print_height = height_of_smallest_letters()};
    return enlargement_ > 1 ? before_enlargement(evidence, enlargement_) : evidence;
  }

  // The crumbs of a hatching stand in rows as small print does, and a table would be enlarged for them.
  std::optional<double> height_of_smallest_letters() {
    constexpr double min_known_share = 0.12;  // crumbs have up to 0.08, and blurred letters 0.18 and more
    constexpr double highest_crumb = 10;
    const std::vector<tagRECT>& marks = draft_->marks();
    const std::optional<double> height = small_print_height(marks);
    if (!height || bilevel_input_ || *height > highest_crumb * enlargement_) return height;
    std::vector<tagRECT> smallest = marks;
    std::erase_if(smallest,
                  [&](const tagRECT& mark) { return mark.height() > *height || 2 * mark.height() < *height; });
    const auto known = std::ranges::count(are_known_letters(draft_->page(), smallest, options_.languages), true);
    return known >= min_known_share * static_cast<double>(smallest.size()) ? height : std::nullopt;
  }

  // Answers the slope that is left.
  double straighten() {
    // 0.3 degrees. Scans and photographs lose words if it is half as much, and if it is 0.5 degrees.
    constexpr double slope_left_alone = 0.0052;
    const double slope = text_slope(letter_boxes(draft_->marks()));
    if (!options_.straighten || std::abs(slope) < slope_left_alone) return slope;
    shape_.straighten(page_, slope);
    return 0;
  }

  PreparedPage finish(const PageScale& scale, double paper_dpi, double slope) {
    PreparedPage result;
    if (is_grey() && !dot_matrix_ && look_.edges != Edges::sharp) darken_pale_letters(page_, look_.threshold);
    result.bilevel = is_grey() ? thresholded() : std::move(page_);
    if (enlargement_ > 1 && is_grey()) complete_small_marks(result.bilevel, page_, look_.threshold);
    const CleaningStep last{usual_text_height};
    // The gaps in a drawn grid are meant: they part labels, and the hours of a calendar.
    if (is_grey_scan_)
      guarded(result.bilevel, last, close_straight_grids, Components(result.bilevel), usual_text_height);
    guarded(result.bilevel, last, free_letters_from_thick_frames);
    guarded(result.bilevel, last, wipe_pen_strokes_in_text);
    guarded(result.bilevel, last, wipe_rings_round_letters, options_.languages);
    guarded(result.bilevel, last, [&](EditedPage page) { result.letter_boxes = wipe_letter_boxes(page); });
    if (!pictures_.areas.empty()) {
      result.noise_map = noise_map_of(pictures_, pictures_to_input_.then(shape_.from_input()), result.bilevel.size());
      guarded(result.bilevel, last, melt_pictures, result.noise_map);
    }
    result.shaded = shape_.reshaped(std::move(shaded_));
    // A resolution that was only judged from the text is too rough to pass on.
    const bool dpi_is_known = options_.dpi || scale.input_dpi == input_resolution_.x;
    const int dpi = dpi_is_known ? at_least_one(scale.input_dpi * scale.factor) : standard_dpi;
    result.bilevel.set_resolution({dpi, dpi});
    result.shaded.set_resolution({dpi, dpi});
    result.slope = slope;
    result.dot_matrix = dot_matrix_;
    result.small_print = enlargement_ > 1;
    // A newspaper's column or the screen of a telephone is as narrow, but its letters are clear.
    result.receipt = is_worn_ && is_strip(result.bilevel.size());
    result.to_input = shape_.from_input().inverse();
    result.input_size = input_size_;
    const ImageSize square = size_in_square_pixels(input_size_, input_resolution_);
    result.input_resolution = {at_least_one(paper_dpi * input_size_.width / square.width),
                               at_least_one(paper_dpi * input_size_.height / square.height)};
    return result;
  }

  const PreparationOptions& options_;
  const ImageSize input_size_;
  const Resolution input_resolution_;
  const bool bilevel_input_;
  CImage page_;  // bilevel, or grey with white paper and black ink
  CImage shaded_;
  CImage colours_;  // how colourful the input is, until its stamps are wiped off
  PageShape shape_;
  double enlargement_ = 1;  // of small print, before anything else
  bool dot_matrix_ = false;
  bool is_worn_ = false;
  bool is_grey_scan_ = false;
  PrintLook look_;

  std::optional<Draft> draft_;  // of the page as it is now, until it is scaled and straightened
  int cleaned_for_ = 0;         // the height of text that was expected
  Pictures pictures_;           // on the draft
  PageTransform pictures_to_input_;
};

}  // namespace

PreparedPage prepare_page(CImage input, const PreparationOptions& options) {
  return Preparation(input, options).run(std::move(input));
}

}  // namespace zelk
