// Postal addresses and other contact details, which stand side by side in letters and bills but are no tables.
#pragma once

#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// The lines of each address are prose: they belong together, and not to what stands beside them.
void mark_addresses(std::vector<TextPiece>& pieces);

// "Phone 0115 496 0238" or "Account 61739048".
bool is_contact_detail(const TextPiece& piece);

}  // namespace zelk
