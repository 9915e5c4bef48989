// Rejects the answers that trail a classifier's best by more than such answers ever did in training when they were
// right.

#include <algorithm>

#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

// A tall "@" without an island in its ring cannot be a copyright sign.
bool is_open_at_sign(const CLASS_CH& answer, const CLUMPGRP& group) {
  constexpr int cap_line_slack = 3;
  const Sublines& lines = group.start->sublines;
  if (answer.get_ch() != u'@' || group.box.bottom <= lines.baseline) return false;
  if (group.box.top >= lines.cap_line + cap_line_slack) return false;
  return std::ranges::all_of(group.get_outlines(), [](const POLY_BASE& outline) {
    return std::ranges::all_of(outline.children, [](const POLY_BASE& hole) { return hole.children.empty(); });
  });
}

class Pruning {
 public:
  Pruning(const CLASSIND& classes, CLUMPGRP& group) : classes_(classes), group_(group) {}

  void prune(CLASSIFIER_NAME classifier, const CP_ARRAY& pruner) {
    classifier_ = classifier;
    last_anchor_rank_ = 0;
    reject_all(true);
    for (CLASS_CH& anchor : group_.choices) {
      if (!is_anchor(anchor)) continue;
      anchor.set_flag(CLASS_CH_FLAGS::rejected, false);
      if (classifier == CSEL && is_open_at_sign(anchor, group_)) at_no_inner_ = true;
      const int index = index_of(anchor, pruner);
      if (index < 0 || anchor.is(u'6')) return reject_all(false);
      if (!pruner[index].keys.empty()) rescue_partners(anchor, pruner[index], pruner);
    }
  }

 private:
  void reject_all(bool on) {
    for (CLASS_CH& choice : group_.choices) {
      if (choice.classifier == classifier_) choice.set_flag(CLASS_CH_FLAGS::rejected, on);
    }
  }

  bool is_barred(const CLASS_CH& choice) const { return classifier_ == ZPX && at_no_inner_ && choice.is(u'©'); }

  bool is_anchor(const CLASS_CH& choice) const {
    return choice.classifier == classifier_ && !is_barred(choice) &&
           (choice.rank == 0 || (choice.rank <= last_anchor_rank_ && !is_rejected(choice)));
  }

  int index_of(const CLASS_CH& choice, const CP_ARRAY& pruner) const {
    const int index = classes_.find(choice.get_str());
    return index < std::ssize(pruner) ? index : -1;
  }

  void rescue_partners(const CLASS_CH& anchor, const CHOICE_PRUNER& entry, const CP_ARRAY& pruner) {
    for (CLASS_CH& other : group_.choices) {
      if (other.classifier != classifier_ || other.rank <= 0 || !is_rejected(other) || is_barred(other)) continue;
      const int index = index_of(other, pruner);
      const int behind = other.distance - anchor.distance;
      if (index < 0) {
        if (classifier_ == AMM && other.is(barred_l) && anchor.is(u'l'))
          other.set_flag(CLASS_CH_FLAGS::rejected, false);
      } else if (behind > 0 && behind <= entry.margin_of(index)) {
        other.set_flag(CLASS_CH_FLAGS::rejected, false);
        if (LANGPACK::forgiveable_error(&other, &anchor))
          last_anchor_rank_ = std::max<int>(last_anchor_rank_, other.rank);
      }
    }
  }

  const CLASSIND& classes_;
  CLUMPGRP& group_;
  CLASSIFIER_NAME classifier_ = CSEL;
  int last_anchor_rank_ = 0;
  bool at_no_inner_ = false;
};

}  // namespace

int CHOICE_PRUNER::margin_of(int class_index) const {
  const auto key = std::ranges::lower_bound(keys, class_index);
  return key != keys.end() && *key == class_index ? margins[key - keys.begin()] : default_margin;
}

void LANGPACK::prune_cls_chs(CLUMPGRP& group) const {
  Pruning pruning(*this, group);
  for (const CLASSIFIER_NAME classifier : {CSEL, PCC, SISITS, ZPX, STPM, AMM}) {
    const CP_ARRAY& array = pruner[static_cast<int>(classifier)];
    if (!array.empty()) pruning.prune(classifier, array);
  }
}

}  // namespace zelk
