// Receipts print "@6%" so small that its rings fill: it was read "06¾".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads the ¾ of "6¾" as a percent sign, and the 0 or 8 before "6%" as an "@", where the classifiers were unsure of it
// and thought of the sign next. Joins a percent sign that was cut into "96", and reads "O%" as "0%".
void read_percentages(CLetterCont& letters);

}  // namespace zelk::reader
