// Counting, combining and thresholding whole images.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "host/image/image.h"
#include "host/image/runs.h"

namespace zelk {

// By pixel value; a bilevel image fills only the first two, a colour image counts its greys.
using PixelCounts = std::array<std::uint32_t, 256>;

// All zero for an area outside the image.
PixelCounts ImageHistogram(const CImage& image, const tagRECT* area = nullptr);

// The histogram of every seventh row, which tells enough about a whole page.
PixelCounts sampled_histogram(const CImage& image);

// The level of the brightest paper or lettering in an 8-bit image.
int page_white(const CImage& grey);

// The least value that `fraction` of the counted pixels do not exceed.
int level_fractile(const PixelCounts& counts, double fraction);

// Whether the bytes of a row are all alike, as they mostly are between the lines of a clean page.
bool is_flat(const std::uint8_t* row, int bytes);

// The number of set pixels in each column of a bilevel image.
std::vector<int> ImageProfileH(const CImage& image);

// The number of set pixels under a run, which must lie inside the bilevel image.
int ink_under(const CImage& image, int y, const PixelRun& run);

// `target` becomes `target` AND, OR or XOR `other`. False, changing nothing, unless size and depth agree.
bool AndImgs(CImage& target, const CImage& other);
bool OrImgs(CImage& target, const CImage& other);
bool XorImgs(CImage& target, const CImage& other);

inline void ImageInvert(CImage& image) { image.InvertRect(); }

// A bilevel image whose ink is where the 8-bit image is below `threshold`.
CImage ImageCutThreshold(const CImage& grey, int threshold);
// The same for an image that is made row by row and not kept. `row_at(y)` need only last until the next call.
CImage cut_rows(ImageSize size, Resolution resolution, int threshold,
                const std::function<const std::uint8_t*(int y)>& row_at);

// An 8-bit image with `levels[0]` for clear and `levels[1]` for set pixels.
CImage ImgConvert1to8LUT(const CImage& bilevel, std::array<std::uint8_t, 2> levels);

// A bilevel image mirrored about its diagonal, so that columns can be treated as rows.
CImage transposed(const CImage& bilevel);

}  // namespace zelk
