/*
 * Opens font files with FreeType, shapes text with HarfBuzz and hands out glyphs as polygons
 * measured in ems. A font is opened once per name; shaping turns text into glyph indices, and each
 * index is flattened to polygons the first time it turns up. The lookup of a single glyph goes
 * through the same shaping and remembers its answer, null included. Both libraries work on one
 * FreeType face, whose state changes with each load, so shaping and lookup take the font's mutex.
 * The pointers they return lead into the font's own map and last as long as the typeface.
 */
#include "training/corpus/typeface.h"

#include <freetype/freetype.h>
#include <freetype/ftoutln.h>
#include <hb-ft.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <mutex>
#include <stdexcept>

#include "training/corpus/font_files.h"

namespace zelk::training {
namespace {

// FreeType takes sizes and gives coordinates in 64ths. At 72 dpi this makes an em 1024 pixels
// high, or 65536 units, and dividing by it yields ems.
constexpr int units_per_em = 1024 * 64;
constexpr float longest_segment = 0.035f;  // short enough for round curves, and for stems that can be bent

Point between(Point a, Point b, float t) { return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t}; }

// Turns FreeType's lines and curves into polygons.
struct Flattener {
  std::vector<Contour> contours;

  static Point point(const FT_Vector* v) {
    return {static_cast<float>(v->x) / units_per_em, static_cast<float>(v->y) / units_per_em};
  }

  // Serves straight lines, conic and cubic curves alike: FreeType passes one, two or three points,
  // the end point last, and the start is the contour's latest point.
  template <class... Vector>
  static int curve_to(Vector... vectors, void* self) {
    Contour& contour = static_cast<Flattener*>(self)->contours.back();
    const std::vector<Point> controls{contour.back(), point(vectors)...};
    float length = 0;
    for (std::size_t i = 1; i < controls.size(); ++i) {
      length += std::hypot(controls[i].x - controls[i - 1].x, controls[i].y - controls[i - 1].y);
    }
    // Nothing to add, as the point is already there; a repeated one would make an edge without
    // length.
    if (length == 0) return 0;
    // The control points' path is at least as long as the curve. A line of 0.1 em gets 2 + 1 = 3
    // steps of 0.033 em, and a cubic curve never fewer than 3.
    const int steps = static_cast<int>(length / longest_segment) + static_cast<int>(sizeof...(vectors));
    for (int step = 1; step <= steps; ++step) {
      std::vector<Point> points = controls;
      // De Casteljau's scheme: each round replaces neighbours by the point between them, one fewer
      // every time, until points[0] lies on the curve.
      for (std::size_t count = points.size() - 1; count > 0; --count) {
        for (std::size_t i = 0; i < count; ++i) points[i] = between(points[i], points[i + 1], 1.f * step / steps);
      }
      contour.push_back(points[0]);
    }
    return 0;
  }

  static int move_to(const FT_Vector* to, void* self) {
    static_cast<Flattener*>(self)->contours.push_back({point(to)});
    return 0;
  }
};

std::vector<Contour> flatten(FT_Outline& outline) {
  using V = const FT_Vector*;
  const FT_Outline_Funcs steps{
      Flattener::move_to, Flattener::curve_to<V>, Flattener::curve_to<V, V>, Flattener::curve_to<V, V, V>, 0, 0};
  Flattener flattener;
  FT_Outline_Decompose(&outline, &steps, &flattener);
  const bool ink_on_right = FT_Outline_Get_Orientation(&outline) == FT_ORIENTATION_FILL_RIGHT;
  for (Contour& contour : flattener.contours) {
    contour.pop_back();  // repeats the first point
    // Holes are turned round together with the outer contours, so they still run the opposite way.
    if (ink_on_right) std::ranges::reverse(contour);
  }
  std::erase_if(flattener.contours, [](const Contour& contour) { return contour.size() < 3; });
  return std::move(flattener.contours);
}

// How far the glyph reaches from the baseline, upwards (1) or downwards (-1).
float reach(const GlyphOutline* glyph, float direction) {
  if (!glyph) throw std::runtime_error("a font lacks the Latin letters");
  // Starting at zero keeps the result from going negative: a glyph that stays above the baseline
  // has a downward reach of 0.
  float farthest = 0;
  for (const Contour& contour : glyph->contours) {
    for (const Point point : contour) farthest = std::max(farthest, point.y * direction);
  }
  return farthest;
}

hb_feature_t feature(const char* tag, bool on) {
  return {hb_tag_from_string(tag, 4), on, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
}

}  // namespace

struct Typeface::Font {
  // Also runs when the constructor of Typeface throws, since font_ is complete by then. Closing
  // the library frees the face too, so the shaper that uses it goes first.
  ~Font() {
    hb_font_destroy(shaper);
    FT_Done_FreeType(library);
  }

  // The caller holds the mutex, because loading overwrites the face's only glyph slot. Index 0 is
  // the font's sign for a missing character and gives null.
  const GlyphOutline* outline(unsigned index) {
    if (index == 0) return nullptr;
    if (const auto known = outlines.find(index); known != outlines.end()) return &known->second;
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) return nullptr;
    const float advance = static_cast<float>(face->glyph->advance.x) / units_per_em;
    // A map never moves its entries, so this pointer stays valid while other glyphs are added.
    return &(outlines[index] = {flatten(face->glyph->outline), advance});
  }

  FT_Library library = nullptr;
  FT_Face face = nullptr;
  hb_font_t* shaper = nullptr;
  // Recursive, because glyph() keeps it locked while it calls shape(), which locks it again.
  std::recursive_mutex mutex;
  std::map<unsigned, GlyphOutline> outlines;
  std::map<std::u16string, const GlyphOutline*, std::less<>> glyphs[2][2][2];  // by the last three features
};

const Typeface& Typeface::named(const std::string& name) {
  static std::mutex mutex;
  static std::map<std::string, std::unique_ptr<Typeface>> opened;
  const std::scoped_lock lock(mutex);
  auto& typeface = opened[name];
  // When the constructor throws, the entry stays null and the next call for this name tries again.
  if (!typeface) typeface.reset(new Typeface(find_font_file(name)));
  return *typeface;
}

Typeface::Typeface(const std::string& path) : font_(std::make_unique<Font>()) {
  if (FT_Init_FreeType(&font_->library) != 0 || FT_New_Face(font_->library, path.c_str(), 0, &font_->face) != 0 ||
      FT_Set_Char_Size(font_->face, 0, units_per_em, 72, 72) != 0) {
    throw std::runtime_error("cannot read the font " + path);
  }
  // Must come after the size is set, from which HarfBuzz takes its scale, and before glyph(),
  // which shapes with it.
  font_->shaper = hb_ft_font_create(font_->face, nullptr);
  metrics_ = {.cap_height = reach(glyph(u"H"), 1),
              .x_height = std::min(reach(glyph(u"x"), 1), reach(glyph(u"z"), 1)),
              .ascender = reach(glyph(u"h"), 1),
              .descender = reach(glyph(u"p"), -1)};
}

Typeface::~Typeface() = default;

bool Typeface::is_italic() const { return font_->face->style_flags & FT_STYLE_FLAG_ITALIC; }
bool Typeface::is_bold() const { return font_->face->style_flags & FT_STYLE_FLAG_BOLD; }
// Neither pointer is null: the constructor has looked up both letters and throws when one is
// missing.
bool Typeface::is_fixed_pitch() const { return glyph(u"x")->advance == glyph(u"H")->advance; }

std::vector<ShapedGlyph> Typeface::shape(std::u16string_view text, FontFeatures features) const {
  const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(text.data()), text.size(), 0, -1);
  hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer.get(), HB_SCRIPT_LATIN);
  std::vector settings{feature("liga", false),
                       feature("clig", false),
                       feature("calt", false),
                       feature("smcp", features.small_capitals),
                       feature("onum", features.old_style_figures),
                       feature("lnum", !features.old_style_figures),
                       feature("pnum", features.proportional_figures)};
  // Some fonts also tie "Th", "tt" or "--", which no classifier knows.
  for (unsigned i = 0; features.ligatures && i + 1 < text.size(); ++i) {
    // Switches ligatures back on for this pair only, since a later setting overrides an earlier
    // one. In "ffi" the ranges 0-2 and 1-3 overlap and cover all three letters.
    if (text[i] == u'f' && std::u16string_view(u"fil").find(text[i + 1]) != text.npos) {
      settings.push_back({HB_TAG('l', 'i', 'g', 'a'), 1, i, i + 2});
    }
  }

  const std::scoped_lock lock(font_->mutex);
  hb_shape(font_->shaper, buffer.get(), settings.data(), settings.size());
  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
  std::vector<ShapedGlyph> glyphs;
  for (unsigned i = 0; i < count; ++i) {
    // A cluster is the index of a glyph's first character, and left to right these never fall. In
    // "fix" with a ligature they are 0 and 2, which gives "fi" and "x".
    const std::size_t end = i + 1 < count ? infos[i + 1].cluster : text.size();
    glyphs.push_back({font_->outline(infos[i].codepoint),
                      std::u16string(text.substr(infos[i].cluster, end - infos[i].cluster)),
                      static_cast<float>(positions[i].x_advance) / units_per_em});
  }
  return glyphs;
}

const GlyphOutline* Typeface::glyph(std::u16string_view text, FontFeatures features) const {
  const std::scoped_lock lock(font_->mutex);
  auto& known = font_->glyphs[features.small_capitals][features.old_style_figures][features.proportional_figures];
  if (const auto found = known.find(text); found != known.end()) return found->second;
  // Lets "fi" be found as one glyph whatever the caller set, which is why the answers are not kept
  // apart by this feature.
  features.ligatures = true;
  const auto shaped = shape(text, features);
  // A space has an outline without contours, so it gives null like a missing character or a text
  // that needs several glyphs.
  const bool is_drawn = shaped.size() == 1 && shaped[0].outline && !shaped[0].outline->contours.empty();
  return known[std::u16string(text)] = is_drawn ? shaped[0].outline : nullptr;
}

}  // namespace zelk::training
