// The first readings of the words. Each pass drops the words that cannot be read and leaves every region with a path.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads from the choices that blocking left.
void precore(const CorePage& page);
// Has all classifiers see the words that are not settled, and reads those again.
void precore_classify(const CorePage& page);
// As precore, with an ambiguity search in the words that the dictionaries do not know.
void precore_ambig(const CorePage& page);

// Read one word, settle it if it is good, and answer as watch_dict does.
int prerecognize_word(WORDGRP& word, const WordContext& context, bool use_wildcards = false);
int preambig_word(WORDGRP& word, const WordContext& context);

// These answer the number of chops or joins made.
int prechop_word(WORDGRP& word, int vintage, const WordContext& context);
int prejoin_word(WORDGRP& word, int vintage, const WordContext& context);

}  // namespace zelk
