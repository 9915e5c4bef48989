// Tells an asterisk by its arms, before anything is read.
#pragma once

namespace zelk {

class CLUMP;

// Neither dirt nor a letter has five arms or more that are as long as each other, and as far apart.
bool is_asterisk(const CLUMP& clump);

}  // namespace zelk
