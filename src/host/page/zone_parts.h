// A text zone that layout has drawn around several blocks.
#pragma once

#include <cstddef>
#include <functional>

namespace zelk {

class CPage;
struct LETTER;

// `part_of` answers a number below `count` for each letter that is no space, and each number for at least one. The
// first part takes the place of the zone, the others come after all other zones. A line ends where the next part
// begins.
void part_zone(CPage& page, int index, std::size_t count, const std::function<std::size_t(const LETTER&)>& part_of);

}  // namespace zelk
