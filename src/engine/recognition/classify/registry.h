// The registry of the classifiers. It passes on what happens to documents and pages, decides who is asked about a
// candidate character, and teaches the adaptive classifier. One recognition uses it at a time.
//
// `font` is always that of the candidate's word: a number in font_mgr, or 0.
#pragma once

#include <array>
#include <string_view>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/recognition/classify/plugin.h"
#include "engine/recognition/classify/switches.h"

namespace zelk {

class CLetterCont;

// A page is pre-classified in three passes, one classifier at a time; a single candidate in one go.
enum class PRECLASS_PHASE { all, csel, pcc, zpx };

class CLASS_MGR {
 public:
  using Languages = std::span<const LANGUAGES>;

  // Sets up all classifiers for a document. False when CSEL, without which nothing can be read, cannot work.
  bool init(const char* path, int dpi, Languages languages);
  bool is_inited() const { return inited_; }

  // Each sets up one classifier for the page parse and returns its identifier. The letters must outlive the parse.
  CLASSIFIER_NAME init_backup(const char* path, int dpi, Languages languages);
  CLASSIFIER_NAME init_pdf(const char* path, int dpi, Languages languages, const CLetterCont* letters);
  CLASSIFIER_NAME init_dummy(const char* path, int dpi, Languages languages);

  // Null unless the classifier is set up and can work.
  CLASSAPI* get_classifier(CLASSIFIER_NAME name);
  // Its record in any state, to put another classifier in its place.
  CLASSAPI& slot(CLASSIFIER_NAME name) { return slots_[static_cast<int>(name)]; }

  void init_page(int dpi);
  void init_debugs();  // from the present settings
  void init_langs(Languages languages);
  void init_chars(const char16_t* characters);
  void forget();
  void forget_csel();
  void end_doc();
  void shutdown_pdf();
  void shutdown();

  // Letters that ZPX read on the whole page beforehand, which then answer in its place. They must outlive their use.
  void set_zpx_letters(const CLetterCont* letters);
  const LETTER_GRID& zpx_letters() const { return zpx_letters_; }
  void clear_zpx_letters() { zpx_letters_.clear(); }
  bool zpx_grid_classify(CLUMPGRP& group) const;

  // Asks everyone who has not answered yet, and AMM in any case. Sets the top choice and the AMM choice.
  void main_classify_group(CLUMPGRP& group, int font, POLY_REGN& region);
  // The cheaper classification of blocking. It stops at a CSEL reject unless told to `retry`.
  void pre_classify_group(CLUMPGRP& group, int font, POLY_REGN& region, bool retry = false,
                          PRECLASS_PHASE phase = PRECLASS_PHASE::all);
  // Everyone once, with the ratings of each other's answers.
  void raw_classify_group(CLUMPGRP& group, int font, POLY_REGN& region);
  // Forces a reading, as if all classifiers were sure of it. Returns the segmentation log-probability.
  int fake_classify_group(CLUMPGRP& group, std::u16string_view text, POLY_REGN& region);
  int fake_classify_group(CLUMPGRP& group, char16_t ch, POLY_REGN& region) {
    return fake_classify_group(group, {&ch, 1}, region);
  }
  // The ground truth alone; true if it knows the candidate.
  bool perfect_classify_group(CLUMPGRP& group, POLY_REGN& region);
  // PCC alone, for a candidate whose strokes have been joined.
  void joined_classify_group(CLUMPGRP& group, POLY_REGN& region);

  // Bring the AMM choice and its validity up to date.
  void update_amm_as(CLUMPGRP& group, int font, POLY_REGN& region, bool ratings);
  void update_amm_as(WORDGRP& word, POLY_REGN& region);

  // Teaching AMM: the settled characters of a word, one candidate, or the letters of a reading that tend to touch.
  void adapt_to_word(WORDGRP& word, POLY_REGN& region);
  void adapt_to_group(CLUMPGRP& group, int font, const CLASS_CH& accepted);
  void adapt_to_strings(const WORD_CH& reading, WORDGRP& word, POLY_REGN& region);
  // Teaches `count` candidates of the reading, joined, as one string. Returns the number of joins that took.
  int adapt_to_group_set(const WORD_CH& reading, int font, int vintage, std::u16string_view text, int first, int count,
                         POLY_REGN& region);
  void complete_adaption();

  // Ask AMM again: about a word's candidates that have no valid answer, or about one candidate.
  void adaptive_re_classify(WORDGRP& word, POLY_REGN& region);
  void adaptive_classify(CLUMPGRP& group, int font, POLY_REGN& region);
  // The same whatever AMM said before. The combined choices are deleted too; for a word they are made anew.
  void clean_adaptive_classify(WORDGRP& word, POLY_REGN& region);
  void clean_adaptive_classify(CLUMPGRP& group, int font, POLY_REGN& region);

 private:
  // Those from CSEL to the ground truth, which serve a whole document.
  std::span<CLASSAPI> document_classifiers();
  // Does nothing if the classifier is off.
  void ask(CLASSIFIER_NAME name, CLUMPGRP& group, int font, const POLY_REGN& region, ClassifyOptions options = {});
  void ask_zpx(CLUMPGRP& group, int font, const POLY_REGN& region, PIXELS& image);
  void rate_choices(CLUMPGRP& group, int font, const POLY_REGN& region);

  std::array<CLASSAPI, classifier_count + 1> slots_;
  LETTER_GRID zpx_letters_;
  bool inited_ = false;
};

extern CLASS_MGR class_mgr;

// Classifies a candidate from scratch, for a debugger.
void reclassifier(CLUMPGRP& group, POLY_REGN& region);

}  // namespace zelk
