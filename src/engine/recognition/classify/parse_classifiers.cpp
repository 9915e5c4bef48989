/*
 * Reads a candidate from its box alone, without rendering it. pdf_set_letters fills one grid that
 * the file's functions share, and pdf_classify_grp takes from it the letter that lies most fully
 * inside the candidate. The dummy answers with the clump's Arabic class or, where there is no
 * clump, by the size of the box. Ending either classifier empties the grid.
 */
#include "engine/recognition/classify/parse_classifiers.h"

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/model/clump/candidate.h"
#include "host/page/letter_container.h"

namespace zelk {
namespace {

constexpr float min_covered_share = 0.5f;
constexpr int max_dot_side = 11;

LETTER_GRID pdf_letters;

// The share is of the letter's own area, so a large candidate is no hindrance: a 10 by 20 letter
// with 10 by 15 inside gives 0.75. An empty rectangle gives 0 instead of a division by zero.
float share_inside(const LETTER& letter, const I2BOX& box) {
  const tagRECT rect = letter.rect();
  return rect.is_empty() ? 0 : static_cast<float>((rect & to_rect(box)).area()) / static_cast<float>(rect.area());
}

}  // namespace

void pdf_set_letters(const CLetterCont* letters) {
  if (!letters || letters->empty()) return pdf_letters.clear();
  pdf_letters.init(letters->GetText());
}

CLASSIFIER_NAME pdf_init(const ClassifierSetup&) { return CLASSIFIER_NAME::PDF; }
void pdf_debug(int) {}
int pdf_init_classifier() { return 0; }
void pdf_end_recog() { pdf_letters.clear(); }

void pdf_classify_grp(CLUMPGRP& group, const POLY_BASE_ILIST&, CLASS_CH_LIST& answers) {
  char16_t code = reject_char;
  float best_share = min_covered_share;
  for (const LETTER* letter : pdf_letters.overlapping_boxes(group.box, nullptr, nullptr).records) {
    const float share = share_inside(*letter, group.box);
    // A letter exactly half inside is not enough, and of equal shares the first one found stays.
    if (share <= best_share) continue;
    best_share = share;
    if (letter->code >= u' ') code = letter->code;
  }
  answers.emplace_back(CLASSIFIER_NAME::PDF, 0, code);
}

CLASSIFIER_NAME dummy_init(const ClassifierSetup&) { return CLASSIFIER_NAME::ARABIC; }
void dummy_debug(int) {}
int dummy_init_classifier() { return 0; }
void dummy_end_recog() { pdf_letters.clear(); }

void dummy_classify_grp(CLUMPGRP& group, const POLY_BASE_ILIST&, CLASS_CH_LIST& answers) {
  const bool is_dot = group.box.width() <= max_dot_side && group.box.height() <= max_dot_side;
  const char16_t by_size = is_dot ? u'.' : reject_char;
  answers.emplace_back(CLASSIFIER_NAME::ARABIC, 0, group.start ? group.start->classify_Arabic() : by_size);
}

}  // namespace zelk
