// A blank page of 1600 by 1200 pixels at 300 dpi with one text zone, on which a test types letters and draws rules.
#pragma once

#include <string>
#include <string_view>

#include "engine/geometry/region/region.h"
#include "host/page/page.h"

namespace zelk::test {

class TypedPage {
 public:
  static constexpr int pitch = 20;
  static constexpr int letter_width = 18;
  static constexpr int letter_size = 30;

  TypedPage();

  // One line in fixed pitch. A run of blanks becomes one space, and a full stop is a small dot.
  void type(int left, int baseline, std::u16string_view text);
  RULE_LINE& add_rule(I2COORD from, I2COORD to, int width = 2);
  RULE_LINE& add_dots(int left, int right, int y, int count);
  void add_page_line(I2COORD from, I2COORD to, int width = 2);

  // ASCII as it is and any other letter as '?'; line ends as '\n'; leaders as "<dots>", "<solid>" and "<dashes>";
  // letters of the given style between brackets.
  std::string text(LetterStyle bracketed = LetterStyle::underlined) const;

  CPage page;
  POLY_BASE_LIST tree;
  POLY_REGN& root;
};

}  // namespace zelk::test
