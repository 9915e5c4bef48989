#include <gmock/gmock.h>

#include <functional>

#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/core_passes.h"
#include "engine/recognition/core/passes/accents/overhung_greek.h"
#include "engine/recognition/core/passes/accents/paired_dots.h"
#include "engine/recognition/core/passes/noise/doubted_words.h"
#include "engine/recognition/core/passes/noise/lone_characters.h"
#include "engine/recognition/core/passes/page_iterations.h"
#include "engine/recognition/core/passes/postcore.h"
#include "engine/recognition/core/passes/precore.h"
#include "engine/recognition/core/passes/quote_fix.h"
#include "engine/recognition/core/passes/recurring_words.h"
#include "engine/recognition/core/passes/reject_marks.h"
#include "engine/recognition/core/passes/rings/faded_zeros.h"
#include "engine/recognition/core/passes/signs/currency_signs.h"
#include "engine/recognition/core/passes/signs/ordinal_signs.h"
#include "engine/recognition/core/passes/signs/typed_marks.h"
#include "engine/recognition/core/passes/stops/amount_marks.h"
#include "engine/recognition/core/passes/stops/greek_dots.h"
#include "engine/recognition/core/passes/stops/hanging_commas.h"
#include "engine/recognition/core/passes/stops/heavy_stops.h"
#include "engine/recognition/core/passes/stops/lost_points.h"
#include "engine/recognition/core/passes/stops/worn_commas.h"
#include "engine/recognition/core/passes/strokes/bare_stems.h"
#include "engine/recognition/core/passes/strokes/disputed_shapes.h"
#include "engine/recognition/core/passes/strokes/figure_slashes.h"
#include "engine/recognition/core/passes/strokes/low_capitals.h"
#include "engine/recognition/core/passes/strokes/slashes_and_bars.h"
#include "engine/recognition/core/passes/worn_types.h"
#include "engine/recognition/core/passes/worn_words.h"
#include "engine/recognition/core/small_capitals/small_capitals.h"
#include "engine/recognition/core/spacing/gap_statistics.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/strategy/group_grading.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/choices/descender_alternatives.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"
#include "tests/engine/recognition/core/lattice.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

std::vector<std::u16string> path_of(Lattice& line) {
  std::vector<std::u16string> texts;
  for (const ChosenWord& chosen : line.region().para()) texts.push_back(chosen.reading->string());
  return texts;
}

void choose_first_choices(Lattice& line) {
  for (WORDBRK& run : line.region().wordbrks) {
    if (run.first_clump) line.give_reading(*run.words.front());
  }
  top_choice_search(line.region());
}

TEST(WordPath, ADictionaryWordSwallowsADoubtfulSpace) {
  Lattice line(u"to day", CLUMP_SPACE::possible);
  line.give_reading(line.word(0), WordSource::SYS_DICT);
  line.give_reading(line.word(1), WordSource::SYS_DICT);
  WORD_CH& whole = line.give_reading(*line.word_break(0).make_wordgrp(CLUMP_SPACE::definite));
  top_choice_search(line.region());
  EXPECT_THAT(path_of(line), ElementsAre(u"to", u"day"));
  whole.source = WordSource::SYS_DICT;
  top_choice_search(line.region());
  EXPECT_THAT(path_of(line), ElementsAre(u"today"));
}

TEST(RejectMarks, StandOnLettersThatNothingElseConfirms) {
  Lattice line(u"abc");
  choose_first_choices(line);
  const auto confirm = [&](int letter, char16_t ch, CLASSIFIER_NAME classifier) {
    insert_choice_into_poset(std::make_unique<CLASS_CH>(ch, classifier, 3), line.group(letter).choices);
  };
  confirm(0, u'a', CLASSIFIER_NAME::AMM);
  confirm(1, u'b', CLASSIFIER_NAME::CSEL);
  confirm(2, u'e', CLASSIFIER_NAME::AMM);
  const auto rejected = [&](REJECT_MODE mode) {
    mark_rejects(line.regions(), mode);
    std::u16string letters;
    for (const GRPNCH& pair : line.region().para().begin()->reading->pairs()) {
      if (pair.choice->flag(CLASS_CH_FLAGS::rejected)) letters += pair.choice->get_str();
    }
    return letters;
  };
  EXPECT_EQ(rejected(REJECT_MODE::unsettled_words), u"abc");
  EXPECT_EQ(rejected(REJECT_MODE::unconfirmed), u"c");
  EXPECT_EQ(rejected(REJECT_MODE::not_adaptive), u"bc");
  EXPECT_EQ(rejected(REJECT_MODE::none), u"");
}

TEST(Capitals, StandHigherThanSmallLetters) {
  struct Case {
    const char16_t* read;
    int top;
    int bottom;
    const char16_t* expected;
  };
  for (const auto& [read, top, bottom, expected] : {Case{u"СоСна", 20, 36, u"сосна"},
                                                    {u"СоСна", 13, 36, u"Сосна"},
                                                    {u"сосна", 15, 36, u"Сосна"},
                                                    {u"доска", 15, 40, u"Доска"},
                                                    {u"доска", 12, 36, u"доска"},  // in italics
                                                    {u"Τοπος", 20, 36, u"τοπος"},
                                                    {u"Pause", 20, 42, u"pause"},
                                                    {u"Pause", 20, 36, u"Pause"}}) {  // a low capital
    Lattice line(read, {{0, top, 9, bottom}, {10, 20, 19, 36}, {20, 21, 29, 36}, {30, 20, 39, 36}, {40, 20, 49, 36}});
    choose_first_choices(line);
    tell_capitals_by_height(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
  // The box of the "υ" has a corner of the "Κ", which leans over it or touches it.
  Lattice italic(u"Κυρος", {{0, 13, 9, 36}, {10, 13, 19, 36}, {20, 20, 29, 40}, {30, 20, 39, 36}, {40, 20, 49, 40}});
  choose_first_choices(italic);
  tell_capitals_by_height(italic.regions());
  EXPECT_EQ(path_of(italic).back(), u"Κυρος");
  // The "у" has a tail.
  Lattice typewritten(u"курск",
                      {{0, 16, 9, 36}, {10, 20, 19, 42}, {20, 20, 29, 42}, {30, 20, 39, 36}, {40, 20, 49, 36}});
  choose_first_choices(typewritten);
  tell_capitals_by_height(typewritten.regions());
  EXPECT_EQ(path_of(typewritten).back(), u"Курск");

  // Beside "12" the "M" passes for x-high, and the small letters for too low.
  for (const bool fits_line : {false, true}) {
    Lattice date(u"mar", {{0, 13, 9, 36}, {10, 20, 19, 36}, {20, 20, 29, 36}});
    choose_first_choices(date);
    for (int i : {1, 2}) date.group(i).choices.front()->set_flag(CLASS_CH_FLAGS::bad_sublines, !fits_line);
    tell_capitals_by_height(date.regions());
    EXPECT_EQ(path_of(date).back(), fits_line ? u"mar" : u"Mar");
  }

  for (const int top : {13, 20}) {
    Lattice initials(u"As", {{0, 13, 9, 36}, {10, top, 19, 36}});
    choose_first_choices(initials);
    tell_capitals_by_height(initials.regions());
    EXPECT_EQ(path_of(initials).back(), top == 13 ? u"AS" : u"As");
  }

  // All but the "t" reach below the line. A raised letter stands higher still.
  for (const int rise : {0, 7, 13}) {
    Lattice heading(u"QtY", {{0, 13, 9, 42}, {10, 15 - rise, 19, 36 - rise}, {20, 13, 29, 36}});
    choose_first_choices(heading);
    tell_capitals_by_height(heading.regions());
    EXPECT_EQ(path_of(heading).back(), rise == 7 ? u"Qty" : u"QtY");
  }
  Lattice index(u"3Y", {{0, 13, 9, 36}, {10, 19, 19, 42}});
  choose_first_choices(index);
  tell_capitals_by_height(index.regions());
  EXPECT_EQ(path_of(index).back(), u"3Y");
  for (const int height : {15, 23}) {  // an index and pence
    Lattice sum(u"5P", {{0, 13, 9, 36}, {10, 42 - height, 19, 42}});
    choose_first_choices(sum);
    tell_capitals_by_height(sum.regions());
    EXPECT_EQ(path_of(sum).back(), height == 23 ? u"5p" : u"5P");
  }

  Lattice low(u"και ΤΟ");
  choose_first_choices(low);
  tell_capitals_by_height(low.regions());
  EXPECT_EQ(path_of(low).back(), u"το");
}

TEST(Capitals, StandAloneAndHigherThanTheTextOfThePage) {
  for (const int top : {10, 20}) {
    Lattice text(u"summer");
    choose_first_choices(text);
    text.region().para()[0].reading->source = WordSource::SYS_DICT;
    Lattice grade(u"s", {{0, top, 9, 30}});
    choose_first_choices(grade);
    POLY_BASE_ILIST regions = text.regions();
    regions.push_back(&grade.region());
    tell_capitals_by_height(regions);
    EXPECT_EQ(path_of(grade).back(), top == 10 ? u"S" : u"s");
  }
}

TEST(DisputedShapes, AreToldByTheTailOfARing) {
  const I2BOX tail{12, 26, 15, 30};
  const I2BOX next{18, 10, 28, 30};
  for (const auto& [read, offered, strokes, expected] :
       {std::tuple(u"OU", u'Q',
                   std::vector{I2BOX{4, 10, 10, 12}, {2, 12, 4, 28}, {10, 12, 12, 28}, {4, 28, 10, 30}, tail, next},
                   u"QU"),
        {u"OU", u'Q', std::vector{I2BOX{4, 10, 10, 12}, {2, 12, 4, 28}, {10, 12, 12, 28}, {4, 28, 10, 30}, next},
         u"OU"},
        {u"OK", u'Q', std::vector{I2BOX{4, 10, 10, 12}, {2, 12, 4, 28}, {10, 12, 12, 28}, {4, 28, 10, 30}, tail, next},
         u"OK"},
        {u"0", u'Q', std::vector{I2BOX{4, 10, 10, 12}, {2, 12, 4, 28}, {10, 12, 12, 28}, {4, 28, 10, 30}, tail}, u"0"},
        {u"04K", u'Q',
         std::vector{
             I2BOX{4, 10, 10, 12}, {2, 12, 4, 28}, {10, 12, 12, 28}, {4, 28, 10, 30}, tail, next, {32, 10, 42, 30}},
         u"Q4K"},
        {u"σ", u'Ο', std::vector{I2BOX{4, 20, 10, 22}, {2, 22, 4, 28}, {10, 22, 12, 28}, {4, 28, 10, 30}}, u"ο"},
        {u"σ", u'Ο', std::vector{I2BOX{4, 20, 15, 24}, {2, 22, 4, 28}, {10, 22, 12, 28}, {4, 28, 10, 30}}, u"σ"},
        {u"ρ", u'ό', std::vector{I2BOX{2, 12, 12, 30}}, u"ό"}}) {
    Lattice line(read, strokes);
    insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 90, offered), line.group(0).choices);
    choose_first_choices(line);
    settle_disputed_shapes(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// The last letter is drawn by its bars: "º" has one at the top, the bottom and either side, "ª" none at the upper left.
TEST(OrdinalSigns, AreToldByTheirStrokesAndWhatPrecedesThem) {
  const I2BOX top{21, 14, 31, 16};
  const I2BOX middle{21, 18, 31, 20};
  const I2BOX bottom{21, 22, 31, 24};
  const I2BOX left{21, 14, 23, 24};
  const I2BOX right{29, 14, 31, 24};
  for (const auto& [read, strokes, expected] :
       {std::tuple(u"7.°", std::vector{top, left, right, bottom}, u"7.º"),
        {u"n.2", std::vector{top, left, right, bottom}, u"n.º"},
        {u"n.2", std::vector{top, right, bottom}, u"n.2"},  // a footnote
        {u"D.a", std::vector{top, middle, right, bottom}, u"D.ª"},
        {u"D.a", std::vector{I2BOX{21, 20, 31, 22}, I2BOX{21, 28, 31, 30}, I2BOX{29, 20, 31, 30}}, u"D.a"},
        {u"n.\"", std::vector{top}, u"n.\""},
        {u"5°", std::vector{top, left, right, bottom}, u"5º"},  // a floor
        {u"3Q", std::vector{top, left, right, bottom}, u"3º"},
        {u"n°", std::vector{top, left, right, bottom}, u"nº"},
        {u"25°", std::vector{top, left, right, bottom}, u"25°"},  // a temperature
        {u"na", std::vector{top, middle, right, bottom}, u"na"}}) {
    const bool has_stop = std::u16string_view(read).size() == 3;
    const bool has_figure = ChrUIsDigit(read[0]);
    std::vector<I2BOX> boxes{{has_stop ? 2 : 8, has_figure ? 14 : 20, has_stop ? 12 : 18, has_figure ? 34 : 30}};
    if (has_stop) boxes.emplace_back(15, 27, 18, 30);
    boxes.insert(boxes.end(), strokes.begin(), strokes.end());
    Lattice line(read, boxes);
    choose_first_choices(line);
    restore_raised_endings(line.regions(), u"ºª");
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(OrdinalSigns, FollowGreekNumbersButNoLetterThatLostItsVowel) {
  for (const auto& [read, expected] : {std::pair(u"Α',", u"Α΄,"), {u"σ'", u"σ'"}, {u"ΑΒ'", u"ΑΒ'"}}) {
    Lattice line(read);
    choose_first_choices(line);
    restore_greek_numbers(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// A slash leans, however narrow it is.
TEST(Slashes, AreStrokesThatLean) {
  ASSERT_TRUE(read_vtdata());
  for (const auto& [step, expected] : {std::pair(0, u"xlya"), {-1, u"x/ya"}, {1, u"x\\ya"}}) {
    std::vector<I2BOX> boxes{{2, 20, 12, 30}, {28, 20, 38, 30}, {40, 20, 50, 30}};
    for (int part = 0; part < 5; ++part)
      boxes.emplace_back(18 + part * step, 10 + 4 * part, 21 + part * step, 14 + 4 * part);
    boxes.emplace_back(49, 20, 50, 30);  // the end of the picture
    Lattice line(u"xlya", boxes);
    choose_first_choices(line);
    POLY_BASE_ILIST regions = line.regions();
    restore_slashes_and_bars(CorePage(regions));
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// A slash that leans no more than an "I" in italics is higher.
TEST(Slashes, StandAloneAndAboveTheCapitals) {
  for (const auto& [cap_line, expected] : {std::pair(14, u"/"), {10, u"I"}}) {
    std::vector<I2BOX> boxes;
    for (int part = 0; part < 5; ++part) boxes.emplace_back(8 + part, 26 - 4 * part, 11 + part, 30 - 4 * part);
    Lattice line(u"I", boxes);
    line.clump(0).sublines = {30, 18, cap_line, 36};
    insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::CSEL, 10, u'/'), line.group(0).choices);
    choose_first_choices(line);
    POLY_BASE_ILIST regions = line.regions();
    restore_slashes_and_bars(CorePage(regions));
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// In bold print PCC may see a 1 in it.
TEST(Slashes, LeanBetweenUprightFigures) {
  for (const auto& [step, expected] : {std::pair(0, u"29125"), {1, u"29/25"}}) {
    std::vector<I2BOX> boxes{{2, 10, 12, 30}, {15, 10, 25, 30}};
    const int top = 28 + 6 * step;
    for (int part = 0; part < 7; ++part)
      boxes.emplace_back(top - part * step, 9 + 3 * part, top + 3 - part * step, 12 + 3 * part);
    boxes.insert(boxes.end(), {{top + 6, 10, top + 16, 30}, {top + 19, 10, top + 29, 30}});
    Lattice line(u"29125", boxes);
    insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 10, u'1'), line.group(2).choices);
    choose_first_choices(line);
    restore_slashes_between_figures(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// All go on below the line of the letters. In "lean", a pixel for each part of the stroke.
TEST(Bars, GoOnBelowTheLineAndHaveNoFeet) {
  for (const auto& [read, lean, has_feet, expected] : {std::tuple(u"xlya", 0, false, u"x|ya"),
                                                       {u"x[ya", 0, false, u"x|ya"},
                                                       {u"x[ya", 0, true, u"x[ya"},
                                                       {u"x/ya", 1, false, u"x|ya"},
                                                       {u"x/ya", 2, false, u"x/ya"}}) {
    std::vector<I2BOX> boxes{{2, 20, 12, 30}};
    const int top = 15 + 5 * lean;
    for (int part = 0; part < 6; ++part)
      boxes.emplace_back(top - part * lean, 4 + 6 * part, top + 3 - part * lean, 10 + 6 * part);
    if (has_feet) boxes.insert(boxes.end(), {{15, 4, 20, 6}, {15, 38, 20, 40}});
    boxes.insert(boxes.end(), {{top + 8, 20, top + 18, 30}, {top + 20, 20, top + 30, 30}});
    Lattice line(read, boxes);
    line.word(0).set_flag(WORDGRP_FLAGS::italic, lean > 0);
    choose_first_choices(line);
    POLY_BASE_ILIST regions = line.regions();
    restore_slashes_and_bars(CorePage(regions));
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(Slashes, AreNoneInNumeralsAndYears) {
  for (const auto& [read, is_italic, expected] : {std::tuple(u"X/V.", true, u"XIV."),
                                                  {u"I/V", false, u"I/V"},
                                                  {u"/.", true, u"I."},
                                                  {u"/995.", true, u"1995."},
                                                  {u"/995.", false, u"/995."},
                                                  {u"/24", true, u"/24"},
                                                  {u"//", true, u"//"},
                                                  {u"c/o", true, u"c/o"}}) {
    Lattice line(read);
    line.word(0).set_flag(WORDGRP_FLAGS::italic, is_italic);
    choose_first_choices(line);
    POLY_BASE_ILIST regions = line.regions();
    restore_slashes_and_bars(CorePage(regions));
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// The last word of a line of figures in cells of 12 pixels. "l" is the bare stem of a 1, and "k" that of a 4, which
// stands further right. The end of a crossbar ("-") and the ball of a 5 (",") have no room of their own, and a "–" has.
std::u16string read_bare_stems(std::u16string_view drawn, const std::function<void(WORD_CH&)>& misread = {}) {
  constexpr int cell = 12;
  std::u16string seen;
  std::vector<I2BOX> boxes;
  for (int left = 2; const char16_t ch : drawn) {
    const bool is_stem = is_one_of(ch, u"lk");
    const int width = is_stem ? 4 : is_one_of(ch, u".-–,") ? 2 : 10;
    const int middle = left +
                       (ch == u','             ? -1
                        : ch == u'-'           ? 4
                        : is_one_of(ch, u".–") ? 3
                                               : cell / 2) +
                       (ch == u'k' ? 2 : 0);
    const int top = is_one_of(ch, u".,") ? 27 : 10;
    if (ch != u' ') boxes.emplace_back(middle - width / 2, top, middle - width / 2 + width, 30);
    seen += is_stem ? u'1' : ch;
    if (!is_one_of(ch, u"-–,")) left += ch == u'.' ? 6 : cell;
  }
  Lattice line(seen, boxes);
  choose_first_choices(line);
  if (misread) misread(*(line.region().para().end() - 1)->reading);
  tell_stems_of_fours(line.regions());
  return path_of(line).back();
}

TEST(BareStems, AreFoursWhereTheyStandRightInTheirCells) {
  for (const auto& [drawn, read] : {std::pair(u"2l5 6l8 9l0 202k", u"2024"),
                                    {u"2l5 6l8 9l0 k3.l", u"43.1"},
                                    {u"2l5 6l8 9l0 5-k8", u"548"},
                                    {u"2l5 6l8 9l0 5–k8", u"5–48"},
                                    {u"2l5 6l8 9l0 kl", u"11"},
                                    {u"2l5 6l8 9l0 k.28", u"1.28"},  // the point may have been moved closer
                                    {u"2l.5 6l.8 9l.0 k.28", u"4.28"},
                                    {u"2l5 6l8 9l0 68L5", u"68L5"},
                                    {u"2l5 6l8 9l0 Ak23", u"A123"},
                                    {u"2k5 6k8 9k0 202k", u"2021"}})  // a face whose 1 stands there
    EXPECT_EQ(read_bare_stems(std::u16string(u"235689 0.9 2.3 5.6 8.9 3.2 ") + drawn), read);
}

TEST(BareStems, AreNoPartOfALetterWithAPointBeside) {
  const struct {
    std::u16string_view drawn;
    std::size_t joined;
    char16_t seen;
    std::u16string_view read;
  } cases[] = {{u"7.l0", 1, u'A', u"7.10"}, {u"68l,5", 2, u'L', u"6815"}, {u"68k.5", 2, u'L', u"684.5"}};
  for (const auto& [drawn, joined, seen, read] : cases) {
    const auto join = [&](WORD_CH& reading) {
      std::vector<GRPNCH> pairs(reading.pairs().begin(), reading.pairs().end());
      CLUMPGRP& letter = *pairs[joined].group->start->join(pairs[joined + 1].group->end);
      pairs[joined] = {&letter, offer(letter, seen, -1000)};
      pairs.erase(pairs.begin() + static_cast<std::ptrdiff_t>(joined) + 1);
      reading.setup(pairs);
    };
    std::u16string others = u"235689 0.9 2.3 5.6 8.9 3.2 2l5 6l8 9l0 ";
    EXPECT_EQ(read_bare_stems(others.append(drawn), join), read);
  }
}

TEST(CatalanDots, StandBesideTheMiddleOfAStem) {
  for (const auto& [dot, expected] : {std::pair(I2BOX{7, 23, 10, 26}, u"l·l"), {{7, 27, 10, 30}, u"Ll"}}) {
    Lattice line(u"l.l", {{2, 10, 5, 30}, dot, {12, 10, 15, 30}});
    choose_first_choices(line);
    WORD_CH& reading = *line.region().para().begin()->reading;
    CLUMPGRP& letter = *line.clump(0).join(line.clump(1).next());
    const std::vector<GRPNCH> pairs{{&letter, offer(letter, u'L', -1000)}, reading.pairs()[2]};
    reading.setup(pairs);
    restore_catalan_dots(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// The last row of a column that stands flush right. The marks hang below the line by so many pixels, and PCC knows only
// clear ones.
// The last row of a column that stands flush right. The marks hang below the line by so many pixels, the dots of colons
// are as high as they are, and PCC knows only clear ones.
std::u16string read_column(const std::vector<std::u16string_view>& rows, int drop = 0, bool is_clear = false) {
  std::vector<std::unique_ptr<Lattice>> lines;
  POLY_BASE_ILIST regions;
  for (const std::u16string_view row : rows) {
    std::vector<I2BOX> boxes;
    for (int left = 200 - 10 * static_cast<int>(row.size()); const char16_t ch : row) {
      const bool is_mark = is_one_of(ch, u".,");
      const int top = is_mark ? 27 : ch == u':' ? 27 - drop : 14;
      boxes.emplace_back(left, top, left + 8, is_mark ? 30 + drop : 30);
      if (ch == u':') boxes.emplace_back(left, 16, left + 8, 19 + drop);
      left += 10;
    }
    lines.push_back(std::make_unique<Lattice>(std::u16string(row), boxes));
    for (std::size_t at = 0; is_clear && at < row.size(); ++at)
      lines.back()->group(static_cast<int>(at)).choices.emplace_back(CLASSIFIER_NAME::PCC, 0, row[at]);
    choose_first_choices(*lines.back());
    regions.push_back(&lines.back()->region());
  }
  tell_worn_marks_together(regions, false);
  tell_thousands_from_cents(regions);
  return path_of(*lines.back()).back();
}

TEST(AmountMarks, AreToldByTheColumnWhereCommasLookLikePoints) {
  EXPECT_EQ(read_column({u"9.82", u"544.38", u"1.917.50"}), u"1,917.50");
  EXPECT_EQ(read_column({u"9.82", u"3.14", u"7.29", u"544.38", u"6.05", u"1.917,50"}), u"1,917.50");
  EXPECT_EQ(read_column({u"9.82", u"3.14", u"7.29", u"544.38", u"6.05", u"1.917,50"}, 0, true), u"1.917,50");
  EXPECT_EQ(read_column({u"1.204.16", u"1.204.17", u"1.204.18"}), u"1.204.18");
  EXPECT_EQ(read_column({u"9.82", u"544.38", u"1,917,50A"}), u"1,917.50A");  // in no column
  EXPECT_EQ(read_column({u"9.82", u"544.38", u"1.917.50A"}), u"1.917.50A");
}

TEST(AmountMarks, AreToldTogetherWhereTheyAreWorn) {
  EXPECT_EQ(read_column({u"9.82", u"3.14", u"7.29", u"RM544.38", u"6.05", u"RM100,00"}), u"RM100.00");
  EXPECT_EQ(read_column({u"9.82", u"3,14", u"7,29", u"6,05", u"18.30"}, 2), u"18,30");
  EXPECT_EQ(read_column({u"9,82", u"3,14", u"7,29", u"6,05", u"4,40", u"2,90", u"18.30"}, 0, true), u"18.30");
  EXPECT_EQ(read_column({u"9.82", u"18,30"}), u"18,30");
  EXPECT_EQ(read_column({u"9.82", u"3.14", u"7,29", u"6,05", u"18,30"}), u"18,30");  // the points may be those of times
  for (const auto& [language, expected] :
       {std::pair(LANGUAGES::english, u"18.30"), std::pair(LANGUAGES::german, u"18,30")}) {
    GlobalInfo::langs = {language};
    EXPECT_EQ(read_column({u"9.82", u"7.15", u"18,30"}), expected);
    EXPECT_EQ(read_column({u"9,82", u"7,15", u"18,30"}), expected);
    EXPECT_EQ(read_column({u"12:45", u"9,82", u"7,15", u"18,30"}, 1), expected);  // as high as the dots of the colon
  }
  GlobalInfo::langs.clear();
  EXPECT_EQ(read_column({u"9.82", u"3.14", u"7.29", u"6.05", u"18.30"}, 2), u"18.30");  // of a matrix printer
}

// PCC has a second answer, or all classifiers together prefer the sign.
TEST(CurrencySigns, AreRestoredInSmallPrint) {
  const auto read_last = [](std::vector<std::u16string> words, char16_t second = u'$', int at = 0,
                            bool is_preferred = false) {
    POLY_BASE_ILIST regions;
    std::vector<std::unique_ptr<Lattice>> lines;
    for (const std::u16string& word : words) {
      lines.push_back(std::make_unique<Lattice>(word));
      choose_first_choices(*lines.back());
      regions.push_back(&lines.back()->region());
    }
    CLUMPGRP& group = lines.back()->group(at);
    if (is_preferred)
      offer(group, second, -10);
    else
      group.choices.emplace_back(CLASSIFIER_NAME::PCC, 90, second);
    restore_currency_signs(regions);
    return path_of(*lines.back()).back();
  };
  EXPECT_EQ(read_last({u"$4.50", u"12.00", u"54,038.15"}), u"$4,038.15");
  EXPECT_EQ(read_last({u"$4.50", u"12.00", u"54,038.15"}, u'$', 0, true), u"$4,038.15");
  EXPECT_EQ(read_last({u"$", u"S8.20"}), u"$8.20");
  EXPECT_EQ(read_last({u"$4.50", u"@58.20"}, u'$', 1), u"@$8.20");
  EXPECT_EQ(read_last({u"$4.50", u"(USS8.20)"}, u'$', 3), u"(US$8.20)");
  EXPECT_EQ(read_last({u"4.50", u"USS558.07"}, u'S', 2), u"US$558.07");     // nothing but a price is written so
  EXPECT_EQ(read_last({u"$4.50", u"NZS4402.10"}, u'S', 2), u"NZS4402.10");  // a standard
  EXPECT_EQ(read_last({u"$4.50", u"S500"}), u"S500");
  EXPECT_EQ(read_last({u"$4.50", u"5.20"}), u"5.20");
  EXPECT_EQ(read_last({u"$4.50", u"$12.00", u"$7.10", u"S93.40"}, u'S'), u"S93.40");  // the code of a sprain
  EXPECT_EQ(read_last({u"4.50", u"54,038.15"}), u"54,038.15");
}

TEST(FadedZeros, AreToldInAmountsByTheirShape) {
  struct Case {
    const char16_t* read;
    int last_width;
    char16_t looks_like;  // the last character, best of all
    const char16_t* expected;
    bool has_middle_stroke = false;
    int last_top = 14;
  };
  for (const auto& [read, last_width, looks_like, expected, has_middle_stroke, last_top] :
       {Case{u"50.0C", 5, u'C', u"50.00"}, Case{u"50.0C", 5, u'C', u"50.0C", true},  // what is left of a 6
        Case{u"3.4c", 5, u'c', u"3.4c", false, 19}, Case{u"25.0C", 8, u'C', u"25.0C"}, Case{u"0.66", 7, u'C', u"0.60"},
        Case{u"0.66", 7, u'6', u"0.66"}, Case{u"0.66", 7, u'G', u"0.60"}, Case{u"0.66", 7, u'G', u"0.66", true},
        Case{u"50.OC", 5, u'C', u"50.O0"}, Case{u"B12C", 5, u'C', u"B12C"}}) {
    const int length = static_cast<int>(std::u16string_view(read).size());
    std::vector<I2BOX> boxes;
    for (int i = 0; i + 1 < length; ++i) boxes.emplace_back(2 + 10 * i, 14, 10 + 10 * i, 30);
    const int left = 10 * length - 8;
    boxes.emplace_back(left, last_top, left + 2, 30);
    if (has_middle_stroke) boxes.emplace_back(left, 21, left + last_width, 23);
    for (const int top : {last_top, 28}) boxes.emplace_back(left, top, left + last_width, top + 2);
    Lattice line(read, boxes);
    choose_first_choices(line);
    for (CLASS_CH& choice : line.group(length - 1).choices) {
      if (!choice.is(looks_like)) choice.clp = -1000;
    }
    offer(line.group(length - 1), looks_like, -10);
    restore_faded_zeros(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// In "drawn", a semicolon is the head of a comma, which PCC takes for a poor stop, and so is a "!", though to PCC it is
// nothing else.
TEST(WornCommas, AreToldFromStopsByTheirSizeLikenessAndDepth) {
  for (const auto& [drawn, expected, depth_of_heads] :
       {std::tuple(u"Rome; Oslo; Bern; Jena; Nice; Bonn; Graz; Lyon; etc.; 5;25! Ulm.", u"Ulm.", 1),
        {u"Rome; Oslo; Bern; Jena; Nice; Bonn; Graz; Lyon; etc.; 5;25!", u"5,25,", 1},
        {u"Rome; Oslo; Bern; Jena; etc.;", u"etc.,", 1},
        {u"Rome; Oslo; Bern; Jena; w;org", u"w.org", 1},
        {u"Rome; Oslo; Bern; Jena; so;1", u"so.1", 1},
        {u"Rome. Oslo;", u"Oslo.", 1},
        {u"Rome. Oslo!", u"Oslo.", 1},
        {u"5;25 4;50 88;9 17;3 6;04", u"6.04", 0}}) {
    std::u16string read;
    std::vector<I2BOX> boxes;
    for (int left = 2; const char16_t ch : std::u16string_view(drawn)) {
      const bool is_head = is_one_of(ch, u";!");
      const int height = ch == u'.' ? 3 : is_head ? 4 : 16;
      const int bottom = is_head ? 30 + depth_of_heads : 30;
      if (ch != u' ') boxes.emplace_back(left, bottom - height, left + (height < 16 ? height : 8), bottom);
      read += is_head ? u'.' : ch;
      left += 10;
    }
    Lattice line(read, boxes);
    const auto see = [&](int index, char16_t mark, int distance) {
      line.group(index).choices.push_back(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, distance, mark));
    };
    for (int index = 0; const char16_t ch : std::u16string_view(drawn)) {
      if (ch == u' ') continue;
      if (is_one_of(ch, u".;!")) see(index, u'.', ch == u'.' ? 10 : 75);
      if (ch == u';') see(index, u',', 93);
      ++index;
    }
    choose_first_choices(line);
    restore_worn_commas(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// "depths" says how far each full stop hangs below the line.
TEST(HangingCommas, AreToldByTheDepthOfThePagesMarks) {
  for (const auto& [text, depths, is_settled, expected] :
       {std::tuple(u"1.234.5 kg. libc.so Ulm.", std::vector{5, 0, 4, 5, 0}, true, u"1,234.5 kg, libc.so Ulm."),
        {u"1.011 8.432", {5, 4}, true, u"1,011 8,432"},  // no stops to compare with
        {u"1.5 2.25 Ulm.", {0, 1, 0}, true, u"1.5 2.25 Ulm."},
        {u"1.5 2.5 3.5 4.5 5.5 6.5 7.5 8.5 9.5 0.5",  // commas without tails; the last is an odd one
         {2, 1, 2, 1, 2, 2, 1, 2, 2, 0},
         true,
         u"1,5 2,5 3,5 4,5 5,5 6,5 7,5 8,5 9,5 0.5"},
        {u"1.5 Ulm. Oslo. Jena. Nice. Rome.", {0, 1, 2, 3, 4, 5}, false, u"1.5 Ulm. Oslo. Jena. Nice. Rome."}}) {
    std::vector<I2BOX> boxes;
    for (int left = 2, mark = 0; const char16_t ch : std::u16string_view(text)) {
      const int depth = ch == u'.' ? depths[mark++] : 0;
      if (ch != u' ') boxes.emplace_back(left, ch == u'.' ? 26 : 14, left + (ch == u'.' ? 4 : 8), 30 + depth);
      left += 10;
    }
    Lattice line(text, boxes);
    choose_first_choices(line);
    EXPECT_EQ(restore_hanging_commas(line.regions()), is_settled);
    std::u16string read;
    for (const std::u16string& word : path_of(line)) read += (read.empty() ? u"" : u" ") + word;
    EXPECT_EQ(read, expected);
  }
}

TEST(HeavyStops, AreToldFromLettersByTheirSize) {
  // Behind a word whose stop shows how heavy they are.
  const auto read_behind_stop = [](const std::u16string& text, int height_of_stop, std::vector<I2BOX> boxes) {
    for (I2BOX& box : boxes) {
      box.left += 30;
      box.right += 30;
    }
    boxes.insert(boxes.begin(), {{2, 20, 12, 30}, {16, 30 - height_of_stop, 21, 30}});
    Lattice line(u"m. " + text, boxes);
    choose_first_choices(line);
    restore_heavy_stops(line.regions());
    return path_of(line).back();
  };
  struct Case {
    const char16_t* read;
    I2BOX last;
    const char16_t* expected;
  };
  for (const auto& [read, last, expected] : {Case{u"30", {12, 23, 19, 30}, u"3."},
                                             {u"30", {12, 14, 20, 30}, u"30"},
                                             {u"3o", {12, 26, 19, 33}, u"3,"},
                                             {u"3°", {12, 14, 19, 21}, u"3°"},     // stands high
                                             {u"so", {12, 21, 20, 30}, u"so"}}) {  // worn
    const std::vector<I2BOX> boxes{{2, read[0] == u'3' ? 14 : 20, 10, 30}, last};
    EXPECT_EQ(read_behind_stop(read, 5, boxes), expected);
    EXPECT_EQ(read_behind_stop(read, 2, boxes), read);  // in clear print
  }
  // A worn letter within a word, and a word that is all in small print.
  for (const auto& [read, top] : {std::pair(u"son", 20), {u"so", 24}}) {
    std::vector<I2BOX> boxes{{2, top, 8, 30}, {12, 24, 18, 30}};
    if (read[2]) boxes.emplace_back(22, 20, 28, 30);
    EXPECT_EQ(read_behind_stop(read, 5, boxes), read);
  }
}

TEST(TypedMarks, ASmudgedHyphenIsNoSignOfAFormula) {
  struct Case {
    const char16_t* read;
    const char16_t* expected;
    int height_of_stop = 5;
  };
  for (const auto& [read, expected, height_of_stop] :
       {Case{u"pea≈pod", u"pea-pod"}, {u"be≈", u"be-"}, {u"x≈yz", u"x≈yz"}, {u"cost≈sum", u"cost≈sum", 2}}) {
    std::vector<I2BOX> boxes{{2, 20, 12, 30}, {16, 30 - height_of_stop, 21, 30}};
    for (int left = 42; boxes.size() < 2 + std::u16string_view(read).size(); left += 10)
      boxes.emplace_back(left, 20, left + 8, 30);
    Lattice line(u"m. " + std::u16string(read), boxes);
    choose_first_choices(line);
    restore_smudged_hyphens(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(TypedMarks, AnApostropheHangsHigherThanALetter) {
  struct Case {
    int bottom_of_mark;
    int height_of_stop;
    const char16_t* expected;
  };
  for (const auto& [bottom, height_of_stop, expected] :
       {Case{24, 5, u"boy's"}, {30, 5, u"boyts"}, {24, 2, u"boyts"}}) {  // the last in clear print
    std::vector<I2BOX> boxes{{2, 20, 12, 30}, {16, 30 - height_of_stop, 21, 30}};
    for (int left = 42; left < 92; left += 10) boxes.emplace_back(left, 20, left + 8, 30);
    boxes[5] = {72, 14, 78, bottom};
    Lattice line(u"m. boyts", boxes);
    offer(line.group(5), u'\'', -90000);
    choose_first_choices(line);
    restore_typed_apostrophes(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(GapStatistics, PartsKernsFromSpaces) {
  const auto threshold = find_threshold(std::array{8.f, 1.f, 9.f, 2.f, 1.f});
  EXPECT_EQ(threshold->gap(), 2);
  EXPECT_NEAR(threshold->get_test_value(), 7.17, 0.01);
  EXPECT_EQ(find_threshold(std::array{9.f, 1.f})->gap(), 9);
  EXPECT_FALSE(find_threshold({}));
}

TEST(LegalParentheses, NeedFiveInAColumn) {
  std::vector<I2BOX> boxes;
  for (const int left : {200, 212, 224, 236, 300}) boxes.emplace_back(left, 14, left + 3, 34);
  Lattice line(u")))))", boxes);
  choose_first_choices(line);
  POLY_BASE_ILIST regions = line.regions();
  for (int i = 0; i < 5; ++i) {
    EXPECT_TRUE(i == 0 || line.word(i - 1).flag(WORDGRP_FLAGS::noise));
    line.word(i).set_flag(WORDGRP_FLAGS::noise);
    check_legal_parentheses(regions);
  }
  EXPECT_FALSE(line.word(2).flag(WORDGRP_FLAGS::noise));
  EXPECT_TRUE(line.word(4).flag(WORDGRP_FLAGS::noise));
}

TEST(LoneCharacters, AreNoNoiseLevelWithASoundOneCloseBy) {
  Lattice line(u"7111", {{20, 14, 32, 34}, {60, 14, 63, 34}, {90, 22, 93, 34}, {300, 14, 303, 34}});
  choose_first_choices(line);
  for (int i = 1; i < 4; ++i) line.word(i).set_flag(WORDGRP_FLAGS::noise);
  POLY_BASE_ILIST regions = line.regions();
  keep_lone_characters_in_rows(regions);
  for (int i = 1; i < 4; ++i) EXPECT_EQ(line.word(i).flag(WORDGRP_FLAGS::noise), i > 1) << i;
}

TEST(DoubtedWords, AreTextBesideSoundOnesUnlessTheyAreStrokes) {
  Lattice line(u"Fig ab 1l");
  choose_first_choices(line);
  for (const int i : {0, 2}) line.word(i).set_flag(WORDGRP_FLAGS::noise);
  POLY_BASE_ILIST regions = line.regions();
  keep_doubted_words_in_text(regions);
  EXPECT_FALSE(line.word(0).flag(WORDGRP_FLAGS::noise));
  EXPECT_TRUE(line.word(2).flag(WORDGRP_FLAGS::noise));
}

TEST(DoubtedWords, AreTextAmidALine) {
  Lattice line(u"a be 3 Go 3");
  choose_first_choices(line);
  for (const int i : {0, 2, 4}) line.word(i).set_flag(WORDGRP_FLAGS::noise);
  POLY_BASE_ILIST regions = line.regions();
  keep_doubted_words_in_text(regions);
  for (const int i : {0, 2, 4}) EXPECT_EQ(line.word(i).flag(WORDGRP_FLAGS::noise), i != 2) << i;
}

// A house number has only one figure, or may look like strokes.
TEST(DoubtedWords, AreTextAsAPointHalfWayBetweenWords) {
  for (const auto& [text, rise, is_text] :
       {std::tuple(u"1 · 89", 0, true), {u"1 · 89", 8, false}, {u"1 · 11", 0, false}}) {
    const int middle = 25 - rise;
    Lattice line(text, {{0, 10, 10, 30}, {20, middle - 2, 24, middle + 2}, {34, 10, 44, 30}, {46, 10, 56, 30}});
    choose_first_choices(line);
    line.word(1).set_flag(WORDGRP_FLAGS::noise);
    POLY_BASE_ILIST regions = line.regions();
    keep_doubted_words_in_text(regions);
    EXPECT_EQ(!line.word(1).flag(WORDGRP_FLAGS::noise), is_text) << rise;
  }
}

TEST(LostPoints, ACommaMayTouchTheFootOfALetter) {
  const std::pair<I2BOX, std::u16string> cases[] = {
      {{150, 26, 157, 36}, u"t.t.t.t.t.t,"}, {{150, 26, 157, 31}, u"t.t.t.t.t.t"},  // only a long foot
  };
  for (const auto& [mark, expected] : cases) {
    std::vector<I2BOX> boxes;
    for (int left = 2; left < 130; left += 27) {
      boxes.push_back({left, 10, left + 12, 30});
      boxes.push_back({left + 16, 25, left + 21, 30});
    }
    boxes.push_back({139, 10, 151, 30});
    boxes.push_back(mark);
    ClumpLine line(pixels_from_boxes(170, 40, boxes), Sublines{30, 10, 2, 38});
    line.read_as(u"t.t.t.t.t.t");
    line.break_words(1000);

    CLASSIND classes;
    classes.setup(0);
    FONT_STAT_LIST fonts;
    FONT_STAT& font = *fonts.emplace_back();
    font.setup(1, classes.capacity());
    font.add_word(line.word(0), {20, 28, 8}, classes, 0);
    font.add_word_widths(line.word_break(0), classes);
    font_mgr.setup_font_list(fonts, classes);
    font_mgr.compute_widths();

    WORDGRP& word = line.word(0);
    word.font = 1;
    std::vector<GRPNCH> pairs;
    for (int i = 0; i < 11; ++i) pairs.push_back({&line.group(i), line.group(i).top_choice});
    WORD_CH& reading = *word.hypotheses.emplace_back();
    reading.setup(pairs);
    line.region().para().push_back({&word, &reading});
    restore_lost_points(line.regions());
    EXPECT_EQ(reading.string(), expected);
    font_mgr.shutdown();
  }
}

TEST(LostPoints, AreFreedFromTheTailsInAddresses) {
  for (const auto& [text, expected] : {std::pair(u"www.j", u"www.j"), {u"tow.j", u"towj"}}) {
    Lattice line(text, {{2, 10, 12, 30}, {16, 10, 26, 30}, {30, 10, 40, 30}, {45, 27, 48, 30}, {50, 10, 54, 38}});
    choose_first_choices(line);
    WORD_CH& reading = *line.region().para().begin()->reading;
    CLUMPGRP& letter = *line.clump(3).join(line.clump(4).next());
    const std::span<GRPNCH> read = reading.pairs();
    const std::vector<GRPNCH> pairs{read[0], read[1], read[2], {&letter, offer(letter, u'j', -1000)}};
    reading.setup(pairs);
    restore_lost_points(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(GreekDots, AreToldByTheirHeightAndFreedFromTheLetterBefore) {
  struct Case {
    I2BOX mark;
    const char16_t* apart;   // what a mark that was read as a raised dot becomes
    const char16_t* joined;  // and one that was taken for a part of the last letter
  };
  for (const auto& [mark, apart, joined] : {Case{{43, 26, 47, 30}, u"ναι.", u"ναι."},
                                            {{43, 13, 47, 17}, u"ναι·", u"ναι·"},
                                            {{43, 29, 44, 30}, u"ναι.", u"ναι"},   // a speck
                                            {{43, 0, 47, 4}, u"ναι·", u"ναι"}}) {  // an accent
    Lattice line(u"ναι·", {{2, 10, 14, 30}, {18, 10, 30, 30}, {34, 10, 40, 30}, mark});
    choose_first_choices(line);
    settle_greek_dots(line.regions());
    EXPECT_EQ(path_of(line).back(), apart);

    CLUMPGRP& letter = *line.clump(2).join(line.clump(3).next());
    WORD_CH& reading = *line.region().para().begin()->reading;
    std::vector<GRPNCH> pairs(reading.pairs().begin(), reading.pairs().begin() + 2);
    pairs.push_back({&letter, offer(letter, u'ι', -1000)});
    reading.setup(pairs);
    settle_greek_dots(line.regions());
    EXPECT_EQ(reading.string(), joined);
  }
}

TEST(GreekDots, MayLookLikeTicksAndDashes) {
  constexpr I2BOX dot{43, 13, 47, 17};
  constexpr I2BOX tick{43, 4, 46, 13};
  for (const auto& [read, mark, expected] : {std::tuple(u"ναι'", dot, u"ναι·"),
                                             {u"195-", dot, u"195·"},
                                             {u"ναι'", tick, u"ναι'"},
                                             {u"ναι-", {43, 18, 51, 21}, u"ναι-"}}) {
    Lattice line(read, {{2, 10, 14, 30}, {18, 10, 30, 30}, {34, 10, 40, 30}, mark});
    line.clump(3).sublines = Sublines{30, 10, 2, 38};
    choose_first_choices(line);
    settle_greek_dots(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// One dot is a speck over an "e", but over a Cyrillic "е" it is what is left of two.
TEST(PairedDots, ACyrillicLetterMayHaveLostOne) {
  for (const auto& [plain, dotted, expected] : {std::tuple(u'e', u'ë', u"e"), {u'е', u'ё', u"ё"}}) {
    Lattice line(std::u16string{plain}, {{4, 2, 9, 7}, {2, 10, 16, 30}});
    choose_first_choices(line);
    offer(line.group(0), dotted, -2000);
    restore_paired_dots(line.regions());
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

// In "Haïti" the left dot may be taken for a part of the "a", and in "Aïda" for one of the "A", which is as high.
// English text has such names, too.
TEST(PairedDots, AreThoseOfALetterWhoseNeighbourTookOne) {
  const struct {
    char16_t neighbour;
    int top;
    int top_of_right_dot;
    LANGUAGES language;
    std::u16string_view expected;
  } cases[] = {{u'a', 10, 2, LANGUAGES::french, u"aï"},
               {u'a', 10, 7, LANGUAGES::french, u"ai"},
               {u'f', 10, 2, LANGUAGES::english, u"fi"},  // the end of its hook
               {u'A', 2, 2, LANGUAGES::english, u"Aï"},
               {u'C', 2, 2, LANGUAGES::english, u"Ci"}};  // the end of its arc
  for (const auto& [neighbour, top, top_of_right_dot, language, expected] : cases) {
    Lattice line(
        u"a'i", {{2, top, 12, 30}, {14, 2, 17, 5}, {18, 10, 23, 30}, {21, top_of_right_dot, 24, top_of_right_dot + 3}});
    choose_first_choices(line);
    CLUMPGRP& letter = *line.clump(0).join(line.clump(1).next());
    WORD_CH& reading = *line.region().para().begin()->reading;
    reading.setup(std::vector<GRPNCH>{{&letter, offer(letter, neighbour, -1000)}, reading.pairs().back()});
    POLY_BASE_ILIST regions = line.regions();
    CorePage page(regions);
    page.languages = {language};
    restore_parted_dots(page);
    EXPECT_EQ(reading.string(), expected);
  }
}

TEST(RecurringWords, LendTheirLettersWhereOthersAreInDoubt) {
  Lattice line(u"Total Tofal. Tokal Iotal Pound Pound Round xIotal 3otal");
  const auto doubt = [&](int letter, char16_t other) {
    line.group(letter).choices.front()->clp = -100000 / CLASS_CH::lp_unit;
    if (other) offer(line.group(letter), other, -200000);
  };
  doubt(7, u't');
  doubt(21, null_char);  // both of "Pound", but only the second may be an "R"
  doubt(26, u'R');
  line.group(36).choices.front()->set_string(u"fi");
  doubt(42, null_char);
  for (int i = 0; i < 9; ++i) {
    const bool is_known = i == 0 || (i >= 4 && i < 7);
    line.give_reading(line.word(i), is_known ? WordSource::SYS_DICT : WordSource::TOPCHOICE);
  }
  top_choice_search(line.region());
  mend_by_recurring_words(line.regions());
  EXPECT_THAT(path_of(line),
              ElementsAre(u"Total", u"Total.", u"Tokal", u"Total", u"Pound", u"Round", u"Round", u"fiIotal", u"Total"));
}

TEST(RecurringWords, LeaveNamesThatDifferInALetter) {
  const struct {
    std::u16string_view text;
    char16_t offered;  // for the last character, which is in doubt
  } cases[] = {
      {u"Marty Marta Marta", u'y'},     // the page shows this one clearly, too
      {u"Peters Petera Peterc", u's'},  // either may be meant
      {u"Parts Part5", u's'},           // the fifth
      {u"Jose José", u'e'},             // its mark is clear
  };
  for (const auto& [text, offered] : cases) {
    Lattice line(text);
    CLUMPGRP& last = line.group(static_cast<int>(text.size() - std::ranges::count(text, u' ')) - 1);
    last.choices.front()->clp = -100000 / CLASS_CH::lp_unit;
    last.choices.push_back(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 40, text.back()));
    offer(last, offered, -200000);
    if (text.ends_with(u'c')) offer(last, u'a', -200000);
    for (int i = 0; i <= std::ranges::count(text, u' '); ++i) {
      const bool is_known = i == 0 || text.ends_with(u'c');
      line.give_reading(line.word(i), is_known ? WordSource::SYS_DICT : WordSource::TOPCHOICE);
    }
    top_choice_search(line.region());
    mend_by_recurring_words(line.regions());
    EXPECT_EQ(path_of(line).back(), text.substr(text.rfind(u' ') + 1));
  }
}

TEST(WornWords, AreTheOnlyOnesThatAgreeWithTheirSoundLetters) {
  PFSM_FACTORY factory;
  set_up_words(factory, {u"received", u"clear", u"clean", u"sheen", u"Auden", u"Moment", u"total"});
  const struct {
    std::u16string_view read;
    int worn_letter;
    char16_t offered;
    std::u16string_view expected;
    bool is_clear = false;
  } cases[] = {
      {u"Recelved", 4, null_char, u"Received"},
      {u"Recelved", 4, null_char, u"Recelved", true},
      {u"shewn", 3, null_char, u"shewn"},  // too short for a guess
      {u"cleax", 4, null_char, u"cleax"},  // either may be meant
      {u"cleax", 4, u'n', u"clean"},
      {u"Juden", 0, null_char, u"Juden"},  // another name
      {u"moment", 0, null_char, u"moment"},
      {u"tota5", 4, u'l', u"tota5"},  // the fifth
      {u"a-recelved", 6, null_char, u"a-recelved"},
      {u"a@recelved.org", 6, null_char, u"a@recelved.org"},
  };
  for (const auto& [read, worn_letter, offered, expected, is_clear] : cases) {
    Lattice line(read);
    CLUMPGRP& worn = line.group(worn_letter);
    if (is_clear) worn.choices.emplace_back(CLASSIFIER_NAME::PCC, 0, read[worn_letter]);
    worn.choices.front()->clp = -150000 / CLASS_CH::lp_unit;
    if (offered) offer(worn, offered, -200000);
    line.give_reading(line.word(0), WordSource::TOPCHOICE);
    top_choice_search(line.region());
    mend_by_dictionaries(line.regions(), factory);
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST(SmallCapitals, AreToldFromFullOnes) {
  std::vector<I2BOX> boxes;
  for (const int left : {2, 12, 22, 32, 52, 62, 72, 82, 102, 112}) {
    boxes.emplace_back(left, left == 2 || left == 52 ? 16 : 20, left + 8, 30);
  }
  Lattice line(u"MARY BETH an", boxes);
  choose_first_choices(line);
  set_smallcaps(line.regions());
  EXPECT_TRUE(line.word(1).flag(WORDGRP_FLAGS::small_caps));
  EXPECT_FALSE(line.word(2).flag(WORDGRP_FLAGS::small_caps));
  EXPECT_TRUE(line.clump(4).flag(CLUMP_FLAGS::full_capital));
  EXPECT_FALSE(line.clump(5).flag(CLUMP_FLAGS::full_capital));
}

// Small letters stand for small capitals.
TEST(SmallCapitals, FewFullOnesInALineOfProse) {
  const std::pair<std::u16string_view, bool> cases[] = {
      {u"Letters to a friend about the road from Derby said he", true},
      {u"here the taller letTers of the line sTand in the midst of woRds", false},
  };
  for (const auto& [text, expected] : cases) {
    std::vector<I2BOX> boxes;
    std::u16string capitals;
    for (int left = 2; const char16_t ch : text) {
      if (ch != u' ') boxes.emplace_back(left, ChrUIsUpper(ch) ? 16 : 20, left + 8, 30);
      capitals += ChrUConv2Upper(ch);
      left += 10;
    }
    Lattice line(capitals, boxes);
    choose_first_choices(line);
    set_smallcaps(line.regions());
    for (const ChosenWord& chosen : line.region().para()) {
      EXPECT_EQ(chosen.word->flag(WORDGRP_FLAGS::small_caps), expected);
    }
  }
}

class CorePasses : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(langpack.init_recognition(nullptr), RECERR::ok);
    GlobalInfo::langs = {LANGUAGES::english};
    GlobalInfo::cancel = false;
    GlobalInfo::progress = 0;
    dict_mgr.set_langs(GlobalInfo::langs);
    dict_mgr.init_all();
  }
  void TearDown() override {
    GlobalInfo::g_pCallBack = nullptr;
    GlobalInfo::cancel = false;
  }

  // As if the classifiers had agreed on each character.
  static POLY_BASE_ILIST classified(Lattice& line) {
    for (CLUMP* clump : line.ink())
      class_mgr.fake_classify_group(*clump->single_group(), clump->first_char(), line.region());
    return line.regions();
  }
};

TEST_F(CorePasses, KeepTheTextOnBothSidesOfABlot) {
  Lattice line(u"one # two");
  POLY_BASE_ILIST regions = classified(line);
  line.group(3).clear_choices();
  coremain(regions);
  ASSERT_TRUE(coremain2(regions));
  EXPECT_THAT(path_of(line), ElementsAre(u"one", u"two"));
  EXPECT_EQ(GlobalInfo::progress, 100);
}

TEST_F(CorePasses, NeverClassifyADoubtfulSpace) {
  Lattice line(u"xq zt", CLUMP_SPACE::possible);
  POLY_BASE_ILIST regions = classified(line);
  make_biggest_wordgrps(regions);
  precore_classify(CorePage(regions));
  EXPECT_FALSE(line.word_break(0).end_clump->groups.front()->flag(CLUMPGRP_FLAGS::classified));
}

TEST_F(CorePasses, OfSeveralDoubtfulSpacesTheDictionariesMayWantSome) {
  using Words = std::vector<std::u16string>;
  for (const auto& [text, words] : {std::pair(u"access t o", Words{u"access", u"to"}),
                                    {u"ba s h", Words{u"bash"}},
                                    {u"costs 20 15", Words{u"costs", u"20", u"15"}}}) {
    Lattice line(text, CLUMP_SPACE::possible);
    POLY_BASE_ILIST regions = classified(line);
    make_biggest_wordgrps(regions);
    rewatch_changed_words(CorePage(regions));
    EXPECT_EQ(path_of(line), words);
  }
}

TEST_F(CorePasses, JoinTheNearerTwoOfThreeTicks) {
  Lattice line(u"'''a", {{2, 14, 4, 19}, {10, 14, 12, 19}, {14, 14, 16, 19}, {18, 20, 26, 30}});
  POLY_BASE_ILIST regions = line.regions();
  choose_first_choices(line);
  fix_quotes_c(CorePage(regions));
  EXPECT_THAT(path_of(line), ElementsAre(u"'\"a"));
  EXPECT_EQ(line.ink().size(), 3u);
}

TEST_F(CorePasses, StopAtAnyProgressReport) {
  static int reports_left;
  GlobalInfo::g_pCallBack = [](const ProgressRecord*, void*) { return int{--reports_left < 0}; };
  for (int reports = 0;; ++reports) {
    Lattice line(u"I am xqzt");
    POLY_BASE_ILIST regions = classified(line);
    reports_left = reports;
    GlobalInfo::cancel = false;
    coremain(regions);
    const bool complete = !GlobalInfo::cancel && coremain2(regions);
    ASSERT_EQ(complete, reports_left >= 0);
    if (!complete) continue;
    EXPECT_THAT(path_of(line), ElementsAre(u"I", u"am", u"xqzt"));
    return;
  }
}

TEST_F(CorePasses, MarkOnlyTheSideThatScoresBadly) {
  using enum CLUMPGRP_FLAGS;
  Lattice line(u"abcd");
  line.group(0).broken_lp = -30000;
  line.group(1).joined_lp = -30000;
  line.group(2).choices.front()->clp = -600;
  const WORD_CH& reading = line.give_reading(line.word(0));
  EXPECT_EQ(mark_bad_groups(reading, 0), 2);
  EXPECT_EQ(mark_bad_groups(reading, 2), 3);  // later cycles are stricter
  line.group(0).set_flag(suspect_joined);
  EXPECT_EQ(regrade_marked_groups(reading, 0), 2);
  EXPECT_TRUE(line.group(0).flag(suspect_broken) && !line.group(0).flag(suspect_joined));
  EXPECT_TRUE(line.group(1).flag(suspect_joined) && !line.group(1).flag(suspect_broken));
  EXPECT_FALSE(line.group(2).flag({suspect_joined, suspect_broken}));
}

TEST_F(CorePasses, SearchAWordAgainOnceItsChoicesHaveChanged) {
  Lattice line(u"c1ear");
  WORDGRP& word = line.word(0);
  const auto read = [&] {
    watch_dict_plain(word, dict_mgr.factory(), nullptr, WTREE_TYPES::iterations, line.region());
    return texts_of(word.hypotheses);
  };
  const std::vector<std::u16string> unchanged = read();
  EXPECT_EQ(read(), unchanged);
  EXPECT_EQ(word.dictionary_count, 0);

  CLASS_CH* found = offer(line.group(1), u'l', -900);
  EXPECT_EQ(read().front(), u"clear");
  EXPECT_EQ(word.dictionary_count, 1);
  const int class_lp = word.hypotheses.front()->class_lp;
  found->clp -= 1000;
  read();
  EXPECT_LT(word.hypotheses.front()->class_lp, class_lp);
}

TEST_F(CorePasses, DecideALoneStrokeByTheNextWord) {
  for (const auto& [text, meant] : {std::pair(u"1 am", u"I"), {u"I kg", u"1"}}) {
    Lattice line(text);
    offer(line.group(0), meant[0], -1000);
    POLY_BASE_ILIST regions = line.regions();
    precore(CorePage(regions));
    EXPECT_EQ(path_of(line).front(), meant);
  }
}

TEST_F(CorePasses, RestoreWornTypesWhereManyWordsNeedIt) {
  for (const auto& [text, is_first_clear, expected] :
       {std::tuple(u"c whioh eduoation muoh speoial oamp", false, u"camp"),
        {u"c whioh eduoation muoh speoial oamp", true, u"oamp"},
        {u"c whioh whioh whioh whioh oamp", false, u"oamp"},
        {u"c eompany eertain speeial reeord", false, u"record"},
        {u"c whioh eduoation muoh speoial soon", false, u"soon"}}) {
    Lattice line(text);
    if (is_first_clear) line.group(0).choices.emplace_back(CLASSIFIER_NAME::PCC, 0, u'c');
    choose_first_choices(line);
    POLY_BASE_ILIST regions = line.regions();
    restore_worn_types(CorePage(regions));
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST_F(CorePasses, RestoreGreekLettersThatRanIntoTheNext) {
  PFSM_FACTORY factory;
  set_up_words(factory, {u"άλλου", u"αλλού", u"στο"}, LANGUAGES::greek);
  for (const auto& [read, reach, expected] :
       {std::tuple(u"αλλου", 0, u"αλλου"), {u"αλλου", 4, u"άλλου"}, {u"οτο", 0, u"οτο"}, {u"οτο", 4, u"στο"}}) {
    Lattice line(read);
    line.group(1).box.left -= reach;
    choose_first_choices(line);
    restore_overhung_greek(line.regions(), factory);
    EXPECT_EQ(path_of(line).back(), expected);
  }
}

TEST_F(CorePasses, ARegionNeedsAClearMajorityForItsLanguage) {
  GlobalInfo::langs = {LANGUAGES::english, LANGUAGES::french};
  for (const int english_words : {1, 2}) {
    Lattice line(u"a a a a a a a a a a a a a");
    for (int i = 0; i < 13; ++i) {
      line.give_reading(line.word(i)).language = i < english_words ? LANGUAGES::english : LANGUAGES::french;
      line.word(i).set_flag(WORDGRP_FLAGS::done);
    }
    POLY_BASE_ILIST regions = line.regions();
    IterationState state;
    EXPECT_FALSE(paws_iteration(CorePage(regions), state));
    EXPECT_EQ(line.region().language, english_words == 1 ? std::optional(LANGUAGES::french) : std::nullopt);
  }
}

TEST_F(CorePasses, OfferADescenderOnce) {
  Lattice line(u"x");
  line.read_as(u"q");
  EXPECT_TRUE(add_word_descender_alternatives(line.word(0), line.region()));
  EXPECT_FALSE(add_word_descender_alternatives(line.word(0), line.region()));
  EXPECT_TRUE(line.group(0).choices.front()->is(u'g'));
  EXPECT_EQ(line.group(0).choices.back()->rank, 1);
}

}  // namespace
}  // namespace zelk::test
