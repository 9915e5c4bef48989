// How the caller wants a page parsed. The bit numbers cross the exported interface.
#pragma once

#include "host/base/flags.h"

namespace zelk {

enum class ParseFlag {
  around_existing_zones = 0,  // only what lies outside the page's OCR zones is parsed
  japanese = 1,
  simplified_chinese = 2,
  traditional_chinese = 3,
  korean = 4,
  arabic = 5,
  no_text_direction = 6,  // Asian text is not searched for columns
  no_classifier = 8,
  no_titles = 9,
  no_colour_parse = 10,
  no_filling_method = 11,
  no_rotated_text = 12,
  no_progress = 14,
  keep_page_edges = 15,
  plain_line_search = 16,
  quick_line_search = 17,
  prepared_tree = 18,
  read_elsewhere = 19,  // by another engine: tables are finished at once, and titles are not sought
  vertical_text = 20,
  vertical_text_only = 21,
  mrc_extension = 22,         // also gather what the MRC layers need
  read_elsewhere_uncut = 23,  // the same, and no word is cut free from a stroke through it
};
using ParseFlags = Flags<ParseFlag>;

inline constexpr ParseFlags chinese_parse{ParseFlag::simplified_chinese, ParseFlag::traditional_chinese};
inline constexpr ParseFlags asian_parse = chinese_parse | ParseFlags{ParseFlag::japanese, ParseFlag::korean};
// Another engine reads the page.
inline constexpr ParseFlags parse_for_another_engine =
    asian_parse | ParseFlags{ParseFlag::arabic, ParseFlag::read_elsewhere, ParseFlag::read_elsewhere_uncut};
inline constexpr ParseFlags vertical_parse{ParseFlag::vertical_text, ParseFlag::vertical_text_only};

}  // namespace zelk
