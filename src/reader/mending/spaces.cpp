#include "reader/mending/spaces.h"

#include <utility>
#include <vector>

#include "reader/mending/lone_words.h"
#include "reader/mending/quote_spaces.h"
#include "reader/mending/typewriter_spaces.h"

namespace zelk::reader {

void close_up_spaces(CLetterCont& letters, const LanguageSet& languages) {
  const std::span<const LETTER> read = letters.GetText();
  std::vector<LETTER> kept;
  kept.reserve(read.size());
  for (std::size_t index = 0; index < read.size(); ++index) {
    if (is_space_inside_quotes(read, index) || is_space_inside_typewriter_word(read, index) ||
        is_space_inside_lone_word(read, index, languages)) {
      kept.back().ends.clear(LetterEnd::word);
    } else {
      kept.push_back(read[index]);
    }
  }
  letters.Attach(std::move(kept));
}

}  // namespace zelk::reader
