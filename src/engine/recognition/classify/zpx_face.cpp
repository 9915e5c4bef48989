/*
 * Starts the ZPX engine with the data for the wanted languages and turns its guesses about a
 * candidate into answers. For each candidate the pixels become lists of ink runs, the engine
 * classifies them, and its byte codes are translated to Unicode and inserted among the other
 * choices. Setup and classification share three things: whether the engine is running, the
 * languages it was last started for, and the code page of its answers. Without a successful setup,
 * classification adds nothing.
 */
#include "engine/recognition/classify/zpx_face.h"

#include <algorithm>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/fractions.h"
#include "engine/recognition/classify/zpx_languages.h"
#include "engine/recognition/zpx/dictionary/dictionary_registry.h"
#include "engine/recognition/zpx/engine.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/image/runs.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

INT_THRESHOLD zpx_vie_disables_eng{"zpx_vie_disables_eng", 0};  // Vietnamese is not read together with English

constexpr std::size_t longest_text = 12;
constexpr int scores_per_distance = 8;

bool loaded = false;
LanguageSet enabled;
CodePage code_page = CodePage::western;

// Follows one character through the engine's dictionary. A character outside the current code
// page, or one that is not lower case, answers false and leaves the state as it was.
bool zpx_dict_char(char16_t ch, ZPX_FSM_STATE& state) {
  const std::optional<std::uint16_t> code = ChrConvUnicode2CP(ch, code_page);
  return code && ChrUIsLower(ch) && zpx_dict_advance(static_cast<char>(*code), state);
}

bool reload() {
  zpx_end_recog();
  const ZPX_OPTION_ITEM settings[] = {{zpx_setting::client, 2}};
  const ZPX_OPTION_ITEM options[] = {
      {zpx_option::output_style, 3}, {zpx_option::verify, 1}, {zpx_option::recognition_mode, zpx_normal_mode}};
  if (zpx_engine_start(settings) != 0) return false;
  zpx_set_recognition_options(options);
  const std::optional<CodePage> script_page = zpx_face_load_data(enabled);
  loaded = script_page.has_value();
  if (loaded) {
    code_page = *script_page;
  } else {
    // `loaded` is already false here, so zpx_end_recog would not stop the engine that has just
    // been started.
    zpx_engine_stop();
  }
  return loaded;
}

void measure_outlines(const CLUMPGRP& group, ZPX_RUN_LIST& runs) {
  int area = 0;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_BASE& outline : clump.outlines) {
      area += outline.two_level_area();
      runs.hole_count += outline.children.size();
    }
  }
  // The sign is dropped only after summing, so that outlines count with their own signs.
  runs.area = std::abs(area);
}

// Codes that the engine uses for itself, and that stand for no character.
bool is_engine_mark(char16_t ch) { return ch == 0 || (ch >= 16 && ch <= 18); }

}  // namespace

CLASSIFIER_NAME zpx_init(const ClassifierSetup& setup) {
  bool is_stale = !loaded;
  if (setup.dpi > 0) {
    is_stale |= setup.dpi != zpx_environment.resolution.x;
    zpx_set_resolution(setup.dpi);
  }
  LanguageSet wanted;
  for (const LANGUAGES language : setup.languages) wanted.insert(language);
  if (zpx_vie_disables_eng && wanted.contains(LANGUAGES::vietnamese)) {
    wanted.erase(LANGUAGES::english);
    is_stale |= enabled.contains(LANGUAGES::english);
  }
  // Only a language that is not yet enabled forces a reload. With English and German loaded, a
  // request for German alone keeps both.
  is_stale |= !std::ranges::all_of(wanted.list(), [](LANGUAGES language) { return enabled.contains(language); });

  if (is_stale) {
    // An empty request keeps the former set. If the reload fails, `loaded` stays false, so the
    // next setup tries again.
    if (!wanted.empty()) enabled = wanted;
    if (!reload()) return CLASSIFIER_NAME::UNKNOWN;
  }
  zpx_prepare_recognition(zpx_normal_mode);
  zpx_setup_dictionaries(zpx_dict_char);
  return CLASSIFIER_NAME::ZPX;
}

void zpx_debug(int) {}

void zpx_end_recog() {
  if (loaded) zpx_engine_stop();
  loaded = false;
}

ZPX_CHAR zpx_char_of(const PIXELS& image, int left, int top) {
  // Both ends of the box are inclusive: an image 10 rows high at top 100 covers rows 100 to 109.
  // The runs below lose one at their end for the same reason.
  ZPX_CHAR character{.box = {top, top + image.y_size() - 1, left, left + image.x_size() - 1}};
  ZPX_RUN_LIST& list = character.run_lists.emplace_back(ZPX_RUN_LIST{character.box});
  list.runs.reserve(3 * image.y_size());
  std::vector<PixelRun> row;
  for (int y = 0; y < image.y_size(); ++y) {
    row.clear();
    append_runs(image.row(y), 0, image.x_size(), true, row);
    for (const PixelRun& run : row) list.runs.push_back({top + y, left + run.start, left + run.end - 1});
  }
  return character;
}

std::u16string zpx_text_of(const ZPX_GUESS& guess) {
  std::u16string text;
  for (const char byte : guess.text) {
    // A byte without a Unicode equivalent becomes 0, which is then dropped like the engine's own
    // marks.
    const char16_t ch = ChrConvCP2Unicode(code_page, byte).value_or(0);
    if (text.size() <= longest_text && !is_engine_mark(ch)) text += with_fraction_spelt_out(ch);
  }
  return text;
}

void zpx_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers) {
  if (!loaded || glyph.image.empty()) return;
  ZPX_CHAR character = zpx_char_of(glyph.image, glyph.group.box.left, glyph.group.box.top);
  measure_outlines(glyph.group, character.run_lists.front());
  const Sublines& lines = glyph.group.start->sublines;
  const bool is_rejected =
      zpx_classify_char(character, {.lines = {lines.cap_line, lines.x_line, lines.baseline, lines.descender_line}});

  for (const ZPX_GUESS& guess : character.guesses) {
    const std::u16string text = zpx_text_of(guess);
    if (text.empty()) continue;
    // A better score gives a smaller distance, rounded down: a guess 20 below the full score gets
    // 20 / 8 = 2.
    const int distance = (zpx_full_score - guess.score) / scores_per_distance;
    auto choice = std::make_unique<CLASS_CH>(CLASSIFIER_NAME::ZPX, distance, text);
    // The engine rejects the candidate as a whole, so all its guesses carry the same flag.
    choice->set_flag(CLASS_CH_FLAGS::net_rejected, is_rejected);
    insert_choice_into_poset(std::move(choice), answers);
  }
}

}  // namespace zelk
