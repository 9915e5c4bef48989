#include "engine/recognition/core/passes/cuts/wide_letters.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Widths are in those of the letter as the font has it. In 190 pages of 13 faces, a single letter that touched its
// neighbour came out up to 1.2 times as wide, but then it looked like the others.
struct JoinedPair {
  char16_t seen;
  std::u16string_view pair;
  float min_width;          // where the pair makes a word and the letter none
  float min_width_of_word;  // where both make words
  float min_width_of_name;  // where neither does; 0 if it is then left alone
};

constexpr JoinedPair joined_pairs[] = {
    {u'n', u"rr", 1.12f, 1.17f, 1.13f},  {u'n', u"ri", 1.12f, 1.3f, 0},  {u'n', u"rs", 1.12f, 1.3f, 0},
    {u'n', u"ra", 1.12f, 1.3f, 0},       {u'n', u"rt", 1.12f, 1.3f, 0},  {u'n', u"ry", 1.12f, 1.3f, 0},
    {u'm', u"rn", 1.025f, 1.06f, 1.06f}, {u'd', u"cl", 1.12f, 1.15f, 0}, {u'd', u"dl", 1.3f, 1.4f, 0},
    {u'e', u"es", 1.4f, 1.4f, 0},
};

// An acute accent that touches the next letter makes a ligature of the two: "konkrétnfflo". Only the dictionary tells.
constexpr std::u16string_view accented_pairs[] = {u"íh", u"ík"};

constexpr int min_samples_of_pair = 10;
constexpr int min_samples_before_stop = 3;
constexpr float min_excess = 0.8f;        // in pixels
constexpr float min_spreads = 2.8f;       // of the widths of such letters
constexpr int max_likeness_distance = 4;  // of AMM, to the letters of the page
constexpr int min_rival_length = 4;       // "in" is no "irr"
// "garryhill" costs 89000 more than "ganyhill", and "emprrt" 114000 more than "empnt".
constexpr int tolerated_oddity = 110000;

// In widths of the font's own letter; 0 if too few of them are known.
float relative_width(const WORDGRP& word, const GRPNCH& pair, int min_samples) {
  const FontMeasure own = font_mgr.ch_width(*pair.choice, &word);
  const auto width = static_cast<float>(pair.group->box.width());
  const float excess = std::max(min_excess, min_spreads * own.spread);
  return own.count >= min_samples && width >= own.mean + excess ? width / own.mean : 0;
}

bool looks_like_others(const GRPNCH& pair) {
  const CLASS_CH* by_page = pair.group->first_choice_of(CLASSIFIER_NAME::AMM);
  return by_page && *by_page == *pair.choice && by_page->distance <= max_likeness_distance;
}

// The letters around the one at `at`, with the pair in its place if there is one. The parts of an address are judged
// one by one.
std::u16string word_around(const WORD_CH& reading, std::size_t at, std::u16string_view pair = {}) {
  const auto pairs = reading.pairs();
  const auto is_letter = [&](std::size_t i) { return pairs[i].choice && ChrUIsAlpha(pairs[i].choice->get_ch()); };
  std::size_t first = at;
  while (first > 0 && is_letter(first - 1)) --first;
  std::u16string word;
  for (std::size_t i = first; i < pairs.size() && is_letter(i); ++i)
    word += i == at && !pair.empty() ? pair : pairs[i].choice->get_str();
  return word;
}

std::u16string_view pair_for(const WORD_CH& reading, std::size_t at, float width, const PFSM_FACTORY& factory) {
  const char16_t seen = reading.pairs()[at].choice->get_ch();
  const bool makes_word = langpack.is_word(word_around(reading, at), factory);
  for (const JoinedPair& joined : joined_pairs) {
    if (joined.seen != seen || width < (makes_word ? joined.min_width_of_word : joined.min_width)) continue;
    const std::u16string meant = word_around(reading, at, joined.pair);
    if (makes_word && std::ssize(meant) < min_rival_length) continue;
    if (langpack.is_word(meant, factory)) return joined.pair;
  }
  if (makes_word) return {};
  const auto usual = std::ranges::find(joined_pairs, seen, &JoinedPair::seen);
  if (usual == std::end(joined_pairs) || usual->min_width_of_name == 0 || width < usual->min_width_of_name) return {};
  if (seen == u'n' && looks_like_others(reading.pairs()[at])) return {};
  const bool reads_oddly =
      vt_word_score(word_around(reading, at, usual->pair)) < vt_word_score(word_around(reading, at)) - tolerated_oddity;
  return reads_oddly ? std::u16string_view() : usual->pair;
}

// Heavy type joins the full stop to the last letter, which is then wider, but only at its foot. So is an "l" with a
// large serif, though by less than a stop.
bool ends_in_stop(const WORDGRP& word, const GRPNCH& letter) {
  constexpr float min_stop_width = 0.3f;  // in x-heights
  constexpr int max_stop_height = 2;      // in fifths of the letter's
  const float relative = relative_width(word, letter, min_samples_before_stop);
  const I2BOX& box = letter.group->box;
  const int rows = box.height() - max_stop_height * box.height() / 5;
  const Sublines& lines = letter.group->start->sublines;
  if (lines.known() && box.bottom > lines.baseline + lines.x_height() / 8) return false;  // a comma
  if (relative == 0 || rows <= 0 || !ChrUIsLower(letter.choice->get_ch())) return false;
  const float own_width = static_cast<float>(box.width()) / relative;
  const float excess = static_cast<float>(box.width()) - own_width;
  if (excess < min_stop_width * static_cast<float>(letter.group->start->sublines.x_height())) return false;
  std::vector<int> right_edges(rows, -max_coordinate);
  for (const CLUMP& clump : letter.group->clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      outline.right_edge_profile(box.top, box.top + rows, right_edges);
  }
  return static_cast<float>(std::ranges::max(right_edges) - box.left) <= own_width + 1;
}

// What the letter is read as instead; empty if it stays.
std::u16string meant_by(const WORDGRP& word, const WORD_CH& reading, std::size_t at, const PFSM_FACTORY& factory) {
  const GRPNCH& letter = reading.pairs()[at];
  const char16_t seen = letter.choice->get_ch();
  if (letter.group->pcc_is_sure_of(seen)) return {};
  if (at + 1 == reading.pairs().size() && ends_in_stop(word, letter)) return {seen, u'.'};
  if (!letter.choice->is_any_of(u"nmde")) return {};
  const float width = relative_width(word, letter, min_samples_of_pair);
  return width == 0 ? std::u16string() : std::u16string(pair_for(reading, at, width, factory));
}

std::u16string_view accented_pair_for(const WORD_CH& reading, std::size_t at, const PFSM_FACTORY& factory) {
  const std::u16string_view seen = reading.pairs()[at].choice->get_str();
  if ((seen != u"ffl" && seen != u"ffi") || langpack.is_word(word_around(reading, at), factory)) return {};
  const auto meant = std::ranges::find_if(accented_pairs, [&](std::u16string_view pair) {
    return langpack.is_word(word_around(reading, at, pair), factory);
  });
  return meant == std::end(accented_pairs) ? std::u16string_view() : *meant;
}

void part_letters(const WORDGRP& word, WORD_CH& reading, const PFSM_FACTORY& factory) {
  for (std::size_t i = 0; i < reading.pairs().size(); ++i) {
    GRPNCH& letter = reading.pairs()[i];
    if (!letter.group || !letter.choice) continue;
    const std::u16string meant = letter.choice->length() == 1 ? meant_by(word, reading, i, factory)
                                                              : std::u16string(accented_pair_for(reading, i, factory));
    if (!meant.empty()) read_as(meant, letter, reading);
  }
}

}  // namespace

void part_wide_letters(const CorePage& page) {
  for_each_reading(page.regions,
                   [&](const WORDGRP& word, WORD_CH& reading) { part_letters(word, reading, page.factory); });
}

}  // namespace zelk
