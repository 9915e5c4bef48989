/*
 * Tests glyph bitmaps from single bit rows up to the outlines measured on them. Drawings made of
 * '#' and '.' are turned into bitmaps, processed, and turned back into drawings for comparison.
 * Measuring a glyph yields run counts and side profiles; polylines are fitted to the profiles, and
 * peaks, notches and straight stretches are read from those. Bit operations are compared with a
 * pixel-by-pixel model on random rows, and a run histogram has to tell text from blots.
 */
#include <gmock/gmock.h>

#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "engine/style/glyph/background_walks.h"
#include "engine/style/glyph/notch_closing.h"
#include "engine/style/glyph/profiles.h"
#include "engine/style/glyph/run_histogram.h"

namespace zelk::style {
namespace {

using ::testing::ElementsAre;
using Drawing = std::vector<std::string>;

constexpr ImageSize large_page{1000, 1000};

GlyphBitmap glyph_from(const Drawing& drawing) {
  GlyphBitmap glyph{.rows = static_cast<int>(drawing.size()), .width = static_cast<int>(drawing[0].size())};
  // The width comes from the first line, so a drawing needs at least one line and lines of equal
  // length. The comparison with '#' serves as a run length of 1 or 0, so blank pixels write
  // nothing.
  for (int y = 0; y < glyph.rows; ++y)
    for (int x = 0; x < glyph.width; ++x) bits_set(glyph.row(y), x, drawing[y][x] == '#');
  return glyph;
}

Drawing drawing_of(const GlyphBitmap& glyph) {
  Drawing drawing(glyph.rows);
  for (int y = 0; y < glyph.rows; ++y)
    for (int x = 0; x < glyph.width; ++x) drawing[y] += glyph.ink(y, x) ? '#' : '.';
  return drawing;
}

MeasuredGlyph measured(const Drawing& drawing) {
  MeasuredGlyph glyph{glyph_from(drawing)};
  glyph_measure(glyph);
  return glyph;
}

Polyline polyline_through(const std::vector<std::pair<int, int>>& points) {
  // The field last is the index of the final vertex, not a count. Directions are derived from
  // positions and heights, so they are computed after both are filled in.
  Polyline line{.last = static_cast<int>(points.size()) - 1};
  for (int k = 0; k <= line.last; ++k) std::tie(line.position[k], line.height[k]) = points[k];
  poly_directions(line);
  return line;
}

// The arrays have a fixed capacity; entries past the last vertex are not part of the line.
std::vector<int> used(const Polyline& line, const Polyline::Bytes& values) {
  return {values.begin(), values.begin() + line.vertices()};
}

TEST(BitRows, AgreeWithAPixelByPixelModel) {
  std::mt19937 random(1);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int round = 0; round < 500; ++round) {
    std::vector<std::uint8_t> from(5), before(5);
    // Two thirds of the bytes are 0 or 255, which makes runs long enough to span whole bytes; the
    // rest are random and put edges inside a byte.
    for (auto* row : {&from, &before})
      for (std::uint8_t& byte : *row) byte = static_cast<std::uint8_t>(below(3) == 0 ? random() : below(2) * 255);
    // Both offsets are drawn after the count, so offset + count stays within the 40 bits of a row.
    // A count of 0 occurs too and must change nothing.
    const int count = below(41), from_bit = below(41 - count), to_bit = below(41 - count);
    std::vector<std::uint8_t> copied = before, united = before, cleared = before;
    bits_copy(copied.data(), to_bit, from.data(), from_bit, count);
    bits_or(united.data(), to_bit, from.data(), from_bit, count);
    bits_clear(cleared.data(), to_bit, count);
    for (int x = 0; x < 40; ++x) {
      const bool inside = x >= to_bit && x < to_bit + count, old = ink_at(before.data(), x);
      const bool source = inside && ink_at(from.data(), from_bit + x - to_bit);
      ASSERT_EQ(ink_at(copied.data(), x), inside ? source : old);
      ASSERT_EQ(ink_at(united.data(), x), source || old);
      ASSERT_EQ(ink_at(cleared.data(), x), old && !inside);
    }

    int white = from_bit, black = from_bit + count - 1;
    while (white < from_bit + count && ink_at(from.data(), white)) ++white;
    while (black >= from_bit && !ink_at(from.data(), black)) --black;
    // When nothing is found, each search returns its exclusive limit: from_bit + count going
    // forward, from_bit - 1 going back.
    ASSERT_EQ(bits_find_white_fwd(from.data(), from_bit, from_bit + count), white);
    ASSERT_EQ(bits_find_black_back(from.data(), from_bit + count - 1, from_bit - 1), black);
  }
}

TEST(BitRows, RunsContinueAcrossStrips) {
  std::vector<std::uint8_t> strips(3 * 16);
  // The three strips hold 96 pixels, 32 each, so black from 30 to 69 crosses two borders. x moves
  // on with each call, and the last run ends with the last strip: 96 - 70 = 26.
  bits_set_strips(strips.data(), 16, 30, 40);
  int x = 0;
  EXPECT_EQ(strip_white_run(strips.data(), 16, x, 3), 30);
  EXPECT_EQ(strip_black_run(strips.data(), 16, x, 3), 40);
  EXPECT_EQ(strip_white_run(strips.data(), 16, x, 3), 26);
}

TEST(GlyphBitmap, CropsTurnsAndHalves) {
  const GlyphBitmap glyph = glyph_from({"...........", "......#.#.#", "......##...", "......#...."});
  const GlyphBitmap ink = glyph_ink_box(glyph);
  EXPECT_THAT(drawing_of(ink), ElementsAre("#.#.#", "##...", "#...."));
  EXPECT_EQ(std::pair(ink.top, ink.left), std::pair(1, 6));
  EXPECT_THAT(drawing_of(glyph_transpose(ink)), ElementsAre("###", ".#.", "#..", "...", "#.."));
  // A 2x2 block becomes ink if any of its pixels is ink, and an odd last row or column gets a cell
  // of its own, so 5x3 becomes 3x2.
  EXPECT_THAT(drawing_of(glyph_halve_to_64(ink, large_page)), ElementsAre("###", "#.."));
  // On a page 11 wide, the page halves to 5 columns and the left edge from 6 to 3, which leaves 5
  // - 3 = 2 columns.
  EXPECT_THAT(drawing_of(glyph_halve_to_64(ink, {11, 1000})), ElementsAre("##", "#."));
  EXPECT_TRUE(glyph_ink_box(glyph_from({"..."})).empty());
}

TEST(GlyphBitmap, DeslantStraightensALeanToTheRightAndHalvesWhatGrowsTooWide) {
  EXPECT_THAT(drawing_of(glyph_deslant_64(glyph_from({"..##", ".##.", "##.."}), 45, large_page)),
              ElementsAre("##", "##", "##"));
  // Leaning 60 rows by 20 degrees adds about 22 columns to the 60. That exceeds 64, so the glyph
  // is halved to 30 rows and 41 columns.
  const GlyphBitmap wide = glyph_deslant_64(glyph_from(Drawing(60, std::string(60, '#'))), -20, large_page);
  EXPECT_EQ(std::tuple(wide.rows, wide.width, wide.scale_shift), std::tuple(30, 41, 1));
}

TEST(BackgroundWalks, StepAroundInkUntilADeadEnd) {
  const GlyphBitmap arch = glyph_from({"######", "###..#", "###..#", "#....#", "#....#"});
  // Points are row, then column. Going up from column 2, ink at row 2 forces a sidestep to column
  // 3; from column 1 both diagonals are ink as well, so the walk ends at row 3.
  EXPECT_EQ(glyph_gap_walk(arch, {4, 2}, Heading::up), (GlyphPoint{1, 3}));
  EXPECT_EQ(glyph_gap_walk(arch, {4, 1}, Heading::up), (GlyphPoint{3, 1}));
  EXPECT_EQ(glyph_corner_walk(arch, {4, 1}, Corner::top_right), (GlyphPoint{1, 4}));
}

TEST(Profiles, CountRunsWithSinglePixelGapsBridged) {
  const MeasuredGlyph ring = measured({"########.###", "#######.####", "##......####", "##......####", "############",
                                       "############", "............", "............"});
  // The one-pixel gaps in the first two rows are bridged and count as one run; the six-pixel gaps
  // below give two. Of 8 rows, 2 have no run, 4 have one and 2 have two, hence shares of 25, 50
  // and 25.
  EXPECT_THAT(ring.runs.from(0), ElementsAre(1, 1, 2, 2, 1, 1, 0, 0));
  EXPECT_THAT(ring.runs.share, ElementsAre(25, 50, 25, 0, 0));
  // The literal is octal, so its leading digits 1, 2, 1 can be read as the run counts from top to
  // bottom.
  EXPECT_EQ(run_signature(ring.runs, 1), 01217);
  // A blank row has no edge to measure, so its profile value is the full width.
  EXPECT_EQ(ring.right.values[7], 12);

  std::vector<std::int8_t> edge{3, 2, 3, 3, 4, 3, 3, 5, 5, 2, 5};
  profile_smooth(edge);
  // A lone value between equal neighbours takes their value, as the first 2 and the 4 do, but the
  // 2 just before the last entry is left alone.
  EXPECT_THAT(edge, ElementsAre(3, 3, 3, 3, 3, 3, 3, 5, 5, 2, 5));
}

TEST(Profiles, ANotchIsAPeakOfTheDepthAndANarrowOneCanBeClosed) {
  Drawing drawing(21, "..##########");
  drawing[0] = drawing[1] = "############";
  drawing[10] = ".........###";
  MeasuredGlyph glyph = measured(drawing);
  EXPECT_THAT(used(glyph.left.fine, glyph.left.fine.position), ::testing::IsSupersetOf({0, 9, 10, 11, 20}));
  const Peaks notches = poly_peaks(glyph.left.depth);
  ASSERT_EQ(notches.size(), 1);
  // Depth is measured from the envelope: row 10 starts at column 9 and the envelope lies at 2, so
  // the notch is 7 deep.
  EXPECT_EQ(glyph.left.depth.height[notches[0]], 7);
  EXPECT_EQ(glyph.left.envelope.height[notches[0]], 2);

  EXPECT_FALSE(profile_close_notch(glyph, GlyphSide::right));
  EXPECT_TRUE(profile_close_notch(glyph, GlyphSide::left));
  // Closing puts one pixel on the envelope, at column 2, and leaves the rest of the notch blank.
  EXPECT_EQ(drawing_of(glyph.bitmap)[10], "..#......###");
}

TEST(Polyline, AFitLoosensUntilSixteenVerticesAreEnough) {
  Profile saw{.length = 64, .span = 64, .fine = {}};
  // Following the teeth would take a vertex for nearly every row. The fit has to give up the
  // 3-pixel teeth yet keep the spike at row 40 and the end at row 63.
  for (int row = 0; row < 64; ++row) saw.values[row] = static_cast<std::int8_t>(row == 40 ? 50 : row % 2 * 3);
  poly_fit(saw, 10);
  EXPECT_EQ(saw.fine.position[saw.fine.last], 63);
  EXPECT_EQ(saw.fine.position[poly_highest(saw.fine)], 40);
}

TEST(Polyline, FindsPeaksNotchesAndStretches) {
  const Polyline line = polyline_through({{0, 0}, {1, 6}, {11, 6}, {20, 7}, {22, 1}, {24, 0}, {26, 3}});
  const Peaks peaks = poly_peaks(line);
  // The final vertex counts as a peak although the line ends there while still rising.
  EXPECT_THAT(std::vector(peaks.begin(), peaks.end()), ElementsAre(3, 6));
  EXPECT_EQ(poly_peak_extent(line, 3), (VertexRange{0, 4}));
  EXPECT_EQ(poly_find_notch(line, -1, 50, 5, 30), (VertexRange{1, 3}));
  EXPECT_EQ(poly_find_notch(line, -1, 50, 5, 22), std::nullopt);
  const Stretch stem = poly_longest_straight(line, any_direction, 15);
  // The weight is the distance covered, 20 - 1 = 19; the rise by 1 between vertices 2 and 3 does
  // not break the stretch.
  EXPECT_EQ(std::tuple(stem.weight, stem.from, stem.to), std::tuple(19, 1, 3));
  EXPECT_EQ(poly_diag_cross(polyline_through({{0, 0}, {6, 0}, {10, 4}}), 0, 0), 2 * 256);
}

TEST(RunHistogram, TellsStemsFromBlots) {
  for (const auto& [stem, is_text] : {std::pair(5, true), {1, false}, {20, false}}) {
    const std::string run = std::string(stem, '#') + "..";
    const GlyphBitmap row = glyph_from({run + run + "###"});
    RunHistogram histogram{};
    // Each row adds two runs of the stem length, so that length outweighs the closing run of 3 and
    // becomes the peak.
    for (int i = 0; i < 3000; ++i) row_run_histogram(row.row(0), 0, row.width, histogram);
    const RunSummary summary = run_histogram_summary(histogram, 300);
    // The gaps are 2 wide, so an empty bin 2 shows that white runs are not counted.
    EXPECT_EQ(histogram[2], 0);
    EXPECT_EQ(summary.peak, stem);
    EXPECT_EQ(summary.enough_ink, stem > 1);
    EXPECT_EQ(run_histogram_peaks(histogram, summary.short_share, 300), is_text) << stem;
  }
}

}  // namespace
}  // namespace zelk::style
