// Looks at single pixels of a 12 by 12 template where the distance alone confuses two characters.
#pragma once

#include <span>

#include "engine/recognition/zpx/passes/template_match.h"

namespace zelk {

// A rejected match scores 0.
void zpx_apply_rejection_rules(std::span<ZPX_MATCH> matches, const ZpxTemplateBits& bits, const ZpxBox& box);
bool zpx_builtin_may_match(int code, const ZpxTemplateBits& bits, const ZpxBox& box);

// Whether the left edge of the lower part moves out and in again, as at the bars of a yen sign.
bool zpx_template_profile_test(const ZpxTemplateBits& bits);
// Whether the upper left corner is broken up as the flag of a "1" never is.
bool zpx_one_is_unlikely(const ZpxTemplateBits& bits);

}  // namespace zelk
