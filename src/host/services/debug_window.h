// Debug "windows": pictures that are drawn in page coordinates and saved as PNG files in the debug folder.

#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "host/base/box.h"

namespace zelk {

class PIXELS;

// Any number from 0 to 20 is a colour; the first have names.
enum class MW_COLOR { black = 0, white, yellow, red, cyan, magenta, green, blue, none = 21 };

class MANWIN {
 public:
  // Shows the area `world`, enlarged when it is small.
  MANWIN(std::string_view title, const tagRECT& world);
  MANWIN(const MANWIN&) = delete;
  MANWIN& operator=(const MANWIN&) = delete;
  // Saves what was drawn since the last `update`.
  ~MANWIN();

  static std::unique_ptr<MANWIN> create_window(std::string_view title, const tagRECT& world) {
    return std::make_unique<MANWIN>(title, world);
  }
  // A window that starts out showing an image.
  static std::unique_ptr<MANWIN> create_window(std::string_view title, const PIXELS& background);

  void pen_color(MW_COLOR colour) { pen_ = colour; }
  // Fills rectangles and polygons; `none` at first.
  void brush_color(MW_COLOR colour) { brush_ = colour; }
  void text_color(MW_COLOR colour) { text_colour_ = colour; }
  // Height in world units.
  void text_size(float size) { text_size_ = size; }

  void clear();
  // Starts a blank picture of another area.
  void zoom_rectangle(const tagRECT& world);
  // Its colours are drawn pale, so that every pen shows on them.
  void image(const PIXELS& pixels, int left = 0, int top = 0);
  void move(F4COORD to) { position_ = to; }
  void draw(F4COORD to);
  void line(F4COORD from, F4COORD to);
  void rectangle(const tagRECT& rect);
  void rectangle(const I2BOX& box) { rectangle(to_rect(box)); }
  void polygon(std::span<const F4COORD> corners);
  // `at` is the left end of the baseline. Only ASCII is drawn.
  void text(F4COORD at, std::string_view text);

  // Saves the picture as "NNNN-title.png", numbered through the run, and returns its path; empty on failure.
  std::string update();
  // Where a screen would wait for a key: saves the picture.
  void await_event_any() { update(); }

 private:
  struct Canvas;

  std::string title_;
  std::unique_ptr<Canvas> canvas_;
  MW_COLOR pen_ = MW_COLOR::black;
  MW_COLOR brush_ = MW_COLOR::none;
  MW_COLOR text_colour_ = MW_COLOR::black;
  float text_size_ = 12;
  F4COORD position_;
  bool unsaved_ = false;
};

}  // namespace zelk
