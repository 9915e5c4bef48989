// The text and type of the practice pages that are not in English. One model serves all scripts, and it must have met
// their letters: to CSEL a Cyrillic letter is a bad Latin one, which the engine would otherwise chop.
#pragma once

#include <vector>

#include "training/pages/translated_text.h"

namespace zelk::training {

struct ForeignSource {
  TranslatedText text;
  std::vector<FontEntry> known_fonts;
  std::vector<FontEntry> unseen_fonts;
};

class ForeignSources {
 public:
  // Throws when a language's prose is not installed.
  ForeignSources();

  // Each script group has its share, whatever the number of its languages.
  const ForeignSource& any(Random& random) const { return sources_[lottery_.draw(random)]; }
  // One that an English page might quote.
  const ForeignSource& western(Random& random) const;

 private:
  std::vector<ForeignSource> sources_;
  Lottery lottery_;
};

}  // namespace zelk::training
