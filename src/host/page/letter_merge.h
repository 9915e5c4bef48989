// Puts a second reading of some areas of a page into the first reading.
#pragma once

#include <vector>

#include "host/page/letter_container.h"

namespace zelk {

// `letters` with the records that are `cut_out` replaced by `recognised`. The lines and their order are those of
// `letters`: each new word goes into the line that it lies on, and takes its zone and cell. A letter that was cut out
// stays after all when nothing was read in its place.
CLetterCont move_trv_letters_to_tsh(const CLetterCont& letters, const std::vector<bool>& cut_out,
                                    const CLetterCont& recognised);

}  // namespace zelk
