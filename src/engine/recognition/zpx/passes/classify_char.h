// Runs the passes of the ZPX engine over one character.
#pragma once

#include "engine/recognition/zpx/passes/char_record.h"

namespace zelk {

struct ZpxRequest {
  const ZpxContext* context = nullptr;
  int mode = 2;               // 0 to 3
  bool match_if_weak = true;  // match the shape unless the character has a good reading already
  ZpxLines lines{};
};

// Leaves the readings in the character. Answers whether the network took it for no character.
bool zpx_classify_char(ZPX_CHAR& character, const ZpxRequest& request);

// Tells 1, I and l apart by their serifs. With `weaken_i`, a bare stroke also counts against I.
void zpx_one_ell_pass(ZPX_CHAR& character, bool weaken_i);
// Prefers "i" for a stroke that narrows where its dot would meet it.
void zpx_dot_i_check(ZPX_CHAR& character, const ZpxLines& lines);
// Decides between period and comma by the ratio of height to thickness.
void zpx_period_comma(ZPX_CHAR& character);

}  // namespace zelk
