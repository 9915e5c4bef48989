// Finds the quotation marks that were read as two characters, and tells opening from closing quotes by their shape.

#include "engine/recognition/core/passes/quote_fix.h"

#include "engine/geometry/region/region.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/language/correction.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Used by agree() for the widths and heights of twin marks, and for the heights of small angles.
DOUBLE_THRESHOLD paws_quote_size_tolerance{"paws_quote_size_tolerance", 1.5};  // marks of a pair differ by less

constexpr std::u16string_view ticks = u"'`‘’";
constexpr std::u16string_view double_marks = u"\"«»„";

// A mark flagged bad_sublines does not count as clean, even if its character is among the marks.
bool is_clean(const CLASS_CH& choice, std::u16string_view marks) {
  return choice.is_any_of(marks) && !choice.flag(CLASS_CH_FLAGS::bad_sublines);
}

// Two neighbouring marks that may be one, with the choices on either side. `before` and `next` are
// null at the ends of a word and where a join has emptied the neighbour.
struct MarkPair {
  GRPNCH first;
  GRPNCH second;
  const CLASS_CH* before;
  const CLASS_CH* next;

  const I2BOX& left() const { return first.group->box; }
  const I2BOX& right() const { return second.group->box; }
  // The first mark's lines serve for both marks.
  const Sublines& lines() const { return first.group->start->sublines; }
  // Rows count downwards, so a greater value is lower on the page: with the x-line at 100 and the
  // baseline at 120 the middle is 110.
  int middle() const { return (lines().baseline + lines().x_line) / 2; }

  static bool agree(int a, int b) { return approximately_equal(a, b, paws_quote_size_tolerance); }
  // Also makes sure that a clump follows the second mark, because are_twins() measures the gap up
  // to it.
  bool is_followed_by(std::u16string_view marks) const {
    return next && second.group->end && is_one_of(next->get_ch(), marks);
  }

  // Of three in a row, the nearer two belong together.
  bool are_twins(std::u16string_view marks) const {
    if (!first.choice->is_any_of(marks) || !second.choice->is_any_of(marks)) return false;
    // One clean mark is enough to vouch for the other; the pair fails only if neither is clean.
    if (!is_clean(*first.choice, marks) && !is_clean(*second.choice, marks)) return false;
    const bool same_size = agree(left().width(), right().width()) && agree(left().height(), right().height());
    // With gaps of 6 and then 3 pixels the first two are refused, and join_quotes() gets to the
    // second and third in its next step. Equal gaps leave the first two together.
    const bool third_is_nearer =
        is_followed_by(marks) && second.group->end->box.left - right().right < right().left - left().right;
    return same_size && !third_is_nearer;
  }

  // The box must cross the middle and may pass either line by one pixel. With lines at 100 and
  // 120, a box from 99 to 121 fits, while a bracket that begins at 98 is too tall.
  bool is_in_x_band(const I2BOX& box) const {
    return lines().x_line - 1 <= box.top && box.top < middle() && middle() < box.bottom &&
           box.bottom <= lines().baseline + 1;
  }
  bool are_small_angles(std::u16string_view marks) const {
    return first.choice->is_any_of(marks) && second.choice->is_any_of(marks) && is_in_x_band(left()) &&
           is_in_x_band(right()) && agree(left().height(), right().height()) && are_angles_of_quote(left(), right());
  }

  // No quotation opens there: the lowered figure of "CO₂," passes for a comma, and so does the stop of "hab.,".
  bool follows_letter() const { return before && ChrUIsAlNum(before->get_ch()); }

  // The sides of both marks are added, so one that leans decides for one that does not: 1 and 0
  // give a closing quote, 1 and -1 cancel out to a straight one. Without the setting the mark is
  // always straight.
  char16_t double_quote() const {
    const int side = sts_quoteInTarvo ? first.group->quote_side() + second.group->quote_side() : 0;
    return side > 0 ? u'”' : side < 0 ? u'“' : u'"';
  }

  // The mark that the pair amounts to, or nothing if it should stay two.
  std::optional<char16_t> double_mark() const {
    if (are_twins(ticks)) return double_quote();
    // Both commas must begin below the middle of the x-height.
    if (are_twins(u",") && left().top > middle() && right().top > middle() && !follows_letter()) return u'„';
    // In "(<<" the bracket may be a real one, so it is passed over here and the two angles behind
    // it are tried as the next pair.
    if (are_small_angles(u"(<") && !(first.choice->is(u'(') && is_followed_by(u"(<"))) return u'«';
    // The mirror case: in ")>>" the last two are joined and the bracket stays.
    if (are_small_angles(u")>") && !is_followed_by(u">")) return u'»';
    return std::nullopt;
  }
};

// The reading of a clump by itself; both members are null if there is no such clump or it has no
// group of its own.
GRPNCH read_alone(const CLUMP* clump) {
  CLUMPGRP* group = clump ? clump->single_group() : nullptr;
  return {group, group ? group->choices.front() : nullptr};
}

bool join_quote_pair(const MarkPair& pair, const WordContext& context) {
  const std::optional<char16_t> mark = pair.double_mark();
  std::unique_ptr<CLUMPGRP> joined = mark ? pair.first.group->start->test_join(pair.second.group->end) : nullptr;
  if (!joined) return false;
  context.classifiers.fake_classify_group(*joined, *mark, context.region);
  // Looked up before the move in the next line, which leaves `joined` empty.
  CLUMP_IT start = context.region.clumps.at(joined->start);
  make_join_permanent(std::move(joined), start);
  return true;
}

// The pairs whose candidates a join has deleted are emptied. True if there are any.
bool join_quotes(std::span<GRPNCH> pairs, const WordContext& context) {
  // For the first pair, i - 1 and i - 2 wrap round to huge indices, which the bound check turns
  // into null.
  const auto choice_at = [&](std::size_t i) { return i < pairs.size() ? pairs[i].choice : nullptr; };
  // First the candidates already read as one double mark: if they consist of exactly two clumps
  // with readings of their own, those are judged as a pair, which may choose another form of the
  // mark.
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const auto [group, choice] = pairs[i];
    if (group->clump_count < 2 || !is_one_of(choice->get_ch(), double_marks)) continue;
    const GRPNCH first = read_alone(group->start);
    const GRPNCH second = first.choice ? read_alone(first.group->end) : GRPNCH();
    if (second.choice && second.group->end == group->end &&
        join_quote_pair({first, second, choice_at(i - 1), choice_at(i + 1)}, context))
      pairs[i] = {};
  }
  // Then neighbours that were read separately. Both are emptied after a join, so no mark is used
  // twice: of three evenly spaced ticks the first two join and the third stays.
  for (std::size_t i = 1; i < pairs.size(); ++i) {
    if (choice_at(i - 1) && choice_at(i) &&
        join_quote_pair({pairs[i - 1], pairs[i], choice_at(i - 2), choice_at(i + 1)}, context))
      pairs[i - 1] = pairs[i] = {};
  }
  return std::ranges::count(pairs, nullptr, &GRPNCH::choice) > 0;
}

bool curl_quotes(std::span<GRPNCH> pairs, const WordContext&) {
  bool curled = false;
  // The call stands on the right of |=, so it is made for each pair, also after one has changed.
  for (const auto& [group, choice] : pairs) curled |= curl_quote_choice(*group, *choice);
  return curled;
}

// Runs `mend` on each word of the paths that is not fixed.
void mend_words(const CorePage& page, bool (*mend)(std::span<GRPNCH>, const WordContext&)) {
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    bool changed = false;
    for (const auto& [word, reading] : region.para()) {
      if (!word->flag(WORDGRP_FLAGS::fixed)) changed |= mend(reading->pairs(), page.context(region));
    }
    // Waits until the walk along the path is over, because this chooses the region's path anew.
    // Once per region is enough, however many words changed.
    if (changed) rewatch_region_words(region, page.factory);
  }
}

// Two marks or one? And which way does it curl?
const Correction<const CorePage> quote_corrections[] = {
    {"join_read_quotes", [](const CorePage& page) { mend_words(page, join_quotes); }},
    {"curl_read_quotes",
     [](const CorePage& page) {
       if (sts_quoteInTarvo) mend_words(page, curl_quotes);
     }},
};
// Unlike mend_words(), this takes in fixed words and edits the chosen readings in place, without
// another word search.
const Correction<const CorePage> late_curl{"curl_reclassified_quotes", [](const CorePage& page) {
                                             for (const POLY_REGN& region : only<POLY_REGN>(page.regions)) {
                                               for (const auto& [word, reading] : region.para()) {
                                                 bool changed = false;
                                                 for (const auto& [group, choice] : reading->pairs())
                                                   changed |= curl_quote_choice(*group, *choice);
                                                 if (changed) reading->setup_str();
                                               }
                                             }
                                           }};

}  // namespace

bool curl_quote_choice(const CLUMPGRP& group, CLASS_CH& choice) {
  // The word search may have taken the other form of a mark, as words are more often printed with that.
  const bool is_sure = group.sure_quote();
  // A sure shape may overrule curly forms as well; otherwise only straight marks and the backtick
  // are open to change.
  if (!is_clean(choice, is_sure ? u"\"“”'`‘’" : u"\"'`")) return false;
  const int side = group.quote_side();
  const std::u16string_view forms = choice.is_any_of(u"\"“”") ? u"“\"”" : u"‘'’";
  // Relies on a side from -1 to 1: -1 picks the opening form, 0 the straight one and 1 the closing
  // one.
  const char16_t form = forms[side + 1];
  // Side 0 changes something only if the shape is sure: then a curly mark goes back to straight.
  if (choice.is(form) || (side == 0 && !is_sure)) return false;
  choice.set_ch(form);
  return true;
}

void curl_path_quotes(const CorePage& page) {
  if (sts_quoteInTarvo) late_curl.run(page);
}

void rewatch_region_words(POLY_REGN& region, const PFSM_FACTORY& factory) {
  // The language is set on the shared language pack, so this has to come before the words are
  // read.
  langpack.set_current_lang(region.language);
  for (WORDBRK& run : region.wordbrks) {
    for (WORDGRP& word : run.words) watch_dict(word, factory, nullptr, WTREE_TYPES::final, region);
  }
  top_choice_search(region);
}

void fix_quotes_c(const CorePage& page) {
  // The corrections walk the regions' paths, so these must be current before the first one runs.
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) top_choice_search(region);
  renew_optimal_path(page.regions);
  // Joining comes before curling, so that two ticks are still judged as a pair and not curled one
  // by one.
  for (const Correction<const CorePage>& correction : quote_corrections) correction.run(page);
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) assert_integrity(region.clumps.front(), nullptr);
}

}  // namespace zelk
