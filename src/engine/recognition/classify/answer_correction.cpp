#include "engine/recognition/classify/answer_correction.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/run/global_info.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

// Reads CSEL's digits on a bullet-shaped mark as a bullet or a full stop.
INT_THRESHOLD classify_early_bullets{"classify_early_bullets", 0};
// Decides the case of a letter on the baseline even when the classifier offered it more than once.
INT_THRESHOLD classify_always_decide_case{"classify_always_decide_case", 0};

constexpr std::u16string_view same_shape_letters = u"cCmMoOsSuUvVwWxXzZ";
constexpr std::u16string_view descender_letters = u"pPyY";
constexpr char16_t first_non_ascii = 127;

enum class LetterCase { lower, upper };

constexpr LetterCase lower_if(bool condition) { return condition ? LetterCase::lower : LetterCase::upper; }

void reject(CLASS_CH& answer, char16_t substitute = reject_char) {
  answer.set_ch(substitute);
  answer.distance = reject_distance;
}

// Corrects the one-character answers of one classifier for one candidate.
class Corrector {
 public:
  Corrector(const CLASS_CH_LIST& answers, const CLUMPGRP& group, CLASSIFIER_NAME classifier)
      : group_(group),
        box_(group.box),
        lines_(group.start->sublines),
        middle_((lines_.baseline + lines_.x_line) / 2),
        mid_ascender_((lines_.cap_line + lines_.x_line) / 2),
        from_csel_(classifier == CLASSIFIER_NAME::CSEL),
        from_pcc_(classifier == CLASSIFIER_NAME::PCC),
        early_bullet_(classify_early_bullets && group.bullet_shape()) {
    for (const CLASS_CH& answer : answers) {
      const std::size_t letter = same_shape_letters.find(U2I(answer.get_ch()).base);
      if (answer.length() == 1 && letter != std::u16string_view::npos) ++offers_[letter];
    }
  }

  void correct(CLASS_CH& answer) {
    char16_t ch = answer.get_ch();
    InternalChar form = U2I(ch);
    if (box_.bottom < middle_ && box_.top < lines_.x_line && is_one_of(ch, u"oO0") &&
        !is_level_with_raised_character()) {
      answer.set_ch(u'°');
    } else if (is_one_of(form.base, same_shape_letters) || is_one_of(form.base, descender_letters)) {
      if (const std::optional<LetterCase> letter_case = case_by_position(form)) {
        ch = letter_case == LetterCase::lower ? ChrUConv2Lower(ch) : ChrUConv2Upper(ch);
        answer.set_ch(ch);
      }
    } else {
      answer.set_ch(by_position(ch));
    }

    if (is_one_of(ch, u"O0")) settle_ring(answer, ch);
    if (is_one_of(ch, u"'^`“”,\"")) settle_double_quote(answer, ch);
    reject_if_implausible(answer, ch, form);
  }

 private:
  // The top of the letter without its accent, which is then taken off `form`. Nothing if the accent is not found. A
  // cedilla hangs below and does not matter.
  std::optional<int> body_top(InternalChar& form) const {
    if (!is_above_letter(form.accent)) return box_.top;
    const LooseAccents accents = group_.loose_accents();
    const bool two_marks = form.accent == AccentMark::double_acute || form.accent == AccentMark::diaeresis;
    if (accents.count == 0 || (accents.count == 1 && two_marks)) return std::nullopt;
    form.accent = AccentMark::none;
    return accents.body_top;
  }

  std::optional<LetterCase> case_by_position(InternalChar& form) const {
    const std::optional<int> top = body_top(form);
    if (!top) return std::nullopt;
    if (is_one_of(form.base, descender_letters)) return lower_if(lines_.x_line - *top <= box_.bottom - lines_.baseline);
    if (box_.bottom < lines_.baseline) {
      const int min_rise = std::min((lines_.x_line - lines_.cap_line) / 2, lines_.x_line - min_capital_top(*top));
      return lower_if(box_.bottom - *top < lines_.x_height() + min_rise);
    }
    if (classify_always_decide_case || offers_[same_shape_letters.find(form.base)] == 1) {
      return lower_if(*top > std::max(min_capital_top(*top), mid_ascender_));
    }
    return std::nullopt;
  }

  // In a short text or a list of names, the accents of the capitals may pass for the cap line. By half the way to it,
  // the "Č" of "Čas" would be a small letter. The x-height is that of round letters, which a flat "Ž" without its
  // accent surpasses by a pixel or two less.
  int min_capital_top(int body_top) const {
    // In x-heights. Capitals rise by 0.3 or more, and in typewriter faces those with a mark by 0.17.
    const double min_rise = body_top > box_.top ? 0.17 : 0.25;
    return static_cast<int>(lines_.x_line - min_rise * lines_.x_height());
  }

  char16_t by_position(char16_t ch) const {
    if (is_one_of(ch, u"'`‘’,") && hangs_from_raised_character()) return u',';
    if (is_one_of(ch, u"'`") && box_.top > middle_) return u',';
    if (is_one_of(ch, u"'`,") && from_csel_ && is_raised_stroke()) return reject_char;
    if (ch == u',' && box_.bottom < middle_) return u'\'';
    if (is_one_of(ch, u"\"“”") && is_small_ring()) return u'°';
    if (ch == u'.' && is_greek_semicolon()) return u'·';
    if (ch == u':' && is_point_over_scrap()) return u'.';
    if (is_one_of(ch, u"-_")) return bar_by_position();
    // A long underscore, or a whole word that touches: its squeezed picture looks like a bar.
    if (is_one_of(ch, u"–—") && (hangs_below_line() || is_too_high_for_bar())) return bar_by_position();
    if (is_one_of(ch, u"–—") && is_pair_of_hyphens()) return reject_char;
    if (is_one_of(ch, u"–—")) return dash_by_length(ch);
    if (is_one_of(ch, u"Jj")) return j_by_dot(ch);
    if (is_one_of(ch, u"1Il") && is_slash()) return u'/';
    if (ch == u'9' && box_.top > (lines_.cap_line + lines_.baseline) / 2 && group_.start->holiness_metric() == 0) {
      return u',';
    }
    if (early_bullet_ && from_csel_ && box_.top >= lines_.x_line - 1 && ChrUIsDigit(ch)) {
      return ch == u'0' ? u'•' : u'.';
    }
    return ch;
  }

  // The character before, if it is raised as in a power or the number of a footnote and no word ends between them.
  const CLUMP* raised_character_before() const {
    const CLUMP* before = group_.start->previous();
    if (before && before->is_space()) before = before->previous();
    const bool is_beside = before && 2 * std::abs(box_.left - before->box.right) < lines_.x_height();
    return is_beside && lines_.is_raised(before->box.bottom) ? before : nullptr;
  }

  // As the zero of "synthesis.³⁰" is, which is no degree sign.
  bool is_level_with_raised_character() const {
    const CLUMP* before = raised_character_before();
    const int tolerance = box_.height() / 8 + 1;
    return before && before->first_char() != u'°' && std::abs(before->box.top - box_.top) <= tolerance &&
           std::abs(before->box.bottom - box_.bottom) <= tolerance;
  }

  // To CSEL, which does not see the size, the ones of ".¹¹" are ticks, and would become ".\"".
  bool is_raised_stroke() const { return lines_.is_raised(box_.bottom) && lines_.is_higher_than_tick(box_.height()); }

  // As the comma between the numbers of two footnotes does, which is no apostrophe.
  bool hangs_from_raised_character() const {
    const CLUMP* before = raised_character_before();
    return before && box_.top > before->box.centre_y() && box_.bottom > before->box.bottom;
  }

  // To CSEL, which does not see the hole, the "°" of "66 °F" is a quotation mark. Between ticks that touch there may be
  // a hole, too, but a small one.
  bool is_small_ring() const {
    constexpr int max_boxes_of_hole = 8;
    const POLY_BASE_ILIST& outlines = group_.start->outlines;
    if (group_.clumps().count() != 1 || !outlines.has_one_member() || outlines.front()->children.size() != 1) {
      return false;
    }
    return max_boxes_of_hole * outlines.front()->children.front()->box.area() >= box_.area();
  }

  // Read as a full stop that hangs in the air, the "·" of the Greek "κλείδωμα·" would be lost.
  bool is_greek_semicolon() const {
    return GlobalInfo::lang_isnt_latin() && GlobalInfo::nonlatin_lang() == LANGUAGES::greek &&
           lines_.is_raised(box_.bottom);
  }

  // A scrap of the pale rule under a row of figures made "115:63" of "115.63".
  bool is_point_over_scrap() const {
    return box_.top > middle_ && 2 * (box_.bottom - lines_.baseline) > lines_.x_height();
  }

  bool is_too_high_for_bar() const { return 2 * box_.height() > lines_.x_height(); }

  // The underscores of "__name__" may begin a pixel above the baseline, but no dash reaches below it.
  bool hangs_below_line() const {
    return box_.top >= lines_.baseline ||
           (box_.bottom > lines_.baseline && 3 * (lines_.baseline - box_.top) < lines_.x_height());
  }

  // As in "--verbose". The halves of a broken dash differ, or nearly touch.
  bool is_pair_of_hyphens() const {
    constexpr double min_gap = 0.15;  // in widths of a hyphen, as is the next
    constexpr double max_difference = 0.15;
    const CLUMP* second = group_.clumps().count() == 2 ? group_.start->next() : nullptr;
    if (!second) return false;
    const I2BOX& left = group_.start->box;
    const I2BOX& right = second->box;
    return right.left - left.right >= min_gap * left.width() &&
           std::abs(right.width() - left.width()) <= max_difference * left.width();
  }

  char16_t bar_by_position() const {
    if (is_too_high_for_bar()) return reject_char;
    return 3 * (lines_.baseline - box_.top) < lines_.x_height() ? u'_' : u'-';
  }

  // To the classifiers all long bars look the same. Most en dashes are about one x-height long and em dashes two, but
  // some of both lie in between.
  char16_t dash_by_length(char16_t ch) const {
    constexpr double longest_sure_en = 1.1;
    constexpr double shortest_sure_em = 1.35;
    const double length = static_cast<double>(box_.width()) / lines_.x_height();
    return length < longest_sure_en ? u'–' : length > shortest_sure_em ? u'—' : ch;
  }

  // An italic slash leans no more than an "l": "11/75" would become "11175". But no "l" or "1" hangs below the line.
  bool is_slash() const {
    if (!lines_.known() || 5 * (box_.bottom - lines_.baseline) < lines_.x_height() || box_.top > mid_ascender_) {
      return false;
    }
    const int quarter = box_.height() / 4;
    I2BOX head, foot;
    group_.sub_box_tbchop(box_.top, box_.top + quarter, head);
    group_.sub_box_tbchop(box_.bottom - quarter, box_.bottom, foot);
    return 5 * (head.centre_x() - foot.centre_x()) >= box_.height();
  }

  char16_t j_by_dot(char16_t ch) const {
    const LooseAccents dots = group_.loose_accents();
    if (dots.count == 0 && box_.bottom <= (lines_.descender_line + lines_.baseline) / 2) return u'J';
    if (dots.count == 1 && dots.first->box.width() < 2 * dots.first->box.height()) return u'j';
    return ch;
  }

  // Shape cannot tell O from zero, so they share the better distance; and a small solid zero is a bullet.
  void settle_ring(CLASS_CH& answer, char16_t ch) {
    if (!first_ring_) first_ring_ = &answer;
    answer.distance = first_ring_->distance = std::min(answer.distance, first_ring_->distance);
    if (ch == u'0' && box_.top > lines_.x_line && !classify_early_bullets && group_.bullet_shape()) answer.set_ch(u'•');
  }

  // The stop and comma of "hab.," may touch, and are one clump then.
  void settle_double_quote(CLASS_CH& answer, char16_t ch) const {
    const bool has_two_marks = group_.clumps().count() >= 2;
    if (is_one_of(ch, u"'^`")) {
      if (has_two_marks) answer.set_ch(u'"');
    } else if (box_.top > middle_ && (has_two_marks || ch != u',')) {
      answer.set_ch(u'„');
    }
  }

  // An old-style 1 and a small capital I are only x-high; refused, "1851" would be read as "r85r". PCC sees the line
  // and has learnt them, while the other classifiers would take any stem of a broken letter for one.
  bool may_be_short(char16_t stroke) const { return from_pcc_ && stroke != u'l' && box_.top < middle_; }

  void reject_if_implausible(CLASS_CH& answer, char16_t ch, InternalChar form) const {
    if (!from_csel_) {
      if (is_one_of(ch, u"1Il") && box_.top > mid_ascender_ && !may_be_short(ch)) reject(answer);
    } else if (ch == u'"' && box_.top < middle_ && middle_ < box_.bottom) {
      answer.set_ch(reject_char);
    } else if (ch >= first_non_ascii && !ChrPageIsEnabled(GlobalInfo::thePage, form)) {
      reject(answer, ch == u'¡' ? u'i' : reject_char);
    }
  }

  const CLUMPGRP& group_;
  const I2BOX box_;
  const Sublines lines_;
  const int middle_;        // of the x-height band
  const int mid_ascender_;  // between x-line and cap line
  const bool from_csel_;
  const bool from_pcc_;
  const bool early_bullet_;
  std::array<int, same_shape_letters.size()> offers_{};  // of each, with or without an accent
  CLASS_CH* first_ring_ = nullptr;
};

void map_to_page_script(CLASS_CH& answer) {
  if (!GlobalInfo::lang_isnt_latin() || answer.length() != 1 || answer.is_reject()) return;
  answer.set_ch(qI2U(ChrPageModify2Language(GlobalInfo::nonlatin_lang(), U2I(answer.get_ch()))));
}

// Most Cyrillic capitals are their small letters enlarged. The classifiers go by the shape, and where a face gives "к"
// that of "К", "команды" would become "Команды". CSEL knows only the Latin look-alikes: its "H" may as well be an "и".
void lower_x_high_cyrillic(CLASS_CH& answer, const CLUMPGRP& group, CLASSIFIER_NAME classifier) {
  const std::u16string_view same_shape = classifier == CLASSIFIER_NAME::CSEL ? u"К" : u"ВГЖЗИКЛМНПТЦЧШЩЪЫЬЭЮЯ";
  const Sublines& lines = group.start->sublines;
  const bool is_x_high = group.box.top > (lines.cap_line + lines.x_line) / 2;
  if (!is_x_high || answer.length() != 1 || !answer.is_any_of(same_shape)) return;
  answer.set_ch(ChrUConv2Lower(answer.get_ch()));
  answer.set_subline_flag(group);
}

// To ZPX, which knows them as "1/4", a worn 1 may look a little like one: "0.17" would become "0.¼7".
bool is_stroke_for_fraction(const CLASS_CH& answer, const CLUMPGRP& group) {
  constexpr int fraction_length = 3;
  return 3 * group.box.width() < group.box.height() && answer.length() == fraction_length && answer.get_ch(1) == u'/';
}

// In a row of nothing else, a dash has no line to stand in, and could as well be an underscore or a squeezed "=".
void take_for_dash(CLASS_CH& answer, const CLUMPGRP& group) {
  if (group.clump_count > 1) return reject(answer);
  if (answer.length() == 1 && !is_one_of(answer.get_ch(), u"–—")) answer.set_ch(u'-');
}

}  // namespace

CLASS_CH_LIST corrected_answers(CLASS_CH_LIST answers, const CLUMPGRP& group, CLASSIFIER_NAME classifier) {
  const auto insert = ranks_by_sublines(classifier) ? insert_choice_into_poset2 : insert_choice_into_poset;
  CLASS_CH_LIST corrected;
  if (group.start->flag(CLUMP_FLAGS::nil_sign)) {
    while (std::unique_ptr<CLASS_CH> answer = answers.pop_front()) {
      take_for_dash(*answer, group);
      insert(std::move(answer), corrected);
    }
    return corrected;
  }

  Corrector corrector(answers, group, classifier);
  while (std::unique_ptr<CLASS_CH> answer = answers.pop_front()) {
    if (is_stroke_for_fraction(*answer, group)) continue;
    if (answer->length() == 1) corrector.correct(*answer);
    answer->set_subline_flag(group);
    map_to_page_script(*answer);
    lower_x_high_cyrillic(*answer, group, classifier);
    insert(std::move(answer), corrected);
  }
  return corrected;
}

}  // namespace zelk
