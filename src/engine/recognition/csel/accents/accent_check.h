// One class stands for a letter with any accent; which accent it is, is read from the pixels afterwards.
#pragma once

#include "engine/recognition/csel/accents/accent_zone.h"
#include "engine/recognition/csel/answer.h"

namespace zelk::csel {

class AccentCheck {
 public:
  // From now on a mark without a letter is also offered as the accent of this language that it resembles.
  void cs_set_language_accents(RavlinLanguage language);
  // None until they are set.
  Accents cs_language_accents() const { return standalone_; }

  // Gives each accented answer the accent found, or none.
  void cs_verify_accents(const segment_struct& segment, AnswerList& answers, RavlinLanguage language) const;

 private:
  Accents standalone_;
};

}  // namespace zelk::csel
