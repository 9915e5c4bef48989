/*
 * Keeps one shape built from many samples: the ink and the paper they agree on, and those samples
 * that differ enough to be worth keeping. add_sample aligns each newcomer with the shape, updates
 * the means and only then adds it to the two planes. Two measures read them: match weighs errors
 * by how ripe the prototype is, while score, used for learning, treats it as ripe from the start.
 * sample_distance leaves the planes aside and compares kept samples directly.
 */
#include "engine/recognition/classify/amm/prototype.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/amm/amm_debug.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Of the ink that distances are divided by; with 0 they are divided by the perimeter.
FLOAT_THRESHOLD amm_area_scale{"amm_area_scale", 1.0f};
// A sample that differs less, as a share of its ink, adds nothing and is not kept.
DOUBLE_THRESHOLD amm_keep_factor{"amm_keep_factor", 0.0625};
FLOAT_THRESHOLD amm_count_cap{"amm_count_cap", 10.0f};        // samples from which a prototype is ripe
BOOL_THRESHOLD amm_align_samples{"amm_align_samples", true};  // lays a new sample over the old ones before it is added
BOOL_THRESHOLD amm_round_alignment{"amm_round_alignment", false};  // to whole pixels
BOOL_THRESHOLD amm_check_font{"amm_check_font", true};             // a glyph is only compared with those of its font

// Spares the smallest glyphs from a limit of nearly nothing: an ink area of 100 gives 8, and 10
// gives 2.
constexpr float keep_margin = 2;
constexpr int max_count = std::numeric_limits<std::int16_t>::max();

std::uint16_t last_serial = 0;

int ink_area_of(const CLUMPGRP& group) {
  int area = 0;
  for (const CLUMP& clump : group.clumps()) area += clump.area();
  return std::clamp(amm_area_scale > 0 ? static_cast<int>(std::abs(area) * amm_area_scale) : group.perimeter(), 1,
                    max_count);
}

bool is_one_tall_outline(const CLUMPGRP& group) {
  if (group.clumps().count() != 1) return false;
  const CLUMP& clump = *group.start;
  // With a cap line at 60 and an x-line at 80, the box must start at row 70 or above.
  return clump.outlines.has_one_member() && (clump.sublines.cap_line + clump.sublines.x_line) / 2 >= group.box.top;
}

}  // namespace

void mm_reset_serials() { last_serial = 0; }

MM_PROTO::MM_PROTO(MM_ACHAR* record) : record(record), serial(++last_serial) {}

int MM_PROTO::size_check(const MM_SAMP& sample) const {
  if (const int misfit = check_size(size, size, sample.size)) return misfit;
  // Font 0 goes with any font.
  return amm_check_font && font != 0 && sample.font != 0 && font != sample.font ? mm_no_match : 0;
}

int MM_PROTO::fits(const MM_PROTO& other) const {
  return other.kept_samples.empty() ? mm_no_match : size_check(*other.kept_samples.front());
}

float MM_PROTO::weight() const {
  if (ink_area < 1) return 1;
  const double maturity = std::min<double>(sample_count, amm_count_cap);
  // With 100 ink and 20 uncertain pixels, an error weighs 0.02 after 5 samples and 0.03 from 10
  // on.
  return static_cast<float>((uncertain_count * maturity / ink_area + 1) / ink_area);
}

float MM_PROTO::match(const MM_SAMP& sample, bool display, float bound) const {
  if (sample_count == 0) return mm_no_match;
  ++amm_counters.prototype_matches;
  if (const int misfit = size_check(sample)) return static_cast<float>(misfit);
  const float per_pixel = weight();
  // Turns the bound into whole pixels; the extra 1 makes up for the fraction cut off, so 1.25 at
  // 0.02 gives 63.
  const int raw = sample.match(*this, display, static_cast<int>(bound / per_pixel) + 1);
  amm_trace(AmmDebug::trace_scores, "prototype %d: %d wrong pixels at %.4f each", serial, raw, per_pixel);
  return raw == mm_no_match ? mm_no_match : per_pixel * raw;
}

float MM_PROTO::score(const MM_SAMP& sample, bool display) const {
  if (sample_count == 0) return mm_no_match;
  if (const int misfit = size_check(sample)) return static_cast<float>(misfit);
  const int raw = sample.match(*this, display);
  const auto area = static_cast<float>(std::max(ink_area, 1));
  // Uncertain ink counts in full from the first sample: 20 uncertain in 100 make 10 errors score
  // 0.3, however many samples there are.
  return raw == mm_no_match ? mm_no_match : (uncertain_count * amm_count_cap / area + 1) * raw / area;
}

// Returns the limit itself when no kept sample is nearer, or there are none.
int MM_PROTO::sample_distance(const MM_SAMP& sample, int limit) const {
  const auto min_score = [&](const MM_SAMP& kept) { return kept.min_score(sample); };
  // The likeliest comes first: the nearer it is, the sooner the others are given up.
  const auto likeliest = std::ranges::min_element(kept_samples, {}, min_score);
  if (likeliest != kept_samples.end()) limit = std::min(limit, likeliest->match(sample, limit));
  for (const MM_SAMP& kept : kept_samples) {
    // min_score is taken as the least a full match can give, so samples that cannot beat the limit
    // are skipped.
    if (&kept != &*likeliest && min_score(kept) < limit) limit = std::min(limit, kept.match(sample, limit));
  }
  amm_trace(AmmDebug::trace_samples, "prototype %d: nearest sample at %d", serial, limit);
  return limit;
}

// Sees the other only through its first kept sample, so the two directions can differ.
float MM_PROTO::distance(const MM_PROTO& other, float bound) const {
  return other.kept_samples.empty() ? mm_no_match : match(*other.kept_samples.front(), false, bound);
}

float MM_PROTO::template_distance(const MM_PROTO& other) const {
  if (sample_count == 0 || other.sample_count == 0 || check_size(size, size, other.size) != 0) return mm_no_match;
  const auto one_way = [](const MM_PATTERN& a, const MM_PATTERN& b) {
    const int contradictions = a.black.match_black(0, b.white) + a.white.match_black(0, b.black);
    return 2 * contradictions + a.black.match_white(0, b.black) + a.white.match_white(0, b.white);
  };
  return static_cast<float>(one_way(*this, other) + one_way(other, *this)) / std::max(ink_area, 1);
}

MM_PROTO::Alignment MM_PROTO::align(const MM_SAMP& sample) const {
  // The first sample has nothing to be laid over, so it is rounded to the nearest pixel.
  if (sample_count == 0) return {sample.fraction_y >= 0.5f ? 1 : 0, sample.fraction_x >= 0.5f};
  const float drop = sample.drop_below(mean_centroid_y, mean_offset_y);
  if (amm_round_alignment) {
    return {static_cast<int>(std::floor(drop + 0.5f)), sample.fraction_x - mean_fraction_x >= 0.5f};
  }

  const int upper = static_cast<int>(std::floor(drop));
  Alignment best{upper, false};
  int least = MM_DATA::no_budget;
  // A drop of 1.3 tries shifts of 1 and 2, each with both bitmaps; a tie keeps the earlier.
  for (const Alignment tried : {best, {upper + 1, false}, {upper, true}, {upper + 1, true}}) {
    const MM_DATA& bitmap = sample.bitmap(tried.second);
    const int cost = black.match_black(tried.shift, bitmap) + white.match_white(tried.shift, bitmap);
    if (cost < least) {
      least = cost;
      best = tried;
    }
  }
  return best;
}

void MM_PROTO::accumulate(const MM_SAMP& sample, Alignment alignment) {
  black.add_black(alignment.shift, sample.bitmap(alignment.second));
  white.add_white(alignment.shift, sample.bitmap(alignment.second));
  const int certain_ink = black.count_all();
  black_count = std::min(certain_ink, max_count);
  // What is certain neither way: of 200 pixels, 120 paper and 60 ink leave 20.
  uncertain_count = std::min(white.bit_count() - white.count_all() - certain_ink, max_count);
}

bool MM_PROTO::add_sample(std::unique_ptr<MM_SAMP> sample, const CLUMPGRP& group, int label_lp) {
  if (sample_count == 0) {
    size = sample->size;
    font = sample->font;
    ink_area = ink_area_of(group);
    first_box = group.box;
  } else if (check_size(size, size, sample->size) != 0) {
    return false;
  }
  tall_single_count += is_one_tall_outline(group);

  // Has to see the planes and means before this sample goes into them.
  const Alignment alignment = align(*sample);
  // Uses the old count, so sample_count may only rise after the last call: 0.4 over 3 samples and
  // a new 0.8 give 0.5.
  const auto average_in = [&](float& mean, float value) { mean = (mean * sample_count + value) / (sample_count + 1); };
  average_in(mean_fraction_x, sample->fraction_x - alignment.second);
  average_in(mean_offset_y, sample->fraction_y - alignment.shift);
  average_in(mean_centroid_y, sample->centroid_offset_y - alignment.shift);
  average_in(mean_confidence, static_cast<float>(label_lp + group.segmentation_lp));
  ++sample_count;
  accumulate(*sample, amm_align_samples ? alignment : Alignment{0, false});

  const int alike = static_cast<int>(dblmuldbl(ink_area, amm_keep_factor) + keep_margin);
  const auto is_like_sample = [&](const MM_SAMP& kept) {
    return kept.min_score(*sample) <= alike && kept.match(*sample, alike + 1) <= alike;
  };
  // The first sample is always kept, having none to be like.
  if (std::ranges::none_of(kept_samples, is_like_sample)) kept_samples.push_back(std::move(sample));
  return true;
}

bool MM_PROTO::absorb(const MM_PROTO& other) {
  // An empty prototype takes over the other's size, which lets it pass the test below.
  if (sample_count == 0) size = other.size;
  if (check_size(size, size, other.size) != 0) return false;
  fold(other);
  return true;
}

// These copies do not follow later samples, which only reach the full-size planes.
void MM_PROTO::make_shrinks() {
  black_shrink = black.make_shrink(0, ShrinkRule::all);
  black_shrink.invert();
  white_shrink = white.make_shrink(0xff, ShrinkRule::all);
}

}  // namespace zelk
