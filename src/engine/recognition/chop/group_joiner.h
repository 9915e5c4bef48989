// Joins neighbouring candidate characters that may be the pieces of one broken letter. `font` is that of their word,
// and `vintage` is stamped on what is made.
#pragma once

#include "engine/model/model_fwd.h"
#include "host/base/box.h"

namespace zelk {

class CLASS_MGR;
class POLY_REGN;

// As in a power or the number of a footnote. Its halves look like ticks, and so does it together with the next one:
// ".³⁰" would become ".''".
bool is_raised_figure(const CLUMPGRP& group);

// Whether the first of two candidates is a quote before the other, going by how CSEL reads them alone and joined.
// "‘I'll" would be read as "Tll", and "‘come" as "tome". The left arm of a broken "T" looks like a quote as well, but
// is hardly apart from its stem, and the two read better together.
bool is_opening_quote(const CLUMPGRP& mark, const CLUMPGRP& letter, const CLUMPGRP& joined);

// Whether two angles stand as near to each other as those of a "«". Those of "1 << 12", of "std::cin >> mask" and of
// the "ROSSI<<MARIA<<<<" in a passport are characters of their own. Joined, they would become "«" or an arrow.
bool are_angles_of_quote(const I2BOX& left, const I2BOX& right);

// As in "N.V.)", which would become "N.V)": the stop makes the bracket no worse.
bool is_stop_before_bracket(const CLUMPGRP& mark, const CLUMPGRP& bracket);

// The new candidate over both, classified and scored; null when joining is off or it scores too badly.
CLUMPGRP* make_joined_group(CLUMPGRP& left, CLUMPGRP& right, int font, int vintage, POLY_REGN& region,
                            CLASS_MGR& classifiers);

// These two join a candidate with its neighbour, which may be null, and also with the neighbour's nearest clump if it
// has several. They return how many candidates are new. `joined` receives the one that takes in just the clump before
// the candidate, new or not, or null.
int join_with_previous_group(CLUMPGRP& group, CLUMPGRP* previous, int font, int vintage, POLY_REGN& region,
                             CLASS_MGR& classifiers, CLUMPGRP** joined = nullptr);
int join_with_next_group(CLUMPGRP& group, CLUMPGRP* next, int font, int vintage, POLY_REGN& region,
                         CLASS_MGR& classifiers);

}  // namespace zelk
