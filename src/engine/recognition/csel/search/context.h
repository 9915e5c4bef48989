// What the engine keeps from one segment to the next: the page's set-up, the library in use, and its memories.
#pragma once

#include <optional>

#include "engine/model/characters/character_tables.h"
#include "engine/recognition/csel/search/answer_history.h"
#include "engine/recognition/csel/search/quick_classifier.h"

namespace zelk::csel {

enum class Mode {
  unset = -1,
  general = 0,
  numeric = 1,
  alphabetic = 2,
  verbatim = 4,  // no alternates, hints or join code; it keeps the library of the mode before
};

struct PageControl {
  RavlinLanguage language = RavlinLanguage::english;
  Mode mode = Mode::general;
  int resolution_factor = 4;  // 1200 / dpi, from 1 to 31
};

// Lengths of 1/300 inch in pixels. The halved table judges a mark as if the text were twice as large.
struct SizeTable {
  int divisor = 4;

  int operator[](int length) const { return 4 * length / divisor; }
};

struct cs_context_struct {
  static constexpr int recent_answer_count = 90;
  static constexpr int recent_alternate_count = 10;

  const ShapeClass& shape_class(ClassId id) const { return library->classes[id]; }
  ClassId class_of(Ravlin code) const { return (*code_map)[code]; }
  CharacterSet character_set() const { return static_cast<CharacterSet>(mode); }
  bool in_language(Ravlin code) const { return _xcinlang(code, language, character_set()); }
  // Whether the code's class admits a segment of this aspect.
  bool admits_aspect(Ravlin code, int aspect) const;

  SizeTable normal_sizes() const { return {resolution_factor}; }
  SizeTable halved_sizes() const { return {2 * resolution_factor}; }
  // A hundredth of an inch, in pixels.
  int size_tolerance() const { return 12 / resolution_factor; }
  // Eight points, in pixels.
  int cs_small_size_limit() const { return (8 * (1200 / resolution_factor) + 36) / 72; }

  RavlinLanguage language = RavlinLanguage::none;
  Mode mode = Mode::unset;
  int resolution_factor = 4;

  const LanguageData* data = nullptr;  // null, like the next two, when the files are unusable
  const Library* library = nullptr;
  const CodeMap* code_map = nullptr;

  QuickClassifier quick;
  AnswerHistory recent_answers{recent_answer_count};        // prototypes that settled a segment
  AnswerHistory recent_alternates{recent_alternate_count};  // prototypes that told "I" or "1" from "l"
  std::optional<int> x_height_hint;      // a little more than the height of the last certain small letter
  std::optional<int> wide_letter_width;  // of the last certain "m" or "w"
  int height_unit = 22;                  // the last cap height seen
};

// `data` is that of the page's language, and must outlive its use by the context.
void cs_page_setup(const PageControl& page, const LanguageData* data, cs_context_struct& context);

}  // namespace zelk::csel
