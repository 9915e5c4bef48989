#include <gmock/gmock.h>

#include "engine/run/global_info.h"
#include "host/page/letter_container.h"
#include "host/page/page.h"
#include "host/page/page_characters.h"
#include "tests/engine/recognition/classify/scripted_classifier.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

using enum CLASSIFIER_NAME;
using testing::ElementsAre;
using testing::Field;

constexpr Sublines lines{.baseline = 50, .x_line = 30, .cap_line = 20, .descender_line = 60};
constexpr I2BOX small_letter{10, 30, 26, 50};

class Framework : public testing::Test {
 protected:
  Framework() {
    script = {};
    install_scripted<CSEL>(registry);
    install_scripted<PCC>(registry);
    install_scripted<ZPX>(registry);
    install_scripted<AMM>(registry);
  }

  int classify(CLASSIFIER_NAME name, CLUMPGRP& group, const Answers& answers) {
    script.answers[name] = answers;
    return registry.slot(name).classify_group(group, 0, nullptr);
  }

  CLASS_MGR registry;
};

TEST_F(Framework, ThePlaceOnTheLineDecidesBetweenTwins) {
  const struct {
    char16_t answer;
    int top, bottom;
    char16_t expected;
    CLASSIFIER_NAME classifier = CSEL;
  } cases[] = {
      {u'O', 30, 50, u'o'},  {u'o', 20, 50, u'O'},
      {u'o', 20, 32, u'°'},  {u'S', 31, 45, u's'},
      {u's', 20, 45, u'S'},  {u'P', 30, 60, u'p'},
      {u'p', 20, 50, u'P'},  {u'\'', 46, 56, u','},
      {u',', 20, 30, u'\''}, {u'-', 52, 55, u'_'},
      {u'_', 38, 41, u'-'},  {u'-', 30, 45, reject_char},
      {u':', 45, 62, u'.'},  {u':', 32, 50, u':'},
      {u'—', 52, 55, u'_'},  {u'—', 38, 41, u'–'},
      {u'9', 44, 56, u','},  {u'j', 20, 50, u'J'},
      {u'l', 30, 50, u'l'},  {u'"', 30, 50, reject_char},
      {u'ô', 20, 50, u'ô'},  {u'l', 30, 50, reject_char, PCC},
  };
  for (const auto& each : cases) {
    ClumpLine line = ClumpLine::of_boxes({{10, each.top, 22, each.bottom}}, lines);
    classify(each.classifier, line.group(0), {{each.answer, 5}});
    EXPECT_EQ(line.group(0).first_char(), each.expected) << static_cast<char>(each.answer) << " at " << each.top;
  }
}

TEST_F(Framework, ALeaningStrokeIsASlashIfItHangsBelowTheLine) {
  for (const int drop : {0, 6}) {
    ClumpLine line =
        ClumpLine::of_boxes({{22, 20, 26, 30}, {19, 30, 23, 40}, {16, 40, 20, 50}, {13, 45, 17, 50 + drop}}, lines);
    classify(PCC, line.group(0), {{u'1', 5}});
    EXPECT_EQ(line.group(0).first_char(), drop > 0 ? u'/' : u'1');
  }
}

TEST_F(Framework, AnAccentDoesNotMakeACapital) {
  ClumpLine line = ClumpLine::of_boxes({small_letter, {14, 20, 22, 26}}, lines);
  classify(PCC, line.group(0), {{u'Ô', 5}});
  EXPECT_EQ(line.group(0).first_char(), u'ô');
}

TEST_F(Framework, WithoutSublinesAnswersStayAndEqualDistancesShareARank) {
  ClumpLine line = ClumpLine::of_boxes({small_letter});
  const Answers answers{{u'O', 5}, {u'o', 5}, {u'0', 9}};
  EXPECT_EQ(classify(CSEL, line.group(0), answers), 3);
  EXPECT_EQ(choices_of(line.group(0)), answers);
  EXPECT_THAT(line.group(0).choices.pointers(),
              ElementsAre(Field(&CLASS_CH::rank, 0), Field(&CLASS_CH::rank, 0), Field(&CLASS_CH::rank, 1)));
}

TEST_F(Framework, CorrectedRepeatsAreDroppedAndRingsShareADistance) {
  ClumpLine line = ClumpLine::of_boxes({{10, 20, 30, 50}}, lines);
  EXPECT_EQ(classify(CSEL, line.group(0), {{u'O', 20}, {u'0', 10}, {u'o', 30}}), 2);
  EXPECT_THAT(choices_of(line.group(0)), testing::UnorderedElementsAreArray(Answers{{u'O', 10}, {u'0', 10}}));
}

TEST_F(Framework, AChoiceSurvivesReclassification) {
  ClumpLine line = ClumpLine::of_boxes({small_letter}, lines);
  CLUMPGRP& group = line.group(0);
  classify(CSEL, group, {{u'a', 30}});
  const CLASS_CH* original = group.choices.front();

  EXPECT_EQ(classify(CSEL, group, {{u'a', 12}, {u'e', 20}}), 2);
  EXPECT_EQ(choices_of(group), (Answers{{u'a', 12}, {u'e', 20}}));
  classify(CSEL, group, {{u'e', 3}});
  EXPECT_EQ(choices_of(group), (Answers{{u'e', 3}, {u'a', reject_distance}}));
  EXPECT_EQ(group.choices.back(), original);
}

TEST_F(Framework, FilteredAndOversizedCandidatesGetAReject) {
  ClumpLine line = ClumpLine::of_boxes({small_letter, {40, 30, 1241, 50}}, lines);
  script.answers[CSEL] = {{u'a', 0}};
  line.region().character_filter = 2;
  for (const int i : {0, 1}) {
    EXPECT_EQ(registry.slot(CSEL).classify_group(line.group(i), 0, &line.region()), 1);
    EXPECT_EQ(choices_of(line.group(i)), (Answers{{reject_char, reject_distance}}));
  }
  EXPECT_THAT(script.asked, ElementsAre(CSEL));
}

TEST_F(Framework, OnlyPccAddsTheLettersOfOtherLanguages) {
  CPage page;
  page.SetEnabledLanguages({LANGUAGES::turkish});
  GlobalInfo::set_hpage(&page);
  for (const auto& [name, expected] : {std::pair(CSEL, reject_char), {PCC, u'õ'}}) {
    ClumpLine line = ClumpLine::of_boxes({small_letter});
    line.region().character_filter = default_character_filter;
    script.answers[name] = {{u'õ', 0}};
    registry.slot(name).classify_group(line.group(0), 0, &line.region());
    EXPECT_EQ(line.group(0).first_char(), expected);
  }
  GlobalInfo::set_hpage(nullptr);
}

TEST_F(Framework, OnlyAmmIsAskedTwice) {
  ClumpLine line = ClumpLine::of_boxes({small_letter}, lines);
  CLUMPGRP& group = line.group(0);
  script.answers = {{CSEL, {{u'a', 4}, {join_char, 9}}}, {PCC, {{u'e', 1}}}};
  registry.main_classify_group(group, 0, line.region());
  registry.main_classify_group(group, 0, line.region());
  EXPECT_THAT(script.asked, ElementsAre(CSEL, PCC, ZPX, AMM, AMM));
  EXPECT_TRUE(group.top_choice->is(u'a'));
  EXPECT_TRUE(group.flags.has_all({CLUMPGRP_FLAGS::join_offered, CLUMPGRP_FLAGS::classified}));
}

TEST_F(Framework, PreclassificationAsksNoMoreThanItNeeds) {
  const struct {
    I2BOX box;
    Answers csel, pcc;
    bool retry;
    std::vector<CLASSIFIER_NAME> asked;
  } cases[] = {
      {small_letter, {{u'a', 0}}, {{u'a', 0}}, false, {CSEL, PCC}},
      {small_letter, {}, {{u'a', 0}}, false, {CSEL}},
      {small_letter, {}, {{u'a', 0}}, true, {CSEL, PCC}},
      {small_letter, {}, {}, true, {CSEL, PCC, ZPX}},
      {{10, 34, 21, 46}, {{u'o', 0}}, {{u'o', 0}}, false, {CSEL, PCC, ZPX}},  // a bullet...
      {{10, 34, 20, 46}, {{u'o', 0}}, {{u'o', 0}}, false, {CSEL, PCC}},       // ...but not when elongated
  };
  for (const auto& each : cases) {
    ClumpLine line = ClumpLine::of_boxes({each.box}, lines);
    script = {.answers = {{CSEL, each.csel}, {PCC, each.pcc}}, .asked = {}, .taught = {}};
    registry.pre_classify_group(line.group(0), 0, line.region(), each.retry);
    EXPECT_EQ(script.asked, each.asked);
  }
}

TEST_F(Framework, AClassifierThatCannotWorkIsSkipped) {
  const ClassifierCallbacks broken{.init = [](const ClassifierSetup&) { return UNKNOWN; },
                                   .classify_pixels = [](const Glyph&, CLASS_CH_LIST&) { FAIL(); }};
  EXPECT_FALSE(registry.slot(PCC).setup("pcc", nullptr, nullptr, 300, {}, broken));
  ClumpLine line = ClumpLine::of_boxes({small_letter}, lines);
  script.answers[CSEL] = {{u'a', 0}};
  registry.pre_classify_group(line.group(0), 0, line.region());
  EXPECT_THAT(script.asked, ElementsAre(CSEL, ZPX));
  EXPECT_EQ(registry.get_classifier(PCC), nullptr);
}

TEST_F(Framework, SuppliedLettersAnswerForZpxAndPdf) {
  LETTER half;
  half.set_rect(to_rect(small_letter));
  half.code = u'½';
  CLetterCont letters;
  letters.AddLetter(half);
  ClumpLine line = ClumpLine::of_boxes({small_letter, {40, 30, 56, 50}}, lines);

  registry.set_zpx_letters(&letters);
  script.answers[CSEL] = {{u'a', 0}};
  registry.main_classify_group(line.group(0), 0, line.region());
  EXPECT_THAT(script.asked, ElementsAre(CSEL, PCC, AMM));
  EXPECT_EQ(line.group(0).first_choice_of(ZPX)->safe_get_str(), u"1/2");

  CLASSAPI* pdf = registry.get_classifier(registry.init_pdf(nullptr, 0, {}, &letters));
  for (const int i : {0, 1}) pdf->classify_group(line.group(i), 0, nullptr);
  EXPECT_TRUE(line.group(0).first_choice_of(PDF)->is(u'½'));
  EXPECT_TRUE(line.group(1).first_choice_of(PDF)->is_reject());
  registry.shutdown_pdf();
  EXPECT_EQ(registry.get_classifier(PDF), nullptr);
}

TEST_F(Framework, AmmLearnsOnlyWhatIsSettled) {
  ClumpLine line = ClumpLine::of_boxes({small_letter, {30, 20, 34, 50}, {38, 30, 54, 50}}, lines);
  line.read_as(u"ale");
  line.break_words(10);
  WORDGRP& word = line.word(0);
  std::vector<GRPNCH> pairs;
  for (const int i : {0, 1, 2}) pairs.push_back({&line.group(i), line.group(i).top_choice});
  const auto add_reading = [&](WordSource source) {
    WORD_CH* reading = word.hypotheses.emplace_back();
    reading->setup(pairs);
    reading->source = source;
    reading->word_class = WordClass::SYS_DICT;
  };
  const auto taught = [&] {
    registry.adapt_to_word(word, line.region());
    return std::exchange(script.taught, {});
  };

  add_reading(WordSource::TOPCHOICE);
  EXPECT_EQ(taught(), u"ae");
  word.hypotheses.front()->source = WordSource::SYS_DICT;
  EXPECT_EQ(taught(), u"ale");
  pairs[2].choice = line.group(2).choices.emplace_back(CSEL, 9, u's');
  add_reading(WordSource::SYS_DICT);
  EXPECT_EQ(taught(), u"al");

  line.clump(0).join(&line.clump(2));
  EXPECT_EQ(registry.adapt_to_group_set(*word.hypotheses.front(), 0, 1, u"xy", 0, 2, line.region()), 0);
  EXPECT_EQ(script.taught, u"xy");
}

TEST_F(Framework, AmmLearnsNoFigureThatAnAtSignMayHaveBlotted) {
  ClumpLine line = ClumpLine::of_boxes({small_letter, {30, 30, 46, 50}, {50, 30, 66, 50}}, lines);
  line.read_as(u"@65");
  line.break_words(10);
  std::vector<GRPNCH> pairs;
  for (const int i : {0, 1, 2}) pairs.push_back({&line.group(i), line.group(i).top_choice});
  line.word(0).hypotheses.emplace_back()->setup(pairs);
  registry.adapt_to_word(line.word(0), line.region());
  EXPECT_EQ(script.taught, u"@5");
}

}  // namespace
}  // namespace zelk::test
