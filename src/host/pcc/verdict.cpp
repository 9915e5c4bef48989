#include "host/pcc/verdict.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>

#include "host/base/vectorised.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"
#include "host/language/is_one_of.h"
#include "host/language/script_groups.h"
#include "host/pcc/codes.h"

namespace zelk::pcc {

namespace {

constexpr double certain_probability = 0.995;  // the errors above it are rarer than 1 in 1,000
constexpr double plausible_probability = 0.002;
constexpr double usable_probability = 0.25;  // below it the engine is told to try mending the character
constexpr double rival_probability = 0.1;
constexpr int worst_usable_score = 99;
constexpr int unusable_score = 110;
constexpr int worst_first_score = worst_usable_score - 2;  // leaves a higher one for each runner-up

struct ScorePoint {
  double probability;
  int score;
};

// The scale that the engine's thresholds assume.
constexpr ScorePoint score_curve[] = {{1, 0},      {0.9999, 5}, {0.999, 14},
                                      {0.997, 21}, {0.99, 39},  {0.91, 70},
                                      {0.5, 91},   {0.05, 97},  {0, worst_usable_score}};

int score_of(double probability) {
  const ScorePoint* lower = score_curve + 1;
  while (probability < lower->probability) ++lower;
  const ScorePoint& upper = lower[-1];
  const double share = (upper.probability - probability) / (upper.probability - lower->probability);
  return upper.score + static_cast<int>(share * (lower->score - upper.score));
}

constexpr PccCandidate candidate(char16_t code, int score) { return static_cast<PccCandidate>(score) << 16 | code; }
constexpr PccCandidate unused = candidate(no_code, pcc_unused_score);

// exp(-deficit), from a table, because the library's last digit differs between machines.
double odds_of(int deficit) {
  constexpr int step = activation_unit / 16;
  static constexpr auto table = [] {
    constexpr double one_step_down = 0.9394130628134758;
    std::array<double, 1024> odds{1};
    for (std::size_t i = 1; i < odds.size(); ++i) odds[i] = odds[i - 1] * one_step_down;
    return odds;
  }();
  return table[std::min<std::size_t>(deficit / step, table.size() - 1)];
}

// The sum of what a network makes of all the classes below this is far too small to change a score.
constexpr int negligible_deficit = 20 * activation_unit;

// Returns the highest sum.
ZELK_VECTORISED int add_priors(const std::int16_t* __restrict priors, std::int16_t* __restrict logits, int count) {
  std::int16_t highest = std::numeric_limits<std::int16_t>::min();
  for (int index = 0; index < count; ++index) {
    logits[index] += priors[index];
    highest = std::max(highest, logits[index]);
  }
  return highest;
}

int index_of(std::span<const CharacterClass> classes, char16_t code) {
  const auto found = std::ranges::find(classes, code, &CharacterClass::code);
  return found == classes.end() ? never_answered : static_cast<int>(found - classes.begin());
}

// One network knows all scripts, each by a small share of its examples. So it is told how much commoner or rarer a
// character is on this page, as a natural logarithm. Otherwise a Greek ι would pass for half an n, an italic English u
// for the Cyrillic и, and the d' of "Lord's" for the Czech ď.
constexpr std::int16_t prior_of_own_letter = 2 * activation_unit;
constexpr std::int16_t prior_of_quoted_l = -activation_unit;
constexpr std::int16_t prior_of_foreign_letter = -8 * activation_unit;
constexpr std::int16_t prior_of_eastern_guest = -3 * activation_unit;  // without it "fi" is "fī", and "be" "bę"
constexpr std::int16_t prior_of_ohm = -4 * activation_unit;            // or a 0 that stands on a rule is an "Ω"
constexpr std::int16_t prior_of_foreign_money = -4 * activation_unit;  // or a worn "previous" is "₽revious"
constexpr std::int16_t prior_of_third = -2 * activation_unit;          // or a typewriter's worn "1½" is no text
constexpr std::int16_t prior_of_drawn_sign = -2 * activation_unit;

// A guest letter is only read where it is clear. Anything else over a letter may as well be dirt: at 0.8, old books
// have an "Etchmiatzïn".
constexpr double min_clear_guest = 0.9;

// A letter that has a Latin twin is learnt under the Latin code.
bool is_written_in(std::span<const LANGUAGES> languages, char16_t code) {
  return std::ranges::any_of(languages,
                             [&](LANGUAGES language) { return in_alphabet(language, look_alike_in(language, code)); });
}

// In sans serif type the Ukrainian "І" is the shape of an l, and begins many more words there.
bool is_rather_cyrillic_i(char16_t code, std::span<const LANGUAGES> languages) {
  const auto has_cyrillic_i = [](LANGUAGES language) { return in_alphabet(language, u'\u0456'); };
  const auto is_in_latin_letters = [](LANGUAGES language) { return is_latin(script_group_of(language)); };
  return code == u'l' && std::ranges::any_of(languages, has_cyrillic_i) &&
         std::ranges::none_of(languages, is_in_latin_letters);
}

constexpr std::u16string_view thirds = u"⅓⅔";
constexpr std::pair<char16_t, LANGUAGES> homes_of_money[] = {
    {u'₺', LANGUAGES::turkish}, {u'₽', LANGUAGES::russian}, {u'₴', LANGUAGES::ukrainian}};

// A sign that few pages have must not make worn type be read a little differently on all others.
bool is_rare_sign(char16_t code, std::span<const LANGUAGES> languages) {
  return code == u'₹' || is_one_of(code, thirds) || is_drawn_sign(code) ||
         std::ranges::any_of(homes_of_money, [&](const auto& home) {
           return code == home.first && std::ranges::find(languages, home.second) == languages.end();
         });
}

std::int16_t prior_of(char16_t code, std::span<const LANGUAGES> languages, bool is_guest) {
  if (!is_written_in(languages, code)) {
    if (ChrConvUnicode2CP(code, CodePage::western)) return 0;
    if (is_guest) return code == u'Ω' ? prior_of_ohm : prior_of_eastern_guest;
    return prior_of_foreign_letter;
  }
  if (is_one_of(code, thirds)) return prior_of_third;
  if (is_drawn_sign(code)) return prior_of_drawn_sign;
  if (!ChrUIsAlpha(code)) return is_rare_sign(code, languages) ? prior_of_foreign_money : 0;
  if (is_rather_cyrillic_i(code, languages)) return prior_of_quoted_l;
  return in_alphabet(LANGUAGES::english, code) ? 0 : prior_of_own_letter;
}

// In worn print, a "co" may look a little like an "∞", and a V like a "✓". Returns the highest logit that is left.
int leave_out_unclear_signs(std::span<const int> signs, std::span<std::int16_t> logits, int highest) {
  constexpr double min_clear = 0.98;
  if (std::ranges::none_of(signs, [&](int sign) { return logits[sign] == highest; })) return highest;
  double total = 0;
  for (const std::int16_t logit : logits) total += odds_of(highest - logit);
  if (min_clear * total <= 1) return highest;
  for (const int sign : signs) logits[sign] = std::numeric_limits<std::int16_t>::min();
  return std::ranges::max(logits);
}

}  // namespace

std::u16string signs_for_money_of(const LanguageSet& languages) {
  std::u16string signs;
  for (const auto& [sign, language] : homes_of_money) {
    if (languages.contains(language)) signs += sign;
  }
  return signs;
}

Admission admit(std::span<const CharacterClass> classes, const LanguageSet& language_set) {
  const std::vector<LANGUAGES> languages = language_set.list();
  Admission admission;
  std::vector<int> answers_of_shape(classes.size());
  for (const auto& [code, shape] : classes) {
    const int index = static_cast<int>(admission.classes.size());
    const bool is_always_admitted = languages.empty() || is_reject(code);
    const bool is_admitted = is_always_admitted || is_written_in(languages, code);
    ClassAdmission& entry = admission.classes.emplace_back();
    entry.is_guest = !is_admitted && is_guest_letter(language_set, code);
    entry.must_win = !is_always_admitted && is_rare_sign(code, languages);
    if (!is_always_admitted && is_drawn_sign(code)) admission.drawn_signs.push_back(index);
    answers_of_shape[shape] += is_admitted || entry.is_guest;
    if (is_admitted) {
      entry.answered_as = index;
    } else if (const char16_t base = U2I(code).base; is_written_in(languages, base)) {
      entry.answered_as = index_of(classes, base);
    }
    admission.priors.push_back(is_always_admitted ? 0 : prior_of(code, languages, entry.is_guest));
  }
  for (std::size_t index = 0; index < classes.size(); ++index) {
    admission.classes[index].has_twin = answers_of_shape[classes[index].shape] > 1;
  }
  return admission;
}

Verdict::Verdict(const Model& model, const Admission& admission, const Network::PixelSums& pixel_sums,
                 const GeometryFeatures& geometry)
    : classes_(model.classes), admission_(admission.classes), of_class_(classes_.size()), of_shape_(classes_.size()) {
  std::array<std::int16_t, widest_layer> outputs;
  const std::span logits(outputs.data(), classes_.size());
  model.network.run(pixel_sums, geometry, logits);
  const int likeliest_logit = add_priors(admission.priors.data(), logits.data(), static_cast<int>(logits.size()));
  const int highest = leave_out_unclear_signs(admission.drawn_signs, logits, likeliest_logit);

  constexpr int usual_answers = 16;
  answers_.reserve(usual_answers);

  // A character that is not admitted keeps its share, so that a second-best reading of it does not look sure.
  double total = 0;
  std::size_t likeliest = 0;
  for (std::size_t index = 0; index < logits.size(); ++index) {
    const int deficit = highest - logits[index];
    if (deficit >= negligible_deficit || (deficit > 0 && admission_[index].must_win)) continue;
    const double odds = odds_of(deficit);
    total += odds;
    if (deficit == 0) likeliest = index;
    add(admission_[index].answered_as, odds);
  }
  if (admission_[likeliest].is_guest) answer_clear_guests(classes_[likeliest].shape, logits, total);
  std::ranges::sort(answers_);
  for (const int index : answers_) of_shape_[classes_[index].shape] += of_class_[index] *= 1 / total;
}

void Verdict::answer_clear_guests(int shape, std::span<const std::int16_t> logits, double total) {
  const int highest = std::ranges::max(logits);
  const auto odds_of_guest = [&](std::size_t index) {
    return admission_[index].is_guest && classes_[index].shape == shape ? odds_of(highest - logits[index]) : 0;
  };
  double clear = 0;
  for (std::size_t index = 0; index < logits.size(); ++index) clear += odds_of_guest(index);
  if (clear < min_clear_guest * total) return;
  for (std::size_t index = 0; index < logits.size(); ++index) {
    if (const double odds = odds_of_guest(index); odds > 0) {
      if (const int plain = admission_[index].answered_as; plain != never_answered) of_class_[plain] -= odds;
      add(static_cast<int>(index), odds);
    }
  }
}

void Verdict::add(int answer, double odds) {
  if (answer == never_answered) return;
  if (of_class_[answer] == 0) answers_.push_back(answer);
  of_class_[answer] += odds;
}

std::vector<int> Verdict::runners_up(int first) const {
  // The engine sees only ranks. It would take a figure in second place for a sound one, with its point inside it, and
  // it ranks a 0 level with an O whenever it is offered, however plainly the ring is too wide for one.
  const char16_t best = classes_[first].code;
  const auto min_for = [&](char16_t code) {
    const bool may_hide_point = best == several_characters_code && code >= u'0' && code <= u'9';
    const bool is_wide_ring = best == u'O' && code == u'0';
    return may_hide_point || is_wide_ring ? rival_probability : plausible_probability;
  };
  std::vector<int> others;
  for (const int index : answers_) {
    if (of_class_[index] < plausible_probability || index == first) continue;
    const char16_t code = classes_[index].code;
    if (of_class_[index] >= min_for(code) && !is_reject(code)) others.push_back(index);
  }
  std::ranges::sort(others, {}, [&](int index) { return std::pair(-of_class_[index], index); });
  return others;
}

// The first score says how sure the shape is: that an o may also be an O does not make it a poor o.
PccAnswer Verdict::best() const {
  if (answers_.empty()) return {.candidates = {candidate(several_characters_code, unusable_score), unused, unused}};
  const int first = std::ranges::max(
      answers_, {}, [&](int index) { return std::pair(of_shape_[classes_[index].shape], of_class_[index]); });
  const int shape = classes_[first].shape;
  const char16_t code = classes_[first].code;
  if (of_shape_[shape] < usable_probability) return {.candidates = {candidate(code, unusable_score), unused, unused}};
  int score = std::min(score_of(of_shape_[shape]), worst_first_score);
  PccAnswer answer{
      .flags = code == fragment_code,
      .candidates = {candidate(code, score), unused, unused},
      .certain = of_class_[first] >= certain_probability && !is_reject(code) && !admission_[first].has_twin};

  const std::vector<int> others = runners_up(first);
  for (int rank = 1; rank < std::ssize(answer.candidates) && rank <= std::ssize(others); ++rank) {
    const int index = others[rank - 1];
    score = std::clamp(score_of(of_class_[index]), score + 1, worst_first_score + rank);
    answer.candidates[rank] = candidate(classes_[index].code, score);
  }
  return answer;
}

PccAnswer Verdict::rating_of(char16_t code) const {
  const int index = index_of(classes_, code);
  const bool is_plausible = index != never_answered && of_class_[index] >= plausible_probability;
  const int score = is_plausible ? score_of(of_shape_[classes_[index].shape]) : pcc_unused_score;
  return {.candidates = {candidate(code, score), unused, unused}};
}

}  // namespace zelk::pcc
