// The bullets of a list look alike and stand in a column; a mark without such company is seldom one.
#include <bit>
#include <cstdlib>
#include <map>
#include <numeric>

#include "engine/model/clump/clump.h"
#include "engine/postprocess/letters/bullet_candidates.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// The greatest squared difference of two bullets' fills.
DOUBLE_THRESHOLD postprocess_bullets_similarity{"postprocess_bullets_similarity", 0.15};

constexpr int max_column_drift = 6;
constexpr double min_lone_fill = 0.6;
constexpr double hollow_fill = 0.501;
constexpr int max_hollow_pair_distance = 6;  // in heights
constexpr std::size_t min_voting_group = 5;
constexpr std::size_t min_voters = 4;

using BulletGroup = std::vector<BulletCandidate*>;

// The longer a list, the further its column may drift.
bool alike(const BulletCandidate& a, const BulletCandidate& b, unsigned list_length, const BulletLimits& limits) {
  const int drift = std::min(static_cast<int>(std::bit_width(list_length)) - 1, max_column_drift);
  const int tolerance = 2 * (drift + limits.x_tolerance);
  const bool both_flat = a.shape >= BulletShape::dash && b.shape >= BulletShape::dash;
  return std::abs(a.box.left - b.box.left) <= tolerance && std::abs(a.box.right - b.box.right) <= tolerance &&
         std::abs(a.box.height() - b.box.height()) <= 2 * limits.x_tolerance &&
         (both_flat || (a.fill - b.fill) * (a.fill - b.fill) < postprocess_bullets_similarity);
}

// By the index of their first members.
std::map<std::size_t, BulletGroup> group_by_likeness(std::span<BulletCandidate> candidates,
                                                     const BulletLimits& limits) {
  std::vector<std::size_t> head(candidates.size());
  std::iota(head.begin(), head.end(), 0);
  std::map<std::size_t, BulletGroup> groups;
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    if (!candidates[i].alive()) continue;
    groups[head[i]].push_back(&candidates[i]);
    unsigned list_length = 1;
    for (std::size_t j = i + 1; j < candidates.size(); ++j) {
      if (!candidates[j].alive() || !alike(candidates[i], candidates[j], list_length, limits)) continue;
      head[j] = head[i];
      ++list_length;
    }
  }
  return groups;
}

void judge_lone(BulletCandidate& candidate) {
  if (!candidate.clump->flag(CLUMP_FLAGS::lone_mark) || candidate.fill < min_lone_fill) {
    candidate.rejection = BulletRejection::alone;
  }
}

void judge_pair(BulletCandidate& head, BulletCandidate& other) {
  const int distance = std::abs(other.box.top - head.box.bottom);
  if (head.fill >= hollow_fill || distance <= max_hollow_pair_distance * other.box.height()) return;
  head.rejection = BulletRejection::far_from_partner;
  other.rejection = BulletRejection::far_from_head;
}

void outvote_odd_reading(const BulletGroup& group, const PageLetters& letters) {
  std::map<char16_t, std::vector<LETTER*>> readings;
  for (const BulletCandidate* member : group) {
    if (member->letter_count != 1) continue;
    LETTER& letter = letters[member->first_letter];
    readings[letter.code].push_back(&letter);
  }
  if (readings.size() != 2) return;
  const auto [odd, usual] = std::minmax(readings.begin()->second, readings.rbegin()->second,
                                        [](const auto& a, const auto& b) { return a.size() < b.size(); });
  if (odd.size() == 1 && usual.size() + 1 >= min_voters) odd.front()->code = usual.front()->code;
}

}  // namespace

void judge_bullet_groups(std::span<BulletCandidate> candidates, const PageLetters& letters,
                         const BulletLimits& limits) {
  for (const auto& [head, group] : group_by_likeness(candidates, limits)) {
    if (group.size() == 1) judge_lone(*group[0]);
    if (group.size() == 2) judge_pair(*group[0], *group[1]);
    if (group.size() >= min_voting_group) outvote_odd_reading(group, letters);
  }
}

}  // namespace zelk
