// Shows how a choice came by its scores.

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Builds the text that explains a choice's scores, for the trace log. score_displayer passes its
// arguments to display_ch_scores, which joins the class scores, the segmentation scores, the width
// and the Kcon text. The class and segmentation lines appear only for a choice that carries a
// log-probability, and nothing but a notice is given without a loaded model. Scores are computed
// again from the model and set beside those stored in the group, so that the two can be compared.
std::string class_scores(const LANGPACK& model, const CLASS_CH& choice, CLUMPGRP& group) {
  const auto lp_as = [&](int type) { return model.auto_cls_lp(group, choice, static_cast<COMB_TYPES>(type)); };
  const int own = static_cast<int>(LANGPACK::combiner_for_group(group));
  std::string text =
      formatted("    LP=%d cls[%s]=%d, ", LANGPACK::class_seg_lp(choice, &group), comb_names[own], lp_as(own));
  // Steps through the combiner types of the same parity as the group's own, stopping before Auto.
  // If own is 3, the types are 1, 3, 5 and so on; only the first of them is below 2, and so it
  // opens the bracket.
  for (int type = own % 2; type < static_cast<int>(COMB_TYPES::Auto); type += 2) {
    text += formatted("%s%s=%d", type < 2 ? "(" : ", ", comb_names[type], lp_as(type));
  }
  return text + ")\n";
}

std::string segmentation_scores(const LANGPACK& model, const CLASS_CH& choice, CLUMPGRP& group, int font,
                                const POLY_REGN& region) {
  // At the end of the path, or where no single group follows, next is null, which prebroken_lp
  // accepts.
  const CLUMPGRP* next = group.end ? group.end->single_group() : nullptr;
  // The auto(...) values are those stored in the group, while recalc comes from jbseg_lp, which
  // only computes. A setter such as set_autoseg_lp in its place would overwrite the stored values
  // that this line is meant to show.
  return formatted("    Seg: ws=%d, p1j=%d, p1b=%d, prej=%d preb=%d, auto(%d,%d)=%d recalc[%d]=%d w=%d\n",
                   model.wseg_lp(group, choice, font, region), model.p1joined_lp(group, region),
                   model.p1broken_lp(group, region), model.prejoined_lp(group, region),
                   model.prebroken_lp(&group, next, region), group.joined_lp, group.broken_lp, group.segmentation_lp,
                   static_cast<int>(LANGPACK::segmenter_for_group(group)), model.jbseg_lp(group, region), group.weight);
}

}  // namespace

std::string LANGPACK::display_ch_scores(const CLASS_CH& choice, CLUMPGRP& group, const WORDGRP* word,
                                        const POLY_REGN& region) const {
  if (!loaded_) return "    No lpdata.bin!\n";
  const int font = word ? word->font : 0;
  std::string text;
  if (choice.is_log_prob()) {
    text = class_scores(*this, choice, group) + segmentation_scores(*this, choice, group, font, region);
  }
  // The width needs either a tagged choice or a known font; a null word counts as font 0.
  if (choice.tag != 0 || font != 0) {
    const FontMeasure width = ch_width(choice, word);
    text += formatted("    Width: Actual %d, med=%g, sd=%g\n", group.box.width(), width.mean, width.spread);
  }
  return text + "    Kcon=" + comb_kcon_str(choice, group) + "\n";
}

void score_displayer(MANWIN*, CLASS_CH* choice, CLUMPGRP* group, WORDGRP* word, POLY_REGN* region) {
  // Without a region nothing is logged. The word may be null, but choice and group are
  // dereferenced and must exist.
  if (region) log_message(LogLevel::trace, "%s", langpack.display_ch_scores(*choice, *group, word, *region).c_str());
}

}  // namespace zelk
