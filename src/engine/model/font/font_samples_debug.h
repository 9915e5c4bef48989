// Lists the letters that are added to a font, while the tunable "_fcon_fontstat_dump" names a file to append to.
#pragma once

#include "engine/model/model_fwd.h"
#include "host/services/files.h"

namespace zelk {

// The part of the list that one word makes.
class FontSampleDump {
 public:
  FontSampleDump(const FONT_STAT& font, const WORDGRP& word);

  // A candidate of one clump, after the font has taken it in.
  void add(const CLUMPGRP& letter, const CLASS_CH& choice, int class_index, double drift) const;

 private:
  const FONT_STAT& font_;
  File file_;  // null while the dump is off
};

}  // namespace zelk
