// Tells the language pack about prototypes of "i" whose dot touches the stem.
#pragma once

namespace zelk {

// The serial number is the tag of an AMM choice.
bool mm_joinedi_proto(int serial_number);

}  // namespace zelk
