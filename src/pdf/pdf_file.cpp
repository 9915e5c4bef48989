// A page is run through twice: a survey finds out whether it is a scan and which resolution and depth it needs, and
// then it is drawn. Both use Poppler's output devices, since its GLib interface tells neither where the text of a
// structure element lies nor which text is hidden.
#include "pdf/pdf_file.h"

#include <Annot.h>
#include <ErrorCodes.h>
#include <GlobalParams.h>
#include <PDFDoc.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <optional>
#include <string_view>

#include "host/base/threshold.h"
#include "host/page/preparation/image_file.h"
#include "host/services/caught_output.h"
#include "pdf/dark_ground.h"
#include "pdf/lost_content.h"
#include "pdf/page_renderer.h"
#include "pdf/page_survey.h"
#include "pdf/text_layer.h"
#include "pdf/work_limit.h"

namespace zelk::pdf {
namespace {

constexpr double max_rendered_pixels = 100e6;

// Of the processor. A map of a million lines takes a tenth of these.
constexpr double max_seconds_to_open = 20;
DOUBLE_THRESHOLD max_seconds_to_survey{"pdf_max_seconds_to_survey", 10};  // known once a PDF file was opened
constexpr double max_seconds_to_draw = 60;

// Poppler draws what it can of a faulty page, and tells of the rest only here.
thread_local int fault_count = 0;
thread_local int object_fault_count = 0;  // of placed objects; it does not say of which
thread_local bool drawing_broke_off = false;

// Slips of the program that wrote the file, which cost the page nothing. Text that is shown in a missing font has a
// message of its own, and a stream that was cut short has one of its filter's.
constexpr std::array harmless{
    "No current point in",  "Restoring state when no valid",
    "Unknown font tag",     "ExtGState",
    "Marked Content",       "DID NOT find",
    "Bad annotation",       "Illegal annotation",
    "Illegal URI-type",     "parseAction",
    "Invalid Font",         "Expected the optional content",
    "Expected the default", "Wrong type in font encoding",
    "Bad widths",           "Missing 'endstream'",
    "Bad 'Length'",         "xref num",
};
constexpr std::array ends_drawing{"Restoring state when no valid", "Weird page contents"};
constexpr std::array harmless_if_empty{"XObject '", "Bad form bounding box", "Bad image parameters"};

void count_fault(ErrorCategory category, Goffset, const char* text) {
  const std::string_view message(text);
  const auto begins = [&](const char* words) { return message.starts_with(words); };
  if (category != errSyntaxError && category != errIO && category != errInternal) return;
  drawing_broke_off |= std::ranges::any_of(ends_drawing, begins);
  if (std::ranges::any_of(harmless, begins) || message.ends_with("ToUnicode CMap")) return;
  ++(std::ranges::any_of(harmless_if_empty, begins) ? object_fault_count : fault_count);
}

// Word processors write links that have no area, and those are no fault of the page.
void load_annotations(Page& page) {
  const int faults_before = fault_count;
  page.getAnnots();
  fault_count = faults_before;
}

// Stray bytes between two segments are common, and harm no pixel.
bool tells_of_lost_pixels(std::string_view complaints) {
  return std::ranges::any_of(std::array{"remature end", "bad Huffman", "bad arithmetic", "instead of RST"},
                             [&](const char* words) { return complaints.find(words) != complaints.npos; });
}

// A filled shape may be there to hide what it covers, and a measured line has its length beside it.
bool is_mere_stroke(const Annot& mark) {
  switch (mark.getType()) {
    case Annot::typeInk:
    case Annot::typePolyLine:
      return true;
    case Annot::typeLine:
      return !static_cast<const AnnotLine&>(mark).getCaption();
    case Annot::typeSquare:
    case Annot::typeCircle:
      return !static_cast<const AnnotGeometry&>(mark).getInteriorColor();
    case Annot::typePolygon:
      return !static_cast<const AnnotPolygon&>(mark).getInteriorColor();
    default:
      return false;
  }
}

// A pen's strokes may all be in one annotation.
std::vector<Extent> strokes_of(const Annot& mark, const std::array<double, 6>& to_survey) {
  const auto& [a, b, c, d, e, f] = to_survey;
  const auto on_survey = [&](double x, double y) { return PagePoint{a * x + c * y + e, b * x + d * y + f}; };
  std::vector<Extent> strokes;
  if (mark.getType() == Annot::typeInk) {
    const auto& ink = static_cast<const AnnotInk&>(mark);
    for (const AnnotPath* path : std::span(ink.getInkList(), ink.getInkListLength())) {
      if (!path) continue;
      Extent& stroke = strokes.emplace_back();
      for (int i = 0; i < path->getCoordsLength(); ++i) stroke.add(on_survey(path->getX(i), path->getY(i)));
    }
  }
  if (strokes.empty()) {
    const PDFRectangle& corners = mark.getRect();
    Extent& stroke = strokes.emplace_back();
    stroke.add(on_survey(corners.x1, corners.y1));
    stroke.add(on_survey(corners.x2, corners.y2));
  }
  return strokes;
}

// A large tick may reach over the first letters of the label beside its box, and without it the box would seem empty.
bool runs_over_text(const Extent& stroke, const PageSurvey& survey) {
  constexpr int min_letters = 8;
  constexpr int min_letters_of_flat = 3;
  constexpr double min_flat_aspect = 4;
  constexpr double reach = 4;  // in points; a line through the letters lies so far above their baseline
  const Extent around{stroke.left, stroke.top - reach, stroke.right, stroke.bottom + reach};
  const auto letters = std::ranges::count_if(survey.letters, [&](PagePoint letter) { return around.contains(letter); });
  const bool is_flat = stroke.width() >= min_flat_aspect * stroke.height();
  return letters >= (is_flat ? min_letters_of_flat : min_letters);
}

using PenMarks = std::vector<const Annot*>;

// What a reviewer drew through words and around them. A cross in a box of a form is drawn with the same pen, and keeps
// the strokes that are in one annotation with it.
PenMarks pen_marks_over_text(Page& page, const PageSurvey& survey) {
  std::array<double, 6> to_survey;
  page.getDefaultCTM(to_survey.data(), points_per_inch, points_per_inch, /*rotate=*/0, /*useMediaBox=*/false,
                     /*upsideDown=*/true);
  PenMarks marks;
  for (const Annot* mark : page.getAnnots()->getAnnots()) {
    if (is_mere_stroke(*mark) && std::ranges::all_of(strokes_of(*mark, to_survey), [&](const Extent& stroke) {
          return runs_over_text(stroke, survey);
        })) {
      marks.push_back(mark);
    }
  }
  return marks;
}

// The coloured frame round a link is the viewer's, and a reviewer's marks are drawn across the text. Both would touch
// its letters. Text boxes, stamps and the values of a form are as good as printed.
bool is_part_of_page(Annot* annotation, void* pen_marks) {
  constexpr std::array laid_over_text{Annot::typeLink,     Annot::typeHighlight, Annot::typeUnderline,
                                      Annot::typeSquiggly, Annot::typeStrikeOut, Annot::typeCaret,
                                      Annot::typeText,     Annot::typePopup,     Annot::typeFileAttachment};
  const PenMarks& left_out = *static_cast<const PenMarks*>(pen_marks);
  return std::ranges::find(laid_over_text, annotation->getType()) == laid_over_text.end() &&
         std::ranges::find(left_out, annotation) == left_out.end();
}

double share_of_images(const PageSurvey& survey) {
  double covered = 0;
  for (const PlacedImage& image : survey.images) covered += image.visible.area();
  return covered / survey.page.area();
}

// Given letters, the engine takes all else for graphics. That would lose a scan with a stamped page number, and text
// that was turned into curves.
bool letters_are_all_text(const PageSurvey& survey) {
  constexpr double max_image_share = 0.5;
  return !survey.letters.empty() && !survey.has_drawn_font && share_of_images(survey) <= max_image_share &&
         survey.filled_curve_count < std::ssize(survey.letters);
}

// The image whose pixels the rendering should keep. Of a scan in several layers or strips it is the finest.
const PlacedImage* scan_of(const PageSurvey& survey) {
  constexpr double min_share_of_images = 0.02;
  constexpr double min_dpi_for_letters = 200;
  constexpr double max_dpi_for_letters = 600;
  if (letters_are_all_text(survey)) return nullptr;
  const double min_area = min_share_of_images * share_of_images(survey) * survey.page.area();
  const PlacedImage* finest = nullptr;
  for (const PlacedImage& image : survey.images) {
    if (image.visible.area() >= min_area && (!finest || image.dpi.x > finest->dpi.x)) finest = &image;
  }
  if (!finest || (survey.letters.empty() && survey.filled_curve_count == 0)) return finest;
  const auto [least, most] = std::minmax(finest->dpi.x, finest->dpi.y);
  return least >= min_dpi_for_letters && most <= max_dpi_for_letters ? finest : nullptr;
}

// The resolution, lowered where the page would be too large: that of a small photograph may be a hundred times the
// paper's. Small print would be lost below the least.
PagePoint affordable_dpi(const Extent& page, PagePoint dpi) {
  constexpr double min_dpi = 150;
  const double width = page.width() * dpi.x / points_per_inch;
  const double height = page.height() * dpi.y / points_per_inch;
  if (!(std::round(width) >= 1 && std::round(height) >= 1)) throw ImageFileError("page without area");
  const double excess =
      std::max({1.0, std::max(width, height) / max_image_side, std::sqrt(width / max_rendered_pixels * height)});
  if (excess > 1 && std::min(dpi.x, dpi.y) < excess * min_dpi) throw ImageFileError("page too large to render");
  return {dpi.x / excess, dpi.y / excess};
}

// Not of a page that is all sideways, as a wide table is in a tall report. That one is turned as a whole. Nor are the
// letters of a watermark that the text runs across, which would be wiped off with it.
std::vector<tagRECT> sideways_lines(const PageSurvey& survey, PagePoint scale) {
  constexpr int min_letters = 3;  // fewer may be a symbol
  std::ptrdiff_t letter_count = 0;
  std::vector<tagRECT> lines;
  for (const TextRun& run : survey.turned_runs) {
    letter_count += run.letter_count;
    const auto is_within = [&](PagePoint letter) { return run.extent.contains(letter); };
    if (run.letter_count >= min_letters && std::ranges::none_of(survey.other_letters, is_within))
      lines.push_back(run.extent.pixels(scale));
  }
  if (2 * letter_count > std::ssize(survey.letters)) lines.clear();
  return lines;
}

void add_graphics(PdfContent& content, const PageSurvey& survey, PagePoint scale) {
  for (const PlacedImage& image : survey.images) {
    std::ranges::transform(image.corners, content.bitmaps.emplace_back().corners.begin(), [&](PagePoint corner) {
      return tagPOINT{to_pixel(std::round(corner.x * scale.x)), to_pixel(std::round(corner.y * scale.y))};
    });
    if (!content.letters.empty()) content.graphics.push_back(image.visible.pixels(scale));
  }
  if (content.letters.empty()) return;
  for (const Extent& drawing : survey.drawings) content.graphics.push_back(drawing.pixels(scale));
}

class PopplerFile : public PdfFile {
 public:
  PopplerFile(const char* path, std::span<const std::uint8_t> bytes)
      : file_(path ? GooFile::open(path) : nullptr), bytes_(bytes.begin(), bytes.end()) {
    if (path && !file_) throw ImageFileError(std::strerror(errno));
    open_document();
    structure_ = read_structure_tree(*document_);
  }

  int page_count() const override { return document_->getNumPages(); }

  RenderedPdfPage render_page(int index) const override {
    const int number = index + 1;
    if (index < 0 || index >= page_count()) throw ImageFileError("no such page");
    // Where a page was given up, Poppler came to an early end of the file, and takes that for damage from then on.
    if (limit_.is_exceeded()) open_document();
    limit_.start(max_seconds_to_open);
    fault_count = object_fault_count = 0;
    drawing_broke_off = false;
    open_page(number);
    pen_marks_.clear();
    PageSurvey survey = survey_of(number);
    if (drawing_broke_off) {
      const Ref page = document_->getPage(number)->getRef();
      open_document();
      complete_contents(*document_->getXRef(), page);
      open_page(number);
      survey = survey_of(number);
    }
    pen_marks_ = pen_marks_over_text(*document_->getPage(number), survey);
    if (!pen_marks_.empty()) survey = survey_of(number);
    if (survey.is_blank() && lacks_something(number)) throw ImageFileError("damaged page");

    RenderedPdfPage page = render(number, survey);
    page.is_incomplete = lacks_something(number);
    return page;
  }

 private:
  void open_document() const {
    limit_.start(max_seconds_to_open);
    was_repaired_ = false;
    // The document deletes the stream.
    document_ = std::make_unique<PDFDoc>(limited(source(), limit_).release(), std::nullopt, std::nullopt, nullptr,
                                         [this] { was_repaired_ = true; });
    if (document_->getErrorCode() == errEncrypted) throw ImageFileError("encrypted PDF file");
    if (!document_->isOk() || page_count() < 1) throw ImageFileError("damaged PDF file");
  }

  void open_page(int number) const {
    if (!document_->getPage(number)) throw ImageFileError("damaged page");
    load_annotations(*document_->getPage(number));
    check_limit();
  }

  // Of a file that was cut short, an object that holds nothing may have been lost.
  bool lacks_something(int number) const {
    Page& page = *document_->getPage(number);
    return fault_count > 0 || (object_fault_count > 0 && (was_repaired_ || !only_empty_objects_are_faulty(page))) ||
           (was_repaired_ && lacks_contents(page, *document_->getXRef()));
  }

  std::unique_ptr<BaseStream> source() const {
    if (!file_) return std::make_unique<MemStream>(bytes_.data(), 0, std::ssize(bytes_), Object(objNull));
    return std::make_unique<FileStream>(file_.get(), 0, /*limited=*/false, file_->size(), Object(objNull));
  }

  PageSurvey survey_of(int number) const {
    PageSurvey survey;
    display(number, *make_surveyor(survey), {points_per_inch, points_per_inch}, max_seconds_to_survey);
    return survey;
  }

  void display(int number, OutputDev& device, PagePoint dpi, double max_seconds) const {
    limit_.start(max_seconds);
    document_->displayPage(
        &device, number, dpi.x, dpi.y, /*rotate=*/0, /*useMediaBox=*/false, /*crop=*/true, /*printing=*/false,
        [](void* limit) { return static_cast<WorkLimit*>(limit)->ends_drawing(); }, &limit_, is_part_of_page,
        &pen_marks_);
    check_limit();
  }

  void check_limit() const {
    if (limit_.is_exceeded()) throw ImageFileError("page too complex to render");
  }

  // Of a broken JPEG image and of a font without shapes Poppler says nothing.
  void draw(int number, PageRenderer& renderer, PagePoint dpi, const PageSurvey& survey) const {
    std::optional<CaughtStandardError> complaints;
    if (survey.has_jpeg) complaints.emplace();
    display(number, renderer, dpi, max_seconds_to_draw);
    fault_count += complaints && tells_of_lost_pixels(complaints->text());
    fault_count += letters_are_all_text(survey) && renderer.blank_letter_count() > renderer.glyphs().size();
  }

  RenderedPdfPage render(int number, const PageSurvey& survey) const {
    const PlacedImage* scan = scan_of(survey);
    const PagePoint dpi = affordable_dpi(survey.page, scan ? scan->dpi : PagePoint{standard_dpi, standard_dpi});
    const PagePoint scale{dpi.x / points_per_inch, dpi.y / points_per_inch};
    PageRenderer renderer(*document_, survey.has_colour);
    draw(number, renderer, dpi, survey);

    RenderedPdfPage page;
    page.picture = renderer.picture();
    // Short of memory, Poppler goes on with a bitmap of one pixel.
    if (page.picture.width() + 1 < survey.page.width() * scale.x) throw ImageFileError("page too large to render");
    page.picture.set_resolution({to_pixel(std::round(dpi.x)), to_pixel(std::round(dpi.y))});
    page.sideways_lines = sideways_lines(survey, scale);
    if (letters_are_all_text(survey)) {
      add_text(page, renderer, number, survey, scale);
    } else if (scan && scan->is_bilevel && survey.images.size() == 1 && !survey.has_colour) {
      page.picture.ConvertImageArea(page.picture, 1);
    }
    add_graphics(page.content, survey, scale);
    for (const PlacedImage& image : survey.images) page.possible_text.push_back(image.visible.pixels(scale));
    for (const Extent& drawing : survey.drawn_letters) page.possible_text.push_back(drawing.pixels(scale));
    return page;
  }

  void add_text(RenderedPdfPage& page, PageRenderer& renderer, int number, const PageSurvey& survey,
                PagePoint scale) const {
    std::vector<Glyph>& glyphs = renderer.glyphs();
    drop_unseen_glyphs(glyphs, page.picture);
    if (glyphs.empty() || glyphs.size() > max_pdf_letters) return;
    std::vector<tagRECT> images;
    for (const PlacedImage& image : survey.images) images.push_back(image.visible.pixels(scale));
    page.black_on_white = without_dark_ground(page.picture, renderer.lettering(), glyphs, images);
    for (const Glyph& glyph : glyphs) {
      if (glyph.code == u'_') page.underscores.push_back(glyph.box);
    }
    std::erase_if(glyphs, [&](const Glyph& glyph) {
      const bool is_turned = glyph.turn == IMG_ROTATE::left || glyph.turn == IMG_ROTATE::right;
      return is_turned &&
             std::ranges::any_of(page.sideways_lines, [&](const tagRECT& line) { return line.overlaps(glyph.box); });
    });
    if (glyphs.empty()) return;
    std::map<Mark, tagRECT> marked_areas;
    for (const auto& [mark, area] : survey.marked_areas) marked_areas[mark] = area.pixels(scale);
    const auto tagged = structure_.find(number);
    page.content = text_layer(glyphs, tagged == structure_.end() ? std::span<const TaggedContent>() : tagged->second,
                              marked_areas);
    page.is_upright = prevailing_turn(glyphs) == IMG_ROTATE::none;
    page.has_flat_colours = survey.has_coloured_area;
  }

  const GlobalParamsIniter poppler_{count_fault};
  const std::unique_ptr<GooFile> file_;
  const std::vector<char> bytes_;
  mutable WorkLimit limit_;
  mutable PenMarks pen_marks_;         // of the page at hand, which are left out
  mutable bool was_repaired_ = false;  // its table of objects was broken, as in a file that was cut short
  mutable std::unique_ptr<PDFDoc> document_;
  std::map<int, std::vector<TaggedContent>> structure_;
};

}  // namespace
}  // namespace zelk::pdf

zelk::PdfFile* zelk::zelk_open_pdf_file(const char* path, std::span<const std::uint8_t> bytes) {
  return new pdf::PopplerFile(path, bytes);
}
