// A batch of the style pass for typed text on a blank page, to which a test gives the measures it needs.
#pragma once

#include <algorithm>
#include <string_view>

#include "engine/style/letters/word_table.h"
#include "engine/style/pass/galley.h"
#include "tests/support/typed_page.h"

namespace zelk::test {

// All letters are in group 1, of 11-point serif type, with an ink share of 42 and stems of 4 pixels.
struct StyledBatch {
  explicit StyledBatch(std::initializer_list<std::u16string_view> lines) {
    for (int baseline = 0; const std::u16string_view line : lines) typed.type(20, baseline += 50, line);
    style::Galley galley(facade, [&](auto batch) { entries.assign(batch.begin(), batch.end()); });
    for (const style::CPS& record : style::Letter2CPS(typed.page.GetText(), typed.page, image))
      galley.md_fc_put(record);
    galley.galley_flush(style::Galley::Flush::everything);

    for (style::GalleyLetter& letter : entries) {
      if (letter.is_separator()) continue;
      letter.cluster = 1;
      letter.ink_share = 42;
      letter.stroke_width = 4;
    }
    analysis.letters = entries;
    style::StyleGroup& group = analysis.groups.emplace_back();
    group.tall_height = 30;
    group.x_height = 21;
    group.serif_class = style::SerifClass::serif;
    rebuild_words();
  }

  void rebuild_words() { analysis.words = style::build_word_table(entries); }

  TypedPage typed;
  CImage image{{1600, 1200}, {}, 1};
  style::PageContainer container;
  style::Facade facade{typed.page, image, container};
  std::vector<style::GalleyLetter> entries;
  style::PageAnalysis analysis{facade};
};

}  // namespace zelk::test
