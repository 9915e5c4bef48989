// Left to itself the layout takes a dark photograph for an empty panel, a weave for lines of text, and a working
// drawing for a table or for underlined words. So figures are settled before it starts.
//
// A figure begins as one piece of artwork and takes in the pieces near it. Its area is their common box, less notches
// for the text that is set into its corners and sides. Whatever encloses a line of text, such as a frame, a map or a
// flow chart, is left to the layout, which can ask the classifiers. Only a photograph may enclose a caption.
#include "host/page/figures/figure_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/figures/letter_rows.h"
#include "host/page/preparation/page_scale.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// In text heights.
constexpr double drawing_reach = 4;
constexpr double photograph_reach = 0.25;
constexpr double scrap_reach = 0.5;
constexpr double text_clearance = 0.4;
constexpr double lowest_notched_figure = 6;

// Letters that a drawing may hold, and their ink as a share of its own.
constexpr int max_label_letters = 60;
constexpr int min_letters_of_label = 2;
constexpr double max_label_ink = 0.35;
constexpr double min_bent_ink = 0.08;
constexpr double min_line_per_outline = 1.25;
constexpr int min_frame_per_figure = 3;  // by area
// Some of a photograph's scraps look like letters, but most do not.
constexpr int stray_letters = 3;
constexpr int min_scraps_per_letter = 2;
constexpr double max_light_text = 0.05;  // of its area
constexpr double max_enclosed_text = 0.1;
constexpr double min_photograph_fill = 0.5;

struct Figure {
  ArtPiece whole;
  Vorn_Shape area;
  LetterRow labels;  // all of them together
};

// What may be cut out of `figure` to let `text` in from outside: its four corners, and its four sides.
std::array<tagRECT, 8> notches_for(const tagRECT& text, const tagRECT& figure) {
  const tagRECT left{figure.left, text.top, text.right, text.bottom};
  const tagRECT right{text.left, text.top, figure.right, text.bottom};
  const tagRECT up{text.left, figure.top, text.right, text.bottom};
  const tagRECT down{text.left, text.top, text.right, figure.bottom};
  return {left | up, left | down, right | up, right | down, left, right, up, down};
}

class FigureSearch {
 public:
  FigureSearch(const CImage& page, const Components& ink, Artwork artwork, int text_height)
      : page_(page),
        ink_(ink),
        artwork_(std::move(artwork)),
        rows_(letter_rows(ink, page.size(), text_height)),
        text_height_(text_height) {
    std::ranges::stable_sort(artwork_.pieces, std::greater(), [](const ArtPiece& piece) { return piece.box.area(); });
  }

  std::vector<Vorn_Shape> run() && {
    for (const ArtPiece& seed : artwork_.pieces) {
      if (!seed.starts_figure()) continue;
      std::optional<Figure> figure = figure_of(seed);
      if (figure && grow(*figure) && is_convincing(*figure)) found_.push_back(std::move(figure->area));
    }
    return std::move(found_);
  }

 private:
  static bool is_photograph(const ArtPiece& piece) { return piece.kind == ArtPiece::Kind::photograph; }

  int pixels(double heights) const { return static_cast<int>(std::lround(heights * text_height_)); }
  tagRECT widened(const tagRECT& box, double heights) const { return box.grown(pixels(heights), pixels(heights)); }

  bool is_taken(const tagRECT& box) const {
    return std::ranges::any_of(found_, [&](const Vorn_Shape& area) { return area.IsIntersect(box); });
  }

  bool has_artwork(const tagRECT& area) const { return ImageHistogram(artwork_.ink, &area)[1] > 0; }

  int lines_within(const tagRECT& box) const {
    return static_cast<int>(std::ranges::count_if(
        rows_, [&](const LetterRow& row) { return row.kind == LetterRow::Kind::line && row.box.overlaps(box); }));
  }

  // False when artwork bars every way out.
  bool cut_notches(Figure& figure, const tagRECT& text) const {
    const tagRECT& box = figure.whole.box;
    bool is_cut = false;
    for (const tagRECT& notch : notches_for(text & box, box)) {
      if (has_artwork(notch)) continue;
      // Stops and quotation marks lie outside the row's box, but the artwork comes first.
      const tagRECT roomy = widened(notch, text_clearance);
      figure.area.Remove(has_artwork(roomy & box) ? notch : roomy);
      is_cut = true;
    }
    return is_cut;
  }

  // For text that is set into a figure. The layout goes by the outline of a zone, so a slit joins the hole to the
  // outside.
  bool cut_hole(Figure& figure, const tagRECT& text) const {
    const tagRECT& box = figure.whole.box;
    const tagRECT hole = text & box;
    if (has_artwork(hole)) return false;
    const tagRECT roomy = widened(hole, text_clearance);
    figure.area.Remove(has_artwork(roomy) ? hole : roomy);
    figure.area.Remove({box.left, hole.centre_y(), hole.left, hole.centre_y() + 1});
    return true;
  }

  // A heavy frame may hold text, but that is no caption.
  bool may_hold_caption(const ArtPiece& whole) const {
    return is_photograph(whole) &&
           ImageHistogram(artwork_.ink, &whole.box)[1] >= min_photograph_fill * whole.box.area();
  }

  // A heavy frame may hold a table of figures, which form no words.
  bool has_few_labels(const Figure& figure) const {
    const int letters = figure.labels.letters;
    if (!is_photograph(figure.whole)) return letters <= max_label_letters;
    const auto is_inside = [&](const Component& mark) { return figure.whole.box.contains(mark.box); };
    return letters <= stray_letters + (std::ranges::count_if(ink_, is_inside) - letters) / min_scraps_per_letter;
  }

  // A form is not made a drawing by one flourish, nor is an oval round a word.
  bool is_convincing(const Figure& figure) const {
    const ArtPiece& whole = figure.whole;
    if (is_photograph(whole)) return !has_light_text(whole.box);
    const int outline = 2 * (whole.box.width() + whole.box.height());
    return whole.bent_ink >= min_bent_ink * whole.ink && whole.line_length >= min_line_per_outline * outline &&
           figure.labels.ink <= max_label_ink * whole.ink;
  }

  std::optional<Figure> figure_of(const ArtPiece& whole) const {
    // The letters that touch an underline must stay with their line.
    const bool is_flat = whole.box.height() < pixels(lowest_notched_figure);
    if (is_taken(whole.box) || (is_flat && lines_within(whole.box) > 0)) return std::nullopt;
    Figure figure{whole, Vorn_Shape(whole.box), {}};
    LetterRow& labels = figure.labels;
    std::int64_t enclosed_text = 0;
    for (const LetterRow& row : rows_) {
      if (!row.box.overlaps(whole.box)) continue;
      const bool is_text = row.kind != LetterRow::Kind::label;
      if (is_text && cut_notches(figure, row.box)) continue;
      if (is_text && may_hold_caption(whole) && cut_hole(figure, row.box)) {
        enclosed_text += row.box.area();
        continue;
      }
      if (row.kind == LetterRow::Kind::line) return std::nullopt;
      labels.letters += row.letters;
      labels.ink += row.ink;
      // The measures in a working drawing are read. A lone mark may be anything.
      if (!is_photograph(whole) && row.letters >= min_letters_of_label) cut_hole(figure, row.box);
    }
    if (enclosed_text > max_enclosed_text * whole.box.area() || !has_few_labels(figure)) return std::nullopt;
    for (const Vorn_Shape& part : figure.area.ExtractShapes()) {
      if (std::ranges::none_of(part.GetRectArray(), [&](const tagRECT& rect) { return has_artwork(rect); })) {
        figure.area.Remove(part);
      }
    }
    return figure;
  }

  // Refused when the larger box would reach more text.
  bool extend(Figure& figure, const ArtPiece& piece) const {
    ArtPiece whole = figure.whole;
    whole.box |= piece.box;
    whole.ink += piece.ink;
    whole.bent_ink += piece.bent_ink;
    whole.line_length += piece.line_length;
    if (lines_within(whole.box) > lines_within(figure.whole.box)) return false;
    std::optional<Figure> larger = figure_of(whole);
    if (larger) figure = std::move(*larger);
    return larger.has_value();
  }

  // A part of a map or a flow chart is no figure by itself. A frame round the page does not count.
  bool is_entangled(const Figure& figure, const ArtPiece& piece) const {
    const bool is_frame =
        piece.box.area() >= min_frame_per_figure * figure.whole.box.area() && piece.kind == ArtPiece::Kind::rule;
    return !is_photograph(figure.whole) && !is_frame && piece.box.overlaps(widened(figure.whole.box, 1));
  }

  bool take_in_pieces(Figure& figure, std::vector<ArtPiece>& waiting) const {
    const double reach = is_photograph(figure.whole) ? photograph_reach : drawing_reach;
    const auto is_near = [&](const ArtPiece& piece) {
      return piece.box.overlaps(widened(figure.whole.box, piece.kind == ArtPiece::Kind::bold_shape ? 0 : reach));
    };
    for (auto piece = waiting.begin(); (piece = std::ranges::find_if(waiting, is_near)) != waiting.end();) {
      if (!extend(figure, *piece) && is_entangled(figure, *piece)) return false;
      waiting.erase(piece);
    }
    return true;
  }

  // The dashes and crumbs along a figure's rim would be read as words. The figures along the axes of a chart are words.
  bool take_in_scraps(Figure& figure) const {
    const tagRECT& box = figure.whole.box;
    const tagRECT rim = widened(box, scrap_reach);
    std::vector<tagRECT> text;
    for (const LetterRow& row : rows_) {
      const bool is_inside = row.kind == LetterRow::Kind::label && row.box.overlaps(box);
      if (!is_inside && row.box.overlaps(widened(rim, 1))) text.push_back(widened(row.box, text_clearance));
    }
    ArtPiece scraps;
    for (const Component& mark : ink_) {
      if (!mark.box.overlaps(rim) || box.contains(mark.box) || !widened(rim, 2).contains(mark.box)) continue;
      if (std::ranges::none_of(text, [&](const tagRECT& row) { return row.overlaps(mark.box); }))
        scraps.box |= mark.box;
    }
    return !scraps.box.is_empty() && extend(figure, scraps);
  }

  // The light parts of a photograph are nothing but scraps.
  bool grow(Figure& figure) const {
    std::vector<ArtPiece> waiting = artwork_.pieces;
    std::erase_if(waiting, [&](const ArtPiece& piece) { return piece.box == figure.whole.box; });
    do {
      if (!take_in_pieces(figure, waiting)) return false;
    } while (take_in_scraps(figure) && is_photograph(figure.whole));
    return true;
  }

  // A dark panel that preparation did not turn over can still be read.
  bool has_light_text(const tagRECT& box) const {
    std::int64_t area = 0;
    for (const LetterRow& row : letter_rows(Components(page_, false, &box), page_.size(), text_height_)) {
      if (row.kind == LetterRow::Kind::line) area += row.box.area();
    }
    return area > max_light_text * box.area();
  }

  const CImage& page_;
  const Components& ink_;
  Artwork artwork_;
  const std::vector<LetterRow> rows_;
  const int text_height_;
  std::vector<Vorn_Shape> found_;
};

bool is_spoken_for(const CPage& page, const tagRECT& area) {
  const auto claims = [&](const CZone& zone) { return zone.intersects(area); };
  return std::ranges::any_of(page.user_zones(), claims) || std::ranges::any_of(page.ocr_zones(), claims);
}

}  // namespace

std::vector<Vorn_Shape> find_figures(const PageImages& page) {
  const Components ink(page.bilevel);
  std::vector<tagRECT> letters;
  for (const Component& shape : ink) {
    if (may_be_letter(shape, usual_text_height)) letters.push_back(shape.box);
  }
  const int text_height = static_cast<int>(body_text_height(letters).value_or(usual_text_height));
  Artwork artwork = find_artwork(page, ink, text_height);
  // A signature would pass for a drawing.
  for (ArtPiece& piece : artwork.pieces) {
    if (sts_DecompFindSignatureZones != 0 && piece.kind == ArtPiece::Kind::drawing) piece.kind = ArtPiece::Kind::rule;
  }
  if (std::ranges::none_of(artwork.pieces, &ArtPiece::starts_figure)) return {};
  return FigureSearch(page.bilevel, ink, std::move(artwork), text_height).run();
}

void add_figure_zones(CPage& page, PageDescriptor descriptor) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  const bool is_open = descriptor.graphics == PageDescriptor::Expect::automatic && !descriptor.form &&
                       descriptor.tables != PageDescriptor::Expect::one;
  if (!is_open || page.isTextualPdf() || !image || image->bits_per_pixel() != 1) return;
  const CImage* shaded = page.GetImage(IMAGEINDEX::preprocessed);
  if (shaded && (shaded->bits_per_pixel() == 1 || shaded->size() != image->size())) shaded = nullptr;
  for (const Vorn_Shape& area : find_figures({*image, shaded, page.GetNoiseMap()})) {
    const auto is_claimed = [&](const tagRECT& rect) { return is_spoken_for(page, rect); };
    if (std::ranges::any_of(area.GetRectArray(), is_claimed)) continue;
    CZone zone;
    zone.type = ZONETYPE::graphic;
    zone.filling_method = FILLINGMETHOD::no_text;
    zone.SetRects(area.GetRectArray());
    page.InsertOCRZone(-1, std::move(zone));
  }
}

}  // namespace zelk
