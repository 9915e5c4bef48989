// Walks the chosen words of each region and writes a letter record for each character, with its style and its rivals.

#include "engine/face/results/letter_output.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/probability_tree.h"
#include "engine/run/global_info.h"
#include "host/language/alphabets.h"
#include "host/language/mixed_scripts.h"
#include "host/page/page.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Positive leaves out the letters of fontless words that have no cap height; negative leaves out all letters.
INT_THRESHOLD ignoreFlatChars{"ignoreFlatChars", 0};
// On a page with less noise than this, no word is dropped as noise.
DOUBLE_THRESHOLD noise_limit_for_isolated_chars{"noise_limit_for_isolated_chars", 0.0};
INT_THRESHOLD tarvo_mark_confident{"tarvo_mark_confident", 1};  // letters that PCC is sure of get full confidence
INT_THRESHOLD tarvo_mark_confidentslash{"tarvo_mark_confidentslash", 1};  // and so do slashes that cannot be letters
INT_THRESHOLD letters_italic_by_clump{"letters_italic_by_clump", 0};  // 1 asks each letter's own slant, not its font
// 0: the font decides; 1: font or word makes a letter italic; other: the word decides, and the font if it cannot.
INT_THRESHOLD letters_italic_mode{"letters_italic_mode", 1};

constexpr int worst_error_estimate = 99;
constexpr std::uint8_t recognition_core_part = 1;
constexpr int shortest_space_run = 2;
constexpr int longest_space_run = 32;

// Filters out the marks that stand for no character, both among chosen readings and among their
// rivals.
bool is_letter(const CLASS_CH& choice) {
  const char16_t ch = choice.get_ch();
  return ch != null_char && ch != split_char && ch != join_char && ch != reject_char;
}

// The count is positive for an italic word, negative for an upright one and 0 if undecided. With a
// count of -3 and an italic font, modes 0 and 1 give italic, while any other mode gives upright.
bool is_italic(const CLUMP& clump, int font, int italic_count) {
  if (letters_italic_by_clump) return clump.evaluate_italic_vect().x != 0;
  const bool italic_font = font_mgr.is_font_italic(font);
  if (letters_italic_mode == 0) return italic_font;
  if (letters_italic_mode == 1) return italic_font || italic_count > 0;
  return italic_count == 0 ? italic_font : italic_count > 0;
}

LetterStyles style_of(const CLUMP& clump, int font, int italic_count) {
  using enum LetterStyle;
  LetterStyles style{is_italic(clump, font, italic_count) ? italic : upright,
                     font_mgr.is_font_fixed_pitch(font) ? fixed_pitch : proportional};
  // A value of 0 means undecided: neither bold nor not_bold is set. Serifs work the same way.
  if (const int boldness = font_mgr.font_boldness(font)) style.set(boldness > 0 ? bold : not_bold);
  if (const int serifness = font_mgr.font_serifness(font)) style.set(serifness > 0 ? serif : sans_serif);
  style.set(small_capital, clump.flag(CLUMP_FLAGS::small_caps));
  style.set(underlined, clump.underline_thickness != 0);
  style.set(subscript, clump.flag(CLUMP_FLAGS::subscript));
  style.set(superscript, clump.flag(CLUMP_FLAGS::superscript));
  return style;
}

// Apart from certain slashes, the group must be marked as certain by PCC, the choice must be a
// single character, and PCC's own first choice must agree with the code. A later change of reading
// thus loses PCC's certainty.
bool is_confident(const CLASS_CH& choice, char16_t code, const CLUMPGRP& group) {
  if (tarvo_mark_confidentslash && code == u'/' && group.flag(CLUMPGRP_FLAGS::certain_slash)) return true;
  if (!tarvo_mark_confident || !group.flag(CLUMPGRP_FLAGS::pcc_certain) || choice.length() != 1) return false;
  const CLASS_CH* pcc_choice = group.first_choice_of(CLASSIFIER_NAME::PCC);
  return pcc_choice && pcc_choice->is(code);
}

// What the print of the page told is as clear.
char16_t clear_reading(const CLASS_CH& choice, const CLUMPGRP& group) {
  if (choice.flag(CLASS_CH_FLAGS::corrected)) return choice.get_ch();
  const CLASS_CH* seen = group.first_choice_of(CLASSIFIER_NAME::PCC);
  return seen && group.is_clear(seen->get_ch()) ? seen->get_ch() : null_char;
}

// Fills a table with one row for each look-alike reading of the code and one column for each kind
// of judge. Column 0 takes the log probabilities, the next ones the named classifiers in their
// order, so ZPX lands in column 3. Smaller values are better.
LookAlikeViews look_alike_views(char16_t code, const CLUMPGRP& group) {
  constexpr double unit = 0.05;  // of a logarithm
  // Keeps even the worst candidate distinct from a reading that was not offered at all.
  constexpr int worst = LookAlikeViews::not_offered - 1;
  constexpr CLASSIFIER_NAME names[] = {CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::ZPX,
                                       CLASSIFIER_NAME::AMM};
  LookAlikeViews views;
  const std::u16string_view readings = LookAlikeViews::readings_of(code);
  if (readings.empty()) return views;
  for (const CLASS_CH& choice : group.choices) {
    // Compares by Latin twin, so that a letter and its double in another script fall into the same
    // row. Candidates of several characters are left out.
    const std::size_t reading = choice.length() == 1 ? readings.find(latin_twin(choice.get_ch())) : readings.npos;
    if (reading == readings.npos) continue;
    const auto* const name = std::ranges::find(names, choice.classifier);
    if (!choice.is_log_prob() && name == std::end(names)) continue;
    // Turns a log probability into steps of 0.05: a probability of one half has a logarithm of
    // about -0.69, which gives 13.9 and is stored as 13.
    const double distance = choice.is_log_prob() ? -choice.class_lp() / (unit * lp_per_nat) : choice.distance;
    std::uint8_t& view = views.distances[reading][choice.is_log_prob() ? 0 : 1 + (name - names)];
    // If several candidates fall into the same cell, the nearest one counts.
    view = std::min(view, static_cast<std::uint8_t>(std::clamp<double>(distance, 0, worst)));
  }
  return views;
}

// Turns the log probability back into a probability and scales the rest to 99: 0.9 gives 9.9,
// stored as 9. A correction without a probability gets a fixed error instead, because there is
// nothing to compute it from.
std::uint8_t error_estimate(const CLASS_CH& choice) {
  if (choice.flag(CLASS_CH_FLAGS::corrected) && choice.class_lp() == unset_lp) return LETTER::error_of_correction;
  const double error = (1 - std::exp(choice.class_lp() / lp_per_nat)) * worst_error_estimate;
  return static_cast<std::uint8_t>(std::clamp<double>(error, 0, worst_error_estimate));
}

// Being in the dictionary or a compound is not enough; the reading must also carry the valued
// flag. Otherwise write_word marks its letters as suspect.
bool is_confirmed(const WORD_CH& reading) {
  return (reading.from_dictionary() || reading.source == WordSource::COMPOUND) && reading.flag(WORD_CH_FLAGS::valued);
}

// What one of the classifiers calls "1/2" is one sign where it is one candidate. A fraction in full size has three.
std::u16string as_one_sign(std::u16string_view text) {
  constexpr std::pair<std::u16string_view, char16_t> fractions[] = {{u"1/2", u'½'}, {u"1/4", u'¼'}, {u"3/4", u'¾'}};
  const auto* const fraction = std::ranges::find(fractions, text, &std::pair<std::u16string_view, char16_t>::first);
  return fraction == std::end(fractions) ? std::u16string(text) : std::u16string{fraction->second};
}

// The number of spaces that a space clump after a word of that font stands for.
int space_count(const CLUMP& space, int font) {
  const FontMeasure size = font_mgr.get_space_size_adj(font);
  const float width = static_cast<float>(space.box.width());
  // Only a possible space in a font with few measured spaces can fail here. With a mean of 12 it
  // must be narrower than 8 pixels.
  const bool too_narrow =
      space.space() == CLUMP_SPACE::possible && size.count < langpack_space_min && width < size.mean * 2 / 3;
  const int count = too_narrow ? 0 : 1;
  // A space at a line's end is not checked against its readings.
  if (space.flag(CLUMP_FLAGS::line_end)) return count;

  const auto reads_as_space = [](const CLASS_CH& choice) { return choice.get_ch() == u' '; };
  // Where no candidate of the first group reads as a space, the clump counts as none.
  if (space.groups.empty() || std::ranges::none_of(space.groups.front()->choices, reads_as_space)) return 0;
  if (!space.flag(CLUMP_FLAGS::wide_space)) return count;
  // Rounds up to whole spaces: with a mean of 12, a width of 24 gives 2 and a width of 30 gives 3.
  // The clamp below makes a wide space at least two spaces, even where the font has no mean width.
  const float run = size.mean > 0 ? (width + size.mean - 1) / size.mean : static_cast<float>(count);
  return static_cast<int>(std::clamp<float>(run, shortest_space_run, longest_space_run));
}

// Text within a table belongs to the table's zone, not to one of its own. The result is 0 if no
// zone matches, even on a page without zones, so callers must check that there are any before they
// use it.
int zone_index_of(const POLY_REGN& region, const CPage& page) {
  const POLY_REGN* table = region_of_type(region.parent, REGN_TYPE::TABL);
  const std::span<const CZone> zones = page.ocr_zones();
  const auto zone = std::ranges::find(zones, table ? table : &region, &CZone::region);
  return zone == zones.end() ? 0 : static_cast<int>(zone - zones.begin());
}

bool is_clean_page(const POLY_BASE_ILIST& regions) {
  double noise = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) noise += region.tiny_outline_rate;
  // Compares the average over the whole list. At the default limit of 0 a page without any noise
  // does not pass either, as 0 is not greater than 0, and words marked as noise may then be
  // dropped.
  return !regions.empty() && noise_limit_for_isolated_chars > noise / regions.size();
}

// Spaces and line ends wait for the next letter, so that none is written twice or for a word that is dropped.
class TextWriter {
 public:
  TextWriter(const CPage& page, CLetterCont& letters, bool keep_noise)
      : page_(page), letters_(letters), keep_noise_(keep_noise), sure_text_(sts_bSureText) {}

  void write_region(const POLY_REGN& region) {
    zone_ = zone_index_of(region, page_);
    // A region with a restored line keeps all its words, noise or not.
    const bool keep_noise = keep_noise_ || std::ranges::any_of(region.textlines, [](const TEXT_LINE& line) {
                              return line.flag(TEXTLINE_FLAGS::restored);
                            });
    // The count is checked first because zone_ is 0 even on a page without zones.
    const bool keep_lone_characters =
        sure_text_ || (page_.OCRZoneCount() > 0 && page_.OCRZone(zone_).flags.has(ZoneFlag::sure_text));

    // Remembered so that the scripts are settled over this region's letters only, not over those
    // of the regions before.
    const int first_letter = letters_.size();
    for (const auto& [word, reading] : region.para()) {
      // Readings without pairs must go here, since the gap below is taken from the last pair.
      if (!word || !reading || reading->pairs().empty()) continue;
      // A noisy word stays if noise is kept in general, or if it is a single group in text that is
      // known to be sure.
      const bool kept = keep_noise || (keep_lone_characters && reading->grp_count() == 1);
      if (word->flag(WORDGRP_FLAGS::noise) && !kept) {
        // A dropped word may contain the end of a line, which must still separate the letters
        // around it.
        for (const GRPNCH& pair : reading->pairs()) note_line_end(*pair.group);
      } else {
        write_word(*word, *reading);
      }
      note_gap(reading->pairs().back().group->end, word->first_break->font);
    }
    if (GlobalInfo::lang_isnt_latin()) settle_region_scripts(letters_.GetText().subspan(first_letter));
  }

 private:
  // What has to be written before the next letter.
  struct Gap {
    bool line_end = false;
    int spaces = 0;
    bool underlined = false;
  };

  void write_word(const WORDGRP& word, const WORD_CH& reading) {
    const int italic_count = word.italic_count();
    for (const GRPNCH& pair : reading.pairs()) {
      // Comes before the test that skips spaces, as the line end sits on a space group.
      note_line_end(*pair.group);
      if (pair.group->is_space() || !is_letter(*pair.choice) || is_ignored(*pair.group->start, word)) continue;

      // Position 0 serves for every character of the pair, because write_choice puts in each code
      // itself.
      LETTER letter = fill_letter(*pair.choice, 0, *pair.group, word, italic_count);
      letter.zone = static_cast<std::uint16_t>(zone_);
      if (!is_confirmed(reading)) {
        // Added to the estimate that fill_letter stored, so it has to follow that call.
        letter.error |= LETTER::suspect_word_bit;
      } else if (reading.language) {
        letter.language = static_cast<std::uint16_t>(*reading.language);
      }
      write_choice(letter, pair);
    }
    // Nothing may have been written yet, if the first words consist of skipped signs.
    if (!letters_.empty()) letters_.back().ends.set(LetterEnd::word);
  }

  // A word is read in one script as a whole and by itself, which leaves Cyrillic letters in the first part of
  // "DHCP-сервер" and in the "pay" of a quoted sentence.
  void settle_region_scripts(std::span<LETTER> letters) {
    const auto is_word = [](const PFSM_FACTORY& factory) {
      return [&factory](const std::u16string& text) { return factory.get_dict_machine().advance(text).at_end(); };
    };
    std::vector<I2BOX> boxes;
    for (const LETTER& letter : letters) boxes.push_back(to_box(letter.rect()));
    PrintedText print{
        .text = text_of(letters),
        .boxes = boxes,
        .is_italic = [&](std::size_t at) { return letters[at].style.has(LetterStyle::italic); },
        .other_readings =
            [&](std::size_t at) {
              std::u16string others;
              for (const std::u16string& other : letters_.alternatives(letters[at])) {
                // Only single characters can replace a letter one for one, so longer rivals are
                // left out.
                if (other.size() == 1) others += other;
              }
              return others;
            },
    };
    settle_scripts(GlobalInfo::nonlatin_lang(), {is_word(dict_mgr.latin_factory()), is_word(dict_mgr.factory())},
                   print);
    // Relies on print.text still having one character for each letter, in the same order.
    for (std::size_t i = 0; i < letters.size(); ++i) {
      if (latin_twin(letters[i].code) == latin_twin(print.text[i])) {
        letters[i].code = print.text[i];  // the same print, and as sure as before
      } else {
        // A different reading, not just a twin from the other script, so the letter's record must
        // be told of the change.
        letters_.read_as(print.text[i], letters[i]);
      }
    }
  }

  static bool is_ignored(const CLUMP& clump, const WORDGRP& word) {
    return ignoreFlatChars < 0 ||
           (ignoreFlatChars > 0 && word.first_break->font < 1 && clump.sublines.cap_height() <= 0);
  }

  // The letters of a ligature all get its box.
  void write_choice(LETTER letter, const GRPNCH& pair) {
    // A line end takes the place of any spaces that are waiting.
    if (pending_.line_end) {
      letters_.AddLineEnd();
    } else if (pending_.spaces > 0) {
      letters_.AddSpace(letter.left, pending_.spaces, pending_.underlined);
    }
    // Cleared before the letters are added, so the gap is written once even for a ligature.
    pending_ = {};

    const std::u16string text = as_one_sign(pair.choice->get_str());
    for (const char16_t ch : text) {
      letter.code = as_spelt_in(page_.GetEnabledLanguages(), ch);
      letters_.AddLetter(letter);
    }
    // The rivals stand for the whole group and would not fit one letter of a ligature. A fraction
    // such as "1/2" has already become one sign and does get them.
    if (text.size() > 1) return;
    for (const CLASS_CH& other : pair.group->choices) {
      // Stops at the first candidate without a log probability, so any that follow it are not
      // recorded, whatever their kind.
      if (!other.is_log_prob()) break;
      if (&other != pair.choice && is_letter(other)) letters_.insertAltern(letters_.back(), other.get_str());
    }
  }

  void note_line_end(const CLUMPGRP& group) {
    // Stays set until a letter is written, so a line end outlasts any number of dropped words.
    pending_.line_end |= group.is_space() && group.start->flag(CLUMP_FLAGS::line_end);
  }

  void note_gap(const CLUMP* after_word, int font) {
    // Spaces before the first letter of all are not noted.
    if (!after_word || !after_word->is_space() || letters_.empty()) return;
    pending_.line_end |= after_word->flag(CLUMP_FLAGS::line_end);
    // Replaces the earlier number, whereas the line end is added to it. After a dropped word only
    // the last gap therefore counts as spaces.
    pending_.spaces = space_count(*after_word, font);
    pending_.underlined = after_word->underline_thickness != 0;
  }

  const CPage& page_;
  CLetterCont& letters_;
  const bool keep_noise_;
  const bool sure_text_;
  int zone_ = 0;
  // Starts with a line end waiting, so the first letter is preceded by one instead of by spaces.
  Gap pending_{.line_end = true};
};

}  // namespace

// Fills a record from the group's first clump and the font of the word's first break. The caller
// has to add the zone, and the language if the word is confirmed.
LETTER fill_letter(const CLASS_CH& choice, int position, const CLUMPGRP& group, const WORDGRP& word, int italic_count) {
  const CLUMP& clump = *group.start;
  const int font = word.first_break->font;

  LETTER letter;
  letter.set_rect(to_rect(group.box));
  letter.baseline = static_cast<std::uint16_t>(clump.sublines.baseline);
  // With a known font the size comes from its statistics, so letters of one font agree in size.
  // Without one the clump's own cap height serves, and the filledness is not set.
  if (const FONT_STAT* stats = font_mgr.nfont_from_index(font)) {
    // Not every run of small capitals gives its font a height.
    const bool has_own_height = clump.flag(CLUMP_FLAGS::small_caps) && stats->small_caps_height > 0;
    const float size = has_own_height ? stats->small_caps_height : stats->get_cap_height();
    letter.size = static_cast<std::uint16_t>(static_cast<int>(size));
    // Stored in percent, so a mean of 0.35 becomes 35.
    letter.filledness = static_cast<std::uint8_t>(static_cast<int>(stats->get_filledness().mean * 100));
  } else {
    letter.size = static_cast<std::uint16_t>(clump.sublines.cap_height());
  }
  letter.code = choice.get_ch(position);
  letter.error = error_estimate(choice);
  letter.clear_reading = clear_reading(choice, group);
  // Needs letter.code, as does the confident mark below, so both come after the code is set.
  letter.look_alikes = look_alike_views(letter.code, group);
  letter.style = style_of(clump, font, italic_count);
  letter.marks.set(LetterMark::confident, is_confident(choice, letter.code, group));
  letter.marks.set(LetterMark::clump_mark, clump.flag(CLUMP_FLAGS::full_capital));
  letter.marks.set(LetterMark::confirmed, clump.flag(CLUMP_FLAGS::nil_sign));
  letter.source = LETTER::this_engine;
  letter.source_part = recognition_core_part;
  letter.language = letter.second_language = LETTER::no_language;
  return letter;
}

void make_lc(const POLY_BASE_ILIST& regions, const CPage& page, CLetterCont& letters) {
  // The last region may have left out the dictionaries of the other languages.
  if (GlobalInfo::lang_isnt_latin()) dict_mgr.init_all();
  // One writer serves all regions, so a gap at the end of one region still waits for the first
  // letter of the next.
  TextWriter writer(page, letters, is_clean_page(regions));
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) writer.write_region(region);
  // The last gap never meets a following letter, so the final line end has to be written here.
  letters.AddLineEnd();
  if (!letters.empty()) letters.back().ends.set(LetterEnd::page);
}

// Collects the letters in a container of its own and returns what WriteText reports for the path.
bool make_and_write_lc(const std::string& path, const CPage& page, const POLY_BASE_ILIST& regions) {
  CLetterCont letters;
  make_lc(regions, page, letters);
  return letters.WriteText(path);
}

}  // namespace zelk
