// The page is reduced to less than 100 dpi, where text is only texture, and to a palette whose like colours are then
// merged. The borders between the remaining colours give the edge image, and the large areas the outlines.
#include "engine/colour/parse/colour_decomposition.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "engine/colour/colour_debug.h"
#include "engine/colour/colour_distance.h"
#include "engine/colour/palette/index_filters.h"
#include "engine/colour/palette/mean_shift.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// The edges are taken from a copy whose colours are merged further.
BOOL_THRESHOLD cpparse_colorconssecondpass{"cpparse_colorconssecondpass", true};
// Thin lines keep areas of one colour apart.
BOOL_THRESHOLD cpparse_QZ15_line{"cpparse_QZ15_line", false};

// The milliseconds that the stages of the last parse took.
Published<int> cpparse_time_downsampleimage{"cpparse_time_downsampleimage"};
Published<int> cpparse_time_colorindexedimage{"cpparse_time_colorindexedimage"};
Published<int> cpparse_time_colorconsolidateimage{"cpparse_time_colorconsolidateimage"};
Published<int> cpparse_time_makeedgeimage{"cpparse_time_makeedgeimage"};
Published<int> cpparse_time_colorfilterbackground{"cpparse_time_colorfilterbackground"};

class StageClock {
 public:
  void stage_ended(Published<int>& time) {
    const Clock::time_point now = Clock::now();
    time = static_cast<int>((now - std::exchange(start_, now)) / std::chrono::milliseconds(1));
    log_message(LogLevel::trace, "%s %d", time.name(), time.value());
  }

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point start_ = Clock::now();
};

int working_reduction(int dpi) { return dpi >= 200 ? 4 : dpi >= 100 ? 2 : 1; }

void merge_by_mean_shift(IndexImage& image, bool coloured) {
  constexpr float window_growth = 1.25992f;  // doubles its volume
  const float first_window = coloured ? 0.2f : 0.1f;
  const float window_limit = coloured ? 0.6f : 0.2f;
  COLOR_CLUSTER cluster(image.palette, ImageHistogram(image.indexes));
  for (float window = first_window; window < window_limit; window *= window_growth) {
    mean_shift_pass(cluster, cpparse_colorconsmaxmerge, window);
  }
  translate_indexes(image.indexes, cluster.table);
  image.palette = cluster.palette;
}

// Answers the distance at which it stopped.
int merge_by_distance(IndexImage& image) {
  const DistanceRange range = choose_consolidation_range(image.palette, ImageHistogram(image.indexes));
  consolidate_index_image(image, range, cpparse_colorconsmaxmerge, color_distance);
  return range.end;
}

// Smooths the image, and answers its edges.
CImage filter_index_image(IndexImage& image) {
  if (!cpparse_QZ15_line) fill_index_gaps(image.indexes);
  majority_filter_index(image.indexes);
  CImage edges = make_index_edge_image(image.indexes);
  if (cpparse_saveedgeimage) save_pixels_image(edges, &image.palette, "edgeimage8.png");
  return edges;
}

// A pale tint had to stay apart from the paper for its outline, but its mottling must not pass for a picture.
CImage find_colour_edges(IndexImage& image, std::optional<int> merged_up_to) {
  if (!cpparse_colorconssecondpass || !merged_up_to || *merged_up_to >= cpparse_colorconsmaxdistance) {
    return filter_index_image(image);
  }
  IndexImage coarser = image;
  consolidate_index_image(coarser, {*merged_up_to, cpparse_colorconsmaxdistance}, cpparse_colorconsmaxmerge,
                          color_distance);
  return filter_index_image(coarser);
}

// The index that more than half of the strips along the image's sides have. Each strip votes with its two commonest.
std::optional<int> border_index(const CImage& indexes) {
  const int right = indexes.width() - 2;
  const int bottom = indexes.height() - 2;
  const int strip_width = indexes.width() / 100;
  const int strip_height = indexes.height() / 100;
  const std::array<tagRECT, 4> strips{{{0, 0, strip_width, bottom},
                                       {0, 0, right, strip_height},
                                       {right - strip_width, 0, right, bottom},
                                       {0, bottom - strip_height, right, bottom}}};
  PixelCounts votes{};
  std::int64_t pixels = 0;
  for (const tagRECT& strip : strips) {
    const PixelCounts counts = ImageHistogram(indexes, &strip);
    PixelCounts ranked = counts;
    std::ranges::sort(ranked, std::greater{});
    for (const std::uint32_t count : {ranked[0], ranked[1]}) {
      votes[std::ranges::find(counts, count) - counts.begin()] += count;
    }
    pixels += strip.area();
  }
  const auto winner = std::ranges::max_element(votes);
  return *winner > pixels / 2 ? std::optional<int>(winner - votes.begin()) : std::nullopt;
}

// A banner that runs from edge to edge would cut the paper in two. Within a frame of paper it is a box like any other.
void paint_uniform_frame(CImage& indexes) {
  constexpr int thickness = 2;
  const std::optional<int> index = border_index(indexes);
  if (!index) return;
  const auto [width, height] = indexes.size();
  for (const tagRECT& side : {tagRECT{0, 0, thickness, height}, tagRECT{width - thickness, 0, width, height},
                              tagRECT{0, 0, width, thickness}, tagRECT{0, height - thickness, width, height}}) {
    indexes.FillRect(&side, *index);
  }
}

}  // namespace

CImage downsample_image_area(const CImage& source, int factor, bool smooth) {
  const ImageSize size{source.width() / factor, source.height() / factor};
  CImage reduced;
  reduced.GetImageArea(source, nullptr, &size, smooth ? Stretch::smooth : Stretch::nearest);
  reduced.set_resolution({reduced.resolution().x, reduced.resolution().x});
  return reduced;
}

ColourDecomposition color_decomp_image(const CImage& image, ColourOrigin origin, float scale) {
  const bool true_colour = image.bits_per_pixel() == 24;
  if (!true_colour && image.bits_per_pixel() != 8) return {};

  StageClock clock;
  const int factor = working_reduction(image.resolution().x);
  CImage working = downsample_image_area(image, factor, !origin.textual_pdf && !origin.paletted);
  if (std::min(working.width(), working.height()) < 2) return {};
  clock.stage_ended(cpparse_time_downsampleimage);

  IndexImage indexed =
      true_colour ? make_color_index_image(working) : IndexImage{std::move(working), image.GetPalette()};
  clock.stage_ended(cpparse_time_colorindexedimage);
  show_palette_stage(indexed.indexes, indexed.palette, "elso");

  ColourDecomposition result;
  std::optional<int> merged_up_to;
  if (!origin.textual_pdf && true_colour) merged_up_to = merge_by_distance(indexed);
  if (!origin.textual_pdf && !true_colour) merge_by_mean_shift(indexed, origin.paletted);
  clock.stage_ended(cpparse_time_colorconsolidateimage);
  if (!origin.textual_pdf) {
    show_palette_stage(indexed.indexes, indexed.palette, "masodik");
    result.edges = find_colour_edges(indexed, merged_up_to);
  }
  paint_uniform_frame(indexed.indexes);
  show_palette_stage(indexed.indexes, indexed.palette, "keretes");
  clock.stage_ended(cpparse_time_makeedgeimage);

  result.outlines = make_color_outlines(indexed, result.edges.empty() ? nullptr : &result.edges, origin);
  clock.stage_ended(cpparse_time_colorfilterbackground);
  scale_color_outlines(*result.outlines, static_cast<float>(factor) * scale);
  result.palette = indexed.palette;
  snap_palette_extremes(result.palette);
  return result;
}

}  // namespace zelk
