// Profiles, which hold one small value for each row of a glyph, and the polylines that are fitted to them.
#pragma once

#include <array>
#include <cstdint>

#include "engine/style/glyph/polyline.h"

namespace zelk::style {

inline constexpr int max_glyph_size = 64;  // rows and columns of a glyph that is measured

struct Profile {
  int length = 0;  // the number of values
  int span = 0;    // the largest value there can be: the glyph's width
  std::array<std::int8_t, max_glyph_size> values{};
  Polyline fine;
};

// The number of ink pixels in each row.
struct InkProfile : Profile {};

// The distance from one side to the ink of each row; the span for a row without ink.
struct EdgeProfile : Profile {
  Polyline envelope;  // the fine polyline with its hollows filled
  Polyline depth;     // what they were filled with: a peak here is a notch in the edge
  Polyline coarse;
};

// Fills the fine polyline. The tolerance is in 128ths of a pixel, and grows until 16 vertices are enough.
void poly_fit(Profile& profile, int tolerance);
// Fills the coarse polyline with a choice of the fine one's vertices.
void poly_fit2(EdgeProfile& profile, int tolerance);
// The same with tolerances that suit the glyph's size.
void poly_fit_fine(Profile& profile);
void poly_fit_coarse(EdgeProfile& profile);

// Fills depth and envelope from the fine polyline.
void poly_derive(EdgeProfile& profile);

// The distance between two vertices of the fine polyline when those between them keep near the chord, else 0.
int poly_is_straight(const Profile& profile, int from, int to);

// The length of a line in that direction, in 512ths of its run.
int secant_of(int degrees);

}  // namespace zelk::style
