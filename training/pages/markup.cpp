/*
 * Tests the one-word marks first, so such words neither open nor close emphasis; for the others a
 * flag kept between calls tells whether the run is still open.
 */
#include "training/pages/markup.h"

namespace zelk::training {

MarkedWord MarkupReader::read(std::u16string_view word) {
  if (word.starts_with(small_capitals_mark)) return {std::u16string(word.substr(1)), Face::small_capitals};
  if (word.starts_with(typewriter_mark)) return {std::u16string(word.substr(1)), Face::typewriter};
  if (has_emphasis_ && !in_emphasis_ && word.starts_with(emphasis_mark)) {
    in_emphasis_ = true;
    word.remove_prefix(1);
  }
  if (!in_emphasis_) return {std::u16string(word), Face::plain};

  MarkedWord emphasised{std::u16string(word), Face::emphasised};
  // The opening mark is already gone, so in _this_ the closing one is found at index 4. The last
  // underscore counts, so _a_b_ prints as a_b.
  if (const std::size_t end = word.rfind(emphasis_mark); end != word.npos) {
    emphasised.text.erase(end, 1);
    in_emphasis_ = false;
  }
  return emphasised;
}

}  // namespace zelk::training
