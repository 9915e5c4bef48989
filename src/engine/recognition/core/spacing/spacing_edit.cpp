// Makes and removes the spaces that the decisions on gaps ask for.

#include "engine/recognition/core/spacing/spacing_edit.h"

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/tunables.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk {

void trace_spacing(const char* action, const char* rule, const PlacedChar& left, const PlacedChar& right) {
  if (!spacing_debug) return;
  const std::string sides = to_utf8(left.choice->get_str()) + '|' + to_utf8(right.choice->get_str());
  log_message(LogLevel::trace, "spacing: %s in %s at %d,%d: %s", action, sides.c_str(), left.group->box.right,
              left.group->box.top, rule);
}

int ink_gap(const PlacedChar& left, const PlacedChar& right) {
  return italic_or_normal_gap(*left.group, left.word->font, *right.group, right.word->font);
}

void SpacingEdit::make_space(const PlacedChar& left, const PlacedChar& right, const char* rule) {
  trace_spacing("space", rule, left, right);
  make_full_space(*right.word, *left.group, *right.group, region, parked);
}

bool SpacingEdit::make_definite(const PlacedChar& left, const PlacedChar& right, const char* rule) {
  if (left.group->end->space() == CLUMP_SPACE::definite) return false;
  make_space(left, right, rule);
  return true;
}

void SpacingEdit::close_gap(const PlacedChar& left, const PlacedChar& right, const char* rule) {
  const CLUMP* gap = left.group->end;
  if (!gap->is_space() || gap->next() != right.group->start) return;
  WORDBRK* run = left.word->first_break;
  while (run && run->end_clump != gap) run = run->next();
  if (!run) return;
  trace_spacing("join", rule, left, right);
  remove_word_break(*run, *run->next(), *right.word, region, parked);
}

}  // namespace zelk
