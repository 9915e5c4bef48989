// Notes what a page draws, and where.
#include "pdf/page_survey.h"

#include <GfxFont.h>
#include <Stream.h>

#include <optional>

#include "host/page/pdf_info.h"
#include "pdf/missing_fonts.h"

namespace zelk::pdf {
namespace {

// In points.
constexpr double thickest_rule = 4;
// Each path's box is widened by this on all four sides before it is compared with a group, so
// paths less than 6 points apart join.
constexpr double gap_within_drawing = 6;
constexpr double max_pen_letter = 15;
// Holds for drawings and for drawn letters separately. Once a list is full, further paths far from
// every group enlarge the last one instead of being dropped.
constexpr std::size_t max_drawings = 500;
// Images beyond this are not noted, and then hide no letters either.
constexpr std::size_t max_images = 10'000;
constexpr std::size_t max_turned_runs = 1000;

// In device coordinates. The extent is cut to the clip, but the longest piece is measured before
// that.
struct PathOutline {
  Extent extent;
  bool is_rectilinear = true;  // as rules, frames and tinted boxes are
  double longest_piece = 0;    // the greatest side of a subpath
};

// Control points of curves are added like end points. A Bézier curve stays within the hull of its
// control points, so the box may be too large but never too small.
PathOutline outline_of(const GfxState& state) {
  constexpr double min_slant = 0.5;
  PathOutline outline;
  const GfxPath& path = *state.getPath();
  for (int i = 0; i < path.getNumSubpaths(); ++i) {
    const GfxSubpath& piece = *path.getSubpath(i);
    PagePoint previous;
    Extent extent;
    for (int j = 0; j < piece.getNumPoints(); ++j) {
      const PagePoint point = on_device(state, piece.getX(j), piece.getY(j));
      // The smaller of the two steps is zero for a level or upright line. From (10, 10) to (50,
      // 10.3) it is 0.3, which passes as straight; to (50, 12) it is 2, which does not.
      const double slant = j == 0 ? 0 : std::min(std::abs(point.x - previous.x), std::abs(point.y - previous.y));
      if (piece.getCurve(j) || slant > min_slant) outline.is_rectilinear = false;
      extent.add(point);
      previous = point;
    }
    outline.extent |= extent;
    // Taken for each subpath, so that a whole word stroked as one path is still judged by the size
    // of its letters.
    outline.longest_piece = std::max({outline.longest_piece, extent.width(), extent.height()});
  }
  outline.extent = outline.extent & clip_extent(state);
  return outline;
}

enum class Paint { fill, stroke };

// Of a pattern it is only known that it may be.
bool is_coloured(GfxState& state, Paint paint) {
  constexpr int min_spread = gfxColorComp1 / 50;
  const GfxColorSpace* space = paint == Paint::fill ? state.getFillColorSpace() : state.getStrokeColorSpace();
  if (space->getMode() == csPattern) return true;
  GfxRGB colour;
  space->getRGB(paint == Paint::fill ? state.getFillColor() : state.getStrokeColor(), &colour);
  // The three components of a grey are equal. A spread of up to a fiftieth of the full range still
  // counts as grey.
  const auto [least, most] = std::minmax({colour.r, colour.g, colour.b});
  return most - least > min_spread;
}

// Goes by the colour space alone, without reading pixels: a grey picture stored as RGB counts as
// coloured. An indexed image has one component, but its palette may hold colours.
bool is_coloured(GfxImageColorMap& map) {
  return map.getNumPixelComps() > 1 || map.getColorSpace()->getMode() == csIndexed;
}

// The room of a letter as its font's size gives it. Nothing where that is not known, or the letter stands aslant.
std::optional<TextRun> turned_letter(GfxState& state, PagePoint origin, PagePoint end) {
  constexpr double ascent = 0.9;  // in ems, with an accent
  constexpr double descent = 0.22;
  constexpr double max_slant = 0.02;
  constexpr double usual_unit = 0.001;
  const GfxFont& font = *state.getFont();
  // A Type 3 font sets its own unit, so its size tells the height of a letter only if that unit is
  // about the usual thousandth of an em.
  if (font.getType() == fontType3 && std::abs(font.getFontMatrix()[3] - usual_unit) > usual_unit / 10)
    return std::nullopt;
  double along_x = 0, along_y = 0, up_x = 0, up_y = 0;
  state.getFontTransMat(&along_x, &along_y, &up_x, &up_y);
  if (std::abs(along_x) > max_slant * std::abs(along_y)) return std::nullopt;
  TextRun letter{.turn = turn_of_text(state), .letter_count = 1};
  // The line runs up or down the page, so ascent and descent lie along x and the advance along y.
  // With an em of 10 points, up to the right, and the origin at x = 100, the box reaches from 97.8
  // to 109. If up is to the left, up_x is negative and the sides swap.
  letter.extent.add({origin.x + ascent * up_x, origin.y});
  letter.extent.add({origin.x - descent * up_x, end.y});
  return letter;
}

// Half the advance along the line and a quarter of an em above it. Both are added as vectors, so
// this works for letters at any angle.
PagePoint middle_of_letter(const GfxState& state, PagePoint origin, PagePoint end) {
  constexpr double height = 0.25;  // in ems
  double along_x = 0, along_y = 0, up_x = 0, up_y = 0;
  state.getFontTransMat(&along_x, &along_y, &up_x, &up_y);
  return {(origin.x + end.x) / 2 + height * up_x, (origin.y + end.y) / 2 + height * up_y};
}

// Poppler calls these methods in the order in which the page paints. What is noted so far is
// therefore what lies below the next image.
class Surveyor : public OutputDev {
 public:
  explicit Surveyor(PageSurvey& survey) : survey_(survey) {}

  bool upsideDown() override { return true; }
  bool useDrawChar() override { return true; }
  // Letters of Type 3 fonts thus arrive in drawChar like others, and the paths they are made of
  // are not counted.
  bool interpretType3Chars() override { return false; }
  // Otherwise they would be broken up into thousands of fills.
  bool useTilingPatternFill() override { return true; }
  bool useShadedFills(int) override { return true; }

  void startPage(int, GfxState* state, XRef*) override {
    survey_.page = {0, 0, state->getPageWidth(), state->getPageHeight()};
  }
  void beginMarkedContent(const char* name, Dict* properties) override { marks_.begin(name, properties); }
  void endMarkedContent(GfxState*) override { marks_.end(); }

  void updateFont(GfxState* state) override {
    if (state->getFont()) name_stand_in(*state->getFont());
  }
  void drawChar(GfxState* state, double x, double y, double dx, double dy, double origin_x, double origin_y, CharCode,
                int, const Unicode* text, int length) override {
    // Such letters leave no trace in the survey, not even in its colour or font flags.
    if (state->getRender() == invisible_text || state->getFillOpacity() == 0) return;
    // Stops at one more than the limit, so that a page with too many letters differs from one that
    // is just full.
    if (survey_.letters.size() <= max_pdf_letters) survey_.letters.push_back(on_device(*state, x, y));
    // A space has no ink that could belong to a line or cross one. A letter without known Unicode
    // may have some, and is kept.
    if (length < 1 || text[0] != u' ')
      note_turn(*state, on_device(*state, x - origin_x, y - origin_y),
                on_device(*state, x - origin_x + dx, y - origin_y + dy));
    survey_.has_drawn_font |= state->getFont()->getType() == fontType3;
    survey_.has_colour = survey_.has_colour || is_coloured(*state, Paint::fill);
  }

  void stroke(GfxState* state) override { note_path(*state, Paint::stroke); }
  void fill(GfxState* state) override { note_path(*state, Paint::fill); }
  void eoFill(GfxState* state) override { note_path(*state, Paint::fill); }

  bool tilingPatternFill(GfxState*, Gfx*, Catalog*, GfxTilingPattern*, const double*, int, int, int, int, double,
                         double) override {
    return note_pattern();
  }
  bool functionShadedFill(GfxState*, GfxFunctionShading*) override { return note_pattern(); }
  bool axialShadedFill(GfxState*, GfxAxialShading*, double, double) override { return note_pattern(); }
  bool radialShadedFill(GfxState*, GfxRadialShading*, double, double) override { return note_pattern(); }
  bool gouraudTriangleShadedFill(GfxState*, GfxGouraudTriangleShading*) override { return note_pattern(); }
  bool patchMeshShadedFill(GfxState*, GfxPatchMeshShading*) override { return note_pattern(); }

  // The base class skips the data of an inline image.
  void drawImageMask(GfxState* state, Object* ref, Stream* data, int width, int height, bool invert, bool interpolate,
                     bool is_inline) override {
    // A mask is painted in the current fill colour, so its colour is that of the fill.
    note_image(*state, {width, height}, /*is_bilevel=*/true, is_coloured(*state, Paint::fill));
    OutputDev::drawImageMask(state, ref, data, width, height, invert, interpolate, is_inline);
  }
  void drawImage(GfxState* state, Object* ref, Stream* data, int width, int height, GfxImageColorMap* map,
                 bool interpolate, const int* masked_colours, bool is_inline) override {
    survey_.has_jpeg |= data->getKind() == strDCT;
    const bool is_bilevel = map->getNumPixelComps() == 1 && map->getBits() == 1;
    const Extent visible = note_image(*state, {width, height}, is_bilevel, !is_bilevel && is_coloured(*map));
    // Only letters painted before the image are struck out, as the text under a scan is. Those
    // painted later stay. A turned run goes as a whole, even if the image covers just a part of
    // it.
    if (hides_what_is_below(*state, masked_colours)) {
      std::erase_if(survey_.letters, [&](PagePoint letter) { return visible.contains(letter); });
      std::erase_if(survey_.turned_runs, [&](const TextRun& run) { return (run.extent & visible).area() > 0; });
    }
    OutputDev::drawImage(state, ref, data, width, height, map, interpolate, masked_colours, is_inline);
  }
  void drawMaskedImage(GfxState* state, Object*, Stream* data, int width, int height, GfxImageColorMap* map, bool,
                       Stream*, int mask_width, int mask_height, bool, bool) override {
    survey_.has_jpeg |= data->getKind() == strDCT;
    // The mask may be finer than the picture it cuts out, as in a scan in layers. A picture 800
    // pixels wide with a mask of 2400 is noted as 2400 wide. Letters below are kept, since they
    // may show through.
    note_image(*state, {std::max(width, mask_width), std::max(height, mask_height)}, false, is_coloured(*map));
  }
  void drawSoftMaskedImage(GfxState* state, Object*, Stream* data, int width, int height, GfxImageColorMap* map, bool,
                           Stream*, int mask_width, int mask_height, GfxImageColorMap*, bool) override {
    survey_.has_jpeg |= data->getKind() == strDCT;
    note_image(*state, {std::max(width, mask_width), std::max(height, mask_height)}, false, is_coloured(*map));
  }

 private:
  // Letters turned a quarter are gathered into runs, and of others only the middle is kept. A
  // quarter-turned letter whose box is not known goes into neither list.
  void note_turn(GfxState& state, PagePoint origin, PagePoint end) {
    const IMG_ROTATE turn = turn_of_text(state);
    if (turn != IMG_ROTATE::left && turn != IMG_ROTATE::right) {
      if (survey_.other_letters.size() <= max_pdf_letters)
        survey_.other_letters.push_back(middle_of_letter(state, origin, end));
      return;
    }
    const std::optional<TextRun> letter = turned_letter(state, origin, end);
    if (!letter) return;
    std::vector<TextRun>& runs = survey_.turned_runs;
    // Only the latest run is tried, so a line whose letters are interrupted by those of another
    // line becomes several runs.
    if (runs.empty() || !goes_on_with(runs.back(), *letter)) {
      if (runs.size() == max_turned_runs) return;
      // The run begins without extent or letters; the lines below add the first letter as they do
      // later ones.
      runs.push_back({.turn = turn});
    }
    runs.back().extent |= letter->extent;
    ++runs.back().letter_count;
  }

  // The box of a turned letter is as wide as the letter is high. With a height of 11.2 points, the
  // letter must share more than 5.6 of the run's width and begin less than 16.8 from its end. The
  // gap is negative where they overlap, and it is the same whether the line runs up or down.
  static bool goes_on_with(const TextRun& run, const TextRun& letter) {
    constexpr double max_gap = 1.5;  // in heights of the letters
    const double height = letter.extent.width();
    const double shared =
        std::min(run.extent.right, letter.extent.right) - std::max(run.extent.left, letter.extent.left);
    const double gap = std::max(run.extent.top, letter.extent.top) - std::min(run.extent.bottom, letter.extent.bottom);
    return run.turn == letter.turn && shared > height / 2 && gap < max_gap * height;
  }

  // Returning true tells Poppler that the fill is done. Its extent is not noted, so a pattern
  // counts as a path and as colour but belongs to no drawing or marked area.
  bool note_pattern() {
    ++survey_.path_count;
    return survey_.has_colour = true;
  }

  void note_path(GfxState& state, Paint paint) {
    const auto [extent, is_rectilinear, longest_piece] = outline_of(state);
    const bool coloured = is_coloured(state, paint);
    ++survey_.path_count;
    survey_.marked_areas[marks_.current()] |= extent;
    survey_.has_colour |= coloured;
    if (paint == Paint::fill) {
      survey_.filled_curve_count += !is_rectilinear;
      // A coloured rule of 300 by 2 points is no area, but a tinted box of 300 by 20 is.
      survey_.has_coloured_area |= coloured && std::min(extent.width(), extent.height()) > thickest_rule;
    }
    // Rules, frames and boxes end here, after they were counted and added to their mark. Written
    // as a negation, the test also turns away an area that is not a number.
    if (is_rectilinear || !(extent.area() > 0)) return;
    add_to_drawings(extent, survey_.drawings);
    // Drawing programs write letters with a pen; the curves of a diagram are longer.
    if (paint == Paint::fill || longest_piece < max_pen_letter) add_to_drawings(extent, survey_.drawn_letters);
  }

  static void add_to_drawings(const Extent& path, std::vector<Extent>& drawings) {
    const Extent near{path.left - gap_within_drawing, path.top - gap_within_drawing, path.right + gap_within_drawing,
                      path.bottom + gap_within_drawing};
    // With a group that ends at x = 100, a path from 105 is widened to 99 and joins it, while one
    // from 107 reaches only 101 and does not. The first group that is near takes the path; groups
    // are not merged with each other.
    auto drawing = std::ranges::find_if(drawings, [&](const Extent& other) { return (other & near).area() > 0; });
    if (drawing == drawings.end()) {
      if (drawings.size() < max_drawings) drawings.emplace_back();
      // Adding a group may move the vector's storage, so the iterator is taken anew.
      drawing = drawings.end() - 1;
    }
    *drawing |= path;
  }

  Extent note_image(const GfxState& state, ImageSize own_size, bool is_bilevel, bool coloured) {
    const Extent whole = image_extent(state);
    const Extent visible = whole & clip_extent(state);
    if (!(visible.area() > 0) || survey_.images.size() == max_images) return {};
    const ImageSize size = size_on_device(state, own_size);
    // Measured over the whole image, since a clip hides pixels without changing their density.
    // 1700 pixels across 612 points give 1700 * 72 / 612 = 200 dpi. The visible area was found to
    // be positive, so neither side is zero.
    const PagePoint dpi{size.width * points_per_inch / whole.width(), size.height * points_per_inch / whole.height()};
    survey_.images.push_back({image_corners(state), visible, dpi, is_bilevel});
    survey_.marked_areas[marks_.current()] |= visible;
    survey_.has_colour |= coloured;
    return visible;
  }

  PageSurvey& survey_;
  MarkStack marks_;
};

}  // namespace

// The device keeps a reference to the survey, which must outlive it.
std::unique_ptr<OutputDev> make_surveyor(PageSurvey& survey) { return std::make_unique<Surveyor>(survey); }

}  // namespace zelk::pdf
