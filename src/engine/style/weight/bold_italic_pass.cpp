// Single letters are marked bold first: against the other letters of their character, against the model, and by the
// darkness of their font. Then their words are decided, and each letter takes the weight of its word.

#include "engine/style/weight/bold_italic_pass.h"

#include <algorithm>

#include "engine/style/letters/word_table.h"
#include "engine/style/weight/gap_evidence.h"
#include "engine/style/weight/group_density.h"
#include "engine/style/weight/model_test.h"
#include "engine/style/weight/stroke_vote.h"
#include "engine/style/weight/upright_test.h"
#include "engine/style/weight/weight_debug.h"
#include "engine/style/weight/word_bold.h"
#include "host/base/threshold.h"

namespace zelk::style {
namespace {

// Adds the evidence of the gaps between strokes, and its rules for zones and lines.
INT_THRESHOLD fcon_bold_new{"fcon_bold_new", 0};
// Takes back the italic of words with upright stems. Despite its name it is no debugging aid.
INT_THRESHOLD zconv_debug_italic{"zconv_debug_italic", 1};

constexpr int min_dpi = 200;
constexpr int max_dpi = 599;

void mark_bold_letters(BoldPassState& state) {
  PageAnalysis& analysis = state.analysis;
  if (state.dpi == bold_model_dpi) {
    state.model = load_bold_model();
    measure_group_density(state);
  }
  analysis.words = build_word_table(analysis.letters);
  vote_class_stroke(state);
  analysis.words = build_word_table(analysis.letters);
}

void find_upright_words(PageAnalysis& analysis) {
  mark_italic_candidates(analysis);
  test_letter_uprightness(analysis);
  std::ranges::for_each(analysis.words, word_upright_vote);
  display_upright_letters(analysis);
}

}  // namespace

void bold_italic_pass(PageAnalysis& analysis) {
  BoldPassState state(analysis);
  if (state.dpi < min_dpi || state.dpi > max_dpi || analysis.words.empty()) return;

  vote_class_face_bits(analysis);
  std::optional<PageEvidence> evidence;
  if (fcon_bold_new) {
    evidence = mark_gap_evidence(state);
    display_evidence(analysis);
  }
  mark_bold_letters(state);
  if (zconv_debug_italic) find_upright_words(analysis);

  dump_word_weights(analysis.words, "bold_before_votes.txt");
  decide_word_bold(state);
  dump_word_weights(analysis.words, "bold_after_votes.txt");
  if (evidence) apply_zone_and_line_rules(state, *evidence);
  dump_word_weights(analysis.words, "bold_after_rules.txt");
  set_final_letter_marks(analysis);
  list_word_weights(analysis);
}

}  // namespace zelk::style
