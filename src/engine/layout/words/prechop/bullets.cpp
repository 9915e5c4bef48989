// Tells bullets from full stops and zeros by the room around them.

#include "engine/layout/words/prechop/bullets.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/registry.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD bullet_digit_gap{"precore_bullet_digit_gap", 0.625};  // in x-heights

constexpr std::u16string_view bullets = u"•■";
constexpr std::u16string_view bullet_like = u"•■0Oo*";

bool has_bullet_shape(const CLUMP& clump, const CLUMPGRP& group) {
  const int shorter = std::min(group.box.width(), group.box.height());
  const int longer = std::max(group.box.width(), group.box.height());
  const Sublines& lines = clump.sublines;
  const int twice_below_middle = clump.box.top + clump.box.bottom - lines.baseline - lines.x_line;
  return longer <= dblmuldbl(shorter, bullet_aspect_ratio) + 1 && twice_below_middle <= lines.x_height() / 4 &&
         group.bullet_shape();
}

bool reads_like_bullet(const CLUMPGRP& group) {
  return is_one_of(group.top_choice->get_ch(), bullet_like) ||
         std::ranges::any_of(group.choices, [](const CLASS_CH& c) {
           return !c.is_log_prob() && c.rank == 0 && is_one_of(c.get_ch(), bullet_like);
         });
}

char16_t best_char(const CLUMP* clump) {
  const CLASS_CH* choice = clump && !clump->groups.empty() ? clump->groups.front()->top_nonrej() : nullptr;
  return choice ? choice->get_ch() : null_char;
}

bool may_be_digit(char16_t ch) { return ChrUIsDigit(ch) || is_one_of(ch, u"lO"); }

// To CSEL a worn "@" is all ink. Where it stands apart, as in "4 @ 99.55", it would become a bullet, however sure PCC
// is. To PCC a large disc may look like "@" as well, but that stands at the head of a line or in a table of features.
bool is_worn_at_sign(const CLUMP& clump, const CLUMPGRP& group) {
  const CLUMP* before = clump.previous();
  while (before && before->is_space()) before = before->previous();
  return may_be_digit(best_char(before)) &&
         std::ranges::any_of(group.choices, [](const CLASS_CH& choice) { return choice.is(u'@'); });
}

// Among digits it is more likely a zero.
double min_bullet_gap(const CLUMP& clump, const POLY_REGN& region) {
  if (clump.flag(CLUMP_FLAGS::fixed_pitch)) return region.pitch;
  const char16_t before = best_char(clump.previous());
  const char16_t after = clump.previous() ? best_char(clump.next()) : null_char;
  const int xheight = clump.sublines.x_height();
  if (may_be_digit(before) && may_be_digit(after)) return dblmuldbl(xheight, bullet_digit_gap);
  return xheight / (ChrUIsDigit(before) || ChrUIsDigit(after) ? 2 : 3);
}

bool stands_apart(const CLUMP& clump, double gap) {
  const CLUMP* left = clump.previous();
  const CLUMP* right = clump.next();
  if (left && !left->is_space() && left->box.left < clump.box.left && gap_between(*left, clump) < gap) return false;
  return !(right && !right->is_space() && right->box.right > clump.box.right && gap_between(clump, *right) < gap);
}

bool choices_vote_for_bullet(const CLUMPGRP& group) {
  bool ranks_first = false;
  int vote = 0;
  for (const CLASS_CH& choice : group.choices) {
    const char16_t ch = choice.get_ch();
    if (is_one_of(ch, bullets) && choice.rank == 0) {
      ranks_first = true;
      vote += 2;
    } else if (is_one_of(ch, bullet_like) || ch == u'.') {
      ++vote;
    } else if (!is_one_of(ch, u"68") && !choice.flag(CLASS_CH_FLAGS::bad_sublines)) {
      --vote;
    }
  }
  return ranks_first && vote > 0;
}

}  // namespace

// To the classifiers a small round bullet looks square.
void fix_bullets(POLY_REGN& region) {
  for (CLUMP& clump : region.clumps) {
    CLUMPGRP* group = clump.groups.front();
    if (clump.flag(CLUMP_FLAGS::row_repeat_run) || !group || !group->top_choice) continue;
    if (choices_vote_for_bullet(*group) && reads_like_bullet(*group) && !is_worn_at_sign(clump, *group) &&
        has_bullet_shape(clump, *group) && stands_apart(clump, min_bullet_gap(clump, region))) {
      class_mgr.fake_classify_group(*group, u'•', region);
    }
  }
}

}  // namespace zelk
