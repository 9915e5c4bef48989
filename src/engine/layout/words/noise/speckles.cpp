// A speck is what is clearly smaller than the dots of the print. Where the characters are broken, small pieces are
// more likely parts of them than dirt, and are spared.

#include "engine/layout/words/noise/speckles.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>

#include "engine/layout/words/noise/dot_measures.h"
#include "engine/layout/words/noise/region_removal.h"
#include "engine/model/edit/group_order.h"
#include "engine/recognition/classify/registry.h"

namespace zelk {
namespace {

BOOL_THRESHOLD by_extent{"speckle_by_extent", false};      // the older way, by size alone
BOOL_THRESHOLD skip_removal{"speckle_skip", false};        // leaves all specks in
BOOL_THRESHOLD use_strokes{"speckle_use_strokes", false};  // keeps specks beside bold letters, which may be serifs
BOOL_THRESHOLD aggressive{"speckle_aggressive", false};    // also takes specks nearly as large as a full stop
// Keeps the bits round a letter that is breaking up.
BOOL_THRESHOLD spare_edge_pieces{"speckle_spare_edge_pieces", false};

INT_THRESHOLD normal_offset{"speckle_normal_offset", 0};  // pixels added to the size of a speck...
INT_THRESHOLD noisy_offset{"speckle_noisy_offset", 0};    // ...and on noisy pages
// In pixels, of full stops that are hard to tell from specks.
INT_THRESHOLD small_dot_area{"speckle_small_dot_area", 6};
DOUBLE_THRESHOLD large_dot_area{"speckle_large_dot_area", 30.0};  // of full stops that cannot be mistaken
DOUBLE_THRESHOLD thick_stroke{"speckle_thick_stroke", 4.0};       // in pixels

// All for each clump. More specks than this make a region noisy.
DOUBLE_THRESHOLD noisy_rate{"speckle_noisy_rate", 0.1};
// A region that lost fewer pieces to the earlier steps is clean.
DOUBLE_THRESHOLD clean_removed_rate{"speckle_clean_removed_rate", 0.03};
// With more outlines than this, letters are broken.
DOUBLE_THRESHOLD broken_outline_rate{"speckle_broken_outline_rate", 1.15};
DOUBLE_THRESHOLD shattered_outline_rate{"speckle_shattered_outline_rate", 1.265};  // and where they are shattered
DOUBLE_THRESHOLD broken_join_fraction{"speckle_broken_join_fraction", 0.1};  // with more joins, letters are broken
DOUBLE_THRESHOLD worn_join_fraction{"speckle_worn_join_fraction", 0.06};     // and where print is worn
DOUBLE_THRESHOLD worn_tiny_rate{"speckle_worn_tiny_rate", 0.6};  // with more specks it is dirty and not worn

// Pieces of more than this area are spared in print that is badly broken, worn, or slightly worn.
INT_THRESHOLD broken_piece_area{"speckle_broken_piece_area", 1};
INT_THRESHOLD worn_piece_area{"speckle_worn_piece_area", 2};
INT_THRESHOLD slightly_worn_piece_area{"speckle_slightly_worn_piece_area", 4};
DOUBLE_THRESHOLD piece_share{"speckle_piece_share", 0.5};  // of the limit
DOUBLE_THRESHOLD edge_band{"speckle_edge_band", 0.2};      // of the character's height

// The dot sizes above which specks of extent 1, 2 and 3 go.
DOUBLE_THRESHOLD extent_dot_sizes[]{
    {"speckle_dot_size_1", 2.5}, {"speckle_dot_size_2", 3.5}, {"speckle_dot_size_3", 5.5}};
DOUBLE_THRESHOLD noisy_extent_dot_sizes[]{
    {"speckle_noisy_dot_size_1", 2.1}, {"speckle_noisy_dot_size_2", 3.1}, {"speckle_noisy_dot_size_3", 4.25}};

// By the area of a dot, in half pixels.
constexpr std::array normal_limits{1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4,  5,  5,  5,  6,
                                   6, 6, 6, 7, 7, 7, 7, 8, 8, 8, 8, 9, 9, 9, 9, 10, 10, 10, 10, 10};
constexpr std::array noisy_limits{3, 3, 3, 3, 3, 3, 3, 3, 4, 4, 4,  4,  4,  4,  4,  5,  5,  6,  6,  7,
                                  7, 7, 8, 8, 8, 8, 9, 9, 9, 9, 10, 10, 10, 10, 11, 11, 11, 11, 12, 12};

bool has_thick_strokes(const POLY_REGN& region) { return use_strokes && region.stroke_width > thick_stroke; }
bool is_broken(const POLY_REGN& region) { return region.join_fraction > broken_join_fraction; }

// German and Hungarian have accents that are smaller than their dots.
int limit_by_dots(const POLY_REGN& region, const TinyOutlines& tiny) {
  const int size = std::clamp<int>(static_cast<int>(2 * (region.dot_area + 0.1)) - 1, 0, normal_limits.size() - 1);
  const bool noisy = tiny.up_to(region.dot_area <= small_dot_area ? 1 : 2) > noisy_rate * tiny.clump_count;
  int limit = noisy ? noisy_offset + noisy_limits[size] : normal_offset + normal_limits[size];
  if (limit > 1 && !noisy && region.language == LANGUAGES::german) --limit;
  if (limit > 1 && (region.language == LANGUAGES::hungarian || is_broken(region))) --limit;
  return limit;
}

// Its characters fall into pieces, although the earlier steps found hardly any dirt.
bool is_clean_but_shattered(const POLY_REGN& region, int clump_count) {
  const int removed =
      region.removed_on_restore.total + region.removed_underline_pieces.total + region.removed_subline_noise.total;
  return removed < clean_removed_rate * clump_count && region.big_outline_rate > shattered_outline_rate;
}

int speck_limit(const POLY_REGN& region, const TinyOutlines& tiny) {
  constexpr double bold_dot_area = 15;
  constexpr int max_aggressive_limit = 8;
  // Shares of the area of a dot.
  constexpr double bold_speck_share = 0.67;
  constexpr double aggressive_speck_share = 0.8;
  const double dot = region.dot_area;
  int limit = is_clean_but_shattered(region, tiny.clump_count) ? 1 : limit_by_dots(region, tiny);
  if (has_thick_strokes(region) && 2 * region.tiny_outline_rate > noisy_rate) {
    limit = std::max(limit, static_cast<int>(dot) / 2);
  }
  if (dot > large_dot_area) limit = static_cast<int>(dot / 3);
  if (has_thick_strokes(region) && dot > bold_dot_area && region.big_outline_rate < broken_outline_rate) {
    limit = static_cast<int>(bold_speck_share * dot);
  }
  return aggressive ? std::min(std::max(limit, static_cast<int>(aggressive_speck_share * dot)), max_aggressive_limit)
                    : limit;
}

// The more worn the print, and the less dirty, the smaller the pieces that are spared.
bool is_piece_of_worn_print(int area, const POLY_REGN& region) {
  const double joins = region.join_fraction;
  const double dirt = region.tiny_outline_rate;
  const bool broken = joins > 2 * worn_join_fraction && dirt < 1;
  const bool worn = joins > worn_join_fraction && dirt < worn_tiny_rate && 4 * joins > dirt;
  const bool slightly_worn = joins > 0.7 * worn_join_fraction && dirt < 1.3 * worn_tiny_rate && 8 * joins > dirt;
  return (broken && area > broken_piece_area) || (worn && area > worn_piece_area) ||
         (slightly_worn && area > slightly_worn_piece_area);
}

bool is_accent(const POLY_BASE& outline, const CLUMP& clump) {
  const auto body = std::ranges::max_element(clump.outlines, {}, [](const POLY_BASE& o) { return std::abs(o.area); });
  return std::abs(outline.area) > 2 && outline.box.bottom < body->box.top;
}

// Within the character and at its top or bottom, where hairlines break.
bool is_edge_piece(const POLY_BASE& outline, const CLUMP& clump) {
  constexpr int min_body_area = 3;
  I2BOX body;
  for (const POLY_BASE& other : clump.outlines) {
    if (&other != &outline && std::abs(other.area) >= min_body_area) body |= other.box;
  }
  const double band = edge_band * body.height();
  return body.contains(outline.box) && (outline.box.bottom <= body.top + band || outline.box.top >= body.bottom - band);
}

bool is_spared(const POLY_BASE& outline, const CLUMP& clump, const POLY_REGN& region) {
  constexpr int min_lone_piece_area = 5;
  constexpr double nearly_a_dot = 0.8;
  if (aggressive || region.dot_area > large_dot_area) return false;
  const int area = std::abs(outline.area);
  const bool alone = clump.outlines.has_one_member();
  if (region.language == LANGUAGES::hungarian && is_accent(outline, clump)) return true;
  if ((!alone || area >= min_lone_piece_area) && is_piece_of_worn_print(area, region)) return true;
  if (!alone && region.big_outline_rate > broken_outline_rate && area > piece_share * region.speck_limit) return true;
  if (has_thick_strokes(region) && area > nearly_a_dot * region.dot_area) return true;
  return spare_edge_pieces && is_broken(region) && is_edge_piece(outline, clump);
}

void set_aside(POLY_BASE& speck, const CLUMP& source, POLY_REGN& region) {
  region.noise_clumps.emplace_back(source)->add_outline(&speck);
}

// Specks in the counters of letters. True if there were any.
bool remove_islands(CLUMP& clump, POLY_REGN& region) {
  POLY_BASE_LIST islands;
  for (POLY_BASE& outline : clump.outlines) {
    for (POLY_BASE& hole : outline.children) {
      islands.splice_back(
          hole.children.extract_if([&](const POLY_BASE& o) { return std::abs(o.area) <= region.speck_limit; }));
    }
  }
  if (islands.empty()) return false;
  for (POLY_BASE& island : islands) {
    island.set_parent(&region);
    set_aside(island, clump, region);
  }
  region.children.splice_back(islands);
  return true;
}

// All outlines are judged before any of them goes. True if one did.
template <class Predicate>
bool remove_outlines_if(CLUMP& clump, POLY_REGN& region, Predicate is_speck) {
  POLY_BASE_ILIST specks;
  for (POLY_BASE& outline : clump.outlines) {
    if (is_speck(outline)) specks.push_back(&outline);
  }
  for (POLY_BASE& speck : specks) {
    clump.outlines.erase(&speck);
    set_aside(speck, clump, region);
  }
  return !specks.empty();
}

void delete_clump(CLUMP& clump) {
  redirect_endings(clump.ending_groups(), clump.next());
  if (clump.line && clump.line->first_clump == &clump) clump.line->first_clump = clump.next();
  take_from_list(&clump);
}

void reclassify_or_delete(CLUMP& clump, POLY_REGN& region, CLASS_MGR& classifiers) {
  if (clump.outlines.empty()) return delete_clump(clump);
  clump.recompute_box();
  CLUMPGRP* group = clump.groups.front();
  if (!group) return;
  group->box = clump.box;
  group->clear_choices();
  group->set_flag(CLUMPGRP_FLAGS::zpx_asked, false);
  classifiers.pre_classify_group(*group, 0, region);
}

bool is_legible(const CLUMP& clump) {
  return !clump.groups.empty() &&
         std::ranges::any_of(clump.groups.front()->choices, [](const CLASS_CH& choice) { return !choice.is_reject(); });
}

// What is left of a broken character without them may look like nothing at all, and is then left out: on a worn page,
// "1939," would be read as "193,".
void put_specks_back(CLUMP& clump, POLY_REGN& region, int known_specks) {
  while (region.noise_clumps.size() > known_specks) {
    const std::unique_ptr<CLUMP> speck = region.noise_clumps.pop_back();
    clump.add_outlines(speck->outlines);
  }
}

bool has_rival_candidates(const CLUMP* clump) { return clump && clump->groups.size() > 1; }

// The clump at which all the candidates that start here, and those that start where they end, have ended.
CLUMP* end_of_rivals(CLUMP* clump) {
  while (has_rival_candidates(clump)) {
    int span = 1;
    for (const CLUMPGRP& group : clump->groups) span = std::max(span, group.clump_count);
    for (; clump && span > 0; --span) clump = clump->next();
  }
  return clump;
}

void remove_specks_by_area(POLY_REGN& region, CLASS_MGR& classifiers) {
  region.speck_limit = speck_limit(region, measure_dots_and_strokes(region));
  for (CLUMP_IT it = region.clumps.begin(); it;) {
    if (has_rival_candidates(it.get())) {
      it.set_at(end_of_rivals(it.get()));
      if (it) ++it;
      continue;
    }
    CLUMP& clump = *it++;
    const bool had_islands = remove_islands(clump, region);
    const int known_specks = region.noise_clumps.size();
    const bool had_specks = remove_outlines_if(clump, region, [&](const POLY_BASE& outline) {
      return std::abs(outline.area) <= region.speck_limit && !is_spared(outline, clump, region);
    });
    if (!had_islands && !had_specks) continue;
    const bool is_gone = clump.outlines.empty();
    reclassify_or_delete(clump, region, classifiers);
    if (is_gone || !had_specks || is_legible(clump)) continue;
    put_specks_back(clump, region, known_specks);
    reclassify_or_delete(clump, region, classifiers);
  }
}

int speck_extent(double dot_size, std::span<const DOUBLE_THRESHOLD> steps) {
  return static_cast<int>(std::ranges::count_if(steps, [&](double step) { return dot_size > step; }));
}

void remove_specks_by_extent(POLY_REGN& region, CLASS_MGR& classifiers) {
  DotSizes dots;
  TinyOutlines tiny;
  for (const CLUMP& clump : region.clumps) {
    if (clump.is_space()) continue;
    ++tiny.clump_count;
    if (!dots.add(clump)) tiny.add(clump);
  }
  region.dot_size = static_cast<float>(dots.mean());
  const double dot_size = dots.mean() > 0 ? dots.mean() : (extent_dot_sizes[0] + extent_dot_sizes[1]) / 2;

  int limit = speck_extent(dot_size, extent_dot_sizes);
  if (limit == 0) return;
  const bool noisy = tiny.up_to(limit) > noisy_rate * tiny.clump_count;
  if (noisy) limit = speck_extent(dot_size, noisy_extent_dot_sizes);

  const bool slivers_too = noisy || region.join_fraction < broken_join_fraction;
  const auto is_speck = [&](const POLY_BASE& outline) {
    const int extent = std::max(outline.box.width(), outline.box.height());
    return extent <= limit || (slivers_too && extent <= 2 * limit && std::abs(outline.area) <= limit * limit + 1);
  };
  for (CLUMP* clump : region.clumps.pointers()) {
    if (remove_outlines_if(*clump, region, is_speck)) reclassify_or_delete(*clump, region, classifiers);
  }
}

}  // namespace

void speckle_noise_removal(POLY_BASE_ILIST& text_regions, CLASS_MGR& classifiers) {
  if (by_extent) return speckle_noise_removal_old(text_regions, classifiers);
  if (skip_removal) return;
  delete_regions_if(text_regions, [&](POLY_REGN& region) {
    if (region.region_flag(REGN_FLAGS::fragmented)) return false;
    remove_specks_by_area(region, classifiers);
    return region.clumps.empty() && !is_forced_text(region);
  });
}

void speckle_noise_removal_old(POLY_BASE_ILIST& text_regions, CLASS_MGR& classifiers) {
  delete_regions_if(text_regions, [&](POLY_REGN& region) {
    if (region.region_flag(REGN_FLAGS::fragmented)) return false;
    remove_specks_by_extent(region, classifiers);
    return region.clumps.empty();
  });
}

}  // namespace zelk
