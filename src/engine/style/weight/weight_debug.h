// Dumps and pictures of the bold and italic pass, written into the debug folder. None changes a decision.
#pragma once

#include <string_view>

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Each of these does nothing unless its tunable is set.
void dump_word_weights(std::span<const GalleyWord> words, std::string_view file_name);
void display_evidence(const PageAnalysis& analysis);
void display_upright_letters(const PageAnalysis& analysis);
void list_word_weights(const PageAnalysis& analysis);

// For a debugger: each letter with its style group and its weight, and the ranges of the model's samples.
void list_letter_fonts(std::span<const GalleyLetter> letters);
void dump_bold_model(const BoldModel& model);

}  // namespace zelk::style
