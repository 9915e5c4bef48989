// Gives every word a first reading, and a second after the full classification of its candidates.

#include "engine/recognition/core/passes/precore.h"

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/core/core_passes.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/strategy/word_strategy.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"

namespace zelk {
namespace {

// Three passes over the page share one walk, read_page, and differ in the reader they hand to it.
// The walk follows the chain of words in a region, drops rivals that cannot be read and then
// searches the region's path. The first pass reads with the candidates at hand, the second
// classifies them before it reads, and the third turns to look-alikes where reading counts
// nothing. A reading that scores well enough goes to finish_word, and the classifying pass skips
// words marked as done. Scores are negative, and the higher one is the better: -1500 is accepted
// here, -2000 is not.
INT_THRESHOLD precore_accept_score{"precore_accept_score", -1824};  // a word this likely is settled at once
// A letter less likely to be whole is tried cut...
INT_THRESHOLD precore_prechop_score{"precore_prechop_score", -1824};
// One less likely to be complete is tried joined...
INT_THRESHOLD precore_prejoin_score{"precore_prejoin_score", -7938};
// With a neighbour that is in doubt too.
INT_THRESHOLD precore_join_partner_score{"precore_join_partner_score", -1824};
// How many candidates wildcards may replace by how many characters.
ARRAY_THRESHOLD precore_watch_string{"precore_watch_string", "1>0 1>1 1>2 2>1 3>1"};

struct ProgressSpan {
  int start_percent;
  int end_percent;
};
constexpr ProgressSpan first_reading_progress{30, 35};
// Ends at 40, where the progress of the iterations begins.
constexpr ProgressSpan classification_progress{35, 40};
constexpr ProgressSpan ambiguity_progress{35, 36};

// False when the word has no reading.
using WordReader = bool (*)(WORDGRP&, const WordContext&);

// Tries the words that start at the same break, longest first. The last one stays even if it cannot be read, so that
// the chain goes on.
WORDGRP* first_readable(WORDGRP* word, WordReader read, const WordContext& context) {
  WORDGRP_LIST& rivals = word->first_break->words;
  // A fixed word is accepted without being read. The count is checked last, so a word is erased
  // only after it has failed and while a rival remains.
  while (!word->flag(WORDGRP_FLAGS::fixed) && !read(*word, context) && !rivals.has_one_member()) {
    rivals.erase(word);
    // The word just erased must not be used again, so callers go on with the pointer returned
    // here.
    word = rivals.back();
  }
  return word;
}

void read_page(const CorePage& page, ProgressSpan progress, WordReader read) {
  int words_read = 0;
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    // With a single language there is nothing to decide. With several, the region stays open, and
    // the vote in the iterations can settle it.
    if (!region.language && GlobalInfo::langs.size() == 1) region.language = GlobalInfo::langs.front();
    langpack.set_current_lang(region.language);
    for (WORDGRP* word = first_chain_word(region); word; word = next_chain_word(*word)) {
      // The walk continues from the word that survived, as the one passed in may have been erased.
      word = first_readable(word, read, page.context(region));
      page.report_progress(progress.start_percent, progress.end_percent, ++words_read);
      // Leaves at once, without a path search for this region or a look at the later ones.
      if (GlobalInfo::cancel) return;
    }
    top_choice_search(region);
  }
}

int read_word(WORDGRP& word, const WordContext& context, const char* wildcards = nullptr) {
  return watch_dict(word, context.factory, wildcards, WTREE_TYPES::precore, context.region);
}

int settle_if_good(WORDGRP& word, int readings, const WordContext& context) {
  // `no_reading` is told apart from a count of 0. With 0 the code goes on to the first hypothesis,
  // so a reader that returns 0 must still leave one.
  if (readings == no_reading) return no_reading;
  if (word.hypotheses.front()->word_lp >= precore_accept_score) finish_word(word, readings, context);
  debug_word(word, context.region);
  return readings;
}

void classify_word(WORDGRP& word, const WordContext& context) {
  for (CLUMP& clump : word.clumps()) {
    if (clump.is_space()) continue;  // the classifiers would find some letter even in its empty image
    for (CLUMPGRP& group : clump.groups) {
      if (!group.flag({CLUMPGRP_FLAGS::classified, CLUMPGRP_FLAGS::forced}))
        langpack.classify_and_prune(group, &word, word.first_break->font, context.classifiers, context.region);
    }
  }
  if (!coretest_postcore_test) return;
  // The groups made below get a number above those the word has so far. If the highest is 2, they
  // are made with 3, and the word is raised to 3 only if a cut or a join succeeded.
  const int vintage = word.get_max_vintage() + 1;
  // Cutting comes before joining, so that the pieces can take part in the joins.
  const int chops = prechop_word(word, vintage, context);
  if (chops + prejoin_word(word, vintage, context) > 0) word.set_max_vintage(vintage);
}

// Each cut leaves the clump as its own first piece, which is then judged again.
int chop_while_joined(const CLUMP& clump, const WORDGRP& word, int vintage, const WordContext& context) {
  int chops = 0;
  // The loop ends when the clump no longer has a single group, when that group looks whole enough,
  // or when no cut can be made. Without the last check, a group that resists cutting would be
  // tried forever.
  while (CLUMPGRP* alone = clump.single_group()) {
    if (alone->joined_lp >= precore_prechop_score) break;
    const int made = chop_mgr.chop_group(*alone, word.first_break->font, vintage, context.classifiers, context.region,
                                         context.region.unit_width);
    if (made == 0) break;
    chops += made;
  }
  return chops;
}

bool is_join_partner(const CLUMPGRP& group) {
  // A group of several clumps must also score lower as broken than as joined: -2000 against -1900
  // qualifies, -2000 against -2500 does not. For a single clump the threshold alone decides.
  return !group.is_space() && group.broken_lp < precore_join_partner_score &&
         (group.clump_count == 1 || group.broken_lp < group.joined_lp);
}

int try_joins_around_group(CLUMPGRP& group, int font, int vintage, const WordContext& context) {
  int joins = 0;
  const auto join = [&](CLUMPGRP& left, CLUMPGRP& right) {
    // A group that already spans both parts is not made again. The comparison adds 1 for a group
    // that was made and 0 for a null result.
    if (!group_between(*left.start, right.end))
      joins += make_joined_group(left, right, font, vintage, context.region, context.classifiers) != nullptr;
  };
  for (CLUMPGRP& before : group.start->ending_groups()) {
    if (is_join_partner(before)) join(before, group);
  }
  for (CLUMPGRP& after : group.end->groups) {
    if (is_join_partner(after)) join(group, after);
  }
  return joins;
}

}  // namespace

// The wildcard patterns are handed on only at the caller's wish. The return value is the number of
// readings, or `no_reading`.
int prerecognize_word(WORDGRP& word, const WordContext& context, bool use_wildcards) {
  return settle_if_good(word, read_word(word, context, use_wildcards ? precore_watch_string.c_str() : nullptr),
                        context);
}

int preambig_word(WORDGRP& word, const WordContext& context) {
  // The look-alikes are offered from the best reading so far, and the word is then read with them.
  if (!word.hypotheses.empty()) ambig_best_path(*word.hypotheses.front());
  const int readings = read_word(word, context);
  // If the offers bring no readings, the word is not cut for them.
  if (readings <= 0) return readings;
  chop_for_proposals(word, context.region);
  langpack.update_and_prune(word, context.region);
  // Cutting and pruning have changed the candidates, so the earlier count no longer holds and the
  // word is read once more.
  return settle_if_good(word, read_word(word, context), context);
}

int prechop_word(WORDGRP& word, int vintage, const WordContext& context) {
  int chops = 0;
  for (const CLUMP& clump : word.clumps()) {
    if (!clump.is_space()) chops += chop_while_joined(clump, word, vintage, context);
  }
  return chops;
}

int prejoin_word(WORDGRP& word, int vintage, const WordContext& context) {
  int joins = 0;
  // Single clumps go first, so that a pair joined in the first round can itself be extended in the
  // second.
  for (const int clump_count : {1, 2}) {
    for (CLUMP& clump : word.clumps()) {
      // The first group of this length that starts at the clump is looked at, and the pointer is
      // null where there is none.
      CLUMPGRP* group = std::ranges::find(clump.groups, clump_count, &CLUMPGRP::clump_count).get();
      if (group && !clump.is_space() && group->broken_lp < precore_prejoin_score)
        joins += try_joins_around_group(*group, word.first_break->font, vintage, context);
    }
  }
  return joins;
}

void precore(const CorePage& page) {
  read_page(page, first_reading_progress,
            [](WORDGRP& word, const WordContext& context) { return prerecognize_word(word, context) != no_reading; });
}

void precore_classify(const CorePage& page) {
  read_page(page, classification_progress, [](WORDGRP& word, const WordContext& context) {
    // A settled word counts as readable, so it keeps its reading and its rivals are not tried.
    if (word.flag(WORDGRP_FLAGS::done)) return true;
    classify_word(word, context);
    return prerecognize_word(word, context) != no_reading;
  });
}

void precore_ambig(const CorePage& page) {
  read_page(page, ambiguity_progress, [](WORDGRP& word, const WordContext& context) {
    const int readings = prerecognize_word(word, context);
    // With 0 readings the look-alikes get their turn. `no_reading` skips them and makes
    // first_readable go on to the next rival.
    return (readings == 0 ? preambig_word(word, context) : readings) != no_reading;
  });
}

}  // namespace zelk
