#pragma once

namespace zelk {

class CPage;

// Text where two of the caller's zones overlap has been read in both. It stays in the zone that holds its lines whole,
// and in the first if both do.
void drop_repeated_letters(CPage& page);

}  // namespace zelk
