// Everything that the engine knows about the segment it is classifying.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "engine/recognition/csel/library/library.h"

namespace zelk::csel {

// The reference line at which an edge of the segment lies.
enum class LineCode { none = 0, descender = 1, baseline = 2, x_line = 4, ascender = 8 };

enum class AnswerSource {
  none,
  level_prototype,
  quick_prototype,
  letter_alternate,
  recent_answers,
  recent_alternates,
  quick_certain,
  quick_rated,
  mark_list_direct,
  mark_list_candidates,
  position,
  candidate_search,
  full_search,
};

// Each 256 of a score, which are 4 of distance, make it one worse.
constexpr int rating_of(int score) { return std::min((score >> 8) + 1, 255); }

struct Candidate {
  Ravlin code = Ravlin::none;
  int score = no_score;
  int rating = rating_of(score);
};

// An answer that needs no alternatives. One that was not found by a prototype has none in its match.
struct DirectAnswer {
  Ravlin code = Ravlin::none;
  CertainMatch match;
};

struct ScoredGroup {
  int group = 0;
  int score = no_score;
};

// A coarse picture of the features, by which the memories of earlier answers are looked up.
struct QuickKey {
  int signature = 0;
  std::uint64_t dark = 0;  // a bit for each feature
  std::uint64_t sure = 0;  // the feature is far from the border between light and dark
};

struct cs_work_struct {
  explicit cs_work_struct(const PreparedSegment& prepared)
      : segment(prepared.segment), features(prepared.features), probe(cs_proto_setup(prepared.features)) {
    possible.set();
    class_scores.fill(no_score);
  }

  bool is_single_character() const { return segment.flags.has(SegmentFlag::single_character); }
  bool is_open(ClassId id) const { return possible[id] && !tried[id]; }
  bool is_settled() const { return direct || chosen_group; }

  void answer_directly(Ravlin code, AnswerSource how, CertainMatch match = {}) {
    direct = {code, match};
    source = how;
  }

  const cs_segment_struct& segment;
  const cs_feature_struct& features;
  const ShapeProbe probe;
  const int aspect = segment.aspect_percent();
  LineCode top_line = LineCode::none;
  LineCode bottom_line = LineCode::none;
  bool is_short = false;  // no higher than the small letters seen lately

  QuickKey key;
  ClassId quick_class = no_class;

  ClassSet possible;
  ClassSet tried;
  std::vector<bool> groups_tried;
  std::array<int, max_classes> class_scores;
  std::vector<ScoredGroup> best_groups;  // at most two, the better first
  int best_class_score = no_score;
  int best_listed_score = no_score;
  bool may_be_joined = !is_single_character();  // until some prototype is close

  AnswerSource source = AnswerSource::none;
  std::optional<DirectAnswer> direct;
  std::optional<int> chosen_group;  // whose members are the candidates
  std::vector<Candidate> candidates;
};

}  // namespace zelk::csel
