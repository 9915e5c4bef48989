// Deletes zones and letters so that every remaining letter still names its zone.
#pragma once

#include "host/services/errors.h"

namespace zelk {

class CPage;

// Wherever in the text they stand.
void delete_letters_of_zone(CPage& page, int zone);
// False, changing nothing, when the page has no such zone.
bool delete_zone_with_letters(CPage& page, int zone);
// Answers zone_conflict, changing nothing, when the zone has letters or does not exist.
RECERR delete_empty_ocr_zone(CPage& page, int zone);

}  // namespace zelk
