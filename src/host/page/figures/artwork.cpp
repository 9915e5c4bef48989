// Artwork is sought three ways: among the large shapes, among crowds of dots, and in the shades of a grey page.
#include "host/page/figures/artwork.h"

#include <algorithm>
#include <cstdlib>
#include <map>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/figures/letter_rows.h"

namespace zelk {
namespace {

// In text heights.
constexpr int shortest_piece = 3;
constexpr int min_photograph_side = 6;
constexpr int shortest_open_photograph = 10;
constexpr int shortest_drawing = 6;
constexpr int narrowest_drawing = 2;
constexpr double broadest_pen = 0.25;
constexpr double broadest_rule = 0.5;
constexpr double min_dot = 0.2;  // the dots of a finer screen never pass for letters
// Larger ones are no dots of a photograph, but may be the blots that bold figures leave on a blurred receipt, 0.9 high.
constexpr double max_dot = 0.8;
constexpr int min_texture_side = 4;
constexpr int narrowest_shade = 2;  // a line of text is lower

// The letters of a headline are more open, and have fewer holes.
constexpr double min_solid_density = 0.85;
constexpr int min_photograph_holes = 10;
constexpr double min_noisy_share = 0.25;

constexpr double min_bent_share = 0.05;
constexpr double densest_drawing = 0.22;  // letters that an underline joins are denser

constexpr double dot_reach = 1.25;  // in its own size; the rows of leaders lie further apart
constexpr int min_dots_per_letter = 3;
constexpr double min_texture_density = 0.4;

constexpr int cell_side = 8;               // of the noise map, and of the grid on which shades are compared
constexpr double palest_photograph = 0.8;  // of the page's white
constexpr int min_shade_step = 2;
constexpr double min_roughness = 0.4;

tagRECT pixels_of(const tagRECT& cells) {
  return {cells.left * cell_side, cells.top * cell_side, cells.right * cell_side, cells.bottom * cell_side};
}

int longer_side(const tagRECT& box) { return std::max(box.width(), box.height()); }
int shorter_side(const tagRECT& box) { return std::min(box.width(), box.height()); }

bool is_large(const Component& shape, int text_height) {
  const bool is_word = may_be_letter(shape, text_height) && 2 * shape.box.height() < 3 * text_height;
  return longer_side(shape.box) >= shortest_piece * text_height && !is_word;
}

bool is_noisy(const tagRECT& box, const CImage& noise_map) {
  const tagRECT cells = noise_map.bounds() & tagRECT{box.left / cell_side, box.top / cell_side, box.right / cell_side,
                                                     box.bottom / cell_side};
  return ImageHistogram(noise_map, &cells)[0] < (1 - min_noisy_share) * cells.area();
}

bool is_thin(const Component& shape, int text_height) { return shape.stroke_width() <= broadest_pen * text_height; }

// A large figure on a photographed calendar leans a little, and its ragged foot parts the ground into many slivers
// along the edge of its box. They are no holes.
int holes_within(const tagRECT& box, const CImage& page) {
  const Components ground(page, false, &box);
  const tagRECT inner = box.grown(-1, -1);
  return static_cast<int>(
      std::ranges::count_if(ground, [&](const Component& piece) { return inner.contains(piece.box); }));
}

bool is_photograph(const Component& shape, const PageImages& page, int text_height) {
  const tagRECT& box = shape.box;
  if (shorter_side(box) < min_photograph_side * text_height || is_thin(shape, text_height)) return false;
  if (shape.density() >= min_solid_density || (page.noise_map && is_noisy(box, *page.noise_map))) return true;
  return longer_side(box) >= shortest_open_photograph * text_height &&
         holes_within(box, page.bilevel) >= min_photograph_holes;
}

bool is_drawing(const Component& shape, int text_height) {
  const tagRECT& box = shape.box;
  return is_thin(shape, text_height) && longer_side(box) >= shortest_drawing * text_height &&
         shorter_side(box) >= narrowest_drawing * text_height && shape.density() <= densest_drawing;
}

// Between thick rules, the insides of letters would pass for the light parts of a photograph. The black border of a
// scan is broader.
bool is_grid(const Component& shape, std::int64_t bent_ink, int text_height) {
  return shape.density() <= densest_drawing && shape.stroke_width() <= broadest_rule * text_height &&
         bent_ink < min_bent_share * shape.area;
}

ArtPiece::Kind kind_of(const Component& shape, std::int64_t bent_ink, const PageImages& page, int text_height) {
  using enum ArtPiece::Kind;
  if (is_grid(shape, bent_ink, text_height)) return rule;
  if (is_photograph(shape, page, text_height)) return photograph;
  if (is_drawing(shape, text_height)) return drawing;
  return shape.density() > densest_drawing && shorter_side(shape.box) >= text_height ? bold_shape : rule;
}

// The ragged edges of straight strokes do not count.
CImage bent_parts(const CImage& ink, int text_height) {
  CImage bent = long_strokes(ink, text_height);
  ImgDilatation8(bent);
  bent.InvertRect();
  AndImgs(bent, ink);
  return bent;
}

void add_large_shapes(Artwork& artwork, const PageImages& page, const Components& ink, int text_height) {
  std::map<int, std::int64_t> bent_ink;
  for (int number = 0; number < ink.size(); ++number) {
    if (is_large(ink[number], text_height)) bent_ink[number] = 0;
  }
  if (bent_ink.empty()) return;
  ink.paint(artwork.ink, true, [&](const Component& shape) { return is_large(shape, text_height); });
  const RunTable bends(bent_parts(artwork.ink, text_height));
  for (int y = bends.top(); y < bends.bottom(); ++y) {
    for (const PixelRun& run : bends.row(y)) bent_ink[ink.at(run.start, y)] += run.length();
  }
  for (const auto& [number, bent] : bent_ink) {
    const Component& shape = ink[number];
    artwork.pieces.push_back(
        {shape.box, kind_of(shape, bent, page, text_height), shape.area, bent, shape.perimeter / 2});
  }
}

bool is_dot(const Component& shape, int text_height) {
  return shorter_side(shape.box) >= min_dot * text_height && longer_side(shape.box) <= max_dot * text_height &&
         is_blob(shape);
}

// In badly blotted print many letters are blobs, but not most.
bool is_texture(const Component& patch, const Components& ink, int text_height) {
  if (shorter_side(patch.box) < min_texture_side * text_height || patch.density() < min_texture_density) return false;
  int balance = 0;
  for (const Component& shape : ink) {
    if (!patch.box.contains(shape.box)) continue;
    balance += is_dot(shape, text_height) - min_dots_per_letter * may_be_letter(shape, text_height);
  }
  return balance > 0;
}

void add_textures(Artwork& artwork, const Components& ink, int text_height) {
  CImage dotted(artwork.ink.size(), {}, 1);
  for (const Component& shape : ink) {
    if (!is_dot(shape, text_height)) continue;
    const int reach = static_cast<int>(dot_reach * shorter_side(shape.box));
    const tagRECT near = shape.box.grown(reach, reach);
    dotted.FillRect(&near, 1);
  }
  const Components patches(dotted);
  std::map<int, ArtPiece> textures;
  for (int number = 0; number < patches.size(); ++number) {
    if (is_texture(patches[number], ink, text_height)) textures[number].kind = ArtPiece::Kind::photograph;
  }
  if (textures.empty()) return;

  for (const Component& shape : ink) {
    const auto texture = textures.find(patches.at(shape.box.left, shape.box.top));
    if (texture == textures.end() || !is_dot(shape, text_height)) continue;
    texture->second.box |= shape.box;
    artwork.ink.FillRect(&shape.box, 1);
  }
  for (const auto& [number, texture] : textures) artwork.pieces.push_back(texture);
}

// The share of each patch's cells whose shade differs from that of the next.
std::vector<double> roughness_of(const Components& patches, const CImage& shades) {
  std::vector<double> shares(patches.size());
  patches.for_each_run([&](int number, int y, const PixelRun& run) {
    const std::uint8_t* levels = shades.row(y);
    int steps = 0;
    for (int x = run.start + 1; x < run.end; ++x) steps += std::abs(levels[x] - levels[x - 1]) >= min_shade_step;
    shares[number] += static_cast<double>(steps) / static_cast<double>(patches[number].area);
  });
  return shares;
}

// A photograph that runs off the sheet hangs together with the scanner's black border, whose even shade and full height
// would hide it.
void part_from_borders(CImage& dark, const CImage& shades, int white) {
  constexpr double palest_border = 0.25;
  constexpr int min_side_in_borders = 8;  // what reaches further in than this is a dark picture
  const auto [width, height] = shades.size();
  const auto part_from_border = [&](int lines, int depth, auto cell_at) {
    const int deepest = depth / min_side_in_borders;
    std::vector<int> depths;
    for (int line = 0; line < lines; ++line) {
      int reach = 0;
      while (reach < deepest) {
        const tagRECT cell = cell_at(line, reach);
        if (shades.row(cell.top)[cell.left] > palest_border * white) break;
        ++reach;
      }
      depths.push_back(reach < deepest ? reach : 0);
    }
    std::ranges::nth_element(depths, depths.begin() + lines / 2);
    const int border = depths[lines / 2];
    if (border == 0) return;
    const tagRECT strip = cell_at(0, 0) | cell_at(lines - 1, border);  // with the cells that its edge runs through
    dark.FillRect(&strip, 0);
  };
  const auto cell = [](int x, int y) { return tagRECT{x, y, x + 1, y + 1}; };
  part_from_border(height, width, [&](int line, int depth) { return cell(depth, line); });
  part_from_border(height, width, [&](int line, int depth) { return cell(width - 1 - depth, line); });
  part_from_border(width, height, [&](int line, int depth) { return cell(line, depth); });
  part_from_border(width, height, [&](int line, int depth) { return cell(line, height - 1 - depth); });
}

// Thresholding leaves next to nothing of a dull photograph, and one along the page's edge is wiped off as a border.
// Unlike a panel, a shadow or a border it changes its shade from place to place.
void add_shaded_areas(Artwork& artwork, const CImage& shaded, int text_height) {
  const ImageSize size{shaded.width() / cell_side, shaded.height() / cell_side};
  if (size.width == 0 || size.height == 0) return;
  const tagRECT whole_cells = pixels_of({0, 0, size.width, size.height});
  CImage shades;
  shades.GetImageArea(shaded, &whole_cells, &size, Stretch::smooth);
  shades.ConvertImageArea(shades, 8);
  const int white = page_white(shades);
  CImage dark = ImageCutThreshold(shades, static_cast<int>(palest_photograph * white));
  part_from_borders(dark, shades, white);
  open_by_square(dark, std::max(narrowest_shade * text_height / cell_side, 2));

  const Components patches(dark);
  const std::vector<double> roughness = roughness_of(patches, shades);
  const auto is_picture = [&](int number) {
    return roughness[number] >= min_roughness &&
           shorter_side(pixels_of(patches[number].box)) >= min_photograph_side * text_height;
  };
  patches.for_each_run([&](int number, int y, const PixelRun& run) {
    const tagRECT area = pixels_of({run.start, y, run.end, y + 1});
    if (is_picture(number)) artwork.ink.FillRect(&area, 1);
  });
  for (int number = 0; number < patches.size(); ++number) {
    if (is_picture(number)) artwork.pieces.push_back({pixels_of(patches[number].box), ArtPiece::Kind::photograph});
  }
}

}  // namespace

Artwork find_artwork(const PageImages& page, const Components& ink, int text_height) {
  Artwork artwork{{}, CImage(page.bilevel.size(), {}, 1)};
  add_large_shapes(artwork, page, ink, text_height);
  add_textures(artwork, ink, text_height);
  if (page.shaded) add_shaded_areas(artwork, *page.shaded, text_height);
  return artwork;
}

}  // namespace zelk
