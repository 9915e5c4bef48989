// Values the readings of a word and puts the best first.

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/words/acronyms.h"
#include "engine/recognition/langpack/words/apostrophes.h"
#include "engine/recognition/langpack/words/initial_i.h"
#include "engine/recognition/langpack/words/per_mille_sign.h"
#include "engine/recognition/langpack/words/rare_signs.h"
#include "engine/recognition/langpack/words/touching_letters.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Non-zero: a character weighs as much as its outline is long, so that cutting a word finer gains nothing.
INT_THRESHOLD langpack_conf_mode{"langpack_conf_mode", 1};

// The share of its letters' score that counts when a reading is ranked. To a word tree all letters that fit badly are
// alike: without this share "EUR" would be read as "FUR", though the "F" has one chance in 700. With a share of 1, worn
// print gets non-words for words, as "eame" for "came".
FLOAT_THRESHOLD langpack_rank_class_share{"langpack_rank_class_share", 0.3f};

// A reading may fit the print worse by so much at its worst letter, and still win as the better word.
INT_THRESHOLD langpack_rank_tolerated_misfit{"langpack_rank_tolerated_misfit", 150000};

// Three letters in four.
constexpr int min_clear_lp = -10000;

// No worn letter fits worse.
constexpr int min_misfit_of_letter = 200000;

constexpr int lowest_word_lp = -2147383647;  // leaves room to add a word's value

int mean_class_lp(const WORD_CH& reading) {
  std::int64_t sum = 0;
  std::int64_t weight = 0;
  for (const auto& [group, choice] : reading.pairs()) {
    if (!choice) continue;
    const std::int64_t lp = LANGPACK::class_seg_lp(*choice, group);
    const bool is_gap = choice->get_ch() == no_space_char || choice->get_ch() == u' ';
    if (!langpack_conf_mode) {
      sum += lp;
      weight += !is_gap && choice->get_ch() != null_char;
    } else if (!is_gap && group) {
      sum += lp * group->weight;
      weight += group->weight;
    }
  }
  return static_cast<int>(std::max<std::int64_t>(sum / std::max<std::int64_t>(weight, 1), lowest_word_lp));
}

// The same for strings that only figures and signs tell apart: an old-style "100" has the shape of "loo", and in small
// print "$295" that of "S29S".
std::u16string shape_of(std::u16string text) {
  for (char16_t& ch : text) {
    if (is_one_of(ch, u"oO0")) ch = u'o';
    if (is_one_of(ch, u"Il1")) ch = u'l';
    if (is_one_of(ch, u"S5$")) ch = u'S';
  }
  return text;
}

int flow_of_letters(std::u16string text) {
  std::ranges::transform(text, text.begin(), ChrUConv2Lower);
  return vt_word_score(text);
}

// Whether the classifiers speak clearly for each letter of the print that the reading has another one for.
bool is_clear_where_it_differs(const WORD_CH& printed, const WORD_CH& reading) {
  return std::ranges::equal(printed.pairs(), reading.pairs(), [](const GRPNCH& print, const GRPNCH& other) {
    return print.group == other.group && print.choice && other.choice &&
           (*print.choice == *other.choice || LANGPACK::class_seg_lp(*print.choice, print.group) > min_clear_lp);
  });
}

// Whether the reading has a figure where the print has a letter beside another one. Which of them follows the others in
// a code, nobody can say: "04Jan2009" is no "041an2009". But the "U" of "0.U2" is a worn figure.
bool puts_figure_for_letter(const WORD_CH& printed, const WORD_CH& reading) {
  const std::span<const GRPNCH> pairs = printed.pairs();
  const auto is_letter = [&](std::size_t at) { return at < pairs.size() && ChrUIsAlpha(pairs[at].choice->get_ch()); };
  for (std::size_t at = 0; at < pairs.size(); ++at) {
    if (is_letter(at) && ChrUIsDigit(reading.pairs()[at].choice->get_ch()) && (is_letter(at - 1) || is_letter(at + 1)))
      return true;
  }
  return false;
}

// Whether a character that fits badly stands for several that are clear: "1851-A" would become "18514".
bool joins_clear_characters(const WORD_CH& printed, const WORD_CH& reading) {
  return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& joined) {
    if (!joined.choice || LANGPACK::class_seg_lp(*joined.choice, joined.group) > -min_misfit_of_letter) return false;
    const auto& [group, choice] = joined;
    const std::span<const GRPNCH> pieces = printed.pairs();
    const auto first = std::ranges::find(pieces, group->start, [](const GRPNCH& piece) { return piece.group->start; });
    const auto last =
        std::find_if(first, pieces.end(), [&](const GRPNCH& piece) { return piece.group->end == group->end; });
    return first != last && last != pieces.end() && std::all_of(first, last + 1, [](const GRPNCH& piece) {
             return piece.choice && LANGPACK::class_seg_lp(*piece.choice, piece.group) > min_clear_lp;
           });
  });
}

bool has_look_alike(const WORD_CH& reading) {
  return std::ranges::any_of(reading.pairs(), [](const GRPNCH& pair) {
    return pair.choice && pair.choice->classifier == CLASSIFIER_NAME::AMBI;
  });
}

// Whether they are the same but for letters with marks that PCC clearly sees in the first, where the second has letters
// without any. The English list has "Gonzalez" and "far", and neither "González" nor "für". But of two marks, as in a
// worn "Não" that looks like "Náo", the list knows the right one. A worn 5 may look like an "Ş".
bool has_clearer_marks(const WORD_CH& printed, const WORD_CH& reading) {
  return std::ranges::equal(printed.pairs(), reading.pairs(), [](const GRPNCH& print, const GRPNCH& other) {
    if (print.group != other.group || !print.choice || !other.choice) return false;
    if (*print.choice == *other.choice) return true;
    const char16_t letter = print.choice->get_ch();
    const bool differs_in_case = ChrUConv2Lower(letter) == ChrUConv2Lower(other.choice->get_ch());
    return print.choice->length() == 1 && !differs_in_case && ChrUIsAlpha(other.choice->get_ch()) &&
           U2I(other.choice->get_ch()).accent == AccentMark::none && print.group->has_clear_mark(letter);
  });
}

bool lacks_tail(const GRPNCH& pair) {
  Flags<SublineDetail> detail;
  pair.choice->check_sublines(*pair.group, false, pair.group->start->sublines, &detail);
  return detail.has(SublineDetail::expects_descender) && detail.has(SublineDetail::bottom_too_high);
}

// On a worn page all classifiers may see a "v" for a "y" without its tail: "nearlv". But "Kalev" is a name, and "prev"
// is short for something.
bool is_word_that_lost_tail(const WORD_CH& reading, const GRPNCH& letter) {
  constexpr std::size_t min_length = 5;
  const std::u16string& text = reading.string();
  return reading.from_dictionary() && text.size() >= min_length && std::ranges::all_of(text, ChrUIsLower) &&
         lacks_tail(letter);
}

// CSEL does not see how far a letter reaches down. To it a clear "v" may as well be a "y", and "Kalev" and "Kaley"
// are both names.
bool is_name_without_tail(const WORD_CH& reading, const GRPNCH& letter) {
  const std::u16string& text = reading.string();
  return !text.empty() && ChrUIsUpper(text.front()) && lacks_tail(letter);
}

// Whether all classifiers see a letter that the reading has another one for, or cuts in two: "Flums" is no "Plums",
// and "kawi" no "kavvi". Whether a ring or a stroke is a letter or a figure is not for them to say. On Greek and
// Cyrillic pages this goes for the letters that Latin lacks, as in "Штапов", which is no "Штанов". The answers for the
// others are rewritten from one script into the other, and "м" and "т" may both be an "m".
bool loses_agreed_letter(const WORD_CH& printed, const WORD_CH& reading) {
  const std::span<const GRPNCH> others = reading.pairs();
  return std::ranges::any_of(printed.pairs(), [&](const GRPNCH& print) {
    if (!print.choice || print.choice->length() != 1 || !ChrUIsAlpha(print.choice->get_ch())) return false;
    const char16_t letter = print.choice->get_ch();
    if (GlobalInfo::lang_isnt_latin() && is_latin_letter(latin_twin(letter))) return false;
    const auto other =
        std::ranges::find(others, print.group->start, [](const GRPNCH& pair) { return pair.group->start; });
    if (other == others.end() || !other->choice) return false;
    if (other->group != print.group) {
      const auto last =
          std::find_if(other, others.end(), [&](const GRPNCH& pair) { return pair.group->end == print.group->end; });
      return last != others.end() && last != other && print.group->is_agreed(letter);
    }
    // An "o" that touches the next letter is cut off without its right side, and all see a "c": "suppcrt".
    if (print.group->flag(CLUMPGRP_FLAGS::chopped)) return false;
    const char16_t read = other->choice->get_ch();
    return other->choice->length() == 1 && read != letter && !ChrUIsDigit(read) &&
           shape_of({letter}) != shape_of({read}) && !is_word_that_lost_tail(reading, *other) &&
           print.group->is_agreed(letter, is_name_without_tail(reading, *other) ? null_char : read);
  });
}

// In small print they are as like as can be: "commande" and "comrnande".
bool is_m_for_rn(const GRPNCH& joined, const GRPNCH& first, const WORD_CH& printed) {
  const auto is_last = [&](const GRPNCH& piece) {
    return piece.group->end == joined.group->end && piece.choice && piece.choice->is(u'n');
  };
  return joined.choice && joined.choice->is(u'm') && first.choice->is(u'r') &&
         std::ranges::any_of(printed.pairs(), is_last);
}

// Whether the reading joins a letter that all classifiers see and a part of the next to what PCC takes for no
// character: "Clery", where the "r" touches the "y", is no "Clay".
bool joins_agreed_letter(const WORD_CH& printed, const WORD_CH& reading) {
  if (GlobalInfo::lang_isnt_latin()) return false;
  const std::span<const GRPNCH> others = reading.pairs();
  return std::ranges::any_of(printed.pairs(), [&](const GRPNCH& print) {
    const auto other =
        std::ranges::find(others, print.group->start, [](const GRPNCH& pair) { return pair.group->start; });
    if (other == others.end() || !print.choice || print.choice->length() != 1 || !ChrUIsAlpha(print.choice->get_ch()) ||
        other->group->box.right <= print.group->box.right || is_m_for_rn(*other, print, printed))
      return false;
    const CLASS_CH* joined = other->group->first_choice_of(CLASSIFIER_NAME::PCC);
    return joined && joined->is_reject() && print.group->is_agreed(print.choice->get_ch());
  });
}

// Whether several letters that all classifiers see are one in the reading, which it hardly fits: "Attila" is no
// "Athla". Strokes may be an I or an l. In Cyrillic they may be half a "ы".
bool joins_agreed_letters(const WORD_CH& printed, const WORD_CH& reading) {
  if (GlobalInfo::lang_isnt_latin()) return false;
  const std::span<const GRPNCH> pieces = printed.pairs();
  const auto is_agreed = [](const GRPNCH& piece) {
    if (!piece.choice || piece.choice->length() != 1) return false;
    return piece.choice->is_any_of(u"Il1") || (LANGPACK::class_seg_lp(*piece.choice, piece.group) > min_clear_lp &&
                                               piece.group->is_agreed(piece.choice->get_ch()));
  };
  return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& joined) {
    if (!joined.choice || LANGPACK::class_seg_lp(*joined.choice, joined.group) > -langpack_rank_tolerated_misfit)
      return false;
    const auto first =
        std::ranges::find(pieces, joined.group->start, [](const GRPNCH& piece) { return piece.group->start; });
    const auto last =
        std::find_if(first, pieces.end(), [&](const GRPNCH& piece) { return piece.group->end == joined.group->end; });
    return first != last && last != pieces.end() && std::all_of(first, last + 1, is_agreed);
  });
}

// Whether the reading parts two touching letters elsewhere than between those that all classifiers see, so that a piece
// does not look like its letter: "Вагин", where the "а" touches the "г", is no "Ватин".
bool moves_cut(const WORD_CH& printed, const WORD_CH& reading) {
  const std::span<const GRPNCH> prints = printed.pairs();
  const std::span<const GRPNCH> others = reading.pairs();
  if (prints.size() != others.size()) return false;
  const auto is_agreed = [](const GRPNCH& pair) {
    return pair.choice && pair.choice->length() == 1 && pair.group->is_agreed(pair.choice->get_ch());
  };
  const auto looks_like_its_letter = [](const GRPNCH& pair) {
    const CLASS_CH* first = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
    return first && pair.choice && *first == *pair.choice;
  };
  for (std::size_t at = 1; at < prints.size(); ++at) {
    const bool is_moved = prints[at - 1].group->start == others[at - 1].group->start &&
                          prints[at].group->start != others[at].group->start &&
                          prints[at].group->end == others[at].group->end;
    if (is_moved && std::ranges::all_of(prints.subspan(at - 1, 2), is_agreed) &&
        !std::ranges::all_of(others.subspan(at - 1, 2), looks_like_its_letter))
      return true;
  }
  return false;
}

bool is_out_of_line(const GRPNCH& pair) { return pair.choice->flag(CLASS_CH_FLAGS::bad_sublines); }

bool is_seen_by_all(const GRPNCH& pair) {
  constexpr std::array classifiers{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::AMM};
  return pair.group->has_clear_mark(pair.choice->get_ch()) ||
         std::ranges::all_of(classifiers, [&](CLASSIFIER_NAME classifier) {
           const CLASS_CH* first = pair.group->first_choice_of(classifier);
           return !first || first->is_reject() || *first == *pair.choice;
         });
}

// Whether the reading has a character that is too tall or too short for its line where the print has one that fits: a
// comma ("Hartman," is no "Hartmans"), a caret ("m^2" is no "mA2", and "10^37" no "10-37"), a letter without an accent
// ("Aluksne" is no "Alūksne"), or one that is no mere apostrophe ("Isabela" is no "'sabela"). In worn print the tail of
// a "y" may be gone, but then a list must know the word: "janv." is no "jany.".
bool strays_from_line(const WORD_CH& printed, const WORD_CH& reading) {
  const std::span<const GRPNCH> others = reading.pairs();
  return std::ranges::any_of(printed.pairs(), [&](const GRPNCH& print) {
    const auto other = std::ranges::find(others, print.group, [](const GRPNCH& pair) { return pair.group; });
    if (other == others.end() || !print.choice || !other->choice || print.choice->length() != 1 ||
        is_out_of_line(print))
      return false;
    if (!reading.from_dictionary() && lacks_tail(*other) && is_seen_by_all(print)) return true;
    if (!is_out_of_line(*other)) return false;
    const char16_t seen = print.choice->get_ch();
    const char16_t read = other->choice->get_ch();
    if ((ChrUIsAlpha(seen) || seen == u'^') && is_one_of(read, u"'’‘[-")) return true;
    if (!is_seen_by_all(print)) return false;
    return is_one_of(seen, u".,^") ? ChrUIsAlpha(read)
                                   : U2I(read).base == U2I(seen).base && U2I(seen).accent == AccentMark::none;
  });
}

// Any figures make a number, but "OS/2" is no "05/2". In small print the classifiers do not agree on an "S".
bool puts_five_for_clear_s(const WORD_CH& printed, const WORD_CH& reading) {
  const std::span<const GRPNCH> others = reading.pairs();
  return std::ranges::any_of(printed.pairs(), [&](const GRPNCH& print) {
    const auto other = std::ranges::find(others, print.group, [](const GRPNCH& pair) { return pair.group; });
    return other != others.end() && print.choice && other->choice && print.choice->is(u'S') &&
           other->choice->is(u'5') && print.group->is_agreed(u'S', u'5');
  });
}

// No list holds all words. Where the letters speak clearly for one that it lacks, its neighbour was not printed:
// "François" would become "Français". In worn print a "c" may pass for an "e" almost as clearly, and a "y" for a "v".
// There the neighbour is only refused if the letters printed follow each other as well as its own do: "impostare" is a
// word, but "eountry" is not. Where letters touch, as in "l·l", the classifiers have no say.
bool is_mere_neighbour(const WORD_CH& reading, const WORD_CH& printed) {
  constexpr int max_misfit_by_wear = 253000;  // of a "c" read as "e"; an "o" of "Verona" misfits an "e" by 255000
  const bool is_number = std::ranges::none_of(reading.string(), ChrUIsAlpha);
  if (is_number && joins_clear_characters(printed, reading)) return true;
  if (shape_of(reading.string()) == shape_of(printed.string())) return puts_five_for_clear_s(printed, reading);
  if (has_clearer_marks(printed, reading) || loses_agreed_letter(printed, reading) ||
      joins_agreed_letter(printed, reading) || joins_agreed_letters(printed, reading) || moves_cut(printed, reading) ||
      strays_from_line(printed, reading))
    return true;
  if (!is_clear_where_it_differs(printed, reading)) return false;
  if (!reading.from_dictionary() && puts_figure_for_letter(printed, reading)) return true;
  const int misfit = word_ch_delta(reading, &printed);
  if (misfit <= langpack_rank_tolerated_misfit) return false;
  // Any figures make a number, so it vouches for none of them: "10c" would become "100". But the last figure of a worn
  // "2.78" looked like an "S".
  if (misfit > min_misfit_of_letter && is_number) return true;
  if (misfit > max_misfit_by_wear && !has_look_alike(reading)) return true;
  return flow_of_letters(printed.string()) >= flow_of_letters(reading.string());
}

bool is_seen_by_csel_and_pcc(const GRPNCH& pair) {
  return pair.choice && std::ranges::all_of(std::array{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC}, [&](auto maker) {
           const CLASS_CH* first = pair.group->first_choice_of(maker);
           return first && *first == *pair.choice;
         });
}

// Whether CSEL and PCC both see each of its letters. A quotation mark beside a letter makes no word: "n°" is no "n''".
bool is_plainly_printed(const WORD_CH& reading) {
  constexpr int min_letters = 3;
  return reading.from_dictionary() && std::ranges::count_if(reading.string(), ChrUIsAlpha) >= min_letters &&
         std::ranges::all_of(reading.pairs(), is_seen_by_csel_and_pcc);
}

using RankValues = std::map<const WORD_CH*, double>;

std::u16string without_ligatures(std::u16string text) {
  for (std::size_t at = 0; (at = text.find(u'œ', at)) != std::u16string::npos;) text.replace(at, 1, u"oe");
  return text;
}

// A letter that is new to the page counts as a poor one, and its halves may fit better: "sœur" would become "sceur". A
// word of such halves is no plain one: "dvi" is not the number "clvi". The lists have "soeur", too.
void put_plain_words_first(RankValues& values) {
  const auto best = std::ranges::max_element(values, {}, [](const auto& it) { return it.second; });
  if (best == values.end()) return;
  const auto [first, best_value] = *best;
  const std::u16string first_text = without_ligatures(first->string());
  for (auto& [reading, value] : values) {
    const bool may_replace = first->from_dictionary() ? reading->grp_count() < first->grp_count() &&
                                                            without_ligatures(reading->string()) == first_text
                                                      : reading->grp_count() <= first->grp_count();
    if (may_replace && is_plainly_printed(*reading)) value = best_value + 1;
  }
}

// CSEL and PCC tell an "æ" from an "a" and an "e" that touch, in languages that have the letter. Of Cyrillic letters
// CSEL knows none.
bool is_clear_ligature(const GRPNCH& pair) {
  if (pair.choice && pair.choice->is_any_of(u"юЮ")) return pair.group->is_clear(pair.choice->get_ch());
  return is_seen_by_csel_and_pcc(pair) && pair.choice->is_any_of(u"æœ") &&
         std::ranges::any_of(GlobalInfo::langs,
                             [&](LANGUAGES language) { return in_alphabet(language, pair.choice->get_ch()); });
}

// Else the "iO" of "SiO2" is a "Ю".
bool is_beside_cyrillic_letters(const WORD_CH& reading) {
  return std::ranges::any_of(reading.string(),
                             [](char16_t ch) { return ch >= u'А' && ch <= u'ӿ' && !is_one_of(ch, u"юЮ"); });
}

// Whether they are the same but for ligatures, which the second cuts in two.
bool joins_ligatures(const WORD_CH& reading, const WORD_CH& cut) {
  const std::span<const GRPNCH> pieces = cut.pairs();
  std::size_t at = 0;
  for (const GRPNCH& pair : reading.pairs()) {
    if (at >= pieces.size() || !pair.choice || !pieces[at].choice) return false;
    if (pieces[at].group != pair.group) {
      if (pair.choice->is_any_of(u"юЮ") && !is_beside_cyrillic_letters(reading)) return false;
      if (!is_clear_ligature(pair) || at + 1 == pieces.size() || pieces[at].group->start != pair.group->start ||
          pieces[++at].group->end != pair.group->end)
        return false;
    } else if (*pieces[at].choice != *pair.choice) {
      return false;
    }
    ++at;
  }
  return at == pieces.size();
}

// The first "æ" of a page is new to it, and its halves fit better: "Lærdal" would become "Laerdal", and "июл." "инэл.".
void put_ligatures_first(RankValues& values) {
  const auto best = std::ranges::max_element(values, {}, [](const auto& it) { return it.second; });
  if (best == values.end()) return;
  const auto [first, best_value] = *best;
  for (auto& [reading, value] : values) {
    if (!first->from_dictionary() && reading->grp_count() < first->grp_count() && joins_ligatures(*reading, *first))
      value = best_value + 1;
  }
}

// Whether a letter within a word is a capital, as in "АвтоДор", that is too tall for the small letter of its shape.
bool is_clear_inner_capital(const GRPNCH& pair, const CLASS_CH& small) {
  const char16_t letter = pair.choice->get_ch();
  return ChrUIsUpper(letter) && small.is(ChrUConv2Lower(letter)) && small.flag(CLASS_CH_FLAGS::bad_sublines) &&
         pair.group->is_clear(letter);
}

// Whether they are the same but for letters with accents that are clear in the first. Within a word, as in "MARÍA" in
// small capitals, a letter goes by its neighbours.
bool has_clearer_case(const WORD_CH& reading, const WORD_CH& other) {
  const std::span<const GRPNCH> letters = reading.pairs();
  const auto precedes_small_letter = [&](const GRPNCH& pair) {
    return &pair != &letters.back() && (&pair + 1)->choice && ChrUIsLower((&pair + 1)->choice->get_ch());
  };
  bool begins_word = true;
  return std::ranges::equal(letters, other.pairs(), [&](const GRPNCH& pair, const GRPNCH& rival) {
    if (pair.group != rival.group || !pair.choice || !rival.choice) return false;
    const char16_t letter = pair.choice->get_ch();
    const bool follows_letter = !std::exchange(begins_word, !ChrUIsAlpha(letter));
    if (*pair.choice == *rival.choice) return true;
    if (follows_letter) return precedes_small_letter(pair) && is_clear_inner_capital(pair, *rival.choice);
    return pair.choice->length() == 1 && rival.choice->length() == 1 && U2I(letter).accent != AccentMark::none &&
           ChrUConv2Lower(letter) == ChrUConv2Lower(rival.choice->get_ch()) && pair.group->is_clear(letter);
  });
}

// The lists have "öppet" and "Öppet", and small letters are more common. Whether an "Ö" is large is told by its body
// without the dots, which CSEL may not find, but PCC sees it.
void put_clear_case_first(RankValues& values) {
  const auto best = std::ranges::max_element(values, {}, [](const auto& it) { return it.second; });
  if (best == values.end()) return;
  const auto [first, best_value] = *best;
  const std::u16string text = first->string();
  const bool is_listed = std::ranges::any_of(
      values, [&](const auto& it) { return it.first->from_dictionary() && it.first->string() == text; });
  for (auto& [reading, value] : values) {
    if (reading->string() != text && (reading->from_dictionary() || !is_listed) && has_clearer_case(*reading, *first))
      value = best_value + 1;
  }
}

void put_mere_neighbours_last(RankValues& values) {
  const auto printed = std::ranges::find_if(
      values, [](const auto& it) { return it.first->source == WordSource::TOPCHOICE && it.first->rank == 1; });
  if (printed == values.end()) return;
  for (auto& [reading, value] : values) {
    if (value > printed->second && is_mere_neighbour(*reading, *printed->first)) value = printed->second - 1;
  }
}

// By which the readings are ranked. Those of one shape share the best score of their letters.
RankValues rank_values(const WORD_CH_LIST& readings) {
  std::map<std::u16string, int> class_lp_by_shape;
  std::vector<std::pair<const WORD_CH*, const int*>> class_lps;
  for (const WORD_CH& reading : readings) {
    int& best = class_lp_by_shape.try_emplace(shape_of(reading.string()), reading.class_lp).first->second;
    best = std::max(best, reading.class_lp);
    class_lps.emplace_back(&reading, &best);
  }
  RankValues values;
  for (const auto& [reading, class_lp] : class_lps)
    values[reading] = reading->word_lp + static_cast<double>(langpack_rank_class_share) * *class_lp;
  put_plain_words_first(values);
  put_mere_neighbours_last(values);
  put_clear_case_first(values);
  put_ligatures_first(values);
  return values;
}

}  // namespace

void LANGPACK::compute_confidence(WORD_CH& reading) const {
  reading.class_lp = loaded_ ? mean_class_lp(reading) : 0;
  total_score(reading);
}

int LANGPACK::total_score(WORD_CH& reading) { return reading.confidence = reading.word_lp + reading.class_lp; }

void LANGPACK::value_word_poset(const WordPoset& slots, WTREE_TYPES stage, const WORDGRP& word) const {
  const WTREE_TYPES type = word_tree_type(stage, get_dnv_mode(slots));
  const TREE_PROB& tree = word_tree.at(static_cast<int>(type));
  for (WORD_CH* reading : slots) {
    if (!reading) continue;
    reading->set_flag(WORD_CH_FLAGS::unrivalled, !slots[WordPoset::second_top_choice]);
    const int tie_break = reading->source == WordSource::SYS_DICT ? 0 : -1;
    const int key = word_kcon(*reading, slots);
    if (model_observer) model_observer->on_reading(type, key, *reading);
    reading->word_lp = tree.ch_to_lp(0, key) + tie_break;
    total_score(*reading);
  }
  settle_initial_i(slots, word, latin_lang_);
  settle_numeral(slots, word);
  settle_contracted_i(slots, latin_lang_);
  settle_rare_signs(slots);
  settle_per_mille_sign(slots);
  settle_touching_letters(slots);
  settle_apostrophes(slots);
  settle_acronyms(slots);
}

void LANGPACK::order_word_poset(WORD_CH_LIST& readings) const {
  const auto values = rank_values(readings);
  readings.sort([&](const WORD_CH& a, const WORD_CH& b) { return values.at(&a) > values.at(&b); });
  if (!readings.empty() && readings.front()->string().find_first_of(u"1I") != std::u16string::npos) {
    reorder_I_and_1(StrokeBias::none, readings);
  }
}

void LANGPACK::order_word_poset_total(WORD_CH_LIST& readings) { readings.sort(sort_words_by_conf); }

void LANGPACK::reset_duplicates(const WordPoset& slots) {
  for (auto slot = slots.begin(); slot != slots.end(); ++slot) {
    if (!*slot) continue;
    const auto spells_it = [&](const WORD_CH* earlier) { return earlier && *earlier == **slot; };
    (*slot)->set_flag(WORD_CH_FLAGS::duplicate, std::any_of(slots.begin(), slot, spells_it));
  }
}

}  // namespace zelk
