// Measures for a closer look at a title candidate at full resolution: its segments, which are the boxes of its
// connected shapes, and their outlines as polygons. The title search stops at the candidates and uses none of them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "host/image/image.h"

namespace zelk {

// For callers of the library. Both leave out single pixels, and stop at 500 segments.
std::vector<tagRECT> collect_title_segments(const CImage& image, const tagRECT& area);
// Of the fifth of an inch above each rectangle, where its accents would be.
std::vector<tagRECT> segment_bands_above_rects(const CImage& image, std::span<const tagRECT> rects);

// The box of the lettering among the segments of a candidate area. Nothing when there is none, or the area is too
// small for a title; `large_only` asks for more of it on a fine scan.
std::optional<tagRECT> merge_segments_into_lines(std::vector<tagRECT> segments, const tagRECT& area, int dpi,
                                                 bool large_only);
// False for a row of equal shapes, such as capitals or the pieces of an ornament.
bool segment_heights_vary(std::span<const tagRECT> segments);

using TitlePolygon = std::vector<tagPOINT>;

// The corners of a closed walk in the codes of ImageContur.
TitlePolygon chain_to_vertices(tagPOINT start, std::span<const std::uint8_t> codes);
// Drops the vertices that lie nearly in line with their neighbours.
TitlePolygon merge_contour_vertices(TitlePolygon polygon, int dpi);
TitlePolygon quarter_vertices(TitlePolygon polygon);
// The outline through the border pixel `start` of a segment. Empty for a segment too small to be a title's letter.
TitlePolygon trace_title_contour(const CImage& image, const tagRECT& segment, tagPOINT start);

enum class EdgeDirection { steep, rising, flat, falling };
EdgeDirection edge_direction_class(int dx, int dy, int dpi);

}  // namespace zelk
