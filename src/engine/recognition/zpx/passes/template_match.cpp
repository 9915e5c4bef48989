/*
 * Compares the template of a character with the stored prototypes and turns distances into scored
 * matches, best first. Matcher works in up to two stages: it searches the tables that suit the
 * size of the print, applies the pixel rules and the aspect penalties, and keeps one match for
 * each code; if the best is still weak, it repeats this with an eroded template and adds to the
 * same list. The stages share the probe, the list and the erosion flags, so the flags must be set
 * before the second stage runs. A separate search ranks the nearest prototypes of a given set of
 * characters.
 */
#include "engine/recognition/zpx/passes/template_match.h"

#include <algorithm>
#include <cstdlib>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/passes/rejection_rules.h"
#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/shape/template_tables.h"

namespace zelk {
namespace {

struct SearchLevel {
  int tolerance;  // beyond a prototype's threshold
  int leaves;
  int cut_off;  // the priority below which a leaf is not visited, in 512ths of the first one's
};

constexpr int level_count = 6;  // higher levels compare all prototypes
constexpr SearchLevel thorough_levels[level_count] = {{0, 5, 51},  {8, 5, 51},  {12, 5, 51},
                                                      {10, 6, 26}, {16, 7, 26}, {20, 8, 26}};
constexpr SearchLevel quick_levels[level_count] = {{0, 1, 51}, {6, 1, 51},  {10, 1, 51},
                                                   {6, 1, 26}, {12, 1, 26}, {16, 1, 26}};

constexpr double aspect_penalties[] = {1, 0.885, 0.84, 0.79, 0.745, 0.56, 0.5, 0.4};

constexpr int threshold_score = 240;
constexpr int good_first_stage_score = 700;
constexpr int tolerance_score_range = 120;  // lost between a prototype's threshold and the end of the tolerance
constexpr int erosion_penalty = 60;
constexpr int min_margin = 160;
constexpr int fewest_rows_of_letter = 6;
constexpr int fewest_rows_of_mark = 4;  // only a hyphen or a period is lower
constexpr int default_hyphen_width = 5;
constexpr int small_line_height = 12;

constexpr int aspect_class_count = 16;
constexpr int aspects_forgiven_in_small_print = 3;

// A search among allowed characters keeps what is this much further away than the nearest match, or than the cap.
constexpr int allowed_search_reach = 40;
constexpr int nearest_distance_cap = 34;

double aspect_penalty(int excess) {
  // An excess below 0 costs nothing, and one of 7 or more costs as much as 7.
  return aspect_penalties[std::clamp<int>(excess, 0, std::size(aspect_penalties) - 1)];
}

int score_at(int distance, int threshold, int tolerance) {
  // The score falls from full to 240 at the threshold, then by up to 120 over the tolerance. With
  // threshold 40 and tolerance 8, distance 44 gives 240 - 4 * 120 / 9 = 187. The added 1 allows a
  // tolerance of 0, and a threshold of 0 never reaches the division, as no distance is below it.
  if (distance < threshold) return zpx_full_score - distance * (zpx_full_score - threshold_score) / threshold;
  return std::max(threshold_score - (distance - threshold) * tolerance_score_range / (tolerance + 1), 0);
}

bool is_stem(int code) { return code == 'i' || code == 'l' || code == 't' || code == '1'; }

bool is_possible_at_height(int code, int rows) {
  if (rows >= fewest_rows_of_letter) return true;
  if (rows < fewest_rows_of_mark) return code == '-' || code == '.';
  return !zpx_char_has_class(code, zpx_letters | ZpxClass::digit);
}

// Drops all but the best match of each code, and those far behind the best of all. Of equals the earliest wins.
void keep_best_of_each_code(std::vector<ZPX_MATCH>& matches) {
  // These point into `matches`, which therefore has to stay untouched until `kept` is complete.
  std::array<const ZPX_MATCH*, zpx_code_count> best{};
  int top_score = 0;
  for (const ZPX_MATCH& match : matches) {
    if (!best[match.code] || match.score > best[match.code]->score) best[match.code] = &match;
    top_score = std::max(top_score, match.score);
  }
  std::vector<ZPX_MATCH> kept;
  for (const ZPX_MATCH& match : matches) {
    if (best[match.code] == &match && match.score >= top_score / 2) kept.push_back(match);
  }
  std::ranges::stable_sort(kept, std::greater{}, &ZPX_MATCH::score);
  matches = std::move(kept);
}

class Matcher {
 public:
  Matcher(ZPX_CHAR& character, const ZpxContext* context, int mode)
      : character_(character),
        line_(context ? context->line : std::nullopt),
        is_tiny_print_(line_ && !zpx_in_low_resolution_mode() && line_->height < small_line_height &&
                       character.box.height() < 2 * line_->height),
        is_coarse_(zpx_in_low_resolution_mode() || is_tiny_print_),
        min_hyphen_width_(line_ ? line_->height / (mode < 2 ? 4 : 5) : default_hyphen_width) {
    // A known line widens the search by two levels. Coarse print replaces that choice: it starts
    // at the mode itself if there is a context and the dictionaries are unchanged, and three
    // levels up otherwise.
    int level = line_ ? mode + 2 : mode;
    if (is_coarse_) level = context && !zpx_dictionaries_changed() ? mode : mode + 3;
    uses_trees_ = level < level_count;
    const bool is_thorough = zpx_get_recognition_option(zpx_option::verify) != 0;
    level_ = (is_thorough ? thorough_levels : quick_levels)[std::min(level, level_count - 1)];
    matches_.list.reserve(256);
  }

  ZpxMatches match() && {
    const bool is_narrow =
        line_ && (line_->height > 2.5 * line_->x_height || character_.box.height() > 3 * character_.box.width());
    const ZpxTemplateSetup setup{zpx_template_tables.size, zpx_environment.resolution, is_narrow};
    run_stage(zpx_build_template(character_.image(), setup));
    drop_unlikely_one();
    // Taken after an unlikely "1" is gone, so that its score can neither prevent the second stage
    // nor count as the best of the first.
    matches_.first_stage_score = matches_.best_score();
    if (matches_.first_stage_score < good_first_stage_score) {
      is_eroded_ = true;
      began_as_stem_ = !matches_.list.empty() && is_stem(matches_.list.front().code);
      run_stage(zpx_build_eroded_template(character_.image(), setup));
    }
    return std::move(matches_);
  }

 private:
  void run_stage(std::optional<ZPX_TEMPLATE> built) {
    if (!built) return;
    probe_ = std::move(*built);
    matches_.slant = probe_.slant;
    // The list is best first after a stage. Turned round, it still stands before the matches to
    // come, so an old match beats a new one of the same code and score. The old matches then pass
    // the rejection rules and the aspect penalties again, now measured against the eroded
    // template.
    std::ranges::reverse(matches_.list);
    const bool is_small = probe_.is_small || is_tiny_print_;
    auto& tables = zpx_template_tables.tables;
    if (is_small) search(tables[zpx_small_table]);
    // Small coarse print searches all three tables, other coarse print the normal and the low
    // resolution one, and ordinary print just one.
    if (!is_small || is_coarse_) search(tables[zpx_normal_table]);
    if (is_coarse_) search(tables[zpx_low_resolution_table]);
    zpx_apply_rejection_rules(matches_.list, probe_.bits, character_.box);
    zpx_final_matches();
  }

  void search(ZPX_TEMPLATE_TABLE& table) {
    const std::span<const std::uint16_t> distances = table.bank.distances_from(probe_.bits);
    if (uses_trees_ && !table.tree.empty()) {
      search_leaves(table, distances);
    } else {
      for (std::size_t index = 0; index < distances.size(); ++index) {
        if (!compare(table.prototypes[index], distances[index])) {
          allow_near_miss(table.prototypes[index], distances[index]);
        }
      }
    }
    // This runs after each table, so a built-in prototype can be in the list more than once until
    // keep_best_of_each_code leaves a single match.
    zpx_scan_extra_prototypes();
  }

  // A prototype that is in two leaves matches twice, which changes nothing.
  void search_leaves(const ZPX_TEMPLATE_TABLE& table, std::span<const std::uint16_t> distances) {
    ZpxTreeWalk walk(table.tree, probe_);
    int cut_off = 0;
    for (int taken = 0; taken < level_.leaves; ++taken) {
      const std::optional<ZpxTreeWalk::Stop> leaf = walk.next_leaf();
      if (!leaf || leaf->priority < cut_off) return;
      // The first leaf sets the bar for the rest: with priority 1000 and a cut-off of 51, the walk
      // stops at the first leaf below 51 * 1000 / 512 = 99. The distances are computed already, so
      // leaves only limit which prototypes are considered.
      if (taken == 0) cut_off = level_.cut_off * leaf->priority / 512;
      for (const std::uint16_t index : leaf->node->prototypes) {
        if (distances[index] < limit_of(table.prototypes[index])) compare(table.prototypes[index], distances[index]);
      }
    }
  }

  void zpx_scan_extra_prototypes() {
    ZPX_TEMPLATE_TABLE& builtin = zpx_template_tables.builtin;
    const std::span<const std::uint16_t> distances = builtin.bank.distances_from(probe_.bits);
    for (std::size_t index = 0; index < distances.size(); ++index) {
      const ZPX_PROTOTYPE& prototype = builtin.prototypes[index];
      if (zpx_builtin_may_match(prototype.code(), probe_.bits, character_.box)) compare(prototype, distances[index]);
    }
  }

  int limit_of(const ZPX_PROTOTYPE& prototype) const { return prototype.threshold + level_.tolerance; }
  int aspect_difference(const ZPX_PROTOTYPE& prototype) const {
    return std::abs(probe_.aspect_class() - prototype.aspect_class());
  }

  int aspect_tolerance(const ZPX_PROTOTYPE& prototype) const {
    const bool is_extreme = probe_.aspect_class() < 3 || probe_.aspect_class() > 13;
    const int usual_tolerance = is_extreme ? 3 : prototype.has_narrow_tolerance() ? 4 : 5;
    // The prototype's own tolerance can widen the usual one but never narrow it.
    return std::max(usual_tolerance, prototype.aspect_tolerance());
  }

  bool compare(const ZPX_PROTOTYPE& prototype, int distance) {
    if (distance >= limit_of(prototype) || !zpx_is_defined(prototype.code())) return false;
    if (prototype.code() == '-' && character_.box.width() < min_hyphen_width_) return false;
    if (aspect_difference(prototype) > aspect_tolerance(prototype)) return false;
    add_match(prototype, distance);
    return true;
  }

  // Hyphens and commas have so few pixels that their templates vary wildly.
  void allow_near_miss(const ZPX_PROTOTYPE& prototype, int distance) {
    const int code = prototype.code();
    // Half as far again as the limit is still near. With a limit of 40, a hyphen passes up to 59
    // and a comma up to 60. Either is then recorded at 39, the largest distance within the limit,
    // and so gets the lowest score that a regular match of that prototype could have.
    const int excess = 2 * distance - 3 * limit_of(prototype);
    const bool is_near = code == '-' ? excess < 0 : code == ',' && excess <= 0;
    if (is_near && probe_.aspect_class() / 2 == 1 && zpx_is_defined(code)) {
      add_match(prototype, std::max(limit_of(prototype) - 1, 0));
    }
  }

  void add_match(const ZPX_PROTOTYPE& prototype, int distance) {
    int score = score_at(distance, prototype.threshold, level_.tolerance);
    // Thinning costs 60 points, but leaves at least 60 before the stem factor. A score of 700
    // becomes 640, or 576 if the first stage was led by a stem.
    if (is_eroded_) score = std::max(score - erosion_penalty, erosion_penalty) * (began_as_stem_ ? 9 : 10) / 10;
    // The match points at the prototype in its table, so the table must stay in place for as long
    // as the matches are used.
    matches_.list.push_back({&prototype, prototype.code(), score, distance});
  }

  void penalise_aspects() {
    // The smallest difference in the list is forgiven to all, so only the aspect relative to the
    // best fitting prototype counts. With differences of 2 and 5 and no allowances, the first
    // match keeps its score and the second has an excess of 3, which leaves 79 percent.
    int forgiven = aspect_class_count;
    for (const ZPX_MATCH& match : matches_.list) forgiven = std::min(forgiven, aspect_difference(*match.prototype));
    if (line_ && line_->is_small_print) forgiven = std::max(forgiven, aspects_forgiven_in_small_print);
    for (ZPX_MATCH& match : matches_.list) {
      const int excess = aspect_difference(*match.prototype) - std::max(forgiven, match.prototype->penalty_allowance());
      match.score = static_cast<int>(match.score * aspect_penalty(excess));
    }
  }

  void zpx_final_matches() {
    // The penalties come first because the thinning and the margin below depend on the final
    // scores.
    penalise_aspects();
    const int rows = character_.box.height();
    std::erase_if(matches_.list, [&](const ZPX_MATCH& match) { return !is_possible_at_height(match.code, rows); });
    keep_best_of_each_code(matches_.list);
    // A best score of 800 gives a margin of 200 in the first stage and 400 after erosion; 600 in
    // the first stage would give 150 and is raised to 160.
    matches_.margin = std::max(matches_.best_score() / (is_eroded_ ? 2 : 4), min_margin);
  }

  void drop_unlikely_one() {
    std::vector<ZPX_MATCH>& list = matches_.list;
    if (character_.expected_weight < 2 || list.empty() || list.front().code != '1') return;
    if (zpx_one_is_unlikely(probe_.bits)) list.erase(list.begin());
  }

  ZPX_CHAR& character_;
  // The constructor derives is_tiny_print_, is_coarse_ and min_hyphen_width_ from members declared
  // before them, so the order of these declarations matters.
  const std::optional<ZpxContext::Line> line_;
  const bool is_tiny_print_;
  const bool is_coarse_;
  const int min_hyphen_width_;
  SearchLevel level_{};
  bool uses_trees_ = true;
  bool is_eroded_ = false;
  bool began_as_stem_ = false;
  ZPX_TEMPLATE probe_;
  ZpxMatches matches_;  // during a stage: oldest first
};

// A prototype also stands for its twin of the other case, and a bare stroke for all that look like one.
bool stands_for_any(int code, std::string_view allowed) {
  const auto is_allowed = [&](int other) { return allowed.find(static_cast<char>(other)) != allowed.npos; };
  if (allowed.empty() || code >= zpx_first_ligature || is_allowed(code)) return true;
  if (zpx_char_has_mark3(code, ZpxAlternate::related_code) && is_allowed(zpx_char_related_code(code))) return true;
  return zpx_char_has_mark3(code, ZpxAlternate::code_list) && is_allowed('I');
}

}  // namespace

ZpxMatches zpx_match_shapes(ZPX_CHAR& character, const ZpxContext* context, int mode) {
  return Matcher(character, context, mode).match();
}

ZpxMatches zpx_match_shapes_alt(ZPX_CHAR& character, std::string_view allowed, int count) {
  const auto probe = zpx_build_template(character.image(), {zpx_template_tables.size, zpx_environment.resolution});
  if (!probe) return {};
  ZpxMatches matches{.list = {}, .slant = probe->slant, .margin = min_margin};
  const bool is_coarse = probe->is_small || zpx_in_low_resolution_mode();
  // The index of the low resolution table serves as the number of tables in front of it.
  const int table_count = is_coarse ? zpx_table_count : zpx_low_resolution_table;
  for (ZPX_TEMPLATE_TABLE& table : std::span(zpx_template_tables.tables).first(table_count)) {
    const std::span<const std::uint16_t> distances = table.bank.distances_from(probe->bits);
    for (std::size_t index = 0; index < distances.size(); ++index) {
      const ZPX_PROTOTYPE& prototype = table.prototypes[index];
      if (!zpx_is_defined(prototype.code()) || !stands_for_any(prototype.code(), allowed)) continue;
      matches.list.push_back({&prototype, prototype.code(), 0, distances[index]});
    }
  }
  std::ranges::stable_sort(matches.list, {}, &ZPX_MATCH::distance);
  // The count limits prototypes, not characters. Several of them may share a code, so fewer than
  // `count` matches can come back.
  if (std::ssize(matches.list) > count) matches.list.resize(count);
  if (matches.list.empty()) return matches;

  // A nearest distance of 20 keeps everything up to 60. From 34 on the limit stays at 74, and if
  // even the nearest is beyond that, the list becomes empty and the loop below, which reads its
  // last element, does not run.
  const int reach = std::min(matches.list.front().distance, nearest_distance_cap) + allowed_search_reach;
  std::erase_if(matches.list, [&](const ZPX_MATCH& match) { return match.distance > reach; });
  for (ZPX_MATCH& match : matches.list) {
    // The farthest match kept acts as the threshold and scores 240, the others more. The minimum
    // of 1 gives exact matches the full score when all distances are 0.
    match.score = score_at(match.distance, std::max(matches.list.back().distance, 1), 0);
  }
  keep_best_of_each_code(matches.list);
  return matches;
}

}  // namespace zelk
