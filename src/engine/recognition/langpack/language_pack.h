// The language pack: the trained model that turns classifiers' answers, segmentations and word readings into
// log-probabilities (see lp_per_nat), together with the language state of the current document.
//
// `font` is a number in font_mgr, or 0. The keys by which the model is looked up are in feature_keys.h.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/model/choice/class_index.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_stats.h"
#include "engine/recognition/langpack/model_tables.h"
#include "engine/recognition/langpack/word_poset.h"
#include "host/language/languages.h"
#include "host/services/errors.h"

namespace zelk {

class CLASS_MGR;
class CLetterCont;
class CPage;
class PARA_CH;
class PFSM_FACTORY;
class STAT_1D;

// What the word says about a tall stroke being a "1".
enum class NUM_CHOP_TYPE { text, unknown, numeric };

// Which of two readings that differ in "I" against "1" the context favours.
enum class StrokeBias { digit = -1, none = 0, letter = 1 };

// A character beside a gap.
struct GapSide {
  const CLASS_CH* choice = nullptr;
  const CLUMPGRP* group = nullptr;
  const WORDGRP* word = nullptr;  // may be null on the left
};

// In pixels. A measured gap plus `gap_correction` is a space when it exceeds `threshold`.
struct SpaceThreshold {
  float threshold = 0;
  float gap_correction = 0;
  float space = 0;
  float space_dev = 0;
  float kern = 0;
  float kern_dev = 0;
};

struct PairFont {
  int font = 0;
  bool italic = false;
};

// How often a classifier offered class `other` below its top choice `top`, and how often that was the truth.
struct PrunerSample {
  CLASSIFIER_NAME classifier;
  int top = 0;
  int other = 0;
  int kept = 0;
  int total = 0;
  int distance = 0;  // the most by which it trailed when it was true
};

// The best kind of reading that a string has.
enum class WordKind { word = 1, number = 2, capitals = 4, compound = 5, letters = 7, other = 8, unreadable = 9 };

class LANGPACK : public CLASSIND, private ModelTables {
 public:
  static constexpr LANGUAGES no_language{-1};
  // Its class stands in for every character that the model lacks.
  static constexpr char16_t fallback_char = 337;

  // The model. It is read once, by the first init_recognition that succeeds.

  RECERR init_recognition(CPage* page);
  // Null reads the built-in copy. On failure the model is empty. Both include chop_valuer.
  [[nodiscard]] bool deserialize(const char* path);
  [[nodiscard]] bool serialize(const char* path) const;
  void clear_all();
  bool is_trained() const { return loaded_; }
  const ModelTables& tables() const { return *this; }
  // Adds nothing, unlike CLASSIND's; -1 only without a model or a fallback.
  int ch_to_index(const CLASS_CH& choice) const;

  // Pages, documents and regions.

  // Both answer the classifier for the page parse; COUNT is none.
  CLASSIFIER_NAME init_pparse(int dpi, const CLetterCont* pdf_letters, CPage* page);
  CLASSIFIER_NAME init_Asian_pparse(int dpi, CPage* page);
  void init_doc(int dpi, CPage* page);
  // As init_doc, but keeps the dictionaries and what the classifiers have learnt.
  void init_page(int dpi, CPage* page);
  void end_doc();
  // Takes the page's languages; true when they have changed.
  bool set_langs();
  // Nothing means all the page's languages.
  void set_current_lang(std::optional<LANGUAGES> language);
  std::optional<LANGUAGES> current_lang() const { return current_lang_; }
  LANGUAGES main_lang() const { return main_lang_; }
  int main_ravlin_lang() const { return main_ravlin_lang_; }

  // Combined choices: one for each string that a classifier offered, at the head of the candidate's list.

  static COMB_TYPES combiner_for_group(CLUMPGRP& group);
  static SEGP_TYPES segmenter_for_group(CLUMPGRP& group);
  // Classifies, combines, prunes and scores the segmentation. The word may be null.
  void classify_and_prune(CLUMPGRP& group, const WORDGRP* word, int font, CLASS_MGR& classifiers,
                          POLY_REGN& region) const;
  // Deletes the earlier combined choices, unless the candidate is amm_segmented and they are updated instead.
  void create_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, const POLY_REGN& region) const;
  void update_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, const POLY_REGN& region) const;
  // For a string that nobody offered.
  CLASS_CH* create_missing_comb_ch(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region) const;
  // Marks the classifiers' unlikely answers as rejected.
  void prune_cls_chs(CLUMPGRP& group) const;
  // Drops second digits and the look-alikes that the votes do not support. See retired_choices.h.
  void prune_comb_chs(CLUMPGRP& group, const WORDGRP* word, int font) const;
  // For all candidates of a word. `type` is an upper limit; `mark` forces those of AMM to be combined again.
  void create_and_prune(WORDGRP& word, COMB_TYPES type, const POLY_REGN& region, bool prune, bool mark) const;
  void update_and_prune(WORDGRP& word, const POLY_REGN& region) const;

  // The classifier's first choice, or else the list's. The second passes over splits, joins and rejects.
  static CLASS_CH* top_comb_ch(CLASS_CH_LIST& list, CLASSIFIER_NAME classifier);
  static CLASS_CH* top_comb_ch_real(CLASS_CH_LIST& list, CLASSIFIER_NAME classifier);
  // The first classifier's answer with the same string, or else the choice itself.
  static const CLASS_CH& find_key_ch(const CLASS_CH& choice, const CLASS_CH_LIST& list);
  // Best first; `key`, if any, wins ties.
  static void sort_by_logprob(CLASS_CH_LIST& list, const CLASS_CH* key);
  static void sort_by_cselconf(CLASS_CH_LIST& list, const CLASS_CH* key);
  static void sort_by_ammconf(CLASS_CH_LIST& list, const CLASS_CH* key);
  static void sort_groups_by_prob(CLUMPGRP_LIST& groups);
  static void sort_groups_by_prob(WORDGRP& word);

  // That a choice is right.

  static int log_prob(const CLASS_CH& choice);
  // With the segmentation; 0 for a space and without a candidate.
  static int class_seg_lp(const CLASS_CH& choice, const CLUMPGRP* group);
  // `amm_match` receives AMM's answer with that string, or null.
  int auto_cls_lp(const CLUMPGRP& group, const CLASS_CH& choice, COMB_TYPES type,
                  const CLASS_CH** amm_match = nullptr) const;
  int pre_cls_lp(const CLUMPGRP& group, const CLASS_CH& choice) const;
  // Going by the candidate's width and gaps.
  int wseg_lp(const CLUMPGRP& group, const CLASS_CH& choice, int font, const POLY_REGN& region) const;
  // For "I" and "1", given that one of the two is right.
  int auto_I1_lp(CLUMPGRP& group, const CLASS_CH& choice) const;

  // Look-alikes. The filters answer which readings to keep.

  struct DotComma {
    bool dot = false;
    bool comma = false;
  };
  StrokeReadings il1_filter(const CLUMPGRP& group, NUM_CHOP_TYPE mode, int font) const;
  static DotComma dotcom_filter(const CLUMPGRP& group);
  static bool forgiveable_error(const CLASS_CH* a, const CLASS_CH* b);
  static bool check_amm_validity(const CLUMPGRP& group);

  // That a candidate is one whole character.

  // These fill its three log-probabilities and return segmentation_lp; jbseg_lp only computes that.
  int set_autoseg_lp(CLUMPGRP& group, const POLY_REGN& region, SEGP_TYPES type = SEGP_TYPES::automatic) const;
  int set_preseg_lp(CLUMPGRP& group, const POLY_REGN& region) const;
  int set_p1seg_lp(CLUMPGRP& group, const POLY_REGN& region) const;
  int jbseg_lp(CLUMPGRP& group, const POLY_REGN& region) const;
  int autojoined_lp(SEGP_TYPES type, CLUMPGRP& group, const POLY_REGN& region) const;
  int autobroken_lp(SEGP_TYPES type, CLUMPGRP& group, const POLY_REGN& region) const;
  int prejoined_lp(CLUMPGRP& group, const POLY_REGN& region) const;
  // That a boundary between characters lies between two candidates; either may be null.
  int prebroken_lp(const CLUMPGRP* group, const CLUMPGRP* next, const POLY_REGN& region) const;
  int p1joined_lp(CLUMPGRP& group, const POLY_REGN& region) const;
  int p1broken_lp(const CLUMPGRP& group, const POLY_REGN& region) const;
  // The model holds nothing on noise within a word, so these have no objection.
  static int puncnoise_lp() { return 0; }
  static int fragnoise_lp() { return 0; }

  // Words.

  // Sets class_lp, the mean over the characters, and confidence. total_score sets and returns the latter.
  void compute_confidence(WORD_CH& reading) const;
  static int total_score(WORD_CH& reading);
  // Replaces the word's readings and returns how many the dictionaries knew. Factory and wildcards may be null.
  int compute_word_poset(WORDGRP& word, POLY_REGN& region, const PFSM_FACTORY* factory, const char* wildcards,
                         WordPoset& slots) const;
  // The same from the readings that it has.
  static int collect_word_poset(WORDGRP& word, WordPoset& slots);
  // Sets word_lp and confidence.
  void value_word_poset(const WordPoset& slots, WTREE_TYPES stage, const WORDGRP& word) const;
  // By word_lp and a share of class_lp, and then by reorder_I_and_1.
  void order_word_poset(WORD_CH_LIST& readings) const;
  static void order_word_poset_total(WORD_CH_LIST& readings);
  void reorder_I_and_1(StrokeBias bias, WORD_CH_LIST& readings) const;
  // Which searches took part, from 0 to word_mode_count - 1.
  int get_dnv_mode(const WordPoset& slots) const;
  static void reset_duplicates(const WordPoset& slots);
  // Rewrite every choice of the word to its twin in the one script.
  static void force_latin_word(WORDGRP& word);
  static void force_russian_word(WORDGRP& word);
  // Sets noise_lp and the noise flag of one word of the region's path. `level` is the page's level of noise.
  void set_noise_conf(const POLY_REGN& region, const PARA_CH& path, int index, float level) const;

  // Widths and gaps.

  // The font's width of the character, or one predicted from another character's; 0 if neither is known.
  FontMeasure ch_width(const CLASS_CH& choice, const WORDGRP* word) const;
  // Nothing when no font is known. `digit_pitch` is 0 when unknown; a positive `kern` replaces the font's.
  std::optional<SpaceThreshold> compute_space_thr(const GapSide& left, const GapSide& right, float digit_pitch,
                                                  float kern) const;
  // The gap less what is expected of the pair at a space size. With `digits`, a digit has no kern of its own.
  float backward_kern_size(int gap, float size, bool italic, const CLASS_CH& left, const CLASS_CH& right,
                           bool digits) const;
  // The space size at which the pair would stand `gap` apart.
  float backward_space_size(int gap, bool italic, const CLASS_CH& left, const CLASS_CH& right) const;
  static PairFont font_id_and_italic_flag(const WORDGRP* left, const WORDGRP* right);
  // Whether the digits from character `group` of word `word` of the region's path are set at that pitch.
  static bool test_fp_digits(const POLY_REGN& region, int word, int group, float pitch);
  // The pitch of the font, the region or the line (if any) that passes that test; 0 when none does.
  static float confirm_fp_digits(const POLY_REGN& region, int word, int group, int font, const TEXT_LINE* line);

  // Training. Fill the class index, then call set_char_sizer, which fixes the number of classes.

  // A table may be empty.
  void set_char_sizer(int classes, SizeTables sizes = {});
  TREE_PROB& set_cls_tree(COMB_TYPES type) { return cls_tree.at(static_cast<int>(type)); }
  TREE_PROB& set_Il1cls_tree(COMB_TYPES type) { return Il1cls_tree.at(static_cast<int>(type)); }
  TREE_PROB& set_seg_tree(SEGP_TYPES type) { return seg_tree.at(static_cast<int>(type)); }
  TREE_PROB& set_word_tree(WTREE_TYPES type) { return word_tree.at(static_cast<int>(type)); }
  // How often each class was read on noise.
  void set_junk_chars(std::span<const int> counts);
  void set_choice_pruner(std::span<const PrunerSample> samples);
  // Of all classes together, then of each; or none.
  void set_width_stats(std::span<const STAT_1D> stats);
  void init_width_mem();

  // Runs the word searches on a string. `best` receives the reading, which has its text but no candidates.
  WordKind analyse_word_string(std::u16string_view text, const PFSM_FACTORY* factory,
                               std::unique_ptr<WORD_CH>* best = nullptr) const;
  // Whether a dictionary lists it, and not as a compound.
  bool is_word(std::u16string_view text, const PFSM_FACTORY& factory) const;

  // Debugging.

  std::string display_ch_scores(const CLASS_CH& choice, CLUMPGRP& group, const WORDGRP* word,
                                const POLY_REGN& region) const;

 private:
  bool read_body(BIT_SERIAL& stream);
  void internal_serialize(BIT_SERIAL& stream) const;
  bool register_classifiers(int dpi, bool languages_changed);
  void begin_page_parse(int dpi);

  void add_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, CLASSIFIER_NAME maker, const POLY_REGN& region) const;
  int seg_lp(SEGP_TYPES type, const CLASS_CH& choice, int key) const;
  int interp_lp(const CLASS_CH& choice, SEGP_TYPES type, int key, const POLY_REGN& region) const;
  int real_compute_word_poset(WORDGRP& word, POLY_REGN& region, const PFSM_FACTORY* factory, const char* wildcards,
                              WordPoset& slots) const;
  bool viterbi_on() const;
  const CHAR_SIZE_ARRAY& sizes_of(const CLASS_CH& choice, SizeTable table) const;

  bool loaded_ = false;
  bool has_unmapped_lang_ = false;  // one of the page's languages has no number in the engine
  LANGUAGES main_lang_ = LANGUAGES::english;
  LANGUAGES latin_lang_ = LANGUAGES::english;  // of the words in Latin letters
  std::optional<LANGUAGES> current_lang_ = no_language;
  int main_ravlin_lang_ = 0;
  LanguageSet lang_table_;
  LanguageSet pparse_lang_table_;
  int doc_dpi_ = 0;
  int pparse_dpi_ = 0;
};

extern LANGPACK langpack;

// The distance between the centres of two digits; a "1" counts by its centre of gravity.
struct DigitPitch {
  double pitch = 0;
  double box_pitch = 0;  // between the centres of their boxes
};
DigitPitch compute_digit_pitch(const CLUMPGRP& left_group, const CLASS_CH& left, const CLUMPGRP& right_group,
                               const CLASS_CH& right);

// 0 for a log-probability near certainty, up to 5.
int quantize_logprob(int lp);

// A ChoiceDisplay for print_poset.
void score_displayer(MANWIN* window, CLASS_CH* choice, CLUMPGRP* group, WORDGRP* word, POLY_REGN* region);

}  // namespace zelk
