/*
 * Maps world coordinates onto a 32-bit Leptonica picture and draws there pixel by pixel. The
 * window keeps the pens, the position and the unsaved mark, while its canvas owns the picture, the
 * scale and the fonts. Lines, polygons and text pass through `place` on their way to canvas
 * pixels; images go the other way, each canvas pixel looking up its source. Drawing sets the
 * unsaved mark and `update` clears it, so the destructor writes a file only if something was drawn
 * since.
 */
#include "host/services/debug_window.h"

#include <leptonica/allheaders.h>

#include <atomic>
#include <cctype>
#include <map>
#include <vector>

#include "host/base/arithmetic.h"
#include "host/image/pixels.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// 0xRRGGBB, by colour number.
constexpr std::uint32_t palette[] = {0x000000, 0xFFFFFF, 0xD0B000, 0xE00000, 0x00B0C0, 0xD000D0, 0x00A000,
                                     0x0030FF, 0xFF8000, 0x804000, 0x8000FF, 0x008080, 0xFF60A0, 0x808000,
                                     0x000080, 0x800000, 0x60C060, 0xFF5030, 0x6080FF, 0x800080, 0x606060};

// The longer side of a picture, in its own pixels, is brought into this range.
constexpr float min_side = 800;
constexpr float max_side = 4000;

// Leptonica's built-in fonts come in the even point sizes, drawn at 300 dpi.
constexpr int min_font = 4;
constexpr int max_font = 20;
constexpr float font_pixels_per_point = 3;

constexpr std::uint32_t darkest_level = 160;  // of an image, so that every pen shows on it

// Leptonica keeps red in the top byte of a 32-bit pixel, hence the shift. `none` is 21 and would
// wrap round to black, so callers must test for it first.
std::uint32_t pixel_value(MW_COLOR colour) {
  return palette[static_cast<std::size_t>(colour) % std::size(palette)] << 8;
}

RGB8 colour_at(const PIXELS& pixels, int x, int y) {
  const int value = pixels.pixel(x, y);
  if (pixels.bits_per_pixel() > 8) return RGB8::from_packed(static_cast<std::uint32_t>(value));
  if (const Palette* own = pixels.get_palette()) return (*own)[value];
  // Measuring the distance from black serves either polarity: where black is 1 and white 0, a 1
  // gives 0 and a 0 gives 255.
  const int whole = std::abs(pixels.white_pixel_value() - pixels.black_pixel_value());
  const auto grey = static_cast<std::uint8_t>(255 * std::abs(value - pixels.black_pixel_value()) / whole);
  return {grey, grey, grey};
}

std::uint32_t faded(RGB8 colour) {
  // Squeezes 0 to 255 into 160 to 255: black becomes 160, and white stays 255.
  const auto fade = [](std::uint32_t level) { return darkest_level + level * (255 - darkest_level) / 255; };
  return fade(colour.red) << 24 | fade(colour.green) << 16 | fade(colour.blue) << 8;
}

std::string file_name_for(std::string title) {
  static std::atomic<int> pictures_saved = 0;
  // Slashes and dots go too, so a title cannot lead out of the folder: a first picture "Page 1/2"
  // becomes "0001-Page_1_2.png".
  std::ranges::replace_if(
      title, [](unsigned char letter) { return !std::isalnum(letter); }, '_');
  return formatted("%04d-%.80s.png", ++pictures_saved, title.c_str());
}

}  // namespace

struct MANWIN::Canvas {
  explicit Canvas(const tagRECT& world) : origin(world.left, world.top) {
    const float side = static_cast<float>(std::max({world.width(), world.height(), 1}));
    // Enlarges by whole numbers only, so that source pixels become equal blocks: a side of 300 is
    // doubled, one of 8000 is halved. The 1 above keeps an empty world from dividing by zero.
    scale = side < min_side ? std::floor(min_side / side) : std::min(1.0f, max_side / side);
    // The extra pixel gives the world's right edge, and likewise its bottom, a place on the
    // canvas.
    width = std::max(0, round_to_int(world.width() * scale)) + 1;
    height = std::max(0, round_to_int(world.height() * scale)) + 1;
    pix = pixCreate(width, height, 32);
    pixSetAll(pix);
  }
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;
  ~Canvas() {
    for (auto& [size, font] : fonts) bmfDestroy(&font);
    pixDestroy(&pix);
  }

  // Far-off points are brought nearer, which bounds the work of drawing a line to them.
  F4COORD place(F4COORD point) const {
    const auto limited = [](float value) { return std::fmax(-max_coordinate, std::fmin(value, max_coordinate)); };
    const F4COORD placed = (point - origin) * scale;
    return {limited(placed.x), limited(placed.y)};
  }

  void plot(int x, int y, std::uint32_t value) {
    if (x >= 0 && x < width && y >= 0 && y < height) pixSetPixel(pix, x, y, value);
  }

  void stroke(F4COORD from, F4COORD to, std::uint32_t value) {
    const F4COORD run = to - from;
    // One step per pixel of the longer axis leaves no gaps: a run of (10, 4) takes 10 steps of (1,
    // 0.4). At least one step is needed, or a single point would divide by zero.
    const float steps = std::ceil(std::max({std::abs(run.x), std::abs(run.y), 1.0f}));
    for (float step = 0; step <= steps; ++step) {
      const I2COORD point = (from + run * (step / steps)).rounded();
      plot(point.x, point.y, value);
    }
  }

  // Even-odd filling, row by row; `corners` must not be empty. For the triangle (0, 0), (10, 0),
  // (0, 10), row 4 is tested at 4.5, crosses at 0 and 5.5, and is filled between them.
  void fill(const std::vector<F4COORD>& corners, std::uint32_t value) {
    for (int y = 0; y < height; ++y) {
      const float middle = y + 0.5f;
      std::vector<float> crossings;
      F4COORD a = corners.back();
      for (F4COORD b : corners) {
        // A corner exactly on the middle counts as below it, so crossings come in pairs. Level
        // edges never pass, which also keeps the divisor from being zero.
        if ((a.y < middle) != (b.y < middle)) crossings.push_back(a.x + (b.x - a.x) * (middle - a.y) / (b.y - a.y));
        a = b;
      }
      std::ranges::sort(crossings);
      for (std::size_t i = 1; i < crossings.size(); i += 2) stroke({crossings[i - 1], y}, {crossings[i], y}, value);
    }
  }

  L_BMF* font(float world_size) {
    // Rounds down to an even size: 12 world units at scale 2 are 24 pixels, or 8 points.
    const int points = round_to_int(world_size * scale / font_pixels_per_point) / 2 * 2;
    const int size = std::clamp(points, min_font, max_font);
    if (!fonts.contains(size)) fonts[size] = bmfCreate(nullptr, size);
    return fonts[size];
  }

  F4COORD origin;
  float scale = 1;
  int width = 0;
  int height = 0;
  PIX* pix = nullptr;
  std::map<int, L_BMF*> fonts;
};

MANWIN::MANWIN(std::string_view title, const tagRECT& world)
    : title_(title), canvas_(std::make_unique<Canvas>(world)) {}

MANWIN::~MANWIN() {
  if (unsaved_) update();
}

std::unique_ptr<MANWIN> MANWIN::create_window(std::string_view title, const PIXELS& background) {
  auto window = create_window(title, tagRECT{0, 0, background.x_size(), background.y_size()});
  window->image(background);
  return window;
}

void MANWIN::clear() { pixSetAll(canvas_->pix); }

// Drops the old picture, including anything not yet saved. Pens and position remain, as they
// belong to the window.
void MANWIN::zoom_rectangle(const tagRECT& world) { canvas_ = std::make_unique<Canvas>(world); }

void MANWIN::image(const PIXELS& pixels, int left, int top) {
  const tagRECT extent{0, 0, pixels.x_size(), pixels.y_size()};
  const F4COORD offset = canvas_->origin - F4COORD(left, top);
  for (int y = 0; y < canvas_->height; ++y) {
    // Rounding down, not towards zero, keeps the points just left of or above the image from
    // landing in its first column or row.
    const int source_y = static_cast<int>(std::floor(y / canvas_->scale + offset.y));
    for (int x = 0; x < canvas_->width; ++x) {
      const int source_x = static_cast<int>(std::floor(x / canvas_->scale + offset.x));
      if (!extent.contains_pixel(source_x, source_y)) continue;
      canvas_->plot(x, y, faded(colour_at(pixels, source_x, source_y)));
    }
  }
  unsaved_ = true;
}

void MANWIN::draw(F4COORD to) { line(position_, to); }

void MANWIN::line(F4COORD from, F4COORD to) {
  if (pen_ != MW_COLOR::none) canvas_->stroke(canvas_->place(from), canvas_->place(to), pixel_value(pen_));
  // Moves on even without a pen, so that the next `draw` starts from here.
  position_ = to;
  unsaved_ = true;
}

void MANWIN::rectangle(const tagRECT& rect) {
  const F4COORD corners[] = {
      {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
  polygon(corners);
}

void MANWIN::polygon(std::span<const F4COORD> corners) {
  if (corners.empty()) return;
  if (brush_ != MW_COLOR::none) {
    std::vector<F4COORD> placed;
    for (F4COORD corner : corners) placed.push_back(canvas_->place(corner));
    canvas_->fill(placed, pixel_value(brush_));
  }
  // Starting from the last corner closes the outline, which is drawn after the filling so as to
  // stay visible.
  move(corners.back());
  for (F4COORD corner : corners) draw(corner);
}

void MANWIN::text(F4COORD at, std::string_view text) {
  if (text.empty() || text_colour_ == MW_COLOR::none) return;
  std::string printable(text);
  std::ranges::replace_if(
      printable, [](unsigned char letter) { return letter < ' ' || letter > '~'; }, '?');
  const I2COORD start = canvas_->place(at).rounded();
  pixSetTextline(canvas_->pix, canvas_->font(text_size_), printable.c_str(), pixel_value(text_colour_), start.x,
                 start.y, nullptr, nullptr);
  unsaved_ = true;
}

std::string MANWIN::update() {
  // Cleared before writing, so a failed save is not tried again by the destructor.
  unsaved_ = false;
  const std::string path = debug_path(file_name_for(title_));
  // Opened here because Leptonica redirects some paths.
  const File file = fopenU8(path, "wb");
  if (file && pixWriteStream(file.get(), canvas_->pix, IFF_PNG) == 0) return path;
  warn(path + ": cannot write this debug picture");
  return {};
}

}  // namespace zelk
