/*
 * Reads a practice page with the engine and tallies how often each look-up in the model should
 * have been answered with yes. An observer hangs in the global model_observer while the engine
 * runs; each callback turns a look-up into a Question, asks PageTruth for the verdict and passes
 * both to note(), which drops repeats. Afterwards learn_from() moves the tallies into a lesson and
 * adds the glyph measurements and the error count.
 */
#include "training/langpack/sampler.h"

#include <stdexcept>
#include <unordered_map>
#include <unordered_set>

#include "engine/face/zelk.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/word/hypothesis.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "host/language/spell_check.h"
#include "host/page/page_loader.h"
#include "training/langpack/letter_spacing.h"
#include "training/langpack/page_truth.h"

namespace zelk::training {
namespace {

// A serif that was cut off is a perfect hyphen, and it is for the segmentation trees to say that it is none. Held
// against the class as well, such pieces would make every true hyphen and point doubtful, and get sound codes cut to
// bits.
constexpr float lookalike_piece_weight = 0.1f;

bool is_first_choice(const CLASS_CH& choice, const CLUMPGRP& group) {
  return agreement_on(choice, group).pcc == Agreement::first_rank;
}

std::int16_t class_of(const CLASS_CH& choice) { return static_cast<std::int16_t>(langpack.ch_to_index(choice)); }

bool judges_width(SEGP_TYPES tree) { return tree == SEGP_TYPES::known_width || tree == SEGP_TYPES::unknown_width; }
// Rests on the order of the enumerators: the joined trees must have even values.
bool is_joined_side(SEGP_TYPES tree) { return static_cast<int>(tree) % 2 == 0; }

// The order of the values matters, since each step mixes the hash so far before the next value is
// added.
std::uint64_t hash_of(std::initializer_list<std::int64_t> values) {
  std::uint64_t hash = 0;
  for (const std::int64_t value : values) hash = ((hash ^ hash >> 29) + value) * 0x9E3779B97F4A7C15;
  return hash;
}

struct QuestionHash {
  std::size_t operator()(const Question& question) const {
    return hash_of({question.tree.kind, question.tree.number, question.table, question.key, question.table2});
  }
};

// There is one global observer slot, so two samplers must not live at once. The destructor empties
// the slot even when the engine's failure throws past it, and `truth` must outlive the sampler.
class Sampler final : public ModelObserver {
 public:
  explicit Sampler(PageTruth& truth) : truth_(truth) { model_observer = this; }
  ~Sampler() { model_observer = nullptr; }

  void on_choice(COMB_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH& choice) override {
    // Such a piece still counts, but lightly: a wrong verdict adds 0.1 to `asked` and nothing to
    // `right`.
    const bool is_lookalike_piece = is_first_choice(choice, group) && truth_.is_mere_piece(group);
    note({{TreeId::choice, tree}, class_of(choice), key}, group.box, truth_.spells(group, choice.get_str()), {},
         is_lookalike_piece ? lookalike_piece_weight : 1);
  }

  void on_stroke(COMB_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH&) override {
    const bool is_one = truth_.spells(group, u"1") > 0;
    // The stroke trees tell 1 from I, so ink that is neither, or whose truth is unknown, teaches
    // them nothing.
    if (!is_one && !(truth_.spells(group, u"I") > 0)) return;
    for (const bool table_of_one : {false, true}) {
      note({{TreeId::stroke, tree}, table_of_one, key}, group.box, table_of_one == is_one);
    }
  }

  void on_segmentation(SEGP_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH& choice) override {
    // Among all the choices that are wrong anyway, a wrong width would not show.
    if (judges_width(tree) && !is_first_choice(choice, group)) return;
    // A width is right when the choice is what was printed. The joined side asks whether the group
    // is more than one character, the broken side whether it is a piece of one; for both, yes
    // means that the group is sound.
    const Verdict verdict = judges_width(tree)     ? truth_.spells(group, choice.get_str())
                            : is_joined_side(tree) ? truth_.is_not_several(group, choice.get_str())
                                                   : truth_.is_no_piece(group);
    // Only pre_joined is looked up by a second class as well; the other trees leave table2 at 0.
    const int table2 = tree == SEGP_TYPES::pre_joined ? class_of(judged_choice(group)) : 0;
    note({tree, class_of(choice), key, table2}, group.box, verdict);
  }

  void on_boundary(int key, const CLUMPGRP& group, const CLUMPGRP* next) override {
    if (group.is_space()) return;
    // At the end of a row of groups the space's class takes the place of the neighbour's, and the
    // verdict below is a certain boundary, as it is before a real space.
    const int table2 = next ? class_of(*next->top_seg_ch()) : langpack.find(u" ");
    note({SEGP_TYPES::pre_broken, class_of(*group.top_seg_ch()), key, table2}, group.box,
         !next || next->is_space() ? Verdict(1) : truth_.has_boundary_between(group, *next));
  }

  void on_reading(WTREE_TYPES tree, int key, const WORD_CH& reading) override {
    if (reading.pairs().empty()) return;
    const bool holds = tree == WTREE_TYPES::junk ? truth_.is_text(reading) : truth_.is_right(reading);
    // The string goes into the note because several readings of the same ink may share a key, and
    // each of them has its own verdict.
    const bool is_new = note({tree, 0, key}, reading[0].group->box, holds, reading.string());
    // The class lists below carry no key of their own, so they rely on this test to keep a
    // repeated question from adding its classes again.
    if (!is_new || tree != WTREE_TYPES::junk) return;
    if (holds) {
      // A longer word says nothing about which characters stand alone, so just single groups are
      // listed.
      if (reading.grp_count() == 1) classes_set_alone_.push_back(class_of(*reading[0].choice));
      return;
    }
    for (const GRPNCH& pair : reading.pairs()) {
      if (!pair.group->is_space()) classes_on_dirt_.push_back(class_of(*pair.choice));
    }
  }

  void on_seams(const CLUMP& clump) override {
    const CLASS_CH* reading = clump.first_choice();
    // A clump without a reading is filed under the reject class.
    const std::int16_t table = class_of(reading ? *reading : *CLASS_CH::shared_reject());
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      for (const CHOP_PT& point : outline.chop_pts()) {
        // The empty braces give TreeId's default, the seam tree. The box shrinks to the seam's
        // starting point, which keeps the seams of one clump apart in seen_.
        if (starts_seam(point)) note({{}, table, point.kcon}, {point.pos, point.pos}, parts_two_glyphs(point));
      }
    }
  }

  // Empties the sampler's class lists, so it is called once, after recognition. The samples come
  // in the unspecified order of the hash map.
  void hand_over(PageLesson& lesson) && {
    for (const auto& [question, tally] : tallies_) lesson.samples.push_back({question, tally});
    lesson.classes_on_dirt = std::move(classes_on_dirt_);
    lesson.classes_set_alone = std::move(classes_set_alone_);
  }

 private:
  // Follows the seam from chop to chop, by way of each partner's next_chop, and tests the middle
  // of each cut: one from (10, 4) to (14, 8) is tested at (12, 6). A single cut that misses a
  // junction makes the whole seam wrong.
  bool parts_two_glyphs(const CHOP_PT& lower_end) const {
    for (const CHOP_PT* point = &lower_end; point && point->partner; point = point->partner->next_chop) {
      const I2COORD from = point->pos;
      const I2COORD to = point->partner->pos;
      if (!truth_.is_junction((from.x + to.x) / 2, (from.y + to.y) / 2)) return false;
    }
    return true;
  }

  // The engine asks the same about the same ink many times over, but it counts once.
  bool note(const Question& question, const I2BOX& box, Verdict verdict, const std::u16string& text = {},
            float weight = 1) {
    const auto asked = static_cast<std::int64_t>(QuestionHash()(question) ^ std::hash<std::u16string>()(text));
    // An empty verdict returns before the insertion, so a question without a known answer leaves
    // no trace. Otherwise the question, its text and the box's left, top and right decide whether
    // it was met before.
    if (!verdict || !seen_.insert(hash_of({asked, box.left, box.top, box.right})).second) return false;
    // A verdict of 1 at weight 1 adds 1 to both sums, and a verdict of 0 adds to `asked` alone;
    // right / asked is then the share of yes.
    tallies_[question] += {weight, weight * *verdict};
    return true;
  }

  PageTruth& truth_;
  std::unordered_map<Question, Tally, QuestionHash> tallies_;
  std::unordered_set<std::uint64_t> seen_;  // hashes of a question and its ink
  std::vector<int> classes_on_dirt_;
  std::vector<int> classes_set_alone_;
};

void require(RECERR result) {
  if (result != RECERR::ok) throw std::runtime_error(describe(result));
}

}  // namespace

PageLesson learn_from(const PracticePage& practice) {
  PreparedPage prepared = prepare_page(practice.scan, {.dpi = {}, .turn_upright = false, .keep_colour = false});
  // Chains two transforms, from the prepared image back to the scan and from there to the print,
  // where the true positions are known. It must come before the move below, which gives `prepared`
  // away.
  PageTruth truth(practice.printed, prepared.bilevel, prepared.to_input.then(practice.scan_to_print));
  const std::unique_ptr<CPage> page = make_page(std::move(prepared));
  page->SetEnabledLanguages(practice.languages);

  const SettingsScope dictionaries{{spell_UseDictionaries, practice.has_dictionary}};
  // Must exist before the engine starts, or the first look-ups would go unseen.
  Sampler sampler(truth);
  require(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr));
  require(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0));
  FreeTarvoData(page.get(), false);

  PageLesson lesson;
  std::move(sampler).hand_over(lesson);
  // Taken from the print and not from what the engine read, so misreadings do not disturb the
  // spacing samples.
  lesson.glyphs = measure_glyphs(practice.printed, langpack);
  lesson.characters = static_cast<int>(practice.printed.text().size());
  lesson.errors = truth.count_errors(page->GetText());
  return lesson;
}

}  // namespace zelk::training
